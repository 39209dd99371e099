// What Pause Game and Quit Game do while a machine runs.
#include "common/addon_script.h"
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/scene/stopping.h"
#include "sc_machine.h"
#include "world/begun_sounds.h"
#include "world/mouse_owner.h"

#include <godot_cpp/classes/scene_tree_timer.hpp>

namespace {

struct PauseGame final : SCNativeAction {
	using K = SCPauseGameAction;

	/// For a machine that goes on in its pause, which began in that state.
	static void pause_again(SCMachineBase *machine, SCMachineState *state) {
		for (int i = 0; machine && state && i < state->actions.size(); i++) {
			auto *action = Object::cast_to<K>(live_object(state->actions[i]));
			if (action && action->what != K::RESUME) {
				pause(machine->get_tree(), machine, action, i, action->free_the_mouse);
			}
		}
	}

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (machine->is_inside_tree()) {
			SceneTree *tree = machine->get_tree();
			const int64_t what = SC_SETTING(action, what);
			const bool frees_the_mouse = SC_SETTING(action, free_the_mouse);
			if (what == K::PAUSE || (what == K::TOGGLE && !is_paused_by_game(tree))) {
				pause(tree, machine, action, index, frees_the_mouse);
			} else {
				if (!frees_the_mouse) {
					K::_set_mouse_before_pause(-1);
				}
				K::resume(tree);
			}
		}
		machine->finish(index);
	}

private:
	static void pause(SceneTree *tree, SCMachineBase *machine, Object *action, int index, bool frees_the_mouse) {
		const NodePath path = SC_SETTING(action, keep_running_path);
		// The engine would silence a menu's click as it begins.
		constexpr double JUST_BEGUN = 0.05;
		for (const Variant &each : sounds_begun_beside(machine, JUST_BEGUN)) {
			if (Node *player = live_node(each)) {
				K::keep_running(player);
			}
		}
		K::keep_running(machine);
		if (!path.is_empty()) {
			if (Node *menu = node_for_path(machine, path)) {
				K::keep_running(menu);
			} else {
				action->call(SC_NAME("_warn_pause"), machine, index);
			}
		}
		const bool is_first = !is_paused_by_game(tree);
		K::pause(tree, machine);
		if (frees_the_mouse && is_first) {
			take_mouse(MouseUse::PAUSE_MENU);
		}
	}
};

SCAddonScript way_out_script("tallowmere_way_out.gd");

struct QuitGame final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
		const double seconds = SC_SETTING(action, after_seconds);
		if (tree) {
			way_out_script.call(SC_NAME("quit"), machine);
		}
		machine->finish(index);
		if (!tree) {
			return;
		}
		if (seconds <= 0) {
			tree->quit();
			return;
		}
		// In real time, also while the game is paused.
		tree->create_timer(seconds, true, false, true)->connect(SC_NAME("timeout"), Callable(tree, SC_NAME("quit")));
	}
};

} // namespace

SC_NATIVES(stopping) {
	register_native_action<PauseGame>("pause_game");
	register_native_action<QuitGame>("quit_game");
	register_native_helper("end_pause_of_the_gone", &helper_of<&end_pause_of_the_gone>);
	register_native_helper("is_paused_by_script", &helper_of<&is_paused_by_script>);
	register_native_helper("end_pause_by_script", &helper_of<&end_pause_by_script>);
	register_native_helper("pause_again", &helper_of<&PauseGame::pause_again>);
}
