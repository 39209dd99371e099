// Who has the mouse; see the header.
//
// What the game itself sets, by an action or a script, is noticed at the next change here. It has the last word: looking
// around that had begun before captures the mouse no more.
#include "world/mouse_owner.h"

#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "sc_native_actions.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <utility>

static int lookers = 0, talks = 0;
static bool menu_has_it = false;
static Vector2i menu_gave_it_back_in(-2, -2);
/// Until the next scene is there.
static bool leaves_menu = false;
/// Nobody plays there. The game finds the pointer again as it had set it when somebody does.
static bool is_free_for_title = false;
/// Until the game sets another mode.
static bool looking_captures = false;
static Input::MouseMode set_by_game = Input::MOUSE_MODE_VISIBLE;
/// The last mode that was worked out or noticed here.
static Input::MouseMode worked_out = Input::MOUSE_MODE_VISIBLE;

static SceneTree *running_tree() { return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()); }

static bool is_freed_by_escape() {
	const Script *script = mouse_script.get();
	return script && (bool)script->get(SC_NAME("_freed_by_escape")) &&
			Input::get_singleton()->get_mouse_mode() != Input::MOUSE_MODE_CAPTURED;
}

/// A game may have let itself run again without telling anybody.
static bool shows_menu() {
	const SceneTree *tree = menu_has_it ? running_tree() : nullptr;
	return tree && tree->is_paused();
}

static Input::MouseMode mode_without_menu() {
	if (talks > 0 || (is_free_for_title && !looking_captures)) {
		return set_by_game == Input::MOUSE_MODE_CONFINED ? set_by_game : Input::MOUSE_MODE_VISIBLE;
	}
	return looking_captures ? Input::MOUSE_MODE_CAPTURED : set_by_game;
}

static void notice_the_game() {
	const Input::MouseMode now = Input::get_singleton()->get_mouse_mode();
	if (now != worked_out && !is_freed_by_escape()) {
		set_by_game = worked_out = now;
		looking_captures = is_free_for_title = false;
	}
}

static void work_out() {
	worked_out = shows_menu() ? Input::MOUSE_MODE_VISIBLE : mode_without_menu();
	Input::get_singleton()->set_mouse_mode(worked_out);
	// Without a screen there is only one.
	worked_out = Input::get_singleton()->get_mouse_mode();
	if (Script *script = mouse_script.get()) {
		script->set(SC_NAME("_freed_by_escape"), false);
	}
}

/// From the first to the last of them.
static void tell_of_lookers(bool on) {
	if (SceneTree *tree = running_tree()) {
		mouse_script.call(SC_NAME("hold_for_looking"), tree, on);
	}
}

void take_mouse(MouseUse use) {
	notice_the_game();
	switch (use) {
		case MouseUse::LOOKING:
			looking_captures = true;
			if (lookers++ == 0) {
				tell_of_lookers(true);
			}
			break;
		case MouseUse::TALKING: talks++; break;
		case MouseUse::PAUSE_MENU: menu_has_it = true; break;
	}
	work_out();
}

void give_back_mouse(MouseUse use) {
	notice_the_game();
	switch (use) {
		case MouseUse::LOOKING:
			if (--lookers > 0) {
				return;
			}
			looking_captures = false;
			tell_of_lookers(false);
			break;
		case MouseUse::TALKING:
			if (--talks > 0) {
				return;
			}
			break;
		case MouseUse::PAUSE_MENU:
			if (!std::exchange(menu_has_it, false)) {
				return;
			}
			menu_gave_it_back_in = frames_now();
			break;
	}
	work_out();
}

/// A script may have let the game run again, and left the pointer as the menu had it.
static bool is_out_of_menu() {
	const bool is_still_free = menu_has_it && Input::get_singleton()->get_mouse_mode() == worked_out;
	return is_still_free || was_just_now(menu_gave_it_back_in);
}

void note_way_out_of_menu() { leaves_menu = leaves_menu || is_out_of_menu(); }

void keep_mouse_free_after_menu(bool is_played_there, bool begins_anew) {
	notice_the_game();
	const bool comes_from_menu = std::exchange(leaves_menu, false) || is_out_of_menu();
	const bool was_free = is_free_for_title || (comes_from_menu && !begins_anew);
	if (std::exchange(is_free_for_title, was_free && !is_played_there) != is_free_for_title) {
		work_out();
	}
}

void set_mouse_by_game(int64_t mode) {
	leaves_menu = false;
	menu_gave_it_back_in = Vector2i(-2, -2);
	if (std::exchange(is_free_for_title, false)) {
		set_by_game = (Input::MouseMode)mode;
	}
	Input::get_singleton()->set_mouse_mode((Input::MouseMode)mode);
}

/// Since somebody began to look around.
static bool is_given_pointer_by_game() {
	const Input::MouseMode now = Input::get_singleton()->get_mouse_mode();
	return lookers > 0 && now != Input::MOUSE_MODE_CAPTURED && (now != worked_out || !looking_captures);
}

bool is_mouse_taken_back() { return talks > 0 || shows_menu() || is_freed_by_escape() || is_given_pointer_by_game(); }

Array mouse_set_by_game() {
	notice_the_game();
	return Array::make((int64_t)set_by_game, lookers > 0 && !looking_captures);
}

void put_back_mouse_set_by_game(const Array &noted) {
	if (noted.size() != 2) {
		return;
	}
	set_by_game = (Input::MouseMode)CLAMP((int64_t)noted[0], 0, (int64_t)Input::MOUSE_MODE_CONFINED_HIDDEN);
	looking_captures = lookers > 0 && !noted[1].booleanize();
	work_out();
}

int64_t mouse_behind_menu() { return menu_has_it ? mode_without_menu() : -1; }

void set_mouse_behind_menu(int64_t mode) {
	if (mode < 0 && !menu_has_it) {
		return;
	}
	menu_has_it = mode >= 0;
	worked_out = Input::get_singleton()->get_mouse_mode();
	set_by_game = menu_has_it ? (Input::MouseMode)mode : worked_out;
	looking_captures = false;
}

SC_NATIVES(mouse_owner) {
	register_native_helper("mouse_set_by_game", &helper_of<&mouse_set_by_game>);
	register_native_helper("keep_mouse_free_after_menu", &helper_of<&keep_mouse_free_after_menu>);
	register_native_helper("put_back_mouse_set_by_game", &helper_of<&put_back_mouse_set_by_game>);
}
