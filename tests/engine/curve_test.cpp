// Curves: the height between points, the length of paths and places along them, and the files that the real engine's editor
// writes.
#include "stage.h"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <cmath>
#include <cstdio>

using namespace stage;

class CurveTest : public Stage {};

TEST_F(CurveTest, BendsBetweenPointsAsTheirTangentsSay) {
	const Ref<Curve> curve(memnew(Curve));
	EXPECT_EQ(curve->sample(0.5f), 0);
	// Has to come before the points, since a point beyond the domain is pushed back to its edge.
	curve->set_max_domain(4);
	// add_point returns the index after sorting by x. That is why the second point, further left,
	// also gets 0, and the last one, moved from x = 9 to 4, gets 3.
	EXPECT_EQ(curve->add_point(Vector2(3, 5), 0, 0, Curve::TANGENT_LINEAR), 0);
	EXPECT_EQ(curve->add_point(Vector2(0, 0)), 0);
	EXPECT_EQ(curve->add_point(Vector2(1, 1), 0, 0, Curve::TANGENT_FREE, Curve::TANGENT_LINEAR), 1);
	EXPECT_EQ(curve->add_point(Vector2(9, 6), 3), 3) << "pushed back into the domain";
	// From 0 to 1 both tangents are flat, so 0.25 gives 3 * 0.0625 - 2 * 0.015625 = 0.15625. From
	// 1 to 3 both sides are linear with a slope of 2. From 3 to 4 the curve starts flat and
	// arrives with a slope of 3, giving 5.125 halfway. Outside the domain the end heights hold.
	const std::pair<float, float> heights[] = {{-1, 0}, {0, 0}, {0.25f, 0.15625f}, {0.5f, 0.5f}, {1, 1}, {1.5f, 2},
			{3, 5}, {3.5f, 5.125f}, {4, 6}, {5, 6}};
	for (const auto &[offset, height] : heights) {
		EXPECT_FLOAT_EQ(curve->sample(offset), height) << "at " << offset;
	}
}

TEST_F(CurveTest, AFileOfTheRealEngineStaysAsItIs) {
	const char *const written = R"([gd_resource type="Curve" format=3]

[resource]
_limits = [0.0, 1.0, 0.0, 2.0]
_data = [Vector2(0, 0.25), 0.0, 0.5, 0, 1, Vector2(2, 1.25), 0.5, 0.0, 1, 0]
point_count = 2
)";
	// The file object is a temporary that closes at the end of the statement, so the text is on
	// disk before it is loaded.
	FileAccess::open("user://curve.tres", FileAccess::WRITE)->store_string(written);
	const Ref<Curve> curve = ResourceLoader::get_singleton()->load("user://curve.tres");
	ASSERT_TRUE(curve.is_valid());
	// Both tangents equal the slope of 0.5 between the points, so the curve is a straight line:
	// 0.25 + 0.5 = 0.75.
	EXPECT_FLOAT_EQ(curve->sample(1), 0.75f);
	EXPECT_EQ(ResourceSaver::get_singleton()->save(curve, "user://curve.tres"), OK);
	EXPECT_EQ(FileAccess::open("user://curve.tres", FileAccess::READ)->get_as_text(), written);
}

TEST_F(CurveTest, AStraightPathIsMeasuredExactly) {
	const Ref<Curve2D> path(memnew(Curve2D));
	EXPECT_EQ(path->get_baked_length(), 0);
	// With no points there is nothing to sample, so the origin comes back along with one error.
	EXPECT_EQ(path->sample_baked(1), Vector2());
	EXPECT_EQ(take_errors(), 1u) << "there is no line yet";
	path->add_point(Vector2(10, 0));
	EXPECT_EQ(path->get_baked_length(), 0);
	// A single point has no length, so whatever the offset, the answer is that point.
	EXPECT_EQ(path->sample_baked(7, true), Vector2(10, 0));
	path->add_point(Vector2(110, 0));
	path->add_point(Vector2(110, 50));
	EXPECT_EQ(path->get_baked_length(), 150);
	// Offsets are distances along the path. 125 is 25 past the corner at 100, and offsets before
	// the start or past the end stay at the end points.
	const std::pair<float, Vector2> places[] = {{-5, Vector2(10, 0)}, {50, Vector2(60, 0)}, {100, Vector2(110, 0)},
			{125, Vector2(110, 25)}, {999, Vector2(110, 50)}};
	for (const auto &[offset, place] : places) {
		EXPECT_EQ(path->sample_baked(offset), place) << offset;
		// Smooth sampling must not round off the corner or drift from the straight parts.
		EXPECT_EQ(path->sample_baked(offset, true), place) << offset;
	}
	// The nearest place is (60, 0), which is 50 from the start at x = 10.
	EXPECT_EQ(path->get_closest_offset(Vector2(60, -20)), 50);
	EXPECT_EQ(path->get_closest_point(Vector2(400, 25)), Vector2(110, 25));
	EXPECT_EQ(path->get_closest_offset(Vector2(-9, 9)), 0);

	// The measured length is kept between calls, so an edit has to discard it. The second leg
	// grows from 50 to 100.
	path->set_point_position(2, Vector2(110, 100));
	EXPECT_EQ(path->get_baked_length(), 200) << "it is measured anew";
}

TEST_F(CurveTest, HandlesBendAPath) {
	const Ref<Curve3D> path(memnew(Curve3D));
	// As near to a quarter of a circle as handles can draw.
	constexpr float HANDLE = 5.522848f;
	path->add_point(Vector3(10, 0, 0), Vector3(), Vector3(0, 0, HANDLE));
	// Handles are relative to their point. This is the incoming one, and it mirrors the outgoing
	// handle of the first point.
	path->add_point(Vector3(0, 0, 10), Vector3(HANDLE, 0, 0));
	// A quarter of a circle with radius 10 is 2π * 10 / 4 = 5π, about 15.7. The loop below runs
	// slightly past that, where the end point still has the distance 10.
	EXPECT_NEAR(path->get_baked_length(), 5 * Math_PI, 0.01);
	for (float offset = 0; offset < 16; offset += 0.3f) {
		EXPECT_NEAR(path->sample_baked(offset, true).length(), 10, 0.005) << offset;
	}
	const float diagonal = 10 * std::sqrt(0.5f);
	EXPECT_TRUE(path->sample_baked(path->get_baked_length() / 2, true).is_equal_approx(Vector3(diagonal, 0, diagonal)));
	// The place lies above the diagonal, so by symmetry the middle of the path is nearest. The
	// result may be off by half the spacing of the baked points.
	EXPECT_NEAR(
			path->get_closest_offset(Vector3(3, 4, 3)), path->get_baked_length() / 2, path->get_bake_interval() / 2);
}

TEST_F(CurveTest, ASceneBringsItsPaths) {
	const char *const written = R"([gd_scene format=3]

[sub_resource type="Curve2D" id="Curve2D_a"]
_data = {
"points": PackedVector2Array(0, 0, 0, 0, 5, 5, 0, 0, 0, 0, 45, 5)
}
point_count = 2

[sub_resource type="Curve3D" id="Curve3D_b"]
_data = {
"points": PackedVector3Array(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 4),
"tilts": PackedFloat32Array(0.5, 0)
}
point_count = 2

[node name="Level" type="Node"]

[node name="Flat" type="Path2D" parent="."]
curve = SubResource("Curve2D_a")

[node name="Deep" type="Path3D" parent="."]
curve = SubResource("Curve3D_b")
)";
	FileAccess::open("user://level.tscn", FileAccess::WRITE)->store_string(written);
	const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load("user://level.tscn");
	ASSERT_TRUE(scene.is_valid());
	Node *level = scene->instantiate();
	// Each point is stored as its two handles and then its position, so the path runs from (5, 5)
	// to (45, 5).
	EXPECT_EQ(Object::cast_to<Path2D>(level->get_node_or_null("Flat"))->get_curve()->get_baked_length(), 40);
	const Ref<Curve3D> deep = Object::cast_to<Path3D>(level->get_node_or_null("Deep"))->get_curve();
	// From the origin to (0, 3, 4) the length is 5.
	EXPECT_EQ(deep->get_baked_length(), 5);
	EXPECT_EQ(Dictionary(deep->get("_data"))["tilts"], Variant(PackedFloat32Array{0.5f, 0}));
	// The level was never added to the tree, so the test has to delete it itself.
	memdelete(level);
}
