// Curves: the height between points, the order of points, and the files that the real engine's editor writes.
#include "stage.h"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <cstdio>

using namespace stage;

class CurveTest : public Stage {};

TEST_F(CurveTest, BendsBetweenPointsAsTheirTangentsSay) {
	const Ref<Curve> curve(memnew(Curve));
	EXPECT_EQ(curve->sample(0.5f), 0);
	curve->set_max_domain(4);
	EXPECT_EQ(curve->add_point(Vector2(3, 5), 0, 0, Curve::TANGENT_LINEAR), 0);
	EXPECT_EQ(curve->add_point(Vector2(0, 0)), 0);
	EXPECT_EQ(curve->add_point(Vector2(1, 1), 0, 0, Curve::TANGENT_FREE, Curve::TANGENT_LINEAR), 1);
	EXPECT_EQ(curve->add_point(Vector2(9, 6), 3), 3) << "pushed back into the domain";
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
	engine::platform().user_folder = testing::TempDir().c_str();
	FileAccess::open("user://curve.tres", FileAccess::WRITE)->store_string(written);
	const Ref<Curve> curve = ResourceLoader::get_singleton()->load("user://curve.tres");
	ASSERT_TRUE(curve.is_valid());
	EXPECT_FLOAT_EQ(curve->sample(1), 0.75f);
	EXPECT_EQ(ResourceSaver::get_singleton()->save(curve, "user://curve.tres"), OK);
	EXPECT_EQ(FileAccess::open("user://curve.tres", FileAccess::READ)->get_as_text(), written);
	std::remove((testing::TempDir() + "curve.tres").c_str());
}
