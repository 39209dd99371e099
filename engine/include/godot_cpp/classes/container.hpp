// The base of what arranges its children: rows, columns and panels do, the others leave them where they are.
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class Container : public Control {
	GDCLASS(Container, Control)

public:
	Container();

protected:
	static void _bind_methods();
};

} // namespace godot
