// What Rotate and Translate do while a machine runs.
//
// With fixed settings nothing is left to decide, so the machines rest, and one pass a frame turns or moves the nodes of all
// of them. A node rests with its machine: while that is paused, switched off or outside of the tree.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/own_memory.h"
#include "common/timed_work.h"
#include "common/unloading.h"
#include "kinds/action_shapes.h"
#include "kinds/steering.h"
#include "kinds/transform/steady.h"
#include "world/angles.h"
#include "world/cameras.h"
#include "world/drawn.h"
#include "world/facing.h"
#include "world/given.h"
#include "world/velocity.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

namespace {

/// Whether the action's updates do the work, since its settings can change or it goes in steps.
bool works_by_updates(Object *action) {
	return reads_variables(action) || (double)SC_SETTING(action, update_interval) > 0;
}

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

/// Turns a node without the action's doing.
class Turner final : public SCTimedWork {
	const uint64_t node;
	const Rates rates;
	TurnedTo turned_to;

	void go_on(SCMachineBase *machine, double delta) override {
		if (Node *turning = node_of(node)) {
			turned_to.turn_on(turning, rates, delta);
		} else {
			kill();
		}
	}

public:
	Turner(const SCMachineBase *machine, const Node *node, const Rates &rates) :
			SCTimedWork(machine), node(node->get_instance_id()), rates(rates) {}
};

struct Turning {
	TurnedTo turned_to;
	/// Ends a Turner's work as it goes, which is when the state has been left.
	std::shared_ptr<void> end;

	static void each(auto &&field) {}
};

struct KeepTurning final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Rates rates(action);
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_turn"), machine, index, node);
		} else if (!works_by_updates(action) && rates.can_turn(node)) {
			const auto turner = std::make_shared<Turner>(machine, node, rates);
			machine->memory<Turning>(index).end = std::shared_ptr<void>(nullptr, [turner](void *) { turner->kill(); });
			SCTimedWork::start(turner, machine);
			machine->goes_on_with_state(index);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (Node *node = node_for_path(machine, SC_SETTING(action, node_path))) {
			machine->memory<Turning>(index).turned_to.turn_on(node, Rates(action), delta);
		}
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
		note_sent_on(node, velocity, delta);
		rigid->set_linear_velocity(velocity);
	} else if (Character *character = Object::cast_to<Character>(node)) {
		character->set_velocity(velocity);
		machine->move_character(character, false, 0, delta);
	} else {
		note_sent_on(node, velocity, delta);
		const SCAsGiven given(node);
		node->global_translate(velocity * (float)delta);
		if constexpr (std::is_same_v<N, Node2D>) {
			if (Camera2D *camera = Object::cast_to<Camera2D>(node)) {
				keep_where_picture_follows(camera);
			}
		}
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
			SCMachineBase *machine = node_of<SCMachineBase>(mover.machine);
			if (machine && moves(machine)) {
				move_on(machine, node_of(mover.node), mover.course, step);
			}
		}
	}
};

void move_all() {
	Movers &movers = Movers::get();
	std::erase_if(
			movers.all, [](const Mover &each) { return !node_of(each.node) || !node_of<SCMachineBase>(each.machine); });
	if (!movers.all.empty()) {
		Engine *engine = Engine::get_singleton();
		const double step = engine->get_time_scale() / engine->get_physics_ticks_per_second();
		movers.move_each(step, &time_goes_by_for);
	}
}

int64_t add_mover(SCMachineBase *machine, Node *node, double speed, bool is_forward, const Variant &direction) {
	Movers &movers = Movers::get();
	MainLoop *tree = Engine::get_singleton()->get_main_loop();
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

/// A step of their own for those of one machine.
void step_movers(const SCMachineBase *machine, double step) {
	Movers::get().move_each(step, [machine](const SCMachineBase *each) { return each == machine; });
}

struct Moving {
	int64_t mover = 0;

	static void each(auto &&field) {}
};

struct KeepMoving final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!has_place(node)) {
			action->call(SC_NAME("_warn_move"), machine, index, node);
		} else {
			note_moved_in_ticks(node);
			if ((int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD) {
				turn_as_sent(node);
			}
			if (!works_by_updates(action)) {
				go_on_by_itself(machine, action, index, node);
			}
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
		const Course course(forward, SC_SETTING(action, direction), SC_SETTING(action, speed));
		move_on(machine, node_for_path(machine, SC_SETTING(action, node_path)), course, delta);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		if (const int64_t mover = std::exchange(machine->memory<Moving>(index).mover, 0)) {
			remove_mover(mover);
		}
	}

private:
	static void go_on_by_itself(SCMachineBase *machine, Object *action, int index, Node *node) {
		const bool forward = (int64_t)SC_SETTING(action, way) == SCTranslateAction::FORWARD;
		const double speed = SC_SETTING(action, speed);
		// Or who flies before it would tremble: walkers are drawn between the ticks of the physics, in which this goes on.
		if (is_camera(node)) {
			SCMachineBase::core_smooth_moved_in_physics(node);
		}
		machine->memory<Moving>(index).mover = add_mover(machine, node, speed, forward, SC_SETTING(action, direction));
		machine->goes_on_with_state(index);
	}
};

SC_AT_UNLOADING(movers) {
	if (Object *tree = ObjectDB::get_instance(Movers::get().tree)) {
		tree->disconnect(SC_NAME("physics_frame"), callable_mp_static(&move_all));
	}
	Movers::get() = Movers();
}

} // namespace

SC_NATIVES(steady) {
	register_native_action<KeepTurning>("keep_turning");
	register_native_action<KeepMoving>("keep_moving");
	register_native_helper("add_mover", &helper_of<&add_mover>);
	register_native_helper("remove_mover", &helper_of<&remove_mover>);
	register_native_helper("step_movers", &helper_of<&step_movers>);
}
