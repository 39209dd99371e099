// Cameras that follow, stay inside the level, zoom, shake and change places.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

#include "common/nodes.h"
#include "sc_action.h"
#include "sc_machine.h"
#include "sc_native_actions.h"
#include "world/cameras.h"

using namespace stage;

// Plays camera actions on small scenes built by code and checks where the camera stands, what it
// shows and what it leaves noted on itself. Several helpers rely on fixed node names directly
// under the root.
class CameraKindsTest : public WithBodies<KindStage> {
protected:
	// The paths are absolute, so a test that uses them has to add nodes named exactly "Camera" and
	// "Hero" to the root.
	const Settings following = {{"camera_path", NodePath("/root/Camera")}, {"follow_path", NodePath("/root/Hero")}};

	// Starts one more machine that follows the hero. Extra settings are applied after the shared
	// ones and replace them, for instance to follow a door. Earlier machines stay, which the tests
	// about taking turns depend on.
	void follow(const Settings &p_more = {}) {
		const Ref<Resource> action = make("SCCameraFollowAction", following);
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		play(Array::make(action));
	}
	/// Rock is solid.
	static inline const Vector2i ROCK = Vector2i(0, 0), GRASS = Vector2i(1, 0);
	// Lays rock along the top row and one more in the lower right corner, which stretches the used
	// area to the full number of columns and rows. A cell is 16 pixels wide, so 10 by 6 cells
	// cover 160 by 96.
	TileMapLayer *tiles(const char *p_name, int p_columns, int p_rows) {
		TileMapLayer *layer = add<TileMapLayer>(p_name);
		Ref<PlaceholderTexture2D> picture;
		picture.instantiate();
		picture->set_size(Vector2(32, 16));
		Ref<TileSetAtlasSource> sheet;
		sheet.instantiate();
		sheet->set_texture(picture);
		sheet->create_tile(Vector2i());
		sheet->create_tile(GRASS);
		Ref<TileSet> set;
		set.instantiate();
		// The physics layer and the source must be in the set before a tile gets its shape,
		// because the tile's collision data is laid out by the layers of the set it belongs to.
		set->add_physics_layer();
		set->add_source(sheet, 0);
		TileData *rock = sheet->get_tile_data(ROCK, 0);
		rock->add_collision_polygon(0);
		// The points are measured from the middle of the tile, so this fills it completely. Grass
		// gets no shape and is therefore not solid.
		rock->set_collision_polygon_points(
				0, 0, PackedVector2Array({Vector2(-8, -8), Vector2(8, -8), Vector2(8, 8), Vector2(-8, 8)}));
		layer->set_tile_set(set);
		for (int x = 0; x < p_columns; x++) {
			layer->set_cell(Vector2i(x, 0), 0, Vector2i());
		}
		layer->set_cell(Vector2i(p_columns - 1, p_rows - 1), 0, Vector2i());
		return layer;
	}
	// Gives an empty Variant where there is nothing to measure, so check for that before turning
	// the result into a rectangle.
	static Variant area_of(Node *p_node) { return sc_native_helper("camera_limits_area_of", Array::make(p_node)); }
	static void expect_limits(const Camera2D *p_camera, int p_left, int p_top, int p_right, int p_bottom) {
		EXPECT_EQ(p_camera->get_limit(SIDE_LEFT), p_left);
		EXPECT_EQ(p_camera->get_limit(SIDE_TOP), p_top);
		EXPECT_EQ(p_camera->get_limit(SIDE_RIGHT), p_right);
		EXPECT_EQ(p_camera->get_limit(SIDE_BOTTOM), p_bottom);
	}
	/// That a camera has followed somebody is the one thing that stays noted on it.
	static void expect_only_placed(const Node *p_camera) { EXPECT_EQ(p_camera->get_meta_list().size(), 1); }
	// Stricter than the check above: for cameras that have been shaken but not followed with, no
	// metadata at all may be left.
	static void expect_at_rest(const Node *p_camera) { EXPECT_TRUE(p_camera->get_meta_list().is_empty()); }
};

TEST_F(CameraKindsTest, TheirLines) {
	const char *const follow = "SCCameraFollowAction", *const shake = "SCCameraShakeAction";
	const char *const zoom = "SCCameraZoomAction", *const limits = "SCCameraLimitsAction";
	// A variable goes before a path when both name whom to follow. A duration of 0 drops "over",
	// and a height to show replaces the zoom factor together with its time.
	expect_summaries({
			{follow, {}, "Follow nothing yet"},
			{follow, {{"follow_path", NodePath("../Hero")}}, "Follow Hero"},
			{follow, {{"follow_path", NodePath("../Hero")}, {"follow_variable", "car"}}, "Follow car"},
			{shake, {}, "Shake by 0.3 for 0.4 s"},
			{shake, {{"camera_path", NodePath("../Eye")}}, "Shake Eye by 0.3 for 0.4 s"},
			{zoom, {}, "Zoom to 50 over 0.5 s"},
			{zoom, {{"camera_path", NodePath("../Eye")}, {"duration", 0}}, "Zoom Eye to 50"},
			{zoom, {{"show_height", 200}}, "Zoom to show 200 pixels tall, in whole steps"},
			{limits, {}, "Camera stays inside the whole level"},
			{limits, {{"area_path", NodePath("../Cave")}}, "Camera stays inside Cave"},
			{limits, {{"keep", 1}}, "Camera goes anywhere"},
			{"SCGetCurrentCameraAction", {}, "camera = the camera in use"},
			{"SCGetCurrentCameraAction", {{"store_in", ""}}, "Get the camera in use (pick a variable)"},
			{"SCSwitchCameraAction", {{"camera_path", NodePath("../Eye")}}, "Look through Eye"},
	});
	// Asking for a height hides the factor, its variable and the duration and brings whole_steps.
	// An area can be picked only while the camera is kept inside something.
	expect_shown({
			{zoom, {}, "camera_path to to_variable duration show_height"},
			{zoom, {{"show_height", 200}}, "camera_path show_height whole_steps"},
			{limits, {}, "camera_path keep area_path"},
			{limits, {{"keep", 1}}, "camera_path keep"},
	});
	// This switch is static and would outlast the test, so it is put back below. With 2D chosen,
	// the settings for turning with the hero, looking at him and keeping him in sight are gone
	// from the list.
	SCMachineAction::set_shown_on_2d(1);
	expect_shown({{follow, {}, "camera_path follow_path follow_variable offset smoothing"}});
	SCMachineAction::set_shown_on_2d(-1);
}

TEST_F(CameraKindsTest, WhatTheyComplainAbout) {
	// No camera exists yet, so these are the complaints about having nothing to work on. The rows
	// after the next nodes are added find a camera in use and complain about what was picked
	// instead.
	expect_complaints({
			{"SCCameraShakeAction", {}, "Camera Shake on Machine: there is no camera to shake."},
			{"SCCameraZoomAction", {}, "Camera Zoom on Machine: there is no camera to zoom."},
			{"SCCameraLimitsAction", {}, "Camera Limits on Machine: no Camera2D is showing the game, so"},
			{"SCCameraLimitsAction", {{"camera_path", NodePath("..")}},
					"Camera Limits on Machine: Self is not a Camera2D, so"},
			{"SCGetCurrentCameraAction", {{"store_in", ""}}, "Get Current Camera on Machine has no variable"},
			{"SCGetCurrentCameraAction", {}, "Get Current Camera on Machine: no camera is showing the game, so camera",
					{{"camera", Variant()}}},
			{"SCSwitchCameraAction", {{"camera_path", NodePath("/root")}},
					"Switch Camera on Machine: root is not a camera"},
			{"SCSwitchCameraAction", {{"camera_path", NodePath("Nowhere")}},
					"Switch Camera on Machine: nothing is not a camera"},
	});
	add<Camera2D>("Eye");
	add("Plain");
	const Variant plain = NodePath("/root/Plain");
	expect_complaints({
			{"SCCameraShakeAction", {{"camera_path", plain}, {"seconds", 0}},
					"Camera Shake on Machine: Plain is not a Camera2D or a Camera3D, so the camera showing the game"},
			{"SCCameraZoomAction", {{"camera_path", plain}, {"duration", 0}, {"to", 2}},
					"Camera Zoom on Machine: Plain is not a Camera2D or a Camera3D, so the camera showing the game"},
			{"SCCameraLimitsAction", {}, "Camera Limits on Machine: the level has nothing solid in it to measure"},
			{"SCCameraLimitsAction", {{"area_path", plain}},
					"Camera Limits on Machine: Plain covers no area it can measure"},
			{"SCCameraLimitsAction", {{"area_path", NodePath("Nowhere")}},
					"Camera Limits on Machine: Nowhere is not there"},
			{"SCGetCurrentCameraAction", {},
					"Get Current Camera on Machine: camera holds a float, and a camera is a Node", {{"camera", 1.5}}},
	});

	warnings.clear();
	add<Control>("Panel");
	add<Node2D>("Hero");
	// Three faults in one state: nobody to follow, no such camera, and a node that isn't a camera.
	play(Array::make(make("SCCameraFollowAction"),
			make("SCCameraFollowAction",
					{{"camera_path", NodePath("Nowhere")}, {"follow_path", NodePath("/root/Hero")}}),
			make("SCCameraFollowAction",
					{{"camera_path", NodePath("/root/Panel")}, {"follow_path", NodePath("/root/Hero")}})));
	run(0.2);
	// The actions have run for several frames and still warn once each. The check stops the test
	// on failure because the lines below index into the list.
	ASSERT_EQ(warnings.size(), 3u);
	EXPECT_TRUE(warnings[0].starts_with("Camera Follow on Machine has nothing named in Follow")) << warnings[0];
	EXPECT_TRUE(warnings[1].starts_with("Camera Follow on Machine: there is no Nowhere to move")) << warnings[1];
	EXPECT_TRUE(warnings[2].starts_with("Camera Follow on Machine: Panel is not a Camera2D")) << warnings[2];
}

// ---- Following ----

TEST_F(CameraKindsTest, AFollowingCameraStartsInPlaceAndTrailsASteadyWalk) {
	Node3D *hero = add<Node3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera");
	hero->set_position(Vector3(10, 0, 0));
	follow();
	physics();
	// One tick is enough to put the camera at the hero plus the default offset of (0, 4, 6).
	// Easing starts after that, so a level does not open with the camera gliding in.
	EXPECT_EQ(camera->get_position(), Vector3(10, 4, 6));
	for (int i = 0; i < 300; i++) {
		hero->translate(Vector3(5.0f / 60, 0, 0));
		physics();
	}
	// The hero goes 0.083 a tick, and the gap settles at nine such steps. That is what remains
	// when a tenth of the gap is closed each tick: (0.75 + 0.083) × 0.9 = 0.75.
	EXPECT_NEAR(hero->get_position().x - camera->get_position().x, 0.75, 0.01);

	// A hero that was put away stands nowhere.
	const Vector3 before = camera->get_position();
	// Outside the tree a node has no global place to follow. The camera must hold still instead of
	// going to the origin, and the same goes when the camera itself is taken out.
	root->remove_child(hero);
	physics();
	EXPECT_EQ(camera->get_position(), before);
	root->add_child(hero);
	root->remove_child(camera);
	physics();
	EXPECT_EQ(camera->get_position(), before);
	root->add_child(camera);
}

TEST_F(CameraKindsTest, ACamera2DFollowsWhatTheVariableHolds) {
	Node2D *car = add<Node2D>("Car");
	add<Node2D>("Hero");
	Camera2D *camera = add<Camera2D>("Camera");
	car->set_position(Vector2(300, 20));
	// The shared settings still name the hero by path, but the variable holds the car and takes
	// precedence. No smoothing lets one tick show the exact result.
	const Ref<Resource> action = make("SCCameraFollowAction", following);
	action->set("follow_variable", "ride");
	action->set("offset", Vector2(0, -10));
	action->set("smoothing", 0);
	play(Array::make(action), {{"ride", car}});
	physics();
	EXPECT_EQ(camera->get_position(), Vector2(300, 10));
	// An emptied variable does not send the camera to the hero named by path: it stays where it
	// was, even though the car moves on.
	set_value("ride", Variant());
	car->set_position(Vector2(400, 20));
	physics();
	EXPECT_EQ(camera->get_position(), Vector2(300, 10));
	// A variable may also hold the number of an object instead of the object.
	set_value("ride", car->get_instance_id());
	physics();
	EXPECT_EQ(camera->get_position(), Vector2(400, 10));
}

TEST_F(CameraKindsTest, ACameraTurnsWithTheHeroAndFacesIt) {
	Node3D *hero = add<Node3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera");
	hero->set_rotation_degrees(Vector3(0, 90, 0));
	follow({{"behind_it", true}, {"look_at_it", true}, {"smoothing", 0}, {"offset", Vector3(1, 2, 5)}});
	physics();
	// The offset is turned with the hero. A quarter turn about Y takes (1, 2, 5) to (5, 2, -1).
	EXPECT_LT(camera->get_position().distance_to(Vector3(5, 2, -1)), 1e-4);
	const auto ahead = [&] { return -camera->get_global_basis().get_column(2); };
	// The hero stands at the origin, so the way from the camera to him is its own position
	// reversed.
	EXPECT_LT(ahead().distance_to(-camera->get_position().normalized()), 1e-4);

	// Straight above the hero there is no heading to choose.
	machine->call("stop");
	follow({{"look_at_it", true}, {"smoothing", 0}, {"offset", Vector3(0, 5, 0)}});
	physics();
	EXPECT_LT(ahead().distance_to(Vector3(0, -1, 0)), 1e-3);
}

TEST_F(CameraKindsTest, ACameraRisesOverAWallAndComesInUnderARoof) {
	StaticBody3D *hero = solid<StaticBody3D>("Hero", Vector3(), box(Vector3(1, 2, 1)));
	// The shield stands between hero and camera but belongs to the hero. The check below expects
	// the camera at its plain offset, so what he carries does not count as blocking the view.
	StaticBody3D *shield = solid<StaticBody3D>("Shield", Vector3(0, 1, 1), box(Vector3(2, 2, 0.2f)));
	shield->reparent(hero);
	Camera3D *camera = add<Camera3D>("Camera");
	const Settings sight = {{"keep_in_sight", true}, {"smoothing", 0}, {"offset", Vector3(0, 0.5f, 6)}};
	follow(sight);
	physics();
	EXPECT_EQ(camera->get_position(), Vector3(0, 0.5f, 6));

	StaticBody3D *wall = solid<StaticBody3D>("Wall", Vector3(0, 0, 3), box(Vector3(20, 4, 0.2f)));
	physics();
	physics();
	// The wall's top is at 2, halfway to the camera. A line from the hero's origin to a camera
	// four steps up, at 3.5, crosses the wall at about 1.75. Five steps up, at 4.25, it crosses at
	// about 2.1 and clears the top.
	EXPECT_EQ(camera->get_position(), Vector3(0, 0.5f + 5 * 0.75f, 6));

	// Now 400 tall, the wall can't be looked over. The camera moves in front of it instead: the
	// near face is at 2.9, and 0.3 is kept free.
	wall->set_scale(Vector3(1, 100, 1));
	physics();
	physics();
	EXPECT_LT(camera->get_position().distance_to(Vector3(0, 0.5f, 2.9f - 0.3f)), 0.01);
}

TEST_F(CameraKindsTest, TheLastToFollowHasTheCamera) {
	add<Node2D>("Hero");
	add<Node2D>("Door")->set_position(Vector2(1000, 0));
	Camera2D *camera = add<Camera2D>("Camera");
	follow({{"offset", Vector2()}, {"smoothing", 20}});
	run(0.1);
	// The second follow() replaces the current machine, so the first is kept here to be removed
	// later.
	Node *first = machine;
	follow({{"offset", Vector2()}, {"smoothing", 20}, {"follow_path", NodePath("/root/Door")}});
	run(1);
	EXPECT_NEAR(camera->get_position().x, 1000, 0.1);
	// With the later follower gone, the earlier one, which has kept running, gets the camera back.
	// Removing that one too must leave no more on the camera than the note that it has been
	// placed.
	memdelete(machine);
	run(1);
	EXPECT_NEAR(camera->get_position().x, 0, 0.1);
	memdelete(first);
	expect_only_placed(camera);
}

TEST_F(CameraKindsTest, WhoIsSwitchedOffLetsOthersHaveTheCamera) {
	add<Node2D>("Hero");
	add<Node2D>("Door")->set_position(Vector2(1000, 0));
	Camera2D *camera = add<Camera2D>("Camera");
	follow({{"offset", Vector2()}, {"smoothing", 20}});
	follow({{"offset", Vector2()}, {"smoothing", 20}, {"follow_path", NodePath("/root/Door")}});
	const auto expect_at = [&](float p_x) {
		run(1);
		EXPECT_NEAR(camera->get_position().x, p_x, 0.1);
	};
	expect_at(1000);
	// A follower that is switched off or paused gives the camera up without being deleted, and
	// takes it back once it runs again.
	machine->set_process_mode(Node::PROCESS_MODE_DISABLED);
	expect_at(0);
	machine->set_process_mode(Node::PROCESS_MODE_INHERIT);
	expect_at(1000);
	machine->call("set_paused", true);
	expect_at(0);
}

TEST_F(CameraKindsTest, CirclingAndFollowingTakeTurns) {
	add<Node3D>("Hero");
	add<Node3D>("Door")->set_position(Vector3(40, 0, 0));
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 3, 6));
	const Ref<Resource> circles = make("SCOrbitCameraAction",
			{{"camera_path", NodePath("/root/Camera")}, {"around_path", NodePath("/root/Hero")}});
	const Ref<Resource> follows = make("SCCameraFollowAction",
			{{"camera_path", NodePath("/root/Camera")}, {"follow_path", NodePath("/root/Door")}});
	// Both orders are tried, because the rule holds between different kinds of action: whoever
	// started last has the camera, and the other gets it when that one is deleted. The x value
	// tells them apart, 0 at the hero and 40 at the door.
	for (const bool circles_last : {false, true}) {
		play(Array::make(circles_last ? follows : circles));
		Node *first = machine;
		play(Array::make(circles_last ? circles : follows));
		run(2);
		EXPECT_NEAR(camera->get_position().x, circles_last ? 0 : 40, 0.1);
		memdelete(machine);
		run(2);
		EXPECT_NEAR(camera->get_position().x, circles_last ? 40 : 0, 0.1);
		memdelete(first);
	}
}

TEST_F(CameraKindsTest, ATurnedHeroIsSeenByTheCameraBelowHim) {
	for (const float turned : {0, 90, 180}) {
		Node3D *hero = add<Node3D>("Hero");
		hero->set_rotation_degrees(Vector3(0, turned, 0));
		// As a child, the camera would be swung round by the hero's rotation. While following, it
		// must look along the world's negative Z whatever his angle.
		Camera3D *camera = add<Camera3D>("Camera", hero);
		camera->set_position(Vector3(0, 4, 6));
		const auto expect_seen = [&](const char *p_when) {
			const Vector3 looks = -camera->get_global_basis().get_column(2);
			EXPECT_LT(looks.distance_to(Vector3(0, 0, -1)), 1e-3) << p_when << ", turned by " << turned;
		};
		const Settings below = {{"camera_path", NodePath("/root/Hero/Camera")}};
		follow(below);
		run(0.1);
		expect_seen("at first");
		memdelete(machine);
		run(0.1);
		// He turns by 2 radians, about 115°, while nothing controls the camera, so it is carried
		// round with him. The next follower has to bring its view back to the same heading.
		hero->rotate_y(2);
		follow(below);
		run(0.1);
		expect_seen("after he has turned without it");
		// Its scene is left.
		root->remove_child(hero);
		// The machine lets go of a camera that is already outside the tree. The hero is then
		// deleted by hand, because the tree no longer holds him.
		memdelete(machine);
		run(0.1);
		memdelete(hero);
	}
}

// ---- Shaking ----

TEST_F(CameraKindsTest, OverlappingShakesPutTheCameraBackOnce) {
	Camera2D *camera = add<Camera2D>("Camera");
	// The place at rest is compared exactly at the end. Adding shifts and taking them away again
	// would not surely give back a number such as 0.1, so the original has to be restored as it
	// was.
	const Vector2 rest(0.1f, -7);
	camera->set_offset(rest);
	const auto shake = [&](double p_seconds) {
		// Not waiting for the end lets both shakes of one state run side by side.
		return make("SCCameraShakeAction", {{"seconds", p_seconds}, {"strength", 10}, {"wait_for_end", false}});
	};
	play(Array::make(shake(0.4), shake(1)));
	run(0.2);
	EXPECT_NE(camera->get_offset(), rest);
	// At 0.2 s both shakes run. At 0.6 s the first, 0.4 s long, is over and one is left. At 1.1 s
	// both are done, and the last to end puts the offset back and removes the counter.
	EXPECT_EQ((int)camera->get_meta("tallowmere_shakes"), 2);
	run(0.4);
	EXPECT_NE(camera->get_offset(), rest);
	EXPECT_EQ((int)camera->get_meta("tallowmere_shakes"), 1);
	run(0.5);
	EXPECT_EQ(camera->get_offset(), rest);
	expect_at_rest(camera);
}

TEST_F(CameraKindsTest, HoweverAShakeEndsTheCameraIsPutBack) {
	Camera3D *camera = add<Camera3D>("Camera");
	Node *arm = add<Node3D>("Arm");
	// Each entry breaks into a running shake in another way. The first swaps the camera between
	// root and arm, so it is a real change of parent in both rounds.
	const std::pair<const char *, std::function<void()>> ends[] = {
			{"it has another parent", [&] { camera->reparent(camera->get_parent() == arm ? root : arm); }},
			{"the state is left", [&] { machine->call("go_to", "Calm"); }},
			{"the machine stops", [&] { machine->call("stop"); }},
			{"the machine is freed", [&] { memdelete(std::exchange(machine, nullptr)); }},
	};
	for (const bool waits : {true, false}) {
		for (const auto &[what, end] : ends) {
			SCOPED_TRACE(what);
			camera->set_h_offset(0.3f);
			play_states(Array::make(state("Hit", Array::make(make("SCCameraShakeAction", {{"wait_for_end", waits}}))),
					state("Calm", Array())));
			run(0.2);
			EXPECT_NE(camera->get_h_offset(), 0.3f);
			EXPECT_NE(camera->get_v_offset(), 0);
			end();
			// Together with the 0.2 s before, this is longer than the default shake of 0.4 s, so a
			// shake that merely runs out is covered as well as one cut short.
			run(0.4);
			EXPECT_EQ(camera->get_h_offset(), 0.3f);
			EXPECT_EQ(camera->get_v_offset(), 0);
			expect_at_rest(camera);
			if (machine) {
				memdelete(machine);
			}
		}
	}
}

TEST_F(CameraKindsTest, ABlowIsFeltWhileTimeStandsStill) {
	Camera3D *camera = add<Camera3D>("Camera");
	// At a scale of 0 game time does not move, so a shake measured in it would never end and the
	// state would never be left. Here it ends after its usual 0.4 s.
	for (const double scale : {0.0, 0.05}) {
		play_states(Array::make(
				state("Hit",
						Array::make(make("SCSetTimeScaleAction", {{"time_scale", scale}}), make("SCCameraShakeAction")),
						Array::make(transition("FINISHED", "Ready"))),
				state("Ready", Array())));
		run(0.2);
		EXPECT_NE(camera->get_h_offset(), 0);
		run(0.25);
		EXPECT_EQ(machine->get("current_state").stringify(), "Ready") << scale;
		EXPECT_EQ(camera->get_h_offset(), 0);
	}
}

TEST_F(CameraKindsTest, ABombShakesTheCameraWhenItIsGone) {
	Camera2D *camera = add<Camera2D>("Camera");
	const Vector2 rest(3, 4);
	camera->set_offset(rest);
	for (const bool waits : {true, false}) {
		play(Array::make(make("SCCameraShakeAction", {{"wait_for_end", waits}, {"strength", 10}}),
					 make("SCQueueFreeAction")),
				{}, add<Node2D>("Bomb"));
		// Bomb and machine are gone after 0.3 s while the shake still has 0.1 s to go. It has to
		// outlive the node that started it, whether the action waits for its end or not.
		run(0.3);
		EXPECT_EQ(root->get_node_or_null(NodePath("Bomb")), nullptr);
		EXPECT_NE(camera->get_offset(), rest);
		run(0.2);
		EXPECT_EQ(camera->get_offset(), rest);
		expect_at_rest(camera);
	}
}

TEST_F(CameraKindsTest, PlayersCanTurnShakingDown) {
	const auto scale = [](const char *p_name) {
		return (double)sc_native_helper("camera_shake_setting_scale", Array::make(p_name));
	};
	EXPECT_EQ((double)sc_native_helper("camera_shake_setting_scale", Array()), 1);
	// Numbers are held between 0 and 1, so 1.5 counts as 1 and -0.2 as 0. What is not a number,
	// such as false or the text "0", counts as full strength, and so does a setting that does not
	// exist.
	const std::pair<Variant, double> cases[] = {{0.25, 0.25}, {1, 1}, {1.5, 1}, {-0.2, 0}, {false, 1}, {"0", 1}};
	for (const auto &[held, expected] : cases) {
		SCMachine::set_global_value("screen shake", held);
		EXPECT_EQ(scale("screen shake"), expected) << testing::PrintToString(held);
	}
	EXPECT_EQ(scale("no such setting"), 1);
	SCMachine::set_global_value("screen shake", 0);
	Camera2D *camera = add<Camera2D>("Camera");
	play(Array::make(make("SCCameraShakeAction", {{"strength", 10}})));
	run(0.2);
	EXPECT_EQ(camera->get_offset(), Vector2());
	// Global values outlast a test, and a leftover 0 would keep the camera still in later ones.
	SCMachine::_core_global_values().erase("screen shake");
}

// ---- Zooming ----

TEST_F(CameraKindsTest, AZoomEasesAndEndsWhenItsTimeIsTakenAway) {
	Camera2D *camera = add<Camera2D>("Camera");
	Dictionary from_variables;
	// The duration comes from the variable "time", so a test can change it while the zoom is under
	// way.
	from_variables["duration"] = "time";
	const Ref<Resource> action = make("SCCameraZoomAction", {{"to", 3}});
	action->set("from_variables", from_variables);
	const Array states = Array::make(
			state("Zooming", Array::make(action), Array::make(transition("FINISHED", "Done"))), state("Done", Array()));
	play_states(states, {{"time", 1.0}}, camera);
	run(0.5);
	// Halfway through one second, the zoom from 1 to 3 should be near 2.
	EXPECT_NEAR(camera->get_zoom().x, 2, 0.1);
	run(0.6);
	EXPECT_EQ(camera->get_zoom(), Vector2(3, 3));
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	memdelete(machine);

	camera->set_zoom(Vector2(1, 1));
	play_states(states, {{"time", 1.0}}, camera);
	run(0.5);
	// A duration that drops below zero in mid-zoom counts as time used up: the zoom goes to its
	// target at once, and the state still finishes.
	set_value("time", -1.0);
	run(0.1);
	EXPECT_EQ(camera->get_zoom(), Vector2(3, 3));
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
}

TEST_F(CameraKindsTest, OfTwoZoomsTheNewerOneStays) {
	Camera2D *camera = add<Camera2D>("Camera");
	const auto zoom = [&](double p_to, double p_seconds) {
		return play(Array::make(make("SCCameraZoomAction", {{"to", p_to}, {"duration", p_seconds}})));
	};
	for (const double seconds : {0.2, 0.0}) {
		zoom(2, 1);
		run(0.1);
		zoom(0.5, seconds);
		// Long enough for the first zoom's full second to pass, so an older zoom that went on
		// would show by ending at 2. The second round uses a zoom that takes no time at all.
		run(1.2);
		EXPECT_EQ(camera->get_zoom(), Vector2(0.5, 0.5)) << seconds;
	}
}

TEST_F(CameraKindsTest, AZoomShowsOneHeightInEveryWindow) {
	Camera2D *camera = add<Camera2D>("Camera");
	root->set_size(Vector2i(1280, 720));
	play(Array::make(make("SCCameraZoomAction", {{"show_height", 200}})));
	// 720 pixels over a height of 200 make 3.6, cut to the whole step 3. In the same way 1080
	// gives 5, while 180 gives 0.9 and is held at 1.
	EXPECT_EQ(camera->get_zoom(), Vector2(3, 3));
	// No new action is played for the next two window sizes. The one already running has to adapt
	// the zoom by itself.
	root->set_size(Vector2i(1920, 1080));
	run(0.1);
	EXPECT_EQ(camera->get_zoom(), Vector2(5, 5));
	root->set_size(Vector2i(320, 180));
	run(0.1);
	EXPECT_EQ(camera->get_zoom(), Vector2(1, 1));
	play(Array::make(make("SCCameraZoomAction", {{"show_height", 200}, {"whole_steps", false}})));
	// Without whole steps, 180 / 200 is used as it is.
	EXPECT_LT(camera->get_zoom().distance_to(Vector2(0.9f, 0.9f)), 1e-5);
}

TEST_F(CameraKindsTest, AFieldOfViewStaysWithinWhatACameraCanShow) {
	Camera3D *camera = add<Camera3D>("Camera");
	// A perspective camera takes angles from 1 to 179 degrees, so 300 and -5 end at the nearer
	// bound.
	for (const auto &[to, shown] : {std::pair(300.0, 179.0), {-5.0, 1.0}, {60.0, 60.0}}) {
		play(Array::make(make("SCCameraZoomAction", {{"to_variable", "fov"}, {"duration", 0}})), {{"fov", to}});
		EXPECT_EQ(camera->get_fov(), shown);
	}
	// An orthogonal camera has no use for an angle, so the same action changes its size instead.
	camera->set_projection(Camera3D::PROJECTION_ORTHOGONAL);
	play(Array::make(make("SCCameraZoomAction", {{"to", 25.0}, {"duration", 0.2}})));
	run(0.3);
	EXPECT_EQ(camera->get_size(), 25) << "without perspective";
}

// ---- Limits ----

TEST_F(CameraKindsTest, ACameraStaysInsideTheTiles) {
	Camera2D *camera = add<Camera2D>("Camera");
	tiles("Level", 10, 6);
	play(Array::make(make("SCCameraLimitsAction", {{"area_path", NodePath("/root/Level")}})));
	expect_limits(camera, 0, 0, 160, 96);
	play(Array::make(make("SCCameraLimitsAction", {{"keep", 1}})));
	// The engine's own default limits, far enough out to mean none.
	expect_limits(camera, -10000000, -10000000, 10000000, 10000000);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(CameraKindsTest, WhoClimbsTheHighestHillIsSeen) {
	Camera2D *camera = add<Camera2D>("Camera");
	TileMapLayer *level = tiles("Level", 10, 6);
	// Puts the camera at a height, applies the limits and returns the upper one. The height
	// matters because the same tiles can be a ceiling or the ground, depending on which side of
	// them the camera is.
	const auto top_with = [&](double p_camera_at, const char *p_area = "/root/Level") {
		camera->set_position(Vector2(0, (float)p_camera_at));
		play(Array::make(make("SCCameraLimitsAction", {{"area_path", NodePath(p_area)}})));
		return camera->get_limit(SIDE_TOP);
	};
	constexpr int OPEN = -10000000;
	EXPECT_EQ(top_with(40), 0) << "a ceiling";
	EXPECT_EQ(top_with(-20), OPEN) << "ground, and the camera above it";
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	// He stands above the tiles while the camera is at their upper edge, so his place counts as
	// well as the camera's.
	hero->set_position(Vector2(0, -10));
	camera->set_position(Vector2());
	play(Array::make(make("SCCameraLimitsAction", {{"area_path", NodePath("/root/Level")}})), {}, hero);
	EXPECT_EQ(camera->get_limit(SIDE_TOP), OPEN) << "ground, and the hero on top of it";
	// The corner rock keeps the area reaching down to the sixth row on the left too. With six of
	// ten cells cleared, the top row no longer closes the level off and counts as a hilltop.
	level->set_cell(Vector2i(0, 5), 0, Vector2i());
	for (int x = 0; x < 6; x++) {
		level->erase_cell(Vector2i(x, 0));
	}
	EXPECT_EQ(top_with(40), OPEN) << "a hill";
	for (int x = 0; x < 10; x++) {
		for (int y = 0; y < 6; y++) {
			// A source of -1 empties a cell, so all is rock except for three cells in the fourth
			// row.
			level->set_cell(Vector2i(x, y), x < 3 && y == 3 ? -1 : 0, Vector2i());
		}
	}
	EXPECT_EQ(top_with(40), OPEN) << "flat land, and the camera in a cave";
	Node *boxes = add("Boxes");
	// Two bodies in place of tiles: the floor fills 80 to 100 and the upper one 0 to 20, with the
	// camera at 40 between them.
	solid<StaticBody2D>("Floor", Vector2(100, 90), rectangle(200, 20))->reparent(boxes);
	StaticBody2D *upper = solid<StaticBody2D>("Upper", Vector2(100, 10), rectangle(200, 20));
	upper->reparent(boxes);
	EXPECT_EQ(top_with(40, "/root/Boxes"), 0) << "a room";
	// Now it fills 60 to 80 and lies right on the floor. With no room in between, the two count as
	// ground, and the view opens upward.
	upper->set_position(Vector2(100, 70));
	EXPECT_EQ(top_with(95, "/root/Boxes"), OPEN) << "ground in two layers";
	Control *frame = add<Control>("Frame");
	frame->set_position(Vector2(0, -64));
	frame->set_size(Vector2(100, 100));
	// A drawn frame is taken literally: its upper edge holds although the camera is above it.
	EXPECT_EQ(top_with(-90, "/root/Frame"), -64) << "where the designer has drawn it";
}

TEST_F(CameraKindsTest, ALevelEndsAboveUnlessThatIsTheSky) {
	constexpr int OPEN = -10000000;
	Camera2D *camera = add<Camera2D>("Camera");
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	// Each row draws a level of 5 by 4 cells and names the upper limit expected for it, either 0
	// for a closed edge or OPEN for sky.
	const struct {
		const char *level;
		// From above: rock, grass, a tile that the set lacks, or nothing.
		std::vector<const char *> rows;
		int top;
		// Set where the hero moves in floating mode, as in a game seen from above, in which solid
		// rock along the top is an edge and not ground.
		bool floats = false;
	} cases[] = {
			{"a meadow from above", {"ggggg", "ggggg", "ggggg", "ggggg"}, 0},
			{"rocks on it", {"grrgg", "gggrg", "ggggg", "ggggg"}, 0},
			{"a cave with a back wall", {"rrrrr", "rgggr", "rgggr", "rrrrr"}, 0},
			{"it opens above", {"rgggr", "rgggr", "rgggr", "rrrrr"}, 0},
			{"a hill under the sky", {"  r  ", " rrr ", "rrrrr", "rrrrr"}, OPEN},
			{"flowers on flat land", {"ggggg", "rrrrr", "rrrrr", "rrrrr"}, OPEN},
			{"an island of rock from above", {"rrrrr", "rrrrr", "rrrrr", "rrrrr"}, 0, true},
			{"a tile that is gone", {"xxxxx", "ggggg", "ggggg", "rrrrr"}, OPEN},
	};
	for (const auto &[level, rows, top, floats] : cases) {
		TileMapLayer *layer = tiles("Level", 1, 1);
		for (int y = 0; y < (int)rows.size(); y++) {
			for (int x = 0; x < 5; x++) {
				const char cell = rows[y][x];
				// A space empties the cell. Letters other than r and g point to a tile at (7, 7)
				// that the sheet does not have, as when a tile was removed from a set still in
				// use.
				layer->set_cell(Vector2i(x, y), cell == ' ' ? -1 : 0,
						cell == 'r'			  ? ROCK
								: cell == 'g' ? GRASS
											  : Vector2i(7, 7));
			}
		}
		// The middle of the 80 by 64 pixel level, so in no case does he stand outside it.
		hero->set_position(Vector2(40, 40));
		hero->set_motion_mode(floats ? CharacterBody2D::MOTION_MODE_FLOATING : CharacterBody2D::MOTION_MODE_GROUNDED);
		play(Array::make(make("SCCameraLimitsAction", {{"area_path", NodePath("/root/Level")}})), {}, hero);
		EXPECT_EQ(camera->get_limit(SIDE_TOP), top) << level;
		// Only the top may open. The lower edge stays at four rows of 16 pixels whatever the level
		// looks like.
		EXPECT_EQ(camera->get_limit(SIDE_BOTTOM), 64) << level;
		// Deleted at once, so that the next layer can have the name "Level" again, by which the
		// action finds it.
		memdelete(layer);
	}
	EXPECT_TRUE(warnings.empty());
}

TEST_F(CameraKindsTest, WhoStandsOutsideOfAllThatIsSolidIsTold) {
	Node *level = add("Level");
	tree->set_current_scene(level);
	solid<StaticBody2D>("Rock", Vector2(100, 50), rectangle(40, 20))->reparent(level);
	TileMapLayer *sketch = tiles("Sketch", 100, 100);
	sketch->reparent(level);
	// Switched off, this layer of 1600 by 1600 pixels must not count. If it did, the limits would
	// be far wider than the rock.
	sketch->set_enabled(false);
	CharacterBody2D *hero = add<CharacterBody2D>("Hero", level);
	Camera2D *camera = add<Camera2D>("Camera", hero);
	// Limits come from the rock alone, which spans 80 to 120. At 100 the hero is within them; at
	// 400 he is outside, gets the same limits and causes one warning.
	for (const auto &[x, warned] : {std::pair(100.0f, 0u), {400.0f, 1u}}) {
		hero->set_position(Vector2(x, 50));
		play(Array::make(make("SCCameraLimitsAction")), {}, hero);
		expect_limits(camera, 80, -10000000, 120, 60);
		EXPECT_EQ(warnings.size(), warned) << testing::PrintToString(warnings);
	}
}

TEST_F(CameraKindsTest, WhatALevelCovers) {
	// A missing node, a missing argument and a level without anything solid give the same empty
	// answer.
	EXPECT_EQ(area_of(nullptr), Variant());
	EXPECT_EQ(sc_native_helper("camera_limits_area_of", Array()), Variant());
	Node *level = add("Level");
	EXPECT_EQ(area_of(level), Variant());

	StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(100, 50), rectangle(40, 20), 90);
	floor->reparent(level);
	Rect2 area = area_of(level);
	// A quarter turn makes the 40 by 20 rectangle 20 wide and 40 tall, so around (100, 50) it
	// begins at (90, 30).
	EXPECT_LT(area.position.distance_to(Vector2(90, 30)), 1e-3);
	EXPECT_LT(area.size.distance_to(Vector2(20, 40)), 1e-3);

	TileMapLayer *ground = tiles("Ground", 1, 1);
	ground->set_position(Vector2(-32, 0));
	ground->reparent(level);
	CollisionPolygon2D *slope = memnew(CollisionPolygon2D);
	slope->set_polygon(PackedVector2Array({Vector2(0, 0), Vector2(60, 0), Vector2(60, 30)}));
	StaticBody2D *hill = add<StaticBody2D>("Hill", level);
	hill->add_child(slope);
	hill->set_position(Vector2(200, 100));
	area = area_of(level);
	// The area is one rectangle round everything: from the tile at (-32, 0) to the tip of the
	// slope, (200, 100) plus (60, 30).
	EXPECT_LT(area.position.distance_to(Vector2(-32, 0)), 1e-3);
	EXPECT_LT(area.get_end().distance_to(Vector2(260, 130)), 1e-3);

	// One that is on its way out doesn't count any more.
	hill->queue_free();
	ground->set_scale(Vector2(40, 4));
	area = area_of(level);
	// The tile now spans 640 by 64 from (-32, 0) and so ends at 608 across. The lower end, 70, is
	// that of the floor, since the hill no longer counts.
	EXPECT_LT(area.get_end().distance_to(Vector2(608, 70)), 1e-3) << "whole tiles, however large";
}

// ---- Which camera ----

TEST_F(CameraKindsTest, TheCameraInUseIsKnownAndCanBeChanged) {
	Node2D *flat = add<Node2D>("Flat");
	// Running every frame, the action notices a change of camera without being started again.
	const Array get = Array::make(make("SCGetCurrentCameraAction", {{"run_mode", EVERY_FRAME}}));
	Camera3D *deep = add<Camera3D>("Deep");
	play(get, {{"camera", Variant()}}, flat);
	EXPECT_EQ(value("camera"), Variant(deep));
	Camera2D *screen = memnew(Camera2D);
	// Switched off before it joins, so that it does not become the current camera by merely
	// entering the tree.
	screen->set_enabled(false);
	root->add_child(screen);
	// Kept because play() replaces the current machine, and this one has to go on being watched.
	Node *const watching = machine;
	play(Array::make(make("SCSwitchCameraAction", {{"camera_path", screen->get_path()}})));
	run(0.1);
	EXPECT_EQ(watching->call("get_value", "camera", Variant()), Variant(screen));
	EXPECT_TRUE(screen->is_current());

	play(get, {{"camera", Variant()}});
	// The same action on another host still gives the 3D camera, although the machine on the 2D
	// node has just moved to the 2D one. Both views can be in use at once.
	EXPECT_EQ(value("camera"), Variant(deep));
	EXPECT_TRUE(warnings.empty());
	memdelete(deep);
	memdelete(screen);
	run(0.1);
	EXPECT_EQ(value("camera"), Variant());
	// With both cameras gone, the two machines that ask every frame warn once each, not once a
	// frame.
	EXPECT_EQ(warnings.size(), 2u);
}

// ---- What players see ----

TEST_F(CameraKindsTest, ALevelBeginsWithTheCameraInItsPlace) {
	// For each kind of action: where the camera starts, where the hero stands, and where the
	// camera must be as soon as the state has begun.
	const struct {
		const char *kind;
		Vector3 from, hero, place;
	} cases[] = {{"SCCameraFollowAction", Vector3(), Vector3(10, 0, 0), Vector3(10, 4, 6)},
			{"SCOrbitCameraAction", Vector3(0, 1.5f, 8), Vector3(), Vector3(0, 1.5f, 5)}};
	for (const auto &[kind, from, at, place] : cases) {
		Node3D *hero = add<Node3D>("Hero");
		hero->set_position(at);
		Camera3D *camera = add<Camera3D>("Camera");
		camera->set_position(from);
		// Gives the camera a past at its old place. Smooth drawing could then show it gliding over
		// from there, which is what the later check rules out.
		run(0.1);
		play(Array::make(make(kind, following)), {}, hero);
		// No frame has run since play(), so the camera must have been placed while the state was
		// being entered.
		EXPECT_LT(camera->get_position().distance_to(place), 0.001f) << kind;
		physics();
		// A quarter of a tick, so the picture falls between two ticks. The drawn place must
		// already be the final one, not a point on the way from the old place.
		engine::iterate(1.0 / 240);
		EXPECT_LT(camera->get_global_transform_interpolated().origin.distance_to(place), 0.001f) << kind;
		memdelete(hero);
		memdelete(camera);
	}
}

TEST_F(CameraKindsTest, ACameraMayGoInTheFrameInWhichItIsPutInItsPlace) {
	Camera2D *camera = add<Camera2D>("Camera");
	// The camera leaves the tree and is then freed, with a frame after each. There is nothing to
	// compare: the test passes if work put off until later copes with both.
	jump_along(camera);
	root->remove_child(camera);
	idle();
	memdelete(camera);
	idle();
}

/// Before the module has switched anything on in any other test.
using FreshCameraKindsTest = CameraKindsTest;
TEST_F(FreshCameraKindsTest, WhoeverHasSwitchedSmoothDrawingOffInTheTitleMaySwitchItOnLater) {
	ProjectSettings::get_singleton()->set_setting("physics/common/physics_interpolation", true);
	// The project asks for smooth drawing, but the running game has turned it off, as an options
	// menu would. Moving a character must respect that and not turn it on again.
	tree->set_physics_interpolation_enabled(false);
	Node *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(10));
	play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector3(1, 0, 0)}, {"falls", false}})), {}, hero);
	run(0.1);
	EXPECT_FALSE(tree->is_physics_interpolation_enabled());
	tree->set_physics_interpolation_enabled(true);
	// Once the game switches it on, a newly added node has to be drawn smoothly without further
	// help.
	EXPECT_TRUE(add<Node2D>("Cloud")->is_physics_interpolated_and_enabled());
	tree->set_physics_interpolation_enabled(false);
}

/// Without a screen, there is no picture.
using ShownCameraKindsTest = CameraKindsTest;

TEST_F(ShownCameraKindsTest, TheFirstPictureOfALevelIsTakenFromThere) {
	tree->set_physics_interpolation_enabled(false);
	Probe *title = add<Probe>("Title");
	// A level comes in the middle of a frame.
	title->reaction = [&](const std::string &what) {
		// The level is built once, in the first process step, and the camera's presence marks that
		// it is done.
		if (what != "process" || root->has_node(NodePath("Camera"))) {
			return;
		}
		Node3D *hero = add<Node3D>("Hero");
		Camera3D *camera = add<Camera3D>("Camera");
		// Far from where circling will put it. A picture taken from here would show the hero's box
		// in another spot.
		camera->set_position(Vector3(0, 1.5f, 60));
		for (Node *under : {(Node *)hero, (Node *)camera}) {
			Ref<StandardMaterial3D> white;
			white.instantiate();
			// Unshaded, the boxes come out as pure white without a light, so a pixel can be
			// compared exactly.
			white->set_shading_mode(BaseMaterial3D::SHADING_MODE_UNSHADED);
			MeshInstance3D *box = add<MeshInstance3D>("Box", under);
			box->set_mesh(Ref<BoxMesh>(memnew(BoxMesh)));
			box->set_material_override(white);
		}
		hero->get_node<Node3D>("Box")->set_position(Vector3(2, 0, 0));
		// This box is fixed to the camera and the other to the hero. Both are found where expected
		// only if the picture uses the final place for camera and boxes alike.
		camera->get_node<Node3D>("Box")->set_position(Vector3(-2, 0, -5));
		play(Array::make(make("SCOrbitCameraAction", {{"camera_path", camera->get_path()}})), {}, hero);
	};
	// Exactly one frame, so what is drawn next is the first picture of the level.
	engine::iterate(FRAME);
	RenderingServer::get_singleton()->force_draw();
	const Ref<Image> picture = root->get_texture()->get_image();
	const Camera3D *camera = root->get_node<Camera3D>("Camera");
	for (const char *box : {"Hero/Box", "Camera/Box"}) {
		const Vector2 there = camera->unproject_position(root->get_node<Node3D>(box)->get_global_position());
		EXPECT_EQ(picture->get_pixelv(Vector2i(there)), Color(1, 1, 1)) << box;
	}
}

// On fast screens, several pictures are drawn before the first tick.
TEST_F(CameraKindsTest, TheFirstPictureShowsWhoIsFollowed) {
	tree->set_physics_interpolation_enabled(true);
	Node2D *hero = add<Node2D>("Hero");
	hero->set_position(Vector2(5000, 3000));
	Camera2D *camera = add<Camera2D>("Camera");
	play(Array::make(
			make("SCCameraFollowAction",
					{{"camera_path", camera->get_path()}, {"follow_path", hero->get_path()}, {"offset", Vector2()}}),
			make("SCCameraZoomAction", {{"to", 2}, {"duration", 0}})));
	idle();
	// The hero appears in the middle of the window, although no tick has moved the camera yet.
	// Taking his place on the canvas covers the zoom as well.
	EXPECT_EQ(hero->get_global_transform_with_canvas().get_origin(), root->get_visible_rect().get_center());
	// Somebody else's first state brings him elsewhere.
	hero->set_position(Vector2(100, 3000));
	// He was moved before the first tick, and the camera goes straight to him in spite of its
	// default smoothing. That tick still belongs to the start and not to the chase.
	physics();
	EXPECT_EQ(camera->get_position(), hero->get_position());
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CameraKindsTest, ANewStateDoesNotJerkTheView) {
	CharacterBody3D *hero = add<CharacterBody3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera", hero);
	play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector2(1, 0)}, {"speed", 6.0}, {"falls", false}})),
			{}, hero);
	const auto circling = [&](const char *name, const char *next) {
		return state(name, Array::make(make("SCOrbitCameraAction", {{"around_path", hero->get_path()}})),
				Array::make(transition("go", next)));
	};
	// Two states that do the same and hand over to each other, so a change of state is the one
	// thing that could disturb the view. The walking runs in another machine, on the hero.
	play_states(Array::make(circling("A", "B"), circling("B", "A")), {}, camera);
	run(0.5);
	double worst = 0;
	Vector3 before;
	for (int i = 0; i < 240; i++) {
		// There are four pictures to a tick, and a change every seventh falls on different points
		// between ticks.
		if (i % 7 == 0) {
			machine->call("send_event", "go");
		}
		engine::iterate(1.0 / 240);
		const Vector3 now = camera->get_global_transform_interpolated().origin;
		// At 6 units a second, the camera should go 0.025 per picture. The first ones are left
		// out, since there is no earlier place to compare with at the start.
		worst = i > 10 ? std::max(worst, std::abs(before.distance_to(now) - 6.0 / 240)) : 0;
		before = now;
	}
	EXPECT_LT(worst, 0.002);
}

// On fast screens there are several pictures for each tick.
TEST_F(CameraKindsTest, WhoeverGoesEvenlyStaysInHisPlaceInThePicture) {
	const auto move_to = make("SCMoveToAction", {{"to", Vector3(100, 0, 0)}, {"duration", 10.0}, {"smooth", false}});
	const auto walk = make("SCMoveCharacterAction",
			{{"direction", Vector3(1, 0, 0)}, {"space", 0}, {"speed", 10}, {"falls", false}, {"turn_to_face", false}});
	// Four ways of moving at 10 units a second: by the physics engine, by two actions that move a
	// node, and by a walking character who also turns with the mouse.
	const struct {
		const char *who;
		Node3D *(*make)();
		Array actions;
	} cases[] = {
			{"a ball",
					[]() -> Node3D * {
						RigidBody3D *ball = memnew(RigidBody3D);
						ball->set_gravity_scale(0);
						// Replacing the damping keeps the project's default from slowing the ball,
						// which must hold its speed.
						ball->set_linear_damp_mode(RigidBody3D::DAMP_MODE_REPLACE);
						ball->set_linear_velocity(Vector3(10, 0, 0));
						return ball;
					},
					Array()},
			{"a ship", []() { return memnew(Node3D); },
					Array::make(
							make("SCTranslateAction", {{"speed", 10.0}, {"direction", Vector3(1, 0, 0)}, {"way", 1}}))},
			{"a lift", []() { return memnew(Node3D); }, Array::make(move_to)},
			{"who looks round", []() -> Node3D * { return memnew(CharacterBody3D); },
					Array::make(walk, make("SCMouseLookAction", {{"capture_the_mouse", false}}))},
	};
	for (const char *kind : {"SCCameraFollowAction", "SCOrbitCameraAction"}) {
		for (const auto &[who, make_hero, actions] : cases) {
			Node3D *hero = make_hero();
			hero->set_name("Hero");
			root->add_child(hero);
			Camera3D *camera = add<Camera3D>("Camera");
			camera->set_position(Vector3(0, 3, 8));
			const Ref<Resource> shows = make(kind, {{"camera_path", camera->get_path()}});
			// Both paths are set for both kinds of action, so the loop need not know which of them
			// a kind reads.
			shows->set("follow_path", hero->get_path());
			shows->set("around_path", hero->get_path());
			shows->set("capture_the_mouse", false);
			play(actions, {}, hero);
			Node *const going = machine;
			play(Array::make(shows));
			run(2);
			float least = 100, most = -100;
			for (int frame = 0; frame < 30; frame++) {
				// At 144 pictures and 60 ticks a second, most pictures fall between ticks, where
				// an uneven hero or camera would show.
				engine::iterate(1.0 / 144);
				const Transform3D seen_from = camera->get_global_transform_interpolated();
				// The hero's drawn place as seen from the drawn camera. If both are smoothed
				// alike, its sideways part stays the same from picture to picture.
				const float x = seen_from.xform_inv(hero->get_global_transform_interpolated().origin).x;
				least = std::min(least, x);
				most = std::max(most, x);
			}
			// After two seconds he should be near 20. Without this check, a hero who never started
			// would pass as perfectly steady.
			EXPECT_GT(hero->get_position().x, 15) << who;
			EXPECT_LT(most - least, 0.01f) << who << " before " << kind;
			// The machines come before the hero, because the one that moves him is his child and
			// would otherwise be deleted twice.
			for (Node *each : {machine, going, (Node *)camera, (Node *)hero}) {
				memdelete(each);
			}
			machine = nullptr;
		}
	}
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CameraKindsTest, ACameraBelowItsHeroTrailsHim) {
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	Camera2D *camera = add<Camera2D>("Camera", hero);
	const Ref<Resource> trails = make("SCCameraFollowAction",
			{{"camera_path", camera->get_path()}, {"follow_path", hero->get_path()}, {"smoothing", 5.0}});
	play_states(Array::make(
			state("Walks", Array::make(trails), Array::make(transition("rest", "Rests"))), state("Rests", Array())));
	run(0.1);
	hero->set_position(Vector2(300, 0));
	run(0.1);
	const Vector2 place = camera->get_global_position();
	// A child would normally jump the full 300 with its parent. Here it is still on its way after
	// 0.1 s: with a smoothing of 5, about four tenths of the distance is done.
	EXPECT_GT(place.x, 50);
	EXPECT_LT(place.x, 250);
	machine->call("send_event", "rest");
	run(FRAME);
	// Leaving the state must not make the camera snap to the hero. It stays where it was in the
	// world and from then on moves with him as a child does.
	EXPECT_LT(camera->get_global_position().distance_to(place), 0.01f);
	hero->set_position(Vector2(400, 0));
	EXPECT_LT(camera->get_global_position().distance_to(place + Vector2(100, 0)), 0.01f) << "it goes with him again";
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CameraKindsTest, ACutSceneMovesAndZoomsTheCameraOfAWalkerInAPause) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(10));
	Camera2D *camera = add<Camera2D>("Camera", hero);
	play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector3(1, 0, 0)}, {"falls", false}})), {}, hero);
	run(0.1);
	tree->set_pause(true);
	// No ticks move the game on in a pause, so a camera drawn from tick to tick would stay at its
	// old place on the screen. The walk before has brought the smooth drawing into play.
	camera->set_global_position(Vector2(900, 0));
	camera->set_zoom(Vector2(2, 2));
	run(0.1);
	// Turns the window back into the part of the world it shows. Its centre gives the camera's
	// place, and at a zoom of 2 it is half as wide as the window.
	const Rect2 seen = root->get_canvas_transform().affine_inverse().xform(root->get_visible_rect());
	EXPECT_NEAR(seen.get_center().x, 900, 0.1);
	EXPECT_NEAR(seen.size.x * 2, root->get_visible_rect().size.x, 0.1);
	tree->set_pause(false);
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CameraKindsTest, ACutSceneMovesTheCameraInAPauseWhereTheProjectDrawsSmoothly) {
	tree->set_physics_interpolation_enabled(true);
	Camera2D *camera = add<Camera2D>("Camera");
	// Asks for smooth drawing on the camera itself, so the pause has to cope with a choice made by
	// the project and not by a walking character.
	camera->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_ON);
	play(Array::make(make("SCPauseGameAction")));
	run(0.1);
	camera->set_position(Vector2(900, 0));
	run(0.1);
	EXPECT_NEAR(root->get_canvas_transform().affine_inverse().xform(root->get_visible_rect()).get_center().x, 900, 0.1);
	tree->set_pause(false);
	tree->set_physics_interpolation_enabled(false);
}

// He is drawn on his way from tick to tick, and would tremble before a camera that goes in steps.
TEST_F(CameraKindsTest, TheCameraOfWhoRidesALiftInAPauseGoesAsSmoothlyAsHe) {
	AnimatableBody2D *lift = solid<AnimatableBody2D>("Lift", Vector2(), rectangle(100, 20));
	// Half heights of 20 and 10 put him a tenth of a pixel above the lift.
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -30.1f), rectangle(20, 40));
	add<Camera2D>("Camera", hero);
	play(Array::make(make("SCMoveCharacterAction")), {}, hero);
	run(0.1);
	// The lift pauses the game and moves on within the pause, taking along a hero whose own
	// machine stands still.
	play(Array::make(make("SCPauseGameAction"), make("SCMoveToAction", {{"to", Vector2(0, -720)}, {"smooth", false}})),
			{}, lift);
	run(0.1);
	for (int frame = 0; frame < 50; frame++) {
		const float before = root->get_canvas_transform().get_origin().y;
		engine::iterate(1.0 / 144);
		// 720 pixels a second are 5 per picture at 144 a second. A camera that moved with the
		// ticks would stand still in some pictures and jump 12 in others.
		EXPECT_NEAR(root->get_canvas_transform().get_origin().y - before, 5, 0.1) << frame;
	}
	tree->set_pause(false);
	tree->set_physics_interpolation_enabled(false);
}

// The name over a runner stands still above him, between two ticks, too.
TEST_F(CameraKindsTest, ANameStaysOverWhoeverTheCameraGoesWith) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(10));
	hero->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
	add<Camera2D>("Camera", hero);
	play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector3(1, 0, 0)}, {"speed", 400}, {"falls", false}}),
				 make("SCWorldToScreenAction", {{"run_mode", EVERY_FRAME}})),
			{{"point", Vector2()}}, hero);
	run(0.5);
	const Vector2 middle = root->get_visible_rect().get_center();
	for (int frame = 0; frame < 50; frame++) {
		// The point is written every frame from where he is drawn, so it must stay in the middle
		// of the window between ticks too.
		engine::iterate(1.0 / 144);
		EXPECT_LT(Vector2(value("point")).distance_to(middle), 0.1) << frame;
	}
	// Half a second and 50 pictures at 400 pixels a second come to about 340, which shows that he
	// really ran and did not just stand in the middle.
	EXPECT_GT(hero->get_position().x, 250);
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CameraKindsTest, APointBesideTheCameraIsNoFault) {
	Camera3D *camera = add<Camera3D>("Camera");
	// The camera asks for its own place on the screen, a point that can't be projected. The
	// variable starts at (5, 5), so the zero found later shows that it was written, and no warning
	// may come.
	play(Array::make(make("SCWorldToScreenAction", {{"run_mode", EVERY_FRAME}})), {{"point", Vector2(5, 5)}}, camera);
	run(0.1);
	EXPECT_EQ(value("point"), Variant(Vector2()));
	EXPECT_TRUE(warnings.empty());
}
