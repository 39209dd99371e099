// The Set Body Properties kind; see the header.
#include "kinds/physics/body_properties.h"

void SCSetBodyPropertiesAction::_bind_methods() {
	using K = SCSetBodyPropertiesAction;
	about<K>(
			"Change how a physics body behaves while the game runs, one property at a time, picked by name. Think of a "
			"crate that grows heavier when it fills with water, a ball that turns bouncy after a power-up, ice that "
			"makes everything slide, a barrel that rolls once it is knocked loose, or a slowing field that drags "
			"everything in it to a stop. Mass, Linear Damp, Angular Damp and Lock Rotation are a RigidBody's. Bounce "
			"and Friction belong to its physics material, which a StaticBody has as well, so a wall can be made bouncy "
			"too. The body is given its own material the first time, so changing one ball never changes every ball "
			"made from the same scene.");
	setting<&K::node_path>("The body. Leave empty for Self, the node this Machine works on.");
	setting<&K::property>(
			choices<K::Property>({{"MASS", "Mass"}, {"LINEAR_DAMP", "Linear Damp"}, {"ANGULAR_DAMP", "Angular Damp"},
					{"BOUNCE", "Bounce"}, {"FRICTION", "Friction"}, {"LOCK_ROTATION", "Lock Rotation"}}),
			"Which property to change, by its name.");
	setting<&K::value>(range("0,100,0.01,or_greater,hide_slider"),
			"What it becomes, in kilograms for Mass, or 0 to 1 for Bounce and Friction.")
			.shown_if([](const K &k) { return k.property != LOCK_ROTATION; });
	setting<&K::lock_rotation>("Tick to keep it from turning, untick to let it turn again.")
			.shown_for<&K::property>({LOCK_ROTATION});
	ClassDB::bind_method(D_METHOD("_warn_body_properties", "m", "index", "which", "body"), &K::_warn_body_properties);
}

String SCSetBodyPropertiesAction::_summary() const {
	const String body = name_in_line(node_path);
	if (property == LOCK_ROTATION) {
		return vformat("%s %s's rotation", lock_rotation ? "Lock" : "Unlock", body);
	}
	return vformat("Set %s's %s to %s%s", body, choice_in_words(get_class_static(), "Property", property),
			number(value), property == MASS ? " kg" : "");
}

void SCSetBodyPropertiesAction::_warn_body_properties(SCMachineBase *m, int index, int which, Node *body) {
	if (which != NO_BODY && !body) {
		return;
	}
	String problem;
	switch (which) {
		case NO_BODY: problem = "there is no body here. Pick a RigidBody2D or RigidBody3D under Node."; break;
		case NO_MATERIAL:
		case NO_RIGID_BODY:
			problem = vformat("%s is not a %s, so it has no %s to change. Pick one that is under Node.",
					body->get_name(), which == NO_MATERIAL ? "RigidBody or a StaticBody" : "RigidBody2D or RigidBody3D",
					choice_in_words(get_class_static(), "Property", property));
			break;
		case NO_WEIGHT:
			problem = vformat("a mass of %s is not a weight Godot can use, so %s keeps the one it has. Set Value above "
							  "0.",
					number(value), body->get_name());
			break;
		default: return;
	}
	complain(m, index, "%s", problem);
}
