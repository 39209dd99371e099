// What Read File, Write File and Change Text In File do while a machine runs. A name that leads out of user:// comes from
// what a player typed, and is no file of the game's.
#include "common/files.h"
#include "kinds/action_shapes.h"
#include "kinds/files/file_names.h"
#include "kinds/files/text_files.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <string>

namespace {

String filled_place(SCMachineBase *machine, Object *action) {
	return file_where(filled_name(machine, SC_SETTING(action, file)));
}

// ---- Read File ----

struct ReadFile final : SCNativeAction {
	using K = SCReadFileAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_in = SC_SETTING(action, store_in), failed_event = SC_SETTING(action, failed_event);
		const auto warn = [&](K::Problem which, const Variant &about) {
			action->call(SC_NAME("_warn_read"), machine, index, which, about);
		};
		const Variant held = store_in.is_empty() ? Variant() : machine->get_value(store_in);
		if (store_in.is_empty() || !(is_null_or_freed(held) || is_text(held))) {
			warn(store_in.is_empty() ? K::NO_STORE : K::NOT_FOR_TEXT, held);
			machine->finish(index);
			return;
		}
		const String place = filled_place(machine, action);
		String text;
		if (const int problem = read(place, text)) {
			if (failed_event.is_empty() || place.is_empty()) {
				warn((K::Problem)problem, place);
			}
			send_and_finish(machine, index, failed_event);
			return;
		}
		machine->set_value(store_in, text);
		machine->finish(index);
	}

private:
	static int read(const String &place, String &r_text) {
		if (place.is_empty()) {
			return K::NOT_PICKED;
		}
		if (leaves_user_folder(place) || !FileAccess::file_exists(place)) {
			return K::NO_FILE;
		}
		// Files made on Windows end their lines with an invisible letter more.
		r_text = FileAccess::get_file_as_string(place).replace("\r\n", "\n");
		return FileAccess::get_open_error() == OK ? 0 : (int)K::NOT_READ;
	}
};

// ---- Write File ----

/// Adds to the end, or leaves the file as it was.
Error append(const String &place, const PackedByteArray &words) {
	if (!FileAccess::file_exists(place)) {
		return write_whole(place, words);
	}
	Ref<FileAccess> file = FileAccess::open(place, FileAccess::READ_WRITE);
	if (file.is_null()) {
		return FileAccess::get_open_error();
	}
	const int64_t before = (int64_t)file->get_length();
	file->seek_end();
	file->store_buffer(words);
	file->close();
	// What a full disk refused shows in the length alone.
	file = FileAccess::open(place, FileAccess::READ_WRITE);
	if (file.is_valid() && (int64_t)file->get_length() == before + words.size()) {
		return OK;
	}
	if (file.is_valid()) {
		file->resize(before);
	}
	return ERR_FILE_CANT_WRITE;
}

struct WriteFile final : SCNativeAction {
	using K = SCWriteFileAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const String place = filled_place(machine, action);
		const StringName failed_event = SC_SETTING(action, failed_event);
		Error error = OK;
		if (const int problem = write(machine, action, place, error)) {
			if (failed_event.is_empty() || problem != K::NOT_WRITTEN) {
				action->call(SC_NAME("_warn_write"), machine, index, problem, place, error);
			}
			send_and_finish(machine, index, failed_event);
			return;
		}
		machine->finish(index);
	}

private:
	static int write(SCMachineBase *machine, Object *action, const String &place, Error &r_error) {
		if (place.begins_with("res://")) {
			return K::OF_THE_GAME;
		}
		if (place.get_file().is_empty()) {
			return K::NOT_NAMED;
		}
		if (leaves_user_folder(place)) {
			r_error = ERR_FILE_BAD_PATH;
			return K::NOT_WRITTEN;
		}
		String words = filled_name(machine, SC_SETTING(action, text));
		DirAccess::make_dir_recursive_absolute(ProjectSettings::get_singleton()->globalize_path(place.get_base_dir()));
		if ((int64_t)SC_SETTING(action, mode) == K::APPEND) {
			if (SC_SETTING(action, new_line)) {
				words += "\n";
			}
			r_error = append(place, words.to_utf8_buffer());
		} else {
			r_error = write_whole(place, words.to_utf8_buffer());
		}
		return r_error == OK ? 0 : (int)K::NOT_WRITTEN;
	}
};

// ---- Change Text In File ----

std::string bytes_of(const PackedByteArray &bytes) {
	return std::string(reinterpret_cast<const char *>(bytes.ptr()), (size_t)bytes.size());
}

/// The bytes around the words stay as they are, whatever letters they stand for.
int change_text(const String &place, const String &find, const String &put) {
	using K = SCChangeTextInFileAction;
	if (place.is_empty() || find.is_empty()) {
		return K::NEEDS_BOTH;
	}
	if (!FileAccess::file_exists(place)) {
		return K::NO_FILE;
	}
	std::string text = bytes_of(FileAccess::get_file_as_bytes(place)), changed;
	const std::string wanted = find.utf8().get_data(), instead = put.utf8().get_data();
	size_t done = 0;
	for (size_t at = 0; (at = text.find(wanted, done)) != std::string::npos; done = at + wanted.size()) {
		changed.append(text, done, at - done).append(instead);
	}
	if (done == 0) {
		return K::NOT_FOUND;
	}
	changed.append(text, done);
	PackedByteArray bytes;
	bytes.resize((int64_t)changed.size());
	std::copy(changed.begin(), changed.end(), bytes.ptrw());
	return write_whole(place, bytes) == OK ? K::DONE : K::NOT_WRITTEN;
}

struct ChangeTextInFile final : SCNativeAction {
	using K = SCChangeTextInFileAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const String place = filled_place(machine, action), find = SC_SETTING(action, find);
		const String put = filled_name(machine, SC_SETTING(action, replace_with));
		const StringName failed_event = SC_SETTING(action, failed_event);
		const int result = leaves_user_folder(place) ? (int)K::NO_FILE : change_text(place, find, put);
		if (result != K::DONE) {
			action->call(SC_NAME("_warn_change"), machine, index, result, place, find);
			send_and_finish(machine, index, failed_event);
			return;
		}
		machine->finish(index);
	}
};

// ---- For scripts ----

Variant where_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, String());
	return file_where(arguments[0]);
}
Variant change_text_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 3, (int)SCChangeTextInFileAction::NEEDS_BOTH);
	return change_text(arguments[0], arguments[1], arguments[2]);
}
Variant write_whole_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, false);
	return write_whole(arguments[0], String(arguments[1]).to_utf8_buffer()) == OK;
}

} // namespace

SC_NATIVES(text_files) {
	register_native_action<ReadFile>("read_file");
	register_native_action<WriteFile>("write_file");
	register_native_action<ChangeTextInFile>("change_text_in_file");
	register_native_helper("write_whole", &write_whole_helper);
	register_native_helper("file_where", &where_helper);
	register_native_helper("change_text_in_file", &change_text_helper);
}
