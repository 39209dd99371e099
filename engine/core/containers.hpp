// What stands behind the handles of Array and Dictionary.
#pragma once

#include "core/variant_access.hpp"

#include <vector>

namespace engine {

/// The type that the elements of a typed container must have.
struct ElementType {
	Variant::Type type = Variant::NIL;
	StringName class_name;
	Variant script;

	bool any() const { return type == Variant::NIL; }
	bool operator==(const ElementType &p_other) const {
		return type == p_other.type && class_name == p_other.class_name && script == p_other.script;
	}
	/// Converts the value where the engine does so by itself; else reports what was tried and answers false.
	bool accept(Variant &r_value, const char *p_operation, const char *p_container) const;
	Variant empty_value() const;
};

struct ArrayData {
	std::atomic<int> handles = 1;
	std::vector<Variant> items;
	ElementType type;
	bool read_only = false;
	Variant scratch;
};

inline const std::vector<Variant> &items_of(const Array &p_list) { return VariantAccess::list(p_list)->items; }

/// A table's entries are nodes, so that a reference to a value stays good while others come and go.
struct DictionaryEntry {
	Variant key;
	Variant value;
	uint32_t hash;
	DictionaryEntry *in_bucket = nullptr;
	DictionaryEntry *before = nullptr;
	DictionaryEntry *after = nullptr;
};

struct DictionaryData {
	std::atomic<int> handles = 1;
	std::vector<DictionaryEntry *> buckets;
	DictionaryEntry *first = nullptr;
	DictionaryEntry *last = nullptr;
	int64_t count = 0;
	ElementType key_type;
	ElementType value_type;
	bool read_only = false;
	Variant scratch;

	~DictionaryData() { clear(); }
	DictionaryEntry *find(const Variant &p_key) const;
	DictionaryEntry *add(const Variant &p_key);
	void remove(DictionaryEntry *p_entry);
	void clear();

private:
	void spread(size_t p_buckets);
};

/// Notes a list or table on a walk through what lies in it. A container that holds itself twice has more ways through it
/// than a depth limit could ever end.
class Walk {
public:
	/// p_with: what the container is compared with, or what tells this kind of walk from others.
	Walk(const void *p_container, const void *p_with);
	~Walk();
	Walk(const Walk &) = delete;
	void operator=(const Walk &) = delete;

	/// It is inside itself, so there is nothing new to find.
	bool goes_round = false;
};

Array duplicate(const Array &p_list, bool p_deep, int p_depth);
Dictionary duplicate(const Dictionary &p_table, bool p_deep, int p_depth);
/// A copy of a list or table in which something else stands for each value and key; the types of its elements are kept
/// or dropped. Other values are given back.
Variant changed_copy(
		const Variant &p_container, bool p_keep_types, const std::function<Variant(const Variant &)> &p_change);
bool deep_equal(const Array &p_a, const Array &p_b, int p_depth);
bool deep_equal(const Dictionary &p_a, const Dictionary &p_b, int p_depth);

} // namespace engine
