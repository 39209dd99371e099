// The stage for kinds that deal with sounds: a hero with a sound of any length, and all the players that are in the tree.
#pragma once

#include "kind_stage.h"
#include "media.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

namespace stage {

class SoundStage : public KindStage {
protected:
	/// The engine mixes so much at once.
	static constexpr double MIX = 1.0 / 60;
	Node2D *hero = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		reset_mixer();
		hero = add<Node2D>("Hero");
	}

	/// As a new project has it: only the Master bus, without effects.
	static void reset_mixer() {
		AudioServer *mixer = AudioServer::get_singleton();
		mixer->set_bus_count(1);
		while (mixer->get_bus_effect_count(0) > 0) {
			mixer->remove_bus_effect(0, 0);
		}
		mixer->set_bus_mute(0, false);
		mixer->set_bus_volume_db(0, 0);
	}

	static Ref<AudioStreamWAV> looping(double p_seconds) {
		const Ref<AudioStreamWAV> sound = sound_of(p_seconds);
		sound->set_loop_mode(AudioStreamWAV::LOOP_FORWARD);
		return sound;
	}
	/// One that the scene has, with a sound.
	AudioStreamPlayer2D *horn(const Ref<AudioStream> &p_sound, Node *p_parent = nullptr) {
		AudioStreamPlayer2D *player = add<AudioStreamPlayer2D>("Horn", p_parent ? p_parent : hero);
		player->set_stream(p_sound);
		return player;
	}

	/// Every sound player in the tree.
	std::vector<Node *> players() const {
		std::vector<Node *> found;
		for (const char *kind : {"AudioStreamPlayer", "AudioStreamPlayer2D", "AudioStreamPlayer3D"}) {
			for (const Variant &each : Array(root->find_children("*", kind, true, false))) {
				found.push_back(Object::cast_to<Node>(each));
			}
		}
		return found;
	}

	/// Does one thing and leaves its machine there.
	Node *act(const char *p_kind, const Settings &p_settings, Node *p_target = nullptr) {
		return play(Array::make(make(p_kind, p_settings)), {}, p_target ? p_target : hero);
	}
	/// A state that leads on as soon as its action has finished, or when "on" is sent.
	Node *wait_for(const Ref<Resource> &p_action, Node *p_target = nullptr) {
		return play_states(Array::make(state("Waiting", Array::make(p_action),
											   Array::make(transition("FINISHED", "Done"), transition("on", "Done"))),
								   state("Done", Array())),
				{}, p_target ? p_target : hero);
	}
	static String state_of(Node *p_machine) { return p_machine->get("current_state").stringify(); }
	/// Seconds until the machine is done, or 10.
	double seconds_until_done(Node *p_machine, double p_frame = FRAME) {
		double seconds = 0;
		for (; state_of(p_machine) != "Done" && seconds < 10; seconds += p_frame) {
			engine::iterate(p_frame);
		}
		return seconds;
	}
};

} // namespace stage
