// What Shape Cast does while a machine runs.
#include "kinds/physics/looking.h"
#include "kinds/physics/looks.h"
#include "world/velocity.h"

#include <algorithm>
#include <cmath>

namespace {

/// What a shape came upon: nothing without colliders.
struct Found {
	Array colliders;
	Variant node;
	double distance = 0;
	/// Where and how it touches the node, if the engine can tell.
	Dictionary touch;
};

template <typename D>
Ref<Resource> shape_for(Object *action) {
	constexpr double SMALLEST = 0.001;
	if ((int)SC_SETTING(action, shape) == SCShapeCastAction::CIRCLE) {
		return ball<D>(std::max((double)SC_SETTING(action, radius), SMALLEST));
	}
	Ref<typename D::Box> box;
	box.instantiate();
	box->set_size(vector_in<D>(SC_SETTING(action, size)).abs());
	return box;
}

/// The shape turns with the node, but has a size of its own.
Transform2D place_at(const Node2D *node, bool turned) {
	return Transform2D(turned ? node->get_global_rotation() : 0, node->get_global_position());
}
Transform3D place_at(const Node3D *node, bool turned) {
	return Transform3D(turned ? node->get_global_basis().orthonormalized() : Basis(), node->get_global_position());
}

/// The nearest of what is inside. What the engine tells of a touch can be about any of them, so it is asked without the
/// others.
template <typename D>
Found nearest_of(const TypedArray<Dictionary> &inside, const typename D::Vector &here, typename D::Space *space,
		const Ref<typename D::ShapeQuery> &query) {
	Found found = {colliders_in(inside), Variant(), INFINITY, Dictionary()};
	for (int64_t i = 0; i < found.colliders.size(); i++) {
		const double distance = here.distance_to(vector_in<D>(node_position(live_node(found.colliders[i]))));
		if (distance < found.distance) {
			found.distance = distance;
			found.node = found.colliders[i];
		}
	}
	TypedArray<RID> others = query->get_exclude();
	for (int64_t i = 0; i < inside.size(); i++) {
		const Dictionary each = inside[i];
		if (each[SC_NAME("collider")] != found.node) {
			others.push_back(each[SC_NAME("rid")]);
		}
	}
	query->set_exclude(others);
	found.touch = as_new(space->get_rest_info(query));
	return found;
}

template <typename D>
Found sweep(const typename D::Vector &motion, typename D::Space *space, const Ref<typename D::ShapeQuery> &query) {
	query->set_motion(motion);
	// How far it can go, and where it touches something: in parts of the way.
	const PackedFloat32Array reach = space->cast_motion(query);
	if (reach.size() < 2 || reach[1] >= 1) {
		return Found();
	}
	query->set_transform(query->get_transform().translated(motion * reach[1]));
	query->set_motion(typename D::Vector());
	// Where it only just touches something, the engine may say that it doesn't.
	query->set_margin(std::is_same_v<D, SCFlat> ? 0.08f : 0.001f);
	Found found;
	found.touch = as_new(space->get_rest_info(query));
	found.colliders = colliders_in(all_touched(space, query));
	found.distance = reach[0] * motion.length();
	found.node = ObjectDB::get_instance((uint64_t)(int64_t)found.touch.get(SC_NAME("collider_id"), 0));
	if (is_null_or_freed(found.node) && !found.colliders.is_empty()) {
		found.node = found.colliders[0];
	}
	return found;
}

template <typename N>
Found cast_shape(Object *action, N *from) {
	using D = SCWorldOf<N>;
	using V = typename D::Vector;
	typename D::Space *space = space_around(from);
	if (!space) {
		return Found();
	}
	const bool in_own_axes = SC_SETTING(action, local_space);
	const auto query = shape_query<D>(shape_for<D>(action), place_at(from, in_own_axes));
	query->set_collision_mask((uint32_t)(int64_t)SC_SETTING(action, layers));
	query->set_collide_with_areas(SC_SETTING(action, include_areas));
	query->set_exclude(itself_and_bearers(from));

	const V told = vector_in<D>(SC_SETTING(action, direction));
	const V way = only_direction(in_own_axes ? way_from(from, told) : told);
	const V motion = way * (float)std::max((double)SC_SETTING(action, distance), 0.0);
	const TypedArray<Dictionary> inside = all_touched(space, query);
	if (inside.is_empty()) {
		return motion.is_zero_approx() ? Found() : sweep<D>(motion, space, query);
	}
	Found found = nearest_of<D>(inside, from->get_global_position(), space, query);
	if (!motion.is_zero_approx()) {
		found.distance = 0;
	}
	return found;
}

struct ShapeCast final : SCLookingAction {
	static void look(SCMachineBase *machine, Object *action, int index, const Found &found) {
		const bool hit = !found.colliders.is_empty();
		const StringName event = event_after(machine, action, index, hit);
		const StringName list_in = SC_SETTING(action, store_in), node_in = SC_SETTING(action, store_node_in);
		if (!hit) {
			store(machine, list_in, Array());
			tell_of_no_finding(machine, event, node_in);
			return;
		}
		// Without a touch, the variables keep the last one.
		const bool has_touch = !found.touch.is_empty();
		tell_of_findings(machine, event,
				{{list_in, found.colliders}, {node_in, found.node},
						{has_touch ? SC_SETTING(action, store_point_in) : Variant(StringName()),
								found.touch.get(SC_NAME("point"), Variant())},
						{has_touch ? SC_SETTING(action, store_normal_in) : Variant(StringName()),
								found.touch.get(SC_NAME("normal"), Variant())},
						{SC_SETTING(action, store_distance_in), found.distance}});
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		look_from_picked(
				machine, action, [&](auto *from) { look(machine, action, index, cast_shape(action, from)); },
				[&](Node *from) {
					if (is_new_problem(machine, index, from ? 1 : 0)) {
						action->call(SC_NAME("_warn_shape_cast"), machine, index, from);
					}
				});
	}
};

} // namespace

SC_NATIVES(shape_cast) { register_native_action<ShapeCast>("shape_cast"); }
