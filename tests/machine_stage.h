// The stage with a machine on it: one state with some actions, played on a node, and everything that it sends.
#pragma once

#include "stage.h"

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <map>

namespace stage {

/// A callable that does what the test wants and answers with it.
class Doing final : public CallableCustom {
public:
	using Work = std::function<Variant(const Variant **, int)>;

	explicit Doing(const Work &p_work) : work(p_work) {}
	uint32_t hash() const override { return (uint32_t)(uintptr_t)this; }
	String get_as_text() const override { return "Doing"; }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *p_a, const CallableCustom *p_b) { return p_a == p_b; };
	}
	CompareLessFunc get_compare_less_func() const override {
		return [](const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; };
	}
	bool is_valid() const override { return true; }
	ObjectID get_object() const override { return ObjectID(); }
	void call(
			const Variant **p_arguments, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		r_error.error = GDEXTENSION_CALL_OK;
		r_result = work(p_arguments, p_count);
	}

private:
	const Work work;
};

inline Callable doing(const std::function<void()> &p_work) {
	return Callable(memnew(Doing([p_work](const Variant **, int) {
		p_work();
		return Variant();
	})));
}
inline Callable answering(const Doing::Work &p_work) { return Callable(memnew(Doing(p_work))); }

class MachineStage : public Stage {
protected:
	using Settings = std::vector<std::pair<const char *, Variant>>;
	using Words = std::vector<std::string>;

	/// A run mode.
	static constexpr int EVERY_FRAME = 1;

	/// The machine that play() started last.
	Node *machine = nullptr;

	/// What a script hands over when it declared the list as a constant: it can only be read.
	static Array constant(const Array &p_items, int64_t p_type = Variant::NIL) {
		Array list(p_items, p_type, StringName(), Variant());
		list.make_read_only();
		return list;
	}
	/// A resource of the class with these settings. Lists are constants, but for those of actions, states and other
	/// resources: each test sees that the kinds bear it.
	static Ref<Resource> make(const char *p_class, const Settings &p_settings = {}) {
		const Ref<Resource> made = ClassDB::instantiate(p_class);
		EXPECT_TRUE(made.is_valid()) << p_class;
		for (const auto &[name, value] : p_settings) {
			const int64_t item_type = Array(made->get(name)).get_typed_builtin();
			const bool is_constant = value.get_type() == Variant::ARRAY && item_type != Variant::OBJECT;
			made->set(name, is_constant ? Variant(constant(value, item_type)) : value);
		}
		return made;
	}

	static Ref<Resource> state(const char *p_name, const Array &p_actions, const Array &p_transitions = Array()) {
		return make("SCMachineState", {{"state_name", p_name}, {"actions", p_actions}, {"transitions", p_transitions}});
	}
	static Ref<Resource> transition(const char *p_event, const char *p_to_state) {
		return make("SCMachineTransition", {{"event", p_event}, {"to_state", p_to_state}});
	}

	static Ref<Resource> variable(const char *p_name, const Variant &p_value, const Settings &p_more = {}) {
		const Ref<Resource> made = make("SCMachineVariable", {{"name", p_name}, {"default_value", p_value}});
		for (const auto &[name, value] : p_more) {
			made->set(name, value);
		}
		return made;
	}
	/// A template that starts in the first of the states.
	static Ref<Resource> design(const Array &p_states, const Array &p_variables = Array()) {
		return make("SCMachineTemplate",
				{{"states", p_states}, {"initial_state", p_states[0]}, {"variables", p_variables}});
	}

	/// A machine that isn't in the tree yet.
	Node *new_machine(const Settings &p_settings = {}) {
		machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		machine->set_name("Machine");
		for (const auto &[name, value] : p_settings) {
			machine->set(name, value);
		}
		machine->connect("event_sent", answering([this, id = machine->get_instance_id()](const Variant **p_event, int) {
			hear(*p_event[0], *p_event[1], id);
			return Variant();
		}));
		return machine;
	}
	/// Without a target the machine works on its parent, the root.
	Node *play_template(const Ref<Resource> &p_template, Node *p_target = nullptr) {
		new_machine({{"template", p_template}});
		(p_target ? p_target : root)->add_child(machine);
		return machine;
	}
	/// Starts a machine with these states in the first of them.
	Node *play_states(const Array &p_states, const Settings &p_variables = {}, Node *p_target = nullptr) {
		Array variables;
		for (const auto &[name, value] : p_variables) {
			variables.push_back(variable(name, value));
		}
		new_machine({{"states", p_states}, {"initial_state", p_states[0]}, {"variables", variables}});
		(p_target ? p_target : root)->add_child(machine);
		return machine;
	}
	/// One state with these actions.
	Node *play(const Array &p_actions, const Settings &p_variables = {}, Node *p_target = nullptr) {
		return play_states(Array::make(state("Playing", p_actions)), p_variables, p_target);
	}

	Variant value(const char *p_variable) { return machine->call("get_value", p_variable, Variant()); }
	void set_value(const char *p_variable, const Variant &p_value) { machine->call("set_value", p_variable, p_value); }
	/// The events since the last question, with their data when they carried some: "opened", "hit: 5".
	Words heard() { return heard_by(machine); }
	Words heard_by(Node *p_machine) { return std::exchange(events[p_machine->get_instance_id()], {}); }

	void TearDown() override {
		machine = nullptr;
		Stage::TearDown();
	}

private:
	std::map<uint64_t, Words> events;

	void hear(const StringName &p_event, const Variant &p_data, uint64_t p_machine) {
		const String data = p_data.get_type() == Variant::NIL ? String() : String(": ") + p_data.stringify();
		events[p_machine].push_back((String(p_event) + data).utf8().get_data());
	}
};

} // namespace stage
