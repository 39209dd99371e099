// The kind that draws for whoever tests the game; see the header.
#include "kinds/flow/draw_debug.h"

#include "kinds/flow/debug_drawings.h"

void SCDrawDebugAction::_bind_methods() {
	using K = SCDrawDebugAction;
	about<K>("Draw a line, a ray, a circle or a box in the running game, to see what a template is doing while you "
			 "test it. Show the line from a guard to the player it is chasing, the way a gun is pointing, how far a "
			 "trap reaches or the space an enemy patrols. It works in 2D and 3D games alike, drawn over everything "
			 "else. On Every Frame, which it starts on, the drawing follows the node for as long as the state runs. On "
			 "Once it is drawn where the node is at that moment, and stays for Duration seconds. The drawing is not "
			 "part of the scene and cannot be touched or hit.");
	setting<&K::shape>(choices<K::Shape>({{"LINE", "Line"}, {"RAY", "Ray"}, {"CIRCLE", "Circle"}, {"BOX", "Box"}}),
			"What to draw.");
	setting<&K::node_path>(
			"Where it is drawn, from this node for a line or a ray and round it for a circle or a box. Leave empty for "
			"Self.");
	setting<&K::to_path>(
			"The node the line goes to, such as the player a guard is chasing. Leave empty to draw to To Point "
			"instead.")
			.shown_for<&K::shape>({LINE});
	setting<&K::to_point>(anything(Variant::VECTOR3),
			"The place the line goes to, when To is empty. Use To Point Variable to use one kept in a variable, such "
			"as where the mouse is.")
			.shown_if([](const K &k) { return k.shape == LINE && k.to_path.is_empty(); });
	setting<&K::target_position>(anything(Variant::VECTOR3),
			"Where the ray ends, measured from the node and turning with it, the same as a RayCast's Target Position.")
			.shown_for<&K::shape>({RAY});
	setting<&K::radius>(distance(), "How far the circle reaches from the node.").shown_for<&K::shape>({CIRCLE});
	setting<&K::size>(anything(Variant::VECTOR3), "How wide, high and deep the box is, with the node in its middle.")
			.shown_for<&K::shape>({BOX});
	setting<&K::color>("The colour it is drawn in.");
	setting<&K::duration>(seconds(),
			"How long each drawing stays, in seconds. At 0 it stays for one frame, which on Every Frame is as long as "
			"the state runs.");
	setting<&K::debug_only>("Only while you test the game from the editor. A game exported for players draws nothing.");

	ClassDB::bind_method(D_METHOD("_warn_draw", "m", "index", "which", "from"), &K::_warn_draw);
	ClassDB::bind_static_method("SCDrawDebugAction", D_METHOD("_drawings_2d", "from"), &K::_drawings_2d);
	ClassDB::bind_static_method("SCDrawDebugAction", D_METHOD("_drawings_3d", "from"), &K::_drawings_3d);
}

String SCDrawDebugAction::_summary() const {
	const String node = name_in_line(node_path, "Self");
	String line;
	switch (shape) {
		case RAY: line = vformat("Draw a ray from %s along %s", node, said(target_position)); break;
		case CIRCLE: line = vformat("Draw a circle of radius %s round %s", number(radius), node); break;
		case BOX: line = vformat("Draw a box of %s round %s", said(size), node); break;
		default: line = vformat("Draw a line from %s to %s", node, name_in_line(to_path, said(to_point)));
	}
	return duration > 0 ? line + vformat(" for %s s", number(duration)) : line;
}

void SCDrawDebugAction::_suit_2d() {
	to_point = Vector2(0, 0);
	target_position = Vector2(0, 50);
	radius = 32.0;
	size = Vector2(64, 64);
}

void SCDrawDebugAction::_warn_draw(SCMachineBase *m, int index, int which, Node *from) {
	if (which == NO_NODE) {
		complain(m, index, "Node points at nothing, so there is nowhere to draw. Pick a node.");
	} else if (which == NO_PLACE && from) {
		complain(m, index,
				"%s is neither a 2D nor a 3D node, so it has no place to draw at. Pick a Node2D, a Control or a "
				"Node3D.",
				from->get_name());
	} else if (which == NO_END) {
		complain(m, index,
				"To points at no node, so the line has nowhere to go. Pick the node it goes to, or leave To empty and "
				"give To Point.");
	}
}

Node *SCDrawDebugAction::_drawings_2d(Node *from) { return SCDebugDrawings2D::of(from); }
Node *SCDrawDebugAction::_drawings_3d(Node *from) { return SCDebugDrawings3D::of(from); }
