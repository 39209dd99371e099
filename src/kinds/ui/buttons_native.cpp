// What Option Button, Toggle Button and Set Disabled do while a machine runs.
//
// What they change on a control themselves makes it send no signal: only the player's own changes count as news.
#include "kinds/ui/buttons.h"
#include "kinds/ui/followed_control.h"

#include <godot_cpp/classes/button_group.hpp>
#include <godot_cpp/classes/option_button.hpp>

namespace {

// ---- Option Button ----

struct OptionList final : SCFollowingAction<OptionButton> {
	using K = SCOptionButtonAction;

	const StringName &signal() const override { return SC_NAME("item_selected"); }
	void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) const override {
		action->call(SC_NAME("_warn_option"), machine, index, which, node, StringName(), Variant(), Variant());
	}

	bool set_up(SCMachineBase *machine, Object *action, int index, OptionButton *list) const override {
		const PackedStringArray wanted = filled_in({SC_SETTING(action, store_in), SC_SETTING(action, store_text_in),
				SC_SETTING(action, item_selected_event)});
		const int64_t mode = SC_SETTING(action, mode);
		if (mode == K::ADD_ITEMS) {
			add_items(machine, action, index, list);
		} else if (mode == K::CLEAR) {
			list->clear();
		} else if (mode == K::GET_SELECTED && wanted.is_empty()) {
			warn(machine, action, index, K::NO_STORE, list);
		} else if (mode == K::SELECT) {
			const int64_t selected = SC_SETTING(action, selected);
			if (selected >= -1 && selected < list->get_item_count()) {
				list->select((int32_t)selected);
			} else {
				warn(machine, action, index, K::NO_SUCH_ITEM, list);
			}
		}
		return !wanted.is_empty();
	}

	Variant shown_by(const OptionButton *list) const override { return list->get_selected(); }
	StringName event_for(Object *action, const Variant &shown) const override {
		return SC_SETTING(action, item_selected_event);
	}

	void keep(SCMachineBase *machine, Object *action, int index, const OptionButton *list,
			const Variant &shown) const override {
		if (!list) {
			return;
		}
		const StringName store_in = SC_SETTING(action, store_in), store_text_in = SC_SETTING(action, store_text_in);
		const int64_t picked = shown;
		const bool is_item = picked >= 0 && picked < list->get_item_count();
		const String words = is_item ? list->get_item_text((int32_t)picked) : String();
		const uint64_t machine_id = machine->get_instance_id();
		put(machine, action, index, store_in, picked);
		// Whoever watches the variable may have freed the machine.
		if (ObjectDB::get_instance(machine_id)) {
			put(machine, action, index, store_text_in, words);
		}
	}

private:
	void add_items(SCMachineBase *machine, Object *action, int index, OptionButton *list) const {
		if ((bool)SC_SETTING(action, clear_first)) {
			list->clear();
		}
		const Array items = SC_SETTING(action, items);
		if (items.is_empty()) {
			warn(machine, action, index, K::NO_ITEMS, list);
		}
		for (const Variant &item : items) {
			list->add_item(item.stringify());
		}
	}

	static void put(
			SCMachineBase *machine, Object *action, int index, const StringName &variable, const Variant &value) {
		if (variable.is_empty()) {
			return;
		}
		store_fitted(machine, variable, value, [&](const Variant &now) {
			action->call(
					SC_NAME("_warn_option"), machine, index, (int)K::DOES_NOT_FIT, Variant(), variable, now, value);
		});
	}
};

// ---- Toggle Button ----

struct ToggleButton final : SCFollowingAction<BaseButton> {
	using K = SCToggleButtonAction;

	const StringName &signal() const override { return SC_NAME("toggled"); }
	void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) const override {
		action->call(SC_NAME("_warn_toggle"), machine, index, which, node, Variant());
	}

	bool set_up(SCMachineBase *machine, Object *action, int index, BaseButton *button) const override {
		if (!button->is_toggle_mode()) {
			warn(machine, action, index, K::SPRINGS_BACK, button);
			return false;
		}
		const PackedStringArray wanted = filled_in({SC_SETTING(action, store_in), SC_SETTING(action, toggled_on_event),
				SC_SETTING(action, toggled_off_event)});
		const int64_t mode = SC_SETTING(action, mode);
		if (mode == K::SET) {
			press(button, SC_SETTING(action, button_pressed));
		} else if (mode == K::TOGGLE) {
			press(button, !button->is_pressed());
		} else if (mode == K::GET && wanted.is_empty()) {
			warn(machine, action, index, K::NO_STORE, button);
		}
		return !wanted.is_empty();
	}

	Variant shown_by(const BaseButton *button) const override { return button->is_pressed(); }
	StringName event_for(Object *action, const Variant &shown) const override {
		return (bool)shown ? SC_SETTING(action, toggled_on_event) : SC_SETTING(action, toggled_off_event);
	}

	void keep(SCMachineBase *machine, Object *action, int index, const BaseButton *button,
			const Variant &shown) const override {
		store_fitted(machine, SC_SETTING(action, store_in), shown, [&](const Variant &now) {
			action->call(SC_NAME("_warn_toggle"), machine, index, (int)K::NOT_FOR_BOOLS, Variant(), now);
		});
	}

private:
	/// Of a group one is on at most. The engine sees to that only with a signal.
	static void press(BaseButton *button, bool is_on) {
		button->set_pressed_no_signal(is_on);
		const Ref<ButtonGroup> group = button->get_button_group();
		if (!is_on || group.is_null()) {
			return;
		}
		for (const Variant &each : Array(group->get_buttons())) {
			if (BaseButton *other = Object::cast_to<BaseButton>(live_object(each)); other && other != button) {
				other->set_pressed_no_signal(false);
			}
		}
	}
};

// ---- Set Disabled ----

struct SetDisabled final : SCRepeatingAction {
	using K = SCSetDisabledAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which, Node *node, const Variant &now = Variant()) {
			warn_action_once(machine, action, index, SC_NAME("_warn_disabled"), which, node, now);
		};
		BaseButton *button = node_of_class<BaseButton>(machine, SC_SETTING(action, node_path),
				[&](Node *other) { warn(other ? K::NO_BUTTON : K::NO_NODE, other); });
		if (!button) {
			return;
		}
		button->set_disabled(SC_SETTING(action, button_disabled));
		store_fitted(machine, SC_SETTING(action, store_in), button->is_disabled(),
				[&](const Variant &now) { warn(K::NOT_FOR_BOOLS, button, now); });
	}
};

} // namespace

SC_NATIVES(buttons) {
	register_native_action<OptionList>("option_button");
	register_native_action<ToggleButton>("toggle_button");
	register_native_action<SetDisabled>("set_disabled");
}
