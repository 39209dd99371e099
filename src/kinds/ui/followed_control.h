// The shape of the actions that read a control which the player changes: a slider, a drop-down list, a button that stays
// on. They store what it shows as their state starts, and again with an event at each change while the state runs.
#pragma once

#include "common/ids.h"
#include "kinds/action_shapes.h"

#include <godot_cpp/classes/control.hpp>

/// What the warnings of each such kind begin with.
enum class SCControlProblem : int { NO_NODE, ANOTHER_CLASS };

/// C: the class that the control must have.
template <typename C>
struct SCFollowingAction : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) final {
		C *control = node_of_class<C>(machine, SC_SETTING(action, node_path), [&](Node *other) {
			warn(machine, action, index, (int)(other ? SCControlProblem::ANOTHER_CLASS : SCControlProblem::NO_NODE),
					other);
		});
		if (control && set_up(machine, action, index, control)) {
			follow(machine, action, index, control);
		}
		machine->finish(index);
	}

protected:
	virtual const StringName &signal() const = 0;
	virtual void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) const = 0;
	/// Does to the control what the action is for. Answers whether anybody wants to know what it shows.
	virtual bool set_up(SCMachineBase *machine, Object *action, int index, C *control) const = 0;
	virtual Variant shown_by(const C *control) const = 0;
	/// Stores what the control shows. It is null when it was freed as it told of its change.
	virtual void keep(
			SCMachineBase *machine, Object *action, int index, const C *control, const Variant &shown) const = 0;
	virtual StringName event_for(Object *action, const Variant &shown) const = 0;

private:
	void follow(SCMachineBase *machine, Object *action, int index, C *control) const {
		const uint64_t id = control->get_instance_id();
		keep(machine, action, index, control, shown_by(control));
		// Whoever watches the variable may have led out of the state or freed the control.
		if (!machine->still_here() || !ObjectDB::get_instance(id)) {
			return;
		}
		listen(machine, index, control, signal(),
				when_heard(machine, action, "TallowMere listening to a control",
						[=, this](SCMachineBase *hearing, Object *heard, const Variant &now_shown) {
							// Whoever watches the variable may let go of the machine and its design.
							const Variant design_kept = heard;
							const StringName event = event_for(heard, now_shown);
							keep(hearing, heard, index, node_of<C>(id), now_shown);
							pass_on(hearing, StringName(), event, now_shown);
						}));
	}
};
