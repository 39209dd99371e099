// What Set Background Color does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/camera/background_color.h"
#include "world/found_node.h"
#include "world/own_copies.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

namespace {

/// What the 3D camera that shows the game sees behind everything. Null without one: the clear colour shows there.
Ref<Environment> shown_environment(const SCMachineBase *machine) {
	const Viewport *view = machine->is_inside_tree() ? machine->get_viewport() : nullptr;
	const Camera3D *camera = view ? view->get_camera_3d() : nullptr;
	if (!camera) {
		return Ref<Environment>();
	}
	if (camera->get_environment().is_valid()) {
		return camera->get_environment();
	}
	const Ref<World3D> world = view->find_world_3d();
	if (world.is_null()) {
		return Ref<Environment>();
	}
	return world->get_environment().is_valid() ? world->get_environment() : world->get_fallback_environment();
}

/// One that comes out of a file is shared with whatever else is made from that, also with the next visit to the scene. So its
/// holder gets a copy first.
Ref<Environment> own_one(const SCMachineBase *machine, const Ref<Environment> &shown) {
	if (shown->get_path().is_empty()) {
		return shown;
	}
	Node *holder = machine->get_viewport()->get_camera_3d();
	if (holder->get(SC_NAME("environment")) != Variant(shown)) {
		holder = first_in_scene<WorldEnvironment>(machine->get_tree()->get_root());
	}
	return holder && holder->get(SC_NAME("environment")) == Variant(shown) ? own_environment(holder) : shown;
}

/// environment: null for the clear colour.
void paint(const Ref<Environment> &environment, const Color &colour) {
	if (environment.is_valid()) {
		environment->set_bg_color(colour);
	} else {
		RenderingServer::get_singleton()->set_default_clear_color(colour);
	}
}

struct SetBackgroundColor final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Ref<Environment> environment = shown_environment(machine);
		if (environment.is_valid() && environment->get_background() == Environment::BG_CLEAR_COLOR) {
			environment.unref();
		}
		if (environment.is_valid() && environment->get_background() != Environment::BG_COLOR) {
			action->call(SC_NAME("_warn_background"), machine, index);
			machine->finish(index);
			return;
		}
		if (environment.is_valid()) {
			environment = own_one(machine, environment);
		}
		const Color to = SC_SETTING(action, color);
		const double seconds = SC_SETTING(action, over_seconds);
		// Outside of the tree nothing moves on.
		if (!(seconds > 0) || !machine->is_inside_tree()) {
			paint(environment, to);
			machine->finish(index);
			return;
		}
		const Color from = environment.is_valid() ? environment->get_bg_color()
												  : RenderingServer::get_singleton()->get_default_clear_color();
		const Ref<Tween> tween = machine->create_tween();
		tween->tween_method(when_called(action, "Set Background Color: paint",
									[environment](Object *, const Variant &colour) { paint(environment, colour); }),
				from, to, seconds);
		machine->finish_with_tween(index, tween);
	}
};

} // namespace

SC_NATIVES(background_color) { register_native_action<SetBackgroundColor>("set_background_color"); }
