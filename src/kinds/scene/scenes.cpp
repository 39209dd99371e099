// The scene that is played; see the header.
#include "kinds/scene/scenes.h"

SC_KIND_CLASS(SCGetSceneAction);

// ---- Get Scene ----

void SCGetSceneAction::_bind_methods() {
	using K = SCGetSceneAction;
	about<K>(
			"Put the name of the scene that is running now, or its file, into a String variable. Show the level's name "
			"on the HUD, keep a save that remembers which level the player was in, or give a Game Over screen a Retry "
			"that goes back to the level that sent you there (Change Scene can read the file from the variable). The "
			"name is the name of the scene's top node, such as Forest. The file is where the scene is kept in the "
			"project, and Change Scene loads it.");
	setting<&K::what>("what", choices<What>({{"NAME", "Name"}, {"SCENE_FILE_PATH", "Scene File Path"}}),
			"Its name, or its file.");
	setting<&K::store_in>("store_in", "The String variable it goes into.");

	ClassDB::bind_method(D_METHOD("_warn_get_scene", "m", "index", "which", "about"), &K::_warn_get_scene);
}

String SCGetSceneAction::_summary() const {
	return vformat("%s = %s", store_in, what == SCENE_FILE_PATH ? "this scene's file" : "this scene's name");
}

void SCGetSceneAction::_warn_get_scene(SCMachineBase *m, int index, int which, const Variant &about) {
	String text;
	switch (which) {
		case NO_STORE:
			text = vformat("Get Scene on %s has no variable to put the scene in. Pick one under Store In.", name_of(m));
			break;
		case OUT_OF_TREE:
			text = vformat(
					"Get Scene on %s: the machine is not in the game, so there is no scene to read.", name_of(m));
			break;
		case NO_FILE:
			if (!live_node(about)) {
				return;
			}
			text = vformat("Get Scene on %s: the scene %s was made while the game ran and was never saved, so it has "
						   "no file. Change Scene can only load a saved scene.",
					name_of(m), name_of(live_node(about)));
			break;
		default:
			text = vformat("Get Scene on %s: %s holds %s, and the scene's %s is a String, so it was not changed. Store "
						   "it in a String variable.",
					name_of(m), store_in, kind_in_words(about), what == SCENE_FILE_PATH ? "file" : "name");
	}
	warn_once(m, index, text);
}
