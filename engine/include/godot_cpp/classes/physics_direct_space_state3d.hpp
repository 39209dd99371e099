// Answers questions about what is where in the 3D world.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

// Declares the 3D questions: the caller fills a parameter object, hands it over by reference and
// gets dictionaries or packed floats back. A forward declaration is enough for these signatures,
// but not for creating the parameters.
class PhysicsPointQueryParameters3D;
class PhysicsRayQueryParameters3D;
class PhysicsShapeQueryParameters3D;

class PhysicsDirectSpaceState3D : public Object {
	GDCLASS(PhysicsDirectSpaceState3D, Object)

public:
	Dictionary intersect_ray(const Ref<PhysicsRayQueryParameters3D> &p_parameters);
	TypedArray<Dictionary> intersect_point(
			const Ref<PhysicsPointQueryParameters3D> &p_parameters, int32_t p_max_results = 32);
	// One filled parameter object can serve this method, cast_motion and get_rest_info in turn, as
	// they share its type.
	TypedArray<Dictionary> intersect_shape(
			const Ref<PhysicsShapeQueryParameters3D> &p_parameters, int32_t p_max_results = 32);
	PackedFloat32Array cast_motion(const Ref<PhysicsShapeQueryParameters3D> &p_parameters);
	Dictionary get_rest_info(const Ref<PhysicsShapeQueryParameters3D> &p_parameters);

protected:
	static void _bind_methods();
};

} // namespace godot
