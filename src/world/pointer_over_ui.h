// Whose a click is: the game's, the interface's, or a button's.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

/// Whether something that takes clicks is under the viewport's pointer, or was as the click came that is new in this frame.
/// Null has none.
bool pointer_over_ui(Viewport *p_view);
/// Whether the mouse is held only because a finger is, which came down on a TouchScreenButton.
bool is_held_on_touch_button();

/// What takes the click under the pointer and covers most of the view, as the picture of a room does. Null for anything else, and
/// for what lies in a layer of the interface.
Control *background_taking_click(const Viewport *p_view);

/// Whether a node may take a click, too: no button has taken it, or one that is part of the node. p_button: its id, or 0.
bool is_click_free_for(const Node *p_node, uint64_t p_button);
/// The same for the click that is new in this frame. Without one the node is free to take a key.
bool is_new_click_free_for(const Node *p_node);

/// Whether that click slides a slider or a scroll bar that is part of the node, which stays where it is then.
bool is_new_click_sliding_part_of(const Node *p_node);

/// Whether another control takes the clicks on the middle of this one. Both are in the tree.
bool lies_over(const Control *p_other, Control *p_control);
