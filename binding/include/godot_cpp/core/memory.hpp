// Objects are made with `memnew`, which tells the engine when they are ready, and go with `memdelete`.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <type_traits>

namespace godot {

class RefCounted;
class StringName;
class Wrapped;
template <typename T>
class Ref;

namespace internal {

/// Makes the engine's object one of the module's class, if it has one, and tells it that it is made.
void complete(Wrapped *p_made, const StringName *p_own_class, bool p_notify);
void destroy(Wrapped *p_object);

template <typename T>
T *completed(T *p_made, bool p_notify = true) {
	if constexpr (std::is_base_of_v<Wrapped, T>) {
		complete(p_made, T::IS_OF_ENGINE ? nullptr : &T::get_class_static(), p_notify);
	}
	return p_made;
}
/// A counted object is handed out in a `Ref`, so that it can't be lost.
template <typename T>
auto handed_out(T *p_made) {
	if constexpr (std::is_base_of_v<RefCounted, T>) {
		return Ref<T>(p_made);
	} else {
		return p_made;
	}
}

} // namespace internal

template <typename T>
void memdelete(T *p_object) {
	if constexpr (std::is_base_of_v<Wrapped, T>) {
		internal::destroy(p_object);
	} else {
		delete p_object;
	}
}

} // namespace godot

#define memnew(m_class) (::godot::internal::handed_out(::godot::internal::completed(new m_class)))
