// What Build Dungeon does while a machine runs. The add-on's dungeon script lays the floor out; this puts the rooms there,
// and tells them and their doors what they are before they start.
#include "common/addon_script.h"
#include "common/callable.h"
#include "common/ids.h"
#include "common/loops.h"
#include "kinds/action_shapes.h"
#include "kinds/scene/build_dungeon.h"
#include "kinds/seeds.h"
#include "sc_machine.h"
#include "world/cameras.h"
#include "world/dungeon_floor.h"
#include "world/given.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace {

SCAddonScript dungeon_script("tallowmere_dungeon.gd");

Ref<PackedScene> scene_of(const Variant &value) { return Object::cast_to<PackedScene>(live_object(value)); }

/// Who plays there, if he can be found.
Node *player_of(SCMachineBase *machine, Object *action) {
	const NodePath path = SC_SETTING(action, player_path);
	if (!path.is_empty()) {
		return node_for_path(machine, path);
	}
	return machine->is_inside_tree() ? machine->get_tree()->get_first_node_in_group(SC_NAME("player")) : nullptr;
}

// ---- The floor before ----

/// The names are free at once for the rooms that come.
void leave_rooms_behind(SceneTree *tree, const Node *player) {
	const Array standing = tree->get_nodes_in_group(dungeon_floor());
	for (const Variant &each : standing) {
		if (Node *room = live_node(each); room && is_of_floor(room, player)) {
			// A machine that builds floor after floor in one frame must not go through all of them each time.
			room->remove_from_group(dungeon_floor());
			room->set_name(vformat("Leaving %d", room->get_instance_id()));
			room->queue_free();
		}
	}
}

// ---- The new floor ----

/// Which cells are joined, by the script's key for the two.
struct Joins {
	Dictionary all, secret;

	explicit Joins(const Dictionary &layout) {
		for (const char *kind : {"joins", "secret"}) {
			for (const Variant &join : Array(layout[kind])) {
				const Array pair = join;
				const Variant key = key_of(pair[0], pair[1]);
				all[key] = true;
				if (kind[0] == 's') {
					secret[key] = true;
				}
			}
		}
	}
	static Variant key_of(const Vector2i &a, const Vector2i &b) { return dungeon_script.call(SC_NAME("_key"), a, b); }
};

void hand_over(Node *node, const char *variable, const Variant &value) {
	if (const SCMachine *machine = SCMachine::machine_of(node)) {
		machine->get_handed_values()[variable] = value;
	}
}

void tell_doors(Node *room, const Vector2i &cell, const Joins &joins, const Dictionary &sides) {
	for (const Variant &side : sides.keys()) {
		if (Node *door = room->get_node_or_null(NodePath("Door" + String(side).capitalize()))) {
			const Variant key = Joins::key_of(cell, cell + (Vector2i)sides[side]);
			hand_over(door, "connected", joins.all.has(key));
			hand_over(door, "secret", joins.secret.has(key));
		}
	}
}

struct Plan {
	Ref<PackedScene> start_room;
	Array fight_rooms;
	Dictionary rooms_by_kind;
	Vector2 room_size;
	int64_t seed;

	Plan(Object *action) :
			start_room(scene_of(SC_SETTING(action, start_room))), fight_rooms(SC_SETTING(action, fight_rooms)),
			room_size(SC_SETTING(action, room_size)), seed(seed_or_new_one(SC_SETTING(action, floor_seed))) {
		const std::pair<const char *, Variant> rooms[] = {{"start", start_room},
				{"boss", scene_of(SC_SETTING(action, boss_room))},
				{"treasure", scene_of(SC_SETTING(action, treasure_room))},
				{"shop", scene_of(SC_SETTING(action, shop_room))},
				{"secret", scene_of(SC_SETTING(action, secret_room))}};
		for (const auto &[kind, room] : rooms) {
			if (live_object(room)) {
				rooms_by_kind[kind] = room;
			}
		}
	}

	Dictionary lay_out(int64_t fight_room_count) const {
		PackedStringArray extras;
		for (const char *kind : {"boss", "treasure", "shop"}) {
			if (rooms_by_kind.has(kind)) {
				extras.push_back(kind);
			}
		}
		return dungeon_script.call(SC_NAME("lay_out"), seed, fight_room_count, extras, rooms_by_kind.has("secret"));
	}

	/// The rooms by their cell. They stand in the parent, or join it at the end of the frame.
	TypedDictionary<Vector2i, Node> build(const Dictionary &layout, Node *parent) const {
		constexpr int64_t APART_FROM_THE_LAYOUT = 7919;
		Ref<RandomNumberGenerator> draws;
		draws.instantiate();
		draws->set_seed((uint64_t)seed + APART_FROM_THE_LAYOUT);
		Script *script = dungeon_script.get();
		const Dictionary sides = script ? script->get_script_constant_map().get("SIDES", Dictionary()) : Variant();
		const Joins joins(layout);
		const Dictionary cells = layout["cells"];
		const uint64_t parent_id = parent->get_instance_id();
		TypedDictionary<Vector2i, Node> placed;
		for (const Variant &key : cells.keys()) {
			const Vector2i cell = key;
			const String kind = cells[key];
			const Ref<PackedScene> scene = kind == "fight"
					? scene_of(fight_rooms[draws->randi_range(0, (int32_t)fight_rooms.size() - 1)])
					: scene_of(rooms_by_kind.get(kind, Variant()));
			Node *room = scene.is_valid() ? scene->instantiate() : nullptr;
			if (!room) {
				continue;
			}
			room->set_name(vformat("Room %d,%d", cell.x, cell.y));
			room->add_to_group(dungeon_floor(), true);
			if (Node2D *flat = Object::cast_to<Node2D>(room)) {
				flat->set_position(room_size * Vector2(cell));
			}
			hand_over(room, "room_kind", kind);
			hand_over(room, "room_cell", Vector2(cell));
			tell_doors(room, cell, joins, sides);
			placed[cell] = room;
			// A room that starts may have freed the others and their parent.
			Node *home = node_of(parent_id);
			if (!home) {
				memdelete(room);
				return {};
			}
			add_child_when_free(home, room);
		}
		return placed;
	}
};

// ---- The player ----

/// What comes later in a scene is drawn on top, and the player is to stand on the floor.
void lay_below(uint64_t player, const Array &rooms) {
	for (const Variant &each : rooms) {
		Node *room = live_node(each), *parent = room ? room->get_parent() : nullptr;
		const Node *branch = node_of(player);
		while (branch && branch->get_parent() != parent) {
			branch = branch->get_parent();
		}
		if (parent && branch && room->get_index() > branch->get_index()) {
			parent->move_child(room, branch->get_index());
		}
	}
}

/// Moves the bodies on the physics server, too, so that none sweeps over the floor from where it stood.
void settle(Node2D *moved) {
	Array nodes = moved->find_children("*", "CollisionObject2D", true, false);
	nodes.push_back(moved);
	for (const Variant &each : nodes) {
		CollisionObject2D *object = Object::cast_to<CollisionObject2D>(live_object(each));
		if (!object || !object->is_inside_tree()) {
			continue;
		}
		object->force_update_transform();
		put_in_physics(object);
	}
}

void move_player(SCMachineBase *machine, Object *action, int index, const Node *start_room, const Vector2 &room_size) {
	const NodePath path = SC_SETTING(action, player_path);
	if (path.is_empty()) {
		return;
	}
	Node *node = node_for_path(machine, path);
	Node2D *player = Object::cast_to<Node2D>(node);
	if (!player) {
		action->call(SC_NAME("_warn_dungeon"), machine, index, SCBuildDungeonAction::NO_PLAYER, node);
		return;
	}
	const Node2D *start = Object::cast_to<Node2D>(start_room);
	if (!start || !start->is_inside_tree()) {
		return;
	}
	const Node2D *marker = Object::cast_to<Node2D>(start->get_node_or_null(NodePath("PlayerStart")));
	const SCAsGiven given(player);
	player->set_global_position(marker ? marker->get_global_position() : start->get_global_position() + room_size / 2);
	settle(player);
	if (Node *camera = player->get_viewport()->get_camera_2d()) {
		jump_along(camera);
	}
}

// ---- The action ----

struct BuildDungeon final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *parent = nullptr;
		if (!machine->is_inside_tree() || !can_build(machine, action, index, parent)) {
			machine->finish(index);
			return;
		}
		const int64_t fight_room_count = SC_SETTING(action, fight_room_count);
		const StringName store_seed_in = SC_SETTING(action, store_seed_in);
		const Plan plan(action);
		const bool must_wait = is_busy_with_children(parent);
		leave_rooms_behind(machine->get_tree(), player_of(machine, action));
		const Dictionary layout = plan.lay_out(fight_room_count);
		const Dictionary placed = plan.build(layout, parent);
		dungeon_script.call(SC_NAME("remember"), layout, placed, plan.room_size, plan.seed);
		const Node *start = live_node(placed.get(Vector2i(), Variant()));
		// Moves the player and tells of the floor.
		const Callable rooms_stand = when_heard(machine, action, "Build Dungeon: the rooms stand",
				[index, rooms = placed.values(), start_room = id_of(start), size = plan.room_size,
						finish = machine->finisher(index)](SCMachineBase *hearing, Object *heard) {
					lay_below(id_of(player_of(hearing, heard)), rooms);
					move_player(hearing, heard, index, node_of(start_room), size);
					pass_on(hearing, StringName(), SC_SETTING(heard, built_event), Variant(), SCLedBy::ITS_END);
					finish.call();
				});
		store(machine, store_seed_in, plan.seed);
		if (must_wait) {
			rooms_stand.call_deferred();
		} else if (machine->still_here()) {
			rooms_stand.call();
		}
	}

private:
	static bool can_build(SCMachineBase *machine, Object *action, int index, Node *&r_parent) {
		const auto no = [&](SCBuildDungeonAction::Problem which) {
			action->call(SC_NAME("_warn_dungeon"), machine, index, which, Variant());
			return false;
		};
		if (scene_of(SC_SETTING(action, start_room)).is_null()) {
			return no(SCBuildDungeonAction::NO_START_ROOM);
		}
		const Array fight_rooms = SC_SETTING(action, fight_rooms);
		if (fight_rooms.is_empty() || std::any_of(begin(fight_rooms), end(fight_rooms), is_null_or_freed)) {
			return no(SCBuildDungeonAction::NO_FIGHT_ROOMS);
		}
		const NodePath path = SC_SETTING(action, parent_path);
		r_parent = path.is_empty() ? machine->get_tree()->get_current_scene() : node_for_path(machine, path);
		return r_parent || no(SCBuildDungeonAction::NO_PARENT);
	}
};

} // namespace

SC_NATIVES(build_dungeon) { register_native_action<BuildDungeon>("build_dungeon"); }
