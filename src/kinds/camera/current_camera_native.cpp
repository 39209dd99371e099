// What Get Current Camera and Switch Camera do while a machine runs.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/current_camera.h"
#include "world/cameras.h"

namespace {

struct GetCurrentCamera final : SCReadingAction {
	using enum SCGetCurrentCameraAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		const auto warn = [&](int which, const Variant &now) {
			warn_action_once(machine, action, index, SC_NAME("_warn_get_camera"), which, now);
		};
		if (store_in.is_empty()) {
			warn(NO_VARIABLE, Variant());
			return;
		}
		Node *camera = camera_showing_game(machine);
		if (!camera) {
			warn(NO_CAMERA, Variant());
		}
		const Variant now = machine->get_value(store_in);
		if (now.get_type() != Variant::NIL && now.get_type() != Variant::OBJECT) {
			warn(NO_ROOM_FOR_A_NODE, now);
		} else {
			store(machine, store_in, camera ? Variant(camera) : Variant());
		}
	}
};

struct SwitchCamera final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, camera_path));
		if (Camera2D *flat = Object::cast_to<Camera2D>(node)) {
			flat->set_enabled(true);
		}
		Node *placed = node && node->is_inside_tree() ? node : nullptr;
		if (!with_twin<Camera2D, Camera3D>(placed, [](auto *camera) { camera->make_current(); })) {
			action->call(SC_NAME("_warn_switch"), machine, index, node);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(current_camera) {
	register_native_action<GetCurrentCamera>("get_current_camera");
	register_native_action<SwitchCamera>("switch_camera");
}
