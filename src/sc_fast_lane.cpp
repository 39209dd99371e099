// Simple work for many machines in one batch; see the header.
#include "sc_fast_lane.h"

#include "common/addon_script.h"
#include "common/ids.h"
#include "common/names.h"
#include "sc_machine_base.h"
#include "world/body_notes.h"
#include "world/velocity.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <limits>

static constexpr double full_turn = 6.283185307179586;

// ---- Where things are ----

/// A 2D place has z 0. A thing that is no 2D or 3D node, or that was taken out of the tree, has no place.
struct SCFastLane::Place {
	Vector3 position;
	bool is_2d = false;
	bool exists = false;
};

SCFastLane::Place SCFastLane::place_of(const Object *p_object, World &r_world) {
	if (!p_object) {
		return {};
	}
	if (const uint64_t id = p_object->get_instance_id(); id != r_world.node) {
		r_world = {id, Object::cast_to<Node2D>(p_object) != nullptr, Object::cast_to<Node3D>(p_object) != nullptr};
	}
	if ((!r_world.is_2d && !r_world.is_3d) || !static_cast<const Node *>(p_object)->is_inside_tree()) {
		return {};
	}
	if (r_world.is_2d) {
		const Vector2 position = static_cast<const Node2D *>(p_object)->get_global_position();
		return {Vector3(position.x, position.y, 0), true, true};
	}
	return {static_cast<const Node3D *>(p_object)->get_global_position(), false, true};
}

static Vector3 vector_from(const Variant &p_value) {
	if (p_value.get_type() == Variant::VECTOR2) {
		const Vector2 flat = p_value;
		return Vector3(flat.x, flat.y, 0);
	}
	return p_value;
}

/// How far apart two places are for a distance question. A 2D and a 3D place are never near each other.
static real_t distance_between(
		const Vector3 &p_from, bool p_from_2d, const Vector3 &p_to, bool p_to_2d, bool p_ignore_height) {
	if (p_from_2d != p_to_2d) {
		return std::numeric_limits<real_t>::infinity();
	}
	Vector3 offset = p_to - p_from;
	if (p_ignore_height && !p_from_2d) {
		offset.y = 0;
	}
	return offset.length();
}

/// How far something has to go: along the ground in 3D.
static real_t way_to(const Vector3 &p_from, const Vector3 &p_to, bool p_is_2d) {
	return p_is_2d ? Vector2(p_to.x - p_from.x, p_to.y - p_from.y).length()
				   : Vector2(p_to.x - p_from.x, p_to.z - p_from.z).length();
}

// ---- Adding and removing jobs ----

uint32_t SCFastLane::new_job(Work p_work, bool p_physics, Object *p_machine, Node *p_body) {
	if (free_slots.empty()) {
		free_slots.push_back((uint32_t)jobs.size());
		jobs.emplace_back();
	}
	const uint32_t id = free_slots.back();
	free_slots.pop_back();

	Job &job = jobs[id] = Job();
	job.work = p_work;
	job.slot = Slot::LIVE;
	job.physics = p_physics;
	job.added_in_pass = p_physics ? physics_passes : idle_passes;
	job.machine = p_machine->get_instance_id();
	job.is_of_machine = Object::cast_to<SCMachineBase>(p_machine) != nullptr;
	job.body = p_body->get_instance_id();
	place_of(p_body, job.body_world);

	live_jobs++;
	if (p_physics) {
		physics_jobs++;
		set_physics_process(true);
	} else {
		set_process(true);
	}
	return id;
}

int64_t SCFastLane::add_distance_check(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_group,
		Node *p_to_node, float p_distance, bool p_ignore_height, const StringName &p_true_event,
		const StringName &p_false_event, int p_last) {
	ERR_FAIL_NULL_V(p_machine, -1);
	ERR_FAIL_NULL_V(p_body, -1);
	const uint32_t id = new_job(Work::DISTANCE_CHECK, p_physics, p_machine, p_body);
	Job &job = jobs[id];
	job.group = p_group;
	job.has_to_node = p_to_node != nullptr;
	job.to_node = p_to_node ? p_to_node->get_instance_id() : 0;
	job.reach = p_distance;
	job.ignore_height = p_ignore_height;
	job.true_event = p_true_event;
	job.false_event = p_false_event;
	job.last = p_last;
	return id;
}

int64_t SCFastLane::add_chase(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_target_variable,
		float p_speed, float p_stop_within, const StringName &p_reached_event, bool p_there) {
	ERR_FAIL_NULL_V(p_machine, -1);
	ERR_FAIL_NULL_V(p_body, -1);
	const uint32_t id = new_job(Work::CHASE, p_physics, p_machine, p_body);
	Job &job = jobs[id];
	job.target_variable = p_target_variable;
	job.speed = p_speed;
	job.reach = p_stop_within;
	job.reached_event = p_reached_event;
	job.there = p_there;
	return id;
}

int64_t SCFastLane::add_wander(bool p_physics, Object *p_machine, Node *p_body, const Variant &p_home, float p_radius,
		float p_speed, float p_arrive_within, float p_pause_for, float p_extra_pause, float p_waited, float p_pause,
		const Variant &p_place) {
	ERR_FAIL_NULL_V(p_machine, -1);
	ERR_FAIL_NULL_V(p_body, -1);
	const uint32_t id = new_job(Work::WANDER, p_physics, p_machine, p_body);
	Job &job = jobs[id];
	job.home = vector_from(p_home);
	job.radius = p_radius;
	job.speed = p_speed;
	job.reach = p_arrive_within;
	job.pause_for = p_pause_for;
	job.extra_pause = p_extra_pause;
	job.waited = p_waited;
	job.pause = p_pause;
	job.moving = p_place.get_type() != Variant::NIL;
	if (job.moving) {
		job.place = vector_from(p_place);
	}
	return id;
}

void SCFastLane::answer_for_check(
		int64_t p_job, const NodePath &p_to_path, const Dictionary &p_memory, bool p_inverted) {
	ERR_FAIL_INDEX(p_job, (int64_t)jobs.size());
	Job &job = jobs[p_job];
	job.memory = p_memory;
	job.to_path = p_to_path;
	job.inverted = p_inverted;
}

void SCFastLane::remove(int64_t p_job) {
	if (p_job < 0 || p_job >= (int64_t)jobs.size() || jobs[p_job].slot == Slot::FREE) {
		return;
	}
	stop((uint32_t)p_job);
	jobs[p_job] = Job();
	free_slots.push_back((uint32_t)p_job);
}

void SCFastLane::stop(uint32_t p_job) {
	Job &job = jobs[p_job];
	if (job.slot != Slot::LIVE) {
		return;
	}
	job.slot = Slot::ENDED;
	if (Node *body = job.way == Vector2() ? nullptr : node_of(job.body)) {
		constexpr double A_WHILE = 0.05;
		const Vector2 velocity = job.way.normalized() * job.speed;
		if (job.body_world.is_2d) {
			note_way(body, job.way);
			note_sent_on(body, velocity, A_WHILE);
		} else {
			note_sent_on(body, Vector3(velocity.x, 0, velocity.y), A_WHILE);
		}
	}
	live_jobs--;
	if (job.physics) {
		physics_jobs--;
	}
}

// ---- One pass ----

void SCFastLane::_process(double p_delta) {
	if (live_jobs == physics_jobs) {
		set_process(false);
		return;
	}
	run_pass(false, idle_passes, p_delta);
}

void SCFastLane::_physics_process(double p_delta) {
	if (physics_jobs == 0) {
		set_physics_process(false);
		return;
	}
	run_pass(true, physics_passes, p_delta);
}

/// Whoever asks or moves by itself does neither while it is paused or switched off.
bool SCFastLane::can_run(const Job &p_job, const Object *p_machine) {
	const SCMachineBase *machine = p_job.is_of_machine ? static_cast<const SCMachineBase *>(p_machine) : nullptr;
	return !machine || (!machine->is_paused() && (!machine->is_inside_tree() || machine->can_process()));
}

void SCFastLane::run_pass(bool p_physics, uint64_t &r_pass, double p_delta) {
	// A job added by an event of this pass waits for the next one, wherever its slot is.
	const uint32_t count = (uint32_t)jobs.size();
	for (uint32_t i = 0; i < count; i++) {
		const Job &job = jobs[i];
		if (job.slot == Slot::FREE || job.physics != p_physics || job.added_in_pass == r_pass) {
			continue;
		}
		Object *machine = ObjectDB::get_instance(job.machine);
		if (!machine) {
			remove(i);
			continue;
		}
		if (job.slot == Slot::ENDED || (job.work != Work::DISTANCE_CHECK && !can_run(job, machine))) {
			continue;
		}
		Node *body =
				job.is_for_check() ? machine_target(machine) : static_cast<Node *>(ObjectDB::get_instance(job.body));
		if (!body && !job.is_for_check()) {
			stop(i);
			continue;
		}
		switch (job.work) {
			case Work::DISTANCE_CHECK: check_distance(i, machine, body); break;
			case Work::CHASE:
				if (body->is_inside_tree()) {
					chase(i, machine, body, p_delta);
				}
				break;
			case Work::WANDER:
				if (body->is_inside_tree()) {
					wander(jobs[i], body, p_delta);
				}
				break;
		}
	}
	r_pass++;
}

// ---- Distance checks ----

void SCFastLane::check_distance(uint32_t p_job, Object *p_machine, const Node *p_body) {
	Job &job = jobs[p_job];
	const int answer = p_body && p_body->is_inside_tree() && is_within(job, p_machine, p_body);
	if (answer == job.last || !can_run(job, p_machine)) {
		return;
	}
	job.last = answer;
	if (job.is_for_check()) {
		Dictionary memory = job.memory;
		memory[SC_NAME("check_last")] = (bool)answer != job.inverted;
	}
	const StringName event = answer ? job.true_event : job.false_event;
	if (!event.is_empty()) {
		p_machine->call(SC_NAME("send_event"), event);
	}
}

bool SCFastLane::is_within(Job &r_job, Object *p_machine, const Node *p_body) {
	const Place from = place_of(p_body, r_job.body_world);
	const auto is_near = [&](const Vector3 &p_position, bool p_is_2d) {
		return r_job.reach >= distance_between(from.position, from.is_2d, p_position, p_is_2d, r_job.ignore_height);
	};
	if (r_job.has_to_node) {
		const Place to = place_of(r_job.is_for_check() ? machine_node_at(p_machine, r_job.to_path)
													   : ObjectDB::get_instance(r_job.to_node),
				r_job.other_world);
		return to.exists && is_near(to.position, to.is_2d);
	}
	const uint64_t own = p_body->get_instance_id();
	for (const Member &member : members_of(r_job.group)) {
		if (member.id != own && is_near(member.position, member.is_2d)) {
			return true;
		}
	}
	return false;
}

const std::vector<SCFastLane::Member> &SCFastLane::members_of(const StringName &p_group) {
	// Every question about a group in one pass shares one gathering.
	Group &group = groups[p_group];
	const uint64_t now = idle_passes + physics_passes + 1;
	if (group.gathered_in == now) {
		return group.members;
	}
	group.gathered_in = now;
	group.members.clear();
	if (!is_inside_tree()) {
		return group.members;
	}
	const TypedArray<Node> nodes = get_tree()->get_nodes_in_group(p_group);
	for (int64_t i = 0; i < nodes.size(); i++) {
		Object *node = nodes[i];
		World world;
		if (const Place place = place_of(node, world); place.exists) {
			group.members.push_back({node->get_instance_id(), place.is_2d, place.position});
		}
	}
	return group.members;
}

// ---- Chases ----

/// Moves the body straight towards a place, never past it. True when it is there already. Whoever hears of the move may add
/// jobs, so the job is written before.
bool SCFastLane::move(Job &r_job, Node *p_body, const Vector3 &p_to, double p_delta) {
	const Vector3 from = place_of(p_body, r_job.body_world).position, way = p_to - from;
	const real_t left = way_to(from, p_to, r_job.body_world.is_2d);
	if (r_job.reach >= left) {
		return true;
	}
	const double speed = std::min<double>(r_job.speed, left / std::max(p_delta, 0.0001));
	const real_t share = left > 0 ? (real_t)(speed * p_delta / left) : 0;
	if (r_job.body_world.is_2d) {
		Node2D *flat = static_cast<Node2D *>(p_body);
		const bool sets_out = r_job.way == Vector2();
		r_job.way = Vector2(way.x, way.y);
		if (sets_out) {
			note_way(flat, r_job.way);
		}
		flat->set_global_position(Vector2(from.x + way.x * share, from.y + way.y * share));
	} else if (r_job.body_world.is_3d) {
		r_job.way = Vector2(way.x, way.z);
		static_cast<Node3D *>(p_body)->set_global_position(
				Vector3(from.x + way.x * share, from.y, from.z + way.z * share));
	}
	return false;
}

void SCFastLane::chase(uint32_t p_job, Object *p_machine, Node *p_body, double p_delta) {
	Job &job = jobs[p_job];
	SCMachineBase *machine = job.is_of_machine ? static_cast<SCMachineBase *>(p_machine) : nullptr;
	Object *target = machine ? machine->get_value(job.target_variable, Variant()).get_validated_object() : nullptr;
	const Place to = place_of(target, job.other_world);
	const bool arrived = to.exists && move(job, p_body, to.position, p_delta);
	// Looked up again: a script that hears of the move may have added jobs.
	const bool was_there = std::exchange(jobs[p_job].there, arrived);
	if (!arrived || was_there || job.reached_event.is_empty()) {
		return;
	}
	const StringName event = job.reached_event;
	p_machine->call(SC_NAME("send_event"), event, target);
}

// ---- Wandering ----

void SCFastLane::wander(Job &r_job, Node *p_body, double p_delta) {
	if (r_job.moving) {
		if (move(r_job, p_body, r_job.place, p_delta)) {
			r_job.moving = false;
			r_job.waited = 0;
			r_job.pause = r_job.pause_for + (float)UtilityFunctions::randf() * r_job.extra_pause;
		}
		return;
	}
	r_job.waited += (float)p_delta;
	if (r_job.waited < r_job.pause) {
		return;
	}
	// A place that is no way off would look like standing still; give up looking for a better one after eight.
	const Vector3 from = place_of(p_body, r_job.body_world).position;
	r_job.place = random_place(r_job);
	for (int tries = 0; tries < 8 && way_to(from, r_job.place, r_job.body_world.is_2d) <= r_job.reach; tries++) {
		r_job.place = random_place(r_job);
	}
	r_job.moving = true;
}

Vector3 SCFastLane::random_place(const Job &p_job) {
	if (p_job.body_world.is_2d) {
		const real_t away = (real_t)UtilityFunctions::randf_range(0, p_job.radius);
		const real_t angle = (real_t)UtilityFunctions::randf_range(0, full_turn);
		return p_job.home + Vector3(std::cos(angle), std::sin(angle), 0) * away;
	}
	const real_t z = (real_t)UtilityFunctions::randf_range(-1, 1);
	const real_t x = (real_t)UtilityFunctions::randf_range(-1, 1);
	const Vector3 direction = Vector3(x, 0, z).normalized();
	return p_job.home + direction * (real_t)UtilityFunctions::randf_range(0, p_job.radius);
}

// ---- Getting one ----

static SCAddonScript lane_script("tallowmere_fast.gd");

Object *fast_lane_for(Object *p_machine) {
	return lane_script.call(SC_NAME("lane_for"), p_machine).get_validated_object();
}

void note_moved_by_position(Node *p_body) {
	if (!p_body->has_meta(SC_NAME("tallowmere_moved_by_position"))) {
		lane_script.call(SC_NAME("note_moved_by_position"), p_body);
	}
}

void SCFastLane::_bind_methods() {
	ClassDB::bind_method(D_METHOD("add_distance_check", "physics", "machine", "body", "group", "to_node", "distance",
								 "ignore_height", "true_event", "false_event", "last"),
			&SCFastLane::add_distance_check);
	ClassDB::bind_method(D_METHOD("add_chase", "physics", "machine", "body", "target_variable", "speed", "stop_within",
								 "reached_event", "there"),
			&SCFastLane::add_chase);
	ClassDB::bind_method(D_METHOD("add_wander", "physics", "machine", "body", "home", "radius", "speed",
								 "arrive_within", "pause_for", "extra_pause", "waited", "pause", "place"),
			&SCFastLane::add_wander);
	ClassDB::bind_method(D_METHOD("remove", "job"), &SCFastLane::remove);
	ClassDB::bind_method(D_METHOD("job_count"), &SCFastLane::job_count);
}
