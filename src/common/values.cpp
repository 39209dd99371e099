// How every compiled action and condition reads values; see the header.
#include "common/values.h"

#include "common/loops.h"
#include "common/nodes.h"
#include "common/warnings.h"
#include "common/words.h"
#include "sc_machine_base.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>

double as_number(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::BOOL:
		case Variant::INT:
		case Variant::FLOAT: return (double)p_value;
		case Variant::STRING:
		case Variant::STRING_NAME: return String(p_value).to_float();
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return Vector2(p_value).length();
		case Variant::VECTOR3:
		case Variant::VECTOR3I: return Vector3(p_value).length();
		default: return 0;
	}
}

String unsigned_nothing(const String &p_number) {
	const bool is_nothing = p_number.replace("0", "").replace(".", "") == "-";
	return is_nothing ? p_number.trim_prefix("-") : p_number;
}

String format_number(double p_number) {
	// The first count of decimals that shows something of the number.
	const double size = std::abs(p_number);
	int decimals = 2;
	if (size >= 0.00001) {
		decimals = size >= 0.01 ? 2 : size >= 0.001 ? 3 : size >= 0.0001 ? 4 : 5;
	}
	const String text = String::num(p_number, decimals);
	return unsigned_nothing(text.contains(".") ? text.rstrip("0").trim_suffix(".") : text);
}

int64_t whole_number(double p_number) {
	// 2^63 itself doesn't fit, and every float below it does.
	constexpr double limit = 9223372036854775808.0;
	if (p_number != p_number) {
		return 0;
	}
	if (p_number >= limit) {
		return INT64_MAX;
	}
	return p_number <= -limit ? INT64_MIN : (int64_t)p_number;
}

int64_t nearest_whole(double p_number) { return whole_number(std::round(p_number)); }

Variant int_if_whole(double p_number) {
	const int64_t whole = nearest_whole(p_number);
	return Math::is_zero_approx(p_number - (double)whole) ? Variant(whole) : Variant(p_number);
}

static bool numbers_equal(const Variant &p_a, const Variant &p_b) {
	if (p_a.get_type() != Variant::FLOAT && p_b.get_type() != Variant::FLOAT) {
		return (int64_t)p_a == (int64_t)p_b;
	}
	const double a = p_a;
	const double b = p_b;
	if (a == std::floor(a) && b == std::floor(b)) {
		return a == b;
	}
	return std::abs(a - b) <= 0.000001;
}

bool values_equal_in_place(Variant &r_a, Variant &r_b) {
	for (Variant *each : {&r_a, &r_b}) {
		if (each->get_type() == Variant::OBJECT && !each->get_validated_object()) {
			*each = Variant();
		}
	}
	if (is_number_or_bool(r_a) && is_number_or_bool(r_b)) {
		return numbers_equal(r_a, r_b);
	}
	if (is_text(r_a) && is_text(r_b)) {
		return String(r_a) == String(r_b);
	}
	const Variant::Type a = r_a.get_type();
	const Variant::Type b = r_b.get_type();
	if (a == Variant::OBJECT || b == Variant::OBJECT) {
		return a == b && r_a.get_validated_object() == r_b.get_validated_object();
	}
	return a == b && r_a == r_b;
}

bool values_equal(const Variant &p_a, const Variant &p_b) {
	Variant a = p_a;
	Variant b = p_b;
	return values_equal_in_place(a, b);
}

bool is_truthy(const Variant &p_value) {
	if (p_value.get_type() == Variant::OBJECT) {
		return p_value.get_validated_object() != nullptr;
	}
	return p_value.booleanize();
}

void warn_no_such_variable(SCMachineBase *p_machine, const StringName &p_variable) {
	warn_once_for(p_machine, vformat("no_variable:%s", p_variable),
			vformat("%s reads the variable %s, which it does not have, so the value typed in beside that setting is "
					"used instead. %s, or pick a variable it has.",
					name_of(p_machine), p_variable, how_to_declare(p_variable)));
}

double number_from_variable(SCMachineBase *p_machine, double p_fallback, const StringName &p_variable) {
	const Variant value = p_machine->get_value(p_variable, Variant());
	if (value.get_type() == Variant::NIL && !p_machine->has_value(p_variable)) {
		warn_no_such_variable(p_machine, p_variable);
		return p_fallback;
	}
	const double number = as_number(value);
	// 0 / 0 in a formula.
	return std::isnan(number) ? 0 : number;
}

double number_or_variable(SCMachineBase *p_machine, double p_typed_in, const StringName &p_variable) {
	return p_variable.is_empty() ? p_typed_in : number_from_variable(p_machine, p_typed_in, p_variable);
}

Variant value_or_variable(SCMachineBase *p_machine, const Variant &p_typed_in, const StringName &p_variable) {
	if (p_variable.is_empty()) {
		return own_copy(p_typed_in);
	}
	if (p_machine->has_value(p_variable)) {
		return p_machine->get_value(p_variable, Variant());
	}
	warn_no_such_variable(p_machine, p_variable);
	return own_copy(p_typed_in);
}

Variant own_copy(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::ARRAY: return Array(p_value).duplicate(true);
		case Variant::DICTIONARY: return Dictionary(p_value).duplicate(true);
		default: return p_value;
	}
}

/// Whether it is such a value or holds one, at any depth. So does a list that goes round in a circle.
template <typename IsSuch>
static bool holds(const Variant &p_value, const IsSuch &p_is_such, int p_depth = 0) {
	constexpr int DEEPEST = 100;
	const auto one_does = [&](const Array &list) {
		return std::any_of(
				begin(list), end(list), [&](const Variant &each) { return holds(each, p_is_such, p_depth + 1); });
	};
	switch (p_value.get_type()) {
		case Variant::ARRAY: return p_depth >= DEEPEST || one_does(p_value);
		case Variant::DICTIONARY: {
			const Dictionary table = p_value;
			return p_depth >= DEEPEST || one_does(table.values()) || one_does(table.keys());
		}
		default: return p_is_such(p_value);
	}
}

bool holds_an_object(const Variant &p_value) {
	return holds(p_value, [](const Variant &each) {
		const Variant::Type type = each.get_type();
		return type == Variant::OBJECT || type == Variant::CALLABLE || type == Variant::SIGNAL || type == Variant::RID;
	});
}

bool holds_a_resource(const Variant &p_value) {
	return holds(p_value, [](const Variant &each) { return Object::cast_to<Resource>(live_object(each)) != nullptr; });
}

Variant number_for_variable(SCMachineBase *p_machine, const StringName &p_variable, double p_number) {
	if (p_machine->get_value(p_variable, Variant()).get_type() != Variant::INT) {
		return p_number;
	}
	const int64_t rounded = nearest_whole(p_number);
	if (Math::is_equal_approx(p_number, std::round(p_number))) {
		return rounded;
	}
	warn_once_for(p_machine, vformat("whole:%s", p_variable),
			vformat("%s on %s is an int, so %s was rounded to %d. Make it a float under Variables in its template to "
					"keep fractions.",
					p_variable, name_of(p_machine), format_number(p_number), rounded));
	return rounded;
}

Variant list_for_variable(SCMachineBase *p_machine, const StringName &p_variable, const Variant &p_value) {
	const bool is_packed = p_value.get_type() >= Variant::PACKED_BYTE_ARRAY;
	return is_packed && p_machine->get_value(p_variable).get_type() == Variant::ARRAY ? Variant(Array(p_value))
																					  : p_value;
}

Variant spread_number(Variant::Type p_wanted, const Variant &p_value) {
	if (p_value.get_type() != Variant::INT && p_value.get_type() != Variant::FLOAT) {
		return p_value;
	}
	const double number = p_value;
	const auto whole = [number] { return (int32_t)std::clamp<int64_t>(nearest_whole(number), INT32_MIN, INT32_MAX); };
	switch (p_wanted) {
		case Variant::VECTOR2: return Vector2(1, 1) * (real_t)number;
		case Variant::VECTOR2I: return Vector2i(1, 1) * whole();
		case Variant::VECTOR3: return Vector3(1, 1, 1) * (real_t)number;
		case Variant::VECTOR3I: return Vector3i(1, 1, 1) * whole();
		default: return p_value;
	}
}

Variant in_kind_of(const Variant &p_like, const Variant &p_value) {
	switch (p_like.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return is_vector(p_value) ? to_vector2(p_value) : Vector2(1, 1) * (real_t)as_number(p_value);
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return is_vector(p_value) ? to_vector3(p_value) : Vector3(1, 1, 1) * (real_t)as_number(p_value);
		case Variant::COLOR: {
			if (p_value.get_type() == Variant::COLOR) {
				return p_value;
			}
			const float grey = (float)as_number(p_value);
			return Color(grey, grey, grey, Color(p_like).a);
		}
		default: return as_number(p_value);
	}
}

double share_of_gap(double p_amount, double p_scale) {
	return Math::is_equal_approx(p_scale, 1.0) ? p_amount : 1 - std::pow(1 - std::clamp(p_amount, 0.0, 1.0), p_scale);
}
