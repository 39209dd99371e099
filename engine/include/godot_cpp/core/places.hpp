// Where a loop stands in a list. Without the traits that the standard library's algorithms ask for, as in the binding
// library: these are for loops.
#pragma once

namespace engine {

template <typename T>
class Place {
	T *item;

public:
	explicit Place(T *p_item) : item(p_item) {}
	T &operator*() const { return *item; }
	T *operator->() const { return item; }
	Place &operator++() {
		item++;
		return *this;
	}
	Place &operator--() {
		item--;
		return *this;
	}
	bool operator==(const Place &p_other) const { return item == p_other.item; }
	bool operator!=(const Place &p_other) const { return item != p_other.item; }
};

} // namespace engine
