// Gradients: the colour between points, and the files that the real engine's editor writes.
#include "stage.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <cstdio>

using namespace stage;

// Samples gradients that are new, filled out of order, emptied or loaded from a text resource, and
// compares the colours with ones worked out by hand. The last test also saves what it loaded and
// expects the same text back.
class GradientTest : public Stage {};

TEST_F(GradientTest, BlendsOrJumpsBetweenPointsInAnyOrder) {
	const Ref<Gradient> gradient(memnew(Gradient));
	EXPECT_EQ(gradient->sample(0.25f), Color(0.25f, 0.25f, 0.25f)) << "a new one goes from black to white";

	const Color red(1, 0, 0), green(0, 1, 0), clear(0, 0, 1, 0);
	// Offsets and colours pair up by index, not by size: clear lies at 0.75, red at 0.25 and green
	// at 0.5.
	gradient->set_offsets(PackedFloat32Array({0.75f, 0.25f, 0.5f}));
	gradient->set_colors(PackedColorArray({clear, red, green}));
	struct Case {
		float offset;
		Color blended;
		Color jumped;
	};
	// 0.375 is half way from red to green, hence (0.5, 0.5, 0) when blended, while a jump keeps
	// the colour of the point before it. Outside the points the nearest end's colour holds.
	const Case cases[] = {{-1, red, red}, {0.25f, red, red}, {0.375f, Color(0.5f, 0.5f, 0), red}, {0.5f, green, green},
			{0.625f, Color(0, 0.5f, 0.5f, 0.5f), green}, {0.75f, clear, clear}, {2, clear, clear}};
	for (const Case &each : cases) {
		gradient->set_interpolation_mode(Gradient::GRADIENT_INTERPOLATE_LINEAR);
		EXPECT_EQ(gradient->sample(each.offset), each.blended) << "at " << each.offset;
		gradient->set_interpolation_mode(Gradient::GRADIENT_INTERPOLATE_CONSTANT);
		EXPECT_EQ(gradient->sample(each.offset), each.jumped) << "at " << each.offset;
	}
}

TEST_F(GradientTest, AnEmptyOneIsBlackAndSaysSo) {
	const Ref<Gradient> gradient(memnew(Gradient));
	gradient->set_offsets(PackedFloat32Array());
	EXPECT_EQ(gradient->get_point_count(), 0);
	EXPECT_EQ(gradient->sample(0.5f), Color(0, 0, 0));
	EXPECT_EQ(gradient->get_color(0), Color(0, 0, 0));
	// Exactly two errors must come from the lines above, though the colours still come back as
	// opaque black.
	EXPECT_EQ(take_errors(), 2u);
}

TEST_F(GradientTest, AFileOfTheRealEngineStaysAsItIs) {
	const char *const written = R"([gd_resource type="Gradient" format=3]

[resource]
interpolation_mode = 1
offsets = PackedFloat32Array(0, 0.5, 0.75)
colors = PackedColorArray(1, 0, 0, 1, 0, 1, 0, 1, 0, 0, 1, 0.5)
)";
	// The temporary FileAccess is released at the end of this statement, which closes the file
	// before it is loaded.
	FileAccess::open("user://gradient.tres", FileAccess::WRITE)->store_string(written);
	const Ref<Gradient> gradient = ResourceLoader::get_singleton()->load("user://gradient.tres");
	ASSERT_TRUE(gradient.is_valid());
	// Mode 1 is the constant one, so 0.7 still has the green of 0.5 and nothing of the point at
	// 0.75.
	EXPECT_EQ(gradient->sample(0.7f), Color(0, 1, 0));
	EXPECT_EQ(ResourceSaver::get_singleton()->save(gradient, "user://gradient.tres"), OK);
	EXPECT_EQ(FileAccess::open("user://gradient.tres", FileAccess::READ)->get_as_text(), written);
}
