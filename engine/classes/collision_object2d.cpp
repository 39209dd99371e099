// What bodies and areas have in common. The twins share core/physics/twins/collision_object.inl.
#include <godot_cpp/classes/collision_object2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Sets up the 2D side of the code shared by bodies and areas: the type names, the conversions to
// and from 3D transforms, and the Solid that stands for the object in physics. The shared code
// comes last because it uses these names.
ENGINE_ABSTRACT_CLASS(CollisionObject2D)

namespace godot {

using Self = CollisionObject2D;
using Shape = Shape2D;
using Transform = Transform2D;

using engine::ShapeOwner;
using engine::Solid;

static Transform3D to_space(const Transform2D &p_place) { return engine::upright(p_place); }
static Transform2D from_space(const Transform3D &p_place) { return engine::flattened(p_place); }

// The flag from the derived class decides the kind of Solid once, at construction.
CollisionObject2D::CollisionObject2D(bool p_is_area) :
		solid(new Solid(this, p_is_area ? Solid::Kind::AREA : Solid::Kind::BODY, true)) {
	// Without this, the node would get no notification when its global transform changes.
	set_notify_transform(true);
}
// The Solid is owned here and goes with the node.
CollisionObject2D::~CollisionObject2D() { delete solid; }

void CollisionObject2D::_bind_methods() {
	bind_shared();
	BIND_VALUE(collision_layer, PROPERTY_HINT_LAYERS_2D_PHYSICS);
	BIND_VALUE(collision_mask, PROPERTY_HINT_LAYERS_2D_PHYSICS);
	// Named by hand because the accessors are not called after the property.
	BIND_PROPERTY(input_pickable, set_pickable, is_pickable);
	ADD_SIGNAL(MethodInfo("input_event", PropertyInfo(Variant::OBJECT, "viewport", PROPERTY_HINT_RESOURCE_TYPE, "Node"),
			PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent"),
			PropertyInfo(Variant::INT, "shape_idx")));
}

} // namespace godot

#include "core/physics/twins/collision_object.inl"
