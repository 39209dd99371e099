// Text that appears letter by letter.
#pragma once

#include <algorithm>
#include <cstdint>

namespace godot::internal {

/// How much of a text is shown: counted in letters (-1 for all) or as a share, each following the other.
struct ShownPart {
	int32_t letters = -1;
	float share = 1.0f;

	void set_letters(int32_t p_letters, int32_t p_length) {
		letters = p_letters;
		share = p_letters < 0 || p_letters >= p_length ? 1.0f : (float)p_letters / (float)p_length;
	}
	void set_share(float p_share, int32_t p_length) {
		share = std::clamp(p_share, 0.0f, 1.0f);
		letters = share < 1.0f ? (int32_t)((float)p_length * share) : -1;
	}
	/// Another text is shown by the same share.
	void set_length(int32_t p_length) {
		if (share < 1.0f) {
			set_share(share, p_length);
		}
	}
};

} // namespace godot::internal
