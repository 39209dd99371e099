// What has become of an animation that was started, and how one is held and goes on: for AnimationPlayers and animated
// sprites alike.
#pragma once

#include "sc_machine_base.h"

// Kinds are written in the engine's types throughout.
using namespace godot;

/// What is held is still on: whoever waits for its end waits on, and whoever steers it leaves it alone.
enum class SCPlayback { PLAYING, HELD, ENDED, REPLACED, GONE };

/// Whatever it plays. A sprite that was stopped, or held on the very first or last moment, counts as ended.
SCPlayback playback_of(Node *player);
/// The same for one clip, or one of a sprite's animations. REPLACED when it is no longer the one that the player has.
SCPlayback playback_of(Node *player, const StringName &started);

/// Whether one that plays or is held is on its very first or last moment: where it begins, and where it comes to rest.
bool is_at_an_end(Node *player);

bool is_animated_sprite(const Node *node);
/// The animated sprite that Self is, or the first one directly under it.
Node *own_animated_sprite(Node *self);
/// What stands at the path, or that sprite for an empty path.
Node *picked_animated_sprite(SCMachineBase *machine, const NodePath &path);
/// What it plays or played last.
StringName animation_on(Node *player);

/// Whether an action looks in vain for another animation than the last time, so that it tells of each only once.
bool is_newly_missing(SCMachineBase *machine, int index, const StringName &animation);

/// For an action whose animation is over. Its state lasts to the end of this tick, so that an Animation Event further down
/// still tells of the last moments.
void finish_with_animation(SCMachineBase *machine, int index);

/// Holds an animation where it is.
void hold_animation(Node *player);
/// Plays it on as fast as it went before it was held.
void release_animation(Node *player);
