// The base of what is seen in the 3D world.
#include <godot_cpp/classes/visual_instance3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/gdvirtual.gen.inc>

ENGINE_CLASS(VisualInstance3D)

namespace godot {

AABB VisualInstance3D::_get_aabb() const { return AABB(); }
AABB VisualInstance3D::get_aabb() const {
	static const StringName method("_get_aabb");
	Variant answer;
	return godot::internal::call_script_method(this, method, nullptr, 0, answer) ? AABB(answer) : _get_aabb();
}

void VisualInstance3D::_bind_methods() {
	BIND_METHOD(get_aabb);
	BIND_PROPERTY(layers, set_layer_mask, get_layer_mask, PROPERTY_HINT_LAYERS_3D_RENDER);
}

} // namespace godot
