// What comes between two tests that share an engine: what the first left behind goes, and what it set is put back as a game
// finds it.
#include "stage.h"

#include "clock.h"
#include "pressing.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <regex>

/// The stage's own nodes are internal ones.
static void free_nodes(Window *p_root) {
	// What is there before the first test is the editor, where there is one.
	static const int own = Engine::get_singleton()->is_editor_hint() ? p_root->get_child_count() : 0;
	while (p_root->get_child_count() > own) {
		memdelete(p_root->get_child(p_root->get_child_count() - 1));
	}
}

/// Whatever a test still held down.
static void release_all_buttons() {
	Input *input = Input::get_singleton();
	const auto release = [input](const auto &p_event) {
		p_event->set_pressed(false);
		input->parse_input_event(p_event);
	};
	for (int finger = 0; finger < 5; finger++) {
		const auto touch = stage::new_event<InputEventScreenTouch>();
		touch->set_index(finger);
		release(touch);
	}
	for (int button = MOUSE_BUTTON_LEFT; button <= MOUSE_BUTTON_MIDDLE; button++) {
		if (input->is_mouse_button_pressed((MouseButton)button)) {
			const auto click = stage::new_event<InputEventMouseButton>();
			click->set_button_index((MouseButton)button);
			release(click);
		}
	}
	const auto release_keys = [&](int64_t p_first, int64_t p_last) {
		for (int64_t key = p_first; key <= p_last; key++) {
			if (input->is_key_pressed((Key)key)) {
				const auto press = stage::new_event<InputEventKey>();
				press->set_keycode((Key)key);
				press->set_physical_keycode((Key)key);
				release(press);
			}
		}
	};
	release_keys(KEY_SPACE, KEY_ASCIITILDE);
	release_keys(KEY_ESCAPE, KEY_F12);
	for (int pad = 0; pad < 2; pad++) {
		for (int button = JOY_BUTTON_A; button < JOY_BUTTON_SDL_MAX; button++) {
			if (input->is_joy_button_pressed(pad, (JoyButton)button)) {
				stage::pad_button((JoyButton)button, false, pad);
			}
		}
		for (int axis = JOY_AXIS_LEFT_X; axis < JOY_AXIS_SDL_MAX; axis++) {
			if (input->get_joy_axis(pad, (JoyAxis)axis) != 0) {
				stage::stick((JoyAxis)axis, 0, pad);
			}
		}
	}
}

static void let_go_of_input() {
	Input *input = Input::get_singleton();
	release_all_buttons();
	for (const Variant &action : Array(InputMap::get_singleton()->get_actions())) {
		input->action_release(action);
	}
	input->flush_buffered_events();
	InputMap::get_singleton()->load_from_project_settings();
	if (input->get_mouse_mode() != Input::MOUSE_MODE_VISIBLE) {
		input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	}
}

std::string stage::without_place(const std::string &p_complaint) {
	static const std::regex above("[^ /]+/Machine\\b");
	return std::regex_replace(p_complaint, above, "Machine");
}

void stage::clear(SceneTree *p_tree) {
	if (engine::has_ended()) {
		return;
	}
	p_tree->set_pause(false);
	free_nodes(p_tree->get_root());
	for (const Variant &each : Array(p_tree->get_processed_tweens())) {
		Ref<Tween>(each)->kill();
	}
	let_go_of_input();
	Engine::get_singleton()->set_time_scale(1.0);
	Engine::get_singleton()->set_physics_ticks_per_second(60);
	p_tree->get_root()->set_size(Vector2i(1152, 648));
	p_tree->get_root()->set_content_scale_factor(1.0);
	p_tree->get_root()->set_canvas_transform(Transform2D());
	// What this test noted as just now is long over for the next one, and timers run out.
	engine::run_idle_frame(1e6);
	stage_clock::leap(60'000'000);
	Engine::get_singleton()->set_max_physics_steps_per_frame(1);
	engine::run_physics_frame();
	engine::run_idle_frame(0);
	Engine::get_singleton()->set_max_physics_steps_per_frame(1000);
}
