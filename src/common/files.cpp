// Replaces files whole, and tells places apart.
#include "files.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_uid.hpp>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

using namespace godot;

namespace fs = std::filesystem;

/// The engine takes both slashes on every system.
static fs::path on_disk(const String &p_path) {
	const CharString whole = ProjectSettings::get_singleton()->globalize_path(p_path).replace("\\", "/").utf8();
	return reinterpret_cast<const char8_t *>(whole.get_data());
}

/// The engine takes a ".." back by the words alone, also behind a link or a folder that isn't there. Windows finds no folder
/// by a name with a slash at its end.
static fs::path as_engine_finds_it(const String &p_path) {
	std::error_code failed;
	const fs::path whole = fs::absolute(on_disk(p_path), failed).lexically_normal();
	return whole.has_filename() ? whole : whole.parent_path();
}

/// A name beside the file that no other writer has just now, in whatever thread or game.
static fs::path name_beside(const fs::path &p_target) {
	static std::atomic<uint64_t> last = 0;
	const int64_t game = OS::get_singleton()->get_process_id();
	fs::path beside = p_target;
	beside += ".tallowmere_new" + std::to_string(game) + "_" + std::to_string(++last);
	return beside;
}

static void put_in_place(const fs::path &p_new, const fs::path &p_target, std::error_code &r_failed) {
	fs::rename(p_new, p_target, r_failed);
#ifdef _WIN32
	// It replaces no file that anybody has open, as a virus scanner does for a moment.
	for (int tries = 1; r_failed && tries < 1000; tries++) {
		std::this_thread::sleep_for(std::chrono::milliseconds(1));
		fs::rename(p_new, p_target, r_failed);
	}
#endif
}

/// Lets fill write a new file beside the old one, and swaps the two once the new one is whole.
template <typename F>
static Error replace_whole(const String &p_path, F &&p_fill) {
	std::error_code failed;
	// What a link leads to is replaced, not the link.
	const fs::path target = fs::weakly_canonical(on_disk(p_path), failed);
	const bool stands = !failed && fs::exists(target, failed);
	// A write-protected file could be replaced as well, which nobody means.
	if (stands && !(fs::is_regular_file(target, failed) && std::fstream(target))) {
		return ERR_FILE_CANT_OPEN;
	}
	const fs::path beside = name_beside(target);
	Error result = p_fill(beside);
	if (result == OK) {
		if (stands) {
			fs::permissions(beside, fs::status(target, failed).permissions(), failed);
		}
		put_in_place(beside, target, failed);
		result = failed ? ERR_FILE_CANT_WRITE : OK;
	}
	if (result != OK) {
		fs::remove(beside, failed);
	} else if (p_path.begins_with("user://")) {
		// In a browser, a page that is loaded again has only those files that the engine itself has written and closed.
		FileAccess::open(p_path, FileAccess::READ_WRITE);
	}
	return result;
}

Error write_whole(const String &p_path, const PackedByteArray &p_bytes) {
	return replace_whole(p_path, [&](const fs::path &p_new) {
		std::ofstream file(p_new, std::ios::binary);
		if (!file) {
			return ERR_FILE_CANT_OPEN;
		}
		file.write(reinterpret_cast<const char *>(p_bytes.ptr()), p_bytes.size());
		// What a full disk refuses shows only now.
		file.close();
		return file ? OK : ERR_FILE_CANT_WRITE;
	});
}

Error copy_whole(const String &p_from, const String &p_to) {
	std::error_code failed;
	const fs::path from = on_disk(p_from);
	if (!fs::exists(from, failed)) {
		// A file of an exported game lies in its package, where only the engine finds it.
		const PackedByteArray bytes = FileAccess::get_file_as_bytes(p_from);
		const Error opened = FileAccess::get_open_error();
		return opened == OK ? write_whole(p_to, bytes) : opened;
	}
	return replace_whole(p_to, [&](const fs::path &p_new) {
		std::error_code failed;
		fs::copy_file(from, p_new, failed);
		if (failed) {
			return ERR_FILE_CANT_WRITE;
		}
		// What may only be read is copied to be changed.
		fs::permissions(p_new, fs::perms::owner_write, fs::perm_options::add, failed);
		return OK;
	});
}

bool lies_in(const String &p_place, const String &p_folder) {
	std::error_code failed;
	const fs::path folder = as_engine_finds_it(p_folder);
	for (fs::path at = fs::weakly_canonical(as_engine_finds_it(p_place), failed); !at.empty(); at = at.parent_path()) {
		if (fs::equivalent(at, folder, failed)) {
			return true;
		}
		if (at == at.parent_path()) {
			return false;
		}
	}
	return false;
}

bool leaves_user_folder(const String &p_path) {
	const String user = "user://";
	if (!p_path.begins_with(user)) {
		return false;
	}
	int depth = 0;
	for (const String &step : p_path.substr(user.length()).replace("\\", "/").split("/", false)) {
		depth += step == ".." ? -1 : step == "." ? 0 : 1;
		if (depth < 0) {
			return true;
		}
	}
	return false;
}

String resource_path(const String &p_named) {
	ResourceUID *names = ResourceUID::get_singleton();
	const int64_t id = p_named.begins_with("uid://") ? names->text_to_id(p_named) : ResourceUID::INVALID_ID;
	return id != ResourceUID::INVALID_ID && names->has_id(id) ? names->get_id_path(id) : p_named;
}
