// The running machine: what every action, condition and script asks, and the road that each frame and event takes.
//
// A machine holds one run for each state that it is in: a tree, since a state may run states inside it. Each call of an
// action can run somebody else's code, such as a script of the game, and that code may do anything to the machine:
// finish, switch, stop, start again or free it. So three rules hold everywhere below:
//
//   - Code that calls an action holds a Hold. While one is held, left runs are kept and a freed machine lives on.
//   - After the call, ask whether the run is alive and the machine still has a state before going on.
//   - What comes back later (a timer, a tween, a signal) names its run by serial; serials are never used again.
//
// The sources, in the order in which they are best read; sc_machine.h names those of SCMachine:
//
//   machine/step           what a frame does
//   machine/events         from who sends an event to the transition that takes it
//   machine/presses        which press leads which machine on, when several come at once
//   machine/switching      from state to state: which are left, kept and entered
//   machine/run_tree       the states that the machine is in
//   machine/runs           how a state is made ready, what is asked about it, and which of its actions want a tick
//   machine/actions        how an action is entered, updated and exited
//   machine/finishing      how an action ends, and how it rests meanwhile
//   machine/conditions     how a condition is asked
//   machine/values         variables
//   machine/watching       actions that hear of changed variables
//   machine/arriving       first states, once a scene is whole
//   machine/coming_back    what is done again when a scene comes back that was left or saved
//   machine/way_back       the state in which a machine comes back
//   machine/state_that_loads  the same for the one that has loaded the game
//   machine/stopping       stopping, and resuming
//   machine/pause          pausing, and single ticks
//   machine/guard          rows of states without end
//   machine/clocks         time, and who sent which event
//   machine/moving         how actions move a character
//   machine/bind           the names that scripts know
#pragma once

#include "common/name_map.h"
#include "machine/clock.h"
#include "machine/loop_guard.h"
#include "machine/run_tree.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

using namespace godot;

class SCMachineState;
class SCOwnMemory;
struct SCFormerState;
struct SCWayBack;
template <typename T>
class SCOwnMemoryOf;
struct SCActionFacts;
struct SCActionList;
struct SCRun;
struct SCStateFacts;
struct SCStateKnowledge;

/// What leads from one state to the next; see machine/way_back.cpp.
enum class SCLedBy : uint8_t {
	/// What sends the event decides: for the machine's own actions it is ITS_END, for anything else OTHERS.
	SENDER,
	/// The player, a touch, another machine, or what a Check found.
	OTHERS,
	/// The state was over: a wait, an animation.
	ITS_END,
	/// So was what the state counts down, which nobody sets anew.
	USED_UP,
	DEATH,
};
/// The same, and what lies behind it since others led the machine on.
struct SCWayHere {
	SCLedBy by = SCLedBy::OTHERS;
	/// The number of the game that was saved on the way; 0 for none.
	uint32_t save_number = 0;
	/// The machine that has sent the event which began it; 0 for none.
	uint64_t asked_by = 0;
	/// What had led that machine on then, by its `since`.
	uint64_t asked_since = 0;
	/// The state that the machine was led on from, and when: the place in time of the first run on this way.
	uint64_t from = 0;
	uint64_t since = 0;
	/// An action of the run, or of one inside it, has asked for another scene, which is to come.
	bool leads_out = false;
	/// It began with the touch of a player who has only just arrived from another scene.
	bool is_by_arrival = false;
	/// And chance has led on from there, or a long wait.
	bool is_late = false;

	static uint32_t new_save_number() {
		static uint32_t newest = 0;
		return ++newest;
	}
};

class SCMachineBase : public Node {
	GDCLASS(SCMachineBase, Node)

public:
	/// What to do once no state is being left any more.
	enum WhenLeft { NOTHING = 0, STOP = 1, START = 2 };

	SCMachineBase();
	~SCMachineBase() override;

	// ---- Starting and stopping ----

	/// Takes the design in; the caller stops the machine first and enters the initial state afterwards.
	void _core_begin(
			const Array &p_design, bool p_physics_tick, bool p_debug_log, int p_loop_limit, Dictionary p_values);
	void _core_setting(const StringName &p_name, const Variant &p_value);
	/// At once, or when the states that are being left have been left.
	void stop();
	void _core_want_start() { when_left = START; }
	bool is_running() const { return begun; }
	/// Also while it is out of the tree.
	bool is_leaving_tree() const { return leaves_tree; }
	bool _core_leaving() const { return leaving > 0; }
	/// Stops the machine and keeps the innermost states that it was in.
	Array _core_let_go();
	void _core_resume(const Array &p_leaves);
	void _core_resume_now();
	bool _core_has_resume_states() const { return !resume_states.is_empty(); }
	void _core_clear_resume_states() {
		resume_states = Array();
		is_arriving = false;
	}
	/// Once the states that are being left have been left, it stops and goes on in those that it keeps.
	void _core_set_resume_when_left(bool p_on);
	/// Has the machines whose scenes are whole enter their first states. p_all: the others, too.
	static void let_newcomers_arrive(bool p_all);
	/// Whether any machine may be about to enter its first state.
	static bool are_machines_arriving();
	/// While one lives, no machine enters an awaited first state by itself, nor because it is asked for a value: a game
	/// is being saved or loaded, or a scene comes back, and the machine would find half of it.
	class ValuesOnly {
	public:
		static inline int many = 0;
		ValuesOnly() { many++; }
		ValuesOnly(const ValuesOnly &) = delete;
		void operator=(const ValuesOnly &) = delete;
		~ValuesOnly() { many--; }
	};

	// ---- Scenes that are left and saved ----

	/// Its innermost states; from where it came into each of its states, which machine's event began that, what is over there,
	/// and what actions have to know again. All go by name.
	Dictionary _core_doing();
	/// The same for a machine that has led out of the scene or has paused the game: where it comes back to. Empty when
	/// it begins anew. p_menus: the states that have opened what is shut then. "led_there" has the names of the states
	/// that it was in on the way there, and of those that it comes back to.
	Dictionary _core_doing_on_return(const Array &p_menus);
	/// The same for a machine that goes on in a state which it was in, and which begins anew.
	Dictionary _core_doing_anew_in(const Ref<Resource> &p_state);
	/// What led to the running state.
	SCWayHere running_way_here();
	/// The machine that asked for that; null for none.
	Node *_core_asked_by();
	/// The machine whose doing it is what happens now, if that follows by itself from how its scene began. It won't do
	/// so again when the player comes back to the scene. Null when others have led the machine there, or when it is no
	/// machine's doing.
	static SCMachineBase *setting_up();
	/// The states that the machine has come to by itself since it was led on; p_way_here: the `since` of that way.
	Array _core_states_since(int64_t p_way_here);
	/// Whether it has saved such a game on that way, and nobody has led it on since.
	bool _core_has_saved_on(int64_t p_way_here, const Array &p_save_numbers);
	/// Told as the machine's action saves the scene: the way that led here, and that of the machine that has asked for
	/// it, know the game from now on. They do until others lead their machine on. Gives the save numbers by which they
	/// know it.
	Array _core_note_save();
	/// Asked as the machine leads out of the scene: the game that was saved on the way there; 0 for none.
	int64_t _core_save_number() const;
	/// The save numbers that the ways know which the machine is on.
	Array _core_save_numbers();
	/// Has the machine come back from the way on which a game with such a number was saved; false when it isn't on one.
	/// p_asks_again: also into a talk or a choice.
	bool _core_turn_back_from(const Array &p_save_numbers, bool p_asks_again);
	/// The ways on which the machine has saved these games, by their `since`; and the same for one that was told something there.
	Array _core_ways_to(const Array &p_save_numbers);
	bool _core_turn_back_on(const Array &p_ways);
	/// Told as its action asks for another scene. What leads back from there waits until the player comes back.
	void _core_lead_out();
	/// Told when the player won't: the machine goes there now.
	void _core_take_way_on();
	/// Asked as its action leads back to where the player has come from. When he has only just arrived in the doorway, and that
	/// is all that has led the machine on, it takes its way on FINISHED, or else goes back to where it was. False when it was
	/// anything else. p_also_late: also when chance or a long wait has led it on from there.
	bool _core_turn_back_at_door(bool p_also_late);
	/// The player has made a choice since, so what follows is his wish.
	void forget_arrival();
	/// The same for the game that was saved before: where this leads is no reason to begin that further back.
	void forget_save();
	/// Goes on with that in these states.
	void _core_go_on(const Array &p_leaves, const Dictionary &p_doing);
	/// For the machine that loads the scene, and stays in the state that does it: leaves the regions beside that, as far as the
	/// record knows where they go on. False when there are none.
	bool _core_leave_beside(const Array &p_leaves);
	void _core_go_on_beside(const Array &p_leaves, const Dictionary &p_doing);
	/// Told as its action loads the scene.
	void _core_note_load();
	/// How many scenes were loaded while they ran. Whoever tells several machines of one thing compares it in between: in the
	/// loaded game, that hasn't happened.
	static int64_t _core_loads() { return loads; }
	/// Whether a load has put the machine back since there were so many.
	bool is_from_later_load(int64_t p_loads) const { return put_back_by > p_loads; }
	/// The state with that action, until it is left.
	Ref<Resource> _core_state_that_loads();
	/// Has the machine come back to these states once that one has nothing left to do. If it lies in a region, only that does.
	void _core_come_back_later(const Array &p_leaves);
	bool _core_is_coming_back();
	/// What goes on in the other regions until then.
	Dictionary _core_doing_beside();
	/// False when all of the machine comes back.
	bool _core_come_back_in_region(const Dictionary &p_doing);
	/// Asked by an action as it is entered: it had begun before its scene came back, and may have done its work.
	bool begins_again(int p_index) const;
	/// Told by an action as it is entered: its exit ends something that goes on after it has finished.
	void goes_on_with_state(int p_index, bool p_on = true);
	/// To be told before the machine starts: its record will say where it goes on.
	void _core_wait_for_record() { waits_for_record = true; }
	bool _core_waits_for_record() const { return waits_for_record; }
	/// No record came, so the machine begins in its first state after all.
	void _core_begin_without_record();
	/// Told as its scene is back: from now on the machine counts as put back by the last load. Others that come back into their
	/// states tell it again what it has heard already, so of the events that wait for a paused machine, only its own stay.
	void _core_forget_held_from_others();

	/// The node, or one above it, got another process mode.
	void process_mode_changed();
	/// Tells the loop guard that a walker (a loop's action) went on; it counts at most so many times a frame.
	void progress_made(Object *p_walker, int p_most);

	// ---- States ----

	Ref<Resource> get_current_state();
	/// Overwrites the answer of get_current_state and nothing else.
	void set_current_state(const Ref<Resource> &p_state);
	Ref<Resource> find_state(const StringName &p_state_name);
	void go_to_state(const Ref<Resource> &p_state);
	/// As in a browser: from there, back leads one step further back.
	void go_back_to(const Ref<Resource> &p_state);
	bool go_to(const StringName &p_state_name);
	void restart_state(const Ref<Resource> &p_state);
	/// From the outermost state inwards, through the first region of each.
	Array active_chain();
	Array active_states();
	/// Whether the event, which came when that was the newest run, is still to reach one of the regions that wait for it.
	bool still_waits_for(const StringName &p_event, uint64_t p_newest_run);
	bool is_in_state(const Ref<Resource> &p_state);
	int64_t _core_live_runs();
	Array live_rows();
	/// The actions that have begun and haven't finished.
	std::vector<Object *> actions_at_work();
	/// In the running state or inside of it, an action that can't end before the game's time goes on. Null for none.
	Object *action_without_time();
	static Array new_state_array();

	// ---- For the run whose action is being called; outside of a call, for the last live run ----

	bool still_here() const;
	Ref<Resource> running_state();
	Ref<Resource> previous_state();
	/// From where the machine came into this state when it wasn't from the state itself.
	Ref<Resource> last_other_state();
	/// The event that led into the state.
	StringName last_event();
	double state_time();
	bool sub_state_finished();
	bool actions_done();
	bool actions_done_except(int p_index);
	bool is_finished(int p_index);
	/// The memory of an action; it lasts as long as the state is active.
	Dictionary slot(int p_index);
	/// The same, but what the action remembers in a struct is put there only when the state is left, and when the machine is
	/// asked what it is doing.
	Dictionary slot_to_keep(int p_index);
	/// The same for the action itself, as a struct of its own; see common/own_memory.h. The reference holds for the whole call,
	/// whatever an event does, but not until a later one.
	template <typename T>
	T &memory(int p_index) {
		return static_cast<SCOwnMemoryOf<T> &>(own_memory(p_index, &SCOwnMemoryOf<T>::make)).now;
	}
	Dictionary _core_root_slot(int p_index);
	/// Takes the change off when the state is left; see lasts_with_state in world/passing.h.
	void end_with_state(int p_index, uint64_t p_change);

	// ---- Finishing and resting ----

	void finish(int p_index);
	void finish_after(int p_index, double p_seconds, const Callable &p_then = Callable(), bool p_real_time = false);
	/// A callable that finishes the action, whenever it is called.
	Callable finisher(int p_index);
	/// For work that had to wait until the frame ends: what comes after it begins with it, as if it had been done at once.
	Callable late_finisher(int p_index);
	void finish_with_tween(int p_index, const Ref<Tween> &p_tween);
	void keep_tween(int p_index, const Ref<Tween> &p_tween);
	int64_t cancel_timeouts(const Callable &p_which);
	/// p_wakers: [object, signal name] pairs.
	void rest_until(int p_index, const Array &p_wakers);
	void rest_in_lane(int p_index, Object *p_lane, int64_t p_job);
	bool is_resting(int p_index);

	void _core_finish_serial(int64_t p_serial, int p_index);
	void finish_late(int64_t p_serial, int p_index);
	void _core_wake_resting(int64_t p_serial, int p_index);
	void _core_tween_done(int64_t p_serial, int p_index);
	void _core_time_up(int64_t p_serial, int p_index, const Callable &p_then);
	void _core_restart_timeouts();

	// ---- Conditions ----

	/// p_record: the condition's memory; null for that of the action.
	bool ask(Object *p_condition, int p_action_index, const Variant &p_record = Variant());
	/// Only the condition's compiled check, not turned round.
	bool ask_compiled(Object *p_condition, int p_index);
	/// The memory of the condition that is being asked.
	Dictionary condition_slot(int p_index = 0);
	/// The action that is asking, or -1.
	int asking_action() const { return condition_action; }

	// ---- Events ----

	/// Held by an action while it tells other machines something.
	class Telling {
		const Telling *const before;

	public:
		static inline const Telling *now = nullptr;
		SCMachineBase &machine;
		/// A machine that comes back into a state may tell others again what they have heard already.
		const bool is_news;

		Telling(SCMachineBase *p_machine, int p_index) :
				before(now), machine(*p_machine), is_news(!p_machine->begins_again(p_index)) {
			now = this;
		}
		Telling(const Telling &) = delete;
		void operator=(const Telling &) = delete;
		~Telling() { now = before; }
	};

	void send_event(const StringName &p_event_name, const Variant &p_data = Variant());
	/// For an action that knows who leads the machine on with that.
	void send_event_led_by(SCLedBy p_by, const StringName &p_event_name, const Variant &p_data = Variant());
	void _core_send_at_its_end(const StringName &p_event_name, const Variant &p_data) {
		send_event_led_by(SCLedBy::ITS_END, p_event_name, p_data);
	}
	/// Whether that matters to the machine; see machine/way_back.cpp.
	bool needs_way_back();
	/// As from outside of any run; in a physics frame, when it ends.
	void send_event_from_signal(const StringName &p_event_name, const Variant &p_data = Variant());
	void broadcast_everywhere(const StringName &p_event_name, const Variant &p_data = Variant());
	void _core_system_event(const StringName &p_event_name, const Variant &p_data);
	void _core_take_event_deferred(const StringName &p_event_name, const Variant &p_data);
	void add_forwarder(const Callable &p_forwarder) { forwarders.push_back(p_forwarder); }
	void remove_forwarder(const Callable &p_forwarder) { std::erase(forwarders, p_forwarder); }

	StringName _core_last_event_name() const { return taken_event.name; }
	Variant last_event_data() const { return taken_event.data; }
	Variant event_data(const StringName &p_event_name) const;
	Node *last_event_sender() const;
	static void note_sender(const StringName &p_sent, Object *p_from);
	static Object *sender_of(const StringName &p_sent);

	void _core_register_globals(const Array &p_design, const Array &p_global_names);
	void _core_forget_globals();
	Array _core_listening_for() const;
	static bool core_is_global_event(const StringName &p_event_name);
	static void set_quest_events(const Array &p_events);

	/// A press is used once: states that any machine enters after its use don't see it.
	void use_press(const StringName &p_named);
	bool press_already_used(const StringName &p_named);
	/// Whether a press that came in one frame with the one that has led here is still to be answered.
	bool has_press_waiting(const StringName &p_named) const;
	/// Whether it has to wait, since a jump is still to begin. Then it does.
	bool must_press_wait(const StringName &p_named);
	/// For an event that no press has brought about, before it is sent: where it leads on, what the running states listen to and
	/// haven't heard yet in this frame waits for the next ones. p_held: the input that it tells of, whose own press is used.
	void let_unheard_presses_wait(const StringName &p_event, const StringName &p_held = StringName());
	/// Whether the machine has been awake since before this frame. What woke it isn't meant for it.
	bool was_awake() const;
	/// Whether it was paused, disabled or out of the tree at some time after that idle frame.
	bool has_slept_since(uint64_t p_idle_frame) const;
	/// Whether a press from that idle frame may still count: the machine was awake then, and hasn't used it.
	bool has_press_left(const StringName &p_named, uint64_t p_from_frame) const;
	/// How far the player has come with presses that count only together, such as a double tap: what an action has kept, in
	/// whichever state. Nil when nothing is begun, or something else came in between. p_inputs: one, or several in a row.
	Variant presses_so_far(const StringName &p_event, const Variant &p_inputs) const;
	void keep_presses_so_far(const StringName &p_event, const Variant &p_inputs, const Variant &p_so_far);
	/// Whether the running state itself has a way on with the event.
	bool leads_on(const StringName &p_event) const;
	static void input_swallowed();

	// ---- Variables ----

	Variant get_value(const StringName &p_variable_name, const Variant &p_fallback = Variant());
	bool has_value(const StringName &p_variable_name);
	/// Where the value lies, until the next write. Null when the machine lacks the variable, or hasn't begun.
	const Variant *find_value(const StringName &p_variable_name) const {
		return values_compiled ? values.find(p_variable_name) : nullptr;
	}
	/// Keeps the value within the variable's limits, tells the actions that watch it, and shares it.
	void set_value(const StringName &p_variable_name, const Variant &p_value);
	/// The same for a clock that shows whole numbers: what it has counted exactly goes with them until somebody else writes the
	/// variable, be it with the same number.
	void show_count(const StringName &p_variable_name, const Variant &p_shown, double p_exact);
	std::optional<double> count_behind(const StringName &p_variable_name) const;
	void _write(const StringName &p_variable_name, const Variant &p_value, bool p_limited = false);
	void _share(const StringName &p_variable_name, const Variant &p_value);
	Variant _within_limits(const StringName &p_variable_name, const Variant &p_value);
	Variant _limit_value(const Variant &p_bound);
	Array limits_of(const StringName &p_variable_name);

	/// Lives while values are stored that belong together. Who watches one of them finds the others there, too.
	class StoringTogether {
		SCMachineBase &machine;

	public:
		explicit StoringTogether(SCMachineBase *p_machine);
		~StoringTogether();
		StoringTogether(const StoringTogether &) = delete;
		void operator=(const StoringTogether &) = delete;
	};

	void _tell_watchers(const StringName &p_variable);
	void _tell_every_watcher();
	/// Has the actions that show words write them in the player's new language.
	void translate_actions();
	void _tell_pending_watchers();
	bool _core_watches(const StringName &p_variable) const;
	bool _core_is_watching() const { return !watched_variables.empty(); }
	bool _core_holding_writes() const { return paused && !stepping; }
	void _core_hold_write(const StringName &p_variable);
	void _core_mark_values_changed() { values_changed = true; }
	void _send_changed_values();
	static void _core_bind_globals(const Dictionary &p_global_values, const Dictionary &p_sharing);

	/// Whether the machine has taken the values in; from then on the node's table is only their starting point.
	bool has_compiled_values() const { return values_compiled; }
	/// A read-only copy of the values that the machine has taken in.
	Dictionary values_snapshot() const;
	/// Stores without limits, sharing and watchers.
	void plain_store(const StringName &p_name, const Variant &p_value);

	// ---- Pausing ----

	/// From now on the other machine pauses, goes on and is switched off with this one.
	void take_along(SCMachineBase *p_inner);
	/// Whether it runs a template inside a state of another machine.
	bool is_taken_along() const { return outer_machine != 0; }
	void set_paused(bool p_on);
	bool is_paused() const { return paused; }
	/// One physics tick, paused or not.
	void step_once();

	// ---- Moving ----

	/// Moves a character body by one physics step, at most once a frame. False when it didn't.
	bool move_character(Node *p_body, bool p_falls, double p_gravity, double p_delta, double p_fastest_fall = 0.0);
	/// The same for an action that wants the body for itself: no other action moves the body until this one lets it go
	/// or its state is left.
	bool move_character_alone(Node *p_body, int p_index, bool p_falls, double p_delta);
	void let_character_go(int p_index);
	/// Notes for later that a machine moved the body in that physics frame.
	static void core_note_step(Node *p_body, int64_t p_frame);
	/// Has the engine draw a node smoothly between the physics frames that move it.
	static void core_smooth_moved_in_physics(Node *p_node);
	static bool core_smoothing_switched_on();

	// ---- Time ----

	bool get_physics_tick() const { return physics_tick; }
	bool get_debug_log() const { return debug_log; }
	/// Seconds that the machine has run, also while it had nothing to do.
	double machine_time() const { return clock.now(); }
	bool _core_count_game_time();
	/// Lets the frames of this tree drive the clocks, unless they do or the editor is editing.
	static void hook_frame_clocks_if_needed(SceneTree *p_tree);
	/// Once a frame, for the actions that watch variables.
	static void look_for_ended_nodes();
	/// Whether an editor is listening, as of this frame.
	static bool is_debugger_active();

	static void set_measuring(bool p_on);
	static bool get_measuring();
	static int64_t get_measured_usec();
	static void set_measured_usec(int64_t p_usec);
	static int64_t get_measured_physics_usec();
	static void set_measured_physics_usec(int64_t p_usec);

	// ---- Compiled code ----

	/// Whether compiled code should show this warning now: once for each object and tag.
	bool warn_once(const Object *p_object, int p_tag);
	/// p_what: 0 enter, 1 update, 2 exit, else a follow-up.
	static void native_action(const StringName &p_name, int p_what, Object *p_action, Object *p_machine, int p_index,
			double p_delta = 0.0);
	static Variant native_helper(const StringName &p_name, const Array &p_arguments);
	/// A state that goes takes what was learnt about it along.
	static void forget_state(SCStateKnowledge *p_knowledge);

protected:
	// Typed by the source: every kind includes this header, and the typed tables' takes seconds to compile.

	/// Variable to value: what the machine starts with, and until the design is taken in also what it has.
	Dictionary value_table;
	/// By variable: its lowest and its highest, each a number, the name of a variable, or nothing.
	Dictionary limits;
	/// By variable: those that it limits.
	Dictionary limited_by;
	/// The innermost states that it goes on in when it is back, or enters when it arrives.
	Array resume_states;
	/// The global variables that it has.
	Dictionary shares;
	/// Also while it is out of the tree.
	bool leaves_tree = false;
	/// It is being moved with the node that it acts on.
	bool moving = false;
	/// Has its turn in this frame all the same: the engine passes over a node that was moved before that.
	void catch_up_with_frame();

	static void _bind_methods();
	void _notification(int p_what);

	/// From now on the table holds the values.
	void let_go_of_compiled_values();
	virtual void _core_on_stopped() {}
	/// The machine is asked for a value before the design is taken in.
	virtual void learn_values() {}
	/// Where it stands in the tree, as the editor knows it; empty outside of the tree.
	String path_text() const;
	/// p_tells: false when the actions that watch the variable hear of it from the caller.
	void set_within_limits(const StringName &p_variable_name, const Variant &p_value, bool p_tells);
	/// Gives a global variable its new value in the table and in all machines but the writer, which has it already. Null
	/// when no machine wrote it.
	static void pass_on(const StringName &p_variable_name, const Variant &p_value, SCMachineBase *p_writer);
	/// Whether its process mode, or that of a node above it, keeps it from running in the game.
	bool is_switched_off() const;
	/// Whether the machine or a node above it is still to become ready.
	bool is_scene_coming() const;
	/// The states that the machine enters when its scene is whole, or before, when it is asked something.
	void arrive_later(Array p_states);
	void arrive() {
		if (is_arriving) {
			enter_awaited_states();
		}
	}
	/// Does what its first state does outside of the scene, and then waits for its record.
	void begin_outside_of_scene(SCMachineState *p_first);
	void do_outside_again(SCRun *p_run);

private:
	class Calling;
	class Cause;
	class Ending;
	class Event;
	class Hold;
	class Measurement;
	class Move;
	class Variable;
	class WaySearch;
	struct HeldBody;
	struct ScratchLists;

	/// What led to the last switch; empty when no event did.
	struct TakenEvent {
		StringName name;
		Variant data;
		uint64_t sender = 0;
	};
	struct HeldEvent {
		StringName name;
		Variant data;
		/// The run that sent it, 0 for one from outside. What another machine tells for the first time is NEWS.
		uint64_t serial;
		static constexpr uint64_t NEWS = UINT64_MAX;
	};
	/// What would have gone too deep when it came.
	struct Waiting {
		/// The run that the work is for, or 0. It comes to nothing when that run has gone.
		uint64_t serial;
		SCLoopGuard::Place sent_from;
		std::function<void(SCRun *)> work;
	};
	/// A place in the tree of runs, and the run that stands there.
	struct Spot {
		SCRun *parent;
		uint32_t slot;
		SCRun *run;
	};

	/// What is behind a state that leads out of the scene, when that waits until the player comes back.
	struct WayOn {
		/// Null when nothing waits.
		SCMachineState *to = nullptr;
		/// The run that this state takes the place of, and what the machine was in there when it came through.
		const SCRun *from = nullptr;
		const SCFormerState *before = nullptr;
	};

	// The design.
	SCNameMap<Ref<SCMachineState>> states_by_name;
	/// State id to the state that it lies in. Empty for a flat design.
	std::unordered_map<uint64_t, Ref<SCMachineState>> owners;

	// Running, switching, stopping.
	/// The innermost states that led here, the last one at the end. Only the first chain of states has such a way.
	std::vector<Ref<SCMachineState>> way;
	/// What stood in the place of the outermost run.
	std::vector<SCFormerState> former;
	/// For the event that is under way.
	SCLedBy sent_by = SCLedBy::SENDER;
	/// What needs_way_back answers; unknown until it is asked.
	std::optional<bool> knows_way_back;
	/// The current state, when a script has set it.
	Ref<SCMachineState> given_state;
	bool begun = false;
	/// It is still to enter the states in resume_states.
	bool is_arriving = false;
	bool stepping = false;
	/// Runs may have finished while others were being left.
	bool has_waiting_checks = false;
	WhenLeft when_left = NOTHING;
	int leaving = 0;
	bool waits_for_record = false;
	bool debug_log = false;
	/// The run that has loaded the scene, by its serial, and whether the machine comes back from it to these states.
	int64_t loading_run = 0;
	static inline int64_t loads = 0;
	/// The last load that did so.
	int64_t put_back_by = 0;
	bool comes_back = false;
	Array comes_back_to;

	// Rows and circles without end.
	SCLoopGuard loop_guard;
	/// How much the cause of that number has set off here, with no state entered since.
	uint64_t counted_cause = 0;
	int set_off = 0;
	/// What is done at the end of the frame instead, and how often that frame has put something off.
	std::vector<std::function<void()>> put_off;
	uint64_t put_off_frame = UINT64_MAX;
	int times_put_off = 0;

	// Room on the stack.
	std::vector<Waiting> waiting;
	bool catches_up = false;
	bool catches_up_later = false;

	// Time.
	bool disabled = false;
	/// Machines that run a template inside a state of this one.
	std::vector<uint64_t> inner_machines;
	/// The machine that runs this one's template inside a state of its own.
	uint64_t outer_machine = 0;

	// Values.
	SCNameMap<Variant> values;
	bool values_compiled = false;
	int clamp_depth = 0;
	struct Count {
		double exact;
		/// The next write is the one that shows it.
		bool is_being_shown;
	};
	/// By variable.
	SCNameTable<Count> counts;

	// Watchers.
	/// A global variable that was written and whose watchers are still to hear of it.
	struct Unheard {
		StringName variable;
		/// The value that they know.
		Variant known;
	};
	std::vector<Unheard> unheard;
	std::vector<StringName> watched_variables;
	std::vector<StringName> held_writes;
	int stores_together = 0;
	/// Variables whose watchers hear of them at the end of the frame.
	std::vector<StringName> told_later;
	/// Where the machine stands in SCMachineShared::watched_nodes.
	std::vector<uint64_t> awaited_nodes;
	int telling_depth = 0;
	int sending_depth = 0;

	// Events.
	TakenEvent taken_event;
	std::vector<HeldEvent> held_events;
	/// The innermost states from which nothing has led on with DIED, and what that carried.
	std::vector<Ref<SCMachineState>> death_missed_in;
	Variant death_data;
	std::vector<Callable> forwarders;
	std::vector<StringName> heard_events;
	std::vector<StringName> global_names;
	/// The idle frame in which it last used each press.
	SCNameTable<uint64_t> presses;
	/// The input actions whose presses wait, the idle frame since which some do, and the frames in which they count.
	std::vector<StringName> waiting_presses;
	uint64_t waiting_since = 0;
	Vector2i waiting_until = Vector2i(-1, -1);
	/// By the event that they send together and their inputs: the idle frame of the last one, and what its action has kept.
	Dictionary begun_presses;
	/// The frames in which what woke it is still new, and the idle frame since which it has been in the game and awake.
	Vector2i woken_in = Vector2i(-1, -1);
	uint64_t awake_since = 0;

	// Conditions and warnings.
	Variant condition_memory;
	int condition_action = -1;
	std::unordered_set<uint64_t> warned;
	std::unique_ptr<SCOwnMemory> nobodys_memory;

	// What each step needs, close together: in a game with many machines, most of a step is waiting for memory.
	/// The last idle frame in which it had its turn.
	uint64_t ticked_in = 0;
	/// Kept alive by its run, or by given_state.
	SCMachineState *current_state = nullptr;
	SCRun *calling = nullptr;
	uint32_t holds = 0;
	/// The machine was freed while it was held.
	bool free_when_let_go = false;
	bool ticking_is_stale = false;
	bool paused = false;
	bool physics_tick = false;
	bool values_changed = false;
	SCMachineClock clock;
	/// The last member, so that it goes first: somebody else's code may run as a run lets go of its things.
	SCRunTree runs;

	// machine/runs
	SCRun *asked_run();
	SCOwnMemory &own_memory(int p_index, std::unique_ptr<SCOwnMemory> (*p_make)());
	SCRun *make_run(SCMachineState *p_state, SCRun *p_parent, uint32_t p_slot,
			const std::vector<SCMachineState *> &p_targets, std::vector<SCRun *> &r_made);
	SCMachineState *child_toward(SCMachineState *p_ancestor, SCMachineState *p_state) const;
	SCMachineState *owner_of(const SCMachineState *p_state) const;
	/// Has the lists of what wants a tick made anew, once the calls that are under way are over.
	void refresh_ticking();
	void refresh_ticking_if_stale();
	void list_ticking();
	void switch_frames(bool p_idle, bool p_physics);

	// machine/step
	void tick_idle(double p_delta);
	void tick_physics(double p_delta);
	void tick(double p_delta, bool p_physics);
	void advance_runs(double p_delta, bool p_physics);
	/// False when the machine stopped meanwhile and nothing more may be done.
	bool advance_run(SCRun *p_run, std::vector<uint32_t> &r_indices, double p_delta, bool p_physics, bool &r_changed);
	/// What follows when an action finished during its own call.
	void follow_finish(SCRun *p_run, uint32_t p_index, bool p_physics);

	// machine/actions
	void enter_run_actions(SCRun *p_run, uint32_t p_from = 0);
	void start_waiting_actions(SCRun *p_run, uint32_t p_index, bool p_physics);
	void leave_run(SCRun *p_run);
	void enter_action(SCRun *p_run, uint32_t p_index);
	void update_action(SCRun *p_run, uint32_t p_index, double p_delta);

	/// While states are being left, no switch begins.
	bool may_switch() const { return begun && leaving == 0; }
	/// Whether it does what it hears of at once. In a pause, that waits.
	bool goes_on() const { return begun && !_core_holding_writes(); }

	// machine/switching
	SCMachineState *named_state(const StringName &p_state_name) const;
	void go(const Ref<Resource> &p_state, bool p_back);
	void extend_way(SCMachineState *p_by);
	Ref<SCMachineState> end_of_way() const;
	bool find_spot(SCMachineState *&r_entered, Spot &r_spot);
	bool leave_spot(const Spot &p_spot, SCMachineState *&r_previous);
	void begin_runs(
			SCMachineState *p_previous, const std::vector<SCRun *> &p_made, const Ref<SCMachineState> &p_came_from);
	void announce_state_change(const Ref<SCMachineState> &p_before, const SCRun *p_first);
	/// The place of the run's transition that the event takes, or -1.
	int find_transition(SCRun *p_run, const StringName &p_event, SCMachineState *&r_target);
	/// p_active: the run that the target has already; null when there is no such state.
	void tell_passed_over(const SCRun *p_run, size_t p_place, const SCRun *p_active) const;
	bool take_transition(SCRun *p_run, const StringName &p_event, const Variant &p_data);
	void take_kept_events(SCRun *p_run);
	void follow_transition(SCRun *p_run, SCMachineState *p_target, const SCWayHere &p_way_here);
	void check_run_finished(SCRun *p_run);
	void check_runs_finished(const std::vector<SCRun *> &p_runs);
	void tell_finished(SCRun *p_run);
	void check_waiting_runs();
	String owner_name() const;

	// machine/way_back
	SCWayHere led_by(const StringName &p_event, const SCRun *p_run = nullptr, const Variant &p_data = Variant());
	bool hears_of_anothers_death();
	void note_save(SCRun *p_run, Array &r_games);
	void note_way_back(const Spot &p_spot, const SCMachineState *p_to, SCLedBy p_by);
	void turn_back_at_door(int64_t p_serial);
	WayOn way_on_return(SCRun *p_run);
	Dictionary doing_in(const SCWayBack &p_back);
	Dictionary noted_ways();
	void know_way_to(const SCRun *p_run, const Dictionary &p_ways);

	// machine/stopping
	/// p_take_up: called with the runs before their actions are entered.
	void resume_in(const Array &p_leaves, const std::function<void(const std::vector<SCRun *> &)> &p_take_up);
	void forget_earlier_rounds();
	static void take_up_memories(SCRun *p_run, const Dictionary &p_kept);
	void apply_deferred_stop();
	void stop_now();

	// machine/coming_back
	void know_where_from(SCRun *p_run, const Dictionary &p_doing);
	bool find_region_beside(SCMachineState *p_state, Spot &r_spot);
	SCRun *region_that_comes_back();
	void come_back_if_done(const SCRun *p_run);

	// machine/arriving
	void enter_awaited_states();
	/// What is told to a machine while scenes are coming waits for its first state.
	void arrive_unless_scenes_come();

	// machine/guard
	bool check_loop_limit(SCMachineState *p_state);
	/// Whether what comes now waits: for earlier work, or because it would go too deep.
	bool must_wait();
	void wait_for_room(const SCRun *p_run, std::function<void(SCRun *)> &&p_work);
	bool catch_up();
	void catch_up_later();
	bool may_set_off_more();
	bool do_later(std::function<void()> &&p_work);
	void do_what_was_put_off();

	// machine/finishing
	void stop_resting(SCRun *p_run, uint32_t p_index);
	static void let_go_of_tweens(SCRun *p_run);

	// machine/events
	/// Whether the design has a transition on it, as long as the machine is in the scene.
	bool hears(const StringName &p_event_name) const;
	void replay_held_events();
	void note_death(const SCRun *p_told);
	void hear_of_death(SCRun *p_entered);

	// machine/values
	void compile_values(const Dictionary &p_values);
	void report_values_if_changed();

	// machine/watching
	/// The actions that watch the variable hear that it changed, at once or when the machine runs again. p_newest: runs
	/// made after this serial already saw the new value; below 0 for every run.
	void hear_of(const StringName &p_variable, int64_t p_newest = -1);
	void tell_watchers_of(const StringName &p_variable, int64_t p_newest);
	void tell_later(const StringName &p_variable);
	bool watchers_wait() const;
	/// The watchers are to hear when the value, if it is a node, ends.
	void await_end_of(const Variant &p_value);
	void stop_awaiting_ends();
	void hear_of_ended_nodes();

	// machine/presses
	void note_waking();
	void let_presses_wait(const std::vector<StringName> &p_actions);
	/// Whether a running state answers that press, which has just come, under whatever name.
	bool is_press_awaited(const StringName &p_action);
	bool is_about_to_leap();

	// machine/pause
	void set_paused_now(bool p_on);
	void pass_on_process_mode();
};

VARIANT_ENUM_CAST(SCMachineBase::WhenLeft);

/// Scripts and the editor know machines as SCMachine, so that is what every bound method says it takes.
template <>
struct godot::GetTypeInfo<SCMachineBase *> : godot::GetTypeInfo<godot::Node *> {
	static PropertyInfo get_class_info() {
		return PropertyInfo(Variant::OBJECT, "", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_DEFAULT, "SCMachine");
	}
};

// ---- Nodes as the machine looks them up ----

/// The node at a path from the machine, as the machine looks it up.
Node *machine_node_at(Object *p_machine, const NodePath &p_path);
/// The same for what goes to a parent or asks for it: also one that the machine has left since, such as a card's deck.
Node *machine_parent_at(SCMachineBase *p_machine, const NodePath &p_path);
Node *machine_target(Object *p_machine);
/// The node that a setting points at; an empty path means the machine's target. Null unless it is a live node.
Node *node_for_path(Object *p_machine, const NodePath &p_path);
