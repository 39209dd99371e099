// The Set Joint kind; see the header.
#include "kinds/physics/set_joint.h"

#include <godot_cpp/classes/joint2d.hpp>

void SCSetJointAction::_bind_methods() {
	using K = SCSetJointAction;
	about<K>(
			"Connect two bodies with a joint, let them go again, or change one of the joint's values while the game "
			"runs: a chain link snaps, a hinged door is torn off, a rope is grabbed and let go, a drawbridge's motor "
			"starts turning, a spring grows stiffer. The joint is a node already in the scene, such as a PinJoint2D or "
			"a HingeJoint3D, and it holds the bodies together where it stands.");
	setting<&K::joint_path>(
			"The joint. Leave empty for Self when Self is a joint, or else for the first joint under Self, whatever it "
			"is called.");
	setting<&K::change>(
			choices<K::Change>({{"CONNECT", "Connect"}, {"DISCONNECT", "Disconnect"}, {"SET_VALUE", "Set Value"}}),
			"Connect joins two bodies, Disconnect lets both go, and Set Value changes one of the joint's values.");
	setting<&K::node_a_path>(
			"The first body the joint holds. Empty keeps the one it holds now. With both bodies empty, Connect joins "
			"again the two it held before Disconnect.")
			.shown_for<&K::change>({CONNECT});
	setting<&K::node_b_path>(
			"The second body the joint holds, such as the player grabbing a rope. Empty keeps the one it holds now.")
			.shown_for<&K::change>({CONNECT});
	setting<&K::value>(
			choices<K::Value>({{"BIAS", "Bias"}, {"SOFTNESS", "Softness"}, {"LENGTH", "Length"},
					{"REST_LENGTH", "Rest Length"}, {"STIFFNESS", "Stiffness"}, {"DAMPING", "Damping"},
					{"ANGULAR_LIMIT_LOWER", "Angular Limit Lower"}, {"ANGULAR_LIMIT_UPPER", "Angular Limit Upper"},
					{"MOTOR_TARGET_VELOCITY", "Motor Target Velocity"},
					{"ANGULAR_LIMIT_ENABLED", "Angular Limit Enabled"}, {"MOTOR_ENABLED", "Motor Enabled"},
					{"DISABLE_COLLISION", "Disable Collision"}}),
			"Which value to change, by its name. Each kind of joint has some of them.")
			.shown_for<&K::change>({SET_VALUE});
	setting<&K::amount>(
			"What the value becomes, in degrees for the angular limits, degrees a second for the motor, or pixels for "
			"a 2D length.")
			.shown_if([](const K &k) { return k.change == SET_VALUE && !is_switch(k.value); });
	setting<&K::enabled>("Tick to turn it on, untick to turn it off.").shown_if([](const K &k) {
		return k.change == SET_VALUE && is_switch(k.value);
	});
	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("first_joint", "under"), &K::first_joint);
	ClassDB::bind_static_method(self, D_METHOD("property_on", "joint", "wanted"), &K::property_on);
	ClassDB::bind_static_method(self, D_METHOD("value_words", "wanted"), &K::value_words);
	ClassDB::bind_static_method(self, D_METHOD("in_degrees"), &K::in_degrees);
	ClassDB::bind_static_method(self, D_METHOD("true_or_false"), &K::true_or_false);
	ClassDB::bind_static_method(self, D_METHOD("turns_on"), &K::turns_on);
	ClassDB::bind_method(
			D_METHOD("_warn_set_joint", "m", "index", "which", "joint", "body", "side"), &K::_warn_set_joint);
}

Node *SCSetJointAction::first_joint(Node *under) {
	return live_node(sc_native_helper("set_joint_first_joint", Array::make(under)));
}
String SCSetJointAction::property_on(Node *joint, int wanted) {
	return sc_native_helper("set_joint_property_on", Array::make(joint, wanted));
}

// ---- The values ----

String SCSetJointAction::value_words(int wanted) { return choice_in_words(get_class_static(), "Value", wanted); }

TypedArray<int64_t> SCSetJointAction::values_that(bool (*is_wanted)(int value)) {
	TypedArray<int64_t> values;
	for (int value = BIAS; value <= DISABLE_COLLISION; value++) {
		if (is_wanted(value)) {
			values.push_back(value);
		}
	}
	return values;
}

Dictionary SCSetJointAction::turns_on() {
	Dictionary switches;
	for (const Variant &angle : Array(in_degrees())) {
		switches[angle] = (int)switch_of(angle);
	}
	return switches;
}

/// Tells which joints have the value.
static String joints_with(int value) {
	using K = SCSetJointAction;
	switch (value) {
		case K::BIAS: return "Bias is every 2D joint's, and a PinJoint3D's or HingeJoint3D's.";
		case K::SOFTNESS: return "Softness is a PinJoint2D's.";
		case K::LENGTH: return "Length is a DampedSpringJoint2D's or a GrooveJoint2D's.";
		case K::REST_LENGTH:
		case K::STIFFNESS: return vformat("%s is a DampedSpringJoint2D's.", K::value_words(value));
		case K::DAMPING: return "Damping is a DampedSpringJoint2D's or a PinJoint3D's.";
		case K::DISABLE_COLLISION: return "Every joint has it.";
		default: return vformat("%s is a PinJoint2D's or a HingeJoint3D's.", K::value_words(value));
	}
}

// ---- Words ----

String SCSetJointAction::_summary() const {
	const String joint = name_in_line(joint_path, "the joint");
	if (change == DISCONNECT) {
		return vformat("Disconnect %s", joint);
	}
	if (change == SET_VALUE) {
		if (is_switch(value)) {
			return vformat("%s %s on %s", enabled ? "Turn on" : "Turn off", value_words(value), joint);
		}
		const String unit = String::utf8(value == MOTOR_TARGET_VELOCITY ? "°/s" : is_angle(value) ? "°" : "");
		return vformat("Set %s's %s to %s%s", joint, value_words(value), number(amount), unit);
	}
	if (node_a_path.is_empty() && node_b_path.is_empty()) {
		return vformat("Connect %s again to what it held", joint);
	}
	return vformat("Connect %s to %s and %s", joint, name_in_line(node_a_path, "what it holds"),
			name_in_line(node_b_path, "what it holds"));
}

void SCSetJointAction::_warn_set_joint(SCMachineBase *m, int index, int which, Node *joint, Node *body, int side) {
	if ((which != NO_JOINT && !joint) || (which == SAME_BODY && !body)) {
		return;
	}
	String problem;
	switch (which) {
		case NO_JOINT:
			problem = "there is no joint here. Pick a PinJoint2D, DampedSpringJoint2D, HingeJoint3D or another joint "
					  "under Joint.";
			break;
		case NO_BODY:
			problem = vformat(
					"Node %s points at %s, and a %s can only hold a %s, such as a RigidBody or a StaticBody, so "
					"nothing was connected. Pick a body there.",
					side == 0 ? "A" : "B",
					body ? vformat("%s, which is not a body", body->get_name()) : String("nothing"), joint->get_class(),
					Object::cast_to<Joint2D>(joint) ? "PhysicsBody2D" : "PhysicsBody3D");
			break;
		case HELD_NOTHING:
			problem =
					vformat("neither Node A nor Node B is picked, and %s has held nothing yet, so there is nothing to "
							"connect. Pick the bodies the joint holds.",
							joint->get_name());
			break;
		case SAME_BODY:
			problem = vformat("Node A and Node B are both %s, and a joint holds two different bodies, so nothing was "
							  "connected.",
					body->get_name());
			break;
		case ONLY_ONE_BODY:
			problem = vformat("%s holds only one body, and a 2D joint holds nothing until it has two. Pick the other "
							  "under Node %s.",
					joint->get_name(), NodePath(joint->get(SC_NAME("node_a"))).is_empty() ? "A" : "B");
			break;
		case NO_SUCH_VALUE:
			problem = vformat("a %s has no %s, so nothing was changed. %s", joint->get_class(), value_words(value),
					joints_with(value));
			break;
		default: return;
	}
	complain(m, index, "%s", problem);
}
