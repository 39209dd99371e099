// 1,000 characters with an animated sprite that stands still, so that only the work of those who follow them is measured.
// The figures are for one of them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

namespace {

// Compares actions that choose or flip a sprite's animation with loops that do so by hand. Every
// character has a fixed velocity to the right but is not moved here, so the right answer is the
// same in each frame and the cost is mostly that of finding out that nothing has to change. The
// scenarios differ in the action they give to the crowd, and two of them share one function that
// takes the name of the moving animation.
constexpr int COUNT = 1000;
constexpr double FRAME = 1.0 / 60.0;

class Drawn : public CharacterBody2D {
	GDCLASS(Drawn, CharacterBody2D)

public:
	AnimatedSprite2D *sprite = memnew(AnimatedSprite2D);

	Drawn() {
		// Built by the first character and shared by all later ones, in the other scenarios too.
		static const Ref<SpriteFrames> frames = [] {
			Ref<SpriteFrames> made;
			made.instantiate();
			for (const char *name : {"idle", "run", "walk right", "walk down", "walk up"}) {
				made->add_animation(name);
				// Each animation has one frame without a picture, so it can be chosen but draws
				// nothing.
				made->add_frame(name, Ref<Texture2D>());
			}
			return made;
		}();
		set_velocity(Vector2(100, 0));
		sprite->set_sprite_frames(frames);
		sprite->set_speed_scale(0);
		add_child(sprite);
	}

protected:
	static void _bind_methods() {}
};

bench::Crowd<Drawn> drawn(const Ref<Resource> &p_action) {
	// The class must be known to the engine before the first character is made, and may be
	// registered only once. The static lets every scenario call this.
	[[maybe_unused]] static const bool known = (ClassDB::register_class<Drawn>(), true);
	return bench::Crowd<Drawn>(COUNT, Array::make(p_action), [](int i) { return Vector2((float)i * 10, 0); });
}

void follow(const char *p_when_moving) {
	const bench::Crowd<Drawn> all = drawn(
			bench::make("SCPlaySpriteAnimationAction", {{"animation_name", "idle"}, {"when_moving", p_when_moving}}));
	const StringName moving = p_when_moving, idle = "idle";
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); },
			[&] {
				for (const Drawn *body : all.bodies) {
					// The velocity is 100 long, above the limit of 10, so the moving animation is
					// wanted every time.
					const StringName wanted = body->get_velocity().length() > 10 ? moving : idle;
					// Comparing only the beginning lets "walk right" pass for "walk", so a side
					// that is already showing is not started again.
					if (!String(body->sprite->get_animation()).begins_with(wanted)) {
						body->sprite->play(wanted);
					}
				}
			},
			COUNT);
}

} // namespace

BENCH("A sprite follows the movement") { follow("run"); }
BENCH("A sprite shows the side that suits") { follow("walk"); }

BENCH("A sprite is flipped the way it goes") {
	const bench::Crowd<Drawn> all = drawn(bench::make("SCFlipSpriteAction", {}));
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); },
			[&] {
				for (const Drawn *body : all.bodies) {
					const float along = body->get_velocity().x;
					// Below 0.01 the sprite keeps its side. The second half leaves the sprite
					// alone unless the side really changes; at 100 to the right and not flipped,
					// nothing is set.
					if (std::abs(along) > 0.01f && (along < 0) != body->sprite->is_flipped_h()) {
						body->sprite->set_flip_h(along < 0);
					}
				}
			},
			COUNT);
}
