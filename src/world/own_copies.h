// A node's own copy of a resource that others may share: its material, its air and light.
//
// Whoever changes such a resource gives the node a copy first, which leaves all others as they are. The copy is made
// once: a mark says that it's the node's own. A node that is duplicated has the mark and the copy in common with the first
// one, so the mark also says for whom it was made.
#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// p_marked: the resource, or the node itself for a mark that outlasts the resource.
bool is_marked_for(const Node *p_node, const Object *p_marked, const StringName &p_mark);
void mark_for(const Node *p_node, Object *p_marked, const StringName &p_mark);

/// Textures and the like stay shared. What the module noted on the resource, such as a change that still goes on, isn't
/// true of the copy.
Ref<Resource> clean_copy_of(const Resource *p_resource);

/// The resource itself when it's the node's own, else a marked copy, which the caller puts in its place.
template <typename T>
Ref<T> own_copy_for(const Node *p_node, const Ref<T> &p_resource, const StringName &p_mark) {
	if (is_marked_for(p_node, p_resource.ptr(), p_mark)) {
		return p_resource;
	}
	const Ref<T> copy = clean_copy_of(p_resource.ptr());
	mark_for(p_node, copy.ptr(), p_mark);
	return copy;
}

/// What a WorldEnvironment or a camera shows, as its own. Null when it has none. The mark stands on the holder: an Environment
/// that the game puts there later is changed as it is.
Ref<Environment> own_environment(Node *p_holder);

/// Gives a copied node, and all under it, materials of their own where the first one has its own: else the copy would change
/// with it.
void part_materials_of_copy(Node *p_copy);

/// Once a copy is in its place: an animation keeps the resource that it changes, and would go on with the one from before.
void let_animations_find_copies(const Node *p_node);
