// What Mouse Look does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/camera/mouse_look.h"
#include "world/mouse_looking.h"
#include "world/mouse_owner.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

/// In degrees, what smoothing has kept back.
const StringName &owed_key() { return SC_NAME("owed"); }

/// The view turns in idle frames, which smoothing between physics frames would undo.
void stop_interpolating(Node *node) {
	if (node && !Engine::get_singleton()->is_editor_hint()) {
		node->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	}
}

struct MouseLook final : SCNativeAction {
	using enum SCMouseLookAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (SC_SETTING(action, capture_the_mouse)) {
			hold_mouse(machine, index);
		}
		const NodePath head_path = SC_SETTING(action, head_path);
		stop_interpolating(node_for_path(machine, SC_SETTING(action, node_path)));
		if (!head_path.is_empty()) {
			stop_interpolating(machine_node_at(machine, head_path));
		}
		// From now on its movements count.
		(void)mouse_looked(machine);
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node3D *body = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, node_path)));
		if (!body) {
			warn(machine, action, index, NO_BODY);
			return;
		}
		const NodePath head_path = SC_SETTING(action, head_path);
		Node3D *head = head_path.is_empty() ? body : Object::cast_to<Node3D>(machine_node_at(machine, head_path));
		if (!head) {
			warn(machine, action, index, NO_HEAD);
		}
		const Vector2 turn = smoothed(machine, action, index, turn_wanted(machine, action, delta), delta);
		if (turn.is_zero_approx()) {
			return;
		}
		body->rotate_y(-Math::deg_to_rad(turn.x));
		if (head) {
			tilt(head, turn.y, SC_SETTING(action, lowest), SC_SETTING(action, highest));
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		let_mouse_go(machine, index);
		machine->slot(index).erase(owed_key());
	}

private:
	/// In degrees, to the right and down.
	static Vector2 turn_wanted(const SCMachineBase *machine, const Object *action, double delta) {
		const double stick_speed = finite_or_zero(SC_SETTING(action, stick_speed));
		Vector2 turn;
		if (!SC_SETTING(action, capture_the_mouse) || !is_mouse_taken_back()) {
			turn = mouse_looked(machine) * (float)finite_or_zero(SC_SETTING(action, sensitivity));
		}
		if (stick_speed > 0) {
			turn += right_stick_turn(stick_speed * delta);
		}
		return SC_SETTING(action, invert_up_and_down) ? Vector2(turn.x, -turn.y) : turn;
	}

	static Vector2 smoothed(
			SCMachineBase *machine, const Object *action, int index, const Vector2 &wanted, double delta) {
		constexpr float NOTHING = 1e-6f;
		const double smoothing = SC_SETTING(action, smoothing);
		if (!(smoothing > 0)) {
			return wanted;
		}
		Dictionary memory = machine->slot(index);
		const Vector2 all = wanted + (Vector2)memory.get(owed_key(), Vector2());
		const Vector2 turn = all * (float)(1 - std::exp(-delta / smoothing));
		const Vector2 rest = all - turn;
		memory[owed_key()] = rest.length_squared() > NOTHING ? rest : Vector2();
		return turn;
	}

	static void tilt(Node3D *head, double down, double lowest, double highest) {
		const auto limit = [](double degrees) { return Math::deg_to_rad(std::clamp(degrees, 0.0, 90.0)); };
		Vector3 rotation = head->get_rotation();
		rotation.x = (float)std::clamp(rotation.x - Math::deg_to_rad(down), -limit(lowest), limit(highest));
		head->set_rotation(rotation);
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which) {
		warn_action_once(machine, action, index, SC_NAME("_warn_mouse_look"), which);
	}
};

Variant stick(const Array &arguments) { return right_stick_turn(arguments.is_empty() ? 0.0 : (double)arguments[0]); }

} // namespace

SC_NATIVES(mouse_look) {
	register_native_action<MouseLook>("mouse_look");
	register_native_helper("mouse_look_stick", &stick);
}
