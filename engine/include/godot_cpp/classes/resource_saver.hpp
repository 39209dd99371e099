// Saves resources and scenes as text files.
#pragma once

#include <godot_cpp/classes/ref.hpp>

namespace godot {

// Saves a resource through one singleton and reports the outcome as an Error, with options passed
// as a set of flags.
class Resource;

class ResourceSaver : public Object {
	GDCLASS(ResourceSaver, Object)

public:
	// Each flag has its own bit, so they combine: 4 | 32 gives 36, which holds both.
	enum SaverFlags {
		FLAG_NONE = 0,
		FLAG_RELATIVE_PATHS = 1,
		FLAG_BUNDLE_RESOURCES = 2,
		FLAG_CHANGE_PATH = 4,
		FLAG_OMIT_EDITOR_PROPERTIES = 8,
		FLAG_SAVE_BIG_ENDIAN = 16,
		FLAG_COMPRESS = 32,
		FLAG_REPLACE_SUBRESOURCE_PATHS = 64,
	};

	static ResourceSaver *get_singleton();

	Error save(const Ref<Resource> &p_resource, const String &p_path = "",
			BitField<ResourceSaver::SaverFlags> p_flags = (ResourceSaver::SaverFlags)0);
	PackedStringArray get_recognized_extensions(const Ref<Resource> &p_type);

protected:
	static void _bind_methods();
};

} // namespace godot

// A bitfield cast, since a sum such as 36 is no single enumerator.
VARIANT_BITFIELD_CAST(ResourceSaver::SaverFlags);
