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
#include "common/thresholds.h"
#include "design/answers.h"
#include "design/followed_variables.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/variant/typed_array.hpp>

using namespace godot;

class SCMachineBase;
struct SCNativeAction;

/// An input whose next press an action answers, and the event that it sends then.
struct SCAwaitedPress {
	StringName input, event;
};

class SCMachineAction : public Resource {
	GDCLASS(SCMachineAction, Resource)

public:
	enum RunMode { ONCE = 0, EVERY_FRAME = 1 };
	using When = SCWhen;

	/// Any int may stand here, not only a RunMode.
	int run_mode = ONCE;
	double update_interval = 0.0;
	bool wait_for_previous = false;
	bool disabled = false;
	String display_name;
	/// Setting to the variable that it is read from. Typed so by the source: every kind includes this header, and the
	/// typed dictionary's takes seconds to compile.
	Dictionary from_variables;
	/// What stood in those settings before they were first read.
	Dictionary _typed_in;

	SCMachineAction();

	void set_run_mode(int mode) { run_mode = mode; }
	int get_run_mode() const { return run_mode; }
	void set_update_interval(double seconds) { update_interval = seconds; }
	double get_update_interval() const { return update_interval; }
	void set_wait_for_previous(bool wait) { wait_for_previous = wait; }
	bool get_wait_for_previous() const { return wait_for_previous; }
	void set_disabled(bool p_disabled) { disabled = p_disabled; }
	bool get_disabled() const { return disabled; }
	void set_display_name(const String &name) { display_name = name; }
	String get_display_name() const { return display_name; }
	void set_from_variables(const Dictionary &named);
	Dictionary get_from_variables() const { return from_variables; }
	Dictionary get_typed_in() const { return _typed_in; }

	// ---- The class's own answers ----

	virtual void _enter(SCMachineBase *m, int index);
	virtual void _update(SCMachineBase *m, int index, double delta);
	virtual void _exit(SCMachineBase *m, int index);
	virtual String _summary() const;
	virtual bool _wants_physics() const;
	virtual bool _uses_run_mode() const;
	virtual bool _finishes_as_it_starts() const;
	virtual bool _works_after_finishing() const;
	virtual bool _needs_every_tick() const;
	/// For an action that never finishes: how to move on all the same. Nothing for one that does.
	virtual String _holds_its_state() const;
	virtual bool _repeats() const;
	virtual PackedStringArray _variables_to_watch() const;
	virtual PackedStringArray _variables_read() const;
	virtual PackedStringArray _variables_written() const;
	virtual PackedStringArray _events_sent() const;
	/// Settings whose emptiness is no gap in the summary.
	virtual TypedArray<StringName> _optional_names() const;
	virtual void _suit_2d();
	virtual void _read_variables(SCMachineBase *m);
	/// A few values to show beside the running action.
	virtual String _live_words(SCMachineBase *m) const;
	virtual bool _has_enter() const;
	virtual bool _has_update() const;
	virtual bool _has_exit() const;
	/// What it changes that is no part of the scene, if anything; see design/answers.h.
	virtual const char *_outside_part() const { return _answers().outside_part; }
	/// Whether that is so again when it is done again, unlike what is switched over.
	virtual bool _is_outside_of_scene() const { return *_outside_part() != 0; }
	/// Nobody comes back into the midst of it; see there, too.
	virtual bool _is_passed_over() const { return _answers().passed_over; }
	/// Its machine has to know where it comes back to from there.
	virtual bool _saves_the_scene() const { return false; }
	/// The same: the game may go to another scene for it.
	virtual bool _loads_the_scene() const { return false; }
	/// Whether DIED, as it sends that, is said of somebody else than the machine's own character.
	virtual bool _tells_of_anothers_death(SCMachineBase *) const { return false; }
	/// It waits for presses that count only together, such as a double tap.
	virtual bool _counts_presses() const { return false; }
	/// Empty when it waits for none.
	virtual SCAwaitedPress _awaited_press() const { return {}; }

	// ---- The questions, which a script may answer ----

	void enter(SCMachineBase *m, int index);
	void update(SCMachineBase *m, int index, double delta);
	void exit(SCMachineBase *m, int index);
	String summary() const;
	bool wants_physics() const;
	bool uses_run_mode() const;
	bool finishes_as_it_starts() const;
	bool works_after_finishing() const;
	bool needs_every_tick() const;
	String holds_its_state() const;
	bool repeats() const;
	PackedStringArray variables_to_watch() const;
	PackedStringArray variables_read() const;
	PackedStringArray variables_written() const;
	PackedStringArray events_sent() const;
	TypedArray<StringName> optional_names() const;
	void suit_2d();
	void read_variables(SCMachineBase *m);
	String live_words(SCMachineBase *m) const;
	bool has_enter() const;
	bool has_update() const;
	bool has_exit() const;
	/// What its kind states about itself.
	const SCActionAnswers &answers() const { return _answers(); }

	bool is_typed_in(const StringName &setting) const;
	/// The line that the editor shows: the summary, with the variables that it depends on.
	String shown_summary() const;
	/// Worked out once for each action.
	TypedArray<StringName> variables_used();
	/// The inspector's rules for a property given as a Dictionary.
	void validate_setting(const Dictionary &property) const;

	// ---- For kinds and scripts: nodes and values ----

	static String doc_of(const StringName &class_name, const StringName &setting);
	/// The script of an action or condition, else its class name.
	static Variant kind_of(const Object *object);
	/// The global name of its script, else its class name.
	static String kind_name(const Object *object);
	static double pixels_per_metre() { return PIXELS_PER_METRE; }
	static String no_place_words(const Node *p_node, const String &setting);
	static bool is_list(const Variant &value);
	static PackedStringArray names_held_in(const Object *p_object, const Array &settings);
	/// The node that a setting stands for; an empty path is the machine's target.
	static Node *node_of(SCMachineBase *p_machine, const NodePath &path);
	static Variant position_of(const Node *p_node) { return node_position(p_node); }
	static Vector3 as_vector3(const Variant &p_value) { return to_vector3(p_value); }
	static Vector2 as_vector2(const Variant &p_value) { return to_vector2(p_value); }
	/// The names in the placeholders of a line, but for {target}.
	static PackedStringArray names_in(const String &words);
	static String property_in_line(const StringName &property);

	// ---- Settings read from variables ----

	static void read_variables_into(
			Object *p_object, const Dictionary &named, Dictionary typed_in, SCMachineBase *p_machine);
	static bool can_fit(const Variant &typed_in, const Variant &held);
	static Variant fitted_to(const Variant &typed_in, const Variant &held);
	static void _say_it_cannot_fit(const Object *p_object, const StringName &setting, const StringName &variable,
			const Variant &held, const Variant &typed_in, SCMachineBase *p_machine);
	static double number_of(SCMachineBase *p_machine, double literal, const StringName &variable);
	static Variant value_of(SCMachineBase *p_machine, const Variant &literal, const StringName &variable);
	static void _no_such_variable(SCMachineBase *p_machine, const StringName &variable);
	static Variant keep_whole(SCMachineBase *p_machine, const StringName &variable, double answer);
	static Ref<Resource> item_in(SCMachineBase *p_machine, const StringName &variable);
	static NodePath path_to(SCMachineBase *m, const Variant &held);
	/// What a node setting gets when its variable holds no node.
	static NodePath no_node();
	/// The settings that name variables read, variables written, events, and lists of events.
	static Array naming_settings(const Object *p_object);

	// ---- Words ----

	/// Warns once: complain(m, index, "Limit is %d. Set it to 1 or more.", limit) says "Raycast All on Door: " before it.
	/// Words that begin with a space go on from the machine's name.
	template <typename... Args>
	void complain(SCMachineBase *m, int index, const String &words, const Args &...args) const {
		_complain(m, index, vformat(words, args...));
	}
	static String name_in_line(const NodePath &path, const String &otherwise = "Self");
	static String kind_in_words(const Variant &value);
	static String text_of(const Variant &value);
	static String said(const Variant &value);
	static String number(double value);
	static String shown_as(const Variant &value, const String &how);
	static String fill_in(const String &line, SCMachineBase *m, Node *target, const Dictionary &also = Dictionary());
	static String not_picked();

	// ---- The inspector ----

	static bool is_plumbing(const StringName &property);
	static PackedStringArray the_machines_own();
	static bool _is_a_base(const Ref<Script> &p_script);
	static int _starting_run_mode(const Variant &kind);
	static TypedArray<StringName> can_be_read_from_a_variable(const Ref<Script> &script);
	static TypedArray<StringName> can_be_read_from_a_variable_of(const Object *object);
	static StringName setting_behind(const Ref<Script> &script, const StringName &property);
	static StringName setting_behind_of(const Object *object, const StringName &property);
	static TypedArray<Dictionary> twin_settings(const Ref<Script> &script);
	static TypedArray<Dictionary> twin_settings_of(const Object *object);
	static bool holds_any_type(const Ref<Script> &script, const String &setting);
	static void show_as_any_type(Dictionary property);
	static void hide_from_panels(Dictionary property);
	/// Those of the settings that hold something and that the inspector shows.
	static TypedArray<StringName> shown_settings(const Object *p_object, const Array &settings);

	// ---- 2D ----

	static Dictionary starts_in_2d();
	static void suit_settings_2d(Object *p_object);
	/// Whether the machine open in the editor is a 2D one: -1 unknown, 0 no, 1 yes.
	static void set_shown_on_2d(int state);
	static int get_shown_on_2d();
	static bool shown_on_2d_known() { return get_shown_on_2d() != -1; }
	static bool shown_on_2d(const Object *object);

	// ---- The summary line; see design/summary.cpp ----

	static String shown_line(Object *object);
	static bool has_a_hole(const String &line);
	static String summary_with_variables(Object *object, const String &said);
	static Dictionary variables_behind(const Object *object);
	static Array _line_marked(Object *object, const StringName &setting, int number);
	static Array _yes_or_no_that_changed(const String &said, const String &marked, const String &name);
	static PackedInt64Array _choices_of(const Object *object, const StringName &setting);
	static String _marker_named(const String &line, int number, const String &name);
	static bool _has_setting(const Object *object, const StringName &setting);
	static Variant _marker_for(const Variant &like, int number);
	static String _swap_the_part_that_changed(const String &said, const String &marked, const String &name);
	static Array _part_that_changed(const String &said, const String &marked, const String &name);

protected:
	static void _bind_methods();
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void _validate_property(PropertyInfo &p_property) const;
	bool _property_can_revert(const StringName &p_name) const;
	bool _property_get_revert(const StringName &p_name, Variant &r_value) const;
	String _to_string() const;

	/// What the kind states about itself, and its class; SC_KIND answers both.
	virtual const SCActionAnswers &_answers() const;
	virtual const StringName &_kind_class() const { return get_class_static(); }
	bool holds(SCWhen p_when) const;
	/// What a kind does that has no such method of its own; see kinds/kind.h.
	void set_starting_values() {}

private:
	void _complain(SCMachineBase *m, int index, const String &said) const;
	TypedArray<StringName> used_variables;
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

/// "Set Text", for the action's class or its script's global name.
String title_of(const Object *p_object);

/// Whether the action's run mode is "every frame", for kinds and for scripts that declare the same setting.
bool runs_every_frame(Object *p_action);

/// Whether some setting of the action or condition is read from a variable.
bool reads_variables(Object *p_object);
/// Reads those settings again. Templates are shared, so another machine's values may stand in them by now.
void refresh_settings(SCMachineBase *p_machine, Object *p_object);
/// A warning of the action or condition, in which a variable that holds something else than a node isn't called empty.
String with_what_is_held(const String &p_warning, const Object *p_object, SCMachineBase *p_machine);
