// A handle to something that a server keeps.
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

class RID {
	uint64_t id = 0;

public:
	RID() {}
	bool is_valid() const { return id != 0; }
	int64_t get_id() const { return (int64_t)id; }

	bool operator==(const RID &p_other) const { return id == p_other.id; }
	bool operator!=(const RID &p_other) const { return id != p_other.id; }
	bool operator<(const RID &p_other) const { return id < p_other.id; }
	bool operator<=(const RID &p_other) const { return id <= p_other.id; }
	bool operator>(const RID &p_other) const { return id > p_other.id; }
	bool operator>=(const RID &p_other) const { return id >= p_other.id; }

	/// Servers number their own things; 0 stands for none.
	static RID _from_id(uint64_t p_id) {
		RID rid;
		rid.id = p_id;
		return rid;
	}
};

} // namespace godot
