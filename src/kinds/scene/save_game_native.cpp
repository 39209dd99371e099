// What Save Game does while a machine runs. The scene's file is the business of the add-on's script.
#include "common/ids.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/scene/kept_variables.h"
#include "kinds/scene/loaded_values.h"
#include "kinds/scene/save_game.h"
#include "kinds/scene/slot_file.h"
#include "sc_machine.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>

namespace {

bool remove_file(const String &path) {
	return FileAccess::file_exists(path) &&
			DirAccess::remove_absolute(ProjectSettings::get_singleton()->globalize_path(path)) == OK;
}

/// The same path, once what lies there goes together: the program may have been killed as it last saved there.
String in_order(const String &path) {
	scene_save_script().call(SC_NAME("put_in_order"), path);
	return path;
}

struct SaveGame final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const bool is_coming_back = scene_save_script().call(SC_NAME("is_putting_back")).booleanize();
		const bool is_past = scene_save_script().call(SC_NAME("is_past_first_state"), machine).booleanize();
		if (machine->begins_again(index) || (is_coming_back && is_behind_a_save(machine, index)) ||
				(is_past && !only_looks(action))) {
			has_worked(machine, action, index);
		} else if (is_coming_back || is_past) {
			// What it is led to by what it finds there is about the whole scene, not half of it. A machine that is past its
			// first state never hears of it, but the record tells nothing of those in an open menu.
			machine->finish_after(index, SOON,
					when_heard(machine, action, "Save Game: once all are back",
							[index](SCMachineBase *m, Object *a) { work_and_tell(m, a, index); }));
		} else {
			work_and_tell(machine, action, index);
		}
	}

private:
	/// The page of a menu that shows what lies in its slots.
	static bool only_looks(Object *action) {
		const int64_t what = SC_SETTING(action, what);
		return what == SCSaveGameAction::EXISTS ||
				(what == SCSaveGameAction::LOAD && !SC_SETTING(action, variables).operator Array().is_empty());
	}

	/// The machine has saved the scene itself, and what its state saves behind that, it had saved then, too.
	static bool is_behind_a_save(SCMachineBase *machine, int index) {
		const Ref<SCMachineState> state = machine->running_state();
		for (int i = 0; state.is_valid() && i < std::min(index, (int)state->actions.size()); i++) {
			const auto *other = Object::cast_to<SCSaveGameAction>(live_object(state->actions[i]));
			if (other && other->what == SCSaveGameAction::SAVE_THE_SCENE && machine->begins_again(i)) {
				return true;
			}
		}
		return false;
	}

	static bool saves(int64_t what) {
		return what == SCSaveGameAction::SAVE || what == SCSaveGameAction::SAVE_THE_SCENE;
	}

	/// The scene that it wanted is there, or it has saved this one, and its state may wait to hear that.
	static void has_worked(SCMachineBase *machine, Object *action, int index) {
		const int64_t what = SC_SETTING(action, what);
		const StringName event = SC_SETTING(action, worked_event);
		if (saves(what)) {
			store(machine, SC_SETTING(action, store_worked_in), true);
		}
		send_and_finish(machine, index, saves(what) || what == SCSaveGameAction::LOAD_THE_SCENE ? event : StringName());
	}

	/// In the next frame.
	static constexpr double SOON = 0.001;

	static void work_and_tell(SCMachineBase *machine, Object *action, int index) {
		const StringName store_in = SC_SETTING(action, store_worked_in);
		const StringName worked_event = SC_SETTING(action, worked_event),
						 failed_event = SC_SETTING(action, failed_event);
		if (saves(SC_SETTING(action, what)) && slot_file(machine, action).get_file() == ".json") {
			action->call(SC_NAME("_warn_no_slot"), machine, index);
		}
		const bool worked = work(machine, action);
		if (!worked && store_in.is_empty() && worked_event.is_empty() && failed_event.is_empty()) {
			warn_of_lost_scene(machine, action, index);
		}
		store(machine, store_in, worked);
		send_and_finish(machine, index, worked ? worked_event : failed_event);
	}

	static void warn_of_lost_scene(SCMachineBase *machine, Object *action, int index) {
		if ((int64_t)SC_SETTING(action, what) != SCSaveGameAction::LOAD_THE_SCENE) {
			return;
		}
		const String scene =
				scene_save_script().call(SC_NAME("lost_scene_in"), scene_file_beside(slot_file(machine, action)));
		if (!scene.is_empty()) {
			action->call(SC_NAME("_warn_lost_scene"), machine, index, scene);
		}
	}

	static bool work(SCMachineBase *machine, Object *action) {
		const String path = in_order(slot_file(machine, action)), scene_path = scene_file_beside(path);
		const int64_t what = SC_SETTING(action, what);
		switch (what) {
			case SCSaveGameAction::LOAD: return load_variables(machine, action, path);
			case SCSaveGameAction::DELETE: {
				const bool removed = remove_file(path);
				return remove_file(scene_path) || removed;
			}
			case SCSaveGameAction::EXISTS: return FileAccess::file_exists(path) || FileAccess::file_exists(scene_path);
			case SCSaveGameAction::SAVE_THE_SCENE:
				return scene_save_script().call(SC_NAME("save"), machine, scene_path).booleanize();
			case SCSaveGameAction::LOAD_THE_SCENE:
				return scene_save_script().call(SC_NAME("load_into"), machine, scene_path).booleanize();
			default: {
				// What others pay until the whole scene is there belongs to it, too.
				scene_save_script().call(SC_NAME("before_saving_variables"), machine, path,
						when_heard(machine, action, "Save Game: with its scene",
								[path](SCMachineBase *m, Object *a) { save_variables(m, a, path); }));
				return save_variables(machine, action, path);
			}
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
	return save_variables(asked.machine, asked.action, in_order(arguments[2]));
}
Variant load_helper(const Array &arguments) {
	const Asked asked(arguments, 3);
	ERR_FAIL_COND_V(!asked, false);
	return load_variables(asked.machine, asked.action, in_order(arguments[2]));
}
Variant path_helper(const Array &arguments) {
	const Asked asked(arguments, 2);
	ERR_FAIL_COND_V(!asked, String());
	return slot_file(asked.machine, asked.action);
}
Variant holds_an_object_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, false);
	return holds_an_object(arguments[0]);
}
/// For the script that saves scenes: (path, record). With a line for each value, one with large maps would be six times as long.
Variant write_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, false);
	return write_saved_text(arguments[0], JSON::stringify(for_file(arguments[1])));
}
/// For the same script: (path).
Variant text_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, String());
	return read_saved_text(arguments[0]);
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
	register_native_helper("save_game_text", &text_helper);
	register_native_helper("save_game_put_in", &put_in_helper);
}
