// The base of flat pictures in the 3D world.
#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class SpriteBase3D : public GeometryInstance3D {
	GDCLASS(SpriteBase3D, GeometryInstance3D)

public:
	ENGINE_FLAG(centered, true)
	ENGINE_VALUE(Vector2, offset)
	ENGINE_VALUE_AS(bool, flip_h, set_flip_h, is_flipped_h, false)
	ENGINE_VALUE_AS(bool, flip_v, set_flip_v, is_flipped_v, false)
	ENGINE_VALUE(Color, modulate, 1, 1, 1, 1)
	ENGINE_VALUE(float, pixel_size, 0.01f)
	ENGINE_VALUE_AS(BaseMaterial3D::BillboardMode, billboard, set_billboard_mode, get_billboard_mode,
			BaseMaterial3D::BILLBOARD_DISABLED)

protected:
	static void _bind_methods();
	/// The box around a picture of that many pixels.
	::godot::AABB box_around(const Vector2 &p_pixels) const;
};

} // namespace godot
