// What Freeze does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/physics/freeze.h"
#include "world/jolt.h"
#include "world/passing.h"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>

namespace {

/// While the gravity of a body is off: its gravity scale from before.
const StringName &gravity_before() { return SC_NAME("metadata/_tallowmere_gravity"); }

/// In Godot's own physics, the wheels of a car divide by its mass, which a frozen body hasn't. So it is held by its axes. Jolt
/// freezes cars rightly, and refuses to lock all axes.
bool loses_its_place_frozen(Node *node) { return Object::cast_to<VehicleBody3D>(node) && !has_jolt(); }
/// While it is: the locks that were open before, since a designer may have closed some.
const StringName &locks_closed() { return SC_NAME("metadata/_tallowmere_locks"); }
PackedStringArray locks_to_close(const Node *node) {
	const Variant closed = at_rest(node, locks_closed());
	if (closed.get_type() != Variant::NIL) {
		return closed;
	}
	PackedStringArray open;
	for (const char *way : {"linear", "angular"}) {
		for (const char *axis : {"x", "y", "z"}) {
			const String lock = vformat("axis_lock_%s_%s", way, axis);
			if (!(bool)at_rest(node, lock)) {
				open.push_back(lock);
			}
		}
	}
	return open;
}

struct Freeze final : SCNativeAction {
	using enum SCFreezeAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const double for_seconds = SC_SETTING(action, for_seconds);
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_freeze"), machine, index, which, node); };
		const auto make = [&](const StringName &property, const Variant &value) {
			change_for_a_time(machine, for_seconds, node, property, becomes(value));
		};
		if (!Object::cast_to<RigidBody2D>(node) && !Object::cast_to<RigidBody3D>(node)) {
			warn(node ? NO_RIGID_BODY : NO_NODE);
			machine->finish(index);
			return;
		}
		// Nothing when the gravity isn't off, or for some seconds only.
		const Variant before = at_rest(node, gravity_before());
		const bool is_off_for_good = before.get_type() != Variant::NIL;
		const StringName &gravity = SC_NAME("gravity_scale");
		switch ((SCFreezeAction::Change)(int)SC_SETTING(action, change)) {
			case SCFreezeAction::FREEZE:
				if (loses_its_place_frozen(node)) {
					const PackedStringArray open = locks_to_close(node);
					make(locks_closed(), open);
					for (const String &lock : open) {
						make(lock, true);
					}
				} else {
					make(SC_NAME("freeze"), true);
				}
				break;
			case SCFreezeAction::UNFREEZE:
				if (loses_its_place_frozen(node)) {
					const PackedStringArray closed = node->get(locks_closed());
					for (const String &lock : closed) {
						make(lock, false);
					}
					make(locks_closed(), Variant());
				}
				make(SC_NAME("freeze"), false);
				break;
			case SCFreezeAction::GRAVITY_OFF:
				make(gravity_before(), is_off_for_good ? before : at_rest(node, gravity));
				make(gravity, 0.0);
				break;
			case SCFreezeAction::GRAVITY_ON:
				if (!node->has_meta(SC_NAME("_tallowmere_gravity"))) {
					warn(GRAVITY_WAS_NOT_OFF);
					break;
				}
				make(gravity_before(), Variant());
				make(gravity, is_off_for_good ? before : without_short_changes(node, gravity));
				break;
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(freeze) { register_native_action<Freeze>("freeze"); }
