// Places: whether there is one at all, since a variable can be empty and a space squashed flat.
#pragma once

#include "common/nodes.h"
#include "common/setting_reader.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <algorithm>

// Kinds are written in the engine's types throughout.
using namespace godot;

/// Whether the setting is read from a variable that gives it nothing to go by: one that is empty, or whose node is gone or has
/// no place. What was typed in stands in the setting then, which is nobody's wish.
inline bool is_without_value(SCMachineBase *machine, const Object *action, const StringName &setting) {
	const StringName variable = Dictionary(SC_SETTING(action, from_variables)).get(setting, StringName());
	if (variable.is_empty() || !machine->has_value(variable)) {
		return false;
	}
	const Variant held = machine->get_value(variable);
	const Node *node = live_node(held);
	return is_null_or_freed(held) || (node && !(has_place(node) && node->is_inside_tree()));
}

/// Whether a space is squashed so flat that no place in the world has an answer in it. The engine keeps a 2D node that is
/// scaled to 0 at 0.00001, which the nodes above it may enlarge.
template <typename V>
bool is_flat(float determinant, std::initializer_list<V> axes) {
	constexpr float SHORTEST = 0.0001f;
	return determinant == 0 ||
			std::any_of(axes.begin(), axes.end(), [](const V &axis) { return axis.length() < SHORTEST; });
}
inline bool is_flat(const Transform2D &space) { return is_flat(space.determinant(), {space[0], space[1]}); }
inline bool is_flat(const Transform3D &space) {
	const Basis &axes = space.basis;
	return is_flat(axes.determinant(), {axes.get_column(0), axes.get_column(1), axes.get_column(2)});
}
