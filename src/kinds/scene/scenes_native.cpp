// What Change Scene and Get Scene do while a machine runs.
//
// Change Scene only decides where to go. The change itself is the add-on's scene changer's: it outlives the machine, which
// goes with the old scene.
#include "common/addon_script.h"
#include "common/files.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/scene/scenes.h"
#include "kinds/scene/stopping.h"
#include "sc_machine.h"
#include "world/mouse_owner.h"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace {

// ---- Change Scene ----

SCAddonScript changer_script("tallowmere_scene_changer.gd");

bool is_scene_file(const String &path) {
	ResourceLoader *loader = ResourceLoader::get_singleton();
	return !path.is_empty() && loader->exists(path) &&
			loader->get_recognized_extensions_for_type("PackedScene").has(path.get_extension().to_lower());
}

struct ChangeScene final : SCNativeAction {
	using K = SCChangeSceneAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Wish wish(machine, action);
		SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
		const bool resumes = SC_SETTING(action, resume_first);
		machine->finish(index);
		Array pauses;
		if (resumes) {
			pauses = SCPauseGameAction::_pauses();
			SCPauseGameAction::resume(tree);
		}
		if (!tree || !go(tree, machine, action, wish)) {
			machine->send_event(wish.failed_event);
			return;
		}
		note_way_out_of_menu();
		if (!pauses.is_empty()) {
			changer_script.call(SC_NAME("has_ended"), pauses);
		}
	}

private:
	/// What the action asks for, read before anything happens.
	struct Wish {
		const bool is_restart;
		const StringName failed_event;
		const double fade_seconds;
		const Color fade_colour;
		const Ref<Resource> scene, loading_screen;
		const StringName path_variable, progress_variable;
		String path;
		StringName spot;
		Callable then;

		Wish(SCMachineBase *machine, Object *action) :
				is_restart((int64_t)SC_SETTING(action, go_to) == K::RELOAD_CURRENT_SCENE),
				failed_event(SC_SETTING(action, failed_event)), fade_seconds(SC_SETTING(action, fade_seconds)),
				fade_colour(SC_SETTING(action, fade_colour)),
				scene(Object::cast_to<Resource>(live_object(SC_SETTING(action, scene)))),
				loading_screen(Object::cast_to<Resource>(live_object(SC_SETTING(action, loading_screen)))),
				path_variable(SC_SETTING(action, path_variable)),
				progress_variable(SC_SETTING(action, store_progress_in)) {
			if (is_restart) {
				if (SC_SETTING(action, put_globals_back)) {
					Array kept = SC_SETTING(action, keep_as_they_are).operator Array().duplicate();
					// Along with what changes those numbers.
					kept.append_array(stats_script().call(SC_NAME("record_names"), kept));
					then = callable_mp_static(&SCMachine::put_globals_back).bind(kept);
				}
				return;
			}
			path = resource_path(text_from(machine, path_variable, SC_SETTING(action, scene_path)));
			spot = text_from(machine, SC_SETTING(action, arrive_at_variable), SC_SETTING(action, arrive_at));
		}

		static String text_from(SCMachineBase *machine, const StringName &variable, const Variant &typed_in) {
			const Variant value = variable.is_empty() ? typed_in : machine->get_value(variable, typed_in);
			return is_null_or_freed(value) ? String() : String(value.stringify());
		}
	};

	/// False when there is nowhere to go.
	static bool go(SceneTree *tree, SCMachineBase *machine, Object *action, const Wish &wish) {
		const auto warn = [&](K::Problem which, const String &path = String()) {
			action->call(SC_NAME("_warn_scene"), machine, (int)which, path);
			return false;
		};
		const auto change = [&](const String &path, const Variant &scene, const Variant &loading_screen,
									const StringName &progress, const StringName &spot) {
			if (!changer_script.get()) {
				return false;
			}
			const Variant answer = changer_script.call(SC_NAME("go"), tree, path, scene, wish.fade_seconds,
					wish.fade_colour, loading_screen, progress, spot, wish.is_restart, machine, wish.then);
			if (Object *told = live_object(answer); told && !wish.failed_event.is_empty()) {
				told->connect(SC_NAME("failed"),
						Callable(machine, SC_NAME("send_event_from_signal")).bind(wish.failed_event));
			}
			return true;
		};
		if (wish.is_restart) {
			const Node *running = tree->get_current_scene();
			const String file = running ? running->get_scene_file_path() : String();
			return file.is_empty() ? warn(K::NOTHING_TO_START_AGAIN)
								   : change(file, Variant(), Variant(), StringName(), StringName());
		}
		String path = wish.path;
		if (wish.scene.is_valid() && wish.path_variable.is_empty()) {
			// Only a file can be loaded in the background.
			path = wish.loading_screen.is_valid() ? wish.scene->get_path() : String();
		} else if (!is_scene_file(path)) {
			return warn(!path.is_empty()					? K::NO_SUCH_SCENE
							: wish.path_variable.is_empty() ? K::NOTHING_PICKED
															: K::NOTHING_IN_VARIABLE,
					path);
		}
		return change(path, path.is_empty() ? Variant(wish.scene) : Variant(), wish.loading_screen,
				wish.progress_variable, wish.spot);
	}
};

// ---- Get Scene ----

struct GetScene final : SCNativeAction {
	using K = SCGetSceneAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		read_scene(machine, action, index);
		machine->finish(index);
	}

private:
	static void read_scene(SCMachineBase *machine, Object *action, int index) {
		const auto warn = [&](K::Problem which, const Variant &about = Variant()) {
			action->call(SC_NAME("_warn_get_scene"), machine, index, which, about);
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(K::NO_STORE);
			return;
		}
		if (!machine->is_inside_tree()) {
			warn(K::OUT_OF_TREE);
			return;
		}
		Node *scene = scene_of(machine);
		const bool wants_file = (int64_t)SC_SETTING(action, what) == K::SCENE_FILE_PATH;
		const String text = wants_file ? scene->get_scene_file_path() : String(scene->get_name());
		if (wants_file && text.is_empty()) {
			warn(K::NO_FILE, scene);
		}
		store_fitted(machine, store_in, text, [&](const Variant &now) { warn(K::NOT_A_TEXT, now); });
	}

	/// The one being played; without one, what the machine belongs to right below the root.
	static Node *scene_of(SCMachineBase *machine) {
		Node *root = machine->get_tree()->get_root();
		Node *scene = machine->get_tree()->get_current_scene();
		for (Node *node = machine; !scene; node = node->get_parent()) {
			scene = node->get_parent() == root ? node : nullptr;
		}
		return scene;
	}
};

} // namespace

SC_NATIVES(scenes) {
	register_native_action<ChangeScene>("change_scene");
	register_native_action<GetScene>("get_scene");
}
