// A background behind its children, which takes clicks as anything that is seen does.
#include <godot_cpp/classes/panel_container.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

ENGINE_CLASS(PanelContainer)

namespace godot {

PanelContainer::PanelContainer() { set_mouse_filter(MOUSE_FILTER_STOP); }

Vector2 PanelContainer::_get_minimum_size() const {
	Vector2 least;
	engine::ChildWalk walk(this);
	while (Node *node = walk.next()) {
		const Control *child = cast_to<Control>(node);
		if (child && child->is_visible()) {
			least = least.max(child->get_combined_minimum_size());
		}
	}
	return least;
}

void PanelContainer::_bind_methods() {}

} // namespace godot
