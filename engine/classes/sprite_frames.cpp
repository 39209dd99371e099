// Pictures that follow one another, as animations by name. A new resource has an empty one, called "default".
#include <godot_cpp/classes/sprite_frames.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps animations as rows, each with a name, speed, loop flag and pictures, and finds them by a
// linear search on the name. Readers and writers go through wanted, which reports an unknown name
// and returns null, whereupon they do nothing or return a fallback. add_animation must come before
// any call that fills the row. Files store everything as one array of dictionaries, which
// _set_animations replays through the public methods and _get_animations builds again.
ENGINE_CLASS(SpriteFrames)

namespace godot {

SpriteFrames::SpriteFrames() { add_animation("default"); }

// The pointer leads into rows, so it holds only until an animation is added or removed. Unlike
// wanted, it reports no error for an unknown name.
const SpriteFrames::Row *SpriteFrames::find(const StringName &p_anim) const {
	const auto row = std::find_if(rows.begin(), rows.end(), [&](const Row &p_row) { return p_row.name == p_anim; });
	return row == rows.end() ? nullptr : &*row;
}
const SpriteFrames::Row *SpriteFrames::wanted(const StringName &p_anim) const {
	const Row *row = find(p_anim);
	ERR_FAIL_NULL_V_MSG(row, nullptr, "Animation '" + String(p_anim) + "' doesn't exist.");
	return row;
}
// Reuses the const lookup; casting const away is allowed because this overload is called on an
// object that isn't const.
SpriteFrames::Row *SpriteFrames::wanted(const StringName &p_anim) {
	return const_cast<Row *>(const_cast<const SpriteFrames *>(this)->wanted(p_anim));
}

void SpriteFrames::add_animation(const StringName &p_anim) {
	// Names stay unique, which the search relies on, as it stops at the first match.
	ERR_FAIL_COND_MSG(has_animation(p_anim), "SpriteFrames already has animation '" + String(p_anim) + "'.");
	Row row;
	row.name = p_anim;
	rows.push_back(row);
}
void SpriteFrames::remove_animation(const StringName &p_anim) {
	// An unknown name removes nothing and raises no error.
	std::erase_if(rows, [&](const Row &p_row) { return p_row.name == p_anim; });
}
PackedStringArray SpriteFrames::get_animation_names() const {
	PackedStringArray names;
	for (const Row &row : rows) {
		names.push_back(row.name);
	}
	// Sorts only the returned copy; rows keep the order in which they were added.
	names.sort();
	return names;
}

void SpriteFrames::set_animation_speed(const StringName &p_anim, double p_fps) {
	ERR_FAIL_COND_MSG(p_fps < 0, "Animation speed cannot be negative (" + String::num(p_fps) + ").");
	if (Row *row = wanted(p_anim)) {
		row->speed = p_fps;
	}
}
double SpriteFrames::get_animation_speed(const StringName &p_anim) const {
	const Row *row = wanted(p_anim);
	return row ? row->speed : 0.0;
}
void SpriteFrames::set_animation_loop(const StringName &p_anim, bool p_loop) {
	if (Row *row = wanted(p_anim)) {
		row->loop = p_loop;
	}
}
bool SpriteFrames::get_animation_loop(const StringName &p_anim) const {
	const Row *row = wanted(p_anim);
	return row && row->loop;
}

void SpriteFrames::add_frame(
		const StringName &p_anim, const Ref<Texture2D> &p_texture, float p_duration, int32_t p_at_position) {
	Row *row = wanted(p_anim);
	if (!row) {
		return;
	}
	const int32_t count = (int32_t)row->pictures.size();
	// A negative place or one past the end appends: with 3 pictures, -1, 3 and 9 all give 3, while
	// 1 inserts before the second.
	const int32_t place = p_at_position < 0 || p_at_position >= count ? count : p_at_position;
	// Without any length it would hold up all time.
	row->pictures.insert(row->pictures.begin() + place, {p_texture, std::max(p_duration, 0.01f)});
	emit_changed();
}
int32_t SpriteFrames::get_frame_count(const StringName &p_anim) const {
	const Row *row = wanted(p_anim);
	return row ? (int32_t)row->pictures.size() : 0;
}
Ref<Texture2D> SpriteFrames::get_frame_texture(const StringName &p_anim, int32_t p_idx) const {
	const Row *row = wanted(p_anim);
	// An index out of range gives a null texture without an error, just as get_frame_duration then
	// gives 1.
	return row && p_idx >= 0 && p_idx < (int32_t)row->pictures.size() ? row->pictures[p_idx].texture : nullptr;
}
float SpriteFrames::get_frame_duration(const StringName &p_anim, int32_t p_idx) const {
	const Row *row = wanted(p_anim);
	return row && p_idx >= 0 && p_idx < (int32_t)row->pictures.size() ? row->pictures[p_idx].duration : 1.0f;
}

// As files hold them.

void SpriteFrames::_set_animations(const Array &p_animations) {
	// Also drops the "default" row from the constructor; otherwise a stored animation of that name
	// would be refused as a duplicate.
	rows.clear();
	for (const Dictionary animation : p_animations) {
		const StringName name = animation.get("name", StringName());
		// The row must exist before its speed, loop flag and frames are set, since those calls
		// look it up by name.
		add_animation(name);
		set_animation_speed(name, animation.get("speed", 5.0));
		set_animation_loop(name, animation.get("loop", true));
		const Array pictures = animation.get("frames", Array());
		for (const Dictionary picture : pictures) {
			add_frame(name, picture.get("texture", Variant()), picture.get("duration", 1.0));
		}
	}
}
Array SpriteFrames::_get_animations() const {
	Array animations;
	// Goes in row order, so loading the array again gives the same order of animations and
	// pictures.
	for (const Row &row : rows) {
		Array pictures;
		for (const Picture &picture : row.pictures) {
			Dictionary entry;
			entry["duration"] = picture.duration;
			entry["texture"] = picture.texture;
			pictures.push_back(entry);
		}
		Dictionary animation;
		animation["frames"] = pictures;
		animation["loop"] = row.loop;
		animation["name"] = row.name;
		animation["speed"] = row.speed;
		animations.push_back(animation);
	}
	return animations;
}

void SpriteFrames::_bind_methods() {
	BIND_METHOD(add_animation, "anim");
	BIND_METHOD(has_animation, "anim");
	BIND_METHOD(remove_animation, "anim");
	BIND_METHOD(get_animation_names);
	BIND_METHOD(set_animation_speed, "anim", "fps");
	BIND_METHOD(get_animation_speed, "anim");
	BIND_METHOD(set_animation_loop, "anim", "loop");
	BIND_METHOD(get_animation_loop, "anim");
	ClassDB::bind_method(D_METHOD("add_frame", "anim", "texture", "duration", "at_position"), &SpriteFrames::add_frame,
			DEFVAL(1.0), DEFVAL(-1));
	BIND_METHOD(get_frame_count, "anim");
	BIND_METHOD(get_frame_texture, "anim", "idx");
	BIND_METHOD(get_frame_duration, "anim", "idx");
	// Saved with the resource but hidden in the editor.
	BIND_PROPERTY(animations, _set_animations, _get_animations, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
}

} // namespace godot
