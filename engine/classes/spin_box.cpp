// A number with arrows beside it.
#include <godot_cpp/classes/spin_box.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(SpinBox)

namespace godot {

void SpinBox::_bind_methods() {
	BIND_VALUE(prefix);
	BIND_VALUE(suffix);
	BIND_FLAG(editable);
}

} // namespace godot
