// The add-on's script for the mouse: how far it came, who holds it, where it points and what lies there.
#include "bodies_stage.h"
#include "machine_stage.h"
#include "pressing.h"
#include "world/mouse_place.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_pan_gesture.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Calls the script's functions on the script itself, without an instance, and compares their
// answers with events and nodes that the test has set up. Events go in through Input and take
// effect when a frame runs, so a test sends them, lets idle, physics or iterate pass, and then
// asks. Places need no events: the mouse is put somewhere, or the place is handed over, and shapes
// and pictures around it decide the answer. The tests that capture the mouse have a suite of their
// own, as they need a screen.
class MouseScriptTest : public WithBodies<MachineStage> {
protected:
	Ref<Script> mouse;
	Input *input = Input::get_singleton();

	void SetUp() override {
		MachineStage::SetUp();
		mouse = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_mouse.gd");
	}
	// The mouse mode belongs to the Input singleton and outlives the test, so a captured mouse
	// would carry over into the next one.
	void TearDown() override {
		input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
		MachineStage::TearDown();
	}

	template <typename T>
	static Ref<T> event() {
		Ref<T> made;
		made.instantiate();
		return made;
	}
	void move(const Vector2 &p_by) {
		const Ref<InputEventMouseMotion> motion = event<InputEventMouseMotion>();
		motion->set_relative(p_by);
		input->parse_input_event(motion);
	}
	void press(MouseButton p_button, double p_factor = 1) {
		for (const bool down : {true, false}) {
			// Pressing and releasing are separate events, since Input may hold on to an event
			// until it next passes them on. Both go in without a frame between them.
			const Ref<InputEventMouseButton> click = event<InputEventMouseButton>();
			click->set_button_index(p_button);
			click->set_factor(p_factor);
			click->set_pressed(down);
			input->parse_input_event(click);
		}
	}
	// There is no release. With p_repeats the event is an echo, as from a key that is held down.
	void press_escape(bool p_repeats = false) {
		const Ref<InputEventKey> key = event<InputEventKey>();
		key->set_keycode(KEY_ESCAPE);
		key->set_pressed(true);
		key->set_echo(p_repeats);
		input->parse_input_event(key);
	}
	template <typename... A>
	Variant ask(const char *p_question, const A &...p_args) {
		return mouse->call(p_question, p_args...);
	}
	/// Whether it is over the node there.
	bool over(Node *p_node, const Vector2 &p_place) { return ask("is_over", p_node, p_place); }
};

// ---- Movement ----

TEST_F(MouseScriptTest, EveryPixelCountsOnceInEitherKindOfFrame) {
	// The answer is dropped. Asking before the first movement lets the script begin to count in
	// time.
	ask("moved", tree);
	run(0.1);
	// Frames and ticks in a second: as many of both, then 12 ticks to a frame, then 12 frames to a
	// tick. Each round lasts one second of game time.
	for (const auto &[frames, ticks] : {std::pair(60, 60), {20, 240}, {240, 20}}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		Vector2 in_frames, in_ticks;
		double wheel_in_frames = 0, wheel_in_ticks = 0;
		Probe *player = add<Probe>("Player");
		player->reaction = [&](const std::string &p_what) {
			if (p_what == "process") {
				in_frames += Vector2(ask("moved", tree));
				wheel_in_frames += (double)ask("wheel", tree);
			} else if (p_what == "physics") {
				in_ticks += Vector2(ask("moved", tree));
				wheel_in_ticks += (double)ask("wheel", tree);
			} else if (p_what == "input") {
				// Marks the events as handled, so the sums also show that the count doesn't depend
				// on input that nobody else has used.
				root->set_input_as_handled();
			}
		};
		for (int frame = 0; frame < frames; frame++) {
			// Ten movements of (10, -1) make (100, -10), and ten turns of 1 - 0.25 make 7.5. The
			// releases in press must not count, or the wheel would come out differently. They all
			// come in the first ten frames, which leaves time for slow ticks to catch up.
			if (frame < 10) {
				move(Vector2(10, -1));
				press(MOUSE_BUTTON_WHEEL_UP);
				press(MOUSE_BUTTON_WHEEL_DOWN, 0.25);
			}
			engine::iterate(1.0 / frames);
		}
		EXPECT_EQ(in_frames, Vector2(100, -10)) << frames;
		EXPECT_EQ(in_ticks, Vector2(100, -10)) << ticks;
		EXPECT_FLOAT_EQ(wheel_in_frames, 7.5);
		EXPECT_FLOAT_EQ(wheel_in_ticks, 7.5);
		// The reaction refers to the sums of this round, so the player must be gone before they
		// are.
		memdelete(player);
	}
}

TEST_F(MouseScriptTest, ItCountsThroughPausesAndIsKnownToAll) {
	ask("wheel", tree);
	tree->set_pause(true);
	idle();
	const Ref<InputEventPanGesture> scroll = event<InputEventPanGesture>();
	// Scrolling down by gesture counts like the wheel turned down, so 0.5 becomes -0.5 below.
	scroll->set_delta(Vector2(0, 0.5));
	input->parse_input_event(scroll);
	move(Vector2(3, 4));
	idle();
	// A validated object is null if the node has been freed, so the assertion below catches that
	// too.
	const Node *watcher = Object::cast_to<Node>(mouse->get("_known").get_validated_object());
	ASSERT_TRUE(watcher && watcher->is_inside_tree());
	EXPECT_EQ(watcher->get("_moved_this_frame"), Variant(Vector2(3, 4)));
	EXPECT_EQ(watcher->get("_wheel_this_frame"), Variant(-0.5));
	// Frames and physics ticks keep separate counts. No tick has passed since the movement, so it
	// is still waiting for the next one.
	EXPECT_EQ(watcher->get("_moved_this_physics"), Variant(Vector2()));
	physics();
	EXPECT_EQ(watcher->get("_moved_this_physics"), Variant(Vector2(3, 4)));
	EXPECT_EQ(watcher->get("_wheel_this_physics"), Variant(-0.5));
	idle();
	// A frame without movement starts again from zero, so the last one isn't counted twice.
	EXPECT_EQ(watcher->get("_moved_this_frame"), Variant(Vector2()));
}

/// Only a screen has a mouse to hold.
class ShownMouseScriptTest : public MouseScriptTest {};

TEST_F(ShownMouseScriptTest, EscapeFreesTheMouseAndAClickTakesItBack) {
	const auto is_captured = [&] { return input->get_mouse_mode() == Input::MOUSE_MODE_CAPTURED; };
	const auto freed = [&] { return (bool)mouse->get("_freed_by_escape"); };
	input->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	ask("moved", tree);
	idle();
	press_escape();
	idle();
	EXPECT_TRUE(is_captured()) << "nobody looks around with it";

	ask("hold_for_looking", tree, true);
	tree->set_pause(true);
	// Neither an Escape during the pause nor the echo after it may free the mouse. It takes a new
	// press in the running game.
	press_escape();
	idle();
	tree->set_pause(false);
	press_escape(true);
	idle();
	EXPECT_TRUE(is_captured()) << "it puts away a letter, and is held a little longer";
	press_escape();
	idle();
	EXPECT_FALSE(is_captured());
	EXPECT_TRUE(freed());

	tree->set_pause(true);
	press(MOUSE_BUTTON_LEFT);
	idle();
	EXPECT_FALSE(is_captured()) << "it clicks in the pause menu";
	tree->set_pause(false);
	// Wheel turns arrive as mouse buttons too, so the script has to tell them from a click.
	press(MOUSE_BUTTON_WHEEL_UP);
	press(MOUSE_BUTTON_WHEEL_DOWN);
	idle();
	EXPECT_FALSE(is_captured()) << "the wheel only scrolls";
	press(MOUSE_BUTTON_LEFT);
	idle();
	EXPECT_TRUE(is_captured());
	EXPECT_FALSE(freed());

	// The game frees it by itself, and that counts.
	press_escape();
	idle();
	// The game captures the mouse again without a click. After the next movement and frame the
	// script has forgotten the Escape, so when the game then shows the mouse, a click doesn't
	// capture it.
	input->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	move(Vector2(1, 1));
	idle();
	EXPECT_FALSE(freed());
	input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	press(MOUSE_BUTTON_LEFT);
	idle();
	EXPECT_FALSE(is_captured());
	ask("hold_for_looking", tree, false);
}

// ---- Places ----

TEST_F(MouseScriptTest, ItPointsIntoBothWorlds) {
	// The canvas is scaled by 2 and moved by 100 to the right, so (300, 40) on the screen is ((300
	// - 100) / 2, 40 / 2) = (100, 20) in the world.
	root->set_canvas_transform(Transform2D(0, Vector2(2, 2), 0, Vector2(100, 0)));
	mouse_to(root, Vector2(300, 40));
	EXPECT_EQ(ask("on_screen", root), Variant(Vector2(300, 40)));
	EXPECT_EQ(ask("in_2d", root), Variant(Vector2(100, 20)));

	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(1, 10, 2));
	// Looks straight down from a height of 10, so the middle of the screen lies above x = 1, z = 2
	// at any height.
	camera->set_rotation(Vector3(-Math::PI / 2, 0, 0));
	mouse_to(root, root->get_visible_rect().size / 2);
	// The type is checked first, because an answer of null would otherwise turn into a zero
	// vector.
	const auto near = [](const Variant &p_place, const Vector3 &p_expected) {
		return p_place.get_type() == Variant::VECTOR3 && Vector3(p_place).distance_to(p_expected) < 0.01f;
	};
	// Two high around y = 2, so its top is at 3. Its layer value is 4, so a mask of 4 finds it and
	// a mask of 2 doesn't.
	StaticBody3D *crate = solid<StaticBody3D>("Crate", Vector3(1, 2, 2), box(Vector3(2, 2, 2)));
	crate->set_collision_layer(4);
	EXPECT_TRUE(near(ask("on_ground", camera, 1.0), Vector3(1, 1, 2)));
	// Without a mask, or with one that hits nothing, in_3d falls back to the plane at the given
	// height, right through the crate.
	EXPECT_TRUE(near(ask("in_3d", camera, 1.0), Vector3(1, 1, 2)));
	EXPECT_TRUE(near(ask("in_3d", camera, 1.0, 4), Vector3(1, 3, 2)));
	EXPECT_TRUE(near(ask("in_3d", camera, 1.0, 2), Vector3(1, 1, 2)));
	EXPECT_EQ(ask("on_ground", camera, 11.0), Variant()) << "behind the camera";
	EXPECT_EQ(ask("on_ground", Variant(), 0.0), Variant());
	EXPECT_EQ(ask("in_3d", Variant(), 0.0, 1), Variant());
}

TEST_F(MouseScriptTest, AGameIsWhatItsNodesAre) {
	Node *flat = add<Node2D>("Flat"), *deep = add<Node3D>("Deep");
	Node *label = add<Control>("Label");
	// A Control belongs to neither world, so the camera decides: without a Camera3D the game is
	// 2D, even though a Node3D is there.
	EXPECT_TRUE(ask("is_2d_game", label));
	add<Camera3D>("Camera");
	EXPECT_FALSE(ask("is_2d_game", label));
	// A node's ancestors come before the camera: under a Node2D it is 2D although the scene has a
	// Camera3D.
	EXPECT_TRUE(ask("is_2d_game", add<Node>("Machine", flat)));
	EXPECT_FALSE(ask("is_2d_game", add<Node>("Machine", deep)));
}

// ---- What lies there ----

TEST_F(MouseScriptTest, ItFindsWhatItPointsAt) {
	Node2D *hero = add<Node2D>("Hero");
	Area2D *zone = solid<Area2D>("Zone", Vector2(100, 100), rectangle(80, 80));
	StaticBody2D *enemy = solid<StaticBody2D>("Enemy", Vector2(100, 100), rectangle(20, 20));
	enemy->set_collision_layer(2);
	mouse_to(root, Vector2(105, 100));
	StaticBody2D *behind = solid<StaticBody2D>("Behind", Vector2(100, 100), rectangle(20, 20));
	behind->set_collision_layer(2);
	// It comes later in the tree than the enemy and would be drawn over it; the lower z index puts
	// it behind.
	behind->set_z_index(-1);
	// The layers are bits: 3 takes in the zone on 1 and the enemies on 2, 1 the zone alone, and 4
	// nothing that is here.
	const auto seen = [&](int p_layers) { return seen_first(ask("all_2d", hero, p_layers)); };
	EXPECT_EQ(seen(3), enemy);
	EXPECT_EQ(seen(1), zone);
	EXPECT_EQ(seen(4), nullptr);
	mouse_to(root, Vector2(300, 100));
	EXPECT_EQ(seen(3), nullptr);

	EXPECT_FALSE(ask("under", Variant(), 1).get_validated_object());
	add<Camera3D>("Camera");
	StaticBody3D *crate = solid<StaticBody3D>("Crate", Vector3(0, 0, -9), box(Vector3(2, 2, 2)));
	Area3D *coin = solid<Area3D>("Coin", Vector3(0, 0, -5), box(Vector3(1, 1, 1)));
	coin->set_collision_layer(2);
	mouse_to(root, root->get_visible_rect().size / 2);
	// Both lie on the ray, and the coin at a distance of 5 comes before the crate at 9, area or
	// not. With mask 1 the coin drops out.
	EXPECT_EQ(ask("under", Variant(), 3), Variant(coin));
	EXPECT_EQ(ask("under", crate, 1), Variant(crate));
}

TEST_F(MouseScriptTest, ItIsOverShapesAndPictures) {
	CharacterBody2D *card = solid<CharacterBody2D>("Card", Vector2(100, 100), rectangle(20, 20));
	CollisionShape2D *hearing = memnew(CollisionShape2D);
	// The circle reaches 200 around the card, which itself ends at 110, so (120, 100) lies inside
	// the ears but outside the card.
	hearing->set_shape(circle(200));
	add<Area2D>("Ears", card)->add_child(hearing);
	EXPECT_TRUE(over(card, Vector2(105, 105)));
	EXPECT_FALSE(over(card, Vector2(120, 100))) << "only in what it hears";
	// Hiding a body leaves its collision shape at work in Godot, so the script has to look at
	// visibility itself.
	card->hide();
	EXPECT_FALSE(over(card, Vector2(105, 105))) << "hidden";
	card->show();
	EXPECT_TRUE(over(card, Vector2(105, 105)));
	Sprite2D *picture = add<Sprite2D>("Picture", card);
	Ref<PlaceholderTexture2D> texture;
	texture.instantiate();
	// Centred on the card, the picture covers x from 70 to 130 and y from 95 to 105. So (120, 100)
	// is on it and (120, 110) is below it.
	texture->set_size(Vector2(60, 10));
	picture->set_texture(texture);
	EXPECT_TRUE(over(card, Vector2(120, 100)));
	EXPECT_FALSE(over(card, Vector2(120, 110)));
	picture->set_visible(false);
	EXPECT_FALSE(over(card, Vector2(120, 100)));

	Node2D *pair = add<Node2D>("Pair");
	solid<Area2D>("Area", Vector2(300, 100), rectangle(20, 20))->reparent(pair);
	EXPECT_TRUE(over(pair, Vector2(305, 100)));
	// The radius of 80 takes in (340, 100), which the small area, ending at 310, doesn't. An area
	// of a node without a body counts until it is no longer pickable.
	Area2D *range = solid<Area2D>("Range", Vector2(300, 100), circle(80));
	range->reparent(pair);
	EXPECT_TRUE(over(pair, Vector2(340, 100)));
	range->set_pickable(false);
	EXPECT_FALSE(over(pair, Vector2(340, 100))) << "only in its range";
	EXPECT_TRUE(over(pair, Vector2(305, 100)));
	Control *box = add<Control>("Box");
	box->set_position(Vector2(400, 100));
	box->set_size(Vector2(50, 20));
	mouse_to(root, Vector2(420, 110));
	// Without a place, the script asks where the mouse is, here inside the box from (400, 100) to
	// (450, 120).
	EXPECT_TRUE(ask("is_over", box));
	EXPECT_FALSE(ask("is_over", pair));
	EXPECT_FALSE(ask("is_over", Variant()));
	EXPECT_FALSE(over(add<Node>("Plain"), Vector2(420, 110)));
	Control *menu = add<Control>("Menu");
	box->reparent(menu);
	// The box's own visible flag stays true, so the answer has to take its parents into account.
	menu->set_visible(false);
	EXPECT_FALSE(ask("is_over", box)) << "in a hidden menu";
}

TEST_F(MouseScriptTest, In3DItIsOverWhatTheCameraSees) {
	const Vector2 middle = root->get_visible_rect().size / 2;
	StaticBody3D *crate = solid<StaticBody3D>("Crate", Vector3(0, 0, -9), box(Vector3(2, 2, 2)));
	EXPECT_FALSE(over(crate, middle)) << "there is no camera";
	add<Camera3D>("Camera");
	EXPECT_TRUE(over(crate, middle));
	EXPECT_FALSE(over(crate, middle + Vector2(200, 0)));
	solid<Area3D>("Zone", Vector3(0, 0, -6), box(Vector3(2, 2, 2)));
	EXPECT_TRUE(over(crate, middle)) << "through an area";
	StaticBody3D *wall = solid<StaticBody3D>("Wall", Vector3(0, 0, -3), box(Vector3(2, 2, 1)));
	EXPECT_FALSE(over(crate, middle)) << "behind a wall";
	// The hidden wall can still be hit by a ray, so the search has to go on past it to the crate.
	wall->hide();
	EXPECT_TRUE(over(crate, middle)) << "behind a hidden wall";
	crate->hide();
	EXPECT_FALSE(over(crate, middle)) << "hidden";
	// The wall at z = -3 would stand between the camera and the picture at z = -4.
	memdelete(wall);
	memdelete(crate);

	Node3D *sign = add<Node3D>("Sign");
	Sprite3D *picture = add<Sprite3D>("Picture", sign);
	Ref<PlaceholderTexture2D> texture;
	texture.instantiate();
	texture->set_size(Vector2(100, 100));
	picture->set_texture(texture);
	picture->set_position(Vector3(0, 0, -4));
	// Much wider than the picture, so 200 pixels beside the middle still meets the range but
	// misses the picture.
	Area3D *range = solid<Area3D>("Range", Vector3(0, 0, -4), box(Vector3(6, 6, 6)));
	range->reparent(sign);
	EXPECT_TRUE(over(sign, middle + Vector2(200, 0)));
	range->set_ray_pickable(false);
	EXPECT_TRUE(over(sign, middle));
	EXPECT_FALSE(over(sign, middle + Vector2(200, 0))) << "only in its range";
	// Hides the parent alone. The picture's own flag stays true, yet it can't be seen.
	sign->set_visible(false);
	EXPECT_FALSE(over(picture, middle)) << "on a hidden sign";
}
