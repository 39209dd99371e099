// The words of the kinds that change how something sounds; see the header.
#include "kinds/audio/mixing.h"

#include "world/sounds.h"

#include <godot_cpp/classes/audio_server.hpp>

static constexpr const char *PLAYER_TEXT = "The sound player, for A Player. Leave empty for the first one under Self.";

// ---- Set Volume ----

void SCSetVolumeAction::_bind_methods() {
	using K = SCSetVolumeAction;
	about<K>("How loud something is, whether one sound player, the music, or a whole mixer bus. A bus is how a "
			 "settings menu works. The sliders in Options set the volume of the Music and Effects buses, and "
			 "everything playing through them follows. Given a number of seconds it eases there, so you can duck the "
			 "music under a line of dialogue and bring it back afterwards.");
	setting<&K::what>(choices<K::What>({{"A_PLAYER", "A Player"}, {"THE_MUSIC", "The Music"}, {"A_BUS", "A Bus"}}),
			"What to set the volume of.");
	setting<&K::player_path>(PLAYER_TEXT).shown_for<&K::what>({A_PLAYER});
	setting<&K::bus>("The mixer bus, for A Bus, from Godot's Audio tab.").shown_for<&K::what>({A_BUS});
	setting<&K::measure>(choices<K::Measure>({{"VOLUME_DB", "Volume Db"}, {"VOLUME_LINEAR", "Volume Linear"}}),
			"How the loudness is given, in decibels or from 0 to 1, the way a slider gives it.");
	setting<&K::volume_db>(range("-60.0,12.0,0.5"),
			"Loudness, in decibels. Zero is the full level, -6 is noticeably quieter, -40 is nearly silent.")
			.shown_for<&K::measure>({VOLUME_DB});
	setting<&K::level>(range("0.0,1.0,0.01"),
			"Loudness from 0, silent, to 1, full. Under Level Variable, pick the variable a volume slider puts its "
			"value in. It is read once, so let the Value Changed Event of the slider's Get Value lead to a state with "
			"this, and that back on FINISHED.")
			.shown_for<&K::measure>({VOLUME_LINEAR});
	setting<&K::over_seconds>(SC::seconds(), "Seconds to ease over. Zero sets it at once.");
	ClassDB::bind_method(D_METHOD("_warn_volume", "m", "index", "which"), &K::_warn_volume);
}

void SCSetVolumeAction::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("measure")) {
		p_property.hint_string = "Volume dB:0,Volume Linear:1";
	}
}

String SCSetVolumeAction::_summary() const {
	const String amount =
			measure == VOLUME_DB ? number(volume_db) + " dB" : number((double)nearest_whole(level * 100)) + "%";
	const String target = what == THE_MUSIC ? String("Music")
			: what == A_BUS					? String(bus)
											: name_in_line(player_path, "Sound");
	return vformat(
			"%s to %s%s", target, amount, over_seconds > 0 ? vformat(" over %s s", number(over_seconds)) : String());
}

void SCSetVolumeAction::_warn_volume(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	switch (which) {
		case NO_MUSIC:
			complain(m, index,
					"no music is playing, so there is nothing to turn up or down. Play Music sets how loud a track "
					"starts.");
			break;
		case NO_BUS:
			say_warning(vformat("Set Volume on %s: there is no mixer bus called %s. The buses are set up in Godot's "
								"Audio tab.",
					name_of(m), bus));
			break;
		case NO_PLAYER: say_warning(vformat("Set Volume on %s found no sound player to set.", name_of(m))); break;
		case BEYOND_FULL:
			// Not once more for each place of the slider.
			warn_once_for(m, vformat("set_volume_level:%d", index),
					vformat("Set Volume on %s: Level is %s, and 1 is full already. For a slider, set its Max Value to "
							"1 and its Step to 0.01.",
							name_of(m), number(level)));
			break;
	}
}

// ---- Set Pitch ----

void SCSetPitchAction::_bind_methods() {
	using K = SCSetPitchAction;
	about<K>("How fast a sound plays, and so how high it sounds. Think of an engine rising with speed, a voice slowed "
			 "to a growl, or a pickup sound that goes up a step each time one is collected.");
	setting<&K::what>(
			choices<K::What>({{"A_PLAYER", "A Player"}, {"THE_MUSIC", "The Music"}}), "What to set the pitch of.");
	setting<&K::player_path>(PLAYER_TEXT).shown_for<&K::what>({A_PLAYER});
	setting<&K::pitch>(range("0.1,4.0,0.05"),
			"How fast it plays, as a multiple of its recorded speed. 1 leaves it unchanged, 2 is an octave up, and 0.5 "
			"an octave down.");
	setting<&K::wobble>(range("0.0,1.0,0.01"),
			"Up to this much higher or lower each time this runs, for a sound that should not be identical twice.");
	ClassDB::bind_method(D_METHOD("_warn_pitch", "m", "index", "which"), &K::_warn_pitch);
}

String SCSetPitchAction::_summary() const {
	const String amount =
			wobble > 0 ? vformat("%s to %s", number(pitch - wobble), number(pitch + wobble)) : String(number(pitch));
	const String target = what == THE_MUSIC ? String("Music")
			: player_path.is_empty()		? String("Sound")
											: name_in_line(player_path);
	return vformat("%s pitch %s", target, amount) + String::utf8("×");
}

void SCSetPitchAction::_warn_pitch(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_MUSIC) {
		complain(m, index, "no music is playing, so there is no pitch to set. Play Music starts some.");
	} else if (which == NO_PLAYER) {
		complain(m, index,
				" found no sound player to set. It wants an AudioStreamPlayer, an AudioStreamPlayer2D or an "
				"AudioStreamPlayer3D, named or under the node this machine works on.");
	}
}

// ---- Set Sound Loop ----

void SCSetSoundLoopAction::_bind_methods() {
	using K = SCSetSoundLoopAction;
	about<K>("Make a sound or the music loop, or stop it looping, even while it plays. Think of an engine hum that "
			 "keeps going while the car drives, or an alarm that rings until it is switched off, then plays to its end "
			 "and stops. A tune can loop in the shop and play out once when the player leaves. Looping belongs to the "
			 "sound file, and every player using that file shares it, so the player is given its own copy of the sound "
			 "to change. The file and every other player using it are left as they were. A sound that is playing "
			 "carries on from where it was.");
	setting<&K::what>(
			choices<K::What>({{"A_PLAYER", "A Player"}, {"THE_MUSIC", "The Music"}}), "What to set looping on.");
	setting<&K::player_path>(PLAYER_TEXT).shown_for<&K::what>({A_PLAYER});
	setting<&K::loop>(
			"On, the sound starts again from the beginning each time it reaches its end. Off, it plays to its end and "
			"stops.");
	ClassDB::bind_method(D_METHOD("_warn_loop", "m", "index", "which", "player"), &K::_warn_loop);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("can_loop", "sound"), &::can_loop);
}

String SCSetSoundLoopAction::_summary() const {
	const String target = what == THE_MUSIC ? String("the music") : name_in_line(player_path, "the sound");
	return vformat(loop ? "Loop %s" : "Stop %s looping", target);
}

void SCSetSoundLoopAction::_warn_loop(SCMachineBase *m, int index, int which, Node *player) {
	if (!m) {
		return;
	}
	switch (which) {
		case NO_MUSIC:
			complain(m, index,
					"no music is playing, so there is nothing to loop. Play Music starts some, and has a Loop setting "
					"of its own.");
			break;
		case NO_PLAYER:
			complain(m, index, "there is no sound player under Self to loop. Pick an AudioStreamPlayer under Player.");
			break;
		case NOT_A_PLAYER:
			complain(m, index, "%s is not a sound player. Pick an AudioStreamPlayer under Player.",
					name_in_line(player_path));
			break;
		case NO_SOUND:
			if (player) {
				complain(m, index,
						"%s has no sound to loop. Give it a Stream, or play one on it with Play Sound first.",
						name_of(player));
			}
			break;
		case CANNOT_LOOP: {
			const Ref<AudioStream> sound = player ? player->get(SC_NAME("stream")) : Variant();
			if (sound.is_valid()) {
				complain(m, index,
						"%s's sound is %s, which cannot be told to loop. A WAV, Ogg Vorbis or MP3 sound can.",
						name_of(player), sound->get_class());
			}
			break;
		}
	}
}

// ---- Set Bus Effect ----

void SCSetBusEffectAction::_bind_methods() {
	using K = SCSetBusEffectAction;
	about<K>("Switch an effect on a mixer bus on or off. Everything can sound muffled while the player is under water, "
			 "there can be an echo inside a cave, a radio crackle over the walkie-talkie, or the music gone thin while "
			 "the game is paused. The effects themselves are added to a bus in Godot's Audio tab, at the bottom of the "
			 "editor, and set up there. This only switches one on or off, so everything playing through that bus is "
			 "heard with it or without it, and so it stays in the next scene: a level in which the player may drown "
			 "begins with one that switches it off.");
	setting<&K::set_bus, &K::get_bus>("bus", "The mixer bus the effect is on, from Godot's Audio tab.");
	setting<&K::effect>(range("0,100,1,or_greater,hide_slider"),
			"The effect to switch, picked from the ones the bus has in the Audio tab, top first.");
	setting<&K::mode>(choices<K::Mode>({{"ENABLE", "Enable"}, {"DISABLE", "Disable"}, {"TOGGLE", "Toggle"}}),
			"Switch it on, off, or the other way from how it is.");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("effect_names", "named"), &K::effect_names);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("effect_name", "of"), &K::effect_name);
	ClassDB::bind_method(D_METHOD("_warn_effect", "m", "index", "which", "count"), &K::_warn_effect);
}

void SCSetBusEffectAction::set_bus(const StringName &p_bus) {
	bus = p_bus;
	list_settings_anew(this);
}

void SCSetBusEffectAction::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name != SC_NAME("effect")) {
		return;
	}
	PackedStringArray choices;
	for (const String &name : effect_names(bus)) {
		choices.push_back(vformat("%d. %s:%d", choices.size() + 1, name, choices.size()));
	}
	if (!choices.is_empty()) {
		p_property.hint = PROPERTY_HINT_ENUM;
		p_property.hint_string = String(",").join(choices);
	}
}

PackedStringArray SCSetBusEffectAction::effect_names(const StringName &named) {
	AudioServer *mixer = AudioServer::get_singleton();
	const int32_t index = mixer->get_bus_index(named), count = index < 0 ? 0 : mixer->get_bus_effect_count(index);
	PackedStringArray names;
	for (int32_t i = 0; i < count; i++) {
		names.push_back(effect_name(mixer->get_bus_effect(index, i)));
	}
	return names;
}

String SCSetBusEffectAction::effect_name(const Ref<AudioEffect> &of) {
	if (of.is_null()) {
		return "Nothing";
	}
	const String given = of->get_name();
	return given.is_empty() ? of->get_class().trim_prefix("AudioEffect").capitalize() : given;
}

static int64_t counted_from_one(int64_t effect) { return std::min(effect, INT64_MAX - 1) + 1; }

String SCSetBusEffectAction::_summary() const {
	const PackedStringArray names = effect_names(bus);
	const String name =
			effect >= 0 && effect < names.size() ? names[effect] : vformat("effect %d", counted_from_one(effect));
	const char *line = mode == DISABLE ? "Switch off %s on %s"
			: mode == TOGGLE		   ? "Switch %s on %s on or off"
									   : "Switch on %s on %s";
	return vformat(line, name, bus);
}

void SCSetBusEffectAction::_warn_effect(SCMachineBase *m, int index, int which, int count) {
	if (!m) {
		return;
	}
	if (which == NO_BUS) {
		complain(m, index,
				"there is no mixer bus called %s. The buses and their effects are set up in Godot's Audio tab.", bus);
	} else if (which == NO_EFFECT) {
		const String effects = count == 0 ? String("no effects")
				: count == 1			  ? String("one effect")
										  : vformat("%d effects", count);
		complain(m, index,
				"the %s bus has %s, so there is no effect %d to switch. Effects are added to a bus in Godot's Audio "
				"tab.",
				bus, effects, counted_from_one(effect));
	}
}
