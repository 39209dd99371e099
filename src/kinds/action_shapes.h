// What the implementations of many kinds do alike: the one include that a _native file starts from.
//
// A kind's `_native` file hands its own to the registry with SC_NATIVES; everything else in it stands in an unnamed
// namespace, since two types of one name in two files would silently become one.
#pragma once

#include "common/callable.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/setting_reader.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "sc_action.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

using namespace godot;

// ---- Shapes of actions ----

/// The most common shape: act on entering and finish, or act again at every update when the action runs every frame.
struct SCRepeatingAction : SCNativeAction {
	/// scale: how much of a whole step this is: 1, but for an action that works per second the seconds gone by.
	virtual void act(SCMachineBase *machine, Object *action, int index, double scale) = 0;
	/// For an action whose run mode doesn't always count.
	virtual bool repeats(Object *action) const { return runs_every_frame(action); }
	/// Only asked of an action that runs every frame. On entering no time has gone by yet, so there is nothing to do.
	virtual bool works_per_second(Object *action) const { return false; }

	void enter(SCMachineBase *machine, Object *action, int index) override;
	void update(SCMachineBase *machine, Object *action, int index, double delta) override;
};

/// Reads something into variables. When it no longer repeats, since its run mode was changed meanwhile, it finishes.
struct SCReadingAction : SCRepeatingAction {
	void update(SCMachineBase *machine, Object *action, int index, double delta) override;
};

/// Looks for things, once or at every update, and tells as it begins to find some and as it begins to find none.
struct SCLookingAction : SCRepeatingAction {
protected:
	/// Notes what came of a look. Gives what to send once everything is stored: the action's hit_event or miss_event for
	/// the first look and when the answer has turned, else nothing.
	static StringName event_after(SCMachineBase *machine, Object *action, int index, bool hit);
};

/// Asks its condition at every update; or once, and then finishes. A condition that waits for the other actions isn't
/// asked before they have finished.
struct SCAskingAction : SCNativeAction {
	/// condition: null when the action has none.
	virtual void ask(SCMachineBase *machine, Object *action, Object *condition, int index) = 0;

	void enter(SCMachineBase *machine, Object *action, int index) override;
	void update(SCMachineBase *machine, Object *action, int index, double delta) override;

private:
	void ask_when_ready(SCMachineBase *machine, Object *action, int index);
};

/// Listens to signals while its state runs: enter calls listen, the exit ends it.
struct SCListeningAction : SCNativeAction {
	void exit(SCMachineBase *machine, Object *action, int index) override;

protected:
	static void listen(
			SCMachineBase *machine, int index, Object *source, const StringName &signal, const Callable &listener);
	/// For a listener that turns to another source. memory: the action's slot, which it took along as it was entered.
	static void listen(Dictionary memory, Object *source, const StringName &signal, const Callable &listener);
	static void stop_listening(Dictionary memory);
};

/// The action that is about to answer a signal, or null when nobody knows its template any more. Other machines may have
/// filled its settings since it was entered, so they are read afresh.
Object *action_that_hears(SCMachineBase *machine, uint64_t action);

/// What such an action does when a signal comes: the work takes the machine, the action and as much of what the signal
/// hands over as it wants to know.
template <typename Work>
Callable when_heard(const SCMachineBase *machine, const Object *action, const char *text, Work work) {
	return when_called(machine, text,
			[id = action->get_instance_id(), work = std::move(work)](
					SCMachineBase *hearing, const SCCalledWith &told) mutable {
				if (Object *heard = action_that_hears(hearing, id)) {
					hand_on(work, told, hearing, heard);
				}
			});
}

/// Writes the variable and sends the event with the same data, if they are picked.
void pass_on(SCMachineBase *machine, const StringName &variable, const StringName &event, const Variant &data,
		SCLedBy by = SCLedBy::OTHERS);

// ---- Steps that recur ----

/// What a setting holds, for the game to keep. A list that was typed in belongs to the design, which no game may change,
/// so this gives a copy of it.
Variant setting_to_give(Object *action, const StringName &setting);

/// Writes a result into the variable, if one is picked. Boosts of it go on from there, so whoever reads the variable to work
/// out its next value writes that with set_value.
void store(SCMachineBase *machine, const StringName &variable, const Variant &value);

/// Empties the variable of a node. Nobody who watches it hears of that when it held none.
void store_no_node(SCMachineBase *machine, const StringName &variable);
/// Writes how many there are, as a float in a variable for floats.
void store_count(SCMachineBase *machine, const StringName &variable, int64_t count);

/// Writes the variable with the result turned into the kind of value that it holds: a whole number in an int, words in a
/// String, a node's place in a Vector2. What doesn't go with it isn't written, and warn is told what the variable holds:
///
///     store_fitted(machine, SC_SETTING(action, store_in), size, [&](const Variant &now) {
///         action->call(SC_NAME("_warn_store"), machine, index, now);
///     });
template <typename F>
void store_fitted(SCMachineBase *machine, const StringName &variable, const Variant &value, F &&warn) {
	const Variant now = machine->get_value(variable);
	if (!SCMachineAction::can_fit(now, value)) {
		warn(now);
		return;
	}
	const Variant fitted = SCMachineAction::fitted_to(now, value);
	// Nothing at all goes with everything, but there is no number or place for it: such a variable stays as it was.
	if (is_null_or_freed(now) || fitted.get_type() == now.get_type()) {
		store(machine, variable, fitted);
	}
}

/// A list or a table for a script that takes only some kind of elements, as the given one has them. What has others comes back
/// as it is, and the script won't take it.
Variant with_elements_like(const Variant &taken, const Variant &list);

/// For a path in a setting, which needn't be copied for that.
inline Node *node_for_path(Object *machine, const SCSetting &path) {
	return node_for_path(machine, *SCPeek<NodePath>(path));
}

/// The node at the path, of this class; else null, and warn is told what stands there, or null for nothing.
template <typename T, typename F>
T *node_of_class(SCMachineBase *machine, const NodePath &path, F &&warn) {
	Node *node = node_for_path(machine, path);
	T *found = Object::cast_to<T>(node);
	if (!found) {
		warn(node);
	}
	return found;
}

/// The node that an action heads for, aims at or hangs on: the one that the variable holds, or without a variable the one
/// at the path. Null for neither, and for one outside of the tree, which has no place.
Node *picked_node(SCMachineBase *machine, const StringName &variable, const NodePath &path);

/// Sends the event, which can do anything. Answers whether the action may go on with the node: it still runs, and the node
/// is still in the tree.
bool goes_on_after(SCMachineBase *machine, const StringName &event, const Node *node);

/// Sends an event as the last step of an action, unless what was stored before has led out of its state.
void send_at_last(SCMachineBase *machine, const StringName &event);

/// Sends the event and then finishes the action, unless the event has led out of its state.
void send_and_finish(SCMachineBase *machine, int index, const StringName &event, const Variant &data = Variant());

/// For what looks for somebody of a group: when nobody is in it as the game first asks for it, nor two seconds later, the
/// designer is told so, once. asks: the kind's title.
void warn_of_empty_group(SCMachineBase *machine, const String &asks, const StringName &group);

/// Whether the action meets the problem for the first time since it was entered, so that it doesn't have its kind word the
/// same warning in every tick. Up to 63 problems: an action's own ones begin at 0, those that many kinds meet further up.
bool is_new_problem(SCMachineBase *machine, int index, int problem);
inline constexpr int SHARED_PROBLEMS = 32;
/// Lets the action's kind word a problem, the first time that it meets one since it was entered. about: what else its method
/// takes.
template <typename... Args>
void warn_action_once(SCMachineBase *machine, Object *action, int index, const StringName &method, int problem,
		const Args &...about) {
	if (is_new_problem(machine, index, problem)) {
		action->call(method, machine, index, problem, about...);
	}
}
/// Lets the condition's kind word a problem, the first time that it meets one in a visit. about: what else its method takes.
template <typename... Args>
void warn_condition_once(
		SCMachineBase *machine, Object *condition, const StringName &method, int which, const Args &...about) {
	if (machine->warn_once(condition, which)) {
		condition->call(method, machine, which, about...);
	}
}

/// For the memory of an action that counts in a variable, which may be one for whole numbers: the exact number behind what
/// the action wrote. It holds until somebody else writes the variable, so note both before you write it.
struct SCExactNumber {
	double exact = 0;
	Variant wrote;

	double behind(const Variant &held) const;
};
