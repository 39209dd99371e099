// A storm: actors that do anything to any machine from any of their calls, for thousands of frames, on random designs.
// The machines share variables and an event.
//
// Whatever they do, the rules of the machine hold. An actor is entered, updated and exited in this order and never
// otherwise. What runs inside a state is exited before the state. A state tells once for each entry that it finished,
// and what waits for something that finished goes on.
// Between frames each active state has exactly one active state in each of its regions, and only actors of active
// states are at work. Under the sanitizers the storm also shows whatever would be touched after it went.
#include "actor_stage.h"

#include "sc_machine.h"

#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <algorithm>
#include <random>
#include <set>

using namespace stage;

namespace {

// Plays three machines at a time on one random design and keeps a second account of them in
// records. Callbacks from actors, signals and timers end in act, which may have do_something touch
// a machine, and that can set off further callbacks inside the first. The callbacks assert the
// order of calls as they come; check compares the account with the machine after each frame.
class MachineStormTest : public ActorStage {
protected:
	// The index of a Place in places is also the number in its state's name, so places[12] holds
	// S12. A parent of -1 marks a top state, region says which region of the parent it lies in,
	// and regions is 0 for a state with nothing inside.
	struct Place {
		Ref<Resource> state;
		std::vector<Ref<Actor>> actors;
		int parent = -1;
		int region = 0;
		int regions = 0;
	};
	/// What the rules say about one machine.
	struct Record {
		/// And the place of the state that each belongs to.
		std::map<const Actor *, int> at_work;
		// Places whose state_finished has been heard in the present visit. Entering the first
		// action or exiting an actor clears the entry, so a second insert means that a visit
		// finished twice.
		std::set<int> told_finished;
		/// For how many frames an action has waited for one that had finished.
		std::map<std::string, int> stalled;
	};

	// The only source of chance, seeded with the number of the design. One more or one fewer draw
	// anywhere shifts whatever is drawn afterwards in that design.
	std::mt19937 random;
	std::vector<Place> places;
	std::map<uint64_t, Record> records;
	// Ids instead of pointers, as machines are freed during the storm and ObjectDB answers null
	// for an id whose object is gone.
	std::vector<uint64_t> machines;
	int depth = 0;
	// Acts left for this frame, shared by the machines. With depth it bounds callbacks that cause
	// callbacks.
	int acts_left = 0;
	long calls = 0;

	// Gives 0 to p_limit - 1. The limit must be above zero, as it divides.
	int below(int p_limit) { return (int)(random() % (unsigned)p_limit); }
	bool chance(int p_percent) { return below(100) < p_percent; }
	StringName some_event() {
		static const char *const events[] = {"a", "b", "c", "FINISHED"};
		return events[below(4)];
	}
	/// All machines share them but for the first.
	const char *some_variable() {
		static const char *const variables[] = {"watched", "storm", "limited", "most"};
		return variables[below(4)];
	}
	StringName some_state() { return places[(size_t)below((int)places.size())].state->get("state_name"); }

	// ---- The design ----

	int make_state(int p_parent, int p_region, int p_level) {
		// The place is taken before the states inside are made, so they get higher numbers. It is
		// kept as an index because the recursion grows places, which would leave a reference into
		// it dangling.
		const int place = (int)places.size();
		places.emplace_back();
		Array transitions;
		for (int i = below(4); i > 0; i--) {
			// Names S0 to S13 whatever the size of the design, so in a small one a transition may
			// lead to a name that no state has.
			const String to = vformat("S%d", below(14));
			const Ref<Resource> way = transition("", "");
			way->set("event", some_event());
			way->set("to_state", to);
			if (chance(30)) {
				way->set("store_data_in", "watched");
			}
			transitions.push_back(way);
		}
		Array actions;
		std::vector<Ref<Actor>> actors;
		// One to three actors, never none: check looks at the first actor of an active state.
		for (int i = 1 + below(3); i > 0; i--) {
			actors.push_back(make_actor(place));
			actions.push_back(actors.back());
		}
		const Ref<Resource> made = state(vformat("S%d", place).utf8().get_data(), actions, transitions);
		made->set("is_end_state", chance(40));
		int regions = 0;
		// Top states have level 0 and level 3 gets nothing inside, so at most four states lie
		// within each other and the recursion ends.
		if (p_level < 3 && chance(50)) {
			regions = 1 + below(2);
			Array inner[2];
			for (int region = 0; region < regions; region++) {
				for (int i = 1 + below(3); i > 0; i--) {
					// make_state may move the storage of places, but it returns before the element
					// is looked up, so the lookup sees the grown vector.
					inner[region].push_back(places[(size_t)make_state(place, region, p_level + 1)].state);
				}
			}
			if (regions == 1) {
				made->set("sub_states", inner[0]);
			} else {
				made->set("parallel_states",
						Array::make(make("SCMachineParallelState", {{"states", inner[0]}}),
								make("SCMachineParallelState", {{"states", inner[1]}})));
			}
		}
		// Fills the place reserved above, now that the states inside exist.
		places[(size_t)place] = {made, actors, p_parent, p_region, regions};
		return place;
	}

	Ref<Actor> make_actor(int p_place) {
		const Ref<Actor> one = actor("");
		one->log = nullptr;
		one->physics = chance(30);
		one->ticks = chance(70);
		one->goes_on = chance(20);
		one->wait_for_previous = chance(40);
		one->update_interval = chance(20) ? 0.05 : 0.0;
		if (chance(30)) {
			one->watched = PackedStringArray({some_variable()});
		}
		// The callbacks are stored in the actor itself, so they capture a plain pointer. A Ref in
		// them would keep the actor alive for ever.
		Actor *self = one.ptr();
		one->on_enter = [this, self, p_place](SCMachineBase *m, int index) {
			Record &record = records[m->get_instance_id()];
			// A failed ASSERT only returns from this callback and skips its act. The loops of the
			// test ask HasFatalFailure to stop as well.
			ASSERT_TRUE(record.at_work.emplace(self, p_place).second) << "entered twice";
			// A timer that was set from outside can finish the actions before they are entered.
			if (index == 0 && !m->actions_done()) {
				record.told_finished.erase(p_place);
			}
			act(m, index);
		};
		one->on_update = [this, self](SCMachineBase *m, int index) {
			ASSERT_TRUE(records[m->get_instance_id()].at_work.count(self)) << "updated while it wasn't at work";
			act(m, index);
		};
		one->on_exit = [this, self, p_place](SCMachineBase *m, int index) {
			Record &record = records[m->get_instance_id()];
			ASSERT_EQ(record.at_work.erase(self), 1u) << "exited while it wasn't at work";
			record.told_finished.erase(p_place);
			for (const auto &[other, where] : record.at_work) {
				// Actors of the same state may still be at work here, as a place doesn't lie in
				// itself. If S1 lies in S0, though, the actors of S1 must be gone before the first
				// actor of S0 exits.
				ASSERT_FALSE(lies_in(where, p_place)) << "a state was exited before what runs inside it";
			}
			act(m, index);
		};
		return one;
	}

	bool lies_in(int p_inner, int p_outer) const {
		// Begins with the parent, so a place is never counted as its own inside.
		for (int place = places[(size_t)p_inner].parent; place >= 0; place = places[(size_t)place].parent) {
			if (place == p_outer) {
				return true;
			}
		}
		return false;
	}

	// ---- The storm ----

	void act(SCMachineBase *p_self, int p_index) {
		calls++;
		// Depths 0 to 5 may act, which allows six acts within each other. Without this an exit
		// that restarts its state could call itself until the stack ends.
		if (depth > 5 || acts_left <= 0 || !chance(60)) {
			return;
		}
		depth++;
		acts_left--;
		SCMachineBase *target = p_self;
		if (!machines.empty() && chance(15)) {
			// Null if that machine was freed since the list was last cleared; then nothing is
			// done.
			target = Object::cast_to<SCMachineBase>(
					ObjectDB::get_instance(machines[(size_t)below((int)machines.size())]));
		}
		if (target) {
			do_something(p_self, target, p_index);
		}
		depth--;
	}

	void do_something(SCMachineBase *p_self, SCMachineBase *p_target, int p_index) {
		// Holds the id, because the machine may be gone by the time the callback comes.
		const Callable then = doing([this, id = p_self->get_instance_id(), p_index] {
			if (SCMachineBase *m = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(id))) {
				act(m, p_index);
			}
		});
		// The limit must match the number of cases. Several labels on one action make it likelier:
		// finishing its own action has three chances in 26, stopping has one.
		switch (below(26)) {
			case 0:
			case 1:
			case 2: p_self->finish(p_index); break;
			// May hit a neighbour of the calling action or an index that the state doesn't have.
			case 3: p_self->finish(below(3)); break;
			case 4:
			// Waits between 0 and 0.1 seconds, so a wait of no time at all is tried too.
			case 5: p_self->finish_after(p_index, 0.02 * below(6), then); break;
			case 6:
			case 7:
			case 8:
			case 9: p_target->send_event(some_event(), below(3)); break;
			case 10: p_target->go_to(some_state()); break;
			case 11: p_target->restart_state(p_target->find_state(some_state())); break;
			case 12: p_target->stop(); break;
			case 13: p_target->call("start"); break;
			case 14:
			case 15: p_target->set_value(some_variable(), below(5)); break;
			case 16: p_target->set_paused(chance(30)); break;
			case 17: p_target->step_once(); break;
			case 18:
				// As a game does: the engine bears no other way while the machine tells a signal.
				p_target->queue_free();
				break;
			case 19:
				if (Node *parent = p_target->get_parent()) {
					parent->remove_child(p_target);
					// Mostly the machine comes back within the same call; otherwise it is freed
					// while outside the tree.
					if (chance(70)) {
						parent->add_child(p_target);
					} else {
						p_target->queue_free();
					}
				}
				break;
			case 20: p_self->rest_until(p_index, Array::make(Array::make(tree, "process_frame"))); break;
			case 21:
				if (p_self->is_inside_tree()) {
					const Ref<Tween> tween = p_self->create_tween();
					tween->tween_interval(0.05);
					p_self->finish_with_tween(p_index, tween);
				}
				break;
			case 22: p_target->broadcast_everywhere(some_event()); break;
			case 23: p_self->slot(p_index)["check_last"] = below(2); break;
			case 24:
				p_target->set_process_mode(chance(30) ? Node::PROCESS_MODE_DISABLED : Node::PROCESS_MODE_INHERIT);
				p_target->process_mode_changed();
				break;
			case 25: {
				// Somebody edits a state that machines are in.
				Array actions = places[(size_t)below((int)places.size())].state->get("actions");
				// Puts an empty entry at the end, or takes it away again: A, B becomes A, B, null
				// and then A, B. The list so never loses an actor and never becomes empty.
				if (actions.back().get_validated_object()) {
					actions.push_back(Variant((const Object *)nullptr));
				} else {
					actions.pop_back();
				}
				break;
			}
		}
	}

	void add_machine(const Ref<Resource> &p_design) {
		SCMachineBase *made = Object::cast_to<SCMachineBase>(play_template(p_design));
		const uint64_t id = made->get_instance_id();
		machines.push_back(id);
		made->connect("state_finished", answering([this, id](const Variant **p_state, int) {
			// The signal hands over the state, so its place is searched by identity.
			for (size_t place = 0; place < places.size(); place++) {
				if (places[place].state == Ref<Resource>(*p_state[0])) {
					EXPECT_TRUE(records[id].told_finished.insert((int)place).second) << "finished twice";
				}
			}
			return act_on_signal(id);
		}));
		for (const char *signal : {"state_changed", "event_sent"}) {
			made->connect(signal, answering([this, id](const Variant **, int) { return act_on_signal(id); }));
		}
		// Again, since what finished at once wasn't heard.
		made->call("start");
	}
	Variant act_on_signal(uint64_t p_machine) {
		if (SCMachineBase *m = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(p_machine))) {
			act(m, 0);
		}
		return Variant();
	}

	// ---- Between frames ----

	void check(SCMachineBase *p_machine) {
		// Only variables declared global are compared; watched belongs to each machine and may
		// differ. A machine outside the tree is left out.
		for (const char *variable : {"storm", "most"}) {
			ASSERT_TRUE(
					!p_machine->is_inside_tree() || p_machine->get_value(variable) == SCMachine::global_value(variable))
					<< variable << " isn't what all have";
		}
		Record &record = records[p_machine->get_instance_id()];
		const Array active = p_machine->active_states();
		ASSERT_EQ(p_machine->is_running(), !active.is_empty());
		ASSERT_EQ(p_machine->is_running(), p_machine->get_current_state().is_valid());
		std::set<int> active_places;
		for (size_t place = 0; place < places.size(); place++) {
			const int64_t times = active.count(places[place].state);
			ASSERT_LE(times, 1);
			if (times) {
				active_places.insert((int)place);
			}
			for (const Ref<Actor> &each : places[place].actors) {
				ASSERT_FALSE(!times && record.at_work.count(each.ptr())) << "at work in a state that isn't active";
			}
			// Only the first actor must have been entered, since later ones may still wait for the
			// one before.
			ASSERT_FALSE(times && !record.at_work.count(places[place].actors[0].ptr())) << "never entered";
		}
		for (const int place : active_places) {
			for (int region = 0; region < places[(size_t)place].regions; region++) {
				// A place with two regions needs two active children, one with region 0 and one
				// with region 1. Two in the same region fail just like none.
				ASSERT_EQ(std::count_if(active_places.begin(), active_places.end(),
								  [&](int inner) {
									  return places[(size_t)inner].parent == place &&
											  places[(size_t)inner].region == region;
								  }),
						1)
						<< "a region without a state of its own";
			}
		}
		check_that_it_goes_on(p_machine, record);
	}

	static inline const std::string STALLED[] = {"done", "waiting"};

	/// Nothing stands still once what it waited for has finished.
	void check_that_it_goes_on(SCMachineBase *p_machine, Record &p_record) {
		// The counts are built anew from the old ones, so a state that doesn't stall in this frame
		// loses its count and starts from 1 next time.
		std::map<std::string, int> before = std::exchange(p_record.stalled, {});
		std::map<std::string, std::vector<std::string>> words;
		const Array rows = p_machine->live_rows();
		for (int64_t i = 0; i < rows.size(); i++) {
			const Array row = rows[i];
			words[text(row[0])].push_back(text(row[2]));
		}
		for (const auto &[name, each] : words) {
			// Relies on the names that make_state gives: S12 becomes 12.
			const int place = std::stoi(name.substr(1));
			const bool done = std::count(each.begin(), each.end(), "done") == (long)each.size();
			ASSERT_TRUE(!done || places[(size_t)place].regions || p_machine->is_paused() ||
					p_record.told_finished.count(place))
					<< name << " finished and nobody was told";
			const bool ticks = !p_machine->is_paused() && p_machine->can_process();
			// Looks for a "done" directly followed by a "waiting" among the rows of one state. A
			// paused machine, or one that can't process, is excused.
			const bool stalls = ticks &&
					std::search(each.begin(), each.end(), std::begin(STALLED), std::end(STALLED)) != each.end();
			if (stalls) {
				// The first stalled frame counts 1, and four in a row are allowed; the fifth
				// fails.
				const int frames = p_record.stalled[name] = before[name] + 1;
				ASSERT_LT(frames, 5) << name << " has an action that waits for a finished one";
			}
		}
	}
};

TEST_F(MachineStormTest, TheRulesHoldWhateverActionsDo) {
	constexpr int DESIGNS = stories(60);
	constexpr int FRAMES = 300;
	for (int design = 0; design < DESIGNS && !HasFatalFailure(); design++) {
		SCOPED_TRACE(testing::Message() << "design " << design);
		random.seed((unsigned)design);
		places.clear();
		records.clear();
		machines.clear();
		Array states;
		for (int i = 0; i < 3; i++) {
			states.push_back(places[(size_t)make_state(-1, 0, 0)].state);
		}
		const Ref<Resource> played = MachineStage::design(states,
				Array::make(variable("watched", 0), variable("storm", 0, {{"is_global", true}}),
						variable("limited", 0, {{"is_global", true}, {"never_above", "most"}}),
						variable("most", 4, {{"is_global", true}})));
		played->set("events", Array::make(make("SCMachineEvent", {{"event_name", "c"}, {"is_global", true}})));
		for (int frame = 0; frame < FRAMES && !HasFatalFailure(); frame++) {
			acts_left = 200;
			// Dead ids go first, so that the loop below fills up to three living machines.
			std::erase_if(machines, [](uint64_t id) { return !ObjectDB::get_instance(id); });
			while (machines.size() < 3) {
				add_machine(played);
			}
			run(FRAME);
			// Starting a machine runs callbacks that may act on the others, so each id is looked
			// up just before its use.
			for (const uint64_t id : machines) {
				SCMachineBase *each = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(id));
				if (each) {
					check(each);
					// Brings stopped machines back, or the storm would die down.
					if (!each->is_running() && each->is_inside_tree()) {
						each->call("start");
					} else if (each->is_paused() && chance(10)) {
						each->set_paused(false);
					}
				}
			}
		}
		// Without acts left, the exits that freeing may cause can't set off anything new.
		acts_left = 0;
		for (const uint64_t id : machines) {
			if (Object *left = ObjectDB::get_instance(id)) {
				memdelete(left);
			}
		}
	}
	// Circles are part of the weather; they are told and end.
	take_errors();
	// Guards against a storm that passes because little happened: 60 designs need more than 120000
	// callbacks.
	EXPECT_GT(calls, DESIGNS * 2000);
}

} // namespace
