// Refers to a counted object without keeping it alive.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class WeakRef : public RefCounted {
	GDCLASS(WeakRef, RefCounted)

	uint64_t target = 0;
	friend class UtilityFunctions;

public:
	Variant get_ref() const;

protected:
	static void _bind_methods();
};

} // namespace godot
