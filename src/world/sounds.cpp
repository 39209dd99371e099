// What sound players do; see the header.
#include "world/sounds.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/internal_nodes.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/warnings.h"
#include "sc_native_actions.h"
#include "world/begun_sounds.h"
#include "world/new_nodes.h"
#include "world/origins.h"
#include "world/own_copies.h"
#include "world/passing.h"
#include "world/sound_players.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>

// ---- Holding ----

/// A player keeps the number of the order that still waits.
static const StringName &waiting_order() { return SC_NAME("_tallowmere_waiting_hold"); }

static void forget_waiting_hold(Node *player) { player->remove_meta(waiting_order()); }

static SCAddonScript held_sound_script("tallowmere_held_sound.gd");

/// The node below each held player that holds it again after a pause.
static SCByObject<uint64_t> &keepers() {
	static auto *const all = new SCByObject<uint64_t>;
	return *all;
}

static Node *keeper_of(const Node *player) {
	const uint64_t *keeper = keepers().find(player->get_instance_id());
	Node *alive = keeper ? node_of(*keeper) : nullptr;
	return alive && !alive->is_queued_for_deletion() ? alive : nullptr;
}

bool is_held_for_itself(const Node *player) {
	const bool is_to_be_held = player->has_meta(waiting_order());
	return is_to_be_held ||
			(is_sound_held(player) && (keeper_of(player) || (player->is_inside_tree() && player->can_process())));
}

static void keep_held(Node *player) {
	if (keeper_of(player)) {
		return;
	}
	Script *script = held_sound_script.get();
	Node *made = script ? live_node(script->call(SC_NAME("new"))) : nullptr;
	keepers().of(player->get_instance_id()) = id_of(made);
	if (made) {
		add_internal_child_when_free(player, made);
	}
}

/// As soon as it is to go, it holds nothing any more.
static void end_hold(Node *player) {
	if (Node *keeper = keeper_of(player)) {
		keeper->queue_free();
	}
	keepers().forget(player->get_instance_id());
}

/// Whether the engine takes it.
static bool try_to_hold(Node *player, bool held) {
	player->set(SC_NAME("stream_paused"), held);
	// One that is held and plays is about to begin anew, and won't be held then.
	if (is_sound_held(player) != held || (held && (bool)player->get(SC_NAME("playing")))) {
		return false;
	}
	if (held) {
		keep_held(player);
	}
	return true;
}

namespace {

/// The engine takes a hold only from a sound that runs already, and a new one begins in the next physics frame in which its
/// player isn't paused. So it's tried again after that frame and the idle frame that follows.
struct HoldAgain {
	uint64_t player_id;
	int64_t order;
	bool held;
	int tries_left = 3;
	bool waits_for_idle = false;

	void wait(SceneTree *tree) const {
		tree->connect(waits_for_idle ? SC_NAME("process_frame") : SC_NAME("physics_frame"),
				when_called(tree, "Pause Sound: hold again", [again = *this](SceneTree *now) { again.go_on(now); }),
				Object::CONNECT_ONE_SHOT);
	}

private:
	void go_on(SceneTree *tree) const {
		Node *player = node_of(player_id);
		if (!player || player->get_meta(waiting_order(), 0) != Variant(order)) {
			return;
		}
		if (!waits_for_idle) {
			HoldAgain{player_id, order, held, tries_left, true}.wait(tree);
			return;
		}
		const bool stands_still = player->is_inside_tree() && !player->can_process();
		const int left = stands_still ? tries_left : tries_left - 1;
		if (try_to_hold(player, held) || left == 0) {
			forget_waiting_hold(player);
		} else {
			HoldAgain{player_id, order, held, left}.wait(tree);
		}
	}
};

} // namespace

void hold_player(Node *player, bool held) {
	forget_waiting_hold(player);
	if (!held) {
		end_hold(player);
	}
	if (!try_to_hold(player, held) && player->is_inside_tree()) {
		static int64_t last_order = 0;
		player->set_meta(waiting_order(), ++last_order);
		HoldAgain{player->get_instance_id(), last_order, held}.wait(player->get_tree());
	}
}

void stop_player(Node *player) {
	forget_waiting_hold(player);
	end_hold(player);
	player->call(SC_NAME("stop"));
	if (player->has_meta(temporary_player_mark())) {
		player->queue_free();
	}
}

// ---- Getting louder and quieter ----

void stop_change(Node *player, const StringName &key, const Ref<Tween> &in_place) {
	// A copy of a player has its metadata and with it the tween, which says here whom it changes. One that somebody put there by
	// hand names nobody.
	const StringName &changed = SC_NAME("tallowmere_changes");
	const Variant id = player->get_instance_id();
	const Ref<Tween> earlier =
			player->has_meta(key) ? Object::cast_to<Tween>(live_object(player->get_meta(key))) : nullptr;
	player->remove_meta(key);
	if (in_place.is_valid()) {
		in_place->set_meta(changed, id);
		player->set_meta(key, in_place);
	}
	if (earlier.is_valid() && earlier->get_meta(changed, id) == id) {
		earlier->kill();
	}
}

const StringName &fade_key() { return SC_NAME("tallowmere_fade"); }
const StringName &fade_from_key() { return SC_NAME("tallowmere_fade_from"); }

/// What makes each player quieter that fades out.
static SCByObject<uint64_t> &fading() {
	static auto *const all = new SCByObject<uint64_t>;
	return *all;
}

void fade_out(Node *player, double seconds) {
	const Variant loudness = player->get(SC_NAME("volume_db"));
	fading().of(player->get_instance_id()) = put_on(player, SC_NAME("volume_db"), becomes(loudness), SHADES);
	const Ref<Tween> tween = player->create_tween();
	tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	const auto be_quieter = [](Node *fading_out, const Variant &now) {
		if (const uint64_t *change = fading().find(fading_out->get_instance_id())) {
			remake(*change, becomes(now));
		}
	};
	tween->tween_method(when_called(player, "Stop Sound: fade", be_quieter), loudness, SILENCE_DB, seconds);
	tween->tween_callback(when_called(player, "Stop Sound: faded", [](Node *silent) {
		end_fade_out(silent);
		stop_player(silent);
	}));
	stop_change(player, fade_key(), tween);
	player->set_meta(fade_from_key(), loudness);
}

void end_fade_out(Node *player) {
	if (!player || !player->has_meta(fade_key())) {
		return;
	}
	stop_change(player, fade_key());
	const Variant before = player->has_meta(fade_from_key()) ? player->get_meta(fade_from_key()) : Variant();
	player->remove_meta(fade_from_key());
	if (const uint64_t *found = fading().find(player->get_instance_id())) {
		// As loud as Set Volume wants it by now.
		const uint64_t change = *found;
		fading().forget(player->get_instance_id());
		take_off(change);
	} else if (before.get_type() != Variant::NIL) {
		// A copy has the marks of a fade, but nothing fades it.
		player->set(SC_NAME("volume_db"), (double)before);
	}
}

// ---- Playing ----

double wobbled_pitch(double middle, double wobble) {
	// Above the highest, one step of the mixer could go through a looped sound for ever.
	constexpr double LOWEST = 0.01, HIGHEST = 10000;
	// In this order, so that what is no number gives the lowest.
	const double pitch = std::max(LOWEST, middle + UtilityFunctions::randf_range(-wobble, wobble));
	// The engine goes by single precision, and a sound at an endless pitch never ends.
	return std::isinf((float)pitch) ? 1 : std::min(pitch, HIGHEST);
}

void play_sound_on(Node *player, Dictionary record) {
	end_fade_out(player);
	forget_waiting_hold(player);
	end_hold(player);
	record[SC_NAME("player")] = player;
	player->call(SC_NAME("play"));
	record[SC_NAME("started")] = true;
}

static void mark_as_temporary(Node *player) {
	player->set_meta(temporary_player_mark(), true);
	note_only_for_now(player);
}

namespace {

/// Plays a new player's sound as soon as it is in the tree, where the place is by then. One that is gone has left its
/// last position.
Callable starts_when_ready(const Node *player, const Node *place, const Dictionary &record) {
	return when_called(player, "Play Sound: start when ready",
			[place_id = id_of(place), position = node_position(place), record](Node *ready) {
				if (place_id) {
					const Node *there = node_of(place_id);
					set_node_position(ready, there && there->is_inside_tree() ? node_position(there) : position);
				}
				play_sound_on(ready, record);
			});
}

/// Heard from a place in the world, if the node has one.
Node *new_player_for(const Node *place) {
	// An area with a bus of its own, such as a cave's echo, finds players on the first layer, where newer engines put none.
	const auto heard_in_areas = [](auto *player) {
		player->set_area_mask(1);
		return player;
	};
	if (Object::cast_to<Node3D>(place)) {
		return heard_in_areas(memnew(AudioStreamPlayer3D));
	}
	if (is_2d_node(place)) {
		return heard_in_areas(memnew(AudioStreamPlayer2D));
	}
	return memnew(AudioStreamPlayer);
}

/// Whether sounds in the view of that place can be heard at all.
bool listens(const Node *place) {
	const Viewport *view = place->get_viewport();
	return Object::cast_to<Node3D>(place) ? view->is_audio_listener_3d() : view->is_audio_listener_2d();
}

/// Lets the player go as soon as its sound has ended. Answers false for a bus that isn't there.
bool prepare(Node *player, const SCSound &sound) {
	player->set(SC_NAME("stream"), sound.stream);
	player->set(SC_NAME("volume_db"), sound.volume_db);
	player->set(SC_NAME("pitch_scale"), sound.pitch > 0 ? sound.pitch : 1.0);
	player->connect(SC_NAME("finished"), Callable(player, SC_NAME("queue_free")));
	const bool has_bus = String(sound.bus).is_empty() || ensure_bus(sound.bus) >= 0;
	if (has_bus && !String(sound.bus).is_empty()) {
		player->set(SC_NAME("bus"), sound.bus);
	}
	return has_bus;
}

void play_under(Node *parent, Node *player, const Node *place, Dictionary record) {
	record[SC_NAME("player")] = player;
	record[SC_NAME("started")] = false;
	player->connect(SC_NAME("ready"), starts_when_ready(player, place, record), Object::CONNECT_ONE_SHOT);
	add_child_when_free(parent, player);
}

/// A coin that is gone at once takes its sound along. Where the whole scene goes, that is as it should be.
void warn_of_silence(Node *gone) {
	Node *scene = gone;
	while (scene->get_parent() && !is_root_window(scene->get_parent())) {
		scene = scene->get_parent();
	}
	const auto say = [name = String(gone->get_name())](Node *left) {
		if (left->is_inside_tree() && !is_going(left)) {
			say_warning(vformat("%s is gone before its sound is heard, and the sound goes with it. Use Play Sound At "
								"Position, which leaves the sound in the world.",
					name));
		}
	};
	when_called(scene, "Play Sound: was it heard?", say).call_deferred();
}

void warn_when_cut_off(Node *player, SCMachineBase *machine) {
	const auto look = [machine_id = id_of(machine), began = machine->machine_time()](Node *leaving) {
		constexpr double HEARD = 0.1;
		const SCMachineBase *played = node_of<SCMachineBase>(machine_id);
		if (played && played->machine_time() - began < HEARD && is_going(leaving->get_parent())) {
			warn_of_silence(leaving->get_parent());
		}
	};
	player->connect(SC_NAME("tree_exiting"), when_called(player, "Play Sound: is it cut off?", look));
}

} // namespace

void play_sound(SCMachineBase *machine, const Dictionary &record, const NodePath &path, const SCSound &sound,
		const std::function<void(SCSoundProblem)> &warn) {
	if (!path.is_empty()) {
		Node *picked = machine_node_at(machine, path);
		if (is_sound_player(picked) && picked->is_inside_tree()) {
			note_sound_begins(machine, picked);
			end_fade_out(picked);
			picked->set(SC_NAME("stream"), sound.stream);
			picked->set(SC_NAME("volume_db"), sound.volume_db);
			if (sound.pitch > 0) {
				picked->set(SC_NAME("pitch_scale"), sound.pitch);
			}
			play_sound_on(picked, record);
			return;
		}
		warn(picked && !is_sound_player(picked) ? SCSoundProblem::NOT_A_PLAYER : SCSoundProblem::NOT_THERE);
	}
	// Outside of the tree, sounds would gather and all begin at once when it comes back.
	Node *self = machine_target(machine), *parent = self && self->is_inside_tree() ? self : machine;
	Node *player = new_player_for(Object::cast_to<Control>(parent) ? nullptr : parent);
	note_sound_begins(machine, player);
	mark_as_temporary(player);
	if (parent != machine && machine->is_inside_tree() && machine->can_process() && !parent->can_process()) {
		// A machine that goes on in a pause would wait in vain for a player that stands still.
		player->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	}
	if (!prepare(player, sound)) {
		warn(SCSoundProblem::NO_BUS);
	}
	if (!sound_loops(sound.stream.ptr())) {
		warn_when_cut_off(player, machine);
	}
	play_under(parent, player, nullptr, record);
}

void play_sound_at(SceneTree *tree, const Node *place, const SCSound &sound, SCMachineBase *machine) {
	const Node *heard_from = place && place->is_inside_tree() ? place : nullptr;
	Node *player = new_player_for(heard_from);
	if (machine) {
		note_sound_begins(machine, player);
	}
	prepare(player, sound);
	player->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	if (sound_loops(sound.stream.ptr())) {
		// Nobody ever stops it, so it belongs to the scene from now on.
		note_made_of(player, player->get_class());
		player->connect(
				SC_NAME("ready"), Callable(player, SC_NAME("set_autoplay")).bind(true), Object::CONNECT_ONE_SHOT);
	} else {
		mark_as_temporary(player);
	}
	Node *scene = heard_from && listens(heard_from) ? scene_around(heard_from) : tree->get_current_scene();
	play_under(scene ? scene : tree->get_root(), player, heard_from, Dictionary());
}

// ---- Looping ----

// Most sounds have a switch, plain samples have several ways to loop.
static const StringName &loop_switch() { return SC_NAME("loop"); }
static const StringName &loop_mode() { return SC_NAME("loop_mode"); }

static bool has_property(const Object *object, const StringName &property) {
	return object->get(property).get_type() != Variant::NIL;
}

bool sound_loops(const AudioStream *sound) {
	if (!sound) {
		return false;
	}
	return has_property(sound, loop_switch()) ? (bool)sound->get(loop_switch()) : (int64_t)sound->get(loop_mode()) != 0;
}

bool can_loop(const AudioStream *sound) {
	return sound && (has_property(sound, loop_switch()) || has_property(sound, loop_mode()));
}

static void set_loop(AudioStream *sound, bool on) {
	if (has_property(sound, loop_switch())) {
		sound->set(loop_switch(), on);
		return;
	}
	constexpr int FORWARD = 1;
	sound->set(loop_mode(), on ? FORWARD : 0);
	const Variant end = sound->get(SC_NAME("loop_end"));
	if (!on || end.get_type() == Variant::NIL || (int64_t)end > 0) {
		return;
	}
	// Samples that were never meant to loop don't say where.
	const int64_t samples = nearest_whole((double)sound->get(SC_NAME("mix_rate")) * sound->get_length());
	if (samples > 0) {
		sound->set(SC_NAME("loop_end"), samples);
	}
}

/// On a player's own copy of a sound: the id of the sound.
static const StringName &copy_of() { return SC_NAME("tallowmere_copy_of_sound"); }

bool is_sound_of(const Node *player, const Ref<AudioStream> &sound) {
	const Object *now = live_object(player->get(SC_NAME("stream")));
	return now == sound.ptr() ||
			(now && sound.is_valid() && now->get_meta(copy_of(), 0) == Variant(sound->get_instance_id()));
}

void loop_player(Node *player, bool on) {
	const StringName &stream = SC_NAME("stream");
	const Ref<AudioStream> sound = player->get(stream);
	if (!can_loop(sound.ptr()) || sound_loops(sound.ptr()) == on) {
		return;
	}
	const Ref<AudioStream> own = own_copy_for(player, sound, SC_NAME("_tallowmere_own_loop"));
	set_loop(own.ptr(), on);
	if (own == sound) {
		return;
	}
	own->set_path_cache(sound->get_path());
	own->set_meta(copy_of(), sound->get_instance_id());
	const bool plays = is_sound_on(player), held = is_sound_held(player);
	const double position = plays ? (double)player->call(SC_NAME("get_playback_position")) : 0;
	player->set(stream, own);
	if (plays) {
		player->call(SC_NAME("play"), position);
	}
	if (held) {
		hold_player(player, true);
	}
}

// ---- Music ----

SCAddonScript music_script("tallowmere_music.gd");

Node *music_player(const SCMachineBase *machine) {
	const Node *root = machine->is_inside_tree() ? machine->get_tree()->get_root() : nullptr;
	return root ? Object::cast_to<AudioStreamPlayer>(root->get_node_or_null(NodePath("TallowMereMusic"))) : nullptr;
}

// ---- Buses ----

int32_t ensure_bus(const StringName &bus) {
	AudioServer *mixer = AudioServer::get_singleton();
	const int32_t index = mixer->get_bus_index(bus);
	const bool is_standard = bus == SC_NAME("Music") || bus == SC_NAME("Effects") || bus == SC_NAME("Voice");
	if (index >= 0 || !is_standard || Engine::get_singleton()->is_editor_hint()) {
		return index;
	}
	const int32_t made = mixer->get_bus_count();
	mixer->add_bus(made);
	mixer->set_bus_name(made, bus);
	mixer->set_bus_send(made, SC_NAME("Master"));
	return made;
}

// ---- For the add-on's scripts ----

/// Answers whether the sound can be told to loop.
static bool loop_player_if_it_can(Node *player, bool on) {
	loop_player(player, on);
	return can_loop(Object::cast_to<AudioStream>(live_object(player->get(SC_NAME("stream")))));
}

SC_NATIVES(sounds) {
	register_native_helper("ensure_bus", &helper_of<&ensure_bus>);
	register_native_helper("loop_player", &helper_of<&loop_player_if_it_can>);
	register_native_helper("sound_loops", &helper_of<&sound_loops>);
	register_native_helper("hold_player", &helper_of<&hold_player>);
	register_native_helper("is_held_for_itself", &helper_of<&is_held_for_itself>);
}
