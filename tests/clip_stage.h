// The stage with a hero on it who has clips to play, and a clock that runs at any frame rate.
#pragma once

#include "kind_stage.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/character_body2d.hpp>

namespace stage {

class ClipStage : public KindStage {
protected:
	CharacterBody2D *hero = nullptr;
	AnimationPlayer *player = nullptr;
	Ref<AnimationLibrary> clips;

	void SetUp() override {
		KindStage::SetUp();
		hero = add<CharacterBody2D>("Hero");
	}
	/// Gives the node a player that knows the clips of this stage.
	void give_player(Node *p_node) {
		player = add<AnimationPlayer>("AnimationPlayer", p_node);
		clips.instantiate();
		player->add_animation_library("", clips);
	}
	Ref<Animation> clip(const char *p_name, double p_length, Animation::LoopMode p_loop = Animation::LOOP_NONE) {
		Ref<Animation> made;
		made.instantiate();
		made->set_length(p_length);
		made->set_loop_mode(p_loop);
		clips->add_animation(p_name, made);
		return made;
	}

	void run_at(double p_rate, double p_seconds) {
		for (int frame = 0; frame < (int)(p_seconds * p_rate + 0.5); frame++) {
			engine::iterate(1 / p_rate);
		}
	}
	String state_now() const { return machine->get("current_state").stringify(); }
	/// Seconds until the machine is in the state, or 10.
	double time_until(const char *p_state, double p_rate = 60) const {
		int frames = 0;
		while (state_now() != p_state && frames < 10 * p_rate) {
			engine::iterate(1 / p_rate);
			frames++;
		}
		return frames / p_rate;
	}
	/// Does this, and then leads on to the state "Done" as soon as it has finished.
	void play_until_done(const Array &p_actions, const Settings &p_variables, Node *p_target) {
		play_states(Array::make(state("Trying", p_actions, Array::make(transition("FINISHED", "Done"))),
							state("Done", Array())),
				p_variables, p_target);
	}
	/// Lets a machine of its own do one thing with the hero.
	void do_once(const char *p_kind, const Settings &p_settings) {
		Node *const before = machine;
		play(Array::make(make(p_kind, p_settings)), {}, hero);
		memdelete(std::exchange(machine, before));
	}
	/// The setting is read from the variable.
	static Dictionary read_from(const char *p_setting, const char *p_variable) {
		Dictionary from_variables;
		from_variables[p_setting] = p_variable;
		return from_variables;
	}
};

} // namespace stage
