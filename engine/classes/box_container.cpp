// A row or a column. Nothing expands in it: each child has what it needs, see control.cpp.
#include <godot_cpp/classes/box_container.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/v_box_container.hpp>

#include <algorithm>

ENGINE_CLASS(BoxContainer)

namespace godot {

Vector2 BoxContainer::_get_minimum_size() const {
	const int along = cast_to<VBoxContainer>(this) ? 1 : 0, across = 1 - along;
	Vector2 least;
	engine::ChildWalk walk(this);
	while (Node *node = walk.next()) {
		const Control *child = cast_to<Control>(node);
		if (child && child->is_visible()) {
			const Vector2 needed = child->get_combined_minimum_size();
			least[along] += needed[along];
			least[across] = std::max(least[across], needed[across]);
		}
	}
	return least;
}

void BoxContainer::_bind_methods() {}

} // namespace godot
