// 1,000 characters with clips to play. The figures are for one of them in one frame. The players stand still, so that only
// the work of those who follow them is measured.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/character_body2d.hpp>

using namespace godot;

namespace {

// Runs idle frames over a crowd of Walkers whose machines share one action, beside a loop that
// asks the same players directly. Each Walker has a velocity and an inactive player with "walk" as
// its current clip. In the second scenario the clips move only because go_on() seeks them, on both
// sides of the comparison.
constexpr int COUNT = 1000;
constexpr double FRAME = 1.0 / 60.0;

/// Has a player that plays "walk".
class Walker : public CharacterBody2D {
	GDCLASS(Walker, CharacterBody2D)

public:
	AnimationPlayer *player = memnew(AnimationPlayer);

	Walker() {
		// One library is built at the first Walker and shared by the later ones.
		static const Ref<AnimationLibrary> clips = [] {
			Ref<AnimationLibrary> made;
			made.instantiate();
			for (const char *name : {"idle", "walk"}) {
				Ref<Animation> clip;
				clip.instantiate();
				clip->set_loop_mode(Animation::LOOP_LINEAR);
				made->add_animation(name, clip);
			}
			return made;
		}();
		// 100 is above the 10 that the plain loop asks for, so it settles on "walk", which is
		// current already, and play() is not called again.
		set_velocity(Vector2(100, 0));
		player->add_animation_library("", clips);
		player->set_active(false);
		player->play("walk");
		add_child(player);
	}

protected:
	static void _bind_methods() {}
};

// The crowd is built right in the caller's variable. A copy would end the main loop a second time
// in its destructor.
bench::Crowd<Walker> walkers(const Ref<Resource> &p_action) {
	[[maybe_unused]] static const bool known = (ClassDB::register_class<Walker>(), true);
	return bench::Crowd<Walker>(COUNT, Array::make(p_action), [](int i) { return Vector2((float)i * 10, 0); });
}

} // namespace

BENCH("A clip follows the movement") {
	const bench::Crowd<Walker> all =
			walkers(bench::make("SCPlayAnimationAction", {{"animation_name", "idle"}, {"when_moving", "walk"}}));
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); },
			[&] {
				for (const Walker *walker : all.bodies) {
					const bool moves = walker->get_velocity().length() > 10;
					const String clip = moves ? "walk" : "idle";
					if (walker->player->get_current_animation() != clip) {
						walker->player->play(clip);
					}
				}
			},
			COUNT);
}

BENCH("A clip passes a moment") {
	const bench::Crowd<Walker> all =
			walkers(bench::make("SCAnimationEventAction", {{"at", 0.5}, {"event_name", "step"}}));
	double place = 0;
	const auto go_on = [&] {
		place = place + FRAME > 1 ? 0 : place + FRAME;
		for (const Walker *walker : all.bodies) {
			walker->player->seek(place);
		}
	};
	std::vector<double> last(COUNT, 0.0);
	bench::compare(
			20,
			[&] {
				go_on();
				engine::run_idle_frame(FRAME);
			},
			[&] {
				go_on();
				for (int i = 0; i < COUNT; i++) {
					const double now = all.bodies[i]->player->get_current_animation_position();
					// Going from 0.49 to 0.51 counts as passing; the jump from the end back to 0
					// does not.
					bench::keep(last[i] < 0.5 && now >= 0.5);
					last[i] = now;
				}
			},
			COUNT);
}
