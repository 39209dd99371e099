// Whether a click belongs to the game's interface; see the header.
//
// A control that passes clicks on takes them all the same when it is a button, a picture and the like. Containers and bare
// controls, such as one stretched over the whole screen to hold the HUD, only hand them to what lies above them in the tree,
// until one of those stops them. What nobody stops is the game's.
#include "world/pointer_over_ui.h"

#include <godot_cpp/classes/container.hpp>

using namespace godot;

static bool is_stopped_above(const CanvasItem *p_item) {
	while (!p_item->is_set_as_top_level()) {
		p_item = Object::cast_to<CanvasItem>(p_item->get_parent());
		if (!p_item) {
			return false;
		}
		const Control *control = Object::cast_to<Control>(p_item);
		if (control && control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
			return true;
		}
	}
	return false;
}

bool pointer_over_ui(Viewport *p_view) {
	const Control *hovered = p_view ? p_view->gui_get_hovered_control() : nullptr;
	if (!hovered || !hovered->is_visible_in_tree() || hovered->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
		return false;
	}
	const bool only_holds_others = Object::cast_to<Container>(hovered) || String(hovered->get_class()) == "Control";
	return hovered->get_mouse_filter() != Control::MOUSE_FILTER_PASS || !only_holds_others || is_stopped_above(hovered);
}
