// Shows a part of a child that is larger than itself.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class ScrollContainer : public Container {
	GDCLASS(ScrollContainer, Container)

public:
	void set_h_scroll(int32_t p_value);
	int32_t get_h_scroll() const { return scrolled.x; }
	void set_v_scroll(int32_t p_value);
	int32_t get_v_scroll() const { return scrolled.y; }
	void ensure_control_visible(Control *p_control);

protected:
	static void _bind_methods();

private:
	Vector2i scrolled;

	Control *content() const;
	void scroll_to(const Vector2i &p_place);
};

} // namespace godot
