// Draws everything. Here it says when, keeps the colour behind it all, and knows what shaders start from.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

class RenderingServer : public Object {
	GDCLASS(RenderingServer, Object)

	Color default_clear_color;

public:
	static RenderingServer *get_singleton();

	void set_default_clear_color(const Color &p_color) { default_clear_color = p_color; }
	Color get_default_clear_color() { return default_clear_color; }
	/// The value that the shader's text states; null without one.
	Variant shader_get_parameter_default(const RID &p_shader, const StringName &p_name) const;

protected:
	static void _bind_methods();
};

} // namespace godot
