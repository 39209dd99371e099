// The engine's classes that have a header here, and how an object of one is met.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot::internal {

struct KnownClass {
	const StringName &(*name)();
	Wrapped *(*meet)(GDExtensionObjectPtr p_object);
};
extern const KnownClass known_classes[];
extern const int known_class_count;

} // namespace godot::internal
