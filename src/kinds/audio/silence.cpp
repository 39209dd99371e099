// The words of the kinds that make sounds fall silent; see the header.
#include "kinds/audio/silence.h"

// ---- Stop Sound ----

void SCStopSoundAction::_bind_methods() {
	using K = SCStopSoundAction;
	about<K>("Stop a sound, or fade it out. A temporary player Play Sound made is removed once its sound has stopped.");
	setting<&K::player_path>("The player to stop. Leave empty to stop every player under Self.");
	setting<&K::fade_seconds>(SC::seconds(), "Seconds to fade over. Zero stops it at once.");
	ClassDB::bind_method(D_METHOD("_warn_stop", "m", "index", "which", "found"), &K::_warn_stop);
}

String SCStopSoundAction::_summary() const {
	const String target = name_in_line(player_path, "the sound");
	return fade_seconds <= 0 ? "Stop " + target : vformat("Fade %s out over %s s", target, number(fade_seconds));
}

void SCStopSoundAction::_warn_stop(SCMachineBase *m, int index, int which, Node *found) {
	if (!m) {
		return;
	}
	if (which == NOT_A_PLAYER && found) {
		say_warning(vformat("Stop Sound on %s: %s is not a sound player, so there is nothing to stop. It wants an "
							"AudioStreamPlayer, an AudioStreamPlayer2D or an AudioStreamPlayer3D.",
				name_of(m), name_of(found)));
	} else if (which == NOT_THERE) {
		say_warning(vformat("Stop Sound on %s: Player points at %s, which is not there, so nothing is stopped. Pick "
							"the sound player under Player, or leave it empty to stop every one under Self.",
				name_of(m), with_what_is_held(name_in_line(player_path), this, m)));
	}
}

// ---- Pause Sound ----

void SCPauseSoundAction::_bind_methods() {
	using K = SCPauseSoundAction;
	about<K>("Hold a sound still and let it go on again, such as the music while a pause menu is up or an engine noise "
			 "while a car is stopped. A held sound picks up from where it was.");
	setting<&K::what>(choices<K::What>({{"THE_MUSIC", "The Music"}, {"A_PLAYER", "A Player"},
							  {"EVERY_SOUND_AT_SELF", "Every Sound At Self"}}),
			"What to hold still.");
	setting<&K::player_path>("The sound player, for A Player.").shown_for<&K::what>({A_PLAYER});
	setting<&K::mode>(choices<K::Mode>({{"PAUSE", "Pause"}, {"RESUME", "Resume"}, {"TOGGLE", "Toggle"}}),
			"Pause it, Resume it, or Toggle between the two.");
	ClassDB::bind_method(D_METHOD("_warn_pause", "m", "index", "which"), &K::_warn_pause);
}

static const char *pause_verb(SCPauseSoundAction::Mode mode) {
	return mode == SCPauseSoundAction::PAUSE	 ? "pause"
			: mode == SCPauseSoundAction::RESUME ? "resume"
												 : "pause or resume";
}

String SCPauseSoundAction::_summary() const {
	const String target = what == A_PLAYER ? name_in_line(player_path, "a sound")
			: what == THE_MUSIC			   ? String("the music")
										   : String("every sound at Self");
	const String verb = pause_verb(mode);
	return vformat("%s %s", verb.left(1).to_upper() + verb.substr(1), target);
}

void SCPauseSoundAction::_warn_pause(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_MUSIC) {
		complain(m, index, "no music is playing, so there is nothing to %s. Play Music starts some.", pause_verb(mode));
	} else if (which == NOT_A_PLAYER) {
		say_warning(vformat(
				"Pause Sound on %s: %s is not a sound player.", name_of(m), with_what_is_held(player_path, this, m)));
	}
}

// ---- Mute ----

void SCMuteAction::_bind_methods() {
	using K = SCMuteAction;
	about<K>("Silence a mixer bus, one sound player, or the music, and let it be heard again. This is the Mute box in "
			 "an Options menu. Muting a bus leaves every volume as it was, and unmuting brings everything back where "
			 "it stood, with no level to remember.");
	setting<&K::what>(choices<K::What>({{"A_BUS", "A Bus"}, {"A_PLAYER", "A Player"}, {"THE_MUSIC", "The Music"}}),
			"What to silence.");
	setting<&K::bus>("The mixer bus, for A Bus, from Godot's Audio tab.").shown_for<&K::what>({A_BUS});
	setting<&K::player_path>(
			"The sound player, for A Player. Muting pauses it and leaves its volume alone, so it carries on from where "
			"it stopped when heard again.")
			.shown_for<&K::what>({A_PLAYER});
	setting<&K::mode>(choices<K::Mode>({{"MUTE", "Mute"}, {"UNMUTE", "Unmute"}, {"TOGGLE", "Toggle"}}),
			"Silence it, let it be heard, or swap between the two.");
	ClassDB::bind_method(D_METHOD("_warn_mute", "m", "index", "which"), &K::_warn_mute);
}

String SCMuteAction::_summary() const {
	const char *verb = mode == MUTE ? "Mute" : mode == UNMUTE ? "Unmute" : "Mute or unmute";
	const String target = what == A_PLAYER ? name_in_line(player_path, "a sound")
			: what == THE_MUSIC			   ? String("the music")
										   : String(bus);
	return vformat("%s %s", verb, target);
}

void SCMuteAction::_warn_mute(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_BUS) {
		complain(m, index, "there is no mixer bus called %s. The buses are set up in Godot's Audio tab.", bus);
	} else if (which == NOT_A_PLAYER) {
		complain(m, index, "%s is not a sound player. Pick an AudioStreamPlayer under Player.",
				name_in_line(player_path, "nothing"));
	}
}
