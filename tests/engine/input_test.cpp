// Input: actions and their strength, and the way of an event through the tree.
#include "stage.h"

#include "core/project.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <fstream>

using namespace stage;

// Makes input events by hand, feeds them to the Input singleton and checks what comes of them: the
// state of actions, the order in which nodes hear an event, and which control lies under the
// pointer. Probes write what reaches them into a log that told() hands over and empties, so a bare
// told() throws away whatever the setup caused. Most tests go through send(), which makes an event
// count at once; the one about frames leaves it in the buffer instead. The last tests turn to
// anchors, project files and debugger messages.
static Ref<InputEventKey> key(Key p_key, bool p_pressed = true) {
	Ref<InputEventKey> event;
	event.instantiate();
	event->set_keycode(p_key);
	event->set_pressed(p_pressed);
	return event;
}

static Ref<InputEventJoypadMotion> stick(JoyAxis p_axis, double p_value) {
	Ref<InputEventJoypadMotion> event;
	event.instantiate();
	event->set_axis(p_axis);
	event->set_axis_value(p_value);
	return event;
}

static Ref<InputEventMouseButton> click(const Vector2 &p_place, bool p_pressed) {
	Ref<InputEventMouseButton> event;
	event.instantiate();
	event->set_button_index(MOUSE_BUTTON_LEFT);
	event->set_position(p_place);
	event->set_pressed(p_pressed);
	return event;
}

class InputTest : public Stage {
protected:
	Input *input = Input::get_singleton();

	// Gives each test a "jump" with two sources, the J key and the left stick pushed towards
	// negative y, and a dead zone of 0.2. The numbers expected of the stick below depend on that
	// zone.
	void SetUp() override {
		Stage::SetUp();
		InputMap *map = InputMap::get_singleton();
		map->add_action("jump", 0.2);
		map->action_add_event("jump", key(KEY_J));
		map->action_add_event("jump", stick(JOY_AXIS_LEFT_Y, -1.0));
	}
	// Parsing alone only puts the event in a buffer. The flush lets a test look at the result
	// without running a frame.
	void send(const Ref<InputEvent> &p_event) {
		input->parse_input_event(p_event);
		input->flush_buffered_events();
	}
};

TEST_F(InputTest, APressIsNewForOneFrameOfEachKind) {
	std::vector<std::string> seen;
	Probe *node = add<Probe>("Node");
	// Notes in each physics and process step how "jump" looks from there, so the order of the
	// entries is also the order of the steps.
	node->reaction = [&](const std::string &p_what) {
		if (p_what == "process" || p_what == "physics") {
			seen.push_back(p_what + (input->is_action_just_pressed("jump") ? " new" : "") +
					(input->is_action_pressed("jump") ? " held" : "") +
					(input->is_action_just_released("jump") ? " released" : ""));
		}
	};
	input->parse_input_event(key(KEY_J));
	// The press is still in the buffer and counts only once the next frame begins.
	EXPECT_FALSE(input->is_action_pressed("jump"));
	engine::iterate(FRAME);
	engine::iterate(FRAME);
	input->parse_input_event(key(KEY_J, false));
	engine::iterate(FRAME);
	engine::iterate(FRAME);
	// Each frame has a physics step and then a process step. Both must see the press as new, since
	// a press that was new just for the first of them would be missed by nodes that ask in the
	// other. In the second frame it is merely held, and the release goes the same way.
	EXPECT_EQ(seen,
			(std::vector<std::string>{"physics new held", "process new held", "physics held", "process held",
					"physics released", "process released", "physics", "process"}));
}

TEST_F(InputTest, ASticksDeadZoneIsCutOffAndTheRestStretched) {
	struct Case {
		double value;
		bool pressed;
		double strength;
		double raw;
	};
	// Strength is what exceeds the dead zone, stretched to the range from 0 to 1: for -0.6 it is
	// (0.6 - 0.2) / (1 - 0.2) = 0.5. At exactly 0.2 the action is pressed with strength 0. The raw
	// strength ignores the zone, and a stick pushed the other way gives nothing.
	for (const Case &c : {Case{-0.1, false, 0.0, 0.1}, Case{-0.2, true, 0.0, 0.2}, Case{-0.6, true, 0.5, 0.6},
				 Case{-1.0, true, 1.0, 1.0}, Case{0.8, false, 0.0, 0.0}, Case{0.0, false, 0.0, 0.0}}) {
		send(stick(JOY_AXIS_LEFT_Y, c.value));
		EXPECT_EQ(input->is_action_pressed("jump"), c.pressed) << c.value;
		EXPECT_NEAR(input->get_action_strength("jump"), c.strength, 1e-6) << c.value;
		EXPECT_NEAR(input->get_action_raw_strength("jump"), c.raw, 1e-6) << c.value;
	}
}

TEST_F(InputTest, AnActionIsHeldAsLongAsAnythingHoldsIt) {
	send(key(KEY_J));
	// A press by code counts as a source of its own beside the key. Letting go of the key
	// therefore leaves the action held, with the 0.5 given here.
	input->action_press("jump", 0.5);
	send(key(KEY_J, false));
	EXPECT_TRUE(input->is_action_pressed("jump"));
	EXPECT_EQ(input->get_action_strength("jump"), 0.5);
	input->action_release("jump");
	EXPECT_FALSE(input->is_action_pressed("jump"));

	Ref<InputEventAction> by_name;
	by_name.instantiate();
	by_name->set_action("jump");
	by_name->set_pressed(true);
	// The event names the action itself, so it needs no matching entry in the input map.
	send(by_name);
	EXPECT_TRUE(input->is_action_pressed("jump"));
}

TEST_F(InputTest, TheLastNodeHearsFirstAndMayKeepTheEvent) {
	Probe *game = add<Probe>("Game");
	Probe *menu = add<Probe>("Menu");
	told();
	send(key(KEY_K));
	// The event goes through the tree twice, from the last node to the first: everyone gets it as
	// input before anyone gets it as unhandled.
	EXPECT_EQ(told(), (Log{"Menu input", "Game input", "Menu unhandled", "Game unhandled"}));

	menu->reaction = [this](const std::string &p_what) {
		if (p_what == "unhandled") {
			// Marking the event as handled ends its way at once, so Game, whose turn comes after
			// Menu, no longer gets it as unhandled.
			root->set_input_as_handled();
		}
	};
	send(key(KEY_K));
	EXPECT_EQ(told(), (Log{"Menu input", "Game input", "Menu unhandled"}));

	menu->reaction = nullptr;
	// A node whose processing is disabled hears no input of either kind, while its sibling goes on
	// as before.
	game->set_process_mode(Node::PROCESS_MODE_DISABLED);
	told();
	send(key(KEY_K));
	EXPECT_EQ(told(), (Log{"Menu input", "Menu unhandled"}));
}

TEST_F(InputTest, ControlsTakeClicksByTheirFilter) {
	Probe *game = add<Probe>("Game");
	Control *panel = add<Control>("Panel");
	panel->set_position(Vector2(100, 100));
	panel->set_size(Vector2(50, 50));
	panel->set_focus_mode(Control::FOCUS_ALL);
	// The signal carries the event, but tell_heard takes no argument, so unbind(1) drops it.
	panel->connect("gui_input", callable_mp(game, &Probe::tell_heard).unbind(1));
	told();

	// Sends a press and a release, so a single listener shows up twice. "Game input" is struck out
	// because nodes get their input before controls do, which makes it the same in each case and
	// says nothing about the filter.
	const auto click_at = [&](const Vector2 &p_place) {
		send(click(p_place, true));
		send(click(p_place, false));
		Log all = told();
		std::erase(all, "Game input");
		return all;
	};
	EXPECT_EQ(click_at(Vector2(10, 10)), (Log{"Game unhandled", "Game unhandled"}));
	// By default a control stops the mouse: the panel hears both events and nothing is left over
	// as unhandled. The press also gives it the focus.
	EXPECT_EQ(click_at(Vector2(120, 120)), (Log{"Game heard", "Game heard"}));
	EXPECT_TRUE(panel->has_focus());
	// With this filter the panel hears the click and still lets it go on, so Game gets each half
	// both ways.
	panel->set_mouse_filter(Control::MOUSE_FILTER_PASS);
	EXPECT_EQ(click_at(Vector2(120, 120)), (Log{"Game heard", "Game unhandled", "Game heard", "Game unhandled"}));
	panel->set_mouse_behavior_recursive(Control::MOUSE_BEHAVIOR_DISABLED);
	EXPECT_EQ(click_at(Vector2(120, 120)), (Log{"Game unhandled", "Game unhandled"}));
	panel->set_mouse_behavior_recursive(Control::MOUSE_BEHAVIOR_INHERITED);
	// A hidden control can neither keep the focus nor catch the mouse.
	panel->hide();
	EXPECT_FALSE(panel->has_focus());
	EXPECT_EQ(click_at(Vector2(120, 120)), (Log{"Game unhandled", "Game unhandled"}));
}

TEST_F(InputTest, ThePointerEntersAndLeavesControls) {
	Control *panel = add<Control>("Panel");
	panel->set_size(Vector2(50, 50));
	Probe *ear = add<Probe>("Ear");
	panel->connect("mouse_entered", callable_mp(ear, &Probe::tell_heard));
	panel->connect("mouse_exited", callable_mp(ear, &Probe::tell_heard));
	// Each row has the place, whether it is on the panel, and how many signals the move must
	// cause. From (10, 10) to (20, 20) the pointer stays inside, so there are none; (60, 20) is
	// past the width of 50 and causes one exit.
	for (const auto &[place, inside, changes] : {std::tuple(Vector2(10, 10), true, 1u), {Vector2(20, 20), true, 0u},
				 {Vector2(60, 20), false, 1u}, {Vector2(20, 20), true, 1u}}) {
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_position(place);
		send(motion);
		EXPECT_EQ(root->gui_get_hovered_control(), inside ? panel : nullptr);
		EXPECT_EQ(told("heard").size(), changes);
		EXPECT_EQ(root->get_mouse_position(), place);
	}
	// Freeing the control under the pointer must also make the viewport forget it, or the next
	// line would get a dangling pointer.
	memdelete(panel);
	EXPECT_EQ(root->gui_get_hovered_control(), nullptr);
}

TEST_F(InputTest, LayersLieOverTheSceneThatTheyAreIn) {
	Node2D *room = add<Node2D>("Room");
	CanvasLayer *screen = add<CanvasLayer>("Screen", room);
	// Menu and Shelf hang below plain nodes, which have no place on the canvas, so the search for
	// controls has to go on through those.
	Control *menu = add<Control>("Menu", add<Node>("Group", screen));
	Control *sign = add<Control>("Sign", room);
	Control *shelf = add<Control>("Shelf", add<Node>("Things", room));
	const auto under_pointer = [&](const Vector2 &p_place) {
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_position(p_place);
		send(motion);
		return root->gui_get_hovered_control();
	};
	menu->set_size(Vector2(50, 50));
	sign->set_size(Vector2(100, 50));
	shelf->set_position(Vector2(200, 0));
	shelf->set_size(Vector2(50, 50));
	// Sign comes later in the tree and covers this place too, but the canvas layer puts Menu on
	// top.
	EXPECT_EQ(under_pointer(Vector2(10, 10)), menu);
	EXPECT_EQ(under_pointer(Vector2(60, 10)), sign);
	EXPECT_EQ(under_pointer(Vector2(210, 10)), shelf);
	// Hiding the layer takes its controls out of the pointer's way, and Sign beneath is found.
	screen->hide();
	EXPECT_EQ(under_pointer(Vector2(11, 10)), sign);
}

TEST_F(InputTest, TheFirstFingerIsTheMouse) {
	const auto touch = [&](int p_finger, const Vector2 &p_place, bool p_pressed) {
		Ref<InputEventScreenTouch> event;
		event.instantiate();
		event->set_index(p_finger);
		event->set_position(p_place);
		event->set_pressed(p_pressed);
		send(event);
	};
	const auto slide = [&](int p_finger, const Vector2 &p_place) {
		Ref<InputEventScreenDrag> event;
		event.instantiate();
		event->set_index(p_finger);
		event->set_position(p_place);
		send(event);
	};
	const auto is_held = [&] { return input->is_mouse_button_pressed(MOUSE_BUTTON_LEFT); };
	// Both are left clicks and differ only in device: -1 in the map matches any device, while the
	// other keeps the default one.
	const Ref<InputEventMouseButton> any_mouse = click(Vector2(), true), first_mouse = click(Vector2(), true);
	any_mouse->set_device(-1);
	InputMap::get_singleton()->add_action("shoot", 0.2);
	InputMap::get_singleton()->action_add_event("shoot", any_mouse);
	InputMap::get_singleton()->add_action("aim", 0.2);
	InputMap::get_singleton()->action_add_event("aim", first_mouse);
	Control *button = add<Control>("Button");
	button->set_size(Vector2(100, 100));

	// The first finger is the one that touches first, whatever its index: 3 takes the mouse here,
	// and 4 must neither move it nor let go of the button.
	touch(3, Vector2(10, 20), true);
	EXPECT_TRUE(is_held());
	EXPECT_TRUE(input->is_action_pressed("shoot"));
	EXPECT_FALSE(input->is_action_pressed("aim")) << "the mouse of a finger is a device of its own";
	EXPECT_EQ(root->gui_get_hovered_control(), button);
	touch(4, Vector2(200, 20), true);
	slide(4, Vector2(210, 20));
	EXPECT_EQ(root->get_mouse_position(), Vector2(10, 20));
	slide(3, Vector2(30, 40));
	EXPECT_EQ(root->get_mouse_position(), Vector2(30, 40));
	touch(4, Vector2(210, 20), false);
	EXPECT_TRUE(is_held());
	touch(3, Vector2(30, 40), false);
	EXPECT_FALSE(is_held());

	// Without the emulation even a new first finger leaves the mouse button alone.
	input->set_emulate_mouse_from_touch(false);
	touch(0, Vector2(), true);
	EXPECT_FALSE(is_held());
}

TEST_F(InputTest, AnchorsKeepControlsInPlaceWhenTheWindowChanges) {
	root->set_size(Vector2i(800, 600));
	Control *cover = add<Control>("Cover");
	cover->set_anchors_and_offsets_preset(Control::PRESET_FULL_RECT);
	Control *corner = add<Control>("Corner", cover);
	corner->set_anchors_preset(Control::PRESET_BOTTOM_RIGHT);
	corner->set_size(Vector2(10, 10));
	// With both anchors at the bottom right, this place in an 800 by 600 window is kept as 10
	// short of the corner. At 400 by 300 that gives (390, 290).
	corner->set_position(Vector2(790, 590));
	root->set_size(Vector2i(400, 300));
	EXPECT_EQ(cover->get_size(), Vector2(400, 300));
	EXPECT_EQ(corner->get_position(), Vector2(390, 290));
	corner->set_pivot_offset_ratio(Vector2(0.5, 0.5));
	corner->set_scale(Vector2(2, 2));
	// The pivot is the middle, 5 from each edge. Doubling the size about it moves the top left
	// corner out by another 5, from 390 to 385.
	EXPECT_EQ(corner->get_global_position(), Vector2(385, 285));
	corner->set_global_position(Vector2(100, 100));
	EXPECT_EQ(corner->get_global_position(), Vector2(100, 100));
}

TEST_F(InputTest, AProjectFileSetsActionsAndSettings) {
	// The temporary stream closes at the end of this statement, so the whole text is on disk
	// before the project is loaded.
	std::ofstream(user_folder / "project.godot") << R"(; Engine configuration file.
config_version=5

[application]

config/name="The \"Mill\""

[physics]

common/physics_ticks_per_second=30

[input]

fly={
"deadzone": 0.5,
"events": [Object(InputEventKey,"resource_local_to_scene":false,"resource_name":"","device":-1,"window_id":0,"alt_pressed":false,"shift_pressed":false,"ctrl_pressed":false,"meta_pressed":false,"pressed":false,"keycode":0,"physical_keycode":70,"key_label":0,"unicode":102,"location":0,"echo":false,"script":null)
, Object(InputEventJoypadMotion,"resource_local_to_scene":false,"resource_name":"","device":-1,"axis":1,"axis_value":-1.0,"script":null)
]
}
)";
	EXPECT_TRUE(engine::load_project(user_folder.c_str()));

	EXPECT_EQ(ProjectSettings::get_singleton()->get_setting("application/config/name"), Variant("The \"Mill\""));
	EXPECT_EQ(Engine::get_singleton()->get_physics_ticks_per_second(), 30);
	EXPECT_EQ(InputMap::get_singleton()->action_get_deadzone("fly"), 0.5);
	// The actions of the file are added to the built-in ones and don't replace them.
	EXPECT_TRUE(InputMap::get_singleton()->has_action("ui_accept"));
	// The file names the key by its physical code, 70, which is F. The event therefore has no
	// ordinary keycode and must match by its physical one alone.
	Ref<InputEventKey> event = key(KEY_NONE);
	event->set_physical_keycode(KEY_F);
	send(event);
	EXPECT_TRUE(input->is_action_pressed("fly"));
	// The settings belong to the whole process, so later tests would otherwise run with 30 physics
	// ticks. The checks above don't end the test when they fail, which lets it get here anyway.
	engine::reset_project_settings();
}

TEST_F(InputTest, CapturesHearTheEditorAndMessagesAreKept) {
	Probe *game = add<Probe>("Game");
	EngineDebugger *debugger = EngineDebugger::get_singleton();
	EXPECT_FALSE(debugger->is_active());
	engine::set_debugger_active(true);
	// A capture is given the message and its data; unbind(2) drops both for tell_heard. The part
	// before the colon picks the capture, so "game:pause" arrives and "other:pause" is turned
	// down.
	debugger->register_message_capture("game", callable_mp(game, &Probe::tell_heard).unbind(2));
	engine::send_to_game("game:pause", Array());
	EXPECT_FALSE(engine::send_to_game("other:pause", Array()));
	EXPECT_EQ(told("heard").size(), 1u);
	debugger->unregister_message_capture("game");
	// The way back needs no capture: what the game sends is kept with its full name and its data.
	debugger->send_message("game:state", Array{1, "idle"});
	ASSERT_EQ(engine::debugger_messages().size(), 1u);
	EXPECT_EQ(engine::debugger_messages()[0].name, "game:state");
	EXPECT_EQ(engine::debugger_messages()[0].data, (Array{1, "idle"}));
}
