// What passes and what stays on the things of a game; see the header.
//
// There is an entry for each property that something is on: what it is at rest, the changes on it, and what they made of it
// last. Where the property is found to be something else, the game's own code has changed it, which counts as a change for
// good.
//
// Each thing with entries also has a note of what it is at rest. A copy gets the note with everything else, but no entry, and
// so is known for a copy by whoever changes it.
//
// Setting a property can run the game's own code, which may put changes on, take them off and free anything. So whoever sets
// one holds the entry itself, and looks at it anew afterwards.
#include "world/passing.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/tween_step.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/changed_property.h"

#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace {

// ---- Entries ----

using Named = SCNamedProperty;
using Change = SCPassingChange;
using Entry = SCChangedProperty;
using EntryPtr = std::shared_ptr<Entry>;

struct Table {
	/// By the things that they are about.
	std::unordered_map<uint64_t, std::vector<EntryPtr>> entries;
	/// By the changes that are on them.
	std::unordered_map<uint64_t, EntryPtr> changed;
	/// How many things there may be until those that are gone are looked for.
	size_t many = 0;
	uint64_t last_change = 0;
	/// Those in whose place another change has come, while whoever waits for them doesn't know it yet.
	std::vector<Ref<Tween>> stopped;
};

Table &table() {
	static auto *const made = new Table;
	return *made;
}
SC_AT_UNLOADING(what_passes) { table() = Table(); }

const StringName &note_key() { return SC_NAME("tallowmere_at_rest"); }

void forget_gone() {
	constexpr size_t FEW = 64;
	Table &all = table();
	if (all.entries.size() < all.many) {
		return;
	}
	std::erase_if(all.entries, [](const auto &each) { return !ObjectDB::get_instance(each.first); });
	std::erase_if(all.changed, [](const auto &each) { return !ObjectDB::get_instance(each.second->object); });
	all.many = std::max(FEW, all.entries.size() * 2);
}

EntryPtr entry_with(uint64_t change) {
	const auto found = table().changed.find(change);
	return found == table().changed.end() ? nullptr : found->second;
}
std::vector<Change>::iterator find_change(Entry &entry, uint64_t id) {
	return std::find_if(entry.changes.begin(), entry.changes.end(), [id](const Change &each) { return each.id == id; });
}

EntryPtr find_entry(const Object *object, const Named &property) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found != table().entries.end()) {
		for (const EntryPtr &each : found->second) {
			if (each->property.name == property.name) {
				return each;
			}
		}
	}
	return nullptr;
}

// ---- Notes on the things ----

void write_note(Object *object) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found == table().entries.end()) {
		object->remove_meta(note_key());
		return;
	}
	Dictionary note;
	for (const EntryPtr &each : found->second) {
		note[each->property.name] = each->rest;
		each->is_noted = true;
	}
	object->set_meta(note_key(), note);
}

/// What is noted on a copy, which nothing is on.
Dictionary note_on_copy(const Object *object) {
	return table().entries.contains(object->get_instance_id()) ? Dictionary()
															   : (Dictionary)object->get_meta(note_key(), Dictionary());
}

void put_itself_at_rest(Object *copy) {
	const Dictionary note = note_on_copy(copy);
	if (note.is_empty()) {
		return;
	}
	const uint64_t id = copy->get_instance_id();
	copy->remove_meta(note_key());
	const Array properties = note.keys();
	// What lies on top goes first.
	for (int use = SCOwnProperty::ADDED_ON_TOP; use >= SCOwnProperty::ANYBODYS; use--) {
		for (const Variant &property : properties) {
			const SCOwnProperty *own = Named::of(property).own;
			if (ObjectDB::get_instance(id) && (own ? own->use : SCOwnProperty::ANYBODYS) == use) {
				set_for_good(copy, property, note[property]);
			}
		}
	}
}

// ---- Changes for good ----

const StringName &ways_key() { return SC_NAME("tallowmere_ways"); }

/// A tween can lead several properties along their ways. It is stopped with the last of them.
void leave_way(const Ref<Tween> &way) {
	const int64_t others = (int64_t)way->get_meta(ways_key(), 1) - 1;
	way->set_meta(ways_key(), others);
	if (others == 0 && way->is_valid()) {
		way->kill();
		table().stopped.push_back(way);
	}
}

void forget_change(const Change &change) {
	if (change.way.is_valid()) {
		leave_way(change.way);
	}
	table().changed.erase(change.id);
}

/// Puts these parts of the value below all that shades. What covers them ends, unless it lasts as long as its state.
void change_below(Entry &entry, const Variant &value, uint64_t parts) {
	for (size_t i = entry.changes.size(); i-- > 0;) {
		Change &change = entry.changes[i];
		const uint64_t met = change.manner == COVERS ? change.parts & parts : 0;
		if (!met) {
			continue;
		}
		if (change.ends_with_state) {
			change.written = entry.with(change.written, value, change.written_parts ? met : entry.all_parts);
			change.written_parts |= met;
			parts &= ~met;
			continue;
		}
		change.parts &= ~met;
		if (!change.parts) {
			forget_change(change);
			entry.changes.erase(entry.changes.begin() + (int64_t)i);
		}
	}
	if (parts) {
		entry.rest = entry.with(entry.rest, value, parts);
		entry.is_noted = false;
	}
}

/// Sees what has become of the property since: a way on which nobody leads it any more ends where it has come to, and what the
/// game's own code has changed stays so.
void look_at(Entry &entry, const Object *object) {
	uint64_t on_their_way = 0;
	for (size_t i = entry.changes.size(); i-- > 0;) {
		const Change &change = entry.changes[i];
		if (change.way.is_null() || change.way->is_valid()) {
			on_their_way |= change.way.is_valid() ? change.parts : 0;
			continue;
		}
		const Variant come_to = entry.value_below_shades();
		const uint64_t parts = change.parts;
		table().changed.erase(change.id);
		entry.changes.erase(entry.changes.begin() + (int64_t)i);
		change_below(entry, come_to, parts);
	}
	const Variant now = entry.is_landing ? entry.made : entry.property.read(object);
	if (now != entry.made) {
		const uint64_t parts = entry.parts_that_differ(now, entry.made) & ~on_their_way;
		entry.made = now;
		if (!entry.property.is_added()) {
			change_below(entry, now, parts);
		}
	}
}

// ---- Setting ----

void forget_if_over(const EntryPtr &entry) {
	if (!entry->changes.empty() || entry->is_landing || entry->times_held) {
		return;
	}
	const auto found = table().entries.find(entry->object);
	if (found == table().entries.end() || std::erase(found->second, entry) == 0) {
		return;
	}
	if (found->second.empty()) {
		table().entries.erase(found);
	}
	if (Object *object = ObjectDB::get_instance(entry->object); object && object->has_meta(note_key())) {
		write_note(object);
	}
}

void set_now(const EntryPtr &entry, Object *object) {
	const uint64_t time = ++entry->times_set;
	const Variant value = entry->made;
	entry->property.write(object, value);
	object = ObjectDB::get_instance(entry->object);
	if (!object || entry->times_set != time) {
		return;
	}
	entry->made = entry->property.read(object);
	if (entry->property.wakes_body) {
		with_twin<RigidBody2D, RigidBody3D>(object, [](auto *body) { body->set_sleeping(false); });
	}
}

void land(const EntryPtr &entry, Object *object) {
	if (std::exchange(entry->is_landing, false)) {
		set_now(entry, object);
		forget_if_over(entry);
	}
}

class Landing final : public SCCallable {
	const EntryPtr entry;

	void run(Object *owner, const Variant **arguments, int argument_count) const override { land(entry, owner); }

public:
	Landing(const Object *object, const EntryPtr &entry) :
			SCCallable(object, "change as the frame ends"), entry(entry) {}
};

/// Makes the property what its changes make of it.
void bring(const EntryPtr &entry) {
	Object *object = ObjectDB::get_instance(entry->object);
	if (!object) {
		return;
	}
	if (!entry->is_noted && !entry->changes.empty()) {
		write_note(object);
	}
	const Variant wanted = entry->value_with([&](const Change &change) { return !entry->times_held; });
	if (wanted != entry->made) {
		entry->made = wanted;
		if (!entry->property.lands_later) {
			set_now(entry, object);
		} else if (!std::exchange(entry->is_landing, true)) {
			Callable(memnew(Landing(object, entry))).call_deferred();
		}
	}
	forget_if_over(entry);
}

/// The entry of the property as it is now, a new one if need be.
EntryPtr entry_for(Object *object, const Named &property) {
	if (const EntryPtr entry = find_entry(object, property)) {
		look_at(*entry, object);
		return entry;
	}
	put_itself_at_rest(object);
	forget_gone();
	const EntryPtr entry = std::make_shared<Entry>(object, property);
	table().entries[entry->object].push_back(entry);
	return entry;
}

uint64_t new_change() { return ++table().last_change; }

void add_change(const EntryPtr &entry, Change &&change) {
	table().changed[change.id] = entry;
	const auto first_shade = std::find_if(
			entry->changes.begin(), entry->changes.end(), [](const Change &each) { return each.manner == SHADES; });
	change.parts &= entry->all_parts;
	entry->changes.insert(change.manner == COVERS ? first_shade : entry->changes.end(), std::move(change));
}

class TakeOff final : public SCCallable {
	const uint64_t change;

	void run(Object *owner, const Variant **arguments, int argument_count) const override { take_off(change); }

public:
	TakeOff(const Object *object, uint64_t change) : SCCallable(object, "take a change off"), change(change) {}
};

class GoOn final : public SCTweenStep {
	const uint64_t change;

	void step(Object *owner, const Variant &value) const override {
		if (const EntryPtr entry = entry_with(change)) {
			look_at(*entry, owner);
			if (const auto way = find_change(*entry, change); way != entry->changes.end()) {
				way->written = value;
				bring(entry);
			}
		}
	}

public:
	GoOn(const Object *object, uint64_t change) : SCTweenStep(object, "change over time"), change(change) {}
};

} // namespace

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
	const EntryPtr entry = entry_for(object, changed);
	const uint64_t id = new_change();
	add_change(entry, {.id = id, .make = make, .manner = manner, .parts = changed.parts});
	bring(entry);
	return id;
}

void remake(uint64_t id, const SCMake &make) {
	const EntryPtr entry = entry_with(id);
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
	const EntryPtr entry = entry_with(id);
	if (!entry) {
		return;
	}
	if (const Object *object = ObjectDB::get_instance(entry->object)) {
		look_at(*entry, object);
	}
	if (const auto change = find_change(*entry, id); change != entry->changes.end()) {
		entry->changes.erase(change);
		table().changed.erase(id);
	}
	bring(entry);
}

void land_now(Object *object, const StringName &property) {
	if (const EntryPtr entry = find_entry(object, Named::of(property))) {
		land(entry, object);
	}
}

void take_off_later(const Node *machine, double seconds, uint64_t change, bool runs_through_pause) {
	const EntryPtr entry = entry_with(change);
	if (const Object *object = entry ? ObjectDB::get_instance(entry->object) : nullptr) {
		call_after(machine, seconds, Callable(memnew(TakeOff(object, change))), runs_through_pause);
	}
}

void end_short_changes(Object *object) {
	const uint64_t id = object->get_instance_id();
	const auto found = table().entries.find(id);
	if (found == table().entries.end()) {
		return;
	}
	const std::vector<EntryPtr> entries = found->second;
	for (const EntryPtr &entry : entries) {
		if (!ObjectDB::get_instance(id)) {
			break;
		}
		look_at(*entry, object);
		const auto first_short = std::stable_partition(
				entry->changes.begin(), entry->changes.end(), [](const Change &each) { return each.ends_with_state; });
		for (auto each = first_short; each != entry->changes.end(); ++each) {
			forget_change(*each);
		}
		entry->changes.erase(first_short, entry->changes.end());
		bring(entry);
	}
	let_replaced_go_on();
}

bool is_on(uint64_t change) { return table().changed.contains(change); }

uint64_t lasts_with_state(SCMachineBase *machine, int index, uint64_t change) {
	if (const EntryPtr entry = entry_with(change)) {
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
	const EntryPtr entry = entry_for(object, changed);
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
	const EntryPtr entry = entry_for(object, changed);
	change_below(*entry, make(entry->value_below_shades()), changed.parts & bits & entry->all_parts);
	bring(entry);
	let_replaced_go_on();
}
void set_for_good(Object *object, const StringName &property, const Variant &value) {
	change_for_good(object, property, becomes(value));
}

bool go_for_good(
		Object *object, const StringName &property, const Variant &value, double seconds, const Ref<Tween> &tween) {
	const Named &changed = Named::of(property);
	const EntryPtr entry = entry_for(object, changed);
	const uint64_t id = new_change(), parts = changed.parts & entry->all_parts;
	const Variant now = entry->value_below_shades(), goal = entry->with(now, value, parts);
	const bool can_go = tween->tween_method(Callable(memnew(GoOn(object, id))), now, goal, seconds).is_valid();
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
		tween->set_meta(ways_key(), (int64_t)tween->get_meta(ways_key(), 0) + 1);
		tween->connect(SC_NAME("finished"), Callable(memnew(TakeOff(object, id))));
	}
	bring(entry);
	return can_go;
}

void let_replaced_go_on() {
	const std::vector<Ref<Tween>> stopped = std::exchange(table().stopped, {});
	for (const Ref<Tween> &tween : stopped) {
		tween->emit_signal(SC_NAME("finished"));
	}
}

// ---- What is so at rest ----

Variant at_rest(const Object *object, const StringName &property) {
	const Named &asked = Named::of(property);
	if (const EntryPtr entry = find_entry(object, asked)) {
		look_at(*entry, object);
		return entry->rest;
	}
	const Dictionary note = note_on_copy(object);
	return note.has(asked.name) ? note[asked.name] : asked.read(object);
}

Variant without_short_changes(const Object *object, const StringName &property) {
	const EntryPtr entry = find_entry(object, Named::of(property));
	if (!entry) {
		return at_rest(object, property);
	}
	look_at(*entry, object);
	return entry->value_with([](const Change &change) { return change.manner == COVERS && change.ends_with_state; });
}

Dictionary all_at_rest(const Object *object) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found == table().entries.end()) {
		return note_on_copy(object);
	}
	Dictionary all;
	const std::vector<EntryPtr> entries = found->second;
	for (const EntryPtr &each : entries) {
		look_at(*each, object);
		all[each->property.name] = each->rest;
	}
	return all;
}

void put_copy_at_rest(Object *copy) {
	const uint64_t id = copy->get_instance_id();
	put_itself_at_rest(copy);
	const Node *node = Object::cast_to<Node>(ObjectDB::get_instance(id));
	for (int i = 0; node && i < node->get_child_count(); i++) {
		put_copy_at_rest(node->get_child(i));
	}
}

// ---- Without what is added ----

/// Keeps those at rest to which this applies, as long as the result lives. What lies on top is taken off first and put back
/// last.
template <typename F>
static SCHeldOff hold_off(const Object *object, F &&applies) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found == table().entries.end()) {
		return nullptr;
	}
	std::vector<EntryPtr> held;
	std::copy_if(found->second.begin(), found->second.end(), std::back_inserter(held),
			[&](const EntryPtr &each) { return each->property.own && applies(*each); });
	if (held.empty()) {
		return nullptr;
	}
	std::stable_sort(held.begin(), held.end(),
			[](const EntryPtr &a, const EntryPtr &b) { return a->property.own->use < b->property.own->use; });
	for (size_t i = held.size(); i-- > 0;) {
		held[i]->times_held++;
		bring(held[i]);
	}
	return SCHeldOff(new std::vector<EntryPtr>(std::move(held)), [](std::vector<EntryPtr> *p_held) {
		for (const EntryPtr &each : *p_held) {
			each->times_held--;
			bring(each);
		}
		delete p_held;
	});
}

SCHeldOff hold_off_added(const Object *object, uint64_t but_for) {
	const EntryPtr stays_on = but_for ? entry_with(but_for) : nullptr;
	return hold_off(object, [&](const Entry &each) { return each.property.is_added() && &each != stays_on.get(); });
}

SCHeldOff hold_off_own(const Object *object) {
	return hold_off(object, [](const Entry &each) { return true; });
}

// ---- For scripts ----

namespace {

Variant take_off_for_script(int64_t change) {
	take_off((uint64_t)change);
	return Variant();
}

} // namespace

SC_NATIVES(passing) { register_native_helper("take_off", &helper_of<&take_off_for_script>); }
