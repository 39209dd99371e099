// What Fade Screen does while a machine runs.
//
// One layer above everything covers the screen, for the whole game: it stays through changes of scene, and its fades go on
// through pauses. While one runs, the layer remembers its tween and what finishes the action. A newer fade takes over from
// where the colour is then, and the older action is finished at once.
#include "common/helper_of.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/fade_screen.h"
#include "kinds/root_helper.h"
#include "world/first_frames.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <utility>

namespace {

constexpr const char *COVER = "TallowMereScreenFade";
/// Whom the machine that faded last works on.
uint64_t darkness_of = 0;

void put_cover_on(CanvasLayer *layer) {
	constexpr int ABOVE_ALL = 128;
	layer->set_layer(ABOVE_ALL);
	ColorRect *cover = memnew(ColorRect);
	cover->set_color(Color(0, 0, 0, 0));
	cover->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	cover->set_anchors_preset(Control::PRESET_FULL_RECT);
	layer->add_child(cover);
}

/// Null when the game has put something else there.
ColorRect *cover_of(const CanvasLayer *layer) {
	return layer->get_child_count() > 0 ? Object::cast_to<ColorRect>(layer->get_child(0)) : nullptr;
}

void forget_fade(CanvasLayer *layer) {
	layer->remove_meta(SC_NAME("fading"));
	layer->remove_meta(SC_NAME("when_done"));
	layer->remove_meta(SC_NAME("uncovers"));
}

void arrive(CanvasLayer *layer, const Color &target) {
	if (ColorRect *cover = cover_of(layer)) {
		cover->set_color(target);
	}
	layer->set_visible(target.a > 0);
	forget_fade(layer);
}

void start_fade(SceneTree *tree, CanvasLayer *layer, const Color &target, double seconds, const Callable &when_done) {
	// It waits for a layer that isn't in the tree yet.
	const Ref<Tween> tween = tree->create_tween()->bind_node(layer)->set_ignore_time_scale();
	tween->tween_property(cover_of(layer), NodePath("color"), target, seconds);
	tween->tween_callback(
			when_called(layer, "Fade Screen: arrive", [target](CanvasLayer *faded) { arrive(faded, target); }));
	if (when_done.is_valid()) {
		tween->connect(SC_NAME("finished"), when_done);
	}
	play_once_seen(tree, tween);
	layer->set_meta(SC_NAME("fading"), tween);
	layer->set_meta(SC_NAME("when_done"), when_done);
	layer->set_meta(SC_NAME("uncovers"), target.a <= 0);
}

/// Gives what finishes the action whose fade it was.
Callable stop_fade(CanvasLayer *layer) {
	if (!layer->has_meta(SC_NAME("when_done"))) {
		return Callable();
	}
	const Callable when_done = layer->get_meta(SC_NAME("when_done"));
	const Ref<Tween> tween = layer->get_meta(SC_NAME("fading"), false);
	if (tween.is_valid()) {
		tween->kill();
	}
	forget_fade(layer);
	return when_done;
}

/// Its machine can move on to another fade within the call, which takes over in its turn. Whoever is taken over there waits
/// for the next frame: two machines that only fade would hand over to each other without end.
void finish_older(SceneTree *tree, const Callable &when_done) {
	static bool within = false;
	if (!when_done.is_valid()) {
		return;
	}
	if (within) {
		tree->connect(SC_NAME("process_frame"), when_done, Object::CONNECT_ONE_SHOT);
		return;
	}
	within = true;
	when_done.call();
	within = false;
}

/// For a scene that comes back: whoever has covered the screen may be gone, or in another state. The machine whose fade that was
/// goes on with the next frame, when all is in its place. Unless `at_once`, a fade that uncovers the screen takes its time: the
/// scene begins with it.
void uncover_screen(SceneTree *tree, bool at_once) {
	constexpr double SECONDS = 0.3;
	CanvasLayer *layer = known_root_helper<CanvasLayer, &put_cover_on>(tree->get_root(), COVER);
	ColorRect *cover = layer && layer->is_visible() ? cover_of(layer) : nullptr;
	if (!cover || (!at_once && layer->get_meta(SC_NAME("uncovers"), false).booleanize())) {
		return;
	}
	if (const Callable older = stop_fade(layer); older.is_valid()) {
		tree->connect(SC_NAME("process_frame"), older, Object::CONNECT_ONE_SHOT);
	}
	start_fade(tree, layer, Color(cover->get_color(), 0), SECONDS, Callable());
}

/// For a scene that begins: the darkness of somebody who stayed behind isn't meant for it, unless it was he who led there, or who
/// had it done. `leaders`: whom their machines work on, by id.
void leave_darkness_behind(SceneTree *tree, const Array &leaders) {
	const Node *still_here = node_of(darkness_of);
	if (!leaders.has(darkness_of) && !(still_here && still_here->is_inside_tree())) {
		uncover_screen(tree, false);
	}
}

struct FadeScreen final : SCNativeAction {
	using K = SCFadeScreenAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!machine->is_inside_tree()) {
			machine->finish(index);
			return;
		}
		SceneTree *tree = machine->get_tree();
		const double seconds = SC_SETTING(action, fade_seconds);
		const bool out = (int)SC_SETTING(action, fade) == K::OUT;
		const Color colour = SC_SETTING(action, fade_colour);
		if (seconds < 0) {
			action->call(SC_NAME("_warn_fade"), machine, index, K::NEGATIVE_TIME);
		}
		CanvasLayer *layer = root_helper<CanvasLayer, &put_cover_on>(tree->get_root(), COVER);
		const Callable older = stop_fade(layer);
		darkness_of = id_of(machine_target(machine));
		if (ColorRect *cover = cover_of(layer)) {
			Color from = cover->get_color();
			if (from.a <= 0) {
				from = Color(colour, out ? 0 : 1);
			}
			const Color target = out ? Color(colour, 1) : Color(from, 0);
			cover->set_color(from);
			layer->show();
			if (seconds > 0) {
				start_fade(tree, layer, target, seconds, machine->finisher(index));
			} else {
				arrive(layer, target);
				machine->finish(index);
			}
		} else {
			machine->finish(index);
		}
		finish_older(tree, older);
	}
};

} // namespace

SC_NATIVES(fade_screen) {
	register_native_action<FadeScreen>("fade_screen");
	register_native_helper("uncover_screen", &helper_of<&uncover_screen>);
	register_native_helper("leave_darkness_behind", &helper_of<&leave_darkness_behind>);
}
