// Changes that a designer can give some time: the four settings that say how long and along which curve, and the tween
// that carries them out.
//
// A kind has the four fields with these names and registers them with one line:
//
//     double duration = 0;                             timed_change_settings<K>();
//     int64_t curve = 0;                               bool _finishes_as_it_starts() const override {
//     int64_t easing = 0;                                  return finishes_before_its_change(*this);
//     bool wait_for_end = true;                        }
//
// Its implementation works out the new value and hands over the rest, finishing included. The next change of the property
// takes the place of one that still goes on:
//
//     change_over_time(machine, action, index, {{.object = node, .property = SC_NAME("modulate"), .to = colour}});
//
// A change of several things fills the tween itself:
//
//     SCTimedChange change(machine, action, index, model);
//     for (Object *material : materials) {
//         go_for_good(material, SC_NAME("albedo_color"), colour, seconds, change.tween);
//     }
//     change.start();
#pragma once

#include "kinds/easing.h"
#include "world/passing.h"

#include <godot_cpp/classes/ref.hpp>

#include <vector>

// ---- The settings ----

/// p_can_last: for a kind with changes that take no time, whatever duration says.
template <typename K>
void timed_change_settings(bool (*p_can_last)(const K &) = [](const K &) { return true; }) {
	const auto lasts = [p_can_last](const K &k) { return p_can_last(k) && k.duration > 0; };
	setting<&K::duration>(SC::seconds(), "Seconds the change takes. Zero changes it at once.").shown_if(p_can_last);
	setting<&K::curve>(tween_curve(),
			"The shape of the change (Godot's Tween transition). Linear keeps one speed all the way. Sine, Quad, Cubic "
			"and Expo speed up or slow down more and more. Elastic wobbles past the end and back, Back goes a little "
			"past and comes back, and Bounce bounces at the end.")
			.shown_if(lasts);
	setting<&K::easing>(tween_easing(),
			"Where the change is slow (Godot's Tween ease). Ease Out is slow at the end, as a thing coming to rest, "
			"and Ease In at the start, as a thing setting off. Ease In Out is slow at both ends, and Ease Out In in "
			"the middle.")
			.shown_if(lasts);
	setting<&K::wait_for_end>("Finish only when the change ends. Off finishes at once and lets it play on.")
			.shown_if(lasts);
}

/// Zero seconds that a variable may replace could still become a change that takes time.
template <typename K>
bool finishes_before_its_change(const K &p_kind) {
	return !p_kind.wait_for_end || (p_kind.duration <= 0 && p_kind.is_typed_in("duration"));
}

// ---- The change ----

/// A tween that the machine plays while its action waits for it, or else the changed node itself: then it goes on when the
/// state is left, and through a pause when the machine runs through it.
Ref<Tween> tween_played_by(SCMachineBase *machine, Node *changed, bool waits);

/// One property that changes, or parts of one; see world/passing.h.
struct SCChange {
	/// A node, or a resource that a node uses.
	Object *object;
	StringName property;
	Variant to;
	/// For a resource, the node that uses it. A change that nobody waits for lives and pauses with it.
	Node *shown_by = nullptr;
};

/// At once or over the action's duration, all side by side, and finishes the action.
void change_over_time(SCMachineBase *machine, Object *action, int index, const std::vector<SCChange> &changes);
/// For a kind with no choice but the seconds: with one speed all the way, and the action waits for the end.
void change_steadily(SCMachineBase *machine, int index, const SCChange &change, double seconds);

/// A change that is being put together. Reads curve, easing and wait_for_end.
class SCTimedChange {
	SCMachineBase *const machine;
	const int index;
	const bool waits;

public:
	/// To be filled before the change starts. A killed one only finishes the action.
	const Ref<Tween> tween;

	/// changed: the node that it is to be seen on.
	SCTimedChange(SCMachineBase *machine, Object *action, int index, Node *changed);
	/// A steady one that the action waits for. Reads nothing.
	SCTimedChange(SCMachineBase *machine, int index);

	/// Finishes the action now or when the tween ends.
	void start();
};
