// What a regular expression has found: the place and text of the match and of each of its groups.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <utility>
#include <vector>

namespace godot {

class RegExMatch : public RefCounted {
	GDCLASS(RegExMatch, RefCounted)

	String subject;
	/// Start and end of the match and of each group; -1 for a group that took no part.
	std::vector<std::pair<int64_t, int64_t>> places;
	Dictionary names;
	friend class RegEx;

	const std::pair<int64_t, int64_t> *find_place(const Variant &p_name) const;

protected:
	static void _bind_methods();

public:
	String get_subject() const { return subject; }
	int32_t get_group_count() const { return (int32_t)places.size() - 1; }
	Dictionary get_names() const { return names; }
	PackedStringArray get_strings() const;
	String get_string(const Variant &p_name = 0) const;
	int32_t get_start(const Variant &p_name = 0) const;
	int32_t get_end(const Variant &p_name = 0) const;
};

} // namespace godot
