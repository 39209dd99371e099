// What running machines cost: doing nothing, a step, an event, a variable, a formula.
#include "bench.h"
#include "made.h"

#include "core/frames.hpp"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

using namespace godot;

namespace {

// Times machines in a World, which starts the main loop and ends it again, beside Plain objects
// that do the bare work. Most scenarios build their machines from two_states() with one Counting
// action, whose flags decide whether it ticks or watches a variable. Steps and events are sent
// straight to a machine, so that the tree's own work stays out; idle frames come in where waiting
// machines are measured or the loop guard has to start afresh.
constexpr double FRAME = 1.0 / 60.0;

/// Adds a number at every tick, and does nothing else.
class Counting : public SCMachineAction {
	GDCLASS(Counting, SCMachineAction)

public:
	bool ticks = true;
	PackedStringArray watched;
	// The action is a shared resource, so this adds up the ticks of both states and of each
	// machine that uses it.
	double sum = 0.0;

	void _update(SCMachineBase *p_machine, int p_index, double p_delta) override { sum += p_delta; }
	bool _needs_every_tick() const override { return ticks; }
	PackedStringArray _variables_to_watch() const override { return watched; }
	bool _has_update() const override { return true; }

protected:
	static void _bind_methods() {}
};

/// The same work as a plain C++ programmer would write it.
struct Plain {
	double sum = 0.0;
	int state = 0;
	virtual ~Plain() = default;
	// Virtual and not inlined, so that the plain side pays for a real call as well.
	[[gnu::noinline]] virtual void update(double p_delta) { sum += p_delta; }
	// Either event flips the state: with 1 it goes from 0 to 1 and back to 0, with 0 it goes from
	// 0 to 1 and back to 0 too.
	[[gnu::noinline]] virtual void hear(int p_event) { state = state == p_event ? 1 - p_event : p_event; }
};

Ref<Resource> way(const char *p_event, const char *p_to) {
	return make("SCMachineTransition", {{"event", p_event}, {"to_state", p_to}});
}
Ref<Resource> state(const char *p_name, const Array &p_actions, const Array &p_ways) {
	return make("SCMachineState", {{"state_name", p_name}, {"actions", p_actions}, {"transitions", p_ways}});
}

/// A tree with machines in it, for as long as a scenario lasts.
struct World {
	SceneTree *tree;

	World() : tree(memnew(SceneTree)) {
		// Each scenario has a World of its own, but the class may be registered only once.
		[[maybe_unused]] static const bool known = (ClassDB::register_class<Counting>(), true);
		engine::start_main_loop(tree);
	}
	~World() { engine::end_main_loop(); }

	SCMachineBase *add(const Array &p_states, const Array &p_variables = Array()) {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(ClassDB::instantiate("SCMachine"));
		machine->set("states", p_states);
		// Needs at least one state. It is set, like the rest, before the machine enters the tree.
		machine->set("initial_state", p_states[0]);
		machine->set("variables", p_variables);
		tree->get_root()->add_child(machine);
		return machine;
	}
};

Array two_states(const Ref<Resource> &p_action) {
	// "open" leads from each state to the other, so an event sent again and again changes the
	// state every time.
	return Array::make(state("Closed", Array::make(p_action), Array::make(way("open", "Open"))),
			state("Open", Array::make(p_action), Array::make(way("open", "Closed"))));
}

} // namespace

BENCH("A frame with 10,000 waiting machines") {
	const auto frame = [] { engine::run_idle_frame(FRAME); };
	double with = 0.0;
	{
		World world;
		Ref<Counting> waiting;
		waiting.instantiate();
		waiting->ticks = false;
		const Array states = two_states(waiting);
		for (int i = 0; i < 10'000; i++) {
			world.add(states);
		}
		with = bench::time_of(2'000, frame);
	}
	// The first World has ended by here, so there is one main loop at a time. An empty frame is
	// the yardstick: the ratio tells what the waiting machines add.
	World empty;
	const double without = bench::time_of(2'000, frame);
	bench::print(with, without, bench::allocations_of(frame));
}

BENCH("A step with one action") {
	World world;
	Ref<Counting> action;
	action.instantiate();
	SCMachineBase *machine = world.add(two_states(action));
	Plain plain;
	Plain *each = &plain;
	bench::compare(
			2'000'000, [&] { machine->notification(Node::NOTIFICATION_PROCESS); },
			[&] {
				each->update(FRAME);
				// The compiler has to assume that the object is read and changed here, so it
				// cannot fold the calls into one.
				bench::keep(each);
			});
}

/// Both states have the action.
static void go_to_and_fro(const Ref<Resource> &p_action) {
	World world;
	SCMachineBase *machine = world.add(two_states(p_action));
	// Made once, so that turning text into a name is not measured.
	const StringName open = "open";
	Plain plain;
	Plain *each = &plain;
	// The loop guard counts the states of each frame.
	int events = 0;
	bench::compare(
			500'000,
			[&] {
				// The frame passes no time, and its cost is spread over 1,000 events.
				if (++events % 1000 == 0) {
					engine::run_idle_frame(0.0);
				}
				machine->send_event(open);
			},
			[&] {
				each->hear(1);
				bench::keep(each);
			});
}

BENCH("An event that leads to another state") {
	Ref<Counting> action;
	action.instantiate();
	go_to_and_fro(action);
}

BENCH("An event that leads to another state with a chase") {
	go_to_and_fro(make("SCChaseAction", {{"target_variable", "target"}, {"finish_on_arrival", true}}));
}

BENCH("An event that nobody takes") {
	World world;
	Ref<Counting> action;
	action.instantiate();
	SCMachineBase *machine = world.add(two_states(action));
	// No transition names this event, so the machine looks for a way and stays in its state.
	const StringName other = "other";
	Plain plain;
	Plain *each = &plain;
	bench::compare(
			2'000'000, [&] { machine->send_event(other); },
			[&] {
				each->hear(0);
				bench::keep(each);
			});
}

BENCH("An event into four regions") {
	World world;
	Ref<Counting> action;
	action.instantiate();
	Array regions;
	for (const char *name : {"A", "B", "C", "D"}) {
		regions.push_back(make("SCMachineParallelState",
				{{"states", Array::make(state(name, Array::make(action), Array::make(way("again", name))))}}));
	}
	const Ref<Resource> all = state("All", Array(), Array());
	all->set("parallel_states", regions);
	SCMachineBase *machine = world.add(Array::make(all));
	const StringName again = "again";
	Plain plain[4];
	int events = 0;
	bench::compare(
			200'000,
			[&] {
				if (++events % 1000 == 0) {
					engine::run_idle_frame(0.0);
				}
				machine->send_event(again);
			},
			[&] {
				for (Plain &each : plain) {
					each.hear(1);
					bench::keep(each);
				}
			});
}

BENCH("A global event to 10,000 machines") {
	World world;
	Ref<Counting> waiting;
	waiting.instantiate();
	waiting->ticks = false;
	const Array states = two_states(waiting);
	SCMachineBase *machine = nullptr;
	for (int i = 0; i < 10'000; i++) {
		// After the loop this holds the last machine, which sends the broadcast for all.
		machine = world.add(states);
		machine->_core_register_globals(states, Array());
	}
	const StringName open = "open";
	std::vector<Plain> plain(10'000);
	// No number of pieces is given, so the figure is for a whole broadcast to 10,000 machines,
	// with the idle frame before it.
	bench::compare(
			20,
			[&] {
				engine::run_idle_frame(0.0);
				machine->broadcast_everywhere(open);
			},
			[&] {
				for (Plain &each : plain) {
					each.hear(1);
					bench::keep(each);
				}
			});
}

static void write_variable(bool p_watched) {
	World world;
	Ref<Counting> action;
	action.instantiate();
	// Without ticks the action can only matter through what it watches, which is all that differs
	// between the two scenarios.
	action->ticks = false;
	if (p_watched) {
		// Filled in before the machine is built, so that the list is there whenever the machine
		// asks for it.
		action->watched = PackedStringArray({"fuel"});
	}
	SCMachineBase *machine = world.add(
			two_states(action), Array::make(make("SCMachineVariable", {{"name", "fuel"}, {"default_value", 0.0}})));
	const StringName fuel = "fuel";
	double value = 0.0;
	Plain plain;
	Plain *each = &plain;
	bench::compare(
			2'000'000, [&] { machine->set_value(fuel, value += 1.0); },
			[&] {
				each->update(value += 1.0);
				bench::keep(each);
			});
}

BENCH("Writing a variable") { write_variable(false); }
BENCH("Writing a variable that an action watches") { write_variable(true); }

BENCH("A formula worked out every frame") {
	World world;
	// The result goes back into the variable it was worked out from, so each step builds on the
	// last.
	const Ref<Resource> formula = make("SCExpressionAction",
			{{"formula", "clamp({time left} - speed * delta, 0, 100)"}, {"store_in", "time left"}, {"run_mode", 1}});
	const auto variable = [](const char *p_name, double p_value) {
		return make("SCMachineVariable", {{"name", p_name}, {"default_value", p_value}});
	};
	SCMachineBase *machine = world.add(Array::make(state("Counting", Array::make(formula), Array())),
			Array::make(variable("time left", 100.0), variable("speed", 2.0)));
	double time_left = 100.0;
	double speed = 2.0;
	bench::compare(
			1'000'000, [&] { machine->notification(Node::NOTIFICATION_PROCESS); },
			[&] {
				// Makes the compiler read the speed anew instead of working out the product
				// beforehand.
				bench::keep(speed);
				// Each call takes off 2/60, from 100 to about 99.97. After some 3,000 calls the
				// clamp holds it at 0, with the same work to do.
				time_left = std::clamp(time_left - speed * FRAME, 0.0, 100.0);
				bench::keep(time_left);
			});
}
