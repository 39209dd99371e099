// A path to a node and, behind colons, to a value inside it: read once from its text, then shared by all copies.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

namespace engine {
// Holds a parsed path as a single pointer, with null for the empty path, so is_empty is a mere
// null test. Assignments swap pointers and leave the old data to the other object's destructor,
// which calls drop() only for a pointer that isn't null.
struct PathData;
}

namespace godot {

class NodePath {
	engine::PathData *path = nullptr;
	friend struct engine::TextAccess;

	void drop();

public:
	// Gives the address of the field, not the pointer stored in it.
	void *_native_ptr() const { return const_cast<engine::PathData **>(&path); }

	NodePath() {}
	NodePath(const NodePath &p_from);
	// The source must be cleared, or its destructor would drop data that now belongs to this path.
	NodePath(NodePath &&p_other) noexcept : path(p_other.path) { p_other.path = nullptr; }
	NodePath(const String &p_from);
	NodePath(const char *p_from) : NodePath(String(p_from)) {}
	~NodePath() {
		if (path) {
			drop();
		}
	}
	NodePath &operator=(const NodePath &p_other) {
		NodePath copy(p_other);
		std::swap(path, copy.path);
		return *this;
	}
	NodePath &operator=(NodePath &&p_other) noexcept {
		// The old path goes to p_other and is kept until that one is destroyed or assigned again.
		std::swap(path, p_other.path);
		return *this;
	}

	bool is_absolute() const;
	int64_t get_name_count() const;
	StringName get_name(int64_t p_idx) const;
	int64_t get_subname_count() const;
	int64_t hash() const;
	StringName get_subname(int64_t p_idx) const;
	StringName get_concatenated_names() const;
	StringName get_concatenated_subnames() const;
	NodePath slice(int64_t p_begin, int64_t p_end = 2147483647) const;
	NodePath get_as_property_path() const;
	bool is_empty() const { return !path; }

	bool operator==(const NodePath &p_other) const;
	bool operator!=(const NodePath &p_other) const { return !(*this == p_other); }
};

// A further field or a virtual method would break this.
static_assert(sizeof(NodePath) == sizeof(void *));

} // namespace godot
