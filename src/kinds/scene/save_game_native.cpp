// What Save Game does while a machine runs, and the form of its files.
//
// A slot's file is one JSON object: names of variables, and "global:" with names of global values, each with its value in
// the engine's typed JSON, which knows an int from a float. People may also write such a file by hand with plain values.
// Beside it lies the scene's file, which is the business of the add-on's script. Objects are never saved, nor does a load
// ever replace one.
#include "common/addon_script.h"
#include "common/files.h"
#include "common/ids.h"
#include "common/loops.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/quests/quest_script.h"
#include "kinds/scene/loaded_values.h"
#include "kinds/scene/save_game.h"
#include "sc_machine.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>
#include <optional>

namespace {

SCAddonScript scene_script("tallowmere_scene_save.gd");

constexpr const char *GLOBAL = "global:";
/// So begins what the add-on itself keeps among a machine's values. It comes back into a machine that has none yet, too.
constexpr const char *OWN = "tallowmere_";

// ---- What can be saved ----

Array all_variables(SCMachineBase *machine) { return machine->get(SC_NAME("values")).operator Dictionary().keys(); }

/// The names that the action lists, with the records of what changes those numbers, or all that the machine has.
Array variables_to_save(SCMachineBase *machine, Object *action) {
	Array names = SC_SETTING(action, variables).operator Array().duplicate();
	if (names.is_empty()) {
		return all_variables(machine);
	}
	names.append_array(stats_script().call(SC_NAME("record_names"), names));
	return names;
}
bool saves_everything(Object *action) { return SC_SETTING(action, variables).operator Array().is_empty(); }

// ---- Files ----

String save_file_path(SCMachineBase *machine, Object *action) {
	const StringName variable = SC_SETTING(action, slot_variable);
	const Variant typed_in = SC_SETTING(action, slot);
	const Variant slot = variable.is_empty() ? typed_in : machine->get_value(variable, typed_in);
	return SCSaveGameAction::folder() + "/" + String(slot.stringify()).validate_filename() + ".json";
}
String scene_file_beside(const String &path) { return path.trim_suffix(".json") + ".scene.json"; }

String on_disk(const String &path) { return ProjectSettings::get_singleton()->globalize_path(path); }

bool write_save(const String &path, const String &text) {
	DirAccess::make_dir_recursive_absolute(on_disk(SCSaveGameAction::folder()));
	return write_whole(path, text.to_utf8_buffer()) == OK;
}

bool remove_file(const String &path) {
	return FileAccess::file_exists(path) && DirAccess::remove_absolute(on_disk(path)) == OK;
}

// ---- What a file says ----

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

/// The values in a slot's file, by their keys; nothing when it is none.
std::optional<Dictionary> read_save(const String &path) {
	Ref<JSON> json;
	json.instantiate();
	if (json->parse(FileAccess::get_file_as_string(path)) != OK || json->get_data().get_type() != Variant::DICTIONARY) {
		return std::nullopt;
	}
	const Dictionary saved = json->get_data();
	const Array values = saved.values();
	const bool all_typed = std::all_of(begin(values), end(values), is_typed);
	Dictionary read;
	for (const String key : saved.keys()) {
		const Variant value = saved[key];
		const bool is_plain =
				!all_typed && (key.begins_with(GLOBAL) || value.get_type() != Variant::DICTIONARY || !is_typed(value));
		read[key] = is_plain ? value : JSON::to_native(value);
	}
	return read;
}

// ---- Saving ----

/// Variables that the file holds and the machine neither has nor will make, as For Each makes its count.
PackedStringArray kept_by_others(const Dictionary &saved, SCMachineBase *machine) {
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	const PackedStringArray own = node ? variables_filled_in(node->all_states()) : PackedStringArray();
	PackedStringArray names;
	for (const String name : saved.keys()) {
		if (!name.begins_with(GLOBAL) && !name.begins_with(OWN) && !machine->has_value(name) && !own.has(name)) {
			names.push_back(name);
		}
	}
	return names;
}

/// Whether somebody here also saves the scene in that slot.
bool is_kept_with_scene(const String &path) {
	for (const Variant &entry : SCMachine::machines_in_the_scene()) {
		SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object());
		const Array states = machine ? machine->all_states() : Array();
		for (const SCMachineState *state : live_in<SCMachineState>(states)) {
			for (SCSaveGameAction *action : live_in<SCSaveGameAction>(state->actions)) {
				if (action->what == SCSaveGameAction::SAVE_THE_SCENE && save_file_path(machine, action) == path) {
					return true;
				}
			}
		}
	}
	return false;
}

/// Items aren't saved, nor is anything else that lies in the project's files.
void warn_of_items(SCMachineBase *machine, Object *action, const String &path, const String &name, const Variant &value,
		bool is_global) {
	if (!name.begins_with(OWN) && holds_a_resource(value) && (is_global || !is_kept_with_scene(path))) {
		action->call(SC_NAME("_warn_items"), machine, name, is_global);
	}
}

bool save_variables(SCMachineBase *machine, Object *action, const String &path) {
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	if (node) {
		stats_script().call(SC_NAME("note_times"), machine);
	}
	// Others may have kept something there, too.
	Dictionary saved = FileAccess::file_exists(path) ? read_save(path).value_or(Dictionary()) : Dictionary();
	const bool all = saves_everything(action);
	if (all) {
		if (const PackedStringArray lost = kept_by_others(saved, machine); !lost.is_empty()) {
			action->call(SC_NAME("_warn_lost"), machine, path.get_file(), lost);
		}
		saved.clear();
	}
	const auto add = [&](const String &key, const Variant &value) {
		if (!holds_an_object(value)) {
			saved[key] = value;
		}
	};
	for (const String name : variables_to_save(machine, action)) {
		const Variant value = machine->get_value(name);
		warn_of_items(machine, action, path, name, value, node && node->is_global_value(name));
		// What was kept of it before is no more.
		saved.erase(name);
		if (value.get_type() != Variant::NIL || !name.begins_with(OWN)) {
			add(name, value);
		}
		// Somebody without this variable may have saved the whole game there.
		if (saved.has(GLOBAL + name) && node && node->is_global_value(name)) {
			add(GLOBAL + name, value);
		}
	}
	if (all) {
		for (const Variant &name : SCMachine::global_names()) {
			if (!saved.has(String(name))) {
				const Variant value = SCMachine::global_value(name);
				warn_of_items(machine, action, path, name, value, true);
				add(GLOBAL + String(name), value);
			}
		}
	}
	for (const Variant &key : saved.keys()) {
		saved[key] = JSON::from_native(saved[key]);
	}
	return write_save(path, JSON::stringify(saved, "\t"));
}

// ---- Loading ----

/// What a variable that holds `now` gets; nothing when the saved value doesn't go with it.
Variant as_stored(const Variant &now, const Variant &saved) {
	if (is_null_or_freed(now) || is_null_or_freed(saved) || now.get_type() == saved.get_type()) {
		return saved;
	}
	if (now.get_type() == Variant::INT && saved.get_type() == Variant::FLOAT) {
		return whole_number(saved);
	}
	if (now.get_type() == Variant::FLOAT && saved.get_type() == Variant::INT) {
		return (double)saved;
	}
	if (is_text(now) && is_text(saved)) {
		return now.get_type() == Variant::STRING ? Variant(String(saved)) : Variant(StringName(saved));
	}
	return Variant();
}

/// Whether the file holds all that the game knew, not just a few variables such as the player's options.
bool is_whole(const Dictionary &saved, SCMachineBase *machine) {
	const Array keys = saved.keys(), variables = all_variables(machine);
	return std::any_of(begin(keys), end(keys), [](const String &key) { return key.begins_with(GLOBAL); }) ||
			(!variables.is_empty() && std::all_of(begin(variables), end(variables), [&](const String &name) {
				return saved.has(name) || name.begins_with(OWN) || holds_an_object(machine->get_value(name));
			}));
}

/// Quests begun and lines said since the game was saved have records that the file lacks. They never happened now.
void forget_what_came_since(const Dictionary &saved) {
	Dictionary there = SCMachine::_core_global_values();
	for (const String name : there.keys()) {
		// What a player has ever found outlasts every game over.
		if (name.begins_with(OWN) && name != "tallowmere_items_found" && !saved.has(GLOBAL + name)) {
			there.erase(StringName(name));
		}
	}
}

bool load_variables(SCMachineBase *machine, Object *action, const String &path) {
	const std::optional<Dictionary> read = read_save(path);
	if (!read) {
		return false;
	}
	const Dictionary &saved = *read;
	const bool loads_everything = saves_everything(action);
	Dictionary wanted;
	for (const Variant &name : variables_to_save(machine, action)) {
		wanted[StringName(name)] = true;
	}
	Dictionary own, global;
	for (const Variant &key : saved.keys()) {
		const String text = key;
		const bool is_global = text.begins_with(GLOBAL);
		const StringName name = is_global ? text.trim_prefix(GLOBAL) : text;
		const bool is_wanted = wanted.is_empty() || wanted.has(name) || (loads_everything && text.begins_with(OWN));
		if (is_global ? !loads_everything : !is_wanted) {
			continue;
		}
		const Variant now = is_global ? SCMachine::global_value(name) : machine->get_value(name);
		if (now.get_type() == Variant::OBJECT) {
			continue;
		}
		const Variant value = as_stored(now, saved[key]);
		if (is_global) {
			global[name] = value;
		} else if (!is_null_or_freed(value) || now.get_type() == Variant::NIL) {
			own[name] = value;
		}
	}
	const bool is_all = loads_everything && is_whole(saved, machine);
	if (is_all) {
		forget_what_came_since(saved);
	}
	const uint64_t id = machine->get_instance_id();
	put_loaded_values(machine, own, global);
	// Whoever hears of a value may free it.
	if (SCMachineBase *alive = node_of<SCMachineBase>(id)) {
		Array names = own.keys();
		names.append_array(global.keys());
		scene_script.call(SC_NAME("values_came"), alive, names, is_all, scene_file_beside(path));
	}
	// Other quests are under way now, which wait for other events.
	quest_script().call(SC_NAME("look_again"));
	return true;
}

// ---- The action ----

struct SaveGame final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (machine->begins_again(index) || scene_script.call(SC_NAME("is_past_first_state"), machine).booleanize()) {
			// The scene that it wanted is there, and its state may wait to hear that.
			const bool has_come = (int64_t)SC_SETTING(action, what) == SCSaveGameAction::LOAD_THE_SCENE;
			send_and_finish(machine, index, has_come ? SC_SETTING(action, worked_event) : StringName());
		} else if (scene_script.call(SC_NAME("is_putting_back")).booleanize()) {
			// What it is led to by what it finds there is about the whole scene, not half of it.
			machine->finish_after(index, SOON,
					when_heard(machine, action, "Save Game: once all are back",
							[index](SCMachineBase *m, Object *a) { work_and_tell(m, a, index); }));
		} else {
			work_and_tell(machine, action, index);
		}
	}

private:
	/// In the next frame.
	static constexpr double SOON = 0.001;

	static void work_and_tell(SCMachineBase *machine, Object *action, int index) {
		const StringName store_in = SC_SETTING(action, store_worked_in);
		const StringName worked_event = SC_SETTING(action, worked_event),
						 failed_event = SC_SETTING(action, failed_event);
		const bool worked = work(machine, action);
		store(machine, store_in, worked);
		send_and_finish(machine, index, worked ? worked_event : failed_event);
	}

	static bool work(SCMachineBase *machine, Object *action) {
		const String path = save_file_path(machine, action), scene_path = scene_file_beside(path);
		const int64_t what = SC_SETTING(action, what);
		switch (what) {
			case SCSaveGameAction::LOAD: return load_variables(machine, action, path);
			case SCSaveGameAction::DELETE: {
				const bool removed = remove_file(path);
				return remove_file(scene_path) || removed;
			}
			case SCSaveGameAction::EXISTS: return FileAccess::file_exists(path) || FileAccess::file_exists(scene_path);
			case SCSaveGameAction::SAVE_THE_SCENE:
				return scene_script.call(SC_NAME("save"), machine, scene_path).booleanize();
			case SCSaveGameAction::LOAD_THE_SCENE:
				return scene_script.call(SC_NAME("load_into"), machine, scene_path).booleanize();
			default: return save_variables(machine, action, path);
		}
	}
};

// ---- For scripts ----

/// The action and the machine that the arguments begin with.
struct Asked {
	Object *action = nullptr;
	SCMachineBase *machine = nullptr;

	Asked(const Array &arguments, int64_t count) {
		if (arguments.size() == count) {
			action = live_object(arguments[0]);
			machine = Object::cast_to<SCMachineBase>(live_object(arguments[1]));
		}
	}
	operator bool() const { return action && machine; }
};

Variant save_helper(const Array &arguments) {
	const Asked asked(arguments, 3);
	ERR_FAIL_COND_V(!asked, false);
	return save_variables(asked.machine, asked.action, arguments[2]);
}
Variant load_helper(const Array &arguments) {
	const Asked asked(arguments, 3);
	ERR_FAIL_COND_V(!asked, false);
	return load_variables(asked.machine, asked.action, arguments[2]);
}
Variant path_helper(const Array &arguments) {
	const Asked asked(arguments, 2);
	ERR_FAIL_COND_V(!asked, String());
	return save_file_path(asked.machine, asked.action);
}
Variant holds_an_object_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, false);
	return holds_an_object(arguments[0]);
}
/// For the script that saves scenes: (path, text).
Variant write_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, false);
	return write_save(arguments[0], arguments[1]);
}
/// For the same script: (machine, values by name).
Variant put_in_helper(const Array &arguments) {
	SCMachineBase *machine =
			arguments.size() == 2 ? Object::cast_to<SCMachineBase>(live_object(arguments[0])) : nullptr;
	ERR_FAIL_NULL_V(machine, false);
	put_loaded_values(machine, arguments[1], Dictionary());
	return true;
}

} // namespace

SC_NATIVES(save_game) {
	register_native_action<SaveGame>("save_game");
	register_native_helper("save_game_save", &save_helper);
	register_native_helper("save_game_load", &load_helper);
	register_native_helper("save_game_path", &path_helper);
	register_native_helper("save_game_holds_an_object", &holds_an_object_helper);
	register_native_helper("save_game_write", &write_helper);
	register_native_helper("save_game_put_in", &put_in_helper);
}
