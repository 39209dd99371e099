// What was drawn into an immediate mesh, for whoever shows or tests it.
#pragma once

#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/material.hpp>

namespace engine {

struct MeshSurface {
	godot::Mesh::PrimitiveType primitive;
	godot::Ref<godot::Material> material;
	std::vector<godot::Vector3> points;
	/// One for each point.
	std::vector<godot::Color> colors;
};

struct MeshAccess {
	static const std::vector<MeshSurface> &drawn_in(const godot::ImmediateMesh *p_mesh) { return *p_mesh->surfaces; }
};

} // namespace engine
