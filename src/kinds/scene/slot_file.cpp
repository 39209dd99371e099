// Reads and writes the files of saved games; see the header.
#include "kinds/scene/slot_file.h"

#include "common/files.h"
#include "common/loops.h"
#include "kinds/scene/save_game.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_uid.hpp>

#include <algorithm>

namespace {

constexpr const char *GLOBAL = "global:";
constexpr const char *ALSO_GLOBAL = "tallowmere_global";
constexpr const char *IS_WHOLE = "tallowmere_whole";

// ---- Paths of resources ----

constexpr const char *STAYS = "?uid://";

String with_lasting_name(const String &path) {
	const String name = ResourceUID::path_to_uid(path);
	return name.begins_with("uid://") ? path + String("?") + name : path;
}
String where_it_is_now(const String &named) {
	const int64_t end = named.find(STAYS);
	if (end < 0) {
		return named;
	}
	const String path = resource_path(named.substr(end + 1));
	return path.begins_with("uid://") ? named.left(end) : path;
}

/// The text with all paths in it changed. What was made inside of a scene has the path of that, "::" and a name.
template <typename F>
String with_paths(const String &text, F &&changed) {
	PackedStringArray parts;
	const char32_t *letters = text.ptr();
	int64_t done = 0;
	for (int64_t at = text.find("res://"); at >= 0; at = text.find("res://", done)) {
		int64_t end = at;
		while (letters[end] && letters[end] != '"' && letters[end] != '\\' &&
				!(letters[end] == ':' && letters[end + 1] == ':')) {
			end++;
		}
		parts.push_back(text.substr(done, at - done));
		parts.push_back(changed(text.substr(at, end - at)));
		done = end;
	}
	parts.push_back(text.substr(done));
	return String().join(parts);
}

// ---- Values ----

bool is_typed(const Variant &value) {
	switch (value.get_type()) {
		case Variant::NIL:
		case Variant::BOOL: return true;
		case Variant::STRING: {
			static constexpr const char *tags[] = {"i:", "f:", "s:", "sn:", "np:"};
			return std::any_of(std::begin(tags), std::end(tags),
					[text = String(value)](const char *tag) { return text.begins_with(tag); });
		}
		case Variant::DICTIONARY: {
			const Dictionary typed = value;
			return typed.get("type", Variant()).get_type() == Variant::STRING &&
					typed.get("args", Variant()).get_type() == Variant::ARRAY;
		}
		case Variant::ARRAY: {
			const Array list = value;
			return std::all_of(begin(list), end(list), is_typed);
		}
		default: return false;
	}
}

/// The engine writes no list or table that is made for objects, not even an empty one. So it is a plain one in a file.
Variant with_plain_lists(const Variant &value) {
	if (value.get_type() == Variant::ARRAY) {
		const Array list = value;
		if (list.is_typed() && list.get_typed_builtin() != Variant::OBJECT) {
			return list;
		}
		Array plain;
		for (const Variant &each : list) {
			plain.push_back(with_plain_lists(each));
		}
		return plain;
	}
	if (value.get_type() == Variant::DICTIONARY) {
		const Dictionary table = value;
		if (table.is_typed() && table.get_typed_key_builtin() != Variant::OBJECT &&
				table.get_typed_value_builtin() != Variant::OBJECT) {
			return table;
		}
		Dictionary plain;
		for (const Variant &key : table.keys()) {
			plain[with_plain_lists(key)] = with_plain_lists(table[key]);
		}
		return plain;
	}
	return value;
}

} // namespace

std::optional<SCSavedGame> SCSavedGame::read(const String &p_path) {
	Ref<JSON> json;
	json.instantiate();
	if (json->parse(read_saved_text(p_path)) != OK || json->get_data().get_type() != Variant::DICTIONARY) {
		return std::nullopt;
	}
	const Dictionary written = json->get_data();
	const Array values = written.values();
	const bool all_typed = std::all_of(begin(values), end(values), is_typed);
	SCSavedGame game;
	for (const String key : written.keys()) {
		const Variant value = written[key];
		const bool is_global = key.begins_with(GLOBAL);
		const bool is_plain = !all_typed && (is_global || value.get_type() != Variant::DICTIONARY || !is_typed(value));
		(is_global ? game.global : game.by_name)[key.trim_prefix(GLOBAL)] = is_plain ? value : JSON::to_native(value);
	}
	const auto take = [&](const char *p_entry, Variant::Type p_type) {
		const Variant value = game.by_name.get(p_entry, Variant());
		game.by_name.erase(p_entry);
		return value.get_type() == p_type ? value : Variant();
	};
	const Variant whole = take(IS_WHOLE, Variant::BOOL), also_global = take(ALSO_GLOBAL, Variant::ARRAY);
	if (whole.get_type() != Variant::NIL) {
		game.is_whole = (bool)whole;
	}
	for (const Variant &name : also_global.operator Array()) {
		if (game.by_name.has(name)) {
			game.global[name] = game.by_name[name];
		}
	}
	return game;
}

bool SCSavedGame::write(const String &p_path) const {
	Dictionary written;
	for (const Variant &name : by_name.keys()) {
		written[name] = for_file(by_name[name]);
	}
	Array also_global;
	for (const String name : global.keys()) {
		const Variant value = for_file(global[name]);
		if (written.has(name) && written[name] == value) {
			also_global.push_back(name);
		} else {
			written[GLOBAL + name] = value;
		}
	}
	if (!also_global.is_empty()) {
		written[ALSO_GLOBAL] = for_file(also_global);
	}
	if (is_whole) {
		written[IS_WHOLE] = *is_whole;
	}
	return write_saved_text(p_path, JSON::stringify(written, "\t"));
}

SCAddonScript &scene_save_script() {
	static SCAddonScript script("tallowmere_scene_save.gd");
	return script;
}

String slot_file(SCMachineBase *p_machine, Object *p_action) {
	const StringName variable = SC_SETTING(p_action, slot_variable);
	const Variant typed_in = SC_SETTING(p_action, slot);
	const Variant slot = variable.is_empty() ? typed_in : p_machine->get_value(variable, typed_in);
	return SCSaveGameAction::folder() + "/" + String(slot.stringify()).validate_filename() + ".json";
}
String scene_file_beside(const String &p_slot_file) { return p_slot_file.trim_suffix(".json") + ".scene.json"; }

Variant for_file(const Variant &p_value) { return JSON::from_native(with_plain_lists(p_value)); }

String read_saved_text(const String &p_path) {
	return with_paths(FileAccess::get_file_as_string(p_path), where_it_is_now);
}

bool write_saved_text(const String &p_path, const String &p_text) {
	DirAccess::make_dir_recursive_absolute(
			ProjectSettings::get_singleton()->globalize_path(SCSaveGameAction::folder()));
	return write_whole(p_path, with_paths(p_text, with_lasting_name).to_utf8_buffer()) == OK;
}
