// The easing kinds; see the header.
#include "kinds/data/easing.h"

#include "kinds/easing.h"

// ---- What both share ----

/// Zero seconds that a variable may replace could still become a journey.
template <typename K>
static bool arrives_at_once(const K &p_kind) {
	return p_kind.seconds <= 0 && p_kind.is_typed_in("seconds");
}

// ---- Ease Variable ----

void SCEaseVariableAction::_bind_methods() {
	using K = SCEaseVariableAction;
	about<K>("Move a variable toward a value over time instead of jumping to it, for a fuel gauge settling, a "
			 "difficulty creeping up, a light dimming, a colour fading or a place drifting. It finishes when it "
			 "arrives, so a transition on FINISHED carries on from there. A whole number stays whole all the way. A "
			 "place eases to a place and a colour to a colour, along the same curves Tween Property uses.");
	setting<&K::variable_name>(
			"The variable to move. It is read once when the state is entered and written every frame after that.");
	setting<&K::to>(anything(Variant::FLOAT),
			"The value to arrive at, of the same kind as the variable (a number, a Vector or a colour). Picking the "
			"variable makes it that kind.");
	setting<&K::to_variable>(
			"Read the value to arrive at from this variable instead. It holds a number, or a place or colour of the "
			"same kind as the variable. It is read once, as the action begins. For a number that still changes, take "
			"Math on Every Frame, with Move Toward and Per Second.");
	setting<&K::seconds>(SC::seconds(), "Seconds the journey takes. Zero sets it straight away.");
	setting<&K::curve>(tween_curve(),
			"The shape of the journey, Godot's Tween transition as in Tween Property. Linear keeps the same speed all "
			"the way. Sine, Quad, Cubic and Expo speed up or slow down more and more. Elastic, Back and Bounce go past "
			"the end and back.");
	setting<&K::easing>(tween_easing(),
			"Where the journey is slow, Godot's Tween ease. Ease Out is slow at the end, Ease In at the start, Ease In "
			"Out at both ends and Ease Out In in the middle.");

	ClassDB::bind_method(D_METHOD("_warn_no_variable", "m", "index"), &K::_warn_no_variable);
	ClassDB::bind_method(D_METHOD("_shaped", "along"), &K::_shaped);
	ClassDB::bind_static_method("SCEaseVariableAction", D_METHOD("easings"), &K::easings);
	ClassDB::bind_static_method("SCEaseVariableAction", D_METHOD("transitions"), &K::transitions);
}

TypedArray<int64_t> SCEaseVariableAction::transitions() { return list_of_choices(tween_transitions); }

TypedArray<int64_t> SCEaseVariableAction::easings() { return list_of_choices(tween_eases); }

double SCEaseVariableAction::_shaped(double along) const {
	const bool is_known = curve >= 0 && curve < (int64_t)tween_transitions.size() && easing >= 0 &&
			easing < (int64_t)tween_eases.size();
	return is_known ? tween_share(curve, easing, along) : along;
}

String SCEaseVariableAction::_summary() const {
	return vformat("Ease %s to %s%s", variable_name, to_variable.is_empty() ? said(to) : String(to_variable),
			time_in_words(seconds));
}

bool SCEaseVariableAction::_finishes_as_it_starts() const { return arrives_at_once(*this); }

PackedStringArray SCEaseVariableAction::_variables_written() const { return filled_in({variable_name}); }

void SCEaseVariableAction::_warn_no_variable(SCMachineBase *m, int index) {
	complain(m, index, "no variable is picked to ease, so nothing moved. Pick one beside Variable Name.");
}

// ---- Ease Along Curve ----

void SCEaseAlongCurveAction::_bind_methods() {
	using K = SCEaseAlongCurveAction;
	about<K>("Move a variable toward a value over time along a Curve you draw, not one of the ready-made shapes Ease "
			 "Variable offers. Draw a jump that rises fast and hangs at the top, a light that flares and settles, a "
			 "door that sticks and then gives, or a heartbeat that swells twice. Where the Curve is at 0 the variable "
			 "is where it started, and at 1 it has arrived. Above 1 it goes past, and a Curve that ends back at 0 "
			 "brings it back to where it began. It finishes when the time is up, so a transition on FINISHED carries "
			 "on from there. A whole number stays whole all the way. A place eases to a place and a colour to a "
			 "colour, as Ease Variable does.");
	setting<&K::variable_name>(
			"The variable to move. It is read once when the state is entered and written every frame after that.");
	setting<&K::to>(anything(Variant::FLOAT),
			"The value it arrives at where the Curve reaches 1, of the same kind as the variable, such as a number, a "
			"Vector or a colour.");
	setting<&K::seconds>(SC::seconds(), "Seconds the journey takes, from the Curve's left end to its right end.");
	setting<&K::curve>(resource("Curve"),
			"The shape of the journey. Left to right is the time going by, and the height is how far along the way it "
			"is, 0 where it started and 1 arrived. Click on it to add a point, and drag a point's handles to bend it.");

	ClassDB::bind_method(D_METHOD("_warn_no_variable", "m", "index"), &K::_warn_no_variable);
	ClassDB::bind_method(D_METHOD("_warn_no_curve", "m", "index"), &K::_warn_no_curve);
}

Ref<Curve> SCEaseAlongCurveAction::slow_at_both_ends() {
	Ref<Curve> made;
	made.instantiate();
	made->add_point(Vector2(0, 0));
	made->add_point(Vector2(1, 1));
	return made;
}

String SCEaseAlongCurveAction::_summary() const {
	return vformat("Ease %s to %s along the curve%s", variable_name, said(to), time_in_words(seconds));
}

bool SCEaseAlongCurveAction::_finishes_as_it_starts() const { return arrives_at_once(*this); }

PackedStringArray SCEaseAlongCurveAction::_variables_written() const { return filled_in({variable_name}); }

void SCEaseAlongCurveAction::_warn_no_variable(SCMachineBase *m, int index) {
	complain(m, index, "no variable is picked to move, so nothing moved. Pick one beside Variable Name.");
}

void SCEaseAlongCurveAction::_warn_no_curve(SCMachineBase *m, int index) {
	complain(m, index, "no Curve is drawn, so %s was left as it was. Make one beside Curve.", variable_name);
}
