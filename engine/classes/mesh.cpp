// A mesh answers through its virtual methods, which each kind of mesh fills in.
#include <godot_cpp/classes/mesh.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Splits each mesh call in two: a public method that scripts call, and a virtual one with an
// underscore that a kind of mesh overrides. The surface calls check the index against
// get_surface_count first, so an override gets only valid indices from them.
ENGINE_ABSTRACT_CLASS(Mesh)

namespace godot {

// With 0 surfaces each index is refused, so a mesh has to override this count before its material
// methods are reached.
int32_t Mesh::_get_surface_count() const { return 0; }
void Mesh::_surface_set_material(int32_t p_index, const Ref<Material> &p_material) {}
Ref<Material> Mesh::_surface_get_material(int32_t p_index) const { return Ref<Material>(); }
AABB Mesh::_get_aabb() const { return AABB(); }

AABB Mesh::get_aabb() const { return _get_aabb(); }
int32_t Mesh::get_surface_count() const { return _get_surface_count(); }
void Mesh::surface_set_material(int32_t p_surf_idx, const Ref<Material> &p_material) {
	ERR_FAIL_INDEX(p_surf_idx, get_surface_count());
	_surface_set_material(p_surf_idx, p_material);
}
Ref<Material> Mesh::surface_get_material(int32_t p_surf_idx) const {
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), Ref<Material>());
	return _surface_get_material(p_surf_idx);
}

void Mesh::_bind_methods() {
	BIND_METHOD(get_aabb);
	BIND_METHOD(get_surface_count);
	BIND_METHOD(surface_set_material, "surf_idx", "material");
	BIND_METHOD(surface_get_material, "surf_idx");
	BIND_ENUM_CONSTANT(PRIMITIVE_POINTS);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINES);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINE_STRIP);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLES);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLE_STRIP);
}

} // namespace godot
