// See the header.
#include "design/event.h"

#include "design/inspector.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_action.h"

namespace {

/// What an event can carry, in the order of SCMachineEvent::Carries.
struct Carried {
	/// As the inspector lists it.
	const char *label;
	/// As a sentence says it; empty where there is nothing to say.
	const char *word;
};
constexpr Carried carried[] = {{"Nothing", ""}, {"float", "number"}, {"bool", "bool"}, {"String", "text"},
		{"Vector2 or Vector3", "vector"}, {"Node", "node"}, {"Array", "list"}, {"Color", "colour"}, {"Variant", ""},
		{"Resource", "resource"}};

} // namespace

static const Carried *find_carried(int p_carries) {
	return p_carries >= 0 && p_carries < (int)std::size(carried) ? &carried[p_carries] : nullptr;
}

void SCMachineEvent::set_carries(Carries value) {
	carries = value;
	notify_property_list_changed();
}

String SCMachineEvent::value_label() const {
	const String name = data_name.strip_edges();
	const Carried *kind = find_carried(carries);
	return name.is_empty() && kind ? String(kind->label) : name;
}

String SCMachineEvent::kind_of_carries(int carries) {
	const Carried *kind = find_carried(carries);
	return kind ? String(kind->word) : String();
}

String SCMachineEvent::_to_string() const { return event_name.is_empty() ? String("Event") : String(event_name); }

void SCMachineEvent::_validate_property(PropertyInfo &p_property) const {
	const StringName &name = p_property.name;
	const bool is_about_data = name == SC_NAME("data_name") || name == SC_NAME("data_description");
	if (SCMachineAction::is_plumbing(name) || (is_about_data && carries == NOTHING)) {
		hide_from_inspector(p_property);
	}
	leave_out_given_name(this, p_property);
	if (name == SC_NAME("carries")) {
		PackedStringArray labels;
		for (const Carried &kind : carried) {
			labels.push_back(kind.label);
		}
		p_property.hint_string = String(",").join(labels);
	}
}

void SCMachineEvent::_bind_methods() {
	using K = SCMachineEvent;
	core_setting<&K::event_name>();
	core_setting<&K::description>(multiline());
	core_setting<&K::is_global>();
	ClassDB::bind_method(D_METHOD("set_carries", "value"), &K::set_carries);
	ClassDB::bind_method(D_METHOD("get_carries"), &K::get_carries);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "carries", PROPERTY_HINT_ENUM,
						 "Nothing:0,Float:1,Bool:2,String:3,Vector:4,Node:5,Array:6,Color:7,Variant:8,Resource:9",
						 PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CLASS_IS_ENUM, "SCMachineEvent.Carries"),
			"set_carries", "get_carries");
	core_setting<&K::data_name>();
	core_setting<&K::data_description>(multiline());
	ClassDB::bind_method(D_METHOD("value_label"), &K::value_label);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("kind_of_carries", "carries"), &K::kind_of_carries);
	BIND_ENUM_CONSTANT(NOTHING);
	BIND_ENUM_CONSTANT(FLOAT);
	BIND_ENUM_CONSTANT(BOOL);
	BIND_ENUM_CONSTANT(STRING);
	BIND_ENUM_CONSTANT(VECTOR);
	BIND_ENUM_CONSTANT(NODE);
	BIND_ENUM_CONSTANT(ARRAY);
	BIND_ENUM_CONSTANT(COLOR);
	BIND_ENUM_CONSTANT(VARIANT);
	BIND_ENUM_CONSTANT(RESOURCE);
}
