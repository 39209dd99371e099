// What Save Game saves and loads of variables; see the header.
#include "kinds/scene/kept_variables.h"

#include "common/ids.h"
#include "common/loops.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/state.h"
#include "kinds/boosts.h"
#include "kinds/quests/quest_script.h"
#include "kinds/scene/loaded_values.h"
#include "kinds/scene/save_game.h"
#include "kinds/scene/slot_file.h"
#include "sc_machine.h"

#include <godot_cpp/classes/file_access.hpp>

#include <algorithm>
#include <optional>

namespace {

/// So begins what the add-on itself keeps among the values.
constexpr const char *OWN = "tallowmere_";

bool is_everything(Object *action) { return SC_SETTING(action, variables).operator Array().is_empty(); }

struct Kept {
	StringName name;
	/// The number whose changes this is the record of, or the variable itself.
	StringName about;
	bool is_global;
};

/// The variables that the action lists, or all that the machine has, each with the record of what changes its number.
std::vector<Kept> variables_to_keep(SCMachineBase *machine, Object *action) {
	Array names = SC_SETTING(action, variables);
	if (names.is_empty()) {
		names = machine->get(SC_NAME("values")).operator Dictionary().keys();
	}
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	const Array records = stats_script().call(SC_NAME("record_names"), names);
	std::vector<Kept> all;
	for (int64_t i = 0; i < names.size(); i++) {
		const StringName name = names[i];
		if (!String(name).begins_with(OWN)) {
			const bool is_global = node && node->is_global_value(name);
			all.push_back({name, name, is_global});
			all.push_back({records[i], name, is_global});
		}
	}
	return all;
}

Variant value_of(SCMachineBase *machine, const Kept &kept) {
	return kept.is_global ? SCMachine::global_value(kept.name) : machine->get_value(kept.name);
}

// ---- Saving ----

/// Whether somebody here saves to that slot with such an action.
template <typename F>
bool is_kept_by(const String &path, F &&is_such) {
	for (const Variant &entry : SCMachine::machines_in_the_scene()) {
		SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object());
		const Array states = machine ? machine->all_states() : Array();
		for (const SCMachineState *state : live_in<SCMachineState>(states)) {
			for (SCSaveGameAction *action : live_in<SCSaveGameAction>(state->actions)) {
				if (is_such(*action) && slot_file(machine, action) == path) {
					return true;
				}
			}
		}
	}
	return false;
}

/// What others had kept in the file for themselves, and nobody will now. The slot's saved scene keeps what is in it, and the
/// machine will make some itself, as For Each makes its count. Several may save the whole game there, each with what it has
/// for itself, and then only what somebody lists is missed.
PackedStringArray lost_by(const SCSavedGame &before, SCMachineBase *machine, const String &path) {
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	const PackedStringArray own = node ? variables_filled_in(node->all_states()) : PackedStringArray();
	PackedStringArray names;
	String scene;
	for (const String name : before.by_name.keys()) {
		const auto lists_it = [&](const SCSaveGameAction &action) {
			return action.what == SCSaveGameAction::SAVE && action.variables.has(StringName(name));
		};
		if (name.begins_with(OWN) || before.global.has(name) || machine->has_value(name) || own.has(name) ||
				(before.is_whole.value_or(false) && !is_kept_by(path, lists_it))) {
			continue;
		}
		if (scene.is_empty()) {
			scene = FileAccess::get_file_as_string(scene_file_beside(path));
		}
		if (!scene.contains(":" + name + "\"")) {
			names.push_back(name);
		}
	}
	return names;
}

/// Items aren't saved, nor is anything else that lies in the project's files.
void warn_of_items(SCMachineBase *machine, Object *action, const String &path, const String &name, const Variant &value,
		bool is_global) {
	const auto saves_scene = [](const SCSaveGameAction &action) { return action._saves_the_scene(); };
	if (!name.begins_with(OWN) && holds_a_resource(value) && (is_global || !is_kept_by(path, saves_scene))) {
		action->call(SC_NAME("_warn_items"), machine, name, is_global);
	}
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

/// Files of earlier versions don't tell whether they hold all that the game knew, or a few variables.
bool looks_whole(const SCSavedGame &game, SCMachineBase *machine) {
	const Array variables = machine->get(SC_NAME("values")).operator Dictionary().keys();
	return !game.global.is_empty() ||
			(!variables.is_empty() && std::all_of(begin(variables), end(variables), [&](const String &name) {
				return game.by_name.has(name) || name.begins_with(OWN) || holds_an_object(machine->get_value(name));
			}));
}

/// What somebody here begins the global variable with; nothing when nobody has it.
std::optional<Variant> global_start(const StringName &name) {
	for (const Variant &entry : SCMachine::machines_in_the_scene()) {
		SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object());
		if (machine && machine->is_global_value(name)) {
			const SCMachineVariable *variable = SCMachineVariable::find_in(machine->get_variables(), name);
			return variable ? machine->first_value(variable) : Variant();
		}
	}
	return std::nullopt;
}

/// What has come since the game was saved never happened now: variables of later levels, quests begun, lines said, scenes
/// left. `loaded` gets the variables that begin anew in this scene.
void forget_what_came_since(const SCSavedGame &game, Dictionary loaded) {
	const bool is_certain = game.is_whole.has_value();
	if (is_certain) {
		scene_save_script().call(SC_NAME("forget_other_scenes"));
	}
	Dictionary there = SCMachine::_core_global_values();
	for (const String name : there.keys()) {
		// Files of earlier versions don't tell all of the other names.
		const bool is_known = is_certain || name.begins_with(OWN);
		// What a player has ever found outlasts every game over.
		if (!is_known || loaded.has(name) || name == "tallowmere_items_found" || holds_an_object(there[name])) {
			continue;
		}
		if (const std::optional<Variant> anew = global_start(name)) {
			loaded[name] = *anew;
		} else {
			there.erase(name);
		}
	}
}

/// The saved values that are wanted, each as it goes with what is there now.
struct Wanted {
	Dictionary own, global;

	Wanted(const SCSavedGame &game, SCMachineBase *machine, Object *action) {
		const bool is_whole = game.is_whole.value_or(false);
		std::vector<Kept> wanted = variables_to_keep(machine, action);
		if (wanted.empty() && !is_whole) {
			// People may have written it by hand.
			for (const Variant &name : game.by_name.keys()) {
				wanted.push_back({name, name, false});
			}
		}
		for (const Kept &kept : wanted) {
			const bool was_global = game.global.has(kept.about);
			if (kept.is_global && !was_global && !is_whole) {
				take_global(game.by_name, kept.name);
			} else if (!kept.is_global && (!was_global || machine->has_value(kept.about))) {
				take_own(game.by_name, kept.name, machine->get_value(kept.name));
			}
			take_global(game.global, kept.name);
		}
		for (const Variant &name : is_everything(action) ? game.global.keys() : Array()) {
			take_global(game.global, name);
		}
	}

private:
	void take_own(const Dictionary &saved, const StringName &name, const Variant &now) {
		const Variant value = as_stored(now, saved.get(name, Variant()));
		if (now.get_type() != Variant::OBJECT && value.get_type() != Variant::NIL) {
			own[name] = value;
		}
	}
	void take_global(const Dictionary &saved, const StringName &name) {
		if (!saved.has(name)) {
			return;
		}
		const Variant now = SCMachine::global_value(name), value = as_stored(now, saved[name]);
		const bool fits = value.get_type() != Variant::NIL || saved[name].get_type() == Variant::NIL;
		if (fits && now.get_type() != Variant::OBJECT) {
			global[name] = value;
		}
	}
};

} // namespace

bool save_variables(SCMachineBase *p_machine, Object *p_action, const String &p_path) {
	const SCMachineBase::ValuesOnly values_only;
	if (Object::cast_to<SCMachine>(p_machine)) {
		stats_script().call(SC_NAME("note_times"), p_machine);
	}
	stats_script().call(SC_NAME("note_times"), Variant());
	// Others may have kept something there, too.
	const SCSavedGame before = SCSavedGame::read(p_path).value_or(SCSavedGame());
	SCSavedGame game;
	const auto keep = [&](Dictionary &part, const StringName &name, const Variant &value) {
		// What was kept of it before is no more.
		part.erase(name);
		if (!holds_an_object(value) && (value.get_type() != Variant::NIL || !String(name).begins_with(OWN))) {
			part[name] = value;
		}
	};
	if (is_everything(p_action)) {
		if (const PackedStringArray lost = lost_by(before, p_machine, p_path); !lost.is_empty()) {
			p_action->call(SC_NAME("_warn_lost"), p_machine, p_path.get_file(), lost);
		}
		game.is_whole = true;
		for (const StringName name : SCMachine::global_names()) {
			const Variant value = SCMachine::global_value(name);
			warn_of_items(p_machine, p_action, p_path, name, value, true);
			keep(game.global, name, value);
		}
	} else {
		game = before;
		game.is_whole = before.is_whole.value_or(!before.global.is_empty());
	}
	for (const Kept &kept : variables_to_keep(p_machine, p_action)) {
		const Variant value = value_of(p_machine, kept);
		warn_of_items(p_machine, p_action, p_path, kept.name, value, kept.is_global);
		keep(game.by_name, kept.name, value);
		if (kept.is_global) {
			keep(game.global, kept.name, value);
		}
	}
	return game.write(p_path);
}

bool load_variables(SCMachineBase *p_machine, Object *p_action, const String &p_path) {
	const std::optional<SCSavedGame> game = SCSavedGame::read(p_path);
	if (!game) {
		return false;
	}
	const SCMachineBase::ValuesOnly values_only;
	const Wanted loaded(*game, p_machine, p_action);
	const bool is_all = is_everything(p_action) && (game->is_whole ? *game->is_whole : looks_whole(*game, p_machine));
	if (is_all) {
		forget_what_came_since(*game, loaded.global);
	}
	const uint64_t id = p_machine->get_instance_id();
	put_loaded_values(p_machine, loaded.own, loaded.global);
	// Whoever hears of a value may free it.
	if (SCMachineBase *alive = node_of<SCMachineBase>(id)) {
		scene_save_script().call(SC_NAME("values_came"), alive, loaded.own.keys(), loaded.global.keys(), is_all,
				scene_file_beside(p_path));
	}
	// Other quests are under way now, which wait for other events.
	quest_script().call(SC_NAME("look_again"));
	return true;
}
