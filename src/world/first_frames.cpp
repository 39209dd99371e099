// The first frames of a scene; see the header.
#include "world/first_frames.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>

namespace {

uint64_t began_in_frame = 0;

/// In the frame after the next, since the next one still counts the loading.
class PlayLater final : public SCCallable {
	const Ref<Tween> tween;
	const bool is_second;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		if (!is_second) {
			wait(static_cast<SceneTree *>(owner), tween, true);
		} else if (tween->is_valid()) {
			tween->play();
		}
	}

	PlayLater(const SceneTree *p_tree, const Ref<Tween> &p_tween, bool p_is_second) :
			SCCallable(p_tree, "play once seen"), tween(p_tween), is_second(p_is_second) {}

public:
	static void wait(SceneTree *p_tree, const Ref<Tween> &p_tween, bool p_is_second) {
		p_tree->connect(SC_NAME("process_frame"), Callable(memnew(PlayLater(p_tree, p_tween, p_is_second))),
				Object::CONNECT_ONE_SHOT);
	}
};

} // namespace

void note_scene_begins() { began_in_frame = Engine::get_singleton()->get_process_frames(); }

void play_once_seen(SceneTree *p_tree, const Ref<Tween> &p_tween) {
	if (Engine::get_singleton()->get_process_frames() <= began_in_frame + 1) {
		p_tween->pause();
		PlayLater::wait(p_tree, p_tween, false);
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
