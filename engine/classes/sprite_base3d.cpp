// Flat pictures stand upright and look along +Z.
#include <godot_cpp/classes/sprite_base3d.hpp>

#include "core/engine_class.hpp"

// Shares placement and scale among flat pictures, and binds their common properties.
ENGINE_ABSTRACT_CLASS(SpriteBase3D)

namespace godot {

// The offset is in pixels, so it is scaled too. Centred without offset, 100x50 pixels at 0.01 each
// span (-0.5, -0.25, 0) to (0.5, 0.25, 0).
AABB SpriteBase3D::box_around(const Vector2 &p_pixels) const {
	const Vector2 corner = (centered ? offset - p_pixels / 2 : offset) * pixel_size;
	return AABB(Vector3(corner.x, corner.y, 0), Vector3(p_pixels.x, p_pixels.y, 0) * pixel_size);
}

void SpriteBase3D::_bind_methods() {
	BIND_FLAG(centered);
	BIND_VALUE(offset);
	BIND_PROPERTY(flip_h, set_flip_h, is_flipped_h);
	BIND_PROPERTY(flip_v, set_flip_v, is_flipped_v);
	BIND_VALUE(modulate);
	BIND_VALUE(pixel_size);
	BIND_PROPERTY(
			billboard, set_billboard_mode, get_billboard_mode, PROPERTY_HINT_ENUM, "Disabled,Enabled,Y-Billboard");
}

} // namespace godot
