// Controls that are pressed, typed into and slid.
#include "stage.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

namespace {

// Drives controls as a player would, by pushing mouse, key and text events into the root, and then
// compares their state and the signals they sent. Signals are wired to probes by listen, and
// told("heard") fetches what was logged since the last call. Tests therefore call told() first to
// drop anything logged during their preparations. Many checks build on the state left by the one
// before, so their order matters.
class Controls : public Stage {
protected:
	template <typename T>
	T *control(const char *p_name, const Rect2 &p_rect) {
		T *node = add<T>(p_name);
		node->set_position(p_rect.position);
		node->set_size(p_rect.size);
		return node;
	}
	// Sends a single press or release, so a click takes two calls. The place travels with the
	// event and no mouse motion is sent.
	void mouse(const Vector2 &p_place, bool p_pressed, MouseButton p_button = MOUSE_BUTTON_LEFT) {
		Ref<InputEventMouseButton> event;
		event.instantiate();
		event->set_button_index(p_button);
		event->set_pressed(p_pressed);
		event->set_position(p_place);
		root->push_input(event);
	}
	// Sends just the press and carries no character, so it suits keys such as Enter. Typed text
	// goes through push_text_input.
	void key(Key p_key) {
		Ref<InputEventKey> event;
		event.instantiate();
		event->set_keycode(p_key);
		event->set_pressed(true);
		root->push_input(event);
	}
	/// Connects a signal to a probe, which logs "NAME heard".
	void listen(Node *p_node, const char *p_signal, int p_unused_arguments = 0) {
		// The probe is named after the signal, which is what makes the log read "pressed heard".
		Probe *probe = add<Probe>(p_signal);
		const Callable heard = callable_mp(probe, &Probe::tell_heard);
		// tell_heard takes no arguments, so those of the signal have to be dropped, or the call
		// would not match.
		p_node->connect(p_signal, p_unused_arguments ? heard.unbind(p_unused_arguments) : heard);
	}
};

} // namespace

// A press and a release count as pressed only if both happen on the button. The steps share one
// button and run in order, each starting from the state the last one left.
TEST_F(Controls, ButtonIsPressedByAClickInside) {
	Button *button = control<Button>("Button", Rect2(100, 100, 50, 20));
	listen(button, "button_down");
	listen(button, "pressed");
	listen(button, "button_up");
	listen(button, "toggled", 1);
	told();
	// The button covers x from 100 to 150 and y from 100 to 120. A release at the outside place
	// still reaches it, because it holds the press, and gives button_up without pressed.
	const Vector2 inside(110, 110), outside(300, 300);
	const struct {
		const char *what;
		std::function<void()> act;
		Log expected;
	} steps[] = {
			{"a click", [&] { mouse(inside, true), mouse(inside, false); },
					{"button_down heard", "pressed heard", "button_up heard"}},
			{"let go outside", [&] { mouse(inside, true), mouse(outside, false); },
					{"button_down heard", "button_up heard"}},
			{"another button",
					[&] { mouse(inside, true, MOUSE_BUTTON_RIGHT), mouse(inside, false, MOUSE_BUTTON_RIGHT); }, {}},
			{"disabled", [&] { button->set_disabled(true), mouse(inside, true), mouse(inside, false); }, {}},
			{"a switch",
					[&] {
						// Undoes the step before, which left the button disabled.
						button->set_disabled(false);
						button->set_toggle_mode(true);
						// This click turns the switch on, and toggled comes before pressed. The
						// next step can then switch it off by code, which sends toggled alone.
						mouse(inside, true), mouse(inside, false);
					},
					{"button_down heard", "toggled heard", "pressed heard", "button_up heard"}},
			{"set by code", [&] { button->set_pressed(false); }, {"toggled heard"}},
			{"set in silence", [&] { button->set_pressed_no_signal(true); }, {}},
	};
	for (const auto &step : steps) {
		step.act();
		EXPECT_EQ(told("heard"), step.expected) << step.what;
	}
	// The last step set the state without a signal, and the state must have changed all the same.
	EXPECT_TRUE(button->is_pressed());
}

TEST_F(Controls, LineEditTakesWhatIsTyped) {
	LineEdit *line = control<LineEdit>("Line", Rect2(0, 0, 100, 20));
	listen(line, "text_changed", 1);
	listen(line, "text_submitted", 1);
	// Nothing has the focus yet, so this text must not turn up in the line.
	root->push_text_input("lost");
	line->grab_focus();
	line->set_max_length(5);
	// Six letters meet a limit of five, so "Dooor" stays. With the caret at 3, backspace removes
	// the third letter and leaves "Door".
	root->push_text_input("Dooor!");
	line->set_caret_column(3);
	key(KEY_BACKSPACE);
	EXPECT_EQ(line->get_text(), "Door");
	told();
	key(KEY_ENTER);
	// Text set by code is cut to the limit as well but sends no text_changed, so the log holds
	// nothing but the submission.
	line->set_text("Window");
	EXPECT_EQ(told("heard"), Log{"text_submitted heard"});
	EXPECT_EQ(line->get_text(), "Windo");
}

TEST_F(Controls, RangeKeepsItsBoundsAndSteps) {
	HSlider *slider = add<HSlider>("Slider");
	slider->set_min(-10);
	slider->set_max(10);
	// Values snap to steps counted from the minimum: 3.3 becomes 3.5, and so does 3.6. The second
	// sends no signal because the value stays the same.
	slider->set_step(0.5);
	listen(slider, "value_changed", 1);
	const struct {
		double set, expected;
		bool told;
	} cases[] = {{3.3, 3.5, true}, {3.6, 3.5, false}, {99, 10, true}, {-99, -10, true}};
	for (const auto &test : cases) {
		told();
		slider->set_value(test.set);
		EXPECT_EQ(slider->get_value(), test.expected);
		EXPECT_EQ(!told("heard").empty(), test.told) << test.set;
	}
	// The value was -10 after the last case, so raising the minimum has to pull it up to 0.
	slider->set_min(0);
	EXPECT_EQ(slider->get_value(), 0);
}

TEST_F(Controls, RichTextIsReadWithoutItsMarkup) {
	RichTextLabel *label = add<RichTextLabel>("Text");
	label->set_use_bbcode(true);
	// Known tags vanish, and an image goes together with its path. Unknown tags such as [Door], an
	// index like a[0] and a bracket that is never closed stay as text. [lb] and [rb] stand for the
	// brackets themselves.
	const std::pair<const char *, const char *> cases[] = {
			{"a [b]bold[/b] word", "a bold word"},
			{"[color=red]1 < 2[/color] [url={\"to\": 1}]here[/url]", "1 < 2 here"},
			{"[img width=8]res://coin.png[/img]3[br]coins", "3\ncoins"},
			{"[Door] [lb]b[rb] a[0] [b", "[Door] [b] a[0] [b"},
			{"[wave amp=50 freq=2]hello", "hello"},
	};
	for (const auto &[text, expected] : cases) {
		label->set_text(text);
		EXPECT_EQ(label->get_parsed_text(), String(expected));
		EXPECT_EQ(label->get_text(), String(text));
	}
	// The label still holds "hello", and 0.4 of its 5 letters is 2.
	label->set_visible_ratio(0.4);
	EXPECT_EQ(label->get_visible_characters(), 2);
	label->set_text("[i]Good evening[/i]");
	// The ratio is kept when the text changes and the count is worked out anew, without the tags:
	// 0.4 of 12 letters is 4.8, cut to 4.
	EXPECT_EQ(label->get_visible_characters(), 4);
	label->set_use_bbcode(false);
	EXPECT_EQ(label->get_parsed_text(), "[i]Good evening[/i]");
}

// Checks the defaults of fresh controls. PASS lets an unhandled mouse event go on to the parent,
// STOP ends it at the control, and IGNORE leaves the control out.
TEST_F(Controls, ControlsTakeTheMouseOrHandItOn) {
	EXPECT_EQ(add<MarginContainer>("Margin")->get_mouse_filter(), Control::MOUSE_FILTER_PASS);
	EXPECT_EQ(add<ScrollContainer>("Scroll")->get_mouse_filter(), Control::MOUSE_FILTER_PASS);
	EXPECT_EQ(add<TextureRect>("Picture")->get_mouse_filter(), Control::MOUSE_FILTER_PASS);
	EXPECT_EQ(add<PanelContainer>("Panel")->get_mouse_filter(), Control::MOUSE_FILTER_STOP);
	EXPECT_EQ(add<Label>("Label")->get_mouse_filter(), Control::MOUSE_FILTER_IGNORE);
	EXPECT_EQ(add<RichTextLabel>("Rich")->get_mouse_filter(), Control::MOUSE_FILTER_STOP);
	EXPECT_EQ(add<TextEdit>("Edit")->get_focus_mode(), Control::FOCUS_ALL);
	EXPECT_EQ(add<HSlider>("Volume")->get_focus_mode(), Control::FOCUS_ALL);
}

TEST_F(Controls, ScrollContainerScrollsToWhatIsHidden) {
	ScrollContainer *scroll = control<ScrollContainer>("Scroll", Rect2(10, 10, 100, 100));
	Control *list = add<Control>("List", scroll);
	list->set_size(Vector2(100, 500));
	Control *row = add<Control>("Row", list);
	row->set_size(Vector2(100, 20));
	// The window is 100 high, the list 500 and the row 20. A row at 200 ends at 220, so the scroll
	// becomes 120. One at 150 is then in sight and changes nothing, and one at 100 pulls the
	// scroll back to 100. A row at 490 would need 410 but is held at 500 - 100 = 400. The order of
	// the cases matters.
	const std::pair<int, int> cases[] = {{50, 0}, {200, 120}, {150, 120}, {100, 100}, {490, 400}, {0, 0}};
	for (const auto &[place, expected] : cases) {
		row->set_position(Vector2(0, place));
		scroll->ensure_control_visible(row);
		EXPECT_EQ(scroll->get_v_scroll(), expected) << place;
	}
	// A container does not lie inside itself, so this is refused with an error.
	scroll->ensure_control_visible(scroll);
	EXPECT_EQ(take_errors(), 1u);
}
