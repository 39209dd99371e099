// A game of large pixels plays in a view of its own, which the window shows twice as large.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>

using namespace stage;

namespace {

/// Only on a screen is the pointer over a button.
class ShownLargePixelsTest : public WithBodies<KindStage> {
protected:
	// Stands for the part of the game outside the view: what is put under it is placed in window
	// pixels.
	Control *scene = nullptr;
	// The game's own view. A place (x, y) in it shows at (2x, 2y) in the window while the
	// container stays at the window's corner.
	SubViewport *view = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		scene = add<Control>("Scene");
		tree->set_current_scene(scene);
		SubViewportContainer *container = add<SubViewportContainer>("Container", scene);
		// With stretch on, the container sizes the view itself, to its own size divided by the
		// shrink: 1152 / 2 = 576 and 648 / 2 = 324. The assertion below is fatal, so no test body
		// runs with a view of another size.
		container->set_stretch(true);
		container->set_stretch_shrink(2);
		container->set_size(Vector2(1152, 648));
		view = add<SubViewport>("View", container);
		run(0.1);
		ASSERT_EQ(Vector2(view->get_size()), Vector2(576, 324));
	}
	Area2D *card(const Vector2 &p_place) {
		Area2D *made = solid<Area2D>("Card", p_place, rectangle(30, 30));
		// False keeps the local position, so p_place counts in the view's pixels, whatever parent
		// the body had before.
		made->reparent(view, false);
		return made;
	}
	CharacterBody2D *hero(const Vector2 &p_place) {
		CharacterBody2D *made = solid<CharacterBody2D>("Hero", p_place, circle(10));
		made->reparent(view, false);
		return made;
	}
	// Takes window pixels, so a tap meant for (105, 95) in the view is given as (210, 190). The
	// long wait after lifting gives the tap time to be told.
	void tap(const Vector2 &p_place) {
		finger(0, p_place, true);
		run(0.05);
		finger(0, p_place, false);
		run(0.5);
	}
	void click(const Vector2 &p_place) {
		// The button events carry no place of their own here, so the pointer has to be moved
		// first.
		mouse_to(root, p_place);
		run(0.05);
		for (const bool down : {true, false}) {
			mouse_button(root, down);
			run(0.05);
		}
	}
	// Frees p_node: a packed scene holds a description of the nodes, not the nodes. Only children
	// whose owner is the packed root are saved with it.
	static Ref<PackedScene> packed(Node *p_node) {
		Ref<PackedScene> scene;
		scene.instantiate();
		scene->pack(p_node);
		memdelete(p_node);
		return scene;
	}
};

} // namespace

TEST_F(ShownLargePixelsTest, TapsAndThumbsAreWhereTheFingerIs) {
	play(Array::make(make("SCTouchGestureAction",
				 {{"must_start_on_it", true}, {"tap_event", "tapped"}, {"store_place_in", "place"}})),
			{{"place", Vector2()}}, card(Vector2(100, 100)));
	run(0.1);
	// 260 / 2 = 130 in the view, 30 to the right of the card's middle. Taken as a view place
	// without halving, neither tap would be near the card.
	tap(Vector2(260, 190));
	EXPECT_EQ(heard(), Words()) << "beside it";
	tap(Vector2(210, 190));
	EXPECT_EQ(heard(), Words{"tapped"});
	EXPECT_EQ(value("place"), Variant(Vector2(105, 95)));

	play(Array::make(make("SCVirtualJoystickAction")), {{"move", Vector2()}}, view);
	run(0.1);
	finger(0, Vector2(500, 400), true);
	run(0.05);
	// A push of 45 window pixels is 22.5 in the view, and it is the shorter way that must give
	// half strength.
	finger_to(0, Vector2(545, 400));
	run(0.05);
	EXPECT_EQ(value("move"), Variant(Vector2(0.5, 0)));
	finger(0, Vector2(545, 400), false);
}

TEST_F(ShownLargePixelsTest, ANameOutsideStandsOverItsHero) {
	const NodePath walker = hero(Vector2(100, 50))->get_path();
	// The machine sits outside the view and its hero inside, so (100, 50) must come out doubled,
	// as a place in the window.
	play(Array::make(make("SCWorldToScreenAction", {{"node_path", walker}})), {{"point", Vector2()}}, scene);
	EXPECT_EQ(value("point"), Variant(Vector2(200, 100)));
}

TEST_F(ShownLargePixelsTest, WhoIsCutOffByHisViewIsOutOfSight) {
	// The view shrinks to 200 x 150. At x = 190 the walker is inside and shows at 380. At 210 he
	// would show at 420, but the view ends at 400, so he counts as unseen, although the window
	// goes on, and the marker stops at 400. His height is 75 * 2 = 150.
	Object::cast_to<Control>(view->get_parent())->set_size(Vector2(400, 300));
	run(0.1);
	CharacterBody2D *walker = hero(Vector2());
	Control *marker = add<Control>("Marker", scene);
	for (const auto &[x, is_inside, marked_at] : {std::tuple(190.0f, true, 380.0f), {210.0f, false, 400.0f}}) {
		walker->set_position(Vector2(x, 75));
		play(Array::make(make("SCWorldToScreenAction",
								 {{"node_path", walker->get_path()}, {"store_inside_screen_in", "seen"}}),
					 make("SCOffScreenIndicatorAction",
							 {{"marker_path", marker->get_path()}, {"target_path", walker->get_path()}, {"lift", 0.0},
									 {"edge_margin", 0.0}})),
				{{"point", Vector2()}, {"seen", Variant()}}, scene);
		EXPECT_EQ(value("seen"), Variant(is_inside)) << x;
		EXPECT_EQ(marker->get_global_position(), Vector2(marked_at, 150)) << x;
	}
}

TEST_F(ShownLargePixelsTest, ClicksOnButtonsLeadNobody) {
	Node2D *walker = hero(Vector2(300, 100));
	Button *outside = add<Button>("Outside", scene), *inside = add<Button>("Inside", view);
	outside->set_position(Vector2(100, 500));
	outside->set_size(Vector2(200, 100));
	inside->set_position(Vector2(400, 250));
	inside->set_size(Vector2(100, 50));
	// Acting on the press, the button is hidden before the release comes. That release then falls
	// on open ground and still must not lead the walker.
	inside->set_action_mode(BaseButton::ACTION_MODE_BUTTON_PRESS);
	inside->connect("pressed", Callable(inside, "hide"));
	play(Array::make(make("SCClickToMoveAction")), {{"way", Vector2()}}, walker);
	run(0.1);
	// The first place is the middle of the outside button. The second is (450, 275) in the view,
	// the middle of the inside one, which spans 800 to 1000 by 500 to 600 in the window.
	for (const Vector2 &place : {Vector2(200, 550), Vector2(900, 550)}) {
		click(place);
		EXPECT_EQ(value("way"), Variant(Vector2())) << place.x;
	}
	EXPECT_FALSE(inside->is_visible());
	// The same place as before, but the button is hidden now, so the click reaches the ground.
	click(Vector2(900, 550));
	EXPECT_NE(value("way"), Variant(Vector2())) << "the ground";
}

TEST_F(ShownLargePixelsTest, AClickInTheOtherHalfOfTheScreenLeadsNobody) {
	Object::cast_to<Control>(view->get_parent())->set_position(Vector2(576, 0));
	play(Array::make(make("SCClickToMoveAction")), {{"way", Vector2()}}, hero(Vector2(200, 100)));
	run(0.1);
	// The container begins at x = 576, so this click is left of the game. The next lands at ((676
	// - 576) / 2, 200 / 2) = (50, 100), straight to the left of the hero at (200, 100).
	click(Vector2(300, 200));
	EXPECT_EQ(value("way"), Variant(Vector2()));
	click(Vector2(676, 200));
	EXPECT_EQ(value("way"), Variant(Vector2(-1, 0)));
}

TEST_F(ShownLargePixelsTest, OnlyWhoWalksIsDrawnBetweenTheTicks) {
	Node2D *walker = hero(Vector2(100, 100)), *other = card(Vector2(300, 100));
	play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector2(1, 0)}, {"speed", 20.0}, {"falls", false}})),
			{}, walker);
	run(0.2);
	EXPECT_GT(walker->get_position().x, 101);
	// Interpolation belongs to the node that is moved, not to the view or the tree: a neighbour in
	// the same view and a node in a view added later both stay without it.
	EXPECT_TRUE(walker->is_physics_interpolated_and_enabled());
	EXPECT_FALSE(other->is_physics_interpolated_and_enabled());
	SubViewport *later = add<SubViewport>("Later", scene);
	EXPECT_FALSE(add<Node2D>("There", later)->is_physics_interpolated_and_enabled());
}

TEST_F(ShownLargePixelsTest, TheGroundIsUnderThePointer) {
	Camera3D *camera = add<Camera3D>("Camera", view);
	camera->set_position(Vector3(0, 10, 0));
	// Looks straight down from a height of 10, so the middle of the view is the origin and right
	// is +x.
	camera->set_rotation(Vector3(-Math::PI / 2, 0, 0));
	play(Array::make(make("SCMousePositionAction"),
				 make("SCTouchGestureAction", {{"tap_event", "t"}, {"store_place_in", "place"}})),
			{{"pointer", Vector3()}, {"place", Vector3()}}, add<Node3D>("Hero", view));
	run(0.1);
	// This is (338, 162) in the view, 50 right of its middle. With the camera's default 75 degrees
	// from top to bottom, that is 50 / 162 * tan(37.5°) * 10 = 2.37 on the ground. The click has
	// to serve as a tap as well.
	click(Vector2(676, 324));
	run(0.5);
	for (const char *told : {"pointer", "place"}) {
		EXPECT_LT(Vector3(value(told)).distance_to(Vector3(2.37f, 0, 0)), 0.01f) << told;
	}
}

TEST_F(ShownLargePixelsTest, WhatIsMadeInTheGameStaysInIt) {
	Node2D *from = add<Node2D>("From", view);
	from->set_position(Vector2(100, 50));
	Area2D *bullet = solid<Area2D>("Bullet", Vector2(), circle(2));
	// Without an owner the shape would be left out of the packed scene.
	bullet->get_child(0)->set_owner(bullet);
	play(Array::make(make("SCBulletPatternAction", {{"scene", packed(bullet)}}),
				 make("SCInstantiateAction", {{"scene", packed(add<Node2D>("Thing"))}})),
			{}, from);
	run(0.05);
	EXPECT_TRUE(view->has_node(NodePath("Bullet")));
	EXPECT_TRUE(view->has_node(NodePath("Thing")));

	Control *marker = add<Control>("Marker", scene);
	marker->set_size(Vector2(20, 20));
	play(Array::make(make("SCOffScreenIndicatorAction",
				 {{"marker_path", marker->get_path()}, {"target_path", from->get_path()}, {"lift", 0.0}})),
			{}, scene);
	run(0.1);
	// The indicator puts the marker's middle on the target, so half its size is added before
	// comparing with (100, 50) doubled.
	EXPECT_EQ(marker->get_position() + marker->get_size() / 2, Vector2(200, 100));
}

TEST_F(ShownLargePixelsTest, APauseMenuTakesClicksAndKeysWhileTheGameStandsStill) {
	Node *world = add("World", view), *screen = view->get_parent();
	Button *sound = add<Button>("Sound", view);
	sound->set_size(Vector2(100, 40));
	sound->set_toggle_mode(true);
	const Array pause = Array::make(make("SCPauseGameAction", {{"keep_running_path", sound->get_path()}})),
				resume = Array::make(make("SCPauseGameAction", {{"what", 1}}));
	play_states(Array::make(state("Playing", resume, Array::make(transition("pause", "Paused"))),
			state("Paused", pause, Array::make(transition("resume", "Playing")))));
	// Twice, so that a pause is also tried on what an earlier resume left behind.
	for (int i = 0; i < 2; i++) {
		machine->call("send_event", "pause");
		// (50, 20) in the view, the middle of the button. The click also gives it the focus, which
		// the space key needs to switch it back.
		click(Vector2(100, 40));
		EXPECT_TRUE(sound->is_pressed());
		for (const bool is_down : {true, false}) {
			key(KEY_SPACE, is_down);
			run(0.05);
		}
		EXPECT_FALSE(sound->is_pressed());
		EXPECT_FALSE(world->can_process());
		machine->call("send_event", "resume");
		EXPECT_TRUE(world->can_process());
		// The button can be reached only through these two, so whatever the pause did to their
		// process mode must be undone.
		for (const Node *put_back : {screen, (Node *)view}) {
			EXPECT_EQ(put_back->get_process_mode(), Node::PROCESS_MODE_INHERIT);
		}
	}
}
