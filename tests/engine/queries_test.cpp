// Questions to space: rays, places, shapes and sweeps, and the polygons that they meet.
#include "bodies_stage.h"

#include "core/physics/crossing.hpp"
#include "core/physics/outlines.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <cmath>
#include <random>

using namespace stage;
using engine::Convex;
using engine::Gap;
using engine::Point;

namespace {

// An empty list gives an empty polygon, as the case "nothing" needs.
PackedVector2Array corners(std::initializer_list<Vector2> p_corners) {
	PackedVector2Array polygon;
	for (const Vector2 &corner : p_corners) {
		polygon.push_back(corner);
	}
	return polygon;
}

// The distance must be strictly smaller than p_by, so a NAN in the value fails as well. The
// message shows the value as it came, before it was turned into a vector.
void expect_near(const Variant &p_value, const Vector2 &p_expected, double p_by = 1e-3) {
	EXPECT_LT(Vector2(p_value).distance_to(p_expected), p_by) << p_value.stringify().utf8().get_data();
}
void expect_near(const Variant &p_value, const Vector3 &p_expected, double p_by = 1e-3) {
	EXPECT_LT(Vector3(p_value).distance_to(p_expected), p_by) << p_value.stringify().utf8().get_data();
}

// Asks the root's 2D and 3D spaces through their direct states. ray() and about() exist for both,
// and the type of the vectors or the shape picks the space.
class Queries : public BodiesStage {
protected:
	PhysicsDirectSpaceState2D *flat() { return root->get_world_2d()->get_direct_space_state(); }
	PhysicsDirectSpaceState3D *solid_space() { return root->find_world_3d()->get_direct_space_state(); }

	Dictionary ray(const Vector2 &p_from, const Vector2 &p_to) {
		return flat()->intersect_ray(PhysicsRayQueryParameters2D::create(p_from, p_to));
	}
	Dictionary ray(const Vector3 &p_from, const Vector3 &p_to) {
		return solid_space()->intersect_ray(PhysicsRayQueryParameters3D::create(p_from, p_to));
	}
	// The question keeps its defaults: no motion, no margin, bodies but no areas. Tests change
	// what they need on the returned object.
	static Ref<PhysicsShapeQueryParameters2D> about(const Ref<Shape2D> &p_shape, const Vector2 &p_place) {
		Ref<PhysicsShapeQueryParameters2D> question;
		question.instantiate();
		question->set_shape(p_shape);
		question->set_transform(Transform2D(0, p_place));
		return question;
	}
	static Ref<PhysicsShapeQueryParameters3D> about(const Ref<Shape3D> &p_shape, const Vector3 &p_place) {
		Ref<PhysicsShapeQueryParameters3D> question;
		question.instantiate();
		question->set_shape(p_shape);
		question->set_transform(Transform3D(Basis(), p_place));
		return question;
	}
	/// The names of what was found.
	static std::string names(const TypedArray<Dictionary> &p_found) {
		// Keeps the order of the answer and writes one name per found shape, so a body that is met
		// with two shapes appears twice.
		std::string all;
		for (int64_t i = 0; i < p_found.size(); i++) {
			const Node *node = Object::cast_to<Node>(Dictionary(p_found[i])["collider"]);
			all += (all.empty() ? "" : " ") + std::string(String(node->get_name()).utf8().get_data());
		}
		return all;
	}
};

TEST_F(Queries, RayTellsWhereItMeetsTheNearestBody) {
	// Added before the ball although it lies behind it, so the nearest hit can't be mistaken for
	// the first one added.
	solid<StaticBody2D>("Far", Vector2(200, 0), rectangle(20, 20));
	StaticBody2D *ball = solid<StaticBody2D>("Ball", Vector2(100, 6), circle(10));
	const Dictionary hit = ray(Vector2(), Vector2(1000, 0));
	// The ray passes 6 below the centre of a circle of radius 10. Half the chord is sqrt(100 - 36)
	// = 8, so it enters at 100 - 8 = 92, and the normal is (-8, -6) / 10.
	expect_near(hit["position"], Vector2(92, 0), 1e-4);
	expect_near(hit["normal"], Vector2(-0.8f, -0.6f), 1e-5);
	EXPECT_EQ(Object::cast_to<StaticBody2D>(hit["collider"]), ball);
	EXPECT_EQ(RID(hit["rid"]), ball->get_rid());

	solid<StaticBody3D>("Ball3D", Vector3(100, 6, 0), round<SphereShape3D>(10));
	const Dictionary solid_hit = ray(Vector3(), Vector3(1000, 0, 0));
	expect_near(solid_hit["position"], Vector3(92, 0, 0), 1e-4);
	expect_near(solid_hit["normal"], Vector3(-0.8f, -0.6f, 0), 1e-5);
}

TEST_F(Queries, RayPassesWhatItStartsInOrOnlyTouches) {
	solid<StaticBody2D>("Around", Vector2(), rectangle(100, 100));
	// The rectangle reaches from -50 to 50. A ray that starts inside doesn't report the side
	// through which it leaves.
	EXPECT_TRUE(ray(Vector2(10, 0), Vector2(500, 0)).is_empty());
	EXPECT_TRUE(ray(Vector2(10, 10), Vector2(10, 10)).is_empty());
	EXPECT_TRUE(ray(Vector2(-200, 10), Vector2(-200, 10)).is_empty());
	EXPECT_TRUE(ray(Vector2(-200, 50), Vector2(200, 50)).is_empty()) << "along the side";
	EXPECT_TRUE(ray(Vector2(0, -50), Vector2(0, -100)).is_empty()) << "away from the surface";
	// Starting on the surface counts as a hit only when the ray goes inwards; the line above goes
	// outwards from the same place.
	EXPECT_FALSE(ray(Vector2(0, -50), Vector2(0, 0)).is_empty()) << "from the surface inwards";
	EXPECT_TRUE(ray(Vector2(-200, 0), Vector2(-50.5f, 0)).is_empty()) << "ends before it";
	EXPECT_TRUE(ray(Vector2(NAN, 0), Vector2(10, 0)).is_empty());
	EXPECT_TRUE(ray(Vector2(-200, 0), Vector2(INFINITY, 0)).is_empty());
}

/// Against every kind of shape, turned any way: nothing lies before the hit, and the hit is on the surface.
TEST_F(Queries, RaysAndSweepsMeetEveryShapeAtItsSurface) {
	Ref<ConvexPolygonShape3D> wedge;
	wedge.instantiate();
	PackedVector3Array points;
	// Six corners of a roof and a seventh point inside it: at height 0 the roof is 0.5 wide to
	// either side, so 0.1 lies within. That point must not change the hull.
	for (const Vector3 &point : {Vector3(-1, -1, -1), Vector3(1, -1, -1), Vector3(1, -1, 1), Vector3(-1, -1, 1),
				 Vector3(0, 1, -1), Vector3(0, 1, 1), Vector3(0.1f, 0, 0)}) {
		points.push_back(point);
	}
	wedge->set_points(points);
	const Ref<Shape3D> shapes[] = {box(Vector3(1, 2, 3)), round<SphereShape3D>(1), round<CapsuleShape3D>(0.5f, 3),
			round<CylinderShape3D>(1, 2), wedge};
	std::mt19937 random(3);
	const auto number = [&] { return std::uniform_real_distribution<double>(-1, 1)(random); };
	const auto some_way = [&] { return Point(number(), number(), number()); };
	int hits = 0, misses = 0;
	for (int i = 0; i < 2000; i++) {
		// Turns the shape by up to 3 radians about a random axis, so that faces and edges seldom
		// line up with the axes.
		const auto placed = [&](const Ref<Shape3D> &p_shape, const Point &p_place) {
			const Vector3 axis = Vector3(some_way()).normalized();
			return engine::ShapeAccess::outline_of(p_shape).placed(
					Transform3D(Basis(axis, (real_t)number() * 3), Vector3(p_place)));
		};
		// The target changes every round and the mover every five, which brings up every pair.
		// Round 7 has target 7 % 5 = 2, the capsule, and mover 7 / 5 % 5 = 1, the sphere.
		const Convex target = placed(shapes[i % 5], Point());
		const Point from = some_way().normalized() * 6;
		// From 6 away, the ray ends at a random place within 2 of the origin on each axis, so some
		// rays hit the target and others pass it or fall short.
		const engine::Ray ray(from, some_way() * 2 - from);
		// Measures the distance after a share of the motion, with no help from the functions under
		// test. It is negative where the two overlap.
		const auto gap_at = [&](const Convex &p_mover, double p_share) {
			return gap_between(p_mover, ray.motion * p_share, target).distance;
		};

		engine::Entry entry;
		const bool met = enters(ray, target, entry);
		(met ? hits : misses)++;
		if (met) {
			EXPECT_NEAR(gap_at(ray.start, entry.share), 0.0, 1e-5);
			EXPECT_LT(entry.normal.dot(ray.motion), 0.0);
			EXPECT_NEAR(entry.normal.length(), 1.0, 1e-6);
			// A hundredth along the normal must be a hundredth away from the target. A slanted
			// normal would give less.
			const Gap beside = gap_between(ray.start, ray.motion * entry.share + entry.normal * 0.01, target);
			EXPECT_NEAR(beside.distance, 0.01, 1e-4) << "the normal leads straight away";
		}
		const Convex mover = placed(shapes[i / 5 % 5], from);
		// Finds the share at which the mover is 0.01 deep in the target; a negative answer means
		// that it never gets so deep.
		const double deep = engine::share_until(mover, ray.motion, target, -0.01);
		if (deep >= 0.0) {
			EXPECT_NEAR(gap_at(mover, deep), -0.01, 1e-4);
		}
		for (double share = 0.0; share <= 1.0; share += 0.05) {
			if (!met || share < entry.share) {
				// Before the hit, or along the whole ray if there was none, nothing may overlap.
				// This catches hits that come too late or not at all.
				EXPECT_GT(gap_at(ray.start, share), -1e-5);
			}
			if (deep < 0.0 || share < deep) {
				// The same for the mover, which may be up to 0.01 deep before that share; the rest
				// is for rounding.
				EXPECT_GT(gap_at(mover, share), -0.0101);
			}
		}
	}
	// Both outcomes must occur often, or the checks above would prove little.
	EXPECT_GT(hits, 300);
	EXPECT_GT(misses, 300);
}

TEST_F(Queries, MaskKindAndExclusionsChooseWhoIsAsked) {
	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(50, 0), rectangle(10, 10));
	// Layers are a bit mask, so this is the second layer. The area stays on the first, which lets
	// the mask 2 further down tell them apart.
	wall->set_collision_layer(2);
	Area2D *area = solid<Area2D>("Area", Vector2(20, 0), rectangle(10, 10));
	const Ref<PhysicsRayQueryParameters2D> question = PhysicsRayQueryParameters2D::create(Vector2(), Vector2(100, 0));
	// The ray goes from 0 to 100 and meets the area at 15 and the wall at 45. The same question is
	// asked again after each change.
	const auto first = [&] {
		const Dictionary hit = flat()->intersect_ray(question);
		return hit.is_empty() ? "" : names(Array::make(hit));
	};
	EXPECT_EQ(first(), "Wall");
	question->set_collide_with_areas(true);
	EXPECT_EQ(first(), "Area");
	TypedArray<RID> exclude;
	exclude.push_back(area->get_rid());
	question->set_exclude(exclude);
	EXPECT_EQ(first(), "Wall");
	// Changes the test's own list after it was handed over. The question isn't affected until
	// set_exclude is called again.
	exclude.push_back(wall->get_rid());
	EXPECT_EQ(first(), "Wall") << "the list was copied";
	EXPECT_EQ(question->get_exclude().size(), 1);
	question->set_exclude(exclude);
	EXPECT_EQ(first(), "");
	question->set_exclude(TypedArray<RID>());
	question->set_collision_mask(2);
	EXPECT_EQ(first(), "Wall");
	// Areas are still allowed, but the only one is on a layer that the mask leaves out, so nobody
	// remains.
	question->set_collide_with_bodies(false);
	EXPECT_EQ(first(), "");
}

TEST_F(Queries, ShapesFindEachShapeInTheSameOrder) {
	// Starts far away and comes close only after the others were added, so that its first place in
	// the answers can't come from where it was or when it moved.
	StaticBody2D *first = solid<StaticBody2D>("First", Vector2(300, 0), rectangle(20, 20));
	solid<StaticBody2D>("Second", Vector2(-15, 0), rectangle(20, 20));
	solid<Area2D>("Area", Vector2(), circle(5));
	// The second shape of the same body, with index 1. It makes the name appear twice in the
	// answers.
	CollisionShape2D *more = memnew(CollisionShape2D);
	more->set_shape(circle(3));
	more->set_position(Vector2(0, 30));
	first->add_child(more);
	first->set_position(Vector2(15, 0));
	physics();

	const Ref<PhysicsShapeQueryParameters2D> question = about(circle(40), Vector2());
	EXPECT_EQ(names(flat()->intersect_shape(question)), "First First Second");
	// The limit cuts the list after it has been put in order, so what remains is its beginning.
	EXPECT_EQ(names(flat()->intersect_shape(question, 1)), "First");
	EXPECT_EQ(names(flat()->intersect_shape(question, 0)), "");
	question->set_collide_with_areas(true);
	EXPECT_EQ(names(flat()->intersect_shape(question)), "First First Second Area");

	// Reaches from -5 to 5, exactly up to the near sides of both bodies. Touching isn't
	// overlapping, but a margin of 0.5 makes it so.
	question->set_shape(rectangle(10, 10));
	question->set_collide_with_areas(false);
	EXPECT_EQ(names(flat()->intersect_shape(question)), "") << "it only touches them";
	question->set_margin(0.5f);
	EXPECT_EQ(names(flat()->intersect_shape(question)), "First Second");

	Ref<PhysicsPointQueryParameters2D> place;
	place.instantiate();
	// 1 away from the centre of the small circle at (15, 30), and outside the rectangle, which
	// ends at y = 10.
	place->set_position(Vector2(15, 31));
	EXPECT_EQ(names(flat()->intersect_point(place)), "First");
	EXPECT_EQ((int)Dictionary(flat()->intersect_point(place)[0])["shape"], 1);
}

TEST_F(Queries, SweepsEndWhereTheyOverlap) {
	solid<StaticBody2D>("Wall", Vector2(150, 0), rectangle(100, 1000));
	// Its upper side is at y = 10, where the circle touches it along the whole motion. It must
	// neither stop the sweep nor show up in the answers.
	solid<StaticBody2D>("Beside", Vector2(0, 60), rectangle(10000, 100));
	const Ref<PhysicsShapeQueryParameters2D> question = about(circle(10), Vector2());
	question->set_motion(Vector2(200, 0));
	PackedFloat32Array shares = flat()->cast_motion(question);
	ASSERT_EQ(shares.size(), 2);
	// The wall begins at x = 100 and the radius is 10, so they meet when the centre is at 90, and
	// 90 / 200 = 0.45. The first share is still free, while the second already overlaps.
	EXPECT_NEAR(shares[0], 0.45, 1e-6);
	EXPECT_GT(shares[1], shares[0]);
	EXPECT_LT(shares[1], 0.4501);

	// Puts the question's shape at a share of its motion and leaves it there. The calls after this
	// depend on the last place, which overlaps the wall.
	const auto at = [&](float p_share) {
		question->set_transform(Transform2D(0, question->get_motion() * p_share));
		return names(flat()->intersect_shape(question));
	};
	EXPECT_EQ(at(shares[0]), "");
	EXPECT_EQ(at(shares[1]), "Wall");
	const Dictionary rest = flat()->get_rest_info(question);
	expect_near(rest["point"], Vector2(100, 0), 0.01);
	expect_near(rest["normal"], Vector2(-1, 0));
	EXPECT_EQ((uint64_t)rest["collider_id"], Object::cast_to<Object>(rest["collider"])->get_instance_id());

	// Out of the wall that it is in by now, and nothing else in the way.
	question->set_motion(Vector2(-500, 0));
	shares = flat()->cast_motion(question);
	// Both shares at 1 mean that the whole motion is free. A body that the shape already overlaps
	// doesn't hold it back.
	EXPECT_EQ(shares[0], 1.0f);
	EXPECT_EQ(shares[1], 1.0f);
}

/// Single precision is coarse far from the origin and on long ways; the answer must still lead to an overlap.
TEST_F(Queries, SweepsOverlapAlsoFarAwayAndOnLongWays) {
	std::mt19937 random(5);
	const auto number = [&](double p_most) {
		return (real_t)std::uniform_real_distribution<double>(-p_most, p_most)(random);
	};
	for (int i = 0; i < 300; i++) {
		// Goes through 1, 10, 100, 1000 and 10000, so that places and motions range from small to
		// very large.
		const real_t scale = (real_t)std::pow(10, i % 5);
		const Vector3 wall_at = Vector3(number(1), number(1), number(1)) * scale;
		StaticBody3D *wall = solid<StaticBody3D>(
				"Wall", wall_at, i % 2 ? box(Vector3(1, 1, 1)) : round<SphereShape3D>(1), number(180));
		// At least 3 away along x, so they don't overlap at first, and at most 0.4 to either side,
		// so the sweep can't miss.
		const Vector3 from = wall_at + Vector3(3 + std::abs(number(1)) * scale, number(0.4), number(0.4));
		const Ref<PhysicsShapeQueryParameters3D> question =
				about(i % 3 ? round<SphereShape3D>(0.5f) : box(Vector3(1, 1, 1)), from);
		// One and a half times the way to the wall's centre, so the sweep goes right through it
		// and has to stop on the way.
		question->set_motion((wall_at - from) * 1.5f);
		const PackedFloat32Array shares = solid_space()->cast_motion(question);
		ASSERT_LT(shares[1], 1.0f);
		// Works out the place in single precision, as a user would. Rounding must not undo the
		// answer: here they overlap, and at the first share they don't.
		question->set_transform(Transform3D(Basis(), from + question->get_motion() * shares[1]));
		EXPECT_EQ(names(solid_space()->intersect_shape(question)), "Wall") << i;
		EXPECT_FALSE(solid_space()->get_rest_info(question).is_empty());
		question->set_transform(Transform3D(Basis(), from + question->get_motion() * shares[0]));
		EXPECT_EQ(names(solid_space()->intersect_shape(question)), "") << i;
		// Deleted in every round, or the next ones would meet several walls.
		memdelete(wall);
	}
}

TEST_F(Queries, RestTellsTheDeepestTouchWhereItIs) {
	solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box(Vector3(100, 2, 100)));
	solid<StaticBody3D>("Peg", Vector3(3, 0.2f, 2), round<SphereShape3D>(0.5f));
	// The lower side is at 0.5. The floor ends at 0 and isn't touched; the peg's top is at 0.2 +
	// 0.5 = 0.7, so it is the only contact, 0.2 deep.
	const Ref<PhysicsShapeQueryParameters3D> question = about(box(Vector3(10, 2, 10)), Vector3(0, 1.5f, 0));
	Dictionary rest = solid_space()->get_rest_info(question);
	expect_near(rest["point"], Vector3(3, 0.7f, 2), 0.02);
	expect_near(rest["normal"], Vector3(0, 1, 0));
	// The lower side is now at -0.5, which is 0.5 deep in the floor and 1.2 in the peg, so the peg
	// wins.
	question->set_transform(Transform3D(Basis(), Vector3(0, 0.5f, 0)));
	// The motion must not matter: at its end the box would touch nothing.
	question->set_motion(Vector3(0, 100, 0));
	rest = solid_space()->get_rest_info(question);
	EXPECT_EQ(String(Object::cast_to<Node>(rest["collider"])->get_name()), "Peg");
	question->set_transform(Transform3D(Basis(), Vector3(0, 5, 0)));
	EXPECT_TRUE(solid_space()->get_rest_info(question).is_empty());
}

TEST_F(Queries, MovedBodiesAreFoundOnceTheTreeHasTold) {
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(), box(Vector3(1, 1, 1)));
	// Looks straight down through the x in question, so it finds the body only where the space
	// believes it to be.
	const auto is_at = [&](double p_x) {
		return !ray(Vector3((real_t)p_x, 5, 0), Vector3((real_t)p_x, -5, 0)).is_empty();
	};
	EXPECT_TRUE(is_at(0));
	hero->set_position(Vector3(10, 0, 0));
	// The space still has the old place, since a new position reaches it with a forced update or a
	// frame.
	EXPECT_TRUE(is_at(0));
	hero->force_update_transform();
	EXPECT_TRUE(is_at(10));
	EXPECT_FALSE(is_at(0));
	hero->set_position(Vector3(20, 0, 0));
	tree->set_pause(true);
	physics();
	EXPECT_TRUE(is_at(20)) << "also while the game is paused";
	// Taking the body out of the tree takes it out of the space at once. It then belongs to the
	// test, which deletes it below.
	root->remove_child(hero);
	EXPECT_FALSE(is_at(20));
	memdelete(hero);
}

TEST_F(Queries, QuestionsWithoutAShapeSaySo) {
	solid<StaticBody2D>("Wall", Vector2(), rectangle(100, 100));
	EXPECT_TRUE(flat()->intersect_shape(about(Ref<Shape2D>(), Vector2())).is_empty());
	EXPECT_TRUE(flat()->cast_motion(about(Ref<Shape2D>(), Vector2())).is_empty());
	EXPECT_TRUE(flat()->get_rest_info(about(Ref<Shape2D>(), Vector2())).is_empty());
	EXPECT_EQ(take_errors(), 3u);
	EXPECT_TRUE(flat()->intersect_shape(about(circle(10), Vector2(NAN, 0))).is_empty());
	// A place that isn't a number meets nothing, so the sweep counts as free. Without a shape, as
	// above, there are no shares at all.
	EXPECT_EQ(flat()->cast_motion(about(circle(10), Vector2(0, NAN)))[1], 1.0f);
}

// Polygons.

double area_of(const PackedVector2Array &p_corners) {
	// Adds up the cross products of neighbouring corners, which gives twice the area, with a sign
	// for the direction. Starting with the last corner closes the outline; a square of 10 gives
	// 200 and so 100. Needs at least one corner.
	double twice = 0.0;
	Vector2 before = p_corners[p_corners.size() - 1];
	for (const Vector2 &corner : p_corners) {
		twice += (double)before.x * corner.y - (double)before.y * corner.x;
		before = corner;
	}
	return std::abs(twice) / 2;
}

TEST(Polygons, AreCutIntoFewConvexParts) {
	const struct {
		const char *name;
		PackedVector2Array polygon;
		// An upper limit, so a better cut still passes. 0 means that the outline must yield no
		// parts at all.
		size_t most_parts;
	} cases[] = {
			{"square", corners({{0, 0}, {10, 0}, {10, 10}, {0, 10}}), 1},
			{"the other way round", corners({{0, 0}, {0, 10}, {10, 10}, {10, 0}}), 1},
			{"corners twice and in a side", corners({{0, 0}, {5, 0}, {10, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}), 1},
			{"L", corners({{0, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 20}, {0, 20}}), 2},
			{"comb",
					corners({{0, 0}, {70, 0}, {70, 30}, {60, 30}, {60, 10}, {50, 10}, {50, 30}, {40, 30}, {40, 10},
							{30, 10}, {30, 30}, {20, 30}, {20, 10}, {10, 10}, {10, 30}, {0, 30}}),
					8},
			{"ring with a slit",
					corners({{0, 0}, {30, 0}, {30, 30}, {0, 30}, {0, 0}, {10, 10}, {10, 20}, {20, 20}, {20, 10},
							{10, 10}}),
					8},
			{"nothing", corners({}), 0},
			{"a line", corners({{0, 0}, {10, 0}, {20, 0}}), 0},
			{"crossed", corners({{0, 0}, {10, 10}, {10, 0}, {0, 10}}), 0},
	};
	for (const auto &[name, polygon, most_parts] : cases) {
		const std::vector<PackedVector2Array> parts = engine::convex_parts(polygon);
		EXPECT_LE(parts.size(), most_parts) << name;
		EXPECT_EQ(parts.empty(), most_parts == 0) << name;
		double area = 0.0;
		for (const PackedVector2Array &part : parts) {
			area += area_of(part);
		}
		if (most_parts) {
			// Together the parts must have the area of the outline, 300 for the L, so none may be
			// missing or counted twice. The slit of the ring is walked in both directions and
			// cancels itself out: 900 - 100 = 800.
			EXPECT_NEAR(area, area_of(polygon), 1e-6) << name;
		}
	}
}

TEST_F(Queries, ConcavePolygonsCollideAsTheyLook) {
	StaticBody2D *body = memnew(StaticBody2D);
	CollisionPolygon2D *polygon = memnew(CollisionPolygon2D);
	// Two arms, each 20 thick, around an empty corner. The hull would reach y = 60 at x = 60, so a
	// hit at 20 shows that the outline isn't filled up.
	polygon->set_polygon(corners({{0, 0}, {100, 0}, {100, 20}, {20, 20}, {20, 100}, {0, 100}}));
	body->add_child(polygon);
	root->add_child(body);
	expect_near(ray(Vector2(60, 200), Vector2(60, -50))["position"], Vector2(60, 20));
	expect_near(ray(Vector2(200, 60), Vector2(-50, 60))["position"], Vector2(20, 60));
	// The centre is 40 away from both arms and the radius is 30, so it fits although it lies
	// within the hull.
	EXPECT_EQ(names(flat()->intersect_shape(about(circle(30), Vector2(60, 60)))), "") << "in the corner";
	polygon->set_disabled(true);
	EXPECT_TRUE(ray(Vector2(60, 200), Vector2(60, -50)).is_empty());
	polygon->set_disabled(false);
	polygon->set_polygon(corners({{0, 0}, {10, 0}, {10, 10}}));
	EXPECT_TRUE(ray(Vector2(60, 200), Vector2(60, -50)).is_empty());
	// Moves the small triangle to x 55 to 65, under the ray at 60 that missed it before.
	polygon->set_position(Vector2(55, 0));
	EXPECT_FALSE(ray(Vector2(60, 200), Vector2(60, -50)).is_empty());
	polygon->set_polygon(corners({{0, 0}, {10, 0}}));
	EXPECT_TRUE(ray(Vector2(60, 200), Vector2(60, -50)).is_empty());
	// Three corners in a line have no area either. Between them, this and the two corners above
	// give one error.
	polygon->set_polygon(corners({{0, 0}, {10, 0}, {20, 0}}));
	EXPECT_EQ(take_errors(), 1u);

	StaticBody3D *cliff = memnew(StaticBody3D);
	CollisionPolygon3D *side = memnew(CollisionPolygon3D);
	side->set_polygon(corners({{0, 0}, {10, 0}, {10, 2}, {2, 2}, {2, 10}, {0, 10}}));
	// The depth is spread evenly about z = 0, so 4 reaches from -2 to 2: a ray at 1.9 hits and one
	// at 2.1 passes. With 6 it reaches 3, and the second ray hits too.
	side->set_depth(4);
	cliff->add_child(side);
	root->add_child(cliff);
	expect_near(ray(Vector3(6, 20, 1.9f), Vector3(6, -5, 1.9f))["position"], Vector3(6, 2, 1.9f));
	expect_near(ray(Vector3(1, 6, 20), Vector3(1, 6, -20))["position"], Vector3(1, 6, 2));
	EXPECT_TRUE(ray(Vector3(6, 20, 2.1f), Vector3(6, -5, 2.1f)).is_empty());
	side->set_depth(6);
	EXPECT_FALSE(ray(Vector3(6, 20, 2.1f), Vector3(6, -5, 2.1f)).is_empty());
}

TEST_F(Queries, ShapesOfPointsCollideAsTheirHull) {
	Ref<ConvexPolygonShape2D> triangle;
	triangle.instantiate();
	triangle->set_points(corners({{0, -10}, {10, 10}, {-10, 10}}));
	StaticBody2D *body = solid<StaticBody2D>("Stretched", Vector2(), triangle);
	// Stretched, the right side runs from (0, -10) to (40, 10) and has y = 0 at x = 20. The normal
	// must stand upright on the stretched side, so it can't be had by stretching the old normal.
	body->set_scale(Vector2(4, 1));
	body->force_update_transform();
	const Dictionary hit = ray(Vector2(20, -50), Vector2(20, 50));
	expect_near(hit["position"], Vector2(20, 0));
	expect_near(hit["normal"], Vector2(20, -40).normalized());
	// The shape's own rectangle doesn't know the scale of the body.
	EXPECT_EQ(triangle->get_rect(), Rect2(-10, -10, 20, 20));

	StaticBody3D *folded = solid<StaticBody3D>("Folded", Vector3(), box(Vector3(1, 1, 1)));
	folded->set_scale(Vector3(1, 0, 1));
	folded->force_update_transform();
	EXPECT_TRUE(ray(Vector3(0, 5, 0), Vector3(0, -5, 0)).is_empty()) << "scaled to nothing";

	// Only the eight corners of 27 points matter, and only three ways across sides and along edges.
	std::vector<Point> grid;
	for (int i = 0; i < 27; i++) {
		// Counts through a 3 by 3 by 3 grid: 0 gives (0, 0, 0), 14 gives (2, 1, 1) and 26 gives
		// (2, 2, 2).
		grid.push_back(Point(i % 3, i / 3 % 3, i / 9));
	}
	const Convex cube = engine::hull_of(grid);
	EXPECT_EQ(cube.faces.size(), 3u);
	EXPECT_EQ(cube.edges.size(), 3u);

	Ref<ConvexPolygonShape3D> flat_one;
	flat_one.instantiate();
	PackedVector3Array points;
	// Four points in one plane enclose no volume, so the hull can't be hit, even by a ray straight
	// through its middle.
	for (const Vector3 &point : {Vector3(0, 0, 0), Vector3(1, 0, 0), Vector3(1, 1, 0), Vector3(0, 1, 0)}) {
		points.push_back(point);
	}
	flat_one->set_points(points);
	StaticBody3D *nothing = solid<StaticBody3D>("Flat", Vector3(), flat_one);
	EXPECT_TRUE(ray(Vector3(0.5f, 0.5f, 5), Vector3(0.5f, 0.5f, -5)).is_empty());
	EXPECT_FALSE(flat_one->get_debug_mesh()->get_aabb().has_volume());
	memdelete(nothing);
}

TEST_F(Queries, DebugMeshIsAsBigAsItsShape) {
	EXPECT_EQ(box(Vector3(4, 2, 6))->get_debug_mesh()->get_aabb(), AABB(Vector3(-2, -1, -3), Vector3(4, 2, 6)));
	// The height of 3 includes the round ends, so the box goes from -1.5 to 1.5. It is compared
	// approximately because points on curves are rounded.
	const AABB capsule_box = round<CapsuleShape3D>(0.5f, 3)->get_debug_mesh()->get_aabb();
	EXPECT_TRUE(capsule_box.is_equal_approx(AABB(Vector3(-0.5f, -1.5f, -0.5f), Vector3(1, 3, 1))));
}

} // namespace
