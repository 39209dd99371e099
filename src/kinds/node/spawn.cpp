// The Instantiate kind; see the header.
#include "kinds/node/spawn.h"

#include "common/files.h"
#include "kinds/node/every_so_often.h"
#include "world/areas.h"

void SCInstantiateAction::_bind_methods() {
	using K = SCInstantiateAction;
	about<K>("Add a scene to the running game, such as an effect, a pickup, a bullet or an enemy. Its machines enter "
			 "their first states at once, so what Machine Variable hands them afterwards comes too late for those. "
			 "Give them a first state that waits for an event, and send that when the variables are set.");
	setting<&K::scene>(resource("PackedScene"),
			"The scene itself, set the way Godot's Inspector sets it. Leave it empty and pick the scene in Scene Path "
			"below, which keeps its path. A scene that makes copies of itself, as a splitter breaking into smaller "
			"ones does, cannot hold itself this way.");
	setting<&K::scene_path>(hinted(PROPERTY_HINT_FILE, "*.tscn"),
			"The scene to add, picked from your scenes by name. It is kept as the scene's path, so a scene may make "
			"copies of itself, such as a slime that splits in two. Under Scene it would hold itself, and the engine "
			"saves no such scene.");
	setting<&K::parent_path>("Where to add it under. Empty adds it under the current scene.");
	setting<&K::at>(
			choices<K::At>({{"SELF", "Self"}, {"A_NODE", "A Node"}, {"A_PLACE", "A Place"},
					{"WHERE_THE_SCENE_SAYS", "Where The Scene Says"},
					{"ONE_OF_THE_NODES_UNDER", "One Of The Nodes Under"}, {"SOMEWHERE_INSIDE", "Somewhere Inside"}}),
			"Where the new scene appears. It keeps its own size wherever it is put. At a 2D character that Turn To "
			"Face has turned to the left, it is upside down, as an arrow flies there. Turn the character with Flip "
			"Sprite instead, and a bomb stays upright. To build on a button, pick that as A Node.");
	setting<&K::at_node_path>(
			"The node it appears at, for A Node. For One Of The Nodes Under, it is the node whose children are the "
			"places to pick from. For Somewhere Inside, it is a collision shape, or a node with one under it, marking "
			"out the area. That shape can be a box, sphere, cylinder or capsule in 3D, where it appears at the height "
			"of the shape's middle, or a rectangle, circle or capsule in 2D.")
			.shown_for<&K::at>({A_NODE, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE});
	setting<&K::away_from_path>(
			"For One Of The Nodes Under and Somewhere Inside, only pick places at least At Least away from this node, "
			"such as the player, so nothing appears on top of them. When every place is that close, the farthest is "
			"used.")
			.shown_for<&K::at>({ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE});
	setting<&K::at_least>(distance(), "How far from Away From a place must be, in metres in 3D or pixels in 2D.")
			.shown_for<&K::at>({ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE});
	setting<&K::place>(anything(Variant::VECTOR3),
			"The place it appears at, for A Place. It is two numbers in a 2D game and three in a 3D one.")
			.shown_for<&K::at>({A_PLACE});
	setting<&K::offset>(anything(Variant::VECTOR3),
			"How far from there it appears, in the directions that node faces, so a bullet a little in front of a gun "
			"stays in front however the gun turns. A 2D scene uses X and Y.")
			.shown_if([](const K &k) { return k.at != WHERE_THE_SCENE_SAYS; });
	setting<&K::stand_on>("Stand it on a surface by turning it so its up points this way, for a mark on a wall or "
						  "sparks off it. Raycast's Store Normal In gives the way a surface faces. Stand On Variable "
						  "takes it. Zero keeps the turn it had. 3D only.")
			.shown_if([](const K &k) { return !shown_on_2d(&k); });
	setting<&K::store_in>("Store the new node in this variable, so later actions can use it. Empty stores nothing.");
	setting<&K::every_seconds>(seconds(),
			"Keep spawning another one every this many seconds for as long as the state runs, as with a gun firing "
			"while the trigger is held or a spawner dropping enemies. Zero spawns just the one.");
	setting<&K::warning_scene>(resource("PackedScene"),
			"Show this scene where it will appear first, such as a flashing mark, so the player sees it coming. After "
			"Warning Seconds the warning goes and the scene appears in its place.");
	setting<&K::warning_seconds>(seconds(), "How long the warning shows before the scene appears.")
			.shown_if([](const K &k) { return k.warning_scene.is_valid(); });

	ClassDB::bind_method(D_METHOD("_warn_spawn", "m", "index", "which"), &K::_warn_spawn);
	ClassDB::bind_method(D_METHOD("_spawn", "m", "index"), &K::_spawn);
	ClassDB::bind_static_method("SCInstantiateAction", D_METHOD("_shape_of", "holder"), &area_shape_of);
	ClassDB::bind_static_method("SCInstantiateAction", D_METHOD("add_later", "parent", "child"), &K::add_later);
}

void SCInstantiateAction::add_later(Node *parent, Node *child) {
	if (parent && child) {
		add_child_later(parent, child);
	}
}

String SCInstantiateAction::_summary() const {
	const String path = scene.is_valid() ? scene->get_path() : resource_path(scene_path);
	const bool is_picked = scene.is_valid() || !scene_path.is_empty();
	const String line = vformat("Spawn %s", is_picked ? path.get_file().get_basename() : not_picked());
	return every_seconds > 0 ? vformat("%s every %s s", line, number(every_seconds)) : line;
}

bool SCInstantiateAction::_needs_every_tick() const { return acts_every_so_often(*this); }

void SCInstantiateAction::_spawn(SCMachineBase *m, int index) {
	SCMachineBase::native_action(SC_NAME("spawn"), ONE_MORE, this, m, index);
}

void SCInstantiateAction::_warn_spawn(SCMachineBase *m, int index, int which) {
	switch (which) {
		case SCENE_NOT_LOADED:
			complain(m, index, " could not load %s, so nothing appears. Pick the scene again in its Scene list.",
					scene_path);
			break;
		case NO_SCENE: complain(m, index, " has no scene picked, so nothing appears. Pick one under Scene."); break;
		case NO_PARENT:
			complain(m, index,
					"Parent points at nothing, so the new one goes into the scene being played instead. Pick the node "
					"it goes under.");
			break;
		case NO_PLACE: {
			const Node *node = machine_node_at(m, at_node_path);
			complain(m, index,
					" is set to %s, but %s, so it appears where its own scene puts it instead. Pick the node under At "
					"Node.",
					at == A_NODE ? "A Node" : "One Of The Nodes Under",
					node ? vformat("%s has no nodes under it to pick from", name_of(node))
						 : String("At Node points at nothing"));
			break;
		}
		case NO_AREA:
			complain(m, index,
					" is set to Somewhere Inside, but %s has no box, sphere, cylinder, capsule, rectangle or circle "
					"collision shape to pick a place in, so nothing appears.",
					name_in_line(at_node_path, "no node"));
			break;
		default: return;
	}
}
