// System events: what happens to a machine's node or to the game's window reaches its transitions.
#include "machine_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>

using namespace stage;

namespace {

// The tests share one pattern: wait_for() starts a machine on a target, the test raises a signal
// or changes the node, and heard() hands over the words gathered since it was last called.
class SystemEventsTest : public MachineStage {
protected:
	/// A machine that waits for the event and stays where it is.
	Node *wait_for(const char *p_event, Node *p_target) {
		// The transition leads from S back to S, so the machine waits for the same event again
		// after each one and a repeated signal is heard too.
		return play_states(Array::make(state("S", Array(), Array::make(transition(p_event, "S")))), {}, p_target);
	}
	Node *add_of(const char *p_class) {
		Node *node = Object::cast_to<Node>(ClassDB::instantiate(p_class));
		EXPECT_NE(node, nullptr) << p_class;
		// The class doubles as the name, which the expected warnings quote, as in "Panel is a
		// Panel".
		node->set_name(p_class);
		root->add_child(node);
		return node;
	}
	// The default position (1, 1) lies within the 10 by 10 panel of the click test, so a case
	// there names a position just when it matters.
	static Ref<InputEvent> button(MouseButton p_button, bool p_pressed, Vector2 p_position = Vector2(1, 1)) {
		Ref<InputEventMouseButton> event;
		event.instantiate();
		event->set_button_index(p_button);
		event->set_pressed(p_pressed);
		event->set_position(p_position);
		return event;
	}
};

} // namespace

TEST_F(SystemEventsTest, SignalsOfTheTargetBecomeEvents) {
	const struct {
		const char *event, *target, *signal;
		Variant data;
		const char *expected;
	} cases[] = {
			{"pressed", "Button", "pressed", Variant(), "pressed"},
			{"mouse_entered", "Panel", "mouse_entered", Variant(), "mouse_entered"},
			{"focus_exited", "LineEdit", "focus_exited", Variant(), "focus_exited"},
			{"text_submitted", "LineEdit", "text_submitted", "hello", "text_submitted: hello"},
			{"child_order_changed", "Node", "child_order_changed", Variant(), "child_order_changed"},
	};
	for (const auto &each : cases) {
		Node *target = add_of(each.target);
		wait_for(each.event, target);
		// Drops whatever the start has left, so that the comparisons below see nothing but the
		// signal's own words.
		heard();
		const auto send = [&] {
			// Nil stands for a signal without arguments. Passing it on would emit one argument
			// that is null, which is not the same.
			if (each.data.get_type() == Variant::NIL) {
				target->emit_signal(each.signal);
			} else {
				target->emit_signal(each.signal, each.data);
			}
		};
		send();
		EXPECT_EQ(heard(), Words{each.expected});
		// A new start listens once, a stopped machine not at all.
		machine->call("start");
		send();
		// Exactly one word: a start that connected again on top of the old connection would give
		// two.
		EXPECT_EQ(heard(), Words{each.expected});
		machine->call("stop");
		send();
		EXPECT_EQ(heard(), Words{}) << each.event;
		// memdelete() frees the node at once, so the second LineEdit row can have the name
		// LineEdit again.
		memdelete(target);
	}
}

TEST_F(SystemEventsTest, AreasAndBodiesTellWhoCame) {
	const std::pair<const char *, const char *> cases[] = {{"body_entered", "Area2D"}, {"body_exited", "Area3D"},
			{"area_entered", "Area3D"}, {"area_exited", "Area2D"}, {"body_entered", "RigidBody2D"},
			{"body_exited", "RigidBody3D"}};
	// The signals are emitted by hand with this node as argument, so no shapes and no physics step
	// are needed.
	Node *guest = add("Guest");
	for (const auto &[event, target_class] : cases) {
		Node *target = add_of(target_class);
		wait_for(event, target);
		target->emit_signal(event, guest);
		// The data follows the event's name after a colon. A node's text contains its instance id,
		// which differs from run to run, so the expected word is put together here.
		EXPECT_EQ(heard(), Words{std::string(event) + ": " + Variant(guest).stringify().utf8().get_data()})
				<< target_class;
		memdelete(target);
	}
}

TEST_F(SystemEventsTest, RigidBodiesAreToldToNoticeOthers) {
	// Setting before and after: 0 and 3 are raised to 32, while 40 stays, so a larger number
	// chosen by the game is not lowered.
	const std::pair<int, int> contacts[] = {{0, 32}, {3, 32}, {40, 40}};
	for (const auto &[before, after] : contacts) {
		Node *stone = add_of("RigidBody3D");
		stone->set("max_contacts_reported", before);
		wait_for("body_entered", stone);
		// The engine emits body_entered of a rigid body only while contact_monitor is on and
		// max_contacts_reported is above 0, so waiting has to see to both.
		EXPECT_EQ(stone->get("contact_monitor"), Variant(true));
		EXPECT_EQ(stone->get("max_contacts_reported"), Variant(after));
		memdelete(stone);
	}
}

TEST_F(SystemEventsTest, BodiesAndAreasAreClicked) {
	// The arguments follow the engine's input_event signals: viewport, event and shape in 2D;
	// camera, event, position, normal and shape in 3D. The release at (-900, 0) still completes
	// the click, as the position is not compared with the target here.
	const struct {
		const char *target, *pickable;
		Array press, release;
	} cases[] = {
			{"Area2D", "input_pickable", Array::make(root, button(MOUSE_BUTTON_LEFT, true), 0),
					Array::make(root, button(MOUSE_BUTTON_LEFT, false, Vector2(-900, 0)), 0)},
			{"StaticBody3D", "input_ray_pickable",
					Array::make(root, button(MOUSE_BUTTON_LEFT, true), Vector3(), Vector3(), 0),
					Array::make(root, button(MOUSE_BUTTON_LEFT, false), Vector3(), Vector3(), 0)},
	};
	for (const auto &each : cases) {
		Node *target = add_of(each.target);
		// Switched off first, so that the check after wait_for() proves that waiting switches it
		// on.
		target->set(each.pickable, false);
		wait_for("pressed", target);
		EXPECT_EQ(target->get(each.pickable), Variant(true));
		for (const Array &input : {each.press, each.release}) {
			// callv() takes the signal's name and its arguments as one list, which suits both the
			// three arguments of 2D and the five of 3D.
			Array signal = Array::make("input_event");
			signal.append_array(input);
			target->callv("emit_signal", signal);
		}
		EXPECT_EQ(heard(), Words{"pressed"}) << each.target;
		memdelete(target);
	}
}

TEST_F(SystemEventsTest, TheWindowAndVisibilityTell) {
	Control *panel = Object::cast_to<Control>(add_of("Panel"));
	play_states(Array::make(state("S", Array(),
						Array::make(transition("shown", "S"), transition("hidden", "S"),
								transition("application_focus_out", "S")))),
			{}, panel);
	panel->hide();
	// hidden and shown are read after idle(), whereas the window's event further down is there as
	// soon as the signal is emitted.
	idle();
	EXPECT_EQ(heard(), Words{"hidden"});
	panel->show();
	idle();
	EXPECT_EQ(heard(), Words{"shown"});
	// The root's focus_exited arrives under another name, application_focus_out, and so is not
	// mistaken for a control that loses focus.
	root->emit_signal("focus_exited");
	EXPECT_EQ(heard(), Words{"application_focus_out"});
}

TEST_F(SystemEventsTest, AClickIsAPressAndAReleaseOverTheTarget) {
	Control *panel = Object::cast_to<Control>(add_of("Panel"));
	panel->set_size(Vector2(10, 10));
	// A control that ignores the mouse gets no gui_input from the engine. Waiting for a click has
	// to change this to MOUSE_FILTER_PASS, which the loop checks.
	panel->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	// The panel is 10 wide: x = 9.5 is still inside, x = 10 is already outside.
	const Vector2 inside(9.5, 0), edge(10, 0);
	const MouseButton left = MOUSE_BUTTON_LEFT, right = MOUSE_BUTTON_RIGHT;
	// In the second row the release at the edge ends the press, so the release inside that follows
	// has nothing to complete. button_down needs no release, and button_up needs no press but does
	// need a release inside.
	const struct {
		const char *event;
		std::vector<Ref<InputEvent>> input;
		Words expected;
	} cases[] = {
			{"pressed", {button(left, true), button(left, false, inside)}, {"pressed"}},
			{"pressed", {button(left, true), button(left, false, edge), button(left, false, inside)}, {}},
			{"pressed", {button(left, false, inside)}, {}},
			{"pressed", {button(right, true), button(right, false)}, {}},
			{"right_pressed", {button(right, true), button(right, false)}, {"right_pressed"}},
			{"button_down", {button(left, true), button(left, false)}, {"button_down"}},
			{"button_up", {button(left, true), button(left, false, edge)}, {}},
			{"button_up", {button(left, false, inside)}, {"button_up"}},
	};
	for (const auto &each : cases) {
		wait_for(each.event, panel);
		EXPECT_EQ(panel->get_mouse_filter(), Control::MOUSE_FILTER_PASS);
		for (const Ref<InputEvent> &event : each.input) {
			panel->emit_signal("gui_input", event);
		}
		EXPECT_EQ(heard(), each.expected) << each.event;
		// The panel stays for all rows, so the machine goes instead. A leftover one would still
		// listen to the same panel.
		memdelete(machine);
	}
}

TEST_F(SystemEventsTest, ATargetThatNeverSendsItIsPointedOut) {
	wait_for("text_submitted", add_of("Panel"));
	const Words expected{
			"Machine on Machine waits for text_submitted, but Panel is a Panel, which never sends it. That "
			"takes a LineEdit."};
	EXPECT_EQ(warnings, expected);
	warnings.clear();
	wait_for("body_entered", add_of("StaticBody3D"));
	// This machine is built by hand, as its target_path has to lead to no node at all.
	new_machine({{"target_path", NodePath("../Nobody")},
			{"initial_state", state("S", Array(), Array::make(transition("shown", "S")))}});
	root->add_child(machine);
	// The second machine's name is read back from the node, since the engine renames a node whose
	// name a sibling already has.
	const Words others{"Machine on Machine waits for body_entered, but StaticBody3D is a StaticBody3D, which never "
					   "sends it. That takes an Area2D, an Area3D or a rigid body.",
			"Machine on " + std::string(String(machine->get_name()).utf8().get_data()) +
					" waits for shown, but its node is missing, which never sends it. That takes a node that can be "
					"seen."};
	EXPECT_EQ(warnings, others);
	warnings.clear();
	// An event that belongs to no known signal may come from anywhere, so it brings no warning.
	wait_for("anything_else", add("Plain"));
	// A menu may have a "shown" of its own.
	play_states(Array::make(state("S", Array::make(make("SCSendEventAction", {{"event_name", "shown"}})),
									Array::make(transition("shown", "T"))),
						state("T", Array())),
			{}, add_of("Node"));
	EXPECT_EQ(warnings, Words{});
}

TEST_F(SystemEventsTest, ASignalThatTakesAnActionToHearIsPointedOut) {
	const Ref<Resource> sends = make("SCEventOnSignalAction", {{"signal_name", "timeout"}, {"event_name", "timeout"}});
	const auto warns = [&](const char *p_event, Node *p_target) {
		wait_for(p_event, p_target);
		// std::exchange() empties the list while reading it, so each call answers for its own
		// machine alone.
		return !std::exchange(warnings, {}).empty();
	};
	wait_for("value_changed", add_of("HSlider"));
	EXPECT_EQ(warnings,
			Words{"Machine on Machine waits for value_changed, which nobody sends. To hear that signal of HSlider, add "
				  "Event On Signal to the state that waits, with value_changed under Signal Name and under Event "
				  "Name."});
	warnings.clear();
	EXPECT_TRUE(warns("toggled", add_of("CheckBox")));
	Node *timer = add_of("Timer");
	EXPECT_TRUE(warns("timeout", timer));
	// An event of the game's own may be called like that.
	EXPECT_FALSE(warns("timeout", add_of("Node2D")));
	EXPECT_FALSE(warns("draw", add_of("Panel")));
	// This machine turns the timer's signal into the event, which is enough to silence the warning
	// for the next machine that waits on the same timer.
	play(Array::make(sends), {}, timer);
	EXPECT_FALSE(warns("timeout", timer)) << "another machine sends it";
	Node *connected = add_of("CheckBox");
	// A connection to a machine's send_event counts as a sender as well.
	connected->connect("toggled", Callable(machine, "send_event"));
	EXPECT_FALSE(warns("toggled", connected));
	Node *level = add_of("Node3D"), *slider = add_of("VSlider");
	slider->reparent(level);
	// The script merely contains the event's name as a string, on a parent of the slider, and that
	// already keeps the warning away.
	level->set_script(compiled("extends Node3D\nvar event := \"value_changed\"\n"));
	EXPECT_FALSE(warns("value_changed", slider)) << "a script may send it";
}

TEST_F(SystemEventsTest, WhatNobodySeesIsNotHiddenAgain) {
	Control *menu = Object::cast_to<Control>(add_of("Panel"));
	Control *button = memnew(Control);
	menu->add_child(button);
	play_states(Array::make(state("S", Array(), Array::make(transition("shown", "S"), transition("hidden", "S")))), {},
			button);
	// Hiding the parent takes the button out of sight although its own visible flag stays true.
	menu->hide();
	idle();
	EXPECT_EQ(heard(), Words{"hidden"});
	// With the menu hidden the button is out of sight either way, so switching its own flag off
	// and on must send neither event.
	button->hide();
	button->show();
	idle();
	EXPECT_EQ(heard(), Words{});
	menu->show();
	idle();
	EXPECT_EQ(heard(), Words{"shown"});
}
