// The plain data of the running machine: a run (one state that it is in), and what is learnt once about a state and
// its actions and then shared by every machine that enters it.
#pragma once

#include "common/names.h"
#include "common/own_memory.h"
#include "design/state.h"
#include "machine/waits.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/tween.hpp>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

using namespace godot;

struct SCNativeAction;

/// One action of a state's list. Its answers are taken once, so they may not turn while a game runs.
struct SCActionFacts {
	/// Null where the list has a gap.
	Object *object = nullptr;
	/// The same object when it is an action of ours; null for a script that only looks like one.
	SCMachineAction *action = nullptr;
	SCNativeAction *native = nullptr;
	bool wants_physics = false;
	/// It has an update that wants every tick.
	bool ticks = false;
	bool works_after_finishing = false;
	bool has_exit = false;
	/// What the kind states for scenes that come back; see design/answers.h.
	bool is_outside_of_scene = false;
	bool begins_once = false;
	bool is_passed_over = false;
	bool never_finishes = false;
	bool counts_presses = false;

	// These may change at any time.
	bool is_off() const { return !object || (action ? action->disabled : (bool)object->get(SC_NAME("disabled"))); }
	bool waits() const { return action ? action->wait_for_previous : (bool)object->get(SC_NAME("wait_for_previous")); }
	double update_interval() const {
		return action ? action->update_interval : (double)object->get(SC_NAME("update_interval"));
	}
	bool reads_variables() const { return action && !action->from_variables.is_empty(); }
};

/// Notices when something in a list of objects was added, removed or replaced, or the list itself.
class SCSeenList {
	/// What a value holds, after the word that says its type: for an object, which one it is.
	struct Held {
		uint64_t words[2];
		bool operator==(const Held &) const = default;
	};
	std::vector<Held> seen;

	static Held held_by(const Variant &p_value) {
		static_assert(sizeof(Variant) >= sizeof(uint64_t) + sizeof(Held));
		Held held;
		std::memcpy(&held, reinterpret_cast<const char *>(&p_value) + sizeof(uint64_t), sizeof(held));
		return held;
	}

public:
	explicit SCSeenList(const Array &p_list) {
		for (const Variant &each : p_list) {
			seen.push_back(held_by(each));
		}
	}
	bool is_still(const Array &p_list) const {
		const Held *each = seen.data();
		const Held *const end = each + seen.size();
		for (const Variant &value : p_list) {
			if (each == end || !(*each++ == held_by(value))) {
				return false;
			}
		}
		return each == end;
	}
};

/// The actions of a state. Made again when the state's list changes; runs keep the one they were made with.
struct SCActionList {
	struct Watched {
		StringName variable;
		std::vector<uint32_t> actions;
	};

	SCSeenList seen;
	/// Keeps the objects alive.
	Array kept;
	std::vector<SCActionFacts> actions;
	std::vector<uint32_t> with_exit;
	std::vector<Watched> watched;
	/// The events that each action sends, where one of them counts presses; else empty.
	std::vector<std::vector<StringName>> events;
};

/// What a state's settings say, apart from its actions. Made again when its transitions change.
struct SCStateFacts {
	struct Transition {
		StringName event;
		StringName to_state;
		StringName store_data_in;
		/// If it is never taken, that was already said.
		bool is_reported = false;
	};

	SCSeenList seen;
	std::vector<Transition> transitions;
	bool hears_finished = false;
	/// It was looked into what waits in vain there.
	bool is_endless_reported = false;
	bool has_inner_states = false;
	bool is_end_state = false;

	bool has_way_on(const StringName &p_event) const {
		return std::any_of(transitions.begin(), transitions.end(),
				[&](const Transition &p_way) { return p_way.event == p_event; });
	}
};

SCStateFacts *facts_of(SCMachineState *p_state);

/// What was learnt about a state when it was first entered, for all machines. It belongs to the state. What was replaced
/// stays, since runs made earlier still point at it.
struct SCStateKnowledge {
	std::unique_ptr<SCActionList> actions;
	std::unique_ptr<SCStateFacts> facts;
	std::vector<std::unique_ptr<SCActionList>> old_actions;
	std::vector<std::unique_ptr<SCStateFacts>> old_facts;
};

/// The actions of a run that want a tick, by their places. A few lie right in the run.
class SCTicks {
	static constexpr uint32_t FEW = 5;
	uint32_t count = 0;
	uint32_t few[FEW];
	/// All of them, when there are more.
	std::vector<uint32_t> many;

public:
	bool empty() const { return count == 0; }
	const uint32_t *begin() const { return count > FEW ? many.data() : few; }
	const uint32_t *end() const { return begin() + count; }
	void clear() { count = 0; }
	void push_back(uint32_t p_index) {
		if (count < FEW) {
			few[count++] = p_index;
			return;
		}
		if (count++ == FEW) {
			many.assign(few, few + FEW);
		}
		many.push_back(p_index);
	}
};

/// A state that a machine comes back to.
struct SCKeptState {
	/// What has become of an action that is still to come.
	static constexpr char NOT_BEGUN = '-';
	/// And of one that isn't done again.
	static constexpr char OVER = 'o';

	Ref<SCMachineState> state;
	/// What has become of its actions; see machine/coming_back.cpp.
	std::string actions;
	/// When it was entered, if it does something outside of the scene.
	uint64_t outside_since = 0;
	bool is_innermost = true;
	/// It doesn't lead on by itself any more.
	bool is_done = false;
	/// Null when the machine has left it.
	SCRun *run = nullptr;
	/// What its actions have told already, by their places.
	Variant answers;
};

struct SCWayBack {
	/// The states that the machine comes back to, the outer ones first.
	std::vector<SCKeptState> states;
	/// The states that it was in on the way there.
	std::vector<Ref<SCMachineState>> led_there;
};

/// What stood in the place of a run before, with all that went on inside; see machine/way_back.cpp.
struct SCFormerState {
	/// What led on from there. Saved games hold the numbers, and players may have written others.
	enum Left : int { BY_OTHERS, BY_ITSELF, IN_PAUSE, USED_UP, BY_DEATH };

	uint32_t slot;
	Left left;
	/// The state itself first.
	std::vector<SCKeptState> states;
};

/// One state that a machine is in.
struct SCRun {
	struct Action {
		/// Null until somebody asks for the action's memory, then a Dictionary.
		Variant memory;
		/// What the action remembers in a struct. It stays for the next visit.
		std::unique_ptr<SCOwnMemory> own_memory;
		SCMakeMemory made_by = nullptr;
		/// Whether the action has asked for that in this visit.
		bool remembers = false;
		/// Whether the Dictionary was handed out, so that scripts may read and write it.
		bool is_shown = false;
		/// Seconds gathered towards its update interval.
		double gathered = 0.0;
		bool entered = false;
		/// It has been updated.
		bool has_ticked = false;
		bool finished = false;
		/// Something of it ends with the state, though it has finished.
		bool goes_on = false;
		/// It was over before its machine came back to the state: it isn't entered again, so it gets no exit either.
		bool was_over = false;
		/// It had begun before that.
		bool begins_again = false;
		/// So many seconds of what it waits for were left then.
		double most_to_wait = INFINITY;

		/// Lets the struct and the Dictionary hold the same, if there are both.
		void settle_memory() {
			if (remembers && memory.get_type() == Variant::DICTIONARY) {
				own_memory->agree_with(memory);
			}
		}
	};
	struct KeptTween {
		uint32_t index;
		Ref<Tween> tween;
		/// What its action says that it takes, and what that is from here on; 0 for one that doesn't say it.
		double duration = 0, seconds = 0;

		/// Hands over what goes on with time, if there is something.
		void with_clock(auto &&p_function) const {
			if (tween.is_valid() && tween->is_valid()) {
				p_function(*tween.ptr());
			}
		}
	};
	/// Runs out and finishes the action. Without a wait and a tween it waits for the machine to enter the tree.
	struct Timer {
		uint32_t index;
		std::shared_ptr<SCWait> wait;
		/// Only the engine's tweens know real time.
		Ref<Tween> tween;
		double seconds;
		Callable then;
		bool real_time;

		void with_clock(auto &&p_function) const {
			if (wait && wait->is_valid()) {
				p_function(*wait);
			} else {
				KeptTween{index, tween}.with_clock(p_function);
			}
		}
	};
	/// A signal that wakes a resting action, or the job that works for it in the fast lane.
	struct Waker {
		uint32_t index;
		uint64_t object;
		StringName signal;
		Callable wake;
		int64_t job;
	};

	/// Something that an action has changed on a thing until the state is left; see world/passing.h.
	struct Passing {
		uint32_t index;
		uint64_t change;
	};

	// What each step needs comes first, close together: in a game with many machines, most of a step is waiting for memory.
private:
	bool alive = false;

public:
	/// How many actions finished in a call of this run's actions. By that the machine sees that something follows.
	uint32_t finishes = 0;
	SCActionList *list = nullptr;
	std::vector<Action> actions;
	std::vector<Waker> resting;
	SCTicks idle_ticks;
	SCTicks physics_ticks;

	Ref<SCMachineState> state;
	SCStateFacts *facts = nullptr;
	/// When it was made, among those of all machines.
	uint64_t place_in_time = 0;
	double enter_time = 0.0;
	/// An action or a script has asked how long the state has lasted.
	bool is_timed = false;
	SCLoopGuard::Place entered_at;
	/// Every state inside has come to its end.
	bool inner_finished = false;
	/// That the state finished was already told.
	bool finish_told = false;

	Ref<SCMachineState> previous;
	/// The same, but for a state that was entered again from itself the one before that.
	Ref<SCMachineState> came_from;
	StringName entering_event;

	/// Other runs that are entered with it have their turn first.
	bool awaits_turn = false;
	struct KeptEvent {
		StringName name;
		Variant data;
	};
	/// What came before its turn, and leads on from here or from the states to come.
	std::vector<KeptEvent> kept_events;

	std::vector<Timer> timers;
	std::vector<KeptTween> tweens;
	std::vector<Passing> passing;
	/// What stood in the places of the children.
	std::vector<SCFormerState> former;
	/// What led here.
	SCWayHere way_here;
	/// The machine comes back from this run, which ends the game that was saved on its way; it may come back into a
	/// talk or a choice.
	bool turns_back = false;
	bool may_ask_again = false;

private:
	friend class SCRunTree;
	uint64_t serial = 0;
	SCRun *parent = nullptr;
	uint32_t parent_slot = 0;
	std::vector<SCRun *> children;
	/// Ends the visit. The record stays ready for the next one to the same state.
	void reset();

public:
	bool is_alive() const { return alive; }
	/// No other run of the machine ever has it.
	uint64_t get_serial() const { return serial; }
	SCRun *get_parent() const { return parent; }
	uint32_t get_parent_slot() const { return parent_slot; }
	/// One for each region; null where nothing runs.
	const std::vector<SCRun *> &get_children() const { return children; }

	bool has_action(int p_index) const { return p_index >= 0 && (size_t)p_index < actions.size(); }
	bool all_finished() const {
		return std::all_of(actions.begin(), actions.end(), [](const Action &action) { return action.finished; });
	}
	/// All actions have finished that ever will.
	bool has_only_endless_left() const;
	/// With all that goes on inside.
	bool is_at_its_end() const { return all_finished() && (children.empty() || inner_finished); }
	bool rests(uint32_t p_index) const {
		return std::any_of(resting.begin(), resting.end(), [&](const Waker &waker) { return waker.index == p_index; });
	}
	/// Whether the action is at work, and ends with the game's time.
	bool waits_for_time(uint32_t p_index) const {
		const SCMachineAction *action = list->actions[p_index].action;
		const auto is_of_it = [&](const auto &clock) { return clock.index == p_index; };
		return actions[p_index].entered && !actions[p_index].finished &&
				((action && (action->answers().takes_time || action->answers().physics)) ||
						std::any_of(tweens.begin(), tweens.end(), is_of_it) ||
						std::any_of(timers.begin(), timers.end(),
								[&](const Timer &timer) { return is_of_it(timer) && !timer.real_time; }));
	}
	/// Whether nothing of the action is left that a machine would have to begin anew when it comes back to the state.
	bool is_over(uint32_t p_index) const;
	SCKeptState kept();
	void settle_memories() {
		for (Action &action : actions) {
			action.settle_memory();
		}
	}
	bool has_live_child() const;
	/// True for the run itself, too.
	bool is_within(const SCRun *p_other) const;
	/// The state at the end of the first regions, from here inwards.
	SCMachineState *innermost_state() const;
	/// False when the run lies in a second or later region of some state.
	bool is_on_first_chain() const;
	/// Whether the action may start: the nearest one above it that isn't switched off has finished.
	bool turn_has_come(uint32_t p_index) const;
	/// Whether the steps of its kind of frame visit the action: to update it, or to enter it now that its turn has come.
	bool wants_tick(uint32_t p_index) const;
};
