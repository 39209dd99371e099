// Here only to be asked for.
#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class GDExtensionManager : public Object {
	GDCLASS(GDExtensionManager, Object)

public:
	static GDExtensionManager *get_singleton() { return nullptr; }
};

} // namespace godot
