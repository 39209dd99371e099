// A list of plain values.
#pragma once

#include <cstdint>
#include <vector>

namespace godot {

// Wraps `std::vector` with signed sizes; an index must lie from 0 to size() - 1, and push_back can
// end earlier references and iterators.
template <typename T>
class Vector {
	std::vector<T> items;

public:
	int64_t size() const { return (int64_t)items.size(); }
	const T &operator[](int64_t p_index) const { return items[p_index]; }
	void push_back(const T &p_value) { items.push_back(p_value); }
	auto begin() const { return items.begin(); }
	auto end() const { return items.end(); }
};

} // namespace godot
