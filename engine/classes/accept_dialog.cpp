// A window with words and a button to go on.
#include <godot_cpp/classes/accept_dialog.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(AcceptDialog)

namespace godot {

AcceptDialog::AcceptDialog() {
	set_visible(false);
	set_title("Alert!");
}

void AcceptDialog::_bind_methods() {
	BIND_PROPERTY(dialog_text, set_text, get_text);
	ADD_SIGNAL(MethodInfo("confirmed"));
	ADD_SIGNAL(MethodInfo("canceled"));
}

} // namespace godot
