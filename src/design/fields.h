// Plain fields that the engine can set and get: accessors are made out of each when it is registered; see kinds/kind.h.
#pragma once

#include "design/lists.h"

#include <type_traits>

/// Makes real member functions out of a field. They stand in each class itself: in a base they would belong to the base.
#define SC_FIELD_ACCESSORS                                                                                             \
public:                                                                                                                \
	template <auto F>                                                                                                  \
	void set_field(typename SCField<F>::Given value) {                                                                 \
		if constexpr (std::is_same_v<typename SCField<F>::Type, Array>) {                                              \
			if (has_placeholders(value)) {                                                                             \
				return;                                                                                                \
			}                                                                                                          \
		}                                                                                                              \
		this->*F = static_cast<typename SCField<F>::Type>(value);                                                      \
	}                                                                                                                  \
	template <auto F>                                                                                                  \
	typename SCField<F>::Given get_field() const {                                                                     \
		return static_cast<typename SCField<F>::Given>(this->*F);                                                      \
	}

template <typename M>
struct SCMember;
template <typename C, typename T>
struct SCMember<T C::*> {
	using Class = C;
	using Type = T;
};
template <typename C, typename T>
struct SCMember<T (C::*)() const> {
	using Class = C;
	using Type = std::decay_t<T>;
};

template <auto F>
struct SCField {
	using Class = typename SCMember<decltype(F)>::Class;
	using Type = typename SCMember<decltype(F)>::Type;
	/// The engine gives and takes enums as numbers, and any number may be stored in one.
	using Given = std::conditional_t<std::is_enum_v<Type>, int, Type>;
};
