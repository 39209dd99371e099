// Tables of values by key, and what typed lists and tables have in common.
#include "core/containers.hpp"
#include "core/object_access.hpp"
#include "core/script_instance.hpp"

#include <algorithm>

using namespace godot;
using engine::DictionaryData;
using engine::DictionaryEntry;
using engine::VariantAccess;

namespace engine {

namespace {

// The check is "greater than", so a copy that starts at depth 0 gets through 101 nested levels, 0
// to 100. changed_copy counts its outermost call as 1 and gets through 100.
constexpr int DEEPEST = 100;
/// Tells the walks of copies from others.
constexpr char copying = 0;

/// The containers that are being walked through, from the outermost.
thread_local std::vector<std::pair<const void *, const void *>> way;

// Lists and tables go back to deep_equal one level deeper, so that the depth and the walk cover
// them too. A pair of different kinds, such as a list and a table, is left to hash_compare.
bool same_value(const Variant &p_a, const Variant &p_b, int p_depth) {
	if (p_a.get_type() == Variant::ARRAY && p_b.get_type() == Variant::ARRAY) {
		return deep_equal(VariantAccess::get<Array>(p_a), VariantAccess::get<Array>(p_b), p_depth + 1);
	}
	if (p_a.get_type() == Variant::DICTIONARY && p_b.get_type() == Variant::DICTIONARY) {
		return deep_equal(VariantAccess::get<Dictionary>(p_a), VariantAccess::get<Dictionary>(p_b), p_depth + 1);
	}
	return p_a.hash_compare(p_b);
}

// A shallow copy shares nested lists and tables with the original. A deep one sends them through
// the overloads that take a depth, since Variant::duplicate is given none and the count would
// start afresh.
Variant copy_of(const Variant &p_value, bool p_deep, int p_depth) {
	if (!p_deep) {
		return p_value;
	}
	switch (p_value.get_type()) {
		case Variant::ARRAY: return duplicate(VariantAccess::get<Array>(p_value), true, p_depth + 1);
		case Variant::DICTIONARY: return duplicate(VariantAccess::get<Dictionary>(p_value), true, p_depth + 1);
		default: return p_value.duplicate(true);
	}
}

} // namespace

// The search must come before the push, or each container would find itself. Both halves of the
// pair have to match: a list met again beside a different partner is a new comparison. Copying a
// list A that holds A notes (A, copying), and the inner call finds that pair.
Walk::Walk(const void *p_container, const void *p_with) {
	goes_round = std::find(way.begin(), way.end(), std::pair(p_container, p_with)) != way.end();
	way.push_back({p_container, p_with});
}
// Takes off whatever was noted last, so walks must end in the reverse order of their start, on the
// same thread. Local variables see to that, also on an early return.
Walk::~Walk() { way.pop_back(); }

// r_value is changed only when the answer is true; a refused value stays as it came. Built-in
// types are settled by type alone, objects by class and then by script.
bool ElementType::accept(Variant &r_value, const char *p_operation, const char *p_container) const {
	if (any()) {
		return true;
	}
	const Variant::Type given = r_value.get_type();
	const auto refuse = [&](const String &p_given, const String &p_wanted) {
		ERR_PRINT(String("Attempted to ") + p_operation + " a variable of type '" + p_given + "' into a " +
				p_container + " of type '" + p_wanted + "'.");
		return false;
	};
	if (type != Variant::OBJECT) {
		if (given == type) {
			return true;
		}
		// Goes one way only: 3 becomes 3.0 in a container of floats, but 3.0 is refused by a
		// container of integers.
		if (type == Variant::FLOAT && given == Variant::INT) {
			r_value = r_value.operator double();
			return true;
		}
		if (type == Variant::STRING && given == Variant::STRING_NAME) {
			r_value = r_value.operator String();
			return true;
		}
		if (type == Variant::STRING_NAME && given == Variant::STRING) {
			r_value = r_value.operator StringName();
			return true;
		}
		return refuse(Variant::get_type_name(given), Variant::get_type_name(type));
	}
	// Null and an object value without an id are both stored as a null object, so every typed
	// object container takes null. A freed object still has its id and goes on to the check below.
	if (given == Variant::NIL || (given == Variant::OBJECT && !VariantAccess::object_id(r_value))) {
		r_value = Variant((const Object *)nullptr);
		return true;
	}
	const Object *object = r_value.get_validated_object();
	if (!object) {
		return refuse(
				given == Variant::OBJECT ? String("previously freed") : Variant::get_type_name(given), class_name);
	}
	if (!class_name.is_empty() && !object->is_class(class_name)) {
		return refuse(object->get_class(), class_name);
	}
	const Ref<Script> wanted = script;
	if (wanted.is_null()) {
		return true;
	}
	// Climbs from the object's own script through its bases, so a script that extends the wanted
	// one passes. An object without a script never enters the loop and is refused.
	for (Ref<Script> own = object->get_script(); own.is_valid(); own = own->get_base_script()) {
		if (own == wanted) {
			return true;
		}
	}
	return refuse(object->get_class(), wanted->get_global_name());
}

// Null for untyped and object elements; else what the type's constructor gives without arguments,
// such as 0 for an integer.
Variant ElementType::empty_value() const {
	GDExtensionCallError error;
	return any() || type == Variant::OBJECT ? Variant() : construct(type, nullptr, 0, error);
}

// The table itself: entries hang in buckets by their hash and in a chain by their age.

DictionaryEntry *DictionaryData::find(const Variant &p_key) const {
	// Needed for more than speed: a new or cleared table has no buckets, and size() - 1 would wrap
	// round to a huge index.
	if (!count) {
		return nullptr;
	}
	const uint32_t hash = p_key.hash();
	// The mask stands in for a remainder, which works because the number of buckets is a power of
	// two. With 8 buckets, hashes 21 and 29 both land in bucket 5, hence the comparison of full
	// hashes before that of keys.
	for (DictionaryEntry *entry = buckets[hash & (buckets.size() - 1)]; entry; entry = entry->in_bucket) {
		if (entry->hash == hash && entry->key.hash_compare(p_key)) {
			return entry;
		}
	}
	return nullptr;
}

// Entries stay where they are in memory and in the chain of age; only their bucket links are made
// anew, from the stored hashes. With 16 buckets, hash 21 stays in bucket 5 and 29 moves to 13.
// p_buckets must be a power of two.
void DictionaryData::spread(size_t p_buckets) {
	buckets.assign(p_buckets, nullptr);
	for (DictionaryEntry *entry = first; entry; entry = entry->after) {
		DictionaryEntry *&bucket = buckets[entry->hash & (p_buckets - 1)];
		entry->in_bucket = bucket;
		bucket = entry;
	}
}

DictionaryEntry *DictionaryData::add(const Variant &p_key) {
	// Holds the average at one entry per bucket or fewer: the ninth entry takes 8 buckets to 16.
	// It has to come before the reference to a bucket is taken below, as spreading replaces what
	// that would refer to.
	if (count >= (int64_t)buckets.size()) {
		spread(buckets.empty() ? 8 : buckets.size() * 2);
	}
	// No look for an equal key is made here, so callers must have tried find first, or the table
	// would hold the key twice. The value starts as null for the caller to fill.
	DictionaryEntry *entry = new DictionaryEntry{p_key, Variant(), p_key.hash()};
	DictionaryEntry *&bucket = buckets[entry->hash & (buckets.size() - 1)];
	entry->in_bucket = bucket;
	bucket = entry;
	entry->before = last;
	(last ? last->after : first) = entry;
	last = entry;
	count++;
	return entry;
}

void DictionaryData::remove(DictionaryEntry *p_entry) {
	// Points at the link rather than the entry, so the head of a bucket needs no case of its own.
	// The entry must belong to this table, since the loop has no other end.
	DictionaryEntry **link = &buckets[p_entry->hash & (buckets.size() - 1)];
	while (*link != p_entry) {
		link = &(*link)->in_bucket;
	}
	*link = p_entry->in_bucket;
	(p_entry->before ? p_entry->before->after : first) = p_entry->after;
	(p_entry->after ? p_entry->after->before : last) = p_entry->before;
	count--;
	// Last, because the end of a key or value may run code that looks at this table; by now links
	// and count are right.
	delete p_entry;
}

void DictionaryData::clear() {
	// Emptied first: what a value's end sets off may look at this table.
	DictionaryEntry *entry = first;
	first = last = nullptr;
	count = 0;
	// Leaves no buckets at all, so the next add starts again with 8. The element types and the
	// read-only mark are untouched.
	buckets.clear();
	while (entry) {
		DictionaryEntry *next = entry->after;
		delete entry;
		entry = next;
	}
}

// The table must not be empty: there is no first entry to read then. Together with next_key it
// goes through a table by age.
Variant first_key(const Dictionary &p_table) { return VariantAccess::table(p_table)->first->key; }

Array duplicate(const Array &p_list, bool p_deep, int p_depth) {
	Array copy;
	// The address of `copying` is the partner in all copies of lists and tables, so a list inside
	// a table inside that same list is noticed.
	const Walk walk(VariantAccess::identity(p_list), &copying);
	// A container inside itself gives an empty, untyped list at that place, while the copy around
	// it goes on.
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST || walk.goes_round, copy, "Max recursion reached");
	copy.set_typed((uint32_t)p_list.get_typed_builtin(), p_list.get_typed_class_name(), p_list.get_typed_script());
	for (const Variant &item : p_list) {
		copy.push_back(copy_of(item, p_deep, p_depth));
	}
	return copy;
}

Variant changed_copy(
		const Variant &p_container, bool p_keep_types, const std::function<Variant(const Variant &)> &p_change) {
	// The recursion runs through p_change, which has no parameter for depth, so the count is kept
	// per thread and lowered by Deeper on each way out.
	thread_local int depth = 0;
	struct Deeper {
		Deeper() { depth++; }
		~Deeper() { depth--; }
	} const deeper;
	ERR_FAIL_COND_V_MSG(depth > DEEPEST, Variant(), "Max recursion reached");
	if (p_container.get_type() == Variant::ARRAY) {
		const Array list = p_container;
		// The duplicate is made for its types; its elements are all overwritten below. The resize
		// matters for the plain list, which starts empty.
		Array copy = p_keep_types ? list.duplicate() : Array();
		copy.resize(list.size());
		for (int64_t i = 0; i < list.size(); i++) {
			copy[i] = p_change(list[i]);
		}
		return copy;
	}
	if (p_container.get_type() == Variant::DICTIONARY) {
		const Dictionary table = p_container;
		Dictionary copy = p_keep_types ? table.duplicate() : Dictionary();
		// Drops the entries but keeps the key and value types. Keys that p_change turns into the
		// same one end up as a single entry with the later value.
		copy.clear();
		for (const Variant &key : table.keys()) {
			copy[p_change(key)] = p_change(table[key]);
		}
		return copy;
	}
	return p_container;
}

bool deep_equal(const Array &p_a, const Array &p_b, int p_depth) {
	const Walk walk(VariantAccess::identity(p_a), VariantAccess::identity(p_b));
	// A pair already being compared counts as equal, so the other elements decide. With a = [a]
	// and b = [b], the inner step meets (a, b) again and the lists are equal.
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST || walk.goes_round, true, "Max recursion reached");
	if (p_a.size() != p_b.size()) {
		return false;
	}
	for (int64_t i = 0; i < p_a.size(); i++) {
		if (!same_value(p_a[i], p_b[i], p_depth)) {
			return false;
		}
	}
	return true;
}

} // namespace engine

#define REFUSE_READ_ONLY(...) ERR_FAIL_COND_V_MSG(table->read_only, __VA_ARGS__, "Dictionary is in read-only state.")

static void drop(DictionaryData *p_table) {
	// fetch_sub gives the count from before, so 1 means that this was the last handle.
	if (p_table->handles.fetch_sub(1) == 1) {
		delete p_table;
	}
}

Dictionary::Dictionary() : table(new DictionaryData) {}
Dictionary::Dictionary(const Dictionary &p_from) : table(p_from.table) { table->handles++; }
// The source gets a fresh table because the methods use `table` without a check for null.
Dictionary::Dictionary(Dictionary &&p_other) noexcept : table(p_other.table) { p_other.table = new DictionaryData; }
Dictionary::Dictionary(const Dictionary &p_base, int64_t p_key_type, const StringName &p_key_class_name,
		const Variant &p_key_script, int64_t p_value_type, const StringName &p_value_class_name,
		const Variant &p_value_script) :
		Dictionary() {
	// Types come before the entries, so that assign passes each one through them, converting or
	// refusing it.
	set_typed((uint32_t)p_key_type, p_key_class_name, p_key_script, (uint32_t)p_value_type, p_value_class_name,
			p_value_script);
	assign(p_base);
}
Dictionary::~Dictionary() { drop(table); }
Dictionary &Dictionary::operator=(const Dictionary &p_other) {
	// Raised before the drop: when a sole handle is assigned to itself the count goes 1, 2, 1
	// instead of reaching 0 and deleting the table.
	p_other.table->handles++;
	drop(table);
	table = p_other.table;
	return *this;
}
Dictionary &Dictionary::operator=(Dictionary &&p_other) noexcept {
	std::swap(table, p_other.table);
	return *this;
}

int64_t Dictionary::size() const { return table->count; }
bool Dictionary::is_empty() const { return table->count == 0; }
void Dictionary::clear() {
	REFUSE_READ_ONLY();
	table->clear();
}
void Dictionary::assign(const Dictionary &p_dictionary) {
	REFUSE_READ_ONLY();
	// A handle of its own keeps the source alive, as p_dictionary may be a reference to a value
	// that lies in the table about to be cleared.
	const Dictionary from = p_dictionary;
	if (from.table == table) {
		return;
	}
	table->clear();
	for (DictionaryEntry *entry = from.table->first; entry; entry = entry->after) {
		set(entry->key, entry->value);
	}
}
void Dictionary::sort() {
	REFUSE_READ_ONLY();
	Array names = keys();
	names.sort();
	// Shallow, and holds the values while the table is emptied. The same table is filled again, so
	// other handles to it see the new order, but references to its values do not outlast this.
	const Dictionary before = duplicate();
	table->clear();
	for (const Variant &key : names) {
		set(key, before[key]);
	}
}
void Dictionary::merge(const Dictionary &p_dictionary, bool p_overwrite) {
	REFUSE_READ_ONLY();
	for (DictionaryEntry *entry = p_dictionary.table->first; entry; entry = entry->after) {
		// A key that is overwritten keeps its place in the order; new keys go to the end.
		if (p_overwrite || !has(entry->key)) {
			set(entry->key, entry->value);
		}
	}
}
Dictionary Dictionary::merged(const Dictionary &p_dictionary, bool p_overwrite) const {
	Dictionary both = duplicate();
	both.merge(p_dictionary, p_overwrite);
	return both;
}
bool Dictionary::has(const Variant &p_key) const { return table->find(p_key) != nullptr; }
bool Dictionary::has_all(const Array &p_keys) const {
	for (const Variant &key : p_keys) {
		if (!has(key)) {
			return false;
		}
	}
	return true;
}
// Goes through the entries from the oldest, so of several equal values the first one added wins.
// Null means not found, or a key that is null.
Variant Dictionary::find_key(const Variant &p_value) const {
	for (DictionaryEntry *entry = table->first; entry; entry = entry->after) {
		if (entry->value.hash_compare(p_value)) {
			return entry->key;
		}
	}
	return Variant();
}
bool Dictionary::erase(const Variant &p_key) {
	REFUSE_READ_ONLY(false);
	DictionaryEntry *entry = table->find(p_key);
	if (!entry) {
		return false;
	}
	// The value lives on until the table is whole again.
	const Variant dropped = entry->value;
	table->remove(entry);
	return true;
}
int64_t Dictionary::hash() const { return Variant(*this).hash(); }
// The list is separate from the table, so callers can change the table while they go through it.
// Its order is that of values(), index by index.
Array Dictionary::keys() const {
	Array names;
	if (!table->key_type.any()) {
		names.set_typed(table->key_type.type, table->key_type.class_name, table->key_type.script);
	}
	for (DictionaryEntry *entry = table->first; entry; entry = entry->after) {
		names.push_back(entry->key);
	}
	return names;
}
Array Dictionary::values() const {
	Array held;
	if (!table->value_type.any()) {
		held.set_typed(table->value_type.type, table->value_type.class_name, table->value_type.script);
	}
	for (DictionaryEntry *entry = table->first; entry; entry = entry->after) {
		held.push_back(entry->value);
	}
	return held;
}

Dictionary engine::duplicate(const Dictionary &p_table, bool p_deep, int p_depth) {
	Dictionary copy;
	const engine::Walk walk(VariantAccess::identity(p_table), &copying);
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST || walk.goes_round, copy, "Max recursion reached");
	// Must come before the first entry, since set_typed refuses a table that is not empty.
	copy.set_typed((uint32_t)p_table.get_typed_key_builtin(), p_table.get_typed_key_class_name(),
			p_table.get_typed_key_script(), (uint32_t)p_table.get_typed_value_builtin(),
			p_table.get_typed_value_class_name(), p_table.get_typed_value_script());
	const Array keys = p_table.keys();
	for (const Variant &key : keys) {
		copy.set(copy_of(key, p_deep, p_depth), copy_of(p_table[key], p_deep, p_depth));
	}
	return copy;
}

bool engine::deep_equal(const Dictionary &p_a, const Dictionary &p_b, int p_depth) {
	const engine::Walk walk(VariantAccess::identity(p_a), VariantAccess::identity(p_b));
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST || walk.goes_round, true, "Max recursion reached");
	if (p_a.size() != p_b.size()) {
		return false;
	}
	// Order does not matter. With equal sizes and unique keys, finding each key of one table in
	// the other is enough. Keys are matched by find, only values by same_value.
	for (const Variant &key : p_a.keys()) {
		if (!p_b.has(key) || !same_value(p_a[key], p_b[key], p_depth)) {
			return false;
		}
	}
	return true;
}

Dictionary Dictionary::duplicate(bool p_deep) const { return engine::duplicate(*this, p_deep, 0); }
Dictionary Dictionary::duplicate_deep(int64_t p_deep_subresources_mode) const { return duplicate(true); }

Variant Dictionary::get(const Variant &p_key, const Variant &p_default) const {
	const DictionaryEntry *entry = table->find(p_key);
	// The default stands in for a missing key only; a stored null is given back as null.
	return entry ? entry->value : p_default;
}
Variant Dictionary::get_or_add(const Variant &p_key, const Variant &p_default) {
	const DictionaryEntry *entry = table->find(p_key);
	if (entry) {
		return entry->value;
	}
	set(p_key, p_default);
	// Read back rather than returning p_default, since set may have converted it: a default of 1
	// in a table of floats comes back as 1.0. If set refused it, the answer is null.
	return get(p_key, Variant());
}
bool Dictionary::set(const Variant &p_key, const Variant &p_value) {
	REFUSE_READ_ONLY(false);
	// Copies, because accept converts in place. Both are checked before the table is touched, so a
	// refusal changes nothing in it.
	Variant key = p_key;
	Variant value = p_value;
	if (!table->key_type.accept(key, "use", "TypedDictionary.Key") ||
			!table->value_type.accept(value, "set", "TypedDictionary.Value")) {
		return false;
	}
	// Looks for the converted key, the form in which it is stored: 1 is sought as 1.0 where keys
	// are floats.
	DictionaryEntry *entry = table->find(key);
	// The swap leaves the old value in the local variable, so it ends only after the table is
	// whole again.
	std::swap((entry ? entry : table->add(key))->value, value);
	return true;
}

bool Dictionary::is_typed_key() const { return !table->key_type.any(); }
bool Dictionary::is_typed_value() const { return !table->value_type.any(); }
bool Dictionary::is_typed() const { return is_typed_key() || is_typed_value(); }
bool Dictionary::is_same_typed_key(const Dictionary &p_other) const {
	return table->key_type == p_other.table->key_type;
}
bool Dictionary::is_same_typed_value(const Dictionary &p_other) const {
	return table->value_type == p_other.table->value_type;
}
bool Dictionary::is_same_typed(const Dictionary &p_other) const {
	return is_same_typed_key(p_other) && is_same_typed_value(p_other);
}
int64_t Dictionary::get_typed_key_builtin() const { return table->key_type.type; }
int64_t Dictionary::get_typed_value_builtin() const { return table->value_type.type; }
StringName Dictionary::get_typed_key_class_name() const { return table->key_type.class_name; }
StringName Dictionary::get_typed_value_class_name() const { return table->value_type.class_name; }
Variant Dictionary::get_typed_key_script() const { return table->key_type.script; }
Variant Dictionary::get_typed_value_script() const { return table->value_type.script; }
void Dictionary::set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
		uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script) {
	REFUSE_READ_ONLY();
	// Entries already present would never be checked against the new types.
	ERR_FAIL_COND_MSG(!is_empty(), "Type can only be set when dictionary is empty.");
	table->key_type = {(Variant::Type)p_key_type, p_key_class_name, p_key_script};
	table->value_type = {(Variant::Type)p_value_type, p_value_class_name, p_value_script};
}
// The mark lies in the shared table, so it holds for every handle to it. A duplicate starts out
// writable.
void Dictionary::make_read_only() { table->read_only = true; }
bool Dictionary::is_read_only() const { return table->read_only; }
bool Dictionary::recursive_equal(const Dictionary &p_dictionary, int64_t p_recursion_count) const {
	return engine::deep_equal(*this, p_dictionary, (int)p_recursion_count);
}
bool Dictionary::operator==(const Dictionary &p_other) const {
	// The same table is equal without a walk, even when it holds itself.
	return table == p_other.table || engine::deep_equal(*this, p_other, 0);
}

const Variant &Dictionary::operator[](const Variant &p_key) const {
	static const Variant nothing;
	const DictionaryEntry *entry = table->find(p_key);
	// Some versions of the engine end the game here.
	ERR_FAIL_NULL_V_MSG(entry, nothing, "Bug: Dictionary::operator[] used when there was no value for the given key.");
	return entry->value;
}
Variant &Dictionary::operator[](const Variant &p_key) {
	DictionaryEntry *entry = table->find(p_key);
	if (table->read_only) {
		// What is written to a read-only table is lost.
		table->scratch = entry ? entry->value : Variant();
		return table->scratch;
	}
	if (entry) {
		return entry->value;
	}
	Variant key = p_key;
	if (!table->key_type.accept(key, "use", "TypedDictionary.Key")) {
		table->scratch = Variant();
		return table->scratch;
	}
	// The key may have been converted, and that form may already be present; add would not notice.
	// A key still missing gets an entry with null, so even reading through this operator adds it.
	entry = table->find(key);
	return entry ? entry->value : table->add(key)->value;
}

bool engine::next_key(const Dictionary &p_table, Variant &r_key) {
	// r_key serves as the place reached. It stays as it was when the answer is false: at the last
	// entry, or when its key is no longer in the table.
	const DictionaryEntry *entry = engine::VariantAccess::table(p_table)->find(r_key);
	if (!entry || !entry->after) {
		return false;
	}
	r_key = entry->after->key;
	return true;
}
