// How Play Music and Stop Music work while a machine runs. The add-on's music script does the playing.
#include "kinds/action_shapes.h"
#include "kinds/audio/music.h"
#include "world/sounds.h"

namespace {

struct PlayMusic final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCPlayMusicAction;
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_music"), machine, index, which); };
		const Variant music = SC_SETTING(action, music);
		const StringName bus = SC_SETTING(action, bus);
		if (is_null_or_freed(music)) {
			warn(K::NO_MUSIC);
		} else {
			if (!String(bus).is_empty() && ensure_bus(bus) < 0) {
				warn(K::NO_BUS);
			}
			ask_music(machine, SC_NAME("play"), music, SC_SETTING(action, volume_db), SC_SETTING(action, fade_seconds),
					bus, SC_SETTING(action, loop), SC_SETTING(action, from_the_top));
		}
		machine->finish(index);
	}
};

struct StopMusic final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		ask_music(machine, SC_NAME("stop"), SC_SETTING(action, fade_seconds));
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(music) {
	register_native_action<PlayMusic>("play_music");
	register_native_action<StopMusic>("stop_music");
}
