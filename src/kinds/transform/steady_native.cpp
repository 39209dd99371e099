// What Rotate and Translate do while a machine runs.
//
// With fixed settings nothing is left to decide, so the machines rest, and one pass a frame turns or moves the nodes of all of
// them. A node rests with its machine: while that is paused, switched off or outside of the tree.
#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/own_memory.h"
#include "common/tween_step.h"
#include "common/unloading.h"
#include "kinds/shapes.h"
#include "kinds/steering.h"
#include "kinds/transform/steady.h"
#include "world/angles.h"
#include "world/facing.h"
#include "world/given.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <vector>

namespace {

/// Whether the action's updates do the work, since its settings can change or it goes in steps.
bool works_by_updates(Object *action) {
	return reads_variables(action) || (double)SC_SETTING(action, update_interval) > 0;
}

bool is_resting(const SCMachineBase *machine) {
	return machine->is_paused() || !machine->is_inside_tree() || !machine->can_process();
}
SCMachineBase *machine_of(uint64_t id) { return static_cast<SCMachineBase *>(ObjectDB::get_instance(id)); }
SceneTree *game_tree() { return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()); }

// ---- Rotate ----

/// Degrees per second.
struct Rates {
	double flat;
	Vector3 deep;

	explicit Rates(Object *action) :
			flat(finite_or_zero(SC_SETTING(action, degrees_per_second))),
			deep(finite_or_zero(SC_SETTING(action, tip_per_second)),
					finite_or_zero(SC_SETTING(action, turn_per_second)),
					finite_or_zero(SC_SETTING(action, roll_per_second))) {}

	bool can_turn(const Node *node) const {
		return is_2d_node(node) ? !Math::is_zero_approx(flat) : !deep.is_zero_approx();
	}
};

/// What a node was given last. It goes on from there while it still stands so, since it tells its angles rounded, or by
/// another name.
class TurnedTo {
	std::optional<double> angle;
	std::optional<Vector3> angles;

	template <typename N>
	void turn_flat(N *node, double by) {
		if (!angle || (float)*angle != node->get_rotation()) {
			angle = node->get_rotation();
		}
		*angle += by;
		node->set_rotation((float)*angle);
	}
	/// The angles stay within a turn: what single precision rounds off a large one would add up.
	void turn_deep(Node3D *node, const Vector3 &by) {
		if (!angles || !stands_in(node, *angles)) {
			angles = told_without_rolling(node->get_rotation(), node->get_rotation_order());
		}
		for (int axis = 0; axis < 3; axis++) {
			(*angles)[axis] = (float)std::fmod((*angles)[axis] + by[axis], FULL_TURN);
		}
		node->set_rotation(*angles);
	}

public:
	void turn_on(Node *node, const Rates &rates, double seconds) {
		const SCAsGiven given(node);
		const double share = Math::deg_to_rad(seconds);
		if (Node2D *flat = Object::cast_to<Node2D>(node)) {
			turn_flat(flat, rates.flat * share);
		} else if (Control *control = Object::cast_to<Control>(node)) {
			turn_flat(control, rates.flat * share);
		} else if (Node3D *deep = Object::cast_to<Node3D>(node)) {
			turn_deep(deep, rates.deep * (float)share);
		}
	}
};

/// A node that turns for as long as its state lasts.
struct Turner {
	const uint64_t machine;
	const uint64_t node;
	const Rates rates;
	TurnedTo turned_to = {};
	/// It turns with the crowd, and no more by a tween of its own.
	bool has_joined = false;

	void turn_on(double seconds) { turned_to.turn_on(node_of(node), rates, seconds); }
};

struct Turning {
	/// Without a Turner, by updates.
	TurnedTo turned_to;
	/// Let go of when the state is left.
	std::shared_ptr<Turner> turner;

	static void each(auto &&field) {}
};

/// All that turn in one kind of frame. One endless tween of the engine turns them, since a thousand tweens cost as much as all
/// the rest.
///
/// What a tween does depends on its place among the others: one that ends a state can come before or after. So each node
/// begins with a tween of its own, and the crowd's is older than that. When its own has turned it for the first time, the
/// crowd goes on with it.
class Crowd {
	Ref<Tween> tween;
	double turned_until = 0;
	std::vector<std::shared_ptr<Turner>> turners;

public:
	static Crowd &of(bool in_physics) {
		static auto &crowds = *new std::array<Crowd, 2>;
		return crowds[in_physics];
	}

	void take_in(const std::shared_ptr<Turner> &turner, bool in_physics);
	void turn_on();
	void step_machine(uint64_t machine, double step) {
		for_each([=](Turner &turner) {
			if (turner.machine == machine) {
				turner.turn_on(step);
			}
		});
	}

private:
	/// Some may come or go meanwhile: a turn can run the game's own code.
	template <typename F>
	void for_each(F &&work) {
		for (size_t i = 0, count = turners.size(); i < count; i++) {
			const std::shared_ptr<Turner> &turner = turners[i];
			if (turner->has_joined && turner.use_count() > 1) {
				work(*turner);
			}
		}
	}
};

class TurnCrowd final : public SCTweenStep {
	const bool in_physics;

	void step(Object *owner, const Variant &value) const override { Crowd::of(in_physics).turn_on(); }

public:
	TurnCrowd(const SceneTree *tree, bool in_physics) : SCTweenStep(tree, "Rotate: turn all"), in_physics(in_physics) {}
};

void Crowd::take_in(const std::shared_ptr<Turner> &turner, bool in_physics) {
	turners.push_back(turner);
	if (tween.is_valid() && tween->is_running()) {
		return;
	}
	SceneTree *tree = game_tree();
	tween = tree->create_tween();
	tween->set_process_mode(in_physics ? Tween::TWEEN_PROCESS_PHYSICS : Tween::TWEEN_PROCESS_IDLE);
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	tween->set_loops(0);
	tween->tween_method(Callable(memnew(TurnCrowd(tree, in_physics))), 0.0, 1.0, 1.0);
	turned_until = 0;
}

void Crowd::turn_on() {
	std::erase_if(turners, [](const std::shared_ptr<Turner> &each) {
		const bool has_left = each.use_count() == 1;
		return has_left || !node_of(each->node);
	});
	if (turners.empty()) {
		tween->kill();
		return;
	}
	// By the tween's time: the values that it leads through are rounded, and come to their end twice.
	const double now = tween->get_total_elapsed_time();
	const double seconds = now - std::exchange(turned_until, now);
	for_each([=](Turner &turner) {
		if (!is_resting(machine_of(turner.machine))) {
			turner.turn_on(seconds);
		}
	});
}

/// What a node's own tween calls.
class Spin final : public SCTweenStep {
	const std::weak_ptr<Turner> turner;
	const uint64_t tween;
	const bool joins;
	mutable double turned_until = 0;

	void step(Object *owner, const Variant &value) const override {
		Tween *own = static_cast<Tween *>(ObjectDB::get_instance(tween));
		const std::shared_ptr<Turner> turning = turner.lock();
		if (!own || !turning || !node_of(turning->node)) {
			return own ? own->kill() : void();
		}
		const double now = own->get_total_elapsed_time();
		turning->turn_on(now - std::exchange(turned_until, now));
		if (joins && !static_cast<SCMachineBase *>(owner)->is_paused()) {
			turning->has_joined = true;
			own->kill();
		}
	}

public:
	Spin(const SCMachineBase *machine, const std::shared_ptr<Turner> &turner, const Ref<Tween> &tween, bool joins) :
			SCTweenStep(machine, "Rotate: turn on"), turner(turner), tween(tween->get_instance_id()), joins(joins) {}
};

struct KeepTurning final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Rates rates(action);
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_turn"), machine, index, node);
		} else if (!works_by_updates(action) && rates.can_turn(node)) {
			const auto turner = std::make_shared<Turner>(machine->get_instance_id(), node->get_instance_id(), rates);
			machine->memory<Turning>(index).turner = turner;
			Crowd::of(machine->get_physics_tick()).take_in(turner, machine->get_physics_tick());
			const Ref<Tween> tween = machine->create_tween();
			const Callable spin(memnew(Spin(machine, turner, tween, !is_anybody_at_work_before(machine, index))));
			tween->set_loops(0);
			tween->tween_method(spin, 0.0, 1.0, 1.0);
			machine->keep_tween(index, tween);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (Node *node = node_for_path(machine, SC_SETTING(action, node_path))) {
			machine->memory<Turning>(index).turned_to.turn_on(node, Rates(action), delta);
		}
	}

private:
	/// Such an action can lead out of the state with a tween of its own, which comes before the node's and after the crowd's.
	static bool is_anybody_at_work_before(SCMachineBase *machine, int index) {
		for (int i = 0; i < index; i++) {
			if (!machine->is_finished(i)) {
				return true;
			}
		}
		return false;
	}
};

// ---- Translate ----

/// Which way a node goes on and on, and how fast.
class Course {
	bool is_forward;
	Vector3 direction;
	float speed;

	Vector2 flat_direction() const { return Vector2(direction.x, direction.y); }

public:
	Course(bool is_forward, const Variant &direction, double speed) :
			is_forward(is_forward), direction(to_vector3(direction)), speed((float)finite_or_zero(speed)) {}

	Vector2 velocity_of(const Control *control) const { return direction_of(flat_direction()) * speed; }
	Vector2 velocity_of(const Node2D *node) const {
		return is_forward ? Vector2(speed, 0).rotated((float)marked_facing_angle_2d(node))
						  : direction_of(flat_direction()) * speed;
	}
	Vector3 velocity_of(const Node3D *node) const {
		return direction_of(is_forward ? -node->get_global_basis().get_column(2) : direction) * speed;
	}
};

/// Physics bodies are given the speed and left to their own collisions.
template <typename Rigid, typename Character, typename N>
void go_on(SCMachineBase *machine, N *node, const Course &course, double delta) {
	const auto velocity = course.velocity_of(node);
	if (Rigid *rigid = Object::cast_to<Rigid>(node)) {
		rigid->set_linear_velocity(velocity);
	} else if (Character *character = Object::cast_to<Character>(node)) {
		character->set_velocity(velocity);
		machine->move_character(character, false, 0, delta);
	} else {
		const SCAsGiven given(node);
		node->global_translate(velocity * (float)delta);
	}
}

void move_on(SCMachineBase *machine, Node *node, const Course &course, double delta) {
	if (!node || !node->is_inside_tree()) {
		return;
	}
	if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		go_on<RigidBody2D, CharacterBody2D>(machine, flat, course, delta);
	} else if (Node3D *deep = Object::cast_to<Node3D>(node)) {
		go_on<RigidBody3D, CharacterBody3D>(machine, deep, course, delta);
	} else if (Control *control = Object::cast_to<Control>(node)) {
		control->set_position(control->get_position() + course.velocity_of(control) * (float)delta);
	}
}

struct Mover {
	int64_t number;
	uint64_t machine;
	/// 0 for one that was taken off.
	uint64_t node;
	Course course;
};

/// All that keep moving, in the order of their numbers.
struct Movers {
	std::vector<Mover> all;
	int64_t last_number = 0;
	/// Whose physics frames move them.
	uint64_t tree = 0;

	static Movers &get() {
		static auto &movers = *new Movers;
		return movers;
	}

	/// A moved node can run the game's own code, so some may come or go meanwhile.
	template <typename F>
	void move_each(double step, F &&moves) {
		for (size_t i = 0, count = all.size(); i < count; i++) {
			const Mover mover = all[i];
			SCMachineBase *machine = machine_of(mover.machine);
			if (machine && moves(machine)) {
				move_on(machine, node_of(mover.node), mover.course, step);
			}
		}
	}
};

void move_all() {
	Movers &movers = Movers::get();
	std::erase_if(movers.all, [](const Mover &each) { return !node_of(each.node) || !machine_of(each.machine); });
	if (!movers.all.empty()) {
		Engine *engine = Engine::get_singleton();
		const double step = engine->get_time_scale() / engine->get_physics_ticks_per_second();
		movers.move_each(step, [](const SCMachineBase *machine) { return !is_resting(machine); });
	}
}

int64_t add_mover(SCMachineBase *machine, Node *node, double speed, bool is_forward, const Variant &direction) {
	Movers &movers = Movers::get();
	SceneTree *tree = game_tree();
	if (movers.tree != tree->get_instance_id()) {
		movers.tree = tree->get_instance_id();
		tree->connect(SC_NAME("physics_frame"), callable_mp_static(&move_all));
	}
	movers.all.push_back({++movers.last_number, id_of(machine), id_of(node), Course(is_forward, direction, speed)});
	return movers.last_number;
}

void remove_mover(int64_t number) {
	std::vector<Mover> &all = Movers::get().all;
	const auto found = std::lower_bound(
			all.begin(), all.end(), number, [](const Mover &each, int64_t number) { return each.number < number; });
	if (found != all.end() && found->number == number) {
		found->node = 0;
	}
}

/// One step of its own for all that the machine keeps moving and turning.
void step_machine(const SCMachineBase *machine, double step) {
	Movers::get().move_each(step, [machine](const SCMachineBase *each) { return each == machine; });
	for (const bool in_physics : {false, true}) {
		Crowd::of(in_physics).step_machine(id_of(machine), step);
	}
}

SCAddonScript movers("tallowmere_movers.gd");

struct KeepMoving final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_move"), machine, index, node);
		} else if (!works_by_updates(action)) {
			const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
			const double speed = SC_SETTING(action, speed);
			machine->slot(index)[SC_NAME("mover")] =
					movers.call(SC_NAME("add"), machine, node, speed, forward, SC_SETTING(action, direction));
			machine->goes_on_with_state(index);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
		const Course course(forward, SC_SETTING(action, direction), SC_SETTING(action, speed));
		move_on(machine, node_for_path(machine, SC_SETTING(action, node_path)), course, delta);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		const Variant mover = memory.get(SC_NAME("mover"), Variant());
		memory.erase(SC_NAME("mover"));
		if (mover.get_type() != Variant::NIL) {
			movers.call(SC_NAME("remove"), (int64_t)mover);
		}
	}
};

} // namespace

SC_NATIVES(steady) {
	register_native_action<KeepTurning>("keep_turning");
	register_native_action<KeepMoving>("keep_moving");
	register_native_helper("add_mover", &helper_of<&add_mover>);
	register_native_helper("remove_mover", &helper_of<&remove_mover>);
	register_native_helper("step_machine", &helper_of<&step_machine>);
}

SC_AT_UNLOADING(steady) {
	if (Object *tree = ObjectDB::get_instance(Movers::get().tree)) {
		tree->disconnect(SC_NAME("physics_frame"), callable_mp_static(&move_all));
	}
	Movers::get() = Movers();
	for (const bool in_physics : {false, true}) {
		Crowd::of(in_physics) = Crowd();
	}
}
