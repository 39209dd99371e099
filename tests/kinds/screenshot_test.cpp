// Pictures of the game: their files, and the interface that is gone from them and back afterwards.
#include "kind_stage.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/parallax_background.hpp>
#include <godot_cpp/classes/rendering_server.hpp>

#include "sc_machine.h"

using namespace stage;

class ShownScreenshotTest : public KindStage {
protected:
	static constexpr const char *SHOT = "SCTakeScreenshotAction";

	void SetUp() override {
		KindStage::SetUp();
		root->set_size(Vector2i(64, 36));
	}

	static PackedStringArray files() { return DirAccess::get_files_at("user://screenshots"); }
	static void expect_picture(const String &p_path) {
		// Looks at the first eight bytes only, so it tells the kind of file and not what the
		// picture shows. A file that can't be read gives no bytes and fails too.
		EXPECT_EQ(FileAccess::get_file_as_bytes(p_path).slice(0, 8).hex_encode(), "89504e470d0a1a0a")
				<< p_path.utf8().get_data();
	}
	// Returns before there is a picture; a frame has to run first.
	void shoot(const Settings &p_settings, const Settings &p_variables = {}) {
		play(Array::make(make(SHOT, p_settings)), p_variables);
	}
	/// Does it in the next frame that is drawn, before the picture is taken.
	static void while_drawn(const std::function<void()> &p_work) {
		// Connected for one frame only, because the work usually refers to locals of the test,
		// which are gone later.
		RenderingServer::get_singleton()->connect("frame_post_draw", doing(p_work), Object::CONNECT_ONE_SHOT);
	}
	// A failure has to do three things: send its event, let the state finish and warn exactly
	// once. A shot that waited on would keep the machine in Trying.
	void expect_failure(const char *p_warning) {
		play_states(Array::make(state("Trying", Array::make(make(SHOT, {{"failed_event", "no picture"}})),
										Array::make(transition("FINISHED", "Done"))),
				state("Done", Array())));
		run(0.05);
		EXPECT_EQ(heard(), Words{"no picture"});
		EXPECT_EQ(machine->get("current_state").stringify(), "Done");
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_TRUE(warnings[0].starts_with(p_warning)) << warnings[0];
	}
	CanvasLayer *layer(const char *p_name, int p_layer) {
		CanvasLayer *made = add<CanvasLayer>(p_name);
		made->set_layer(p_layer);
		return made;
	}
};

TEST_F(ShownScreenshotTest, ItsLine) {
	expect_summaries({
			{SHOT, {}, "Save the screen as screenshot.png"},
			{SHOT, {{"file_name", ""}, {"hide_ui", true}}, "Save the screen as screenshot.png without the UI"},
			{SHOT, {{"file_name", "slot {slot}"}}, "Save the screen as slot {slot}.png"},
	});
}

TEST_F(ShownScreenshotTest, PicturesOfOneSecondAreAllKept) {
	// One action serves three states in a row, so it must not carry anything over from one shot to
	// the next.
	const Ref<Resource> shot = make(SHOT, {{"store_path_in", "path"}});
	play_states(Array::make(state("First", Array::make(shot), Array::make(transition("FINISHED", "Second"))),
						state("Second", Array::make(shot), Array::make(transition("FINISHED", "Third"))),
						state("Third", Array::make(shot), Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{{"path", ""}});
	EXPECT_EQ(machine->get("current_state").stringify(), "First") << "until a frame is drawn";
	run(0.2);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	// All three may fall in the same second and so get the same date and time. Three files show
	// that none has replaced another.
	EXPECT_EQ(files().size(), 3);
	for (const String &file : files()) {
		EXPECT_TRUE(file.begins_with("screenshot 20") && !file.contains(":")) << file.utf8().get_data();
		expect_picture("user://screenshots/" + file);
	}
	// Each shot writes the variable anew, so this is the path of the last one.
	EXPECT_TRUE(String(value("path")).begins_with("user://screenshots/screenshot 20"));
}

TEST_F(ShownScreenshotTest, APictureWithoutADateReplacesTheOneBefore) {
	// Spaces at the ends go, and a blank name becomes "screenshot". Colons and slashes turn into
	// underscores after {slot} is filled in or before, so "a/../{slot}" with 3 gives a_.._3.png
	// and can't leave the folder.
	const std::pair<const char *, const char *> names[] = {{"  shot:1 ", "shot_1.png"}, {"   ", "screenshot.png"},
			{"", "screenshot.png"}, {"slot {slot}", "slot 3.png"}, {"a/../{slot}", "a_.._3.png"}};
	for (const auto &[name, file] : names) {
		shoot({{"file_name", name}, {"add_date_and_time", false}, {"store_path_in", "path"}}, {{"slot", 3}});
		run(0.05);
		EXPECT_EQ(String(value("path")), String("user://screenshots/") + file);
		expect_picture(value("path"));
	}
	// Five names but four files, because both blank ones are saved as screenshot.png.
	EXPECT_EQ(files().size(), 4);
}

// This is the Compatibility renderer, which shows the same colours either way.
TEST_F(ShownScreenshotTest, AGreyStaysThatGreyWithHdr) {
	ColorRect *grey = add<ColorRect>("Grey");
	grey->set_size(Vector2(64, 36));
	grey->set_color(Color(0.2f, 0.2f, 0.2f));
	for (const bool hdr : {false, true}) {
		root->set_use_hdr_2d(hdr);
		shoot({{"store_path_in", "path"}}, {{"path", ""}});
		run(0.05);
		// 0.2 is 51 of 255 and one step is about 0.004, so the picture may be off by a single
		// step.
		EXPECT_NEAR(Image::load_from_file(value("path"))->get_pixel(9, 9).r, 0.2, 0.005) << hdr;
	}
	root->set_use_hdr_2d(false);
}

TEST_F(ShownScreenshotTest, TheInterfaceIsGoneFromThePictureAndBackAfterwards) {
	// Hud has to go. Closed is hidden beforehand and has to stay so, and Sky lies behind the world
	// at -1 and belongs to the picture.
	CanvasLayer *hud = layer("Hud", 1), *closed = layer("Closed", 2), *sky = layer("Sky", -1);
	// A fade is part of what the game shows, so this layer stays in the picture although it lies
	// above everything else here.
	CanvasLayer *fade = layer("TallowMereScreenFade", 128);
	closed->hide();
	ParallaxBackground *hills = add<ParallaxBackground>("Hills");
	// In front by its number, and still scenery, because it is a ParallaxBackground.
	hills->set_layer(5);
	Button *start = add<Button>("Start", hud);
	Label *sign = add<Label>("Sign", add<Node2D>("Level"));
	Label *cloud = add<Label>("Cloud", sky), *tree_top = add<Label>("TreeTop", hills);
	Label *hint = add<Label>("Hint");
	hint->hide();
	// A control loses the focus when it is hidden, so the shot has to give it back.
	start->grab_focus();

	int drawn = 0;
	while_drawn([&] {
		drawn++;
		EXPECT_FALSE(hud->is_visible());
		EXPECT_FALSE(sign->is_visible());
		for (const CanvasItem *shown : {cloud, tree_top}) {
			EXPECT_TRUE(shown->is_visible_in_tree()) << String(shown->get_name()).utf8().get_data();
		}
		EXPECT_TRUE(fade->is_visible());
	});
	shoot({{"hide_ui", true}});
	run(0.05);
	// Without this count the checks inside would be skipped unnoticed if no frame had been drawn.
	EXPECT_EQ(drawn, 1);
	EXPECT_TRUE(hud->is_visible());
	EXPECT_TRUE(sign->is_visible());
	EXPECT_FALSE(closed->is_visible());
	EXPECT_FALSE(hint->is_visible());
	EXPECT_TRUE(start->has_focus());
	EXPECT_EQ(files().size(), 1);
}

TEST_F(ShownScreenshotTest, AMenuThatIsClosedMeanwhileStaysClosed) {
	Button *menu = add<Button>("Menu", layer("Hud", 1));
	const Ref<Resource> shot = make(SHOT, {{"hide_ui", true}}),
						closes = make("SCSetVisibleAction", {{"node_path", menu->get_path()}, {"what", 1}});
	// Both orders are tried within one state. Showing the interface again must not undo the
	// hiding, whether that came before the shot or while it waited for its frame.
	for (const bool shot_first : {true, false}) {
		menu->show();
		play(shot_first ? Array::make(shot, closes) : Array::make(closes, shot));
		run(0.1);
		EXPECT_FALSE(menu->is_visible()) << shot_first;
	}
}

TEST_F(ShownScreenshotTest, TheFocusStaysWhereThePlayerHasMovedIt) {
	Button *start = add<Button>("Start", layer("Hud", 1));
	// On a layer behind the world, so it stays visible during the shot and can take the focus.
	Button *in_world = add<Button>("InWorld", layer("Sky", -1));
	start->grab_focus();
	shoot({{"hide_ui", true}});
	in_world->grab_focus();
	run(0.05);
	EXPECT_TRUE(in_world->has_focus());

	start->grab_focus();
	shoot({{"hide_ui", true}});
	// Start had the focus but can no longer take it, so nobody has it afterwards.
	start->set_focus_mode(Control::FOCUS_NONE);
	run(0.05);
	EXPECT_EQ(root->gui_get_focus_owner(), nullptr);
	start->set_focus_mode(Control::FOCUS_ALL);
	start->grab_focus();
	shoot({});
	start->release_focus();
	run(0.05);
	EXPECT_EQ(root->gui_get_focus_owner(), nullptr) << "nothing was hidden";
}

// A menu may tidy up when it is hidden, and leave the state.
TEST_F(ShownScreenshotTest, WhatIsHiddenMayFreeItsNeighboursAndTheMachine) {
	Label *first = add<Label>("First");
	add<Label>("Second");
	Label *last = add<Label>("Last");
	// The signal comes for showing as well as hiding, so the handler asks which it was.
	first->connect("visibility_changed", doing([&] {
		if (!first->is_visible()) {
			// Freed at once, while the hiding is still going on, so a list of what to hide may
			// hold a node that no longer exists.
			memdelete(root->get_node_or_null(NodePath("Second")));
			machine->queue_free();
		}
	}));
	last->connect("visibility_changed", doing([&] {
		if (!last->is_visible()) {
			// First has been hidden and is gone by the time the interface is shown again, so that
			// step has to pass over it.
			first->queue_free();
		}
	}));
	while_drawn([&] { EXPECT_FALSE(last->is_visible()); });
	shoot({{"hide_ui", true}});
	run(0.05);
	// The machine is gone too, and still the rest comes back and the picture is saved.
	EXPECT_TRUE(last->is_visible());
	EXPECT_EQ(files().size(), 1);
}

TEST_F(ShownScreenshotTest, AStateThatEndsFirstStillGetsItsPicture) {
	play_states(Array::make(state("Posing", Array::make(make(SHOT, {{"store_path_in", "path"}, {"hide_ui", true}})),
									Array::make(transition("go", "Done"))),
						state("Done", Array())),
			{{"path", ""}});
	Label *hint = add<Label>("Hint");
	// Leaves the state before a frame has been drawn. The picture, the stored path and the return
	// of the interface must not depend on the state still running.
	machine->call("send_event", "go");
	run(0.05);
	expect_picture(value("path"));
	EXPECT_TRUE(hint->is_visible());
}

TEST_F(ShownScreenshotTest, AFailureIsToldAndEndsTheAction) {
	// A file lies where the folder should.
	FileAccess::open("user://screenshots", FileAccess::WRITE)->store_string("in the way");
	expect_failure("Take Screenshot on Machine: the picture could not be saved into user://screenshots.");
	take_errors();
}

// Adds nothing but a second suite name, by which a filter can pick this test for a run that has no
// screen.
class ScreenshotTest : public ShownScreenshotTest {};

TEST_F(ScreenshotTest, WithoutAScreenThereIsNone) {
	expect_failure("Take Screenshot on Machine: the game is running with no screen");
}

TEST_F(ShownScreenshotTest, ScriptsTakeTheSameSteps) {
	Label *hint = add<Label>("Hint");
	CanvasLayer *hud = layer("Hud", 1);
	const auto ask = [](const char *p_method, const auto &...p_arguments) {
		return ClassDB::class_call_static(SHOT, p_method, p_arguments...);
	};
	// Both arrays are filled by the call and handed back to show_again, which shows just what they
	// hold. What was hidden before is not among it.
	TypedArray<CanvasItem> items;
	TypedArray<CanvasLayer> layers;
	ask("hide_the_ui", root, items, layers);
	EXPECT_EQ(items, Array::make(hint));
	EXPECT_EQ(layers, Array::make(hud));
	EXPECT_FALSE(hint->is_visible() || hud->is_visible());
	ask("show_again", items, layers);
	EXPECT_TRUE(hint->is_visible() && hud->is_visible());
	// With no picture there is nothing to save, and the empty path tells so.
	EXPECT_EQ(String(ask("save_picture", Variant(), "nothing", false)), "");
	const Ref<Image> picture = Image::create_empty(2, 2, false, Image::FORMAT_RGB8);
	EXPECT_EQ(String(ask("save_picture", picture, "two", false)), "user://screenshots/two.png");
}
