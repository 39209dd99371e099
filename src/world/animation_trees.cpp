// How an AnimationTree is told and asked; see the header. The paths of its parameters are asked for at every tick, so each
// is put together once.
#include "world/animation_trees.h"

#include "common/name_map.h"
#include "common/names.h"

namespace {

using Paths = SCNameTable<StringName>;

template <typename F>
StringName kept_path(Paths &known, const StringName &name, F &&make) {
	constexpr size_t MOST_KNOWN = 4096;
	const auto entry = known.find(name);
	if (entry != known.end()) {
		return entry->second;
	}
	const StringName path = make(String(name));
	if (known.size() < MOST_KNOWN) {
		known.emplace(name, path);
	}
	return path;
}

AnimationTree *tree_below_that_drives(const AnimationPlayer *player, const Node *root) {
	for (int i = 0; root && i < root->get_child_count(true); i++) {
		Node *child = root->get_child(i, true);
		AnimationTree *tree = Object::cast_to<AnimationTree>(child);
		if (tree && tree->is_active() && tree->get_node_or_null(tree->get_animation_player()) == player) {
			return tree;
		}
		if (AnimationTree *below = tree_below_that_drives(player, child)) {
			return below;
		}
	}
	return nullptr;
}

} // namespace

AnimationTree *tree_that_drives(const AnimationPlayer *player) {
	return tree_below_that_drives(player, player->get_parent());
}

StringName tree_property(const StringName &parameter) {
	static auto *const known = new Paths;
	return kept_path(*known, parameter, [](const String &name) { return "parameters/" + name; });
}

StringName activity_of_one_shot(const StringName &request) {
	static auto *const known = new Paths;
	return kept_path(
			*known, request, [](const String &name) { return "parameters/" + name.get_base_dir() + "/active"; });
}

Ref<AnimationNodeStateMachinePlayback> travel_playback_of(AnimationTree *tree, const StringName &state_machine) {
	static auto *const known = new Paths;
	Ref<AnimationNodeStateMachinePlayback> playback;
	if (tree && !state_machine.is_empty()) {
		playback = tree->get(kept_path(
				*known, state_machine, [](const String &name) { return "parameters/" + name + "/playback"; }));
	}
	if (tree && playback.is_null()) {
		playback = tree->get(SC_NAME("parameters/playback"));
	}
	return playback;
}
