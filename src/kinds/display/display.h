// The kinds behind an Options menu's display page: Display Settings, Set Ui Scale and Run When Unfocused.
#pragma once

#include "kinds/kind.h"

/// A number of frames a second as the engine takes it: 0, for no limit, in place of a negative one.
inline int32_t frame_limit(int64_t p_fps) { return (int32_t)std::clamp<int64_t>(p_fps, 0, INT32_MAX); }

// Changes how much the game draws and where its window is, and keeps how that is set now in variables.
class SCDisplaySettingsAction : public SCMachineAction {
	SC_KIND(SCDisplaySettingsAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Change : int { NOTHING, MAX_FRAME_RATE, BORDERLESS, RESOLUTION_SCALE, WINDOW_POSITION, CENTRE_WINDOW };
	/// What _warn_display has words for.
	enum Problem : int { NEGATIVE_MAX_FPS, SCALE_OUT_OF_RANGE };
	/// Why the window can't change, for _warn_window.
	enum WindowProblem : int { NO_PROBLEM, NO_WINDOW, INSIDE_THE_EDITOR, FULLSCREEN };

	Change change = MAX_FRAME_RATE;
	int64_t max_fps = 60;
	bool borderless = true;
	double scaling_3d_scale = 1.0;
	Vector2 window_position = Vector2(100, 100);
	StringName store_max_fps_in;
	StringName store_borderless_in;
	StringName store_scaling_3d_scale_in;
	StringName store_window_position_in;

	static double lowest_scale() { return 0.25; }
	static double highest_scale() { return 2.0; }
	static double allowed_scale(double scale) { return std::clamp(scale, lowest_scale(), highest_scale()); }

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_display(SCMachineBase *m, int index, int which);
	void _warn_window(SCMachineBase *m, int index, int why);
	void _warn_store(SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &told);
};

// Makes everything that is drawn flat bigger or smaller.
class SCSetUiScaleAction : public SCMachineAction {
	SC_KIND(SCSetUiScaleAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum Change : int { SET, BIGGER, SMALLER, RESET };
	/// What _warn_ui_scale has words for.
	enum Problem : int { OUT_OF_RANGE, NO_ROOM_FOR_A_NUMBER };

	Change change = SET;
	double content_scale_factor = 1.25;
	double step = 0.1;
	StringName store_in;

	static double smallest() { return 0.5; }
	static double biggest() { return 8.0; }

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_ui_scale(SCMachineBase *m, int index, int which, double wanted, double allowed, const Variant &now);
};

// Chooses what the game does while the player is in another program.
class SCRunWhenUnfocusedAction : public SCMachineAction {
	SC_KIND(SCRunWhenUnfocusedAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum WhenUnfocused : int { KEEP_RUNNING, PAUSE, LOWER_FRAME_RATE };

	WhenUnfocused when_unfocused = PAUSE;
	int64_t unfocused_max_fps = 10;

	String _summary() const override;
	void _warn_unfocused(SCMachineBase *m, int index);
};
