// The kinds for sliders, spin boxes, scroll bars and progress bars; see the header.
#include "kinds/ui/sliders.h"

#include "common/names.h"

// ---- Get Value ----

void SCGetValueAction::_bind_methods() {
	using K = SCGetValueAction;
	about<K>("Read a slider, a spin box, a scroll bar or a progress bar into a variable, such as the volume slider on "
			 "an Options page, the number of players picked on a spin box, or how full a bar is. Set Value moves one. "
			 "This reads it back. It reads the value as its state starts, and then, while the state runs, keeps the "
			 "variable up to date each time the value changes, sending Value Changed Event with the new value, so an "
			 "Options page can act as soon as a slider moves.");
	setting<&K::node_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Range"),
			"The slider, spin box, scroll bar or progress bar. Leave empty for Self, the node this Machine works on.");
	setting<&K::store_in>("The variable the value goes into, as a float, or an int for a slider that moves in whole "
						  "steps. Empty stores nothing, for a value only sent with the event below.");
	setting<&K::value_changed_event>("Sent each time the value changes while this state runs, such as when the player "
									 "drags the slider. It carries the new value. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn_get_value", "m", "index", "which", "node", "now"), &K::_warn_get_value);
}

TypedArray<StringName> SCGetValueAction::_optional_names() const { return Array::make(SC_NAME("value_changed_event")); }

String SCGetValueAction::_summary() const {
	const String node = name_in_line(node_path);
	if (store_in.is_empty() && !value_changed_event.is_empty()) {
		return vformat("A change to %s sends %s", node, value_changed_event);
	}
	const String line = vformat("%s = %s's value", store_in, node);
	return value_changed_event.is_empty() ? line : vformat("%s, a change sends %s", line, value_changed_event);
}

void SCGetValueAction::_warn_get_value(SCMachineBase *m, int index, int which, Node *node, const Variant &now) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at %s to read. Pick a slider, a spin box or a progress bar under Node.",
				name_in_line(node_path));
	} else if (which == NO_VALUE && node) {
		complain(m, index, "%s has no value to read. It wants a ProgressBar, a Slider, a SpinBox or another Range.",
				name_of(node));
	} else if (which == NO_STORE && node) {
		complain(m, index,
				"Store In and Value Changed Event are both empty, so the value of %s goes nowhere. Pick a variable "
				"under Store In.",
				name_of(node));
	} else if (which == NOT_FOR_NUMBERS) {
		complain(m, index,
				"%s holds %s, and the value is a number, so %s is left as it was. Store it in a float variable.",
				store_in, kind_in_words(now), store_in);
	} else if (which == CUT) {
		complain(m, index,
				"%s shows a number beyond the limits of %s, so another one is stored. Give both the same range. Set "
				"Value does that by itself when As Fraction is off.",
				name_of(node), store_in);
	}
}

// ---- Set Value ----

void SCSetValueAction::_bind_methods() {
	using K = SCSetValueAction;
	about<K>("Move a slider, fill a progress bar or set a spin box, or anything with a value between a smallest and a "
			 "largest. Health bars and loading bars are this. Read from a variable with a Never Below or Never Above, "
			 "such as health never above 3, the bar goes from one to the other by itself, so a health of 3 fills it "
			 "rather than showing 3 of a hundred.");
	setting<&K::node_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Range"),
			"The slider, progress bar or spin box. Leave empty for Self, the node this Machine works on.");
	setting<&K::value>("What to set it to.");
	setting<&K::value_variable>(
			"Read the value from this variable instead, so the bar follows a number the machine keeps.");
	setting<&K::as_fraction>("Treat the value as a share of the bar's range, from 0 for empty to 1 for full.");
	setting<&K::smoothing>(range("0,30,0.01,or_greater,hide_slider"),
			"On Every Frame, slide to the new value at this many units a second. With 0, or on Once, it jumps straight "
			"there.");
	ClassDB::bind_method(D_METHOD("_warn_set_value", "m", "index", "node"), &K::_warn_set_value);
	ClassDB::bind_method(D_METHOD("_warn_of_steps", "m", "index", "node", "number"), &K::_warn_of_steps);
}

String SCSetValueAction::_summary() const {
	return vformat("Set %s to %s", name_in_line(node_path),
			value_variable.is_empty() ? number(value) : String(value_variable));
}

bool SCSetValueAction::_needs_every_tick() const {
	return smoothing > 0 || !is_typed_in("smoothing") || value_variable.is_empty();
}
PackedStringArray SCSetValueAction::_variables_to_watch() const {
	if (!repeats() || SCSetValueAction::_needs_every_tick()) {
		return PackedStringArray();
	}
	return filled_in({value_variable, from_variables.get("as_fraction", StringName()),
			from_variables.get("node_path", StringName())});
}

void SCSetValueAction::_warn_set_value(SCMachineBase *m, int index, Node *node) {
	if (node) {
		complain(m, index,
				"%s has no value to set. It wants a ProgressBar, a Slider, a SpinBox or another Range. For one of the "
				"machine's variables, take Set Variable.",
				name_of(node));
	} else {
		complain(m, index, "there is no node at %s to set. Pick a ProgressBar, a Slider or a SpinBox under Node.",
				name_in_line(node_path));
	}
}

void SCSetValueAction::_warn_of_steps(SCMachineBase *m, int index, Node *node, double lost) {
	complain(m, index,
			"%s moves in steps of 1, so it can't show %s. Give %s a Never Below and a Never Above, which it takes its "
			"range from, or set its Step to 0.01.",
			name_of(node), number(lost), value_variable);
}
