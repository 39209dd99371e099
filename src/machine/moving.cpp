// The one way in which actions move a character body: gravity, the fall's limit, the slide along what is in the way.
//
// A machine moves each body once in a physics frame, however many of its actions ask: the first one does it, unless an
// action has the body for itself. What jumps, pushes and low ceilings add is the move script's part; it notes its wishes
// on the body, and is asked only for bodies that have some.
//
// A speed that is no number would lose a body for good, so its parts without one count as 0 here.
#include "common/addon_script.h"
#include "common/names.h"
#include "common/twins.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "world/agents.h"
#include "world/bodies.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

using namespace godot;

static SCAddonScript move_script("tallowmere_move.gd");

// ---- What others ask about moved bodies ----

namespace {

/// What is noted of each body, by its id, in a table of the move script.
class BodyNotes {
	static constexpr int64_t FEW = 4096;

	Dictionary notes;
	int64_t room = FEW;

	/// Looks through all only when they have doubled, so that each of many bodies costs no more than one of few.
	void forget_gone_bodies() {
		const Array bodies = notes.keys();
		for (int64_t i = 0; i < bodies.size(); i++) {
			if (!ObjectDB::get_instance((int64_t)bodies[i])) {
				notes.erase(bodies[i]);
			}
		}
		room = std::max(FEW, notes.size() * 2);
	}

public:
	BodyNotes() = default;
	explicit BodyNotes(const Dictionary &p_notes) : notes(p_notes) {}

	void set(int64_t p_body, const Variant &p_note) {
		notes[p_body] = p_note;
		if (notes.size() > room) {
			forget_gone_bodies();
		}
	}
	int64_t get(int64_t p_body, int64_t p_else) const { return notes.get(p_body, p_else); }
	void erase(int64_t p_body) { notes.erase(p_body); }
};

/// The tables, as long as the script stands.
struct StepNotes {
	BodyNotes driven;
	BodyNotes heading;
	BodyNotes grounded;
	uint64_t script = 0;

	/// False while the script isn't there.
	bool fetch() {
		Script *found = move_script.get();
		if (found && found->get_instance_id() != script) {
			script = found->get_instance_id();
			driven = BodyNotes(found->get(SC_NAME("_driven")));
			heading = BodyNotes(found->get(SC_NAME("_heading")));
			grounded = BodyNotes(found->get(SC_NAME("_grounded")));
		}
		return found != nullptr;
	}
};
StepNotes &step_notes() {
	static StepNotes *const notes = new StepNotes;
	return *notes;
}

/// As it jumps, a body still counts as standing.
bool rises(Node *p_body) {
	constexpr float STANDING = 0.001f;
	bool rises = false;
	with_twin<CharacterBody2D, CharacterBody3D>(
			p_body, [&](auto *body) { rises = body->get_velocity().dot(body->get_up_direction()) > STANDING; });
	return rises;
}

} // namespace

void SCMachineBase::core_note_step(Node *p_body, int64_t p_frame) {
	StepNotes &notes = step_notes();
	if (!p_body || !notes.fetch()) {
		return;
	}
	const int64_t id = (int64_t)p_body->get_instance_id();
	notes.driven.set(id, p_frame);
	if (const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_body)) {
		if (flat->get_velocity().length_squared() > 1.0f) {
			notes.heading.set(id, flat->get_velocity().normalized());
		}
	}
	if (is_on_floor_of(p_body) && !rises(p_body)) {
		notes.grounded.set(id, p_frame);
	}
}

int64_t SCMachineBase::last_grounded_frame(const Node *p_body) {
	constexpr int64_t NEVER = -1000000;
	StepNotes &notes = step_notes();
	return p_body && notes.fetch() ? notes.grounded.get((int64_t)p_body->get_instance_id(), NEVER) : NEVER;
}

void SCMachineBase::forget_grounded(const Node *p_body) {
	if (StepNotes &notes = step_notes(); notes.fetch()) {
		notes.grounded.erase((int64_t)p_body->get_instance_id());
	}
}

// ---- The step ----

namespace {

/// Lets a body that rises slip round the corner of a ceiling. Up is the world's, not the body's.
void slip_round_corner(CharacterBody2D *p_body, double p_delta) {
	const Variant room = p_body->get_meta(SC_NAME("tallowmere_corners"), 0.0);
	if (whole_number(as_number(room)) >= 1 && p_body->get_velocity().y < 0 && !p_body->is_on_floor()) {
		move_script.call(SC_NAME("slip_round_corner"), p_body, p_delta);
	}
}
void slip_round_corner(CharacterBody3D *p_body, double p_delta) {
	const Variant room = p_body->get_meta(SC_NAME("tallowmere_corners"), 0.0);
	if (as_number(room) > 0 && p_body->get_velocity().y > 0 && !p_body->is_on_floor()) {
		move_script.call(SC_NAME("slip_round_corner_3d"), p_body, p_delta);
	}
}

template <typename Body>
void fall(Body *p_body, double p_gravity, double p_delta, double p_fastest_fall) {
	const auto up = p_body->get_up_direction();
	auto velocity = p_body->get_velocity();
	if (!p_body->is_on_floor()) {
		velocity -= up * (float)finite_or_zero(scaled_gravity(p_body, p_gravity) * p_delta);
	}
	const float rise = velocity.dot(up);
	if (p_fastest_fall > 0 && rise < -p_fastest_fall) {
		velocity -= up * (rise + (float)p_fastest_fall);
	}
	p_body->set_velocity(velocity);
}

/// What is left of a speed without its parts into the surfaces that the body's last slide touched.
template <typename Body, typename Velocity>
Velocity past_walls(Body *p_body, Velocity p_speed) {
	for (int i = 0; i < p_body->get_slide_collision_count(); i++) {
		const Velocity normal = p_body->get_slide_collision(i)->get_normal();
		const float into = p_speed.dot(normal);
		if (into < 0) {
			p_speed -= normal * into;
		}
	}
	return p_speed;
}

template <typename Velocity>
Velocity finite_parts(Velocity p_speed) {
	for (int axis = 0; axis < Velocity::AXIS_COUNT; axis++) {
		p_speed[axis] = (float)finite_or_zero(p_speed[axis]);
	}
	return p_speed;
}

template <typename Body>
void step(
		SCMachineBase *p_machine, Body *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	if (!p_body->get_velocity().is_finite()) {
		p_body->set_velocity(finite_parts(p_body->get_velocity()));
	}
	if (p_body->has_meta(SC_NAME("tallowmere_cut_short"))) {
		move_script.call(SC_NAME("cut_jump_short"), p_body);
	}
	if (p_falls) {
		fall(p_body, p_gravity, p_delta, p_fastest_fall);
		// A flat body that falls is seen from the side.
		if (std::is_same_v<Body, CharacterBody2D> && !p_body->has_meta(SC_NAME("tallowmere_side_on"))) {
			p_body->set_meta(SC_NAME("tallowmere_side_on"), true);
		}
	}
	Node *agent = navigation_agent_of(p_body);
	if (agent && (bool)agent->get(SC_NAME("avoidance_enabled"))) {
		p_machine->call(SC_NAME("_ask_the_agent"), agent, p_body);
		return;
	}
	if (p_body->has_meta(SC_NAME("tallowmere_steps_up"))) {
		p_body->set_meta(SC_NAME("tallowmere_asked_speed"), p_body->get_velocity());
	}
	if (p_body->has_meta(SC_NAME("tallowmere_push"))) {
		// The push counts for this one slide, which has taken away already what a wall stopped.
		using Velocity = decltype(p_body->get_velocity());
		const Velocity push = finite_parts<Velocity>(move_script.call(SC_NAME("settle_push"), p_body, p_falls));
		p_body->set_velocity(p_body->get_velocity() + push);
		p_body->move_and_slide();
		p_body->set_velocity(p_body->get_velocity() - past_walls(p_body, push));
		return;
	}
	slip_round_corner(p_body, p_delta);
	p_body->move_and_slide();
	if (p_body->get_motion_mode() == Body::MOTION_MODE_FLOATING) {
		p_body->set_velocity(past_walls(p_body, p_body->get_velocity()));
	}
}

} // namespace

bool SCMachineBase::move_character(
		Node *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	return !holder_of(p_body) && take_step(p_body, p_falls, p_gravity, p_delta, p_fastest_fall);
}

bool SCMachineBase::take_step(Node *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_body);
	CharacterBody3D *solid = Object::cast_to<CharacterBody3D>(p_body);
	if (!flat && !solid) {
		return false;
	}
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	if (std::exchange(moved_frame, frame) != frame) {
		moved_this_frame.clear();
	}
	const uint64_t id = p_body->get_instance_id();
	if (std::find(moved_this_frame.begin(), moved_this_frame.end(), id) != moved_this_frame.end()) {
		return false;
	}
	moved_this_frame.push_back(id);
	core_note_step(p_body, (int64_t)frame);
	if (flat) {
		const bool floats = flat->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING;
		step(this, flat, p_falls && !floats, p_gravity, p_delta, p_fastest_fall);
	} else {
		step(this, solid, p_falls, p_gravity, p_delta, p_fastest_fall);
	}
	return true;
}

// ---- Who may move a body ----

const SCMachineBase::HeldBody *SCMachineBase::holder_of(const Node *p_body) {
	if (held_bodies.empty() || !p_body) {
		return nullptr;
	}
	std::erase_if(held_bodies, [this](const HeldBody &each) { return !find_run((int64_t)each.run); });
	const auto held = std::find_if(held_bodies.begin(), held_bodies.end(),
			[p_body](const HeldBody &each) { return each.body == p_body->get_instance_id(); });
	return held == held_bodies.end() ? nullptr : &*held;
}

bool SCMachineBase::move_character_alone(Node *p_body, int p_index, bool p_falls, double p_delta) {
	const SCRun *run = asked_run();
	if (!p_body || !run) {
		return false;
	}
	const HeldBody wanted = {p_body->get_instance_id(), run->serial, p_index};
	const HeldBody *holder = holder_of(p_body);
	if (!holder) {
		held_bodies.push_back(wanted);
	} else if (*holder != wanted) {
		return false;
	}
	return take_step(p_body, p_falls, 0.0, p_delta, 0.0);
}

void SCMachineBase::let_character_go(int p_index) {
	if (const SCRun *run = held_bodies.empty() ? nullptr : asked_run()) {
		std::erase_if(
				held_bodies, [=](const HeldBody &each) { return each.run == run->serial && each.action == p_index; });
	}
}

// ---- Smooth drawing ----

/// The module switched the tree's interpolation on, so it may switch nodes on too.
static bool smoothing_is_ours = false;

bool SCMachineBase::core_smoothing_switched_on() { return smoothing_is_ours; }

void SCMachineBase::core_smooth_moved_in_physics(Node *p_node) {
	if (!p_node || !p_node->is_inside_tree() || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	SceneTree *tree = p_node->get_tree();
	if (!tree->is_physics_interpolation_enabled()) {
		// The rest of the scene inherits from the root and stays as it was.
		tree->get_root()->set_physics_interpolation_mode(PHYSICS_INTERPOLATION_MODE_OFF);
		tree->set_physics_interpolation_enabled(true);
		smoothing_is_ours = true;
	} else if (!smoothing_is_ours) {
		return;
	}
	if (p_node->get_physics_interpolation_mode() != PHYSICS_INTERPOLATION_MODE_INHERIT) {
		return;
	}
	Array cameras = p_node->find_children("*", "Camera2D", true, false);
	cameras.push_back(p_node);
	for (int64_t i = 0; i < cameras.size(); i++) {
		if (Camera2D *camera = Object::cast_to<Camera2D>(cameras[i].get_validated_object())) {
			camera->set_process_callback(Camera2D::CAMERA2D_PROCESS_PHYSICS);
		}
	}
	p_node->set_physics_interpolation_mode(PHYSICS_INTERPOLATION_MODE_ON);
	p_node->reset_physics_interpolation();
}
