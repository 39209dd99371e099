// Games in which the project's own scripts do their part: they kill the hero, pause the game, and put scenes into the tree themselves.
#include "bodies_stage.h"
#include "saves_stage.h"
#include "sc_machine.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/audio_bus_layout.hpp>
#include <godot_cpp/classes/audio_effect_low_pass_filter.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/check_box.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_source.hpp>

using namespace stage;

namespace {

// Plays small games built in code, with GDScript compiled on the spot, and checks what a scene
// holds once it is loaded or entered again. A typical test builds a tree below "Level", calls
// enter(), changes nodes as play would, saves, and hands its checks to expect_loaded(), or goes to
// CAVE and back to LEVEL. The scripts' _ready runs anew on the way back, so the expected values
// tell what _ready may decide again from what play has changed. Autoloads outlive a change of
// scene, so a test that adds one frees it itself.
class ScriptsOfTheirOwnTest : public SavingScenesTest {
protected:
	// Both paths are empty until a test fills them with file(): MENU in PutALevelBesideTheirMenu
	// and BULLET in PutBulletsBesideTheLevel. Loading one before that finds no scene.
	static constexpr const char *MENU = "res://menu.tscn", *BULLET = "res://bullet.tscn";

	// Makes a new action for the list of a state, so that a machine inside the scene starts the
	// save. Tests that save from outside use save() or act() instead.
	static Ref<Resource> saves() { return make(SAVING, doing(SAVE_THE_SCENE)); }
	// Not static, because the scene comes from the fixture's member files. The tests that use this
	// look for a child named "Wolf", so files[0] has to stay the scene whose root has that name.
	Ref<Resource> makes_a_wolf() const { return make("SCInstantiateAction", {{"scene", files[0]}}); }
	// The path must have been written with file() before, since the loaded scene is used without a
	// check. The new node has no parent yet: the caller adds it to a tree or frees it.
	static Node *instance_of(const char *p_path) {
		return Ref<PackedScene>(ResourceLoader::get_singleton()->load(p_path))->instantiate();
	}
	/// A level whose hero has a script below him.
	Node *level_with(const char *p_script) {
		// p_script is just the extends line. The signal and the variable are appended to it, which
		// is why a caller can pass a plain type as well as the path of another script, and each
		// heart still has both "stopped" and "is_dead".
		Node *top = put("Level");
		Node *heart = put("Heart", put("Hero", top, Vector2(1, 1), hero_design));
		heart->set_script(compiled(std::string(p_script) + "\nsignal stopped\nvar is_dead := false"));
		// CONNECT_PERSIST makes the connection part of the packed scene. Without it the level's
		// file would hold no link from the heart to the lamp, and "stopped" would hide nothing
		// once the scene is made from that file.
		heart->connect("stopped", Callable(put("Lamp", top), "hide"), Object::CONNECT_PERSIST);
		return top;
	}
	/// Whose script can send them: they are in a file.
	Node *level_for_wasps() {
		Node *wasp = put("Wasp");
		wasp->set_script(compiled("extends Node2D\n"));
		file("res://wasp.tscn", wasp);
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		return top;
	}
	/// As a button does that also works in a pause.
	void load_below(Node *p_menu) {
		// The machine's one state loads the scene as it begins, so adding the machine is what
		// starts the load. PROCESS_MODE_ALWAYS lets it work while the tree is paused, which is how
		// the callers use it. Below the scene it belongs to that scene; below the root it doesn't,
		// and then the caller has to free it.
		new_machine(
				{{"template", design(Array::make(state("Loading", Array::make(make(SAVING, doing(LOAD_THE_SCENE))))))},
						{"process_mode", Node::PROCESS_MODE_ALWAYS}});
		p_menu->add_child(machine);
		run(0.1);
	}
};
using ShownScriptsOfTheirOwnTest = ScriptsOfTheirOwnTest;

} // namespace

// After the save the hero moves from (1, 1) to (9, 9) and the heart is marked dead, so a load has
// to undo both. The third case also frees the heart, which was the only node with a script:
// nothing in the running tree then shows that the level has scripts, and the heart has to be made
// anew.
TEST_F(ScriptsOfTheirOwnTest, KeepNothingOfTheGameThatIsLost) {
	const struct {
		const char *how, *script;
		bool is_gone;
	} cases[] = {
			{"he lies there", "extends Node2D", false},
			{"a hurt box with more to it", "extends 'res://addons/tallowmere/runtime/hurt_box.gd'", false},
			{"the only one with a script is gone", "extends Node2D", true},
	};
	for (const auto &[how, script, is_gone] : cases) {
		SCOPED_TRACE(how);
		enter(level_with(script));
		save();
		in_scene("Hero")->set("position", Vector2(9, 9));
		in_scene("Hero/Heart")->set("is_dead", true);
		if (is_gone) {
			memdelete(in_scene("Hero/Heart"));
		}
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.1);
		EXPECT_EQ(place_of("Hero"), Vector2(1, 1));
		ASSERT_TRUE(in_scene("Hero/Heart"));
		EXPECT_EQ(in_scene("Hero/Heart")->get("is_dead"), Variant(false));
		// Emitting by hand tests the connection and not just the node: a heart that came back
		// without its link to Lamp would pass the checks above and leave the lamp visible.
		in_scene("Hero/Heart")->emit_signal("stopped");
		EXPECT_EQ(in_scene("Lamp")->get("visible"), Variant(false)) << "it hears of him again";
	}
}

TEST_F(ScriptsOfTheirOwnTest, AreLookedForOnlyInTheFileOfASceneThatHasOne) {
	Node *top = put("Level");
	enter(top);
	// With its path cleared, the running scene looks like one that was built in code and has no
	// file in which scripts could be looked for. The save must be written all the same, hence the
	// check that it isn't empty.
	scene()->set_scene_file_path("");
	memdelete(act(SAVING, doing(SAVE)));
	EXPECT_FALSE(saved().is_empty());
}

// They keep each option that they hear of. A loaded game would bring back those from when it was saved.
TEST_F(ScriptsOfTheirOwnTest, ShowWhatThePlayerHasNow) {
	Node *options = autoload(
			"Options", compiled("extends Node\nvar loud := 50.0\nvar hard := false\nvar keys := 0\nvar gold := 1"));
	// Before a 3D world, nobody needs a layer.
	for (const char *kind : {"CanvasLayer", "Node3D"}) {
		// The round before leaves gold at 7. Without this reset the label would show 7 from the
		// start, and the check for "7" after loading couldn't tell a new text from the saved one.
		options->set("gold", 1);
		Node *top = put("Level"), *screen = below(top, kind, "Screen");
		// Each control takes its value from Options before its signal is connected, so _ready
		// itself writes nothing back. Later changes do write back: if a load put the saved 50.0
		// into Loud after that, the player's newer choice in Options would be overwritten.
		screen->set_script(compiled("extends " + std::string(kind) + R"(
@onready var options = $/root/Options
func _ready():
	$Loud.value = options.loud
	$Loud.value_changed.connect(func(loud): Engine.get_main_loop().root.get_node("Options").loud = loud)
	$Hard.button_pressed = options.hard
	$Hard.toggled.connect(func(hard): options.hard = hard)
	for keys in ["Arrows", "Letters"]: $Keys.add_item(keys)
	$Keys.select(options.keys)
	$Keys.item_selected.connect(func(keys): options.keys = keys)
	$Gold.text = str(options.gold)
)"));
		// The controls are added after the script is set, which works because _ready runs when the
		// level enters the tree. By then $Loud, $Hard, $Keys and $Gold have to exist under exactly
		// these names.
		for (const auto &[name, control] :
				std::initializer_list<std::pair<const char *, Control *>>{{"Loud", memnew(HSlider)},
						{"Hard", memnew(CheckBox)}, {"Keys", memnew(OptionButton)}, {"Gold", memnew(Label)}}) {
			control->set_name(name);
			screen->add_child(control);
		}
		enter(top);
		save();
		// These values are set after the save, straight in the autoload. In the first round the
		// save therefore knows 50.0, false, 0 and 1 while the player has 0.0, true, 1 and 7, and
		// the load must not bring the older ones back.
		for (const auto &[name, value] : std::initializer_list<std::pair<const char *, Variant>>{
					 {"loud", 0.0}, {"hard", true}, {"keys", 1}, {"gold", 7}}) {
			options->set(name, value);
		}
		const auto expect = [&](const char *how) {
			// Joining the three texts compares type and value at once: a float 0.0, a bool true
			// and an int 1 give "0.0true1". It is checked before the controls, since a control
			// that was set to its saved value would have changed the option as well.
			EXPECT_EQ(as_text(options->get("loud")) + as_text(options->get("hard")) + as_text(options->get("keys")),
					"0.0true1")
					<< how;
			EXPECT_EQ(in_scene("Screen/Loud")->get("value"), Variant(0.0)) << how;
			EXPECT_EQ(in_scene("Screen/Hard")->get("button_pressed"), Variant(true)) << how;
			EXPECT_EQ(in_scene("Screen/Keys")->get("selected"), Variant(1)) << how;
			EXPECT_EQ(in_scene("Screen/Gold")->get("text"), Variant("7")) << how;
		};
		expect_loaded(expect);
	}
	memdelete(options);
}

// What was said since _ready is nothing that they will say again, and there they still speak of the first room.
TEST_F(ScriptsOfTheirOwnTest, SpeakTheLanguageThatThePlayerHasPickedSince) {
	file("res://room1.tscn", put("Room1"));
	file("res://room2.tscn", put("Room2"));
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	for (const char *name : {"Lives", "Message", "Fuses", "Room"}) {
		// "0 of 3" is the text in the scene's file. Of these four labels, Fuses is the one that
		// _ready doesn't touch, so it keeps this text until play() changes it.
		below(screen, "Label", name, {{"text", "0 of 3"}});
	}
	for (const char *name : {"Sign", "Price"}) {
		below(top, "Label", name);
	}
	// is_spanish is worked out as the script's variables are made, so a level that is made again
	// speaks the language of that moment. play() then changes texts in several ways: Fuses also
	// has its number in metadata, Room goes with the instance of room 2, and Lives has its number
	// nowhere but in the text.
	top->set_script(compiled(R"(extends Node2D
var before := TranslationServer.get_locale()
var is_spanish := before == "es"
var room: Node
func enter(number):
	if room: room.free()
	room = load("res://room%d.tscn" % number).instantiate()
	add_child(room)
	$Screen/Room.text = ("Sala %d" if is_spanish else "Room %d") % number
func _ready():
	enter(1)
	$Screen/Lives.text = "Vidas: 3" if is_spanish else "Lives: 3"
	$Screen/Message.text = "Hola" if is_spanish else "Hello"
	$Sign.text = "Cuidado" if is_spanish else "Beware"
	$Price.text = "Cuesta 5" if is_spanish else "Costs 5"
func play():
	enter(2)
	$Screen/Lives.text = "Lives: 1"
	$Screen/Message.text = "A key!"
	$Screen/Fuses.text = "3 of 3"
	set_meta("fuses", 3)
	$Price.text = "Costs 7"
func speak(language): TranslationServer.set_locale(language)
func shown(): return ($Screen.get_children() + [$Sign, $Price]).map(func(each): return each.text)
)"));
	enter(top);
	const Variant before = scene()->get("before");
	scene()->call("play");
	save();
	scene()->call("speak", "es");
	expect_loaded([&](const char *how) {
		// Sign wasn't changed by play(), so _ready's Spanish text stands. Lives was "Lives: 1",
		// but its count is kept nowhere, so _ready's "Vidas: 3" wins. Message keeps what was said
		// in play, Fuses keeps "3 of 3" with its metadata, Room stays with room 2, and Price,
		// which isn't on the Screen, keeps "Costs 7".
		EXPECT_EQ(scene()->call("shown"),
				Variant(Array::make("Vidas: 3", "A key!", "3 of 3", "Room 2", "Cuidado", "Costs 7")))
				<< how;
	});
	// The locale belongs to the engine and not to the scene. Left at "es", it would make the tests
	// that follow begin in Spanish.
	scene()->call("speak", before);
}

TEST_F(ScriptsOfTheirOwnTest, BeginTheLevelAgainAsTheyHearOfATickBox) {
	Node *top = put("Level");
	CheckBox *box = memnew(CheckBox);
	box->set_name("Hard");
	// The box reloads the whole scene whenever it is toggled after it is ready. A load that ticks
	// it the ordinary way would thus start a second change of scene in the middle of its own work.
	box->set_script(
			compiled("extends CheckBox\nfunc _toggled(_on): if is_node_ready(): get_tree().reload_current_scene()"));
	top->add_child(box);
	enter(top);
	// set_pressed_no_signal ticks the box without calling _toggled, so the test doesn't set off
	// the reload itself. The save then holds a ticked box, while the file has one that isn't.
	in_scene("Hard")->call("set_pressed_no_signal", true);
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	// Waits longer than most tests do, so that a reload that was set off by the box has time to
	// end. What counts is that a complete level with its box is there afterwards.
	run(0.3);
	EXPECT_TRUE(in_scene("Hard"));
}

// As that of the engine's manual does, which frees it for the next one.
TEST_F(ScriptsOfTheirOwnTest, KeepTheRunningSceneInAnAutoload) {
	// The script just declares the variable and assigns it nowhere. So whenever it names the new
	// scene further down, that wasn't the script's own doing.
	Node *changer = autoload("Changer", compiled("extends Node\nvar current_scene"));
	enter(level_with("extends Node2D"));
	changer->set("current_scene", scene());
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	// Loading puts another node in the place of the old scene. A reference that still pointed to
	// the old one would be to a freed object, and a changer that frees its current_scene would
	// then free the wrong thing.
	EXPECT_EQ(changer->get("current_scene"), Variant(scene()));
	change(TITLE);
	EXPECT_EQ(changer->get("current_scene"), Variant(scene()));
	memdelete(changer);
}

// Who was beaten is asked for by name all the same, but doesn't count.
TEST_F(ScriptsOfTheirOwnTest, ListenToEachEnemyByName) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Slime", "Bat"}) {
		// The second argument makes the group persistent, so it is stored in the level's file.
		// Without it the enemies of a level made from the file would be in no group, and "left"
		// would come out too small.
		put(name, top)->add_to_group("enemies", true);
	}
	// _ready names $Slime directly, so a level without him would stop there with an error and
	// never reach the count. He has to be found by name and yet be missing from both the group and
	// the number of children.
	top->set_script(compiled(R"(extends Node2D
var heard := 0
var left := 0
func _ready():
	for enemy in [$Slime, $Bat]: enemy.renamed.connect(func(): heard += 1)
	left = get_tree().get_nodes_in_group("enemies").size() + get_child_count()
func drop(): add_child(load("res://coin.tscn").instantiate())
)"));
	// A 3D node in a 2D level, added in play. It came after _ready, so it mustn't be in the count
	// that _ready makes as the level begins again.
	Node *coin = memnew(Node3D);
	coin->set_name("Coin");
	file("res://coin.tscn", coin);
	enter(top);
	memdelete(in_scene("Slime"));
	scene()->call("drop");
	save();
	const auto expect = [&](const char *how) {
		EXPECT_FALSE(in_scene("Slime")) << how;
		// Traced: at first there are two enemies and three children, which gives 5. With Slime
		// beaten, the group holds Bat alone and the children are Hero and Bat, so 1 + 2 = 3. The
		// coin would make it 4.
		EXPECT_EQ(scene()->get("left"), Variant(3)) << how;
		in_scene("Bat")->emit_signal("renamed");
		// A script that begins anew has heard nothing, so one emission must give 1. A 2 would mean
		// that _ready's connection to the bat was made twice, a 0 that it was lost.
		EXPECT_EQ(scene()->get("heard"), Variant(1)) << how;
	};
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	expect("loaded");
	change(CAVE);
	change(LEVEL);
	expect("after a visit");
}

// Patrols go to and fro around it.
TEST_F(ScriptsOfTheirOwnTest, NoteWhereTheirNodeBeganAlsoAsItIsMadeAgain) {
	Node *walker = put("Walker");
	// @onready reads the parent's position at the moment the legs become ready. If the walker were
	// added first and moved afterwards, home would hold the wrong place for good.
	put("Legs", walker)->set_script(compiled("extends Node2D\n@onready var home: Vector2 = get_parent().position"));
	const Ref<PackedScene> walkers = file("res://walker.tscn", walker);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	enter(top);
	memdelete(act("SCInstantiateAction", {{"scene", walkers}, {"offset", Vector3(20, 0, 0)}}));
	Node *by_script = walkers->instantiate();
	by_script->set_name("ByScript");
	// The position is set before add_child, so the legs note (30, 0) as their home. The walker
	// above gets his (20, 0) from the action's offset.
	by_script->set("position", Vector2(30, 0));
	scene()->add_child(by_script);
	const std::initializer_list<std::pair<const char *, Vector2>> homes = {{"Walker", {20, 0}}, {"ByScript", {30, 0}}};
	for (const auto &[name, home] : homes) {
		// Both walk 5 down from home before the save. Now where they began and where they are
		// differ, (20, 0) against (20, 5), and a node that was made again right at its last place
		// would note the wrong home.
		in_scene(name)->set("position", home + Vector2(0, 5));
	}
	save();
	const auto expect = [&](const char *how) {
		for (const auto &[name, home] : homes) {
			SCOPED_TRACE(std::string(how) + ": " + name);
			ASSERT_TRUE(in_scene(name));
			EXPECT_EQ(in_scene(name)->get_node<Node>("Legs")->get("home"), Variant(home));
			EXPECT_EQ(place_of(name), home + Vector2(0, 5));
		}
	};
	change(CAVE);
	change(LEVEL);
	expect("after a visit");
	expect_loaded(expect);
	// Players may have changed it.
	const char *const path = "user://tallowmere/save.scene.json",
					  *came_at = R"({"args":[1.0,0.0,0.0,1.0,20.0,0.0],"type":"Transform2D"})";
	const String whole = saved(path);
	// Makes sure that the text to be replaced is there. Otherwise replace() would change nothing,
	// and the check at the end would pass with an unharmed file.
	ASSERT_TRUE(whole.contains(came_at));
	// Puts a string where a transform is expected, which spoils the note of where Walker began.
	// His position at the time of the save is another entry, so he still has to stand at (20, 5).
	write(whole.replace(came_at, "\"s:here\""), path);
	load_the_next_day(LEVEL);
	run(0.1);
	EXPECT_EQ(place_of("Walker"), Vector2(20, 5));
}

TEST_F(ScriptsOfTheirOwnTest, ConnectARoomOnlyAfterItHasSavedTheGame) {
	// The room's machine saves in its very first state, so adding the room to the level is what
	// starts the save.
	Node *room = put("Room", nullptr, Vector2(), design(Array::make(state("Saving", Array::make(saves())))));
	room->set_script(compiled("extends Node2D\nsignal left"));
	file("res://room.tscn", room);
	Node *top = put("Level");
	// go_on() connects "left" on the line after add_child, and the room's machine may have asked
	// for the save before that line runs. The loaded game must have the connection nevertheless,
	// or leaving the room would go unnoticed.
	top->set_script(compiled("extends Node2D\nvar has_left := false\nfunc leave(): has_left = true\n"
							 "func go_on():\n\tvar room = load('res://room.tscn').instantiate()\n"
							 "\tadd_child(room)\n\troom.left.connect(leave)"));
	enter(top);
	scene()->call("go_on");
	run(0.1);
	load_the_next_day(LEVEL);
	run(0.1);
	ASSERT_TRUE(in_scene("Room"));
	in_scene("Room")->emit_signal("left");
	// has_left starts as false in the newly made level, so it can be true only if the signal from
	// the loaded room has reached leave().
	EXPECT_EQ(scene()->get("has_left"), Variant(true));
}

// The menu of a level is shut in the loaded game, and nobody could end its pause. One for all levels is still there.
TEST_F(ScriptsOfTheirOwnTest, PauseALoadedGameOnlyWhereTheirMenuIsStillThere) {
	for (const bool is_for_all_levels : {false, true}) {
		enter(level_with("extends Node2D"));
		save();
		tree->set_pause(true);
		// The cast gives both branches the type Node *, since root and scene() have different
		// types. Below the scene the machine stands for a menu that is lost with the level, below
		// the root for one that stays.
		load_below(is_for_all_levels ? (Node *)root : scene());
		EXPECT_EQ(tree->is_paused(), is_for_all_levels);
		// The pause belongs to the tree and would hold up the next round, in which it is expected
		// to last.
		tree->set_pause(false);
		if (is_for_all_levels) {
			memdelete(machine);
		}
	}
}

// The loaded level begins with its menu shut, and only that would capture the pointer again and let the music be clear.
TEST_F(ShownScriptsOfTheirOwnTest, SaveAndLoadInAMenuThatFreesThePointerAndMufflesTheMusic) {
	AudioServer *mixer = AudioServer::get_singleton();
	// The count before the effect is added is also the index that it gets: with no effects on the
	// bus, the new one is number 0. The script, the checks and the removal at the end all use this
	// index.
	const int filter = mixer->get_bus_effect_count(0);
	mixer->add_bus_effect(0, memnew(AudioEffectLowPassFilter));
	mixer->set_bus_effect_enabled(0, filter, false);
	// The layout is taken while the filter is switched off, and put under the path of the
	// project's default layout. Whoever loads that path now gets a bus on which the filter exists
	// and is off. The local Ref has to live until the end of the test, because the engine's cache
	// doesn't keep a resource alive.
	const Ref<AudioBusLayout> layout = mixer->generate_bus_layout();
	layout->take_over_path(ProjectSettings::get_singleton()->get_setting("audio/buses/default_bus_layout"));
	Node *top = put("Level"), *menu = memnew(CanvasLayer);
	menu->set_name("Menu");
	// _ready hides the menu and captures the pointer, and open() does the opposite and adds pause
	// and filter. There is no close() that would undo them, so after loading all three have to be
	// right without any help from the script.
	menu->set_script(compiled(vformat(R"(extends CanvasLayer
func _ready():
	hide()
	Input.mouse_mode = Input.MOUSE_MODE_CAPTURED
func open():
	show()
	get_tree().paused = true
	AudioServer.set_bus_effect_enabled(0, %d, true)
	Input.mouse_mode = Input.MOUSE_MODE_VISIBLE
)",
			filter)
									  .utf8()
									  .get_data()));
	top->add_child(menu);
	enter(top);
	const auto expect = [&](const char *how) {
		EXPECT_FALSE(tree->is_paused()) << how;
		EXPECT_FALSE(mixer->is_bus_effect_enabled(0, filter)) << how;
		EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_CAPTURED) << how;
	};
	// The save is made in the middle of the open menu: paused, filter on, pointer free. None of
	// that may come back with the loaded game.
	in_scene("Menu")->call("open");
	save();
	load_below(scene());
	expect("loaded");
	// Pause and filter are put back by hand before the second load, since it runs in the same
	// process and those two belong to the engine and not to the scene.
	tree->set_pause(false);
	mixer->set_bus_effect_enabled(0, filter, false);
	load_the_next_day(LEVEL);
	run(0.1);
	expect("loaded the next day");
	// Bus, effect and pointer outlive the scene. A filter left behind would shift the index that a
	// later test gets from the count.
	mixer->remove_bus_effect(0, filter);
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
}

// All that is on the screen runs on in the pause, and isn't part of the menu.
TEST_F(ScriptsOfTheirOwnTest, KeepTheBagOnTheScreenAsTheGameIsSavedInTheirPauseMenu) {
	Node *slot = memnew(Label);
	slot->set_name("Slot");
	file("res://slot.tscn", slot);
	for (const bool is_in_menu : {false, true}) {
		// Both rounds have the same display, once beside the menu and once inside it. The whole
		// layer runs on in a pause, so its process mode can't tell the menu from the rest of the
		// screen.
		Node *top = put("Level"),
			 *layer = below(top, "CanvasLayer", "Screen", {{"process_mode", Node::PROCESS_MODE_ALWAYS}});
		Node *menu = below(layer, "Control", "Menu");
		Node *hud = below(is_in_menu ? menu : layer, "Control", "Hud");
		below(menu, "Button", "Save");
		below(hud, "HBoxContainer", "Items");
		below(hud, "Label", "Heart");
		below(hud, "Label", "Quest");
		below(hud, "Label", "Score", {{"text", "Score: 0"}});
		below(hud, "Button", "Fire", {{"disabled", true}});
		below(hud, "OptionButton", "Weapon");
		// The script knows the menu and the weapon and nothing else. Score, Quest, Heart and Fire
		// are changed from outside below, so no line of _ready could bring their state back.
		layer->set_script(compiled(R"(extends CanvasLayer
func _ready():
	$Menu.hide()
	var weapon = find_child("Weapon")
	for each in ["Sword", "Staff"]: weapon.add_item(each)
	weapon.item_selected.connect(pick)
func pick(_which): pass
func open():
	$Menu.show()
	get_tree().paused = true
)"));
		enter(top);
		const std::string screen = is_in_menu ? "Screen/Menu/Hud/" : "Screen/Hud/";
		// Looks the node up afresh with each call. That matters after a load, when a pointer to a
		// node of the old level would no longer be valid.
		const auto shown = [&](const char *name) { return in_scene((screen + name).c_str()); };
		shown("Items")->add_child(instance_of("res://slot.tscn"));
		shown("Heart")->call("hide");
		shown("Quest")->set("text", "Go home");
		shown("Score")->set("text", "Score: 7");
		shown("Fire")->set("disabled", false);
		shown("Weapon")->set("selected", 1);
		in_scene("Screen")->call("open");
		save();
		// The test ends the pause itself, as closing the menu would, so the checks start from a
		// tree that runs.
		tree->set_pause(false);
		expect_loaded([&](const char *how) {
			SCOPED_TRACE(how);
			// One slot means that the item came back once. A 0 would be a bag that was emptied by
			// the load, a 2 a bag that was filled in addition to what was there.
			EXPECT_EQ(shown("Items")->get_child_count(), 1);
			EXPECT_EQ(shown("Heart")->get("visible"), Variant(false));
			EXPECT_EQ(shown("Quest")->get("text"), Variant("Go home"));
			EXPECT_EQ(shown("Score")->get("text"), Variant("Score: 7")) << "which no script knows";
			EXPECT_EQ(shown("Fire")->get("disabled"), Variant(false));
			EXPECT_EQ(shown("Weapon")->get("selected"), Variant(1));
			// The menu was open at the time of the save, but _ready hides it, and here that has to
			// win even where the display inside it is restored.
			EXPECT_EQ(in_scene("Screen/Menu")->get("visible"), Variant(false));
		});
	}
}

TEST_F(ScriptsOfTheirOwnTest, SlowTimeOnlyForTheMoment) {
	const auto speed = [] { return Engine::get_singleton()->get_time_scale(); };
	const auto script_sets = [](double p_scale) { Engine::get_singleton()->set_time_scale(p_scale); };
	// Freeing the node that act() returns ends the action at once. With p_ends it then puts back
	// the speed that it found; without it the new speed stays.
	const auto machine_sets = [&](double p_scale, bool p_ends) {
		memdelete(act("SCSetTimeScaleAction", {{"time_scale", p_scale}, {"restore_on_exit", p_ends}}));
	};
	const struct {
		const char *how;
		std::function<void()> slow;
		// The speed expected once the level is there again. A script's slow motion is over by then
		// and gives 1, while a machine's 0.5 that was meant to last and a script's speed of 2 are
		// kept.
		double later;
	} cases[] = {
			{"a hit stop", [&] { script_sets(0.05); }, 1},
			{"one with another in it", [&] { script_sets(0.05), machine_sets(0, true); }, 1},
			{"a machine's, to last", [&] { machine_sets(0.5, false); }, 0.5},
			{"the player's choice", [&] { script_sets(2); }, 2},
	};
	for (const auto &[how, slow, later] : cases) {
		SCOPED_TRACE(how);
		enter(level_with("extends Node2D"));
		slow();
		// Read back and not written down as a number, because of the second case: the machine sets
		// 0 within the script's 0.05 and then ends, and what is left after that is what the door
		// must not change.
		const double slowed = speed();
		save();
		change(CAVE);
		EXPECT_EQ(speed(), slowed) << "A door changes nothing.";
		// Sets the speed to 1 before coming back, so a result other than 1 can come only from what
		// was remembered of the level. The same is done before the load and after its checks.
		script_sets(1);
		change(LEVEL);
		EXPECT_EQ(speed(), later) << "after a visit";
		script_sets(1);
		expect_loaded([&](const char *when) {
			EXPECT_EQ(speed(), later) << when;
			script_sets(1);
		});
		// At a scale of 0 the engine's time stands still, and anything that waits for it would
		// wait for ever. The load has to come through regardless and end at the same speed as
		// before.
		script_sets(0);
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.1);
		EXPECT_EQ(speed(), later) << "after a standstill";
		script_sets(1);
	}
}

TEST_F(ScriptsOfTheirOwnTest, PutALevelBesideTheirMenu) {
	Control *menu = memnew(Control);
	menu->set_name("Menu");
	file(MENU, menu);
	file(LEVEL, put("Level", nullptr, Vector2(), design(Array::make(state("Playing", Array::make(makes_a_wolf()))))));
	change(MENU);
	Node *level = instance_of(LEVEL);
	root->add_child(level);
	// The menu stays the current scene and is merely hidden, while the level is its sibling below
	// the root. Everything that asks for the current scene therefore gets the menu.
	scene()->set("visible", false);
	EXPECT_TRUE(level->has_node(NodePath("Wolf"))) << "as it began";
	const Ref<Resource> finds = make("SCFindChildAction", {{"node_name", "Wolf"}, {"store_in", "found"}});
	// The machine runs below the level. It first looks for the wolf and stores him, which shows
	// that searching works beside the menu, and then tries to save, which must not work there.
	play_states(Array::make(state("Finding", Array::make(finds), Array::make(transition("FINISHED", "Saving"))),
						state("Saving", Array::make(saves()))),
			{{"found", Variant()}}, level);
	EXPECT_EQ(Object::cast_to<Node>(value("found")), level->get_node_or_null(NodePath("Wolf")));
	// Saving has to end with "failed" and one warning that names the level. If it succeeded, the
	// file would describe the hidden menu and nothing of the game.
	EXPECT_EQ(heard(), Words{"failed"}) << "the menu would be saved";
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Save Game: Level can't be saved or loaded")) << warnings[0];
	memdelete(level);
}

TEST_F(ScriptsOfTheirOwnTest, PutBulletsBesideTheLevel) {
	file(BULLET, put("Bullet", nullptr, Vector2(), design(Array::make(state("Flying", Array::make(makes_a_wolf()))))));
	// The bullet is added to the root and not to the level. Its machine makes a wolf at once, and
	// he has to land in the current scene: below the bullet he would be freed together with it.
	Node *bullet = instance_of(BULLET);
	root->add_child(bullet);
	EXPECT_TRUE(in_scene("Wolf")) << "what comes out of it isn't gone with it";
	memdelete(bullet);
}

// There may be a hundred thousand of them. With scripts in the scene, a loaded game begins that anew, and nobody would know them again.
TEST_F(ScriptsOfTheirOwnTest, HaveBlocksWithoutANameSavedOnlyWhereTheyStayThere) {
	for (const bool begins_anew : {true, false}) {
		Node *level = put("Level");
		put("House", level);
		if (begins_anew) {
			level->set_script(compiled("extends Node2D"));
		}
		enter(level);
		Node2D *block = memnew(Node2D);
		// The block is added without a name, so the engine makes one up from its class. That is
		// why the saved text can be searched for "Node2D" below.
		scene()->add_child(block);
		block->set_position(Vector2(5, 0));
		save();
		EXPECT_EQ(saved("user://tallowmere/save.scene.json").contains("Node2D"), !begins_anew);
		// Only without scripts is the pointer to the block used after a load: there the running
		// nodes are kept and moved back, here from (9, 0) to (5, 0). Where the level is made anew,
		// the block doesn't have to exist any more.
		if (!begins_anew) {
			block->set_position(Vector2(9, 0));
			act(SAVING, doing(LOAD_THE_SCENE));
			run(0.1);
			EXPECT_EQ(block->get_position(), Vector2(5, 0));
		}
	}
}

// As the engine's manual shows it.
TEST_F(ScriptsOfTheirOwnTest, TellTheEngineOfAnotherSceneOnlyOnceItIsThere) {
	const Ref<Resource> counts =
			make("SCSetVariableAction", {{"variable_name", "visits"}, {"operation", 1}, {"value", 1}});
	for (const bool is_freed_at_once : {true, false}) {
		SCOPED_TRACE(is_freed_at_once);
		// The first state counts and then saves, in that order, as soon as the level enters the
		// tree. At that moment the caller hasn't yet named the level as the current scene, so the
		// save has to wait for that.
		enter(put("Level", nullptr, Vector2(),
				design(Array::make(state("Beginning", Array::make(counts, saves()),
										   Array::make(transition("worked", "Saved"), transition("failed", "Failed"))),
							   state("Saved", Array()), state("Failed", Array())),
						Array::make(variable("visits", 0, {{"is_global", true}})))));
		change(TITLE);
		// The first enter() has already made a save with this level in it. It is removed so that
		// the check for LEVEL can be met only by the save that is made below.
		DirAccess::remove_absolute("user://tallowmere/save.scene.json");
		SCMachine::set_global_value("visits", 5);
		// Two ways to get rid of the title. Freed at once, there is no current scene while the
		// level is added; with queue_free() the title is still there and would be taken for the
		// scene to save.
		if (is_freed_at_once) {
			memdelete(scene());
		} else {
			scene()->queue_free();
		}
		Node *level = instance_of(LEVEL);
		root->add_child(level);
		tree->set_current_scene(level);
		run(0.1);
		EXPECT_EQ(machine_in(scene())->get("current_state").stringify(), "Saved");
		EXPECT_TRUE(saved("user://tallowmere/save.scene.json").contains(LEVEL));
		restart();
		// The global variable was 5 as the level began and is counted up once. Starting again must
		// go back to 5 and count once more, which gives 6; a restart from the counted value would
		// give 7.
		EXPECT_EQ(SCMachine::global_value("visits"), Variant(6)) << "as this scene began";
	}
}

// As the engine's manual shows it. What they show later isn't to be hidden again, as in _ready.
TEST_F(ScriptsOfTheirOwnTest, GoToAnotherSceneByThemselves) {
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	below(screen, "Button", "Exit");
	// _ready hides the button and draws a number. The button is shown later and must stay visible,
	// while the number must be the very one that was drawn the first time, though _ready draws
	// again in each level that is made.
	top->set_script(
			compiled("extends Node2D\nvar code := 0\nfunc _ready():\n\t$Screen/Exit.hide()\n\tcode = randi()\n"));
	enter(top);
	change(TITLE);
	// The title is gone before the level exists, and the level is named as the current scene by
	// hand, so none of the helpers that change scenes takes part in this step.
	memdelete(scene());
	Node *level = instance_of(LEVEL);
	root->add_child(level);
	tree->set_current_scene(level);
	run(0.1);
	in_scene("Screen/Exit")->call("show");
	const Variant code = scene()->get("code");
	save();
	expect_loaded([&](const char *how) {
		EXPECT_TRUE(in_scene("Screen/Exit")->get("visible")) << how;
		EXPECT_EQ(scene()->get("code"), code) << how;
	});
}

// The level still finds him by name in its _ready. But he begins no fight, and leaves only once.
TEST_F(ScriptsOfTheirOwnTest, HearNothingOfABossWhoWasBeaten) {
	Node *game = autoload("Game", compiled("extends Node\nvar fights := 0"));
	// The script is written to a file and loaded from there, unlike most others here, which are
	// compiled from a text. This boss thus has a script with a path of its own.
	write("extends Node2D\nsignal died\n@export var health := 3\nfunc _ready(): $/root/Game.fights += 1\n",
			"user://boss.gd");
	// In an exported game, no script lies where the project has it.
	write("[remap]\npath=\"user://boss.gd\"\n", "user://exported_boss.gd.remap");
	for (const char *file : {"user://boss.gd", "user://exported_boss.gd"}) {
		SCOPED_TRACE(file);
		Node *top = put("Level");
		Node *boss = put("Boss", top);
		boss->set_script(ResourceLoader::get_singleton()->load(file));
		boss->set("health", 7);
		top->set_script(
				compiled("extends Node2D\nvar left := 2\nvar health := 0\nfunc _ready():\n\thealth = $Boss.health\n"
						 "\t$Boss.died.connect(func(): pass)\n\t$Boss.tree_exited.connect(func(): left -= 1)\n"));
		enter(top);
		memdelete(in_scene("Boss"));
		save();
		// Entering the level has already raised the count of fights by one. From here on, any
		// number but 0 would mean that the boss's own _ready ran once more in the loaded game.
		game->set("fights", 0);
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.1);
		EXPECT_EQ(scene()->get("health"), Variant(7));
		// The level starts with 2 and takes one away as the boss leaves the tree. 1 shows that the
		// level heard of it exactly once, although he was gone before the save.
		EXPECT_EQ(scene()->get("left"), Variant(1));
		EXPECT_EQ(game->get("fights"), Variant(0));
	}
	memdelete(game);
}

// What _ready sets going was over long ago, or is where it was: a platform, a hero's walk into the level, and the clip after which he
// may play.
TEST_F(ScriptsOfTheirOwnTest, GoOnWithWhatTheyHadSetGoing) {
	// The way is relative: 100 further from wherever the node stands as _ready runs. A walk that
	// started again from a later place would overshoot, so the checks below can tell a walk that
	// goes on from one that is repeated.
	const auto walks = [](const char *p_seconds) {
		return compiled("extends Node2D\nfunc _ready():\n"
						"\tvar way = create_tween().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS)\n"
						"\tway.tween_property(self, 'position:x', 100.0, " +
				std::string(p_seconds) + ").as_relative()\n");
	};
	Node *top = put("Level");
	put("Platform", top)->set_script(walks("1.0"));
	put("Hero", top)->set_script(walks("0.2"));
	top->set_script(compiled(R"(extends Node2D
var may_play := false
var is_ready := false
var count := 3
func _ready():
	$Start.timeout.connect(start)
	$Start.start(0.2)
	$Countdown.timeout.connect(count_down)
	$Countdown.start(0.1)
	var clip := Animation.new()
	clip.length = 0.2
	var clips := AnimationLibrary.new()
	clips.add_animation("intro", clip)
	$Clips.add_animation_library("", clips)
	$Clips.animation_finished.connect(func(_clip): may_play = true)
	$Clips.play("intro")
func start():
	is_ready = true
	$/root/Game.coins += 5
func count_down():
	count -= 1
	if count == 0: $Countdown.stop()
)"));
	below(top, "Timer", "Countdown");
	Node *game = autoload("Game", compiled("extends Node\nvar coins := 0"));
	below(top, "AnimationPlayer", "Clips");
	below(top, "Timer", "Start", {{"one_shot", true}});
	enter(top);
	// After half a second the start timer and the clip, 0.2 each, are over, the countdown has gone
	// from 3 to 0 in three steps of 0.1 and has stopped, and the hero has done his 0.2 of walking.
	// The platform is about halfway on its way of one second.
	run(0.5);
	ASSERT_TRUE(scene()->get("may_play"));
	in_scene("Hero")->set("position", Vector2(7, 0));
	save();
	expect_loaded([&](const char *how) {
		EXPECT_TRUE(scene()->get("may_play")) << how;
		EXPECT_TRUE(scene()->get("is_ready")) << how;
		// 5 coins are what start() paid the first time. A timer that ran out again after loading
		// would make it 10.
		EXPECT_EQ(game->get("coins"), Variant(5)) << how;
		// Long enough for the platform to finish and for anything started by mistake to show. The
		// platform has to end at 100 and not at about 150, the hero has to stay at 7 and not walk
		// on to 107, and the count has to be 0.
		run(1.5);
		EXPECT_EQ(scene()->get("count"), Variant(0)) << how;
		EXPECT_LT(place_of("Platform").distance_to(Vector2(100, 0)), 0.1) << how;
		EXPECT_EQ(place_of("Hero"), Vector2(7, 0)) << how;
	});
	memdelete(game);
}

// The player has looked into the shop meanwhile, and nothing else would begin the next day.
TEST_F(ScriptsOfTheirOwnTest, LeaveASummaryOpenWhoseButtonTheyWaitFor) {
	// The two scripts differ in whether _ready also starts the day. With "begin()" it hides the
	// summary on each visit, and that must not win over the summary that stood open as the player
	// left.
	for (const std::string begins : {"pass", "begin()"}) {
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		Node *summary = below(below(top, "CanvasLayer", "Screen"), "Panel", "Summary", {{"visible", false}});
		below(summary, "Button", "Next");
		below(top, "Timer", "Day", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.3}});
		top->set_script(compiled(std::string("extends Node2D\nfunc begin():\n\t$Screen/Summary.hide()\n\t$Day.start()\n"
											 "func _ready():\n\t$Day.timeout.connect($Screen/Summary.show)\n"
											 "\t$Screen/Summary/Next.pressed.connect(begin)\n\t") +
				begins));
		enter(top);
		run(0.5);
		ASSERT_TRUE(in_scene("Screen/Summary")->get("visible"));
		change(CAVE);
		change(LEVEL);
		EXPECT_TRUE(in_scene("Screen/Summary")->get("visible")) << begins;
		// With "pass" the day was over and stays so, even though its timer starts by itself when
		// it enters the tree. With "begin()", _ready has started the next day, and that has to be
		// left running.
		EXPECT_EQ(in_scene("Day")->call("is_stopped"), Variant(begins == "pass"));
	}
}

// What a Timer has done since the level began, it does once more as the scripts begin anew. But it did so once.
TEST_F(ScriptsOfTheirOwnTest, HaveWhatATimerDidOnlyOnce) {
	file("res://bat.tscn", put("Bat"));
	Node *game = autoload("Game", compiled("extends Node\nvar bag := []"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Gift", "Bomb", "Wave", "Gun"}) {
		below(top, "Timer", name, {{"one_shot", true}, {"wait_time", 0.2}});
	}
	put("Cage", top);
	// Each timer leaves another kind of trace: a variable, an entry in an autoload, new nodes,
	// metadata, a global variable by way of a tween. give() adds one bat to the cage at once, one
	// at the end of the frame, and one to the level itself.
	top->set_script(compiled(R"(extends Node2D
var is_lit := false
var has_exploded := false
var is_loaded := false
func _ready():
	$Gift.timeout.connect(give)
	$Gun.timeout.connect(func(): is_loaded = true)
	create_tween().tween_callback(pay).set_delay(0.2)
	$Bomb.timeout.connect(func(): has_exploded = true)
	$Wave.timeout.connect(send)
	for timer in [$Gift, $Bomb, $Wave, $Gun]: timer.start()
func pay(): SCMachine.set_global_value("coins", SCMachine.global_value("coins") + 10)
func send():
	set_meta("wave", get_meta("wave", 0) + 1)
	if get_meta("wave") < 3: $Wave.start(0.1)
func give():
	is_lit = true
	$/root/Game.bag.append("lamp")
	$Cage.add_child(load("res://bat.tscn").instantiate())
	$Cage.add_child.call_deferred(load("res://bat.tscn").instantiate())
	add_child(load("res://bat.tscn").instantiate())
)"));
	enter(top);
	run(0.1);
	// Stopped at 0.1, before its 0.2 are over, so the bomb never goes off and has_exploded has to
	// stay false.
	in_scene("Bomb")->call("stop");
	run(0.2);
	// At 0.3 the gun has already fired its timeout once and is started again for 0.1. At 0.5
	// everything has ended: the wave has counted 1, 2 and 3 at about 0.2, 0.3 and 0.4 and doesn't
	// start itself again.
	in_scene("Gun")->call("start", 0.1);
	run(0.2);
	ASSERT_EQ(in_scene("Cage")->get_child_count(), 2);
	// The bat that was added to the level itself is beaten before the save, while the two in the
	// cage live. So the level must come back with 2 and 0 and not with what give() once made.
	in_scene("Bat")->call("free");
	save();
	memdelete(act(SAVING, doing(SAVE)));
	expect_loaded([&](const char *how) {
		// Waits longer than any of the timers needs. Repeating them would show as 20 coins, two
		// lamps, a fourth wave, more than two bats in the cage or a bat in the level.
		run(0.5);
		EXPECT_TRUE(scene()->get("is_lit")) << how;
		EXPECT_TRUE(scene()->get("is_loaded")) << how << ", though he has shot since";
		EXPECT_FALSE(scene()->get("has_exploded")) << how;
		EXPECT_EQ(Object::cast_to<SCMachine>(machine_in(in_scene("Hero")))->get_value("coins"), Variant(10)) << how;
		EXPECT_EQ(scene()->get_meta("wave"), Variant(3)) << how;
		EXPECT_EQ(Array(game->get("bag")).size(), 1) << how;
		EXPECT_EQ(in_scene("Cage")->get_child_count(), 2) << how;
		EXPECT_FALSE(in_scene("Bat")) << how;
	});
	change(CAVE);
	change(LEVEL);
	run(0.1);
	EXPECT_EQ(in_scene("Cage")->get_child_count(), 2) << "behind a door";
	memdelete(game);
}

TEST_F(ScriptsOfTheirOwnTest, HaveWhatTheyHaveTiedHangTogether) {
	Node *link = memnew(RigidBody2D);
	below(link, "PinJoint2D", "Joint", {{"node_a", NodePath("..")}});
	file("res://link.tscn", link);
	Node *top = put("Level");
	// Three links are placed 20 apart and the first is frozen as the hook. The file ties each
	// joint to its own link, and build() adds the other end, a path to a sibling that exists only
	// since then.
	top->set_script(compiled(R"(extends Node2D
func build():
	var links = []
	for i in 3:
		links.append(load("res://link.tscn").instantiate())
		links[i].freeze = i == 0
		links[i].position = Vector2(0, 20 * i)
		add_child(links[i])
	for i in 2: links[i].get_node("Joint").node_b = links[i].get_node("Joint").get_path_to(links[i + 1])
func lowest(): return get_children().map(func(each): return each.position.y).max()
)"));
	enter(top);
	scene()->call("build");
	run(0.5);
	// The last link starts at 40 and stays above 60 as long as it hangs. With Godot's default
	// gravity it would fall about 120 in this half second if it weren't tied.
	ASSERT_LT((double)scene()->call("lowest"), 60);
	save();
	expect_loaded([&](const char *how) {
		run(1);
		// A full second is enough for an untied link to fall several hundred, so a loaded rope
		// whose joints had lost their other end couldn't pass.
		EXPECT_LT((double)scene()->call("lowest"), 60) << how;
	});
}

// An animation tree has let the bridge down, and paid for it. Whoever stands on that isn't to be thrown into the air.
TEST_F(ScriptsOfTheirOwnTest, LeaveADrawbridgeDownThatATreeHasMoved) {
	Node *game = autoload("Game", compiled("extends Node\nvar coins := 0\n"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	Node *bridge = put("Bridge", top);
	Node *player = below(bridge, "AnimationPlayer", "Player"), *tree_of = below(bridge, "AnimationTree", "Tree");
	// A static function of a script without a node builds the clips. Each lasts 0.2 and has two
	// tracks: one moves the bridge's y from 0 to 100 for "down" and holds it at 0 for "up", the
	// other calls the method with the clip's name at 0.1.
	compiled(R"(extends Node
static func fill(player, tree):
	var clips = AnimationLibrary.new()
	tree.tree_root = AnimationNodeStateMachine.new()
	for clip in ["up", "down"]:
		var moves = Animation.new()
		moves.length = 0.2
		moves.add_track(Animation.TYPE_VALUE)
		moves.track_set_path(0, ".:position:y")
		moves.track_insert_key(0, 0.0, 0.0)
		moves.track_insert_key(0, 0.2, 100.0 if clip == "down" else 0.0)
		moves.add_track(Animation.TYPE_METHOD)
		moves.track_set_path(1, ".")
		moves.track_insert_key(1, 0.1, {method = clip, args = []})
		clips.add_animation(clip, moves)
		var node = AnimationNodeAnimation.new()
		node.animation = clip
		tree.tree_root.add_node(clip, node)
	player.add_animation_library("", clips)
	tree.anim_player = ^"../Player"
)")
			->call("fill", player, tree_of);
	bridge->set_script(compiled("extends Node2D\nfunc up(): pass\nfunc down(): $/root/Game.coins += 1\n"));
	enter(top);
	Object::cast_to<Object>(in_scene("Bridge/Tree")->get("parameters/playback"))->call("start", "up");
	// Waits until "up" is over before "down" starts, so the tree really changes from one to the
	// other. Calling down() at 0.1 into its clip pays one coin.
	run(0.3);
	Object::cast_to<Object>(in_scene("Bridge/Tree")->get("parameters/playback"))->call("start", "down");
	run(0.5);
	ASSERT_EQ(place_of("Bridge").y, 100);
	save();
	const auto expect = [&](const char *how) {
		// Looks ten times within half a second. A clip that ran again would take the bridge from 0
		// to 100 in 0.2, and a single look at the end would find it at 100 and miss that.
		for (int i = 0; i < 10; i++) {
			run(0.05);
			EXPECT_EQ(place_of("Bridge").y, 100) << how;
		}
		// A second coin would mean that the method track was played again even though the bridge
		// itself had stayed in place.
		EXPECT_EQ(game->get("coins"), Variant(1)) << how;
	};
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
	memdelete(game);
}

TEST_F(ScriptsOfTheirOwnTest, GoOnToTheClipThatWaits) {
	Node *top = put("Level");
	below(top, "AnimationPlayer", "Clips");
	top->set_script(compiled(R"(extends Node2D
var is_over := false
func _ready():
	var clips = AnimationLibrary.new()
	for clip in ["gate", "bridge"]:
		clips.add_animation(clip, Animation.new())
		clips.get_animation(clip).length = 1.0
	$Clips.add_animation_library("", clips)
	$Clips.play("gate")
	$Clips.animation_finished.connect(func(_clip): is_over = true)
func pull():
	$Clips.play("gate")
	$Clips.queue("bridge")
)"));
	enter(top);
	run(0.3);
	save();
	// Only 0.3 of the one-second gate clip had been played at the save. Jumping to its end on
	// loading would call the lambda and set is_over too early.
	expect_loaded([&](const char *how) { EXPECT_FALSE(scene()->get("is_over")) << how << ", as the intro goes on"; });
	scene()->call("pull");
	run(0.1);
	save();
	expect_loaded([&](const char *how) {
		// The gate has at most 1 second left, so after 1.2 it is over and the bridge is playing.
		// If the queue were lost, there would be no current animation by then.
		run(1.2);
		EXPECT_EQ(as_text(in_scene("Clips")->get("current_animation")), "bridge") << how;
	});
}

// One of them is beaten, and the others still have their own.
TEST_F(ScriptsOfTheirOwnTest, HearOfEachHurtBoxInAFileOfItsOwn) {
	const Ref<PackedScene> boxes = file("res://box.tscn", put("Box"));
	Node *foe = put("Foe");
	foe->set_script(compiled("extends Node2D\nvar is_hurt := false\nfunc hurt(): is_hurt = true\n"));
	Node *box = boxes->instantiate();
	foe->add_child(box);
	// The box has its own file, and the link from it to the foe is stored in the foe's file. Such
	// a link lies between a node from an inner scene and the root of the scene around it.
	box->connect("hidden", Callable(foe, "hurt"), Object::CONNECT_PERSIST);
	const Ref<PackedScene> foes = file("res://foe.tscn", foe);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (int i = 0; i < 3; i++) {
		// The second argument asks for readable names, which gives Foe, Foe2 and Foe3. The checks
		// below rely on these names.
		top->add_child(foes->instantiate(), true);
	}
	enter(top);
	// The first of three equal foes is gone, so the others are no longer at the same place in the
	// order. Matching by position and not by name would tie a box to the wrong foe.
	in_scene("Foe")->call("free");
	const auto expect = [&](const char *how) {
		for (const char *name : {"Foe2", "Foe3"}) {
			ASSERT_TRUE(in_scene((std::string(name) + "/Box").c_str())) << how;
			in_scene((std::string(name) + "/Box").c_str())->call("hide");
			EXPECT_TRUE(in_scene(name)->get("is_hurt")) << name << " " << how;
		}
	};
	save();
	expect_loaded(expect);
	// Both boxes were hidden by the check before. A box that is already hidden doesn't emit
	// "hidden" when it is hidden again, so they are shown first for the next round.
	in_scene("Foe2/Box")->call("show");
	in_scene("Foe3/Box")->call("show");
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
}

// They move them in _ready each time: a foe's bar into the level, and the camera below the hero.
TEST_F(ScriptsOfTheirOwnTest, FindAgainWhatTheyMove) {
	Node *foe = put("Foe");
	below(foe, "ProgressBar", "Bar");
	// The bar is kept in a variable, then taken out, and added to the level at the end of the
	// frame. From then on the foe's file has a bar below the foe, while the running game has it as
	// the foe's sibling.
	foe->set_script(compiled("extends Node2D\n@onready var bar = $Bar\n"
							 "func _ready():\n\tremove_child(bar)\n\tget_parent().add_child.call_deferred(bar)\n"));
	const Ref<PackedScene> foes = file("res://foe.tscn", foe);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "Camera2D", "Camera");
	for (int i = 0; i < 2; i++) {
		top->add_child(foes->instantiate(), true);
	}
	// seen() counts the foes, then those whose bar is valid and lies right below the level, then
	// the cameras. find_children() is told to include nodes without an owner, so a second camera
	// would be counted wherever it came from.
	top->set_script(compiled(R"(extends Node2D
func _ready(): $Camera.reparent($Hero, false)
func spawn(): add_child(load("res://foe.tscn").instantiate())
func seen():
	var foes = get_children().filter(func(each): return "bar" in each)
	return [foes.size(), foes.filter(func(each): return is_instance_valid(each.bar) and each.bar.get_parent() == self).size(),
			find_children("*", "Camera2D", true, false).size()]
)"));
	enter(top);
	// Two foes are in the level's file and the third is made in play, so both kinds have to come
	// back with their bars.
	scene()->call("spawn");
	run(0.1);
	const auto expect = [&](const char *how) {
		run(0.1);
		// 3, 3 and 1 must hold on every visit. Moving a node once more that was already put at its
		// new place would give a foe without a bar or a second camera.
		EXPECT_EQ(scene()->call("seen"), Variant(Array::make(3, 3, 1))) << how;
	};
	expect("at first");
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
	save();
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a loaded game");
}

// The joint in its file stays where it was made, while the truck drives on.
TEST_F(ScriptsOfTheirOwnTest, HaveATruckKeepItsTrailer) {
	Node *truck = put("Truck");
	for (const auto &[name, x] : {std::pair("Cab", 0), {"Trailer", -40}}) {
		// Both bodies drive at 100 without gravity, 40 apart. After one second they are near 100
		// and 60, while the joint between them still lies at 0, where the file has it.
		below(truck, "RigidBody2D", name,
				{{"position", Vector2(x, 0)}, {"gravity_scale", 0.0}, {"linear_velocity", Vector2(100, 0)}});
	}
	below(truck, "PinJoint2D", "Hook", {{"node_a", NodePath("../Cab")}, {"node_b", NodePath("../Trailer")}});
	file("res://truck.tscn", truck);
	Node *top = put("Level");
	top->set_script(compiled("extends Node2D"));
	enter(top);
	scene()->add_child(instance_of("res://truck.tscn"));
	run(1);
	save();
	expect_loaded([&](const char *how) {
		run(1);
		// A joint that was made anew at 0 between bodies that are already further on would pull
		// them to wrong places. Another second of driving shows whether the distance is still
		// about 40.
		EXPECT_NEAR(place_of("Truck/Cab").x - place_of("Truck/Trailer").x, 40, 5) << how;
	});
}

// They only hear once more of what is over: a talk that was read, and a bridge that was let down behind it. Nor are the wolves of then counted
// twice, in an autoload that isn't saved.
TEST_F(ScriptsOfTheirOwnTest, HearOfWhatIsOverWithoutATrace) {
	Node *wolf = put("Wolf");
	// The wolves count themselves in an autoload as they come and go. A load replaces the level
	// but not the autoload, so old wolves that leave and new ones that arrive all change the same
	// number.
	wolf->set_script(compiled("extends Node2D\nfunc _ready(): $/root/Game.alive += 1\n"
							  "func _exit_tree(): $/root/Game.alive -= 1\n"));
	file("res://counted_wolf.tscn", wolf);
	Node *game = autoload("Game",
			compiled("extends Node\nvar alive := 0\nvar is_open := false\n"
					 "func talk():\n\tis_open = true\n\t$Box.show()\n"));
	below(game, "Control", "Box")->call("hide");
	Node *top = put("Level");
	put("Bridge", top);
	below(top, "Timer", "Morning", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
	// meet() leaves its traces in steps: the talk and two wolves at 0.1, the bridge's x by 0.2,
	// its y by 0.3, and has_met last, after an await and a second tween. All of it is over when
	// the test looks at 0.5.
	top->set_script(compiled(R"(extends Node2D
var has_met := false
func _ready(): $Morning.timeout.connect(meet)
func meet():
	$/root/Game.talk()
	for i in 2: add_child(load("res://counted_wolf.tscn").instantiate())
	await create_tween().tween_property($Bridge, "position:x", 100.0, 0.1).finished
	create_tween().tween_property($Bridge, "position:y", 100.0, 0.1).finished.connect(func(): has_met = true)
)"));
	enter(top);
	run(0.5);
	ASSERT_TRUE(scene()->get("has_met"));
	// The player has closed the talk, and one of the two wolves is freed below. Hearing meet()
	// again in full would open the box, set is_open and bring alive to 3.
	game->set("is_open", false);
	game->get_child(0)->call("hide");
	in_scene("Wolf")->call("free");
	save();
	expect_loaded([&](const char *how) {
		EXPECT_TRUE(scene()->get("has_met")) << how;
		EXPECT_EQ(game->get("alive"), Variant(1)) << how;
		EXPECT_FALSE(game->get("is_open")) << how;
		EXPECT_FALSE(game->get_child(0)->get("visible")) << how;
		EXPECT_EQ(place_of("Bridge"), Vector2(100, 100)) << how;
		run(0.5);
		// Half a second later the bridge must still be at (100, 100): a tween that was started
		// again after loading would have moved it in this time.
		EXPECT_EQ(place_of("Bridge"), Vector2(100, 100)) << how;
	});
	// The level goes first. Its wolf takes itself off the count in _exit_tree through $/root/Game,
	// and that needs the autoload to be there still.
	change(TITLE);
	memdelete(game);
}

TEST_F(ScriptsOfTheirOwnTest, LetNoCropGrowBeyondRipe) {
	Node *crop = put("Crop");
	below(crop, "Timer", "Grow", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
	crop->set_script(compiled("extends Node2D\nfunc _ready(): $Grow.timeout.connect(grow)\n"
							  "func grow(): set_meta('stage', get_meta('stage', 0) + 1)\n"));
	file("res://crop.tscn", crop);
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled("extends Node2D\n"));
	enter(top);
	scene()->add_child(instance_of("res://crop.tscn"));
	// As one does who packs his garden.
	in_scene("Crop")->set_owner(scene());
	run(0.3);
	const auto expect = [&](const char *how) {
		run(0.3);
		// The timer starts by itself in each level that is made and would be over after 0.1. A
		// stage of 2 would mean that it had grown a second time.
		EXPECT_EQ(in_scene("Crop")->get_meta("stage"), Variant(1)) << how;
	};
	save();
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
}

// Whoever counts in variables of his own begins at 0, and needs again what goes with that.
TEST_F(ScriptsOfTheirOwnTest, BeginAnewWithAllThatTheyCount) {
	Node *crop = put("Crop");
	below(crop, "Timer", "Grow", {{"autostart", true}, {"wait_time", 0.1}});
	// The age is a variable of the script and begins at 0 with each new level. If the timer came
	// back stopped, as it was saved, the crop would stay at 0 and never reach the 2 at which it
	// stops itself.
	crop->set_script(compiled("extends Node2D\nvar age := 0\nfunc _ready(): $Grow.timeout.connect(grow)\n"
							  "func grow():\n\tage += 1\n\tif age == 2: $Grow.stop()\n"));
	file("res://crop.tscn", crop);
	Node *top = put("Level");
	top->set_script(compiled("extends Node2D\nvar spots: Array[Vector2] = [Vector2(1, 0), Vector2(2, 0)]\n"
							 "func _ready(): add_child(load('res://crop.tscn').instantiate())\n"));
	enter(top);
	run(0.4);
	// The Array shares its content with the script's variable, so this takes a spot away from the
	// level itself. The list begins anew with the script and must have its 2 entries again after
	// loading.
	Array(scene()->get("spots")).pop_back();
	ASSERT_EQ(in_scene("Crop")->get("age"), Variant(2));
	save();
	expect_loaded([&](const char *how) {
		run(0.4);
		// Traced: the crop is made by _ready with age 0, grows at about 0.1 and 0.2, and stops at
		// 2. It has to do the same within the 0.4 after a load.
		EXPECT_EQ(in_scene("Crop")->get("age"), Variant(2)) << how;
		EXPECT_EQ(Array(scene()->get("spots")).size(), 2) << how;
	});
}

// _ready opens it each time, and the hero stands still while it is on the screen.
TEST_F(ScriptsOfTheirOwnTest, LetTheHeroGoOnceTheirTalkWasRead) {
	Node *game = autoload("Game", compiled("extends Node\nvar has_wings := false"));
	Node *top = put("Level"), *hero = put("Hero", top, Vector2(), hero_design);
	hero->set_script(compiled("extends Node2D\nvar can_move := true\nvar speed := 100.0\nvar can_fly := false\n"));
	below(below(below(top, "CanvasLayer", "Screen"), "Panel", "Talk"), "Button", "Next");
	// _ready changes three things for different reasons: can_move waits for next(), speed belongs
	// to the level, and can_fly depends on an autoload. After the talk just the first has been
	// changed back.
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\t$Hero.can_move = false\n\t$Hero.speed = 50.0\n"
							 "\t$Hero.can_fly = $/root/Game.has_wings\n"
							 "func next():\n\t$Screen/Talk.hide()\n\t$Hero.can_move = true\n"));
	enter(top);
	run(0.1);
	scene()->call("next");
	const auto expect = [&](const char *how) {
		EXPECT_TRUE(in_scene("Hero")->get("can_move")) << how;
		// Nothing but _ready has set the speed, so 50 has to stay and must not become the 100 of
		// the hero's script.
		EXPECT_EQ(in_scene("Hero")->get("speed"), Variant(50.0)) << how << ", in the snow";
		EXPECT_EQ(in_scene("Hero")->get("can_fly"), game->get("has_wings")) << how;
	};
	save();
	expect_loaded(expect);
	change(CAVE);
	// The wings are found while the level is away. can_fly must follow _ready's new decision,
	// unlike can_move, which must follow what the player had reached.
	game->set("has_wings", true);
	change(LEVEL);
	run(0.1);
	expect("behind a door");
	memdelete(game);
}

TEST_F(ScriptsOfTheirOwnTest, LetCropsGrowWhileThePlayerIsAway) {
	Node *game = autoload("Game", compiled("extends Node\nvar day := 1"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	// The stage grows by the days since the last visit, and _ready takes both numbers from
	// metadata. They have to be on the node again before its _ready runs; put there afterwards,
	// they would wipe out the growth.
	put("Crop", top)->set_script(compiled(R"(extends Node2D
@onready var game = $/root/Game
func _ready():
	if has_meta("day"): set_meta("stage", get_meta("stage") + game.day - get_meta("day"))
	set_meta("day", game.day)
)"));
	enter(top);
	// On the first visit has_meta("day") is false, so _ready only notes the day. The stage is set
	// here, before it is read for the first time on the next visit.
	in_scene("Crop")->set_meta("stage", 0);
	for (int day = 2; day < 5; day++) {
		change(CAVE);
		game->set("day", day);
		change(LEVEL);
		run(0.1);
		// On day 2 the crop has 0 + 2 - 1 = 1, on day 4 it has 2 + 4 - 3 = 3. If the metadata were
		// lost, has_meta() would be false and there would be no stage at all.
		EXPECT_EQ(in_scene("Crop")->get_meta("stage"), Variant(day - 1));
	}
	memdelete(game);
}

TEST_F(ScriptsOfTheirOwnTest, LetTheHeroGoBehindADoorWhereTheirCountdownIsOver) {
	const std::pair<const char *, const char *> cases[] = {
			{"$Hero.set_physics_process(false)", "$Hero.set_physics_process(true)"},
			{"$Hero.hide()", "$Hero.show()"},
			{"get_tree().paused = true", "get_tree().paused = false"},
	};
	for (const auto &[waits, begins] : cases) {
		Node *top = put("Level"), *hero = put("Hero", top, Vector2(), hero_design);
		hero->set_script(compiled("extends Node2D\nfunc _physics_process(_delta): pass"));
		// The timer has to run in a pause, because the third script pauses the whole tree and
		// waits for this timer to end that.
		below(top, "Timer", "Ready",
				{{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1},
						{"process_mode", Node::PROCESS_MODE_ALWAYS}});
		top->set_script(compiled("extends Node2D\nfunc begin(): " + std::string(begins) +
				"\nfunc _ready():\n\t$Ready.timeout.connect(begin)\n\t" + waits));
		enter(top);
		run(0.3);
		in_scene("Hero")->set("position", Vector2(50, 0));
		change(CAVE);
		change(LEVEL);
		run(0.3);
		// is_physics_processing() covers the first script, and can_process() the third, since it
		// is false while the tree is paused. The check of "visible" below covers the second.
		EXPECT_TRUE(in_scene("Hero")->is_physics_processing() && in_scene("Hero")->can_process()) << waits;
		EXPECT_EQ(in_scene("Hero")->get("visible"), Variant(true)) << waits;
	}
}

// The break before a round has ended once. It isn't over again, wherever they keep the number of the round.
TEST_F(ScriptsOfTheirOwnTest, KnowWhichRoundItIs) {
	const struct {
		const char *where, *kept, *keep;
		bool is_global = false;
	} cases[] = {
			{"metadata", "get_meta('round', 0)", "set_meta('round', round)"},
			{"a machine", "$Machine.get_value('round')", "$Machine.set_value('round', round)"},
			{"all machines", "$Machine.get_value('round')", "$Machine.set_value('round', round)", true},
			{"an autoload", "$/root/Game.round", "$/root/Game.round = round"},
	};
	for (const auto &[where, kept, keep, is_global] : cases) {
		SCOPED_TRACE(where);
		// The autoload is made anew for each case, so its round starts at 0 and isn't carried over
		// from the case before.
		Node *game = autoload("Game", compiled("extends Node\nvar round := 0"));
		Node *top = put("Level", nullptr, Vector2(),
				design(Array::make(state("Playing", Array())),
						Array::make(variable("round", 0, {{"is_global", is_global}}))));
		put("Hero", top, Vector2(), hero_design);
		below(top, "Timer", "Break", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
		// The two texts are put into the script as its way to read and to write the number. next()
		// adds one to what is kept, so each end of the break that is heard again would raise the
		// round by one, wherever it is stored.
		top->set_script(compiled("extends Node2D\nvar begun := 0\nfunc kept(): return " + std::string(kept) +
				"\nfunc keep(round): " + keep +
				"\nfunc next():\n\tbegun = kept() + 1\n\tkeep(begun)\n"
				"func _ready(): $Break.timeout.connect(next)\n"));
		enter(top);
		run(0.3);
		ASSERT_EQ(scene()->call("kept"), Variant(1));
		const auto expect_round = [&](int p_round, int p_begun) {
			save();
			expect_loaded([&](const char *how) {
				// The round must be the same after loading. One more would mean that the break had
				// ended again; one less, that the number had not been restored.
				EXPECT_EQ(scene()->call("kept"), Variant(p_round)) << how;
				EXPECT_EQ(scene()->get("begun"), Variant(p_begun)) << how;
			});
		};
		expect_round(1, 1);
		in_scene("Break")->call("start");
		run(0.3);
		change(CAVE);
		change(LEVEL);
		// The second break raised the round to 2. Behind the door the script's own "begun" starts
		// at 0 again, and that it stays 0 shows that next() wasn't called on this visit.
		expect_round(2, 0);
		memdelete(game);
	}
}

// He has reached the goal in time. As the game is loaded, they have yet to hear of that.
TEST_F(ScriptsOfTheirOwnTest, LeadNobodyOutOfTheGameThatHeLoads) {
	// All four ways call lose() 0.2 after the level began, and differ in what would have to be
	// held back: a signal, a call at the end of the frame, the end of a tween, and a method track
	// in a clip. The line breaks and tabs in the last one continue the body of _ready.
	const struct {
		const char *how, *begin;
	} cases[] = {
			{"a Timer", "$End.timeout.connect(lose)"},
			{"a Timer, at the end of the frame", "$End.timeout.connect(func(): lose.call_deferred())"},
			{"a tween", "create_tween().tween_callback(lose).set_delay(0.2)"},
			{"a clip",
					"var clips = AnimationLibrary.new(); var clip = Animation.new(); "
					"clip.add_track(Animation.TYPE_METHOD)\n"
					"\tclip.track_set_path(0, '.'); clip.track_insert_key(0, 0.2, {method = 'lose', args = []})\n"
					"\tclips.add_animation('end', clip); $Clips.add_animation_library('', clips); $Clips.play('end')"},
	};
	for (const auto &[how, begin] : cases) {
		SCOPED_TRACE(how);
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		below(top, "Timer", "Start", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
		below(top, "Timer", "End", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.2}});
		below(top, "AnimationPlayer", "Clips");
		// lose() is harmless as long as has_won is true. But that is a variable of the script, so
		// in a newly made level it is false, and hearing the end of the timer again at that moment
		// would reload the scene.
		top->set_script(compiled("extends Node2D\nvar may_drive := false\nvar has_won := false\n"
								 "func lose(): if not has_won: get_tree().reload_current_scene()\n"
								 "func _ready():\n\t$Start.timeout.connect(func(): may_drive = true)\n\t" +
				std::string(begin) + "\n"));
		enter(top);
		in_scene("Hero")->set("position", Vector2(7, 0));
		// Set before the 0.2 are over, so the hero isn't thrown out in the first run either.
		scene()->set("has_won", true);
		run(0.5);
		save();
		expect_loaded([&](const char *when) {
			run(0.5);
			// A reload would put the hero back to where the file has him, at (0, 0). At the same
			// time may_drive has to be true, so the other timer's end must still have been told to
			// the script.
			EXPECT_EQ(place_of("Hero"), Vector2(7, 0)) << when;
			EXPECT_TRUE(scene()->get("may_drive")) << when;
		});
	}
}

// Nothing tells who leads away only after a while.
TEST_F(ScriptsOfTheirOwnTest, KnowThatTheHeroHasLeftTheCaveInTime) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "Timer", "Collapse", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
	// The hero's place is asked for as the timer ends. If the loaded script heard of that end
	// while he still stood at 0, it would wait another 0.2 and then reload the level, long after
	// the load itself was over.
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\tawait $Collapse.timeout\n\tif $Hero.position.x < 5:\n"
							 "\t\tawait get_tree().create_timer(0.2).timeout\n\t\tget_tree().reload_current_scene()"));
	enter(top);
	// At x = 7 he is beyond the 5 that the script asks for, so the first run goes on without a
	// reload.
	in_scene("Hero")->set("position", Vector2(7, 0));
	run(0.5);
	save();
	expect_loaded([&](const char *how) {
		run(0.5);
		EXPECT_EQ(place_of("Hero"), Vector2(7, 0)) << how;
	});
}

// Who is gone does nothing more by himself.
TEST_F(ScriptsOfTheirOwnTest, FindWhomATimerHadTakenAwayAsTheyHearOfItsEndAgain) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "Timer", "Start", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.1}});
	// The bomb hangs on the sign and would go off at 0.2, but the sign is freed at 0.1. So the
	// bomb's signal has never been emitted.
	below(put("Sign", top), "Timer", "Bomb", {{"one_shot", true}, {"autostart", true}, {"wait_time", 0.2}});
	top->set_script(compiled("extends Node2D\nvar may_drive := false\nvar has_exploded := false\nfunc _ready():\n"
							 "\t$Sign/Bomb.timeout.connect(func(): has_exploded = true)\n"
							 "\t$Start.timeout.connect(func():\n\t\t$Sign.queue_free()\n\t\tmay_drive = true)\n"));
	enter(top);
	run(0.5);
	save();
	expect_loaded([&](const char *how) {
		// For may_drive to become true, the lambda has to run through queue_free() on $Sign, so
		// the sign must be there for _ready and for this call. Afterwards it is gone and the bomb
		// must have stayed silent.
		EXPECT_TRUE(scene()->get("may_drive")) << how;
		EXPECT_FALSE(scene()->get("has_exploded")) << how;
		EXPECT_FALSE(in_scene("Sign")) << how;
	});
}

// The nest was empty, and the boss has come.
TEST_F(ScriptsOfTheirOwnTest, SendNobodyAgainWhoWasBeaten) {
	Node *top = level_for_wasps();
	below(top, "Timer", "Nest", {{"wait_time", 0.1}});
	below(top, "Timer", "Boss", {{"wait_time", 0.1}, {"one_shot", true}});
	put("Wasps", top);
	// The nest sends at the end of the frame and counts in metadata until it stops itself at 2,
	// and the boss comes once. That makes three wasps within half a second.
	top->set_script(compiled("extends Node2D\nfunc send(): $Wasps.add_child(load('res://wasp.tscn').instantiate())\n"
							 "func _ready():\n\t$Boss.timeout.connect(send)\n\t$Boss.start()\n"
							 "\t$Nest.timeout.connect(func():\n\t\tsend.call_deferred()\n"
							 "\t\tset_meta('sent', get_meta('sent', 0) + 1)\n"
							 "\t\tif get_meta('sent') == 2: $Nest.stop())\n\t$Nest.start()\n"));
	enter(top);
	run(0.5);
	ASSERT_EQ(in_scene("Wasps")->get_child_count(), 3);
	// get_children() returns an array of its own, so freeing the wasps while going through it
	// doesn't disturb the loop.
	for (const Variant &each : in_scene("Wasps")->get_children()) {
		memdelete(Object::cast_to<Node>(each));
	}
	save();
	const auto expect = [&](const char *how) {
		run(0.5);
		// The timers' ends may be heard again as the level returns, but none of the three may be
		// left by that. The half second also covers a nest that had started anew.
		EXPECT_EQ(in_scene("Wasps")->get_child_count(), 0) << how;
	};
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
}

// Else he would vanish with the next way through a door, and the race wouldn't begin.
TEST_F(ScriptsOfTheirOwnTest, KnowBehindALoadedGameWhomATimerHasSent) {
	Node *top = level_for_wasps();
	below(top, "Timer", "Wave", {{"wait_time", 0.1}, {"one_shot", true}});
	below(top, "Timer", "Start", {{"wait_time", 0.2}, {"one_shot", true}});
	// The wave is started only while the metadata "sent" is missing, so it comes on the first
	// visit and on no other. The start of the race has to run down on each visit.
	top->set_script(compiled("extends Node2D\nvar races := false\nfunc _ready():\n"
							 "\t$Wave.timeout.connect(func(): add_child(load('res://wasp.tscn').instantiate()))\n"
							 "\t$Start.timeout.connect(func(): races = true)\n\t$Start.start()\n"
							 "\tif not has_meta('sent'): $Wave.start()\n\tset_meta('sent', true)\n"));
	enter(top);
	run(0.4);
	save();
	expect_loaded([&](const char *how) {
		EXPECT_TRUE(in_scene("Wasp")) << how;
		change(CAVE);
		change(LEVEL);
		run(0.3);
		// On this visit the script doesn't send the wasp again, because "sent" is set. She can be
		// there only if she was remembered as someone who had joined the level, and that has to
		// work from a loaded game too.
		EXPECT_TRUE(in_scene("Wasp")) << how;
		EXPECT_TRUE(scene()->get("races")) << how;
	});
}

// He would fall once the lift set out from its place in the file. But a spawner isn't to send all of its enemies once more.
TEST_F(ScriptsOfTheirOwnTest, HaveTheHeroStandOnTheirLift) {
	// Each script moves the lift 100 down and 100 up again in two seconds: in one endless tween,
	// in one with rests and relative ways, and in a loop that makes a new tween for each way. The
	// last has no endless tween that could be moved on to a certain time.
	const std::pair<const char *, const char *> cases[] = {
			{"for ever",
					"\tvar ways = create_tween().set_loops().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS)\n"
					"\tways.tween_property(self, 'position:y', 100.0, 1.0)\n"
					"\tways.tween_property(self, 'position:y', 0.0, 1.0)\n"},
			{"for ever, with a rest",
					"\tvar ways = create_tween().set_loops().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS)\n"
					"\tfor way in [100.0, -100.0]:\n\t\tways.tween_interval(0.2)\n"
					"\t\tways.tween_property(self, 'position:y', way, 0.8).as_relative()\n"},
			{"one way after the other",
					"\twhile true:\n\t\tawait go(100)\n\t\tawait go(-100)\n"
					"func go(way):\n"
					"\tvar tween = create_tween().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS)\n"
					"\ttween.tween_property(self, 'position:y', position.y + way, 1.0)\n"
					"\tawait tween.finished\n"},
	};
	for (const auto &[goes, ways] : cases) {
		SCOPED_TRACE(goes);
		Node *top = put("Level");
		Node *lift = below(top, "AnimatableBody2D", "Lift");
		below(lift, "CollisionShape2D", "Shape", {{"shape", rectangle(60, 10)}});
		// A second endless tween works beside the first and counts up every 0.1. By 1.4 it has
		// counted about 14, and moving the lift ahead on loading must not bring all these calls
		// again.
		lift->set_script(compiled("extends AnimatableBody2D\nvar sent := 0\nfunc _ready():\n"
								  "\tcreate_tween().set_loops().tween_callback(func(): sent += 1).set_delay(0.1)\n" +
				std::string(ways)));
		Node *hero = below(top, "CharacterBody2D", "Hero", {{"position", Vector2(0, -14)}});
		below(hero, "CollisionShape2D", "Shape", {{"shape", rectangle(12, 16)}});
		hero->set_script(compiled("extends CharacterBody2D\nfunc _physics_process(delta):\n"
								  "\tvelocity.y += 980 * delta\n\tmove_and_slide()\n"));
		enter(top);
		run(1.4);
		// The hero is 16 high and the lift 10, so he stands 8 + 5 = 13 above its centre. Without
		// this check a hero who had fallen off before the save would make the rest meaningless.
		ASSERT_LT(std::abs(place_of("Hero").y - place_of("Lift").y + 13), 3);
		const double height = place_of("Lift").y;
		save();
		expect_loaded([&](const char *how) {
			// 20 is about 0.2 of travel at 100 a second, which leaves room for the few steps that
			// a load takes. A lift that set out from its place in the file would be at about 0.
			EXPECT_LT(std::abs(place_of("Lift").y - height), 20) << how;
			EXPECT_LT(int(in_scene("Lift")->get("sent")), 3) << how;
			double lowest = 0;
			// Twenty looks of 0.2 cover 4 seconds, two whole rounds. The hero has to ride along
			// all the time, also at the turning points.
			for (int step = 0; step < 20; step++) {
				run(0.2);
				EXPECT_LT(std::abs(place_of("Hero").y - place_of("Lift").y + 13), 5) << how;
				lowest = std::max(lowest, double(place_of("Lift").y));
			}
			// With a look every 0.2, the nearest one to the turning point is up to 0.1 away, so
			// the lowest place seen lies between about 90 and 100. A lift with shifted ways would
			// turn somewhere else.
			EXPECT_NEAR(lowest, 90, 11) << how;
		});
	}
}

// He would stand up in it.
TEST_F(ScriptsOfTheirOwnTest, FindTheRoofAboveAHeroWhoCreepsInTheirFirstStep) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	// The roof's centre is at -30 and it is 10 high, so it reaches from -35 to -25, within the 50
	// that the ray looks upward from 0.
	below(below(top, "StaticBody2D", "Roof", {{"position", Vector2(0, -30)}}), "CollisionShape2D", "Shape",
			{{"shape", rectangle(60, 10)}});
	Node *creeper = below(top, "CharacterBody2D", "Creeper");
	below(creeper, "RayCast2D", "Ray", {{"target_position", Vector2(0, -50)}});
	// The script notes the ray's answer in each physics step, and after a load the list begins
	// empty. The first entry is thus the answer in the very first step, when a ray below its
	// parent hasn't yet been updated by a step of its own.
	creeper->set_script(compiled("extends CharacterBody2D\nvar finds := []\n"
								 "func _physics_process(_delta): finds.append($Ray.is_colliding())\n"));
	enter(top);
	run(0.1);
	save();
	expect_loaded(
			[&](const char *how) { EXPECT_TRUE(Array(in_scene("Creeper")->get("finds"))[0].booleanize()) << how; });
}

// Else nobody could jump from one to the other any more.
TEST_F(ScriptsOfTheirOwnTest, HaveTheirPlatformMeetOneThatAClipMoves) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	Node *ferry = below(top, "AnimatableBody2D", "Ferry", {{"sync_to_physics", false}});
	const Ref<Resource> clip = make("Animation");
	clip->set("length", 2.0);
	// The clip loops over two seconds, with y at 0, 100 and 0 again at the full seconds. The lever
	// below moves the lift by the same 100 a second, but with a tween and through a remote
	// transform, so the two have to be brought to the same time separately.
	clip->set("loop_mode", 1);
	clip->call("track_set_path", clip->call("add_track", 0), NodePath(".:position:y"));
	for (int i = 0; i < 3; i++) {
		clip->call("track_insert_key", 0, double(i), i == 1 ? 100.0 : 0.0);
	}
	const Ref<Resource> clips = make("AnimationLibrary");
	clips->call("add_animation", "sail", clip);
	Node *player = below(ferry, "AnimationPlayer", "Player");
	player->call("add_animation_library", "", clips);
	player->set("autoplay", "sail");
	below(top, "AnimatableBody2D", "Lift", {{"sync_to_physics", false}});
	Node *lever = put("Lever", top);
	below(lever, "RemoteTransform2D", "RemoteTransform2D", {{"remote_path", NodePath("../../Lift")}});
	lever->set_script(compiled("extends Node2D\nfunc _ready():\n\tvar ways = create_tween().set_loops()\n"
							   "\tways.tween_property($RemoteTransform2D, 'position:y', 100.0, 1.0)\n"
							   "\tways.tween_property($RemoteTransform2D, 'position:y', 0.0, 1.0)\n"));
	enter(top);
	const auto expect = [&](const char *how) {
		run(0.1);
		// 8 is 0.08 of a second of travel. If just one of them went on from its saved time and the
		// other from the beginning, they would be much further apart.
		EXPECT_LT(std::abs(place_of("Lift").y - place_of("Ferry").y), 8) << how;
	};
	run(0.7);
	expect("at first");
	save();
	expect_loaded(expect);
	// Two visits, with some time between them, so that a small error that adds up with each return
	// would show as well.
	for (int visit = 0; visit < 2; visit++) {
		change(CAVE);
		change(LEVEL);
		expect("behind a door");
		run(0.3);
	}
}

// But who rolls has the shape of a ball only for that, and what was bought elsewhere since is known in _ready.
TEST_F(ScriptsOfTheirOwnTest, KeepTheRangeOfATowerThatTheyHaveUpgraded) {
	// loaded and behind_a_door are the radius of Range. In the third case play() sets 50, which a
	// loaded game keeps, but _ready takes 70 from what was bought in the meantime. In the fourth
	// only the ball's shape changes, so Range stays at 10. The last has no script, isn't saved at
	// all, and its 0 isn't used.
	const struct {
		const char *script;
		double loaded, behind_a_door;
	} cases[] = {
			{"func play(): $Range/Shape.shape.radius = 50", 50, 50},
			{"func play():\n\t$Range/Shape.shape = CircleShape2D.new()\n\t$Range/Shape.shape.radius = 50", 50, 50},
			{"func _ready(): $Range/Shape.shape.radius = get_tree().get_meta('bought', 20)\n"
			 "func play(): $Range/Shape.shape.radius = 50",
					50, 70},
			{"func play(): $Ball/Shape.shape.radius = 50", 10, 10},
			// A game without scripts.
			{"", 0, 10},
	};
	for (const auto &[script, loaded, behind_a_door] : cases) {
		SCOPED_TRACE(script);
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		Node *tower = put("Tower", top);
		for (const auto &[type, name] : {std::pair("Area2D", "Range"), {"StaticBody2D", "Ball"}}) {
			const Ref<Resource> shape = circle(10);
			// Local to scene means that each instance of the level gets its own copy of the shape.
			// A shared one would keep the radius of 50 from the visit before and hide whether
			// anything was restored.
			shape->set_local_to_scene(true);
			below(below(tower, type, name), "CollisionShape2D", "Shape", {{"shape", shape}});
		}
		if (*script) {
			tower->set_script(compiled("extends Node2D\n" + std::string(script)));
		}
		const auto reach = [&](const char *of) {
			return double(in_scene("Tower")->get_node_or_null(NodePath(of))->get_indexed(NodePath("shape:radius")));
		};
		enter(top);
		if (*script) {
			in_scene("Tower")->call("play");
			save();
			expect_loaded([&](const char *how) {
				EXPECT_EQ(reach("Range/Shape"), loaded) << how;
				// The ball must be back at 10 in all the cases, also in the one in which play()
				// made it 50.
				EXPECT_EQ(reach("Ball/Shape"), 10) << how;
			});
		} else {
			in_scene("Tower/Range/Shape")->set_indexed(NodePath("shape:radius"), 50);
		}
		change(CAVE);
		// The number is kept on the tree, which stays through all changes of scene, and is set
		// while the level is away. It is removed again so that the next case finds nothing bought.
		tree->set_meta("bought", 70);
		change(LEVEL);
		EXPECT_EQ(reach("Range/Shape"), behind_a_door);
		tree->remove_meta("bought");
	}
}

// The player has read on a note how the safe is opened.
TEST_F(ScriptsOfTheirOwnTest, ChooseTheSameByChanceInALoadedGame) {
	const Ref<GDScript> chooses = compiled("extends Node2D\nvar code := 0\nfunc _ready(): code = randi()\n");
	// The safe comes before the hero and the chest after him, so the two numbers are drawn on both
	// sides of the node that has the machine.
	Node *top = put("Level");
	put("Safe", top)->set_script(chooses);
	put("Hero", top, Vector2(), hero_design);
	put("Chest", top)->set_script(chooses);
	enter(top);
	const auto code_of = [&](const char *p_name) { return int64_t(in_scene(p_name)->get("code")); };
	const int64_t safe = code_of("Safe"), chest = code_of("Chest");
	save();
	std::set<int64_t> later;
	expect_loaded([&](const char *how) {
		EXPECT_EQ(code_of("Safe"), safe) << how;
		EXPECT_EQ(code_of("Chest"), chest) << how;
		// Draws another number after each load. If the generator were left where the level had
		// begun, both loads would go on with the same numbers, and the set would hold one entry
		// and not two.
		later.insert(UtilityFunctions::randi());
	});
	EXPECT_EQ(later.size(), 2u);
}

// Adds nothing to the fixture. GoogleTest names a suite after its fixture, so the test below gets
// a suite of its own.
class FreshScriptsOfTheirOwnTest : public ScriptsOfTheirOwnTest {};

// There is no title, and the safe is ready before the first machine.
TEST_F(FreshScriptsOfTheirOwnTest, ChooseTheSameByChanceAsInTheGamesFirstScene) {
	Node *top = put("Level");
	// Siblings become ready in their order in the tree, so the safe draws its number before
	// anything below the hero is ready. Whatever is needed to draw it again must have been noted
	// by then.
	put("Safe", top)->set_script(compiled("extends Node2D\nvar code := 0\nfunc _ready(): code = randi()\n"));
	put("Hero", top, Vector2(), hero_design);
	file(LEVEL, top);
	change(LEVEL);
	const Variant code = in_scene("Safe")->get("code");
	save();
	expect_loaded([&](const char *how) { EXPECT_EQ(in_scene("Safe")->get("code"), code) << how; });
}

// The button that has begun the level is hidden in a loaded game, and nobody could press it again.
TEST_F(ScriptsOfTheirOwnTest, LetTheHeroGoWhoWaitsForTheStart) {
	// Each script holds the hero back in another way. The third waits for a clip that ends by
	// itself, so its begin() has nothing to do and he should be free before the test gets there.
	const struct {
		const char *waits, *begins;
	} cases[] = {
			{"$Hero.process_mode = PROCESS_MODE_DISABLED", "$Hero.process_mode = PROCESS_MODE_INHERIT"},
			{"$Hero.set_physics_process(false)", "$Hero.set_physics_process(true)"},
			{"$Hero.can_move = false\n\t$Hero.play('appear')\n\tawait $Hero.animation_finished\n\t$Hero.can_move = "
			 "true",
					"pass"},
	};
	const Ref<Resource> frames = make("SpriteFrames");
	frames->call("add_animation", "appear");
	// animation_finished is emitted only for an animation that doesn't loop. The single empty
	// frame makes it a short one that is over within the 0.3 below.
	frames->call("set_animation_loop", "appear", false);
	frames->call("add_frame", "appear", Ref<Resource>());
	for (const auto &each : cases) {
		Node *top = put("Level");
		below(top, "AnimatedSprite2D", "Hero", {{"sprite_frames", frames}})
				->set_script(compiled("extends AnimatedSprite2D\nvar can_move := true\n"
									  "func _physics_process(_delta): position.x += int(can_move)\n"));
		top->set_script(compiled("extends Node2D\nfunc _ready():\n\t" + std::string(each.waits) +
				"\nfunc begin(): " + each.begins + "\n"));
		enter(top);
		run(0.3);
		scene()->call("begin");
		save();
		expect_loaded([&](const char *how) {
			const Vector2 before = place_of("Hero");
			run(0.2);
			// The script adds 1 to x in each physics step while can_move is true, so he moves only
			// if his processing, his process mode and his variable are all as they should be.
			// Being compared with his place just before, he need not be at a certain x.
			EXPECT_GT(place_of("Hero").x, before.x) << each.waits << " " << how;
		});
	}
}

// But whatever would let a hero go on may be lost.
TEST_F(ScriptsOfTheirOwnTest, HaveABeatenWolfLieThereAndASawStandStill) {
	const Ref<Script> runs = compiled("extends CharacterBody2D\nfunc _physics_process(_delta): position.x += 1\n");
	Node *wolf = memnew(CharacterBody2D);
	wolf->set_name("Wolf");
	wolf->set_script(runs);
	file("res://running_wolf.tscn", wolf);
	Node *top = put("Level");
	for (const char *name : {"Hero", "Saw", "Guard"}) {
		// All of them share one script, so nothing in the script itself tells the hero from the
		// saw. The machine that is added to him below is the difference.
		below(top, "CharacterBody2D", name)->set_script(runs);
	}
	top->get_node<Node>("Hero")->add_child(machine_for(hero_design));
	top->set_script(compiled("extends Node2D\nfunc _ready(): $Guard.set_physics_process(false)"));
	enter(top);
	scene()->add_child(instance_of("res://running_wolf.tscn"));
	// Hero, Saw and Wolf are stopped, and Guard, whom _ready stops, is set going. Of these four,
	// the hero alone is expected to come back with the opposite of what is set here.
	for (const auto &[name, runs_by_now] :
			{std::pair("Hero", false), {"Saw", false}, {"Wolf", false}, {"Guard", true}}) {
		in_scene(name)->set_physics_process(runs_by_now);
	}
	save();
	const auto expect = [&](const char *how) {
		// The hero has to be able to move, whatever stopped him. Saw and Wolf stay as they were
		// left, and Guard keeps running although _ready has stopped him again.
		EXPECT_TRUE(in_scene("Hero")->is_physics_processing()) << how;
		EXPECT_FALSE(in_scene("Saw")->is_physics_processing()) << how;
		EXPECT_FALSE(in_scene("Wolf")->is_physics_processing()) << how;
		EXPECT_TRUE(in_scene("Guard")->is_physics_processing()) << how;
	};
	change(CAVE);
	change(LEVEL);
	run(0.1);
	expect("behind a door");
	expect_loaded(expect);
}

// The player has pressed Start before he left, and doesn't see it again. But a countdown ends by itself.
TEST_F(ScriptsOfTheirOwnTest, WaitForTheStartOnlyOnTheFirstVisit) {
	// waits is what _ready does to hold the game up, and goes is the method called on the Start
	// button when the player has pressed it. In the fifth row the new day opens a summary that the
	// player hasn't seen, so there the pause has to stay.
	const struct {
		const char *waits, *goes;
		bool is_paused = false;
	} cases[] = {
			{"get_tree().paused = true", "hide"},
			{"get_tree().paused = true", "queue_free"},
			{"$Start.hide()\n\tget_tree().paused = true", "hide"},
			{"get_tree().paused = true", "show"},
			{"get_tree().paused = true\n\tif $/root/Game.is_new_day: $Summary.show()", "hide", true},
			{"$Hero.hide()", "hide"},
			{"$Hero.set_physics_process(false)", "hide"},
			{"$Hero.process_mode = PROCESS_MODE_DISABLED", "hide"},
			{"$Hero/Shape.disabled = true", "queue_free"},
	};
	Node *game = autoload("Game", compiled("extends Node\nvar is_new_day := false"));
	for (const auto &[waits, goes, is_paused] : cases) {
		// One autoload serves all the rows, so the flag has to be put back before each. It is
		// false on the first visit and becomes true while the level is away.
		game->set("is_new_day", false);
		SCOPED_TRACE(std::string(waits) + ", " + goes);
		Node *top = put("Level"), *hero = below(top, "CharacterBody2D", "Hero");
		hero->set_script(compiled("extends CharacterBody2D\nfunc _physics_process(_delta): pass"));
		hero->add_child(machine_for(hero_design));
		below(hero, "CollisionShape2D", "Shape");
		for (const char *button : {"Start", "Summary"}) {
			below(top, "Button", button, {{"process_mode", Node::PROCESS_MODE_ALWAYS}});
		}
		top->get_node<Control>("Summary")->hide();
		top->set_script(compiled(std::string("extends Node2D\nfunc _ready():\n\t") + waits));
		enter(top);
		// Does what the button's press would do to the pause. The other ways to wait aren't undone
		// by the test, so the hero must come free on the second visit without that.
		tree->set_pause(false);
		in_scene("Start")->call(goes);
		in_scene("Hero")->set("position", Vector2(50, 0));
		change(CAVE);
		game->set("is_new_day", true);
		change(LEVEL);
		EXPECT_EQ(tree->is_paused(), is_paused);
		tree->set_pause(false);
		EXPECT_EQ(in_scene("Hero")->get("visible"), Variant(true));
		// All the ways to hold him back are checked in each row, so a row that wakes him in one
		// respect and leaves him stuck in another can't pass.
		EXPECT_TRUE(in_scene("Hero")->is_physics_processing() && in_scene("Hero")->can_process());
		EXPECT_EQ(in_scene("Hero/Shape")->get("disabled"), Variant(false));
	}
	memdelete(game);
}

// But gold is as much as the player has now, and a pause menu in which he saved is shut.
TEST_F(ScriptsOfTheirOwnTest, HaveShownWhatIsNewSince) {
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	// Gold is set at the end of the frame, later than the other lines of _ready, and Tile gets a
	// place by chance. Neither may be mistaken for something that the player has done.
	screen->set_script(compiled(
			"extends CanvasLayer\nfunc _ready():\n\t$Hint.text = 'Find the "
			"key'\n\t$Gold.set_deferred('text', '5 gold')\n"
			"\t$Hearts.text = '***'\n\t$Shop.disabled = true\n\t$Key.hide()\n\t$Menu.hide()\n\t$Tile.position.x = "
			"randf()\n\t$Lamp.toggled.connect(func(_on): pass)\n"));
	for (const auto &[type, name] : std::initializer_list<std::pair<const char *, const char *>>{{"Label", "Hint"},
				 {"Label", "Gold"}, {"Label", "Hearts"}, {"Button", "Shop"}, {"ColorRect", "Key"},
				 {"ColorRect", "Tile"}, {"CheckBox", "Lamp"}}) {
		below(screen, type, name);
	}
	// The menu runs on in a pause and is open at the save, like one in which the player saves.
	// That sets it apart from Key, which _ready hides in the same way.
	below(screen, "Panel", "Menu", {{"process_mode", Node::PROCESS_MODE_ALWAYS}});
	enter(top);
	in_scene("Screen/Hint")->set("text", "Go to the shop");
	in_scene("Screen/Gold")->set("text", "9 gold");
	in_scene("Screen/Hearts")->set("text", "**");
	in_scene("Screen/Shop")->set("disabled", false);
	in_scene("Screen/Key")->set("visible", true);
	in_scene("Screen/Menu")->set("visible", true);
	in_scene("Screen/Tile")->set("position", Vector2(40, 0));
	in_scene("Screen/Lamp")->set("button_pressed", true);
	tree->set_pause(true);
	save();
	expect_loaded([&](const char *how) {
		// Hint, Shop, Key, Tile and Lamp stay as play has left them. Gold and Hearts show an
		// amount that _ready writes anew, so the script's "5 gold" and "***" win over "9 gold" and
		// "**", and the menu is shut.
		EXPECT_EQ(in_scene("Screen/Hint")->get("text"), Variant("Go to the shop")) << how;
		EXPECT_EQ(in_scene("Screen/Gold")->get("text"), Variant("5 gold")) << how;
		EXPECT_EQ(in_scene("Screen/Hearts")->get("text"), Variant("***")) << how;
		EXPECT_EQ(in_scene("Screen/Shop")->get("disabled"), Variant(false)) << how;
		EXPECT_EQ(in_scene("Screen/Key")->get("visible"), Variant(true)) << how;
		EXPECT_EQ(in_scene("Screen/Tile")->get("position"), Variant(Vector2(40, 0))) << how;
		EXPECT_EQ(in_scene("Screen/Lamp")->get("button_pressed"), Variant(true)) << how;
		EXPECT_EQ(in_scene("Screen/Menu")->get("visible"), Variant(false)) << how;
	});
}

// He has read it, and its button is gone.
TEST_F(ScriptsOfTheirOwnTest, OpenNoPageAgainThatPausesTheGame) {
	Node *top = put("Level");
	put("Page", top);
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\t$Page.show()\n\tget_tree().paused = true\n"));
	enter(top);
	// Makes sure that _ready did pause the game at first. Otherwise the check for no pause after
	// the load would prove nothing.
	ASSERT_TRUE(tree->is_paused());
	tree->set_pause(false);
	// Closing the page and ending the pause are two separate steps, and the loaded level's _ready
	// undoes both. Either one left over would be wrong: a pause without a page couldn't be ended
	// by the player.
	in_scene("Page")->set("visible", false);
	run(0.1);
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	EXPECT_FALSE(tree->is_paused());
	EXPECT_EQ(in_scene("Page")->get("visible"), Variant(false));
}

// They ask in _ready how far the story has come. Where they decide as before, all is as the player has left it.
TEST_F(ScriptsOfTheirOwnTest, DecideAnewWhoIsThereByNow) {
	Node *story = autoload("Story", compiled("extends Node\nvar chapter := 1"));
	file("res://knight.tscn", put("Knight"));
	file("res://Part1.tscn", put("Part1"));
	file("res://Part2.tscn", put("Part2"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Guard", "Gate", "Smith", "Lamp"}) {
		put(name, top);
	}
	below(top, "Label", "Sign");
	Node *mayor = below(top, "Area2D", "Mayor");
	below(mayor, "CollisionShape2D", "Shape");
	// The script decides by the chapter in many ways: places, deferred properties, added and freed
	// nodes, texts. Lamp is the exception, since it is hidden in every chapter, so nothing new is
	// decided about it.
	top->set_script(compiled(
			"extends Node2D\nfunc _ready():\n\tvar chapter = $/root/Story.chapter\n"
			"\t$Mayor.position.x = chapter * 100\n\t$Mayor.set_deferred('monitorable', chapter > 1)\n"
			"\t$Mayor/Shape.set_deferred('disabled', chapter == 1)\n"
			"\tif chapter > 1: add_child(load('res://knight.tscn').instantiate())\n"
			"\tadd_child(load('res://Part%d.tscn' % mini(chapter, 2)).instantiate())\n"
			"\tif chapter == 1: $Guard.queue_free()\n\tif chapter > 1: $Gate.free()\n"
			"\t$Smith.visible = chapter > 1\n\t$Lamp.visible = false\n\t$Sign.text = 'Chapter %d' % chapter\n"));
	enter(top);
	EXPECT_FALSE(in_scene("Knight") || in_scene("Guard"));
	// The player lights the lamp. _ready puts it out on each visit, just as it did before, and so
	// the player's change has to win.
	in_scene("Lamp")->set("visible", true);
	for (int chapter = 2; chapter < 4; chapter++) {
		change(CAVE);
		story->set("chapter", chapter);
		change(LEVEL);
		// In chapter 2, Guard is back because he is no longer freed, and Part2 stands in the place
		// of Part1. Chapter 3 gives the same answers, as mini(3, 2) is 2, and must neither lose
		// the knight nor bring another.
		EXPECT_TRUE(in_scene("Knight") && in_scene("Guard") && in_scene("Part2")) << chapter;
		EXPECT_FALSE(in_scene("Part1") || in_scene("Gate")) << chapter;
		EXPECT_EQ(in_scene("Smith")->get("visible"), Variant(true)) << chapter;
		EXPECT_EQ(in_scene("Lamp")->get("visible"), Variant(true)) << chapter;
		EXPECT_EQ(in_scene("Sign")->get("text"), Variant(vformat("Chapter %d", chapter))) << chapter;
		EXPECT_EQ(place_of("Mayor"), Vector2(float(chapter) * 100, 0));
		EXPECT_TRUE(in_scene("Mayor")->get("monitorable")) << chapter;
		EXPECT_FALSE(in_scene("Mayor/Shape")->get("disabled")) << chapter;
	}
	// The chapter stays at 3, so _ready adds a knight again as it did on the last visit. As that
	// one was beaten, the new one has to go.
	memdelete(in_scene("Knight"));
	change(CAVE);
	change(LEVEL);
	EXPECT_FALSE(in_scene("Knight")) << "was beaten";
	memdelete(story);
}

// As the game was saved, the story had come further than the level showed. So nobody has seen yet what they decide as that is loaded.
TEST_F(ScriptsOfTheirOwnTest, DecideAnewAlsoBehindALoadedGame) {
	Node *story = autoload("Story", compiled("extends Node\nvar chapter := 1"));
	file("res://knight.tscn", put("Knight"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(below(top, "Area2D", "Smith"), "CollisionShape2D", "Shape");
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\tvar is_late = $/root/Story.chapter > 1\n"
							 "\t$Smith.visible = is_late\n\t$Smith/Shape.disabled = not is_late\n"
							 "\tif is_late: add_child(load('res://knight.tscn').instantiate())\n"));
	enter(top);
	// The story moves on while the level is open and its _ready has long been over. The save thus
	// holds a level of chapter 1 and a story of chapter 2.
	story->set("chapter", 2);
	save();
	expect_loaded([&](const char *how) {
		// Straight after the load the player sees the level as he left it, without the knight.
		// Only on the next visit does the decision for chapter 2 show, with Smith visible, his
		// shape enabled and the knight there.
		EXPECT_FALSE(in_scene("Knight")) << how;
		change(CAVE);
		change(LEVEL);
		EXPECT_TRUE(in_scene("Smith")->get("visible")) << how;
		EXPECT_FALSE(in_scene("Smith/Shape")->get("disabled")) << how;
		EXPECT_TRUE(in_scene("Knight")) << how;
	});
	memdelete(story);
}

// He opens them in _ready, and once more as he dies. But whether the knight is there, the story decides, whoever else is gone.
TEST_F(ScriptsOfTheirOwnTest, LeaveTheBarsOfABeatenBossOpen) {
	Node *story = autoload("Story", compiled("extends Node\nvar chapter := 1"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Bars", "Knight"}) {
		below(below(top, "StaticBody2D", name), "CollisionShape2D", "Shape");
	}
	below(below(top, "CanvasLayer", "Screen"), "ProgressBar", "Health");
	// The boss opens the bars in his own _ready, through paths that go up two levels. Once he is
	// gone, this code runs for nobody, and still its effect on the bars has to stay.
	write("extends Node2D\nfunc _ready():\n\t$'../../Bars'.hide()\n\t$'../../Bars/Shape'.disabled = true\n"
		  "\t$'../../Screen/Health'.hide()\n",
			"user://arena_boss.gd");
	write("extends Node2D\nfunc _ready(): hide()\n", "user://coin.gd");
	put("Boss", put("Arena", top))->set_script(ResourceLoader::get_singleton()->load("user://arena_boss.gd"));
	put("Chapter", top)
			->set_script(compiled("extends Node2D\nfunc _ready():\n\tif $/root/Story.chapter == 1:\n"
								  "\t\t$'../Knight'.hide()\n\t\t$'../Knight/Shape'.disabled = true\n"));
	put("Coin", top)->set_script(ResourceLoader::get_singleton()->load("user://coin.gd"));
	// In one round the boss alone is freed, in the other the whole arena with him in it. Then not
	// even the node below which he stood is left.
	for (const char *last : {"Arena/Boss", "Arena"}) {
		for (const bool is_loaded : {false, true}) {
			SCOPED_TRACE(vformat("%s is gone, loaded: %s", last, is_loaded).utf8().get_data());
			story->set("chapter", 1);
			// Each round gets a copy, so the tree that was built above stays whole for the next
			// one. It never enters a tree itself and is freed at the end.
			enter(top->duplicate());
			memdelete(in_scene(last));
			memdelete(in_scene("Coin"));
			if (is_loaded) {
				save();
				load_the_next_day(LEVEL);
				run(0.1);
			}
			// The knight is hidden in chapter 1 and visible in 2, as a script that still exists
			// decides. The repeated 2 shows that the answer is the same on a visit on which
			// nothing has changed.
			for (const int chapter : {1, 2, 2}) {
				change(CAVE);
				story->set("chapter", chapter);
				change(LEVEL);
				EXPECT_FALSE(in_scene("Bars")->get("visible")) << chapter;
				EXPECT_TRUE(in_scene("Bars/Shape")->get("disabled")) << chapter;
				EXPECT_FALSE(in_scene("Screen/Health")->get("visible")) << chapter;
				EXPECT_EQ(in_scene("Knight")->get("visible"), Variant(chapter == 2)) << chapter;
				EXPECT_EQ(in_scene("Knight/Shape")->get("disabled"), Variant(chapter == 1)) << chapter;
			}
		}
	}
	memdelete(top);
	memdelete(story);
}

TEST_F(ScriptsOfTheirOwnTest, OpenADoorOnceTheKeyWasFound) {
	// opens is one line that opens a door in _ready, now or at the end of the frame, and is_open
	// asks whether it worked. "position.y -= 60" is relative: on the third visit it must still be
	// -60 and not -120.
	const struct {
		const char *opens, *is_open;
	} cases[] = {
			{"$Shape.set_deferred('disabled', true)", "$Shape.disabled"},
			{"$Exit.set_deferred('monitoring', false)", "not $Exit.monitoring"},
			{"set_deferred('process_mode', PROCESS_MODE_DISABLED)", "not can_process()"},
			{"collision_layer = 0", "collision_layer == 0"},
			{"position.y -= 60", "position.y == -60"},
			{"$Picture.frame = 1", "$Picture.frame == 1"},
	};
	Node *game = autoload("Game", compiled("extends Node\nvar has_key := false"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	int count = 0;
	for (const auto &each : cases) {
		Node *door = below(top, "StaticBody2D", ("Door" + std::to_string(count++)).c_str());
		below(door, "CollisionShape2D", "Shape");
		below(door, "Area2D", "Exit");
		// Two frames are needed for frame 1 to be valid in the case that shows another picture.
		below(door, "Sprite2D", "Picture", {{"hframes", 2}});
		door->set_script(compiled("extends StaticBody2D\nfunc _ready():\n\tif $/root/Game.has_key: " +
				std::string(each.opens) + "\nfunc is_open(): return " + each.is_open));
	}
	// The flag as a number is 0 without the key and 1 with it, so the hinge's rotation is expected
	// to be (0, 1, 0) once the key is found.
	below(top, "Node3D", "Hinge")
			->set_script(compiled("extends Node3D\nfunc _ready(): rotation.y = float($/root/Game.has_key)"));
	// What is placed by chance stays where the player has pushed it, and a door that a machine has opened stays open.
	below(top, "Node2D", "Crate")
			->set_script(compiled("extends Node2D\nfunc _ready(): position.x = randi_range(1, 99)"));
	Node *gate = below(top, "StaticBody2D", "Gate");
	below(gate, "CollisionShape2D", "Shape");
	// The machine lies below the gate, so "../Shape" is the gate's own shape. It is disabled by a
	// machine and not by a script, and has nothing to do with the key.
	Node *opener = new_machine({{"template",
			design(Array::make(state("Open",
					Array::make(make("SCSetPropertyAction",
							{{"node_path", NodePath("../Shape")}, {"property", "disabled"}, {"value", true}})))))}});
	gate->add_child(opener);
	enter(top);
	run(0.1);
	in_scene("Crate")->set("position", Vector2(200, 0));
	change(CAVE);
	// The key is found between the first visit and the second, so all the doors were shut as the
	// player left. The remembered level says shut, and _ready says open.
	game->set("has_key", true);
	for (const char *visit : {"second", "third"}) {
		change(LEVEL);
		run(0.1);
		for (int i = 0; i < count; i++) {
			EXPECT_TRUE(in_scene(("Door" + std::to_string(i)).c_str())->call("is_open").booleanize())
					<< cases[i].opens << ", " << visit << " visit";
		}
		EXPECT_EQ(Vector3(in_scene("Hinge")->get("rotation")), Vector3(0, 1, 0)) << visit;
		EXPECT_EQ(place_of("Crate"), Vector2(200, 0)) << visit;
		EXPECT_TRUE(in_scene("Gate/Shape")->get("disabled").booleanize()) << visit;
		change(CAVE);
	}
	memdelete(game);
}

// A file has fewer digits than what its script says of it each time.
TEST_F(ScriptsOfTheirOwnTest, LeaveADrawbridgeDownAlsoWhereTheGameWasLoadedBehindTheDoor) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	put("Bridge", top)->set_script(compiled("extends Node2D\nfunc _ready(): rotation = deg_to_rad(-80)"));
	enter(top);
	// The player has let the bridge down to 0, while _ready turns it to -80 degrees, which is
	// about -1.396 in radians with many more digits. Both visits get the same value from the
	// script, so the 0 has to win.
	in_scene("Bridge")->set("rotation", 0.0);
	change(CAVE);
	// Saved while the level is away, so what was remembered of it goes through the file with its
	// rounded numbers. Compared digit by digit, the script's angle would look like a new decision.
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	change(LEVEL);
	EXPECT_EQ(in_scene("Bridge")->get("rotation"), Variant(0.0));
}

// An autoload knows the field, and lets it grow while the player sleeps in his house.
TEST_F(ScriptsOfTheirOwnTest, SowAFieldOnlyOnceAndLetItGrow) {
	Node *game = autoload("Game", compiled("extends Node\nvar plants := {}"));
	file("res://plant.tscn", put("Plant"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	const Ref<TileSet> tiles = make("TileSet");
	for (int stage = 1; stage < 3; stage++) {
		tiles->add_source(make("TileSetAtlasSource"), stage);
	}
	below(top, "TileMapLayer", "Soil", {{"tile_set", tiles}});
	// The autoload's dictionary says which plants there are and how far each has grown. _ready
	// draws them all from it, and sow() adds one to both, so on each return the drawn plants and
	// the remembered ones describe the same field twice.
	top->set_script(compiled(R"(extends Node2D
func _ready():
	for x in $/root/Game.plants: show_plant(x)
func show_plant(x):
	show_stage(x, $/root/Game.plants[x])
	add_child(load("res://plant.tscn").instantiate())
func show_stage(x, stage): $Soil.set_cell(Vector2i(x, 0), stage, Vector2i())
func sow(x):
	$/root/Game.plants[x] = 1
	show_plant(x)
func stages(): return $Soil.get_used_cells().map(func(cell): return $Soil.get_cell_source_id(cell))
func plants(): return get_children().filter(func(each): return "plant" in each.scene_file_path).size()
)"));
	enter(top);
	const auto expect = [&](const char *how, const Array &stages) {
		EXPECT_EQ(scene()->call("stages"), Variant(stages)) << how;
		// One plant belongs to each painted cell. A field that was sown again on top of the
		// remembered one would have the right cells but twice as many plants.
		EXPECT_EQ(scene()->call("plants"), Variant(stages.size())) << how;
	};
	scene()->call("sow", 0);
	scene()->call("sow", 1);
	change(CAVE);
	change(LEVEL);
	expect("on the same day", Array::make(1, 1));
	scene()->call("sow", 2);
	change(CAVE);
	// The Dictionary shares its content with the autoload's variable, so this line lets the plant
	// at 0 grow in the autoload itself.
	Dictionary(game->get("plants"))[0] = 2;
	change(LEVEL);
	expect("on the next day", Array::make(2, 1, 1));
	change(CAVE);
	// Takes away the plant at 1. Its cell and its node were there as the player left, and have to
	// be gone although no script removes them.
	Dictionary(game->get("plants")).erase(1);
	change(LEVEL);
	expect("once one has withered", Array::make(2, 1));
	scene()->call("sow", 3);
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	// As soil is that was watered, and dry again in the morning.
	for (const int each : {2, 3}) {
		// Changes the painted stage alone, and the autoload still says 1 for both cells. On the
		// next visit they have to follow the autoload again, back to 1.
		scene()->call("show_stage", each, 2);
	}
	change(CAVE);
	change(LEVEL);
	expect("once they have shrunk to what they were", Array::make(2, 1, 1));
	memdelete(game);
}

// Each time they make another one, with others in it, and the player comes back to the one that he knows.
TEST_F(ScriptsOfTheirOwnTest, LeaveADungeonAsItWas) {
	file("res://bat.tscn", put("Bat"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	const Ref<TileSet> tiles = make("TileSet");
	tiles->add_source(make("TileSetAtlasSource"), 1);
	below(top, "TileMapLayer", "Floor", {{"tile_set", tiles}});
	// randi() % 1 is 0 each time, so it changes nothing in the count, but _ready has drawn a
	// number by chance. The row of the tiles and the bats' y tell which visit made them: 4 for the
	// first, 7 for the second.
	top->set_script(compiled(R"(extends Node2D
func _ready():
	var many = $Floor.get_tree().root.get_meta("many") + randi() % 1
	for x in many:
		$Floor.set_cell(Vector2i(x, many), 1, Vector2i())
		var bat = load("res://bat.tscn").instantiate()
		bat.position = Vector2(x, many)
		add_child(bat)
func seen(): return [$Floor.get_used_cells().size(), get_children().filter(func(each): return each.position.y > 1).size()]
)"));
	tree->get_root()->set_meta("many", 4);
	enter(top);
	change(CAVE);
	tree->get_root()->set_meta("many", 7);
	change(LEVEL);
	run(0.1);
	// Four tiles and four bats are those of the first visit. 7 would be a new dungeon, 11 both of
	// them at once.
	EXPECT_EQ(scene()->call("seen"), Variant(Array::make(4, 4)));
	tree->get_root()->remove_meta("many");
}

// The player has planted some, and they know nothing of that. Nor do those whom he has beaten come again.
TEST_F(ScriptsOfTheirOwnTest, LeaveTheTreesThatThePlayerHasPlanted) {
	file("res://tree.tscn", put("Tree"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled(R"(extends Node2D
func plant(): add_child(load("res://tree.tscn").instantiate())
func _ready(): for i in get_tree().root.get_meta("many"): plant()
func trees(): return get_children().filter(func(each): return "tree" in each.scene_file_path)
)"));
	for (const bool are_planted : {true, false}) {
		tree->get_root()->set_meta("many", 3);
		// Each round begins with a copy, so the second doesn't inherit what was planted or cut in
		// the first.
		enter(Object::cast_to<Node>(top->duplicate()));
		if (are_planted) {
			scene()->call("plant");
			scene()->call("plant");
		} else {
			Object::cast_to<Node>(Array(scene()->call("trees"))[0])->queue_free();
		}
		run(0.1);
		change(CAVE);
		tree->get_root()->set_meta("many", 4);
		change(LEVEL);
		run(0.1);
		// Three trees and two that were planted make 5, and three without the one that is gone
		// make 2. _ready makes four on the second visit, which may neither add to the number nor
		// replace it.
		EXPECT_EQ(Array(scene()->call("trees")).size(), are_planted ? 5 : 2);
	}
	memdelete(top);
	tree->get_root()->remove_meta("many");
}

// As the scene comes again, those whom _ready has sent make room for those who were there.
TEST_F(ScriptsOfTheirOwnTest, SendNoNextWaveAsTheSceneComesAgain) {
	file("res://rat.tscn", put("Rat"));
	file("res://owl.tscn", put("Owl"));
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	put("Wave", top);
	// Each foe who leaves the tree is counted, and an empty wave calls the next one. Foes whom
	// _ready makes and who are taken away again on loading would go through the same count and
	// could bring the owls too early.
	top->set_script(compiled(R"(extends Node2D
var left := 0
func _ready(): send("rat", 3)
func send(kind, many):
	for i in many:
		var foe = load("res://%s.tscn" % kind).instantiate()
		foe.tree_exited.connect(count)
		$Wave.add_child(foe)
		left += 1
func count():
	left -= 1
	if is_inside_tree() and $Wave.get_child_count() == 0: send.call_deferred("owl", 2)
func beat(many): for i in many: $Wave.get_child(0).free()
func seen(): return [left] + $Wave.get_children().map(func(each): return each.scene_file_path.get_file())
)"));
	enter(top);
	const auto expect_again = [&](const Array &seen) {
		const auto expect = [&](const char *how) { EXPECT_EQ(scene()->call("seen"), Variant(seen)) << how; };
		run(0.1);
		expect("at first");
		save();
		expect_loaded(expect);
	};
	scene()->call("beat", 1);
	// 3 rats less 1 leave 2, in the script's count as well as in the tree. Without care for the
	// rats of _ready, the count would be wrong or owls would be among them.
	expect_again(Array::make(2, "rat.tscn", "rat.tscn"));
	scene()->call("beat", 2);
	run(0.1);
	save();
	expect_loaded([&](const char *how) {
		// Leaves out the script's count and compares just who is there: after the last two rats
		// were beaten, two owls and no rat.
		EXPECT_EQ(Array(scene()->call("seen")).slice(1), Array::make("owl.tscn", "owl.tscn")) << how;
	});
}

// An autoload knows the animals by their age, and some are bought and sold elsewhere. But a hound who was beaten stays so.
TEST_F(ScriptsOfTheirOwnTest, HaveThoseInTheBarnWhoBelongToThePlayer) {
	Node *game = autoload("Game", compiled("extends Node\nvar ages := []"));
	file("res://cow.tscn", put("Cow"));
	file("res://hound.tscn", put("Hound"));
	Node *top = put("Barn");
	put("Hero", top, Vector2(), hero_design);
	top->set_script(compiled(R"(extends Node2D
func _ready():
	for i in 2: add_child(load("res://hound.tscn").instantiate())
	for age in $/root/Game.ages:
		var cow = load("res://cow.tscn").instantiate()
		cow.position.x = age
		add_child(cow)
func all(kind): return get_children().filter(func(each): return kind in each.scene_file_path)
func ages(): return all("cow").map(func(cow): return int(cow.position.x))
)"));
	enter(top);
	// One of the two hounds is freed. _ready makes two on each visit, so one of them has to go
	// each time.
	Array(scene()->call("all", "hound"))[0].call("free");
	// The list passes through the cases one after the other: one cow, an older one and a new one,
	// both older, one sold, none left. The cows must match the list exactly on each visit, while
	// the number of hounds stays at 1.
	for (const Array &ages : {Array::make(1), Array::make(2, 1), Array::make(3, 2), Array::make(4), Array()}) {
		change(CAVE);
		game->set("ages", ages);
		change(LEVEL);
		EXPECT_EQ(scene()->call("ages"), Variant(ages));
		EXPECT_EQ(Array(scene()->call("all", "hound")).size(), 1) << as_text(ages);
	}
	memdelete(game);
}

// As for a net of ways. But what shows for a moment where one leads is no wall.
TEST_F(ScriptsOfTheirOwnTest, KnowTheRoadsThatWereBuilt) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "TileMapLayer", "Roads", {{"tile_set", make("TileSet")}});
	below(top, "TileMapLayer", "Ground", {{"tile_set", make("TileSet")}});
	below(top, "TileMapLayer", "Way", {{"tile_set", make("TileSet")}})
			->set_script(compiled("extends TileMapLayer\nvar walls := -1\n"
								  "func _ready(): walls = get_used_cells().size()\n"));
	// The level takes its roads from the painted cells as it becomes ready, so those cells must be
	// there before. Ground is painted anew by _ready with source 1, and the cells of source 2 that
	// play has set must show through that.
	top->set_script(compiled(R"(extends Node2D
var roads := []
func _ready():
	roads = $Roads.get_used_cells()
	for x in 9: $Ground.set_cell(Vector2i(x, 0), 1, Vector2i())
func build(x):
	$Ground.set_cell(Vector2i(x, 0), 2, Vector2i())
	$Roads.set_cell(Vector2i(x, 0), 1, Vector2i())
	roads = $Roads.get_used_cells()
	$Way.set_cell(Vector2i(x, 1), 1, Vector2i())
)"));
	enter(top);
	for (int length = 1; length < 3; length++) {
		scene()->call("build", length);
		const auto expect = [&](const char *how) {
			// After one call of build() there is one road, after two there are two. Cells that
			// were put back only after _ready would leave the list empty although the roads could
			// be seen.
			EXPECT_EQ(Array(scene()->get("roads")).size(), length) << how;
			EXPECT_EQ(Array(in_scene("Ground")->call("get_used_cells_by_id", 2)).size(), length) << how;
			// Way counts its cells in its own _ready and must find none, though build() has
			// painted some there. They aren't to be taken for walls.
			EXPECT_EQ(in_scene("Way")->get("walls"), Variant(0)) << how;
		};
		change(CAVE);
		change(LEVEL);
		expect("after a visit");
		save();
		expect_loaded(expect);
	}
}

// He wakes up elsewhere, and may die once more.
TEST_F(ScriptsOfTheirOwnTest, TellOfTheDeathOfAHeroEachTime) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design)->set_script(compiled("extends Node2D\nsignal died\n"));
	// The machine lies below Arena, so the path goes up two levels to the scene and from there to
	// the hero. The state Fighting waits for his signal, and Lost leads into the cave.
	const Ref<Resource> hears = make("SCEventOnSignalAction",
			{{"node_path", NodePath("../../Hero")}, {"signal_name", "died"}, {"event_name", "DIED"}});
	const Ref<Resource> leaves = make(CHANGE, {{"scene_path", CAVE}});
	put("Arena", top, Vector2(),
			design(Array::make(state("Fighting", Array::make(hears), Array::make(transition("DIED", "Lost"))),
					state("Lost", Array::make(leaves)))));
	enter(top);
	for (int death = 0; death < 2; death++) {
		// The arena was in Lost as the scene was left. If that were kept, the level would either
		// lead straight out again or no longer listen, so it has to begin in Fighting.
		EXPECT_EQ(state_of("Arena"), "Fighting") << death;
		in_scene("Hero")->emit_signal("died");
		run(0.2);
		EXPECT_FALSE(in_scene("Arena")) << death;
		change(LEVEL);
	}
}

// Another camera had shown how he drove away, and no script switches it off.
TEST_F(ScriptsOfTheirOwnTest, SeeThroughTheEyesOfWhoeverComesBack) {
	Node *top = put("Level");
	below(put("Hero", top, Vector2(), hero_design), "Camera2D", "Eyes");
	below(top, "Camera2D", "Car");
	top->set_script(compiled("extends Node2D"));
	enter(top);
	// The hero's camera comes first in the tree and is the one in use at the beginning. That is
	// what a return through a door has to find again.
	ASSERT_TRUE(in_scene("Hero/Eyes")->call("is_current"));
	in_scene("Car")->call("make_current");
	// The save is made while the car's camera is in use, and the visit to the cave comes after it.
	// So the two checks differ on purpose: the door gives the hero's view, the loaded game that of
	// the moment of saving.
	save();
	change(CAVE);
	change(LEVEL);
	EXPECT_TRUE(in_scene("Hero/Eyes")->call("is_current"));
	expect_loaded([&](const char *how) { EXPECT_TRUE(in_scene("Car")->call("is_current")) << how; });
}

// But scripts know better what the player has by now. A tip that only they had shown gives way to the next one.
TEST_F(ScriptsOfTheirOwnTest, LeaveTheScreenAsItWasBehindADoor) {
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	put("Hero", top, Vector2(), hero_design);
	below(screen, "Label", "Tip");
	below(screen, "TextureRect", "Key", {{"visible", false}});
	below(below(screen, "Panel", "Map", {{"visible", false}}), "Button", "Leave");
	below(screen, "Label", "Quest", {{"visible", false}});
	below(screen, "TextureRect", "Sword");
	below(screen, "TextureRect", "Heart");
	below(below(screen, "Panel", "Message"), "Label", "Text");
	below(screen, "TextureProgressBar", "Boss");
	below(screen, "Label", "Bag");
	for (const char *tip : {"Tip0", "Tip1"}) {
		below(screen, "Label", tip, {{"visible", false}});
	}
	// The script touches some of the nodes and leaves others alone. With "bag" set on the root it
	// shows Tip1 in place of Tip0, and the text of Bag is set at the end of the frame.
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\t$Screen/Heart.show()\n"
							 "\t$Screen/Bag.set_deferred('text', get_tree().root.get_meta('bag', 'key'))\n"
							 "\tget_node('Screen/Tip%d' % int(get_tree().root.has_meta('bag'))).show()\n"
							 "\tfor each in ['Sword', 'Message', 'Boss']: get_node('Screen/' + each).hide()"));
	enter(top);
	// Each row has the name, what play sets, and what is expected on a later visit. Key, Map and
	// Quest aren't touched by _ready and stay open, and Tip stays hidden. Sword, Message and Boss
	// are hidden again by _ready, and Heart is shown again.
	const std::initializer_list<std::tuple<const char *, bool, bool>> cases = {{"Tip", false, false},
			{"Key", true, true}, {"Map", true, true}, {"Quest", true, true}, {"Sword", true, false},
			{"Heart", false, true}, {"Message", true, false}, {"Boss", true, false}};
	for (const auto &[name, is_shown, is_shown_later] : cases) {
		in_scene((std::string("Screen/") + name).c_str())->set("visible", is_shown);
	}
	change(CAVE);
	tree->get_root()->set_meta("bag", "key, lamp");
	change(LEVEL);
	EXPECT_EQ(in_scene("Screen/Bag")->get("text"), Variant("key, lamp"));
	tree->get_root()->remove_meta("bag");
	// Only _ready had shown Tip0, and this time it shows Tip1. Keeping both as they were would
	// leave two tips on the screen.
	EXPECT_FALSE(in_scene("Screen/Tip0")->get("visible"));
	EXPECT_TRUE(in_scene("Screen/Tip1")->get("visible"));
	const auto expect_later = [&](const char *how) {
		change(CAVE);
		change(LEVEL);
		for (const auto &[name, is_shown, is_shown_later] : cases) {
			EXPECT_EQ(in_scene((std::string("Screen/") + name).c_str())->get("visible"), Variant(is_shown_later))
					<< name << ", " << how;
		}
	};
	expect_later("on the third visit");
	save();
	load_the_next_day(LEVEL);
	run(0.1);
	expect_later("behind a loaded game");
}

// An autoload that only hands signals on doesn't know what the player has found.
TEST_F(ScriptsOfTheirOwnTest, KeepWhatWasFoundInARow) {
	file("res://thing.tscn", memnew(Label));
	Node *events = autoload("Events", compiled("extends Node\nsignal found\nvar score := 7\n"));
	Node *top = put("Level"), *row = below(below(top, "CanvasLayer", "Screen"), "HBoxContainer", "Row");
	put("Hero", top, Vector2(), hero_design);
	row->set_script(
			compiled("extends HBoxContainer\nfunc _ready():\n\t$/root/Events.found.connect(add)\n\tadd('torch')\n"
					 "func add(what):\n\tvar thing = load('res://thing.tscn').instantiate()\n"
					 "\tthing.text = what\n\tadd_child(thing)\n"
					 "func seen(): return get_children().map(func(each): return each.text)\n"));
	enter(top);
	events->emit_signal("found", "key");
	const auto expect = [&](const char *how) {
		EXPECT_EQ(in_scene("Screen/Row")->call("seen"), Variant(Array::make("torch", "key"))) << how;
	};
	save();
	expect_loaded(expect);
	change(CAVE);
	change(LEVEL);
	run(0.1);
	expect("behind a door");
	memdelete(events);
}

// Their autoload knows more than how all looked as the player left or saved.
TEST_F(ScriptsOfTheirOwnTest, ShowWhatTheyHearFromOutside) {
	// The item is a variable of the row's script and not its text. A row that was put back without
	// its script's variable would have an empty item, and shown() would tell.
	Node *row = memnew(Label);
	row->set_name("Row");
	row->set_script(compiled("extends Label\nvar item := ''\n"));
	file("res://row.tscn", row);
	Node *game = autoload("Game",
			compiled("extends Node\nsignal changed\nvar keys := 0\nvar health := 3\nvar loud := true\nvar bag := []"));
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	put("Hero", top, Vector2(), hero_design);
	below(screen, "Button", "Use");
	below(screen, "Button", "Open");
	below(screen, "TextureRect", "Heart");
	below(screen, "HBoxContainer", "Bag");
	below(screen, "CheckBox", "Loud");
	// Nearly everything on the screen is drawn by update(), which runs in _ready and with each
	// signal. Loud works both ways: it takes its value from the autoload, and then writes each
	// change back to it.
	screen->set_script(compiled(R"(extends CanvasLayer
@onready var game = $/root/Game
func _ready():
	game.changed.connect(update)
	$Loud.button_pressed = game.loud
	$Loud.toggled.connect(set_loud)
	update()
func set_loud(loud): game.loud = loud
func update():
	$Use.disabled = game.keys == 0
	$Open.visible = game.keys > 0
	$Heart.modulate = Color.RED if game.health == 3 else Color.BLACK
	for each in $Bag.get_children(): each.free()
	for item in game.bag:
		var row = load("res://row.tscn").instantiate()
		row.item = item
		$Bag.add_child(row)
func shown():
	return [$Use.disabled, $Open.visible, $Heart.modulate == Color.RED, $Loud.button_pressed, game.loud,
			$Bag.get_children().map(func(each): return each.item)]
)"));
	enter(top);
	const auto have = [&](int p_keys, int p_health, const Array &p_bag) {
		game->set("keys", p_keys);
		game->set("health", p_health);
		game->set("bag", p_bag);
		game->emit_signal("changed");
	};
	have(1, 3, Array::make("apple"));
	have(0, 2, Array::make("pear"));
	// Loud is off at the save and on again afterwards. Since toggling writes to the autoload,
	// bringing the saved tick back would also change the player's setting.
	in_scene("Screen/Loud")->set("button_pressed", false);
	save();
	in_scene("Screen/Loud")->set("button_pressed", true);
	const Array of_now = Array::make(false, true, true, true, true, Array::make("apple", "pear"));
	change(CAVE);
	// The signal is sent while the level is away, so nobody on its screen hears of it. The next
	// _ready has to show these values, and none of the older ones that were on the screen before.
	have(1, 3, Array::make("apple", "pear"));
	change(LEVEL);
	run(0.1);
	EXPECT_EQ(in_scene("Screen")->call("shown"), Variant(of_now)) << "behind a door";
	expect_loaded([&](const char *how) {
		const Array shown = in_scene("Screen")->call("shown");
		// After a load the first three entries are left out, and the check is for Loud, the
		// autoload's setting and the bag.
		EXPECT_EQ(Variant(shown.slice(3)), Variant(of_now.slice(3))) << how;
	});
	memdelete(game);
}

// What was sold out stays so, and each thing that was bought lets the next one be bought.
TEST_F(ScriptsOfTheirOwnTest, SellBehindADoorWhatThePlayerCanPayByNow) {
	Node *game = autoload("Game", compiled("extends Node\nvar money := 9"));
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	put("Hero", top, Vector2(), hero_design);
	for (const char *name : {"Rod", "Hat", "Spade", "Can"}) {
		below(screen, "Button", name);
	}
	// With 9 coins the rod can be bought. buy() leaves 0, so look() disables the rod, and Hat and
	// Spade are sold out, while Can is opened although _ready shuts it.
	top->set_script(compiled("extends Node2D\nfunc _ready():\n\t$Screen/Can.disabled = true\n\tlook()\n"
							 "func look(): $Screen/Rod.disabled = $/root/Game.money < 5\n"
							 "func buy():\n\t$/root/Game.money = 0\n\tlook()\n\t$Screen/Hat.disabled = true\n"
							 "\t$Screen/Spade.disabled = true\n\t$Screen/Can.disabled = false\n"));
	enter(top);
	scene()->call("buy");
	for (const char *visit : {"second", "third"}) {
		change(CAVE);
		game->set("money", 9);
		change(LEVEL);
		// With 9 coins again, look() opens the rod anew. Hat and Spade aren't touched by _ready
		// and stay sold out. Can was shut by _ready before and is shut by it again, so that the
		// player has opened it counts.
		for (const auto &[name, is_sold] : {std::pair("Rod", false), {"Hat", true}, {"Spade", true}, {"Can", false}}) {
			EXPECT_EQ(in_scene((std::string("Screen/") + name).c_str())->get("disabled"), Variant(is_sold))
					<< name << " " << visit;
		}
	}
	memdelete(game);
}

// But the rooms of a map that were found stay bright, though its script begins with the first one.
TEST_F(ScriptsOfTheirOwnTest, LightTheToolThatIsInHandBehindADoor) {
	const Ref<Resource> lit = make("PlaceholderTexture2D");
	// The script loads the texture by this path as the level is made, and there is no file behind
	// it. The Ref has to live until the end of the test for that to work.
	lit->take_over_path("res://lit.tres");
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	put("Hero", top, Vector2(), hero_design);
	// The name of a row is also the property in which its tools differ, which lets the script set
	// them all with one loop. Map is the last row, and the script's slice(0, -1) leaves it out.
	static constexpr std::initializer_list<std::tuple<const char *, const char *>> rows = {{"modulate", "Label"},
			{"self_modulate", "Button"}, {"color", "ColorRect"}, {"texture", "TextureRect"}, {"Map", "ColorRect"}};
	for (const auto &[row, type] : rows) {
		Node *tools = below(screen, "Control", row);
		for (const char *tool : {"Hoe", "Can", "Seeds"}) {
			below(tools, type, tool);
		}
	}
	top->set_script(compiled(R"(extends Node2D
var looks := {"texture": [null, load("res://lit.tres")]}
func _ready():
	choose(0)
	find(1)
func choose(tool):
	for row in $Screen.get_children().slice(0, -1):
		for i in 3: row.get_child(i).set(row.name, looks.get(str(row.name), [Color.WHITE, Color.RED])[int(i == tool)])
func find(rooms): for i in 3: $Screen/Map.get_child(i).modulate = Color.WHITE if i < rooms else Color.BLACK
func chosen(row): return $Screen.get_node(row).get_children().map(func(tool): return tool.get(row) in [looks.texture[1], Color.RED])
func found(): return $Screen/Map.get_children().map(func(room): return room.modulate == Color.WHITE)
)"));
	enter(top);
	scene()->call("choose", 1);
	scene()->call("find", 2);
	change(CAVE);
	change(LEVEL);
	for (const auto &[row, type] : rows) {
		if (row != std::string("Map")) {
			// The second tool was chosen in play, but _ready chooses the first one again, and
			// exactly one may be lit in each row. Keeping the old light as well would show two
			// tools in hand.
			EXPECT_EQ(scene()->call("chosen", row), Variant(Array::make(true, false, false))) << row;
		}
	}
	// find(1) in _ready lights one room, and play had lit two. Unlike the tools, the map has to
	// keep the second.
	EXPECT_EQ(scene()->call("found"), Variant(Array::make(true, true, false)));
}

// No file can hold what a camera films. And a wall that was painted since isn't to paint all that had the same material.
TEST_F(ScriptsOfTheirOwnTest, ShowOnAScreenWhatACameraFilms) {
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	below(top, "SubViewport", "View");
	for (const char *name : {"Wall", "Screen"}) {
		below(top, "MeshInstance3D", name);
	}
	// Wall and Screen share one material until paint_wall() gives the wall a copy and paints that
	// red. is_well() asks for the very same object on Screen as in the variable, so an equal copy
	// wouldn't do.
	top->set_script(compiled(R"(extends Node2D
var paint := StandardMaterial3D.new()
func _ready():
	paint.albedo_texture = $View.get_texture()
	for each in [$Wall, $Screen]: each.material_override = paint
func paint_wall():
	$Wall.material_override = paint.duplicate()
	$Wall.material_override.albedo_color = Color.RED
func is_well(): return ($Screen.material_override == paint and paint.albedo_texture == $View.get_texture()
		and paint.albedo_color == Color.WHITE and $Wall.material_override.albedo_color == Color.RED)
)"));
	enter(top);
	scene()->call("paint_wall");
	const auto expect = [&](const char *how) { EXPECT_TRUE(scene()->call("is_well").booleanize()) << how; };
	expect("at first");
	save();
	change(CAVE);
	change(LEVEL);
	expect("behind a door");
	expect_loaded(expect);
}

// The level is there again, and so is what is kept in metadata and machines. But the script's own score begins anew.
TEST_F(ScriptsOfTheirOwnTest, ShowTheNumbersThatAreKnownAgain) {
	file("res://room1.tscn", put("Room1"));
	file("res://room2.tscn", put("Room2"));
	Node *top = put("Level"), *screen = below(top, "CanvasLayer", "Screen");
	put("Hero", top, Vector2(), hero_design);
	put("Door", top, Vector2(),
			design(Array::make(state("Shut", Array())), Array::make(variable("keys", 0), variable("health", 5))));
	for (const auto &[name, text] : std::initializer_list<std::pair<const char *, const char *>>{
				 {"Room", ""}, {"Fuses", "0 of 3"}, {"Keys", "0 of 3"}, {"Score", "0 of 9"}}) {
		below(screen, "Label", name, {{"text", text}});
	}
	// play() changes four texts, and each number has another home: the room is a node, the fuses
	// are in metadata, the keys in the machine of the door, and the score in a variable of the
	// script.
	top->set_script(compiled(R"(extends Node2D
var room: Node
var score := 0
func _ready(): enter(1)
func enter(number):
	if room: room.free()
	room = load("res://room%d.tscn" % number).instantiate()
	add_child(room)
	$Screen/Room.text = "Room %d" % number
func play():
	enter(2)
	set_meta("fuses", 3)
	$Screen/Fuses.text = "3 of 3"
	$Door.get_child(0).set_value("keys", 2)
	$Screen/Keys.text = "2 of 3"
	score = 5
	$Screen/Score.text = "5 of 9"
func shown(): return $Screen.get_children().map(func(each): return each.text)
)"));
	enter(top);
	scene()->call("play");
	const auto expect = [&](const char *how) {
		// Room, Fuses and Keys agree with things that come back. The score's variable is 0 again,
		// so its label has to show the "0 of 9" of the file and not "5 of 9".
		EXPECT_EQ(scene()->call("shown"), Variant(Array::make("Room 2", "3 of 3", "2 of 3", "0 of 9"))) << how;
	};
	save();
	change(CAVE);
	change(LEVEL);
	expect("after a visit");
	expect_loaded(expect);
}

TEST_F(ScriptsOfTheirOwnTest, CountNobodyOfALostGameAsBeaten) {
	Node *game = autoload("Game", compiled("extends Node\nvar score := 0\nvar alive := 0"));
	Node *top = put("Level");
	// The slime counts himself in and out through his own script, and the level pays for him when
	// he leaves the tree. A load makes the old slime leave the tree too, which isn't a victory.
	put("Slime", top)
			->set_script(compiled("extends Node2D\n@onready var game = $/root/Game\nfunc _ready():\n\tgame.alive += 1\n"
								  "\ttree_exited.connect(func(): game.alive -= 1)\n"));
	top->set_script(compiled("extends Node2D\n@onready var game = $/root/Game\nfunc _ready():\n"
							 "\t$Slime.tree_exited.connect(func(): game.score += 10)\n"));
	enter(top);
	save();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	// No points for the slime who went with the old level, and one slime alive: the old one is no
	// longer counted and the new one is.
	EXPECT_EQ(game->get("score"), Variant(0));
	EXPECT_EQ(game->get("alive"), Variant(1));
	memdelete(in_scene("Slime"));
	// Beating the new slime pays 10 and brings the count to 0, so the loaded level is connected to
	// him, and just once.
	EXPECT_EQ(game->get("score"), Variant(10));
	EXPECT_EQ(game->get("alive"), Variant(0));
	memdelete(game);
}

// The engine tells of a new child while the script that adds it is still at work.
TEST_F(ScriptsOfTheirOwnTest, HaveDoneTheirReadyBeforeMachinesBegin) {
	// The machine reads the enemy's hp as soon as its first state begins. The script sets hp to 5
	// on the last line of _ready, so a machine that began any earlier would store 0.
	const Ref<Resource> reading =
			design(Array::make(state("Reading",
						   Array::make(make("SCGetPropertyAction", {{"property", "hp"}, {"store_in", "hp"}})))),
					Array::make(variable("hp", 0)));
	// Three ways to change the children in the middle of _ready: add one, free one, move one. The
	// engine reports each of them at once, before the line with hp has run.
	for (const char *change : {"add_child(Node.new())", "$Bar.free()", "move_child($Bar, 0)"}) {
		Node *enemy = put("Enemy", nullptr, Vector2(), reading);
		put("Bar", enemy);
		enemy->set_script(
				compiled(std::string("extends Node2D\nvar hp := 0\nfunc _ready():\n\t") + change + "\n\thp = 5"));
		root->add_child(enemy);
		// Checked right after add_child, without any time passing. The machine thus has to begin
		// after _ready but still within the same call.
		EXPECT_EQ(machine_in(enemy)->call("get_value", "hp"), Variant(5)) << change;
		memdelete(enemy);
	}
}
