// `begin(list)` and `end(list)` for the standard library's algorithms, which can't use the binding library's own: those
// are for loops.
#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <iterator>

using namespace godot;

/// It asks the list for each value, since one that can only be read doesn't lend them out side by side.
class SCPlaceInList {
	const Array *list;
	int64_t index;

public:
	using iterator_category = std::input_iterator_tag;
	using value_type = Variant;
	using difference_type = int64_t;
	using pointer = const Variant *;
	using reference = const Variant &;

	SCPlaceInList(const Array &p_list, int64_t p_index) : list(&p_list), index(p_index) {}
	reference operator*() const { return (*list)[index]; }
	SCPlaceInList &operator++() {
		index++;
		return *this;
	}
	bool operator==(const SCPlaceInList &p_other) const { return index == p_other.index; }
	bool operator!=(const SCPlaceInList &p_other) const { return index != p_other.index; }
};

namespace godot {
inline SCPlaceInList begin(const Array &p_list) { return SCPlaceInList(p_list, 0); }
inline SCPlaceInList end(const Array &p_list) { return SCPlaceInList(p_list, p_list.size()); }
} // namespace godot
