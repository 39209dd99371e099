// How an AnimationTree is told and asked: its parameters by their paths, and the state machines inside it.
#pragma once

#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/animation_tree.hpp>

using namespace godot;

/// The active tree beside the player, or below its neighbours, that decides what the player shows.
AnimationTree *tree_that_drives(const AnimationPlayer *player);
/// The tree's property for a parameter such as "Attack/request".
StringName tree_property(const StringName &parameter);
/// The property that says whether the OneShot with this request is playing.
StringName activity_of_one_shot(const StringName &request);
/// Where the state machine with this name is and is led; without a name, or when the tree has none called so, the one that
/// is the tree's root. Null for neither, and for no tree.
Ref<AnimationNodeStateMachinePlayback> travel_playback_of(AnimationTree *tree, const StringName &state_machine);
