// Water, and what the kinds that deal with it need to know of it.
#include "bodies_stage.h"
#include "machine_stage.h"

#include "world/collision_shapes.h"
#include "world/water.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>

using namespace stage;

using WaterTest = WithBodies<MachineStage>;

TEST_F(WaterTest, WaterIsAnAreaOrHoldsOne) {
	EXPECT_EQ(water_of(nullptr), nullptr);
	Node *terrain = add("Terrain");
	EXPECT_EQ(water_of(terrain), nullptr);
	Area3D *shore = add<Area3D>("Shore", terrain);
	EXPECT_EQ(water_of(terrain), nullptr) << "not in the group";
	EXPECT_EQ(water_of(shore), shore);
	add("Island", terrain)->add_to_group("water");
	Area2D *lake = add<Area2D>("Lake", terrain);
	lake->add_to_group("water");
	EXPECT_EQ(water_of(terrain), lake);

	Area3D *dry = add<Area3D>("Dry");
	dry->add_to_group("water");
	dry->set_monitoring(false);
	EXPECT_FALSE(is_monitoring(dry));
	EXPECT_EQ(waters_in_level(Object::cast_to<SCMachineBase>(play(Array()))), std::vector<Node *>{lake});
}

TEST_F(WaterTest, WaterNoticesBodiesOnOtherLayersUnlessItsMaskWasChosen) {
	Area2D *water = add<Area2D>("Water");
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	// After one swimmer, another one may come on a layer of his own.
	for (const auto &[mask, layer, after] :
			{std::tuple(1u, 1u, 1u), {1u, 3u, 1u}, {3u, 8u, 3u}, {1u, 2u, 3u}, {3u, 8u, 11u}, {4u, 2u, 4u}}) {
		water->set_collision_mask(mask);
		body->set_collision_layer(layer);
		let_water_notice(water, body);
		EXPECT_EQ(water->get_collision_mask(), after) << mask << " " << layer;
	}
}

template <typename Box>
static bool is_near(const Box &p_box, const Box &p_other) {
	return p_box.position.is_equal_approx(p_other.position) && p_box.size.is_equal_approx(p_other.size);
}

TEST_F(WaterTest, TheBoxIsThatOfAllShapesWhereTheyStand) {
	Area2D *pool = solid<Area2D>("Pool", Vector2(100, 50), rectangle(20, 10), 90);
	Rect2 flat(1, 2, 3, 4);
	EXPECT_TRUE(box_of_shapes(pool, flat));
	EXPECT_TRUE(is_near(flat, Rect2(95, 40, 10, 20))) << Variant(flat).stringify().utf8().get_data();
	CollisionShape2D *second = add<CollisionShape2D>("Second", pool);
	second->set_shape(circle(5));
	second->set_position(Vector2(30, 0));
	EXPECT_TRUE(box_of_shapes(pool, flat));
	EXPECT_TRUE(is_near(flat, Rect2(95, 40, 10, 45)));
	second->set_disabled(true);
	EXPECT_TRUE(box_of_shapes(pool, flat));
	EXPECT_TRUE(is_near(flat, Rect2(95, 40, 10, 20)));

	AABB deep;
	EXPECT_TRUE(box_of_shapes(solid<Area3D>("Lake", Vector3(0, -1, 0), box({8, 2, 6})), deep));
	EXPECT_TRUE(is_near(deep, AABB(Vector3(-4, -2, -3), Vector3(8, 2, 6))));
	EXPECT_FALSE(box_of_shapes(add<Area3D>("Empty"), deep));
	EXPECT_EQ(deep.size, Vector3(8, 2, 6)) << "as it was";
}
