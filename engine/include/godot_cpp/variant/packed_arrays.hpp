// Lists of one plain type, copied on write. The ten public classes differ only in what they hold.
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/places.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <vector>

namespace godot {

namespace internal {

// Implements a copy-on-write list once for all the packed array classes. Handles point to a Shared
// block that counts them; reads go straight to its vector, while writes first call own(), which
// gives this handle a block that no other handle holds. A null pointer means an empty list. Self
// is the public class deriving from this one, which lets slice, duplicate and operator+ return
// that class. push_back, insert and fill copy their argument before own(), as it may be an element
// of the same list.
template <typename T, typename Self>
class PackedList {
protected:
	struct Shared {
		// Starts at 1 for the handle that makes the block.
		std::atomic<int> handles = 1;
		std::vector<T> items;
	};
	Shared *shared = nullptr;

	void drop() {
		// fetch_sub returns the count from before the subtraction, so 1 means this was the last
		// handle. The pointer isn't cleared: the caller must overwrite it, as own() does, or be at
		// its end, as the destructor is.
		if (shared && shared->handles.fetch_sub(1) == 1) {
			delete shared;
		}
	}
	std::vector<T> &own() {
		if (!shared) {
			shared = new Shared;
		} else if (shared->handles.load() > 1) {
			// The items must be copied before drop(), after which the old block may be gone. With
			// a and b on one block, a.own() copies the items, lowers the old count from 2 to 1 and
			// moves a to a new block with count 1; b still sees the old items. If b lets go in the
			// meantime, drop() finds itself last and frees the old block.
			Shared *copy = new Shared;
			copy->items = shared->items;
			drop();
			shared = copy;
		}
		return shared->items;
	}
	Self &self() { return static_cast<Self &>(*this); }

public:
	PackedList() {}
	PackedList(const PackedList &p_other) : shared(p_other.shared) {
		if (shared) {
			shared->handles++;
		}
	}
	PackedList(PackedList &&p_other) noexcept : shared(p_other.shared) { p_other.shared = nullptr; }
	PackedList(std::initializer_list<T> p_init) { own().assign(p_init.begin(), p_init.end()); }
	~PackedList() { drop(); }
	PackedList &operator=(const PackedList &p_other) {
		// The old block moves into copy and is dropped at the closing brace, after the new one is
		// already held, so assigning a list to itself does no harm.
		PackedList copy(p_other);
		std::swap(shared, copy.shared);
		return *this;
	}
	PackedList &operator=(PackedList &&p_other) noexcept {
		std::swap(shared, p_other.shared);
		return *this;
	}

	int64_t size() const { return shared ? (int64_t)shared->items.size() : 0; }
	bool is_empty() const { return size() == 0; }
	// Null when there is no block. The pointer holds only until this list is next written to or
	// destroyed, since a write may change the block or move the vector's storage.
	const T *ptr() const { return shared ? shared->items.data() : nullptr; }
	// Writes through this pointer stay private only as long as the list isn't copied: a copy made
	// while the pointer is in use shares the block and sees them too.
	T *ptrw() { return own().data(); }
	typedef engine::Place<T> Iterator;
	typedef engine::Place<const T> ConstIterator;
	// Looping over a list that isn't const copies a shared block even if the loop just reads; a
	// const reference avoids that. Without a block both ends are null and none is made.
	Iterator begin() { return Iterator(shared ? ptrw() : nullptr); }
	Iterator end() { return Iterator(shared ? ptrw() + size() : nullptr); }
	ConstIterator begin() const { return ConstIterator(ptr()); }
	ConstIterator end() const { return ConstIterator(ptr() + size()); }

	T get(int64_t p_index) const {
		// Covers the null block as well: size() is 0 then, so no index passes and shared isn't
		// touched.
		ERR_FAIL_INDEX_V(p_index, size(), T());
		return shared->items[p_index];
	}
	void set(int64_t p_index, const T &p_value) {
		// Comes before own(), so a bad index neither copies a shared block nor makes a new one.
		ERR_FAIL_INDEX(p_index, size());
		own()[p_index] = p_value;
	}
	bool push_back(const T &p_value) {
		T copy = p_value;
		own().push_back(copy);
		return true;
	}
	bool append(const T &p_value) { return push_back(p_value); }
	void append_array(const Self &p_array) {
		// Keeps the source's block alive and unchanged while this list grows. In
		// list.append_array(list) the copy raises the count to 2, so own() moves the list to a new
		// block, and [1, 2] becomes [1, 2, 1, 2] with the added items read from the old one.
		Self copy = p_array;
		own().insert(own().end(), copy.ptr(), copy.ptr() + copy.size());
	}
	void remove_at(int64_t p_index) {
		ERR_FAIL_INDEX(p_index, size());
		own().erase(own().begin() + p_index);
	}
	int64_t insert(int64_t p_at_index, const T &p_value) {
		// The limit is size() + 1 because inserting right behind the last item is allowed: a list
		// of 3 takes 0 to 3. Other places give 31 and change nothing; 0 is success.
		ERR_FAIL_INDEX_V(p_at_index, size() + 1, 31);
		T copy = p_value;
		own().insert(own().begin() + p_at_index, copy);
		return 0;
	}
	void fill(const T &p_value) {
		T copy = p_value;
		std::fill(own().begin(), own().end(), copy);
	}
	int64_t resize(int64_t p_new_size) {
		ERR_FAIL_COND_V(p_new_size < 0, 31);
		// Added items are value-initialised, so [1, 2] resized to 4 is [1, 2, 0, 0].
		own().resize(p_new_size);
		return 0;
	}
	// The old block leaves with the temporary. Other handles keep their items, and this list gives
	// up its capacity too, unlike after resize(0).
	void clear() { *this = PackedList(); }
	bool has(const T &p_value) const { return find(p_value) >= 0; }
	// Whichever own() runs first does the copying; the other finds the block private, so both
	// iterators belong to the same vector.
	void reverse() { std::reverse(own().begin(), own().end()); }
	void sort() { std::sort(own().begin(), own().end()); }
	// The list must be sorted already. The result is a place to insert at, never -1: for 3 in [1,
	// 3, 3, 5] it is 1 with p_before and 3 without, and for 4 it is 3 either way.
	int64_t bsearch(const T &p_value, bool p_before = true) const {
		const T *end = ptr() + size();
		return (p_before ? std::lower_bound(ptr(), end, p_value) : std::upper_bound(ptr(), end, p_value)) - ptr();
	}
	// Copies no items: both lists share the block until one of them is written to.
	Self duplicate() const { return static_cast<const Self &>(*this); }
	Self slice(int64_t p_begin, int64_t p_end = 2147483647) const {
		const int64_t count = size();
		// Negative places count from the end, then both are held within 0 and count. With 5 items,
		// slice(-3, -1) gives from 2 and to 4, so two items; the default end is cut down to 5. If
		// from isn't below to, the result is empty.
		const int64_t from = std::clamp<int64_t>(p_begin < 0 ? p_begin + count : p_begin, 0, count);
		const int64_t to = std::clamp<int64_t>(p_end < 0 ? p_end + count : p_end, 0, count);
		Self part;
		if (from < to) {
			part.own().assign(ptr() + from, ptr() + to);
		}
		return part;
	}
	int64_t find(const T &p_value, int64_t p_from = 0) const {
		// A negative start counts from the end but not past the front: with 4 items, -2 starts at
		// 2 and -9 at 0.
		for (int64_t i = p_from < 0 ? std::max<int64_t>(0, p_from + size()) : p_from; i < size(); i++) {
			if (shared->items[i] == p_value) {
				return i;
			}
		}
		return -1;
	}
	int64_t rfind(const T &p_value, int64_t p_from = -1) const {
		// The start is held to the last item: with 4 items, both -1 and 10 start at 3, while -9
		// becomes -5 and finds nothing. An empty list starts at -1, so the loop never reaches the
		// null block.
		for (int64_t i = std::min(p_from < 0 ? p_from + size() : p_from, size() - 1); i >= 0; i--) {
			if (shared->items[i] == p_value) {
				return i;
			}
		}
		return -1;
	}
	int64_t count(const T &p_value) const { return std::count(ptr(), ptr() + size(), p_value); }
	bool erase(const T &p_value) {
		// Only the first match goes; equal items behind it stay.
		const int64_t place = find(p_value);
		if (place < 0) {
			return false;
		}
		remove_at(place);
		return true;
	}

	const T &operator[](int64_t p_index) const {
		// A bad index ends the program here, where get() reports an error and returns T().
		CRASH_COND(p_index < 0 || p_index >= size());
		return shared->items[p_index];
	}
	T &operator[](int64_t p_index) {
		CRASH_COND(p_index < 0 || p_index >= size());
		// The compiler picks this for any list that isn't const, so even a read copies a shared
		// block; get() doesn't.
		return own()[p_index];
	}
	bool operator==(const PackedList &p_other) const {
		// Handles of one block are equal without a look at the items, so a float list holding NaN
		// equals its own copies, but not a list with the same items in another block. No block and
		// an empty block compare as equal.
		return shared == p_other.shared ||
				std::equal(ptr(), ptr() + size(), p_other.ptr(), p_other.ptr() + p_other.size());
	}
	bool operator!=(const PackedList &p_other) const { return !(*this == p_other); }
	Self operator+(const Self &p_array) const {
		// Starts on this list's block; append_array moves sum to its own before adding, so neither
		// operand changes.
		Self sum = static_cast<const Self &>(*this);
		sum.append_array(p_array);
		return sum;
	}
};

} // namespace internal

// Supplies what a derived class doesn't inherit: the using line brings in the initialiser list
// constructor, but not the default, copy and move ones, so these are declared anew.
#define _PACKED_ARRAY(m_class)                                                                                         \
public:                                                                                                                \
	using PackedList::PackedList;                                                                                      \
	m_class() {}                                                                                                       \
	m_class(const m_class &) = default;                                                                                \
	m_class(m_class &&) = default;                                                                                     \
	m_class &operator=(const m_class &) = default;                                                                     \
	m_class &operator=(m_class &&) = default;                                                                          \
	m_class(const Array &p_from);

// Adds reading and writing of numbers at places in the bytes, and conversion to text and to lists
// of wider types. Offsets count bytes whatever the width of the number, so neighbouring 32-bit
// values are 4 apart.
class PackedByteArray : public internal::PackedList<uint8_t, PackedByteArray> {
	_PACKED_ARRAY(PackedByteArray)
	String get_string_from_ascii() const;
	String get_string_from_utf8() const;
	String get_string_from_utf16() const;
	String get_string_from_utf32() const;
	String hex_encode() const;
	int64_t decode_u8(int64_t p_byte_offset) const;
	int64_t decode_s8(int64_t p_byte_offset) const;
	int64_t decode_u16(int64_t p_byte_offset) const;
	int64_t decode_s16(int64_t p_byte_offset) const;
	int64_t decode_u32(int64_t p_byte_offset) const;
	int64_t decode_s32(int64_t p_byte_offset) const;
	// The result is signed, so a stored value of 2^63 or more can't come back as a positive
	// number.
	int64_t decode_u64(int64_t p_byte_offset) const;
	int64_t decode_s64(int64_t p_byte_offset) const;
	double decode_float(int64_t p_byte_offset) const;
	double decode_double(int64_t p_byte_offset) const;
	void encode_u8(int64_t p_byte_offset, int64_t p_value);
	void encode_s8(int64_t p_byte_offset, int64_t p_value);
	void encode_u16(int64_t p_byte_offset, int64_t p_value);
	void encode_s16(int64_t p_byte_offset, int64_t p_value);
	void encode_u32(int64_t p_byte_offset, int64_t p_value);
	void encode_s32(int64_t p_byte_offset, int64_t p_value);
	void encode_u64(int64_t p_byte_offset, int64_t p_value);
	void encode_s64(int64_t p_byte_offset, int64_t p_value);
	void encode_float(int64_t p_byte_offset, double p_value);
	void encode_double(int64_t p_byte_offset, double p_value);
	PackedInt32Array to_int32_array() const;
	PackedInt64Array to_int64_array() const;
	PackedFloat32Array to_float32_array() const;
	PackedFloat64Array to_float64_array() const;
};
class PackedInt32Array : public internal::PackedList<int32_t, PackedInt32Array> {
	_PACKED_ARRAY(PackedInt32Array)
	PackedByteArray to_byte_array() const;
};
class PackedInt64Array : public internal::PackedList<int64_t, PackedInt64Array> {
	_PACKED_ARRAY(PackedInt64Array)
	PackedByteArray to_byte_array() const;
};
class PackedFloat32Array : public internal::PackedList<float, PackedFloat32Array> {
	_PACKED_ARRAY(PackedFloat32Array)
	PackedByteArray to_byte_array() const;
};
class PackedFloat64Array : public internal::PackedList<double, PackedFloat64Array> {
	_PACKED_ARRAY(PackedFloat64Array)
	PackedByteArray to_byte_array() const;
};
// Strings share their buffers, so when own() copies a block of them it copies handles and not the
// characters.
class PackedStringArray : public internal::PackedList<String, PackedStringArray> {
	_PACKED_ARRAY(PackedStringArray)
	PackedByteArray to_byte_array() const;
};
class PackedVector2Array : public internal::PackedList<Vector2, PackedVector2Array> {
	_PACKED_ARRAY(PackedVector2Array)
	PackedByteArray to_byte_array() const;
};
class PackedVector3Array : public internal::PackedList<Vector3, PackedVector3Array> {
	_PACKED_ARRAY(PackedVector3Array)
	PackedByteArray to_byte_array() const;
};
class PackedColorArray : public internal::PackedList<Color, PackedColorArray> {
	_PACKED_ARRAY(PackedColorArray)
	PackedByteArray to_byte_array() const;
};
class PackedVector4Array : public internal::PackedList<Vector4, PackedVector4Array> {
	_PACKED_ARRAY(PackedVector4Array)
	PackedByteArray to_byte_array() const;
};

#undef _PACKED_ARRAY

} // namespace godot
