// A box behind the states in the editor's graph: a comment, or a group around states. Running machines never read it.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/resource.hpp>

using namespace godot;

class SCMachineNote : public Resource {
	GDCLASS(SCMachineNote, Resource)
	SC_FIELD_ACCESSORS

public:
	String title = "Note";
	String text;
	Color color = Color(0.22, 0.24, 0.3, 0.6);
	Vector2 graph_position;
	Vector2 graph_size = Vector2(420, 260);
	/// The box shrinks to the states inside it.
	bool fits_its_states = false;
	/// The names of those states.
	Array holds;
	/// Where it is drawn: empty for the top level, else the state whose insides it lies in, with "›" and the region's
	/// name behind it when it lies in one.
	StringName level;

	SCMachineNote();

protected:
	static void _bind_methods();
	String _to_string() const { return title.is_empty() ? String("Note") : title; }
};
