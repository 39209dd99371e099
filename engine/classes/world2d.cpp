// The 2D world that a view shows.
#include <godot_cpp/classes/world2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(World2D)

namespace godot {

/// The map goes by its world's own number.
RID World2D::get_navigation_map() const { return RID::_from_id(get_instance_id()); }

void World2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_navigation_map"), &World2D::get_navigation_map);
	ADD_PROPERTY(PropertyInfo(Variant::RID, "navigation_map", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "",
			"get_navigation_map");
}

} // namespace godot
