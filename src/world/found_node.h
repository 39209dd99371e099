// The one node of an engine class that an action works on when nobody has picked it: the player, the light or the sprite at
// or under Self.
#pragma once

#include "common/known_node.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_machine_base.h"

#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

/// The first node of the class: the root itself, else its child that is called like the class, else the first one that the
/// same search finds below its children. Internal nodes don't count.
template <typename T>
T *first_node_of(Node *p_root) {
	if (T *itself = Object::cast_to<T>(p_root)) {
		return itself;
	}
	if (!p_root) {
		return nullptr;
	}
	for (int i = 0; i < p_root->get_child_count(); i++) {
		T *called_like_it = Object::cast_to<T>(p_root->get_child(i));
		if (called_like_it && called_like_it->get_name() == T::get_class_static()) {
			return called_like_it;
		}
	}
	for (int i = 0; i < p_root->get_child_count(); i++) {
		if (T *found = first_node_of<T>(p_root->get_child(i))) {
			return found;
		}
	}
	return nullptr;
}

/// The same, kept in what the action remembers for as long as the found node lives at or under the root: so a branch is
/// searched once for each run of a state.
template <typename T>
T *remembered_node_of(Node *p_root, Variant &r_found) {
	if (!p_root) {
		return nullptr;
	}
	T *known = Object::cast_to<T>(live_node(r_found));
	if (known && is_at_or_under(known, p_root)) {
		return known;
	}
	T *found = first_node_of<T>(p_root);
	if (found) {
		r_found = found;
	}
	return found;
}
/// The same in the memory of an action or a condition that keeps several things there.
template <typename T>
T *remembered_node_of(Node *p_root, Dictionary p_memory) {
	const StringName &key = SC_NAME("found_" + String(T::get_class_static()));
	const Variant before = p_memory.get(key, Variant());
	Variant known = before;
	T *found = remembered_node_of<T>(p_root, known);
	if (found && live_node(before) != found) {
		p_memory[key] = known;
	}
	return found;
}

/// The node of the class that an action works on: the one at the path, or for an empty path the remembered one at or under
/// Self. Null when the path leads to something else.
template <typename T, typename M>
T *picked_or_found(SCMachineBase *p_machine, const NodePath &p_path, M &&r_memory) {
	return p_path.is_empty() ? remembered_node_of<T>(machine_target(p_machine), r_memory)
							 : Object::cast_to<T>(machine_node_at(p_machine, p_path));
}

template <bool (*IsWanted)(const Node *)>
Node *search_self_or_child(Node *p_self) {
	if (IsWanted(p_self)) {
		return p_self;
	}
	const int count = p_self->get_child_count();
	for (int i = 0; i < count; i++) {
		if (Node *child = p_self->get_child(i); IsWanted(child)) {
			return child;
		}
	}
	return nullptr;
}
/// Self when it is wanted, else the first node directly under it that is. The test may only ask for classes.
template <bool (*IsWanted)(const Node *)>
Node *self_or_child(Node *p_self) {
	return found_once<&search_self_or_child<IsWanted>>(p_self);
}

/// The root itself, else the first node of the class below it in the order of the scene tree. For a whole scene, where a
/// node called like the class deserves no preference.
template <typename T>
T *first_in_scene(Node *p_root) {
	if (T *itself = Object::cast_to<T>(p_root)) {
		return itself;
	}
	if (!p_root) {
		return nullptr;
	}
	const Array below = p_root->find_children("*", T::get_class_static(), true, false);
	return below.is_empty() ? nullptr : Object::cast_to<T>(below[0]);
}
