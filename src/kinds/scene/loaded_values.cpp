// Puts saved values into a running game; see the header.
#include "kinds/scene/loaded_values.h"

#include "common/ids.h"
#include "common/names.h"
#include "kinds/boosts.h"
#include "kinds/items/items.h"
#include "sc_machine.h"

#include <godot_cpp/core/object.hpp>

namespace {

struct Loaded {
	StringName name;
	/// Written by the machine that loads, so within its limits; else a global one that nobody in particular writes.
	bool is_own;
	/// The machines that have the variable, by id, and what they had in it.
	std::vector<std::pair<uint64_t, Variant>> holders;
};

} // namespace

void put_loaded_values(SCMachineBase *p_machine, const Dictionary &p_own, const Dictionary &p_global) {
	const SCMachineBase::ValuesOnly values_only;
	const uint64_t id = p_machine->get_instance_id();
	const SCMachine *node = Object::cast_to<SCMachine>(p_machine);
	const auto is_shared = [&](const StringName &p_name) { return node && node->is_global_value(p_name); };
	Array own_names, global_names = p_global.keys();
	for (const Variant &name : p_own.keys()) {
		(is_shared(name) ? global_names : own_names).push_back(name);
	}
	if (node) {
		stats_script().call(SC_NAME("forget_changes"), node, own_names);
	}
	stats_script().call(SC_NAME("forget_changes"), Variant(), global_names);
	if (!node_of<SCMachineBase>(id)) {
		return;
	}
	const Array in_the_scene = SCMachine::machines_in_the_scene();
	std::vector<Loaded> all;
	const auto hold = [](Loaded &r_loaded, SCMachineBase *p_holder, const Variant &p_value) {
		const Variant before = p_holder->get_value(r_loaded.name);
		r_loaded.holders.emplace_back(p_holder->get_instance_id(), before);
		// A script may have asked for a table in `_ready`, and go on writing into that.
		const bool is_list = before.get_type() == Variant::ARRAY || before.get_type() == Variant::DICTIONARY;
		if (!is_list || before != p_value) {
			p_holder->plain_store(r_loaded.name, p_value);
		}
	};
	for (const StringName name : own_names) {
		hold(all.emplace_back(Loaded{name, true, {}}), p_machine, p_own[name]);
	}
	for (const StringName name : global_names) {
		const Variant value = p_global.has(name) ? p_global[name] : p_own[name];
		Loaded &loaded = all.emplace_back(Loaded{name, is_shared(name), {}});
		SCMachine::_core_global_values()[name] = value;
		for (const Variant &entry : in_the_scene) {
			SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object());
			if (machine && machine->is_global_value(name)) {
				hold(loaded, machine, value);
			}
		}
	}

	for (const Loaded &loaded : all) {
		for (const auto &[holder, before] : loaded.holders) {
			SCMachineBase *machine = node_of<SCMachineBase>(holder);
			machine->plain_store(loaded.name, machine->_within_limits(loaded.name, machine->get_value(loaded.name)));
		}
	}

	// Whoever hears of a value may write others, so each is given out as it is by then.
	for (const Loaded &loaded : all) {
		SCMachineBase *machine = node_of<SCMachineBase>(id);
		if (loaded.is_own && !machine) {
			continue;
		}
		const Variant now = loaded.is_own ? machine->get_value(loaded.name) : SCMachine::global_value(loaded.name);
		for (const auto &[holder, before] : loaded.holders) {
			if (SCMachineBase *alive = node_of<SCMachineBase>(holder)) {
				alive->plain_store(loaded.name, before);
			}
		}
		if (loaded.is_own) {
			machine->set_value(loaded.name, now);
		} else {
			SCMachine::set_global_value(loaded.name, now);
		}
	}
	stats_script().call(SC_NAME("let_run_out"), Variant(), global_names);
	if (SCMachine *alive = node_of<SCMachine>(id)) {
		stats_script().call(SC_NAME("let_run_out"), alive, own_names);
		bag_script().call(SC_NAME("fit_numbers_of"), alive);
	}
}
