// How Stop Sound, Pause Sound and Mute work while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/audio/silence.h"
#include "world/sound_players.h"
#include "world/sounds.h"

#include <godot_cpp/classes/audio_server.hpp>

namespace {

// ---- Stop Sound ----

struct StopSound final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double seconds = SC_SETTING(action, fade_seconds);
		for (Node *player : players_to_stop(machine, action, index)) {
			goes_on_with_player(machine, index, player);
			end_fade_out(player);
			if (seconds > 0 && player->is_inside_tree()) {
				fade_out(player, seconds);
			} else {
				stop_player(player);
			}
		}
		machine->finish(index);
	}

private:
	static std::vector<Node *> players_to_stop(SCMachineBase *machine, Object *action, int index) {
		using K = SCStopSoundAction;
		const NodePath path = SC_SETTING(action, player_path);
		if (path.is_empty()) {
			return sound_players_of(machine_target(machine), false);
		}
		Node *picked = machine_node_at(machine, path);
		if (is_sound_player(picked)) {
			return {picked};
		}
		action->call(SC_NAME("_warn_stop"), machine, index, (int)(picked ? K::NOT_A_PLAYER : K::NOT_THERE), picked);
		return {};
	}
};

// ---- Pause Sound and Mute ----

/// Both have these modes. One that a variable made up lets the sound be heard.
enum Mode { HOLD, LET_GO, TOGGLE };
bool is_to_hold(Object *action, bool is_held) {
	const int mode = SC_SETTING(action, mode);
	return mode == HOLD || (mode == TOGGLE && !is_held);
}

void switch_player(SCMachineBase *machine, Object *action, int index, Node *player) {
	goes_on_with_player(machine, index, player);
	hold_player(player, is_to_hold(action, is_held_for_itself(player)));
}

/// The one that is picked. Without a pick there is none.
bool switch_picked_player(SCMachineBase *machine, Object *action, int index) {
	const NodePath path = SC_SETTING(action, player_path);
	Node *player = path.is_empty() ? nullptr : picked_sound_player(machine, path);
	if (player) {
		switch_player(machine, action, index, player);
	}
	return player;
}

struct PauseSound final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCPauseSoundAction;
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_pause"), machine, index, which); };
		switch ((int)SC_SETTING(action, what)) {
			case K::THE_MUSIC:
				if (!music_player(machine)) {
					warn(K::NO_MUSIC);
				}
				ask_music(machine, SC_NAME("pause"),
						is_to_hold(action, ask_music(machine, SC_NAME("is_paused")).booleanize()));
				break;
			case K::A_PLAYER:
				if (!switch_picked_player(machine, action, index)) {
					warn(K::NOT_A_PLAYER);
				}
				break;
			case K::EVERY_SOUND_AT_SELF:
				for (Node *player : sound_players_of(self_or_machine(machine), true)) {
					switch_player(machine, action, index, player);
				}
				break;
		}
		machine->finish(index);
	}
};

struct Mute final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCMuteAction;
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_mute"), machine, index, which); };
		switch ((int)SC_SETTING(action, what)) {
			case K::A_BUS: {
				AudioServer *mixer = AudioServer::get_singleton();
				const int32_t bus = ensure_bus(SC_SETTING(action, bus));
				if (bus < 0) {
					warn(K::NO_BUS);
				} else {
					mixer->set_bus_mute(bus, is_to_hold(action, mixer->is_bus_mute(bus)));
				}
				break;
			}
			case K::A_PLAYER:
				if (!switch_picked_player(machine, action, index)) {
					warn(K::NOT_A_PLAYER);
				}
				break;
			case K::THE_MUSIC:
				// Only players switch it over.
				ask_music(machine, SC_NAME("set_muted"),
						is_to_hold(action, ask_music(machine, SC_NAME("is_muted_by_player")).booleanize()),
						(int)SC_SETTING(action, mode) == TOGGLE ? nullptr : machine);
				break;
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(silence) {
	register_native_action<StopSound>("stop_sound");
	register_native_action<PauseSound>("pause_sound");
	register_native_action<Mute>("mute");
}
