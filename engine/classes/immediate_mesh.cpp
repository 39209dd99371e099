// Surfaces that are kept as they were drawn.
#include <godot_cpp/classes/immediate_mesh.hpp>

#include "core/engine_class.hpp"
#include "core/mesh_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Records surfaces vertex by vertex between surface_begin and surface_end. While `drawing` is
// true, the last entry of the vector is the surface under way, and the entries before it are
// finished. Vertices take the color that was set last. The underscore methods answer for the mesh
// from the same vector.
ENGINE_CLASS(ImmediateMesh)

namespace godot {

ImmediateMesh::ImmediateMesh() : surfaces(new std::vector<engine::MeshSurface>) {}
ImmediateMesh::~ImmediateMesh() { delete surfaces; }

void ImmediateMesh::surface_begin(Mesh::PrimitiveType p_primitive, const Ref<Material> &p_material) {
	ERR_FAIL_COND_MSG(drawing, "Already creating a new surface.");
	drawing = true;
	// A color set for the surface before doesn't carry over; each one starts white.
	color = Color(1, 1, 1, 1);
	surfaces->push_back({p_primitive, p_material, {}, {}});
}
void ImmediateMesh::surface_set_color(const Color &p_color) {
	ERR_FAIL_COND_MSG(!drawing, "Not creating any surface. Use surface_begin() to do it.");
	color = p_color;
}
void ImmediateMesh::surface_add_vertex(const Vector3 &p_vertex) {
	ERR_FAIL_COND_MSG(!drawing, "Not creating any surface. Use surface_begin() to do it.");
	// Points and colors grow together, so colors[i] belongs to points[i].
	surfaces->back().points.push_back(p_vertex);
	surfaces->back().colors.push_back(color);
}
void ImmediateMesh::surface_add_vertex_2d(const Vector2 &p_vertex) {
	surface_add_vertex(Vector3(p_vertex.x, p_vertex.y, 0));
}
void ImmediateMesh::surface_end() {
	ERR_FAIL_COND_MSG(!drawing, "Not creating any surface. Use surface_begin() to do it.");
	drawing = false;
	// An empty surface is taken out again and no change is announced. `drawing` is already false,
	// so the next surface_begin works.
	if (surfaces->back().points.empty()) {
		surfaces->pop_back();
		ERR_FAIL_MSG("No vertices were added, surface can't be created.");
	}
	emit_changed();
}
void ImmediateMesh::clear_surfaces() {
	surfaces->clear();
	// A surface under way is dropped with the others and needs a new surface_begin.
	drawing = false;
}

// `drawing` counts as 1: with two finished surfaces and one under way this is 3 - 1 = 2.
int32_t ImmediateMesh::_get_surface_count() const { return (int32_t)surfaces->size() - drawing; }
void ImmediateMesh::_surface_set_material(int32_t p_index, const Ref<Material> &p_material) {
	(*surfaces)[p_index].material = p_material;
}
Ref<Material> ImmediateMesh::_surface_get_material(int32_t p_index) const { return (*surfaces)[p_index].material; }
AABB ImmediateMesh::_get_aabb() const {
	AABB box;
	bool first = true;
	for (const engine::MeshSurface &surface : *surfaces) {
		for (const Vector3 &point : surface.points) {
			// The box starts at the first point; started at the origin it would take in the origin
			// as well. Without points the default box is returned.
			if (first) {
				box.position = point;
				first = false;
			}
			box.expand_to(point);
		}
	}
	return box;
}

void ImmediateMesh::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("surface_begin", "primitive", "material"), &ImmediateMesh::surface_begin, DEFVAL(Variant()));
	BIND_METHOD(surface_set_color, "color");
	BIND_METHOD(surface_add_vertex, "vertex");
	BIND_METHOD(surface_add_vertex_2d, "vertex");
	BIND_METHOD(surface_end);
	BIND_METHOD(clear_surfaces);
}

} // namespace godot
