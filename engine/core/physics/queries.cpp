// Each question takes what the tree of boxes finds and looks at it shape by shape.
#include "core/physics/queries.hpp"

#include "core/engine_class.hpp"
#include "core/physics/crossing.hpp"

#include <algorithm>

namespace engine {

using godot::ClassDB;
using godot::D_METHOD;
using godot::RID;
using godot::TypedArray;

// Replaces the former list. The ids are compared with instance ids of nodes in concerns.
void SpaceQuestion::set_exclude(const TypedArray<RID> &p_exclude) {
	left_out.clear();
	for (int64_t i = 0; i < p_exclude.size(); i++) {
		left_out.push_back(RID(p_exclude[i]).get_id());
	}
}
TypedArray<RID> SpaceQuestion::get_exclude() const {
	TypedArray<RID> exclude;
	for (const int64_t id : left_out) {
		exclude.push_back(RID::_from_id((uint64_t)id));
	}
	return exclude;
}

// The setter's name is built from the property's, while the getter's is given, because switches
// are read by names such as is_collide_with_areas_enabled.
void SpaceQuestion::bind_question(const StringName &p_class) {
	const auto bind = [&](const char *p_property, const char *p_getter, auto p_set, auto p_get) {
		const String setter = String("set_") + p_property;
		add_property(p_class, p_property, ClassDB::bind_method(D_METHOD(setter, p_property), p_set),
				ClassDB::bind_method(D_METHOD(p_getter), p_get));
	};
	bind("collision_mask", "get_collision_mask", &SpaceQuestion::set_collision_mask,
			&SpaceQuestion::get_collision_mask);
	bind("exclude", "get_exclude", &SpaceQuestion::set_exclude, &SpaceQuestion::get_exclude);
	bind("collide_with_bodies", "is_collide_with_bodies_enabled", &SpaceQuestion::set_collide_with_bodies,
			&SpaceQuestion::is_collide_with_bodies_enabled);
	bind("collide_with_areas", "is_collide_with_areas_enabled", &SpaceQuestion::set_collide_with_areas,
			&SpaceQuestion::is_collide_with_areas_enabled);
}

// Whatever is not an area counts as a body. One common bit of layer and mask is enough: layer 4
// meets mask 6, but a mask of 0 finds nothing.
bool concerns(const SpaceQuestion &p_question, const Solid &p_solid) {
	const bool kind_asked = p_solid.kind == Solid::Kind::AREA ? p_question.is_collide_with_areas_enabled()
															  : p_question.is_collide_with_bodies_enabled();
	const std::vector<int64_t> &left_out = p_question.left_out;
	return kind_asked && (p_solid.layer & p_question.get_collision_mask()) &&
			(left_out.empty() ||
					std::find(left_out.begin(), left_out.end(), (int64_t)p_solid.node->get_instance_id()) ==
							left_out.end());
}

namespace {

/// How far places near a box may be off.
double hair_of(const Box &p_box, const Point &p_motion = Point()) {
	// Rounding errors grow with the distance from the origin, and so does the hair: a box reaching
	// 999 away, without motion, gets 1e-6 * (1 + 999) = 0.001. The 1.0 keeps it above zero at the
	// origin.
	constexpr double SINGLE_PRECISION = 1e-6;
	const double farthest = std::max(p_box.low.length(), p_box.high.length());
	return SINGLE_PRECISION * (1.0 + farthest + p_motion.length());
}

/// Calls with each shape that is asked about, of everything that may be met on the way.
template <typename F>
void each_shape(Space &p_space, const SpaceQuestion &p_question, const Box &p_box, const Point &p_motion, F p_call) {
	// Boxes that are not sound and motions that are infinite or not a number find nothing, instead
	// of reaching the tree.
	if (!p_box.is_sound() || !std::isfinite(p_motion.length())) {
		return;
	}
	for (const Solid *solid : p_space.solids_on_way(p_box, p_motion)) {
		if (!concerns(p_question, *solid)) {
			continue;
		}
		const std::vector<Convex> &parts = solid->get_parts();
		for (size_t i = 0; i < parts.size(); i++) {
			p_call(*solid, (int)i, parts[i]);
		}
	}
}

} // namespace

Found find_on_line(Space &p_space, const SpaceQuestion &p_question, const Point &p_from, const Point &p_to) {
	const Ray ray(p_from, p_to);
	Found found;
	double nearest = 1.0;
	each_shape(p_space, p_question, ray.start.box, ray.motion,
			[&](const Solid &p_solid, int p_shape, const Convex &p_part) {
				Entry entry;
				// The box is tested only against the part of the line up to the nearest hit so
				// far: after one at 0.5, boxes beyond the first half are passed over without the
				// exact test.
				if (ray.start.box.meets_on_way(ray.motion * nearest, p_part.box) && enters(ray, p_part, entry) &&
						(entry.share < nearest || !found.solid)) {
					nearest = entry.share;
					found = {&p_solid, p_shape, p_from + ray.motion * entry.share, entry.normal};
				}
			});
	return found;
}

// An object with several overlapped shapes appears once for each of them. When the limit is
// reached the walk goes on but adds nothing, and a limit of 0 gives an empty list.
std::vector<Found> find_overlapping(
		Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape, int p_most_results) {
	std::vector<Found> found;
	const double hair = hair_of(p_shape.box);
	each_shape(
			p_space, p_question, p_shape.box, Point(), [&](const Solid &p_solid, int p_number, const Convex &p_part) {
				// Distances are negative inside, so this asks for an overlap deeper than the hair;
				// mere touching doesn't count.
				if ((int)found.size() < p_most_results && p_shape.box.meets(p_part.box) &&
						gap_between(p_shape, Point(), p_part).distance < -hair) {
					found.push_back({&p_solid, p_number, Point(), Point()});
				}
			});
	return found;
}

Found find_deepest(Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape) {
	Found found;
	const Convex *touched = nullptr;
	// Starting at minus the hair rather than 0 leaves out shapes that only touch. From there on
	// only a deeper one replaces what was found.
	double least = -hair_of(p_shape.box);
	each_shape(
			p_space, p_question, p_shape.box, Point(), [&](const Solid &p_solid, int p_number, const Convex &p_part) {
				if (!p_shape.box.meets(p_part.box)) {
					return;
				}
				const Gap gap = gap_between(p_shape, Point(), p_part);
				if (gap.distance < least) {
					least = gap.distance;
					// Points into the solid's own parts, so it is good only as long as those stay
					// unchanged, here until the end of the call.
					touched = &p_part;
					found = {&p_solid, p_number, Point(), gap.normal};
				}
			});
	if (touched) {
		// Side by side with it again, the two are nearest where they touch.
		const double apart = 1e-3 * (p_shape.box.high - p_shape.box.low).length() - least;
		// The shape is moved out along the normal by its depth, as least is negative, and a
		// thousandth of its box's diagonal more. At a depth of 0.2 and a diagonal of 2 that is
		// 0.202.
		found.place = gap_between(p_shape, found.normal * apart, *touched).place;
	}
	return found;
}

FreeShare find_free_share(
		Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape, const Point &p_motion) {
	const double hair = hair_of(p_shape.box, p_motion);
	FreeShare free;
	each_shape(
			p_space, p_question, p_shape.box, p_motion, [&](const Solid &p_solid, int p_number, const Convex &p_part) {
				// Two kinds of shapes are passed over: those beyond the nearest unsafe share so
				// far, and those overlapped at the start, which would otherwise hold a stuck shape
				// at 0.
				if (!p_shape.box.meets_on_way(p_motion * free.unsafe, p_part.box) ||
						gap_between(p_shape, Point(), p_part).distance < -hair) {
					return;
				}
				// Three hairs deep, not one, so that a shape put at this share clearly overlaps by
				// the measure of find_overlapping, whose hair there is no larger than this one.
				const double unsafe = share_until(p_shape, p_motion, p_part, -3.0 * hair);
				// Answers are given in single precision.
				if (unsafe >= 0.0 && (float)unsafe < 1.0f) {
					// Each share keeps its own minimum, so the two may come from different shapes.
					// A share like 0.99999999 becomes 1 in single precision and counts as free.
					free.unsafe = std::min(free.unsafe, unsafe);
					free.safe = std::min(free.safe, share_until(p_shape, p_motion, p_part, 0.0));
				}
			});
	// Both shares are still 1 when nothing was in the way.
	return free;
}

} // namespace engine
