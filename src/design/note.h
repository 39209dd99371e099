// A box behind the states in the editor's graph: a comment, or a group around states. Running machines never read it.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/resource.hpp>

class SCMachineNote : public godot::Resource {
	GDCLASS(SCMachineNote, godot::Resource)
	SC_FIELD_ACCESSORS

public:
	godot::String title = "Note";
	godot::String text;
	godot::Color color = godot::Color(0.22, 0.24, 0.3, 0.6);
	godot::Vector2 graph_position;
	godot::Vector2 graph_size = godot::Vector2(420, 260);
	/// The box shrinks to the states inside it.
	bool fits_its_states = false;
	/// The names of those states.
	godot::Array holds;
	/// Where it is drawn: empty for the top level, else the state whose insides it lies in, with "›" and the region's
	/// name behind it when it lies in one.
	godot::StringName level;

	SCMachineNote();

protected:
	static void _bind_methods();
	godot::String _to_string() const { return title.is_empty() ? godot::String("Note") : title; }
};
