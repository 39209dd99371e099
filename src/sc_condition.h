// The base of every condition: a yes or no question that a Check asks while the game runs.
//
// It is built like the action base (sc_action.h): `_check` is the class's own answer, which kinds override; `check` is
// the question that everybody asks, which a script that defines `_check` answers first. One object serves every machine
// that runs its state, so its fields are settings and nothing else.
#pragma once

#include "design/answers.h"
#include "design/fields.h"
#include "design/followed_variables.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

using namespace godot;

class SCMachineBase;

class SCMachineCondition : public Resource {
	GDCLASS(SCMachineCondition, Resource)
	SC_FIELD_ACCESSORS

public:
	/// Turns the answer round.
	bool invert = false;
	/// Ask only once every action of the state has finished.
	bool wait_for_actions = false;
	String display_name;
	/// Setting to the variable that it is read from. Typed so by the source: every kind includes this header, and the
	/// typed dictionary's takes seconds to compile.
	Dictionary from_variables;
	/// What stood in those settings before they were first read.
	Dictionary _typed_in;
	/// It may be able to name signals to wait for, in place of being asked every frame. Never saved.
	bool can_rest = false;

	SCMachineCondition();
	void set_from_variables(const Dictionary &named);
	Dictionary get_from_variables() const { return from_variables; }

	// ---- The class's own answers ----

	/// Not turned round. m may be null; slot is the index of the action that asks.
	virtual bool _check(SCMachineBase *m, int slot);
	virtual String _summary() const;
	virtual bool _wants_physics() const;
	/// [object, signal name] pairs to wait for; empty when it has to be asked every frame.
	virtual Array _rest_signals(SCMachineBase *m, int slot);
	virtual bool _depends_only_on_variables() const;
	virtual PackedStringArray _variables_read() const;
	virtual PackedStringArray _variables_written() const;

	// ---- The questions, which a script may answer ----

	bool check(SCMachineBase *m, int slot);
	String summary() const;
	bool wants_physics() const;
	Array rest_signals(SCMachineBase *m, int slot);
	bool depends_only_on_variables() const;
	PackedStringArray variables_read() const;
	PackedStringArray variables_written() const;

	/// The line that the editor shows.
	String shown_summary() const;
	void read_variables(SCMachineBase *m);
	/// The check that runs for it; null for one that answers through its script. Learnt once for each script that it gets.
	SCNativeCheck compiled_check();
	/// Reads the settings that come from variables, asks, and turns the answer round where the designer wants that.
	bool evaluate(SCMachineBase *m, int slot);
	/// The inspector's rules for a property given as a Dictionary.
	void validate_setting(const Dictionary &property) const;

	// ---- For conditions written as scripts; the others are those of the action base ----

	/// Unlike an action's, it doesn't warn of a variable that the machine lacks.
	static Variant value_of(SCMachineBase *p_machine, const Variant &literal, const StringName &variable);
	static Node *node_of(SCMachineBase *p_machine, const NodePath &path);
	/// With at most two decimals.
	static String number(double value);

protected:
	static void _bind_methods();
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

	/// What the kind states about itself, and its class; SC_CONDITION answers both.
	virtual const SCConditionAnswers &_answers() const;
	virtual const StringName &_kind_class() const { return get_class_static(); }

private:
	SCFollowedVariables followed_variables;
	SCNativeCheck known_check = nullptr;
	bool knows_check = false;

	void forget_check() { knows_check = false; }

	static void bind_questions();
	static void bind_statics();
};
