// Who has the focus: the control that keys and gamepads work. The game's window has one at most, in whichever view.
//
// A menu takes it, and as it is shut, nobody has it: then Tab and the arrow keys do nothing any more. So whoever had it before a
// pause gets it back.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

/// Null for nobody.
Control *focus_owner(const SceneTree *p_tree);
/// Whether the control is there, seen, and made for it.
bool takes_focus(const Control *p_control);

/// Who had it, and how.
struct SCKeptFocus {
	uint64_t id;
	/// What was only clicked has it, but doesn't show that.
	bool is_shown;
	/// A line that was sent off with Enter has it, but takes no letters.
	bool is_typed_in;

	explicit SCKeptFocus(const Control *p_owner = nullptr);

	/// Null when the control can't have it now.
	Control *owner() const;
	/// False then, and when another one has it by now.
	bool give_back() const;
};

/// For a machine. It may do that for a menu just before it pauses the game.
void give_focus(Control *p_control);

/// Notes who shows it, once the game is paused and its menu runs on.
void keep_focus_for_after_pause(const SceneTree *p_tree, bool p_is_first_pause);
/// As the game is about to go on. Whatever else has the focus by then keeps it.
void give_focus_back_after_pause(const SceneTree *p_tree);
/// On every frame: the menu may be shut long after the pause.
void give_focus_back_when_free();
