// The data kinds that work on directions and places; see the header.
#include "kinds/data/vectors.h"

#include <godot_cpp/core/math.hpp>

/// Where a value comes from: the node, else the variable, else what is typed in.
static String source_words(const NodePath &p_node, const StringName &p_variable, const Variant &p_typed_in) {
	if (!p_node.is_empty()) {
		return name_in_line(p_node);
	}
	return p_variable.is_empty() ? said(p_typed_in) : String(p_variable);
}

static String not_a_vector_words(const StringName &p_variable, const Variant &p_held, const char *p_where_to_pick) {
	return vformat("%s holds %s, not a Vector, so it was left as it was. Pick a Vector2 or Vector3 variable %s.",
			p_variable, kind_in_words(p_held), p_where_to_pick);
}

// ---- Vector ----

void SCVectorAction::_bind_methods() {
	using K = SCVectorAction;
	about<K>("Sums with directions and places. Add two together, take one from another, make one longer or shorter, "
			 "cut it down to a length of one, or measure the distance or the angle between two of them. Points and "
			 "directions are Vector2 in a 2D game and Vector3 in a 3D one. This action takes either. If one side is a "
			 "Vector2 it works flat, otherwise in three dimensions, so the same action suits both. A variable whose "
			 "node is gone counts as the place 0, 0, unless a Check above this, with a Node condition, leads on "
			 "before.");
	setting<&K::operation>(
			choices<K::Operation>({{"ADD", "Add"}, {"SUBTRACT", "Subtract"}, {"SCALE", "Scale"},
					{"NORMALIZED", "Normalized"}, {"LENGTH", "Length"}, {"DISTANCE_TO", "Distance To"},
					{"ANGLE_TO", "Angle To"}, {"DIRECTION_TO", "Direction To"}, {"MULTIPLY", "Multiply"},
					{"DIVIDE", "Divide"}, {"MIN", "Min"}, {"MAX", "Max"}, {"DOT", "Dot"}, {"CROSS", "Cross"},
					{"LERP", "Lerp"}, {"MOVE_TOWARD", "Move Toward"}, {"LIMIT_LENGTH", "Limit Length"},
					{"PROJECT", "Project"}, {"REFLECT", "Reflect"}, {"NEGATE", "Negate"}, {"ROTATED", "Rotated"},
					{"SIGNED_ANGLE_TO", "Signed Angle To"}}),
			"What to work out.");
	setting<&K::first>(anything(Variant::VECTOR3),
			"The value on the left. Type two numbers for a flat game or three for a 3D one, or name a variable below.");
	setting<&K::first_variable>("Read the left-hand value from this variable instead.");
	setting<&K::second>(anything(Variant::VECTOR3),
			"The value on the right. Not used by the operations on one value only, which are Scale, Normalized, "
			"Length, Negate, Limit Length and Rotated.")
			.shown_if(&K::takes_second);
	setting<&K::second_variable>("Read the right-hand value from this variable instead.").shown_if(&K::takes_second);
	setting<&K::first_node>(
			"Take the left-hand value from where this node stands, so a sum can follow something as it moves.");
	setting<&K::second_node>("Take the right-hand value from where this node stands.").shown_if(&K::takes_second);
	setting<&K::amount>("How much. It is the number to multiply by for Scale, 0 to 1 for Lerp, the step for Move "
						"Toward, the longest for Limit Length, and degrees for Rotated.")
			.shown_for<&K::operation>(WITH_AMOUNT);
	setting<&K::amount_variable>("Read the amount from this variable instead.").shown_for<&K::operation>(WITH_AMOUNT);
	setting<&K::store_in>("The variable the answer goes into.");
	setting<&K::per_second>("On Every Frame, count in seconds, not frames, and the rate is the same on any computer. "
							"Move Toward steps Amount each second, Rotated turns Amount degrees each second, and Lerp "
							"closes that share of the gap each second.")
			.shown_if([](const K &k) { return is_among(PER_SECOND, k.operation) && k.repeats(); });

	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
	ClassDB::bind_method(D_METHOD("_warn_no_node", "m", "index", "setting"), &K::_warn_no_node);
	ClassDB::bind_method(D_METHOD("_warn_no_place", "m", "index", "node", "setting"), &K::_warn_no_place);
	ClassDB::bind_static_method("SCVectorAction", D_METHOD("one_value"), &K::one_value);
	ClassDB::bind_static_method("SCVectorAction", D_METHOD("with_amount"), &K::with_amount);
	ClassDB::bind_static_method("SCVectorAction", D_METHOD("per_second_operations"), &K::per_second_operations);
}

String SCVectorAction::_summary() const {
	const String a = source_words(first_node, first_variable, first);
	const String b = source_words(second_node, second_variable, second);
	const String much = amount_variable.is_empty() ? number(amount) : String(amount_variable);
	const bool counts_seconds = per_second && repeats();
	const String rate = counts_seconds ? " per second" : "";
	switch (operation) {
		case ADD: return vformat("%s = %s + %s", store_in, a, b);
		case SUBTRACT: return vformat("%s = %s - %s", store_in, a, b);
		case SCALE: return vformat("%s = %s x %s", store_in, a, much);
		case NORMALIZED: return vformat("%s = the direction of %s", store_in, a);
		case LENGTH: return vformat("%s = how long %s is", store_in, a);
		case DISTANCE_TO: return vformat("%s = the distance from %s to %s", store_in, a, b);
		case ANGLE_TO: return vformat("%s = the angle between %s and %s", store_in, a, b);
		case MULTIPLY: return vformat("%s = %s x %s, part by part", store_in, a, b);
		case DIVIDE: return vformat("%s = %s / %s, part by part", store_in, a, b);
		case MIN: return vformat("%s = the smaller parts of %s and %s", store_in, a, b);
		case MAX: return vformat("%s = the larger parts of %s and %s", store_in, a, b);
		case DOT: return vformat("%s = how much %s and %s point the same way", store_in, a, b);
		case CROSS: return vformat("%s = %s crossed with %s", store_in, a, b);
		case LERP: return vformat("%s = %s of the way from %s to %s%s", store_in, much, a, b, rate);
		case MOVE_TOWARD: return vformat("%s = %s moved %s toward %s%s", store_in, a, much, b, rate);
		case LIMIT_LENGTH: return vformat("%s = %s, no longer than %s", store_in, a, much);
		case PROJECT: return vformat("%s = the part of %s along %s", store_in, a, b);
		case REFLECT: return vformat("%s = %s bounced off %s", store_in, a, b);
		case NEGATE: return vformat("%s = %s pointing the other way", store_in, a);
		case ROTATED:
			return vformat("%s = %s turned %s degrees%s", store_in, a, much, counts_seconds ? " a second" : "");
		case SIGNED_ANGLE_TO: return vformat("%s = the turn from %s to %s", store_in, a, b);
		default: return vformat("%s = the direction from %s to %s", store_in, a, b);
	}
}

void SCVectorAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, "there is nowhere to put the answer, so it was lost. Pick a variable under Store In.");
}

void SCVectorAction::_warn_no_node(SCMachineBase *m, int index, const String &setting) {
	complain(m, index,
			"%s points at nothing, so %s was left as it was. Pick the node, or empty %s to use the value typed in.",
			setting, store_in, setting);
}

void SCVectorAction::_warn_no_place(SCMachineBase *m, int index, Node *node, const String &setting) {
	complain(m, index, "%s was left as it was. %s.", store_in, no_place_words(node, setting));
}

// ---- Get Vector Components ----

void SCGetVectorComponentsAction::_bind_methods() {
	using K = SCGetVectorComponentsAction;
	about<K>("Take a Vector apart into Numbers. Its X, its Y and, in a 3D game, its Z each go into a separate float "
			 "variable. Find how high the player is, how far across the mouse is, or how fast something falls. Each is "
			 "one part of a place, a direction or a speed, ready for Math, a Check or a label. Set Vector Components "
			 "puts them back.");
	setting<&K::vector>(anything(Variant::VECTOR3),
			"The Vector to take apart, with two numbers in a 2D game and three in a 3D one. Use Var to take apart a "
			"variable.");
	setting<&K::from_node>("Take apart where this node stands instead. Empty uses Vector.");
	setting<&K::store_x_in>("The float variable its X (across) goes into. Empty keeps nothing.");
	setting<&K::store_y_in>("The float variable its Y goes into. Y is up in 3D and down in 2D. Empty keeps nothing.");
	setting<&K::store_z_in>(
			"The float variable its Z (toward the camera) goes into, in a 3D game. Empty keeps nothing.")
			.shown_if([](const K &k) { return !shown_on_2d(&k); });

	ClassDB::bind_method(D_METHOD("_warn_no_node", "m", "index"), &K::_warn_no_node);
	ClassDB::bind_method(D_METHOD("_warn_no_place", "m", "index", "node"), &K::_warn_no_place);
}

String SCGetVectorComponentsAction::_summary() const {
	const String thing = source_words(from_node, StringName(), vector);
	const std::pair<StringName, const char *> stores[] = {{store_x_in, "X"}, {store_y_in, "Y"}, {store_z_in, "Z"}};
	PackedStringArray parts;
	for (const auto &[variable, part] : stores) {
		if (!variable.is_empty()) {
			parts.push_back(vformat("%s = its %s", variable, part));
		}
	}
	return parts.is_empty() ? vformat("Take %s apart %s", thing, not_picked())
							: vformat("Take %s apart: %s", thing, String(", ").join(parts));
}

PackedStringArray SCGetVectorComponentsAction::_variables_written() const {
	return filled_in({store_x_in, store_y_in, store_z_in});
}

void SCGetVectorComponentsAction::_warn_no_node(SCMachineBase *m, int index) {
	complain(m, index, "From Node points at nothing, so there is no place to take apart.");
}

void SCGetVectorComponentsAction::_warn_no_place(SCMachineBase *m, int index, Node *node) {
	complain(m, index, "%s.", no_place_words(node, "From Node"));
}

// ---- Set Vector Components ----

void SCSetVectorComponentsAction::_bind_methods() {
	using K = SCSetVectorComponentsAction;
	about<K>("Change one part of a Vector variable and leave the rest as they are. Set a place's height and keep where "
			 "it is across, aim a direction straight ahead, or build a Vector from Numbers, each part typed in or read "
			 "from a Number variable with Var. Get Vector Components takes them out.");
	BIND_CONSTANT(X);
	BIND_CONSTANT(Y);
	BIND_CONSTANT(Z);
	setting<&K::variable_name>("The Vector variable to change. A name no variable has yet is made, as a Vector 2D in a "
							   "2D game and a Vector 3D in a 3D one.");
	setting<&K::parts>(
			hinted(PROPERTY_HINT_FLAGS, "X,Y,Z"), "Which parts to change. The parts not ticked keep what they hold.");
	setting<&K::x>("The number X becomes, going across.").shown_if([](const K &k) { return k.parts & X; });
	setting<&K::y>("The number Y becomes, which is up in 3D and down in 2D.").shown_if([](const K &k) {
		return k.parts & Y;
	});
	setting<&K::z>("The number Z becomes, in a 3D game, going toward the camera.").shown_if(&K::sets_z);

	ClassDB::bind_method(D_METHOD("_warn_nothing_picked", "m", "index"), &K::_warn_nothing_picked);
	ClassDB::bind_method(D_METHOD("_warn_not_a_vector", "m", "index", "now"), &K::_warn_not_a_vector);
}

String SCSetVectorComponentsAction::_summary() const {
	PackedStringArray changes;
	if (parts & X) {
		changes.push_back(vformat("X = %s", number(x)));
	}
	if (parts & Y) {
		changes.push_back(vformat("Y = %s", number(y)));
	}
	if (sets_z()) {
		changes.push_back(vformat("Z = %s", number(z)));
	}
	const String name = name_or_pick_one(variable_name);
	return changes.is_empty() ? vformat("Leave %s as it is", name)
							  : vformat("%s: %s", name, String(", ").join(changes));
}

PackedStringArray SCSetVectorComponentsAction::_variables_written() const { return filled_in({variable_name}); }

void SCSetVectorComponentsAction::_warn_nothing_picked(SCMachineBase *m, int index) {
	complain(m, index, "no variable is picked, so nothing was changed. Pick a Vector variable under Variable Name.");
}

void SCSetVectorComponentsAction::_warn_not_a_vector(SCMachineBase *m, int index, const Variant &now) {
	complain(m, index, "%s", not_a_vector_words(variable_name, now, "under Variable Name"));
}

// ---- Random Vector ----

void SCRandomVectorAction::_bind_methods() {
	using K = SCRandomVectorAction;
	about<K>("Put a random direction, or a random place, into a Vector variable. It can give which way a wandering "
			 "animal sets off, where a coin lands when it spills from a chest, where the next enemy appears, a spark "
			 "flying off in any direction, or a random push. Instantiate, Move To, Apply Force or Set Velocity then "
			 "use it, read with Var. In a 2D game it is a Vector2, in a 3D one a Vector3, whichever the machine's "
			 "object is. A variable already holding one keeps its kind.");
	setting<&K::shape>(
			choices<K::Shape>({{"DIRECTION", "Direction"}, {"IN_BOX", "In Box"}, {"IN_CIRCLE", "In Circle"}}),
			"Direction for a way to go, In Box or In Circle for a place around Center.");
	setting<&K::length>(distance(),
			"How long the direction is. Use 1 for a direction on its own, or a speed, for a random push or a random "
			"velocity.")
			.shown_for<&K::shape>({DIRECTION});
	setting<&K::center>(
			anything(Variant::VECTOR3), "The middle of the box or the circle. Use Var to read it from a variable.")
			.shown_for<&K::shape>({IN_BOX, IN_CIRCLE});
	setting<&K::center_node>(
			"Around this node, such as the enemy itself or a spawn point. It wins over Center, and empty uses Center.")
			.shown_for<&K::shape>({IN_BOX, IN_CIRCLE});
	setting<&K::size>(anything(Variant::VECTOR3),
			"How big the box is, from side to side. Every part of the place is up to half of it either way from "
			"Center. A Size of 0 up and down keeps a 3D place on the ground.")
			.shown_for<&K::shape>({IN_BOX});
	setting<&K::radius>(distance(), "How far from Center the place can be, at most.").shown_for<&K::shape>({IN_CIRCLE});
	setting<&K::on_ground>("In a 3D game, keep it across the ground, with no height, for a way to walk or a spot to "
						   "stand on. Off, it can point up and down too, and a place is anywhere in a ball.")
			.shown_if([](const K &k) { return k.shape != IN_BOX && !shown_on_2d(&k); });
	setting<&K::store_in>("The Vector variable it goes into.");

	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
	ClassDB::bind_method(D_METHOD("_warn_not_a_vector", "m", "index", "now"), &K::_warn_not_a_vector);
	ClassDB::bind_method(D_METHOD("_warn_no_center", "m", "index"), &K::_warn_no_center);
	ClassDB::bind_method(D_METHOD("_warn_center_no_place", "m", "index", "around"), &K::_warn_center_no_place);
	ClassDB::bind_method(D_METHOD("random_in_2d", "middle"), &K::random_in_2d);
	ClassDB::bind_method(D_METHOD("random_in_3d", "middle"), &K::random_in_3d);
}

String SCRandomVectorAction::_summary() const {
	const String middle = source_words(center_node, StringName(), center);
	switch (shape) {
		case IN_BOX: return vformat("%s = a random place in a box %s across, around %s", store_in, said(size), middle);
		case IN_CIRCLE: return vformat("%s = a random place within %s of %s", store_in, number(radius), middle);
		default: {
			const String how_long = Math::is_equal_approx(length, 1.0) ? "" : vformat(", %s long", number(length));
			return vformat("%s = a random direction%s", store_in, how_long);
		}
	}
}

void SCRandomVectorAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, "no variable is picked to put it in, so it was lost. Pick a Vector variable beside Store In.");
}

void SCRandomVectorAction::_warn_not_a_vector(SCMachineBase *m, int index, const Variant &now) {
	complain(m, index, "%s", not_a_vector_words(store_in, now, "beside Store In"));
}

void SCRandomVectorAction::_warn_no_center(SCMachineBase *m, int index) {
	complain(m, index,
			"Center Node points at nothing, so %s was left as it was. Pick the node to put it around, or empty Center "
			"Node to use Center.",
			store_in);
}

void SCRandomVectorAction::_warn_center_no_place(SCMachineBase *m, int index, Node *around) {
	complain(m, index, "%s was left as it was. %s.", store_in, no_place_words(around, "Center Node"));
}

Vector2 SCRandomVectorAction::random_in_2d(const Variant &middle) {
	return sc_native_helper(SC_NAME("random_vector_in_2d"), Array::make(this, middle));
}

Vector3 SCRandomVectorAction::random_in_3d(const Variant &middle) {
	return sc_native_helper(SC_NAME("random_vector_in_3d"), Array::make(this, middle));
}
