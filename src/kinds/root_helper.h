// Helper nodes of the kinds that live beside the scenes, below the root window: one for the whole game, through every
// change of scene and every pause.
#pragma once

#include "common/ids.h"
#include "common/nodes.h"

#include <godot_cpp/classes/window.hpp>

using namespace godot;

template <typename T, void (*furnish)(T *)>
uint64_t last_root_helper = 0;

/// The helper of this class and name, null before its first use. The root is busy while a scene comes in, so a new one joins
/// it at the end of the frame, under another name if its own is still taken by then. So the last one is known by its id.
template <typename T, void (*furnish)(T *) = nullptr>
T *known_root_helper(const Window *p_root, const String &p_name) {
	for (Node *known : {p_root->get_node_or_null(NodePath(p_name)), node_of(last_root_helper<T, furnish>)}) {
		T *helper = Object::cast_to<T>(known);
		if (helper && !helper->is_queued_for_deletion()) {
			return helper;
		}
	}
	return nullptr;
}

/// The same, made at its first use.
/// furnish: fits out a new one of a plain class before it joins; it also tells two helpers of one class apart.
template <typename T, void (*furnish)(T *) = nullptr>
T *root_helper(Window *p_root, const String &p_name) {
	if (T *known = known_root_helper<T, furnish>(p_root, p_name)) {
		return known;
	}
	T *made = memnew(T);
	made->set_name(p_name);
	made->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	if constexpr (furnish != nullptr) {
		furnish(made);
	}
	last_root_helper<T, furnish> = made->get_instance_id();
	add_child_later(p_root, made);
	return made;
}
