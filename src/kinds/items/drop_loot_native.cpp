// What Drop Loot does while a machine runs. How loot looks and who picks it up is the add-on's business.
//
// Whoever hears of one drop may free the body or end the state; the rest drops all the same, where the body was.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "kinds/action_shapes.h"
#include "kinds/items/drop_loot.h"
#include "kinds/items/item_numbers.h"
#include "kinds/items/items.h"
#include "world/body_notes.h"
#include "world/collision_shapes.h"
#include "world/dungeon_floor.h"
#include "world/new_nodes.h"
#include "world/senses.h"

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

// ---- The floor ----

SCAddonScript loot_script_3d("ground_loot_3d.gd");

/// Where the loot of one body lands. In a 3D world, ways along the floor have two numbers: X and Z.
class Floor {
	uint64_t parent;
	/// A Vector3 in a 3D world.
	Variant place;
	/// Seen from the side, loot lies beside the body and not before or behind it.
	bool side_on = false;
	/// What a chest takes up of the floor: nobody could get at loot inside of it.
	Rect2 taken;
	/// The bodies that take it up, and one of them.
	Array solid;
	uint64_t solid_body = 0;
	const SCFloorOfMaker floor;

	bool is_3d() const { return place.get_type() == Variant::VECTOR3; }

	static Rect2 from_above(const Rect2 &box) { return box; }
	static Rect2 from_above(const AABB &box) { return Rect2(box.position.x, box.position.z, box.size.x, box.size.z); }

	template <typename Body, typename Box>
	void learn_solid(Body *body, Box box) {
		// What is larger than this is the level, and no chest.
		constexpr float LARGEST = 4;
		if (is_character(body) || !box_of_shapes(body, box)) {
			return;
		}
		const Rect2 part = from_above(box);
		if (std::max(part.size.x, part.size.y) <= LARGEST * (is_3d() ? 1 : PIXELS_PER_METRE)) {
			taken = solid.is_empty() ? part : taken.merge(part);
			solid.push_back(body->get_rid());
			solid_body = body->get_instance_id();
		}
	}

	/// On an ellipse around the body, or on a circle in a 3D world.
	Vector2 any_way() const {
		constexpr double NEAREST = 24, FURTHEST = 56;
		const float angle = (float)(FULL_TURN * UtilityFunctions::randf());
		const float distance = (float)UtilityFunctions::randf_range(NEAREST, FURTHEST);
		const float across = std::cos(angle) * distance, along = std::sin(angle) * distance;
		return is_3d() ? Vector2(across, along) / PIXELS_PER_METRE : Vector2(across, side_on ? 0 : along * 0.5f);
	}

	/// So far up, in metres.
	Variant moved(const Vector2 &way, float up = 0) const {
		return is_3d() ? Variant((Vector3)place + Vector3(way.x, up, way.y))
					   : Variant((Vector2)place + way - Vector2(0, up * PIXELS_PER_METRE));
	}

	/// The same way, but at least so far that it leads out of the solid body, with room for the loot.
	Vector2 led_out(const Vector2 &way) const {
		const float room = is_3d() ? 0.5f : 0.5f * PIXELS_PER_METRE;
		const Vector2 from = is_3d() ? Vector2(((Vector3)place).x, ((Vector3)place).z) : (Vector2)place;
		const Vector2 along = way.normalized();
		float out = INFINITY;
		for (int axis = 0; axis < 2; axis++) {
			const float border = along[axis] > 0 ? taken.get_end()[axis] : taken.position[axis];
			out = along[axis] == 0 ? out : std::min(out, std::max((border - from[axis]) / along[axis], 0.0f));
		}
		return along * std::max(way.length(), out + room);
	}

	/// The origin may lie on the floor. Seen from above, there is no up. A way that a body takes may not end inside of a wall.
	bool is_clear(Node *home, const Vector2 &way) const {
		constexpr int64_t EVERYTHING = 0xFFFFFFFF;
		const float up = is_3d() || side_on ? 0.5f : 0;
		return is_line_clear(home, moved(Vector2(), up), moved(way, up), node_of(solid_body), EVERYTHING, solid);
	}

public:
	explicit Floor(Node *body) : place(node_position(body)), floor(body) {
		SceneTree *tree = body->is_inside_tree() ? body->get_tree() : nullptr;
		Node *scene = scene_around(body);
		parent = id_of(scene ? scene : body->get_parent());
		const Node *player = tree ? tree->get_first_node_in_group(SC_NAME("player")) : nullptr;
		side_on = is_seen_from_the_side(body) || (player && is_seen_from_the_side(player));
		for (const Variant &each : bodies_of(body)) {
			if (PhysicsBody2D *flat = Object::cast_to<PhysicsBody2D>(each); flat && !is_3d()) {
				learn_solid(flat, Rect2());
			} else if (PhysicsBody3D *deep = Object::cast_to<PhysicsBody3D>(each); deep && is_3d()) {
				learn_solid(deep, AABB());
			}
		}
	}

	/// p_item: null for gold. Null when nobody laid anything.
	Object *lay(const Ref<Resource> &item, int64_t gold) const {
		constexpr int TRIES = 16;
		Node *home = node_of(parent);
		Variant from = place;
		Vector2 way = any_way();
		for (int i = 0; i < TRIES && home && !solid.is_empty(); i++) {
			if (const Vector2 out = led_out(way); is_clear(home, out)) {
				// The rest of the way begins outside.
				way = out * 0.01f;
				from = moved(out - way);
				break;
			}
			way = any_way();
		}
		SCAddonScript &script = is_3d() ? loot_script_3d : ground_loot_script();
		Node *loot = live_node(script.call(
				SC_NAME("lay"), home, from, item, gold, is_3d() ? Variant(Vector3(way.x, 0, way.y)) : Variant(way)));
		if (loot) {
			floor.take(loot);
		}
		return loot;
	}
};

// ---- The action ----

struct DropLoot final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = machine_target(machine);
		if (!Object::cast_to<Node2D>(body) && !Object::cast_to<Node3D>(body)) {
			action->call(SC_NAME("_warn"), machine, index, body);
			machine->finish(index);
			return;
		}
		const Wishes wishes(action);
		const Floor floor(body);
		const uint64_t body_id = body->get_instance_id();
		const bool dropped_item = drop_by_chance(machine, wishes, floor);
		const bool dropped_carried =
				wishes.drops_what_it_carries && drop_carried(machine, wishes, floor, node_of(body_id));
		drop_gold(machine, wishes, floor, dropped_item || dropped_carried);
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

private:
	struct Wishes {
		const Array items;
		const double item_chance, varies_by;
		const PackedFloat32Array weights;
		const bool drops_what_it_carries;
		const int64_t gold_least, gold_most;
		const StringName gold_goes_into, dropped_event;
		const Variant item_sound, gold_sound;

		explicit Wishes(Object *action) :
				items(SC_SETTING(action, items)), item_chance(SC_SETTING(action, item_chance)),
				varies_by(SC_SETTING(action, varies_by)), weights(rarity_weights(action)),
				drops_what_it_carries(SC_SETTING(action, drops_what_it_carries)),
				gold_least(SC_SETTING(action, gold_least)), gold_most(SC_SETTING(action, gold_most)),
				gold_goes_into(SC_SETTING(action, gold_goes_into)), dropped_event(SC_SETTING(action, dropped_event)),
				item_sound(SC_SETTING(action, item_sound)), gold_sound(SC_SETTING(action, gold_sound)) {}
	};

	static void fit_out(Object *loot, const Wishes &wishes, const Variant &sound) {
		if (loot) {
			loot->set(SC_NAME("gold_variable"), wishes.gold_goes_into);
			loot->set(SC_NAME("picked_up_sound"), sound);
		}
	}

	static bool drop_by_chance(SCMachineBase *machine, const Wishes &wishes, const Floor &floor) {
		if (wishes.items.is_empty() || wishes.item_chance <= UtilityFunctions::randf() * 100) {
			return false;
		}
		const Ref<Resource> item = Object::cast_to<Resource>(
				live_object(items_script().call(SC_NAME("pick"), wishes.items, wishes.weights, false)));
		if (item.is_null()) {
			return false;
		}
		const Ref<Resource> dropped = wishes.varies_by > 0 ? varied_item(item, wishes.varies_by / 100) : item;
		fit_out(floor.lay(dropped, 0), wishes, wishes.item_sound);
		machine->send_event(wishes.dropped_event, item);
		return true;
	}

	/// All is laid and taken out before anybody hears of it: else what came in meanwhile would go, or drop twice.
	static bool drop_carried(SCMachineBase *machine, const Wishes &wishes, const Floor &floor, Node *body) {
		Object *inventory = inventory_on(body, SCWhichInventory::CARRIED);
		if (!inventory) {
			return false;
		}
		const uint64_t inventory_id = inventory->get_instance_id();
		std::vector<Ref<Resource>> carried;
		std::vector<std::pair<Ref<Resource>, int64_t>> laid;
		const Array held = inventory->get(SC_NAME("held")).operator Array().duplicate();
		for (const Variant &entry : held) {
			const Object *stack = live_object(entry);
			const Ref<Resource> item =
					stack ? Object::cast_to<Resource>(live_object(stack->get(SC_NAME("item")))) : nullptr;
			if (item.is_null()) {
				continue;
			}
			carried.push_back(item);
			const int64_t how_many = stack->get(SC_NAME("how_many"));
			if (Object *loot = floor.lay(item, 0)) {
				loot->set(SC_NAME("how_many"), how_many);
				loot->call(SC_NAME("_show_words"));
				fit_out(loot, wishes, wishes.item_sound);
				laid.push_back({item, how_many});
			}
		}
		// Whoever saw the loot come may have freed it.
		inventory = ObjectDB::get_instance(inventory_id);
		if (inventory && laid.size() == carried.size()) {
			inventory->call(SC_NAME("empty"));
		} else if (inventory) {
			for (const auto &[item, how_many] : laid) {
				inventory->call(SC_NAME("take"), item, how_many);
			}
		}
		for (const Ref<Resource> &item : carried) {
			machine->send_event(wishes.dropped_event, item);
		}
		return !carried.empty();
	}

	/// Tells of the gold when nothing else was told of.
	static void drop_gold(SCMachineBase *machine, const Wishes &wishes, const Floor &floor, bool has_told) {
		if (wishes.gold_most <= 0) {
			return;
		}
		const auto [least, most] = std::minmax({wishes.gold_least, wishes.gold_most});
		const int64_t gold = UtilityFunctions::randi_range(least, most);
		if (gold <= 0) {
			return;
		}
		fit_out(floor.lay(Ref<Resource>(), gold), wishes, wishes.gold_sound);
		if (!has_told) {
			machine->send_event(wishes.dropped_event, gold);
		}
	}
};

/// For the add-on's scripts, which lay loot while scenes are still being built.
Variant add_when_free(Node *parent, Node *child) {
	add_child_when_free(parent, child);
	return Variant();
}

} // namespace

SC_NATIVES(drop_loot) {
	register_native_action<DropLoot>("drop_loot");
	register_native_helper("add_child_when_free", &helper_of<&add_when_free>);
}
