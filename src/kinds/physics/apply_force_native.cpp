// What Apply Force does while a machine runs.
#include "common/addon_script.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/apply_force.h"
#include "world/body_notes.h"
#include "world/facing.h"
#include "world/passing.h"
#include "world/velocity.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

namespace {

/// Whether a machine moves the character, in this physics frame or one of the two before. It gives it a speed of its own
/// in each, so that a push must be told apart.
bool is_driven(const Node *character) {
	constexpr int64_t RECENTLY = 2;
	return last_driven_frame(character) >= (int64_t)Engine::get_singleton()->get_physics_frames() - RECENTLY;
}

bool can_be_turned(const RigidBody2D *body) {
	const PhysicsDirectBodyState2D *state = PhysicsServer2D::get_singleton()->body_get_direct_state(body->get_rid());
	return state && state->get_inverse_inertia() != 0;
}
bool can_be_turned(const RigidBody3D *body) {
	const PhysicsDirectBodyState3D *state = PhysicsServer3D::get_singleton()->body_get_direct_state(body->get_rid());
	return state && state->get_inverse_inertia() != Vector3();
}

/// The engine finds out a new body's inertia in its first physics step, and until then nothing turns the body. So the
/// spin waits for it, for a few frames at most.
template <typename Body, typename Spin>
void spin_when_ready(Body *body, const Spin &spin, int frames_left = 10) {
	if (frames_left <= 0 || can_be_turned(body)) {
		body->apply_torque_impulse(spin);
		return;
	}
	const auto try_again = [spin, frames_left](Body *waiting) {
		if (waiting->is_inside_tree()) {
			spin_when_ready(waiting, spin, frames_left - 1);
		}
	};
	body->get_tree()->connect(SC_NAME("physics_frame"), when_called(body, "Apply Force: spin when ready", try_again),
			Object::CONNECT_ONE_SHOT);
}

struct ApplyForce final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const bool every_frame = runs_every_frame(action);
		if ((int)SC_SETTING(action, kind) == SCApplyForceAction::FORCE && !every_frame) {
			warn(machine, action, index, SCApplyForceAction::FORCE_ONLY_ONCE);
		}
		if (!machine->begins_again(index)) {
			push(machine, action, index, machine->get_physics_process_delta_time());
		}
		if (!every_frame) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action)) {
			push(machine, action, index, delta);
		}
	}

private:
	static void push(SCMachineBase *machine, Object *action, int index, double seconds) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		Node *body = node && node->is_inside_tree() ? node : nullptr;
		const int kind = SC_SETTING(action, kind);
		const Vector3 force = force_of(machine, action);
		if (SC_SETTING(action, local_space).booleanize()) {
			turn_as_sent(body);
		}
		const bool is_character = with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
			if (kind == SCApplyForceAction::TORQUE) {
				warn(machine, action, index, SCApplyForceAction::CHARACTER_CANNOT_TURN, character);
			} else if (kind == SCApplyForceAction::FORCE || kind == SCApplyForceAction::IMPULSE) {
				speed_up(character,
						in_world(action, character, force) *
								(float)(kind == SCApplyForceAction::FORCE ? seconds : 1.0));
			}
		});
		const bool is_pushed = is_character || with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) {
			const auto push = in_world(action, rigid, force);
			const float frames = (float)frames_in(rigid, seconds);
			land_now(rigid, SC_NAME("freeze"));
			if (rigid->is_sleeping() && runs_every_frame(action)) {
				// What a magnet holds would sleep on in the air when that lets go.
				lasts_with_state(machine, index, put_on(rigid, SC_NAME("can_sleep"), becomes(false), SHADES));
			}
			switch (kind) {
				case SCApplyForceAction::FORCE: rigid->apply_central_force(push * frames); break;
				case SCApplyForceAction::IMPULSE: shove(rigid, push); break;
				case SCApplyForceAction::TORQUE: turn(action, rigid, push, frames); break;
			}
		});
		if (!is_pushed && !is_found_later(action, body)) {
			warn(machine, action, index, SCApplyForceAction::NO_BODY, body);
		}
	}

	/// Whether it goes on pushing what a variable holds, which is nobody until something is touched, and often the ground or a
	/// wall.
	static bool is_found_later(Object *action, const Node *held) {
		const bool stands_fast = Object::cast_to<StaticBody2D>(held) || Object::cast_to<StaticBody3D>(held) ||
				Object::cast_to<TileMapLayer>(held) || Object::cast_to<GridMap>(held) ||
				Object::cast_to<CSGShape3D>(held);
		return (!held || stands_fast) && runs_every_frame(action) &&
				SCPeek<Dictionary>(SC_SETTING(action, from_variables))->has(SC_NAME("node_path"));
	}

	static Vector3 force_of(SCMachineBase *machine, Object *action) {
		const Vector3 force = to_vector3(SC_SETTING(action, force));
		const StringName strength_variable = SC_SETTING(action, strength_variable);
		if (strength_variable.is_empty()) {
			return force;
		}
		const double strength = number_or_variable(machine, force.length(), strength_variable);
		return force.is_finite() ? force.normalized() * (float)strength : Vector3();
	}

	/// As a Vector2 for a 2D body.
	template <typename Body>
	static auto in_world(Object *action, const Body *body, const Variant &force) {
		const decltype(body->get_global_position()) own = force;
		return SC_SETTING(action, local_space).booleanize() ? push_from(body, own) : own;
	}

	template <typename Body, typename V>
	static void speed_up(Body *character, const V &speed) {
		if (is_driven(character)) {
			move_script.call(SC_NAME("add_push"), character, speed);
		} else {
			character->set_velocity(character->get_velocity() + speed);
		}
	}

	static void turn(Object *action, RigidBody2D *body, const Vector2 &, float frames) {
		const float spin = SC_SETTING(action, spin);
		if (runs_every_frame(action)) {
			body->apply_torque(spin * frames);
		} else {
			spin_when_ready(body, spin);
		}
	}
	static void turn(Object *action, RigidBody3D *body, const Vector3 &torque, float frames) {
		if (runs_every_frame(action)) {
			body->apply_torque(torque * frames);
		} else {
			spin_when_ready(body, torque);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_apply_force"), which, node);
	}
};

} // namespace

SC_NATIVES(apply_force) { register_native_action<ApplyForce>("apply_force"); }
