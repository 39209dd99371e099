// Lets bodies tell where they are; see the header.
//
// A platform hears of each change of its own transform, hands it on to the physics and takes it back. While it hears
// nothing, it is where it is put, as any other node.
#include "world/given.h"

#include "common/by_object.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/loops.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <type_traits>
#include <vector>

namespace {

PhysicsServer2D *server_of(const PhysicsBody2D *) { return PhysicsServer2D::get_singleton(); }
PhysicsServer3D *server_of(const PhysicsBody3D *) { return PhysicsServer3D::get_singleton(); }

template <typename F>
bool with_platform(Object *p_object, F &&p_do) {
	return with_twin<AnimatableBody2D, AnimatableBody3D>(p_object, p_do);
}

/// Where a platform was put last, or how it was turned and sized. Something else may do the other to it.
struct Given {
	uint64_t platform;
	bool is_place;
	Variant transform;
	uint64_t frame;
};

/// Switched off, or in a room that is: it hears of no physics step until it is switched on again.
bool is_out_of_physics(uint64_t p_platform) {
	bool is_out = false;
	with_platform(ObjectDB::get_instance(p_platform), [&](const auto *body) {
		is_out = body->is_inside_tree() && !server_of(body)->body_get_space(body->get_rid()).is_valid();
	});
	return is_out;
}

std::vector<Given> &noted_given() {
	static auto &given = *new std::vector<Given>();
	return given;
}

/// Those that the platforms themselves may not tell yet.
std::vector<Given> &all_given() {
	std::vector<Given> &given = noted_given();
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	std::erase_if(given, [now](Given &each) {
		if (each.frame + STEPS_TO_BE_THERE <= now && is_out_of_physics(each.platform)) {
			each.frame = now;
		}
		return each.frame + STEPS_TO_BE_THERE <= now;
	});
	return given;
}

Transform2D joined(const Transform2D &place, const Transform2D &turn) {
	return Transform2D(turn[0], turn[1], place.get_origin());
}
Transform3D joined(const Transform3D &place, const Transform3D &turn) { return Transform3D(turn.basis, place.origin); }

void note(uint64_t platform, bool is_place, const Variant &transform) {
	std::vector<Given> &given = all_given();
	std::erase_if(given, [&](const Given &each) { return each.platform == platform && each.is_place == is_place; });
	given.push_back({platform, is_place, transform, Engine::get_singleton()->get_physics_frames()});
}

bool was_put(uint64_t platform) {
	const std::vector<Given> &given = all_given();
	return std::any_of(given.begin(), given.end(), [platform](const Given &each) { return each.platform == platform; });
}

/// As a platform was put last.
template <typename Body>
auto given_to(const Body *platform) {
	const uint64_t id = platform->get_instance_id();
	auto transform = platform->get_transform();
	for (const Given &each : all_given()) {
		if (each.platform == id) {
			const decltype(transform) given = each.transform;
			transform = each.is_place ? joined(given, transform) : joined(transform, given);
		}
	}
	return transform;
}

/// In 2D, physics hears of a change only if somebody has read the node's global transform since its last step.
template <typename Server, typename Body>
void catch_up(Body *body) {
	const auto told = body->get_global_transform();
	if (body->is_sleeping() || body->is_freeze_enabled()) {
		return;
	}
	// What was changed in this frame is still on its way there.
	body->force_update_transform();
	const decltype(told) there = Server::get_singleton()->body_get_state(body->get_rid(), Server::BODY_STATE_TRANSFORM);
	body->set_global_transform(there);
}

/// False for what isn't a rigid body.
bool catch_up_with_physics(Object *p_node) {
	RigidBody2D *flat = Object::cast_to<RigidBody2D>(p_node);
	RigidBody3D *deep = Object::cast_to<RigidBody3D>(p_node);
	if (flat) {
		catch_up<PhysicsServer2D>(flat);
	} else if (deep) {
		catch_up<PhysicsServer3D>(deep);
	}
	return flat || deep;
}

/// Rigid bodies that somebody has placed since the last idle frame began, by their ids.
std::vector<uint64_t> &lately_placed() {
	static auto *const bodies = new std::vector<uint64_t>;
	return *bodies;
}

uint64_t platform_that_tells_late(Object *p_object) {
	uint64_t id = 0;
	with_platform(p_object, [&](const auto *body) {
		if (body->is_sync_to_physics_enabled() && body->is_local_transform_notification_enabled()) {
			id = body->get_instance_id();
		}
	});
	return id;
}

Node *in_tree(Node *p_node) { return p_node && p_node->is_inside_tree() ? p_node : nullptr; }

Variant place_of(Object *p_node) {
	Variant place;
	with_twin<Node2D, Node3D>(p_node, [&](const auto *node) { place = node->get_global_transform(); });
	return place;
}

/// When ground was last found without any rigid body on it, by its id.
SCByObject<uint64_t> &bare_in() {
	static auto *const frames = new SCByObject<uint64_t>;
	return *frames;
}

/// Who has come since then isn't asleep yet. So ground that moves in every frame needn't look in each of them.
bool may_have_sleepers(uint64_t p_ground) {
	constexpr uint64_t FALLING_ASLEEP = 6;
	const uint64_t *frame = bare_in().find(p_ground);
	return !frame || Engine::get_singleton()->get_physics_frames() - *frame >= FALLING_ASLEEP;
}

bool may_sleep_on(const Node *p_ground, Node *p_rider) {
	return (Object::cast_to<RigidBody2D>(p_rider) || Object::cast_to<RigidBody3D>(p_rider)) &&
			!is_at_or_under(p_rider, p_ground);
}

void wake_riders(Node *p_ground, const Array &p_riders) {
	const auto may_sleep = [p_ground](const Variant &p_rider) { return may_sleep_on(p_ground, live_node(p_rider)); };
	if (std::any_of(begin(p_riders), end(p_riders), may_sleep)) {
		wake_sleepers(p_riders);
	} else {
		bare_in().of(p_ground->get_instance_id()) = Engine::get_singleton()->get_physics_frames();
	}
}

/// Who walks is drawn between the ticks of the physics. He would sink into a lift that isn't, and a crate beside him would hover.
void draw_as_smoothly_as_walkers(Node *p_platform, const Array &p_riders) {
	const auto is_smooth = [](const Variant &p_rider) {
		const Node *rider = live_node(p_rider);
		return rider && rider->is_physics_interpolated_and_enabled();
	};
	if (std::none_of(begin(p_riders), end(p_riders), is_smooth)) {
		return;
	}
	SCMachineBase::core_smooth_moved_in_physics(p_platform);
	for (const Variant &each : p_riders) {
		if (Node *rider = live_node(each); may_sleep_on(p_platform, rider)) {
			SCMachineBase::core_smooth_moved_in_physics(rider);
		}
	}
}

// ---- Ground that goes in a pause ----

Ref<KinematicCollision2D> found_below(PhysicsBody2D *p_body) { return p_body->move_and_collide(Vector2(0, 2), true); }
Ref<KinematicCollision3D> found_below(PhysicsBody3D *p_body) {
	return p_body->move_and_collide(Vector3(0, -0.1f, 0), true);
}

/// Not who only leans against it, as against a gate.
bool stands_on(Node *p_rider, const Node *p_ground) {
	bool stands = false;
	const auto look = [&](auto *body) {
		const auto below = found_below(body);
		stands = below.is_valid() && below->get_collider() == p_ground;
	};
	with_twin<CharacterBody2D, CharacterBody3D>(p_rider, look) || with_twin<RigidBody2D, RigidBody3D>(p_rider, look);
	return stands;
}

/// And on those who stand there.
Array all_standing_on(Node *p_ground) {
	Array standing;
	standing.push_back(p_ground);
	for (int64_t i = 0; i < standing.size(); i++) {
		Node *ground = live_node(standing[i]);
		const Array riders = riders_of(ground);
		for (const Variant &each : riders) {
			Node *rider = live_node(each);
			if (rider && !is_at_or_under(rider, p_ground) && !standing.has(rider) && stands_on(rider, ground)) {
				standing.push_back(rider);
			}
		}
	}
	standing.pop_front();
	return standing;
}

// ---- Ground that turns at once ----

/// The physics frame in which that happened to a body, by its id.
SCByObject<uint64_t> &turned_below() {
	static auto *const frames = new SCByObject<uint64_t>;
	return *frames;
}

/// By more than 18 degrees.
template <typename V>
bool is_far_turn(const V &from, const V &to) {
	return from.normalized().dot(to.normalized()) < 0.95f;
}

bool has_turned_at_once(const Variant &before, const Variant &now) {
	if (before.get_type() == Variant::TRANSFORM2D) {
		return is_far_turn(Transform2D(before)[0], Transform2D(now)[0]);
	}
	const Basis then = Transform3D(before).basis, here = Transform3D(now).basis;
	return is_far_turn(then.get_column(0), here.get_column(0)) || is_far_turn(then.get_column(2), here.get_column(2));
}

void note_turned_below(const Node *p_ground, const Array &p_riders) {
	for (const Variant &each : p_riders) {
		// Who turns round on a lift still rides it.
		Node *rider = live_node(each);
		if (rider && !is_at_or_under(rider, p_ground)) {
			turned_below().of(rider->get_instance_id()) = Engine::get_singleton()->get_physics_frames();
		}
	}
}

} // namespace

bool has_ground_turned_at_once(const Node *p_body) {
	// Also in the very step in which it is there.
	const uint64_t *frame = turned_below().find(p_body->get_instance_id());
	return frame && Engine::get_singleton()->get_physics_frames() - *frame <= STEPS_TO_BE_THERE;
}

SC_AT_UNLOADING(all_given) { all_given().clear(); }

void keep_given_in_pause() {
	for (Given &each : noted_given()) {
		each.frame++;
	}
}

void let_placed_bodies_catch_up() {
	for (const uint64_t id : lately_placed()) {
		catch_up_with_physics(in_tree(node_of(id)));
	}
	lately_placed().clear();
}

/// Rigid bodies and platforms are physics bodies, and so is ground.
bool SCAsGiven::matters_for(const Node *p_node) {
	return p_node->is_inside_tree() &&
			(Object::cast_to<PhysicsBody2D>(p_node) || Object::cast_to<PhysicsBody3D>(p_node) ||
					has_ground_in_it(const_cast<Node *>(p_node)));
}

void put_in_physics(Node *p_node) {
	with_twin<PhysicsBody2D, PhysicsBody3D>(in_tree(p_node), [](auto *body) {
		auto *physics = server_of(body);
		const RID rid = body->get_rid();
		// Else it may hear only later of what moved in this frame.
		body->force_update_transform();
		if (physics->body_get_mode(rid) == physics->BODY_MODE_KINEMATIC) {
			physics->body_set_mode(rid, physics->BODY_MODE_STATIC);
			physics->body_set_state(rid, physics->BODY_STATE_TRANSFORM, body->get_global_transform());
			physics->body_set_mode(rid, physics->BODY_MODE_KINEMATIC);
			// A platform hears of this with the next step. Else it would show where it stood before as soon as it goes on.
			physics->body_set_state(rid, physics->BODY_STATE_TRANSFORM, body->get_global_transform());
		}
	});
}

void SCAsGiven::stand_at_once() {
	Node *node = in_tree(node_of(id));
	with_platform(node, [this](auto *body) {
		put_in_physics(body);
		before = body->get_transform();
		is_ahead = false;
		std::erase_if(all_given(), [this](const Given &each) { return each.platform == id; });
	});
}

void SCAsGiven::go_in_pause(Node *p_platform) {
	const Array riders = all_standing_on(p_platform);
	with_platform(p_platform, [&](auto *body) {
		using Place = std::conditional_t<std::is_same_v<decltype(body), AnimatableBody2D *>, Node2D, Node3D>;
		auto *physics = server_of(body);
		const decltype(body->get_global_transform()) stood =
				physics->body_get_state(body->get_rid(), physics->BODY_STATE_TRANSFORM);
		stand_at_once();
		const auto way = body->get_global_position() - stood.get_origin();
		for (const Variant &each : riders) {
			Place *rider = Object::cast_to<Place>(live_node(each));
			rider->set_global_position(rider->get_global_position() + way);
			put_in_physics(rider);
		}
	});
}

void SCAsGiven::begin(Node *node) {
	id = node->get_instance_id();
	rigid = catch_up_with_physics(node) ? node->get_instance_id() : 0;
	platform = platform_that_tells_late(node);
	with_platform(ObjectDB::get_instance(platform), [this](auto *body) {
		body->set_notify_local_transform(false);
		shown = body->get_transform();
		is_ahead = was_put(platform);
		if (is_ahead) {
			body->set_transform(given_to(body));
		}
		before = body->get_transform();
	});
	if (has_ground_in_it(node)) {
		ground = node->get_instance_id();
		stood = place_of(node);
	}
}

void SCAsGiven::end() {
	// In a pause the physics stands still. It would take a gate along only afterwards, and all the way in one step.
	if (Node *moved = in_tree(node_of(platform)); moved && moved->get_tree()->is_paused()) {
		go_in_pause(moved);
	}
	// They rest on it where the physics still has it.
	if (Node *moved = in_tree(node_of(ground))) {
		const Variant stands = place_of(moved);
		const bool turns_at_once = has_turned_at_once(stood, stands);
		if (turns_at_once || (stands != stood && may_have_sleepers(ground))) {
			const Array riders = riders_of(moved);
			wake_riders(moved, riders);
			if (platform) {
				draw_as_smoothly_as_walkers(moved, riders);
			}
			if (turns_at_once) {
				note_turned_below(moved, riders);
			}
		}
	}
	// As the next physics frame begins, the body's node is taken back to where the body was. So what somebody does
	// before that, such as by a key, can't wait for the end of a frame.
	with_twin<RigidBody2D, RigidBody3D>(in_tree(node_of(rigid)), [](auto *body) {
		body->force_update_transform();
		if (!Engine::get_singleton()->is_in_physics_frame()) {
			lately_placed().push_back(body->get_instance_id());
		}
	});
	with_platform(ObjectDB::get_instance(platform), [this](auto *body) {
		const auto now = body->get_transform(), then = (decltype(now))before;
		if (now.get_origin() != then.get_origin()) {
			note(platform, true, now);
		}
		if (joined(then, now) != then) {
			note(platform, false, now);
		}
		body->set_notify_local_transform(true);
		if (is_ahead || now != then) {
			body->set_transform(now);
			// Until the next step it shows where the last one had it. After a pause, that is where it stood before that.
			if (body->get_transform() != (decltype(now))shown) {
				body->set_notify_local_transform(false);
				body->set_transform(shown);
				body->set_notify_local_transform(true);
			}
		}
	});
}

Variant property_as_given(Node *p_node, const NodePath &p_property) {
	if (!was_put(p_node->get_instance_id()) || !platform_that_tells_late(p_node)) {
		return p_node->get_indexed(p_property);
	}
	Variant held;
	with_platform(p_node, [&](auto *body) {
		const auto shown = body->get_transform();
		body->set_notify_local_transform(false);
		body->set_transform(given_to(body));
		held = body->get_indexed(p_property);
		body->set_transform(shown);
		body->set_notify_local_transform(true);
	});
	return held;
}

void draw_carrier_as_smoothly(const Node *p_rider, Object *p_ground) {
	Node *ground = Object::cast_to<Node>(p_ground);
	if (ground && !ground->is_physics_interpolated() && p_rider->is_physics_interpolated() &&
			platform_that_tells_late(ground)) {
		draw_as_smoothly_as_walkers(ground, riders_of(ground));
	}
}

SC_NATIVES(given) { register_native_helper("put_in_physics", &helper_of<&put_in_physics>); }
