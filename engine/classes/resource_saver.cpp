// Saving resources.
#include <godot_cpp/classes/resource_saver.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Writes a resource to a file: a script as its bare source, anything else through the text format.
// save() first asks get_recognized_extensions() whether the extension fits the resource, so
// nothing is opened or overwritten when it doesn't.
ENGINE_SINGLETON(ResourceSaver)

namespace godot {

Error ResourceSaver::save(
		const Ref<Resource> &p_resource, const String &p_path, BitField<ResourceSaver::SaverFlags> p_flags) {
	ERR_FAIL_COND_V_MSG(p_resource.is_null(), ERR_INVALID_PARAMETER, "Can't save empty resource.");
	// Without a path the resource goes back to where it came from. If it has none either, the
	// extension is empty and the check below refuses it.
	const String path = p_path.is_empty() ? p_resource->get_path() : p_path;
	const String extension = path.get_extension().to_lower();
	ERR_FAIL_COND_V_MSG(!get_recognized_extensions(p_resource).has(extension), ERR_FILE_UNRECOGNIZED,
			"Can't save resource to path '" + path + "': the extension '" + extension + "' doesn't fit " +
					p_resource->get_class() + ".");
	if (const Script *script = Object::cast_to<Script>(p_resource.ptr())) {
		const Ref<FileAccess> file = FileAccess::open(path, FileAccess::WRITE);
		ERR_FAIL_COND_V_MSG(file.is_null(), ERR_FILE_CANT_OPEN, "Cannot save file '" + path + "'.");
		return file->store_string(script->get_source_code()) ? OK : ERR_FILE_CANT_WRITE;
	}
	const Error result = engine::save_text_resource(p_resource, path);
	// The path is taken over only once the file is written, so a failed save leaves the resource
	// under its old path.
	if (result == OK && p_flags.has_flag(FLAG_CHANGE_PATH)) {
		p_resource->take_over_path(path);
	}
	return result;
}

// Gives one extension for each resource, and an empty list for null. is_class() also accepts
// derived classes, so these get the extension of their base.
PackedStringArray ResourceSaver::get_recognized_extensions(const Ref<Resource> &p_type) {
	ERR_FAIL_COND_V(p_type.is_null(), PackedStringArray());
	if (p_type->is_class("PackedScene")) {
		return {"tscn"};
	}
	return {p_type->is_class("GDScript") ? String("gd") : String("tres")};
}

void ResourceSaver::_bind_methods() {
	ClassDB::bind_method(D_METHOD("save", "resource", "path", "flags"), &ResourceSaver::save, DEFVAL(""), DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_recognized_extensions", "type"), &ResourceSaver::get_recognized_extensions);
	BIND_BITFIELD_FLAG(FLAG_NONE);
	BIND_BITFIELD_FLAG(FLAG_RELATIVE_PATHS);
	BIND_BITFIELD_FLAG(FLAG_BUNDLE_RESOURCES);
	BIND_BITFIELD_FLAG(FLAG_CHANGE_PATH);
	BIND_BITFIELD_FLAG(FLAG_OMIT_EDITOR_PROPERTIES);
	BIND_BITFIELD_FLAG(FLAG_SAVE_BIG_ENDIAN);
	BIND_BITFIELD_FLAG(FLAG_COMPRESS);
	BIND_BITFIELD_FLAG(FLAG_REPLACE_SUBRESOURCE_PATHS);
}

} // namespace godot
