// The parts of a 3D thing that are drawn with materials; see the header.
//
// What paints a part: its material override, which covers everything; else, for a mesh, a material for each surface; else
// the material that a solid was built with, or the first one of its mesh. Solids that make up one thing are drawn as one: the
// override of the topmost covers them all, and that of any other shows nowhere.
//
// All of this is asked as it is at rest: a part that flashes white for a moment is painted below the flash.
#include "kinds/effects/mesh_parts.h"

#include "common/names.h"
#include "common/nodes.h"
#include "world/own_copies.h"
#include "world/passing.h"

#include <godot_cpp/classes/csg_combiner3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include <algorithm>

static Ref<Material> at_rest_in(const GeometryInstance3D *p_part, const StringName &p_property) {
	return Object::cast_to<Material>(live_object(at_rest(p_part, p_property)));
}
static bool is_overridden(const GeometryInstance3D *p_part) {
	return at_rest_in(p_part, SC_NAME("material_override")).is_valid();
}

static bool has_solids_below(const CSGShape3D *p_solid) {
	for (int i = 0; i < p_solid->get_child_count(); i++) {
		if (Object::cast_to<CSGShape3D>(p_solid->get_child(i))) {
			return true;
		}
	}
	return false;
}

/// One that only holds others together has no look of its own.
static bool is_solid_part(const GeometryInstance3D *p_drawn) {
	const CSGShape3D *solid = Object::cast_to<CSGShape3D>(p_drawn);
	return solid && !(Object::cast_to<CSGCombiner3D>(solid) && has_solids_below(solid));
}

static bool is_mesh_part(const Object *p_object) {
	const GeometryInstance3D *drawn = Object::cast_to<GeometryInstance3D>(p_object);
	return drawn &&
			(Object::cast_to<MeshInstance3D>(drawn) || is_solid_part(drawn) ||
					Object::cast_to<MultiMeshInstance3D>(drawn) || is_overridden(drawn));
}

std::vector<GeometryInstance3D *> mesh_parts_under(Node *p_node, bool p_include_children) {
	std::vector<GeometryInstance3D *> parts;
	const auto add = [&](Object *p_object) {
		if (is_mesh_part(p_object)) {
			parts.push_back(Object::cast_to<GeometryInstance3D>(p_object));
		}
	};
	add(p_node);
	if (p_node && p_include_children) {
		for (const Variant &below : Array(p_node->find_children("*", "GeometryInstance3D", true, false))) {
			add(below);
		}
	}
	return parts;
}

// ---- What paints them ----

/// For a mesh that is painted surface by surface; else null.
static MeshInstance3D *painted_by_surface(GeometryInstance3D *p_part) {
	return is_overridden(p_part) ? nullptr : Object::cast_to<MeshInstance3D>(p_part);
}

const StringName &whole_look_of(const GeometryInstance3D *p_part) {
	const CSGShape3D *solid = Object::cast_to<CSGShape3D>(p_part);
	const bool is_one_of_several = solid && !Object::cast_to<CSGCombiner3D>(solid) &&
			(!solid->is_root_shape() || (has_solids_below(solid) && !is_overridden(solid)));
	return is_one_of_several ? SC_NAME("material") : SC_NAME("material_override");
}

static Ref<Mesh> mesh_of(const GeometryInstance3D *p_part) {
	if (const MultiMeshInstance3D *crowd = Object::cast_to<MultiMeshInstance3D>(p_part)) {
		return crowd->get_multimesh().is_valid() ? crowd->get_multimesh()->get_mesh() : Ref<Mesh>();
	}
	const bool is_solid = Object::cast_to<CSGShape3D>(p_part);
	return is_solid ? Ref<Mesh>(Object::cast_to<Mesh>(live_object(p_part->get(SC_NAME("mesh"))))) : Ref<Mesh>();
}

Ref<Material> whole_material_of(const GeometryInstance3D *p_part) {
	for (const StringName &property : {whole_look_of(p_part), SC_NAME("material")}) {
		const Ref<Material> look = at_rest_in(p_part, property);
		if (look.is_valid()) {
			return look;
		}
	}
	const Ref<Mesh> mesh = mesh_of(p_part);
	return mesh.is_valid() && mesh->get_surface_count() > 0 ? mesh->surface_get_material(0) : Ref<Material>();
}

Ref<Material> surface_material_of(const MeshInstance3D *p_mesh, int p_surface) {
	const Ref<Material> own = p_mesh->get_surface_override_material(p_surface);
	return own.is_valid() ? own : p_mesh->get_mesh()->surface_get_material(p_surface);
}

static bool is_changeable(const Ref<Material> &p_material) {
	return p_material.is_null() || Object::cast_to<BaseMaterial3D>(p_material.ptr());
}

bool has_changeable_material(GeometryInstance3D *p_part) {
	const MeshInstance3D *mesh = painted_by_surface(p_part);
	if (!mesh) {
		return is_changeable(whole_material_of(p_part));
	}
	for (int i = 0; i < mesh->get_surface_override_material_count(); i++) {
		if (is_changeable(surface_material_of(mesh, i))) {
			return true;
		}
	}
	return false;
}

std::vector<Ref<BaseMaterial3D>> own_materials_of(GeometryInstance3D *p_part) {
	const StringName &mark = SC_NAME("tallowmere_own_copy");
	std::vector<Ref<BaseMaterial3D>> own;
	bool has_new = false;
	const auto take = [&](const Ref<Material> &p_material) {
		if (!is_changeable(p_material)) {
			return false;
		}
		if (p_material.is_valid()) {
			own.push_back(own_copy_for(p_part, Ref<BaseMaterial3D>(p_material), mark));
			has_new |= own.back().ptr() != p_material.ptr();
		} else {
			own.push_back(memnew(StandardMaterial3D));
			mark_for(p_part, own.back().ptr(), mark);
		}
		return true;
	};
	if (MeshInstance3D *mesh = painted_by_surface(p_part)) {
		for (int i = 0; i < mesh->get_surface_override_material_count(); i++) {
			if (take(surface_material_of(mesh, i))) {
				mesh->set_surface_override_material(i, own.back());
			}
		}
	} else if (take(whole_material_of(p_part))) {
		replace_at_rest(p_part, whole_look_of(p_part), own.back());
	}
	if (has_new) {
		let_animations_find_copies(p_part);
	}
	return own;
}
