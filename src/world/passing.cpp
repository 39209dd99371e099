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
#include "common/name_map.h"
#include "common/names.h"
#include "common/tween_step.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace {

// ---- Properties ----

/// A property as the sources write it.
struct Named {
	StringName name;
	uint64_t parts = ALL_OF_IT;
	/// For what lies in the metadata, its name there.
	StringName meta;
	const SCOwnProperty *own = nullptr;
	bool has_layers = false;
	/// Physics may be busy with it, so it changes as the frame ends.
	bool lands_later = false;
	/// A body that has come to rest wouldn't notice.
	bool wakes_body = false;

	bool is_added() const { return own && own->use != SCOwnProperty::ANYBODYS; }
};

Named read_name(const String &text) {
	const String metadata = "metadata/";
	Named named;
	named.name = text.get_slice(":", 0);
	if (text.contains(":")) {
		named.parts = 0;
		const String letters = text.get_slice(":", 1);
		for (int64_t i = 0; i < letters.length(); i++) {
			const int64_t place =
					std::max(String("xyz").find(letters.substr(i, 1)), String("rgba").find(letters.substr(i, 1)));
			named.parts |= uint64_t(1) << place;
		}
	}
	if (text.begins_with(metadata)) {
		named.meta = text.substr(metadata.length());
	}
	named.own = SCOwnProperty::find(named.name);
	named.has_layers = named.name == SC_NAME("collision_layer") || named.name == SC_NAME("collision_mask");
	named.lands_later = named.name == SC_NAME("disabled") || named.name == SC_NAME("freeze");
	named.wakes_body = named.has_layers || named.name == SC_NAME("freeze") || named.name == SC_NAME("gravity_scale");
	return named;
}

const Named &named(const StringName &text) {
	static auto *const all = new SCNameTable<Named>;
	const auto found = all->find(text);
	return found != all->end() ? found->second : all->emplace(text, read_name(text)).first->second;
}

Variant read(const Object *object, const Named &property) {
	if (property.own) {
		return property.own->read(object);
	}
	if (property.meta.is_empty()) {
		return object->get(property.name);
	}
	return object->has_meta(property.meta) ? object->get_meta(property.meta) : Variant();
}

void write(Object *object, const Named &property, const Variant &value) {
	if (property.own) {
		property.own->write(object, value);
	} else if (property.meta.is_empty()) {
		object->set(property.name, value);
	} else if (value.get_type() == Variant::NIL) {
		object->remove_meta(property.meta);
	} else {
		object->set_meta(property.meta, value);
	}
}

// ---- Values in parts ----

template <typename T>
T mixed(T value, const T &other, uint64_t parts) {
	for (int i = 0; parts >> i; i++) {
		if (parts >> i & 1) {
			value[i] = other[i];
		}
	}
	return value;
}

template <typename T>
uint64_t differing(const T &a, const T &b, int count) {
	uint64_t parts = 0;
	for (int i = 0; i < count; i++) {
		parts |= uint64_t(a[i] != b[i]) << i;
	}
	return parts;
}

// ---- Entries ----

struct Change {
	uint64_t id;
	SCMake make;
	SCManner manner;
	uint64_t parts;
	bool ends_with_state = false;
	/// What takes the property to where it is at rest.
	Ref<Tween> way = {};
	/// What somebody else has made of these parts since, in place of what the change makes.
	Variant written = {};
	uint64_t written_parts = 0;
};

struct Entry {
	const uint64_t object;
	const Named &property;
	/// The numbers of a vector or a colour, the bits of a set of layers.
	uint64_t all_parts;
	Variant rest;
	/// What the changes made of it last, as the object has taken it.
	Variant made;
	/// How often it was set. Whoever sets it sees here whether somebody else has done so meanwhile.
	uint64_t times_set = 0;
	bool is_landing = false;
	bool is_noted = false;
	/// How many keep it at rest just now.
	int times_held = 0;
	/// Those that cover, then those that shade.
	std::vector<Change> changes;

	Entry(const Object *p_object, const Named &p_property) :
			object(p_object->get_instance_id()), property(p_property), rest(read(p_object, p_property)), made(rest) {
		switch (rest.get_type()) {
			case Variant::VECTOR2: all_parts = 0b11; break;
			case Variant::VECTOR3: all_parts = 0b111; break;
			case Variant::COLOR: all_parts = 0b1111; break;
			default: all_parts = p_property.has_layers ? ALL_OF_IT : 1;
		}
	}

	/// The value with these parts of the other one.
	Variant with(const Variant &value, const Variant &other, uint64_t parts) const {
		if (!parts || parts == all_parts || value.get_type() != other.get_type()) {
			return parts ? other : value;
		}
		switch (value.get_type()) {
			case Variant::VECTOR2: return mixed<Vector2>(value, other, parts);
			case Variant::VECTOR3: return mixed<Vector3>(value, other, parts);
			case Variant::COLOR: return mixed<Color>(value, other, parts);
			default: return int64_t(((uint64_t)value & ~parts) | ((uint64_t)other & parts));
		}
	}

	uint64_t parts_that_differ(const Variant &a, const Variant &b) const {
		if (a == b || a.get_type() != b.get_type()) {
			return a == b ? 0 : all_parts;
		}
		switch (a.get_type()) {
			case Variant::VECTOR2: return differing<Vector2>(a, b, 2);
			case Variant::VECTOR3: return differing<Vector3>(a, b, 3);
			case Variant::COLOR: return differing<Color>(a, b, 4);
			default: return property.has_layers ? (uint64_t)a ^ (uint64_t)b : all_parts;
		}
	}

	/// What those changes make of it that count.
	template <typename F>
	Variant value_with(F &&counts) const {
		Variant value = rest;
		for (const Change &change : changes) {
			if (counts(change)) {
				value = with(value, with(change.make(value), change.written, change.written_parts), change.parts);
			}
		}
		return value;
	}
	Variant value_below_shades() const {
		return value_with([](const Change &change) { return change.manner == COVERS; });
	}
};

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
	for (const Variant &property : properties) {
		if (ObjectDB::get_instance(id)) {
			set_for_good(copy, property, note[property]);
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
			if (change.way.is_valid()) {
				leave_way(change.way);
			}
			table().changed.erase(change.id);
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
	const Variant now = entry.is_landing ? entry.made : read(object, entry.property);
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
	write(object, entry->property, value);
	object = ObjectDB::get_instance(entry->object);
	if (!object || entry->times_set != time) {
		return;
	}
	entry->made = read(object, entry->property);
	if (entry->property.wakes_body) {
		with_twin<RigidBody2D, RigidBody3D>(object, [](auto *body) { body->set_sleeping(false); });
	}
}

class Landing final : public SCCallable {
	const EntryPtr entry;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		entry->is_landing = false;
		set_now(entry, owner);
		forget_if_over(entry);
	}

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
	const Named &changed = named(property);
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

void take_off_later(const Node *machine, double seconds, uint64_t change, bool runs_through_pause) {
	const EntryPtr entry = entry_with(change);
	if (const Object *object = entry ? ObjectDB::get_instance(entry->object) : nullptr) {
		call_after(machine, seconds, Callable(memnew(TakeOff(object, change))), runs_through_pause);
	}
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
	const Named &changed = named(property);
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
	const Named &changed = named(property);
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
	const Named &changed = named(property);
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
	const Named &asked = named(property);
	if (const EntryPtr entry = find_entry(object, asked)) {
		look_at(*entry, object);
		return entry->rest;
	}
	const Dictionary note = note_on_copy(object);
	return note.has(asked.name) ? note[asked.name] : read(object, asked);
}

Variant without_short_changes(const Object *object, const StringName &property) {
	const EntryPtr entry = find_entry(object, named(property));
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
	for (const EntryPtr &each : found->second) {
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

// ---- Properties that the engine hasn't ----

static const SCOwnProperty *first_own_property = nullptr;

SCOwnProperty::SCOwnProperty(
		const char *p_name, Use p_use, Variant (*p_read)(const Object *), void (*p_write)(Object *, const Variant &)) :
		name(p_name),
		use(p_use), read(p_read), write(p_write), next(first_own_property) {
	first_own_property = this;
}

const SCOwnProperty *SCOwnProperty::find(const StringName &p_name) {
	const SCOwnProperty *each = first_own_property;
	while (each && StringName(each->name) != p_name) {
		each = each->next;
	}
	return each;
}

/// What lies on top is taken off first and put back last.
template <typename F>
static SCHeldOff hold_off(const Object *object, F &&is_meant) {
	const auto found = table().entries.find(object->get_instance_id());
	if (found == table().entries.end()) {
		return nullptr;
	}
	std::vector<EntryPtr> added;
	std::copy_if(found->second.begin(), found->second.end(), std::back_inserter(added), is_meant);
	std::stable_sort(added.begin(), added.end(),
			[](const EntryPtr &a, const EntryPtr &b) { return a->property.own->use < b->property.own->use; });
	const auto hold = [](const EntryPtr &each, int change) {
		each->times_held += change;
		bring(each);
	};
	for (size_t i = added.size(); i-- > 0;) {
		hold(added[i], 1);
	}
	const auto put_back = [hold](std::vector<EntryPtr> *held) {
		for (const EntryPtr &each : *held) {
			hold(each, -1);
		}
		delete held;
	};
	return added.empty() ? nullptr : SCHeldOff(new std::vector<EntryPtr>(std::move(added)), put_back);
}

SCHeldOff hold_off_added(const Object *object, uint64_t but_for) {
	const EntryPtr stays_on = but_for ? entry_with(but_for) : nullptr;
	return hold_off(object, [&](const EntryPtr &each) { return each->property.is_added() && each != stays_on; });
}
SCHeldOff hold_off_own(const Object *object) {
	return hold_off(object, [](const EntryPtr &each) { return each->property.own != nullptr; });
}

// ---- For scripts ----

namespace {

Variant take_off_for_script(int64_t change) {
	take_off((uint64_t)change);
	return Variant();
}

} // namespace

SC_NATIVES(passing) { register_native_helper("take_off", &helper_of<&take_off_for_script>); }
