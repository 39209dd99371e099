// A solid box.
#include <godot_cpp/classes/csg_box3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>

// Offers a box's size and material as properties; the material slot takes a BaseMaterial3D or a
// ShaderMaterial.
ENGINE_CLASS(CSGBox3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(CSGBox3D, Material, material)

void CSGBox3D::_bind_methods() {
	BIND_VALUE(size);
	BIND_VALUE(material, PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial");
}

} // namespace godot
