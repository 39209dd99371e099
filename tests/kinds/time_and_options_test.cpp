// Time in variables and at other speeds, and what an Options menu asks of the screen, the language, the mouse and the
// system.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <fstream>

#include <poll.h>

using namespace stage;

// Plays small state machines whose actions read clocks, set the engine's time scale, or change the
// window, language, mouse pointer and system, then compares what they leave in variables or in the
// engine. The tests name an action by its kind and settings, put it in a state with the stage's
// helpers, and move the game on with run(). Time scale, pause, locale and PATH belong to the whole
// process, so the order of steps matters: what one step sets is where the next begins. Opener
// catches what would otherwise be opened on the desktop.
class TimeAndOptionsTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *TIME = "SCGetTimeAction", *SCALE = "SCSetTimeScaleAction",
								*SCREEN = "SCScreenSettingsAction", *SIZE = "SCGetScreenSizeAction",
								*LANGUAGE = "SCSetLanguageAction", *MOUSE = "SCSetMouseModeAction",
								*SYSTEM = "SCSystemAction";
	// The numbers are what the "what" setting takes. EachTimeIsMeasuredByItsOwnClock counts
	// through them from 0 to 4 beside its own list of names, so a new order here has to be
	// followed there.
	enum What { SINCE_STARTUP, SINCE_SCENE_STARTED, IN_THIS_STATE, SYSTEM_TIME, DELTA };
	enum Ask { OPEN_WEB_PAGE, COPY_TEXT, PASTE_TEXT, DATE_AND_TIME, OS_NAME, OPEN_A_FILE, WHERE_A_FOLDER_IS };

	static double speed() { return Engine::get_singleton()->get_time_scale(); }
	/// A machine that sets this scale while it is in its first state; "normal" leads out.
	Node *slow_down(double p_scale) {
		// "Normal" has no actions, so any change of speed on the way there comes from leaving
		// "Slow". The callers read speed() straight after this, without a frame in between.
		return play_states(Array::make(state("Slow", Array::make(make(SCALE, {{"time_scale", p_scale}})),
											   Array::make(transition("normal", "Normal"))),
				state("Normal", Array())));
	}
	static void leave(Node *p_machine) { p_machine->call("send_event", "normal"); }
	String shown_mode() { return DisplayServer::get_singleton()->window_get_mode() == 0 ? "window" : "full"; }
};

/// Stands for the program that opens things on a Linux desktop, and keeps what it is told to open.
class Opener {
	// Read before the constructor's body puts the folder in front, so that the destructor can
	// restore exactly what was there.
	const String path_before = OS::get_singleton()->get_environment("PATH");
	const std::string list;

public:
	explicit Opener(const std::filesystem::path &p_folder) : list((p_folder / "opened").string()) {
		const std::filesystem::path program = p_folder / "xdg-open";
		// The single > empties the file first, so only the latest opening is kept. The quotes
		// around the path let the folder's name contain blanks.
		std::ofstream(program) << "#!/bin/sh\necho \"$1\" >'" << list << "'\n";
		// A new file isn't executable, and the search through PATH takes only a program that may
		// be run.
		std::filesystem::permissions(program, std::filesystem::perms::owner_all);
		// In front of the old PATH, so this program is found before a real one of the same name,
		// while sh and the rest can still be found.
		OS::get_singleton()->set_environment("PATH", String(p_folder.c_str()) + ":" + path_before);
	}
	~Opener() { OS::get_singleton()->set_environment("PATH", path_before); }

	/// What was opened since the last question. The engine doesn't wait for the program, and its clock doesn't go here.
	String last(int p_tries) {
		std::string line;
		// A missing file and one that the shell has created but not yet filled both fail to give a
		// line, and both lead to another try. Each try waits 10 ms of real time, so 500 tries give
		// up after about 5 seconds and 10 tries after a tenth of a second.
		for (int i = 0; i < p_tries && !std::getline(std::ifstream(list), line); i++) {
			poll(nullptr, 0, 10);
		}
		// Removed so that the next question can't get this answer again. If nothing came there is
		// no file to remove, which is no error, and the result is an empty text.
		std::filesystem::remove(list);
		return String::utf8(line.c_str());
	}
};

/// Without a screen there are no windows, no captured mouse and nothing to paste.
class ShownTimeAndOptionsTest : public TimeAndOptionsTest {};

TEST_F(TimeAndOptionsTest, TheirLines) {
	// Each entry gives a kind, the settings that differ from its defaults, and the expected line.
	// Some of them pin down edge cases: a width of 639.9 is cut to 639, not rounded, and an empty
	// variable name either drops its part of the line or leaves the blank before the equals sign.
	expect_summaries({
			{TIME, {{"store_in", "t"}}, "t = seconds since startup"},
			{TIME, {{"store_in", "t"}, {"what", DELTA}}, "t = the last frame's delta"},
			{TIME, {{"what", SYSTEM_TIME}}, "Get the time of day (pick one)"},
			{TIME, {{"what", SYSTEM_TIME}, {"store_in", "clock"}, {"store_second_in", "s"}},
					"clock = the time of day, s = the second"},
			{SCALE, {{"time_scale", 0.5}, {"time_scale_variable", "x"}}, "Time runs at 0.5"},
			{SCREEN, {}, "Switch fullscreen on or off"},
			{SCREEN, {{"change", 4}, {"window_size", Vector2(639.9, 360.5)}}, "Window size 639 × 360"},
			{SIZE, {}, "screen = the screen size"},
			{SIZE, {{"store_in", ""}, {"store_window_size_in", "win"}}, "win = the window size"},
			{SIZE, {{"store_window_size_in", "win"}}, "screen = the screen size, win = the window size"},
			{LANGUAGE, {}, "Language: English"},
			{LANGUAGE, {{"language", ""}}, "Language: (pick one)"},
			{MOUSE, {{"mode", 2}, {"cursor", 1}}, "Mouse captured, pointer a picture"},
			{MOUSE, {{"cursor", 2}}, "Mouse visible, ordinary pointer"},
			{SYSTEM, {}, " = today's date"},
			{SYSTEM, {{"ask", COPY_TEXT}}, "Copy \"\""},
			{SYSTEM, {{"ask", OPEN_A_FILE}, {"text", "res://docs/manual.pdf"}},
					"Open manual.pdf with the computer's own program"},
			{SYSTEM, {{"ask", WHERE_A_FOLDER_IS}, {"folder", 4}, {"store_in", "where"}},
					"where = where the game's save folder is"},
	});
	// The names are the settings that the inspector is to show, given what is picked. Asking for
	// the system's name drops store_time_in, for example, and picture and hotspot appear once the
	// cursor is 1.
	expect_shown({
			{TIME, {}, "what store_in"},
			{TIME, {{"what", SYSTEM_TIME}}, "what store_in store_hour_in store_minute_in store_second_in"},
			{SCREEN, {{"change", 5}}, "change v_sync_on store_fullscreen_in store_v_sync_in"},
			{LANGUAGE, {{"change", 1}}, "change store_language_in store_name_in"},
			{MOUSE, {{"cursor", 1}}, "mode cursor picture hotspot"},
			{SYSTEM, {}, "ask store_in store_time_in store_extra_in"},
			{SYSTEM, {{"ask", OS_NAME}}, "ask store_in store_extra_in"},
			{SYSTEM, {{"ask", OPEN_WEB_PAGE}}, "ask text"},
	});
}

TEST_F(TimeAndOptionsTest, WhatTheyComplainAbout) {
	Opener opener(user_folder);
	// The complaint about missing translations needs a project that lists none.
	ProjectSettings::get_singleton()->set_setting("internationalization/locale/translations", PackedStringArray());
	// Where an entry has a last pair of braces, it holds the machine's variables, such as a
	// Vector2 that can't take a float. A web address of two blanks counts as none.
	expect_complaints({
			{TIME, {}, "Get Time on Machine has no variable to put the time in."},
			{TIME, {{"what", SYSTEM_TIME}}, "Get Time on Machine has no variable to put the time of day in."},
			{TIME, {{"store_in", "v"}}, "Get Time on Machine: v holds a Vector2, and this time is a float,",
					{{"v", Vector2()}}},
			{SIZE, {{"store_in", ""}}, "Get Screen Size on Machine: Store In and Store Window Size In are both empty,"},
			{SIZE, {}, "Get Screen Size on Machine: screen holds an int, and a size is a Vector2,", {{"screen", 3}}},
			{LANGUAGE, {{"language", ""}}, "Set Language on Machine has no language picked,"},
			{LANGUAGE, {{"change", 1}}, "Set Language on Machine: the project has no translations,"},
			{MOUSE, {{"cursor", 1}}, "Set Mouse Mode on Machine: Cursor is Custom, but no Picture is picked,"},
			{SYSTEM, {{"ask", OPEN_WEB_PAGE}, {"text", "  "}}, "System on Machine: there is no web page to open."},
			{SYSTEM, {{"ask", OPEN_A_FILE}, {"text", "/no/such"}}, "System: there is nothing to open at /no/such."},
	});
	// Neither the blank address nor the missing path may reach the desktop. A tenth of a second is
	// allowed for a program that was started after all.
	EXPECT_EQ(opener.last(10), "");
}

TEST_F(TimeAndOptionsTest, EachTimeIsMeasuredByItsOwnClock) {
	// Time since startup depends on how long the process has run, so it is read once here and
	// taken off the later readings.
	const double start = after(TIME, {{"store_in", "now"}}, {{"now", 0.0}}, "now");
	Node *scene = add<Node>("Scene");
	run(0.5);
	Array actions;
	const char *const names[] = {"startup", "scene", "state", "clock", "delta"};
	for (int what = 0; what < 5; what++) {
		// Every frame, so that the variables hold the readings of the last frame of the run and
		// not those of the moment the state began.
		actions.push_back(make(TIME, {{"what", what}, {"store_in", names[what]}, {"run_mode", EVERY_FRAME}}));
	}
	play(actions, {{"startup", 0.0}, {"scene", 0.0}, {"state", 0.0}, {"clock", ""}, {"delta", 0.0}}, scene);
	Engine::get_singleton()->set_time_scale(0.5);
	run(1.0);
	// Half a second passes at normal speed and then one at half speed. Startup and scene count
	// both in full, 0.5 + 1.0 = 1.5. The state began with the second part and follows the scale,
	// 1.0 × 0.5 = 0.5, and so does the delta.
	EXPECT_NEAR((double)value("startup") - start, 1.5, 0.05);
	EXPECT_NEAR(value("scene"), 1.5, 0.05);
	EXPECT_NEAR(value("state"), 0.5, 0.05);
	// Hours, minutes and seconds of two digits each, with two separators, make 8 characters.
	EXPECT_EQ(String(value("clock")).length(), 8);
	EXPECT_NEAR(value("delta"), FRAME / 2, 0.0001);

	const Variant whole = after(TIME, {{"store_in", "whole"}}, {{"whole", 0}}, "whole");
	EXPECT_EQ(whole.get_type(), Variant::INT);
	// Rounding to a whole second can shift the reading by up to 0.5, and the other 0.02 is slack.
	// Merely cutting off the fraction could be out by nearly 1.
	EXPECT_NEAR((double)whole - start, 1.5, 0.52);
	EXPECT_EQ(
			after(TIME, {{"what", SYSTEM_TIME}, {"store_minute_in", "minute"}}, {{"minute", ""}}, "minute").get_type(),
			Variant::STRING);
}

TEST_F(TimeAndOptionsTest, TheSpeedIsThatOfTheNewestSlowDownStillInForce) {
	// Neither 1 nor one of the speeds used below, so going back to 0.9 can't be mistaken for a
	// reset to normal.
	Engine::get_singleton()->set_time_scale(0.9);
	for (const bool first_leaves_first : {true, false}) {
		Node *first = slow_down(0.5), *second = slow_down(0.2);
		EXPECT_EQ(speed(), 0.2);
		leave(first_leaves_first ? first : second);
		// If the older one leaves, the newer stays in force at 0.2. If the newer leaves, the older
		// takes over again at 0.5. Once the second is gone too, 0.9 has to come back in both
		// rounds.
		EXPECT_EQ(speed(), first_leaves_first ? 0.2 : 0.5);
		// The scene ends in the middle of the other.
		memdelete(first_leaves_first ? second : first);
		EXPECT_EQ(speed(), 0.9);
	}
	// A negative scale is expected to end up as 0, and without restore_on_exit it stays after the
	// machine is freed.
	play(Array::make(make(SCALE, {{"time_scale", -1}, {"restore_on_exit", false}})));
	memdelete(machine);
	EXPECT_EQ(speed(), 0.0);
}

TEST_F(TimeAndOptionsTest, ASlowDownThatIsNoLongerPutBackLeavesNothingInForce) {
	const Ref<Resource> slow = make(SCALE, {{"time_scale", 0.5}});
	play(Array::make(slow));
	// Switched off while the action is in force, so the machine's end has to leave 0.5 standing.
	slow->set("restore_on_exit", false);
	memdelete(machine);
	EXPECT_EQ(speed(), 0.5);
	Engine::get_singleton()->set_time_scale(1.0);
	// If the first slow down were still on record, leaving this one would bring back 0.5 and not
	// the 1.0 set just before.
	leave(slow_down(0.2));
	EXPECT_EQ(speed(), 1.0);
}

// Such as for the hit stop that many games have: a script slows time, and sets normal speed after some tenths of a second.
TEST_F(TimeAndOptionsTest, ASlowDownLeavesTheSpeedAsAScriptHasSetItSince) {
	const auto script_sets = [](double p_scale) { Engine::get_singleton()->set_time_scale(p_scale); };
	script_sets(0.05);
	Node *first = slow_down(0.3);
	// The speed was 0.05 when the state began. Putting that back now would undo what the script
	// has set since.
	script_sets(1);
	leave(first);
	EXPECT_EQ(speed(), 1) << "begun in the hit stop";

	first = slow_down(0.3);
	script_sets(0.05);
	leave(first);
	EXPECT_EQ(speed(), 0.05) << "ended in the hit stop";

	first = slow_down(0.3);
	Node *second = slow_down(0.2);
	script_sets(1);
	leave(second);
	// The script's 1 came while both were in force. Leaving the newer one hands the speed to the
	// older, and only when that leaves as well does the script's 1 count, not the 0.05 from the
	// start.
	EXPECT_EQ(speed(), 0.3) << "the other is still in force";
	leave(first);
	EXPECT_EQ(speed(), 1);

	script_sets(0.05);
	first = slow_down(1);
	// The script sets the same number as the state did, so the speed alone doesn't show that
	// anything was set. Going back to 0.05 would still be wrong.
	script_sets(1);
	leave(first);
	EXPECT_EQ(speed(), 1) << "a state with normal speed, begun in the hit stop";

	first = slow_down(1);
	script_sets(0.05);
	// This one begins and ends while the script's 0.05 holds, and must not make 0.05 the speed
	// that the outer state goes back to.
	leave(slow_down(0.3));
	script_sets(1);
	leave(first);
	EXPECT_EQ(speed(), 1) << "another one within such a state";
}

TEST_F(TimeAndOptionsTest, AHitStopThatWaitsForItselfSaysSo) {
	// Plays a state "Hit" that stops time and also waits, and returns how many warnings came. With
	// p_is_inside the wait is in a sub-state, so "Hit" itself holds nothing but the stop.
	const auto warnings_of = [&](const Settings &p_wait, const char *p_way_out, bool p_is_inside = false,
									 const char *p_kind = "SCWaitAction", const char *p_name = "Wait") {
		warnings.clear();
		const Ref<Resource> stop = make(SCALE, {{"time_scale", 0}}), wait = make(p_kind, p_wait);
		const Ref<Resource> hit = state("Hit", p_is_inside ? Array::make(stop) : Array::make(stop, wait),
				Array::make(transition(p_way_out, "Ready")));
		if (p_is_inside) {
			hit->set("sub_states", Array::make(state("Shown", Array::make(wait))));
		}
		play_states(Array::make(hit, state("Ready", Array())));
		// Long enough for the 10-second wait in real time to end, and for a warning repeated each
		// frame to spoil the count of one.
		run(12);
		memdelete(machine);
		for (const auto &warning : warnings) {
			EXPECT_NE(warning.find(std::string("and Hit still waits for ") + p_name), std::string::npos) << warning;
		}
		return warnings.size();
	};
	EXPECT_EQ(warnings_of({{"seconds", 0.1}}, "FINISHED"), 1u);
	EXPECT_EQ(warnings_of({{"seconds", 0.1}}, "FINISHED", true), 1u) << "waits inside";
	// A state that is left by an event doesn't depend on the wait, so there is nothing to warn
	// about.
	EXPECT_EQ(warnings_of({{"seconds", 0.1}}, "go"), 0u);
	EXPECT_EQ(warnings_of({{"seconds", 10}, {"real_time", true}}, "FINISHED"), 0u) << "It isn't for ever.";

	add<Node2D>("Self");
	const NodePath self("/root/Self");
	// Each of these lasts a tenth of a second of game time, which never passes at scale 0. The
	// second text is the name that the warning has to contain.
	const std::tuple<const char *, const char *, Settings> others[] = {
			{"SCMoveToAction", "Move To", {{"node_path", self}, {"to", Vector3(9, 9, 0)}, {"duration", 0.1}}},
			{"SCTweenPropertyAction", "Tween Property",
					{{"node_path", self}, {"property", "rotation"}, {"to", 1}, {"duration", 0.1}}},
			{"SCEaseVariableAction", "Ease Variable", {{"variable_name", "x"}, {"seconds", 0.1}}},
			{"SCTimerAction", "Timer", {{"variable_name", "x"}, {"seconds", 0.1}}}};
	for (const auto &[kind, name, settings] : others) {
		EXPECT_EQ(warnings_of(settings, "FINISHED", false, kind, name), 1u) << name;
	}
	add<VBoxContainer>("Box");
	const Settings asks = {{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Yes", "No")}};
	EXPECT_EQ(warnings_of(asks, "FINISHED", false, "SCShowChoicesAction"), 0u) << "The player takes his time.";
}

TEST_F(TimeAndOptionsTest, BodiesFallOnAfterAHitStop) {
	// Two of each world that touch, and so would be lost first.
	std::vector<RigidBody2D *> flat;
	std::vector<RigidBody3D *> deep;
	// The rectangles are 20 wide and 19 apart, so they overlap by 1. The boxes are 1 wide and 19 /
	// 20 = 0.95 apart, so they overlap by 0.05.
	for (const float x : {0, 19}) {
		flat.push_back(solid<RigidBody2D>("Flat", Vector2(x, 0), rectangle(20, 20)));
		deep.push_back(solid<RigidBody3D>("Deep", Vector3(x / 20, 0, 0), box(Vector3(1, 1, 1))));
	}
	run(0.1);
	Node *stop = slow_down(0);
	run(0.1);
	const Vector3 held = deep[0]->get_position();
	// Pausing and going on during the stop must not set the bodies moving again, so the position
	// is compared after both.
	tree->set_pause(true);
	run(0.1);
	tree->set_pause(false);
	run(0.1);
	EXPECT_EQ(deep[0]->get_position(), held);
	leave(stop);
	run(0.5);
	for (size_t i = 0; i < flat.size(); i++) {
		// Down is positive in 2D and negative in 3D. With Godot's default gravity half a second
		// gives a fall of about 122 pixels or 1.2 metres, well past both limits.
		EXPECT_GT(flat[i]->get_position().y, 50);
		EXPECT_LT(deep[i]->get_position().y, -0.5);
	}
}

TEST_F(ShownTimeAndOptionsTest, TheScreenIsSetAndRead) {
	// The variable starts as null, so it can take the bool. The window size is passed every time,
	// but shows its effect with change 4.
	const auto fullscreen_after = [&](int p_change) {
		return after(SCREEN,
				{{"change", p_change}, {"store_fullscreen_in", "full"}, {"window_size", Vector2(0.5, 900)}},
				{{"full", Variant()}}, "full");
	};
	EXPECT_EQ(fullscreen_after(3), Variant(true));
	EXPECT_TRUE(make(SCREEN)->call("is_fullscreen"));
	EXPECT_EQ(fullscreen_after(3), Variant(false));
	fullscreen_after(1);
	EXPECT_EQ(fullscreen_after(4), Variant(false));
	// Cutting 0.5 to a whole number would give a width of 0, so the size has to be raised to at
	// least 1.
	EXPECT_EQ(DisplayServer::get_singleton()->window_get_size(), Vector2i(1, 900));
	EXPECT_EQ(after(SCREEN, {{"change", 5}, {"v_sync_on", false}, {"store_v_sync_in", "on"}}, {{"on", true}}, "on"),
			Variant(false));

	// The variables keep their types: the Vector3 gets the size with a z of 0, and the text gets
	// it written out. Running every frame lets the action notice the new size set below.
	play(Array::make(make(SIZE, {{"store_window_size_in", "window"}, {"run_mode", EVERY_FRAME}})),
			{{"screen", Vector3(1, 1, 1)}, {"window", ""}});
	root->set_size(Vector2i(640, 480));
	run(0.05);
	EXPECT_EQ(value("screen"), Variant(Vector3(640, 480, 0)));
	EXPECT_EQ(value("window"), Variant("(640, 480)"));
}

TEST_F(TimeAndOptionsTest, TheNextLanguageFollowsTheClosest) {
	TranslationServer *server = TranslationServer::get_singleton();
	for (const char *locale : {"en", "fr", "de"}) {
		Ref<Translation> words;
		words.instantiate();
		words->set_locale(locale);
		server->add_translation(words);
	}
	// fr_CA has no translation of its own and counts as fr, which is followed by de. After de the
	// round starts again at en, and ja, which is close to none of the three, gets en as well.
	const struct { const char *now, *next; } cases[] = {{"fr_CA", "de"}, {"de", "en"}, {"ja", "en"}};
	for (const auto &each : cases) {
		server->set_locale(each.now);
		EXPECT_EQ(after(LANGUAGE, {{"change", 1}, {"store_language_in", "now"}}, {{"now", ""}}, "now"),
				Variant(each.next));
	}
	EXPECT_EQ(after(LANGUAGE, {{"language", "fr"}, {"store_name_in", "now"}}, {{"now", ""}}, "now"), Variant("French"));
	// The server outlives the test, so its translations and locale are cleared away for those that
	// follow.
	server->clear();
	server->set_locale("en");
}

TEST_F(ShownTimeAndOptionsTest, ThePointerGetsAPicture) {
	const Ref<ImageTexture> cross = ImageTexture::create_from_image(Image::create(16, 16, false, Image::FORMAT_RGBA8));
	play(Array::make(make(MOUSE, {{"mode", 2}, {"cursor", 1}, {"picture", cross}})));
	EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_CAPTURED);
	// No mode is given, so the default has to release the mouse that the first action captured.
	play(Array::make(make(MOUSE, {{"cursor", 2}})));
	EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_VISIBLE);
}

TEST_F(ShownTimeAndOptionsTest, TheSystemAnswers) {
	const auto ask = [&](int p_ask, const char *p_text) {
		play(Array::make(make(SYSTEM, {{"ask", p_ask}, {"text", p_text}})), {{"page", "shop"}});
	};
	Opener opener(user_folder);
	const auto opened = [&] { return opener.last(500); };
	ask(OPEN_WEB_PAGE, " example.com/{page} ");
	EXPECT_EQ(opened(), "https://example.com/shop");
	ask(OPEN_WEB_PAGE, "mailto://me");
	EXPECT_EQ(opened(), "mailto://me");
	ask(OPEN_A_FILE, "res://addons");
	EXPECT_TRUE(opened().begins_with("/"));

	ask(COPY_TEXT, "Code: {page}");
	// Pasting reads back what the line before copied, so this checks both, and that {page} was
	// filled in before copying.
	EXPECT_EQ(after(SYSTEM, {{"ask", PASTE_TEXT}, {"store_in", "got"}}, {{"got", ""}}, "got"), Variant("Code: shop"));
	EXPECT_EQ(after(SYSTEM, {{"ask", OS_NAME}, {"store_in", "got"}}, {{"got", ""}}, "got"), Variant("linux"));
	const String date = after(SYSTEM, {{"store_in", "got"}}, {{"got", ""}}, "got");
	EXPECT_EQ(date.length(), 10);
	EXPECT_EQ(make(SYSTEM)->call("folder_path", 4),
			Variant(ProjectSettings::get_singleton()->globalize_path("user://").trim_suffix("/")));
}
