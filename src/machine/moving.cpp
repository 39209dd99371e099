// The one way in which actions move a character body: gravity, the fall's limit, the slide along what is in the way.
//
// A body is moved once in a physics frame, however many actions of however many machines ask: the first one does it, unless
// an action has the body for itself, or another one wants to go faster. What jumps, pushes and low ceilings add is the
// move script's part; it notes its wishes on the body, and is asked only for bodies that have some.
//
// A speed that is no number would lose a body for good, so its parts without one count as 0 here.
#include "common/addon_script.h"
#include "common/by_object.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine.h"
#include "world/agents.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/drawn.h"
#include "world/given.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/remote_transform2d.hpp>
#include <godot_cpp/classes/remote_transform3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

void SCMachineBase::core_note_step(Node *p_body, int64_t p_frame) { note_step(p_body, p_frame); }

// ---- The step ----

namespace {

template <typename Body>
bool rises_freely(const Body *p_body) {
	return p_body->get_velocity().dot(p_body->get_up_direction()) > 0 && !p_body->is_on_floor();
}

/// Lets a body that rises slip round the corner of a ceiling.
void slip_round_corner(CharacterBody2D *p_body, double p_delta) {
	const Variant room = p_body->get_meta(SC_NAME("tallowmere_corners"), 0.0);
	if (whole_number(as_number(room)) >= 1 && rises_freely(p_body)) {
		move_script.call(SC_NAME("slip_round_corner"), p_body, p_delta);
	}
}
void slip_round_corner(CharacterBody3D *p_body, double p_delta) {
	const Variant room = p_body->get_meta(SC_NAME("tallowmere_corners"), 0.0);
	if (as_number(room) > 0 && rises_freely(p_body)) {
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

/// Of the time since an action's last update, what no action has moved the body for: beside one with an Update
/// Interval, others may move it in each frame.
double time_to_move(const Node *p_body, double p_delta, int64_t p_frame) {
	const double frames = frames_in(p_body, p_delta);
	if (frames == 1) {
		return p_delta;
	}
	const double left = (double)std::max<int64_t>(p_frame - last_driven_frame(p_body), 1);
	return left < frames ? p_delta * left / frames : p_delta;
}

template <typename Velocity>
Velocity finite_parts(Velocity p_speed) {
	for (int axis = 0; axis < (int)(sizeof(Velocity) / sizeof(real_t)); axis++) {
		p_speed[axis] = (float)finite_or_zero(p_speed[axis]);
	}
	return p_speed;
}

/// Whether a body that can move lies above this one in the tree, and takes it along by that. On a platform, the engine would add
/// its speed once more.
bool lies_in_a_platform(const Node *p_body) {
	for (const Node *above = p_body->get_parent(); above; above = above->get_parent()) {
		const bool is_body = Object::cast_to<PhysicsBody2D>(above) || Object::cast_to<PhysicsBody3D>(above);
		const bool is_fixed = (Object::cast_to<StaticBody2D>(above) && !Object::cast_to<AnimatableBody2D>(above)) ||
				(Object::cast_to<StaticBody3D>(above) && !Object::cast_to<AnimatableBody3D>(above));
		if (is_body && !is_fixed) {
			return true;
		}
	}
	return false;
}

/// A body in a character's hand goes where the character does, and one that is switched off stays where it is.
template <typename Body>
bool can_move(const Body *p_body) {
	return is_in_a_space(p_body) && !p_body->has_meta(SC_NAME("tallowmere_carried"));
}

void slide_along(CharacterBody3D *p_body) { p_body->move_and_slide(); }

/// Seen from above, there are only walls. On a floor he would stick at what is round, and whoever walks by below him would take
/// him along. The engine's own way for that, Floating, goes along walls at full speed, and trembles before one that is in the
/// way.
void slide_along(CharacterBody2D *p_body) {
	if (p_body->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING || has_floor(p_body)) {
		p_body->move_and_slide();
		return;
	}
	const Vector2 up = p_body->get_up_direction(), wanted = p_body->get_velocity();
	const float steepest = p_body->get_floor_max_angle();
	const bool blocks = p_body->is_floor_block_on_wall_enabled();
	// What looks just that way would still be a floor, but hardly anything does.
	p_body->set_up_direction(Vector2(0.6f, -0.8f));
	p_body->set_floor_max_angle(0);
	p_body->set_floor_block_on_wall_enabled(false);

	p_body->move_and_slide();
	Vector2 rest = past_walls(p_body, wanted);
	// Who turns to where he goes can lie flat against the corner of a crate, with no way along it.
	constexpr float HARDLY = 0.002f;
	const Vector2 aside = std::abs(wanted.x) < std::abs(wanted.y) ? Vector2(wanted.x, 0) : Vector2(0, wanted.y);
	if (rest.length() < HARDLY * aside.length() && p_body->get_rotation() != 0) {
		p_body->set_velocity(aside);
		p_body->move_and_slide();
		rest = past_walls(p_body, aside);
	}
	p_body->set_velocity(rest);

	p_body->set_up_direction(up);
	p_body->set_floor_max_angle(steepest);
	p_body->set_floor_block_on_wall_enabled(blocks);
}

/// The body's one way of getting on: for so many frames, with a push that lasts only for them.
template <typename Body, typename V>
void slide(Body *p_body, const V &p_push, double p_frames) {
	if (p_body->has_meta(SC_NAME("tallowmere_steps_up"))) {
		p_body->set_meta(SC_NAME("tallowmere_asked_speed"), p_body->get_velocity());
	}
	const bool is_lent_speed = p_push != V() || p_frames != 1;
	if (is_lent_speed) {
		p_body->set_velocity((p_body->get_velocity() + p_push) * (float)p_frames);
	}
	const uint32_t platforms = p_body->get_platform_floor_layers();
	// Else a body that lies below a platform would go at twice its speed, and a turn in one step would hurl its
	// passengers away.
	const bool stays_behind = lies_in_a_platform(p_body) || has_ground_turned_at_once(p_body);
	if (stays_behind) {
		p_body->set_platform_floor_layers(0);
	}
	slide_along(p_body);
	if (stays_behind) {
		p_body->set_platform_floor_layers(platforms);
	}
	if (p_body->get_platform_velocity() != V()) {
		const auto touch = p_body->get_last_slide_collision();
		draw_carrier_as_smoothly(p_body, touch.is_valid() ? touch->get_collider() : nullptr);
	}
	if (is_lent_speed) {
		// A wall has taken away already what it stopped of the push.
		p_body->set_velocity(p_body->get_velocity() / (float)p_frames - past_walls(p_body, p_push));
	}
	if (p_body->get_motion_mode() == Body::MOTION_MODE_FLOATING) {
		p_body->set_velocity(past_walls(p_body, p_body->get_velocity()));
	}
}

template <typename Body>
void step(
		SCMachineBase *p_machine, Body *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	using V = decltype(p_body->get_velocity());
	if (!p_body->get_velocity().is_finite()) {
		p_body->set_velocity(finite_parts(p_body->get_velocity()));
	}
	if (p_body->has_meta(SC_NAME("tallowmere_cut_short"))) {
		move_script.call(SC_NAME("cut_jump_short"), p_body);
	}
	if (p_falls) {
		fall(p_body, p_gravity, p_delta, p_fastest_fall);
	}
	const double frames = frames_in(p_body, p_delta);
	const bool is_pushed = p_body->has_meta(SC_NAME("tallowmere_push"));
	const V push = is_pushed ? finite_parts<V>(move_script.call(SC_NAME("settle_push"), p_body, p_falls, frames)) : V();
	Node *agent = navigation_agent_of(p_body);
	const bool is_led = agent && (bool)agent->get(SC_NAME("avoidance_enabled"));
	if (SCMachine *asking = is_led ? Object::cast_to<SCMachine>(p_machine) : nullptr) {
		asking->ask_the_agent(agent, p_body, push, frames);
		return;
	}
	if (!is_pushed) {
		slip_round_corner(p_body, p_delta);
	}
	slide(p_body, push, frames);
}

} // namespace

// ---- Bodies that several actions move ----

namespace {

/// Where a body wants to go: falling and jumping are nobody else's business.
Vector3 along_ground(const CharacterBody3D *p_body, const Vector3 &p_velocity) {
	return with_rise(p_velocity, p_body->get_up_direction(), 0);
}
Vector2 along_ground(const CharacterBody2D *p_body, const Vector2 &p_velocity) {
	return is_seen_from_the_side(p_body) ? with_rise(p_velocity, p_body->get_up_direction(), 0) : p_velocity;
}

constexpr uint64_t NEVER = UINT64_MAX;

/// What the actions want that ask for the body's step, in one physics frame.
struct Wishes {
	uint64_t frame = NEVER;
	int asked = 0;
	/// The machine and the place in their order of the action that wants to go fastest, the earlier of equals.
	uint64_t machine = 0;
	int place = 0;
	float speed = -1;
};
struct Moved {
	uint64_t frame = NEVER;
	Wishes now, before;
	/// Where its last step has left a flat body that is seen from the side.
	std::optional<Vector2> place;
};
SCByObject<Moved> moved_bodies;

/// A flat body that falls is seen from the side, and looks left or right from now on. Once it was put somewhere else where it
/// doesn't, as through the door of a cellar, it is seen from above again. Whoever climbs a ladder has walked there.
void note_view(CharacterBody2D *p_body, const Moved &p_moved, bool p_falls) {
	if (p_falls) {
		note_seen_from_the_side(p_body);
		note_floor(p_body);
	} else if (p_moved.place &&
			p_moved.place->distance_to(p_body->get_global_position()) > LONGER_THAN_A_STEP * PIXELS_PER_METRE) {
		note_seen_from_the_side(p_body, false);
		forget_floors();
	}
}

/// Notes how fast an action wants the body to go, and answers whether it leaves the step to another one: one that lets
/// the body stand mustn't hold back one that has it walk. Within a machine only such a one does, or a step would be
/// lost as its state changes.
bool leaves_step_to_another(const SCMachineBase *p_machine, Node *p_body) {
	constexpr float HARDLY = 0.01f;
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	float speed = 0;
	with_twin<CharacterBody2D, CharacterBody3D>(
			p_body, [&speed](const auto *body) { speed = along_ground(body, body->get_velocity()).length(); });
	Moved &moved = moved_bodies.of(p_body->get_instance_id());
	if (moved.now.frame != frame) {
		moved.before = std::exchange(moved.now, {frame});
	}
	const uint64_t machine = p_machine->get_instance_id();
	const int place = moved.now.asked++;
	if (speed > moved.now.speed) {
		moved.now = {frame, moved.now.asked, machine, place, speed};
	}
	const Wishes &last = moved.before;
	const bool may_leave_it = last.machine != machine || (last.place != place && speed < HARDLY);
	return last.frame + 1 == frame && may_leave_it && last.speed > speed + HARDLY;
}

bool take_step(
		SCMachineBase *p_machine, Node *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_body);
	CharacterBody3D *solid = Object::cast_to<CharacterBody3D>(p_body);
	if (!flat && !solid) {
		return false;
	}
	if (flat ? !can_move(flat) : !can_move(solid)) {
		return false;
	}
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	Moved &moved = moved_bodies.of(p_body->get_instance_id());
	if (std::exchange(moved.frame, frame) == frame) {
		return false;
	}
	const bool falls = p_falls && !(flat && flat->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING);
	if (flat) {
		note_view(flat, moved, falls);
	}
	p_delta = time_to_move(p_body, p_delta, (int64_t)frame);
	note_step(p_body, (int64_t)frame);
	if (solid) {
		step(p_machine, solid, falls, p_gravity, p_delta, p_fastest_fall);
		return true;
	}
	step(p_machine, flat, falls, p_gravity, p_delta, p_fastest_fall);
	moved.place = is_seen_from_the_side(flat) ? std::optional(flat->get_global_position()) : std::nullopt;
	return true;
}

} // namespace

// ---- Who may move a body ----

/// A body that one action of all machines has for itself.
struct SCMachineBase::HeldBody {
	uint64_t body;
	uint64_t machine;
	uint64_t run;
	int action;

	static std::vector<HeldBody> all;

	bool operator==(const HeldBody &) const = default;
	/// Not while its machine rests: another machine may lead the body meanwhile.
	bool holds_on() const {
		SCMachineBase *holder = Object::cast_to<SCMachineBase>(node_of(machine));
		return holder && holder->runs.find((int64_t)run) && !holder->paused && holder->can_process();
	}
	static const HeldBody *holder_of(const Node *p_body) {
		const auto held = std::find_if(all.begin(), all.end(),
				[p_body](const HeldBody &each) { return each.body == p_body->get_instance_id(); });
		return held != all.end() && held->holds_on() ? &*held : nullptr;
	}
};
std::vector<SCMachineBase::HeldBody> SCMachineBase::HeldBody::all;

bool SCMachineBase::move_character(
		Node *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall) {
	return p_body && !HeldBody::holder_of(p_body) && !leaves_step_to_another(this, p_body) &&
			take_step(this, p_body, p_falls, p_gravity, p_delta, p_fastest_fall);
}

bool SCMachineBase::move_character_alone(Node *p_body, int p_index, bool p_falls, double p_delta) {
	const SCRun *run = asked_run();
	if (!p_body || !run) {
		return false;
	}
	const HeldBody wanted = {p_body->get_instance_id(), get_instance_id(), run->get_serial(), p_index};
	const HeldBody *holder = HeldBody::holder_of(p_body);
	if (!holder) {
		std::erase_if(HeldBody::all,
				[&wanted](const HeldBody &each) { return each.body == wanted.body || !node_of(each.machine); });
		HeldBody::all.push_back(wanted);
	} else if (*holder != wanted) {
		return false;
	}
	return take_step(this, p_body, p_falls, 0.0, p_delta, 0.0);
}

void SCMachineBase::let_character_go(int p_index) {
	if (const SCRun *run = HeldBody::all.empty() ? nullptr : asked_run()) {
		std::erase_if(HeldBody::all, [id = get_instance_id(), run, p_index](const HeldBody &each) {
			return each.machine == id && each.run == run->get_serial() && each.action == p_index;
		});
	}
}

// ---- Agents that keep clear of others ----

void SCMachine::_ask_the_agent(Node *p_agent, Node *p_body) { ask_the_agent(p_agent, p_body, Variant(), 1); }

/// Tells a navigation agent how its body wants to move. The agent answers with a velocity that keeps clear of others, and
/// only then the body takes its step.
void SCMachine::ask_the_agent(Node *p_agent, Node *p_body, const Variant &p_push, double p_frames) {
	ERR_FAIL_NULL(p_agent);
	ERR_FAIL_NULL(p_body);
	const Callable answer = Callable(this, SC_NAME("_on_velocity_computed")).bind(p_body, p_agent);
	if (!p_agent->is_connected(SC_NAME("velocity_computed"), answer)) {
		p_agent->connect(SC_NAME("velocity_computed"), answer);
	}
	const Variant wanted = p_body->get(SC_NAME("velocity"));
	const uint64_t agent = p_agent->get_instance_id();
	std::erase_if(asked_agents,
			[agent](const AskedAgent &each) { return each.agent == agent || !ObjectDB::get_instance(each.agent); });
	asked_agents.push_back({agent, wanted, p_push, p_frames});
	p_agent->set(SC_NAME("velocity"), wanted);
}

namespace {

/// What the agent has changed. One that would stop the body dead isn't obeyed: the body goes where it wanted to.
template <typename Body, typename V>
V changed_by_agent(const Body *p_body, const V &p_wanted, const V &p_safe) {
	constexpr float STILL = 0.01f;
	const V wanted = along_ground(p_body, p_wanted), safe = along_ground(p_body, p_safe);
	return safe.length() < STILL && wanted.length() > STILL ? V() : safe - wanted;
}

} // namespace

/// An agent may answer more often than it was asked, and tells every machine that ever asked it.
void SCMachine::_on_velocity_computed(const Variant &p_safe, Node *p_body, Node *p_agent) {
	const auto asked = std::find_if(asked_agents.begin(), asked_agents.end(),
			[p_agent](const AskedAgent &each) { return p_agent && each.agent == p_agent->get_instance_id(); });
	if (asked == asked_agents.end()) {
		return;
	}
	const AskedAgent question = *asked;
	asked_agents.erase(asked);
	with_twin<CharacterBody2D, CharacterBody3D>(p_body, [&](auto *body) {
		using V = decltype(body->get_velocity());
		if (!can_move(body)) {
			return;
		}
		// Meanwhile an action may have given the body another speed, for a jump.
		body->set_velocity(body->get_velocity() + changed_by_agent(body, V(question.wanted), V(p_safe)));
		slide(body, V(question.push), question.frames);
	});
}

// ---- Smooth drawing ----

/// The module switched the tree's interpolation on, so it may switch nodes on too.
static bool smoothing_is_ours = false;

bool SCMachineBase::core_smoothing_switched_on() { return smoothing_is_ours; }

/// Nodes inherit from their view, and each view is on from the start. So the rest of the game stays as it was only when all of
/// them are off.
static void leave_rest_as_it_was(Node *p_node) {
	if (Object::cast_to<Viewport>(p_node) &&
			p_node->get_physics_interpolation_mode() == Node::PHYSICS_INTERPOLATION_MODE_ON) {
		p_node->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	}
}

/// The engine hands on only at a frame's end where things are that moved or came in that frame, and forgets those that still
/// wait for it when its interpolation is switched on: they would be drawn where they were, lights and floors at the origin.
static void hand_on_places(const SceneTree *p_tree) {
	const Array things = p_tree->get_root()->find_children("*", "Node3D", true, false);
	for (int64_t i = 0; i < things.size(); i++) {
		Node3D *thing = Object::cast_to<Node3D>(live_node(things[i]));
		if (thing && thing->is_inside_tree()) {
			thing->force_update_transform();
		}
	}
}

static void smooth_tree(SceneTree *p_tree) {
	Array views = p_tree->get_root()->find_children("*", "Viewport", true, false);
	views.push_back(p_tree->get_root());
	for (int64_t i = 0; i < views.size(); i++) {
		leave_rest_as_it_was(live_node(views[i]));
	}
	const Callable for_those_to_come = callable_mp_static(&leave_rest_as_it_was);
	if (!p_tree->is_connected(SC_NAME("node_added"), for_those_to_come)) {
		p_tree->connect(SC_NAME("node_added"), for_those_to_come);
	}
	hand_on_places(p_tree);
	p_tree->set_physics_interpolation_enabled(true);
}

/// Such as a camera beside the hero, before which he would tremble.
template <typename T>
static void smooth_what_goes_along(Node *p_node) {
	const Array leaders = p_node->find_children("*", T::get_class_static(), true, false);
	for (int64_t i = 0; i < leaders.size(); i++) {
		const T *leader = Object::cast_to<T>(live_node(leaders[i]));
		if (leader && leader->get_update_position()) {
			SCMachineBase::core_smooth_moved_in_physics(leader->get_node_or_null(leader->get_remote_node()));
		}
	}
}

/// Whether the game draws all of itself smoothly. It may switch that off and on, such as in its options.
static bool has_smoothing_of_its_own(const SceneTree *p_tree) {
	static bool has_it =
			ProjectSettings::get_singleton()->get_setting_with_override("physics/common/physics_interpolation");
	has_it |= p_tree->is_physics_interpolation_enabled() && !smoothing_is_ours;
	return has_it;
}

void SCMachineBase::core_smooth_moved_in_physics(Node *p_node) {
	if (!p_node || !p_node->is_inside_tree() || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	SceneTree *tree = p_node->get_tree();
	if (has_smoothing_of_its_own(tree)) {
		return;
	}
	if (!tree->is_physics_interpolation_enabled()) {
		smooth_tree(tree);
		smoothing_is_ours = true;
	}
	if (p_node->get_physics_interpolation_mode() != PHYSICS_INTERPOLATION_MODE_INHERIT) {
		return;
	}
	Array cameras = p_node->find_children("*", "Camera2D", true, false);
	cameras.push_back(p_node);
	for (int64_t i = 0; i < cameras.size(); i++) {
		if (Camera2D *camera = Object::cast_to<Camera2D>(cameras[i].get_validated_object())) {
			camera->set_process_callback(Camera2D::CAMERA2D_PROCESS_PHYSICS);
			note_drawn_smoothly(camera);
		}
	}
	p_node->set_physics_interpolation_mode(PHYSICS_INTERPOLATION_MODE_ON);
	p_node->reset_physics_interpolation();
	// The engine stops a smooth camera that isn't looked through, and leaves it so when the one before it is freed.
	for (int64_t i = 0; i < cameras.size(); i++) {
		if (Camera2D *camera = Object::cast_to<Camera2D>(cameras[i].get_validated_object())) {
			camera->set_process_internal(true);
			camera->set_physics_process_internal(true);
		}
	}
	smooth_what_goes_along<RemoteTransform2D>(p_node);
	smooth_what_goes_along<RemoteTransform3D>(p_node);
}
