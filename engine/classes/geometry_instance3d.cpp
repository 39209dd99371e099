// The base of 3D nodes that are drawn with a material and throw a shadow.
#include <godot_cpp/classes/geometry_instance3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>

ENGINE_ABSTRACT_CLASS(GeometryInstance3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(GeometryInstance3D, Material, material_override)
ENGINE_RESOURCE_ACCESS(GeometryInstance3D, Material, material_overlay)

void GeometryInstance3D::_bind_methods() {
	BIND_VALUE(material_override);
	BIND_VALUE(material_overlay);
	BIND_VALUE(transparency, PROPERTY_HINT_RANGE, "0.0,1.0,0.01");
	BIND_PROPERTY(cast_shadow, set_cast_shadows_setting, get_cast_shadows_setting, PROPERTY_HINT_ENUM,
			"Off,On,Double-Sided,Shadows Only");
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_OFF);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_ON);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_DOUBLE_SIDED);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_SHADOWS_ONLY);
}

} // namespace godot
