// What all machines of a game share: who is in the scene, the global variables, and whom the editor watches.
#pragma once

#include <godot_cpp/variant/typed_dictionary.hpp>

using namespace godot;

class SCMachine;

struct SCMachineShared {
	/// The machines in the scene, in the order in which they joined: each knows the next.
	SCMachine *first = nullptr, *last = nullptr;
	int64_t count = 0;
	TypedDictionary<StringName, Variant> global_values;
	/// Those values as the scene found them.
	Dictionary scene_start_values;
	/// By global variable: the machines that share it.
	TypedDictionary<StringName, Array> sharing;
	String watched_path;
	/// Settled by the add-on's scripts: where the devices node stands below the root window, and under which name a
	/// machine keeps what it brought along from the last scene.
	StringName devices_name;
	StringName arrival_key;

	/// Made on first use and kept: global values outlive every scene.
	static SCMachineShared &get();
};
