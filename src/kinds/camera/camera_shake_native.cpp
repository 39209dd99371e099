// What Camera Shake does while a machine runs.
//
// A shaken camera knows how many shakes it has and its offsets from before the first, which the last one puts back. An
// action's memory names the camera for as long as its own shake counts there.
#include "kinds/camera/camera_shake.h"
#include "kinds/shapes.h"
#include "kinds/tween_step.h"
#include "sc_machine.h"
#include "world/cameras.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

// Kept on the camera.
const StringName &shakes() { return SC_NAME("tallowmere_shakes"); }
const StringName &rest() { return SC_NAME("tallowmere_shake_rest"); }

/// The offset of a Camera2D, and the two of a Camera3D.
Array offsets_of(Node *camera) {
	if (const Camera2D *flat = Object::cast_to<Camera2D>(camera)) {
		return Array::make(flat->get_offset(), 0.0, 0.0);
	}
	const Camera3D *deep = Object::cast_to<Camera3D>(camera);
	return Array::make(Vector2(), deep->get_h_offset(), deep->get_v_offset());
}

void shift_from(const Array &offsets, Node *camera, const Vector2 &jolt) {
	if (Camera2D *flat = Object::cast_to<Camera2D>(camera)) {
		flat->set_offset((Vector2)offsets[0] + jolt);
	} else if (Camera3D *deep = Object::cast_to<Camera3D>(camera)) {
		deep->set_h_offset((float)offsets[1] + jolt.x);
		deep->set_v_offset((float)offsets[2] + jolt.y);
	}
}

void count_shake(Node *camera) {
	const int64_t others = camera->has_meta(rest()) ? (int64_t)camera->get_meta(shakes(), 0) : 0;
	if (others <= 0) {
		camera->set_meta(rest(), offsets_of(camera));
	}
	camera->set_meta(shakes(), std::max(others, (int64_t)0) + 1);
}

/// Does nothing when the shake has ended before.
void end_shake(Dictionary memory) {
	Node *camera = Object::cast_to<Node>(ObjectDB::get_instance((uint64_t)memory.get(SC_NAME("camera"), 0)));
	memory.erase(SC_NAME("camera"));
	// The tween holds the step that holds this memory.
	memory.erase(SC_NAME("tween"));
	if (!camera) {
		return;
	}
	const int64_t others = (int64_t)camera->get_meta(shakes(), 1) - 1;
	if (others > 0) {
		camera->set_meta(shakes(), others);
		return;
	}
	const Array offsets = camera->get_meta(rest(), Array());
	camera->remove_meta(shakes());
	camera->remove_meta(rest());
	if (!offsets.is_empty()) {
		shift_from(offsets, camera, Vector2());
	}
}

double scale_of(const StringName &setting) {
	const Variant held = setting.is_empty() ? Variant() : SCMachine::global_value(setting);
	return is_number(held) ? std::clamp((double)held, 0.0, 1.0) : 1.0;
}

class Wobble final : public SCTweenStep {
	const uint64_t machine_id, camera_id;

	void step(Object *action, const Variant &share_left) const override {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(machine_id));
		Node *camera = Object::cast_to<Node>(ObjectDB::get_instance(camera_id));
		if (!machine || !camera || !camera->has_meta(rest())) {
			return;
		}
		refresh_settings(machine, action);
		const double strength =
				number_or_variable(machine, SC_SETTING(action, strength), SC_SETTING(action, strength_variable));
		const double most =
				finite_or_zero(strength * (double)share_left * scale_of(SC_SETTING(action, scale_by_setting)));
		const double x = UtilityFunctions::randf_range(-most, most), y = UtilityFunctions::randf_range(-most, most);
		shift_from(camera->get_meta(rest()), camera, Vector2((float)x, (float)y));
	}

public:
	Wobble(const SCMachineBase *machine, const Object *action, const Node *camera) :
			SCTweenStep(action, "Camera Shake: wobble"), machine_id(machine->get_instance_id()),
			camera_id(camera->get_instance_id()) {}
};

class Settle final : public SCCallable {
	const Dictionary memory;

	void run(Object *action, const Variant **arguments, int argument_count) const override { end_shake(memory); }

public:
	Settle(const Object *action, const Dictionary &memory) :
			SCCallable(action, "Camera Shake: settle"), memory(memory) {}
};

struct CameraShake final : SCNativeAction {
	using enum SCCameraShakeAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double seconds = SC_SETTING(action, seconds);
		const bool waits = SC_SETTING(action, wait_for_end);
		const auto warn = [&](int which, Node *named) {
			action->call(SC_NAME("_warn_shake"), machine, index, which, named);
		};
		Node *camera = picked_camera(
				machine, SC_SETTING(action, camera_path), [&](Node *other) { warn(NOT_A_CAMERA, other); });
		if (!camera && seconds > 0) {
			warn(NO_CAMERA, nullptr);
		}
		// Outside of the tree nothing moves on.
		if (!camera || !(seconds > 0) || !machine->is_inside_tree()) {
			machine->finish(index);
			return;
		}
		count_shake(camera);
		Dictionary memory = machine->slot(index);
		const Ref<Tween> tween = machine->create_tween();
		memory[SC_NAME("camera")] = camera->get_instance_id();
		memory[SC_NAME("tween")] = tween;
		tween->tween_method(Callable(memnew(Wobble(machine, action, camera))), 1.0, 0.0, seconds);
		tween->tween_callback(Callable(memnew(Settle(action, memory))));
		if (waits) {
			machine->finish_with_tween(index, tween);
		} else {
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		const Ref<Tween> tween = memory.get(SC_NAME("tween"), Variant());
		if (tween.is_valid()) {
			tween->kill();
		}
		end_shake(memory);
	}
};

Variant setting_scale(const Array &arguments) {
	return scale_of(arguments.is_empty() ? StringName() : (StringName)arguments[0]);
}

} // namespace

SC_NATIVES(camera_shake) {
	register_native_action<CameraShake>("camera_shake");
	register_native_helper("camera_shake_setting_scale", &setting_scale);
}
