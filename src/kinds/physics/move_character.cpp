// The Move Character kind; see the header.
#include "kinds/physics/move_character.h"

#include "common/engine_bridge.h"

void SCMoveCharacterAction::_bind_methods() {
	using K = SCMoveCharacterAction;
	about<K>("Walk a character about, be it a player steered by the keys, an enemy closing in or a villager on the way "
			 "home. It pushes the body along, keeps it on the ground, slides it round walls and, when asked, turns it "
			 "to face where it is going. Put it beside whatever else the state does, or on a parent state so that "
			 "everything nested inside keeps walking. Jump and Set Velocity only set a speed, and need a Move "
			 "Character to be seen. It works on a CharacterBody2D or a CharacterBody3D. In a game that is seen from "
			 "above, turn off Falls, or the character drops out of the picture. On a ladder, turn it off, too; in 3D, "
			 "up and down climb there with Side On under Space. To push crates, add three actions on Every Frame: Get "
			 "Last Collision; Vector, which scales the way that the crate's side faces by a number below zero, such as "
			 "-2000 in 2D and -20 in 3D for a crate of 1 kg, into a variable of its own; and Apply Force, with Force "
			 "under Kind, which pushes what was found with that. Put balls and crates on a layer that is not among the "
			 "Floor Layers under Moving Platform, or whoever steps on one, or pushes it, is carried off by it. A "
			 "camera that your own script moves has to move in _physics_process, with Physics Interpolation > Mode set "
			 "to On, or the character trembles on fast screens.");
	setting<&K::body_path>("The character body to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::heading>(choices<K::Heading>({{"A_DIRECTION", "A Direction"}, {"TOWARD_A_NODE", "Toward A Node"},
								 {"TOWARD_A_PLACE", "Toward A Place"}, {"A_VELOCITY", "A Velocity"}}),
			"Whether it follows a direction or heads for something. In 3D, it stays at its height on the way. A bird "
			"or a shark that comes at somebody takes A Velocity with Falls off, from a Vector with Direction To and "
			"one with Scale.");
	setting<&K::direction>(anything(Variant::VECTOR2),
			"The direction to go. A flat direction, as Get Input Vector stores it, fits straight in. Of three numbers "
			"the two sideways ones are used, because up and down are left to gravity and Jump. With A Velocity this is "
			"the velocity itself.")
			.shown_if(&K::has_direction);
	setting<&K::direction_variable>(
			"Read the direction from this variable instead, normally the one a Get Input Vector fills in. In a state "
			"inside that has none, the character walks on as before, until Set Variable puts (0, 0) into it.")
			.shown_if(&K::has_direction);
	setting<&K::space>(
			choices<K::Space>({{"GLOBAL", "Global"}, {"LOCAL", "Local"}, {"CAMERA", "Camera"}, {"SIDE_ON", "Side On"}}),
			"Whose directions the direction means: the level's, the body's own, or those seen through the camera. Side "
			"On is for a 3D game seen from the side. With Camera, two numbers are the player's keys as the camera "
			"shows them, and three numbers are a way in the level.")
			.shown_if(&K::has_direction);
	setting<&K::camera_path>(
			"The camera to read directions from when Space says Camera. Leave empty for the current camera.")
			.shown_if(&K::has_direction);
	setting<&K::toward_path>("The node to head for.").shown_for<&K::heading>({TOWARD_A_NODE});
	setting<&K::toward_variable>(
			"Head for the node held in this variable instead, so a machine can change whom it chases.")
			.shown_for<&K::heading>({TOWARD_A_NODE});
	setting<&K::toward_place>(
			anything(Variant::VECTOR3), "The place to walk to. Two numbers in a 2D game, three in a 3D one.")
			.shown_for<&K::heading>({TOWARD_A_PLACE});
	setting<&K::stop_within>(distance(),
			"Stop this far short of the node or place, so it does not push into it, and 0 for an enemy that hurts by "
			"touching. Of several who go aboard a ferry, give each one of his own, or the first is in the others' way. "
			"In metres in 3D or pixels in 2D.")
			.shown_if(&K::has_goal);
	setting<&K::arrived_event>(
			"Event sent the first time it gets that close. Lead on from there with it: FINISHED comes as soon as "
			"the state begins. It doesn't come below somebody on another floor: to leap up to him, take Check with "
			"Distance. Empty sends nothing.")
			.shown_if(&K::has_goal);
	setting<&K::speed>(distance(), "Full speed, in metres per second in 3D or pixels per second in 2D.")
			.shown_if(&K::has_speed);
	setting<&K::speed_variable>(
			"Read the speed from this variable instead, so one action can walk, run or limp. To run in a nested "
			"state while its parent has the Move Character, set this variable there: a second one changes nothing.")
			.shown_if(&K::has_speed);
	setting<&K::set_feel, &K::get_feel>("feel",
			choices<K::Feel>({{"CUSTOM", "Custom"}, {"TIGHT", "Tight"}, {"FLOATY", "Floaty"}, {"HEAVY", "Heavy"},
					{"ARCADE", "Arcade"}}),
			"Pick one to fill in how it speeds up, jumps and falls, worked out from Speed. Change the numbers as you "
			"like afterwards.");
	setting<&K::acceleration>(distance(),
			"Speed gained per second on the way up to full speed and back down. Zero starts and stops on the spot.");
	setting<&K::turn_to_face>("Turn the body to face the way it is going.");
	setting<&K::turn_speed>(range("0,30,0.1,or_greater,hide_slider"),
			"How quickly it turns to face the way it goes. Higher is quicker. 10 has it round in about a fifth of a "
			"second, and 2 is a slow, heavy turn of about a second.");
	setting<&K::falls>(
			"Pulled down by gravity while it is off the ground. Turn it off for a top-down game. A 2D body whose "
			"Motion Mode is Floating is seen from above and never falls, even with this ticked. Seen from the side "
			"where nobody ever falls, as under water, a moving platform carries only those who ask for a floor: add a "
			"Check for Touching, On Floor, that runs on Every Frame. A hero who is seen from above in a house and from "
			"the side in its cellar needs Set Property for his `motion_mode`: 1 in the house, so that no cart drags "
			"him along, and 0 in the cellar, or he won't fall. Without this, Set Velocity lifts nobody.");
	setting<&K::gravity>(distance(), "How strongly it is pulled down. Zero uses the project's own gravity setting.")
			.shown_if(&K::does_fall);
	setting<&K::falls_faster_than_it_rises>(range("0,4,0.01,or_greater,hide_slider"),
			"How much harder gravity pulls on the way down than on the way up. 1 is a plain arc, and more lets a jump "
			"rise floatily and drop smartly.")
			.shown_if(&K::does_fall);
	setting<&K::floats_at_the_top>(range("0,2,0.01,or_greater,hide_slider"),
			"Gravity around the top of a jump, as a share of its usual strength. Below 1 the body hangs there for a "
			"moment, and 1 is a plain arc.")
			.shown_if(&K::does_fall);
	setting<&K::fastest_fall>(distance(),
			"The fastest it ever falls, in metres per second in 3D or pixels per second in 2D. Zero sets no limit.")
			.shown_if(&K::does_fall);
	setting<&K::slips_round_corners>(distance(),
			"When a rising jump only just clips the corner of a ceiling, slip this far sideways and carry on up, in "
			"metres in 3D or pixels in 2D. Zero bumps. For a game seen from the side, which is any 2D game, or a 3D "
			"one whose Space is Side On.")
			.shown_if(&K::does_fall);
	setting<&K::acceleration_in_the_air>(distance(),
			"Speed gained per second while it is off the ground. Zero uses Acceleration. While both are zero, "
			"whoever lets go of a rope or jumps off a train loses its speed at once.")
			.shown_if(&K::does_fall);
	ClassDB::bind_method(D_METHOD("_warn_move", "m", "index", "which", "body"), &K::_warn_move);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("feels"), &K::feels);
	ClassDB::bind_method(D_METHOD("_get_linked_undo_properties", "property", "value"), &K::_get_linked_undo_properties);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("the_top_lasts"), &K::the_top_lasts);
}

// ---- Feels ----

/// Falls faster than it rises, floats at the top; then for each unit of speed: acceleration, the same in the air, and the
/// fastest fall.
Dictionary SCMoveCharacterAction::feels() {
	Dictionary all;
	all[TIGHT] = Array::make(2.0, 0.5, 12.0, 8.0, 4.0);
	all[FLOATY] = Array::make(1.2, 0.25, 6.0, 4.0, 2.5);
	all[HEAVY] = Array::make(2.4, 0.9, 8.0, 2.0, 5.0);
	all[ARCADE] = Array::make(1.0, 1.0, 0.0, 0.0, 0.0);
	return all;
}

void SCMoveCharacterAction::set_feel(Feel value) {
	const Array numbers = feels().get(value, Array());
	if (!numbers.is_empty()) {
		falls_faster_than_it_rises = numbers[0];
		floats_at_the_top = numbers[1];
		acceleration = (double)numbers[2] * speed;
		acceleration_in_the_air = (double)numbers[3] * speed;
		fastest_fall = (double)numbers[4] * speed;
	}
	list_settings_anew(this);
}

PackedStringArray SCMoveCharacterAction::_get_linked_undo_properties(
		const StringName &property, const Variant &value) const {
	if (property != SC_NAME("feel")) {
		return PackedStringArray();
	}
	return {"falls_faster_than_it_rises", "floats_at_the_top", "acceleration", "acceleration_in_the_air",
			"fastest_fall"};
}

// ---- Words ----

String SCMoveCharacterAction::direction_words() const {
	return direction_variable.is_empty() ? said(direction) : String(direction_variable);
}

String SCMoveCharacterAction::_summary() const {
	switch (heading) {
		case TOWARD_A_PLACE: return vformat("Walk to %s", from_variables.get("toward_place", said(toward_place)));
		case TOWARD_A_NODE: {
			const String node = toward_variable.is_empty() ? name_in_line(toward_path, "") : String(toward_variable);
			return vformat("Walk toward %s", node.is_empty() ? "nothing yet" : node);
		}
		case A_VELOCITY: return vformat("Walk at a velocity of %s", direction_words());
		default: return vformat("Walk %s at %s", direction_words(), number(speed));
	}
}

void SCMoveCharacterAction::_warn_move(SCMachineBase *m, int index, int which, Node *body) {
	String problem;
	if (which == NOT_A_CHARACTER && body) {
		problem = vformat("%s is not a character body (CharacterBody2D or CharacterBody3D), so it cannot walk. Use a "
						  "ready-made player, or Translate or Move To for anything else.",
				body->get_name());
	} else if (which == NO_BODY) {
		problem = vformat("there is no node at %s, so nothing walks. Pick the character body under Body.",
				name_in_line(body_path, "Self"));
	} else if (which == NO_NODE_PICKED) {
		problem = "it is set to head Toward A Node, but no node is picked, so it stands still. Pick the node under "
				  "Toward, or read it from a variable.";
	} else if (which == NO_NODE_THERE) {
		problem = vformat("it is set to head toward %s, but there is no node there, so it stands still.", toward_path);
	} else {
		return;
	}
	complain(m, index, "%s", problem);
}
