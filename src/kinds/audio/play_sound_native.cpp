// How the kinds that play a sound work while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/audio/play_sound.h"
#include "world/begun_sounds.h"
#include "world/playback.h"
#include "world/sound_players.h"
#include "world/sounds.h"

#include <godot_cpp/variant/utility_functions.hpp>

namespace {

/// May wait for the end of what it plays. Its memory is the record of that, beside which it notes the sound.
struct PlayingAction : SCNativeAction {
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const Dictionary record = machine->slot(index);
		Node *player = player_in(record);
		const bool waits_to_start = !(bool)record.get(SC_NAME("started"), true);
		if (!player || (!waits_to_start && !is_still_on(player, Ref<AudioStream>(record[sound_key()])))) {
			machine->finish(index);
		}
	}

	/// What ends by itself plays on. A loop ends with its state, but on a player that the scene has.
	void exit(SCMachineBase *machine, Object *action, int index) override {
		Node *player = player_in(machine->slot(index));
		if (!player || !player->has_meta(temporary_player_mark()) ||
				!sound_loops(Ref<AudioStream>(player->get(SC_NAME("stream"))).ptr())) {
			return;
		}
		if (player->get_parent()) {
			stop_player(player);
		} else {
			memdelete(player);
		}
	}

protected:
	static void wait_for_end_of(const Variant &sound, SCMachineBase *machine, int index) {
		machine->slot(index)[sound_key()] = sound;
	}
	template <typename F>
	static void finish_unless_waiting(
			SCMachineBase *machine, int index, const Ref<AudioStream> &sound, bool waits, F &&warn_of_no_end) {
		const bool never_ends = sound_loops(sound.ptr());
		if (waits && never_ends) {
			warn_of_no_end();
		}
		if (never_ends) {
			machine->goes_on_with_state(index);
		}
		if (!waits || never_ends) {
			machine->finish(index);
		}
	}

private:
	static const StringName &sound_key() { return SC_NAME("sound"); }
	static Node *player_in(const Dictionary &record) { return live_node(record.get(SC_NAME("player"), Variant())); }
};

struct PlaySound final : PlayingAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCPlaySoundAction;
		const SCSound sound = {.stream = SC_SETTING(action, stream),
				.volume_db = SC_SETTING(action, volume_db),
				.bus = SC_SETTING(action, bus)};
		const NodePath path = SC_SETTING(action, player_path);
		const bool waits = SC_SETTING(action, wait_for_end);
		const Dictionary record = machine->slot(index);
		const auto warn = [&](int which, bool found = false) {
			action->call(SC_NAME("_warn_sound"), machine, index, which, found);
		};
		if (sound.stream.is_null()) {
			Node *player = path.is_empty() ? nullptr : machine_node_at(machine, path);
			const bool has_sound =
					is_sound_player(player) && player->is_inside_tree() && live_object(player->get(SC_NAME("stream")));
			if (has_sound) {
				wait_for_end_of(player->get(SC_NAME("stream")), machine, index);
				note_sound_begins(machine, player);
				play_sound_on(player, record);
			} else {
				warn(K::NO_SOUND);
			}
			if (!has_sound || !waits) {
				machine->finish(index);
			}
			return;
		}
		wait_for_end_of(sound.stream, machine, index);
		play_sound(machine, record, path, sound, [&](SCSoundProblem problem) {
			warn(problem == SCSoundProblem::NO_BUS ? K::NO_BUS : K::NO_PLAYER, problem == SCSoundProblem::NOT_A_PLAYER);
		});
		finish_unless_waiting(machine, index, sound.stream, waits, [&] { warn(K::NEVER_ENDS); });
	}
};

struct PlayRandomSound final : PlayingAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCPlayRandomSoundAction;
		const Ref<AudioStream> sound = pick(machine, action);
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_random"), machine, index, which, sound); };
		if (sound.is_null()) {
			warn(K::NO_SOUNDS);
			machine->finish(index);
			return;
		}
		const double wobble = SC_SETTING(action, volume_wobble), middle = SC_SETTING(action, volume_db);
		const double loudness = middle + UtilityFunctions::randf_range(-wobble, wobble);
		const double pitch = wobbled_pitch(SC_SETTING(action, pitch), SC_SETTING(action, pitch_wobble));
		const bool waits = SC_SETTING(action, wait_for_end);
		wait_for_end_of(sound, machine, index);
		SCPlaySoundAction::play_through(machine, machine->slot(index), SC_SETTING(action, player_path), sound, loudness,
				pitch, SC_SETTING(action, bus), "Play Random Sound");
		finish_unless_waiting(machine, index, sound, waits, [&] { warn(K::NEVER_ENDS); });
	}

private:
	static Ref<AudioStream> pick(SCMachineBase *machine, Object *action) {
		std::vector<Ref<AudioStream>> sounds;
		const Array listed = SC_SETTING(action, sounds);
		for (int64_t i = 0; i < listed.size(); i++) {
			if (AudioStream *sound = Object::cast_to<AudioStream>(live_object(listed[i]))) {
				sounds.push_back(sound);
			}
		}
		if (sounds.size() < 2) {
			return sounds.empty() ? Ref<AudioStream>() : sounds.front();
		}
		const StringName key = SCPlayRandomSoundAction::last_sound_key(action);
		const bool avoids_last = (bool)SC_SETTING(action, never_twice) && machine->has_meta(key);
		const Object *last = avoids_last ? live_object(machine->get_meta(key)) : nullptr;
		// A list may hold nothing but the last one, several times.
		constexpr int MOST_DRAWS = 9;
		Ref<AudioStream> sound;
		for (int draws = 0; draws < MOST_DRAWS && (draws == 0 || sound.ptr() == last); draws++) {
			sound = sounds[(size_t)UtilityFunctions::randi() % sounds.size()];
		}
		machine->set_meta(key, sound);
		return sound;
	}
};

struct PlaySoundAtPosition final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		play(machine, action, index);
		machine->finish(index);
	}

private:
	static void play(SCMachineBase *machine, Object *action, int index) {
		using K = SCPlaySoundAtPositionAction;
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_place"), machine, index, which); };
		const NodePath path = SC_SETTING(action, at_path);
		const StringName bus = SC_SETTING(action, bus);
		SCSound sound = {.stream = SC_SETTING(action, stream), .volume_db = SC_SETTING(action, volume_db), .bus = bus};
		if (sound.stream.is_null()) {
			warn(K::NO_SOUND);
			return;
		}
		const Node *place = node_for_path(machine, path);
		if (place && !place->is_inside_tree()) {
			place = nullptr;
		}
		if (!place && !path.is_empty()) {
			warn(K::NO_PLACE);
		}
		if (!String(bus).is_empty() && ensure_bus(bus) < 0) {
			warn(K::NO_BUS);
		}
		sound.pitch = wobbled_pitch(SC_SETTING(action, pitch), SC_SETTING(action, pitch_wobble));
		const Node *in_tree = machine->is_inside_tree() ? machine : place;
		if (in_tree) {
			play_sound_at(in_tree->get_tree(), place, sound, machine);
		}
	}
};

} // namespace

SC_NATIVES(play_sound) {
	register_native_action<PlaySound>("play_sound");
	register_native_action<PlayRandomSound>("play_random_sound");
	register_native_action<PlaySoundAtPosition>("sound_at_place");
}
