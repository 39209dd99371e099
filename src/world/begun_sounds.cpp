// Sounds that have only just begun; see the header.
#include "world/begun_sounds.h"

#include "common/by_object.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "sc_native_actions.h"
#include "world/sound_players.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/time.hpp>

namespace {

struct Beginning {
	/// The node that the machine works on.
	uint64_t by = 0;
	uint64_t msec = 0;
	uint64_t frame = 0;

	/// However long the frame takes: the first click of a game loads what it leads to.
	bool was_within(double seconds) const {
		return Engine::get_singleton()->get_process_frames() - frame <= 1 ||
				(double)(Time::get_singleton()->get_ticks_msec() - msec) < seconds * 1000;
	}
};

/// By the player.
SCByObject<Beginning> &beginnings() {
	static auto *const all = new SCByObject<Beginning>;
	return *all;
}

} // namespace

void note_sound_begins(SCMachineBase *p_machine, const Node *p_player) {
	beginnings().of(p_player->get_instance_id()) = {id_of(self_or_machine(p_machine)),
			Time::get_singleton()->get_ticks_msec(), Engine::get_singleton()->get_process_frames()};
}

Array sounds_begun_beside(SCMachineBase *p_machine, double p_seconds) {
	const uint64_t self = p_machine ? id_of(self_or_machine(p_machine)) : 0;
	Array players;
	for (const auto &[id, beginning] : beginnings()) {
		Node *player = beginning.by == self && beginning.was_within(p_seconds) ? node_of(id) : nullptr;
		if (player && is_sound_on(player)) {
			players.push_back(player);
		}
	}
	return players;
}

SC_NATIVES(begun_sounds) { register_native_helper("sounds_begun_beside", &helper_of<&sounds_begun_beside>); }
