// A mesh with materials of its own, which leave the shared mesh unchanged.
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(MeshInstance3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(MeshInstance3D, Mesh, mesh)

AABB MeshInstance3D::_get_aabb() const { return mesh.is_valid() ? get_mesh()->get_aabb() : AABB(); }

int32_t MeshInstance3D::get_surface_override_material_count() const {
	return mesh.is_valid() ? get_mesh()->get_surface_count() : 0;
}
void MeshInstance3D::set_surface_override_material(int32_t p_surface, const Ref<Material> &p_material) {
	ERR_FAIL_INDEX(p_surface, get_surface_override_material_count());
	if (p_surface >= (int32_t)overrides.size()) {
		overrides.resize(p_surface + 1);
	}
	overrides[p_surface] = p_material;
}
Ref<Material> MeshInstance3D::get_surface_override_material(int32_t p_surface) const {
	ERR_FAIL_INDEX_V(p_surface, get_surface_override_material_count(), Ref<Material>());
	return p_surface < (int32_t)overrides.size() ? Ref<Material>(overrides[p_surface]) : Ref<Material>();
}
Ref<Material> MeshInstance3D::get_active_material(int32_t p_surface) const {
	if (get_material_override().is_valid()) {
		return get_material_override();
	}
	const Ref<Material> own = get_surface_override_material(p_surface);
	return own.is_valid() || mesh.is_null() ? own : get_mesh()->surface_get_material(p_surface);
}

void MeshInstance3D::_bind_methods() {
	BIND_VALUE(mesh);
	BIND_METHOD(get_surface_override_material_count);
	BIND_METHOD(set_surface_override_material, "surface", "material");
	BIND_METHOD(get_surface_override_material, "surface");
	BIND_METHOD(get_active_material, "surface");
}

} // namespace godot
