// What Duplicate does while a machine runs.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/node/duplicate.h"
#include "world/new_nodes.h"
#include "world/origins.h"
#include "world/own_copies.h"
#include "world/passing.h"
#include "world/sound_players.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace {

/// A copy that copies itself as it starts would go on for ever, so all machines together get so many in a frame.
constexpr int MOST_IN_A_FRAME = 100;

int count_copy() {
	static uint64_t frame = UINT64_MAX;
	static int copies = 0;
	if (const uint64_t now = Engine::get_singleton()->get_process_frames(); now != frame) {
		frame = now;
		copies = 0;
	}
	return ++copies;
}

void shift(Node *copy, const Variant &offset) {
	if (Node3D *deep = Object::cast_to<Node3D>(copy)) {
		deep->set_position(deep->get_position() + to_vector3(offset));
	} else if (Node2D *flat = Object::cast_to<Node2D>(copy)) {
		flat->set_position(flat->get_position() + to_vector2(offset));
	}
}

/// What a state runs inside of it goes with that state. The copy begins in its first state, and makes its own.
void drop_machines_run_inside(Node *copy) {
	const Array machines = copy->find_children("*", "SCMachine", true, false);
	for (const Variant &each : machines) {
		Node *machine = live_node(each);
		if (machine && machine->has_meta(SC_NAME("tallowmere_runs_inside"))) {
			memdelete(machine);
		}
	}
}

struct Duplicate final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		copy(machine, action, index);
		machine->finish(index);
	}

private:
	static void copy(SCMachineBase *machine, Object *action, int index) {
		const auto warn = [&](int which, Node *original, int most) {
			action->call(SC_NAME("_warn_duplicate"), machine, index, which, original, most);
		};
		Node *original = node_for_path(machine, SC_SETTING(action, node_path));
		if (!original) {
			return warn(SCDuplicateAction::NO_NODE, nullptr, 0);
		}
		if (is_top_of_scene(original)) {
			return warn(SCDuplicateAction::TOP_OF_THE_SCENE, original, 0);
		}
		if (const int copies = count_copy(); copies > MOST_IN_A_FRAME) {
			return copies == MOST_IN_A_FRAME + 1 ? warn(SCDuplicateAction::TOO_MANY, original, MOST_IN_A_FRAME)
												 : void();
		}
		const Variant offset = SC_SETTING(action, offset);
		const StringName store_in = SC_SETTING(action, store_in);
		const uint64_t parent = original->get_parent()->get_instance_id(), original_id = original->get_instance_id();
		Node *made = original->duplicate();
		// A script of the copy may have run and removed anything.
		Node *beside = node_of(parent);
		if (!made || !beside) {
			return made ? memdelete(made) : void();
		}
		drop_machines_run_inside(made);
		put_copy_at_rest(made);
		drop_copied_sounds(made);
		part_materials_of_copy(made);
		shift(made, offset);
		stand_a_hair_aside(made);
		if (const Node *copied = node_of(original_id)) {
			note_copy_of(made, copied);
			sc_native_helper(SC_NAME("hold_copy"), Array::make(made, copied));
		}
		store(machine, store_in, add_child_when_free(beside, made));
	}
};

} // namespace

SC_NATIVES(duplicate) { register_native_action<Duplicate>("duplicate"); }
