// What Display Settings, Set Ui Scale and Run When Unfocused do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/display/display.h"
#include "kinds/display/unfocused_watcher.h"
#include "kinds/root_helper.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace {

/// Null for a machine outside of the tree.
Window *game_window(const SCMachineBase *machine) {
	return machine->is_inside_tree() ? machine->get_tree()->get_root() : nullptr;
}

struct DisplaySettings final : SCNativeAction {
	using K = SCDisplaySettingsAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Window *window = game_window(machine)) {
			const StringName max_fps = SC_SETTING(action, store_max_fps_in);
			const StringName borderless = SC_SETTING(action, store_borderless_in);
			const StringName scale = SC_SETTING(action, store_scaling_3d_scale_in);
			const StringName position = SC_SETTING(action, store_window_position_in);
			if (!Engine::get_singleton()->is_editor_hint()) {
				apply_change(machine, action, index, window);
			}
			// By the variable's name: of two values for one variable it gets the later one.
			Dictionary kept;
			kept[max_fps] = Engine::get_singleton()->get_max_fps();
			kept[borderless] = window->get_flag(Window::FLAG_BORDERLESS);
			kept[scale] = window->get_scaling_3d_scale();
			kept[position] = Vector2(DisplayServer::get_singleton()->window_get_position());
			keep(machine, action, index, kept);
		}
		machine->finish(index);
	}

private:
	static void apply_change(SCMachineBase *machine, Object *action, int index, Window *window) {
		const auto warn = [&](K::Problem which) { action->call(SC_NAME("_warn_display"), machine, index, which); };
		const int change = SC_SETTING(action, change);
		switch (change) {
			case K::MAX_FRAME_RATE: {
				const int64_t max_fps = SC_SETTING(action, max_fps);
				if (max_fps < 0) {
					warn(K::NEGATIVE_MAX_FPS);
				}
				Engine::get_singleton()->set_max_fps(frame_limit(max_fps));
				break;
			}
			case K::RESOLUTION_SCALE: {
				const double scale = SC_SETTING(action, scaling_3d_scale);
				const double allowed = K::allowed_scale(scale);
				if (!Math::is_equal_approx(allowed, scale)) {
					warn(K::SCALE_OUT_OF_RANGE);
				}
				window->set_scaling_3d_scale(allowed);
				break;
			}
			case K::BORDERLESS:
			case K::WINDOW_POSITION:
			case K::CENTRE_WINDOW:
				if (const K::WindowProblem why = window_problem()) {
					action->call(SC_NAME("_warn_window"), machine, index, why);
				} else {
					change_window(action, change, window);
				}
				break;
			default: break;
		}
	}

	static K::WindowProblem window_problem() {
		const DisplayServer *display = DisplayServer::get_singleton();
		if (display->get_name() == "headless") {
			return K::NO_WINDOW;
		}
		if (Engine::get_singleton()->is_embedded_in_editor()) {
			return K::INSIDE_THE_EDITOR;
		}
		const DisplayServer::WindowMode mode = display->window_get_mode();
		return mode == DisplayServer::WINDOW_MODE_FULLSCREEN || mode == DisplayServer::WINDOW_MODE_EXCLUSIVE_FULLSCREEN
				? K::FULLSCREEN
				: K::NO_PROBLEM;
	}

	static void change_window(Object *action, int change, Window *window) {
		if (change == K::BORDERLESS) {
			window->set_flag(Window::FLAG_BORDERLESS, SC_SETTING(action, borderless));
		} else if (change == K::WINDOW_POSITION) {
			const Vector2 position = SC_SETTING(action, window_position);
			DisplayServer::get_singleton()->window_set_position(
					Vector2i((int32_t)nearest_whole(position.x), (int32_t)nearest_whole(position.y)));
		} else {
			window->move_to_center();
		}
	}

	static void keep(SCMachineBase *machine, Object *action, int index, const Dictionary &kept) {
		const Array variables = kept.keys();
		for (int64_t i = 0; i < variables.size(); i++) {
			const StringName variable = variables[i];
			if (variable.is_empty()) {
				continue;
			}
			const Variant value = kept[variable];
			store_fitted(machine, variable, value, [&](const Variant &now) {
				action->call(SC_NAME("_warn_store"), machine, index, variable, now, value);
			});
		}
	}
};

struct SetUiScale final : SCNativeAction {
	using K = SCSetUiScaleAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Window *window = game_window(machine)) {
			const StringName store_in = SC_SETTING(action, store_in);
			if (!Engine::get_singleton()->is_editor_hint()) {
				window->set_content_scale_factor(
						new_factor(machine, action, index, window->get_content_scale_factor()));
			}
			if (!store_in.is_empty()) {
				store_fitted(machine, store_in, window->get_content_scale_factor(), [&](const Variant &now) {
					warn(machine, action, index, K::NO_ROOM_FOR_A_NUMBER, 0.0, 0.0, now);
				});
			}
		}
		machine->finish(index);
	}

private:
	static double new_factor(SCMachineBase *machine, Object *action, int index, double current) {
		double wanted = current;
		const int change = SC_SETTING(action, change);
		switch (change) {
			case K::SET: wanted = SC_SETTING(action, content_scale_factor); break;
			case K::BIGGER: wanted += (double)SC_SETTING(action, step); break;
			case K::SMALLER: wanted -= (double)SC_SETTING(action, step); break;
			case K::RESET: return 1.0;
			default: break;
		}
		const double allowed = std::clamp(wanted, K::smallest(), K::biggest());
		if (change == K::SET && !Math::is_equal_approx(allowed, wanted)) {
			warn(machine, action, index, K::OUT_OF_RANGE, wanted, allowed, Variant());
		}
		return allowed;
	}

	static void warn(SCMachineBase *machine, Object *action, int index, K::Problem which, double wanted, double allowed,
			const Variant &now) {
		action->call(SC_NAME("_warn_ui_scale"), machine, index, which, wanted, allowed, now);
	}
};

struct RunWhenUnfocused final : SCNativeAction {
	using K = SCRunWhenUnfocusedAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Window *window = game_window(machine);
		if (window && !Engine::get_singleton()->is_editor_hint()) {
			const int what = SC_SETTING(action, when_unfocused);
			const int64_t fps = SC_SETTING(action, unfocused_max_fps);
			if (what == K::LOWER_FRAME_RATE && fps < 1) {
				action->call(SC_NAME("_warn_unfocused"), machine, index);
			} else {
				root_helper<SCRunWhenUnfocusedWatcher>(window, "TallowMereRunWhenUnfocused")->choose(what, fps);
			}
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(display) {
	register_native_action<DisplaySettings>("display_settings");
	register_native_action<SetUiScale>("set_ui_scale");
	register_native_action<RunWhenUnfocused>("run_when_unfocused");
}
