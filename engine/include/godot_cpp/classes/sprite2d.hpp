// Shows a picture in the 2D world.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Declares a 2D node that stores a texture and how to show it: offset, flips, a grid of frames and
// a region. The stored-value macros declare these settings, and get_rect() gives the bounds.
class Texture2D;

class Sprite2D : public Node2D {
	GDCLASS(Sprite2D, Node2D)

public:
	Rect2 get_rect() const;

	// The frame settings start as a grid of 1 by 1.
	ENGINE_RESOURCE(Texture2D, texture)
	ENGINE_FLAG(centered, true)
	ENGINE_VALUE(Vector2, offset)
	ENGINE_VALUE_AS(bool, flip_h, set_flip_h, is_flipped_h, false)
	ENGINE_VALUE_AS(bool, flip_v, set_flip_v, is_flipped_v, false)
	ENGINE_VALUE(int32_t, hframes, 1)
	ENGINE_VALUE(int32_t, vframes, 1)
	ENGINE_VALUE(int32_t, frame, 0)
	ENGINE_VALUE_AS(bool, region_enabled, set_region_enabled, is_region_enabled, false)
	ENGINE_VALUE(Rect2, region_rect)

protected:
	static void _bind_methods();
};

} // namespace godot
