// What a kind states about itself in one line; see SC_KIND and SC_CONDITION in kinds/kind.h.
#pragma once

/// When something holds for an action. Some answers turn with the run mode, so they are worked out afresh each time.
enum class SCWhen {
	NEVER,
	ALWAYS,
	REPEATING,
	NOT_REPEATING,
	/// As for an action that says nothing about it.
	BASE,
};

struct SCActionAnswers {
	/// Must run in the physics step.
	bool physics = false;
	/// Ends with the game's time, though neither a wait nor a tween tells the machine so.
	bool takes_time = false;
	/// "Every Frame" means something for it.
	bool uses_run_mode = true;
	SCWhen finishes_as_it_starts = SCWhen::NEVER;
	SCWhen works_after_finishing = SCWhen::BASE;
	SCWhen needs_every_tick = SCWhen::ALWAYS;
	/// A new one starts on "Every Frame".
	bool every_frame_at_first = false;
	/// False for the few whose implementation has an exit that the kind doesn't own up to.
	bool has_exit = true;
	/// Has an exit, though not of its own: the machine takes off what it has changed.
	bool is_taken_off = false;
	/// Each visit of its state is one step of a walk, which it counts in its progress_variable.
	bool counts_visits = false;

	// For scenes that come back, see machine/coming_back.cpp.

	/// What it changes that is no part of the scene, such as "pointer", as tallowmere_outside.gd calls it.
	const char *outside_part = "";
	/// A jump, a blow: once it has finished it isn't begun anew, though updates still reach it.
	bool begins_once = false;
	/// It asks the player something, or leads away from the scene. The machine that does so comes back to where it was before.
	bool passed_over = false;
};

struct SCConditionAnswers {
	/// The question belongs to the physics step.
	bool physics = false;
	/// Nothing but the machine's variables can change the answer.
	bool depends_only_on_variables = false;
};
