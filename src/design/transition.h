// A way out of a state: on which event, to which state. It names its target, so that states can lead to each other
// without loading each other.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/resource.hpp>

class SCMachineTransition : public godot::Resource {
	GDCLASS(SCMachineTransition, godot::Resource)
	SC_FIELD_ACCESSORS

public:
	godot::StringName event;
	godot::StringName to_state;
	/// The machine's variable that receives what the event carries; empty for none.
	godot::StringName store_data_in;
	godot::Vector2 graph_position;

	/// What a state sends to itself when its work is done.
	static godot::StringName finished_event();

protected:
	static void _bind_methods();
	void _validate_property(godot::PropertyInfo &p_property) const;
	godot::String _to_string() const;
};
