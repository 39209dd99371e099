// The base of the meshes that a few numbers describe. Each has one surface.
#include <godot_cpp/classes/primitive_mesh.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>

ENGINE_CLASS(PrimitiveMesh)

namespace godot {

ENGINE_RESOURCE_ACCESS(PrimitiveMesh, Material, material)

int32_t PrimitiveMesh::_get_surface_count() const { return 1; }
void PrimitiveMesh::_surface_set_material(int32_t p_index, const Ref<Material> &p_material) {
	set_material(p_material);
}
Ref<Material> PrimitiveMesh::_surface_get_material(int32_t p_index) const { return get_material(); }

void PrimitiveMesh::_bind_methods() {
	BIND_VALUE(material, PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial");
}

} // namespace godot
