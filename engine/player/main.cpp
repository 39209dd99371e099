// The headless player: runs a project, a scene or a script as the engine does, as fast as the machine can.
//
// It takes the engine's own words. Anything that keeps the game from being what its maker wrote ends with a message and
// an exit status other than 0: a wrong word, a missing file, a scene that can't be read, an error in a script.
#include "core/engine_class.hpp"
#include "core/frames.hpp"
#include "core/module_loader.hpp"
#include "core/output.hpp"
#include "core/project.hpp"
#include "core/resource_files.hpp"
#include "core/testing.hpp"
#include "script/scripts.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <csignal>
#include <cstdio>
#include <cstring>

using namespace godot;

namespace {

// The defaults in brackets, this folder and 60, repeat the initial values in Wishes, so a change
// there belongs here too.
constexpr const char *HELP = R"(Plays a project without a window.

	player [--path FOLDER] [SCENE] [words] [-- words for the game]

	--path FOLDER      the folder that holds project.godot (this folder)
	SCENE              a scene to play in place of the project's main scene
	-s, --script FILE  runs a script that extends SceneTree or MainLoop
	--quit-after N     ends after N frames
	--quit             ends after the first frame
	--fixed-fps N      makes every frame 1/N second long (60)
	--headless         is always so
	-h, --help         shows this
)";

// What read_words() gathers from the command line and play() acts on. An empty scene or script
// means that it wasn't named.
struct Wishes {
	String folder = ".";
	String scene;
	String script;
	// 0 sets no limit. The word --quit is the same as --quit-after 1.
	int64_t frames = 0;
	// read_words() lets no value below 1 in here, because play() divides by it.
	int64_t fps = 60;
	PackedStringArray game_words;
};

// Gives 2 so that a caller can end with `return refuse(...)`. Callers that give back false or null
// drop the 2, and play() picks the status.
int refuse(const String &p_reason) {
	std::fprintf(stderr, "%s\n", p_reason.utf8().get_data());
	return 2;
}

/// Reads the words of the command line. The text that comes back says what is wrong with them.
String read_words(int p_count, char **p_words, Wishes &r_wishes) {
	for (int i = 1; i < p_count; i++) {
		const String word = String::utf8(p_words[i]);
		// Compares with the word that this round began with, so it still speaks of the option
		// after `i` has moved on to the option's value.
		const auto is = [&](const char *p_name) { return word == p_name; };
		// What follows is kept for the game without a look at it, even a word like --quit. The
		// inner loop runs `i` to the end, which ends the outer one too.
		if (is("--") || is("++")) {
			while (++i < p_count) {
				r_wishes.game_words.push_back(String::utf8(p_words[i]));
			}
		} else if (is("--headless")) {
			continue;
		} else if (is("--quit")) {
			r_wishes.frames = 1;
		} else if (is("--path") || is("--script") || is("-s") || is("--quit-after") || is("--fixed-fps")) {
			// The next word is the value whatever it looks like: `--path --quit` names a folder
			// called "--quit".
			if (++i == p_count) {
				return "The word " + word + " needs another one behind it. See --help.";
			}
			const String value = String::utf8(p_words[i]);
			if (is("--path")) {
				r_wishes.folder = value;
			} else if (is("--script") || is("-s")) {
				r_wishes.script = value;
			} else if (!value.is_valid_int() || value.to_int() < 1) {
				return "The word " + word + " needs a whole number above 0, not '" + value + "'.";
			} else {
				(is("--quit-after") ? r_wishes.frames : r_wishes.fps) = value.to_int();
			}
		} else if (word.begins_with("-") || !r_wishes.scene.is_empty()) {
			// Comes here for an unknown option and also for a second scene, since a scene is a
			// single bare word.
			return "The player doesn't know what to do with '" + word + "'. See --help.";
		} else {
			r_wishes.scene = word;
		}
	}
	return String();
}

/// Modules lie anywhere in the project, each described by a `.gdextension` file.
bool load_modules(const String &p_folder) {
	// The files of a folder come before its subfolders. The first module that fails ends the whole
	// walk, as each level hands the false upwards.
	for (const String &file : DirAccess::get_files_at(p_folder)) {
		String problem;
		if (file.get_extension() == "gdextension" && !engine::load_module(p_folder.path_join(file), problem)) {
			refuse("Can't load the module " + p_folder.path_join(file) + ": " + problem);
			return false;
		}
	}
	for (const String &folder : DirAccess::get_directories_at(p_folder)) {
		const String path = p_folder.path_join(folder);
		// A nested project is skipped with all that lies below it. The test is on subfolders, not
		// on `p_folder`, so the walk can start at the project's own folder.
		const bool is_another_project = FileAccess::file_exists(path.path_join("project.godot"));
		if (!is_another_project && !load_modules(path)) {
			return false;
		}
	}
	return true;
}

/// Nodes that the project wants below the root before any scene.
bool add_autoloads(SceneTree *p_tree) {
	for (const Variant &entry : ProjectSettings::get_singleton()->get_property_list()) {
		const String name = Dictionary(entry)["name"];
		if (!name.begins_with("autoload/")) {
			continue;
		}
		// A leading `*` is a mark in front of the path and would keep the file from being found.
		const String path = String(ProjectSettings::get_singleton()->get_setting(name)).trim_prefix("*");
		const Ref<Resource> resource = ResourceLoader::get_singleton()->load(path);
		if (resource.is_null()) {
			return false;
		}
		// A packed scene is instantiated; anything else is taken for a script and asked for an
		// instance with `new`.
		Variant made = resource->call(resource->is_class("PackedScene") ? "instantiate" : "new");
		Node *node = Object::cast_to<Node>(made.get_validated_object());
		if (!node) {
			refuse("The autoload " + name + " is no node: " + path);
			return false;
		}
		// The setting "autoload/Game" becomes a node called "Game" below the root.
		node->set_name(name.trim_prefix("autoload/"));
		p_tree->get_root()->add_child(node);
	}
	return true;
}

/// A script that is the main loop itself.
MainLoop *loop_of_script(const String &p_path) {
	const Ref<Resource> file = ResourceLoader::get_singleton()->load(p_path);
	// Loaded as a plain resource first, so that a file of another kind can be told from one that
	// didn't load. This function has a message for the former alone.
	const Ref<GDScript> script = file;
	if (file.is_valid() && script.is_null()) {
		refuse(p_path + String(" is no script."));
	}
	if (script.is_null() || !script->can_instantiate()) {
		return nullptr;
	}
	Variant made = script->call("new");
	MainLoop *loop = Object::cast_to<MainLoop>(made.get_validated_object());
	if (!loop) {
		refuse(p_path + String(": a script given with --script extends SceneTree or MainLoop."));
	}
	return loop;
}

// A scene from the command line goes before the project's main scene. Gives null after a message
// when there is nothing to play.
MainLoop *loop_of_scene(const Wishes &p_wishes) {
	const String path = p_wishes.scene.is_empty()
			? String(ProjectSettings::get_singleton()->get_setting("application/run/main_scene"))
			: p_wishes.scene;
	if (path.is_empty()) {
		refuse("Name a scene to play: the project has no main scene (application/run/main_scene).");
		return nullptr;
	}
	SceneTree *tree = memnew(SceneTree);
	const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(path, "PackedScene");
	// The order matters: autoloads are in the tree before the scene is instantiated, so its
	// scripts can find them. When the scene didn't load, no autoload is made.
	Node *root = scene.is_valid() && add_autoloads(tree) ? scene->instantiate() : nullptr;
	if (!root) {
		refuse("Can't play " + path + ".");
		// Nobody else has been given the tree yet, so it is deleted here.
		memdelete(tree);
		return nullptr;
	}
	tree->get_root()->add_child(root);
	// The tree takes a current scene only if that is a child of its root, hence add_child() first.
	tree->set_current_scene(root);
	return tree;
}

// The one thing that the signal handler touches; play() looks at it before each frame.
volatile std::sig_atomic_t interrupted = 0;

// Gives 2 when the project or a module can't be used, 1 when no main loop could be made, and
// otherwise the game's own exit code, raised from 0 to 1 if there were faults.
int play(const Wishes &p_wishes) {
	const bool found = engine::load_project(p_wishes.folder);
	// A script can run without a project, a scene can't.
	if (!found && p_wishes.script.is_empty()) {
		return refuse("There is no project.godot in " + p_wishes.folder + ".");
	}
	engine::platform().user_arguments = p_wishes.game_words;
	DirAccess::make_dir_recursive_absolute("user://");
	// Modules come before scripts and scenes, which may use the classes that a module brings.
	if (!load_modules("res://")) {
		return 2;
	}
	engine::register_global_scripts();
	// Errors from before this point don't count against the scene: with 3 here and 4 after
	// loading, the scene has a fault.
	const uint64_t errors_before = engine::error_count();
	MainLoop *loop = p_wishes.script.is_empty() ? loop_of_scene(p_wishes) : loop_of_script(p_wishes.script);
	if (!loop) {
		return 1;
	}
	const bool scene_has_faults = p_wishes.script.is_empty() && engine::error_count() > errors_before;
	engine::start_main_loop(loop);
	// A script that fails before its first frame would never say when it is done.
	const bool failed_to_start = !p_wishes.script.is_empty() && engine::script_error_count() > 0;
	bool done = failed_to_start;
	// With `frames` at 0 the third test always holds, and the loop ends through `done` or an
	// interrupt. With 1, frame 0 is played and then the loop ends.
	for (int64_t frame = 0; !done && !interrupted && (!p_wishes.frames || frame < p_wishes.frames); frame++) {
		// The game is told the same step each time, 1/60 of a second by default, however long the
		// frame really took.
		done = engine::iterate(1.0 / (double)p_wishes.fps);
	}
	const int code = engine::exit_code();
	engine::end_main_loop();
	// Counted after the main loop has ended, so errors that scripts raise while ending count as
	// well.
	const bool had_faults = scene_has_faults || engine::script_error_count() > 0 || engine::failed_load_count() > 0;
	// An exit code that the game chose itself, say 3, stays 3 even with faults.
	return code == 0 && had_faults ? 1 : code;
}

} // namespace

int main(int p_count, char **p_words) {
	Wishes wishes;
	// Help is answered before the engine starts. The search stops at `--`, so a --help behind it
	// belongs to the game.
	for (int i = 1; i < p_count && std::strcmp(p_words[i], "--"); i++) {
		if (!std::strcmp(p_words[i], "--help") || !std::strcmp(p_words[i], "-h")) {
			std::fputs(HELP, stdout);
			return 0;
		}
	}
	// Sets a flag and nothing more, so an interrupted game still ends the main loop and stops the
	// modules in the usual way.
	std::signal(SIGINT, [](int) { interrupted = 1; });
	engine::start_engine();
	const String problem = read_words(p_count, p_words, wishes);
	if (!problem.is_empty()) {
		return refuse(problem);
	}
	const int code = play(wishes);
	// The scripts, which may use what modules brought, are let go before the modules stop.
	engine::forget_scripts();
	engine::stop_modules();
	return code;
}
