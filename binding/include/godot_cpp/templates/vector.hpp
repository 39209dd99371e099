// A list of plain values.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <initializer_list>
#include <vector>

namespace godot {

template <typename T>
class Vector {
	std::vector<T> items;

public:
	Vector() {}
	Vector(std::initializer_list<T> p_init) : items(p_init) {}

	int64_t size() const { return (int64_t)items.size(); }
	bool is_empty() const { return items.empty(); }
	const T *ptr() const { return items.data(); }
	T *ptrw() { return items.data(); }
	const T &operator[](int64_t p_index) const { return items[p_index]; }
	T &write(int64_t p_index) { return items[p_index]; }
	void push_back(const T &p_value) { items.push_back(p_value); }
	void append(const T &p_value) { items.push_back(p_value); }
	void remove_at(int64_t p_index) { items.erase(items.begin() + p_index); }
	void resize(int64_t p_size) { items.resize(p_size); }
	void clear() { items.clear(); }
	auto begin() const { return items.begin(); }
	auto end() const { return items.end(); }
	auto begin() { return items.begin(); }
	auto end() { return items.end(); }
};

} // namespace godot
