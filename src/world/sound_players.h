// The sound players of a branch: which there are, whether they play, and which were made for one sound.
//
// The engine has three classes of sound players, alike in all but where they are heard. They have no base of their own,
// so they are driven by name.
#pragma once

#include "sc_machine_base.h"

#include <vector>

using namespace godot;

bool is_sound_player(const Node *node);
/// The node itself, if it is one, and all below it, each before those under it. with_internal: also those that a node
/// made for itself alone.
std::vector<Node *> sound_players_of(Node *root, bool with_internal);
/// The first of them all, or null.
Node *first_sound_player(Node *root);
/// Self, or the machine when that is gone.
Node *self_or_machine(SCMachineBase *machine);
/// The one at the path, or for an empty path the first one of Self: if all were made for one sound, that of the latest. Null
/// when there is none.
Node *picked_sound_player(SCMachineBase *machine, const NodePath &path);
/// Also by a pause of the game.
bool is_sound_held(const Node *player);
/// Also while it is held.
bool is_sound_on(const Node *player);

/// Marks a player that was made for one sound.
const StringName &temporary_player_mark();
/// For an action that has changed how the player sounds. One that was made for a sound without an end is made again with its
/// state, so the action is to be done again, too.
void goes_on_with_player(SCMachineBase *machine, int index, const Node *player);
/// A copy of a node that makes a sound has its player, too, but is silent: nobody would ever take that player away.
void drop_copied_sounds(Node *copy);
