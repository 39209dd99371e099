// What bodies and areas have in common. The twins share core/physics/twins/collision_object.inl.
#include <godot_cpp/classes/collision_object3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Sets up the 3D side of what bodies and areas have in common: the solid that each object owns
// from construction to destruction, the layer and picking properties, and the input signal with
// its 3D position and normal. The aliases and the two conversions have to stand before the include
// at the end, since the shared code is compiled against them here.
ENGINE_ABSTRACT_CLASS(CollisionObject3D)

namespace godot {

using Self = CollisionObject3D;
using Shape = Shape3D;
using Transform = Transform3D;

using engine::ShapeOwner;
using engine::Solid;

// A place in 3D goes to the space unchanged, so both directions hand back the very reference they
// were given, which lives no longer than the argument.
static const Transform3D &to_space(const Transform3D &p_place) { return p_place; }
static const Transform3D &from_space(const Transform3D &p_place) { return p_place; }

CollisionObject3D::CollisionObject3D(bool p_is_area) :
		solid(new Solid(this, p_is_area ? Solid::Kind::AREA : Solid::Kind::BODY, false)) {
	// Godot sends NOTIFICATION_TRANSFORM_CHANGED just to the nodes that ask for it.
	set_notify_transform(true);
}
CollisionObject3D::~CollisionObject3D() { delete solid; }

void CollisionObject3D::_bind_methods() {
	bind_shared();
	BIND_VALUE(collision_layer, PROPERTY_HINT_LAYERS_3D_PHYSICS);
	BIND_VALUE(collision_mask, PROPERTY_HINT_LAYERS_3D_PHYSICS);
	BIND_PROPERTY(input_ray_pickable, set_ray_pickable, is_ray_pickable);
	BIND_PROPERTY(input_capture_on_drag, set_capture_input_on_drag, get_capture_input_on_drag);
	ADD_SIGNAL(MethodInfo("input_event", PropertyInfo(Variant::OBJECT, "camera", PROPERTY_HINT_RESOURCE_TYPE, "Node"),
			PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent"),
			PropertyInfo(Variant::VECTOR3, "event_position"), PropertyInfo(Variant::VECTOR3, "normal"),
			PropertyInfo(Variant::INT, "shape_idx")));
}

} // namespace godot

#include "core/physics/twins/collision_object.inl"
