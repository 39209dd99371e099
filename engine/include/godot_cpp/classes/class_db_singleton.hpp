// The table of classes as an object, for scripts and callers by name. C++ asks `ClassDB` itself.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

class ClassDBSingleton : public Object {
	GDCLASS(ClassDBSingleton, Object)

public:
	static ClassDBSingleton *get_singleton();

protected:
	static void _bind_methods();

private:
	Variant class_call_static(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
};

} // namespace godot
