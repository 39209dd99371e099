// Every press does one thing: what a button takes is no click on the ground behind it, no tap and no shot.
#include "bodies_stage.h"
#include "clock.h"
#include "kind_stage.h"
#include "pressing.h"
#include "sc_native_actions.h"
#include "world/input.h"

#include <godot_cpp/classes/accept_dialog.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/popup_menu.hpp>
#include <godot_cpp/classes/popup_panel.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

using namespace stage;

namespace {

/// Only on a screen is the pointer over a button.
class ShownWhosePressTest : public WithBodies<KindStage> {
protected:
	// on_it is the middle of the square that shown() lays out, beside_it lies to its right and
	// below it. A test that makes its control larger has to check again which of the two is still
	// covered.
	const Vector2 on_it = Vector2(150, 150), beside_it = Vector2(400, 300);

	/// From (100, 100) to (200, 200).
	template <typename T>
	T *shown(const char *p_name, Node *p_parent = nullptr) {
		T *control = add<T>(p_name, p_parent);
		// The place counts from the parent, so the square covers on_it only as long as the parent
		// begins at the origin.
		control->set_position(Vector2(100, 100));
		control->set_size(Vector2(100, 100));
		return control;
	}
	static Ref<Resource> taps(const char *p_event) { return make("SCTouchGestureAction", {{"tap_event", p_event}}); }

	// The pointer is moved first, so that the press lands on what is under p_place. The button
	// stays held until up() is called, and the time run in each of the two keeps press and release
	// in different frames.
	void down(const Vector2 &p_place) {
		mouse_to(root, p_place);
		mouse_button(root, true);
		run(0.1);
	}
	void up() {
		mouse_button(root, false);
		run(0.1);
	}
	// A whole press and release, with a finger unless p_by_mouse is set; with the mouse, p_finger
	// plays no part. Time passes between the two halves, so a handler that runs on the press has
	// done its work before the release arrives.
	void tap(const Vector2 &p_place, bool p_by_mouse = false, int p_finger = 0) {
		if (p_by_mouse) {
			down(p_place);
			up();
			return;
		}
		finger(p_finger, p_place, true);
		run(0.1);
		finger(p_finger, p_place, false);
		run(0.1);
	}
};

} // namespace

// The button is gone and the next state is listening before the tap that pressed it is over. The
// first tap may therefore yield "play" alone. The second, on the same spot with the button hidden,
// has to yield "flap", which shows that the state does listen and that only the first tap was
// taken. Each call of heard() gives just what came since the last one.
TEST_F(ShownWhosePressTest, TheTapThatBeginsAGameIsNoFlap) {
	for (const bool by_mouse : {false, true}) {
		for (const bool is_button : {true, false}) {
			play_states(Array::make(state("Menu", Array(), Array::make(transition("play", "Game"))),
					state("Game", Array::make(taps("flap")))));
			Control *start = is_button ? (Control *)shown<Button>("Play") : shown<TextureRect>("Play");
			const auto begin = [&] {
				start->hide();
				machine->call("send_event", "play");
				stage_clock::leap(1000);
			};
			if (is_button) {
				start->connect("pressed", doing(begin));
			} else {
				// A picture that a script of its own makes a button of.
				start->connect("gui_input", answering([&](const Variant **p_event, int) {
					// The cast leaves an empty reference for other events, such as a mouse motion,
					// so is_valid() has to come before is_pressed(). A finger gets here as well,
					// because the engine emulates a mouse click from the first touch.
					const Ref<InputEventMouseButton> click = *p_event[0];
					// Begins on the release, as a Button in its default mode does, so both kinds
					// of start change the state at the same point of the tap.
					if (click.is_valid() && !click->is_pressed()) {
						begin();
					}
					return Variant();
				}));
			}
			run(0.1);
			tap(on_it, by_mouse);
			EXPECT_EQ(heard(), Words{"play"}) << by_mouse << is_button;
			tap(on_it, by_mouse);
			EXPECT_EQ(heard(), Words{"flap"}) << by_mouse << is_button;
			memdelete(machine);
			memdelete(start);
		}
	}
}

// The value 1 of "when" listens for the release. Button also emits "pressed" on the release by
// default, so Draws is entered by the very event it waits for, and must not count it. The next
// press and release, beside the hidden button, belong to Draws from the start and do count.
TEST_F(ShownWhosePressTest, AnArrowIsLoosedByItsOwnRelease) {
	const Ref<Resource> loose = make(
			"SCEventOnInputAction", {{"input_action", "Mouse: Left Button"}, {"when", 1}, {"event_name", "loosed"}});
	for (const bool physics_tick : {false, true}) {
		play_states(Array::make(
				state("Menu", Array(), Array::make(transition("play", "Draws"))), state("Draws", Array::make(loose))));
		machine->set("physics_tick", physics_tick);
		Button *start = shown<Button>("Play");
		start->connect("pressed", doing([&] {
			start->hide();
			machine->call("send_event", "play");
		}));
		run(0.1);
		down(on_it);
		up();
		EXPECT_EQ(heard(), Words{"play"}) << "what let go of the button";
		down(beside_it);
		up();
		EXPECT_EQ(heard(), Words{"loosed"});
		// The press is made while the game runs and the release while it is paused. The release
		// must not get lost: once the pause is over, "loosed" is still expected, and just once.
		down(beside_it);
		tree->set_pause(true);
		up();
		tree->set_pause(false);
		run(0.1);
		EXPECT_EQ(heard(), Words{"loosed"}) << "in a pause";
		memdelete(machine);
		memdelete(start);
	}
}

TEST_F(ShownWhosePressTest, ATapOnAButtonIsNoJump) {
	play(Array::make(make("SCTouchGestureAction",
			{{"tap_event", "jump"}, {"long_press_event", "duck"}, {"swipe_right_event", "dash"}})));
	ColorRect *background = add<ColorRect>("Background");
	background->set_size(Vector2(1000, 600));
	Button *pause = shown<Button>("Pause");
	// Without this the button would stop with the tree, and the second tap of each round could not
	// end the pause.
	pause->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	pause->connect("pressed", doing([&] { tree->set_pause(!tree->is_paused()); }));
	run(0.1);
	// The button acts on the release, so the first tap of a round begins in the running game and
	// ends by pausing it, and the second begins in the pause and ends by lifting it. The machine
	// that listens for taps is thus stopped or woken in the middle of each one, and must make a
	// jump of neither half.
	for (int times = 0; times < 3; times++) {
		tap(on_it);
		EXPECT_TRUE(tree->is_paused());
		tap(on_it);
		EXPECT_FALSE(tree->is_paused());
	}
	EXPECT_EQ(heard(), Words());
	finger(0, on_it, true);
	run(0.6);
	finger(0, on_it, false);
	// Letting go presses the button, which pauses the game. The pause is lifted again so that the
	// machine runs once more and would report a "duck" if it had kept one.
	tree->set_pause(false);
	run(0.1);
	EXPECT_EQ(heard(), Words()) << "a long press";

	tap(beside_it);
	EXPECT_EQ(heard(), Words{"jump"}) << "the background takes no taps away";
	finger(0, on_it, true);
	// From x = 150 to x = 350, while the button ends at x = 200: the finger is let go outside, so
	// the button isn't pressed and the swipe is free to count.
	finger_to(0, on_it + Vector2(200, 0));
	run(0.1);
	finger(0, on_it + Vector2(200, 0), false);
	run(0.1);
	EXPECT_EQ(heard(), Words{"dash"}) << "it only began there";
	// Finger 0 rests beside the button, so the tap on it is made by finger 1. That one doesn't
	// press the button, and its tap therefore counts as a jump even though it lands there.
	finger(0, beside_it, true);
	tap(on_it, false, 1);
	EXPECT_EQ(heard(), Words{"jump"}) << "the engine presses buttons with the first finger alone";
}

// The popup acts on the press and hides at once, so by the time the gun or the hero asks what is
// under the pointer, nothing is there any more. Both must still treat that click as the popup's:
// the gun reports "held" and "way" stays at zero. A second click on the same spot meets no popup,
// so the gun fires and the hero gets a place to go.
TEST_F(ShownWhosePressTest, AClickOnWhatClosesIsNoClickOnTheGround) {
	for (const bool physics_tick : {false, true}) {
		// Stops the machine before its tick is changed and starts it again afterwards. It returns
		// the machine so that it can be wrapped around play() and play_states().
		const auto ticking = [&](Node *p_machine) {
			p_machine->call("stop");
			p_machine->set("physics_tick", physics_tick);
			p_machine->call("start");
			return p_machine;
		};
		// Fires where no interface is in the way.
		const Ref<Resource> aim = make("SCCheckAction",
				{{"condition", make("SCPointerOverUiCondition")}, {"true_event", "held"}, {"false_event", "fired"}});
		const Ref<Resource> trigger =
				make("SCEventOnInputAction", {{"input_action", "Mouse: Left Button"}, {"event_name", "pulled"}});
		// A press leads from Waits to Aims, whose single check sends "held" or "fired" and
		// finishes, which leads back to Waits. Each click therefore gives two words, "pulled" and
		// the answer.
		Node *gun = ticking(
				play_states(Array::make(state("Waits", Array::make(trigger), Array::make(transition("pulled", "Aims"))),
						state("Aims", Array::make(aim), Array::make(transition("FINISHED", "Waits"))))));
		Node2D *hero = add<Node2D>("Hero");
		// This is played after the gun, so value("way") reads the hero's variable. The gun is kept
		// in a variable of its own and listened to with heard_by().
		ticking(play(
				Array::make(make("SCClickToMoveAction", {{"arrived_event", "arrived"}})), {{"way", Vector2()}}, hero));
		Button *popup = shown<Button>("Popup");
		popup->set_action_mode(BaseButton::ACTION_MODE_BUTTON_PRESS);
		popup->connect("pressed", doing([&] { popup->hide(); }));
		run(0.1);
		heard_by(gun);

		down(on_it);
		EXPECT_FALSE(popup->is_visible());
		EXPECT_EQ(value("way"), Variant(Vector2())) << physics_tick;
		up();
		EXPECT_EQ(value("way"), Variant(Vector2())) << physics_tick;
		EXPECT_EQ(heard_by(gun), (Words{"pulled", "held"})) << physics_tick;
		down(on_it);
		EXPECT_NE(value("way"), Variant(Vector2())) << physics_tick;
		up();
		EXPECT_EQ(heard_by(gun), (Words{"pulled", "fired"})) << physics_tick;
		memdelete(gun);
		memdelete(hero);
		memdelete(popup);
	}
}

TEST_F(ShownWhosePressTest, AClickInAListThatDropsDownIsTheInterfaces) {
	play(Array::make(taps("jump")));
	run(0.1);
	const auto click = new_event<InputEventMouseButton>();
	click->set_button_index(MOUSE_BUTTON_LEFT);
	for (const bool down : {true, false}) {
		click->set_pressed(down);
		// The list is a window, so the scenes never get it.
		root->emit_signal("window_input", click);
		// Asked right after the signal, before any frame has run, and for the release as well as
		// the press. After the 0.1 seconds below the answer has to be false again, or the pointer
		// would count as over the interface long after the list was used.
		EXPECT_EQ(sc_native_helper("pointer_over_ui", Array::make(root)), Variant(true));
	}
	run(0.1);
	EXPECT_EQ(heard(), Words());
	EXPECT_EQ(sc_native_helper("pointer_over_ui", Array::make(root)), Variant(false));
}

// The press that leads to Walks is still held when the hero begins to listen, and the pointer is
// then dragged onto open ground. Neither the held button nor the motion may set "way"; only a
// press that begins on the ground does.
TEST_F(ShownWhosePressTest, AButtonThatLeadsToWalkingIsNoPlaceToGo) {
	play_states(Array::make(state("Menu", Array(), Array::make(transition("play", "Walks"))),
						state("Walks", Array::make(make("SCClickToMoveAction")))),
			{{"way", Vector2()}}, add<Node2D>("Hero"));
	Button *start = shown<Button>("Play");
	start->set_action_mode(BaseButton::ACTION_MODE_BUTTON_PRESS);
	start->connect("pressed", doing([&] {
		start->hide();
		machine->call("send_event", "play");
	}));
	run(0.1);
	down(on_it);
	EXPECT_EQ(machine->get("current_state").stringify(), "Walks");
	mouse_to(root, beside_it);
	run(0.1);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	up();
	down(beside_it);
	EXPECT_NE(value("way"), Variant(Vector2()));
	up();
}

// The card is 300 wide and high around (200, 200), so it reaches from 50 to 350 and holds both
// on_it and (250, 250). The button ends at 200 and covers only the first of them.
TEST_F(ShownWhosePressTest, ACardIsPickedUpBesideTheButtonsOnIt) {
	Area2D *card = solid<Area2D>("Card", Vector2(200, 200), rectangle(300, 300));
	Button *above = shown<Button>("Above");
	// Tries one press on a machine of its own and tells whether "taken" was all that was heard.
	// The machine is deleted afterwards, since otherwise the drag of an earlier case would pick
	// the card up as well.
	const auto picks_up = [&](const Vector2 &p_place, const Settings &p_settings = {}) {
		const Ref<Resource> drag = make("SCDragAction", {{"picked_up_event", "taken"}});
		for (const auto &[name, value] : p_settings) {
			drag->set(name, value);
		}
		play(Array::make(drag), {}, card);
		run(0.1);
		mouse_to(root, p_place);
		// The input is read back from the action, so a case that sets "Key: E" is also tried with
		// that key, and the others with the mouse.
		const bool by_key = String(drag->get("input_action")) == "Key: E";
		by_key ? key(KEY_E, true) : mouse_button(root, true);
		run(0.05);
		by_key ? key(KEY_E, false) : mouse_button(root, false);
		run(0.05);
		const bool taken = heard() == Words{"taken"};
		memdelete(machine);
		return taken;
	};
	EXPECT_FALSE(picks_up(on_it)) << "through the button";
	EXPECT_TRUE(picks_up(on_it, {{"input_action", "Key: E"}})) << "a key doesn't press the button";
	EXPECT_TRUE(picks_up(on_it, {{"from_anywhere", true}}));
	EXPECT_TRUE(picks_up(Vector2(250, 250)));
	// reparent() keeps the place on the screen, so the button still lies under on_it. The one
	// thing that changes is that it now belongs to the card, and a press on it picks the card up.
	above->reparent(card);
	EXPECT_TRUE(picks_up(on_it)) << "a part of the card";
}

TEST_F(ShownWhosePressTest, AWindowStaysWhileASliderInItIsMoved) {
	Panel *window = shown<Panel>("Window");
	window->set_size(Vector2(300, 300));
	play(Array::make(make("SCDragAction")), {}, window);
	// moves tells whether the window follows the pointer. A picture or a slider that can't be
	// edited has no use for the drag and leaves it to the window, while a working slider or scroll
	// bar keeps it. The last case hangs from root: it lies over the window without being a part of
	// it, and must keep the drag too.
	const struct {
		const char *pressed;
		Settings settings;
		Node *parent;
		bool moves;
	} cases[] = {{"TextureRect", {}, window, true}, {"HSlider", {}, window, false},
			{"HSlider", {{"editable", false}}, window, true}, {"VScrollBar", {}, window, false},
			{"VScrollBar", {}, root, false}};
	for (const auto &[pressed, settings, parent, moves] : cases) {
		Control *part = Object::cast_to<Control>(ClassDB::instantiate(pressed));
		for (const auto &[name, value] : settings) {
			part->set(name, value);
		}
		parent->add_child(part);
		part->set_size(Vector2(100, 100));
		// Set after add_child(), since a global place depends on the parent. With the window at
		// (100, 100) the part reaches from 150 to 250, and the press at (200, 200) hits its
		// middle. Both are worked out from where the window is now, because an earlier case may
		// have moved it.
		part->set_global_position(window->get_position() + Vector2(50, 50));
		const Vector2 before = window->get_position(), there = before + Vector2(100, 100);
		down(there);
		mouse_to(root, there + Vector2(20, 20));
		run(0.1);
		up();
		EXPECT_EQ(window->get_position() != before, moves) << pressed << (parent == root ? " over it" : "");
		memdelete(part);
	}
}

TEST_F(ShownWhosePressTest, WhoDragsASliderLooksNowhere) {
	add<Node3D>("Car");
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 2, 5));
	play(Array::make(make("SCOrbitCameraAction", {{"around_path", "/root/Car"}, {"capture_the_mouse", false}})), {},
			camera);
	// Drags from on_it to beside_it and compares the camera's turn about the y axis. The angle
	// before is read after the press, so that only the motion counts, and the input is let go
	// before returning so that the next try starts fresh.
	const auto turns_view = [&](bool p_by_mouse) {
		p_by_mouse ? down(on_it) : finger(0, on_it, true);
		run(0.1);
		const float before = camera->get_rotation().y;
		p_by_mouse ? mouse_to(root, beside_it) : finger_to(0, beside_it);
		run(0.1);
		p_by_mouse ? up() : finger(0, beside_it, false);
		return !Math::is_equal_approx(camera->get_rotation().y, before);
	};
	Panel *settings = shown<Panel>("Settings"), *faded = shown<Panel>("Faded");
	faded->set_modulate(Color(1, 1, 1, 0));
	// The flag tells whether a drag that begins over the control still turns the view. Text, a
	// panel that has faded out and things that fill the whole screen don't stand in the way,
	// whereas a slider and a visible panel of limited size do.
	const std::pair<Control *, bool> cases[] = {{add<Control>("Hud"), true}, {add<ColorRect>("Vignette"), true},
			{add<Panel>("Visor"), true}, {shown<RichTextLabel>("Subtitles"), true}, {faded, true},
			{shown<HSlider>("Hue"), false}, {settings, false}};
	// Everything is hidden first, so that each control is tried alone and none answers for another
	// that lies over it.
	for (const auto &[control, looks] : cases) {
		control->hide();
	}
	// The first three cases are stretched over the whole screen. They are picked by their index,
	// so a new case has to be added behind them.
	for (const int on_all : {0, 1, 2}) {
		cases[on_all].first->set_size(root->get_visible_rect().size);
	}
	for (const auto &[control, looks] : cases) {
		control->show();
		for (const bool by_mouse : {false, true}) {
			EXPECT_EQ(turns_view(by_mouse), looks) << String(control->get_name()).utf8().get_data() << by_mouse;
		}
		control->hide();
	}
	settings->show();
	// The settings panel is still shown under on_it, and with a free pointer it would stop the
	// view from turning. Captured, the mouse has no place on the screen, so the motion has to
	// reach the camera. The mode belongs to the engine and not to the scene, which is why it is
	// set back below.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	EXPECT_TRUE(turns_view(true)) << "the mouse points at nothing";
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
}

// ---- Two who hear the same press ----

namespace {

// Presses keys, for the most part, and then reads which state a machine stands in. One that is a
// state too far has used a press twice, one that lags behind has lost it.
class WhosePressTest : public KindStage {
protected:
	/// On two nodes, the first above the second in the tree.
	Node *first = nullptr, *second = nullptr;

	// Looks for the input anew in each frame instead of waiting for an event, which is the second
	// way a state can listen. With p_remembered_for above zero, a press that is already that many
	// seconds old may still be found.
	static Ref<Resource> asks(const char *p_input, const char *p_event, double p_remembered_for = 0) {
		return make("SCCheckAction",
				{{"condition",
						 make("SCInputCondition", {{"input_action", p_input}, {"remembered_for", p_remembered_for}})},
						{"true_event", p_event}, {"run_mode", EVERY_FRAME}});
	}
	/// A state that leads on when the input is pressed.
	static Ref<Resource> leads_on(const char *p_name, const char *p_input, const char *p_to, double p_remembered = 0) {
		return state(p_name, Array::make(asks(p_input, "go", p_remembered)), Array::make(transition("go", p_to)));
	}
	void tap(Key p_key) {
		key(p_key, true);
		run(0.05);
		key(p_key, false);
		run(0.05);
	}
	static String where(Node *p_machine) { return p_machine->get("current_state").stringify(); }
};

} // namespace

// The first tap takes the title to Gone, which sends "begin" and moves the hero to Ground while
// the same press is still fresh. Ground must leave it alone, although another machine used it
// under another name: each pair holds two names that Space answers to. Only the second tap leads
// to Air.
TEST_F(WhosePressTest, APressLeadsThroughOneStateWhateverItsNameAndWhoeverUsedIt) {
	const auto by_place = new_event<InputEventKey>(-1);
	by_place->set_physical_keycode(KEY_SPACE);
	InputMap::get_singleton()->add_action("leap");
	InputMap::get_singleton()->action_add_event("leap", by_place);
	const std::pair<const char *, const char *> names[] = {{"ui_accept", "Key: Space"}, {"Key: Space", "leap"},
			{"Key: Space or Mouse: Left Button", "Key: Space"}, {"leap", "Any Key or Button"}};
	for (const auto &[name, other] : names) {
		for (const bool physics : {false, true}) {
			// The title above the hero begins the game.
			play_states(Array::make(leads_on("Title", name, "Gone"),
					state("Gone", Array::make(make("SCSendEventAction", {{"event_name", "begin"}, {"reach", 2}})))));
			first = machine;
			play_states(Array::make(state("Waits", Array(), Array::make(transition("begin", "Ground"))),
					leads_on("Ground", other, "Air"), state("Air", Array())));
			second = machine;
			first->set("physics_tick", physics);
			second->set("physics_tick", physics);
			input_action_for(other);
			run(0.05);
			tap(KEY_SPACE);
			EXPECT_EQ(where(second), "Ground") << name << ", " << other << physics;
			tap(KEY_SPACE);
			EXPECT_EQ(where(second), "Air") << name << ", " << other << physics;
			memdelete(first);
			memdelete(second);
		}
	}
	// The input map outlives the test, so the action is taken out again.
	InputMap::get_singleton()->erase_action("leap");
}

TEST_F(WhosePressTest, OfSeveralKeysInOneFrameEachLeadsOn) {
	using Keys = std::vector<std::pair<const char *, Key>>;
	// Those of ui_left and ui_right are the two ways of one stick as well.
	for (const Keys &keys : {Keys{{"ui_left", KEY_LEFT}, {"ui_right", KEY_RIGHT}},
				 Keys{{"Key: D", KEY_D}, {"Key: F", KEY_F}, {"Key: J", KEY_J}, {"Key: K", KEY_K}}}) {
		for (const int mode : {0, 1, 2, 3}) {
			// The two lowest bits of mode are the two switches: 1 is the physics tick alone, 2 is
			// checks alone and 3 is both.
			const bool physics = mode & 1, with_checks = mode & 2;
			SCOPED_TRACE(testing::Message() << keys[0].first << mode);
			Array listens, ways, states;
			Settings counts;
			for (const auto &[input, code] : keys) {
				listens.push_back(with_checks
								? asks(input, input)
								: make("SCEventOnInputAction", {{"input_action", input}, {"event_name", input}}));
				// Each input is the name of its event, its state and its counter. A key leads from
				// Waits to its state, which counts and goes back, so keys of one frame have to be
				// used up one after the other, with a return to Waits in between. A 1 in every
				// counter means that none was lost and none was used twice.
				ways.push_back(transition(input, input));
				states.push_back(state(input,
						Array::make(make("SCSetVariableAction", {{"variable_name", input}, {"operation", 1}})),
						Array::make(transition("FINISHED", "Waits"))));
				counts.push_back({input, 0});
			}
			// Put at the front because a machine begins in the first of its states.
			states.push_front(state("Waits", listens, ways));
			// Two dancers on one mat: whoever is first takes nothing from the other.
			for (Node **dancer : {&first, &second}) {
				*dancer = play_states(states, counts);
				machine->set("physics_tick", physics);
			}
			run(0.05);
			for (const bool down : {true, false}) {
				for (const auto &[input, code] : keys) {
					// No time runs between the keys, so they all fall into one frame.
					key(code, down);
				}
				run(0.1);
			}
			for (Node *dancer : {first, second}) {
				for (const auto &[input, code] : keys) {
					EXPECT_EQ(dancer->call("get_value", input), Variant(1)) << input << (dancer == first);
				}
				memdelete(dancer);
			}
		}
	}
}

// Whoever walks to the right and opens a diary turns no page of it.
TEST_F(WhosePressTest, AKeyBeforeTheOneThatLeadsOnIsForTheNextStateOnlyIfSomebodyWaitedForIt) {
	const auto on = [](const char *p_input, const char *p_event) {
		return make("SCEventOnInputAction", {{"input_action", p_input}, {"event_name", p_event}});
	};
	const Ref<Resource> opens = on("Key: J", "open");
	// With Enter before J, the diary is opened after Enter was pressed. If Walk listened only for
	// J, that Enter was meant for nobody and is dropped, so the machine stays in Diary. If Walk
	// listened for Enter too, it is handed on and turns the page, even though "talk" leads nowhere
	// and Diary knows the key as ui_accept.
	const struct {
		const char *what;
		Array walk_hears;
		std::vector<Key> keys;
		const char *ends_in;
	} cases[] = {{"before", Array::make(opens), {KEY_ENTER, KEY_J}, "Diary"},
			{"after", Array::make(opens), {KEY_J, KEY_ENTER}, "Turned"},
			{"waited for by another name", Array::make(opens, on("Key: Enter", "talk")), {KEY_ENTER, KEY_J}, "Turned"},
			{"the same with checks", Array::make(opens, asks("Key: Enter", "talk")), {KEY_ENTER, KEY_J}, "Turned"}};
	for (const auto &[what, walk_hears, keys, ends_in] : cases) {
		for (const bool physics : {false, true}) {
			play_states(Array::make(state("Walk", walk_hears, Array::make(transition("open", "Diary"))),
					state("Diary", Array::make(on("ui_accept", "turn")), Array::make(transition("turn", "Turned"))),
					state("Turned", Array())));
			machine->set("physics_tick", physics);
			run(0.05);
			for (const bool down : {true, false}) {
				for (const Key code : keys) {
					key(code, down);
				}
				run(0.1);
			}
			EXPECT_EQ(where(machine), ends_in) << what << physics;
			memdelete(machine);
		}
	}
}

// A ship that fires as long as Space is held, and drops a bomb with J.
TEST_F(WhosePressTest, WhatLeadsOnWithoutANewPressTakesNoneAway) {
	// In p_when, 0 is a new press, 2 is true for as long as the key is held, and 4 asks that it
	// was held for the given seconds.
	const auto on = [](const char *p_input, const char *p_event, int p_when = 0) {
		return make("SCEventOnInputAction",
				{{"input_action", p_input}, {"event_name", p_event}, {"when", p_when}, {"seconds", 0.05}});
	};
	const auto check = [](const Ref<Resource> &p_condition) {
		return make("SCCheckAction", {{"condition", p_condition}, {"true_event", "go"}, {"run_mode", EVERY_FRAME}});
	};
	const Ref<Resource> held = on("Key: Space", "go", 2), bomb = on("Key: J", "bomb"),
						asks_bomb = asks("Key: J", "bomb"),
						over = check(make("SCTimeoutCondition", {{"seconds", 0.05}}));
	// leads_on takes First to Second without a new press; first_hears and then_hears are what the
	// two states listen for meanwhile. A press that First waited for and did not use must still
	// drop the bomb in Second. One that First did not wait for, or that leads to Second by itself,
	// is spent there and must not work again.
	const struct {
		const char *what;
		Ref<Resource> leads_on, first_hears, then_hears;
		Key press = KEY_J;
		/// Otherwise only J is pressed in the frame that leads on.
		bool at_any_time = true;
		const char *ends_in = "Bomb";
	} cases[] = {{"held", held, bomb, bomb}, {"held for", on("Key: Space", "go", 4), bomb, bomb},
			{"time is over", over, bomb, bomb},
			{"with checks", check(make("SCInputCondition", {{"input_action", "Key: Space"}, {"when", 0}})), asks_bomb,
					asks_bomb},
			{"meant for nobody", held, on("Key: K", "bomb"), bomb, KEY_J, false, "Second"},
			{"the press that leads on", held, on("Key: Space", "bomb"), on("Key: Space", "bomb"), KEY_SPACE, false,
					"Second"},
			{"meant to lead there, too", held, on("Key: J", "skip"), bomb, KEY_J, false, "Second"},
			{"the same with checks", held, asks("Key: J", "skip"), asks_bomb, KEY_J, false, "Second"}};
	const Array ways =
			Array::make(transition("bomb", "Bomb"), transition("go", "Second"), transition("skip", "Second"));
	for (const auto &[what, leads_on, first_hears, then_hears, press, at_any_time, ends_in] : cases) {
		// The 0.05 seconds of the timed cases are three frames, so pressing 0 to 5 frames after
		// "begin" falls before, during and after the change of state. The other cases are about
		// the frame of the change itself and are tried just once, with no frame in between.
		for (int frames = 0; frames < (at_any_time ? 6 : 1); frames++) {
			for (const bool physics : {false, true}) {
				play_states(Array::make(state("Waits", Array(), Array::make(transition("begin", "First"))),
						state("First", Array::make(leads_on, first_hears), ways),
						state("Second", Array::make(then_hears), ways), state("Bomb", Array())));
				machine->set("physics_tick", physics);
				// Space is held beforehand, so that it is no new press, except in the case where
				// Space is itself the press being tried.
				key(KEY_SPACE, press != KEY_SPACE);
				run(0.05);
				machine->call("send_event", "begin");
				run(frames / 60.0);
				tap(press);
				key(KEY_SPACE, false);
				EXPECT_EQ(where(machine), ends_in) << what << frames << physics;
				memdelete(machine);
			}
		}
	}
}

TEST_F(WhosePressTest, APressOutlastsAMomentAndNoMore) {
	const auto on = [](const char *p_input, const char *p_event, int p_when) {
		return make("SCEventOnInputAction", {{"input_action", p_input}, {"event_name", p_event}, {"when", p_when}});
	};
	const Ref<Resource> held = on("Key: Space", "go", 2), bomb = on("Key: J", "bomb", 0);
	// From a moment to one that lasts, or from moment to moment until Space is let go.
	for (const char *third : {"Lasts", "First"}) {
		for (const bool physics : {false, true}) {
			const auto moment = [&](const char *p_name, const char *p_next) {
				return state(p_name, Array::make(held, bomb),
						Array::make(transition("go", p_next), transition("bomb", "Bomb")));
			};
			play_states(Array::make(state("Waits", Array(), Array::make(transition("begin", "First"))),
					moment("First", "Second"), moment("Second", third),
					state("Lasts", Array::make(bomb), Array::make(transition("bomb", "Bomb"))),
					state("Bomb", Array())));
			machine->set("physics_tick", physics);
			key(KEY_SPACE, true);
			run(0.05);
			machine->call("send_event", "begin");
			tap(KEY_J);
			run(0.1);
			key(KEY_SPACE, false);
			run(0.1);
			// J is pressed while held Space drives the machine from state to state. If the row
			// ends in Lasts, the press is handed on and drops the bomb there. If the states go
			// round in a ring, it must not be handed on for ever: after Space is let go, the
			// machine may not find the old press and drop a bomb for it.
			EXPECT_EQ(where(machine) == "Bomb", String(third) == "Lasts") << third << physics;
			memdelete(machine);
		}
	}
}

// A punch is a state of its own, and so is a talk that Enter leads through.
TEST_F(WhosePressTest, PressesThatCountTogetherMayLeadOnOneByOne) {
	const auto on = [](const char *p_input, const char *p_event, int p_when = 0) {
		return make("SCEventOnInputAction",
				{{"input_action", p_input}, {"event_name", p_event}, {"when", p_when}, {"seconds", 1.0}});
	};
	const Ref<Resource> twice = on("Key: J", "special", 3),
						in_a_row = make("SCInputComboAction",
								{{"inputs", Array::make("Key: J", "Key: J", "Key: K")}, {"within_seconds", 1.0},
										{"event_name", "special"}});
	// times is how often "special" must be heard. Every J also leads to Punch and back, so the
	// count has to survive leaving Stands. Three taps give one, since the third begins a new pair.
	// A talk starts the count afresh: in J, T, J, J the second J only ends the talk, and the last
	// stands alone.
	const struct {
		const char *what;
		Ref<Resource> special;
		std::vector<Key> presses;
		int times;
	} cases[] = {{"a double tap", twice, {KEY_J, KEY_J}, 1}, {"three taps", twice, {KEY_J, KEY_J, KEY_J}, 1},
			{"two double taps", twice, {KEY_J, KEY_J, KEY_J, KEY_J}, 2},
			{"another key between", twice, {KEY_J, KEY_K, KEY_J}, 1},
			{"a talk between", twice, {KEY_J, KEY_T, KEY_J, KEY_J}, 0},
			{"a pause between", twice, {KEY_J, KEY_P, KEY_J}, 0}, {"a combo", in_a_row, {KEY_J, KEY_J, KEY_K}, 1},
			{"begun anew", in_a_row, {KEY_J, KEY_J, KEY_K, KEY_J, KEY_K}, 1},
			{"another key in the combo", in_a_row, {KEY_J, KEY_K, KEY_J, KEY_K}, 0},
			{"a pause in the combo", in_a_row, {KEY_J, KEY_J, KEY_P, KEY_K}, 0},
			{"a talk in the combo", in_a_row, {KEY_J, KEY_J, KEY_T, KEY_J, KEY_K}, 0}};
	for (const auto &[what, special, presses, times] : cases) {
		for (const bool physics : {false, true}) {
			const auto moment = [](const char *p_name) {
				// Over before the next key: a tap and the wait after it take 0.15 seconds. Even
				// four taps stay within the second allowed, so it isn't lateness that makes a case
				// fail to count.
				return state(p_name, Array::make(make("SCWaitAction", {{"seconds", 0.03}})),
						Array::make(transition("FINISHED", "Stands")));
			};
			play_states(Array::make(
					state("Stands",
							Array::make(on("Key: J", "punch"), on("Key: K", "kick"), on("Key: T", "talk"), special),
							Array::make(transition("special", "Special"), transition("punch", "Punch"),
									transition("kick", "Kick"), transition("talk", "Talk"))),
					moment("Punch"), moment("Kick"), moment("Special"),
					state("Talk", Array::make(on("Key: J", "over")), Array::make(transition("over", "Stands")))));
			machine->set("physics_tick", physics);
			run(0.1);
			for (const Key each : presses) {
				// P stands for a pause and not for a key that is listened for: the tree is stopped
				// for as long as it is tapped, and what was counted before must be forgotten.
				tree->set_pause(each == KEY_P);
				tap(each);
				tree->set_pause(false);
				run(0.05);
			}
			run(0.1);
			const Words events = heard();
			EXPECT_EQ(std::count(events.begin(), events.end(), "special"), times) << what << physics;
			memdelete(machine);
		}
	}
}

// Enter ends the name that is typed, and goes on with the story.
TEST_F(WhosePressTest, TheEndOfATypedNameTurnsNoPage) {
	const Ref<Resource> hears = make(
								"SCEventOnSignalAction", {{"signal_name", "text_submitted"}, {"event_name", "named"}}),
						next = make("SCEventOnInputAction", {{"event_name", "next"}}),
						typed_out = make("SCSetTextAction",
								{{"node_path", "/root/Words"}, {"text", "Once upon a time"}, {"reveal_seconds", 1.0},
										{"skip_input", "ui_accept"}});
	add<Label>("Words");
	LineEdit *line = add<LineEdit>("Name");
	// The submitted text leads to Page either through an action that hears the signal or through a
	// transition that bears the signal's name. In both, the Enter that submits must neither go on
	// to Two nor skip the text that is being revealed. That text takes a whole second, so reaching
	// Two right after the second Enter can only come from the skip.
	for (const bool by_action : {true, false}) {
		for (const Ref<Resource> &page : {next, typed_out}) {
			play_states(Array::make(state("Asks", by_action ? Array::make(hears) : Array(),
											Array::make(transition(by_action ? "named" : "text_submitted", "Page"))),
								state("Page", Array::make(page),
										Array::make(transition("next", "Two"), transition("FINISHED", "Two"))),
								state("Two", Array())),
					{}, line);
			line->grab_focus();
			line->edit();
			run(0.05);
			tap(KEY_ENTER);
			EXPECT_EQ(where(machine), "Page") << by_action;
			tap(KEY_ENTER);
			EXPECT_EQ(where(machine), "Two") << by_action;
			memdelete(machine);
		}
	}
}

// The state that tells of the button is left again before anybody looks for the key.
TEST_F(WhosePressTest, TheKeyThatMovesTheFocusMayAlsoClick) {
	Panel *heroes = add<Panel>("Heroes");
	Button *knight = add<Button>("Knight", heroes), *mage = add<Button>("Mage", heroes);
	// Placed to the right of the knight, so that the right arrow moves the focus to it.
	mage->set_position(Vector2(200, 0));
	// One press does two things here: it moves the focus, whose signal leads to About, and it is
	// the ui_right that Choose listens for. About has nothing to do and finishes at once, and the
	// press must still be there for Choose after the way back.
	play_states(Array::make(
			state("Choose",
					Array::make(make("SCEventOnSignalAction",
										{{"node_path", "/root/Heroes/Mage"}, {"signal_name", "focus_entered"},
												{"event_name", "tell"}}),
							make("SCEventOnInputAction", {{"input_action", "ui_right"}, {"event_name", "click"}})),
					Array::make(transition("tell", "About"), transition("click", "Click"))),
			state("About", Array(), Array::make(transition("FINISHED", "Choose"))), state("Click", Array())));
	knight->grab_focus();
	run(0.05);
	tap(KEY_RIGHT);
	EXPECT_TRUE(mage->has_focus());
	EXPECT_EQ(where(machine), "Click");
}

TEST_F(WhosePressTest, WhatEndsAPauseIsNoJump) {
	// At 20 ticks a second a physics tick lasts 0.05 seconds, or three frames at 60, so the pause
	// can end several frames before the hero looks again. With a memory of 0.2 seconds the press
	// would also still be young enough after the tap of 0.1. In neither case may it become a jump.
	const struct {
		double remembered_for;
		bool physics;
		int ticks;
	} heroes[] = {{0, false, 60}, {0.2, false, 60}, {0, true, 20}, {0.2, true, 20}};
	for (const auto &[remembered_for, physics, ticks] : heroes) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		play_states(Array::make(leads_on("Ground", "Key: Space", "Air", remembered_for), state("Air", Array())));
		machine->set("physics_tick", physics);
		run(0.05);
		tree->set_pause(true);
		run(0.05);
		Node *menu = add<Node>("Menu");
		menu->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		// Moved to the front so that the menu runs before the hero and ends the pause while the
		// press is still new, the moment at which the hero could mistake it for its own.
		root->move_child(menu, 0);
		Node *hero = machine;
		play_states(Array::make(leads_on("Paused", "Key: Space", "Over"),
							state("Over", Array::make(make("SCPauseGameAction", {{"what", 1}})))),
				{}, menu);
		run(0.05);
		tap(KEY_SPACE);
		EXPECT_FALSE(tree->is_paused());
		EXPECT_EQ(where(hero), "Ground") << remembered_for << physics;
		tap(KEY_SPACE);
		EXPECT_EQ(where(hero), "Air") << remembered_for << physics;
		memdelete(menu);
	}
	// The tick rate belongs to the engine and would otherwise carry over into the next test.
	Engine::get_singleton()->set_physics_ticks_per_second(60);
}

// Leap lasts 0.05 seconds, and Air then asks for a press of up to 0.2 seconds ago. The one that
// led to Leap is young enough, but it is used up, so the machine must wait in Air. The second tap
// in the same way leads through Double to Fall and no further.
TEST_F(WhosePressTest, ARememberedPressIsOneJump) {
	for (const bool physics : {false, true}) {
		play_states(Array::make(leads_on("Ground", "Key: J", "Leap"),
				state("Leap", Array::make(make("SCWaitAction", {{"seconds", 0.05}})),
						Array::make(transition("FINISHED", "Air"))),
				leads_on("Air", "Key: J", "Double", 0.2),
				state("Double", Array::make(make("SCWaitAction", {{"seconds", 0.05}})),
						Array::make(transition("FINISHED", "Fall"))),
				leads_on("Fall", "Key: J", "Third", 0.2), state("Third", Array())));
		machine->set("physics_tick", physics);
		run(0.05);
		tap(KEY_J);
		run(0.1);
		EXPECT_EQ(where(machine), "Air") << physics;
		tap(KEY_J);
		run(0.1);
		EXPECT_EQ(where(machine), "Fall") << physics;
	}
}

TEST_F(WhosePressTest, ATapShorterThanAFrameLoosesTheArrow) {
	const auto on = [](int p_when, const char *p_event) {
		return make("SCEventOnInputAction", {{"input_action", "Key: J"}, {"when", p_when}, {"event_name", p_event}});
	};
	play_states(Array::make(state("Idle", Array::make(on(0, "draw")), Array::make(transition("draw", "Charge"))),
			state("Charge", Array::make(on(1, "loose")), Array::make(transition("loose", "Fire"))),
			state("Fire", Array())));
	run(0.05);
	// Press and release come without a frame between them. Charge is entered because of the press,
	// when the key is already up again, and must still learn of the release or the arrow would
	// stay drawn.
	key(KEY_J, true);
	key(KEY_J, false);
	run(0.05);
	EXPECT_EQ(where(machine), "Fire");
}

TEST_F(ShownWhosePressTest, TheWheelOverAListIsTheLists) {
	const auto zoom_after = [&](Control *p_control) {
		Camera2D *camera = add<Camera2D>("Camera");
		// A camera in the middle of the view leaves the picture where it was, so on_it still lies
		// over the control.
		camera->set_position(root->get_visible_rect().get_center());
		play(Array::make(make("SCPinchAction", {{"store_zoom_in", "zoom"}})), {{"zoom", 1.0}}, camera);
		run(0.1);
		mouse_to(root, on_it);
		run(0.05);
		mouse_button(root, true, MOUSE_BUTTON_WHEEL_UP);
		mouse_button(root, false, MOUSE_BUTTON_WHEEL_UP);
		run(0.05);
		memdelete(p_control);
		const double zoom = value("zoom");
		memdelete(machine);
		return zoom;
	};
	ScrollContainer *list = shown<ScrollContainer>("List");
	Button *row = add<Button>("Row", list);
	// The row is 500 high in a list of 100, so there is something to scroll. The list starts at
	// its top, where turning the wheel up can't move it any further, and the camera must not zoom
	// even then.
	row->set_custom_minimum_size(Vector2(90, 500));
	EXPECT_NEAR(zoom_after(list), 1, 1e-5) << "at its end, too";
	EXPECT_NEAR(zoom_after(shown<ColorRect>("Sky")), 1.1, 1e-5);
}

// The transition bears the name of the button's own signal. The same click leads on once the
// button is enabled, which shows that the first round stays in Menu because it was greyed out.
TEST_F(ShownWhosePressTest, AGreyedOutButtonSendsNothing) {
	Button *button = shown<Button>("Play");
	for (const bool greyed_out : {true, false}) {
		button->set_disabled(greyed_out);
		play_states(Array::make(state("Menu", Array(), Array::make(transition("button_down", "Gone"))),
							state("Gone", Array())),
				{}, button);
		run(0.05);
		down(on_it);
		up();
		EXPECT_EQ(machine->get("current_state").stringify(), greyed_out ? "Menu" : "Gone");
		memdelete(machine);
	}
}

// ---- Windows in front of the game ----

// A list, "Really quit?", and a menu that is such a window itself.
TEST_F(WhosePressTest, WhatShutsAWindowShutsNoMenuBehindIt) {
	const auto shows = [](const Node *p_window) {
		return make("SCSetVisibleAction", {{"node_path", p_window->get_path()}});
	};
	OptionButton *list = add<OptionButton>("List");
	list->add_item("Easy");
	AcceptDialog *asks = add<AcceptDialog>("Asks");
	PopupPanel *menu = add<PopupPanel>("Menu");
	const String back = "Key: Escape or Pad: Right Button (B / Circle)";
	const Ref<Resource> hears = make("SCEventOnSignalAction",
								{{"node_path", asks->get_path()}, {"signal_name", "canceled"}, {"event_name", "no"}}),
						hears_menu = make("SCEventOnSignalAction",
								{{"node_path", menu->get_path()}, {"signal_name", "popup_hide"},
										{"event_name", "shut"}}),
						opens = make("SCEventOnInputAction", {{"input_action", back}, {"event_name", "go"}}),
						shuts = make("SCEventOnInputAction", {{"input_action", back}, {"event_name", "shut"}});
	// begins is the state that stands behind or opens the window, and then is the one expected
	// after a single press of back. Paused listens for back as well, so a press that shuts the
	// list or the dialogue must not also end the pause. Playing opens the menu with back, so the
	// press that shuts the menu must not open it again.
	const struct {
		const char *about;
		Window *window;
		const char *begins, *then;
		bool with_pad = false;
	} cases[] = {{"a list", list->get_popup(), "Paused", "Paused"}, {"a dialogue", asks, "Asking", "Paused"},
			{"a menu", menu, "Menu", "Playing"}, {"a menu that is heard to shut", menu, "Heard Menu", "Playing"},
			{"a list, with a pad", list->get_popup(), "Paused", "Paused", true},
			{"a dialogue, with a pad", asks, "Asking", "Paused", true}};
	for (const auto &[about, window, begins, then, with_pad] : cases) {
		SCOPED_TRACE(about);
		play_states(Array::make(state("Playing", Array::make(opens), Array::make(transition("go", begins))),
				state("Paused", Array::make(shuts), Array::make(transition("shut", "Playing"))),
				state("Asking", Array::make(shows(asks), hears), Array::make(transition("no", "Paused"))),
				state("Menu", Array::make(shows(menu), shuts), Array::make(transition("shut", "Playing"))),
				state("Heard Menu", Array::make(shows(menu), hears_menu, shuts),
						Array::make(transition("shut", "Playing")))));
		machine->call("send_event", "go");
		// No state opens the list by itself, so it is opened here; the others were already asked
		// for by the state that "go" led to.
		window->popup();
		run(0.05);
		if (with_pad) {
			pad_button(JOY_BUTTON_B, true);
			run(0.05);
			pad_button(JOY_BUTTON_B, false);
			run(0.05);
		} else {
			tap(KEY_ESCAPE);
		}
		EXPECT_FALSE(window->is_visible());
		EXPECT_EQ(where(machine), String(then));
		memdelete(machine);
	}
}

TEST_F(WhosePressTest, AKeyCanBeChosenInADialogue) {
	AcceptDialog *asks = add<AcceptDialog>("Asks");
	const Ref<Resource> choose = make("SCRebindInputAction",
			{{"input_action", "Key: J"}, {"bound_event", "bound"}, {"cancelled_event", "cancelled"}});
	// The open dialogue is a window of its own, and the action has to hear the input all the same.
	// Escape gives up the choice, while another key or a pad button is bound.
	const struct {
		const char *hears;
		std::function<void()> press;
	} cases[] = {{"bound", [&] { tap(KEY_K); }}, {"cancelled", [&] { tap(KEY_ESCAPE); }},
			{"bound", [] { pad_button(JOY_BUTTON_B, true); }}};
	for (const auto &[hears, press] : cases) {
		play(Array::make(choose));
		asks->popup();
		run(0.05);
		press();
		run(0.05);
		EXPECT_EQ(heard(), Words{hears});
	}
	// The press alone is enough to bind, so the button is let go only here, to leave it up for the
	// tests that follow.
	pad_button(JOY_BUTTON_B, false);
}
