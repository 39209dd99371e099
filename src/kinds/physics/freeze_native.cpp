// What Freeze does while a machine runs.
#include "common/twins.h"
#include "kinds/physics/freeze.h"
#include "kinds/shapes.h"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

namespace {

using Change = SCFreezeAction::Change;

/// The body's gravity scale from before a Gravity Off.
const StringName &gravity_before() { return SC_NAME("_tallowmere_gravity"); }

/// The switch lands when the frame ends, so a later one of the same frame must be asked for even if the body seems to be
/// so already.
template <typename Body>
bool set_frozen(Body *body, bool frozen) {
	const bool differs = body->is_freeze_enabled() != frozen;
	body->set_deferred(SC_NAME("freeze"), frozen);
	if (differs && !frozen) {
		body->set_deferred(SC_NAME("sleeping"), false);
	}
	return differs;
}

template <typename Body>
bool set_floating(Body *body, bool floats) {
	if (body->has_meta(gravity_before()) == floats) {
		return false;
	}
	if (floats) {
		body->set_meta(gravity_before(), body->get_gravity_scale());
		body->set_gravity_scale(0);
	} else {
		body->set_gravity_scale(body->get_meta(gravity_before()));
		body->remove_meta(gravity_before());
		body->set_sleeping(false);
	}
	return true;
}

/// False when the body is so already.
template <typename Body>
bool make(Body *body, Change change) {
	switch (change) {
		case Change::FREEZE:
		case Change::UNFREEZE: return set_frozen(body, change == Change::FREEZE);
		case Change::GRAVITY_OFF:
		case Change::GRAVITY_ON: return set_floating(body, change == Change::GRAVITY_OFF);
	}
	return false;
}

Change opposite_of(Change change) {
	switch (change) {
		case Change::FREEZE: return Change::UNFREEZE;
		case Change::UNFREEZE: return Change::FREEZE;
		case Change::GRAVITY_OFF: return Change::GRAVITY_ON;
		default: return Change::GRAVITY_OFF;
	}
}

class ChangeBack final : public SCCallable {
	const Change made;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		with_twin<RigidBody2D, RigidBody3D>(owner, [&](auto *body) { make(body, opposite_of(made)); });
	}

public:
	ChangeBack(const Object *body, Change made) : SCCallable(body, "Freeze: change back"), made(made) {}
};

struct Freeze final : SCNativeAction {
	using enum SCFreezeAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const double for_seconds = SC_SETTING(action, for_seconds);
		const Change change = (Change)(int)SC_SETTING(action, change);
		bool changed = false;
		if (!with_twin<RigidBody2D, RigidBody3D>(node, [&](auto *body) { changed = make(body, change); })) {
			warn(machine, action, index, node ? NO_RIGID_BODY : NO_NODE, node);
		} else if (!changed && change == Change::GRAVITY_ON) {
			warn(machine, action, index, GRAVITY_WAS_NOT_OFF, node);
		} else if (changed && for_seconds > 0) {
			call_after(machine, for_seconds, Callable(memnew(ChangeBack(node, change))));
		}
		machine->finish(index);
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) {
		action->call(SC_NAME("_warn_freeze"), machine, index, which, node);
	}
};

} // namespace

SC_NATIVES(freeze) { register_native_action<Freeze>("freeze"); }
