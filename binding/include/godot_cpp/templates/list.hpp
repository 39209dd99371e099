// The list that property hooks append to.
#pragma once

#include <list>

namespace godot {

// Wraps `std::list`, so adding at either end leaves iterators and references to the other items
// valid; the size is narrowed to an int.
template <typename T>
class List {
	std::list<T> items;

public:
	void push_back(const T &p_value) { items.push_back(p_value); }
	void push_front(const T &p_value) { items.push_front(p_value); }
	int size() const { return (int)items.size(); }
	auto begin() const { return items.begin(); }
	auto end() const { return items.end(); }
	auto begin() { return items.begin(); }
	auto end() { return items.end(); }
};

} // namespace godot
