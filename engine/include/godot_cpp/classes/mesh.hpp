// A 3D shape made of surfaces: the base of all meshes.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Sets public, non-virtual calls beside underscored virtuals, which a kind of mesh overrides to
// describe its surfaces and bounds. The base declares no storage for surfaces.
class Material;

class Mesh : public Resource {
	GDCLASS(Mesh, Resource)

public:
	enum PrimitiveType {
		PRIMITIVE_POINTS = 0,
		PRIMITIVE_LINES = 1,
		PRIMITIVE_LINE_STRIP = 2,
		PRIMITIVE_TRIANGLES = 3,
		PRIMITIVE_TRIANGLE_STRIP = 4,
	};

	AABB get_aabb() const;
	int32_t get_surface_count() const;
	// Surfaces count from 0, so a mesh with three of them takes 0 to 2.
	void surface_set_material(int32_t p_surf_idx, const Ref<Material> &p_material);
	Ref<Material> surface_get_material(int32_t p_surf_idx) const;

	// Virtual but not pure: a mesh that leaves it out still builds and gets the base's answer.
	virtual int32_t _get_surface_count() const;
	virtual void _surface_set_material(int32_t p_index, const Ref<Material> &p_material);
	virtual Ref<Material> _surface_get_material(int32_t p_index) const;
	virtual AABB _get_aabb() const;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Mesh::PrimitiveType);
