// The scene that is played; see the header.
#include "kinds/scene/scenes.h"

#include "common/files.h"
#include "common/names.h"

// ---- Change Scene ----

void SCChangeSceneAction::_bind_methods() {
	using K = SCChangeSceneAction;
	about<K>("Go to another scene to start the game from a menu, go back to the menu, load the next level, or start "
			 "this level again. The scene replaces the one running, so nothing of the old one survives except global "
			 "variables and what you saved, and whatever carries over. A template with Carries Over ticked takes the "
			 "player's variables, stats and inventories on to the next scene, standing them at Arrive At, and the "
			 "scene left behind is remembered for coming back. The screen can fade out and back in, and a loading "
			 "screen can show while a big level loads. It finishes at once, before the new scene is there. A scene "
			 "without the player, such as a title, ends the journey, and so does a script that goes to another scene "
			 "by itself: players begin anew, and so do the levels. A script that starts the running scene again "
			 "gives them back what they came with, and the scene as they found it then, but stands them where its "
			 "file has them. Reload Current Scene stands them where they came in. For a fresh scene, let it go "
			 "through one without "
			 "the player. Put the player into a map, a film or a game over, too, hidden or with "
			 "Process Mode Disabled. Put a companion whom they buy in one scene into every scene, hidden until then. "
			 "Hide a player who dies, and don't destroy them before the scene is left, or the "
			 "journey ends there. Where all floors of a dungeon are one scene, going to it again gives the old "
			 "floor, emptied as it was left. For a new one, stay in the scene and build the next floor there, as Build "
			 "Dungeon does, or give each floor a scene of its own. A room is as it was left also after the player has "
			 "died there, so what shuts behind them, such as the bars of an arena, has to open on an event, such as "
			 "hero_died, that they send to Every Machine as they die. Gates that a script opens in _ready stay shut, "
			 "too: have it open them also as the player dies or leaves, such as with $Hero.died.connect(open_gates). "
			 "Whoever has chased the player to the door still stands there when they come back. What scripts do in "
			 "_ready counts where it is something else than the last time, and all else is as it was left. So put "
			 "what is to count each time behind await get_tree().physics_frame there: plants that grow by the day, a "
			 "gate that the story opens again, a guard who goes back to his post, and whoever is new in a list from "
			 "which _ready spawns them. A game within the game is over, too, as it was left: to have another round "
			 "each time, start its Timers in _ready behind await get_tree().create_timer(0.1).timeout. "
			 "Whoever comes back finds this machine in the state from which something outside last led it on: the "
			 "player, a touch, another machine, or what a Check "
			 "found. What it did there isn't done again, so a door that a key has opened stays open. If nothing "
			 "outside ever led it on, it begins anew. To have it found elsewhere, such as open behind a door that took "
			 "its only key, give the state that leaves a way there on FINISHED. Where that leads back to a state which "
			 "the machine has come through, it is taken when somebody comes back, so a page of results adds up anew "
			 "each time. A lift is found where it took the player. To have it back below, give it a way to its first "
			 "state on FINISHED, and begin that with Move To, Duration 0. Where nobody travels, no scene is "
			 "remembered, and that way is taken at once. A machine that "
			 "only tells another one to go stays as it is, so give it a way back on FINISHED.\n"
			 "A creature that has to know how its battle ended asks in its first state, with a Check on Every Frame, "
			 "and the state that leaves leads back there on FINISHED. Any other way is taken before the battle begins. "
			 "Let it ask for a variable that the battle sets, such as wolf_beaten, and not for the player's health.");
	setting<&K::go_to>(
			choices<GoTo>({{"ANOTHER_SCENE", "Another Scene"}, {"RELOAD_CURRENT_SCENE", "Reload Current Scene"}}),
			"Where to go. Reload Current Scene begins a room that a player with Carries Over has come back to as they "
			"found it then, with a stuck crate where it was, a Timer with what was left, and a guard at their heels. "
			"So send an event on which each crate moves back to its place. To get away from the guard, go to Another "
			"Scene, this same one, and Arrive At a spot far from its doors. Hide what says that they were caught "
			"before that, as the room stays as it was. The player has again what they came with: make lives and a "
			"clock global, and put them under Keep As They Are.");
	setting<&K::scene>(resource("PackedScene"),
			"The scene itself, set the way Godot's Inspector sets it. Leave it empty and pick the scene in Scene Path "
			"below, which keeps its path. Two scenes held this way that go to each other, such as a title screen and "
			"its level, cannot load.")
			.shown_if(&K::takes_a_picked_scene);
	setting<&K::scene_path>(hinted(PROPERTY_HINT_FILE, "*.tscn"),
			"The scene to go to, picked from your scenes by name. It is kept as the scene's path, so a title screen "
			"and its level can go to each other.")
			.shown_if(&K::takes_a_picked_scene);
	setting<&K::path_variable>("Read the path from this variable instead, so a machine can pick the level.")
			.shown_if(&K::goes_elsewhere);
	setting<&K::arrive_at>(
			"The name of a spot in the new scene, such as a Marker2D or Marker3D called CaveDoor, where the player "
			"arrives. A player whose template has Carries Over ticked is stood there, and when nobody is carried over "
			"the new scene's own player is. Coming out of the cave then puts them at the cave door, not back at the "
			"start of the village. In 3D they look the way the spot is turned, and as the new scene has them when it "
			"isn't. Put the spot a step in front of a door, inside the room, so that whoever turns back touches the "
			"door again. What would lead on whoever arrives in it, such as a door, a ferry or a trap, waits until they "
			"have stepped out: a scene that traps them at once begins with its first state. Empty leaves them where "
			"the new scene puts them. Companions whose template carries over, too, arrive beside the player when they "
			"came along, and nobody else does. Put every player into the group player: where nobody is in it, only "
			"one traveller counts as one, and the others as companions. One whom Instantiate makes there stands where "
			"they are made, so make them at the player. To come back to where the player was, as after a battle, first "
			"put a Marker2D or Marker3D there (Move To, with Duration 0), and name it on the way back.")
			.shown_if(&K::goes_elsewhere);
	setting<&K::arrive_at_variable>("Read the spot's name from this text variable instead, so two doors sharing one "
									"template can each put the player in a different place.")
			.shown_if(&K::goes_elsewhere);
	setting<&K::put_globals_back>(
			"Put the game's global variables back as they were when this scene began, so a score is what it was at the "
			"start of the level and its coins cannot be taken twice. Off keeps them as they are now.")
			.shown_if([](const K &k) { return !k.goes_elsewhere(); });
	setting<&K::keep_as_they_are>(list_of(Variant::STRING_NAME),
			"Global variables left as they are, not put back. Lives is one, so losing a life is not undone by starting "
			"again.")
			.shown_if([](const K &k) { return !k.goes_elsewhere() && k.put_globals_back; });
	setting<&K::failed_event>("Sent when the scene could not be loaded, so a menu can tell the player.");
	setting<&K::resume_first>(
			"Let the game run again first. A menu that paused the game must, or the new scene starts frozen.");
	setting<&K::fade_seconds>(seconds(),
			"Fade the screen out, change, and fade back in, each taking this many seconds. 0 cuts straight across.");
	setting<&K::fade_colour>("The colour the screen fades to.").shown_if([](const K &k) {
		return k.fade_seconds > 0 || !k.is_typed_in("fade_seconds");
	});
	setting<&K::loading_screen>(resource("PackedScene"),
			"A scene shown while the next one loads in the background, such as a picture and a bar, for a level big "
			"enough to take a while. Empty keeps the old scene on screen while it loads.")
			.shown_if(&K::goes_elsewhere);
	setting<&K::store_progress_in>(
			"How far the loading has got goes into this global variable, from 0 to 1, for a bar on the loading screen. "
			"Give the loading screen's machine a variable of this name with Is Global ticked.")
			.shown_if([](const K &k) { return k.goes_elsewhere() && k.loading_screen.is_valid(); });

	ClassDB::bind_method(D_METHOD("_warn_scene", "m", "which", "path"), &K::_warn_scene);
}

TypedArray<StringName> SCChangeSceneAction::_optional_names() const { return Array::make(SC_NAME("arrive_at")); }

String SCChangeSceneAction::_summary() const {
	const String fade = fade_seconds > 0 ? vformat(", fading over %s s", number(fade_seconds)) : String();
	if (go_to == RELOAD_CURRENT_SCENE) {
		return "Start this scene again" + fade;
	}
	String where;
	if (!path_variable.is_empty()) {
		where = vformat("[%s]", path_variable);
	} else if (scene.is_valid()) {
		where = scene->get_path().get_file();
	} else {
		where = resource_path(scene_path).get_file().get_basename();
	}
	const String spot = arrive_at_variable.is_empty() ? String(arrive_at) : vformat("[%s]", arrive_at_variable);
	const bool arrives = goes_elsewhere() && !spot.is_empty();
	return "Go to " + where + (arrives ? ", arriving at " + spot : String()) + fade;
}

void SCChangeSceneAction::_warn_scene(SCMachineBase *m, int which, const String &path) {
	String text;
	switch (which) {
		case NOTHING_TO_START_AGAIN:
			text = "Change Scene: the scene running now was not opened from a file, so it cannot be started again.";
			break;
		case NOTHING_PICKED:
			text = vformat("Change Scene on %s: no scene is picked to go to, so it stays where it is. Pick one in its "
						   "Scene setting.",
					name_of(m));
			break;
		case NOTHING_IN_VARIABLE:
			text = vformat("Change Scene on %s: no scene is picked to go to, so it stays where it is. It reads the "
						   "scene from %s, so give that the path of one.",
					name_of(m), path_variable);
			break;
		default: text = vformat("Change Scene on %s: there is no scene at \"%s\".", name_of(m), path);
	}
	say_warning(text);
}

// ---- Get Scene ----

void SCGetSceneAction::_bind_methods() {
	using K = SCGetSceneAction;
	about<K>("Put the name of the scene that is running now, or its file, into a String variable. Show the level's "
			 "name on the HUD, keep a save that remembers which level the player was in, or give a Game Over screen a "
			 "Retry that goes back to the level that sent you there (Change Scene can read the file from the "
			 "variable). The name is the name of the scene's top node, such as Forest. The file is where the scene is "
			 "kept in the project, and Change Scene loads it.");
	setting<&K::what>(
			choices<What>({{"NAME", "Name"}, {"SCENE_FILE_PATH", "Scene File Path"}}), "Its name, or its file.");
	setting<&K::store_in>("The String variable it goes into.");

	ClassDB::bind_method(D_METHOD("_warn_get_scene", "m", "index", "which", "about"), &K::_warn_get_scene);
}

String SCGetSceneAction::_summary() const {
	return vformat("%s = %s", store_in, what == SCENE_FILE_PATH ? "this scene's file" : "this scene's name");
}

void SCGetSceneAction::_warn_get_scene(SCMachineBase *m, int index, int which, const Variant &about) {
	switch (which) {
		case NO_STORE: complain(m, index, " has no variable to put the scene in. Pick one under Store In."); break;
		case OUT_OF_TREE: complain(m, index, "the machine is not in the game, so there is no scene to read."); break;
		case NO_FILE:
			if (!live_node(about)) {
				return;
			}
			complain(m, index,
					"the scene %s was made while the game ran and was never saved, so it has no file. Change Scene can "
					"only load a saved scene.",
					name_of(live_node(about)));
			break;
		default:
			complain(m, index,
					"%s holds %s, and the scene's %s is a String, so it was not changed. Store it in a String "
					"variable.",
					store_in, kind_in_words(about), what == SCENE_FILE_PATH ? "file" : "name");
	}
}
