// Who has the mouse. It is as the game has set it; whoever looks around captures it, and whoever needs the pointer comes
// before that. Since the mode is worked out anew each time, uses may begin and end in any order.
#pragma once

#include <godot_cpp/variant/array.hpp>

#include <cstdint>

using namespace godot;

enum class MouseUse { LOOKING, TALKING, PAUSE_MENU };

/// Several can have it for the same use, and each gives it back once. There is only one pause, however.
void take_mouse(MouseUse use);
void give_back_mouse(MouseUse use);

/// Whether whoever looks around has to do without the mouse now: the player has taken it back with Esc, or points at an answer
/// or a menu, or the game shows the pointer.
bool is_mouse_taken_back();

/// How the game has set it, beneath talks and menus, and whether that goes for those who look around, too.
Array mouse_set_by_game();
void put_back_mouse_set_by_game(const Array &noted);

/// To be called as the player leaves for another scene, perhaps out of a pause menu that has just given the mouse back.
void note_way_out_of_menu();
/// To be called once the next scene is there. Where nobody plays, as in a title, the pointer stays free that the menu had freed.
/// A puzzle without a player that begins anew has it as before.
void keep_mouse_free_after_menu(bool is_played_there, bool begins_anew);
/// As an action of the game says. Nothing else would tell when the pointer is so already.
void set_mouse_by_game(int64_t mode);

/// The engine's mouse mode as it will be without the pause menu, or -1 when no menu has the mouse.
int64_t mouse_behind_menu();
/// With -1 the pointer stays as it is now, whatever comes of the menu.
void set_mouse_behind_menu(int64_t mode);
