// The node that carries out what Run When Unfocused chose; see the header.
#include "kinds/display/unfocused_watcher.h"

#include "kinds/display/display.h"
#include "kinds/scene/stopping.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

SC_HELPER_CLASS(SCRunWhenUnfocusedWatcher);

void SCRunWhenUnfocusedWatcher::_bind_methods() {
	ClassDB::bind_method(D_METHOD("choose", "what", "fps"), &SCRunWhenUnfocusedWatcher::choose);
}

void SCRunWhenUnfocusedWatcher::_notification(int p_what) {
	if (p_what == NOTIFICATION_APPLICATION_FOCUS_OUT && !unfocused) {
		unfocused = true;
		apply_policy();
	} else if (p_what == NOTIFICATION_APPLICATION_FOCUS_IN && unfocused) {
		unfocused = false;
		undo_policy();
	}
}

void SCRunWhenUnfocusedWatcher::choose(int64_t p_what, int64_t p_fps) {
	undo_policy();
	what = p_what;
	fps = p_fps;
	if (unfocused) {
		apply_policy();
	}
}

void SCRunWhenUnfocusedWatcher::apply_policy() {
	if (what == SCRunWhenUnfocusedAction::PAUSE) {
		if (is_inside_tree()) {
			pause_while_away(get_tree());
		}
	} else if (what == SCRunWhenUnfocusedAction::LOWER_FRAME_RATE) {
		if (max_fps_before == NOT_REPLACED) {
			max_fps_before = Engine::get_singleton()->get_max_fps();
		}
		Engine::get_singleton()->set_max_fps(frame_limit(fps));
	}
}

void SCRunWhenUnfocusedWatcher::undo_policy() {
	if (is_inside_tree()) {
		end_absence(get_tree());
	}
	if (max_fps_before != NOT_REPLACED) {
		Engine::get_singleton()->set_max_fps((int32_t)std::exchange(max_fps_before, NOT_REPLACED));
	}
}
