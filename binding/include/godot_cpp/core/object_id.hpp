// The number that names an object for the whole run of the process; it is never given to another object.
#pragma once

#include <cstdint>

namespace godot {

class ObjectID {
	uint64_t id = 0;

public:
	ObjectID() {}
	explicit ObjectID(uint64_t p_id) : id(p_id) {}
	explicit ObjectID(int64_t p_id) : id((uint64_t)p_id) {}

	bool is_valid() const { return id != 0; }
	bool is_null() const { return id == 0; }
	operator uint64_t() const { return id; }
	operator int64_t() const { return (int64_t)id; }
	bool operator==(const ObjectID &p_other) const { return id == p_other.id; }
	bool operator!=(const ObjectID &p_other) const { return id != p_other.id; }
	bool operator<(const ObjectID &p_other) const { return id < p_other.id; }
};

} // namespace godot
