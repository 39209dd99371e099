// Text as bytes, as a String hands it out for files and system calls.
#pragma once

#include <cstdint>
#include <string>

namespace godot {

class CharString {
	std::string text;

public:
	CharString() {}
	CharString(const std::string &p_text) : text(p_text) {}
	int64_t length() const { return (int64_t)text.size(); }
	const char *get_data() const { return text.c_str(); }
	const char *ptr() const { return text.c_str(); }
	const char &operator[](int64_t p_index) const { return text[p_index]; }
	bool operator==(const CharString &p_other) const { return text == p_other.text; }
	bool operator<(const CharString &p_other) const { return text < p_other.text; }
};

} // namespace godot
