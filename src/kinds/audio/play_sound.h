// The kinds that play a sound: Play Sound, Play Random Sound and Play Sound At Position.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

class SCPlaySoundAction : public SCMachineAction {
	SC_KIND(SCPlaySoundAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	/// What _warn_sound has words for.
	enum Problem : int { NO_SOUND, NEVER_ENDS, NO_PLAYER, NO_BUS };

	Ref<AudioStream> stream;
	NodePath player_path;
	double volume_db = 0;
	bool wait_for_end = false;
	StringName bus = "Effects";

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_sound(SCMachineBase *m, int index, int which, bool found);

	/// As a pitch, leaves a player's own.
	static double keep_pitch() { return -1; }
	/// Plays on the player at the path, else on one that is made for this sound; the record learns which. The action's
	/// name is for warnings.
	static void play_through(SCMachineBase *m, const Dictionary &record, const NodePath &path,
			const Ref<AudioStream> &sound, double loudness, double pitch, const StringName &bus,
			const String &action_name);
	static String bus_missing(SCMachineBase *m, const StringName &bus);
};

class SCPlayRandomSoundAction : public SCMachineAction {
	SC_KIND(SCPlayRandomSoundAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	/// What _warn_random has words for.
	enum Problem : int { NO_SOUNDS, NEVER_ENDS };

	TypedArray<AudioStream> sounds;
	NodePath player_path;
	double volume_db = 0;
	double volume_wobble = 0;
	double pitch = 1;
	double pitch_wobble = 0;
	bool never_twice = true;
	bool wait_for_end = false;
	StringName bus = "Effects";

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_random(SCMachineBase *m, int index, int which, const Ref<AudioStream> &sound);

	/// Where a machine keeps what the action has picked last.
	static StringName last_sound_key(const Object *action);
	Ref<AudioStream> last_played_on(SCMachineBase *m) const;
};

class SCPlaySoundAtPositionAction : public SCMachineAction {
	SC_KIND(SCPlaySoundAtPositionAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	/// What _warn_place has words for.
	enum Problem : int { NO_SOUND, NO_PLACE, NO_BUS };

	Ref<AudioStream> stream;
	NodePath at_path;
	double volume_db = 0;
	double pitch = 1;
	double pitch_wobble = 0;
	StringName bus = "Effects";

	String _summary() const override;
	void _warn_place(SCMachineBase *m, int index, int which);

	static void play_at(Node *at, const Ref<AudioStream> &sound, double loudness, double pitch_now,
			const StringName &through, SceneTree *tree);
};
