// The engine's own way into viewports, windows and controls: focus, pointer and layout.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/window.hpp>

namespace engine {

using namespace godot;

/// What a viewport keeps for the controls in it. Controls are kept by id, since any call may free them.
struct GuiState {
	Vector2 mouse_position;
	uint64_t focus_owner = 0;
	/// Holds the mouse from a press until the last button is let go.
	uint64_t pressed = 0;
	int64_t held_buttons = 0;
	/// Controls that the pointer is in, from the innermost up.
	std::vector<uint64_t> hovered;
	bool handled = false;
	Transform2D drawn_from;
};

struct ViewAccess {
	static GuiState &gui(const Viewport *p_viewport) { return *p_viewport->gui; }
	static void set_focus_owner(Viewport *p_viewport, Control *p_control);
	/// A control that leaves the tree, is hidden or no longer takes the focus lets go of everything.
	static void forget(Control *p_control);
	static void lay_out(Control *p_control) { p_control->lay_out(); }
	static void set_window_focus(Window *p_window, bool p_focused);

	/// Sends an event through the user interface. True when it stopped there.
	static bool send_to_controls(Viewport *p_viewport, const Ref<InputEvent> &p_event);
};

} // namespace engine
