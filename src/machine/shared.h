// What all machines of a game share: their global variables, which of them hears which event, and what the add-on and
// the editor say.
#pragma once

#include "common/name_map.h"

#include <godot_cpp/variant/typed_dictionary.hpp>

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

using namespace godot;

/// A press that a machine has used, as long as it is new.
struct SCUsedPress {
	StringName named;
	/// See frames_to_see.
	Vector2i new_in;
	/// Runs that were made later don't see it.
	uint64_t runs_made;
};

/// An event on its way to all machines that wait for it.
struct SCBroadcast {
	StringName event;
	/// A copy of the list of listeners, by their ids.
	std::vector<uint64_t> machines;
};

/// Main thread only. Let go of as the module is unloaded.
struct SCMachineShared {
	// ---- Variables ----

	/// They outlive every scene.
	Dictionary global_values = TypedDictionary<StringName, Variant>();
	/// By global variable: the machines that share it.
	Dictionary sharing = TypedDictionary<StringName, Array>();
	/// The global values as the scene found them.
	Dictionary scene_start_values;
	/// The variables that have been given nodes of the scene.
	SCNameTable<bool> picked_here;
	/// Those that still hold a list of nodes of the last scene.
	SCNameTable<bool> left_over;
	/// By node: the machines with actions that watch a variable that holds it.
	std::unordered_map<uint64_t, std::unordered_set<uint64_t>> watched_nodes;

	// ---- Events, and who comes to hear them ----

	/// Event to the machines whose design has a transition on it, in the order they came.
	SCNameTable<std::vector<uint64_t>> listeners;
	SCNameTable<int> global_events;
	SCNameTable<bool> quest_events;
	SCNameTable<uint64_t> senders;
	/// What is being sent to all machines, one inside another.
	std::vector<std::unique_ptr<SCBroadcast>> broadcasts;
	size_t broadcast_depth = 0;
	bool is_broadcast_to(uint64_t p_machine, const StringName &p_event) const;
	/// Machines that are still to enter their first states, in the order in which they became ready.
	std::vector<uint64_t> newcomers;
	/// The topmost nodes of the scenes that these come with, until their `_ready` is over.
	std::vector<uint64_t> getting_ready;
	int arrivals_under_way = 0;
	/// What no machine is to change outside of a scene as that comes back; see tallowmere_outside.gd.
	Array known_outside;
	std::vector<SCUsedPress> used_presses;
	/// By all machines.
	uint64_t runs_made = 0;

	// ---- What the add-on and the editor say ----

	/// Script id to how often each method stands in its list: twice when it overrides one.
	std::unordered_map<uint64_t, SCNameTable<int>> script_methods;
	String watched_path;
	/// Where the devices node stands below the root window.
	StringName devices_name;

	/// Made at its first use, and again when something is asked after a shutdown.
	static SCMachineShared &get() {
		if (!made) {
			made = new SCMachineShared;
		}
		return *made;
	}
	static void release();

private:
	static inline SCMachineShared *made = nullptr;
};
