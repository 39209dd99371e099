// Finding the format of a file, and the resources that are in use already.
#include <godot_cpp/classes/resource_loader.hpp>

#include "core/engine_class.hpp"
#include "core/resource_cache.hpp"
#include "core/resource_files.hpp"
#include "core/text/variant_text.hpp"
#include "script/scripts.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Turns a path into a resource. load() makes the path absolute, asks the cache if the mode allows
// it, and otherwise has load_file() pick a reader by extension from one shared table, which
// add_file_format() can extend. The threaded calls only keep a note of what was asked and in which
// frame; load_threaded_get() then does the real load() on the caller's thread. A static
// initialiser hands load() to the script and text code, so files that name other files come back
// through here.
ENGINE_SINGLETON(ResourceLoader)

namespace engine {

// Built on first use, so it is ready even when a static initialiser elsewhere adds a format first.
// It is never deleted and so outlives other statics.
static std::vector<FileFormat> &formats() {
	static auto *const known = new std::vector<FileFormat>{
			{"tres", "Resource", &load_text_resource},
			{"tscn", "PackedScene", &load_text_resource},
			{"gd", "GDScript",
					[](const String &p_path, ResourceLoader::CacheMode) { return Ref<Resource>(load_script(p_path)); }},
	};
	return *known;
}
// The first format with a matching extension wins, so a later one with the same extension isn't
// reached by load_file(). Extensions must be in lower case.
void add_file_format(const FileFormat &p_format) { formats().push_back(p_format); }
const std::vector<FileFormat> &file_formats() { return formats(); }

static Variant load_any_file(const String &p_path) { return ResourceLoader::get_singleton()->load(p_path); }

/// Scripts and values in text reach other files through the loader.
static const bool connected = [] {
	// Runs before main() and only stores pointers; the singleton is first needed when a load
	// happens.
	load_resource_for_text = &load_any_file;
	set_resource_loader(&load_any_file);
	return true;
}();

// Counts load() calls that gave null. A file loaded from within another one counts by itself.
static uint64_t failed_loads = 0;
uint64_t failed_load_count() { return failed_loads; }

// Never looks in the cache. The type hint only serves the error messages; the extension alone
// chooses the reader.
static Ref<Resource> load_file(
		const String &p_path, const String &p_type_hint, ResourceLoader::CacheMode p_cache_mode) {
	ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(p_path), nullptr,
			"Resource file not found: " + p_path +
					" (expected type: " + (p_type_hint.is_empty() ? String("unknown") : p_type_hint) + ")");
	// "Level.TSCN" gives "tscn", so the case of the extension doesn't matter.
	const String extension = p_path.get_extension().to_lower();
	for (const FileFormat &format : file_formats()) {
		if (extension != format.extension) {
			continue;
		}
		const Ref<Resource> loaded = format.load(p_path, p_cache_mode);
		ERR_FAIL_COND_V_MSG(loaded.is_null(), nullptr, "Failed loading resource: " + p_path + ".");
		// A resource loaded past the cache must not push out the one that is filed under this
		// path, so it only notes the path. In the other modes it takes the path over.
		const bool keeps_path = p_cache_mode == ResourceLoader::CACHE_MODE_IGNORE ||
				p_cache_mode == ResourceLoader::CACHE_MODE_IGNORE_DEEP;
		if (keeps_path) {
			loaded->set_path_cache(p_path);
		} else {
			loaded->take_over_path(p_path);
		}
		return loaded;
	}
	ERR_FAIL_V_MSG(nullptr, "No loader found for resource: " + p_path + " (expected type: " + p_type_hint + ")");
}

} // namespace engine

namespace godot {

Ref<Resource> ResourceLoader::load(
		const String &p_path, const String &p_type_hint, ResourceLoader::CacheMode p_cache_mode) {
	String path = p_path.is_relative_path() ? "res://" + p_path : p_path.simplify_path();
	if (p_path.begins_with("uid://")) {
		// An unknown id gives an empty path here, after an error message.
		path = ResourceUID::get_singleton()->get_id_path(ResourceUID::get_singleton()->text_to_id(p_path));
	}
	Ref<Resource> resource;
	if (p_cache_mode == CACHE_MODE_REUSE) {
		resource = engine::cached_resource(path);
	}
	if (resource.is_null()) {
		resource = engine::load_file(path, p_type_hint, p_cache_mode);
		engine::failed_loads += resource.is_null();
	}
	return resource;
}

bool ResourceLoader::exists(const String &p_path, const String &p_type_hint) {
	const ResourceUID *ids = ResourceUID::get_singleton();
	// The id comes last because has_id() may walk all folders of the project for an id it doesn't
	// know.
	return has_cached(p_path) || FileAccess::file_exists(p_path) || ids->has_id(ids->text_to_id(p_path));
}
bool ResourceLoader::has_cached(const String &p_path) { return engine::cached_resource(p_path).is_valid(); }

PackedStringArray ResourceLoader::get_recognized_extensions_for_type(const String &p_type) {
	PackedStringArray extensions;
	// Scenes have files of their own; the one for resources of any kind isn't for them.
	const bool is_scene = p_type == "PackedScene";
	for (const engine::FileFormat &format : engine::file_formats()) {
		// The first test takes formats whose type is the asked one or derives from it: "Resource"
		// gets all three built-in extensions. The second takes formats for a base of the asked
		// type: "GDScript" gets "tres" as well as "gd".
		if (ClassDB::is_parent_class(format.type, p_type) ||
				(!is_scene && ClassDB::is_parent_class(p_type, format.type))) {
			extensions.push_back(format.extension);
		}
	}
	return extensions;
}

// ---- In the background ----

static constexpr uint64_t FRAMES_TO_LOAD = 2;

Error ResourceLoader::load_threaded_request(const String &p_path, const String &p_type_hint, bool p_use_sub_threads,
		ResourceLoader::CacheMode p_cache_mode) {
	// A second request for the same path changes nothing: the first one's hint, mode and starting
	// frame stay. A missing file shows up only in the status.
	requests.try_emplace(p_path, Request{p_type_hint, p_cache_mode, Engine::get_singleton()->get_process_frames()});
	return OK;
}
ResourceLoader::ThreadLoadStatus ResourceLoader::load_threaded_get_status(
		const String &p_path, const Array &p_progress) {
	const auto request = requests.find(p_path);
	if (request == requests.end()) {
		return THREAD_LOAD_INVALID_RESOURCE;
	}
	const uint64_t frames = Engine::get_singleton()->get_process_frames() - request->second.since;
	// Copies of an Array share their contents, so this writes into the caller's array.
	Array progress = p_progress;
	progress.resize(1);
	// Asked for in frame 10, it stands at 0.5 in frame 11 and at 1.0 from frame 12 on; MIN holds
	// it there.
	progress[0] = MIN(1.0, double(frames) / FRAMES_TO_LOAD);
	if (frames < FRAMES_TO_LOAD) {
		return THREAD_LOAD_IN_PROGRESS;
	}
	return exists(p_path) ? THREAD_LOAD_LOADED : THREAD_LOAD_FAILED;
}
Ref<Resource> ResourceLoader::load_threaded_get(const String &p_path) {
	const auto request = requests.find(p_path);
	ERR_FAIL_COND_V_MSG(request == requests.end(), nullptr, "Nobody asked for this file: " + p_path + ".");
	// Copied, since erasing destroys the entry. A second get without a new request fails.
	const Request wanted = request->second;
	requests.erase(request);
	return load(p_path, wanted.type_hint, wanted.cache_mode);
}

void ResourceLoader::_bind_methods() {
	// The defaults fill the last arguments, so only the path is required.
	ClassDB::bind_method(D_METHOD("load_threaded_request", "path", "type_hint", "use_sub_threads", "cache_mode"),
			&ResourceLoader::load_threaded_request, DEFVAL(""), DEFVAL(false), DEFVAL(CACHE_MODE_REUSE));
	ClassDB::bind_method(D_METHOD("load_threaded_get_status", "path", "progress"),
			&ResourceLoader::load_threaded_get_status, DEFVAL(Array()));
	BIND_METHOD(load_threaded_get, "path");
	BIND_ENUM_CONSTANT(THREAD_LOAD_INVALID_RESOURCE);
	BIND_ENUM_CONSTANT(THREAD_LOAD_IN_PROGRESS);
	BIND_ENUM_CONSTANT(THREAD_LOAD_FAILED);
	BIND_ENUM_CONSTANT(THREAD_LOAD_LOADED);
	ClassDB::bind_method(D_METHOD("load", "path", "type_hint", "cache_mode"), &ResourceLoader::load, DEFVAL(""),
			DEFVAL(CACHE_MODE_REUSE));
	ClassDB::bind_method(D_METHOD("exists", "path", "type_hint"), &ResourceLoader::exists, DEFVAL(""));
	ClassDB::bind_method(D_METHOD("has_cached", "path"), &ResourceLoader::has_cached);
	ClassDB::bind_method(D_METHOD("get_recognized_extensions_for_type", "type"),
			&ResourceLoader::get_recognized_extensions_for_type);
	BIND_ENUM_CONSTANT(CACHE_MODE_IGNORE);
	BIND_ENUM_CONSTANT(CACHE_MODE_REUSE);
	BIND_ENUM_CONSTANT(CACHE_MODE_REPLACE);
	BIND_ENUM_CONSTANT(CACHE_MODE_IGNORE_DEEP);
	BIND_ENUM_CONSTANT(CACHE_MODE_REPLACE_DEEP);
}

} // namespace godot
