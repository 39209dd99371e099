// How the condition about a file or a folder is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/files.h"
#include "kinds/files/file_names.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

namespace {

bool is_file(const String &place) {
	// An exported game keeps only what its files were imported as.
	return FileAccess::file_exists(place) ||
			(place.begins_with("res://") && ResourceLoader::get_singleton()->exists(place));
}

bool check_file_exists(SCMachineBase *machine, Object *condition) {
	using K = SCFileExistsCondition;
	const int64_t what = SC_SETTING(condition, what);
	const String place = file_where(filled_name(machine, SC_SETTING(condition, path)));
	if (place.is_empty()) {
		return false;
	}
	return (what != K::A_FOLDER && is_file(place)) || (what != K::A_FILE && DirAccess::dir_exists_absolute(place));
}

} // namespace

SC_NATIVES(file_condition) { register_native_condition("SCFileExistsCondition", &check_file_exists); }
