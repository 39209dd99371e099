// Puts the answers of core/physics/queries.hpp into the form that scripts know.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Place, Shape, the
// three queries, space, to_space) and takes this in.

namespace godot {

static Dictionary told(const engine::Found &p_found) {
	static const Variant collider("collider"), collider_id("collider_id"), rid("rid"), shape("shape");
	Node *node = p_found.solid->node;
	Dictionary answer;
	answer[collider] = node;
	answer[collider_id] = node->get_instance_id();
	answer[rid] = RID::_from_id(node->get_instance_id());
	answer[shape] = p_found.shape;
	return answer;
}
static TypedArray<Dictionary> told(const std::vector<engine::Found> &p_found) {
	TypedArray<Dictionary> answers;
	for (const engine::Found &one : p_found) {
		answers.push_back(told(one));
	}
	return answers;
}

/// What the question's shape looks like in the world. Without a shape it has no points, and an error is told.
static engine::Convex placed_shape(const Ref<ShapeQuery> &p_parameters) {
	ERR_FAIL_COND_V_MSG(p_parameters.is_null(), engine::Convex(), "There is no question to answer.");
	const Ref<Shape> shape = p_parameters->get_shape();
	ERR_FAIL_COND_V_MSG(shape.is_null(), engine::Convex(), "The question has no shape of this space.");
	engine::Convex placed = engine::ShapeAccess::outline_of(shape).placed(to_space(p_parameters->get_transform()));
	placed.radius += p_parameters->get_margin();
	placed.box = placed.box.grown(p_parameters->get_margin());
	return placed;
}

Dictionary Self::intersect_ray(const Ref<RayQuery> &p_parameters) {
	static const Variant position("position"), normal("normal");
	ERR_FAIL_COND_V(p_parameters.is_null(), Dictionary());
	const engine::Found found = engine::find_on_line(space(), *p_parameters.ptr(),
			engine::Point(p_parameters->get_from()), engine::Point(p_parameters->get_to()));
	if (!found.solid) {
		return Dictionary();
	}
	Dictionary answer = told(found);
	answer[position] = Place(found.place);
	answer[normal] = Place(found.normal);
	return answer;
}

TypedArray<Dictionary> Self::intersect_point(const Ref<PointQuery> &p_parameters, int32_t p_max_results) {
	ERR_FAIL_COND_V(p_parameters.is_null(), TypedArray<Dictionary>());
	const engine::Point place(p_parameters->get_position());
	engine::Convex spot;
	spot.points = {place};
	spot.box = {place, place};
	return told(engine::find_overlapping(space(), *p_parameters.ptr(), spot, p_max_results));
}

TypedArray<Dictionary> Self::intersect_shape(const Ref<ShapeQuery> &p_parameters, int32_t p_max_results) {
	const engine::Convex shape = placed_shape(p_parameters);
	return shape.points.empty()
			? TypedArray<Dictionary>()
			: told(engine::find_overlapping(space(), *p_parameters.ptr(), shape, p_max_results));
}

PackedFloat32Array Self::cast_motion(const Ref<ShapeQuery> &p_parameters) {
	PackedFloat32Array shares;
	const engine::Convex shape = placed_shape(p_parameters);
	if (!shape.points.empty()) {
		const engine::FreeShare free = engine::find_free_share(
				space(), *p_parameters.ptr(), shape, engine::Point(p_parameters->get_motion()));
		shares.push_back((float)free.safe);
		shares.push_back((float)free.unsafe);
	}
	return shares;
}

Dictionary Self::get_rest_info(const Ref<ShapeQuery> &p_parameters) {
	static const Variant point("point"), normal("normal");
	const engine::Convex shape = placed_shape(p_parameters);
	if (shape.points.empty()) {
		return Dictionary();
	}
	const engine::Found found = engine::find_deepest(space(), *p_parameters.ptr(), shape);
	if (!found.solid) {
		return Dictionary();
	}
	Dictionary answer = told(found);
	answer[point] = Place(found.place);
	answer[normal] = Place(found.normal);
	return answer;
}

void Self::_bind_methods() {
	BIND_METHOD(intersect_ray, "parameters");
	ClassDB::bind_method(D_METHOD("intersect_point", "parameters", "max_results"), &Self::intersect_point, DEFVAL(32));
	ClassDB::bind_method(D_METHOD("intersect_shape", "parameters", "max_results"), &Self::intersect_shape, DEFVAL(32));
	BIND_METHOD(cast_motion, "parameters");
	BIND_METHOD(get_rest_info, "parameters");
}

} // namespace godot
