// A way out of a state: on which event, to which state. It names its target, so that states can lead to each other
// without loading each other.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/resource.hpp>

using namespace godot;

class SCMachineTransition : public Resource {
	GDCLASS(SCMachineTransition, Resource)
	SC_FIELD_ACCESSORS

public:
	StringName event;
	StringName to_state;
	/// The machine's variable that receives what the event carries; empty for none.
	StringName store_data_in;
	Vector2 graph_position;

	static String in_words(const StringName &p_event, const StringName &p_to_state);
	/// What a state sends to itself when its work is done.
	static StringName finished_event();

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const { return in_words(event, to_state); }
};
