// The engine's allocator as the binding library spells it: objects are told when they are made and before they go.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <cstdlib>
#include <type_traits>

namespace godot {

class RefCounted;
class Wrapped;
template <typename T>
class Ref;

namespace internal {
void object_made(Wrapped *p_object);
void object_delete(Wrapped *p_object);

template <typename T>
T *post_initialize(T *p_made) {
	if constexpr (std::is_base_of_v<Wrapped, T>) {
		object_made(p_made);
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
		internal::object_delete(p_object);
	} else {
		delete p_object;
	}
}

} // namespace godot

#define memnew(m_class) (::godot::internal::handed_out(::godot::internal::post_initialize(new m_class)))
#define memalloc(m_size) (std::malloc(m_size))
#define memrealloc(m_mem, m_size) (std::realloc(m_mem, m_size))
#define memfree(m_mem) (std::free(m_mem))
