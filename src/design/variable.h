// A variable that a template declares: its name, its kind, where it starts, how far it may go.
//
// The kind follows from the default value: nil stands for a node, an int or a float for a number, an Array for a list.
// Only numbers have limits, and a number with an upper limit may start full or part of the way up to it.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/binder_common.hpp>

using namespace godot;

class SCMachineVariable : public Resource {
	GDCLASS(SCMachineVariable, Resource)
	SC_FIELD_ACCESSORS

public:
	enum ListItems : int { VALUES, NODES, FILES };
	enum Starts : int { AT_ITS_STARTING_VALUE, FULL, AT_A_SHARE };

	StringName name = "variable";
	/// What stands in a list. Nodes are typed in as paths from the machine.
	ListItems items_are = VALUES;
	Variant default_value = 0.0;
	/// The node that it starts with, as a path from the machine, so that each machine finds its own.
	NodePath starting_node;
	String description;
	/// A number, or the name of another number variable; empty for no limit.
	String never_below;
	String never_above;
	Starts starts = AT_ITS_STARTING_VALUE;
	/// In percent.
	double share = 50.0;
	/// One value for the whole game.
	bool is_global = false;
	/// Nil stands for a resource that isn't there, and not for a node.
	bool holds_resource = false;

	void set_items_are(ListItems p_items_are);
	ListItems get_items_are() const { return items_are; }
	void set_never_above(const String &most);
	String get_never_above() const { return never_above; }
	void set_starts(Starts how);
	Starts get_starts() const { return starts; }

	bool is_number() const;
	bool holds_node() const;
	/// Whether it begins with nodes of the scene that its machine is in.
	bool picks_nodes() const;
	/// What a machine's variable is when it starts; warns of nodes that aren't there. The machine may be null.
	Variant starting_value_for(Node *machine) const;
	/// The machine's own copy of a list or table that was typed in for the variable, with the nodes that a list's paths lead to.
	Variant own_value(Node *machine, const Variant &p_typed_in) const;

	/// The first variable of this name in a list, or null.
	static SCMachineVariable *find_in(const Array &p_variables, const StringName &p_name);

protected:
	static void _bind_methods();
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	bool has_upper_limit() const { return !never_above.strip_edges().is_empty(); }
	bool is_shown(const StringName &p_property) const;
};

VARIANT_ENUM_CAST(SCMachineVariable::ListItems);
VARIANT_ENUM_CAST(SCMachineVariable::Starts);
