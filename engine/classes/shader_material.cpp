// Each value of the shader is a property too: `shader_parameter/tint`.
#include <godot_cpp/classes/shader_material.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/shader.hpp>

// Stores the values that override the shader's and exposes them as prefixed properties. _set and
// _get strip the prefix and go through set_shader_parameter and get_shader_parameter, so values is
// keyed by the bare uniform name. The property list comes from the shader's uniforms, and is empty
// without a shader.
ENGINE_CLASS(ShaderMaterial)

namespace godot {

static constexpr const char *PREFIX = "shader_parameter/";

ENGINE_RESOURCE_ACCESS(ShaderMaterial, Shader, shader)

void ShaderMaterial::set_shader_parameter(const StringName &p_param, const Variant &p_value) {
	// Setting nil removes the override, after which the getter returns nil and the property is no
	// longer marked for saving.
	if (p_value.get_type() == Variant::NIL) {
		values.erase(p_param);
	} else {
		values[p_param] = p_value;
	}
}
Variant ShaderMaterial::get_shader_parameter(const StringName &p_param) const { return values.get(p_param, Variant()); }

bool ShaderMaterial::_set(const StringName &p_name, const Variant &p_value) {
	if (!p_name.begins_with(PREFIX)) {
		return false;
	}
	set_shader_parameter(String(p_name).trim_prefix(PREFIX), p_value);
	return true;
}
bool ShaderMaterial::_get(const StringName &p_name, Variant &r_ret) const {
	if (!p_name.begins_with(PREFIX)) {
		return false;
	}
	r_ret = get_shader_parameter(String(p_name).trim_prefix(PREFIX));
	return true;
}
void ShaderMaterial::_get_property_list(List<PropertyInfo> *p_list) const {
	const Array uniforms = shader.is_valid() ? get_shader()->get_shader_uniform_list() : Array();
	for (const Variant &uniform : uniforms) {
		PropertyInfo property = PropertyInfo::from_dict(uniform);
		// What the material leaves to the shader isn't saved.
		property.usage = values.has(property.name) ? PROPERTY_USAGE_DEFAULT : PROPERTY_USAGE_EDITOR;
		// The prefix is added only after the lookup in values, which knows "tint" but not
		// "shader_parameter/tint".
		property.name = PREFIX + String(property.name);
		p_list->push_back(property);
	}
}

void ShaderMaterial::_bind_methods() {
	BIND_VALUE(shader, PROPERTY_HINT_RESOURCE_TYPE, "Shader");
	BIND_METHOD(set_shader_parameter, "param", "value");
	BIND_METHOD(get_shader_parameter, "param");
}

} // namespace godot
