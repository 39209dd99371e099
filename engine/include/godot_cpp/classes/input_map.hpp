// The actions of a game and the keys, buttons and sticks that they are bound to.
#pragma once

#include <godot_cpp/classes/ref.hpp>

#include <vector>

namespace engine {
struct ActionAnswer;
}

namespace godot {

class InputEvent;

class InputMap : public Object {
	GDCLASS(InputMap, Object)

	friend class Input;
	friend class InputEvent;

	struct Action {
		StringName name;
		double dead_zone;
		std::vector<Ref<InputEvent>> events;
	};
	std::vector<Action> actions;

	const Action *find(const StringName &p_action) const;
	Action *find_or_complain(const StringName &p_action);
	/// The place of the event among the action's bindings, or -1; fills in what it means for the action.
	int find_binding(
			const InputEvent *p_event, const Action &p_action, bool p_exact, engine::ActionAnswer &r_answer) const;
	int find_binding(
			const InputEvent *p_event, const StringName &p_action, bool p_exact, engine::ActionAnswer &r_answer) const;

public:
	static InputMap *get_singleton();

	bool has_action(const StringName &p_action) const;
	TypedArray<StringName> get_actions();
	void add_action(const StringName &p_action, float p_deadzone = 0.2);
	void erase_action(const StringName &p_action);
	void action_set_deadzone(const StringName &p_action, float p_deadzone);
	float action_get_deadzone(const StringName &p_action);
	void action_add_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	bool action_has_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	void action_erase_event(const StringName &p_action, const Ref<InputEvent> &p_event);
	void action_erase_events(const StringName &p_action);
	TypedArray<InputEvent> action_get_events(const StringName &p_action);
	bool event_is_action(const Ref<InputEvent> &p_event, const StringName &p_action, bool p_exact_match = false) const;
	void load_from_project_settings();

protected:
	static void _bind_methods();
};

} // namespace godot
