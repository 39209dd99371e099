// An input event that came through a window.
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventFromWindow : public InputEvent {
	GDCLASS(InputEventFromWindow, InputEvent)

	int64_t window_id = 0;

public:
	void set_window_id(int64_t p_window_id);
	int64_t get_window_id() const;

protected:
	static void _bind_methods();
};

} // namespace godot
