// How the kinds that change how something sounds work while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/audio/mixing.h"
#include "world/passing.h"
#include "world/sound_players.h"
#include "world/sounds.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <unordered_map>

namespace {

// ---- Set Volume ----

struct SetVolume final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCSetVolumeAction;
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_volume"), machine, index, which); };
		const double loudness = loudness_of(action), seconds = SC_SETTING(action, over_seconds);
		const int what = SC_SETTING(action, what);
		// A slider goes from 0 to 100 as it comes.
		if ((int)SC_SETTING(action, measure) == K::VOLUME_LINEAR && (double)SC_SETTING(action, level) >= 2) {
			warn(K::BEYOND_FULL);
		}
		if (what == K::A_BUS) {
			const int32_t bus = ensure_bus(SC_SETTING(action, bus));
			if (bus < 0) {
				warn(K::NO_BUS);
			} else {
				set_bus(machine, bus, loudness, seconds);
			}
		} else if (what == K::A_PLAYER || what == K::THE_MUSIC) {
			Node *player = what == K::THE_MUSIC ? music_player(machine)
												: picked_sound_player(machine, SC_SETTING(action, player_path));
			if (player) {
				set_player(player, loudness, seconds);
				goes_on_with_player(machine, index, player);
			} else {
				warn(what == K::THE_MUSIC ? K::NO_MUSIC : K::NO_PLAYER);
			}
		}
		machine->finish(index);
	}

private:
	static double loudness_of(Object *action) {
		if ((int)SC_SETTING(action, measure) == SCSetVolumeAction::VOLUME_DB) {
			return SC_SETTING(action, volume_db);
		}
		const double level = SC_SETTING(action, level);
		return std::max(UtilityFunctions::linear_to_db(std::clamp(level, 0.0, 1.0)), SILENCE_DB);
	}

	static void set_player(Node *player, double loudness, double seconds) {
		const StringName &easing = SC_NAME("_tallowmere_easing_volume");
		stop_change(player, easing);
		stop_change(player, SC_NAME("_tallowmere_music_rising"));
		if (!(seconds > 0) || !player->is_inside_tree()) {
			set_for_good(player, SC_NAME("volume_db"), loudness);
			return;
		}
		const Ref<Tween> tween = player->create_tween();
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
		go_for_good(player, SC_NAME("volume_db"), loudness, seconds, tween);
		stop_change(player, easing, tween);
		let_replaced_go_on();
	}

	static void set_bus(const SCMachineBase *machine, int32_t bus, double loudness, double seconds) {
		// The tween that fades each bus.
		static std::unordered_map<int32_t, uint64_t> fades;
		AudioServer *mixer = AudioServer::get_singleton();
		if (Tween *earlier = Object::cast_to<Tween>(ObjectDB::get_instance(fades[bus]))) {
			earlier->kill();
		}
		if (!(seconds > 0) || !machine->is_inside_tree()) {
			mixer->set_bus_volume_db(bus, (float)loudness);
			return;
		}
		const Ref<Tween> tween = machine->get_tree()->create_tween();
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
		// The mixer outlives every scene, and so does the fade.
		const auto set_bus_volume = [bus](AudioServer *all, const Variant &now) {
			all->set_bus_volume_db(bus, (float)(double)now);
		};
		tween->tween_method(when_called(mixer, "Set Volume: bus", set_bus_volume),
				(double)mixer->get_bus_volume_db(bus), loudness, seconds);
		fades[bus] = tween->get_instance_id();
	}
};

// ---- Set Pitch ----

struct SetPitch final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		using K = SCSetPitchAction;
		const auto warn = [&](int which) { warn_action_once(machine, action, index, SC_NAME("_warn_pitch"), which); };
		const double pitch = wobbled_pitch(SC_SETTING(action, pitch), SC_SETTING(action, wobble));
		if ((int)SC_SETTING(action, what) == K::THE_MUSIC) {
			if (!music_player(machine)) {
				warn(K::NO_MUSIC);
			}
			ask_music(machine, SC_NAME("set_pitch"), pitch);
		} else if (Node *player = picked_sound_player(machine, SC_SETTING(action, player_path))) {
			player->set(SC_NAME("pitch_scale"), pitch);
			goes_on_with_player(machine, index, player);
		} else {
			warn(K::NO_PLAYER);
		}
	}
};

// ---- Set Sound Loop ----

struct SetSoundLoop final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCSetSoundLoopAction;
		const bool is_music = (int)SC_SETTING(action, what) == K::THE_MUSIC;
		const NodePath path = SC_SETTING(action, player_path);
		Node *player = is_music ? music_player(machine) : picked_sound_player(machine, path);
		const Ref<AudioStream> sound = player ? player->get(SC_NAME("stream")) : Variant();
		const int problem = !player		 ? (is_music						 ? K::NO_MUSIC
														   : path.is_empty() ? K::NO_PLAYER
																			 : K::NOT_A_PLAYER)
				: sound.is_null()		 ? K::NO_SOUND
				: !can_loop(sound.ptr()) ? K::CANNOT_LOOP
										 : -1;
		if (problem >= 0) {
			action->call(SC_NAME("_warn_loop"), machine, index, problem, player);
		} else {
			loop_player(player, SC_SETTING(action, loop));
			goes_on_with_player(machine, index, player);
		}
		machine->finish(index);
	}
};

// ---- Set Bus Effect ----

struct SetBusEffect final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCSetBusEffectAction;
		AudioServer *mixer = AudioServer::get_singleton();
		const int32_t bus = ensure_bus(SC_SETTING(action, bus)), count = bus < 0 ? 0 : mixer->get_bus_effect_count(bus);
		const int64_t effect = SC_SETTING(action, effect);
		if (effect < 0 || effect >= count) {
			action->call(SC_NAME("_warn_effect"), machine, index, (int)(bus < 0 ? K::NO_BUS : K::NO_EFFECT), count);
		} else {
			const int mode = SC_SETTING(action, mode);
			const bool on =
					mode == K::ENABLE || (mode == K::TOGGLE && !mixer->is_bus_effect_enabled(bus, (int32_t)effect));
			mixer->set_bus_effect_enabled(bus, (int32_t)effect, on);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(mixing) {
	register_native_action<SetVolume>("set_volume");
	register_native_action<SetPitch>("set_pitch");
	register_native_action<SetSoundLoop>("set_sound_loop");
	register_native_action<SetBusEffect>("set_bus_effect");
}
