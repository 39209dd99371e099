// Shows a picture in the 2D world.
#include <godot_cpp/classes/sprite2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>

// Binds the sprite's properties and works out its rectangle from the picture or region, the frame
// grid and the offset.
ENGINE_CLASS(Sprite2D)

namespace godot {

ENGINE_RESOURCE_ACCESS(Sprite2D, Texture2D, texture)

Rect2 Sprite2D::get_rect() const {
	const Ref<Texture2D> shown = get_texture();
	// Without a texture there is no size to measure, so a unit square stands in.
	if (shown.is_null()) {
		return Rect2(0, 0, 1, 1);
	}
	const Vector2 whole = region_enabled ? region_rect.size : shown->get_size();
	// The size of one frame: 128x64 with 4 by 2 frames gives 32x32, which starts at (-16, -16)
	// when centred without offset.
	const Vector2 size = whole / Vector2(hframes, vframes);
	return Rect2(centered ? offset - size / 2 : offset, size);
}
void Sprite2D::_bind_methods() {
	BIND_METHOD(get_rect);
	BIND_VALUE(texture);
	BIND_FLAG(centered);
	BIND_VALUE(offset);
	BIND_PROPERTY(flip_h, set_flip_h, is_flipped_h);
	BIND_PROPERTY(flip_v, set_flip_v, is_flipped_v);
	BIND_VALUE(hframes);
	BIND_VALUE(vframes);
	BIND_VALUE(frame);
	BIND_FLAG(region_enabled);
	BIND_VALUE(region_rect);
	ADD_SIGNAL(MethodInfo("frame_changed"));
	ADD_SIGNAL(MethodInfo("texture_changed"));
}

} // namespace godot
