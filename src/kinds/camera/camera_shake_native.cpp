// What Camera Shake does while a machine runs.
//
// All shakes of a camera share one jolt, which goes with the last of them. An action's memory names the camera for as long as
// its own shake counts there. When the machine goes, as that of a bomb does, the rest of its shake is left to the camera.
#include "common/by_object.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/camera_shake.h"
#include "sc_machine.h"
#include "world/cameras.h"
#include "world/passing.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

// ---- The shakes of a camera ----

struct Shakes {
	int64_t count = 0;
	uint64_t jolt = 0;
	/// The camera's own offset, and the one that the jolt has left it with.
	Vector2 own, left_as;
	/// Marks for the game's scripts: how many there are, and the camera's own offsets.
	uint64_t count_mark = 0, rest_mark = 0;
};
SCByObject<Shakes> &shakes() {
	static auto *const all = new SCByObject<Shakes>;
	return *all;
}

// ---- The jolt: how far a camera is off, on top of its own offset ----

Vector2 offset_of(const Object *camera) {
	if (const Camera2D *flat = Object::cast_to<Camera2D>(camera)) {
		return flat->get_offset();
	}
	const Camera3D *deep = static_cast<const Camera3D *>(camera);
	return Vector2(deep->get_h_offset(), deep->get_v_offset());
}

void set_offset(Object *camera, const Vector2 &offset) {
	if (Camera2D *flat = Object::cast_to<Camera2D>(camera)) {
		flat->set_offset(offset);
		return;
	}
	Camera3D *deep = static_cast<Camera3D *>(camera);
	deep->set_h_offset(offset.x);
	deep->set_v_offset(offset.y);
}

const StringName &jolt_name() { return SC_NAME("tallowmere_jolt"); }

Variant read_jolt(const Object *camera) { return camera->get_meta(jolt_name(), Vector2()); }

void write_jolt(Object *camera, const Variant &jolt) {
	Shakes *on_camera = shakes().find(camera->get_instance_id());
	const Vector2 now = offset_of(camera);
	const Vector2 own = on_camera && on_camera->left_as == now ? on_camera->own : now - (Vector2)read_jolt(camera);
	jolt == Variant(Vector2()) ? camera->remove_meta(jolt_name()) : camera->set_meta(jolt_name(), jolt);
	set_offset(camera, own + (Vector2)jolt);
	if (on_camera) {
		on_camera->own = own;
		on_camera->left_as = offset_of(camera);
	}
}

const SCOwnProperty jolt("tallowmere_jolt", SCOwnProperty::ADDED, &read_jolt, &write_jolt);

// ---- Counting ----

void count_shake(Node *camera) {
	Shakes &on_camera = shakes().of(camera->get_instance_id());
	if (++on_camera.count == 1) {
		const bool is_flat = Object::cast_to<Camera2D>(camera);
		const Vector2 own = offset_of(camera);
		const Array rest = is_flat ? Array::make(own, 0.0, 0.0) : Array::make(Vector2(), own.x, own.y);
		on_camera.rest_mark = put_on(camera, SC_NAME("metadata/tallowmere_shake_rest"), becomes(rest), COVERS);
		on_camera.count_mark = put_on(camera, SC_NAME("metadata/tallowmere_shakes"), stays(), COVERS);
		on_camera.jolt = put_on(camera, jolt_name(), stays(), SHADES);
	}
	remake(on_camera.count_mark, becomes(on_camera.count));
}

/// Does nothing for a camera that isn't shaken.
void end_shake(uint64_t camera) {
	Shakes *on_camera = shakes().find(camera);
	if (!on_camera) {
		return;
	}
	if (--on_camera->count > 0) {
		remake(on_camera->count_mark, becomes(on_camera->count));
		return;
	}
	for (const uint64_t change : {on_camera->jolt, on_camera->count_mark, on_camera->rest_mark}) {
		take_off(change);
	}
	shakes().forget(camera);
}

double scale_of(const StringName &setting) {
	const Variant held = setting.is_empty() ? Variant() : SCMachine::global_value(setting);
	return is_number(held) ? std::clamp((double)held, 0.0, 1.0) : 1.0;
}

/// How far the camera goes at the worst, before anything has faded.
double strength_now(SCMachineBase *machine, Object *action) {
	const double strength =
			number_or_variable(machine, SC_SETTING(action, strength), SC_SETTING(action, strength_variable));
	return strength * scale_of(SC_SETTING(action, scale_by_setting));
}

void wobble(uint64_t camera, double strength) {
	const double most = finite_or_zero(strength);
	const double x = UtilityFunctions::randf_range(-most, most), y = UtilityFunctions::randf_range(-most, most);
	if (const Shakes *on_camera = shakes().find(camera)) {
		remake(on_camera->jolt, becomes(Vector2((float)x, (float)y)));
	}
}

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
		memory[SC_NAME("camera")] = camera->get_instance_id();
		memory[SC_NAME("seconds")] = seconds;
		memory[SC_NAME("share_left")] = 1.0;
		memory[SC_NAME("strength")] = strength_now(machine, action);
		const auto step = [memory, machine_id = id_of(machine), action_id = action->get_instance_id()](
								  Node *shaken, const Variant &share_left) mutable {
			SCMachineBase *shaker = node_of<SCMachineBase>(machine_id);
			Object *shaking = ObjectDB::get_instance(action_id);
			if (!shaker || !shaking) {
				return;
			}
			refresh_settings(shaker, shaking);
			memory[SC_NAME("share_left")] = share_left;
			memory[SC_NAME("strength")] = strength_now(shaker, shaking);
			wobble(id_of(shaken), (double)memory[SC_NAME("strength")] * (double)share_left);
		};
		const Ref<Tween> tween = fading_shake(machine, when_called(camera, "Camera Shake: wobble", step), 1, seconds);
		tween->tween_callback(when_called(camera, "Camera Shake: settle", [memory](Node *) { settle(memory); }));
		memory[SC_NAME("tween")] = tween;
		if (waits) {
			machine->finish_with_tween(index, tween);
			// The engine counts real time by idle frames, whichever frames the machine steps in.
			tween->set_process_mode(Tween::TWEEN_PROCESS_IDLE);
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
		Node *camera = node_of(memory.get(SC_NAME("camera"), 0));
		if (camera && is_going(machine) && !is_going(camera)) {
			leave_rest_to(camera, memory);
		}
		settle(memory);
	}

private:
	/// Real time, so that a blow is felt while the game's time stands still.
	static Ref<Tween> fading_shake(Node *shaker, const Callable &step, double share_left, double seconds) {
		const Ref<Tween> tween = shaker->create_tween();
		tween->set_ignore_time_scale();
		tween->tween_method(step, share_left, 0.0, seconds * share_left);
		return tween;
	}

	/// Does nothing when the shake has ended before.
	static void settle(Dictionary memory) {
		const uint64_t camera = memory.get(SC_NAME("camera"), 0);
		memory.erase(SC_NAME("camera"));
		// The tween holds the step that holds this memory.
		memory.erase(SC_NAME("tween"));
		end_shake(camera);
	}

	static void leave_rest_to(Node *camera, const Dictionary &memory) {
		const double strength = memory[SC_NAME("strength")];
		count_shake(camera);
		const auto step = [strength](Node *shaken, const Variant &share_left) {
			wobble(id_of(shaken), strength * (double)share_left);
		};
		const Ref<Tween> tween = fading_shake(camera, when_called(camera, "Camera Shake: fade", step),
				memory[SC_NAME("share_left")], memory[SC_NAME("seconds")]);
		tween->tween_callback(
				when_called(camera, "Camera Shake: faded", [](Node *shaken) { end_shake(id_of(shaken)); }));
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
