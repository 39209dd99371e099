// What the player's own view does: it looks around, circles, bobs, kicks and lets a gun sway.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Plays the actions that lead a player's view in a small scene and compares where the nodes end up
// with numbers worked out beforehand. A test builds its nodes, starts a machine with one or more
// actions, feeds made-up mouse, key and stick events to the engine's Input, steps the frames
// itself and then reads the nodes back. Input and its mouse mode outlive a single test, so
// TearDown puts the stick and the mouse back. Where a loop builds its scene anew, it deletes the
// old one before the next round, since paths such as /root/Camera have to name the new node.
class ViewsTest : public WithBodies<KindStage> {
protected:
	Input *input = Input::get_singleton();

	void TearDown() override {
		// Input remembers the last value of an axis, so a stick left pushed by a test that failed
		// midway would go on turning the views of the tests after it.
		turn_stick(0);
		KindStage::TearDown();
		input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	}

	// Moves by pixels, with x to the right and y down, so a positive y makes a view look lower.
	// The tests run a frame after it before they read the view.
	void move_mouse(const Vector2 &p_by) {
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_relative(p_by);
		input->parse_input_event(motion);
	}
	void press(MouseButton p_button) {
		Ref<InputEventMouseButton> click;
		click.instantiate();
		click->set_button_index(p_button);
		click->set_factor(1);
		click->set_pressed(true);
		input->parse_input_event(click);
	}
	void press_escape() {
		Ref<InputEventKey> key;
		key.instantiate();
		key->set_keycode(KEY_ESCAPE);
		key->set_pressed(true);
		input->parse_input_event(key);
	}
	// Takes -1 for fully left up to 1 for fully right. One event is enough to hold the stick
	// there: it stays pushed until another event brings it back to 0.
	void turn_stick(double p_to_the_right) {
		Ref<InputEventJoypadMotion> push;
		push.instantiate();
		push->set_axis(JOY_AXIS_RIGHT_X);
		push->set_axis_value((float)p_to_the_right);
		input->parse_input_event(push);
	}
	bool holds_mouse() const { return input->get_mouse_mode() == Input::MOUSE_MODE_CAPTURED; }
	// Steps whole frames for about this many seconds. Adding 0.5 rounds to the nearest count, so
	// 0.1 s is 2 frames at 20, 6 at 60 and 24 at 240, even if the product comes out a hair too
	// small.
	void run_at(int p_frames_per_second, double p_seconds) {
		for (int i = 0; i < (int)(p_frames_per_second * p_seconds + 0.5); i++) {
			engine::iterate(1.0 / p_frames_per_second);
		}
	}

	/// A character on a wide floor that goes at this speed; the node below it is the head.
	Node3D *walker(double p_speed, double p_height = 0) {
		// The floor is 2 high around y = -1, so its top is at 0. The body is 1 high around 0.51
		// and thus starts 1 cm above it, plus p_height for tests that want a real fall.
		solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box(Vector3(200, 2, 200)));
		body = solid<CharacterBody3D>("Body", Vector3(0, 0.51f + (float)p_height, 0), box(Vector3(1, 1, 1)));
		// The probe sits below the body and moves it in each physics step. It reads the member
		// body when it is called, not when it is made, so the walker before has to be deleted
		// before another one is built.
		add<Probe>("Legs", body)->reaction = [this, p_speed](const std::string &p_what) {
			if (p_what == "physics") {
				// One step of gravity at 60 physics steps a second. The fall adds up because the
				// velocity is read back from the body, and move_and_slide takes the downward part
				// away once the body stands on the floor.
				const double rise = body->get_velocity().y - 9.8 / 60;
				body->set_velocity(Vector3((float)p_speed, (float)rise, 0));
				body->move_and_slide();
			}
		};
		Node3D *head = add<Node3D>("Head", body);
		head->set_position(Vector3(0, 0.7f, 0));
		return head;
	}
	// The character that walker built last. Deleting it takes its legs and head along, and the
	// machine too if that was played on the head.
	CharacterBody3D *body = nullptr;
};

// A setting of zero drops its part of the line, as with the landing and the sideways kick. A node
// given by path appears by its last name, and without a path the line says Self.
TEST_F(ViewsTest, TheirLines) {
	const char *const look = "SCMouseLookAction", *const bob = "SCHeadBobAction", *const recoil = "SCRecoilAction";
	expect_summaries({
			{look, {}, "Look around with the mouse"},
			{look, {{"smoothing", 0.05}}, "Look around with the mouse, smoothed"},
			{"SCOrbitCameraAction", {{"around_path", NodePath("../Hero")}}, "Circle Hero"},
			{bob, {}, "Bob Self as it walks, dipping on landing"},
			{bob, {{"landing_dip", 0}}, "Bob Self as it walks"},
			{"SCWeaponSwayAction", {{"node_path", NodePath("../Gun")}}, "Sway Gun as the view turns"},
			{recoil, {}, "Kick Self up 0.8°, up to 0.3° aside"},
			{recoil, {{"sideways", 0}}, "Kick Self up 0.8°"},
	});
}

TEST_F(ViewsTest, WhatTheyComplainAbout) {
	struct Case {
		const char *kind;
		Settings settings;
		const char *warning;
	};
	// A plain Node has no place in space, so the gun below it has neither a character nor a
	// turning 3D node above it. The head bob and the sway need one of these each.
	Node *plain = add("Plain");
	add<Node3D>("Gun", plain);
	solid<StaticBody3D>("Crate", Vector3(), box(Vector3(1, 1, 1)));
	const Variant flat = add<Node2D>("Flat")->get_path(), gun = NodePath("/root/Plain/Gun");
	for (const Case &each : {
				 Case{"SCMouseLookAction", {{"node_path", flat}}, "Mouse Look on Machine: Flat is not a 3D node"},
				 Case{"SCMouseLookAction", {{"node_path", gun}, {"head_path", flat}},
						 "Mouse Look on Machine: Flat under Head is not a 3D node"},
				 Case{"SCOrbitCameraAction", {{"camera_path", flat}}, "Orbit Camera on Machine: Flat is not a 3D node"},
				 Case{"SCOrbitCameraAction", {{"camera_path", gun}, {"around_path", flat}},
						 "Orbit Camera on Machine: Flat under Around is not a 3D node"},
				 Case{"SCHeadBobAction", {{"node_path", flat}}, "Head Bob on Machine: Flat is not a 3D node"},
				 Case{"SCHeadBobAction", {{"node_path", gun}},
						 "Head Bob on Machine: Gun is not under a CharacterBody3D"},
				 Case{"SCWeaponSwayAction", {{"node_path", flat}}, "Weapon Sway on Machine: Flat is not a 3D node"},
				 Case{"SCWeaponSwayAction", {{"node_path", gun}},
						 "Weapon Sway on Machine: Gun is not under a 3D node that turns"},
				 Case{"SCRecoilAction", {{"node_path", flat}}, "Recoil on Machine: Flat is not a 3D node"},
				 Case{"SCRecoilAction", {{"node_path", NodePath("/root/Crate")}},
						 "Recoil on Machine: Crate is a body, and kicking it"},
		 }) {
		// Each case has to give exactly one warning. The run lasts several frames, so a complaint
		// repeated in each frame would fail here as well.
		warnings.clear();
		play(Array::make(make(each.kind, each.settings)), {}, plain);
		run(0.2);
		ASSERT_EQ(warnings.size(), 1u) << each.warning;
		// Only the beginning is compared, so the advice that follows in a warning can be reworded
		// without touching this table.
		EXPECT_TRUE(warnings[0].starts_with(each.warning)) << warnings[0];
		memdelete(machine);
	}
	Camera3D *camera = add<Camera3D>("Camera");
	// The machine is played on the camera itself, so an empty path and the camera's own path come
	// to the same: it would circle itself. It has to complain and leave the camera at the origin.
	for (const NodePath &around : {NodePath(), NodePath("/root/Camera")}) {
		warnings.clear();
		play(Array::make(make("SCOrbitCameraAction", {{"around_path", around}})), {}, camera);
		run(0.1);
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_TRUE(warnings[0].starts_with("Orbit Camera on Machine: Camera is empty, so it means Camera"))
				<< warnings[0];
		EXPECT_EQ(camera->get_position(), Vector3());
		memdelete(machine);
	}
}

// ---- Looking around ----

TEST_F(ViewsTest, TheViewTurnsAsFarAtAnyFrameRate) {
	for (const int frames : {20, 60, 240}) {
		SCOPED_TRACE(frames);
		Node3D *hero = add<Node3D>("Hero");
		Node3D *head = add<Node3D>("Head", hero);
		play(Array::make(make("SCMouseLookAction", {{"head_path", NodePath("/root/Hero/Head")}})), {}, hero);
		run_at(frames, 0.2);
		// Ten moves of 10 pixels make 100, and the hero turns by -15°, which is 0.15° a pixel. The
		// 2 pixels down each time add up to 20 and tilt the head by -3°. Neither may depend on how
		// long a frame is.
		for (int i = 0; i < 10; i++) {
			move_mouse(Vector2(10, 2));
			run_at(frames, 0.1);
		}
		EXPECT_NEAR(hero->get_rotation_degrees().y, -15, 1e-3);
		EXPECT_NEAR(head->get_rotation_degrees().x, -3, 1e-3);
		// At 0.15° a pixel this would be 1500° upwards, so it shows that the tilt stops at 85° and
		// does not roll over.
		move_mouse(Vector2(0, -10000));
		run_at(frames, 0.1);
		EXPECT_NEAR(head->get_rotation_degrees().x, 85, 1e-3);

		// Unlike the mouse, the stick gives a speed, so the time of each frame counts. One second
		// fully left adds 150° to the -15° from the mouse, which makes 135°.
		turn_stick(-1);
		run_at(frames, 1);
		turn_stick(0);
		run_at(frames, 0.1);
		// The clock has whole microseconds, so frames are up to one longer.
		EXPECT_NEAR(hero->get_rotation_degrees().y, 135, 150 * frames * 1e-6 + 1e-3);
		memdelete(hero);
	}
}

TEST_F(ViewsTest, ASmoothedViewArrivesWhereTheMouseSentIt) {
	Node3D *hero = add<Node3D>("Hero");
	play(Array::make(make("SCMouseLookAction", {{"smoothing", 0.05}})), {}, hero);
	run(0.1);
	move_mouse(Vector2(100, 0));
	// Two frames are too few to arrive: the view has to be under way, somewhere between -2° and
	// -10°. Later it must reach the full -15° of 100 pixels, so smoothing may delay the turn but
	// not swallow any of it.
	idle();
	idle();
	EXPECT_GT(hero->get_rotation_degrees().y, -10);
	EXPECT_LT(hero->get_rotation_degrees().y, -2);
	run(1);
	EXPECT_NEAR(hero->get_rotation_degrees().y, -15, 0.01);
}

/// Only a screen has a mouse to hold.
class ShownViewsTest : public ViewsTest {};

TEST_F(ShownViewsTest, TheLastToLookAroundGivesTheMouseBack) {
	Node3D *hero = add<Node3D>("Hero");
	add<Camera3D>("Camera");
	const auto walk = [&] { return play(Array::make(make("SCMouseLookAction")), {}, hero); };
	const auto drive = [&] {
		return play(Array::make(make("SCOrbitCameraAction", {{"camera_path", NodePath("/root/Camera")}})), {}, hero);
	};
	// Two machines want the mouse at once, and it must stay held until both have let go, in
	// whichever order they leave. The first to go is deleted and the other is stopped, so both
	// ways of leaving have to give up their hold.
	for (const bool first_leaves_first : {true, false}) {
		Node *first = walk(), *second = drive();
		run(0.1);
		EXPECT_TRUE(holds_mouse());
		memdelete(first_leaves_first ? first : second);
		run(0.1);
		EXPECT_TRUE(holds_mouse());
		(first_leaves_first ? second : first)->call("stop");
		EXPECT_FALSE(holds_mouse());
	}

	walk();
	run(0.1);
	press_escape();
	run(0.1);
	EXPECT_FALSE(holds_mouse());
	// With the mouse set free, its motion belongs to the pointer and must not turn the hero at
	// all, hence the exact comparison. A click takes the mouse again.
	const Vector3 before = hero->get_rotation();
	move_mouse(Vector2(50, 0));
	run(0.1);
	EXPECT_EQ(hero->get_rotation(), before);
	press(MOUSE_BUTTON_LEFT);
	run(0.1);
	EXPECT_TRUE(holds_mouse());
	// It leaves its state outside of the tree.
	hero->remove_child(machine);
	// Stopping has to release the mouse even though the machine can no longer reach the tree.
	// Starting and stopping it out there must not leave a hold behind either.
	machine->call("stop");
	EXPECT_FALSE(holds_mouse());
	machine->call("start");
	machine->call("stop");
	EXPECT_FALSE(holds_mouse());
	// It was taken out from under the hero, so nothing else would delete it.
	memdelete(machine);
}

// Here 0 pauses and 1 goes on. What matters is who looks around when the pause ends, not who did
// when it began: one who is gone must not get the mouse back, and one who came during the pause
// must.
TEST_F(ShownViewsTest, APauseGivesTheMouseToWhoeverLooksAroundThen) {
	const auto look = [&] { return play(Array::make(make("SCMouseLookAction")), {}, add<Node3D>("Hero")); };
	const auto set_pause = [&](int p_what) { play(Array::make(make("SCPauseGameAction", {{"what", p_what}}))); };
	// The looking machine is kept by name because each set_pause plays a further machine of its
	// own. Its parent is the hero, so deleting that removes both.
	const Node *walker = look();
	set_pause(0);
	memdelete(walker->get_parent());
	set_pause(1);
	EXPECT_FALSE(holds_mouse());

	walker = look();
	run(0.1);
	// Esc sets the mouse free and opens the pause menu.
	press_escape();
	run(0.1);
	set_pause(0);
	set_pause(1);
	EXPECT_TRUE(holds_mouse());

	set_pause(0);
	// The hero is replaced while the game is paused, as when a level is loaded from the menu. The
	// hold must pass to the new one completely, so that stopping it alone frees the mouse.
	memdelete(walker->get_parent());
	Node *driver = look();
	set_pause(1);
	EXPECT_TRUE(holds_mouse());
	driver->call("stop");
	EXPECT_FALSE(holds_mouse());
}

// ---- Circling ----

TEST_F(ViewsTest, ACameraCirclesByMouseAndWheel) {
	Node3D *hero = add<Node3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera");
	// This is already 5 m behind the hero at the height the camera circles at, so entering the
	// state must not move it.
	camera->set_position(Vector3(0, 1.5f, 5));
	play(Array::make(make("SCOrbitCameraAction", {{"camera_path", NodePath("/root/Camera")}})), {}, hero);
	run(0.1);
	EXPECT_LT(camera->get_position().distance_to(Vector3(0, 1.5f, 5)), 1e-4);
	// Each notch brings the camera 0.75 m closer: 5 - 3 × 0.75 = 2.75.
	for (int i = 0; i < 3; i++) {
		press(MOUSE_BUTTON_WHEEL_UP);
		run(0.05);
	}
	EXPECT_LT(camera->get_position().distance_to(Vector3(0, 1.5f, 2.75f)), 1e-4);
	// To the right by a quarter turn: it looks along +X.
	move_mouse(Vector2(360, 0));
	run(0.1);
	EXPECT_LT(camera->get_position().distance_to(Vector3(-2.75f, 1.5f, 0)), 1e-3);
	EXPECT_LT((-camera->get_global_basis().get_column(2)).distance_to(Vector3(1, 0, 0)), 1e-3);
	// At 0.25° a pixel this asks for 1000°, and the camera stops at 70° downwards.
	move_mouse(Vector2(0, 4000));
	run(0.1);
	EXPECT_NEAR(camera->get_rotation_degrees().x, -70, 1e-2);
}

TEST_F(ViewsTest, AKickLiesOverACameraThatIsLed) {
	Node3D *hero = add<Node3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 1.5f, 5));
	const Settings follow = {
			{"camera_path", camera->get_path()}, {"follow_path", hero->get_path()}, {"look_at_it", true}};
	const Ref<Resource> orbits = make("SCOrbitCameraAction", {{"camera_path", camera->get_path()}});
	const Ref<Resource> follows = make("SCCameraFollowAction", follow);
	struct Case {
		Ref<Resource> leading;
		double comes_back, stays;
	};
	// One that is kept on its goal has nowhere to keep a kick.
	for (const Case &each : {Case{orbits, 1, 0}, Case{orbits, 0.6, 4}, Case{follows, 0.6, 0}}) {
		play(Array::make(each.leading), {}, hero);
		// The next play puts its own machine into the member, so the leading one has to be
		// remembered to be deleted at the end of the round.
		Node *const leader = machine;
		run(0.2);
		// Read anew in each round, since the second case leaves the camera 4° higher than it found
		// it.
		const float before = camera->get_rotation_degrees().x;
		play(Array::make(make("SCRecoilAction",
				{{"node_path", camera->get_path()}, {"climb", 10}, {"sideways", 0}, {"comes_back", each.comes_back},
						{"kick_seconds", 0.1}, {"settle_seconds", 1}})));
		run(0.1);
		EXPECT_NEAR(camera->get_rotation_degrees().x, before + 10, 0.5);
		run(1.2);
		EXPECT_NEAR(camera->get_rotation_degrees().x, before + each.stays, 0.01);
		memdelete(leader);
	}
}

TEST_F(ViewsTest, ACirclingCameraDoesNotSeeTheNextRoom) {
	// The point that is circled, at a height of 1.5, lies inside the hero's own box, which reaches
	// up to 2. The hero must not count as an obstacle, or the camera could not get away from him.
	StaticBody3D *hero = solid<StaticBody3D>("Hero", Vector3(), box(Vector3(0.6f, 4, 0.6f)));
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 1.5f, 5));
	solid<StaticBody3D>("Back", Vector3(0, 0, 3.5f), box(Vector3(20, 20, 1)));
	const auto circle = [&](double p_shoulder) {
		play(Array::make(make("SCOrbitCameraAction",
					 {{"camera_path", NodePath("/root/Camera")}, {"over_the_shoulder", p_shoulder}})),
				{}, hero);
		run(0.1);
		machine->call("stop");
	};
	circle(0);
	// The wall is 1 thick around z = 3.5, so its near face is at 3, and the camera stops 0.2
	// before it instead of going to 5.
	EXPECT_NEAR(camera->get_position().z, 2.8, 1e-3);
	solid<StaticBody3D>("Side", Vector3(1.5f, 0, 0), box(Vector3(1, 20, 20)));
	circle(1.5);
	// The way to the shoulder is checked as well: the side wall begins at x = 1, so the camera
	// gets 0.8 of the 1.5 it asks for. The wall behind still holds it at 2.8.
	EXPECT_NEAR(camera->get_position().x, 0.8, 1e-3);
	EXPECT_NEAR(camera->get_position().z, 2.8, 1e-3);
}

// Each state begins where the one before has left the view.
TEST_F(ViewsTest, TheViewStaysWhileStatesComeAndGo) {
	Node3D *hero = add<Node3D>("Hero");
	solid<StaticBody3D>("Back", Vector3(0, 0, 1.7f), box(Vector3(20, 20, 1)));
	const auto orbit = [](const Settings &p_more) {
		Settings all = {{"camera_path", NodePath("/root/Camera")}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return make("SCOrbitCameraAction", all);
	};
	const auto direction = [](const Camera3D *p_camera) { return -p_camera->get_global_basis().get_column(2); };
	const auto go_to = [&](const char *p_state) {
		machine->call("go_to", p_state);
		run(0.1);
	};
	for (const bool has_wall : {true, false}) {
		Camera3D *camera = add<Camera3D>("Camera");
		camera->set_position(Vector3(0, 2.5f, 5));
		play_states(Array::make(state("Walk", Array::make(orbit({}))),
							state("Aim", Array::make(orbit({{"over_the_shoulder", 0.8}, {"distance", 3}})))),
				{}, hero);
		run(0.1);
		const Vector3 before = direction(camera);
		// Going back and forth lets small errors add up. A state that took its angle from a camera
		// pushed in by the wall or moved to the shoulder would turn the view a little each time.
		for (int i = 0; i < 5; i++) {
			go_to("Aim");
			go_to("Walk");
		}
		EXPECT_LT(Math::rad_to_deg(before.angle_to(direction(camera))), 0.1) << has_wall;
		// The wall is there in the first round only. It would keep the camera from the distances
		// measured below.
		if (has_wall) {
			memdelete(root->get_node<Node>(NodePath("Back")));
			memdelete(machine);
			memdelete(camera);
			continue;
		}
		// The wheel's choice is kept for each distance that a state begins with.
		const auto distance = [&] { return camera->get_position().distance_to(Vector3(0, 1.5f, 0)); };
		// Three notches outwards: 5 + 3 × 0.75 = 7.25. Aim begins with a distance of 3 and is not
		// touched by this. Its 0.8 to the side stands at a right angle to that, hence the
		// hypotenuse.
		for (int i = 0; i < 3; i++) {
			press(MOUSE_BUTTON_WHEEL_DOWN);
		}
		run(0.1);
		EXPECT_NEAR(distance(), 7.25, 1e-3);
		go_to("Aim");
		EXPECT_NEAR(distance(), std::hypot(3, 0.8), 1e-3);
		go_to("Walk");
		EXPECT_NEAR(distance(), 7.25, 1e-3);
		// Put elsewhere, it begins anew from there.
		machine->call("stop");
		camera->set_position(Vector3(5, 2.5f, 0));
		machine->call("start");
		run(0.1);
		// The choice of 7.25 is dropped along with the old place. The camera was put 5 aside and 1
		// above the point it circles, so at a distance of 5 in that direction its x is about 4.9.
		EXPECT_NEAR(distance(), 5, 1e-3);
		EXPECT_GT(camera->get_position().x, 4.8);
	}
}

TEST_F(ViewsTest, AViewThatTrailsGoesOnTrailing) {
	Node3D *hero = add<Node3D>("Hero");
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 1.5f, 5));
	const Ref<Resource> orbit =
			make("SCOrbitCameraAction", {{"camera_path", NodePath("/root/Camera")}, {"smoothing", 6}});
	play_states(Array::make(state("Walk", Array::make(orbit)), state("Run", Array::make(orbit))), {}, hero);
	const auto walk = [&](int p_frames) {
		for (int i = 0; i < p_frames; i++) {
			hero->translate(Vector3(0, 0, -5 * FRAME));
			run(FRAME);
		}
		return camera->get_position().z - hero->get_position().z;
	};
	// Standing still, the camera would be 5 m behind. While the hero moves at 5 m a second, it
	// settles about 0.75 m further back.
	EXPECT_NEAR(walk(180), 5.75, 0.05);
	machine->call("go_to", "Run");
	// One frame after the change the gap must still be there. A state that began by putting the
	// camera on its goal would show 5 here, seen as a jerk in play.
	EXPECT_NEAR(walk(1), 5.75, 0.05);
}

TEST_F(ViewsTest, ACameraBelowTheHeroDoesNotTurnWithHim) {
	const NodePath eye("/root/Hero/Camera");
	const Vector3 behind(0, 1.5f, 5);
	for (const Ref<Resource> &leads : {make("SCOrbitCameraAction", {{"camera_path", eye}}),
				 make("SCCameraFollowAction",
						 {{"camera_path", eye}, {"follow_path", NodePath("/root/Hero")}, {"offset", behind}})}) {
		Node3D *hero = add<Node3D>("Hero");
		Camera3D *camera = add<Camera3D>("Camera", hero);
		camera->set_position(behind);
		play_states(
				Array::make(state("Walk", Array::make(leads)), state("Run", Array::make(leads)), state("Sit", Array())),
				{}, hero);
		run(0.1);
		// The hero turns after the frame, so a camera that took over his rotation would be off
		// before the action could correct it. The state also changes each time, since handing over
		// must not give the camera back to him in between.
		for (int i = 0; i < 10; i++) {
			// After the camera has been put for this frame.
			hero->rotate_y(0.3f);
			EXPECT_LT(camera->get_global_position().distance_to(behind), 1e-3) << i;
			machine->call("go_to", i % 2 ? "Walk" : "Run");
			run(0.05);
		}
		machine->call("go_to", "Sit");
		run(FRAME);
		// Without a leading action the camera is an ordinary child again. With an arm of 5 m, a
		// turn by 0.3 radians carries it about 1.5 m, well above the 1 m asked for.
		hero->rotate_y(0.3f);
		EXPECT_GT(camera->get_global_position().distance_to(behind), 1) << "it is the hero's again";
		memdelete(hero);
	}
}

// ---- Walking ----

TEST_F(ViewsTest, AWalkHasAsManyStepsAtAnyFrameRate) {
	for (const int frames : {20, 60, 240}) {
		Node3D *head = walker(5);
		// Lets the body drop the last centimetre to the floor first, so that no landing mixes with
		// the steps.
		run_at(frames, 0.2);
		play(Array::make(make("SCHeadBobAction", {{"step_event", "step"}})), {}, head);
		double lowest = 1;
		// In 3.2 s at 5 m a second it walks about 16 m, which has to make ten steps whether a
		// frame is long or short. The head sinks 5 cm below its 0.7 at the lowest point.
		for (int i = 0; i < (int)(3.2 * frames + 0.5); i++) {
			engine::iterate(1.0 / frames);
			lowest = std::min(lowest, (double)head->get_position().y);
		}
		EXPECT_EQ(heard().size(), 10u) << frames;
		EXPECT_NEAR(lowest, 0.65, 0.005) << frames;
		machine->call("stop");
		EXPECT_LT(head->get_position().distance_to(Vector3(0, 0.7f, 0)), 1e-5);
		memdelete(body);
		memdelete(root->get_node<Node>(NodePath("Floor")));
	}
}

// The event is sent while the bob is at work, and it ends the bob's own state. Nothing may be
// written to the head after that, or it would stay displaced with no one left to put it back. No
// step is heard in the air.
TEST_F(ViewsTest, ALandingThatChangesTheStateLeavesTheHeadInPlace) {
	Node3D *head = walker(5, 2);
	play_states(
			Array::make(
					state("Falling",
							Array::make(make("SCHeadBobAction", {{"landed_event", "thud"}, {"step_event", "step"}})),
							Array::make(transition("thud", "Down"))),
					state("Down", Array())),
			{}, head);
	run(2);
	EXPECT_EQ(machine->get("current_state").stringify(), "Down");
	EXPECT_EQ(heard(), Words({"thud"}));
	EXPECT_LT(head->get_position().distance_to(Vector3(0, 0.7f, 0)), 1e-5);
}

TEST_F(ViewsTest, AHeadDipsAfterAHardLanding) {
	Node3D *head = walker(0, 2);
	play(Array::make(make("SCHeadBobAction")), {}, head);
	double lowest = 1;
	for (int i = 0; i < 120; i++) {
		engine::iterate(FRAME);
		lowest = std::min(lowest, (double)head->get_position().y);
	}
	// It falls 2 m and arrives with 6.3 m/s.
	EXPECT_NEAR(lowest, 0.7 - 0.052, 0.003);
	EXPECT_NEAR(head->get_position().y, 0.7, 1e-4);
}

TEST_F(ViewsTest, AHeadThatDipsDucksAsFar) {
	Node3D *head = walker(0, 2);
	play(Array::make(make("SCHeadBobAction")), {}, head);
	// The fall of 2 m takes about 0.64 s, so the head is in the middle of its dip when the second
	// machine begins to move it.
	run(0.7);
	ASSERT_LT(head->get_position().y, 0.69);
	play(Array::make(make("SCMoveToAction", {{"to", Vector3(0, -0.4f, 0)}, {"relative", true}, {"duration", 0.1}})), {},
			head);
	run(1.5);
	// The move starts from a lowered head but has to end 0.4 below the resting place of 0.7.
	// Taking the dip for part of the place would leave the head too low for good.
	EXPECT_LT(head->get_position().distance_to(Vector3(0, 0.3f, 0)), 1e-4);
}

// ---- Shooting ----

TEST_F(ViewsTest, AGunLagsBehindAndKeepsItsPlace) {
	Camera3D *camera = add<Camera3D>("Camera");
	Node3D *pistol = add<Node3D>("Pistol", camera), *rifle = add<Node3D>("Rifle", camera);
	const Vector3 hip(0.3f, -0.2f, -0.5f), aimed(0, -0.1f, -0.4f);
	pistol->set_position(hip);
	rifle->set_position(hip);
	Dictionary from_variables;
	from_variables["node_path"] = "gun";
	const Ref<Resource> sway = make("SCWeaponSwayAction");
	sway->set("from_variables", from_variables);
	play_states(Array::make(state("Aiming", Array::make(sway)), state("Calm", Array())), {{"gun", pistol}});
	// Turns to the left by 0.05 radians a frame. A gun that lags stays behind on the right, so its
	// x grows, by more than 2 cm but no more than 5.
	const auto turn = [&] {
		for (int i = 0; i < 10; i++) {
			camera->rotate_y(0.05);
			run(FRAME);
		}
	};
	turn();
	EXPECT_GT(pistol->get_position().x, hip.x + 0.02f);
	EXPECT_LE(pistol->get_position().x, hip.x + 0.05f);

	// The node comes from a variable that changes while the state is active. The sway has to give
	// the pistol back its place before it takes up the rifle.
	set_value("gun", rifle);
	turn();
	EXPECT_LT(pistol->get_position().distance_to(hip), 1e-5);
	EXPECT_GT(rifle->get_position().x, hip.x + 0.02f);
	run(2);
	EXPECT_LT(rifle->get_position().distance_to(hip), 1e-4);

	turn();
	// An animation ends and puts the gun where it belongs.
	rifle->set_position(aimed);
	machine->call("go_to", "Calm");
	EXPECT_EQ(rifle->get_position(), aimed);
	EXPECT_TRUE(rifle->get_meta_list().is_empty());
}

TEST_F(ViewsTest, ASwayingGunThatIsKickedOrBobsStaysInTheHand) {
	const Vector3 hip(0.3f, -0.2f, -0.5f);
	Node3D *head = walker(5);
	Node3D *gun = add<Node3D>("Gun", head);
	gun->set_position(hip);
	// Two actions move the same gun in each frame. If one took the other's offset for the gun's
	// place, the offsets would pile up and the gun would drift away, so it is checked in each
	// frame and again after both have stopped.
	for (const Ref<Resource> &other : {make("SCHeadBobAction"),
				 make("SCPunchAction", {{"what", 0}, {"amount", Vector3(0, 0, 0.01f)}, {"duration", 1}})}) {
		play(Array::make(make("SCWeaponSwayAction"), other), {}, gun);
		for (int i = 0; i < 60; i++) {
			head->rotate_y(0.05f);
			run(FRAME);
			EXPECT_LT(gun->get_position().distance_to(hip), 0.15f);
		}
		machine->call("stop");
		EXPECT_LT(gun->get_position().distance_to(hip), 1e-4f) << other->get_class().utf8().get_data();
	}
}

/// Whether each number, place and turn of the node can be one.
static bool is_sound(const Node *p_node) {
	// Going through the property list also reaches values that no test names, such as the fov of a
	// 3D camera or the zoom of a 2D one. The first bad one is reported by name.
	for (const Variant &each : Array(p_node->get_property_list())) {
		const Variant held = p_node->get(Dictionary(each)["name"]);
		const bool is_number = held.get_type() != Variant::FLOAT || std::isfinite((double)held);
		const bool is_place = held.get_type() != Variant::TRANSFORM3D || ((Transform3D)held).get_origin().is_finite();
		if (!is_number || !is_place || (held.get_type() == Variant::VECTOR2 && !((Vector2)held).is_finite())) {
			ADD_FAILURE() << String(Dictionary(each)["name"]).utf8().get_data();
			return false;
		}
	}
	return true;
}

TEST_F(ViewsTest, AVariableThatIsNoNumberForAMomentSpoilsNothing) {
	struct Case {
		const char *kind, *setting;
		Settings more = {};
	};
	const Case cases[] = {{"SCCameraFollowAction", "offset", {{"follow_path", NodePath("/root/Hero")}}},
			{"SCCameraZoomAction", "to", {{"duration", 0.05}}}, {"SCCameraZoomAction", "to", {{"duration", 0.0}}},
			{"SCOrbitCameraAction", "sensitivity"}, {"SCOrbitCameraAction", "stick_speed"},
			{"SCOrbitCameraAction", "distance"}, {"SCOrbitCameraAction", "height"},
			{"SCOrbitCameraAction", "over_the_shoulder"}, {"SCOrbitCameraAction", "zoom_step"},
			{"SCOrbitCameraAction", "smoothing"}, {"SCMouseLookAction", "sensitivity"},
			{"SCMouseLookAction", "stick_speed"}, {"SCMouseLookAction", "smoothing"}, {"SCWeaponSwayAction", "amount"},
			{"SCWeaponSwayAction", "most"}, {"SCWeaponSwayAction", "return_speed"}, {"SCRecoilAction", "climb"},
			{"SCRecoilAction", "sideways"}, {"SCRecoilAction", "comes_back"}, {"SCCameraShakeAction", "strength"},
			{"SCSetUiScaleAction", "content_scale_factor"}, {"SCSetModulateAction", "alpha", {{"change", 2}}}};
	for (const Case &each : cases) {
		for (const double wrong : {std::nan(""), (double)INFINITY, -(double)INFINITY}) {
			SCOPED_TRACE(std::string(each.kind) + " " + each.setting + " " + std::to_string(wrong));
			Node3D *hero = add<Node3D>("Hero");
			Camera3D *camera = add<Camera3D>("Camera");
			Node2D *flat = add<Node2D>("Flat");
			Camera2D *eye = add<Camera2D>("Eye", flat);
			const std::string kind = each.kind;
			// Each kind is played on a node it can work with: zoom on the 2D camera, modulate on a
			// 2D node, sway on a gun below a camera that turns, the rest on the 3D camera.
			const bool in_2d = kind == "SCSetModulateAction" || kind == "SCCameraZoomAction";
			Node *self = in_2d ? (Node *)(kind == "SCCameraZoomAction" ? (Node *)eye : flat) : camera;
			if (kind == "SCWeaponSwayAction") {
				self = add<Node3D>("Gun", camera);
			}
			const Ref<Resource> action = make(each.kind, each.more);
			// Played on the camera, it would circle itself and do nothing but complain, so it
			// needs another node as its centre.
			if (kind == "SCOrbitCameraAction") {
				action->set("around_path", NodePath("/root/Hero"));
			}
			Dictionary from;
			from[StringName(each.setting)] = "wish";
			action->set("from_variables", from);
			// The follow offset is a vector, so only one of its parts is wrong there. The other
			// settings take the number as it is.
			const auto wish = [&](double p_number) {
				const Vector3 offset(0, 3, (float)p_number);
				return kind == "SCCameraFollowAction" ? Variant(offset) : Variant(p_number);
			};
			// It is entered anew in each frame, since some act only then.
			play_states(Array::make(state("A", Array::make(action), Array::make(transition("next", "B"))),
								state("B", Array::make(action), Array::make(transition("next", "A")))),
					{{"wish", wish(wrong)}}, self);
			for (int frame = 0; frame < 20; frame++) {
				// The number is wrong for ten frames and right from then on. A bad value that had
				// got into a stored angle or speed would survive the change, and the check at the
				// end would find it.
				if (frame == 10) {
					set_value("wish", wish(1));
				}
				// Gives the actions something to multiply the wrong number with: mouse motion for
				// those that look around, a turning camera for the sway.
				move_mouse(Vector2((float)(frame % 2), 1));
				camera->rotate_y(0.01f);
				run(FRAME);
				if (frame < 12) {
					machine->call("send_event", "next");
				}
			}
			run(0.5);
			for (Node *node : {(Node *)hero, (Node *)camera, (Node *)flat, (Node *)eye, self, (Node *)root}) {
				EXPECT_TRUE(is_sound(node)) << String(node->get_name()).utf8().get_data();
			}
			EXPECT_TRUE(std::isfinite(root->get_content_scale_factor()));
			// The 2D camera, the gun and the machine hang below one of these three and go with
			// them.
			for (Node *node : {(Node *)hero, (Node *)camera, (Node *)flat}) {
				memdelete(node);
			}
		}
	}
	warnings.clear();
}

TEST_F(ViewsTest, HeldFireClimbsAsHighAtAnyFrameRate) {
	// The state leads back to itself, so it fires about every 0.1 s: 2 frames at 20 a second, 6 at
	// 60, but 14.4 at 144. There the shots cannot fall on even frames.
	const Ref<Resource> shot = state("Shot",
			Array::make(make("SCRecoilAction", {{"sideways", 0}}), make("SCWaitAction", {{"seconds", 0.1}})),
			Array::make(transition("FINISHED", "Shot")));
	double lowest = 90, highest = 0;
	for (const int rate : {20, 30, 60, 144}) {
		Camera3D *camera = add<Camera3D>("Camera");
		play_states(Array::make(shot), {}, camera);
		double sum = 0;
		for (int i = 0; i < 3 * rate; i++) {
			engine::iterate(1.0 / rate);
			// Adds up to the average tilt over 3 s. A highest value would depend on whether a
			// frame happens to hit the peak of a kick.
			sum += camera->get_rotation_degrees().x / (3 * rate);
		}
		lowest = std::min(lowest, sum);
		highest = std::max(highest, sum);
		memdelete(camera);
	}
	EXPECT_LT(highest, lowest * 1.2);
}

TEST_F(ViewsTest, AKickSettlesWhileThePlayerLooksAround) {
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(), box(Vector3(1, 1, 1)));
	Camera3D *camera = add<Camera3D>("Camera", hero);
	const auto shoot = [&] {
		play(Array::make(make("SCRecoilAction", {{"sideways", 0}})), {}, hero);
		// The machine is gone before the first frame, as with a weapon that is freed after its
		// shot. The kick has to rise and settle without it.
		memdelete(machine);
	};
	shoot();
	double highest = 0;
	for (int i = 0; i < 30; i++) {
		// The player's look reads the rotation, changes it and writes it back with the kick in it.
		// The kick must still take off only its own part, so the 30 turns of 1° remain complete.
		camera->set_rotation_degrees(camera->get_rotation_degrees() + Vector3(0, 1, 0));
		run(FRAME);
		highest = std::max(highest, (double)camera->get_rotation_degrees().x);
	}
	EXPECT_GT(highest, 0.7);
	// Of the 0.8° kick, 0.12° stay. The machine was played on the body, but the camera below it is
	// what tilts, and the body keeps its rotation.
	EXPECT_NEAR(camera->get_rotation_degrees().x, 0.12, 1e-3);
	EXPECT_NEAR(camera->get_rotation_degrees().y, 30, 1e-3);
	EXPECT_TRUE(camera->get_meta_list().is_empty());
	EXPECT_EQ(hero->get_rotation(), Vector3());

	// Held fire climbs.
	camera->set_rotation(Vector3());
	for (int i = 0; i < 3; i++) {
		shoot();
		run(0.05);
	}
	// The shots come faster than a kick settles, so they stack: three of 0.8° could reach 2.4° at
	// most. Once settled, three times 0.12° would be 0.36°, and the tilt has to stay below that.
	EXPECT_GT(camera->get_rotation_degrees().x, 1.5);
	run(0.5);
	EXPECT_LT(camera->get_rotation_degrees().x, 0.36);
}
