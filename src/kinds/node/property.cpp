// The kinds that change properties; see the header.
#include "kinds/node/property.h"

#include "kinds/easing.h"

#include <godot_cpp/variant/utility_functions.hpp>

// ---- Set Property ----

void SCSetPropertyAction::_bind_methods() {
	using K = SCSetPropertyAction;
	about<K>(
			"Set any property on any node, such as visible, modulate, text, speed, or whatever the node has. The "
			"property name can reach inside another value with a colon, for example \"position:y\" or "
			"\"material:albedo_color\". A material is usually shared by everything made from the same scene, so "
			"changing one inside it this way changes all of them. To tint one enemy alone, use Set Material Color. It "
			"sets the property once, when the state is entered. Set Run Mode to Every Frame only when the value has to "
			"be held against something else changing it, because on Every Frame nothing else can change that property "
			"while the state runs.");
	setting<&K::node_path>("Node to change. Leave empty for Self, the node this Machine works on.");
	setting<&K::property>(
			"The property to set, picked from the list of what the node has. A colon reaches inside one, as in "
			"\"position:y\" or \"material:albedo_color\".");
	setting<&K::value>(anything(Variant::BOOL),
			"What to set it to. A single number for a property with parts, such as scale, sets every part to it, so "
			"1.5 makes it 1.5 each way.");
	ClassDB::bind_method(D_METHOD("_warn_set", "m", "index", "which", "node", "now", "wanted"), &K::_warn_set);
	ClassDB::bind_static_method("SCSetPropertyAction", D_METHOD("parts"), &K::parts);
}

TypedArray<int64_t> SCSetPropertyAction::parts() {
	return Array::make(Variant::VECTOR2, Variant::VECTOR3, Variant::VECTOR2I, Variant::VECTOR3I);
}

String SCSetPropertyAction::_summary() const {
	return vformat("Set %s's %s to %s", name_in_line(node_path, "Self"), property_in_line(property), said(value));
}

void SCSetPropertyAction::_read_variables(SCMachineBase *machine) {
	// A number from a variable fills every part of the vector that was typed in.
	const StringName variable = from_variables.get(SC_NAME("value"), StringName());
	const Variant typed = _typed_in.get(SC_NAME("value"), value);
	const Variant held = machine && !variable.is_empty() ? machine->get_value(variable, Variant()) : Variant();
	if (!is_number(held) || !parts().has((int64_t)typed.get_type())) {
		SCMachineAction::_read_variables(machine);
		return;
	}
	if (!_typed_in.has(SC_NAME("value"))) {
		_typed_in[SC_NAME("value")] = value;
	}
	if (from_variables.size() > 1) {
		Dictionary others = from_variables.duplicate();
		others.erase(SC_NAME("value"));
		read_variables_into(this, others, _typed_in, machine);
	}
	value = spread_number(typed.get_type(), held);
}

static String element_name(int64_t type, const StringName &class_name, const Ref<Script> &script) {
	const StringName name = script.is_valid() ? script->get_global_name() : class_name;
	return !name.is_empty() ? String(name) : type == Variant::NIL ? "Variant" : UtilityFunctions::type_string(type);
}

/// "int", "Array[int]", "Dictionary[String, Node2D]"
static String type_with_elements(const Variant &value) {
	const String type = UtilityFunctions::type_string(value.get_type());
	if (value.get_type() == Variant::ARRAY && Array(value).is_typed()) {
		const Array list = value;
		return vformat("%s[%s]", type,
				element_name(list.get_typed_builtin(), list.get_typed_class_name(), list.get_typed_script()));
	}
	if (value.get_type() == Variant::DICTIONARY && Dictionary(value).is_typed()) {
		const Dictionary table = value;
		return vformat("%s[%s, %s]", type,
				element_name(
						table.get_typed_key_builtin(), table.get_typed_key_class_name(), table.get_typed_key_script()),
				element_name(table.get_typed_value_builtin(), table.get_typed_value_class_name(),
						table.get_typed_value_script()));
	}
	return type;
}

void SCSetPropertyAction::_warn_set(
		SCMachineBase *m, int index, int which, Node *node, const Variant &now, const Variant &wanted) {
	if (which == NO_NODE) {
		complain(m, index, "%s points at nothing, so nothing is set. Pick the node under Node.",
				name_in_line(node_path, "Self"));
	} else if (which == NO_PROPERTY) {
		complain(m, index, " has no property picked, so nothing is set. Pick one from the list beside Property.");
	} else if (which == NUMBER_FOR_COLOR && node) {
		warn_once_for(m, vformat("colour:%d:%s", node->get_instance_id(), property),
				vformat("Set Property on %s left %s as it was. It is a colour, so give it a colour, not a number.",
						name_of(m), property_in_line(property)));
	} else if (which == DID_NOT_TAKE && node) {
		const String reason = is_null_or_freed(now)
				? String("it has no such property")
				: vformat("it holds %s, not %s", type_with_elements(now), type_with_elements(wanted));
		say_warning(
				vformat("Set Property could not set %s on %s to %s: %s.", property, node->get_name(), wanted, reason));
	}
}

// ---- Tween Property ----

void SCTweenPropertyAction::_bind_methods() {
	using K = SCTweenPropertyAction;
	about<K>("Ease any property to a value over time. Slide a panel in, fade a colour, grow a pickup, or drop a door. "
			 "One action covers move, rotate, scale and fade, because they are all just properties.");
	setting<&K::node_path>("Node to change. Leave empty for Self, the node this Machine works on.");
	setting<&K::property>("The property to ease, picked from the list of the ones this node has that can be eased.");
	setting<&K::to>(anything(Variant::VECTOR3, SCTakes::ANYTHING), "What it should end at.");
	setting<&K::relative>("Treat the value above as a change from where it is now, not a destination.");
	setting<&K::duration>(SC::seconds(), "Seconds the change takes.");
	setting<&K::curve>(tween_curve(),
			"The shape of the movement (Godot's Tween transition). Linear keeps one speed all the way. Sine, Quad, "
			"Cubic and Expo speed up or slow down more and more. Elastic wobbles past the end and back, Back goes a "
			"little past and comes back, and Bounce bounces at the end.");
	setting<&K::easing>(tween_easing(),
			"Where the movement is slow (Godot's Tween ease). Ease Out is slow at the end, as a thing coming to rest, "
			"and Ease In at the start, as a thing setting off. Ease In Out is slow at both ends, and Ease Out In in "
			"the middle.");
	setting<&K::wait_for_end>("Finish only when the movement ends. Off finishes at once and lets it play on.");
	ClassDB::bind_method(D_METHOD("_warn_tween", "m", "index", "which", "node", "now"), &K::_warn_tween);
}

String SCTweenPropertyAction::_summary() const {
	if (property.is_empty()) {
		return "Pick a property to ease";
	}
	const String words = property_in_line(property);
	return vformat("Ease %s %s %s%s",
			node_path.is_empty() ? words : vformat("%s's %s", name_in_line(node_path, "Self"), words),
			relative ? "by" : "to", said(to), time_in_words(duration));
}

void SCTweenPropertyAction::_warn_tween(SCMachineBase *m, int index, int which, Node *node, const Variant &now) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node at Node to ease. Pick one, or leave it empty for Self.");
	} else if (which == DOES_NOT_FIT && node) {
		const String reason = is_null_or_freed(now)
				? String("it has no such property")
				: vformat("it holds %s", UtilityFunctions::type_string(now.get_type()));
		say_warning(vformat("Tween Property cannot ease %s on %s to %s: %s.", property, name_of(node), to, reason));
	} else if (node) {
		say_warning(vformat("Tween Property cannot ease %s on %s.", property, name_of(node)));
	}
}
