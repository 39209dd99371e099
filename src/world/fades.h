// Things that fade in and out: lights with their energy, pictures with their opacity.
//
// A fade only lays a share over that, and lets what goes out be seen until it has gone. So whatever else changes the energy
// or the opacity meanwhile need not know of it.
#pragma once

#include <godot_cpp/classes/tween.hpp>

#include <optional>

using namespace godot;

/// How a thing shows: the property that switches it, and the one that says how strongly.
struct SCShown {
	StringName seen, strength;
	/// Marks for the game's scripts while it fades: whether it fades in, its full strength, and the tween.
	StringName in_mark, full_mark;
	StringName tween_mark = StringName();
};

/// Whether the thing fades in; nothing when it doesn't fade.
std::optional<bool> fades_in(const Object *thing);
/// Adds the fade to the tween, from where an earlier one has got to.
void fade(Object *thing, const SCShown &shown, bool in, double seconds, const Ref<Tween> &tween);
/// Shows it fully or not at all, and at once. Whoever waits for a fade of it goes on.
void show_at_once(Object *thing, const SCShown &shown, bool on);
/// Ends the fade as if it were over.
void end_fade(Object *thing);
/// Ends the fade where it has got to.
void stay_half_faded(Object *thing, const SCShown &shown);

/// Shows only a share of something drawn, until the change is taken off. Gives the change.
uint64_t dim(Object *drawn, double share);
