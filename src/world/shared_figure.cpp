// Several states that play on one figure; see the header.
//
// Each figure has a record of its last blow and of its loops. Nobody takes them out: one counts as long as its machine is in
// the state that it was begun in. So a blow only needs to be watched while somebody's loop lies under it.
#include "world/shared_figure.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/names.h"
#include "common/unloading.h"
#include "world/playback.h"

#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Begun {
	uint64_t machine = 0;
	/// Its id, since a design that is let go of must go, or the engine takes an old one for a new file's.
	uint64_t state_id = 0;
	Callable play = Callable();

	Ref<Resource> state() const { return Object::cast_to<Resource>(ObjectDB::get_instance(state_id)); }
	/// Null when the state has been left.
	SCMachineBase *still_in_it() const {
		SCMachineBase *found = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(machine));
		const Ref<Resource> begun_in = state();
		return found && found->is_running() && begun_in.is_valid() && found->is_in_state(begun_in) ? found : nullptr;
	}
};
Begun begun_by(SCMachineBase *machine, const Callable &play = Callable()) {
	const Ref<Resource> state = machine->running_state();
	return {machine->get_instance_id(), state.is_valid() ? state->get_instance_id() : 0, play};
}
struct Figure {
	Begun blow;
	std::vector<Begun> loops;

	/// Forgets those that are over.
	bool has_loops() {
		// A machine that is asked may only then enter its state, and begin a loop.
		for (const Begun &loop : std::exchange(loops, {})) {
			if (loop.still_in_it()) {
				loops.push_back(loop);
			}
		}
		return !loops.empty();
	}
};

SCByObject<Figure> figures;

Figure &figure_of(const Node *player) { return figures.of(player->get_instance_id()); }

void watch(Object *teller, const StringName &signal, Node *player);

void go_on_after_blow(Node *player) {
	Figure &figure = figure_of(player);
	if (SCMachineBase *striking = figure.blow.still_in_it()) {
		watch(striking, SC_NAME("state_changed"), player);
	} else if (plays_what_ends(player) || playback_of(player) == SCPlayback::HELD) {
		// Its state was left before.
		watch(player, SC_NAME("animation_finished"), player);
	} else if (playback_of(player) == SCPlayback::ENDED && figure.has_loops()) {
		Callable(figure.loops.back().play).call();
	}
}

Callable look_later(Node *player) { return when_called(player, "after a blow", &go_on_after_blow); }

/// A state that comes next may have the figure play something itself, so this looks as the frame ends.
void watch(Object *teller, const StringName &signal, Node *player) {
	teller->connect(signal, look_later(player), Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
}

} // namespace

SC_AT_UNLOADING(shared_figures) { figures.clear(); }

/// Also one that goes on though its state was left, unless the same machine has gone on to something else. Who is further in
/// than its state has the figure at once.
static bool has_anothers_blow(Node *player, SCMachineBase *machine) {
	const Begun &blow = figure_of(player).blow;
	if (const SCMachineBase *striking = blow.still_in_it()) {
		return striking != machine || !blow.state()->call(SC_NAME("contains"), machine->running_state()).booleanize();
	}
	return blow.machine != machine->get_instance_id() && ObjectDB::get_instance(blow.machine) &&
			plays_what_ends(player);
}

bool begin_on_figure(SCMachineBase *machine, int index, Node *player, const StringName &animation, bool loops,
		const Callable &play) {
	// The pose of a blow and the loop under it last until the state is over.
	machine->goes_on_with_state(index);
	Figure &figure = figure_of(player);
	const bool has_loops = figure.has_loops();
	if (loops) {
		figure.loops.push_back(begun_by(machine, play));
	} else {
		figure.blow = begun_by(machine);
	}
	if (machine->begins_again(index) && !is_still_on(player, animation)) {
		// Whose turn it is shows once all machines are back in their states.
		look_later(player).call_deferred();
		return false;
	}
	if (!loops) {
		if (has_loops) {
			watch(machine, SC_NAME("state_changed"), player);
		}
		return true;
	}
	const bool must_wait = plays_what_ends(player) && has_anothers_blow(player, machine);
	if (must_wait) {
		go_on_after_blow(player);
	}
	return !must_wait;
}

bool may_follow(SCMachineBase *machine, Node *player, const StringName &own, bool moves) {
	const bool has_begun = !own.is_empty();
	if (has_begun && playback_of(player) == SCPlayback::HELD) {
		return false;
	}
	if (has_begun && has_animation_on(player, own)) {
		return true;
	}
	const bool plays_blow = plays_what_ends(player);
	if (has_begun && plays_blow) {
		return false;
	}
	return (moves && !plays_blow) || !has_anothers_blow(player, machine);
}
