// The Save Game kind; see the header.
#include "kinds/scene/save_game.h"

#include "common/names.h"

void SCSaveGameAction::_bind_methods() {
	using K = SCSaveGameAction;
	about<K>(
			"Keep some of the machine's variables between one run of the game and the next, such as a high score, "
			"which level was reached, or whether the tutorial has been seen. It writes them to a file in Godot's save "
			"folder, so there is no path to set. Every kind of value comes back as the kind it went in. A whole number "
			"stays whole, and a position, a colour or a list comes back as one. A variable holding a node is not "
			"saved, because a node belongs to the game running now, and loading never overwrites one. Nor is one that "
			"holds items or other resources, also in a list: Save The Scene keeps those, but for global variables. The "
			"file is JSON, so you can open it and read it while you are building the game. That also means a "
			"determined player can edit it. Do not keep anything in a save file that would spoil the game if it were "
			"changed.\nItems, quests, talks and levels are found again when an update of the game has them in other "
			"folders. States, nodes and variables with other names begin anew in older saved games.\n\"Continue\" in a "
			"title and \"Try again\" in a level are one state with two actions: Load, then Load The Scene, which goes "
			"to the level that was saved. Reload Current Scene (Change Scene) takes back stars and coins that were won "
			"in the level, unless they are under Keep As They Are.\nWhat loads as the game starts is an autoload, or "
			"stands in its scene above all machines that ask for what it loads.");
	setting<&K::what>(choices<What>({{"SAVE", "Save"}, {"LOAD", "Load"}, {"DELETE", "Delete"}, {"EXISTS", "Exists"},
							  {"SAVE_THE_SCENE", "Save The Scene"}, {"LOAD_THE_SCENE", "Load The Scene"}}),
			"What to do. Save The Scene leaves out quests, what was said, and global variables, but for those that "
			"hold nodes, so that a checkpoint doesn't give back a lost life. Where they belong to the saved game, add "
			"a Save with the same slot, and a Load before Load The Scene. They also outlast the way back to the title, "
			"so let an autoload's machine Save into a slot of its own when the program starts, and Load that one for a "
			"new game. A title begins anew each time and would save the old game there. Load The Scene goes to the "
			"scene that was saved. A Change Scene of the same machine only lends it its fade and its loading screen "
			"for the way. A level that the player comes to may look as it begins whether it was saved itself: in all "
			"others, Load The Scene fails then, so put Load behind it. It also brings back the music, the speed of "
			"time, the pointer and the background colour. Volumes, the language and the window stay as the player has "
			"them. The scene's scripts still know the nodes, the places (vectors) and the project's resources that "
			"they keep in variables, and what lies beside those in a list or a table, such as how many there are of an "
			"item. But a resource is known by its file: what they have changed in it, and one made with new(), begins "
			"anew. So does all else that they know, such as other numbers and exported (@export) places. "
			"But what was spawned in the game keeps all that it exports. Machines' variables are saved, and so is "
			"metadata (set_meta), but not with nodes in it. So save while scripts' tweens, such as a step on a grid or "
			"a door that fades away, are over: nobody ends one that was half done. Nor is anybody to save while a "
			"script's talk is on the screen: the loaded game has its box, but not its lines. Where a script's signal "
			"leads to Save The Scene, put a Wait of 0.1 seconds before it, as the script may start the next wave only "
			"in the line behind that. What waits behind an await, such as berries that grow again, never comes in the "
			"loaded game. So let a Timer end what lasts for a moment, since its time is saved, too. But it runs on "
			"though the enemy that has started it is in his first state again, so its function is to ask for the "
			"state. Scripts' _ready runs again, and chance gives the same there. But what comes behind an await in "
			"_ready or out of a thread, such as a countdown or the first room, comes once more, unless it asks "
			"has_meta whether that is over. What was spawned in the game comes right after that, so count it a frame "
			"later. Areas tell scripts anew who is in them, so a switch that turns something over as a crate comes "
			"asks has_meta first whether it lay there. What a script has taken out of the scene, such as the map "
			"during a battle, isn't saved and begins anew. Nor is what a script has made with new() or duplicate() "
			"later than in _ready: let it come out of a scene's file. The machine that has saved the scene goes on "
			"right after that, also in an autoload; one there that loads it needs a way back on FINISHED. If it has "
			"led to the title or quit, it is back where the player had led it: so let the last page of a story wait "
			"for a key or a button. Let the Continue button tell all other autoloads. A checkpoint that is touched in "
			"a jump over a pit would save the fall, so ask first whether the player is On Floor (Touching, in a Check "
			"on Every Frame). While the player has no health left (Hurt Box), Save The Scene fails, and the older save "
			"stays. What a scene shows of global variables comes back as it was saved, so put the Set Text for it on "
			"Every Frame, or save the scene with each Save. A scene that the player comes back to goes on as it was "
			"left, so a hub that saves as it begins does so only once. Let the door that leads there save. Continue "
			"leads to the scene that was saved last, so have no results, credits or title save it.");
	setting<&K::slot>(
			"Which save this is. Use \"slot1\", \"slot2\" and so on for several saves, or leave it as it is for one.");
	setting<&K::slot_variable>(
			"Read the slot's name from this variable instead, so a menu can choose one. Loading a whole game, also a "
			"fresh one for New Game, makes this variable what it was then. So put the chosen name into it after that "
			"Load, or all games go into one slot without a name.");
	setting<&K::variables>(list_of(Variant::STRING_NAME),
			"The variables to keep. Leave it empty to keep the whole game, which is every variable the machine has, "
			"and every global variable (the score, the lives, a key found), whichever template keeps them. Loading "
			"that makes all global variables what they were then, and those that have come since begin anew. The "
			"machine that loads also gets back what it has for itself. With a list, only the variables in it change. "
			"So keep the player's options and the table of high scores in a slot of their own, and Load that one after "
			"each loaded or new game.")
			.shown_if([](const K &k) { return k.what < DELETE || k.what > LOAD_THE_SCENE; });
	setting<&K::store_worked_in>(
			"Store whether it worked, as true or false, meaning the slot existed or the writing succeeded.");
	setting<&K::worked_event>("Event sent when it worked.");
	setting<&K::failed_event>(
			"Event sent when there was nothing to load, the slot was missing, or the file could not be written.");

	ClassDB::bind_method(D_METHOD("_save", "m", "path"), &K::_save);
	ClassDB::bind_method(D_METHOD("_load", "m", "path"), &K::_load);
	ClassDB::bind_method(D_METHOD("_path", "m"), &K::_path);
	ClassDB::bind_method(D_METHOD("_warn_lost", "m", "file", "names"), &K::_warn_lost);
	ClassDB::bind_method(D_METHOD("_warn_lost_scene", "m", "index", "scene"), &K::_warn_lost_scene);
	ClassDB::bind_method(D_METHOD("_warn_no_slot", "m", "index"), &K::_warn_no_slot);
	ClassDB::bind_method(D_METHOD("_warn_items", "m", "variable", "is_global"), &K::_warn_items);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_holds_an_object", "value"), &K::_holds_an_object);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("folder"), &K::folder);
}

bool SCSaveGameAction::_save(SCMachineBase *m, const String &path) {
	return sc_native_helper(SC_NAME("save_game_save"), Array::make(this, m, path));
}
bool SCSaveGameAction::_load(SCMachineBase *m, const String &path) {
	return sc_native_helper(SC_NAME("save_game_load"), Array::make(this, m, path));
}
String SCSaveGameAction::_path(SCMachineBase *m) {
	return sc_native_helper(SC_NAME("save_game_path"), Array::make(this, m));
}
bool SCSaveGameAction::_holds_an_object(const Variant &value) {
	return sc_native_helper(SC_NAME("save_game_holds_an_object"), Array::make(value));
}

void SCSaveGameAction::_warn_lost(SCMachineBase *m, const String &file, const PackedStringArray &names) {
	warn_once_for(m, "lost in " + file,
			vformat("%s also held %s, which another Save had kept there and which is gone now. Give each its own Slot.",
					file, String(", ").join(names)));
}

void SCSaveGameAction::_warn_lost_scene(SCMachineBase *m, int index, const String &scene) {
	complain(m, index,
			"The saved game is in %s, which is no scene of the project any more, so the game stays where it is. Failed "
			"Event can lead to a new game.",
			scene);
}

void SCSaveGameAction::_warn_no_slot(SCMachineBase *m, int index) {
	complain(m, index,
			"the slot has no name, so all games that are saved like this are one. Fill in Slot. With a Slot Variable, "
			"put the name into that after each Load of a new game, which empties it.");
}

void SCSaveGameAction::_warn_items(SCMachineBase *m, const String &variable, bool is_global) {
	const String way_out = is_global ? "Save The Scene keeps such a variable when its Is Global is off. Or keep a name "
									   "or a number instead, and find the item by that."
									 : "Also use Save The Scene with the same Slot, which keeps it.";
	warn_once_for(m, "items in " + variable,
			vformat("Save Game on %s: the variable %s holds an item or another resource, so it isn't saved. %s",
					name_of(m), variable, way_out));
}

PackedStringArray SCSaveGameAction::_variables_read() const {
	PackedStringArray read;
	if (what == SAVE) {
		for (const Variant &name : variables) {
			read.push_back(name);
		}
	}
	return read;
}

String SCSaveGameAction::_summary() const {
	PackedStringArray names;
	for (const Variant &name : variables) {
		names.push_back(name);
	}
	const String list = names.is_empty() ? String("every variable") : String(", ").join(names);
	switch (what) {
		case LOAD: return vformat("Load %s from %s", list, slot);
		case DELETE: return vformat("Delete %s", slot);
		case EXISTS: return vformat("Is there a %s?", slot);
		case SAVE_THE_SCENE: return vformat("Save the scene to %s", slot);
		case LOAD_THE_SCENE: return vformat("Load the scene from %s", slot);
		default: return vformat("Save %s to %s", list, slot);
	}
}
