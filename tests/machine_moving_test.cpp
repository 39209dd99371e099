// How machines move character bodies.
#include "machine_stage.h"

#include "sc_machine_base.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace stage;

class MachineMovingTest : public MachineStage {
protected:
	SCMachineBase *m = nullptr;

	void SetUp() override {
		MachineStage::SetUp();
		m = Object::cast_to<SCMachineBase>(play(Array()));
	}
	static Dictionary noted(const char *p_table) {
		return ResourceLoader::get_singleton()
				->load("res://addons/tallowmere/runtime/tallowmere_move.gd")
				->get(p_table);
	}
};

TEST_F(MachineMovingTest, BodiesFallWithinTheirLimits) {
	struct Case {
		const char *what;
		Vector2 velocity;
		bool falls;
		double gravity;
		double fastest;
		double scale;
		bool floats;
		Vector2 result;
	};
	const Case cases[] = {
			{"its own gravity", Vector2(5, 0), true, 600, 0, 1, false, Vector2(5, 60)},
			{"the project's", Vector2(), true, 0, 0, 1, false, Vector2(0, 98)},
			{"weightless", Vector2(0, 7), true, 0, 0, 0, false, Vector2(0, 7)},
			{"no faster than it may", Vector2(5, 500), true, 600, 300, 1, false, Vector2(5, 300)},
			{"rising", Vector2(0, -500), true, 600, 300, 1, false, Vector2(0, -440)},
			{"not falling", Vector2(5, 5), false, 600, 300, 1, false, Vector2(5, 5)},
			{"floating", Vector2(5, 5), true, 600, 0, 1, true, Vector2(5, 5)},
	};
	for (const Case &each : cases) {
		SCOPED_TRACE(each.what);
		CharacterBody2D *body = add<CharacterBody2D>("Body");
		body->set_velocity(each.velocity);
		body->set_meta("tallowmere_gravity_scale", each.scale);
		body->set_motion_mode(
				each.floats ? CharacterBody2D::MOTION_MODE_FLOATING : CharacterBody2D::MOTION_MODE_GROUNDED);
		EXPECT_TRUE(m->move_character(body, each.falls, each.gravity, 0.1, each.fastest));
		EXPECT_LT((body->get_velocity() - each.result).length(), 0.01f) << testing::PrintToString(body->get_velocity());
		EXPECT_EQ(body->has_meta("tallowmere_side_on"), each.falls && !each.floats);
		memdelete(body);
	}
	CharacterBody3D *solid = add<CharacterBody3D>("Solid");
	EXPECT_TRUE(m->move_character(solid, true, 10, 0.5));
	EXPECT_EQ(solid->get_velocity(), Vector3(0, -5, 0));
}

TEST_F(MachineMovingTest, EachMachineMovesABodyOnceAFrame) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	body->set_velocity(Vector2(60, 0));
	idle();
	EXPECT_FALSE(m->move_character(nullptr, false, 0, 0.1));
	EXPECT_FALSE(m->move_character(root, false, 0, 0.1));
	EXPECT_TRUE(m->move_character(body, false, 0, 0.1));
	const float moved = body->get_position().x;
	EXPECT_GT(moved, 0);
	EXPECT_FALSE(m->move_character(body, true, 600, 0.1));
	EXPECT_EQ(body->get_position().x, moved);
	EXPECT_EQ(body->get_velocity(), Vector2(60, 0));
	SCMachineBase *other = Object::cast_to<SCMachineBase>(play(Array()));
	EXPECT_TRUE(other->move_character(body, false, 0, 0.1));
	physics();
	EXPECT_TRUE(m->move_character(body, false, 0, 0.1));

	const int64_t id = (int64_t)body->get_instance_id();
	EXPECT_EQ(noted("_driven")[id], Variant(Engine::get_singleton()->get_physics_frames()));
	EXPECT_EQ(noted("_heading")[id], Variant(Vector2(1, 0)));
	EXPECT_FALSE(noted("_grounded").has(id));
}

TEST_F(MachineMovingTest, WhatItMovesIsDrawnSmoothlyAndNothingElse) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	Camera2D *camera = add<Camera2D>("Camera", body);
	CharacterBody2D *decided = add<CharacterBody2D>("Decided");
	decided->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	engine::set_editor_hint(true);
	SCMachineBase::core_smooth_moved_in_physics(body);
	engine::set_editor_hint(false);
	EXPECT_FALSE(tree->is_physics_interpolation_enabled());

	SCMachineBase::core_smooth_moved_in_physics(body);
	SCMachineBase::core_smooth_moved_in_physics(decided);
	EXPECT_TRUE(SCMachineBase::core_smoothing_switched_on());
	EXPECT_TRUE(tree->is_physics_interpolation_enabled());
	EXPECT_EQ(root->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_OFF);
	EXPECT_EQ(body->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_ON);
	EXPECT_EQ(camera->get_process_callback(), Camera2D::CAMERA2D_PROCESS_PHYSICS);
	EXPECT_EQ(decided->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_OFF);
}
