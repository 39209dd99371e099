// A window in which the player picks a file or a folder. It holds what it was told, and a test answers by its signals.
#pragma once

#include <godot_cpp/classes/confirmation_dialog.hpp>

namespace godot {

class FileDialog : public ConfirmationDialog {
	GDCLASS(FileDialog, ConfirmationDialog)

public:
	enum FileMode {
		FILE_MODE_OPEN_FILE,
		FILE_MODE_OPEN_FILES,
		FILE_MODE_OPEN_DIR,
		FILE_MODE_OPEN_ANY,
		FILE_MODE_SAVE_FILE,
	};
	enum Access { ACCESS_RESOURCES, ACCESS_USERDATA, ACCESS_FILESYSTEM };

	FileDialog();

	ENGINE_VALUE(FileDialog::FileMode, file_mode, FILE_MODE_SAVE_FILE)
	ENGINE_VALUE(FileDialog::Access, access, ACCESS_RESOURCES)
	ENGINE_VALUE(String, current_dir)
	ENGINE_VALUE_AS(bool, use_native_dialog, set_use_native_dialog, get_use_native_dialog, false)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(FileDialog::FileMode);
VARIANT_ENUM_CAST(FileDialog::Access);
