// An event that a template declares: what it means, who hears it, what it carries.
//
// Events are only names, and any name may be sent. Declaring one adds the description, the global switch and the
// carried value.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/binder_common.hpp>

using namespace godot;

class SCMachineEvent : public Resource {
	GDCLASS(SCMachineEvent, Resource)
	SC_FIELD_ACCESSORS

public:
	enum Carries : int { NOTHING, FLOAT, BOOL, STRING, VECTOR, NODE, ARRAY, COLOR, VARIANT, RESOURCE };

	StringName event_name;
	String description;
	/// Every machine that registered the name hears it.
	bool is_global = false;
	Carries carries = NOTHING;
	String data_name;
	String data_description;

	void set_carries(Carries value);
	Carries get_carries() const { return carries; }
	/// What the carried value is called, else what kind it is.
	String value_label() const;
	static String kind_of_carries(int carries);

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;
};

VARIANT_ENUM_CAST(SCMachineEvent::Carries);
