// An options page and its neighbours: sliders, lists and buttons that are read, set and listened to, and the focus.
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/button_group.hpp>
#include <godot_cpp/classes/check_box.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/progress_bar.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/texture_button.hpp>

using namespace stage;

// Plays small machines against real Godot controls and checks what each action shows, stores,
// sends and warns about. A test adds its nodes, builds actions from a class name and a list of
// settings, and plays them with variables and often a target node, which an action acts on when it
// has no node_path of its own. The table tests at the top check summaries, shown properties and
// complaints, while the later ones drive the nodes by hand and compare values, events and
// warnings. The stage's machine, warnings and heard events are shared state within a test, so
// loops that play again must clear or delete what the round before left.
class ControlsTest : public KindStage {
protected:
	// These names go to make() and the tables as plain strings, so renaming an action class breaks
	// the tests when they run, not when they compile.
	static constexpr const char *GET_VALUE = "SCGetValueAction", *SET_VALUE = "SCSetValueAction",
								*OPTION = "SCOptionButtonAction", *TOGGLE = "SCToggleButtonAction",
								*DISABLE = "SCSetDisabledAction", *FOCUS = "SCGrabFocusAction",
								*GET_FOCUS = "SCGetFocusAction", *TEXTURE = "SCSetTextureAction";
	// The numbers are written straight into an action's "mode" setting, so the order here has to
	// match the action's own: SELECT is 3. ADD_ITEMS is 0, and an action without a mode behaves as
	// that one.
	enum OptionMode { ADD_ITEMS, CLEAR, GET_SELECTED, SELECT };
	// Also stored by number in "mode". GET is 0 and is what a toggle action does when no mode is
	// set.
	enum ToggleMode { GET, SET, FLIP };

	/// As if the player had picked it.
	static void pick(OptionButton *p_list, int p_item) {
		p_list->select(p_item);
		// OptionButton.select() changes the item without emitting the signal, which Godot keeps
		// for the player's own choice, so it is emitted by hand here. Without it no listener would
		// hear of the pick.
		p_list->emit_signal("item_selected", p_item);
	}
	/// Two states with the same target, and the events that lead from one to the other and back.
	void play_page(const Array &p_actions, const Settings &p_variables, Node *p_target) {
		// Open comes first and so is where the page starts. Closed has no actions, so whatever
		// still reacts to the node there is a listener that Open failed to take down. The events
		// are "close" and "open".
		play_states(Array::make(state("Open", p_actions, Array::make(transition("close", "Closed"))),
							state("Closed", Array(), Array::make(transition("open", "Open")))),
				p_variables, p_target);
	}
	void send(const char *p_event) { machine->call("send_event", p_event); }
};

// ---- What they say ----

TEST_F(ControlsTest, TheirLines) {
	// Summaries name a node by the last part of its path, so this one reads as Volume. With no
	// path they say Self.
	const Variant path = NodePath("Menu/Volume");
	const Ref<Resource> picture = memnew(PlaceholderTexture2D), saved = memnew(PlaceholderTexture2D);
	// The summary takes the file's name without folder or extension, here door_open. The other
	// texture has no path and can only be called "a picture".
	saved->set_path("res://art/door_open.png");
	// Three names are the most a summary spells out: with five it writes 1, 2, 3 and counts the
	// other 5 - 3 = 2 as "2 more".
	const Array three = Array::make("Easy", "Normal", "Hard"), five = Array::make("1", "2", "3", "4", "5");
	// Each row is an action, the settings changed from their defaults, and the exact line
	// expected. Note how the modes differ: a toggle in GET with only an event is a valid listener,
	// but a list in GET_SELECTED with only an event still asks for a variable.
	expect_summaries({
			{GET_VALUE, {}, " = Self's value"},
			{GET_VALUE, {{"store_in", "v"}, {"value_changed_event", "moved"}},
					"v = Self's value, a change sends moved"},
			{GET_VALUE, {{"node_path", path}, {"value_changed_event", "moved"}}, "A change to Volume sends moved"},
			{SET_VALUE, {{"value", 2.5}}, "Set Self to 2.5"},
			{SET_VALUE, {{"node_path", path}, {"value_variable", "hp"}}, "Set Volume to hp"},
			{OPTION, {}, "Pick some items to add to Self"},
			{OPTION, {{"items", three}}, "Fill Self with Easy, Normal, Hard"},
			{OPTION, {{"items", five}, {"clear_first", false}, {"item_selected_event", "picked"}},
					"Add to Self with 1, 2, 3 and 2 more, a pick sends picked"},
			{OPTION, {{"mode", GET_SELECTED}, {"item_selected_event", "picked"}},
					"Pick a variable for the item picked on Self"},
			{OPTION, {{"mode", GET_SELECTED}, {"store_in", "n"}, {"store_text_in", "t"}},
					"n and t = the item picked on Self"},
			{OPTION, {{"mode", SELECT}, {"selected", -1}}, "Select nothing on Self"},
			{OPTION, {{"mode", SELECT}, {"selected", 2}}, "Select item 2 on Self"},
			{TOGGLE, {}, "Pick a variable for whether Self is on or off"},
			{TOGGLE, {{"toggled_on_event", "up"}}, "Listen to Self, on sends up"},
			{TOGGLE, {{"store_in", "b"}, {"toggled_on_event", "up"}, {"toggled_off_event", "down"}},
					"b = whether Self is on or off, on sends up, off sends down"},
			{TOGGLE, {{"mode", SET}, {"button_pressed", false}}, "Turn off Self"},
			{TOGGLE, {{"mode", FLIP}}, "Turn Self on or off"},
			{DISABLE, {}, "Disable Self"},
			{DISABLE, {{"button_disabled", false}, {"node_path", path}}, "Enable Volume"},
			{FOCUS, {{"node_path", path}}, "Focus Volume"},
			{FOCUS, {{"release_instead", true}}, "Release focus from Self"},
			{GET_FOCUS, {}, "focused = the Control with the focus"},
			{TEXTURE, {}, "Show no picture"},
			{TEXTURE, {{"picture", saved}}, "Show door_open"},
			{TEXTURE, {{"picture", picture}, {"node_path", path}}, "Show a picture on Volume"},
	});
	// The last column lists the properties that remain visible, in order. For a list, SELECT swaps
	// items and clear_first for selected, while the store and event properties stay, since a pick
	// can be listened to in either mode.
	expect_shown({
			{OPTION, {}, "node_path mode items clear_first store_in store_text_in item_selected_event"},
			{OPTION, {{"mode", SELECT}}, "node_path mode selected store_in store_text_in item_selected_event"},
			{TOGGLE, {}, "node_path mode store_in toggled_on_event toggled_off_event"},
			{FOCUS, {{"release_instead", true}}, "node_path release_instead"},
	});
}

TEST_F(ControlsTest, WhatTheyComplainAbout) {
	const Variant nobody = NodePath("/root/Nobody"), label = add<Label>("Label")->get_path();
	// The list is left empty on purpose: the SELECT row relies on it having 0 items, so that the
	// default item 0 is already out of range.
	const Variant slider = add<HSlider>("Slider")->get_path(), list = add<OptionButton>("List")->get_path();
	// A CheckBox stays as it is pressed, but a plain Button is not in toggle mode and springs
	// back, so setting it on or off is refused. Both are needed to tell that case from a node that
	// is no button.
	const Variant box = add<CheckBox>("Box")->get_path(), button = add<Button>("Button")->get_path();
	// A Vector2 can hold neither a number, a bool nor a Control, so v stands for a variable of the
	// wrong kind in the rows that store something.
	const Settings place = {{"v", Vector2(1, 2)}};
	// Several expected texts stop in mid-sentence, so they pin down the start of a warning and
	// leave the advice after it free to change. Rows without a node_path act on the machine
	// itself, which is why Grab Focus finds that Self is not a Control.
	expect_complaints({
			{FOCUS, {}, "Grab Focus on Machine: Self is not a Control,"},
			{GET_VALUE, {{"node_path", nobody}}, "Get Value on Machine: there is no node at Nobody to read."},
			{GET_VALUE, {{"node_path", label}}, "Get Value on Machine: Label has no value to read."},
			{GET_VALUE, {{"node_path", slider}}, "Get Value on Machine: Store In and Value Changed Event are both"},
			{GET_VALUE, {{"node_path", slider}, {"store_in", "v"}}, "Get Value on Machine: v holds a Vector2,", place},
			{SET_VALUE, {{"run_mode", 0}, {"node_path", nobody}}, "Set Value on Machine: there is no node at Nobody"},
			{SET_VALUE, {{"run_mode", 0}, {"node_path", label}}, "Set Value on Machine: Label has no value to set."},
			{OPTION, {{"node_path", nobody}}, "Option Button on Machine: there is no node at Nobody."},
			{OPTION, {{"node_path", box}}, "Option Button on Machine: Box is not an OptionButton,"},
			{OPTION, {{"node_path", list}}, "Option Button on Machine: Items is empty, so nothing was added to List."},
			{OPTION, {{"node_path", list}, {"mode", GET_SELECTED}},
					"Option Button on Machine: Get Selected has nowhere"},
			{OPTION, {{"node_path", list}, {"mode", SELECT}},
					"Option Button on Machine: List has 0 items, counted from 0, so item 0 is not one of them."},
			{OPTION, {{"node_path", list}, {"mode", CLEAR}, {"store_in", "v"}},
					"Option Button on Machine: v holds a Vector2, and the pick is an int,", place},
			{TOGGLE, {{"node_path", nobody}}, "Toggle Button on Machine: there is no node at Nobody."},
			{TOGGLE, {{"node_path", label}}, "Toggle Button on Machine: Label is not a button,"},
			{TOGGLE, {{"node_path", button}, {"mode", SET}}, "Toggle Button on Machine: Button springs back"},
			{TOGGLE, {{"node_path", box}}, "Toggle Button on Machine: Get has nowhere to put whether Box is on."},
			{TOGGLE, {{"node_path", box}, {"store_in", "v"}}, "Toggle Button on Machine: v holds a Vector2,", place},
			{DISABLE, {{"node_path", nobody}}, "Set Disabled on Machine: there is no node at Nobody."},
			{DISABLE, {{"node_path", label}}, "Set Disabled on Machine: Label is not a button,"},
			{DISABLE, {{"node_path", box}, {"store_in", "v"}}, "Set Disabled on Machine: v holds a Vector2,", place},
			{FOCUS, {{"node_path", nobody}}, "Grab Focus on Machine: there is no node at Nobody to put the focus on."},
			{GET_FOCUS, {{"store_in", ""}}, "Get Focus on Machine has no variable to put the focused Control in."},
			{GET_FOCUS, {{"store_in", "v"}}, "Get Focus on Machine: v holds a Vector2,", place},
			{TEXTURE, {{"node_path", nobody}}, "Set Texture on Machine: there is no node at Node to show the picture."},
			{TEXTURE, {{"node_path", label}}, "Set Texture on Machine: Label cannot show a picture."},
	});
}

// ---- Sliders and bars ----

TEST_F(ControlsTest, ASliderKeepsItsVariableUpToDateWhileThePageIsOpen) {
	HSlider *slider = add<HSlider>("Volume");
	// A slider moves in whole steps by default and would round 32.5 away, so the finer step has to
	// be set before any value.
	slider->set_step(0.5);
	slider->set_value(30);
	play_page(Array::make(make(GET_VALUE, {{"store_in", "volume"}, {"value_changed_event", "moved"}})),
			{{"volume", 0.0}}, slider);
	expect_same(value("volume"), 30.0, "as the page opens");
	// Reading the value as the page opens fills the variable but is not a change, so no event may
	// be sent for it.
	EXPECT_EQ(heard(), Words());
	// The second 31 changes nothing, and a Range doesn't emit value_changed for an equal value, so
	// three assignments give two events.
	for (const double dragged : {31.0, 31.0, 32.5}) {
		slider->set_value(dragged);
	}
	EXPECT_EQ(heard(), (Words{"moved: 31.0", "moved: 32.5"}));
	expect_same(value("volume"), 32.5, "dragged");

	send("close");
	// Moved while Closed is active. The variable must stay at 32.5, which shows that leaving the
	// state disconnects the listener.
	slider->set_value(50);
	expect_same(value("volume"), 32.5, "the page is closed");
	// heard() hands over the events so far and forgets them. This call throws away "close", so
	// that the next check starts with "open".
	heard();
	send("open");
	slider->set_value(60);
	// Were the listener connected again without the old one being removed, "moved: 60.0" would be
	// heard twice.
	EXPECT_EQ(heard(), (Words{"open", "moved: 60.0"})) << "one listener, however often the page opens";
}

TEST_F(ControlsTest, AnIntTakesTheNearestWholeNumberAndSaysSo) {
	HSlider *slider = add<HSlider>("Players");
	// With the default step of 1 the slider would hold a whole number already, and there would be
	// nothing for the action to round or warn about.
	slider->set_step(0.5);
	slider->set_value(2.5);
	play(Array::make(make(GET_VALUE, {{"store_in", "players"}})), {{"players", 0}}, slider);
	expect_same(value("players"), 3, "2.5");
	// An ASSERT rather than an EXPECT, since the next line reads the first warning and must not
	// run on an empty list.
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("players on Machine is an int, so 2.5 was rounded to 3.")) << warnings[0];
}

TEST_F(ControlsTest, WhoeverHearsOfTheNumberMayFreeTheSliderOrTheMachine) {
	for (const bool frees_machine : {false, true}) {
		HSlider *slider = add<HSlider>("Slider");
		play(Array::make(make(GET_VALUE,
					 {{"node_path", slider->get_path()}, {"store_in", "v"}, {"value_changed_event", "moved"}})),
				{{"v", 0.0}});
		// The event is sent from within the slider's own value_changed signal, so the action is
		// still on the call stack when this answer frees the machine or queues the slider.
		// Whatever the action does after sending must not touch what is gone.
		machine->connect("event_sent", answering([&](const Variant **, int) {
			frees_machine ? memdelete(machine) : slider->queue_free();
			return Variant();
		}));
		slider->set_value(5);
		// Gives queue_free() a frame in which to delete the slider, which it does not do at once.
		run(0.1);
		if (frees_machine) {
			// The slider outlives its machine here, so moving it again shows that no connection to
			// the freed machine is left. It was not queued for deletion and has to be deleted by
			// hand.
			slider->set_value(6);
			memdelete(slider);
		} else {
			memdelete(machine);
		}
	}
}

TEST_F(ControlsTest, ABarGoesToTheNumber) {
	struct Case {
		Settings settings;
		double low, high;
		double shown;
	};
	// As a fraction, the value counts from low to high: 0.25 of 50 to 150 is 50 + 0.25 * 100 = 75.
	// Fractions outside 0 to 1 stop at the ends, so 1.5 shows 200 and -1 shows 5. The second row
	// has smoothing but still jumps to 7, because an action that runs once has no later frames to
	// slide in.
	const Case cases[] = {
			{{{"value", 7.0}}, 0, 10, 7},
			{{{"value", 7.0}, {"smoothing", 1.0}}, 0, 10, 7},
			{{{"value", 0.25}, {"as_fraction", true}}, 50, 150, 75},
			{{{"value", 1.5}, {"as_fraction", true}}, 0, 200, 200},
			{{{"value", -1.0}, {"as_fraction", true}}, 5, 200, 5},
			{{{"value_variable", "hp"}}, 0, 100, 42},
	};
	for (const Case &each : cases) {
		ProgressBar *bar = add<ProgressBar>("Bar");
		bar->set_min(each.low);
		bar->set_max(each.high);
		Settings settings = each.settings;
		// Makes the action run once and finish, which the is_finished check below depends on. The
		// settings are copied first because the cases are const.
		settings.push_back({"run_mode", 0});
		play(Array::make(make(SET_VALUE, settings)), {{"hp", 42}}, bar);
		EXPECT_EQ(bar->get_value(), each.shown);
		EXPECT_TRUE((bool)machine->call("is_finished", 0));
		memdelete(bar);
	}
}

TEST_F(ControlsTest, AHealthBarFollowsTheHealthAndItsLimits) {
	ProgressBar *bar = add<ProgressBar>("Bar");
	// A limit can be a number written as text, as "0" is, or the name of another variable, as
	// "most" is. The second kind is what lets the bar's maximum move during play.
	const Ref<Resource> health = variable("health", 3.0, {{"never_below", "0"}, {"never_above", "most"}});
	const Ref<Resource> follows = make(SET_VALUE, {{"value_variable", "health"}});
	const Ref<Resource> alive = state("Alive", Array::make(follows));
	play_template(design(Array::make(alive), Array::make(variable("most", 3.0), health)), bar);
	// The bar's own maximum is 100 by default, so 3 can only have come from the variable's upper
	// limit.
	EXPECT_EQ(bar->get_max(), 3);
	EXPECT_EQ(bar->get_value(), 3);
	set_value("health", 1.0);
	EXPECT_EQ(bar->get_value(), 1);
	// Only the limit changes here, not the health itself, so an action that watched nothing but
	// its own variable would leave the maximum at 3.
	set_value("most", 5.0);
	EXPECT_EQ(bar->get_max(), 5) << "a new heart, though the health stays";
	EXPECT_EQ(bar->get_value(), 1);
}

TEST_F(ControlsTest, AVolumeIsMoreThanAllOrNothing) {
	const struct {
		Variant volume;
		const char *most;
		double step;
	} cases[] = {{0.4, "1", 0.01}, {2.5, "3", 0.01}, {40.0, "100", 1}, {2, "3", 1}};
	const Ref<Resource> shows = make(SET_VALUE, {{"value_variable", "volume"}});
	const Ref<Resource> reads = make(GET_VALUE, {{"store_in", "volume"}});
	for (const auto &[volume, most, step] : cases) {
		HSlider *slider = add<HSlider>("Slider");
		const Ref<Resource> kept = variable("volume", volume, {{"never_below", "0"}, {"never_above", most}});
		// The order matters: the slider is set from the variable and then read back into it. A
		// slider too coarse for the number would overwrite the saved volume with a rounded one.
		play_template(design(Array::make(state("Open", Array::make(shows, reads))), Array::make(kept)), slider);
		run(0.1);
		EXPECT_EQ(value("volume"), volume);
		EXPECT_EQ(slider->get_step(), step) << most;
		memdelete(slider);
	}
	const struct {
		Settings limits;
		bool as_fraction;
		double kept;
		// The first row shows that an upper limit alone is enough to keep 0.4. Without limits the
		// slider stays at steps of 1, shows 0 and 0 is read back, with a warning. As a fraction,
		// 0.4 puts the slider at 40 of 100, and reading 40 back is cut to the limit of 1, again
		// with a warning.
		Words told;
	} others[] = {{{{"never_above", "1"}}, false, 0.4, {}},
			{{}, false, 0, {"Set Value on Machine: Slider moves in steps of 1, so it can't show 0.4."}},
			{{{"never_above", "1"}}, true, 1,
					{"Get Value on Machine: Slider shows a number beyond the limits of volume"}}};
	for (const auto &[limits, as_fraction, kept, told] : others) {
		HSlider *slider = add<HSlider>("Slider");
		// The warnings pile up over the rounds of a test, and the count below is for this round
		// alone.
		warnings.clear();
		play_template(design(Array::make(state("Open",
									 Array::make(make(SET_VALUE,
														 {{"value_variable", "volume"}, {"run_mode", 0},
																 {"as_fraction", as_fraction}}),
											 reads))),
							  Array::make(variable("volume", 0.4, limits))),
				slider);
		run(0.1);
		expect_same(value("volume"), kept, "with other limits");
		// Stops the test on a wrong count, so that the loop never indexes past the warnings there
		// are.
		ASSERT_EQ(warnings.size(), told.size());
		for (size_t i = 0; i < told.size(); i++) {
			EXPECT_TRUE(warnings[i].starts_with(told[i])) << warnings[i];
		}
		memdelete(slider);
	}
	HSlider *slider = add<HSlider>("Slider");
	// Differs from the default of 1, which marks it as chosen. The limits of 0 to 1 would
	// otherwise call for 0.01, as in the first case above.
	slider->set_step(0.25);
	play_template(design(Array::make(state("Open", Array::make(shows))),
						  Array::make(variable("volume", 0.5, {{"never_below", "0"}, {"never_above", "1"}}))),
			slider);
	EXPECT_EQ(slider->get_step(), 0.25) << "as the designer has set it";
}

TEST_F(ControlsTest, ABarSlidesAsFastAtAnyFrameRate) {
	for (const int frames : {20, 60, 240}) {
		ProgressBar *bar = add<ProgressBar>("Bar");
		// Smoothing is a speed in units per second: 10 for half a second moves the bar by 5,
		// however many frames that takes.
		play(Array::make(make(SET_VALUE, {{"value_variable", "hp"}, {"smoothing", 10.0}})), {{"hp", 50}}, bar);
		EXPECT_EQ(bar->get_value(), 0);
		const auto run_half_a_second = [&] {
			// Half as many frames as a second has, each 1 / frames long, always adds up to 0.5
			// seconds: 10 frames of 0.05 at 20 a second, 120 of about 0.004 at 240.
			for (int i = 0; i < frames / 2; i++) {
				idle(1.0 / frames);
			}
		};
		run_half_a_second();
		// The tolerance is tight enough to catch lost fractions. At 240 frames a second each move
		// is about 0.0417. If every move started from the bar's own value, rounded to its step of
		// 0.01, each would count as 0.04 and the bar would reach only 4.8.
		EXPECT_NEAR(bar->get_value(), 5, 0.02) << frames;
		set_value("hp", 2);
		run_half_a_second();
		// From 5 down to 2 is less than the 5 units it could cover in the time, so the bar must
		// also stop at the target and not run past it.
		EXPECT_NEAR(bar->get_value(), 2, 0.02) << frames;
		memdelete(bar);
	}
}

// ---- Lists and buttons ----

TEST_F(ControlsTest, AListThatIsFilledEachTimeThePageOpensShowsTheSavedChoice) {
	OptionButton *list = add<OptionButton>("Difficulty");
	const Variant names = Array::make("Easy", "Normal", "Hard");
	// Reads and writes the same variable: "saved" decides what is shown as the page opens, and a
	// pick by the player is stored back into it.
	const Ref<Resource> select = make(OPTION,
			{{"mode", SELECT}, {"store_in", "saved"}, {"store_text_in", "words"}, {"item_selected_event", "picked"}});
	Dictionary from_saved;
	// from_variables maps a property of the action to the variable it is taken from, so the item
	// is looked up as the action runs instead of being fixed in the design.
	from_saved["selected"] = "saved";
	select->set("from_variables", from_saved);
	// The list has to be filled before an item can be selected, so the order of the two actions
	// counts. Filling clears the old items first, which keeps the count at 3 on each reopening
	// instead of growing to 6.
	play_page(Array::make(make(OPTION, {{"items", names}}), select), {{"saved", 2}, {"words", ""}}, list);
	for (const int saved : {2, 1, 0}) {
		EXPECT_EQ(list->get_item_count(), 3);
		EXPECT_EQ(list->get_selected(), saved);
		EXPECT_EQ(value("words"), names.get(saved)) << saved;
		EXPECT_EQ(heard(), Words()) << "showing isn't choosing";
		// (saved + 2) % 3 is the item before, going round: 2 picks 1, 1 picks 0 and 0 picks 2. The
		// pick is what the next round expects as saved, so the loop's values have to stay in this
		// order.
		pick(list, (saved + 2) % 3);
		EXPECT_EQ(heard(), Words{"picked: " + std::to_string((saved + 2) % 3)});
		EXPECT_EQ(value("saved"), Variant((saved + 2) % 3));
		send("close");
		send("open");
		// Drops the "close" and "open" just sent, or the check that showing isn't choosing would
		// fail in the next round.
		heard();
	}
}

TEST_F(ControlsTest, AListStoresWhatIsPickedInTheKindOfTheVariable) {
	OptionButton *list = add<OptionButton>("List");
	// The first item added to an OptionButton becomes the selected one, so the list starts with
	// item 0 picked.
	list->add_item("First");
	const Variant path = list->get_path();
	// Runs one list action with both store settings added and gives back the named variable. The
	// calls share the list, so those that need "First" to be picked come before the ones that
	// deselect and clear it.
	const auto stored = [&](const Settings &settings, const Settings &variables, const char *variable) {
		Settings all = settings;
		all.insert(all.end(), {{"node_path", path}, {"store_in", "n"}, {"store_text_in", "t"}});
		return after(OPTION, all, variables, variable);
	};
	expect_same(stored({{"mode", GET_SELECTED}}, {{"n", 5.5}}, "n"), 0.0, "a float");
	expect_same(stored({{"mode", GET_SELECTED}}, {{"n", "x"}}, "n"), "0", "words");
	// The number can't go into a Vector2, but that must not keep the text from reaching its own
	// variable.
	expect_same(stored({{"mode", GET_SELECTED}}, {{"n", Vector2()}}, "t"), "First", "beside one that doesn't take it");
	expect_same(stored({{"mode", SELECT}, {"selected", -1}}, {{"t", "x"}}, "t"), "", "nothing");
	// With no items left there is no pick, which is stored as -1. Item 0 would claim a first item
	// that isn't there.
	expect_same(stored({{"mode", CLEAR}}, {{"n", 5}}, "n"), -1, "an empty list");
}

TEST_F(ControlsTest, ACheckBoxShowsASettingAndTellsOfThePlayersChanges) {
	CheckBox *box = add<CheckBox>("Fullscreen");
	const Settings tells = {{"store_in", "on"}, {"toggled_on_event", "up"}, {"toggled_off_event", "down"}};
	Settings set = tells, flip = tells;
	set.push_back({"mode", SET});
	flip.push_back({"mode", FLIP});

	// SET without button_pressed turns the box on. The variable must follow to true, yet no event
	// is sent, because the change was the action's and not the player's.
	play(Array::make(make(TOGGLE, set)), {{"on", false}}, box);
	EXPECT_TRUE(box->is_pressed());
	expect_same(value("on"), true, "turned on");
	EXPECT_EQ(heard(), Words());
	// set_pressed() emits toggled just as a click does, so it can stand in for the player.
	box->set_pressed(false);
	expect_same(value("on"), false, "by the player");
	box->set_pressed(true);
	EXPECT_EQ(heard(), (Words{"down: false", "up: true"}));
	// Takes the first machine's listener off the box before the next one plays. The box itself
	// stays on, which is the state that FLIP starts from.
	memdelete(machine);

	// The int goes from 7 to 0, so the result is stored as a number in the variable's own kind and
	// not as false.
	play(Array::make(make(TOGGLE, flip)), {{"on", 7}}, box);
	EXPECT_FALSE(box->is_pressed());
	expect_same(value("on"), 0, "an int");
}

TEST_F(ControlsTest, OfAGroupOneBoxIsOn) {
	Ref<ButtonGroup> group;
	group.instantiate();
	CheckBox *easy = add<CheckBox>("Easy"), *hard = add<CheckBox>("Hard");
	for (CheckBox *each : {easy, hard}) {
		each->set_button_group(group);
	}
	for (const int mode : {SET, FLIP}) {
		// In a group, pressing one box releases the others. This puts hard back to off before each
		// mode, or FLIP would start from the on state that SET left behind.
		easy->set_pressed(true);
		play(Array::make(make(TOGGLE, {{"mode", mode}})), {}, hard);
		EXPECT_TRUE(hard->is_pressed());
		EXPECT_FALSE(easy->is_pressed());
	}
}

TEST_F(ControlsTest, AButtonGreysOutAsItsVariableChanges) {
	Button *button = add<Button>("Buy");
	// The action keeps running, so the button follows the variable both ways. "grey" starts as an
	// int of 5, and must turn into 1 and not into true.
	const Ref<Resource> disable = make(DISABLE, {{"run_mode", EVERY_FRAME}, {"store_in", "grey"}});
	Dictionary from_poor;
	from_poor["button_disabled"] = "poor";
	disable->set("from_variables", from_poor);
	play(Array::make(disable), {{"poor", false}, {"grey", 5}}, button);
	EXPECT_FALSE(button->is_disabled());
	set_value("poor", true);
	EXPECT_TRUE(button->is_disabled());
	expect_same(value("grey"), 1, "in the kind of the variable");
	set_value("poor", false);
	EXPECT_FALSE(button->is_disabled());
}

// ---- Focus and pictures ----

TEST_F(ControlsTest, ALineTakesLettersAgainAfterEnter) {
	LineEdit *line = add<LineEdit>("Line");
	// Enter submits the text and ends editing though the line may keep the focus. Keep has nothing
	// to do and finishes straight away, so Write grabs the focus again and has to start editing
	// anew, not just see that the focus is there.
	play_states(Array::make(state("Write", Array::make(make(FOCUS)), Array::make(transition("text_submitted", "Keep"))),
						state("Keep", Array(), Array::make(transition("FINISHED", "Write")))),
			{}, line);
	// The second round is the one that counts, as it checks the line after an Enter has been
	// through both states.
	for (int i = 0; i < 2; i++) {
		run(0.1);
		EXPECT_TRUE(line->is_editing()) << i;
		key(KEY_ENTER, true);
		key(KEY_ENTER, false);
	}
}

TEST_F(ControlsTest, TheFocusedButtonScrollsIntoView) {
	ScrollContainer *outer = add<ScrollContainer>("Outer");
	Control *page = add<Control>("Page", outer);
	ScrollContainer *inner = add<ScrollContainer>("Inner", page);
	Control *long_list = add<Control>("List", inner);
	Button *last = add<Button>("Last", long_list);
	// The inner view is 50 high and sits 300 down in an outer view only 100 high, so the button
	// shows only if both containers scroll.
	outer->set_size(Vector2(100, 100));
	page->set_custom_minimum_size(Vector2(100, 400));
	inner->set_position(Vector2(0, 300));
	inner->set_size(Vector2(100, 50));
	long_list->set_custom_minimum_size(Vector2(100, 1000));
	last->set_position(Vector2(0, 900));
	last->set_size(Vector2(50, 20));
	// Lets the containers lay out their children and work out how far they can scroll before the
	// focus is asked for.
	run(0.1);

	play(Array::make(make(FOCUS), make(GET_FOCUS)), {}, last);
	EXPECT_TRUE(last->has_focus());
	EXPECT_EQ(value("focused"), Variant(last));
	// Nothing has scrolled yet right after the action ran. The scrolling comes in a later frame,
	// which the end of this test makes use of.
	EXPECT_EQ(inner->get_v_scroll(), 0);
	run(0.1);
	// The button ends at 900 + 20 = 920, and the view is 50 high, so the least scroll that shows
	// it whole is 920 - 50 = 870.
	EXPECT_EQ(inner->get_v_scroll(), 870);
	EXPECT_GT(outer->get_v_scroll(), 0);
	memdelete(machine);

	// "focused" starts out holding the button, so finding null afterwards proves that having no
	// focus is stored too, and not skipped.
	play(Array::make(make(FOCUS, {{"release_instead", true}}), make(GET_FOCUS)), {{"focused", last}}, last);
	EXPECT_FALSE(last->has_focus());
	EXPECT_TRUE(value("focused").get_validated_object() == nullptr);
	play(Array::make(make(FOCUS)), {}, last);
	// Deletes the button and both containers while the scrolling is still to come. The run after
	// it must get by without them.
	memdelete(outer);
	run(0.1);
}

TEST_F(ControlsTest, AMenuThatOpensHasTheFocusThoughTheOneBeforeIsHiddenOnlyThen) {
	Button *before = add<Button>("Before");
	Control *menu = add<Control>("Menu");
	Button *first = add<Button>("First", menu);
	menu->hide();
	before->grab_focus();
	// The focus is asked for first, while the menu is still hidden and its button can't take it.
	// The request has to last until the later actions have changed what is visible, instead of
	// being dropped.
	play(Array::make(make(FOCUS, {{"node_path", first->get_path()}}),
			make("SCSetVisibleAction", {{"node_path", before->get_path()}, {"what", 1}}),
			make("SCSetVisibleAction", {{"node_path", menu->get_path()}})));
	run(0.1);
	EXPECT_TRUE(first->has_focus());
}

TEST_F(ControlsTest, APictureGoesWhereTheNodeShowsIt) {
	const Ref<Texture2D> picture = memnew(PlaceholderTexture2D);
	Sprite2D *sprite = add<Sprite2D>("Sprite");
	TextureButton *button = add<TextureButton>("Button");
	// The second round hands over an empty picture, which must clear what the first one set. The
	// same setting ends up in texture on a sprite and in texture_normal on a button.
	for (const Ref<Texture2D> &shown : {picture, Ref<Texture2D>()}) {
		play(Array::make(make(TEXTURE, {{"picture", shown}, {"node_path", button->get_path()}}),
					 make(TEXTURE, {{"picture", shown}})),
				{}, sprite);
		EXPECT_EQ(sprite->get_texture(), shown);
		EXPECT_EQ(button->get_texture_normal(), shown);
	}
}
