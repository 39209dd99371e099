// Loads resources from files; each file is one resource as long as somebody uses it.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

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

	static ResourceLoader *get_singleton();

	Ref<Resource> load(const String &p_path, const String &p_type_hint = "",
			ResourceLoader::CacheMode p_cache_mode = CACHE_MODE_REUSE);
	bool exists(const String &p_path, const String &p_type_hint = "");
	bool has_cached(const String &p_path);
	PackedStringArray get_recognized_extensions_for_type(const String &p_type);

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(ResourceLoader::CacheMode);
