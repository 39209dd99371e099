// Waits for a player's autoplay; see the header.
#include "kinds/autoplay.h"

#include "common/ids.h"
#include "world/playback.h"

namespace {

class AutoplayBegan final : public SCHeard {
	const int index;
	const uint64_t player_id;
	const SCPlayerWork work;

	void heard(SCMachineBase *machine, Object *action, const Variant **arguments, int argument_count) const override {
		if (Node *player = node_of(player_id)) {
			work(machine, action, index, player);
		}
	}

public:
	AutoplayBegan(SCMachineBase *machine, Object *action, int index, const Node *player, SCPlayerWork work) :
			SCHeard(machine, action, "Stop Animation: the autoplay began"), index(index), player_id(id_of(player)),
			work(work) {}
};

} // namespace

void after_autoplay(SCMachineBase *machine, Object *action, int index, Node *player, SCPlayerWork work) {
	if (player->is_inside_tree() && is_autoplay_to_come(player)) {
		player->connect(SC_NAME("ready"), Callable(memnew(AutoplayBegan(machine, action, index, player, work))),
				Object::CONNECT_ONE_SHOT);
	} else {
		work(machine, action, index, player);
	}
}
