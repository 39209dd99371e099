// The words of the kinds that play a sound; see the header.
#include "kinds/audio/play_sound.h"

#include "kinds/summary_parts.h"
#include "world/sound_players.h"
#include "world/sounds.h"

#include <algorithm>

// ---- Texts that several settings share ----

static constexpr const char *LOUDNESS = "-40.0,12.0,0.5", *PITCH = "0.1,4.0,0.05", *WOBBLE = "0.0,1.0,0.01",
							*LOUDNESS_TEXT = "Loudness, in decibels. Zero is the sound's own level.",
							*WAIT_TEXT = "Finish only when the sound ends.",
							*BUS_TEXT = "The mixer bus a temporary player plays through. Effects, as it starts, is the "
										"bus an Options menu's effects volume turns up and down, and is made for you "
										"when the Audio tab has none. A player pointed at above keeps its own.";

static String file_of(const Ref<AudioStream> &sound, const char *otherwise = "") {
	const String file = sound.is_valid() ? sound->get_path().get_file() : String();
	return file.is_empty() ? String(otherwise) : file;
}

// ---- Play Sound ----

void SCPlaySoundAction::_bind_methods() {
	using K = SCPlaySoundAction;
	about<K>("Play a sound at the node the Machine works on, or through a player you point at.");
	setting<&K::stream>(resource("AudioStream"),
			"The sound to play. Leave it empty to play the sound the player below already holds, at that player's own "
			"volume.");
	setting<&K::player_path>(
			"A player to use. Leave empty for a temporary 2D or 3D player at Self. It is removed when the sound ends "
			"or is stopped. A looping sound on a temporary player stops when the state is left.");
	setting<&K::volume_db>(range(LOUDNESS), LOUDNESS_TEXT);
	setting<&K::wait_for_end>(WAIT_TEXT);
	setting<&K::bus>(BUS_TEXT).shown_if([](const K &k) { return k.player_path.is_empty(); });
	ClassDB::bind_method(D_METHOD("_warn_sound", "m", "index", "which", "found"), &K::_warn_sound);
	const StringName name = get_class_static();
	ClassDB::bind_static_method(name, D_METHOD("temporary"), &temporary_player_mark);
	ClassDB::bind_static_method(name, D_METHOD("fade"), &fade_key);
	ClassDB::bind_static_method(name, D_METHOD("fade_from"), &fade_from_key);
	ClassDB::bind_static_method(name, D_METHOD("keep_pitch"), &K::keep_pitch);
	ClassDB::bind_static_method(name,
			D_METHOD("play_through", "m", "record", "path", "sound", "loudness", "pitch", "bus", "action_name"),
			&K::play_through, DEFVAL(StringName()), DEFVAL("Play Sound"));
	ClassDB::bind_static_method(name, D_METHOD("bus_missing", "m", "bus"), &K::bus_missing);
	ClassDB::bind_static_method(name, D_METHOD("is_player", "node"), &is_sound_player);
	ClassDB::bind_static_method(name, D_METHOD("end_fade", "player"), &end_fade_out);
	ClassDB::bind_static_method(name, D_METHOD("loops", "sound"), &sound_loops);
}

bool SCPlaySoundAction::_finishes_as_it_starts() const { return !wait_for_end && is_typed_in("wait_for_end"); }

String SCPlaySoundAction::_summary() const {
	if (stream.is_null() && !player_path.is_empty()) {
		return vformat("Play %s's own sound", name_in_line(player_path));
	}
	return vformat("Play %s%s", stream.is_null() ? String("(no sound)") : file_of(stream), on_node(player_path));
}

static void warn_of_player(
		SCMachineBase *m, const String &action_name, const NodePath &path, const String &player, bool found) {
	warn_once_for(m, vformat("sound player:%s", path),
			vformat("%s on %s: Player points at %s, which is %s, so the sound plays at Self instead. Pick an "
					"AudioStreamPlayer, AudioStreamPlayer2D or AudioStreamPlayer3D under Player.",
					action_name, name_of(m), player, found ? "not a sound player" : "not there"));
}

static void warn_of_bus(SCMachineBase *m, const String &action_name, const StringName &bus) {
	warn_once_for(
			m, vformat("sound bus:%s", bus), vformat("%s on %s", action_name, SCPlaySoundAction::bus_missing(m, bus)));
}

void SCPlaySoundAction::_warn_sound(SCMachineBase *m, int index, int which, bool found) {
	if (!m) {
		return;
	}
	switch (which) {
		case NO_SOUND:
			complain(m, index, " has no sound to play. Give it a Sound, or point it at a player that holds one.");
			break;
		case NEVER_ENDS:
			complain(m, index,
					"%s loops, so it never ends and Wait For End would wait for ever. It plays on, and the action does "
					"not wait. Untick Wait For End, or use a sound that does not loop.",
					file_of(stream, "the sound"));
			break;
		case NO_PLAYER:
			warn_of_player(m, "Play Sound", player_path, with_what_is_held(name_in_line(player_path), this, m), found);
			break;
		case NO_BUS: warn_of_bus(m, "Play Sound", bus); break;
	}
}

String SCPlaySoundAction::bus_missing(SCMachineBase *m, const StringName &bus) {
	return vformat("%s: there is no mixer bus called %s, so the sound plays through Master instead. The buses are set "
				   "up in Godot's Audio tab, and Music, Effects and Voice are made for you.",
			name_of(m), bus);
}

void SCPlaySoundAction::play_through(SCMachineBase *m, const Dictionary &record, const NodePath &path,
		const Ref<AudioStream> &sound, double loudness, double pitch, const StringName &bus,
		const String &action_name) {
	if (!m) {
		return;
	}
	const SCSound played = {.stream = sound, .volume_db = loudness, .pitch = pitch, .bus = bus};
	play_sound(m, record, path, played, [&](SCSoundProblem problem) {
		if (problem == SCSoundProblem::NO_BUS) {
			warn_of_bus(m, action_name, bus);
		} else {
			warn_of_player(m, action_name, path, name_in_line(path), problem == SCSoundProblem::NOT_A_PLAYER);
		}
	});
}

// ---- Play Random Sound ----

void SCPlayRandomSoundAction::_bind_methods() {
	using K = SCPlayRandomSoundAction;
	about<K>("Play one of several sounds, picked at random, such as four footsteps, three grunts or a handful of "
			 "impacts. One sound played over and over makes a game sound cheap. The loudness and the pitch can wander "
			 "a little each time as well, so even repeats of one sound are not identical.");
	setting<&K::sounds>(list_of("AudioStream"), "The sounds to choose between.");
	setting<&K::player_path>(
			"A player to use. Leave empty for a temporary 2D or 3D one at Self, removed when the sound ends.");
	setting<&K::volume_db>(range(LOUDNESS), LOUDNESS_TEXT);
	setting<&K::volume_wobble>(range("0.0,12.0,0.5"),
			"Up to this much louder or quieter each time, in decibels. Zero plays every one at the same level.");
	setting<&K::pitch>(range(PITCH), "How fast it plays, as a multiple of its normal speed. 1 is its own pitch.");
	setting<&K::pitch_wobble>(range(WOBBLE),
			"Up to this much higher or lower each time. 0.1, a tenth either way, is plenty for footsteps.");
	setting<&K::never_twice>("Never play the same one twice in a row, while there is more than one to choose from.");
	setting<&K::wait_for_end>(WAIT_TEXT);
	setting<&K::bus>(BUS_TEXT).shown_if([](const K &k) { return k.player_path.is_empty(); });
	ClassDB::bind_method(D_METHOD("_warn_random", "m", "index", "which", "sound"), &K::_warn_random);
	ClassDB::bind_method(D_METHOD("last_played_on", "m"), &K::last_played_on);
}

bool SCPlayRandomSoundAction::_finishes_as_it_starts() const { return !wait_for_end && is_typed_in("wait_for_end"); }

String SCPlayRandomSoundAction::_summary() const {
	int64_t count = 0;
	for (int64_t i = 0; i < sounds.size(); i++) {
		count += !is_null_or_freed(sounds[i]);
	}
	return count > 0 ? vformat("Play one of %d sounds", count) : String("Pick some sounds to choose between");
}

void SCPlayRandomSoundAction::_warn_random(SCMachineBase *m, int index, int which, const Ref<AudioStream> &sound) {
	if (!m) {
		return;
	}
	if (which == NO_SOUNDS) {
		say_warning(vformat("Play Random Sound on %s has no sounds to choose from.", name_of(m)));
	} else if (which == NEVER_ENDS) {
		complain(m, index,
				"%s loops, so it never ends and Wait For End would wait for ever. It plays on, and the action does not "
				"wait. Untick Wait For End, or use sounds that do not loop.",
				file_of(sound, "the sound picked"));
	}
}

StringName SCPlayRandomSoundAction::last_sound_key(const Object *action) {
	return "tallowmere_last_sound_" + String::num_uint64((int64_t)action->get_instance_id(), 16);
}

Ref<AudioStream> SCPlayRandomSoundAction::last_played_on(SCMachineBase *m) const {
	const StringName key = last_sound_key(this);
	return m && m->has_meta(key) ? Object::cast_to<AudioStream>(live_object(m->get_meta(key))) : nullptr;
}

// ---- Play Sound At Position ----

void SCPlaySoundAtPositionAction::_bind_methods() {
	using K = SCPlaySoundAtPositionAction;
	about<K>("Play a sound at the spot where something is, such as an explosion as the barrel is destroyed, a splash "
			 "where the stone went in, or a pickup as it vanishes. The sound is left standing in the world on a "
			 "separate player, and plays to its end even after the thing that made it has gone. Play Sound cannot do "
			 "that, because its player belongs to the node.");
	setting<&K::stream>(resource("AudioStream"), "The sound to play.");
	setting<&K::at_path>("Where to play it. Leave empty for Self, the node this Machine works on.");
	setting<&K::volume_db>(range(LOUDNESS), LOUDNESS_TEXT);
	setting<&K::pitch>(range(PITCH), "How fast it plays, as a multiple of its recorded speed. 1 plays it as recorded.");
	setting<&K::pitch_wobble>(range(WOBBLE), "Up to this much higher or lower each time.");
	setting<&K::bus>(
			"The mixer bus it plays through. Effects, as it starts, is the bus an Options menu's effects volume turns "
			"up and down, and is made for you when the Audio tab has none.");
	ClassDB::bind_method(D_METHOD("_warn_place", "m", "index", "which"), &K::_warn_place);
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("play_at", "at", "sound", "loudness", "pitch_now", "through", "tree"), &K::play_at, DEFVAL(0.0),
			DEFVAL(1.0), DEFVAL(StringName("Effects")), DEFVAL((Object *)nullptr));
}

String SCPlaySoundAtPositionAction::_summary() const {
	return stream.is_null() ? String("Pick a sound to play") : vformat("Play %s where it is", file_of(stream));
}

void SCPlaySoundAtPositionAction::_warn_place(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	switch (which) {
		case NO_SOUND: say_warning(vformat("Play Sound At Position on %s has no sound to play.", name_of(m))); break;
		case NO_PLACE:
			complain(m, index,
					"At points at %s, which is not there, so the sound plays with no place in the world. Pick the node "
					"under At.",
					name_in_line(at_path));
			break;
		case NO_BUS: warn_once(m, index, "Play Sound At Position on " + SCPlaySoundAction::bus_missing(m, bus)); break;
	}
}

void SCPlaySoundAtPositionAction::play_at(Node *at, const Ref<AudioStream> &sound, double loudness, double pitch_now,
		const StringName &through, SceneTree *tree) {
	SceneTree *scenes = tree || !at || !at->is_inside_tree() ? tree : at->get_tree();
	if (sound.is_valid() && scenes) {
		play_sound_at(scenes, at,
				{.stream = sound, .volume_db = loudness, .pitch = std::max(pitch_now, 0.01), .bus = through});
	}
}
