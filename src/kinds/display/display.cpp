// The kinds behind an Options menu's display page; see the header.
#include "kinds/display/display.h"

static int64_t percent(double p_share) { return nearest_whole(p_share * 100); }

// ---- Display Settings ----

void SCDisplaySettingsAction::_bind_methods() {
	using K = SCDisplaySettingsAction;
	about<K>(
			"The rest of what an Options menu does to the display. That means a limit on how many frames a second the "
			"game draws, a window with no border, the resolution a 3D world is drawn at, and where the window sits on "
			"the screen. Screen Settings has fullscreen, the window's size and V-Sync, and this has the others. It can "
			"also put how each is set now into variables, so a menu opens showing the current settings. Pair it with "
			"Save Game to keep the player's choices. A lower Max FPS keeps a laptop cool and its battery full, while 0 "
			"lets the game draw as fast as it can. The Resolution Scale draws a 3D world at a share of the window's "
			"resolution and stretches it to fit. 0.5 draws a quarter of the pixels and runs far quicker on a slow "
			"computer, and 1 is full sharpness. It changes nothing in a 2D game. While the game runs inside the "
			"editor's own Game tab, or fullscreen, the window cannot lose its border or move. Run it in its own window "
			"to see those.");
	setting<&K::change>(choices<Change>({{"NOTHING", "Nothing"}, {"MAX_FRAME_RATE", "Max Frame Rate"},
								{"BORDERLESS", "Borderless"}, {"RESOLUTION_SCALE", "Resolution Scale"},
								{"WINDOW_POSITION", "Window Position"}, {"CENTRE_WINDOW", "Centre Window"}}),
			"What to change.");
	setting<&K::max_fps>(range("0,240,1,or_greater,hide_slider"),
			"The most frames a second the game draws, for Max Frame Rate. Set 30 or 60 to save power, or 0 for no "
			"limit. V-Sync, in Screen Settings, can hold it lower still.")
			.shown_for<&K::change>({MAX_FRAME_RATE});
	setting<&K::borderless>("On takes away the window's border and title bar, and off puts them back. For Borderless.")
			.shown_for<&K::change>({BORDERLESS});
	setting<&K::scaling_3d_scale>(range("0.25,2,0.01,hide_slider"),
			"For Resolution Scale, the share of the window's resolution the 3D world is drawn at, from 0.25 to 2. 1 is "
			"full sharpness, and 0.5 is quicker and softer.")
			.shown_for<&K::change>({RESOLUTION_SCALE});
	setting<&K::window_position>(
			"For Window Position, where the window's top left corner goes, in pixels from the top left of the screen.")
			.shown_for<&K::change>({WINDOW_POSITION});
	setting<&K::store_max_fps_in>(
			"The variable the Max FPS goes into, as a whole number, after the change. 0 means no limit. Empty stores "
			"nothing.");
	setting<&K::store_borderless_in>(
			"The variable true or false goes into, saying whether the window has no border now, after the change. "
			"Empty stores nothing.");
	setting<&K::store_scaling_3d_scale_in>(
			"The variable the Resolution Scale goes into, as a number, after the change. Empty stores nothing.");
	setting<&K::store_window_position_in>(
			"The Vector2 variable the window's place on the screen goes into, after the change, to put it back there "
			"next time. Empty stores nothing.");
	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("lowest_scale"), &K::lowest_scale);
	ClassDB::bind_static_method(self, D_METHOD("highest_scale"), &K::highest_scale);
	ClassDB::bind_method(D_METHOD("_warn_display", "m", "index", "which"), &K::_warn_display);
	ClassDB::bind_method(D_METHOD("_warn_window", "m", "index", "why"), &K::_warn_window);
	ClassDB::bind_method(D_METHOD("_warn_store", "m", "index", "variable", "now", "told"), &K::_warn_store);
}

TypedArray<StringName> SCDisplaySettingsAction::_optional_names() const {
	return Array::make(SC_NAME("store_max_fps_in"), SC_NAME("store_borderless_in"),
			SC_NAME("store_scaling_3d_scale_in"), SC_NAME("store_window_position_in"));
}

String SCDisplaySettingsAction::_summary() const {
	switch (change) {
		case MAX_FRAME_RATE:
			return max_fps < 1 ? String("Let the game draw as fast as it can")
							   : vformat("Limit the game to %d FPS", max_fps);
		case BORDERLESS: return borderless ? "Take away the window's border" : "Give the window its border";
		case RESOLUTION_SCALE:
			return vformat("Draw the 3D world at %d%% resolution", percent(allowed_scale(scaling_3d_scale)));
		case WINDOW_POSITION: return vformat("Move the window to %s", said(window_position));
		case CENTRE_WINDOW: return "Put the window in the middle of the screen";
		default: return "Read the display settings";
	}
}

void SCDisplaySettingsAction::_warn_display(SCMachineBase *m, int index, int which) {
	if (which == NEGATIVE_MAX_FPS) {
		complain(m, index, "Max FPS is %d, and it cannot be below 0. 0 means no limit, so there is none now.", max_fps);
		return;
	}
	complain(m, index, "Scaling 3D Scale is %s, and Godot draws from %s to %s, so it is %s now.",
			number(scaling_3d_scale), number(lowest_scale()), number(highest_scale()),
			number(allowed_scale(scaling_3d_scale)));
}

void SCDisplaySettingsAction::_warn_window(SCMachineBase *m, int index, int why) {
	const char *reason = "the game is fullscreen, so its window has no border to take away and nowhere to move";
	if (why == NO_WINDOW) {
		reason = "the game is running with no window at all, so there is none to change";
	} else if (why == INSIDE_THE_EDITOR) {
		reason = "the game is running inside the editor's Game tab, where its window cannot lose its border or move";
	}
	complain(m, index, "%s. Run the game in its own window to see it.", reason);
}

void SCDisplaySettingsAction::_warn_store(
		SCMachineBase *m, int index, const StringName &variable, const Variant &now, const Variant &told) {
	complain(m, index, "%s holds %s, and this is %s, so %s is left as it was. Store it in a variable of that kind.",
			variable, kind_in_words(now), kind_in_words(told), variable);
}

// ---- Set Ui Scale ----

void SCSetUiScaleAction::_bind_methods() {
	using K = SCSetUiScaleAction;
	about<K>("Make the whole interface bigger or smaller. This is the text size option of an Options menu, for players "
			 "on a big television across the room or a small laptop screen close up. Menus, buttons, labels and bars "
			 "all grow or shrink together and keep their places at the screen's edges. It sets the game window's "
			 "Content Scale Factor. Godot scales everything drawn flat in the window by it, so in a 2D game the world "
			 "grows along with the interface. In a 3D game the world still fills the window and only the interface "
			 "changes size. It can also put the scale into a variable, so a menu shows it, and Save Game can keep it "
			 "for next time.");
	setting<&K::change>(
			choices<Change>({{"SET", "Set"}, {"BIGGER", "Bigger"}, {"SMALLER", "Smaller"}, {"RESET", "Reset"}}),
			"Set it, make it bigger or smaller by a step, or put it back to how the game was made.");
	setting<&K::content_scale_factor>(range("0.25,4,0.01,hide_slider"),
			"For Set, how big everything is drawn. 1 is the size the game was made at, 1.5 half as big again, 0.75 "
			"three quarters.")
			.shown_for<&K::change>({SET});
	setting<&K::step>(range("0.01,1,0.01,hide_slider"),
			"For Bigger and Smaller, how much it changes each time. 0.1 is a tenth of the size the game was made at.")
			.shown_for<&K::change>({BIGGER, SMALLER});
	setting<&K::store_in>(
			"The variable the scale goes into after the change, as a number, with 1 for the size the game was made at. "
			"Empty stores nothing.");
	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("smallest"), &K::smallest);
	ClassDB::bind_static_method(self, D_METHOD("biggest"), &K::biggest);
	ClassDB::bind_method(
			D_METHOD("_warn_ui_scale", "m", "index", "which", "wanted", "allowed", "now"), &K::_warn_ui_scale);
}

TypedArray<StringName> SCSetUiScaleAction::_optional_names() const { return Array::make(SC_NAME("store_in")); }

String SCSetUiScaleAction::_summary() const {
	switch (change) {
		case BIGGER: return vformat("Make the UI bigger by %d%%", percent(step));
		case SMALLER: return vformat("Make the UI smaller by %d%%", percent(step));
		case RESET: return "Put the UI back to its own size";
		default: return vformat("Set the UI scale to %d%%", percent(content_scale_factor));
	}
}

void SCSetUiScaleAction::_warn_ui_scale(
		SCMachineBase *m, int index, int which, double wanted, double allowed, const Variant &now) {
	if (which == OUT_OF_RANGE) {
		warn_once(m, index,
				vformat("Set UI Scale on %s: Content Scale Factor is %s, and Godot scales from %s to %s, so it is %s "
						"now.",
						name_of(m), number(wanted), number(smallest()), number(biggest()), number(allowed)));
		return;
	}
	warn_once(m, index,
			vformat("Set UI Scale on %s: %s holds %s, and the scale is a number, so %s is left as it was. Store it in "
					"a float variable.",
					name_of(m), store_in, kind_in_words(now), store_in));
}

// ---- Run When Unfocused ----

void SCRunWhenUnfocusedAction::_bind_methods() {
	using K = SCRunWhenUnfocusedAction;
	about<K>("What the game does while the player has switched to something else, such as a message, a web page or "
			 "another program. Keep Running carries on as if nothing happened. It is Godot's default and suits a game "
			 "with others playing online. Pause freezes the game until the player comes back, so nobody dies while "
			 "reading an email. Lower Frame Rate keeps it going but draws only a few frames a second, sparing a "
			 "laptop's battery and fans. Set it once, in the state a game starts in. It holds from then on, through "
			 "every change of scene, until another Run When Unfocused says otherwise. A game already paused, by a "
			 "pause menu, is left paused when the player comes back. To show something as well, such as a pause menu, "
			 "listen for the system event Application Focus Out.");
	setting<&K::when_unfocused>(choices<WhenUnfocused>({{"KEEP_RUNNING", "Keep Running"}, {"PAUSE", "Pause"},
										{"LOWER_FRAME_RATE", "Lower Frame Rate"}}),
			"What the game does while its window does not have the focus.");
	setting<&K::unfocused_max_fps>(range("1,60,1,or_greater,hide_slider"),
			"For Lower Frame Rate, the most frames a second the game draws while the player is elsewhere. 5 to 15 is "
			"plenty for a game nobody is watching.")
			.shown_for<&K::when_unfocused>({LOWER_FRAME_RATE});
	ClassDB::bind_method(D_METHOD("_warn_unfocused", "m", "index"), &K::_warn_unfocused);
}

String SCRunWhenUnfocusedAction::_summary() const {
	switch (when_unfocused) {
		case KEEP_RUNNING: return "Keep running when the player switches away";
		case LOWER_FRAME_RATE: return vformat("Draw %d FPS when the player switches away", unfocused_max_fps);
		default: return "Pause when the player switches away";
	}
}

void SCRunWhenUnfocusedAction::_warn_unfocused(SCMachineBase *m, int index) {
	complain(m, index,
			"Unfocused Max FPS is %d, which is no limit at all, so nothing would be lowered. Set it to a small number "
			"such as 10.",
			unfocused_max_fps);
}
