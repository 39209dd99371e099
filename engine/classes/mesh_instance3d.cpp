// A mesh with materials of its own, which leave the shared mesh unchanged. Each is a property too: `surface_material_override/0`.
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Gives each surface of a mesh an optional material that wins over the mesh's own. The overrides
// list grows only as far as the highest surface set, so it may be shorter than the surface count,
// and the gap reads as null. The numbered properties are made on request from the mesh's surface
// count, so without a mesh there are none and an override can't be set.
ENGINE_CLASS(MeshInstance3D)

namespace godot {

static constexpr const char *PREFIX = "surface_material_override/";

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
// The first one found wins: the material override of the whole instance, then the surface's own,
// then the mesh's.
Ref<Material> MeshInstance3D::get_active_material(int32_t p_surface) const {
	if (get_material_override().is_valid()) {
		return get_material_override();
	}
	const Ref<Material> own = get_surface_override_material(p_surface);
	return own.is_valid() || mesh.is_null() ? own : get_mesh()->surface_get_material(p_surface);
}

// With 3 surfaces, the prefix followed by 2 gives 2, while 3 or x after it gives -1. Callers take
// a negative result to mean that the name isn't one of these properties.
int32_t MeshInstance3D::_surface_named(const StringName &p_property) const {
	if (!p_property.begins_with(PREFIX)) {
		return -1;
	}
	const String surface = String(p_property).trim_prefix(PREFIX);
	return surface.is_valid_int() && surface.to_int() < get_surface_override_material_count() ? surface.to_int() : -1;
}
// Returning false tells Godot that the name isn't handled here.
bool MeshInstance3D::_set(const StringName &p_name, const Variant &p_value) {
	const int32_t surface = _surface_named(p_name);
	if (surface < 0) {
		return false;
	}
	set_surface_override_material(surface, p_value);
	return true;
}
bool MeshInstance3D::_get(const StringName &p_name, Variant &r_ret) const {
	const int32_t surface = _surface_named(p_name);
	if (surface < 0) {
		return false;
	}
	r_ret = get_surface_override_material(surface);
	return true;
}
// The names made here have to stay ones that _surface_named can read back.
void MeshInstance3D::_get_property_list(List<PropertyInfo> *p_list) const {
	for (int32_t surface = 0; surface < get_surface_override_material_count(); surface++) {
		p_list->push_back(PropertyInfo(Variant::OBJECT, PREFIX + String::num_int64(surface),
				PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial"));
	}
}

void MeshInstance3D::_bind_methods() {
	BIND_VALUE(mesh);
	BIND_METHOD(get_surface_override_material_count);
	BIND_METHOD(set_surface_override_material, "surface", "material");
	BIND_METHOD(get_surface_override_material, "surface");
	BIND_METHOD(get_active_material, "surface");
}

} // namespace godot
