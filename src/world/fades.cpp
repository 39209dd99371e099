// Things that fade in and out; see the header.
#include "world/fades.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/unloading.h"
#include "sc_native_actions.h"
#include "world/passing.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>

#include <utility>

namespace {

struct Fade {
	bool in = false;
	/// How much of the thing shows.
	double share = 0;
	/// What is on the thing: the share, that it is seen, and the marks.
	uint64_t shares = 0, is_seen = 0, marks[3] = {};
	Ref<Tween> tween;
};

SCByObject<Fade> &fades() {
	static auto *const all = new SCByObject<Fade>;
	return *all;
}
SC_AT_UNLOADING(fades) { fades().clear(); }

/// Hiding it comes last, since the game hears of that. Gives the tween.
Ref<Tween> take_fade_off(uint64_t thing) {
	const Fade *found = fades().find(thing);
	if (!found) {
		return nullptr;
	}
	const Fade fade = *found;
	fades().forget(thing);
	for (const uint64_t mark : fade.marks) {
		take_off(mark);
	}
	take_off(fade.shares);
	take_off(fade.is_seen);
	return fade.tween;
}

/// Whoever waited for a fade that was stopped. That can run others.
void let_go_on(const Ref<Tween> &stopped) {
	if (stopped.is_valid()) {
		stopped->emit_signal(SC_NAME("finished"));
	}
}

void mark(Object *thing, uint64_t &r_change, const StringName &name, const Variant &value) {
	take_off(r_change);
	r_change = name.is_empty() ? 0 : put_on(thing, name, becomes(value), COVERS);
}

} // namespace

std::optional<bool> fades_in(const Object *thing) {
	const Fade *fade = fades().find(thing->get_instance_id());
	return fade ? std::optional(fade->in) : std::nullopt;
}

void fade(Object *thing, const SCShown &shown, bool in, double seconds, const Ref<Tween> &tween) {
	const uint64_t id = thing->get_instance_id();
	Fade fade = fades().of(id);
	const Ref<Tween> stopped = std::exchange(fade.tween, tween);
	if (stopped.is_valid()) {
		stopped->kill();
	}
	fade.in = in;
	if (!fade.shares) {
		fade.share = in ? 0 : 1;
		fade.shares = put_on(thing, shown.strength, shows_a_share(fade.share), SHADES);
	}
	if (!fade.is_seen && !in) {
		fade.is_seen = put_on(thing, shown.seen, becomes(true), SHADES);
	}
	const Variant full = without_short_changes(thing, shown.strength);
	mark(thing, fade.marks[0], shown.in_mark, in);
	mark(thing, fade.marks[1], shown.full_mark, full.get_type() == Variant::COLOR ? Color(full).a : (double)full);
	mark(thing, fade.marks[2], shown.tween_mark, tween);
	const auto step = [](Object *fading, const Variant &share) {
		if (Fade *now = fades().find(fading->get_instance_id())) {
			now->share = share;
			remake(now->shares, shows_a_share(share));
		}
	};
	tween->tween_method(when_called(thing, "fade", step), fade.share, in ? 1.0 : 0.0, seconds);
	tween->tween_callback(when_called(thing, "fade over", [id](Object *) { take_fade_off(id); }));
	fades().of(id) = fade;
	// The game hears of it, and whoever waits for the earlier fade can start another.
	set_for_good(thing, shown.seen, in);
	let_go_on(stopped);
}

static void stop_fade(uint64_t thing) {
	if (const Fade *fade = fades().find(thing); fade && fade->tween.is_valid()) {
		fade->tween->kill();
	}
}

void end_fade(Object *thing) {
	const uint64_t id = thing->get_instance_id();
	stop_fade(id);
	let_go_on(take_fade_off(id));
}

void show_at_once(Object *thing, const SCShown &shown, bool on) {
	const uint64_t id = thing->get_instance_id();
	stop_fade(id);
	set_for_good(thing, shown.seen, on);
	let_go_on(take_fade_off(id));
}

void stay_half_faded(Object *thing, const SCShown &shown) {
	if (const Fade *fade = fades().find(thing->get_instance_id())) {
		const SCMake share = shows_a_share(fade->share);
		set_for_good(thing, shown.strength, share(without_short_changes(thing, shown.strength)));
		show_at_once(thing, shown, true);
	}
}

uint64_t dim(Object *drawn, double share) {
	if (!Object::cast_to<GeometryInstance3D>(drawn)) {
		return put_on(drawn, SC_NAME("modulate"), shows_a_share(share), SHADES);
	}
	const SCMake lets_more_through = [share](const Variant &now) -> Variant { return 1 - (1 - (double)now) * share; };
	return put_on(drawn, SC_NAME("transparency"), lets_more_through, SHADES);
}

static uint64_t dim_for_script(Object *drawn, double share) { return drawn ? dim(drawn, share) : 0; }

SC_NATIVES(fades) { register_native_helper("dim", &helper_of<&dim_for_script>); }
