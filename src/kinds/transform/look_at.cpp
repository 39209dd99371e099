// The words of Look At; see the header.
#include "kinds/transform/look_at.h"

void SCLookAtAction::_bind_methods() {
	using K = SCLookAtAction;
	about<K>(
			"Turn a node to face another node, the mouse pointer, a place, or a direction, at once or over time. Works "
			"in 2D and in 3D. In 3D it keeps the node upright unless Tilt is on. It keeps facing it for as long as "
			"the state runs, so a turret set to The Mouse follows the pointer.");
	setting<&K::node_path>("Node that turns. Leave empty for Self, the node this Machine works on.");
	setting<&K::face>(choices<K::Face>({{"A_NODE", "A Node"}, {"THE_MOUSE", "The Mouse"}, {"A_PLACE", "A Place"},
							  {"A_DIRECTION", "A Direction"}}),
			"What to face.");
	setting<&K::look_at_path>("Node to face, for A Node.").shown_for<&K::face>({A_NODE});
	setting<&K::place>(anything(Variant::VECTOR3),
			"The place to face, for A Place, with two numbers in a 2D game and three in a 3D one.")
			.shown_for<&K::face>({A_PLACE});
	setting<&K::direction>(anything(Variant::VECTOR2),
			"The direction to face, for A Direction, read as the world's own. It is two numbers in a 2D game. In a 3D "
			"one, two numbers are across and forward, as Get Input Vector gives them.")
			.shown_for<&K::face>({A_DIRECTION});
	setting<&K::turn_speed>(SC::range("0,720,0.1,or_greater,suffix:°,hide_slider"),
			"Degrees per second. Zero snaps to face it in one step.");
	setting<&K::tilt>("Also tilt up and down, in a 3D game, with The Mouse towards whatever it points at. Off keeps "
					  "the node level.");
	setting<&K::finish_within_degrees>(
			SC::range("0,180,0.1,suffix:°,hide_slider"), "Finish once it is facing within this many degrees.");
	ClassDB::bind_method(D_METHOD("_warn_look", "m", "index", "which", "target"), &K::_warn_look);
}

String SCLookAtAction::_summary() const {
	String prefix = node_path.is_empty() ? String() : name_in_line(node_path) + ": ";
	switch (face) {
		case THE_MOUSE: return prefix + "Look at the mouse";
		case A_PLACE: return prefix + "Look at " + said(place);
		case A_DIRECTION: return prefix + "Face along " + said(direction);
		default: return prefix + "Look at " + name_in_line(look_at_path, "(nothing picked yet)");
	}
}

void SCLookAtAction::_warn_look(SCMachineBase *m, int index, int which, Node *target) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at %s to turn. Pick it under Node, or leave Node empty for Self.",
				name_in_line(node_path));
	} else if (which == NO_TARGET) {
		const String problem =
				look_at_path.is_empty() ? String("no node is picked") : vformat("there is no node at %s", look_at_path);
		complain(m, index,
				"%s, so there is nothing to face. Pick the node to face under Look At, or choose another Face.",
				problem);
	} else if (which == NO_PLACE && target) {
		complain(m, index, "%s.", no_place_words(target, "Look At"));
	}
}
