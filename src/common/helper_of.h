// Makes a compiled helper of an ordinary function. Scripts call helpers by name, with whatever they like, so what is missing,
// freed or of another class reaches the function as nothing: null, false, nil.
//
//     register_native_helper("set_modulate_can_tint", &helper_of<&can_tint>);
#pragma once

#include "common/nodes.h"
#include "common/values.h"

#include <godot_cpp/classes/ref.hpp>

#include <type_traits>
#include <utility>

using namespace godot;

template <typename T>
struct SCHandedOver {
	static T take(const Variant &p_value) { return p_value; }
};
template <>
struct SCHandedOver<bool> {
	static bool take(const Variant &p_value) { return is_truthy(p_value); }
};
template <typename T>
struct SCHandedOver<T *> {
	static T *take(const Variant &p_value) { return Object::cast_to<T>(live_object(p_value)); }
};
template <typename T>
struct SCHandedOver<Ref<T>> {
	static Ref<T> take(const Variant &p_value) { return SCHandedOver<T *>::take(p_value); }
};

template <typename R, typename... Parameters>
Variant call_with(R (*p_function)(Parameters...), const Array &p_arguments) {
	const auto at = [&](int64_t p_place) { return p_place < p_arguments.size() ? p_arguments[p_place] : Variant(); };
	return [&]<size_t... I>(std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			p_function(SCHandedOver<std::decay_t<Parameters>>::take(at(I))...);
			return Variant();
		} else {
			return Variant(p_function(SCHandedOver<std::decay_t<Parameters>>::take(at(I))...));
		}
	}
	(std::index_sequence_for<Parameters...>());
}

template <auto F>
Variant helper_of(const Array &p_arguments) {
	return call_with(F, p_arguments);
}
