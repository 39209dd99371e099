// A window in which the player picks a file or a folder.
#include <godot_cpp/classes/file_dialog.hpp>

#include "core/engine_class.hpp"

// Gives the dialog its starting title and registers its settings, result signals and enum
// constants; how files are listed and picked is not handled here.
ENGINE_CLASS(FileDialog)

namespace godot {

FileDialog::FileDialog() { set_title("Save a File"); }

void FileDialog::_bind_methods() {
	// Labels count from 0 in the order of the constants below, so "Save", the fifth, stands for 4.
	BIND_VALUE(file_mode, PROPERTY_HINT_ENUM, "Open File,Open Files,Open Folder,Open Any,Save");
	BIND_VALUE(access, PROPERTY_HINT_ENUM, "Resources,User Data,File System");
	BIND_VALUE(current_dir, PROPERTY_HINT_DIR);
	BIND_VALUE(use_native_dialog);
	// Listeners must connect to the signal that fits the mode: files_selected carries an array,
	// the other two a single path.
	ADD_SIGNAL(MethodInfo("file_selected", PropertyInfo(Variant::STRING, "path")));
	ADD_SIGNAL(MethodInfo("files_selected", PropertyInfo(Variant::PACKED_STRING_ARRAY, "paths")));
	ADD_SIGNAL(MethodInfo("dir_selected", PropertyInfo(Variant::STRING, "dir")));
	BIND_ENUM_CONSTANT(FILE_MODE_OPEN_FILE);
	BIND_ENUM_CONSTANT(FILE_MODE_OPEN_FILES);
	BIND_ENUM_CONSTANT(FILE_MODE_OPEN_DIR);
	BIND_ENUM_CONSTANT(FILE_MODE_OPEN_ANY);
	BIND_ENUM_CONSTANT(FILE_MODE_SAVE_FILE);
	BIND_ENUM_CONSTANT(ACCESS_RESOURCES);
	BIND_ENUM_CONSTANT(ACCESS_USERDATA);
	BIND_ENUM_CONSTANT(ACCESS_FILESYSTEM);
}

} // namespace godot
