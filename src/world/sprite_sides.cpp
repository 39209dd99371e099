// Animations that are drawn from several sides; see the header.
#include "world/sprite_sides.h"

#include "common/helper_of.h"
#include "common/name_map.h"
#include "common/names.h"
#include "common/unloading.h"
#include "sc_native_actions.h"

/// Each an eighth of a turn on from the one before.
static PackedStringArray facing_words() {
	PackedStringArray words;
	for (const char *word : {"right", "down-right", "down", "down-left", "left", "up-left", "up", "up-right"}) {
		words.push_back(word);
	}
	return words;
}

namespace {

struct Drawn {
	StringName without_side;
	/// The place of its side among the words; -1 for none.
	int64_t eighth = -1;
};

/// Asked for in every tick, so the answers are kept.
SCNameTable<Drawn> known_animations;

const Drawn &drawn(const StringName &animation) {
	if (const auto found = known_animations.find(animation); found != known_animations.end()) {
		return found->second;
	}
	// A game can make up names as it runs.
	constexpr size_t MOST = 4096;
	if (known_animations.size() > MOST) {
		known_animations.clear();
	}
	const String name = animation;
	const int64_t blank = name.rfind(" ");
	const int64_t eighth = blank < 0 ? -1 : facing_words().find(name.substr(blank + 1));
	return known_animations[animation] = {eighth < 0 ? animation : StringName(name.substr(0, blank)), eighth};
}

} // namespace

SC_AT_UNLOADING(known_sides) { known_animations.clear(); }

StringName without_side(const StringName &animation) { return drawn(animation).without_side; }

bool is_shown_as(const StringName &shown, const StringName &animation) {
	return shown == animation || without_side(shown) == animation;
}

bool is_drawn_looking_left(const Node *sprite) {
	return sprite->get_meta(SC_NAME("tallowmere_art_faces_left"), false).booleanize();
}

bool is_mirrored_to_look(const Node *sprite, const StringName &animation, bool left) {
	constexpr int64_t DOWN = 2, UP = 6;
	const int64_t eighth = drawn(animation).eighth;
	const bool tells_its_side = eighth >= 0 && eighth != DOWN && eighth != UP;
	return left != (tells_its_side ? eighth > DOWN && eighth < UP : is_drawn_looking_left(sprite));
}

StringName drawn_animation(const Ref<SpriteFrames> &frames, const StringName &name) {
	if (frames.is_null() || frames->has_animation(name)) {
		return frames.is_null() ? StringName() : name;
	}
	for (const String &word : facing_words()) {
		const StringName side = vformat("%s %s", name, word);
		if (frames->has_animation(side)) {
			return side;
		}
	}
	return StringName();
}

SC_NATIVES(facings) { register_native_helper("facing_words", &helper_of<&facing_words>); }
