// A handle that keeps a counted object alive.
//
// It holds a `RefCounted`, so that one to a class that is only named can be made, copied and let go of.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

template <typename T>
class Ref {
	RefCounted *reference = nullptr;

	template <typename T_Other>
	friend class Ref;

	void count() {
		if (reference) {
			reference->reference();
		}
	}
	static RefCounted *as_own(Object *p_object) { return Object::cast_to<T>(p_object); }

public:
	Ref() {}
	Ref(const Ref &p_from) : reference(p_from.reference) { count(); }
	Ref(Ref &&p_from) noexcept : reference(p_from.reference) { p_from.reference = nullptr; }
	template <typename T_Other>
	Ref(const Ref<T_Other> &p_from) : reference(as_own(p_from.reference)) {
		count();
	}
	/// A new object is counted already, for whoever comes first.
	Ref(T *p_reference) : reference(p_reference) {
		if (reference) {
			reference->init_ref();
		}
	}
	Ref(const Variant &p_variant) : reference(as_own(p_variant)) { count(); }
	~Ref() { unref(); }

	void operator=(const Ref &p_from) { *this = Ref(p_from); }
	void operator=(Ref &&p_from) noexcept { std::swap(reference, p_from.reference); }
	template <typename T_Other>
	void operator=(const Ref<T_Other> &p_from) {
		*this = Ref(p_from);
	}
	void operator=(const Variant &p_variant) { *this = Ref(p_variant); }

	T *ptr() const { return static_cast<T *>(reference); }
	T *operator->() const { return ptr(); }
	T *operator*() const { return ptr(); }
	bool is_valid() const { return reference; }
	bool is_null() const { return !reference; }
	void unref() {
		RefCounted *before = std::exchange(reference, nullptr);
		if (before && before->unreference()) {
			memdelete(before);
		}
	}
	template <typename... Args>
	void instantiate(Args &&...p_args) {
		*this = memnew(T(p_args...));
	}
	operator Variant() const { return Variant(static_cast<const Object *>(reference)); }

	bool operator==(const T *p_ptr) const { return reference == p_ptr; }
	bool operator!=(const T *p_ptr) const { return reference != p_ptr; }
	bool operator==(const Ref &p_other) const { return reference == p_other.reference; }
	bool operator!=(const Ref &p_other) const { return reference != p_other.reference; }
	bool operator<(const Ref &p_other) const { return reference < p_other.reference; }

	/// Takes over a count that somebody else made.
	static Ref _take_over(T *p_counted) {
		Ref taken;
		taken.reference = p_counted;
		return taken;
	}
};

} // namespace godot
