// How a 2D picture mixes with what lies behind it, and with light.
#include <godot_cpp/classes/canvas_item_material.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(CanvasItemMaterial)

namespace godot {

void CanvasItemMaterial::_bind_methods() {
	BIND_VALUE(blend_mode, PROPERTY_HINT_ENUM, "Mix,Add,Subtract,Multiply,Premultiplied Alpha");
	BIND_VALUE(light_mode, PROPERTY_HINT_ENUM, "Normal,Unshaded,Light Only");
	BIND_ENUM_CONSTANT(BLEND_MODE_MIX);
	BIND_ENUM_CONSTANT(BLEND_MODE_ADD);
	BIND_ENUM_CONSTANT(BLEND_MODE_SUB);
	BIND_ENUM_CONSTANT(BLEND_MODE_MUL);
	BIND_ENUM_CONSTANT(BLEND_MODE_PREMULT_ALPHA);
	BIND_ENUM_CONSTANT(LIGHT_MODE_NORMAL);
	BIND_ENUM_CONSTANT(LIGHT_MODE_UNSHADED);
	BIND_ENUM_CONSTANT(LIGHT_MODE_LIGHT_ONLY);
}

} // namespace godot
