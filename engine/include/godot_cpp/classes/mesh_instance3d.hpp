// Shows a mesh in the 3D world.
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

#include <vector>

namespace godot {

class Mesh;

class MeshInstance3D : public GeometryInstance3D {
	GDCLASS(MeshInstance3D, GeometryInstance3D)

public:
	ENGINE_RESOURCE(Mesh, mesh)

	int32_t get_surface_override_material_count() const;
	void set_surface_override_material(int32_t p_surface, const Ref<Material> &p_material);
	Ref<Material> get_surface_override_material(int32_t p_surface) const;
	Ref<Material> get_active_material(int32_t p_surface) const;

	AABB _get_aabb() const override;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

private:
	/// The surface whose own material is a property of that name, or -1.
	int32_t _surface_named(const StringName &p_property) const;
	/// By surface; shorter than the mesh as long as the last ones have none.
	std::vector<Ref<RefCounted>> overrides;
};

} // namespace godot
