// See the header.
#include "design/variable.h"

#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/inspector.h"
#include "design/lists.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_action.h"
#include "sc_machine_base.h"

void SCMachineVariable::set_items_are(ListItems p_items_are) {
	if (items_are != p_items_are) {
		items_are = p_items_are;
		list_settings_anew(this);
	}
}

void SCMachineVariable::set_never_above(const String &most) {
	const bool had_limit = has_upper_limit();
	never_above = most;
	if (has_upper_limit() != had_limit) {
		list_settings_anew(this);
	}
}

void SCMachineVariable::set_starts(Starts how) {
	starts = how;
	list_settings_anew(this);
}

bool SCMachineVariable::is_number() const { return ::is_number(default_value); }

bool SCMachineVariable::holds_node() const { return is_null_or_freed(default_value) && !holds_resource; }

bool SCMachineVariable::picks_nodes() const {
	return holds_node() ? !starting_node.is_empty() : items_are == NODES && default_value.booleanize();
}

SCMachineVariable *SCMachineVariable::find_in(const Array &p_variables, const StringName &p_name) {
	for (SCMachineVariable *variable : live_in<SCMachineVariable>(p_variables)) {
		if (variable->name == p_name) {
			return variable;
		}
	}
	return nullptr;
}

String SCMachineVariable::_to_string() const { return vformat("%s = %s", name, default_value); }

// ---- Where it starts ----

/// The node at a path from the machine, as a value.
static Variant node_from(const Node *p_machine, const NodePath &p_path) {
	return p_path.is_empty() ? (Object *)nullptr : (Object *)p_machine->get_node_or_null(p_path);
}

static void warn_of_no_node(Node *p_machine, const String &p_key, const String &p_message) {
	// In a scene that comes back, the player may have beaten or taken it.
	if (SCMachineBase::ValuesOnly::many) {
		return;
	}
	warn_once_for(Object::cast_to<SCMachineBase>(p_machine), p_key, p_message);
}

Variant SCMachineVariable::starting_value_for(Node *machine) const {
	if (holds_node()) {
		if (!machine || starting_node.is_empty()) {
			return Variant();
		}
		const Variant node = node_from(machine, starting_node);
		if (is_null_or_freed(node)) {
			warn_of_no_node(machine, vformat("starting node %s", name),
					vformat("Variable %s on %s starts with no node, as nothing is at %s from the machine.", name,
							name_of(machine), starting_node));
		}
		return node;
	}
	return own_value(machine, default_value);
}

Variant SCMachineVariable::own_value(Node *machine, const Variant &p_typed_in) const {
	if (p_typed_in.get_type() == Variant::DICTIONARY) {
		return ((Dictionary)p_typed_in).duplicate(true);
	}
	if (p_typed_in.get_type() != Variant::ARRAY) {
		return p_typed_in;
	}
	Array list = ((Array)p_typed_in).duplicate(true);
	for (int64_t i = 0; machine && items_are == NODES && i < list.size(); i++) {
		if (list[i].get_type() != Variant::NODE_PATH) {
			continue;
		}
		const NodePath path = list[i];
		list[i] = node_from(machine, path);
		if (is_null_or_freed(list[i])) {
			warn_of_no_node(machine, vformat("list node %s %d", name, i),
					vformat("Item %d of list %s on %s holds no node, as nothing is at %s from the machine.", i + 1,
							name, name_of(machine), path));
		}
	}
	return list;
}

// ---- Properties ----

// A whole number is marked as such in a property of its own: files leave out what equals the usual value, and 0 equals
// 0.0, so a variable that starts as 0 would come back as a float.

bool SCMachineVariable::_get(const StringName &p_name, Variant &r_value) const {
	if (p_name != SC_NAME("whole_number")) {
		return false;
	}
	r_value = default_value.get_type() == Variant::INT;
	return true;
}

bool SCMachineVariable::_set(const StringName &p_name, const Variant &p_value) {
	before_setting_changes(this);
	if (p_name != SC_NAME("whole_number")) {
		return false;
	}
	if (p_value.booleanize() && default_value.get_type() == Variant::FLOAT) {
		default_value = whole_number(default_value);
	}
	return true;
}

void SCMachineVariable::_get_property_list(List<PropertyInfo> *p_list) const {
	const auto store = [p_list](const char *p_name) {
		p_list->push_back(PropertyInfo(Variant::BOOL, p_name, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	};
	if (default_value.get_type() == Variant::INT) {
		store("whole_number");
	}
	if (holds_resource) {
		store("holds_resource");
	}
}

bool SCMachineVariable::is_shown(const StringName &p_property) const {
	const bool can_start_full = is_number() && has_upper_limit();
	if (p_property == SC_NAME("default_value")) {
		return !holds_node() && (!can_start_full || starts == AT_ITS_STARTING_VALUE);
	}
	if (p_property == SC_NAME("starting_node")) {
		return holds_node();
	}
	if (p_property == SC_NAME("items_are")) {
		return default_value.get_type() == Variant::ARRAY;
	}
	if (p_property == SC_NAME("never_below") || p_property == SC_NAME("never_above")) {
		return is_number();
	}
	if (p_property == SC_NAME("starts")) {
		return can_start_full;
	}
	if (p_property == SC_NAME("share")) {
		return can_start_full && starts == AT_A_SHARE;
	}
	return !SCMachineAction::is_plumbing(p_property);
}

void SCMachineVariable::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("default_value")) {
		show_any_type(p_property);
	}
	if (!is_shown(p_property.name)) {
		hide_from_inspector(p_property);
	}
	leave_out_given_name(this, p_property);
}

void SCMachineVariable::_bind_methods() {
	using K = SCMachineVariable;
	const auto choice = [](const char *p_name, const char *p_choices, const char *p_enum) {
		return PropertyInfo(Variant::INT, p_name, PROPERTY_HINT_ENUM, p_choices,
				PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CLASS_IS_ENUM, p_enum);
	};
	// The engine's objects have a get_name of their own in many classes.
	setting<&K::name>(SCHint(), nullptr, {"set_variable_name", "get_variable_name", "name"});
	ClassDB::bind_method(D_METHOD("set_items_are", "items_are"), &K::set_items_are);
	ClassDB::bind_method(D_METHOD("get_items_are"), &K::get_items_are);
	ADD_PROPERTY(choice("items_are", "Values:0,Nodes:1,Files:2", "SCMachineVariable.ListItems"), "set_items_are",
			"get_items_are");
	core_setting<&K::default_value>();
	core_setting<&K::starting_node>();
	core_setting<&K::description>(multiline());
	core_setting<&K::never_below>();
	setting<&K::set_never_above, &K::get_never_above>("never_above", SCHint(), nullptr, {.argument = "most"});
	ClassDB::bind_method(D_METHOD("set_starts", "how"), &K::set_starts);
	ClassDB::bind_method(D_METHOD("get_starts"), &K::get_starts);
	ADD_PROPERTY(choice("starts", "At Its Starting Value:0,Full:1,At A Share:2", "SCMachineVariable.Starts"),
			"set_starts", "get_starts");
	core_setting<&K::share>(SC::range("0,100,1,suffix:%"));
	core_setting<&K::is_global>();
	ClassDB::bind_method(D_METHOD("set_holds_resource", "holds_resource"), &K::set_field<&K::holds_resource>);
	ClassDB::bind_method(D_METHOD("get_holds_resource"), &K::get_field<&K::holds_resource>);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "holds_resource", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_holds_resource", "get_holds_resource");

	ClassDB::bind_method(D_METHOD("is_number"), &K::is_number);
	ClassDB::bind_method(D_METHOD("holds_node"), &K::holds_node);
	ClassDB::bind_method(D_METHOD("starting_value_for", "machine"), &K::starting_value_for);
	BIND_ENUM_CONSTANT(VALUES);
	BIND_ENUM_CONSTANT(NODES);
	BIND_ENUM_CONSTANT(FILES);
	BIND_ENUM_CONSTANT(AT_ITS_STARTING_VALUE);
	BIND_ENUM_CONSTANT(FULL);
	BIND_ENUM_CONSTANT(AT_A_SHARE);
}
