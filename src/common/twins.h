// What the engine has twice, for 2D and for 3D, is written once here: over the node's class, whose vectors the compiler
// finds out.
#pragma once

#include <godot_cpp/classes/object.hpp>

using namespace godot;

/// Calls p_do with the object as the one or the other of two twins, such as CharacterBody2D and CharacterBody3D. False
/// for an object that is neither.
template <typename Flat, typename Deep, typename F>
bool with_twin(Object *p_object, F &&p_do) {
	if (Flat *flat = Object::cast_to<Flat>(p_object)) {
		p_do(flat);
		return true;
	}
	Deep *deep = Object::cast_to<Deep>(p_object);
	if (deep) {
		p_do(deep);
	}
	return deep != nullptr;
}
