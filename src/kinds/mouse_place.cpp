// Asks the add-on's mouse script.
#include "kinds/mouse_place.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/nodes.h"

static SCAddonScript mouse_script("tallowmere_mouse.gd");

godot::Vector2 mouse_in_2d(godot::Viewport *p_viewport) {
	return p_viewport ? to_vector2(mouse_script.call(SC_NAME("in_2d"), p_viewport)) : godot::Vector2();
}

godot::Variant mouse_in_3d(godot::Camera3D *p_camera, double p_height, int64_t p_layers) {
	return mouse_script.call(SC_NAME("in_3d"), p_camera, p_height, p_layers);
}
