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

class SCMachineBase;

class SCMachineCondition : public godot::Resource {
	GDCLASS(SCMachineCondition, godot::Resource)
	SC_FIELD_ACCESSORS

public:
	/// Turns the answer round.
	bool invert = false;
	/// Ask only once every action of the state has finished.
	bool wait_for_actions = false;
	godot::String display_name;
	/// Setting to the variable that it is read from. Typed so by the source: every kind includes this header, and the
	/// typed dictionary's takes seconds to compile.
	godot::Dictionary from_variables;
	/// What stood in those settings before they were first read.
	godot::Dictionary _typed_in;
	/// It may be able to name signals to wait for, in place of being asked every frame. Never saved.
	bool can_rest = false;

	SCMachineCondition();
	void set_from_variables(const godot::Dictionary &named);
	godot::Dictionary get_from_variables() const { return from_variables; }

	// ---- The class's own answers ----

	/// Not turned round. m may be null; slot is the index of the action that asks.
	virtual bool _check(SCMachineBase *m, int slot);
	virtual godot::String _summary() const;
	virtual bool _wants_physics() const;
	/// [object, signal name] pairs to wait for; empty when it has to be asked every frame.
	virtual godot::Array _rest_signals(SCMachineBase *m, int slot);
	virtual bool _depends_only_on_variables() const;
	virtual godot::PackedStringArray _variables_read() const;
	virtual godot::PackedStringArray _variables_written() const;

	// ---- The questions, which a script may answer ----

	bool check(SCMachineBase *m, int slot);
	godot::String summary() const;
	bool wants_physics() const;
	godot::Array rest_signals(SCMachineBase *m, int slot);
	bool depends_only_on_variables() const;
	godot::PackedStringArray variables_read() const;
	godot::PackedStringArray variables_written() const;

	/// The line that the editor shows.
	godot::String shown_summary() const;
	void read_variables(SCMachineBase *m);
	/// The check that runs for it; null for one that answers through its script. Learnt once for each script that it gets.
	SCNativeCheck compiled_check();
	/// Reads the settings that come from variables, asks, and turns the answer round where the designer wants that.
	bool evaluate(SCMachineBase *m, int slot);
	/// The inspector's rules for a property given as a Dictionary.
	void validate_setting(const godot::Dictionary &property) const;

	// ---- For conditions written as scripts; the others are those of the action base ----

	/// Unlike an action's, it doesn't warn of a variable that the machine lacks.
	static godot::Variant value_of(
			SCMachineBase *p_machine, const godot::Variant &literal, const godot::StringName &variable);
	static godot::Node *node_of(SCMachineBase *p_machine, const godot::NodePath &path);
	/// With at most two decimals.
	static godot::String number(double value);

protected:
	static void _bind_methods();
	bool _get(const godot::StringName &p_name, godot::Variant &r_value) const;
	bool _set(const godot::StringName &p_name, const godot::Variant &p_value);
	void _get_property_list(godot::List<godot::PropertyInfo> *p_list) const;
	void _validate_property(godot::PropertyInfo &p_property) const;
	godot::String _to_string() const;

	/// What the kind states about itself, and its class; SC_CONDITION answers both.
	virtual const SCConditionAnswers &_answers() const;
	virtual const godot::StringName &_kind_class() const { return get_class_static(); }

private:
	SCFollowedVariables followed_variables;
	SCNativeCheck known_check = nullptr;
	bool knows_check = false;

	void forget_check() { knows_check = false; }

	static void bind_questions();
	static void bind_statics();
};
