// Resources as files. A format is known by its files' extension; the source of a class that has one adds it at start.
#pragma once

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

namespace engine {

using namespace godot;

struct FileFormat {
	const char *extension;
	/// The class of what such a file holds.
	const char *type;
	/// Null with an error printed when the file can't be read.
	Ref<Resource> (*load)(const String &p_path, ResourceLoader::CacheMode p_mode);
};
void add_file_format(const FileFormat &p_format);
/// For sounds that make themselves of a file's bytes.
template <typename T>
void add_sound_format(const char *p_extension) {
	add_file_format({p_extension, "AudioStream", [](const String &p_path, ResourceLoader::CacheMode) {
						 return Ref<Resource>(T::load_from_buffer(FileAccess::get_file_as_bytes(p_path)));
					 }});
}
const std::vector<FileFormat> &file_formats();
/// How many files were asked for in vain so far.
uint64_t failed_load_count();

Ref<Resource> load_text_resource(const String &p_path, ResourceLoader::CacheMode p_mode);
Error save_text_resource(const Ref<Resource> &p_resource, const String &p_path);

} // namespace engine
