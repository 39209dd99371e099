// A scene that somebody comes back to, or loads, goes on as it did, whichever kind of action is at work in it: each kind in
// 2D and in 3D. The kinds with their settings, and what rightly differs, stand in scripts/kinds_at_work.gd.
#include "kind_stage.h"
#include "media.h"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace stage;

namespace {

class EveryKindComesBackTest : public KindStage {
protected:
	void play_all(bool p_flat) {
		film_of(5);
		const Callable runs = answering([this](const Variant **p_seconds, int) {
			run(*p_seconds[0]);
			return Variant();
		});
		const Ref<Resource> script = ResourceLoader::get_singleton()->load("res://coming_back.gd");
		const Variant player = script->call("new", tree, runs, p_flat);
		for (const Variant &fault : Array(player.get_validated_object()->call("play_all", 3 / stories(3)))) {
			ADD_FAILURE() << String(fault).utf8().get_data();
		}
		// What the last scene still waits for would be told of as left behind, if this were the engine's last test.
		tree->set_pause(false);
		run(0.1);
	}
};

} // namespace

TEST_F(EveryKindComesBackTest, In2D) { play_all(true); }
TEST_F(EveryKindComesBackTest, In3D) { play_all(false); }
