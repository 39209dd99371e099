// A handle to something that a server keeps.
#pragma once

#include <cstdint>

namespace godot {

class RID {
	uint64_t id = 0;

public:
	bool is_valid() const { return id != 0; }
	int64_t get_id() const { return (int64_t)id; }
	bool operator==(const RID &p_other) const { return id == p_other.id; }
	bool operator!=(const RID &p_other) const { return id != p_other.id; }
	bool operator<(const RID &p_other) const { return id < p_other.id; }
};

} // namespace godot
