// The engine's classes that have a header here, and how an object of one is met.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot::internal {

typedef Wrapped *(*Meet)(GDExtensionObjectPtr p_object);

struct KnownClass {
	const StringName &(*name)();
	Meet meet;
};
/// Derived classes first. The last one is `Object`.
extern const KnownClass known_classes[];

} // namespace godot::internal
