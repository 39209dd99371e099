// Whether a time is over, for whoever adds up frames.
#pragma once

/// The frames' seconds add up to a hair less than they should: six sixtieths are a tenth.
inline bool have_gone_by(double p_gone, double p_seconds) {
	constexpr double HAIR = 0.000001;
	return p_gone + HAIR >= p_seconds;
}
