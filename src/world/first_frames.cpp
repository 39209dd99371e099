// The first frames of a scene; see the header.
#include "world/first_frames.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>

#include <functional>

namespace {

uint64_t began_in_frame = 0;

void on_next_frame(SceneTree *p_tree, const std::function<void(SceneTree *)> &p_work) {
	p_tree->connect(SC_NAME("process_frame"), when_called(p_tree, "play once seen", p_work), Object::CONNECT_ONE_SHOT);
}

} // namespace

void note_scene_begins() { began_in_frame = Engine::get_singleton()->get_process_frames(); }

void play_once_seen(SceneTree *p_tree, const Ref<Tween> &p_tween) {
	if (Engine::get_singleton()->get_process_frames() <= began_in_frame + 1) {
		p_tween->pause();
		// In the frame after the next, since the next one still counts the loading.
		on_next_frame(p_tree, [p_tween](SceneTree *p_next) {
			on_next_frame(p_next, [p_tween](SceneTree *) {
				if (p_tween->is_valid()) {
					p_tween->play();
				}
			});
		});
	}
}

static void play_once_seen_for_script(SceneTree *p_tree, const Ref<Tween> &p_tween) {
	if (p_tree && p_tween.is_valid()) {
		play_once_seen(p_tree, p_tween);
	}
}

SC_NATIVES(first_frames) {
	register_native_helper("note_scene_begins", &helper_of<&note_scene_begins>);
	register_native_helper("play_once_seen", &helper_of<&play_once_seen_for_script>);
}
