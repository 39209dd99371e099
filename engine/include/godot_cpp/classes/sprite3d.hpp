// Shows a picture in the 3D world.
#pragma once

#include <godot_cpp/classes/sprite_base3d.hpp>

namespace godot {

class Sprite3D : public SpriteBase3D {
	GDCLASS(Sprite3D, SpriteBase3D)

public:
	ENGINE_RESOURCE(Texture2D, texture)

	::godot::AABB _get_aabb() const override;

protected:
	static void _bind_methods();
};

} // namespace godot
