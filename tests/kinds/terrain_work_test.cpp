// What the add-on's scripts have computed for whole terrains: places for things, what draws them, what collides with them.
#include "kinds/tiles/terrain_work.h"
#include "stage.h"

#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>

using namespace stage;

// Checks three static functions of SCTerrainWork against worked numbers. place_things scatters
// things over a square grid of heights and gives six floats for each; pack_things and solid_faces
// take such rows and make drawing data per chunk and collision triangles. A row starts with the
// position, its fourth float is a size and its sixth a random number.
class TerrainWorkTest : public Stage {
protected:
	/// 20 metres wide, three samples a side.
	static PackedFloat32Array ground(std::initializer_list<float> p_heights = {0, 0, 0, 0, 0, 0, 0, 0, 0}) {
		PackedFloat32Array heights;
		for (const float height : p_heights) {
			heights.push_back(height);
		}
		return heights;
	}
	static void expect_begin(const PackedFloat32Array &p_floats, const std::vector<double> &p_expected) {
		// A failed ASSERT leaves only this helper, which is enough to keep the loop from reading
		// past the end.
		ASSERT_GE(p_floats.size(), (int64_t)p_expected.size());
		for (size_t i = 0; i < p_expected.size(); i++) {
			EXPECT_NEAR(p_floats[(int64_t)i], p_expected[i], 1e-5) << i;
		}
	}
};

TEST_F(TerrainWorkTest, ASeedGivesTheSamePlacesEverywhere) {
	using W = SCTerrainWork;
	const PackedFloat32Array spread = W::place_things(ground(), 3, 10, 0.05, 42, 0, 0, 0, false);
	// 20 by 20 metres at 0.05 things per square metre make 20 things.
	EXPECT_EQ(spread.size(), 20 * 6);
	expect_begin(spread, {5.2311657, 0, -1.6382543, 1.0188693, 1.6721662, 0.9597072, -1.8167994, 0, 5.9201636});
	expect_begin(W::place_things(ground(), 3, 10, 0.05, 42, 0, 0, 0, true), {7.8878693, 0, -8.8299150});
}

TEST_F(TerrainWorkTest, ThingsKeepToTheGroundTheyAreMeantFor) {
	using W = SCTerrainWork;
	// The right half rises by 45 degrees, from 0 to 10.
	const PackedFloat32Array slope = ground({0, 0, 10, 0, 0, 10, 0, 0, 10});
	const auto place = [&](double p_keep, double p_lowest, double p_steepest) {
		return W::place_things(slope, 3, 10, 0.5, 7, p_keep, p_lowest, p_steepest, false);
	};
	const auto least_and_most_x = [](const PackedFloat32Array &p_places) {
		// Starts inside out, so that the first place replaces both ends.
		Vector2 range(100, -100);
		for (int64_t i = 0; i < p_places.size(); i += 6) {
			range = Vector2(MIN(range.x, p_places[i]), MAX(range.y, p_places[i]));
		}
		return range;
	};
	// Steepness is rise over run: the right half has 1, which is over 0.9. In radians, 45 degrees
	// would be 0.785 and pass.
	EXPECT_LE(least_and_most_x(place(0, -1, 0.9)).y, 0);
	// On the slope the height equals x, so a lowest height of 5 means an x of at least 5.
	EXPECT_GE(least_and_most_x(place(0, 5, 2)).x, 5);
	EXPECT_TRUE(place(15, -1, 2).is_empty());
	EXPECT_TRUE(place(0, -1, -1).is_empty());

	struct Case {
		int64_t side;
		double step, per_m2;
	};
	// Side 4 needs 16 heights and gets 9, and a step of 0.01 leaves too little ground for one
	// thing. The square of 1 << 32 wraps to 0 in 64 bits, so multiplying sides is no check by
	// itself.
	for (const Case &each : {Case{1, 10, 1}, Case{3, 0, 1}, Case{3, 10, 0}, Case{4, 10, 1}, Case{3, 0.01, 1},
				 Case{INT64_MAX, 10, 1}, Case{1ll << 32, 10, 1}, Case{3, NAN, 1}}) {
		EXPECT_TRUE(W::place_things(ground(), each.side, each.step, each.per_m2, 1, 0, 0, 1, true).is_empty());
	}
	EXPECT_TRUE(W::place_things(ground(), 3, 1e9, 1, 1, 0, 0, 1, false).is_empty());
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(TerrainWorkTest, PlacesArePackedIntoChunks) {
	using W = SCTerrainWork;
	// Two whole rows and five loose floats, which must not become a third place.
	const PackedFloat32Array places = ground({-0.5, 3, 0.25, 1, 0, 0.5, /**/ 0, 0, 0, 1, 0, 0.25, /**/ 9, 9, 9, 9, 9});
	const Dictionary chunks = W::pack_things(places, 2, -0.25, Color(1, 0.5, 0), 0.5, 1, PackedColorArray(), 1);
	EXPECT_EQ(chunks.keys(), Array::make(Vector2i(-1, 0), Vector2i(0, 0)));
	// Size 1 times 2 gives the scale, and the height is 3 - 0.25 * 2 = 2.5. The last float is the
	// random number.
	expect_begin(chunks[Vector2i(-1, 0)], {2, 0, 0, -0.5, 0, 2, 0, 2.5, 0, 0, 2, 0.25, 1, 0.5, 0, 0.5});
	const PackedColorArray palette = {Color(1, 0, 0), Color(0, 1, 0)};
	const PackedFloat32Array tinted = W::pack_things(places, 1, 0, Color(), -1, 0, palette, 10)[Vector2i(-1, 0)];
	// Random number 0.5 times two colours picks index 1, green.
	EXPECT_EQ(Color(tinted[12], tinted[13], tinted[14], tinted[15]), Color(0, 1, 0, 0.5));
	EXPECT_TRUE(W::pack_things(places, 1, 0, Color(), 0, 1, palette, 0).is_empty());
	// A random number that no place of ours has.
	W::pack_things(ground({0, 0, 0, 1, 0, -7}), 1, 0, Color(), -1, 0, palette, 1);
	W::pack_things(ground({0, 0, 0, 1, 0, NAN}), 1, 0, Color(), -1, 0, palette, 1);
}

TEST_F(TerrainWorkTest, ThingsAreSolid) {
	const PackedFloat32Array places = ground({1, 0, 2, 2, 0, 0});
	const PackedVector3Array boulder = SCTerrainWork::solid_faces(places, 0, 5, 0.5);
	// Twelve triangles: one up to the tip and one down to the bottom for each of six sides.
	ASSERT_EQ(boulder.size(), 36);
	EXPECT_TRUE(boulder[0].is_equal_approx(Vector3(1, 0.75, 2)));
	EXPECT_TRUE(boulder[2].is_equal_approx(Vector3(1.665, 0.2, 2)));
	EXPECT_TRUE(boulder[3].is_equal_approx(Vector3(1, -0.13, 2)));
	const PackedVector3Array trunk = SCTerrainWork::solid_faces(places, 0.5, 5, 0.5);
	// Six sides of nine corners: two triangles for the side, then one of the lid, which starts at
	// its middle.
	ASSERT_EQ(trunk.size(), 54);
	EXPECT_TRUE(trunk[0].is_equal_approx(Vector3(1.5, 0, 2)));
	EXPECT_TRUE(trunk[1].is_equal_approx(Vector3(1.25, 5, 2 + 0.4330127f)));
	EXPECT_TRUE(trunk[6].is_equal_approx(Vector3(1, 5, 2)));
}
