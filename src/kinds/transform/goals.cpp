// The words of the kinds that take a node to a goal; see the header.
#include "kinds/transform/goals.h"

#include "kinds/transform/words.h"

// ---- Move To ----

void SCMoveToAction::_bind_methods() {
	using K = SCMoveToAction;
	about<K>("Move a node to a place over time, then finish. It suits a lift, a door, a platform, a panel sliding in "
			 "or a camera move. A platform or lift has to be an AnimatableBody2D or AnimatableBody3D: a StaticBody "
			 "leaves behind who stands on it. Works on a 2D node, a 3D one and a Control. Type the destination as a "
			 "Vector2 for 2D and a Control, or a Vector3 for 3D.");
	setting<&K::node_path>("Node to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::to>(anything(Variant::VECTOR3),
			"Where to move to, in world space unless Relative is on. Two numbers in a 2D game, three in a 3D one.");
	setting<&K::relative>("Treat the place above as an offset from where the node starts, not as a destination.");
	setting<&K::the_other_way>("Only with Relative. Go the other way, by the same amount, as a platform comes back by "
							   "the distance it went.")
			.shown_if(&K::relative);
	setting<&K::duration>(SC::seconds(), "Seconds the move takes. Zero moves it at once.");
	setting<&K::smooth>("Ease in and out. Off, it moves at a constant speed.");
	ClassDB::bind_method(D_METHOD("_warn_move", "m", "index", "node"), &K::_warn_move);
}

String SCMoveToAction::_summary() const {
	return vformat("Move%s %s %s%s%s", named_node(node_path), relative ? "by" : "to", said(to),
			relative && the_other_way ? " the other way" : "", over_words(duration));
}

void SCMoveToAction::_warn_move(SCMachineBase *m, int index, Node *node) {
	warn_pick_node(this, m, index, no_node_words(node_path, node, "move"));
}

// ---- Rotate To ----

void SCRotateToAction::_bind_methods() {
	using K = SCRotateToAction;
	about<K>("Turn a node to an angle, in degrees. Once, it turns there over Duration and finishes. On Every Frame it "
			 "is set to the angle every frame, so it follows a variable that keeps changing, such as an angle a Set "
			 "Variable adds to or the aim a stick gives. A 2D node, and a Control, turn one way only, so they have one "
			 "Angle. A 3D node has three, Tip, Turn and Roll. For a door on a hinge, turn a node that stands there, "
			 "with the door below it as a StaticBody. An AnimatableBody would stay shut for whoever walks into it, "
			 "unless its Sync To Physics is off.");
	const auto turns_there = [](const K &k) { return !k.repeats(); };
	setting<&K::node_path>("Node to turn. Leave empty for Self, the node this Machine works on.");
	setting<&K::angle>("The angle to turn to, in degrees, for a 2D node or a Control. 90 is a quarter turn clockwise. "
					   "The only way a flat thing can turn.")
			.shown_if(&shows_flat_angle);
	setting<&K::tip>("For a 3D node, degrees to tip it forward or back, around its X axis. A camera looking down is "
					 "tipped, and so is a drawbridge.")
			.shown_if(&shows_deep_angles);
	setting<&K::turn>("For a 3D node, degrees to turn it left or right, around its Y axis, the one pointing up. A "
					  "door, a turret, a character facing a new way.")
			.shown_if(&shows_deep_angles);
	setting<&K::roll>("For a 3D node, degrees to roll it to one side, around its Z axis, the one pointing forward. A "
					  "plane banking, a head tilted. The angles are the level's: to bank a plane that turns, let Tween "
					  "Property change its rotation_degrees:z.")
			.shown_if(&shows_deep_angles);
	setting<&K::relative>("Treat the angles as a turn from where the node starts, not where to end up. A relative turn "
						  "goes all the way round, so 360 spins once. Once only.")
			.shown_if(turns_there);
	setting<&K::duration>(SC::seconds(),
			"Seconds the turn takes. Zero turns it at once. Once only, because Every Frame sets it straight to the "
			"angle each frame.")
			.shown_if(turns_there);
	ClassDB::bind_method(D_METHOD("_warn_rotate", "m", "index", "node"), &K::_warn_rotate);
}

String SCRotateToAction::_summary() const {
	const String words =
			is_surely_2d(*this) ? said(angle) : angle_words(tip, turn, roll, relative ? "nothing" : "level");
	if (repeats()) {
		return vformat("Keep%s turned to %s", named_node(node_path), words);
	}
	return vformat("Rotate%s %s %s%s", named_node(node_path), relative ? "by" : "to", words, over_words(duration));
}

void SCRotateToAction::_warn_rotate(SCMachineBase *m, int index, Node *node) {
	warn_pick_node(this, m, index, no_node_words(node_path, node, "turn"));
}

// ---- Scale To ----

void SCScaleToAction::_bind_methods() {
	using K = SCScaleToAction;
	about<K>("Grow or shrink a node to a size over time, then finish. It suits a pickup that swells as it appears, an "
			 "enemy that shrinks away as it dies, a character squashed flat as it lands, or a button that grows under "
			 "the pointer. Works on a 2D node, a 3D one and a Control. The size is the node's own Scale, as the "
			 "Inspector shows it. 1 is the size it was made at, 2 twice that, and 0.5 half. A Control whose pivot has "
			 "not been moved grows about its middle rather than its top left corner.");
	setting<&K::node_path>("Node to scale. Leave empty for Self, the node this Machine works on.");
	setting<&K::to>(anything(Variant::VECTOR3, SCTakes::NUMBERS),
			"The scale to end at, with two numbers in a 2D game and three in a 3D one, one for each direction. A "
			"single number scales it the same way in every direction.");
	setting<&K::relative>(
			"Treat the scale above as a multiple of the size the node starts at, so 2 doubles it and 0.5 halves it.");
	setting<&K::the_other_way>(
			"Only with Relative. Divide by it, so a node that was doubled comes back to the size it was.")
			.shown_if(&K::relative);
	setting<&K::duration>(SC::seconds(), "Seconds the change takes. Zero changes it at once.");
	setting<&K::smooth>("Ease in and out. Off keeps a steady speed.");
	ClassDB::bind_method(D_METHOD("_warn_scale", "m", "index", "which", "node"), &K::_warn_scale);
}

String SCScaleToAction::_summary() const {
	return vformat("Scale%s %s %s%s", named_node(node_path),
			!relative				? "to"
					: the_other_way ? "down by"
									: "by",
			said(to), over_words(duration));
}

void SCScaleToAction::_warn_scale(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_SIZE) {
		warn_pick_node(this, m, index,
				node ? vformat("%s is not a 2D node, a 3D node or a Control, so it has no scale", node->get_name())
					 : String("there is no node here to scale"));
	} else if (which == RIGID && node) {
		complain(m, index,
				"%s is a RigidBody2D, which Godot's physics keeps at its own size, so its scale cannot change. Scale "
				"the picture under it instead.",
				node->get_name());
	} else if (which == DIVIDED_BY_ZERO) {
		complain(m, index,
				"The Other Way divides by To, and %s has a 0 in it, which nothing can be divided by. Put 1 where it "
				"should stay the same.",
				said(to));
	}
}
