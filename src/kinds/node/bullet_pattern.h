// The Bullet Pattern kind: fires bullets in fans, rings, spirals and walls.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/packed_scene.hpp>

// Fires a pattern of bullets, once or again and again.
class SCBulletPatternAction : public SCMachineAction {
	SC_KIND(SCBulletPatternAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Aim : int { THE_WAY_IT_FACES, AT_A_NODE, ALONG_A_DIRECTION, AN_ANGLE };
	/// What _warn_bullets has words for.
	enum Problem : int {
		NO_SCENE,
		NO_BULLETS,
		NO_FROM,
		NOTHING_TO_HIT,
		NO_TARGET,
		ALL_GAP,
		NO_PLACE_FOR_BULLET,
		BULLET_OF_THE_OTHER_WORLD,
		TOO_MANY_BULLETS
	};
	static constexpr int MOST_AT_ONCE = 10000;

	Ref<PackedScene> scene;
	NodePath from_path;
	Aim aim = THE_WAY_IT_FACES;
	NodePath target_path;
	Vector2 direction = Vector2(1, 0);
	double angle = 0;
	int64_t count = 1;
	double spread = 0;
	double wobble = 0;
	double turn_each_shot = 0;
	int64_t gap = 0;
	double speed = 120;
	double start_out = 0;
	double every_seconds = 0;
	double lifetime = 4;
	StringName hits_group;
	StringName hit_event = "HIT";
	double damage = 1;
	int64_t pierce = 0;
	int64_t bounces = 0;
	double homing = 0;
	Ref<AudioStream> sound;
	StringName sound_bus = "Effects";

	String _summary() const override;
	bool _needs_every_tick() const override;
	/// flag: whether the bullet is a 2D one. gap_now: the gap that is left out instead.
	void _warn_bullets(SCMachineBase *m, int index, int which, Node *node, bool flag, int gap_now);
	/// Says that the add-on's script for bullets can't be loaded.
	static void warn_no_script(SCMachineBase *m, int index);

private:
	String bullets_in_words() const;
};
