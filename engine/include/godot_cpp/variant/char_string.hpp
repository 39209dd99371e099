// Text in a fixed encoding, as a String hands it out for files, system calls and byte buffers.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

namespace godot {

template <typename T>
class CharStringT {
	std::basic_string<T> text;
	friend class String;

public:
	int64_t length() const { return (int64_t)text.size(); }
	/// The length with the closing zero; an empty text has none.
	int64_t size() const { return text.empty() ? 0 : (int64_t)text.size() + 1; }
	int64_t resize(int64_t p_size) {
		text.resize(p_size > 0 ? p_size - 1 : 0);
		return 0;
	}
	const T *get_data() const { return text.c_str(); }
	const T *ptr() const { return text.c_str(); }
	T *ptrw() { return text.data(); }
	const T &operator[](int64_t p_index) const { return text[p_index]; }
	bool operator==(const CharStringT &p_right) const { return text == p_right.text; }
	bool operator<(const CharStringT &p_right) const { return text < p_right.text; }
	CharStringT &operator+=(T p_char) {
		text += p_char;
		return *this;
	}

	CharStringT() {}
	CharStringT(const T *p_text) : text(p_text ? p_text : std::basic_string<T>().c_str()) {}
};

typedef CharStringT<char> CharString;
typedef CharStringT<char16_t> Char16String;
typedef CharStringT<char32_t> Char32String;
typedef CharStringT<wchar_t> CharWideString;

} // namespace godot
