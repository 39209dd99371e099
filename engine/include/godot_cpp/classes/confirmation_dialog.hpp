// A window that asks whether to go on.
#pragma once

#include <godot_cpp/classes/accept_dialog.hpp>

namespace godot {

class ConfirmationDialog : public AcceptDialog {
	GDCLASS(ConfirmationDialog, AcceptDialog)

public:
	ConfirmationDialog();

protected:
	static void _bind_methods();
};

} // namespace godot
