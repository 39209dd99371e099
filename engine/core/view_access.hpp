// The engine's own way into viewports, windows and controls: focus, pointer and layout.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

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
};

/// The cameras of one kind that a viewport can be seen through, by id and in the order in which they came.
class Cameras {
	std::vector<uint64_t> all;
	uint64_t current = 0;

public:
	uint64_t get_current() const { return current; }
	void add(uint64_t p_camera) {
		all.push_back(p_camera);
		current = current ? current : p_camera;
	}
	/// When it is the current one, the next takes its place.
	void remove(uint64_t p_camera) {
		std::erase(all, p_camera);
		if (current == p_camera) {
			current = all.empty() ? 0 : all.front();
		}
	}
	/// Lets the next one show the view, if there is another.
	void step_back(uint64_t p_camera) {
		remove(p_camera);
		all.push_back(p_camera);
	}
	void show(uint64_t p_camera) {
		// One that is just leaving isn't here any more.
		if (std::find(all.begin(), all.end(), p_camera) != all.end()) {
			current = p_camera;
		}
	}
};

struct ViewAccess {
	static GuiState &gui(const Viewport *p_viewport) { return *p_viewport->gui; }
	static void set_focus_owner(Viewport *p_viewport, Control *p_control);
	/// A control that leaves the tree, is hidden or no longer takes the focus lets go of everything.
	static void forget(Control *p_control);
	static void lay_out(Control *p_control) { p_control->lay_out(); }
	static void set_window_focus(Window *p_window, bool p_focused);
	static Cameras &cameras_2d(const Viewport *p_viewport) { return *p_viewport->cameras_2d; }
	static Cameras &cameras_3d(const Viewport *p_viewport) { return *p_viewport->cameras_3d; }
	/// Brings the canvas to where the current 2D camera looks. Without one it stays where it is.
	static void follow_camera(Viewport *p_viewport);

	/// Sends an event through the user interface. True when it stopped there.
	static bool send_to_controls(Viewport *p_viewport, const Ref<InputEvent> &p_event);
};

} // namespace engine
