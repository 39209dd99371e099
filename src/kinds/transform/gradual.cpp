// The three roads of a change; see the header.
//
// The run's memory holds where the change starts and ends, and how long it has gone on. A tween and the steps both come
// back to put(), so that a node is treated alike on each road.
#include "kinds/transform/gradual.h"

#include "common/callable.h"
#include "kinds/transform/by_amount.h"
#include "kinds/transform/kicks.h"
#include "world/drawn.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

Variant value_at(const Dictionary &memory, double share) {
	const Variant goal = memory[SC_NAME("goal")];
	return share >= 1 ? goal : UtilityFunctions::lerp(memory[SC_NAME("from")], goal, share);
}

} // namespace

void SCGradualAction::put_share(Node *node, double share, const Dictionary &memory) const {
	const Variant value = value_at(memory, share);
	put_without_kicks(node, value, memory);
	note_way_to_go(memory, node, value, memory[SC_NAME("goal")]);
}

void SCGradualAction::put_without_kicks(Node *node, const Variant &value, const Dictionary &memory) const {
	const SCWithoutKicks own(node);
	put(node, value, memory);
}

bool SCGradualAction::goes_in_steps(Object *action) { return (double)SC_SETTING(action, update_interval) > 0; }

void SCGradualAction::set_out(
		SCMachineBase *machine, Object *action, int index, Node *node, const SCGradualChange &change) const {
	const double duration = duration_of(action);
	const bool in_steps = goes_in_steps(action);
	Dictionary memory = machine->slot(index);
	memory[SC_NAME("from")] = change.from;
	memory[SC_NAME("goal")] = change.goal;
	memory[SC_NAME("smooth")] = change.smooth;
	memory[SC_NAME("time")] = 0.0;
	if (duration == 0) {
		const uint64_t id = node->get_instance_id();
		put_share(node, 1, memory);
		if (ObjectDB::get_instance(id)) {
			arrive(node);
		}
		machine->finish(index);
		return;
	}
	if (in_steps) {
		return;
	}
	const Ref<Tween> tween = machine->create_tween();
	if (change.bodies_in_physics) {
		note_moved_in_ticks(node);
		keep_step_with_physics(tween, node);
	}
	const auto step = [this, memory, id = tween->get_instance_id()](Node *changed, const Variant &share) {
		if (!changed->is_inside_tree()) {
			return;
		}
		put_share(changed, share, memory);
		if (changed->is_physics_interpolated_and_enabled() && !Engine::get_singleton()->is_in_physics_frame()) {
			// A camera goes with it, and it is drawn between the ticks from now on.
			if (Tween *own = Object::cast_to<Tween>(ObjectDB::get_instance(id))) {
				own->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
			}
		}
	};
	const Ref<MethodTweener> tweener =
			tween->tween_method(when_called(node, "gradual change", step), 0.0, 1.0, duration);
	if (change.smooth) {
		tweener->set_trans(Tween::TRANS_SINE)->set_ease(Tween::EASE_IN_OUT);
	}
	machine->finish_with_tween(index, tween);
}

void SCGradualAction::update(SCMachineBase *machine, Object *action, int index, double delta) {
	Node *node = placed_node(machine, action);
	Dictionary memory = machine->slot(index);
	if (!node || !memory.has(SC_NAME("goal"))) {
		machine->finish(index);
		return;
	}
	const double time = (double)memory[SC_NAME("time")] + delta;
	memory[SC_NAME("time")] = time;
	const double duration = duration_of(action);
	const double share = duration > 0 ? std::clamp(time / duration, 0.0, 1.0) : 1.0;
	put_share(node, memory[SC_NAME("smooth")] ? Math::smoothstep(0.0, 1.0, share) : share, memory);
	if (share >= 1) {
		machine->finish(index);
	}
}

// ---- What these and other changes of a node need ----

Node *placed_node(SCMachineBase *machine, Object *action) {
	Node *node = node_for_path(machine, SC_SETTING(action, node_path));
	return node && node->is_inside_tree() ? node : nullptr;
}

void keep_step_with_physics(const Ref<Tween> &tween, const Node *node) {
	if (Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node)) {
		tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
}

void pivot_to_middle(Node *node) {
	Control *control = Object::cast_to<Control>(node);
	if (control && control->get_pivot_offset() == Vector2() && control->get_pivot_offset_ratio() == Vector2() &&
			control->get_scale() == Vector2(1, 1) && Math::is_zero_approx(control->get_rotation())) {
		control->set_pivot_offset_ratio(Vector2(0.5f, 0.5f));
	}
}
