// What passes and what stays on the things of a game; see the header.
//
// Each does the same: finds the entry of the property in world/changed_things, puts the change there, and brings what is made
// of it to the thing.
#include "world/passing.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/changed_things.h"

#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

using Named = SCNamedProperty;

// ---- What changes make ----

SCMake stays() {
	return [](const Variant &now) { return now; };
}
SCMake shows_a_share(double share) {
	return [share](const Variant &now) -> Variant {
		if (now.get_type() != Variant::COLOR) {
			return (double)now * share;
		}
		Color color = now;
		color.a *= (float)share;
		return color;
	};
}

// ---- What passes ----

uint64_t put_on(Object *object, const StringName &property, const SCMake &make, SCManner manner) {
	const Named &changed = Named::of(property);
	const SCEntry entry = entry_for(object, changed);
	const uint64_t id = new_change();
	add_change(entry, {.id = id, .make = make, .manner = manner, .parts = changed.parts});
	bring(entry);
	return id;
}

void remake(uint64_t id, const SCMake &make) {
	const SCEntry entry = entry_with(id);
	const Object *object = entry ? ObjectDB::get_instance(entry->object) : nullptr;
	if (!object) {
		return;
	}
	look_at(*entry, object);
	if (const auto change = find_change(*entry, id); change != entry->changes.end()) {
		change->make = make;
		change->written_parts = 0;
	}
	bring(entry);
}

void take_off(uint64_t id) {
	const SCEntry entry = entry_with(id);
	if (!entry) {
		return;
	}
	if (const Object *object = ObjectDB::get_instance(entry->object)) {
		look_at(*entry, object);
	}
	if (const auto change = find_change(*entry, id); change != entry->changes.end()) {
		remove_change(*entry, change);
	}
	bring(entry);
}

void land_now(Object *object, const StringName &property) {
	if (const SCEntry entry = find_entry(object, Named::of(property))) {
		land(entry, object);
	}
}

void take_off_later(const Node *machine, double seconds, uint64_t change, bool runs_through_pause) {
	const SCEntry entry = entry_with(change);
	if (const Object *object = entry ? ObjectDB::get_instance(entry->object) : nullptr) {
		call_after(machine, seconds, takes_off(object, change), runs_through_pause);
	}
}

void end_short_changes(Object *object) {
	const std::vector<SCEntry> *found = entries_of(object);
	if (!found) {
		return;
	}
	const uint64_t id = object->get_instance_id();
	const std::vector<SCEntry> entries = *found;
	for (const SCEntry &entry : entries) {
		if (!ObjectDB::get_instance(id)) {
			break;
		}
		look_at(*entry, object);
		for (auto each = entry->changes.begin(); each != entry->changes.end();) {
			each = each->ends_with_state ? each + 1 : break_off_change(*entry, each);
		}
		bring(entry);
	}
	let_replaced_go_on();
}

bool is_on(uint64_t change) { return entry_with(change) != nullptr; }

Callable takes_off(const Object *object, uint64_t change) {
	return when_called(object, "take a change off", [change](Object *) { take_off(change); });
}

uint64_t lasts_with_state(SCMachineBase *machine, int index, uint64_t change) {
	if (const SCEntry entry = entry_with(change)) {
		find_change(*entry, change)->ends_with_state = true;
		machine->end_with_state(index, change);
	}
	return change;
}

void change_for_a_time(const SCMachineBase *machine, double seconds, Object *object, const StringName &property,
		const SCMake &make, uint64_t bits) {
	if (!(seconds > 0) || !machine->is_inside_tree()) {
		change_for_good(object, property, make, bits);
		return;
	}
	const Named &changed = Named::of(property);
	const SCEntry entry = entry_for(object, changed);
	const Variant now = entry->value_below_shades();
	if (const uint64_t parts = entry->parts_that_differ(now, make(now)) & changed.parts & bits) {
		const uint64_t id = new_change();
		add_change(entry, {.id = id, .make = make, .manner = COVERS, .parts = parts});
		take_off_later(machine, seconds, id);
	}
	bring(entry);
}

// ---- What stays ----

void change_for_good(Object *object, const StringName &property, const SCMake &make, uint64_t bits) {
	const Named &changed = Named::of(property);
	const SCEntry entry = entry_for(object, changed);
	change_below(*entry, make(entry->value_below_shades()), changed.parts & bits & entry->all_parts);
	bring(entry);
	let_replaced_go_on();
}
void set_for_good(Object *object, const StringName &property, const Variant &value) {
	change_for_good(object, property, becomes(value));
}

void replace_at_rest(Object *object, const StringName &property, const Variant &value) {
	if (const SCEntry entry = find_entry(object, Named::of(property))) {
		look_at(*entry, object);
		entry->rest = value;
		entry->is_noted = false;
		bring(entry);
	} else {
		object->set(property, value);
	}
}

bool go_for_good(
		Object *object, const StringName &property, const Variant &value, double seconds, const Ref<Tween> &tween) {
	const Named &changed = Named::of(property);
	const SCEntry entry = entry_for(object, changed);
	const uint64_t id = new_change(), parts = changed.parts & entry->all_parts;
	const Variant now = entry->value_below_shades(), goal = entry->with(now, value, parts);
	const auto go_on = [id](Object *owner, const Variant &value) {
		if (const SCEntry entry = entry_with(id)) {
			look_at(*entry, owner);
			if (const auto way = find_change(*entry, id); way != entry->changes.end()) {
				way->written = value;
				bring(entry);
			}
		}
	};
	const bool can_go =
			tween->tween_method(when_called(object, "change over time", go_on), now, goal, seconds).is_valid();
	if (can_go) {
		change_below(*entry, goal, parts);
		add_change(entry,
				{.id = id,
						.make = stays(),
						.manner = COVERS,
						.parts = parts,
						.way = tween,
						.written = now,
						.written_parts = parts});
		tween->connect(SC_NAME("finished"), takes_off(object, id));
	}
	bring(entry);
	return can_go;
}

// ---- What is so at rest ----

Variant at_rest(const Object *object, const StringName &property) {
	const Named &asked = Named::of(property);
	if (const SCEntry entry = find_entry(object, asked)) {
		look_at(*entry, object);
		return entry->rest;
	}
	const Dictionary note = note_on_copy(object);
	return note.has(asked.name) ? note[asked.name] : asked.read(object);
}

Variant without_short_changes(const Object *object, const StringName &property) {
	const SCEntry entry = find_entry(object, Named::of(property));
	if (!entry) {
		return at_rest(object, property);
	}
	look_at(*entry, object);
	return entry->value_with(
			[](const SCPassingChange &change) { return change.manner == COVERS && change.ends_with_state; });
}

static const StringName &awaited() { return SC_NAME("tallowmere_awaited"); }

void note_awaited(const Ref<Tween> &tween) { tween->set_meta(awaited(), true); }

static Variant come_so_far(const SCChangedProperty &entry) {
	Variant value = entry.rest;
	for (const SCPassingChange &change : entry.changes) {
		if (change.way.is_valid() && change.way->has_meta(awaited())) {
			value = entry.with(value, change.written, change.parts);
		}
	}
	return value;
}

Dictionary all_at_rest(const Object *object) {
	const std::vector<SCEntry> *found = entries_of(object);
	if (!found) {
		return note_on_copy(object);
	}
	Dictionary all;
	const std::vector<SCEntry> entries = *found;
	for (const SCEntry &each : entries) {
		look_at(*each, object);
		all[each->property.name] = come_so_far(*each);
	}
	return all;
}

void put_copy_at_rest(Object *copy) {
	const uint64_t id = copy->get_instance_id();
	put_itself_at_rest(copy);
	const Node *node = node_of(id);
	for (int i = 0; node && i < node->get_child_count(); i++) {
		put_copy_at_rest(node->get_child(i));
	}
}

// ---- Without what is added ----

/// Also what else would change only as the frame ends.
static void bring_at_once(const SCEntry &entry) {
	bring(entry);
	if (Object *object = ObjectDB::get_instance(entry->object)) {
		land(entry, object);
	}
}

/// Keeps those at rest to which this applies, as long as the result lives. What lies on top is taken off first and put back
/// last.
template <typename F>
static SCHeldOff hold_off(const Object *object, F &&applies) {
	const std::vector<SCEntry> *found = entries_of(object);
	if (!found) {
		return nullptr;
	}
	std::vector<SCEntry> held;
	std::copy_if(found->begin(), found->end(), std::back_inserter(held),
			[&](const SCEntry &each) { return each->property.own && applies(*each); });
	if (held.empty()) {
		return nullptr;
	}
	std::stable_sort(held.begin(), held.end(),
			[](const SCEntry &a, const SCEntry &b) { return a->property.own->use < b->property.own->use; });
	for (size_t i = held.size(); i-- > 0;) {
		held[i]->times_held++;
		bring_at_once(held[i]);
	}
	return SCHeldOff(new std::vector<SCEntry>(std::move(held)), [](std::vector<SCEntry> *p_held) {
		for (const SCEntry &each : *p_held) {
			each->times_held--;
			bring_at_once(each);
		}
		delete p_held;
	});
}

SCHeldOff hold_off_added(const Object *object, uint64_t but_for) {
	const SCEntry stays_on = but_for ? entry_with(but_for) : nullptr;
	return hold_off(
			object, [&](const SCChangedProperty &each) { return each.property.is_added() && &each != stays_on.get(); });
}

SCHeldOff hold_off_own(const Object *object) {
	return hold_off(object, [](const SCChangedProperty &each) { return true; });
}

SC_NATIVES(passing) {
	register_native_helper("take_off", &helper_of<&take_off>);
	register_native_helper("at_rest", &helper_of<&at_rest>);
	register_native_helper("land_changes", &helper_of<&land_all>);
}
