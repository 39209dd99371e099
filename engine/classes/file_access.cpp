// Files, on the system's own streams.
#include <godot_cpp/classes/file_access.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <cerrno>
#include <cstdio>
#include <filesystem>

// Reads and writes files through a C stream held by a reference-counted object. open() turns a
// project path into a system path, opens the stream and only then creates the object; the other
// instance methods need that stream and report an error once it is closed. The static whole-file
// readers go through open() as well and close the file when their reference goes away. The
// end-of-file flag is kept apart from the stream's own: reads set it and seeks clear it.
ENGINE_CLASS(FileAccess)

namespace godot {

// One value per thread, so an open in another thread can't overwrite the result before it is read.
// It tells only about this thread's latest open, including those made by get_file_as_string and
// get_file_as_bytes.
static thread_local Error last_error = OK;

// Needs the ProjectSettings singleton to exist already, since that is what resolves the engine's
// path prefixes.
static std::string system_path(const String &p_path) {
	return ProjectSettings::get_singleton()->globalize_path(p_path).utf8().get_data();
}
static FILE *file(void *p_stream) { return static_cast<FILE *>(p_stream); }

// Dropping the last reference closes the file, so an explicit close() is needed only to let go of
// it sooner.
FileAccess::~FileAccess() { close(); }

Ref<FileAccess> FileAccess::open(const String &p_path, FileAccess::ModeFlags p_flags) {
	// READ and READ_WRITE need an existing file and keep its content; WRITE_READ and WRITE create
	// the file or empty it. The "b" keeps line ends from being translated on Windows, so positions
	// count real bytes.
	const char *mode = p_flags == READ ? "rb" : p_flags == READ_WRITE ? "rb+" : p_flags == WRITE_READ ? "wb+" : "wb";
	const std::string path = system_path(p_path);
	std::error_code ignored;
	// Some systems let fopen open a directory for reading, and the failure would then show only at
	// the first read, so directories are turned away first.
	FILE *opened = std::filesystem::is_directory(path, ignored) ? nullptr : std::fopen(path.c_str(), mode);
	if (!opened) {
		last_error = errno == ENOENT ? ERR_FILE_NOT_FOUND : ERR_FILE_CANT_OPEN;
		return nullptr;
	}
	last_error = OK;
	Ref<FileAccess> access;
	access.instantiate();
	access->stream = opened;
	// The path is kept as the caller gave it; resize() translates it again.
	access->path = p_path;
	return access;
}

Error FileAccess::get_open_error() { return last_error; }
// False for a directory too. With an error code passed in, a path that can't be examined gives
// false and no exception.
bool FileAccess::file_exists(const String &p_path) {
	std::error_code ignored;
	return std::filesystem::is_regular_file(system_path(p_path), ignored);
}
uint64_t FileAccess::get_modified_time(const String &p_file) {
	std::error_code problem;
	const auto time = std::filesystem::last_write_time(system_path(p_file), problem);
	return problem ? 0 : std::chrono::duration_cast<std::chrono::seconds>(time.time_since_epoch()).count();
}
// A failed open gives an empty string, just like an empty file; get_open_error() tells the two
// apart.
String FileAccess::get_file_as_string(const String &p_path) {
	const Ref<FileAccess> access = open(p_path, READ);
	return access.is_valid() ? access->get_as_text() : String();
}
PackedByteArray FileAccess::get_file_as_bytes(const String &p_path) {
	const Ref<FileAccess> access = open(p_path, READ);
	return access.is_valid() ? access->get_buffer((int64_t)access->get_length()) : PackedByteArray();
}

void FileAccess::close() {
	if (stream) {
		std::fclose(file(stream));
		// Cleared so that a second close(), or the destructor after an explicit one, doesn't close
		// the stream twice.
		stream = nullptr;
	}
}
void FileAccess::flush() {
	ERR_FAIL_NULL_MSG(stream, "File must be opened before use.");
	std::fflush(file(stream));
}
uint64_t FileAccess::get_position() const {
	ERR_FAIL_NULL_V_MSG(stream, 0, "File must be opened before use.");
	return (uint64_t)std::ftell(file(stream));
}
uint64_t FileAccess::get_length() const {
	// get_position() has already reported a missing stream, so the check below returns without a
	// second message.
	const long position = (long)get_position();
	if (!stream) {
		return 0;
	}
	// The length is found by going to the end, reading the position and going back. The caller's
	// position and reached_end are unchanged afterwards.
	std::fseek(file(stream), 0, SEEK_END);
	const uint64_t length = get_position();
	std::fseek(file(stream), position, SEEK_SET);
	return length;
}
void FileAccess::seek(uint64_t p_position) {
	ERR_FAIL_NULL_MSG(stream, "File must be opened before use.");
	reached_end = false;
	std::fseek(file(stream), (long)p_position, SEEK_SET);
}
// Counts from the end, so -4 lands four bytes before it.
void FileAccess::seek_end(int64_t p_position) {
	ERR_FAIL_NULL_MSG(stream, "File must be opened before use.");
	reached_end = false;
	std::fseek(file(stream), (long)p_position, SEEK_END);
}

Error FileAccess::resize(int64_t p_length) {
	ERR_FAIL_NULL_V_MSG(stream, FAILED, "File must be opened before use.");
	// Bytes still in the buffer must go out first, because the resize works on the path and not on
	// the stream; written later, they could make the file grow again.
	flush();
	std::error_code problem;
	std::filesystem::resize_file(system_path(path), p_length, problem);
	return problem ? FAILED : OK;
}

PackedByteArray FileAccess::get_buffer(int64_t p_length) {
	PackedByteArray bytes;
	ERR_FAIL_NULL_V_MSG(stream, bytes, "File must be opened before use.");
	ERR_FAIL_COND_V_MSG(p_length < 0, bytes, "Length of buffer cannot be smaller than 0.");
	// Never more than the file holds, whatever was asked for.
	const int64_t left = (int64_t)(get_length() - get_position());
	// Set only when more was asked for than is left. With 4 bytes left, asking for 4 keeps it
	// false; asking for 5 returns 4 bytes and sets it.
	reached_end = p_length > left;
	bytes.resize(std::min(p_length, left));
	if (!bytes.is_empty()) {
		// Cuts the array down to what was really read, should the read fall short.
		bytes.resize((int64_t)std::fread(bytes.ptrw(), 1, bytes.size(), file(stream)));
	}
	return bytes;
}
String FileAccess::get_line() {
	ERR_FAIL_NULL_V_MSG(stream, String(), "File must be opened before use.");
	std::string line;
	// The letter stays an int so that EOF differs from the byte 0xFF. For a file holding "a" and a
	// newline, the first call returns "a" with the flag unset, and the second returns an empty
	// line and sets it.
	for (int letter = std::fgetc(file(stream)); letter != '\n'; letter = std::fgetc(file(stream))) {
		if (letter == EOF) {
			reached_end = true;
			break;
		}
		line += (char)letter;
	}
	// Decoded only once the line is whole, so characters of several bytes aren't split. A trailing
	// carriage return from Windows line ends is dropped.
	return String::utf8(line.c_str(), (int)line.size()).trim_suffix("\r");
}
String FileAccess::get_as_text() {
	ERR_FAIL_NULL_V_MSG(stream, String(), "File must be opened before use.");
	// Reads from the start wherever the position was, and leaves it at the end. As exactly the
	// file's length is asked for, reached_end comes out false.
	std::fseek(file(stream), 0, SEEK_SET);
	return get_buffer((int64_t)get_length()).get_string_from_utf8();
}

// An empty buffer counts as stored. True means the stream took every byte, though they may wait in
// its buffer until flush() or close().
bool FileAccess::store_buffer(const PackedByteArray &p_buffer) {
	ERR_FAIL_NULL_V_MSG(stream, false, "File must be opened before use.");
	return p_buffer.is_empty() ||
			std::fwrite(p_buffer.ptr(), 1, p_buffer.size(), file(stream)) == (size_t)p_buffer.size();
}
bool FileAccess::store_string(const String &p_string) { return store_buffer(p_string.to_utf8_buffer()); }
bool FileAccess::store_line(const String &p_line) { return store_string(p_line + String("\n")); }

void FileAccess::_bind_methods() {
	// Static methods have no instance to take the class from, so its name is passed along.
	const StringName name = get_class_static();
	ClassDB::bind_static_method(name, D_METHOD("open", "path", "flags"), &FileAccess::open);
	ClassDB::bind_static_method(name, D_METHOD("get_open_error"), &FileAccess::get_open_error);
	ClassDB::bind_static_method(name, D_METHOD("file_exists", "path"), &FileAccess::file_exists);
	ClassDB::bind_static_method(name, D_METHOD("get_file_as_string", "path"), &FileAccess::get_file_as_string);
	ClassDB::bind_static_method(name, D_METHOD("get_file_as_bytes", "path"), &FileAccess::get_file_as_bytes);
	ClassDB::bind_static_method(name, D_METHOD("get_modified_time", "file"), &FileAccess::get_modified_time);
	ClassDB::bind_method(D_METHOD("close"), &FileAccess::close);
	ClassDB::bind_method(D_METHOD("is_open"), &FileAccess::is_open);
	ClassDB::bind_method(D_METHOD("flush"), &FileAccess::flush);
	ClassDB::bind_method(D_METHOD("get_path"), &FileAccess::get_path);
	ClassDB::bind_method(D_METHOD("get_length"), &FileAccess::get_length);
	ClassDB::bind_method(D_METHOD("get_position"), &FileAccess::get_position);
	ClassDB::bind_method(D_METHOD("seek", "position"), &FileAccess::seek);
	ClassDB::bind_method(D_METHOD("seek_end", "position"), &FileAccess::seek_end, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("resize", "length"), &FileAccess::resize);
	ClassDB::bind_method(D_METHOD("eof_reached"), &FileAccess::eof_reached);
	ClassDB::bind_method(D_METHOD("get_buffer", "length"), &FileAccess::get_buffer);
	ClassDB::bind_method(D_METHOD("get_line"), &FileAccess::get_line);
	ClassDB::bind_method(D_METHOD("get_as_text"), &FileAccess::get_as_text);
	ClassDB::bind_method(D_METHOD("store_buffer", "buffer"), &FileAccess::store_buffer);
	ClassDB::bind_method(D_METHOD("store_string", "string"), &FileAccess::store_string);
	ClassDB::bind_method(D_METHOD("store_line", "line"), &FileAccess::store_line);
	BIND_ENUM_CONSTANT(READ);
	BIND_ENUM_CONSTANT(WRITE);
	BIND_ENUM_CONSTANT(READ_WRITE);
	BIND_ENUM_CONSTANT(WRITE_READ);
}

} // namespace godot
