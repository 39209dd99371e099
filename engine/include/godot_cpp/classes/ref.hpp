// A handle that keeps a counted object alive.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// Holds a pointer to a counted object together with one count on it. Copies, casts and unref go
// through take, which claims the new object, then releases the old one and deletes it if that was
// the last count. Moves leave the counts alone and pass pointers around.
template <typename T>
class Ref {
	T *reference = nullptr;

	void take(T *p_object) {
		T *before = reference;
		reference = p_object;
		// An object that refuses the claim isn't held: the handle ends up null.
		if (reference && !reference->init_ref()) {
			reference = nullptr;
		}
		// Released last, so that assigning a handle to itself works: a count of 1 goes to 2 and
		// back, where the other order would reach 0 and delete the object.
		if (before && before->unreference()) {
			memdelete(before);
		}
	}

public:
	Ref() {}
	Ref(const Ref &p_from) { take(p_from.reference); }
	Ref(Ref &&p_from) noexcept : reference(p_from.reference) { p_from.reference = nullptr; }
	template <typename T_Other>
	Ref(const Ref<T_Other> &p_from) {
		// The cast gives null for an object that isn't a T, which leaves this handle empty.
		take(Object::cast_to<T>(p_from.ptr()));
	}
	Ref(T *p_reference) { take(p_reference); }
	Ref(const Variant &p_variant) { take(Object::cast_to<T>(p_variant.operator Object *())); }
	~Ref() { unref(); }

	void operator=(const Ref &p_from) { take(p_from.reference); }
	// The old object moves into p_from and lives until that handle lets go.
	void operator=(Ref &&p_from) noexcept { std::swap(reference, p_from.reference); }
	template <typename T_Other>
	void operator=(const Ref<T_Other> &p_from) {
		take(Object::cast_to<T>(p_from.ptr()));
	}
	void operator=(const Variant &p_variant) { take(Object::cast_to<T>(p_variant.operator Object *())); }

	T *operator->() const { return reference; }
	T *operator*() const { return reference; }
	T *ptr() const { return reference; }
	bool is_valid() const { return reference != nullptr; }
	bool is_null() const { return reference == nullptr; }
	void unref() { take(nullptr); }
	template <typename... Args>
	void instantiate(Args &&...p_args) {
		*this = memnew(T(p_args...));
	}
	operator Variant() const { return Variant(static_cast<const Object *>(reference)); }

	bool operator==(const T *p_ptr) const { return reference == p_ptr; }
	bool operator!=(const T *p_ptr) const { return reference != p_ptr; }
	bool operator==(const Ref &p_other) const { return reference == p_other.reference; }
	bool operator!=(const Ref &p_other) const { return reference != p_other.reference; }
	// Orders by address, which suits map keys but differs between runs.
	bool operator<(const Ref &p_other) const { return reference < p_other.reference; }
};

} // namespace godot
