// The engine's own way into what is drawn in 2D.
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>

namespace engine {

struct CanvasAccess {
	/// The draw calls of the item's last drawing, each an Array of the method's name and its arguments.
	static godot::Array drawn_by(const godot::CanvasItem *p_item);
	/// Tells the items right below a layer or window that it was shown or hidden.
	static void parent_visibility_changed(godot::Node *p_parent, bool p_visible);
};

} // namespace engine
