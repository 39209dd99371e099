// Several states that play on one figure: a hero's legs stand or run, while his arms strike.
//
// A blow, which ends, goes first. A loop, such as standing or running, waits for it, and has the figure again once the blow and
// its state are over: the dead lie where they fell. So does who follows the character's movement, but nobody slides along in
// the pose of a blow that is over.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// The action begins a blow or a loop on the AnimationPlayer or animated sprite. A loop is on the figure as long as its state
/// lasts. play: has it play again after a blow. Answers whether it may be seen at once.
///
/// When a scene comes back, its figures show again what they showed. Then only what is still on is played on.
bool begin_on_figure(
		SCMachineBase *machine, int index, Node *player, const StringName &animation, bool loops, const Callable &play);

/// For whoever keeps a figure on what suits the moment, such as idle and run: whether it is his for now. It isn't while it is
/// held, or shows somebody else's blow.
/// own: what he has begun last, or nothing for who has just come. moves: whether the character walks.
bool may_follow(SCMachineBase *machine, Node *player, const StringName &own, bool moves = false);
