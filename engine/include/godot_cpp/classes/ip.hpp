// Here only to be asked for.
#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class IP : public Object {
	GDCLASS(IP, Object)

public:
	static IP *get_singleton() { return nullptr; }
};

} // namespace godot
