// How Flip Sprite and Stop Sprite Animation work while a machine runs.
#include "common/kept_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/sprite/sprites.h"
#include "world/facing.h"
#include "world/found_node.h"
#include "world/playback.h"
#include "world/sprite_sides.h"
#include "world/velocity.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>

#include <cmath>

namespace {

// ---- Flip Sprite ----

/// A velocity that the body has or that its script declares; nil without one.
Variant any_velocity_of(Node *body) {
	Variant velocity;
	if (body && !with_twin<CharacterBody2D, CharacterBody3D>(body, [&](const auto *character) {
			velocity = character->get_velocity();
		})) {
		velocity = body->get(SC_NAME("velocity"));
		return velocity.get_type() == Variant::NIL ? body->get(SC_NAME("linear_velocity")) : velocity;
	}
	return velocity;
}

/// How far a way leads to the right, or upwards.
double right_or_up(const Variant &way, bool up) {
	if (way.get_type() == Variant::VECTOR3) {
		const Vector3 deep = way;
		return up ? deep.y : deep.x;
	}
	const Vector2 flat = to_vector2(way);
	return up ? -flat.y : flat.x;
}

/// Whether he stands, and this is the picture of himself, and not of what he holds.
bool turns_with(Node *character, const Node *sprite) {
	return sprite == self_or_child<&is_sprite>(character) &&
			walking_speed_of(character).value_or(0) < slowest_walk_of(character);
}

struct FlipSprite final : SCReadingAction {
	using K = SCFlipSpriteAction;

	bool repeats(Object *action) const override {
		return runs_every_frame(action) && K::follows(SC_SETTING(action, how));
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int which, Node *node = nullptr) {
			warn_action_once(machine, action, index, SC_NAME("_warn_flip"), which, node);
		};
		const NodePath path = SC_SETTING(action, sprite_path);
		Node *sprite =
				path.is_empty() ? self_or_child<&is_sprite>(machine_target(machine)) : machine_node_at(machine, path);
		if (!sprite) {
			warn(path.is_empty() ? K::NO_SPRITE : K::NOTHING_AT_PATH);
			return;
		}
		const bool up = SC_SETTING(action, up_and_down);
		const StringName &property = up ? SC_NAME("flip_v") : SC_NAME("flip_h");
		const Variant now = sprite->get(property);
		if (now.get_type() == Variant::NIL) {
			warn(K::CANNOT_FLIP, sprite);
			return;
		}
		const bool flipped = now.booleanize();
		const auto set_to = [&](bool wanted) {
			sprite->set(property, wanted);
			// Nobody has said which way it is drawn, so he looks where he goes. A hero can also turn over the picture of a lever.
			Node *character = up ? nullptr : machine_target(machine);
			if (character && (character == sprite || character->is_ancestor_of(sprite))) {
				note_picture_looks(character, Vector2());
				if (wanted != flipped && turns_with(character, sprite)) {
					look_to_other_side(character, wanted != is_drawn_looking_left(sprite));
				}
			}
		};
		Variant way;
		switch ((int)SC_SETTING(action, how)) {
			case K::FLIPPED: set_to(true); return;
			case K::NOT_FLIPPED: set_to(false); return;
			case K::TOGGLE: set_to(runs_every_frame(action) ? !flipped : toggled(machine, index, flipped)); return;
			case K::FACE_A_DIRECTION: way = machine->get_value(SC_SETTING(action, direction_variable)); break;
			case K::FACE_THE_WAY_IT_MOVES: {
				const NodePath body_path = SC_SETTING(action, body_path);
				Node *body = node_for_path(machine, body_path);
				if (!body && !body_path.is_empty()) {
					warn(K::NO_BODY);
					return;
				}
				if (body && look_where_it_was_turned(body)) {
					return;
				}
				way = any_velocity_of(body);
				break;
			}
			default: return;
		}
		const double along = right_or_up(way, up), least = SC_SETTING(action, least_speed);
		const bool back = (along < 0) != (!up && is_shown_mirrored(sprite));
		const bool wanted = back == (bool)SC_SETTING(action, drawn_facing_right);
		Node *character = up ? nullptr : machine_target(machine);
		if (std::abs(along) >= least) {
			if (wanted != flipped) {
				sprite->set(property, wanted);
			}
			if (character) {
				note_picture_looks(character, Vector2(along < 0 ? -1 : 1, 0));
				if (wanted != flipped && turns_with(character, sprite)) {
					look_to_side(character, along < 0);
				}
			}
		} else if (character && !has_turning_picture(character)) {
			// A sentry who has gone nowhere yet looks as he is drawn.
			const bool looks_left =
					(flipped == (bool)SC_SETTING(action, drawn_facing_right)) != is_shown_mirrored(sprite);
			note_picture_looks(character, Vector2(looks_left ? -1 : 1, 0));
		}
	}
};

// ---- Stop Sprite Animation ----

struct StopSpriteAnimation final : SCNativeAction {
	using K = SCStopSpriteAnimationAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		Node *node = picked_animated_sprite(machine, SC_SETTING(action, sprite_path));
		if (is_animated_sprite(node)) {
			stop(machine, action, index, node);
		} else {
			const int which = node ? K::NOT_ANIMATED : K::NO_SPRITE;
			action->call(SC_NAME("_warn_sprite_stop"), machine, index, which, node, Variant(), Variant());
		}
	}

private:
	static void stop(SCMachineBase *machine, Object *action, int index, Node *node) {
		const auto warn = [&](int which, const Variant &named = Variant(), const Variant &count = Variant()) {
			action->call(SC_NAME("_warn_sprite_stop"), machine, index, which, node, named, count);
		};
		const auto act = [&](auto *sprite) {
			const int mode = SC_SETTING(action, mode);
			const bool plays = sprite->is_playing();
			if (mode == K::STOP) {
				note_held(sprite, false);
				sprite->stop();
			} else if (mode == K::SHOW_FRAME) {
				show_frame(action, sprite, warn);
			} else if (mode == K::PAUSE || (mode == K::TOGGLE && plays)) {
				hold_animation(sprite);
			} else if (!plays && (mode == K::RESUME || mode == K::TOGGLE)) {
				if (drawn_animation(sprite->get_sprite_frames(), sprite->get_animation()).is_empty()) {
					warn(K::NO_ANIMATION);
				} else {
					release_animation(sprite);
				}
			}
		};
		with_twin<AnimatedSprite2D, AnimatedSprite3D>(node, act);
	}

	template <typename Sprite, typename F>
	static void show_frame(Object *action, Sprite *sprite, F &&warn) {
		const StringName named = SC_SETTING(action, animation_name);
		const Ref<SpriteFrames> frames = sprite->get_sprite_frames();
		const StringName animation = drawn_animation(frames, named.is_empty() ? sprite->get_animation() : named);
		if (animation.is_empty()) {
			warn(K::NO_ANIMATION);
			return;
		}
		const int64_t frame = SC_SETTING(action, frame), count = frames->get_frame_count(animation);
		if (frame < 0 || frame >= count) {
			warn(K::NO_FRAME, animation, count);
			return;
		}
		const uint64_t id = sprite->get_instance_id();
		sprite->pause();
		sprite->set_animation(animation);
		// Whoever hears that another animation shows may have freed the sprite.
		if (ObjectDB::get_instance(id)) {
			sprite->set_frame_and_progress((int32_t)frame, 0);
			note_held(sprite);
		}
	}
};

} // namespace

SC_NATIVES(sprites) {
	register_native_action<FlipSprite>("flip_sprite");
	register_native_action<StopSpriteAnimation>("stop_sprite_animation");
}
