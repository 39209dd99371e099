// Packed lists: reading and writing them as bytes, and what scripts can do with them.
#include "core/builtin.hpp"

#include <cstring>

using namespace godot;
using engine::BuiltinBinder;

namespace {

// Turns packed lists into bytes and back, and puts their methods within reach of scripts. decode
// and encode copy a single number at a byte offset, while bytes_of and list_of copy a whole list
// at once; apart from text, the conversions are thin wrappers around these four. They copy memory
// as it lies, so numbers keep the byte order of the machine. The packed block at the end binds the
// shared methods of every list type through bind_list, then adds what PackedByteArray alone has. A
// codec needs both a CODEC and a BIND_CODEC line to reach scripts.
template <typename T>
T decode(const PackedByteArray &p_bytes, int64_t p_offset) {
	T value = 0;
	// The width is taken from the size rather than added to the offset, so a huge offset cannot
	// overflow the sum. With 10 bytes and a 4-byte T the last good offset is 6. A list shorter
	// than T gives a negative limit, so every offset fails and 0 comes back.
	ERR_FAIL_COND_V(p_offset < 0 || p_offset > p_bytes.size() - (int64_t)sizeof(T), value);
	// Copied rather than read through a cast pointer, because an offset such as 3 need not be
	// aligned for T.
	std::memcpy(&value, p_bytes.ptr() + p_offset, sizeof(T));
	return value;
}
template <typename T>
void encode(PackedByteArray &r_bytes, int64_t p_offset, T p_value) {
	// The list is not grown to fit: the bytes must exist already, so a script resizes before it
	// encodes.
	ERR_FAIL_COND(p_offset < 0 || p_offset > r_bytes.size() - (int64_t)sizeof(T));
	std::memcpy(r_bytes.ptrw() + p_offset, &p_value, sizeof(T));
}

template <typename T>
PackedByteArray bytes_of(const T &p_list) {
	PackedByteArray bytes;
	// sizeof does not evaluate its operand, so nothing is read through the pointer, even for an
	// empty list.
	const size_t length = p_list.size() * sizeof(*p_list.ptr());
	bytes.resize((int64_t)length);
	// An empty list may have no buffer, and memcpy must not be given a null pointer even for zero
	// bytes.
	if (length) {
		std::memcpy(bytes.ptrw(), p_list.ptr(), length);
	}
	return bytes;
}
template <typename T>
T list_of(const PackedByteArray &p_bytes) {
	T list;
	const size_t width = sizeof(*list.ptr());
	// Leftover bytes would make part of an element. With 4-byte elements, 10 bytes fail and give
	// an empty list, while 12 bytes give 3 elements.
	ERR_FAIL_COND_V_MSG(p_bytes.size() % width, list, "PackedByteArray size must be a multiple of the element's.");
	list.resize((int64_t)(p_bytes.size() / width));
	if (!p_bytes.is_empty()) {
		std::memcpy(list.ptrw(), p_bytes.ptr(), p_bytes.size());
	}
	return list;
}

} // namespace

String PackedByteArray::get_string_from_utf8() const { return String::utf8((const char *)ptr(), (int)size()); }
String PackedByteArray::get_string_from_ascii() const {
	String text;
	for (uint8_t byte : *this) {
		// The first zero ends the text, so the bytes 72, 105, 0, 33 give "Hi".
		if (!byte) {
			break;
		}
		text += String::chr(byte);
	}
	return text;
}
String PackedByteArray::get_string_from_utf16() const {
	// The length counts 16-bit units, so an odd last byte is left out: 5 bytes are read as 2
	// units.
	return String::utf16((const char16_t *)ptr(), (int)size() / 2);
}
String PackedByteArray::get_string_from_utf32() const {
	String text;
	// Takes four bytes at a time and drops a remainder of one to three, so the range check in
	// decode cannot fail here.
	for (int64_t i = 0; i + 4 <= size(); i += 4) {
		text += String::chr(decode<uint32_t>(*this, i));
	}
	return text;
}
String PackedByteArray::hex_encode() const {
	String text;
	for (uint8_t byte : *this) {
		// Each byte must take two digits, or the text could not be split back into bytes: 10
		// becomes "0a", not "a".
		text += String::num_int64(byte, 16).lpad(2, "0");
	}
	return text;
}
// Writes the decode_ and encode_ pair for one stored type. Scripts hand over 64-bit integers or
// doubles, so values widen on reading and are cut to m_type on writing: encode_u8 of 300 stores
// 44, and decode_s8 of the byte 255 gives -1.
#define CODEC(m_name, m_type, m_value)                                                                                 \
	m_value PackedByteArray::decode_##m_name(int64_t p_byte_offset) const {                                            \
		return decode<m_type>(*this, p_byte_offset);                                                                   \
	}                                                                                                                  \
	void PackedByteArray::encode_##m_name(int64_t p_byte_offset, m_value p_value) {                                    \
		encode<m_type>(*this, p_byte_offset, (m_type)p_value);                                                         \
	}
// With u64, a stored value of 2^63 or more comes out negative, with the same bits.
CODEC(u8, uint8_t, int64_t)
CODEC(s8, int8_t, int64_t)
CODEC(u16, uint16_t, int64_t)
CODEC(s16, int16_t, int64_t)
CODEC(u32, uint32_t, int64_t)
CODEC(s32, int32_t, int64_t)
CODEC(u64, uint64_t, int64_t)
CODEC(s64, int64_t, int64_t)
CODEC(float, float, double)
CODEC(double, double, double)

PackedInt32Array PackedByteArray::to_int32_array() const { return list_of<PackedInt32Array>(*this); }
PackedInt64Array PackedByteArray::to_int64_array() const { return list_of<PackedInt64Array>(*this); }
PackedFloat32Array PackedByteArray::to_float32_array() const { return list_of<PackedFloat32Array>(*this); }
PackedFloat64Array PackedByteArray::to_float64_array() const { return list_of<PackedFloat64Array>(*this); }
PackedByteArray PackedInt32Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedInt64Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedFloat32Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedFloat64Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedVector2Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedVector3Array::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedColorArray::to_byte_array() const { return bytes_of(*this); }
PackedByteArray PackedVector4Array::to_byte_array() const { return bytes_of(*this); }
// Strings are no flat run of memory, so each goes in as UTF-8 with a zero after it: "a" and "bc"
// give 97, 0, 98, 99, 0. An empty string still leaves its zero.
PackedByteArray PackedStringArray::to_byte_array() const {
	PackedByteArray bytes;
	for (const String &text : *this) {
		bytes.append_array(text.to_utf8_buffer());
		bytes.push_back(0);
	}
	return bytes;
}

/// What all ten have in common.
template <typename T>
static void bind_list() {
	// The type of b depends on T, so the calls below need the word template to parse.
	BuiltinBinder<T> b;
	b.template method<&T::size>("size");
	b.template method<&T::is_empty>("is_empty");
	b.template method<&T::clear>("clear");
	b.template method<&T::get>("get", {"index"});
	b.template method<&T::set>("set", {"index", "value"});
	b.template method<&T::push_back>("push_back", {"value"});
	b.template method<&T::append>("append", {"value"});
	b.template method<&T::append_array>("append_array", {"array"});
	b.template method<&T::remove_at>("remove_at", {"index"});
	b.template method<&T::insert>("insert", {"at_index", "value"});
	b.template method<&T::fill>("fill", {"value"});
	b.template method<&T::resize>("resize", {"new_size"});
	b.template method<&T::has>("has", {"value"});
	b.template method<&T::reverse>("reverse");
	b.template method<&T::sort>("sort");
	// The default end is the largest 32-bit integer, which slice takes as the end of the list.
	b.template method<&T::slice>("slice", {"begin", "end"}, {2147483647});
	b.template method<&T::bsearch>("bsearch", {"value", "before"}, {true});
	b.template method<&T::duplicate>("duplicate");
	b.template method<&T::find>("find", {"value", "from"}, {0});
	// A start of -1 searches backwards from the last element.
	b.template method<&T::rfind>("rfind", {"value", "from"}, {-1});
	b.template method<&T::count>("count", {"value"});
	b.template method<&T::erase>("erase", {"value"});
	// Dropped at compile time for PackedByteArray, so that type needs no to_byte_array of its own.
	if constexpr (!std::is_same_v<T, PackedByteArray>) {
		b.template method<&T::to_byte_array>("to_byte_array");
	}
}

ENGINE_BUILTINS(packed) {
	bind_list<PackedByteArray>();
	bind_list<PackedInt32Array>();
	bind_list<PackedInt64Array>();
	bind_list<PackedFloat32Array>();
	bind_list<PackedFloat64Array>();
	bind_list<PackedStringArray>();
	bind_list<PackedVector2Array>();
	bind_list<PackedVector3Array>();
	bind_list<PackedColorArray>();
	bind_list<PackedVector4Array>();

	using B = PackedByteArray;
	BuiltinBinder<B> b;
	b.method<&B::get_string_from_ascii>("get_string_from_ascii");
	b.method<&B::get_string_from_utf8>("get_string_from_utf8");
	b.method<&B::get_string_from_utf16>("get_string_from_utf16");
	b.method<&B::get_string_from_utf32>("get_string_from_utf32");
	b.method<&B::hex_encode>("hex_encode");
// Binds both halves of a CODEC pair under their script names: u8 gives "decode_u8" and
// "encode_u8".
#define BIND_CODEC(m_name)                                                                                             \
	b.method<&B::decode_##m_name>("decode_" #m_name, {"byte_offset"});                                                 \
	b.method<&B::encode_##m_name>("encode_" #m_name, {"byte_offset", "value"});
	BIND_CODEC(u8)
	BIND_CODEC(s8)
	BIND_CODEC(u16)
	BIND_CODEC(s16)
	BIND_CODEC(u32)
	BIND_CODEC(s32)
	BIND_CODEC(u64)
	BIND_CODEC(s64)
	BIND_CODEC(float)
	BIND_CODEC(double)
	b.method<&B::to_int32_array>("to_int32_array");
	b.method<&B::to_int64_array>("to_int64_array");
	b.method<&B::to_float32_array>("to_float32_array");
	b.method<&B::to_float64_array>("to_float64_array");
}
