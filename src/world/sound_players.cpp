// The sound players of a branch; see the header.
#include "world/sound_players.h"

#include "common/known_node.h"
#include "common/names.h"

#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

bool is_sound_player(const Node *node) {
	return Object::cast_to<AudioStreamPlayer>(node) || Object::cast_to<AudioStreamPlayer2D>(node) ||
			Object::cast_to<AudioStreamPlayer3D>(node);
}

/// Calls back with each sound player until one answers true, and gives that one.
template <typename F>
static Node *search_players(Node *node, bool with_internal, F &&is_wanted) {
	if (is_sound_player(node) && is_wanted(node)) {
		return node;
	}
	const int count = node ? node->get_child_count(with_internal) : 0;
	for (int i = 0; i < count; i++) {
		if (Node *found = search_players(node->get_child(i, with_internal), with_internal, is_wanted)) {
			return found;
		}
	}
	return nullptr;
}

std::vector<Node *> sound_players_of(Node *root, bool with_internal) {
	std::vector<Node *> players;
	search_players(root, with_internal, [&](Node *player) {
		players.push_back(player);
		return false;
	});
	return players;
}

Node *first_sound_player(Node *root) {
	return search_players(root, true, [](Node *) { return true; });
}

Node *self_or_machine(SCMachineBase *machine) {
	Node *self = machine_target(machine);
	return self ? self : machine;
}

/// The designer's own player first. Of those made for one sound each, the last was made by the Play Sound just before.
static Node *first_lasting_or_last_player(Node *root) {
	Node *last = nullptr;
	Node *lasting = search_players(root, true, [&](Node *player) {
		last = player;
		return !player->has_meta(temporary_player_mark());
	});
	return lasting ? lasting : last;
}

Node *picked_sound_player(SCMachineBase *machine, const NodePath &path) {
	if (path.is_empty()) {
		return found_once<&first_lasting_or_last_player>(self_or_machine(machine));
	}
	Node *picked = machine_node_at(machine, path);
	return is_sound_player(picked) ? picked : nullptr;
}

bool is_sound_held(const Node *player) { return player->get(SC_NAME("stream_paused")); }

bool is_sound_on(const Node *player) { return (bool)player->get(SC_NAME("playing")) || is_sound_held(player); }

const StringName &temporary_player_mark() { return SC_NAME("tallowmere_temporary_player"); }

void goes_on_with_player(SCMachineBase *machine, int index, const Node *player) {
	if (player->has_meta(temporary_player_mark())) {
		machine->goes_on_with_state(index);
	}
}

void drop_copied_sounds(Node *copy) {
	const std::vector<Node *> players = sound_players_of(copy, true);
	// Those below others first.
	for (auto player = players.rbegin(); player != players.rend(); ++player) {
		if (*player != copy && (*player)->has_meta(temporary_player_mark())) {
			memdelete(*player);
		}
	}
}
