// What the resources of a design share: the lists they hold each other in.
//
// A list takes whatever it is given, so it may hold gaps, freed objects and objects of other classes. Nobody who asks a
// design about itself wants to see those:
//
//     for (SCMachineState *state : live_in<SCMachineState>(sub_states)) { ... }
#pragma once

#include "common/loops.h"
#include "common/nodes.h"

#include <godot_cpp/classes/encoded_object_as_id.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <algorithm>

using namespace godot;

/// A new list for objects of a class.
inline Array list_for(const char *p_class) { return Array(Array(), Variant::OBJECT, p_class, Variant()); }

/// Walks through the living objects of a class in a list, which must not change meanwhile.
template <typename T>
class SCLiveObjects {
	const Array &list;

	class Iterator {
		const Array &list;
		int64_t at;
		T *found = nullptr;

		void find() {
			for (found = nullptr; at < list.size(); at++) {
				found = Object::cast_to<T>(live_object(list[at]));
				if (found) {
					return;
				}
			}
		}

	public:
		Iterator(const Array &p_list, int64_t p_at) : list(p_list), at(p_at) { find(); }
		T *operator*() const { return found; }
		void operator++() {
			at++;
			find();
		}
		bool operator!=(const Iterator &p_other) const { return at != p_other.at; }
	};

public:
	explicit SCLiveObjects(const Array &p_list) : list(p_list) {}
	Iterator begin() const { return Iterator(list, 0); }
	Iterator end() const { return Iterator(list, list.size()); }
};

template <typename T>
SCLiveObjects<T> live_in(const Array &p_list) {
	return SCLiveObjects<T>(p_list);
}

/// The object that is wanted when the list holds it, else the first one of its class that it holds, else null.
template <typename T>
T *this_or_first_in(const Array &p_list, const T *p_wanted) {
	T *first = nullptr;
	for (T *each : live_in<T>(p_list)) {
		if (each == p_wanted) {
			return each;
		}
		first = first ? first : each;
	}
	return first;
}

inline bool holds(const Array &p_list, const Object *p_wanted) {
	for (int64_t i = 0; i < p_list.size(); i++) {
		if (p_wanted && live_object(p_list[i]) == p_wanted) {
			return true;
		}
	}
	return false;
}

/// When a list is changed in the editor, a game that plays meanwhile is told of it, but gets a placeholder for each resource. It
/// goes on with the list that it has.
inline bool has_placeholders(const Array &p_list) {
	return std::any_of(begin(p_list), end(p_list),
			[](const Variant &p_each) { return Object::cast_to<EncodedObjectAsID>(live_object(p_each)) != nullptr; });
}

/// A list of a class's objects, without whatever else the given one holds.
template <typename T>
TypedArray<T> only_of(const Array &p_list) {
	const auto is_one = [](const Variant &p_each) { return Object::cast_to<T>(live_object(p_each)) != nullptr; };
	if (std::all_of(begin(p_list), end(p_list), is_one)) {
		return p_list.duplicate();
	}
	TypedArray<T> kept;
	for (T *each : live_in<T>(p_list)) {
		kept.push_back(each);
	}
	return kept;
}
