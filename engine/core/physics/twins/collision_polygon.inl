// A shape owner of the parent with the convex parts of a polygon.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Holder), makes a
// shape of one part (shape_of) and takes this in.
#include "core/physics/twins/shape_owner.inl"

namespace godot {

void Self::give_shapes() {
	if (!object) {
		return;
	}
	object->shape_owner_clear_shapes(owner_id);
	if (polygon.size() < 3) {
		return;
	}
	const std::vector<PackedVector2Array> parts = engine::convex_parts(polygon);
	ERR_FAIL_COND_MSG(parts.empty(),
			"The polygon of " + String(get_name()) + " has no area or its sides cross, so it collides with nothing.");
	for (const PackedVector2Array &part : parts) {
		object->shape_owner_add_shape(owner_id, shape_of(part, *this));
	}
}
void Self::set_polygon(const PackedVector2Array &p_polygon) {
	polygon = p_polygon;
	give_shapes();
}

} // namespace godot
