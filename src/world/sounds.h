// What sound players do: they hold sounds, fade them out, play and loop them. Also the music, and the mixer's buses.
#pragma once

#include "common/addon_script.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <functional>

using namespace godot;

// ---- Holding ----

/// Holds the sound where it is, or lets it go on. An engine that doesn't take it yet is asked again, until another order
/// comes.
void hold_player(Node *player, bool held);
/// Whether it is held, and not just by a pause of the game, which the engine tells in the same way.
bool is_held_for_itself(const Node *player);
/// Stops the sound. A player that was made for it goes, too.
void stop_player(Node *player);

// ---- Getting louder and quieter ----

inline constexpr double SILENCE_DB = -60;

/// Ends the change that the player keeps under this key, where it has got to, and keeps the other one there, if there is one.
void stop_change(Node *player, const StringName &key, const Ref<Tween> &in_place = Ref<Tween>());

/// Where a player keeps the tween that fades it out, and how loud it was before.
const StringName &fade_key();
const StringName &fade_from_key();
/// Stops the player once it is silent. The next sound on it is as loud as this one was.
void fade_out(Node *player, double seconds);
/// Ends a fade-out half way, and makes the player as loud as before.
void end_fade_out(Node *player);

// ---- Playing ----

struct SCSound {
	Ref<AudioStream> stream;
	double volume_db = 0;
	/// 0 or less keeps that of the player.
	double pitch = 0;
	/// For a new player. Empty for its own one.
	StringName bus = {};
};

/// Plays what the player has. The record, an action's memory, learns the "player" and whether it has "started".
void play_sound_on(Node *player, Dictionary record);

/// A pitch for a sound that isn't to be the same twice: up to so much higher or lower, but never too low to be played.
double wobbled_pitch(double middle, double wobble);

enum class SCSoundProblem { NOT_THERE, NOT_A_PLAYER, NO_BUS };
/// Plays on the player at the path. Without one, a new player at Self does it, which goes when the sound has ended.
void play_sound(SCMachineBase *machine, const Dictionary &record, const NodePath &path, const SCSound &sound,
		const std::function<void(SCSoundProblem)> &warn);
/// Leaves the sound in the scene being played, at the place where the node is now, or without a place. machine: who begins
/// it, if one does.
void play_sound_at(SceneTree *tree, const Node *place, const SCSound &sound, SCMachineBase *machine = nullptr);

// ---- Looping ----

bool sound_loops(const AudioStream *sound);
/// Whether it can be told to.
bool can_loop(const AudioStream *sound);
/// Makes the player's sound loop or end, also while it plays. Others who play the same sound don't notice.
void loop_player(Node *player, bool on);
/// Whether this is what the player has, also when it was told to loop or to end since it was given.
bool is_sound_of(const Node *player, const Ref<AudioStream> &sound);

// ---- Music ----

/// The add-on's script that plays the music.
extern SCAddonScript music_script;

/// Null when no music plays.
Node *music_player(const SCMachineBase *machine);
/// Asks the music script. A machine outside of the tree has no music.
template <typename... Args>
Variant ask_music(const SCMachineBase *machine, const StringName &method, const Args &...args) {
	SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
	return music_script.call(method, tree, args...);
}

// ---- Buses ----

/// The number of the mixer's bus, or -1. A running game always has Music, Effects and Voice: a missing one is made.
int32_t ensure_bus(const StringName &bus);
