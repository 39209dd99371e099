// The kinds for drop-down lists and buttons: Option Button, Toggle Button and Set Disabled.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/variant/typed_array.hpp>

// Fills, clears, reads or sets a drop-down list.
class SCOptionButtonAction : public SCMachineAction {
	SC_KIND(SCOptionButtonAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { ADD_ITEMS, CLEAR, GET_SELECTED, SELECT };
	/// What _warn_option has words for.
	enum Problem : int { NO_NODE, NO_LIST, NO_ITEMS, NO_STORE, NO_SUCH_ITEM, DOES_NOT_FIT };

	NodePath node_path;
	Mode mode = ADD_ITEMS;
	TypedArray<String> items;
	bool clear_first = true;
	int64_t selected = 0;
	StringName store_in;
	StringName store_text_in;
	StringName item_selected_event;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_option(SCMachineBase *m, int index, int which, Node *list, const StringName &variable,
			const Variant &now, const Variant &value);

private:
	String first_items() const;
};

// Reads or sets a button that stays on or off.
class SCToggleButtonAction : public SCMachineAction {
	SC_KIND(SCToggleButtonAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { GET, SET, TOGGLE };
	/// What _warn_toggle has words for.
	enum Problem : int { NO_NODE, NO_BUTTON, SPRINGS_BACK, NO_STORE, NOT_FOR_BOOLS };

	NodePath node_path;
	Mode mode = GET;
	bool button_pressed = true;
	StringName store_in;
	StringName toggled_on_event;
	StringName toggled_off_event;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_toggle(SCMachineBase *m, int index, int which, Node *node, const Variant &now);
};

// Greys a button out, or makes it pressable again.
class SCSetDisabledAction : public SCMachineAction {
	SC_KIND(SCSetDisabledAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_disabled has words for.
	enum Problem : int { NO_NODE, NO_BUTTON, NOT_FOR_BOOLS };

	NodePath node_path;
	bool button_disabled = true;
	StringName store_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	bool _needs_every_tick() const override { return is_typed_in("button_disabled"); }
	PackedStringArray _variables_to_watch() const override;
	void _warn_disabled(SCMachineBase *m, int index, int which, Node *node, const Variant &now);
};
