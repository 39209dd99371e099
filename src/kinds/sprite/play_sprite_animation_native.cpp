// How Play Sprite Animation works while a machine runs.
//
// It plays an animation on entering. Then it waits for the end of that one, follows the character's movement, or follows
// a variable. Who holds the sprite for a moment, for a hit that is felt or a menu, ends none of the three. A follower leaves
// the attacks of others alone.
//
// An animation drawn from several sides shows the one that suits the way the character faces, also when it turns on its
// way. A sprite with a script of its own can see to that itself, in a method play_facing.
#include "common/addon_script.h"
#include "common/own_memory.h"
#include "common/twins.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/sprite/play_sprite_animation.h"
#include "world/facing.h"
#include "world/frames_since.h"
#include "world/playback.h"
#include "world/shared_figure.h"
#include "world/sprite_sides.h"
#include "world/velocity.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>

#include <algorithm>
#include <optional>

namespace {

SCAddonScript facings_script("facings.gd");

/// What the action remembers.
struct Memory {
	static constexpr bool OUTLASTS_SCENE = true;
	StringName started;
	/// It was to be waited for, but loops.
	bool never_ends = false;
	/// The way that the character looked when its side was last picked.
	Vector2 facing;
	/// The sprite and the callable that it calls at its end.
	Variant heard;
	/// For a character without a velocity: where it was and when, and whether it moved until then.
	std::optional<Vector3> was;
	Vector2i frames;
	double when = 0;
	bool moving = false;

	static void each(auto &&field) {
		field(SC_NAME("started"), &Memory::started);
		field(SC_NAME("never_ends"), &Memory::never_ends);
		field(SC_NAME("facing"), &Memory::facing);
		field(SC_NAME("heard"), &Memory::heard);
		field(SC_NAME("was"), &Memory::was);
		field(SC_NAME("frames"), &Memory::frames);
		field(SC_NAME("when"), &Memory::when);
		field(SC_NAME("moving"), &Memory::moving);
	}
};

/// Whether the machine's target walks. One without a velocity is measured by the way that it has gone, over both kinds of
/// frames: in between it seems to stand still.
bool target_moves(SCMachineBase *machine, int index) {
	const Node *mover = machine_target(machine);
	const double slowest = slowest_walk_of(mover);
	if (const std::optional<double> speed = walking_speed_of(mover)) {
		return *speed > slowest;
	}
	if (!mover || !mover->is_inside_tree() || !(Object::cast_to<Node2D>(mover) || Object::cast_to<Node3D>(mover))) {
		return false;
	}
	Memory &memory = machine->memory<Memory>(index);
	if (memory.was && !both_frames_passed_since(memory.frames)) {
		return memory.moving;
	}
	const Vector3 place = to_vector3(node_position(mover));
	const double now = machine->machine_time();
	const double seconds = memory.was ? now - memory.when : 0;
	memory.moving = seconds > 0 && place.distance_to(*memory.was) > slowest * seconds;
	memory.was = place;
	memory.when = now;
	memory.frames = frames_now();
	return memory.moving;
}

/// One call of the action, with the sprite that it works on. Whoever hears that another picture shows may free the sprite
/// and the machine.
template <typename Sprite>
class Call {
	SCMachineBase *const machine;
	Object *const action;
	const int index;
	Sprite *const sprite;
	const uint64_t sprite_id;
	const Ref<SpriteFrames> frames;
	const bool shows_sides_itself;

public:
	Call(SCMachineBase *machine, Object *action, int index, Sprite *sprite) :
			machine(machine), action(action), index(index), sprite(sprite), sprite_id(sprite->get_instance_id()),
			frames(sprite->get_sprite_frames()), shows_sides_itself(sprite->has_method(SC_NAME("play_facing"))) {}

	/// Answers whether there is an end to wait for.
	bool begin() {
		if (!((double)SC_SETTING(action, speed) > 0)) {
			warn(SCPlaySpriteAnimationAction::NOT_FORWARDS);
		}
		if (const StringName when_moving = SC_SETTING(action, when_moving); !when_moving.is_empty()) {
			follow_movement(when_moving);
			return false;
		}
		const StringName name = chosen(), drawn = drawn_animation(frames, name);
		if (drawn.is_empty()) {
			warn(SCPlaySpriteAnimationAction::NO_ANIMATION, name);
			return false;
		}
		const bool waits = SC_SETTING(action, wait_for_the_end);
		const StringName event = SC_SETTING(action, finished_event);
		const bool loops = frames->get_animation_loop(drawn);
		machine->memory<Memory>(index).never_ends = waits && loops;
		if (loops && !event.is_empty()) {
			warn(SCPlaySpriteAnimationAction::NEVER_ENDS, name);
		}
		if (!begin_on_figure(machine, index, sprite, name, loops,
					when_heard(machine, action, "play on after a blow", &play_on))) {
			return false;
		}
		start(name, SC_SETTING(action, from_the_start), SC_SETTING(action, backwards));
		if (!waits && !loops && !event.is_empty() && still_here()) {
			send_at_its_end(event);
		}
		return waits && !loops;
	}

	bool is_over() const { return !is_still_on(sprite, machine->memory<Memory>(index).started); }

	void follow_movement(const StringName &when_moving) {
		const bool moves = target_moves(machine, index);
		if (!may_follow(machine, sprite, machine->memory<Memory>(index).started, moves)) {
			return;
		}
		const StringName name = moves ? when_moving : chosen();
		if (sprite->is_playing() && has_animation_on(sprite, name)) {
			turn(name);
		} else if (!drawn_animation(frames, name).is_empty()) {
			start(name, false, false);
		} else if (is_newly_missing(machine, index, name)) {
			warn(SCPlaySpriteAnimationAction::NO_ANIMATION_FOR_MOVING, name);
		}
	}

	/// One that has ended isn't played again before the variable names another.
	void follow_variable() {
		if (!may_follow(machine, sprite, machine->memory<Memory>(index).started)) {
			return;
		}
		const StringName name = chosen();
		if (has_animation_on(sprite, name)) {
			turn(name);
		} else if (!drawn_animation(frames, name).is_empty()) {
			start(name, SC_SETTING(action, from_the_start), SC_SETTING(action, backwards));
		} else if (is_newly_missing(machine, index, name)) {
			warn(SCPlaySpriteAnimationAction::NO_ANIMATION_OF_VARIABLE, name);
		}
	}

private:
	void warn(int which, const StringName &wanted = StringName()) const {
		action->call(SC_NAME("_warn_sprite"), machine, index, which, sprite, wanted);
	}
	bool sprite_is_left() const { return ObjectDB::get_instance(sprite_id); }
	bool still_here() const { return sprite_is_left() && machine->still_here(); }

	/// Outside of the action's calls, where it has no memory.
	static void play_on(SCMachineBase *machine, Object *action) {
		constexpr int NO_INDEX = -1;
		if (Sprite *found = Object::cast_to<Sprite>(picked_animated_sprite(machine, SC_SETTING(action, sprite_path)))) {
			Call call(machine, action, NO_INDEX, found);
			if (const StringName name = call.chosen(); !drawn_animation(call.frames, name).is_empty()) {
				call.start(name, SC_SETTING(action, from_the_start), SC_SETTING(action, backwards));
			}
		}
	}

	StringName chosen() const {
		const Variant name =
				value_or_variable(machine, SC_SETTING(action, animation_name), SC_SETTING(action, animation_variable));
		return name.get_type() == Variant::STRING_NAME ? (StringName)name : StringName(text_of(name));
	}

	// ---- Sides ----

	/// As the sprite's own space has it, which may be mirrored.
	Vector2 facing() const {
		const Variant looks = looks_along(machine_target(machine));
		const Vector2 way = looks.get_type() == Variant::VECTOR2 ? (Vector2)looks : Vector2(0, 1);
		return is_shown_mirrored(sprite) ? Vector2(-way.x, way.y) : way;
	}
	/// Gives the side to show, and mirrors the sprite for it.
	StringName side_for(const StringName &name, const Vector2 &way) {
		machine->memory<Memory>(index).facing = way;
		const Array picked = facings_script.call(SC_NAME("pick"), frames, name, way);
		if (picked.size() != 2) {
			return drawn_animation(frames, name);
		}
		sprite->set_flip_h(picked[1]);
		note_picture_looks(machine_target(machine), Vector2());
		return picked[0];
	}
	/// After an animation that was mirrored for its side, or wasn't, one without sides has to be mirrored for itself.
	void look_as_before(const StringName &name) {
		const StringName shown = sprite->get_animation();
		const float side = without_side(shown) == shown || without_side(name) != name ? 0 : facing().x;
		if (side != 0) {
			sprite->set_flip_h(is_mirrored_to_look(sprite, name, side < 0));
		}
	}
	/// Has what plays go on from another side when the character has turned.
	void turn(const StringName &name) {
		if (shows_sides_itself || !sprite->is_playing() || frames.is_null() || frames->has_animation(name)) {
			return;
		}
		// A few degrees.
		constexpr float TURNED = 0.999f;
		const Vector2 way = facing();
		if (way.dot(machine->memory<Memory>(index).facing) > TURNED) {
			return;
		}
		const int frame = sprite->get_frame();
		const float progress = sprite->get_frame_progress();
		const StringName side = side_for(name, way);
		if (side != sprite->get_animation()) {
			sprite->set_animation(side);
			if (sprite_is_left()) {
				sprite->set_frame_and_progress(frame, progress);
			}
		}
	}

	// ---- Playing ----

	void start(const StringName &name, bool from_start, bool backwards) {
		machine->memory<Memory>(index).started = name;
		const double wanted = SC_SETTING(action, speed), speed = wanted > 0 ? wanted : 1;
		note_held(sprite, false);
		if (shows_sides_itself) {
			sprite->call(SC_NAME("play_facing"), name, speed, backwards, from_start);
			return;
		}
		const bool is_drawn_once = frames->has_animation(name);
		if (is_drawn_once) {
			look_as_before(name);
		}
		const StringName side = is_drawn_once ? name : side_for(name, facing());
		if (from_start) {
			sprite->set_animation(side);
			if (sprite_is_left()) {
				const int last = std::max(frames->get_frame_count(side) - 1, 0);
				sprite->set_frame_and_progress(backwards ? last : 0, backwards ? 1 : 0);
			}
		}
		if (sprite_is_left()) {
			sprite->play(side, (float)(backwards ? -speed : speed), backwards);
		}
	}
	void send_at_its_end(const StringName &event) {
		const Callable heard = when_called(machine, "Play Sprite Animation: it has ended",
				[event](SCMachineBase *m) { m->send_event_led_by(SCLedBy::ITS_END, event); });
		sprite->connect(SC_NAME("animation_finished"), heard, Object::CONNECT_ONE_SHOT);
		machine->memory<Memory>(index).heard = Array::make(sprite, heard);
		machine->goes_on_with_state(index);
	}
};

/// Does this with the action's sprite. False when there is none.
template <typename F>
bool with_sprite(SCMachineBase *machine, Object *action, int index, Node *sprite, F &&act) {
	return with_twin<AnimatedSprite2D, AnimatedSprite3D>(sprite, [&](auto *found) {
		Call call(machine, action, index, found);
		act(call);
	});
}

struct PlaySpriteAnimation final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *sprite = picked_animated_sprite(machine, SC_SETTING(action, sprite_path));
		bool waits = false;
		if (!with_sprite(machine, action, index, sprite, [&](auto &call) { waits = call.begin(); })) {
			action->call(SC_NAME("_warn_sprite"), machine, index,
					sprite ? (int)SCPlaySpriteAnimationAction::NOT_ANIMATED
						   : (int)SCPlaySpriteAnimationAction::NO_SPRITE,
					sprite, StringName());
		}
		if (!waits && machine->still_here()) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *sprite = picked_animated_sprite(machine, SC_SETTING(action, sprite_path));
		const StringName when_moving = SC_SETTING(action, when_moving);
		if (!when_moving.is_empty() || follows_variable(action)) {
			with_sprite(machine, action, index, sprite, [&](auto &call) {
				when_moving.is_empty() ? call.follow_variable() : call.follow_movement(when_moving);
			});
			return;
		}
		bool is_over = !machine->is_finished(index);
		if (is_over) {
			with_sprite(machine, action, index, sprite, [&](auto &call) { is_over = call.is_over(); });
		}
		if (is_over) {
			machine->send_event(SC_SETTING(action, finished_event));
			if (machine->still_here()) {
				finish_with_animation(machine, index);
			}
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Memory &memory = machine->memory<Memory>(index);
		if (memory.never_ends && went_on_at_once(machine)) {
			action->call(SC_NAME("_warn_sprite"), machine, index, (int)SCPlaySpriteAnimationAction::NEVER_ENDS,
					picked_animated_sprite(machine, SC_SETTING(action, sprite_path)), memory.started);
		}
		const Variant held = machine->memory<Memory>(index).heard;
		if (held.get_type() != Variant::ARRAY) {
			return;
		}
		const Array heard = held;
		Object *sprite = live_object(heard[0]);
		if (sprite && sprite->is_connected(SC_NAME("animation_finished"), heard[1])) {
			sprite->disconnect(SC_NAME("animation_finished"), heard[1]);
		}
	}

private:
	/// Whether the state is left since its actions have finished, and nobody has seen it.
	static bool went_on_at_once(SCMachineBase *machine) {
		constexpr double SEEN = 0.05;
		const Ref<SCMachineState> state = machine->running_state();
		return machine->state_time() < SEEN && machine->actions_done() && state.is_valid() && state->waits_for_finish();
	}
	static bool follows_variable(const Object *action) {
		const StringName variable = SC_SETTING(action, animation_variable);
		return !variable.is_empty() && !(bool)SC_SETTING(action, wait_for_the_end) &&
				!((Dictionary)SC_SETTING(action, from_variables)).has(SC_NAME("when_moving"));
	}
};

} // namespace

SC_NATIVES(play_sprite_animation) { register_native_action<PlaySpriteAnimation>("play_sprite_animation"); }
