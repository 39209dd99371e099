// The ready-made ways of moving from one value to another: what a designer picks under Curve and Easing, and the engine's
// tween types for them.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/tween.hpp>

inline namespace SC {

inline SCHint tween_curve() { return hinted(PROPERTY_HINT_ENUM, "Linear,Sine,Quad,Cubic,Expo,Elastic,Back,Bounce"); }
inline SCHint tween_easing() { return hinted(PROPERTY_HINT_ENUM, "Ease Out,Ease In,Ease In Out,Ease Out In"); }

} // namespace SC

/// In the order of the choices above.
inline constexpr std::initializer_list<Tween::TransitionType> tween_transitions = {Tween::TRANS_LINEAR,
		Tween::TRANS_SINE, Tween::TRANS_QUAD, Tween::TRANS_CUBIC, Tween::TRANS_EXPO, Tween::TRANS_ELASTIC,
		Tween::TRANS_BACK, Tween::TRANS_BOUNCE};
inline constexpr std::initializer_list<Tween::EaseType> tween_eases = {
		Tween::EASE_OUT, Tween::EASE_IN, Tween::EASE_IN_OUT, Tween::EASE_OUT_IN};

/// The end of a summary: " over 2 s", or nothing for what happens at once.
inline String time_in_words(double p_seconds) {
	return p_seconds > 0 ? vformat(" over %s s", SCMachineAction::number(p_seconds)) : String();
}

/// How much of the way is behind after this share of the time. Both choices must exist.
inline double tween_share(int64_t p_curve, int64_t p_easing, double p_along) {
	return Tween::interpolate_value(
			0.0, 1.0, p_along, 1.0, std::data(tween_transitions)[p_curve], std::data(tween_eases)[p_easing]);
}
