// The Procedural Placement kind; see the header.
#include "kinds/scene/placement.h"

#include "common/files.h"
#include "common/names.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

void SCProceduralPlacementAction::_bind_methods() {
	using K = SCProceduralPlacementAction;
	about<K>("Put many copies of a scene over an area at once, such as trees in a forest, rocks on a hillside, grass "
			 "tufts, crates in a warehouse or enemies across an arena. The area is a collision shape drawn over the "
			 "ground, the same as Instantiate's Somewhere Inside uses. In 3D it can be a box, sphere, cylinder or "
			 "capsule, and they stand at the height of the shape's middle. In 2D it can be a rectangle, circle or "
			 "capsule. Scatter puts Count of them anywhere in the area. Grid puts one in each cell of a grid across "
			 "it, neat rows for a crop field or an orchard, nudged off the lines by Jitter for something wilder. By "
			 "Chance picks places evenly at random. By Noise gathers them in clumps with gaps between, the way woods "
			 "and clearings look, following Godot's FastNoiseLite. The same seed places everything in the same places "
			 "every time, so a world made this way comes out the same when the game is loaded. Seed 0 follows the "
			 "game's own random choices, which Random Seed sets.");
	setting<&K::scene_path>(hinted(PROPERTY_HINT_FILE, "*.tscn"),
			"The scene to put down, picked from your scenes by name, such as a tree, a rock or an enemy.");
	setting<&K::area_path>("The area to fill, as a collision shape or a node with one under it. Leave empty for Self.");
	setting<&K::parent_path>(
			"Where to add them under. Empty adds them under the current scene. In 2D, pick a node above the player in "
			"the scene, or what is placed is drawn on top of them.");
	setting<&K::layout>(choices<Layout>({{"SCATTER", "Scatter"}, {"GRID", "Grid"}}),
			"Scatter puts Count of them anywhere in the area. Grid puts one in each cell of a grid across it.");
	setting<&K::count>(range("0,100,1,or_greater,hide_slider"),
			"For Scatter, how many to put down. By Noise they all go in the clumps, and fewer are placed if the clumps "
			"have no more room.")
			.shown_for<&K::layout>({SCATTER});
	setting<&K::cell_size>(range("0.01,100,0.01,or_greater,hide_slider"),
			"For Grid, how far apart the cells are, in metres in 3D or pixels in 2D.")
			.shown_for<&K::layout>({GRID});
	setting<&K::jitter>(range("0,1,0.01,hide_slider"),
			"For Grid, how far each one may be nudged from the middle of its cell, as a share of a cell. 0 keeps neat "
			"rows, and 1 lets it go anywhere in its cell.")
			.shown_for<&K::layout>({GRID});
	setting<&K::by>(choices<By>({{"CHANCE", "Chance"}, {"NOISE", "Noise"}}),
			"By Chance places them evenly at random, while By Noise gathers them in clumps with gaps between.");
	setting<&K::chance>(range("0,1,0.01,hide_slider"),
			"For a Grid By Chance, how likely each cell is to get one, from 0 for never to 1 for always.")
			.shown_if([](const K &k) { return k.layout == GRID && k.by == CHANCE; });
	setting<&K::frequency>(range("0.001,1,0.001,or_greater,hide_slider"),
			"For By Noise, how big the clumps are. A smaller number makes bigger woods and wider clearings. A bigger "
			"one makes many small clumps.")
			.shown_for<&K::by>({NOISE});
	setting<&K::threshold>(range("-1,1,0.01,hide_slider"),
			"For By Noise, how much of the area the clumps cover, from -1 for nearly all of it to 1 for nearly none. 0 "
			"covers about half.")
			.shown_for<&K::by>({NOISE});
	setting<&K::random_rotation>(
			"Turn each one a random way round, about its up in 3D or flat on the screen in 2D. Trees and rocks look "
			"less alike.");
	setting<&K::placement_seed>(
			"The same number puts everything in the same places every time. 0 follows the game's own random choices.");
	setting<&K::store_seed_in>(
			"The variable the seed used goes into, to place the same again after loading a saved game. Empty stores "
			"nothing.");
	setting<&K::clear_first>(
			"Take away the copies of this scene that Procedural Placement put under the same parent before, so running "
			"it again replaces the old ones by a new set.");

	ClassDB::bind_method(
			D_METHOD("_warn_placement", "m", "index", "which", "about", "extra", "most"), &K::_warn_placement);
}

TypedArray<StringName> SCProceduralPlacementAction::_optional_names() const {
	return Array::make(SC_NAME("store_seed_in"));
}

String SCProceduralPlacementAction::_summary() const {
	const String scene = scene_path.is_empty() ? not_picked() : resource_path(scene_path).get_file().get_basename();
	const String area = name_in_line(area_path, "Self");
	const String clumps = by == NOISE ? " in clumps" : "";
	if (layout != GRID) {
		return vformat("Scatter %d %s over %s%s", count, scene, area, clumps);
	}
	const String odds =
			by == CHANCE && chance < 1.0 ? vformat(", %d%% chance each", nearest_whole(chance * 100)) : String();
	return vformat("Fill %s with %s, %s apart%s%s", area, scene, number(cell_size), clumps, odds);
}

void SCProceduralPlacementAction::_warn_placement(
		SCMachineBase *m, int index, int which, const Variant &about, const Variant &extra, int most) {
	const Node *node = live_node(about);
	switch (which) {
		case NO_SCENE:
			complain(m, index, "%s, so nothing is placed. Pick the scene under Scene Path.",
					scene_path.is_empty() ? String("no scene is picked") : scene_path + " could not be loaded");
			break;
		case NO_AREA:
			complain(m, index,
					"%s has no box, sphere, cylinder, capsule, rectangle or circle collision shape marking out the "
					"area, so nothing is placed. Pick one under Area, or add a CollisionShape under it.",
					node ? name_of(node) : name_in_line(area_path, "Self"));
			break;
		case NONE_WANTED:
			complain(m, index, "Count is %d, so nothing is placed. Set how many to put down.", count);
			break;
		case NO_CELL_SIZE:
			complain(m, index, "Cell Size is %s, and a grid needs cells of some size, so nothing is placed.",
					number(cell_size));
			break;
		case TOO_MANY_CELLS:
			if (node) {
				complain(m, index,
						"a grid of %s cells across %s has %d cells, and %d is the most at once, so nothing is placed. "
						"Make the cells bigger or the area smaller.",
						number(cell_size), name_of(node), extra, most);
			}
			break;
		case TOO_MANY_WANTED:
			complain(m, index, "Count is %d, and %d is the most at once, so %d are placed.", count, most, most);
			break;
		case NO_PARENT:
			complain(m, index,
					"Parent points at nothing, so they are added under the current scene instead. Pick the node to add "
					"them under.");
			break;
		default: {
			const bool deep = extra.get_type() == Variant::VECTOR3;
			complain(m, index,
					"%s is %s scene and the area is %s, so it cannot be put in place. Use a %s scene, or an area of "
					"its kind.",
					resource_path(scene_path).get_file(),
					Object::cast_to<Node3D>(node)			? "a 3D"
							: Object::cast_to<Node2D>(node) ? "a 2D"
															: "neither a 2D nor a 3D",
					deep ? "in 3D" : "in 2D", deep ? "3D" : "2D");
			break;
		}
	}
}
