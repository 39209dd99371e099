// The actions of a game. The engine's own actions for menus are there from the start.
#include <godot_cpp/classes/input_map.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps the game's named actions in one vector, each with a dead zone and the input events bound
// to it, and tells whether an incoming event belongs to an action. Loading puts in the built-in
// menu actions first and then lets the project settings replace or extend them. Lookups by name
// hand out pointers into that vector, so such a pointer is good only until an action is added or
// erased. Matching walks an action's events in order and takes the first that answers.
ENGINE_SINGLETON(InputMap)

namespace godot {

namespace {

// One row of the built-in table. A row that stops early keeps the INVALID defaults, which
// load_from_project_settings reads as no button or no axis to bind.
struct MenuAction {
	const char *name;
	std::vector<Key> keys;
	JoyButton button = JOY_BUTTON_INVALID;
	JoyAxis axis = JOY_AXIS_INVALID;
	float push = 0.0f;
};

// The table is built on the first call and shared after that. In the stick rows the last number is
// the direction: ui_left is bound to the left stick's X axis at -1, ui_right to the same axis at
// 1.
const std::vector<MenuAction> &menu_actions() {
	static const std::vector<MenuAction> actions = {
			{"ui_accept", {KEY_ENTER, KEY_KP_ENTER, KEY_SPACE}, JOY_BUTTON_A},
			{"ui_select", {KEY_SPACE}, JOY_BUTTON_Y},
			{"ui_cancel", {KEY_ESCAPE}, JOY_BUTTON_B},
			{"ui_focus_next", {KEY_TAB}},
			{"ui_focus_prev", {}},
			{"ui_left", {KEY_LEFT}, JOY_BUTTON_DPAD_LEFT, JOY_AXIS_LEFT_X, -1.0f},
			{"ui_right", {KEY_RIGHT}, JOY_BUTTON_DPAD_RIGHT, JOY_AXIS_LEFT_X, 1.0f},
			{"ui_up", {KEY_UP}, JOY_BUTTON_DPAD_UP, JOY_AXIS_LEFT_Y, -1.0f},
			{"ui_down", {KEY_DOWN}, JOY_BUTTON_DPAD_DOWN, JOY_AXIS_LEFT_Y, 1.0f},
			{"ui_page_up", {KEY_PAGEUP}},
			{"ui_page_down", {KEY_PAGEDOWN}},
			{"ui_home", {KEY_HOME}},
			{"ui_end", {KEY_END}},
	};
	return actions;
}

} // namespace

const InputMap::Action *InputMap::find(const StringName &p_action) const {
	const auto found = std::find_if(
			actions.begin(), actions.end(), [&](const Action &p_listed) { return p_listed.name == p_action; });
	return found == actions.end() ? nullptr : &*found;
}

// The same search for callers that need the action to exist: a miss is reported and gives nullptr,
// which they still have to check. The cast only gives back the write access that this non-const
// method has anyway.
InputMap::Action *InputMap::find_or_complain(const StringName &p_action) {
	const Action *action = find(p_action);
	ERR_FAIL_NULL_V_MSG(action, nullptr, vformat("The InputMap action \"%s\" doesn't exist.", p_action));
	return const_cast<Action *>(action);
}

// Returns the place of the first binding that answers the event, or -1. A binding for device -1
// takes events from each device, while one for device 0 skips an event from device 2. The -1 is a
// wildcard only on the binding's side.
int InputMap::find_binding(
		const InputEvent *p_event, const Action &p_action, bool p_exact, engine::ActionAnswer &r_answer) const {
	constexpr int ANY_DEVICE = -1;
	for (size_t i = 0; i < p_action.events.size(); i++) {
		const InputEvent *binding = p_action.events[i].ptr();
		const bool device_fits = binding->get_device() == ANY_DEVICE || binding->get_device() == p_event->get_device();
		if (device_fits && binding->answers(p_event, p_exact, p_action.dead_zone, r_answer)) {
			return (int)i;
		}
	}
	return -1;
}

// An unknown name is reported and gives -1. For an action event the 0 returned means only that the
// names agree, even on a release; it isn't a place in the action's events, which may be empty.
int InputMap::find_binding(
		const InputEvent *p_event, const StringName &p_action, bool p_exact, engine::ActionAnswer &r_answer) const {
	const Action *action = const_cast<InputMap *>(this)->find_or_complain(p_action);
	if (!action) {
		return -1;
	}
	// An action event names its action and needs no binding.
	if (p_event->is_class("InputEventAction")) {
		const bool same = p_event->get("action") == Variant(p_action);
		r_answer.pressed = same && p_event->is_pressed();
		r_answer.strength = r_answer.raw_strength = r_answer.pressed ? (double)p_event->get("strength") : 0.0;
		return same ? 0 : -1;
	}
	return find_binding(p_event, *action, p_exact, r_answer);
}

bool InputMap::has_action(const StringName &p_action) const { return find(p_action); }

TypedArray<StringName> InputMap::get_actions() {
	TypedArray<StringName> names;
	for (const Action &action : actions) {
		names.push_back(action.name);
	}
	return names;
}

// Names stay unique: a second add is refused and leaves the first action's dead zone and events
// alone.
void InputMap::add_action(const StringName &p_action, float p_deadzone) {
	ERR_FAIL_COND_MSG(has_action(p_action), vformat("InputMap already has action \"%s\".", p_action));
	actions.push_back({p_action, p_deadzone, {}});
}

void InputMap::erase_action(const StringName &p_action) {
	if (const Action *action = find_or_complain(p_action)) {
		// The pointer's distance from the start of the vector is the action's index.
		actions.erase(actions.begin() + (action - actions.data()));
	}
}

void InputMap::action_set_deadzone(const StringName &p_action, float p_deadzone) {
	if (Action *action = find_or_complain(p_action)) {
		action->dead_zone = p_deadzone;
	}
}

float InputMap::action_get_deadzone(const StringName &p_action) {
	const Action *action = find_or_complain(p_action);
	return action ? action->dead_zone : 0.0;
}

void InputMap::action_add_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	ERR_FAIL_COND_MSG(p_event.is_null(), "It's not a reference to a valid InputEvent object.");
	Action *action = find_or_complain(p_action);
	// An event that is already bound is dropped without an error. The lookup inside
	// action_has_event doesn't change the vector, so the pointer still holds.
	if (action && !action_has_event(p_action, p_event)) {
		action->events.push_back(p_event);
	}
}

// The test for duplicates and for erasing: the same object, or a matching event for the same
// device, so one key can be bound for device 0 and again for device 1. The lambda refers to the
// caller's event, which must not be null and must outlive it.
static auto same_event(const Ref<InputEvent> &p_event) {
	return [&](const Ref<InputEvent> &p_listed) {
		return p_listed == p_event || (p_listed->get_device() == p_event->get_device() && p_listed->is_match(p_event));
	};
}

bool InputMap::action_has_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	const Action *action = find_or_complain(p_action);
	return action && p_event.is_valid() &&
			std::any_of(action->events.begin(), action->events.end(), same_event(p_event));
}

void InputMap::action_erase_event(const StringName &p_action, const Ref<InputEvent> &p_event) {
	Action *action = find_or_complain(p_action);
	if (action && p_event.is_valid()) {
		std::erase_if(action->events, same_event(p_event));
	}
}

void InputMap::action_erase_events(const StringName &p_action) {
	if (Action *action = find_or_complain(p_action)) {
		action->events.clear();
	}
}

// The array is new but holds the same event objects as the action, so changing an event in it
// changes the binding.
TypedArray<InputEvent> InputMap::action_get_events(const StringName &p_action) {
	TypedArray<InputEvent> events;
	if (const Action *action = find_or_complain(p_action)) {
		for (const Ref<InputEvent> &event : action->events) {
			events.push_back(event);
		}
	}
	return events;
}

bool InputMap::event_is_action(const Ref<InputEvent> &p_event, const StringName &p_action, bool p_exact_match) const {
	return p_event.is_valid() && p_event->is_action(p_action, p_exact_match);
}

// Starts from an empty vector, so a repeated call adds nothing twice, but it also drops actions
// that were added by add_action.
void InputMap::load_from_project_settings() {
	actions.clear();
	for (const MenuAction &menu : menu_actions()) {
		Action action = {menu.name, 0.5, {}};
		for (const Key key : menu.keys) {
			Ref<InputEventKey> event;
			event.instantiate();
			event->set_keycode(key);
			event->set_device(-1);
			action.events.push_back(event);
		}
		if (menu.button != JOY_BUTTON_INVALID) {
			Ref<InputEventJoypadButton> event;
			event.instantiate();
			event->set_button_index(menu.button);
			event->set_device(-1);
			action.events.push_back(event);
		}
		if (menu.axis != JOY_AXIS_INVALID) {
			Ref<InputEventJoypadMotion> event;
			event.instantiate();
			event->set_axis(menu.axis);
			event->set_axis_value(menu.push);
			event->set_device(-1);
			action.events.push_back(event);
		}
		actions.push_back(action);
	}

	ProjectSettings *settings = ProjectSettings::get_singleton();
	const TypedArray<Dictionary> properties = settings->get_property_list();
	for (const Variant &entry : properties) {
		const String setting = Dictionary(entry)["name"];
		if (!setting.begins_with("input/")) {
			continue;
		}
		const Dictionary described = settings->get_setting(setting);
		const StringName name = setting.trim_prefix("input/");
		// A project's action replaces the built-in one of that name as a whole: an input/ui_accept
		// that lists one key loses the other keys and the joypad button. Erasing comes first
		// because add_action refuses a name in use.
		if (has_action(name)) {
			erase_action(name);
		}
		add_action(name, described.get("deadzone", 0.2));
		const Array events = described.get("events", Array());
		for (const Variant &event : events) {
			action_add_event(name, Ref<InputEvent>(event));
		}
	}
}

void InputMap::_bind_methods() {
	ClassDB::bind_method(D_METHOD("has_action", "action"), &InputMap::has_action);
	ClassDB::bind_method(D_METHOD("get_actions"), &InputMap::get_actions);
	ClassDB::bind_method(D_METHOD("add_action", "action", "deadzone"), &InputMap::add_action, DEFVAL(0.2));
	ClassDB::bind_method(D_METHOD("erase_action", "action"), &InputMap::erase_action);
	ClassDB::bind_method(D_METHOD("action_set_deadzone", "action", "deadzone"), &InputMap::action_set_deadzone);
	ClassDB::bind_method(D_METHOD("action_get_deadzone", "action"), &InputMap::action_get_deadzone);
	ClassDB::bind_method(D_METHOD("action_add_event", "action", "event"), &InputMap::action_add_event);
	ClassDB::bind_method(D_METHOD("action_has_event", "action", "event"), &InputMap::action_has_event);
	ClassDB::bind_method(D_METHOD("action_erase_event", "action", "event"), &InputMap::action_erase_event);
	ClassDB::bind_method(D_METHOD("action_erase_events", "action"), &InputMap::action_erase_events);
	ClassDB::bind_method(D_METHOD("action_get_events", "action"), &InputMap::action_get_events);
	ClassDB::bind_method(
			D_METHOD("event_is_action", "event", "action", "exact_match"), &InputMap::event_is_action, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("load_from_project_settings"), &InputMap::load_from_project_settings);
	ADD_SIGNAL(MethodInfo("project_settings_loaded"));
}

} // namespace godot
