// The base of the meshes that a few numbers describe. Each has one surface.
#pragma once

#include <godot_cpp/classes/mesh.hpp>

namespace godot {

class PrimitiveMesh : public Mesh {
	GDCLASS(PrimitiveMesh, Mesh)

public:
	void set_material(const Ref<Material> &p_material);
	Ref<Material> get_material() const;

	int32_t _get_surface_count() const override;
	void _surface_set_material(int32_t p_index, const Ref<Material> &p_material) override;
	Ref<Material> _surface_get_material(int32_t p_index) const override;

private:
	Ref<RefCounted> material;

protected:
	static void _bind_methods();
};

} // namespace godot
