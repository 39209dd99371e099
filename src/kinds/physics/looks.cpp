// The kinds that look for things; see the header.
#include "kinds/physics/looks.h"

// ---- Looking along a line ----

/// What both kinds ask about the line.
template <typename K>
static void line_settings(const char *toward) {
	const auto looks_along = [](const K &k) { return k.toward_path.is_empty(); };
	setting<&K::from_path>("Where the line starts. Leave empty for Self, the node this Machine works on.");
	setting<&K::toward_path>(toward);
	setting<&K::direction>(anything(Variant::VECTOR3),
			"The direction to look, in the world's directions unless Local Space is on. A 2D look uses X and Y, where "
			"Y counts downward on screen, so the ground under a foot is Y of 1 in 2D and Y of -1 in 3D.")
			.shown_if(looks_along);
	setting<&K::local_space>("Treat the direction as the start node's own, so forward means its forward. A 2D "
							 "character whose picture looks left isn't turned by that. To look ahead of it, put a "
							 "marker under it, pick that under From, and have Look At turn the marker along the "
							 "direction in which the character walks.")
			.shown_if(looks_along);
	setting<&K::distance>(distance(), "How far to look, in metres in 3D or pixels in 2D.").shown_if(looks_along);
	setting<&K::spread>(range("0,180,0.1,suffix:°,hide_slider"),
			"Aim up to this many degrees off at random, as a gun that is not perfectly accurate does. Each look picks "
			"a new direction inside that cone, and 0 looks exactly along the direction. Read it from a variable to "
			"have moving or firing widen it.")
			.shown_if(looks_along);
	setting<&K::layers>(layers_3d(),
			"What the line can hit, by layer. World is walls, ground and anything you add yourself. The ready-made "
			"player, enemies and pickups each have a layer of their own. Areas are hit only on the Pickups layer and "
			"the Hit And Hurt Boxes layer, so a trigger never stops a look for the ground.");
}

/// How far and which way: "ahead 5" or "5 along (0, -1, 0)".
template <typename K>
static String line_in_words(const K &k) {
	const bool is_ahead = k.local_space && to_vector3(k.direction).normalized().is_equal_approx(Vector3(0, 0, -1));
	return is_ahead ? vformat("ahead %s", K::number(k.distance))
					: vformat("%s along %s", K::number(k.distance), K::said(k.direction));
}
static String spread_in_words(double spread) {
	constexpr double NONE = 0.00001;
	return std::abs(spread) < NONE ? String() : vformat(String::utf8(", spread %s°"), SCMachineAction::number(spread));
}

// ---- Raycast ----

void SCRaycastAction::_bind_methods() {
	using K = SCRaycastAction;
	about<K>(
			"Look along a line and see what is there, such as the ground under a foot, a wall ahead or the thing a gun "
			"is pointing at. Stores what it found in variables and can send an event either way. Works in 2D and in "
			"3D, using whichever world the node it starts from lives in. A laser's state that only hurts and leads "
			"back here needs a Wait.");
	line_settings<K>("Look toward this node, reaching as far as the node. A clear line of sight to it is a miss, and "
					 "something in the way is a hit, stored as what blocks the view. It can be read from a variable, "
					 "such as the player. The line ends at the node's own place, which is often at its feet. Pick a "
					 "marker at eye height to look over what lies on the floor. Leave empty to look along the "
					 "direction.");
	setting<&K::store_node_in>("The variable the node hit goes into. Emptied when nothing is hit.");
	setting<&K::store_point_in>("The variable the point hit goes into.");
	setting<&K::store_distance_in>("The variable the distance to the hit goes into. After a miss, the last one stays.");
	setting<&K::store_normal_in>(
			"The variable the way the surface hit faces goes into, such as straight out of a wall or up from a floor. "
			"Spawn can use it to stand a mark or sparks on that surface.");
	setting<&K::hit_event>(
			"Sent when something is hit. That happens on the first look, and then only when the line goes from hitting "
			"nothing to hitting something, not every frame it stays hit.");
	setting<&K::miss_event>(
			"Sent when nothing is hit. That happens on the first look, and then only when the line goes from hitting "
			"something to hitting nothing.");
	ClassDB::bind_method(D_METHOD("_warn_raycast", "m", "index", "which", "from"), &K::_warn_raycast);
}

String SCRaycastAction::_summary() const {
	return toward_path.is_empty() ? vformat("Look %s%s", line_in_words(*this), spread_in_words(spread))
								  : vformat("Look toward %s", name_in_line(toward_path));
}

void SCRaycastAction::_warn_raycast(SCMachineBase *m, int index, int which, Node *from) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node to look from. Pick one under From.");
	} else if (which == NO_PLACE && from) {
		complain(m, index,
				"%s is not a 2D or a 3D node, so it has no place to look from and never hits anything. Pick one that "
				"is under From.",
				name_of(from));
	}
}

// ---- Raycast All ----

void SCRaycastAllAction::_bind_methods() {
	using K = SCRaycastAllAction;
	about<K>("Look along a line and find everything on it, not only the first thing, such as every enemy in a row that "
			 "a bullet goes through, the crates a laser burns through or the walls between two rooms. Stores lists, "
			 "nearest first, and can send an event either way. Works in 2D and in 3D, using whichever world the node "
			 "it starts from lives in.");
	line_settings<K>(
			"Find everything between the start and this node, but not the node itself. It can be read from a variable, "
			"such as the player. Leave empty to look along the direction.");
	setting<&K::max_results>(range("1,100,1,or_greater,hide_slider"),
			"The most things found on one look, nearest first. A bullet that goes through two enemies at most is 2.");
	setting<&K::store_nodes_in>("The Array variable the nodes found go into, nearest first. Empty stores nothing.");
	setting<&K::store_points_in>("The Array variable the points hit go into, in the same order.");
	setting<&K::store_distances_in>("The Array variable the distances to each hit go into, in the same order.");
	setting<&K::store_normals_in>("The Array variable the ways the surfaces hit face go into, in the same order.");
	setting<&K::hit_event>(
			"Sent when anything is hit. That happens on the first look, and then only when the line goes from hitting "
			"nothing to hitting something.");
	setting<&K::miss_event>(
			"Sent when nothing is hit. That happens on the first look, and then only when the line goes from hitting "
			"something to hitting nothing.");
	ClassDB::bind_method(D_METHOD("_warn_raycast_all", "m", "index", "which", "from"), &K::_warn_raycast_all);
}

TypedArray<StringName> SCRaycastAllAction::_optional_names() const {
	return Array::make(SC_NAME("store_nodes_in"), SC_NAME("store_points_in"), SC_NAME("store_distances_in"),
			SC_NAME("store_normals_in"), SC_NAME("hit_event"), SC_NAME("miss_event"));
}

String SCRaycastAllAction::_summary() const {
	if (!toward_path.is_empty()) {
		const String target = name_in_line(toward_path);
		return store_nodes_in.is_empty() ? vformat("Find everything toward %s", target)
										 : vformat("%s = everything between here and %s", store_nodes_in, target);
	}
	const String line = "everything " + line_in_words(*this) + spread_in_words(spread);
	return store_nodes_in.is_empty() ? "Find " + line : vformat("%s = %s", store_nodes_in, line);
}

void SCRaycastAllAction::_warn_raycast_all(SCMachineBase *m, int index, int which, Node *from) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node here to look from. Pick one under From.");
	} else if (which == NO_PLACE && from) {
		complain(m, index, "%s is not a 2D or a 3D node, so it has no place to look from. Pick one that is under From.",
				name_of(from));
	} else if (which == NOTHING_TOWARD) {
		complain(m, index,
				"Toward points at nothing, so there is nothing to look toward. Pick a node there, or empty it to look "
				"along the direction.");
	} else if (which == NO_RESULTS) {
		complain(m, index, "Max Results is %d, so it can find nothing. Set it to 1 or more.", max_results);
	}
}

// ---- Shape Cast ----

void SCShapeCastAction::_bind_methods() {
	using K = SCShapeCastAction;
	about<K>(
			"Ask the physics world what is inside a circle or a box, with no Area needed. It finds every enemy caught "
			"by a sword swing, everything within a blast, or whether a spot is clear to spawn in. Or sweep the shape "
			"along a line and see what it runs into first, the way a Raycast does but with thickness. That gives a "
			"bullet as wide as it looks, whether a character fits through a gap, or a wide look for the ground. Stores "
			"what it found and can send an event either way. Works in 2D and in 3D, using whichever world the node it "
			"starts from lives in. In 3D the circle is a sphere. Nothing is added to the scene. The shape is only "
			"asked about, the moment this runs.");
	setting<&K::from_path>(
			"Where the shape is, or where the sweep starts. Leave empty for Self, the node this Machine works on.");
	setting<&K::shape>(choices<K::Shape>({{"CIRCLE", "Circle"}, {"BOX", "Box"}}),
			"The shape to look with, a circle (a ball in 3D) or a box.");
	setting<&K::radius>(range("0.01,100,0.01,or_greater,hide_slider"),
			"How big the circle is, from its middle to its edge, in metres in 3D or pixels in 2D.")
			.shown_for<&K::shape>({CIRCLE});
	setting<&K::size>(anything(Variant::VECTOR3),
			"How big the box is, edge to edge. Give two numbers in a 2D game and three in a 3D one, in metres in 3D or "
			"pixels in 2D.")
			.shown_for<&K::shape>({BOX});
	setting<&K::distance>(SC::distance(),
			"How far to sweep the shape, in metres in 3D or pixels in 2D. 0 does not sweep it, so it looks only where "
			"it is.");
	setting<&K::direction>(anything(Variant::VECTOR3),
			"Which way to sweep it, in the world's directions unless Local Space is on. A 2D sweep uses X and Y, where "
			"Y counts downward on screen.")
			.shown_if(&K::may_sweep);
	setting<&K::local_space>(
			"Treat the direction as the node's own, so forward means its forward, and turn the box with it.")
			.shown_if([](const K &k) { return k.shape == BOX || k.may_sweep(); });
	setting<&K::layers>(layers_3d(),
			"What it can find, by layer. World is walls, ground and anything you add yourself. The ready-made player, "
			"enemies and pickups each have a layer of their own.");
	setting<&K::include_areas>("Find areas, such as pickups and triggers, as well as bodies.");
	setting<&K::store_in>(
			"The variable the list of everything found goes into. That is everything inside the shape, or everything "
			"it is touching where a sweep stopped. For Each can do something to each one.");
	setting<&K::store_node_in>(
			"The variable the one thing found goes into, which is what a sweep ran into, or the nearest of everything "
			"inside. Emptied when nothing is found.");
	setting<&K::store_point_in>("The variable the point where the shape touches it goes into.");
	setting<&K::store_distance_in>(
			"The variable how far the shape went before it touched something goes into. Without a sweep, how far away "
			"the nearest thing inside is. After a miss, the last one stays.");
	setting<&K::store_normal_in>(
			"The variable the way the surface touched faces goes into, such as straight out of a wall or up from a "
			"floor.");
	setting<&K::hit_event>(
			"Sent when something is found. That happens on the first look, and then only when the shape goes from "
			"finding nothing to finding something, not every frame it keeps finding it.");
	setting<&K::miss_event>(
			"Sent when nothing is found. That happens on the first look, and then only when the shape goes from "
			"finding something to finding nothing.");
	ClassDB::bind_method(D_METHOD("_warn_shape_cast", "m", "index", "from"), &K::_warn_shape_cast);
}

String SCShapeCastAction::_summary() const {
	const String with = shape == CIRCLE ? vformat("a circle of radius %s", number(radius))
										: vformat("a box of size %s", said(size));
	return distance > 0 ? vformat("Sweep %s %s along %s", with, number(distance), said(direction))
						: "Look inside " + with;
}

void SCShapeCastAction::_warn_shape_cast(SCMachineBase *m, int index, Node *from) {
	const String reason = from
			? vformat("%s is not a 2D or 3D node, so it has no place in a physics world to look from", name_of(from))
			: String("there is no node here to cast from");
	complain(m, index, "%s. Pick a 2D or 3D node under From.", reason);
}
