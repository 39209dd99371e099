// A node's own copy of a resource that others may share; see the header.
#include "world/own_copies.h"

#include "common/callable.h"
#include "common/names.h"
#include "common/nodes.h"
#include "world/passing.h"

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/typed_array.hpp>

static const StringName &made_for() { return SC_NAME("_tallowmere_made_for"); }

/// A mark that somebody set by hand names nobody, and holds for whoever has it.
bool is_marked_for(const Node *p_node, const Object *p_marked, const StringName &p_mark) {
	const int64_t id = (int64_t)p_node->get_instance_id();
	return p_marked->has_meta(p_mark) && p_marked->get_meta(made_for(), id) == Variant(id);
}

void mark_for(const Node *p_node, Object *p_marked, const StringName &p_mark) {
	p_marked->set_meta(p_mark, true);
	p_marked->set_meta(made_for(), (int64_t)p_node->get_instance_id());
}

Ref<Resource> clean_copy_of(const Resource *p_resource) {
	const Ref<Resource> copy = p_resource->duplicate();
	put_copy_at_rest(copy.ptr());
	for (const Variant &name : Array(copy->get_meta_list())) {
		if (String(name).begins_with("tallowmere_")) {
			copy->remove_meta(name);
		}
	}
	return copy;
}

/// With the same marks. Null for a resource that was made for nobody, or for this node.
static Ref<Resource> parted_copy(const Node *p_node, const Resource *p_resource) {
	if (!p_resource || !p_resource->has_meta(made_for()) ||
			p_resource->get_meta(made_for()) == Variant((int64_t)p_node->get_instance_id())) {
		return Ref<Resource>();
	}
	const Ref<Resource> copy = clean_copy_of(p_resource);
	for (const Variant &mark : Array(p_resource->get_meta_list())) {
		if (String(mark).begins_with("tallowmere_own")) {
			mark_for(p_node, copy.ptr(), mark);
		}
	}
	return copy;
}

void part_materials_of_copy(Node *p_copy) {
	for (const StringName &property : {SC_NAME("material"), SC_NAME("material_override")}) {
		const Resource *painted = Object::cast_to<Resource>(live_object(p_copy->get(property)));
		if (const Ref<Resource> own = parted_copy(p_copy, painted); own.is_valid()) {
			p_copy->set(property, own);
		}
	}
	if (MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(p_copy)) {
		for (int i = 0; i < mesh->get_surface_override_material_count(); i++) {
			const Ref<Material> own = parted_copy(mesh, mesh->get_surface_override_material(i).ptr());
			if (own.is_valid()) {
				mesh->set_surface_override_material(i, own);
			}
		}
	}
	for (int i = 0; i < p_copy->get_child_count(); i++) {
		part_materials_of_copy(p_copy->get_child(i));
	}
}

Ref<Environment> own_environment(Node *p_holder) {
	const StringName &mark = SC_NAME("_tallowmere_own_environment");
	const Ref<Environment> shown = Object::cast_to<Environment>(live_object(p_holder->get(SC_NAME("environment"))));
	if (shown.is_null() || is_marked_for(p_holder, p_holder, mark)) {
		return shown;
	}
	const Ref<Environment> copy = clean_copy_of(shown.ptr());
	p_holder->set(SC_NAME("environment"), copy);
	mark_for(p_holder, p_holder, mark);
	let_animations_find_copies(p_holder);
	return copy;
}

/// At the end of the frame, since an animation may be what led here. Several copies need it only once.
void let_animations_find_copies(const Node *p_node) {
	static uint64_t awaited_in = 0;
	const SceneTree *tree = p_node->is_inside_tree() ? p_node->get_tree() : nullptr;
	if (!tree || std::exchange(awaited_in, tree->get_instance_id()) == tree->get_instance_id()) {
		return;
	}
	when_called(tree, "Own copies: let animations find them", [](SceneTree *p_tree) {
		awaited_in = 0;
		for (const Variant &each : Array(p_tree->get_root()->find_children("*", "AnimationMixer", true, false))) {
			Object::cast_to<AnimationMixer>(live_node(each))->clear_caches();
		}
	}).call_deferred();
}
