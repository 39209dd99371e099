// The words of Play Animation; see the header.
#include "kinds/animation/play_animation.h"

#include "kinds/summary_parts.h"

static Dictionary nothing_to_remember() {
	Dictionary record;
	record.make_read_only();
	return record;
}

void SCPlayAnimationAction::_bind_methods() {
	using K = SCPlayAnimationAction;
	about<K>(
			"Play a clip on an AnimationPlayer, choosing how fast, how smoothly it takes over from the clip before it, "
			"and whether to wait for it to end. For a character, When Moving plays another clip while it moves, idle "
			"standing and walk moving in one state, and Pace keeps the walk in step with how fast it really goes, so "
			"its feet never slide.");
	setting<&K::player_path>(
			"The AnimationPlayer. Leave empty for Self when it is one, or the first AnimationPlayer under Self, "
			"whatever it is called.");
	setting<&K::animation_name>(
			"The clip's name. Read it from a variable with Wait For End off and the clip follows the variable while "
			"the state runs. One action can then give a jump clip rising and a fall clip coming down.");
	setting<&K::backwards>("Run the clip from its end to its start, so a door can close with the opening clip.");
	setting<&K::blend_seconds>(SC::seconds(),
			"Seconds to take over from whatever was playing before. Zero swaps at once, which suits a door or a lift "
			"but looks abrupt on a person. A tenth of a second or so carries a walk into a run without a jolt.");
	setting<&K::speed>(
			"How fast to play it. 1 is the clip's own speed, 2 twice as fast, and 0.5 half. Read it from a variable "
			"and the clip keeps in step with that variable while it plays, so a run can match how fast the character "
			"is really moving and the feet do not skate.");
	setting<&K::wait_for_end>(
			"Finish only when the clip ends. Off finishes at once and lets it play on. A looping clip never ends, so "
			"with one of those it finishes straight away.")
			.shown_if([](const K &k) { return !k.follows_movement(); });
	setting<&K::when_moving>(
			"Play this clip while the character moves, such as walk, and the one above again once it stands still. It "
			"keeps switching for as long as the state runs. Empty always plays the one above.");
	setting<&K::loops>(
			"Play the clip round and round, even when the file says it plays once, as models from elsewhere often come "
			"that way. Idle, walk and run want it, but a jump or an attack does not.");
	setting<&K::pace>(SC::distance(),
			"With When Moving, the speed, in pixels or metres a second, the moving clip was made for. It plays faster "
			"or slower as the character goes faster or slower, so the feet keep up with the ground. Zero plays it at "
			"Speed.")
			.shown_if(&K::follows_movement);
	ClassDB::bind_method(D_METHOD("_warn_play", "m", "index", "which", "node", "wanted"), &K::_warn_play);
	ClassDB::bind_static_method("SCPlayAnimationAction", D_METHOD("find_under", "from", "kind", "record"),
			&K::find_under, DEFVAL(nothing_to_remember()));
}

bool SCPlayAnimationAction::follows_movement() const {
	return !when_moving.is_empty() || !is_typed_in(SC_NAME("when_moving"));
}

bool SCPlayAnimationAction::_finishes_as_it_starts() const {
	return (!wait_for_end && is_typed_in(SC_NAME("wait_for_end"))) || follows_movement();
}
bool SCPlayAnimationAction::_works_after_finishing() const {
	const bool follows_variable = !is_typed_in(SC_NAME("animation_name")) && !wait_for_end;
	return !is_typed_in(SC_NAME("speed")) || follows_movement() || follows_variable;
}
TypedArray<StringName> SCPlayAnimationAction::_optional_names() const { return Array::make(SC_NAME("when_moving")); }

String SCPlayAnimationAction::_summary() const {
	const String moving = when_moving.is_empty() ? String() : vformat(", %s when moving", when_moving);
	const bool is_own_speed = !is_typed_in(SC_NAME("speed")) || Math::is_equal_approx(speed, 1.0);
	return vformat("Play %s%s%s%s", animation_name, moving, is_own_speed ? String() : vformat(" at %sx", speed),
			on_node(player_path));
}

void SCPlayAnimationAction::_warn_play(SCMachineBase *m, int index, int which, Node *node, const StringName &wanted) {
	if (which == NO_PLAYER) {
		const String problem = node ? vformat("%s is not an AnimationPlayer", node->get_name())
									: String("no AnimationPlayer was found");
		say_warning(
				vformat("Play Animation on %s: %s. It wants an AnimationPlayer. Leave Player empty and it looks for "
						"one under the node the machine works on.",
						name_of(m), problem));
	} else if (which == NOT_FORWARDS) {
		complain(m, index,
				" has Speed set to %s. Speed is how many times the clip's own speed to play at, so it has to be above "
				"zero, and the clip plays at its own speed instead. To run it the other way, tick Backwards.",
				speed);
	} else if (!node) {
		return;
	} else if (which == NO_CLIP) {
		say_warning(vformat("Play Animation on %s: %s has no animation called \"%s\".", name_of(m), node->get_name(),
				animation_name));
	} else if (which == A_TREE_PLAYS_IT) {
		complain(m, index,
				"%s is played by the AnimationTree %s, which decides what it shows, so a clip of its own can't be "
				"seen. Use Travel To or Set Tree Parameter for a clip in an AnimationTree.",
				node->get_name(), wanted);
	} else if (which == NO_CLIP_OF_VARIABLE && !is_typed_in(SC_NAME("animation_name"))) {
		complain(m, index,
				"%s has no animation called \"%s\", which %s now says. Pick one from its list, or put one of its names "
				"in the variable.",
				node->get_name(), wanted, from_variables[SC_NAME("animation_name")]);
	} else if (which == NO_CLIP_FOR_MOVING) {
		complain(m, index, "%s has no animation called \"%s\". Pick one from its list.", node->get_name(), wanted);
	}
}

/// The same search as first_node_of in world/found_node.h, for a class that is only known by its name.
static Node *first_node_called(Node *root, const String &kind) {
	if (root->is_class(kind)) {
		return root;
	}
	Node *called_like_it = kind.is_empty() ? nullptr : root->get_node_or_null(kind);
	if (called_like_it && called_like_it->is_class(kind)) {
		return called_like_it;
	}
	for (int i = 0; i < root->get_child_count(); i++) {
		if (Node *found = first_node_called(root->get_child(i), kind)) {
			return found;
		}
	}
	return nullptr;
}

Node *SCPlayAnimationAction::find_under(Node *from, const String &kind, Dictionary record) {
	if (!from) {
		return nullptr;
	}
	const String key = "found_" + kind;
	Node *known = live_node(record.get(key, Variant()));
	if (known && is_at_or_under(known, from)) {
		return known;
	}
	Node *found = first_node_called(from, kind);
	if (found && !record.is_read_only()) {
		record[key] = found;
	}
	return found;
}
