// Values that the engine keeps to itself: here they are bytes, which only its own functions copy, ask and let go of.
//
// All zeros is what was moved from, and for all but lists and tables the empty value, too.
#pragma once

#include <godot_cpp/core/defs.hpp>
#include <godot_cpp/core/interface.hpp>

#include <algorithm>
#include <utility>

namespace godot::internal {

/// What the engine does with a type of value.
struct TypeWork {
	GDExtensionPtrConstructor copy;
	GDExtensionPtrDestructor let_go;
	GDExtensionVariantFromTypeConstructorFunc to_variant;
	GDExtensionTypeFromVariantConstructorFunc from_variant;
};
extern TypeWork type_work[GDEXTENSION_VARIANT_TYPE_VARIANT_MAX];

/// False when the engine's values don't lie as this library believes.
bool start_values();
void end_values();

/// Memory in which the engine builds a value.
template <typename T>
union Bare {
	T value;
	Bare() {}
	~Bare() { value.~T(); }
};

/// With the sanitizers, an error that says what the official library wouldn't survive, and who did it.
#ifdef __SANITIZE_ADDRESS__
void tell_misuse(const char *p_what);
#else
inline void tell_misuse(const char *p_what) {}
#endif

template <GDExtensionVariantType TYPE, size_t WORDS>
class Kept {
protected:
	uintptr_t words[WORDS] = {};

	bool holds_something() const { return words[0] | words[WORDS - 1]; }

	void copy(const Kept &p_from) {
		if (p_from.holds_something()) {
			const void *from = p_from.words;
			type_work[TYPE].copy(words, &from);
		}
	}
	void swap(Kept &p_other) { std::swap(words, p_other.words); }

public:
	Kept() = default;
	Kept(const Kept &p_from) { copy(p_from); }
	Kept(Kept &&p_from) noexcept { swap(p_from); }
	~Kept() {
		if (holds_something()) {
			type_work[TYPE].let_go(words);
		}
	}
	Kept &operator=(const Kept &p_from) {
		if (this == &p_from) {
			tell_misuse("A value is assigned to itself, and the official library lets go of it first.");
		}
		// Values that are the same memory are equal.
		if (!std::equal(words, words + WORDS, p_from.words)) {
			Kept copied(p_from);
			swap(copied);
		}
		return *this;
	}
	/// As in the official library, what was moved from has the other's value then.
	Kept &operator=(Kept &&p_from) noexcept {
		swap(p_from);
		return *this;
	}

	void *_native_ptr() const { return const_cast<uintptr_t *>(words); }
};

/// Where a loop over a list is. As in the official library, C++'s algorithms can do nothing with it.
template <typename T>
struct Place {
	T *at;

	T &operator*() const { return *at; }
	T *operator->() const { return at; }
	Place &operator++() {
		at++;
		return *this;
	}
	bool operator==(const Place &) const = default;
};

} // namespace godot::internal
