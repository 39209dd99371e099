// A pattern that texts are searched with.
#pragma once

#include <godot_cpp/classes/ref.hpp>

#include <memory>

namespace engine {
// Keeps a pattern's text beside its compiled form, and counts as valid when that form is set. A
// new object has none, so compile or create_from_string comes before a search. Results are
// RegExMatch objects.
class Regex;
}

namespace godot {

class RegExMatch;

class RegEx : public RefCounted {
	GDCLASS(RegEx, RefCounted)

	String pattern;
	// Points to const, so several owners can share one compiled form; a new pattern replaces the
	// pointer instead of altering what it points to.
	std::shared_ptr<const engine::Regex> regex;

protected:
	static void _bind_methods();

public:
	static Ref<RegEx> create_from_string(const String &p_pattern, bool p_show_error = true);
	void clear();
	Error compile(const String &p_pattern, bool p_show_error = true);
	Ref<RegExMatch> search(const String &p_subject, int32_t p_offset = 0, int32_t p_end = -1) const;
	TypedArray<RegExMatch> search_all(const String &p_subject, int32_t p_offset = 0, int32_t p_end = -1) const;
	String sub(const String &p_subject, const String &p_replacement, bool p_all = false, int32_t p_offset = 0,
			int32_t p_end = -1) const;
	bool is_valid() const { return regex != nullptr; }
	String get_pattern() const { return pattern; }
	int32_t get_group_count() const;
	PackedStringArray get_names() const;
};

} // namespace godot
