// The add-on's helper scripts, which the module calls by name. Each is loaded when it is first needed and kept; one
// that can't be loaded is tried again at the next need, so that a game works as soon as the file is there.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

/// Declare one at namespace scope: `static SCAddonScript fast_lane_script("tallowmere_fast.gd");`
class SCAddonScript {
	const char *file;
	Ref<Script> script;
	SCAddonScript *next;

public:
	/// p_file: its name in the add-on's folder `runtime`.
	explicit SCAddonScript(const char *p_file);

	/// The script, or null while it can't be loaded.
	Script *get();

	/// Whether the object's script is this one or extends it.
	bool is_script_of(const Object *p_object);

	/// Calls a static method of the script; nil when the script isn't there.
	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args) {
		Script *found = get();
		return found ? found->call(p_method, p_args...) : Variant();
	}

	/// Lets go of every loaded script. They must not outlive the engine.
	static void release_all();
};

/// Those that several of the module's files call.
extern SCAddonScript move_script, mouse_script;
