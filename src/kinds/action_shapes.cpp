// The shapes that many kinds share; see the header.
#include "kinds/action_shapes.h"

#include "common/ids.h"
#include "common/name_map.h"
#include "common/own_memory.h"
#include "kinds/boosts.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <optional>
#include <utility>

// ---- Shapes of actions ----

void SCRepeatingAction::enter(SCMachineBase *machine, Object *action, int index) {
	const bool every_frame = repeats(action);
	// Its next update does it.
	if (every_frame && (works_per_second(action) || machine->begins_again(index))) {
		return;
	}
	act(machine, action, index, 1);
	if (!every_frame) {
		machine->finish(index);
	}
}

void SCRepeatingAction::update(SCMachineBase *machine, Object *action, int index, double delta) {
	if (repeats(action)) {
		act(machine, action, index, works_per_second(action) ? delta : 1);
	}
}

void SCReadingAction::update(SCMachineBase *machine, Object *action, int index, double delta) {
	if (repeats(action)) {
		act(machine, action, index, 1);
	} else {
		machine->finish(index);
	}
}

namespace {
struct LastLook {
	std::optional<bool> hit;
	static constexpr bool OUTLASTS_SCENE = true;
	static void each(auto &&field) { field(SC_NAME("hit_last"), &LastLook::hit); }
};
} // namespace

StringName SCLookingAction::event_after(SCMachineBase *machine, Object *action, int index, bool hit) {
	if (std::exchange(machine->memory<LastLook>(index).hit, hit) == hit) {
		return StringName();
	}
	return hit ? SC_SETTING(action, hit_event) : SC_SETTING(action, miss_event);
}

void SCAskingAction::enter(SCMachineBase *machine, Object *action, int index) {
	if (!machine->begins_again(index) || !runs_every_frame(action)) {
		ask_when_ready(machine, action, index);
	}
}

void SCAskingAction::update(SCMachineBase *machine, Object *action, int index, double delta) {
	if (runs_every_frame(action) || !machine->is_finished(index)) {
		ask_when_ready(machine, action, index);
	}
}

void SCAskingAction::ask_when_ready(SCMachineBase *machine, Object *action, int index) {
	const SCPeek<Object *> condition = SC_SETTING(action, condition);
	if (condition && (bool)SC_SETTING(condition, wait_for_actions) && !machine->actions_done_except(index)) {
		return;
	}
	ask(machine, action, condition, index);
	if (!runs_every_frame(action)) {
		machine->finish(index);
	}
}

void SCListeningAction::listen(
		SCMachineBase *machine, int index, Object *source, const StringName &signal, const Callable &listener) {
	listen(machine->slot(index), source, signal, listener);
	machine->goes_on_with_state(index);
}

void SCListeningAction::listen(Dictionary memory, Object *source, const StringName &signal, const Callable &listener) {
	Array heard = memory.get(SC_NAME("heard"), Array());
	heard.push_back(Array::make(source, signal, listener));
	memory[SC_NAME("heard")] = heard;
	source->connect(signal, listener);
}

void SCListeningAction::exit(SCMachineBase *machine, Object *action, int index) {
	stop_listening(machine->slot(index));
}

void SCListeningAction::stop_listening(Dictionary memory) {
	const Array heard = memory.get(SC_NAME("heard"), Array());
	// A listener may hold this memory.
	memory.erase(SC_NAME("heard"));
	for (int64_t i = 0; i < heard.size(); i++) {
		const Array each = heard[i];
		Object *source = live_object(each[0]);
		if (source && source->is_connected(each[1], each[2])) {
			source->disconnect(each[1], each[2]);
		}
	}
}

Object *action_that_hears(SCMachineBase *machine, uint64_t action) {
	Object *heard = ObjectDB::get_instance(action);
	if (heard) {
		refresh_settings(machine, heard);
	}
	return heard;
}

void pass_on(
		SCMachineBase *machine, const StringName &variable, const StringName &event, const Variant &data, SCLedBy by) {
	const uint64_t id = machine->get_instance_id();
	const bool is_in_physics = Engine::get_singleton()->is_in_physics_frame();
	if (!event.is_empty() && !variable.is_empty() && is_in_physics) {
		// The event waits for the frame's end. What it tells goes with it, or the next one would write over that.
		machine->call_deferred(SC_NAME("set_value"), variable, data);
	} else {
		store(machine, variable, data);
	}
	// Whoever watches the variable may have freed the machine.
	if (event.is_empty() || !ObjectDB::get_instance(id)) {
		return;
	}
	if (by == SCLedBy::OTHERS) {
		machine->send_event_from_signal(event, data);
	} else if (is_in_physics) {
		machine->call_deferred(SC_NAME("_core_send_at_its_end"), event, data);
	} else {
		machine->send_event_led_by(by, event, data);
	}
}

// ---- Steps that recur ----

Variant setting_to_give(Object *action, const StringName &setting) {
	const Variant value = read_setting_cached(action, setting);
	const bool can_be_changed = value.get_type() == Variant::ARRAY || value.get_type() == Variant::DICTIONARY;
	return can_be_changed && !SCPeek<Dictionary>(SC_SETTING(action, from_variables))->has(setting) ? own_copy(value)
																								   : value;
}

void store(SCMachineBase *machine, const StringName &variable, const Variant &value) {
	if (!variable.is_empty()) {
		set_beneath_changes(machine, variable, value);
	}
}

Node *picked_node(SCMachineBase *machine, const StringName &variable, const NodePath &path) {
	Node *node = nullptr;
	if (!variable.is_empty()) {
		node = live_node(machine->get_value(variable));
	} else if (!path.is_empty()) {
		node = machine_node_at(machine, path);
	}
	return node && node->is_inside_tree() ? node : nullptr;
}

bool goes_on_after(SCMachineBase *machine, const StringName &event, const Node *node) {
	const uint64_t id = node->get_instance_id();
	machine->send_event(event);
	if (!machine->still_here()) {
		return false;
	}
	const Node *alive = node_of(id);
	return alive && alive->is_inside_tree();
}

void store_no_node(SCMachineBase *machine, const StringName &variable) {
	if (!variable.is_empty() && !is_null_or_freed(machine->get_value(variable))) {
		machine->set_value(variable, Variant());
	}
}

void store_count(SCMachineBase *machine, const StringName &variable, int64_t count) {
	if (!variable.is_empty()) {
		const bool is_float = machine->get_value(variable).get_type() == Variant::FLOAT;
		store(machine, variable, is_float ? Variant((double)count) : Variant(count));
	}
}

Variant with_elements_like(const Variant &taken, const Variant &list) {
	if (taken.get_type() != list.get_type() || !SCMachineAction::can_fit(taken, list)) {
		return list;
	}
	const Variant fitted = SCMachineAction::fitted_to(taken, list);
	// Nodes of another class are left out, and the engine tells of them.
	const bool has_all = list.get_type() == Variant::ARRAY ? Array(fitted).size() == Array(list).size()
														   : Dictionary(fitted).size() == Dictionary(list).size();
	return has_all ? fitted : list;
}

void send_at_last(SCMachineBase *machine, const StringName &event) {
	if (!event.is_empty() && machine->still_here()) {
		machine->send_event(event);
	}
}

void send_and_finish(SCMachineBase *machine, int index, const StringName &event, const Variant &data) {
	machine->send_event(event, data);
	if (machine->still_here()) {
		machine->finish(index);
	}
}

/// Looks several times: whoever has come may soon be gone again.
static void warn_unless_somebody_joins(SCMachineBase *machine, const String &asks, const StringName &group, int looks) {
	constexpr double NOW_AND_THEN = 0.25;
	if (!machine->is_inside_tree() || machine->get_tree()->get_first_node_in_group(group)) {
		return;
	}
	if (looks == 0) {
		say_warning(vformat("%s on %s: nobody is in the group %s yet, so there is nobody to find. Unless somebody "
							"comes later, select whom it is to find, and add %s to it in the Node dock, under Groups.",
				asks, name_of(machine), group, group));
		return;
	}
	call_after(machine, NOW_AND_THEN, when_called(machine, "Empty group", [=](SCMachineBase *m) {
		warn_unless_somebody_joins(m, asks, group, looks - 1);
	}));
}

void warn_of_empty_group(SCMachineBase *machine, const String &asks, const StringName &group) {
	constexpr int LOOKS_IN_2_SECONDS = 8;
	static auto &asked_for = *new SCNameTable<bool>;
	if (!group.is_empty() && machine->is_inside_tree() && asked_for.emplace(group, true).second) {
		warn_unless_somebody_joins(machine, asks, group, LOOKS_IN_2_SECONDS);
	}
}

bool is_new_problem(SCMachineBase *machine, int index, int problem) {
	Dictionary memory = machine->slot(index);
	const int64_t told = memory.get(SC_NAME("problems"), 0);
	const int64_t this_one = int64_t(1) << problem;
	if (told & this_one || (bool)memory.get(SC_NAME("warned"), false)) {
		return false;
	}
	memory[SC_NAME("problems")] = told | this_one;
	return true;
}

double SCExactNumber::behind(const Variant &held) const {
	return wrote.get_type() == held.get_type() && wrote == held ? exact : as_number(held);
}
