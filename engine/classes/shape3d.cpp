// What a collision object in the 3D world is made of: the base of all shapes.
#include <godot_cpp/classes/shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/array_mesh.hpp>

ENGINE_ABSTRACT_CLASS(Shape3D)

namespace godot {

Ref<ArrayMesh> Shape3D::get_debug_mesh() {
	Ref<ArrayMesh> mesh;
	mesh.instantiate();
	const engine::Box box = outline().placed(Transform3D()).box;
	if (box.is_sound()) {
		mesh->set_custom_aabb(AABB(Vector3(box.low), Vector3(box.high - box.low)));
	}
	return mesh;
}

void Shape3D::_bind_methods() { BIND_METHOD(get_debug_mesh); }

} // namespace godot
