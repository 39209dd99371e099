// Names of files that stay when a file gets another path.
#include <godot_cpp/classes/resource_uid.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <string>

ENGINE_SINGLETON(ResourceUID)

namespace godot {

static const char DIGITS[] = "abcdefghijklmnopqrstuvwxy012345678";
// The closing zero of the string isn't a digit, which leaves 34: a to y and 0 to 8.
static constexpr int64_t BASE = sizeof(DIGITS) - 1;

String ResourceUID::id_to_text(int64_t p_id) const {
	if (p_id < 0) {
		return "uid://<invalid>";
	}
	std::string text;
	do {
		text.insert(text.begin(), DIGITS[p_id % BASE]);
		p_id /= BASE;
	} while (p_id);
	return String("uid://") + text.c_str();
}
int64_t ResourceUID::text_to_id(const String &p_text_id) const {
	if (!p_text_id.begins_with("uid://") || p_text_id == "uid://<invalid>") {
		return INVALID_ID;
	}
	const std::string digits = DIGITS, text = p_text_id.substr(6).utf8().get_data();
	// Unsigned, so that a long text wraps in a defined way. Clearing the top bit at the end keeps
	// the result from being negative.
	uint64_t id = 0;
	for (const char letter : text) {
		const size_t digit = digits.find(letter);
		if (digit == std::string::npos) {
			return INVALID_ID;
		}
		id = id * BASE + digit;
	}
	return int64_t(id & 0x7FFFFFFFFFFFFFFF);
}

void ResourceUID::read_names_in(const String &p_folder) {
	for (const String &file : DirAccess::get_files_at(p_folder)) {
		const String path = p_folder.path_join(file), extension = file.get_extension();
		if (extension == "uid") {
			paths.try_emplace(text_to_id(FileAccess::get_file_as_string(path).strip_edges()), path.get_basename());
		} else if (extension == "tscn" || extension == "tres") {
			const Ref<FileAccess> text = FileAccess::open(path, FileAccess::READ);
			const String head = text.is_valid() ? text->get_line() : String();
			if (head.contains(" uid=\"")) {
				// Takes what stands between the quotes after uid= in the file's first line.
				paths.try_emplace(text_to_id(head.get_slice(" uid=\"", 1).get_slice("\"", 0)), path);
			}
		}
	}
	for (const String &folder : DirAccess::get_directories_at(p_folder)) {
		read_names_in(p_folder.path_join(folder));
	}
}
bool ResourceUID::has_id(int64_t p_id) const {
	// Each unknown id reads the folders anew, which finds files added since but costs a full walk.
	if (p_id >= 0 && !paths.count(p_id)) {
		const_cast<ResourceUID *>(this)->read_names_in("res://");
	}
	return paths.count(p_id);
}

String ResourceUID::get_id_path(int64_t p_id) const {
	ERR_FAIL_COND_V_MSG(!has_id(p_id), "", "Unrecognized UID: \"" + id_to_text(p_id) + "\".");
	// has_id() has just filled the map, so at() finds the key.
	return paths.at(p_id);
}

void ResourceUID::_bind_methods() {
	BIND_METHOD(id_to_text, "id");
	BIND_METHOD(text_to_id, "text_id");
	BIND_METHOD(add_id, "id", "path");
	BIND_METHOD(set_id, "id", "path");
	BIND_METHOD(has_id, "id");
	BIND_METHOD(get_id_path, "id");
	BIND_METHOD(remove_id, "id");
	ClassDB::bind_static_method("ResourceUID", D_METHOD("path_to_uid", "path"), &ResourceUID::path_to_uid);
	ClassDB::bind_static_method("ResourceUID", D_METHOD("ensure_path", "path_or_uid"), &ResourceUID::ensure_path);
	BIND_CONSTANT(INVALID_ID);
}

} // namespace godot
