// Reads and writes files of the game (res://), of its player (user://) and of the system.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// Reads or writes one file through a stream that open() sets up and that is null while nothing is
// open. The static helpers take a path and need no object.
class FileAccess : public RefCounted {
	GDCLASS(FileAccess, RefCounted)

	void *stream = nullptr;
	String path;
	// eof_reached() returns this as it was last stored and does not compare the position with the
	// length.
	bool reached_end = false;

public:
	// READ and WRITE are single bits, so READ_WRITE is 1 | 2 = 3, and WRITE_READ adds 4 to make 7.
	// Comparing with WRITE by == misses both mixed modes.
	enum ModeFlags { READ = 1, WRITE = 2, READ_WRITE = 3, WRITE_READ = 7 };

	~FileAccess() override;

	static Ref<FileAccess> open(const String &p_path, FileAccess::ModeFlags p_flags);
	static Error get_open_error();
	static bool file_exists(const String &p_path);
	static String get_file_as_string(const String &p_path);
	static PackedByteArray get_file_as_bytes(const String &p_path);
	static uint64_t get_modified_time(const String &p_file);

	void close();
	bool is_open() const { return stream != nullptr; }
	void flush();
	String get_path() const { return path; }
	uint64_t get_length() const;
	uint64_t get_position() const;
	void seek(uint64_t p_position);
	void seek_end(int64_t p_position = 0);
	Error resize(int64_t p_length);
	bool eof_reached() const { return reached_end; }
	PackedByteArray get_buffer(int64_t p_length);
	String get_line();
	String get_as_text();
	bool store_buffer(const PackedByteArray &p_buffer);
	bool store_string(const String &p_string);
	bool store_line(const String &p_line);

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(FileAccess::ModeFlags);
