// The parts of a 3D thing that are drawn with materials, and the materials that paint them.
#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <vector>

using namespace godot;

/// The node itself, if it is such a part, and those below it: meshes, solids, crowds of meshes, and anything else in 3D that
/// has a material override. A missing node has none.
std::vector<GeometryInstance3D *> mesh_parts_under(Node *p_node, bool p_include_children);

/// The materials of the part that can be changed without changing anything else: copies of its own, which it is painted with
/// from now on. Where nothing paints it, a new one does. What a shader paints is left out.
std::vector<Ref<BaseMaterial3D>> own_materials_of(GeometryInstance3D *p_part);
/// Whether there would be any. Changes nothing.
bool has_changeable_material(GeometryInstance3D *p_part);

/// The property that holds the look of the part as a whole: "material_override", or "material" for one of several solids that
/// are drawn as one.
const StringName &whole_look_of(const GeometryInstance3D *p_part);
/// What paints the part as a whole at rest. Null for nothing, and for a mesh that is painted surface by surface.
Ref<Material> whole_material_of(const GeometryInstance3D *p_part);
/// What paints a surface of such a mesh.
Ref<Material> surface_material_of(const MeshInstance3D *p_mesh, int p_surface);
