// How each C++ type lies in memory between the two sides of a call.
//
// The side that calls hands over addresses. At each, the other side reads a number as wide as numbers come, the engine's
// own object, or the value as it is. `Wire` tells for a type how it is sent and read; how `Room` for a result looks,
// which the engine assigns to, and how the result is taken out of it; and how a result of ours is put into the engine's.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

namespace godot::internal {

template <typename T, typename = void>
struct Wire {
	typedef T Room;
	static const T &send(const T &p_value) { return p_value; }
	static const T &read(const void *p_at) { return *static_cast<const T *>(p_at); }
	static T take(Room &r_room) { return std::move(r_room); }
	static void answer(void *r_at, const T &p_value) { *static_cast<T *>(r_at) = p_value; }
};

template <typename T, typename N>
struct WireNumber {
	typedef N Room;
	static N send(T p_value) { return static_cast<N>(p_value); }
	static T read(const void *p_at) { return static_cast<T>(*static_cast<const N *>(p_at)); }
	static T take(Room p_room) { return static_cast<T>(p_room); }
	static void answer(void *r_at, T p_value) { *static_cast<N *>(r_at) = static_cast<N>(p_value); }
};
template <>
struct Wire<bool> : WireNumber<bool, GDExtensionBool> {};
template <typename T>
struct Wire<T, std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>> : WireNumber<T, int64_t> {};
template <typename T>
struct Wire<T, std::enable_if_t<std::is_floating_point_v<T>>> : WireNumber<T, double> {};
template <typename T>
struct Wire<BitField<T>> : WireNumber<BitField<T>, int64_t> {};

template <typename T>
struct Wire<T *, std::enable_if_t<std::is_base_of_v<Wrapped, std::remove_const_t<T>>>> {
	typedef GDExtensionObjectPtr Room;
	static Room send(const T *p_object) { return p_object ? p_object->_owner : nullptr; }
	/// Scripts hand over no object as an address of null, or as no address at all.
	static T *read(const void *p_at) {
		return p_at ? Object::cast_to<std::remove_const_t<T>>(met(*static_cast<const Room *>(p_at))) : nullptr;
	}
	static T *take(Room p_room) { return static_cast<T *>(met(p_room)); }
	/// Whoever gets a counted object lets go of it later, also when it comes as a bare pointer.
	static void answer(void *r_at, const T *p_object) {
		if (Object::cast_to<RefCounted>(p_object)) {
			ref_set_object(r_at, send(p_object));
		} else {
			*static_cast<Room *>(r_at) = send(p_object);
		}
	}
};

template <typename T>
struct Wire<Ref<T>> {
	typedef GDExtensionObjectPtr Room;
	static Room send(const Ref<T> &p_object) { return Wire<T *>::send(p_object.ptr()); }
	static Ref<T> read(const void *p_at) { return Ref<T>(Wire<T *>::read(p_at)); }
	static Ref<T> take(Room p_room) { return Ref<T>::_take_over(Wire<T *>::take(p_room)); }
	static void answer(void *r_at, const Ref<T> &p_object) { ref_set_object(r_at, send(p_object)); }
};

/// Scripts hand over lists and tables of any types where typed ones are asked for.
template <typename T, typename Plain>
struct WireTyped {
	typedef Plain Room;
	static const Plain &send(const T &p_value) { return p_value; }
	static T read(const void *p_at) { return T(*static_cast<const Plain *>(p_at)); }
	static T take(Room &r_room) { return T::_as_told(std::move(r_room)); }
	static void answer(void *r_at, const T &p_value) { *static_cast<Plain *>(r_at) = p_value; }
};
template <typename T>
struct Wire<TypedArray<T>> : WireTyped<TypedArray<T>, Array> {};
template <typename K, typename V>
struct Wire<TypedDictionary<K, V>> : WireTyped<TypedDictionary<K, V>, Dictionary> {};

} // namespace godot::internal
