// The words of Punch; see the header.
#include "kinds/transform/punch.h"

#include "kinds/transform/words.h"

void SCPunchAction::_bind_methods() {
	using K = SCPunchAction;
	about<K>(
			"Kick a node's position, rotation or scale and let it spring back to where it was, wobbling as it settles. "
			"Think of a coin that squashes and stretches as it is picked up, an enemy that shudders when it is hit, or "
			"a button that bounces when it is pressed. Works on a 2D node, a 3D one and a Control. The kick is added "
			"to whatever the node is doing and taken off again as it springs back, the way Godot's Tween eases with "
			"its Elastic transition, so a character still walks while it shudders and two punches close together add "
			"up and never fight. It always ends where it began, even when the state is left part way. A Control whose "
			"pivot has not been moved grows and turns about its middle rather than its top left corner.");
	setting<&K::node_path>("Node to punch. Leave empty for Self, the node this Machine works on.");
	setting<&K::what>(choices<K::What>({{"POSITION", "Position"}, {"ROTATION", "Rotation"}, {"SCALE", "Scale"}}),
			"What to kick. Position knocks it aside, Rotation twists it, and Scale squashes or stretches it.");
	setting<&K::amount>(anything(Variant::VECTOR3, SCTakes::NUMBERS),
			"How big the kick is. For Scale, how much to add to its size. (0.3, -0.3) makes it 30% wider and 30% "
			"shorter for a moment. For Position, how far to knock it, in metres in 3D or pixels in 2D. For Rotation, "
			"degrees. A 2D node or a Control uses the first number, and a 3D node tips, turns and rolls by all three.");
	setting<&K::duration>(SC::seconds(), "Seconds it takes to spring back and settle. Longer wobbles for longer.");
	setting<&K::wait_for_end>("Finish only once it has settled. Off finishes at once and lets it wobble on, even after "
							  "the state is left.");
	ClassDB::bind_method(D_METHOD("_warn_punch", "m", "index", "which", "node"), &K::_warn_punch);
}

bool SCPunchAction::_finishes_as_it_starts() const {
	return (!wait_for_end && is_typed_in("wait_for_end")) || (duration <= 0 && is_typed_in("duration"));
}

String SCPunchAction::_summary() const {
	String name = name_in_line(node_path, "");
	const char *kicked = what == POSITION ? "position" : what == ROTATION ? "rotation" : "scale";
	const String degrees = what == ROTATION && is_number(amount) ? String::utf8("°") : String();
	return vformat("Punch %s %s by %s%s", name.is_empty() ? String("the") : name + "'s", kicked, said(amount) + degrees,
			duration > 0 ? vformat(" for %s s", number(duration)) : String());
}

void SCPunchAction::_warn_punch(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_PLACE) {
		warn_pick_node(this, m, index,
				node ? vformat("%s is not a 2D node, a 3D node or a Control, so it has no position, rotation or scale "
							   "to punch",
							   node->get_name())
					 : String("there is no node here to punch"));
	} else if (which == RIGID && node) {
		complain(m, index,
				"%s is a RigidBody2D, which Godot's physics keeps at its own size, so its scale cannot change. Punch "
				"the picture under it instead.",
				node->get_name());
	} else if (which == NO_TIME) {
		complain(m, index,
				"Duration is %s, so there is no time to spring back and nothing shows. Give it a Duration, such as "
				"0.5.",
				number(duration));
	}
}
