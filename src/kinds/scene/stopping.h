// What stops the game for a while or for good: Pause Game and Quit Game.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/scene_tree.hpp>

// Freezes the game, all but this machine and a pause menu, or lets it run again.
class SCPauseGameAction : public SCMachineAction {
	SC_KIND(SCPauseGameAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum What : int { PAUSE, RESUME, TOGGLE };

	What what = PAUSE;
	bool free_the_mouse = true;
	NodePath keep_running_path;

	/// Lets the game run again and puts everything back, the mouse too.
	static void resume(SceneTree *tree);
	/// By id, the nodes that a pause keeps running, and their process modes from before.
	static Dictionary _kept_running();
	static void keep_running(Node *node);
	/// Once more, after somebody has ended all that passes on them.
	static void _keep_them_running();
	static void _put_machines_back();
	/// How the mouse would be without the menu of the pause, or -1.
	static int64_t _mouse_before_pause();
	static void _set_mouse_before_pause(int64_t mode);
	/// Who has paused the game, also while it was paused already. Of each: the `machine`, the `state` in which it did, when it had
	/// been led on (`since`), the machine that had asked for it (`asked_by`), or null, and when that had been (`asked_since`).
	/// Scripts ask SceneMenus, which also knows those that have ended on the way to another scene.
	static Array _pauses();
	/// For when the node goes, or what is below it leaves its states: nobody else would let the game run again.
	static void _end_pause_of(Node *node);
	/// For a loaded game: whoever has paused the one before, and has gone since, can't let it run again.
	static void _forget_who_is_gone(SceneTree *tree);
	bool _is_passed_over() const override { return what != RESUME; }
	/// The pause lasts until the game ends it, also when it was the player's absence that began it.
	static void pause(SceneTree *tree, SCMachineBase *machine);

	String _summary() const override;

	void _warn_pause(SCMachineBase *m, int index);
};

/// For when a script has gone to another scene: a pause ends that nobody could end any more.
void end_pause_of_the_gone(SceneTree *tree);
/// Rather than by a machine.
bool is_paused_by_script(const SceneTree *tree);
/// Gives whether there was one.
bool end_pause_by_script(SceneTree *tree);
/// While the player has switched to another program. A game that is paused already stays so afterwards.
void pause_while_away(SceneTree *tree);
void end_absence(SceneTree *tree);
/// Not by the player's absence.
bool is_paused_by_game(const SceneTree *tree);

// Closes the game.
class SCQuitGameAction : public SCMachineAction {
	SC_KIND(SCQuitGameAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.passed_over = true)

public:
	double after_seconds = 0.0;

	String _summary() const override;
};
