// A list of values; copies are handles to the same list. It may be typed and may be made read-only.
#pragma once

#include <godot_cpp/core/places.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <initializer_list>

namespace engine {
// Only named here, so what touches its contents, such as copying, moving and destroying a handle,
// has to be defined outside this header.
struct ArrayData;
}

namespace godot {

class Array {
	engine::ArrayData *list;
	friend struct engine::VariantAccess;

public:
	Array();
	Array(const Array &p_from);
	Array(Array &&p_other) noexcept;
	Array(const Array &p_base, int64_t p_type, const StringName &p_class_name, const Variant &p_script);
	// Braces prefer this constructor whenever they aren't empty, so an `Array` in braces can end
	// up as the single entry of a new list instead of being copied as a handle.
	Array(std::initializer_list<Variant> p_init);
	Array(const PackedByteArray &p_from);
	Array(const PackedInt32Array &p_from);
	Array(const PackedInt64Array &p_from);
	Array(const PackedFloat32Array &p_from);
	Array(const PackedFloat64Array &p_from);
	Array(const PackedStringArray &p_from);
	Array(const PackedVector2Array &p_from);
	Array(const PackedVector3Array &p_from);
	Array(const PackedColorArray &p_from);
	Array(const PackedVector4Array &p_from);
	~Array();
	Array &operator=(const Array &p_other);
	Array &operator=(Array &&p_other) noexcept;

	template <typename... Args>
	static Array make(Args... p_args) {
		// Each argument becomes one entry: `make(1, "a")` gives two, and `make(list)` gives one
		// entry that holds `list`. `make()` leaves the braces empty, which picks the default
		// constructor.
		return Array{Variant(p_args)...};
	}

	int64_t size() const;
	bool is_empty() const;
	void clear();
	int64_t hash() const;
	// Unlike `=`, which points this handle at the other list, this takes over the entries into the
	// present list, so its other handles see them too.
	void assign(const Array &p_array);
	Variant get(int64_t p_index) const;
	void set(int64_t p_index, const Variant &p_value);
	void push_back(const Variant &p_value);
	void push_front(const Variant &p_value);
	void append(const Variant &p_value);
	void append_array(const Array &p_array);
	int64_t resize(int64_t p_size);
	int64_t insert(int64_t p_position, const Variant &p_value);
	void remove_at(int64_t p_position);
	void fill(const Variant &p_value);
	void erase(const Variant &p_value);
	Variant front() const;
	Variant back() const;
	Variant pick_random() const;
	int64_t find(const Variant &p_what, int64_t p_from = 0) const;
	int64_t find_custom(const Callable &p_method, int64_t p_from = 0) const;
	int64_t rfind(const Variant &p_what, int64_t p_from = -1) const;
	int64_t rfind_custom(const Callable &p_method, int64_t p_from = -1) const;
	int64_t count(const Variant &p_value) const;
	bool has(const Variant &p_value) const;
	Variant pop_back();
	Variant pop_front();
	Variant pop_at(int64_t p_position);
	void sort();
	void sort_custom(const Callable &p_func);
	void shuffle();
	// The list must already be sorted in the order used for searching. With equal entries
	// `p_before` picks the side: for 2 in [1, 2, 2, 3], true gives 1 and false gives 3.
	int64_t bsearch(const Variant &p_value, bool p_before = true) const;
	int64_t bsearch_custom(const Variant &p_value, const Callable &p_func, bool p_before = true) const;
	void reverse();
	// Without `p_deep` only the outer list is new: a list nested in it is still shared with the
	// original.
	Array duplicate(bool p_deep = false) const;
	Array duplicate_deep(int64_t p_deep_subresources_mode = 1) const;
	Array slice(int64_t p_begin, int64_t p_end = 2147483647, int64_t p_step = 1, bool p_deep = false) const;
	Array filter(const Callable &p_method) const;
	Array map(const Callable &p_method) const;
	Variant reduce(const Callable &p_method, const Variant &p_accum = Variant()) const;
	bool any(const Callable &p_method) const;
	bool all(const Callable &p_method) const;
	Variant max() const;
	Variant min() const;
	bool is_typed() const;
	bool is_same_typed(const Array &p_array) const;
	int64_t get_typed_builtin() const;
	StringName get_typed_class_name() const;
	Variant get_typed_script() const;
	void make_read_only();
	bool is_read_only() const;

	bool operator==(const Array &p_other) const;
	bool operator!=(const Array &p_other) const { return !(*this == p_other); }
	bool operator<(const Array &p_other) const;
	// Derived from `<` alone: if neither list is less than the other, both `<=` and `>=` hold,
	// whatever `==` says.
	bool operator<=(const Array &p_other) const { return !(p_other < *this); }
	bool operator>(const Array &p_other) const { return p_other < *this; }
	bool operator>=(const Array &p_other) const { return !(*this < p_other); }
	Array operator+(const Array &p_other) const;

	const Variant &operator[](int64_t p_index) const;
	// Hands out the entry itself, so this class doesn't see what is assigned to it. Don't keep the
	// reference while any handle may change the list's size.
	Variant &operator[](int64_t p_index);

	typedef engine::Place<Variant> Iterator;
	typedef engine::Place<const Variant> ConstIterator;
	/// Loops ask for these on a list that isn't const. One that can only be read refuses them with an error.
	Iterator begin();
	Iterator end();
	// Chosen for a const handle; bind a read-only list to a `const Array &` to loop over it.
	ConstIterator begin() const;
	ConstIterator end() const;

	void set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script);
	/// Makes this a handle to the other's list.
	void _ref(const Array &p_from) const;
};

} // namespace godot
