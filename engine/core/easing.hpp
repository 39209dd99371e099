// The curves that tweens follow, and values between two values of any type.
#pragma once

#include <godot_cpp/classes/tween.hpp>

namespace engine {

/// How far along a change is, 0 to 1, at a share of its time. Curves that swing leave that range.
double eased(godot::Tween::TransitionType p_transition, godot::Tween::EaseType p_ease, double p_share);

/// The value at that share of the way between two values of one type.
godot::Variant value_between(const godot::Variant &p_from, const godot::Variant &p_to, double p_share);
/// A value moved on by a difference, and the difference between two values; rotations and transforms are multiplied.
godot::Variant value_sum(const godot::Variant &p_value, const godot::Variant &p_difference);
godot::Variant value_difference(const godot::Variant &p_value, const godot::Variant &p_from);

} // namespace engine
