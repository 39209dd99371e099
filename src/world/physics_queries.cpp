// Questions to the physics world; see the header.
#include "world/physics_queries.h"

#include "common/addon_script.h"
#include "common/by_object.h"
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "common/values.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/bodies.h"
#include "world/collision_shapes.h"
#include "world/jolt.h"
#include "world/passing.h"
#include "world/velocity.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

static SCAddonScript layers_script("tallowmere_layers.gd");

// ---- Questions to the space ----

// Outside of the tree, a node reports an error when it is asked for its world.
PhysicsDirectSpaceState2D *space_around(const Node2D *node) {
	const Ref<World2D> world = node->is_inside_tree() ? node->get_world_2d() : Ref<World2D>();
	return world.is_valid() ? world->get_direct_space_state() : nullptr;
}
PhysicsDirectSpaceState3D *space_around(const Node3D *node) {
	const Ref<World3D> world = node->is_inside_tree() ? node->get_world_3d() : Ref<World3D>();
	return world.is_valid() ? world->get_direct_space_state() : nullptr;
}

TypedArray<RID> itself(Node *node) {
	TypedArray<RID> left_out;
	with_twin<CollisionObject2D, CollisionObject3D>(
			node, [&](const auto *object) { left_out.push_back(object->get_rid()); });
	return left_out;
}

TypedArray<RID> itself_and_bearers(Node *node) {
	TypedArray<RID> left_out = itself(node);
	for (Node *above = node->get_parent(); above; above = above->get_parent()) {
		if (!Object::cast_to<CharacterBody2D>(above) && !Object::cast_to<CharacterBody3D>(above) &&
				!Object::cast_to<RigidBody2D>(above) && !Object::cast_to<RigidBody3D>(above)) {
			continue;
		}
		left_out.append_array(itself(above));
		for (int i = 0; i < above->get_child_count(); i++) {
			Node *child = above->get_child(i);
			if (is_area(child)) {
				left_out.append_array(itself(child));
			}
		}
	}
	return left_out;
}

Array colliders_in(const TypedArray<Dictionary> &results) {
	Array colliders;
	for (int64_t i = 0; i < results.size(); i++) {
		Node *collider = live_node(Dictionary(results[i]).get(SC_NAME("collider"), Variant()));
		if (collider && !colliders.has(collider)) {
			colliders.push_back(collider);
		}
	}
	return colliders;
}

Node *node_that_counts(const Variant &thing, const StringName &group) {
	Node *node = live_node(thing);
	return node && (group.is_empty() || node->is_in_group(group)) ? node : nullptr;
}

bool has_been_put_elsewhere(Node *node) {
	struct Asked {
		Vector3 place;
		uint64_t frame = 0, put_in = 0;
	};
	static auto &asked = *new SCByObject<Asked>;

	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	const SCPlace place = node_position(node);
	Asked &last = asked.of(node->get_instance_id());
	if (last.frame != 0) {
		const float own_way = to_vector3(velocity_of(node)).length() * (float)node->get_physics_process_delta_time();
		const float furthest = LONGER_THAN_A_STEP * (place.is_2d ? PIXELS_PER_METRE : 1) + own_way;
		if (place.at.distance_to(last.place) > furthest * (float)std::max<uint64_t>(now - last.frame, 1)) {
			last.put_in = now;
		}
	}
	last.place = place;
	last.frame = now;
	return last.put_in != 0 && now < last.put_in + STEPS_TO_BE_THERE;
}
SC_NATIVES(physics_queries) { register_native_helper("has_been_put_elsewhere", &helper_of<&has_been_put_elsewhere>); }

/// Godot's own physics puts a body to sleep again that is slower than this after its first step, as light ones are, and all in
/// short steps.
template <typename Server, typename Body, typename V>
static void wake_for_good(Body *body, const V &down, float asleep) {
	body->set_sleeping(false);
	const float awake = asleep * 1.1f;
	const V velocity = body->get_linear_velocity();
	if (!is_in_a_space(body) || body->is_freeze_enabled() || velocity.length() >= awake) {
		return;
	}
	// Null while the physics runs on a thread of its own.
	const auto *state = Server::get_singleton()->body_get_direct_state(body->get_rid());
	V gravity = state ? (V)state->get_total_gravity() : V();
	if (gravity == V()) {
		// A body that had no weight until now still tells of none.
		gravity = down * (float)(default_gravity(std::is_same_v<V, Vector2>) * body->get_gravity_scale());
	}
	const float step = gravity.length() / (float)Engine::get_singleton()->get_physics_ticks_per_second();
	if (step > 0 && step < awake) {
		body->set_linear_velocity(velocity + gravity.normalized() * awake);
	}
}

void wake(RigidBody2D *body) { wake_for_good<PhysicsServer2D>(body, Vector2(0, 1), 2); }
void wake(RigidBody3D *body) {
	if (has_jolt()) {
		body->set_sleeping(false);
	} else {
		wake_for_good<PhysicsServer3D>(body, Vector3(0, -1, 0), 0.1f);
	}
}

void wake_sleepers(const Array &colliders) {
	for (int64_t i = 0; i < colliders.size(); i++) {
		with_twin<RigidBody2D, RigidBody3D>(live_object(colliders[i]), [](auto *body) {
			if (body->is_sleeping()) {
				wake(body);
			}
		});
	}
}

void let_set_off(const SCMachineBase *machine, const Array &colliders) {
	constexpr double SETTING_OFF = 0.5;
	wake_sleepers(colliders);
	for (int64_t i = 0; i < colliders.size(); i++) {
		Object *object = live_object(colliders[i]);
		if (Object::cast_to<RigidBody2D>(object) || Object::cast_to<RigidBody3D>(object)) {
			change_for_a_time(machine, SETTING_OFF, object, SC_NAME("can_sleep"), becomes(false));
		}
	}
}

void wake_all_sleepers(const SceneTree *tree) {
	static uint64_t awaited_in = 0;
	if (std::exchange(awaited_in, tree->get_instance_id()) == tree->get_instance_id()) {
		return;
	}
	when_called(tree, "wake all sleepers", [](SceneTree *owner) {
		awaited_in = 0;
		Window *root = owner->get_root();
		if (!root) {
			// The game is over.
			return;
		}
		for (const StringName &type : {RigidBody2D::get_class_static(), RigidBody3D::get_class_static()}) {
			wake_sleepers(root->find_children("*", type, true, false));
		}
	}).call_deferred();
}

bool is_in_a_space(const PhysicsBody2D *body) {
	return PhysicsServer2D::get_singleton()->body_get_space(body->get_rid()).is_valid();
}
bool is_in_a_space(const PhysicsBody3D *body) {
	return PhysicsServer3D::get_singleton()->body_get_space(body->get_rid()).is_valid();
}

// ---- What an area holds ----

bool knows_what_it_holds(const Object *area, const Object *asking) {
	struct Question {
		uint64_t area, asking;
		bool operator==(const Question &) const = default;
	};
	struct Hash {
		size_t operator()(const Question &question) const { return (size_t)(question.area * 31 + question.asking); }
	};
	struct Asked {
		uint64_t since, last;
	};
	static std::unordered_map<Question, Asked, Hash> in_each_frame;
	static uint64_t frame = 0;
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	if (std::exchange(frame, now) != now) {
		std::erase_if(in_each_frame, [now](const auto &each) { return each.second.last + 1 < now; });
	}
	const Question question = {area->get_instance_id(), asking->get_instance_id()};
	Asked &asked = in_each_frame.try_emplace(question, Asked{now, now}).first->second;
	asked.last = now;
	return asked.since + STEPS_TO_LIST <= now;
}

namespace {

bool is_in_a_space(const Area2D *area) {
	return PhysicsServer2D::get_singleton()->area_get_space(area->get_rid()).is_valid();
}
bool is_in_a_space(const Area3D *area) {
	return PhysicsServer3D::get_singleton()->area_get_space(area->get_rid()).is_valid();
}

/// What the area's shapes touch, or would if it were that far from here.
template <typename D, typename Area>
Array touched_by(Area *area, bool with_areas, const typename D::Vector &away = typename D::Vector()) {
	typename D::Space *space = space_around(area);
	if (!space) {
		return Array();
	}
	TypedArray<Dictionary> touched;
	for_each_shape(area, [&](const Ref<Resource> &shape, const typename D::Transform &place) {
		const auto query = shape_query<D>(shape, place.translated(away));
		query->set_collision_mask(area->get_collision_mask());
		query->set_collide_with_areas(with_areas);
		query->set_exclude(itself(area));
		touched.append_array(all_touched(space, query));
	});
	return colliders_in(touched);
}

template <typename D, typename Area>
Array held_now(Area *area, bool with_areas) {
	Array held;
	if (!is_in_a_space(area)) {
		return held;
	}
	const Array found = touched_by<D>(area, with_areas);
	Array listed = area->get_overlapping_bodies();
	listed.append_array(area->get_overlapping_areas());
	for (int64_t i = 0; i < listed.size(); i++) {
		if (found.has(listed[i])) {
			held.push_back(listed[i]);
		}
	}
	for (int64_t i = 0; i < found.size(); i++) {
		const Area *other = Object::cast_to<Area>(found[i]);
		if (!(other && !other->is_monitorable()) && !held.has(found[i])) {
			held.push_back(found[i]);
		}
	}
	return held;
}

} // namespace

Array held_now(Node *area, bool with_areas) {
	if (Area2D *flat = Object::cast_to<Area2D>(area)) {
		return held_now<SCFlat>(flat, with_areas);
	}
	Area3D *deep = Object::cast_to<Area3D>(area);
	return deep ? held_now<SCDeep>(deep, with_areas) : Array();
}

/// Where the physics feels it.
template <typename D, typename Area, typename T>
static typename D::Vector felt_place(const T *thing) {
	auto *physics = D::Server::get_singleton();
	const RID id = thing->get_rid();
	const typename D::Transform felt = Object::cast_to<Area>(thing)
			? physics->area_get_transform(id)
			: (typename D::Transform)physics->body_get_state(id, D::Server::BODY_STATE_TRANSFORM);
	return felt.get_origin();
}

template <typename D, typename Area, typename T>
static bool has_inside(Node *area, T *thing) {
	Area *holder = Object::cast_to<Area>(area);
	return !holder || !thing->is_inside_tree() ||
			touched_by<D>(holder, true, felt_place<D, Area>(thing) - thing->get_global_position()).has(thing);
}

bool is_area(const Node *node) { return Object::cast_to<Area2D>(node) || Object::cast_to<Area3D>(node); }

bool is_listed(Node *area, Node *who) {
	bool is_in = false;
	with_twin<Area2D, Area3D>(area, [&](const auto *listing) {
		is_in = listing->is_monitoring() && (is_area(who) ? listing->overlaps_area(who) : listing->overlaps_body(who));
	});
	return is_in;
}

bool still_holds(Node *area, Node *listed) {
	if (!has_been_put_elsewhere(listed)) {
		return true;
	}
	if (CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(listed)) {
		return has_inside<SCFlat, Area2D>(area, flat);
	}
	CollisionObject3D *deep = Object::cast_to<CollisionObject3D>(listed);
	return !deep || has_inside<SCDeep, Area3D>(area, deep);
}

// ---- What a rigid body touches ----

namespace {

/// A body whose contacts are recorded only now, and the first physics frame that knows them.
struct FreshRecord {
	uint64_t body;
	uint64_t known_from;
};

std::vector<FreshRecord> &fresh_records() {
	static std::vector<FreshRecord> records;
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	std::erase_if(records, [now](const FreshRecord &each) { return each.known_from <= now; });
	return records;
}

} // namespace

bool record_contacts(Object *body) {
	// With Jolt, a floor takes four, and more when the body lies on an edge.
	constexpr int ENOUGH = 32;
	bool begins = false;
	with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) {
		// Another number empties the engine's record.
		const bool has_room = rigid->get_max_contacts_reported() >= ENOUGH;
		begins = !rigid->is_contact_monitor_enabled() || !has_room;
		if (!rigid->is_contact_monitor_enabled()) {
			rigid->set_contact_monitor(true);
		}
		if (!has_room) {
			rigid->set_max_contacts_reported(ENOUGH);
		}
	});
	if (begins) {
		fresh_records().push_back(
				{body->get_instance_id(), Engine::get_singleton()->get_physics_frames() + STEPS_TO_LIST});
	}
	return begins;
}

bool knows_contacts(const Object *body) {
	const std::vector<FreshRecord> &records = fresh_records();
	return std::none_of(records.begin(), records.end(),
			[id = body->get_instance_id()](const FreshRecord &each) { return each.body == id; });
}

Array touched_bodies(Object *body) {
	if (RigidBody2D *flat = Object::cast_to<RigidBody2D>(body); flat && !knows_contacts(flat)) {
		return touched_by<SCFlat>(flat, false);
	}
	if (RigidBody3D *deep = Object::cast_to<RigidBody3D>(body); deep && !knows_contacts(deep)) {
		return touched_by<SCDeep>(deep, false);
	}
	return body->call(SC_NAME("get_colliding_bodies"));
}

namespace {

/// That an area has found a group's members on the first layer and nowhere else: in which physics frame, and how many there
/// were. Many areas ask for the same group in each frame.
struct OnFirstLayer {
	uint64_t frame;
	int members;
	bool operator==(const OnFirstLayer &) const = default;
};
SCNameTable<OnFirstLayer> groups_on_first_layer;
SC_AT_UNLOADING(groups_on_first_layer) { groups_on_first_layer.clear(); }

template <typename Flat, typename Deep>
bool sees_first_layer_only(Node *node) {
	bool only = false;
	with_twin<Flat, Deep>(node, [&](const auto *object) { only = object->get_collision_mask() == 1; });
	return only;
}

} // namespace

void let_notice(Node *node, const StringName &group) {
	if (group.is_empty() || !sees_first_layer_only<CollisionObject2D, CollisionObject3D>(node) ||
			!node->is_inside_tree()) {
		return;
	}
	const OnFirstLayer now = {
			Engine::get_singleton()->get_physics_frames(), node->get_tree()->get_node_count_in_group(group)};
	const auto known = groups_on_first_layer.find(group);
	if (known != groups_on_first_layer.end() && known->second == now) {
		return;
	}
	layers_script.call(SC_NAME("notice"), node, group);
	// Where it finds nobody, or nobody on any layer, an area sees everything from now on. A body doesn't.
	if (sees_first_layer_only<Area2D, Area3D>(node)) {
		groups_on_first_layer[group] = now;
	}
}

// ---- The ground ----

namespace {

/// By how much to look further than half a metre ahead, for a body that takes longer steps.
float further(double step, float ahead) { return std::max(1.0f, (float)finite_or_zero(step) / ahead); }

/// Half a metre ahead, at 32 pixels to the metre, the body would fall deeper than that.
bool floor_ends(CharacterBody2D *body, const Vector2 &place, double step, float drop) {
	constexpr float AHEAD = 16.0f, MARGIN = 0.08f;
	const float distance = place.x - body->get_global_position().x;
	if (distance == 0) {
		return false;
	}
	const Vector2 up = body->get_up_direction().normalized();
	// On a ceiling, the side on which the place lies is the other one along the floor.
	const float side = (distance < 0) == (up.y > 0) ? 1.0f : -1.0f;
	const Vector2 ahead = up == Vector2() ? Vector2(side, 0) : Vector2(-up.y, up.x) * side;
	const float times = further(step, AHEAD);
	const Transform2D there = body->get_global_transform().translated(ahead * AHEAD * times);
	return !body->test_move(there, up * -drop * times, nullptr, MARGIN);
}

/// At the body's place, and as high as its feet. Its origin can be anywhere.
Vector3 feet_of(CharacterBody3D *body, const Vector3 &up) {
	const Vector3 here = body->get_global_position();
	AABB box(here, Vector3());
	box_of_shapes(body, box);
	const float half = (box.size * 0.5f).dot(up.abs());
	return here + up * ((box.get_center() - here).dot(up) - half);
}

/// The same in 3D. A body leans on a slope with its side, so the floor is looked for below its middle; where that is over the
/// edge already, it lies at the feet. Nobody falls into a crack.
bool floor_ends(CharacterBody3D *body, const Vector3 &place, double step, float drop) {
	// From above any slope that can be walked.
	constexpr float AHEAD = 0.5f, CRACK = 0.2f, ABOVE = 0.55f, NO_WAY = 0.001f;
	const Vector3 up = body->get_up_direction();
	const Vector3 way = place - body->get_global_position(), along = way - up * up.dot(way);
	PhysicsDirectSpaceState3D *space = space_around(body);
	if (along.length() < NO_WAY || !space) {
		return false;
	}
	const auto floor_below = [&](const Vector3 &from, float times) {
		return space->intersect_ray(PhysicsRayQueryParameters3D::create(
				from + up * ABOVE * times, from - up * drop * times, body->get_collision_mask(), itself(body)));
	};
	const Vector3 feet = feet_of(body, up);
	const Dictionary floor = floor_below(feet, 1);
	const Vector3 stands_on = floor.is_empty() ? feet : (Vector3)floor[SC_NAME("position")];
	const float times = further(step, AHEAD);
	const Vector3 ahead = along.normalized(), there = stands_on + ahead * AHEAD * times;
	return floor_below(there, times).is_empty() && floor_below(there + ahead * CRACK, times).is_empty();
}

// Further down than that, nobody steps.
constexpr float down_a_step(const CharacterBody2D *) { return 24.0f; }
constexpr float down_a_step(const CharacterBody3D *) { return 0.75f; }

template <typename Box>
float down_a_ledge(auto *body, float heights) {
	Box box;
	box_of_shapes(body, box);
	return heights * box.size.y + down_a_step(body);
}
float down_a_ledge(CharacterBody2D *body, float heights) { return down_a_ledge<Rect2>(body, heights); }
float down_a_ledge(CharacterBody3D *body, float heights) { return down_a_ledge<AABB>(body, heights); }

} // namespace

bool floor_ends_toward(Object *body, const Variant &place, double step) {
	bool ends = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		ends = character->is_inside_tree() && character->is_on_floor() && is_in_a_space(character) &&
				floor_ends(character, place, step, down_a_step(character));
	});
	return ends;
}

bool is_cliff_toward(Object *body, const Variant &place, double step, float heights) {
	bool is_lost = false;
	if (floor_ends_toward(body, place, step)) {
		with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
			is_lost = floor_ends(character, place, step, down_a_ledge(character, heights));
		});
	}
	return is_lost;
}
