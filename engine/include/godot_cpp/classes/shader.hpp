// A program that draws, as text. Nothing runs it here, but it knows what it is for and which values it reads.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Shader : public Resource {
	GDCLASS(Shader, Resource)

public:
	enum Mode {
		MODE_SPATIAL = 0,
		MODE_CANVAS_ITEM = 1,
		MODE_PARTICLES = 2,
		MODE_SKY = 3,
		MODE_FOG = 4,
	};

	Shader::Mode get_mode() const { return mode; }
	void set_code(const String &p_code);
	String get_code() const { return code; }
	/// A property for each value that a material can set, in the order of the text.
	Array get_shader_uniform_list(bool p_get_groups = false);

	RID _get_rid() const override { return RID::_from_id(get_instance_id()); }

protected:
	static void _bind_methods();

private:
	friend class RenderingServer;
	String code;
	Mode mode = MODE_SPATIAL;
	Array uniforms;
	/// By name; only those whose text states one.
	Dictionary defaults;
};

} // namespace godot

VARIANT_ENUM_CAST(Shader::Mode);
