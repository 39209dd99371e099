// The things that something passing is on; see the header.
//
// An entry says what a property is at rest, the changes on it, and what they made of it last. Where the property is found to be
// something else, the game's own code has changed it, which counts as a change for good.
//
// Each thing with entries also has a note of what it is at rest. A copy gets the note with everything else, but no entry, and
// so is known for a copy by whoever changes it.
//
// Setting a property can run the game's own code, which may put changes on, take them off and free anything. So whoever sets
// one holds the entry itself, and looks at it anew afterwards.
#include "world/changed_things.h"

#include "common/callable.h"
#include "common/names.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

struct Table {
	/// By the things that they are about.
	std::unordered_map<uint64_t, std::vector<SCEntry>> entries;
	/// By the changes that are on them.
	std::unordered_map<uint64_t, SCEntry> changed;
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

const StringName &note_key() { return SC_NAME("_tallowmere_at_rest"); }

/// How many properties a tween leads on their ways.
const StringName &ways_key() { return SC_NAME("tallowmere_ways"); }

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

void write_note(Object *object) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found == table().entries.end()) {
		object->remove_meta(note_key());
		return;
	}
	Dictionary note;
	for (const SCEntry &each : found->second) {
		note[each->property.name] = each->rest;
		each->is_noted = true;
	}
	object->set_meta(note_key(), note);
}

} // namespace

// ---- Finding entries ----

const std::vector<SCEntry> *entries_of(const Object *object) {
	const auto found = table().entries.find(object->get_instance_id());
	return found == table().entries.end() ? nullptr : &found->second;
}

SCEntry find_entry(const Object *object, const SCNamedProperty &property) {
	if (const std::vector<SCEntry> *entries = entries_of(object)) {
		for (const SCEntry &each : *entries) {
			if (each->property.name == property.name) {
				return each;
			}
		}
	}
	return nullptr;
}

SCEntry entry_for(Object *object, const SCNamedProperty &property) {
	if (const SCEntry entry = find_entry(object, property)) {
		look_at(*entry, object);
		return entry;
	}
	put_itself_at_rest(object);
	forget_gone();
	const SCEntry entry = std::make_shared<SCChangedProperty>(object, property);
	table().entries[entry->object].push_back(entry);
	return entry;
}

SCEntry entry_with(uint64_t change) {
	const auto found = table().changed.find(change);
	return found == table().changed.end() ? nullptr : found->second;
}

SCChangeAt find_change(SCChangedProperty &entry, uint64_t change) {
	return std::find_if(entry.changes.begin(), entry.changes.end(),
			[change](const SCPassingChange &each) { return each.id == change; });
}

// ---- Changing them ----

void look_at(SCChangedProperty &entry, const Object *object) {
	uint64_t on_their_way = 0;
	for (size_t i = entry.changes.size(); i-- > 0;) {
		const SCPassingChange &change = entry.changes[i];
		if (change.way.is_null() || change.way->is_valid()) {
			on_their_way |= change.way.is_valid() ? change.parts : 0;
			continue;
		}
		const Variant come_to = entry.value_below_shades();
		const uint64_t parts = change.parts;
		remove_change(entry, entry.changes.begin() + (int64_t)i);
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

uint64_t new_change() { return ++table().last_change; }

void add_change(const SCEntry &entry, SCPassingChange &&change) {
	table().changed[change.id] = entry;
	if (change.way.is_valid()) {
		change.way->set_meta(ways_key(), (int64_t)change.way->get_meta(ways_key(), 0) + 1);
	}
	const auto first_shade = std::find_if(entry->changes.begin(), entry->changes.end(),
			[](const SCPassingChange &each) { return each.manner == SHADES; });
	change.parts &= entry->all_parts;
	entry->changes.insert(change.manner == COVERS ? first_shade : entry->changes.end(), std::move(change));
}

void remove_change(SCChangedProperty &entry, SCChangeAt change) {
	table().changed.erase(change->id);
	entry.changes.erase(change);
}

/// A tween can lead several properties along their ways. It is stopped with the last of them.
static void leave_way(const Ref<Tween> &way) {
	const int64_t others = (int64_t)way->get_meta(ways_key(), 1) - 1;
	way->set_meta(ways_key(), others);
	if (others == 0 && way->is_valid()) {
		way->kill();
		table().stopped.push_back(way);
	}
}

SCChangeAt break_off_change(SCChangedProperty &entry, SCChangeAt change) {
	if (change->way.is_valid()) {
		leave_way(change->way);
	}
	table().changed.erase(change->id);
	return entry.changes.erase(change);
}

void let_replaced_go_on() {
	const std::vector<Ref<Tween>> stopped = std::exchange(table().stopped, {});
	for (const Ref<Tween> &tween : stopped) {
		tween->emit_signal(SC_NAME("finished"));
	}
}

void change_below(SCChangedProperty &entry, const Variant &value, uint64_t parts) {
	for (size_t i = entry.changes.size(); i-- > 0;) {
		SCPassingChange &change = entry.changes[i];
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
			break_off_change(entry, entry.changes.begin() + (int64_t)i);
		}
	}
	if (parts) {
		entry.rest = entry.with(entry.rest, value, parts);
		entry.is_noted = false;
	}
}

// ---- Setting the thing ----

static void forget_if_over(const SCEntry &entry) {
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

static void set_now(const SCEntry &entry, Object *object) {
	const uint64_t time = ++entry->times_set;
	const Variant value = entry->made;
	entry->property.write(object, value);
	object = ObjectDB::get_instance(entry->object);
	if (!object || entry->times_set != time) {
		return;
	}
	entry->made = entry->property.read(object);
	if (entry->property.wakes_body) {
		with_twin<RigidBody2D, RigidBody3D>(object, [](auto *body) { wake(body); });
	}
	if (Node *ground = entry->property.has_layers ? Object::cast_to<Node>(object) : nullptr) {
		// Jolt lets sleep on what nothing holds up any more.
		wake_what_rests_on(shapes_of(ground));
	}
}

void land(const SCEntry &entry, Object *object) {
	if (std::exchange(entry->is_landing, false)) {
		set_now(entry, object);
		forget_if_over(entry);
	}
}

void land_all() {
	std::vector<SCEntry> landing;
	for (const auto &[object, entries] : table().entries) {
		std::copy_if(entries.begin(), entries.end(), std::back_inserter(landing),
				[](const SCEntry &each) { return each->is_landing; });
	}
	for (const SCEntry &entry : landing) {
		if (Object *object = ObjectDB::get_instance(entry->object)) {
			land(entry, object);
		}
	}
}

void bring(const SCEntry &entry) {
	Object *object = ObjectDB::get_instance(entry->object);
	if (!object) {
		return;
	}
	if (!entry->is_noted && !entry->changes.empty()) {
		write_note(object);
	}
	const Variant wanted = entry->value_with([&](const SCPassingChange &change) { return !entry->times_held; });
	if (wanted != entry->made) {
		entry->made = wanted;
		if (!entry->property.lands_later) {
			set_now(entry, object);
		} else if (!std::exchange(entry->is_landing, true)) {
			when_called(object, "change as the frame ends", [entry](Object *owner) {
				land(entry, owner);
			}).call_deferred();
		}
	}
	forget_if_over(entry);
}

// ---- Copies ----

Dictionary note_on_copy(const Object *object) {
	return entries_of(object) ? Dictionary() : (Dictionary)object->get_meta(note_key(), Dictionary());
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
			const SCOwnProperty *own = SCNamedProperty::of(property).own;
			if (ObjectDB::get_instance(id) && (own ? own->use : SCOwnProperty::ANYBODYS) == use) {
				set_for_good(copy, property, note[property]);
			}
		}
	}
}
