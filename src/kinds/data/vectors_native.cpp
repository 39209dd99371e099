// What the vector actions do while a machine runs: sums with directions and places, their parts, and random ones.
//
// Everything is written once for Vector2 and Vector3. What a value or a variable holds decides which of them it is.
#include "kinds/action_shapes.h"
#include "kinds/data/vectors.h"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// ---- Shared questions ----

template <typename V>
constexpr int AXES = sizeof(V) / sizeof(real_t);

template <typename V>
V as_vector(const Variant &p_value) {
	if constexpr (AXES<V> == 2) {
		return to_vector2(p_value);
	} else {
		return to_vector3(p_value);
	}
}

bool is_flat(const Variant &p_value) {
	return p_value.get_type() == Variant::VECTOR2 || p_value.get_type() == Variant::VECTOR2I;
}

/// Whether a variable wants a flat vector: one like the vector that it holds, and while it holds nothing, one that suits
/// the node. Nothing, after a word about it, when it holds anything else.
std::optional<bool> wants_flat(
		SCMachineBase *machine, Object *action, int index, const Variant &held, const Node *suited_to) {
	if (is_null_or_freed(held)) {
		return is_2d_node(suited_to);
	}
	if (!is_vector(held)) {
		action->call(SC_NAME("_warn_not_a_vector"), machine, index, held);
		return std::nullopt;
	}
	return is_flat(held);
}

/// The settings that one value can come from.
struct Source {
	NodePath node;
	Variant typed_in;
	StringName variable = StringName();
};
/// Where the node stands, or the variable's value, or the one typed in. Nothing when the picked node is missing or has
/// no place; the action then says so in the method of that name, which also gets what else is given here.
template <typename... More>
std::optional<Variant> value_of(SCMachineBase *machine, Object *action, int index, const Source &source,
		const StringName &no_node, const StringName &no_place, const More &...more) {
	if (source.node.is_empty()) {
		const Variant value = value_or_variable(machine, source.typed_in, source.variable);
		const Node *held = live_node(value);
		return held ? node_position(held) : value;
	}
	Node *node = machine_node_at(machine, source.node);
	if (has_place(node)) {
		return node_position(node);
	}
	if (node) {
		action->call(no_place, machine, index, node, more...);
	} else {
		action->call(no_node, machine, index, more...);
	}
	return std::nullopt;
}

// ---- Vector ----

struct Vector_ final : SCRepeatingAction {
	using K = SCVectorAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		const int64_t operation = SC_SETTING(action, operation);
		const auto side = [&](const Source &source, const char *setting) {
			return value_of(
					machine, action, index, source, SC_NAME("_warn_no_node"), SC_NAME("_warn_no_place"), setting);
		};
		const std::optional<Variant> first =
				side({SC_SETTING(action, first_node), SC_SETTING(action, first), SC_SETTING(action, first_variable)},
						"First Node");
		const std::optional<Variant> second = K::is_among(K::ONE_VALUE, operation)
				? first
				: side({SC_SETTING(action, second_node), SC_SETTING(action, second),
							   SC_SETTING(action, second_variable)},
						  "Second Node");
		if (!first || !second) {
			return;
		}
		const double amount = K::is_among(K::WITH_AMOUNT, operation)
				? number_or_variable(machine, SC_SETTING(action, amount), SC_SETTING(action, amount_variable))
				: 0;
		store(machine, store_in,
				is_flat(*first) || is_flat(*second)
						? answer(operation, to_vector2(*first), to_vector2(*second), amount, scale)
						: answer(operation, to_vector3(*first), to_vector3(*second), amount, scale));
	}

	bool works_per_second(Object *action) const override {
		return (bool)SC_SETTING(action, per_second) && K::is_among(K::PER_SECOND, SC_SETTING(action, operation));
	}

private:
	/// Numbers come out as the engine's own vectors have them: in single precision, angles in degrees.
	template <typename V>
	static Variant answer(int64_t operation, const V &a, const V &b, double amount, double scale) {
		using enum SCVectorAction::Operation;
		switch (operation) {
			case ADD: return a + b;
			case SUBTRACT: return a - b;
			case SCALE: return a * (real_t)amount;
			case NORMALIZED: return direction(a);
			case LENGTH: return a.length();
			case DISTANCE_TO: return a.distance_to(b);
			case ANGLE_TO: return Math::rad_to_deg(Math::abs(a.angle_to(b)));
			case DIRECTION_TO: return direction(b - a);
			case MULTIPLY: return a * b;
			case DIVIDE: return quotient(a, b);
			case MIN: return a.min(b);
			case MAX: return a.max(b);
			case DOT: return a.dot(b);
			case CROSS: return a.cross(b);
			case LERP: return a.lerp(b, (real_t)share_of_gap(amount, scale));
			case MOVE_TOWARD: return a.move_toward(b, (real_t)(std::abs(amount) * scale));
			case LIMIT_LENGTH: return a.limit_length((real_t)std::max(amount, 0.0));
			case PROJECT: return b.is_zero_approx() ? V() : a.project(b);
			case REFLECT: return b.is_zero_approx() ? a : bounced(a, direction(b));
			case NEGATE: return -a;
			case ROTATED: return turned(a, (real_t)Math::deg_to_rad(amount * scale));
			case SIGNED_ANGLE_TO: return Math::rad_to_deg(turn_between(a, b));
			default: return a;
		}
	}

	template <typename V>
	static V direction(const V &v) {
		return v.is_finite() ? v.normalized() : V();
	}

	template <typename V>
	static V quotient(const V &a, const V &b) {
		V parts;
		for (int axis = 0; axis < AXES<V>; axis++) {
			parts[axis] = Math::is_zero_approx(b[axis]) ? 0 : a[axis] / b[axis];
		}
		return parts;
	}

	template <typename V>
	static V bounced(const V &v, const V &normal) {
		return v - normal * (2 * v.dot(normal));
	}

	// In space, turns are about the way up.
	static Vector2 turned(const Vector2 &v, real_t angle) { return v.rotated(angle); }
	static Vector3 turned(const Vector3 &v, real_t angle) { return v.rotated(Vector3(0, 1, 0), angle); }
	static real_t turn_between(const Vector2 &a, const Vector2 &b) { return a.angle_to(b); }
	static real_t turn_between(const Vector3 &a, const Vector3 &b) {
		return Vector3(a.x, 0, a.z).signed_angle_to(Vector3(b.x, 0, b.z), Vector3(0, 1, 0));
	}
};

// ---- Get Vector Components ----

struct GetVectorParts final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const std::optional<Variant> value =
				value_of(machine, action, index, {SC_SETTING(action, from_node), SC_SETTING(action, vector)},
						SC_NAME("_warn_no_node"), SC_NAME("_warn_no_place"));
		if (!value) {
			return;
		}
		const Vector3 vector = to_vector3(*value);
		const StringName stores[] = {
				SC_SETTING(action, store_x_in), SC_SETTING(action, store_y_in), SC_SETTING(action, store_z_in)};
		for (int axis = 0; axis < AXES<Vector3>; axis++) {
			store(machine, stores[axis], vector[axis]);
		}
	}
};

// ---- Set Vector Components ----

struct SetVectorComponents final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName name = SC_SETTING(action, variable_name);
		if (name.is_empty()) {
			action->call(SC_NAME("_warn_nothing_picked"), machine, index);
			return;
		}
		const Variant held = machine->get_value(name, Variant());
		if (const std::optional<bool> flat = wants_flat(machine, action, index, held, machine->get_parent())) {
			machine->set_value(name, *flat ? changed(action, to_vector2(held)) : changed(action, to_vector3(held)));
		}
	}

private:
	template <typename V>
	static Variant changed(Object *action, V vector) {
		const int64_t parts = SC_SETTING(action, parts);
		const double numbers[] = {SC_SETTING(action, x), SC_SETTING(action, y), SC_SETTING(action, z)};
		for (int axis = 0; axis < AXES<V>; axis++) {
			if (parts & (SCSetVectorComponentsAction::X << axis)) {
				vector[axis] = (real_t)numbers[axis];
			}
		}
		return vector;
	}
};

// ---- Random Vector ----
//
// Numbers are drawn in a fixed order, so that a seed brings the same vectors back.

/// On the rim of a circle, or anywhere within it.
Vector2 random_in_circle(double p_radius, bool p_within) {
	const double angle = UtilityFunctions::randf() * FULL_TURN;
	const double reach = p_within ? p_radius * std::sqrt(UtilityFunctions::randf()) : p_radius;
	return Vector2((real_t)(reach * std::cos(angle)), (real_t)(reach * std::sin(angle)));
}

/// On the skin of a ball, or anywhere within it.
Vector3 random_in_ball(double p_radius, bool p_within) {
	const double height = UtilityFunctions::randf_range(-1, 1);
	const double angle = UtilityFunctions::randf() * FULL_TURN;
	const double reach = p_within ? p_radius * std::cbrt(UtilityFunctions::randf()) : p_radius;
	const double across = reach * std::sqrt(1 - height * height);
	return Vector3((real_t)(across * std::cos(angle)), (real_t)(reach * height), (real_t)(across * std::sin(angle)));
}

template <typename V>
V random_in_box(const V &p_size) {
	V place;
	for (int axis = 0; axis < AXES<V>; axis++) {
		const double half = std::abs(p_size[axis]) / 2.0;
		place[axis] = (real_t)UtilityFunctions::randf_range(-half, half);
	}
	return place;
}

/// By the action's settings, around a middle that a direction has no use for.
template <typename V>
V random_vector(Object *p_action, const Variant &p_middle) {
	const int64_t shape = SC_SETTING(p_action, shape);
	if (shape == SCRandomVectorAction::IN_BOX) {
		return as_vector<V>(p_middle) + random_in_box(as_vector<V>(SC_SETTING(p_action, size)));
	}
	const bool is_place = shape == SCRandomVectorAction::IN_CIRCLE;
	const double reach =
			is_place ? std::abs((double)SC_SETTING(p_action, radius)) : (double)SC_SETTING(p_action, length);
	const V middle = is_place ? as_vector<V>(p_middle) : V();
	if constexpr (AXES<V> == 2) {
		return middle + random_in_circle(reach, is_place);
	} else if ((bool)SC_SETTING(p_action, on_ground)) {
		const Vector2 flat = random_in_circle(reach, is_place);
		return middle + Vector3(flat.x, 0, flat.y);
	} else {
		return middle + random_in_ball(reach, is_place);
	}
}

struct RandomVector final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		store(machine, action, index);
		machine->finish(index);
	}

private:
	static void store(SCMachineBase *machine, Object *action, int index) {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		const Node *target = machine_target(machine);
		const std::optional<bool> flat = wants_flat(machine, action, index, machine->get_value(store_in, Variant()),
				target ? target : machine->get_parent());
		if (!flat) {
			return;
		}
		const bool has_middle = (int64_t)SC_SETTING(action, shape) != SCRandomVectorAction::DIRECTION;
		const NodePath center_node = has_middle ? (NodePath)SC_SETTING(action, center_node) : NodePath();
		const std::optional<Variant> middle =
				value_of(machine, action, index, {center_node, SC_SETTING(action, center)}, SC_NAME("_warn_no_center"),
						SC_NAME("_warn_center_no_place"));
		if (!middle) {
			return;
		}
		machine->set_value(store_in,
				*flat ? Variant(random_vector<Vector2>(action, *middle))
					  : Variant(random_vector<Vector3>(action, *middle)));
	}
};

/// Arguments: the action and a middle.
template <typename V>
Variant random_vector_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, V());
	Object *action = live_object(p_arguments[0]);
	ERR_FAIL_NULL_V(action, V());
	return random_vector<V>(action, p_arguments[1]);
}

} // namespace

SC_NATIVES(data_vectors) {
	register_native_action<Vector_>("vector");
	register_native_action<GetVectorParts>("get_vector_parts");
	register_native_action<SetVectorComponents>("set_vector_components");
	register_native_action<RandomVector>("random_vector");
	register_native_helper("random_vector_in_2d", &random_vector_helper<Vector2>);
	register_native_helper("random_vector_in_3d", &random_vector_helper<Vector3>);
}
