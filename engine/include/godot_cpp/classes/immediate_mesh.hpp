// A mesh that is drawn anew whenever somebody likes, vertex by vertex.
#pragma once

#include <godot_cpp/classes/mesh.hpp>

#include <vector>

namespace engine {
// Collects a mesh by hand: surface_begin(), then colours and vertices, then surface_end(). The
// overridden methods answer the base class's questions about surfaces, materials and bounds.
struct MeshSurface;
struct MeshAccess;
} // namespace engine

namespace godot {

class ImmediateMesh : public Mesh {
	GDCLASS(ImmediateMesh, Mesh)

public:
	ImmediateMesh();
	~ImmediateMesh() override;

	void surface_begin(Mesh::PrimitiveType p_primitive, const Ref<Material> &p_material = nullptr);
	void surface_set_color(const Color &p_color);
	void surface_add_vertex(const Vector3 &p_vertex);
	void surface_add_vertex_2d(const Vector2 &p_vertex);
	void surface_end();
	void clear_surfaces();

	int32_t _get_surface_count() const override;
	void _surface_set_material(int32_t p_index, const Ref<Material> &p_material) override;
	Ref<Material> _surface_get_material(int32_t p_index) const override;
	AABB _get_aabb() const override;

protected:
	static void _bind_methods();

private:
	friend struct engine::MeshAccess;
	// Only a pointer, so MeshSurface can stay incomplete in this header. A raw pointer frees
	// nothing by itself.
	std::vector<engine::MeshSurface> *surfaces;
	// A state of the mesh, not an argument of surface_add_vertex(); white at first.
	Color color = Color(1, 1, 1, 1);
	bool drawing = false;
};

} // namespace godot
