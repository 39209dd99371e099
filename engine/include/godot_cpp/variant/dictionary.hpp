// A table of values by key, in the order in which the keys came; copies are handles to the same table.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace engine {
// Gives access to a keyed table through a pointer to a type that is only declared here, so code
// using this header doesn't depend on the table's layout. Since a copied Dictionary shares the
// table, a write through one handle shows in the others; duplicate gives a table of its own. Keys
// and values can each be bound to a type, through the long constructor or set_typed.
struct DictionaryData;
}

namespace godot {

class Dictionary {
	// Has no initialiser, so each constructor has to set it.
	engine::DictionaryData *table;
	friend struct engine::VariantAccess;

public:
	Dictionary();
	Dictionary(const Dictionary &p_from);
	Dictionary(Dictionary &&p_other) noexcept;
	Dictionary(const Dictionary &p_base, int64_t p_key_type, const StringName &p_key_class_name,
			const Variant &p_key_script, int64_t p_value_type, const StringName &p_value_class_name,
			const Variant &p_value_script);
	~Dictionary();
	Dictionary &operator=(const Dictionary &p_other);
	Dictionary &operator=(Dictionary &&p_other) noexcept;

	int64_t size() const;
	bool is_empty() const;
	void clear();
	void assign(const Dictionary &p_dictionary);
	void sort();
	// With p_overwrite false, keys that both tables have keep this table's value: {a: 1} merged
	// with {a: 2, b: 3} gives {a: 1, b: 3}. With true, a becomes 2.
	void merge(const Dictionary &p_dictionary, bool p_overwrite = false);
	Dictionary merged(const Dictionary &p_dictionary, bool p_overwrite = false) const;
	bool has(const Variant &p_key) const;
	bool has_all(const Array &p_keys) const;
	Variant find_key(const Variant &p_value) const;
	bool erase(const Variant &p_key);
	int64_t hash() const;
	Array keys() const;
	Array values() const;
	Dictionary duplicate(bool p_deep = false) const;
	Dictionary duplicate_deep(int64_t p_deep_subresources_mode = 1) const;
	Variant get(const Variant &p_key, const Variant &p_default) const;
	// Not const, unlike get: a missing key is added with p_default.
	Variant get_or_add(const Variant &p_key, const Variant &p_default = Variant());
	bool set(const Variant &p_key, const Variant &p_value);
	bool is_typed() const;
	bool is_typed_key() const;
	bool is_typed_value() const;
	bool is_same_typed(const Dictionary &p_dictionary) const;
	bool is_same_typed_key(const Dictionary &p_dictionary) const;
	bool is_same_typed_value(const Dictionary &p_dictionary) const;
	int64_t get_typed_key_builtin() const;
	int64_t get_typed_value_builtin() const;
	StringName get_typed_key_class_name() const;
	StringName get_typed_value_class_name() const;
	Variant get_typed_key_script() const;
	Variant get_typed_value_script() const;
	void make_read_only();
	bool is_read_only() const;
	bool recursive_equal(const Dictionary &p_dictionary, int64_t p_recursion_count) const;

	bool operator==(const Dictionary &p_other) const;
	bool operator!=(const Dictionary &p_other) const { return !(*this == p_other); }

	const Variant &operator[](const Variant &p_key) const;
	// The reference allows d[key] = value. Don't hold on to it while keys are added or removed, as
	// nothing here promises that the slot stays in place.
	Variant &operator[](const Variant &p_key);

	void set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
			uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script);
};

} // namespace godot
