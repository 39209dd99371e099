// What has become of an animation or a sound that was started, and how animations are held and go on: for AnimationPlayers
// and animated sprites alike.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/audio_stream.hpp>

using namespace godot;

enum class SCPlayback { PLAYING, HELD, ENDED };

/// Whatever it plays. A sprite that was stopped counts as ended.
SCPlayback playback_of(Node *player);

/// Whether what was started still plays or is held: a clip, or a sprite's animation from whatever side. Whoever waits for an
/// end asks this, so that nobody waits for something else that has taken the player over.
bool is_still_on(Node *player, const StringName &started);
/// The same for a sound. It may have been told to loop since.
bool is_still_on(Node *player, const Ref<AudioStream> &started);

/// Whether one that plays or is held is on its very first or last moment: where it begins, and where it comes to rest.
bool is_at_an_end(Node *player);

/// Whether it plays something that doesn't go round and round.
bool plays_what_ends(Node *player);

bool is_animated_sprite(const Node *node);
bool is_sprite(const Node *node);
/// The animated sprite that Self is, or the first one directly under it.
Node *own_animated_sprite(Node *self);
/// What stands at the path, or that sprite for an empty path.
Node *picked_animated_sprite(SCMachineBase *machine, const NodePath &path);
/// What it plays or played last.
StringName animation_on(Node *player);
/// Whether that is this one, from whatever side a sprite shows it.
bool has_animation_on(Node *player, const StringName &name);

/// Whether an action looks in vain for another animation than the last time, so that it tells of each only once.
bool is_newly_missing(SCMachineBase *machine, int index, const StringName &animation);

/// For an action whose animation is over. Its state lasts to the end of this tick, so that an Animation Event further down
/// still tells of the last moments.
void finish_with_animation(SCMachineBase *machine, int index);

/// Holds an animation where it is.
void hold_animation(Node *player);
/// For whoever holds one in another way, and whoever plays or stops it then: the engine can't tell one that is held on its
/// very first moment from one that has ended.
void note_held(Node *player, bool held = true);
/// Plays it on as fast as it went before it was held.
void release_animation(Node *player);
