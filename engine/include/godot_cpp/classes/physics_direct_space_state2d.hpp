// Answers questions about what is where in the 2D world.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

// Declares point, ray and shape questions whose inputs travel in parameter objects and whose
// answers come back as dictionaries or packed floats. The parameter classes are just named here,
// so code that fills one needs its own header too.
class PhysicsPointQueryParameters2D;
class PhysicsRayQueryParameters2D;
class PhysicsShapeQueryParameters2D;

class PhysicsDirectSpaceState2D : public Object {
	GDCLASS(PhysicsDirectSpaceState2D, Object)

public:
	Dictionary intersect_ray(const Ref<PhysicsRayQueryParameters2D> &p_parameters);
	TypedArray<Dictionary> intersect_point(
			const Ref<PhysicsPointQueryParameters2D> &p_parameters, int32_t p_max_results = 32);
	// cast_motion and get_rest_info take the same parameter type, so a change to it reaches all
	// three.
	TypedArray<Dictionary> intersect_shape(
			const Ref<PhysicsShapeQueryParameters2D> &p_parameters, int32_t p_max_results = 32);
	PackedFloat32Array cast_motion(const Ref<PhysicsShapeQueryParameters2D> &p_parameters);
	Dictionary get_rest_info(const Ref<PhysicsShapeQueryParameters2D> &p_parameters);

protected:
	static void _bind_methods();
};

} // namespace godot
