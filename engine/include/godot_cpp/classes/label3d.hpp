// Shows text in the 3D world.
#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

// Keeps its switches in one array, reached by flag through set_draw_flag() and get_draw_flag(),
// while the text, sizes and colours are separate stored values.
class Label3D : public GeometryInstance3D {
	GDCLASS(Label3D, GeometryInstance3D)

public:
	enum DrawFlags {
		FLAG_SHADED = 0,
		FLAG_DOUBLE_SIDED = 1,
		FLAG_DISABLE_DEPTH_TEST = 2,
		FLAG_FIXED_SIZE = 3,
		// The number of flags, which sizes the array; a new flag goes before it and raises it.
		FLAG_MAX = 4,
	};

	void set_draw_flag(Label3D::DrawFlags p_flag, bool p_enabled);
	bool get_draw_flag(Label3D::DrawFlags p_flag) const;

	ENGINE_VALUE(String, text)
	ENGINE_VALUE(int32_t, font_size, 32)
	ENGINE_VALUE(float, pixel_size, 0.005f)
	ENGINE_VALUE(Color, modulate, 1, 1, 1, 1)
	ENGINE_VALUE(Color, outline_modulate, 0, 0, 0, 1)
	ENGINE_VALUE_AS(BaseMaterial3D::BillboardMode, billboard, set_billboard_mode, get_billboard_mode,
			BaseMaterial3D::BILLBOARD_DISABLED)

protected:
	static void _bind_methods();

private:
	// In the order of DrawFlags: only entry 1, FLAG_DOUBLE_SIDED, starts out true.
	bool flags[FLAG_MAX] = {false, true, false, false};
};

} // namespace godot

VARIANT_ENUM_CAST(Label3D::DrawFlags);
