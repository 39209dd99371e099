// Loads resources from files; each file is one resource as long as somebody uses it.
#pragma once

#include <godot_cpp/classes/ref.hpp>

#include <map>

namespace godot {

class Resource;

class ResourceLoader : public Object {
	GDCLASS(ResourceLoader, Object)

public:
	enum CacheMode {
		CACHE_MODE_IGNORE,
		CACHE_MODE_REUSE,
		CACHE_MODE_REPLACE,
		CACHE_MODE_IGNORE_DEEP,
		CACHE_MODE_REPLACE_DEEP,
	};

	enum ThreadLoadStatus {
		THREAD_LOAD_INVALID_RESOURCE,
		THREAD_LOAD_IN_PROGRESS,
		THREAD_LOAD_FAILED,
		THREAD_LOAD_LOADED,
	};

	static ResourceLoader *get_singleton();

	Ref<Resource> load(const String &p_path, const String &p_type_hint = "",
			ResourceLoader::CacheMode p_cache_mode = CACHE_MODE_REUSE);
	bool exists(const String &p_path, const String &p_type_hint = "");
	bool has_cached(const String &p_path);
	PackedStringArray get_recognized_extensions_for_type(const String &p_type);

	/// Loads "in the background": it takes two frames.
	Error load_threaded_request(const String &p_path, const String &p_type_hint = "", bool p_use_sub_threads = false,
			ResourceLoader::CacheMode p_cache_mode = CACHE_MODE_REUSE);
	/// The first element of the progress becomes a share from 0 to 1.
	ResourceLoader::ThreadLoadStatus load_threaded_get_status(const String &p_path, const Array &p_progress = Array());
	/// Waits for the end, if need be, and forgets the request.
	Ref<Resource> load_threaded_get(const String &p_path);

protected:
	static void _bind_methods();

private:
	struct Request {
		String type_hint;
		CacheMode cache_mode;
		uint64_t since;
	};
	std::map<String, Request> requests;
};

} // namespace godot

VARIANT_ENUM_CAST(ResourceLoader::CacheMode);
VARIANT_ENUM_CAST(ResourceLoader::ThreadLoadStatus);
