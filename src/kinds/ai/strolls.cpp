// Where a stroll may lead; see the header.
#include "kinds/ai/strolls.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "world/ways.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace {

/// How the script's questions about each kind of mesh are called, and how near to the place that was picked the mesh
/// must be for that to be a good one.
struct Questions {
	StringName closest;
	StringName can_walk;
	float good;
};

/// A good place that can be walked to, or else the first one that can. Where there is none, the body stays.
template <typename V>
V on_the_mesh(Node *body, const V &home, const SCWanderAction &wander, const Questions &questions) {
	const V here = node_position(body);
	const RID map = built_map_of(body);
	Variant best;
	for (int i = 0; i < wander.TRIES && map.is_valid(); i++) {
		const V picked = somewhere_near(home, wander.radius);
		const V place = move_script.call(questions.closest, map, picked);
		if (!move_script.call(questions.can_walk, map, here, place, wander.arrive_within).booleanize()) {
			continue;
		}
		V off = place - picked;
		if constexpr (std::is_same_v<V, Vector3>) {
			off.y = 0;
		}
		if (off.length() <= questions.good) {
			return place;
		}
		best = best.get_type() == Variant::NIL ? Variant(place) : best;
	}
	return best.get_type() == Variant::NIL ? here : V(best);
}

} // namespace

Variant place_for_a_stroll(Node *body, const Variant &home, const SCWanderAction &wander) {
	if (!is_2d_node(body)) {
		const Vector3 middle = to_vector3(home);
		const Questions questions = {SC_NAME("closest_on_map_3d"), SC_NAME("can_walk_3d"), 0.01f};
		return has_mesh(body) ? on_the_mesh(body, middle, wander, questions) : somewhere_near(middle, wander.radius);
	}
	const Vector2 middle = to_vector2(home);
	if (has_mesh(body)) {
		return on_the_mesh(body, middle, wander, {SC_NAME("closest_on_map_2d"), SC_NAME("can_walk_2d"), 0.5f});
	}
	// Seen from the side, the ground leads only left and right.
	return wander.falls ? middle + Vector2((float)UtilityFunctions::randf_range(-wander.radius, wander.radius), 0)
						: somewhere_near(middle, wander.radius);
}
