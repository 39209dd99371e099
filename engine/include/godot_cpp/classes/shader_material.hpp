// A shader and the values that it reads.
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Shader;

class ShaderMaterial : public Material {
	GDCLASS(ShaderMaterial, Material)

public:
	ENGINE_RESOURCE(Shader, shader)

	void set_shader_parameter(const StringName &p_param, const Variant &p_value);
	/// Null for a value that the material leaves to the shader.
	Variant get_shader_parameter(const StringName &p_param) const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

private:
	Dictionary values;
};

} // namespace godot
