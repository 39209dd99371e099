// The base of every action: a row in the list of things that a state does.
//
// One action object serves every machine that runs its state, so its fields are settings and nothing else; what a run
// needs lives in the machine's memory for the action.
//
// Each thing that an action can be asked exists in four forms. `_summary` is the class's own answer, which kinds
// override. `summary` is the question that everybody asks: a script that defines `_summary` answers it, the class
// otherwise. `summary_default`, for scripts only, is the class's own answer again. And a script may define `_summary`.
//
// How a kind is written down stands in kinds/kind.h. The sources: sc_action (questions, properties, names), and in
// design/: action_variables (settings read from variables), inspector (what the inspector shows), summary (the line in
// the editor), suit_2d (starting values for 2D), docs (the texts).
#pragma once

#include "common/nodes.h"
#include "design/answers.h"
#include "design/followed_variables.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/variant/typed_array.hpp>

class SCMachineBase;
struct SCNativeAction;

class SCMachineAction : public godot::Resource {
	GDCLASS(SCMachineAction, godot::Resource)

public:
	enum RunMode { ONCE = 0, EVERY_FRAME = 1 };
	using When = SCWhen;

	/// Any int may stand here, not only a RunMode.
	int run_mode = ONCE;
	double update_interval = 0.0;
	bool wait_for_previous = false;
	bool disabled = false;
	godot::String display_name;
	/// Setting to the variable that it is read from. Typed so by the source: every kind includes this header, and the
	/// typed dictionary's takes seconds to compile.
	godot::Dictionary from_variables;
	/// What stood in those settings before they were first read.
	godot::Dictionary _typed_in;

	SCMachineAction();

	void set_run_mode(int mode) { run_mode = mode; }
	int get_run_mode() const { return run_mode; }
	void set_update_interval(double seconds) { update_interval = seconds; }
	double get_update_interval() const { return update_interval; }
	void set_wait_for_previous(bool wait) { wait_for_previous = wait; }
	bool get_wait_for_previous() const { return wait_for_previous; }
	void set_disabled(bool p_disabled) { disabled = p_disabled; }
	bool get_disabled() const { return disabled; }
	void set_display_name(const godot::String &name) { display_name = name; }
	godot::String get_display_name() const { return display_name; }
	void set_from_variables(const godot::Dictionary &named);
	godot::Dictionary get_from_variables() const { return from_variables; }
	godot::Dictionary get_typed_in() const { return _typed_in; }

	// ---- The class's own answers ----

	virtual void _enter(SCMachineBase *m, int index);
	virtual void _update(SCMachineBase *m, int index, double delta);
	virtual void _exit(SCMachineBase *m, int index);
	virtual godot::String _summary() const;
	virtual bool _wants_physics() const;
	virtual bool _uses_run_mode() const;
	virtual bool _finishes_as_it_starts() const;
	virtual bool _works_after_finishing() const;
	virtual bool _needs_every_tick() const;
	/// For an action that never finishes: how to move on all the same.
	virtual godot::String _holds_its_state() const;
	virtual bool _repeats() const;
	virtual godot::PackedStringArray _variables_to_watch() const;
	virtual godot::PackedStringArray _variables_read() const;
	virtual godot::PackedStringArray _variables_written() const;
	virtual godot::PackedStringArray _events_sent() const;
	/// Settings whose emptiness is no gap in the summary.
	virtual godot::TypedArray<godot::StringName> _optional_names() const;
	virtual void _suit_2d();
	virtual void _read_variables(SCMachineBase *m);
	/// A few values to show beside the running action.
	virtual godot::String _live_words(SCMachineBase *m) const;
	virtual bool _has_enter() const;
	virtual bool _has_update() const;
	virtual bool _has_exit() const;

	// ---- The questions, which a script may answer ----

	void enter(SCMachineBase *m, int index);
	void update(SCMachineBase *m, int index, double delta);
	void exit(SCMachineBase *m, int index);
	godot::String summary() const;
	bool wants_physics() const;
	bool uses_run_mode() const;
	bool finishes_as_it_starts() const;
	bool works_after_finishing() const;
	bool needs_every_tick() const;
	godot::String holds_its_state() const;
	bool repeats() const;
	godot::PackedStringArray variables_to_watch() const;
	godot::PackedStringArray variables_read() const;
	godot::PackedStringArray variables_written() const;
	godot::PackedStringArray events_sent() const;
	godot::TypedArray<godot::StringName> optional_names() const;
	void suit_2d();
	void read_variables(SCMachineBase *m);
	godot::String live_words(SCMachineBase *m) const;
	bool has_enter() const;
	bool has_update() const;
	bool has_exit() const;
	/// What its kind states about itself.
	const SCActionAnswers &answers() const { return _answers(); }

	bool is_typed_in(const godot::StringName &setting) const;
	/// The line that the editor shows: the summary, with the variables that it depends on.
	godot::String shown_summary() const;
	/// Worked out once for each action.
	godot::TypedArray<godot::StringName> variables_used();
	/// The inspector's rules for a property given as a Dictionary.
	void validate_setting(const godot::Dictionary &property) const;

	// ---- For kinds and scripts: nodes and values ----

	static godot::String doc_of(const godot::StringName &class_name, const godot::StringName &setting);
	/// The script of an action or condition, else its class name.
	static godot::Variant kind_of(const godot::Object *object);
	/// The global name of its script, else its class name.
	static godot::String kind_name(const godot::Object *object);
	static double pixels_per_metre() { return 32.0; }
	static godot::String no_place_words(const godot::Node *p_node, const godot::String &setting);
	static bool is_list(const godot::Variant &value);
	static godot::PackedStringArray names_held_in(const godot::Object *p_object, const godot::Array &settings);
	/// The node that a setting stands for; an empty path is the machine's target.
	static godot::Node *node_of(SCMachineBase *p_machine, const godot::NodePath &path);
	static godot::Variant position_of(const godot::Node *p_node) { return node_position(p_node); }
	static godot::Vector3 as_vector3(const godot::Variant &p_value) { return to_vector3(p_value); }
	static godot::Vector2 as_vector2(const godot::Variant &p_value) { return to_vector2(p_value); }
	/// The names in the placeholders of a line, but for {target}.
	static godot::PackedStringArray names_in(const godot::String &words);
	static godot::String property_in_line(const godot::StringName &property);

	// ---- Settings read from variables ----

	static void read_variables_into(godot::Object *p_object, const godot::Dictionary &named, godot::Dictionary typed_in,
			SCMachineBase *p_machine);
	static bool can_fit(const godot::Variant &typed_in, const godot::Variant &held);
	static godot::Variant fitted_to(const godot::Variant &typed_in, const godot::Variant &held);
	static void _say_it_cannot_fit(const godot::Object *p_object, const godot::StringName &setting,
			const godot::StringName &variable, const godot::Variant &held, const godot::Variant &typed_in,
			SCMachineBase *p_machine);
	static double number_of(SCMachineBase *p_machine, double literal, const godot::StringName &variable);
	static godot::Variant value_of(
			SCMachineBase *p_machine, const godot::Variant &literal, const godot::StringName &variable);
	static void _no_such_variable(SCMachineBase *p_machine, const godot::StringName &variable);
	static godot::Variant keep_whole(SCMachineBase *p_machine, const godot::StringName &variable, double answer);
	static godot::Ref<godot::Resource> item_in(SCMachineBase *p_machine, const godot::StringName &variable);
	static godot::NodePath path_to(SCMachineBase *m, const godot::Variant &held);
	/// What a node setting gets when its variable holds no node.
	static godot::NodePath no_node();
	/// The settings that name variables read, variables written, events, and lists of events.
	static godot::Array naming_settings(const godot::Object *p_object);

	// ---- Words ----

	static godot::String name_in_line(const godot::NodePath &path, const godot::String &otherwise = "Self");
	static godot::String kind_in_words(const godot::Variant &value);
	static godot::String text_of(const godot::Variant &value);
	static godot::String said(const godot::Variant &value);
	static godot::String number(double value);
	static godot::String shown_as(const godot::Variant &value, const godot::String &how);
	static godot::String fill_in(const godot::String &line, SCMachineBase *m, godot::Node *target,
			const godot::Dictionary &also = godot::Dictionary());
	static godot::String not_picked();

	// ---- The inspector ----

	static bool is_plumbing(const godot::StringName &property);
	static godot::PackedStringArray the_machines_own();
	static bool _is_a_base(const godot::Ref<godot::Script> &p_script);
	static int _starting_run_mode(const godot::Variant &kind);
	static godot::TypedArray<godot::StringName> can_be_read_from_a_variable(const godot::Ref<godot::Script> &script);
	static godot::TypedArray<godot::StringName> can_be_read_from_a_variable_of(const godot::Object *object);
	static godot::StringName setting_behind(const godot::Ref<godot::Script> &script, const godot::StringName &property);
	static godot::StringName setting_behind_of(const godot::Object *object, const godot::StringName &property);
	static godot::TypedArray<godot::Dictionary> twin_settings(const godot::Ref<godot::Script> &script);
	static godot::TypedArray<godot::Dictionary> twin_settings_of(const godot::Object *object);
	static bool holds_any_type(const godot::Ref<godot::Script> &script, const godot::String &setting);
	static void show_as_any_type(godot::Dictionary property);
	static void hide_from_panels(godot::Dictionary property);
	/// Those of the settings that hold something and that the inspector shows.
	static godot::TypedArray<godot::StringName> shown_settings(
			const godot::Object *p_object, const godot::Array &settings);

	// ---- 2D ----

	static godot::Dictionary starts_in_2d();
	static void suit_settings_2d(godot::Object *p_object);
	/// Whether the machine open in the editor is a 2D one: -1 unknown, 0 no, 1 yes.
	static void set_shown_on_2d(int state);
	static int get_shown_on_2d();
	static bool shown_on_2d_known() { return get_shown_on_2d() != -1; }
	static bool shown_on_2d(const godot::Object *object);

	// ---- The summary line; see design/summary.cpp ----

	static godot::String shown_line(godot::Object *object);
	static bool has_a_hole(const godot::String &line);
	static godot::String summary_with_variables(godot::Object *object, const godot::String &said);
	static godot::Dictionary variables_behind(const godot::Object *object);
	static godot::Array _line_marked(godot::Object *object, const godot::StringName &setting, int number);
	static godot::Array _yes_or_no_that_changed(
			const godot::String &said, const godot::String &marked, const godot::String &name);
	static godot::PackedInt64Array _choices_of(const godot::Object *object, const godot::StringName &setting);
	static godot::String _marker_named(const godot::String &line, int number, const godot::String &name);
	static bool _has_setting(const godot::Object *object, const godot::StringName &setting);
	static godot::Variant _marker_for(const godot::Variant &like, int number);
	static godot::String _swap_the_part_that_changed(
			const godot::String &said, const godot::String &marked, const godot::String &name);
	static godot::Array _part_that_changed(
			const godot::String &said, const godot::String &marked, const godot::String &name);

protected:
	static void _bind_methods();
	bool _get(const godot::StringName &p_name, godot::Variant &r_value) const;
	bool _set(const godot::StringName &p_name, const godot::Variant &p_value);
	void _get_property_list(godot::List<godot::PropertyInfo> *p_list) const;
	void _validate_property(godot::PropertyInfo &p_property) const;
	bool _property_can_revert(const godot::StringName &p_name) const;
	bool _property_get_revert(const godot::StringName &p_name, godot::Variant &r_value) const;
	godot::String _to_string() const;

	/// What the kind states about itself, and its class; SC_KIND answers both.
	virtual const SCActionAnswers &_answers() const;
	virtual const godot::StringName &_kind_class() const { return get_class_static(); }
	bool holds(SCWhen p_when) const;
	/// What a kind does that has no such method of its own; see kinds/kind.h.
	void set_starting_values() {}

private:
	godot::TypedArray<godot::StringName> used_variables;
	bool knows_used_variables = false;
	/// A run mode that was loaded before the script that it is for; -1 for none.
	int saved_run_mode = -1;
	SCFollowedVariables followed_variables;

	SCNativeAction *compiled() const;
	void restore_saved_run_mode();
	static void bind_questions();
	static void bind_script_methods();
	static void bind_statics();
};

VARIANT_ENUM_CAST(SCMachineAction::RunMode);

// ---- For actions and conditions of every origin ----

/// Whether the action's run mode is "every frame", for kinds and for scripts that declare the same setting.
bool runs_every_frame(godot::Object *p_action);

/// Whether some setting of the action or condition is read from a variable.
bool reads_variables(godot::Object *p_object);
/// Reads those settings again. Templates are shared, so another machine's values may stand in them by now.
void refresh_settings(SCMachineBase *p_machine, godot::Object *p_object);
