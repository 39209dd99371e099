// Animations that are drawn from several sides; see the header.
#include "world/facings.h"

#include "common/helper_of.h"
#include "common/name_map.h"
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

/// Asked for in every tick, so the answers are kept.
static SCNameTable<StringName> names_without_side;
SC_AT_UNLOADING(names_without_side) { names_without_side.clear(); }

StringName without_side(const StringName &animation) {
	if (const auto known = names_without_side.find(animation); known != names_without_side.end()) {
		return known->second;
	}
	const String name = animation;
	const int64_t blank = name.rfind(" ");
	const bool has_side = blank >= 0 && facing_words().has(name.substr(blank + 1));
	const StringName base = has_side ? StringName(name.substr(0, blank)) : animation;
	// A game can make up names as it runs.
	constexpr size_t MOST = 4096;
	if (names_without_side.size() < MOST) {
		names_without_side.emplace(animation, base);
	}
	return base;
}

bool is_shown_as(const StringName &shown, const StringName &animation) {
	return shown == animation || without_side(shown) == animation;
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
