// A window that asks whether to go on.
#include <godot_cpp/classes/confirmation_dialog.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(ConfirmationDialog)

namespace godot {

ConfirmationDialog::ConfirmationDialog() { set_title("Please Confirm..."); }

void ConfirmationDialog::_bind_methods() {}

} // namespace godot
