// How every compiled action and condition reads values: what counts as a number, as true, as equal, and how a number
// is shown in a message. Designers see these rules, so there is one of each.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <cmath>
#include <numbers>

using namespace godot;

class SCMachineBase;

/// In radians.
inline constexpr double FULL_TURN = 2 * std::numbers::pi;

/// For a table that a function gives, to be kept where another one was: `table = as_new(function())`. The official binding
/// library never lets go of what a Dictionary held when a temporary one is assigned to it; this has it copied instead.
inline const Dictionary &as_new(const Dictionary &p_table) { return p_table; }

inline bool is_number(const Variant &p_value) {
	return p_value.get_type() == Variant::INT || p_value.get_type() == Variant::FLOAT;
}
inline bool is_number_or_bool(const Variant &p_value) {
	return p_value.get_type() == Variant::BOOL || is_number(p_value);
}
inline bool is_text(const Variant &p_value) {
	return p_value.get_type() == Variant::STRING || p_value.get_type() == Variant::STRING_NAME;
}
/// For what the engine hands over to a variable. Names are text to a game's maker: a list of them has to equal the same list that was
/// typed in.
inline Variant name_as_text(const Variant &p_value) {
	return p_value.get_type() == Variant::STRING_NAME ? Variant(String(p_value)) : p_value;
}

inline bool is_vector(const Variant &p_value) {
	const Variant::Type type = p_value.get_type();
	return type == Variant::VECTOR2 || type == Variant::VECTOR2I || type == Variant::VECTOR3 ||
			type == Variant::VECTOR3I;
}

/// Numbers and bools as they are, texts read as numbers, vectors by their length, anything else 0.
double as_number(const Variant &p_value);

/// For what a number that is none would spoil for good, such as a place or a speed.
inline double finite_or_zero(double p_number) { return std::isfinite(p_number) ? p_number : 0.0; }

/// The number as a designer reads it: two decimals, or up to five for a small one, and no trailing zeros.
String format_number(double p_number);
/// A number as text, without the minus before a nothing: 0.0 for -0.0.
String unsigned_nothing(const String &p_number);

/// The safe way from a float to a whole number: cut towards zero, kept in range, 0 for not-a-number.
int64_t whole_number(double p_number);
/// The same, rounded to the nearest, halves away from zero.
int64_t nearest_whole(double p_number);
/// An int for a number that is whole but for what calculating with fractions leaves over; any other stays a float.
Variant int_if_whole(double p_number);

/// Numbers compare as numbers, texts as texts, objects by identity; a freed object equals nothing at all (nil).
bool values_equal(const Variant &p_a, const Variant &p_b);
/// The same, for the caller's own copies: a freed object in them becomes nil.
bool values_equal_in_place(Variant &r_a, Variant &r_b);

/// Nil and freed objects are false, live objects true, anything else as the engine has it.
bool is_truthy(const Variant &p_value);

/// Says once that the machine lacks the variable.
void warn_no_such_variable(SCMachineBase *p_machine, const StringName &p_variable);
/// The number that the variable holds; a variable that the machine lacks warns once and gives the fallback.
double number_from_variable(SCMachineBase *p_machine, double p_fallback, const StringName &p_variable);
/// The value typed in beside a setting, or the variable's number when one is named.
double number_or_variable(SCMachineBase *p_machine, double p_typed_in, const StringName &p_variable);
/// A list or table that was typed in belongs to the design, which no game may change, so this gives a copy of it.
Variant value_or_variable(SCMachineBase *p_machine, const Variant &p_typed_in, const StringName &p_variable);

/// A list or table of its own with all that lies in it, so that whoever gets it can't change the first one. Any other
/// value is the value itself.
Variant own_copy(const Variant &p_value);

/// Whether it is an object or holds one, so that no file can keep it. So does a list that holds itself, or nearly so deep a one.
bool holds_an_object(const Variant &p_value);
/// An item, a Data record, a picture.
bool holds_a_resource(const Variant &p_value);

/// What to store when an action worked out a number: a variable that holds whole numbers gets it rounded, and a
/// designer is told once when that lost a fraction.
Variant number_for_variable(SCMachineBase *p_machine, const StringName &p_variable, double p_number);
/// One of the engine's packed lists as an Array, for a variable that holds such a one. Anything else stays as it is.
Variant list_for_variable(SCMachineBase *p_machine, const StringName &p_variable, const Variant &p_value);

/// A single number where a vector is wanted fills every part of it. Anything else stays as it is.
Variant spread_number(Variant::Type p_wanted, const Variant &p_value);

/// The value as something to calculate with beside p_like: a Vector2, Vector3 or Color where that is one, else a float.
/// A number fills all parts of a vector, and of a colour all but the opacity, which stays that of p_like.
Variant in_kind_of(const Variant &p_like, const Variant &p_value);

/// How much of a gap to close in one step: p_amount as it is for a whole step (p_scale 1), else that share of what is
/// left in each second, however many steps it takes.
double share_of_gap(double p_amount, double p_scale);
