// What Get Scene does while a machine runs.
#include "kinds/scene/scenes.h"
#include "kinds/shapes.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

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

SC_NATIVES(scenes) { register_native_action<GetScene>("get_scene"); }
