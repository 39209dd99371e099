// Makes the records that scripts read of what a moved body ran into.
#pragma once

#include "core/physics/slide.hpp"

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace engine {

struct TouchAccess {
	template <typename T>
	static Touch &of(T *p_record) {
		return *p_record->touch;
	}
	template <typename T>
	static Ref<T> record(const Touch &p_touch) {
		Ref<T> made;
		made.instantiate();
		of(made.ptr()) = p_touch;
		return made;
	}
};

} // namespace engine
