// What the kinds that change the whole picture do while a machine runs.
//
// Scenes may share an Environment, so its holder gets a copy before the first change.
#include "kinds/action_shapes.h"
#include "kinds/effects/environment.h"
#include "kinds/timed_change.h"
#include "world/found_node.h"
#include "world/own_copies.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_modulate.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

#include <algorithm>

namespace {

// ---- What both share ----

/// The camera that shows the game in 3D, if it has an Environment of its own.
Camera3D *camera_with_environment(const Node *machine) {
	const Viewport *view = machine->is_inside_tree() ? machine->get_viewport() : nullptr;
	Camera3D *camera = view ? view->get_camera_3d() : nullptr;
	return camera && camera->get_environment().is_valid() ? camera : nullptr;
}

/// Of several in the game, the one whose air is that of the machine's view: the preview of an item may have a world of its
/// own.
Node *world_environment_of(const Node *machine, const std::vector<Node *> &tops) {
	if (!machine->is_inside_tree()) {
		return nullptr;
	}
	const Ref<World3D> world = machine->get_viewport()->find_world_3d();
	Node *first = nullptr;
	for (Node *top : tops) {
		Array all = top ? Array(top->find_children("*", "WorldEnvironment", true, false)) : Array();
		if (Object::cast_to<WorldEnvironment>(top)) {
			all.push_front(top);
		}
		for (const Variant &each : std::as_const(all)) {
			Node *holder = live_node(each);
			if (holder->get_viewport()->find_world_3d() == world) {
				return holder;
			}
			first = first ? first : holder;
		}
	}
	return first;
}

// ---- Set Environment ----

struct SetEnvironment final : SCNativeAction {
	using K = SCSetEnvironmentAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto refuse = [&](K::Problem problem, Node *node) {
			action->call(SC_NAME("_warn_environment"), machine, index, (int)problem, node);
			machine->finish(index);
		};
		const NodePath path = SC_SETTING(action, environment_path);
		Node *holder = path.is_empty() ? holder_of_what_is_shown(machine) : machine_node_at(machine, path);
		if (!holder) {
			return refuse(K::NO_HOLDER, nullptr);
		}
		if (!Object::cast_to<WorldEnvironment>(holder) && !Object::cast_to<Camera3D>(holder)) {
			return refuse(K::NOT_A_HOLDER, holder);
		}
		const Ref<Environment> environment = own_environment(holder);
		if (environment.is_null()) {
			return refuse(K::NO_ENVIRONMENT, holder);
		}
		const int property = std::clamp((int)SC_SETTING(action, property), 0, (int)K::BACKGROUND_ENERGY_MULTIPLIER);
		if (property == K::BACKGROUND_COLOR && environment->get_background() == Environment::BG_CANVAS) {
			return refuse(K::SHOWS_2D, holder);
		}
		const Variant to = K::value_for(action, property);
		std::vector<SCChange> changes = {
				{.object = environment.ptr(), .property = K::name_of_property(property), .to = to, .shown_by = holder}};
		if (property == K::FOG_DENSITY) {
			const double share = own_fog_on_sky(environment);
			changes.push_back({.object = environment.ptr(),
					.property = SC_NAME("fog_sky_affect"),
					.to = (double)to > 0 ? share : 0.0,
					.shown_by = holder});
		}
		if (property == K::AMBIENT_LIGHT_COLOR && (double)SC_SETTING(action, duration) > 0 &&
				is_lit_by_sky(environment)) {
			// The colour comes up as the sky's light goes.
			set_for_good(environment.ptr(), changes[0].property, to);
			changes[0].property = SC_NAME("ambient_light_sky_contribution");
			changes[0].to = 0.0;
		} else {
			make_visible(environment, property, to);
		}
		change_over_time(machine, action, index, changes);
	}

private:
	static Node *holder_of_what_is_shown(const Node *machine) {
		if (Camera3D *camera = camera_with_environment(machine)) {
			return camera;
		}
		const SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
		return tree ? world_environment_of(machine, {tree->get_current_scene(), tree->get_root()}) : nullptr;
	}

	static bool is_lit_by_sky(const Ref<Environment> &environment) {
		const auto source = environment->get_ambient_source();
		return environment->get_ambient_light_sky_contribution() > 0 &&
				(source == Environment::AMBIENT_SOURCE_SKY ||
						(source == Environment::AMBIENT_SOURCE_BG &&
								environment->get_background() == Environment::BG_SKY));
	}

	/// The share of the sky that its fog hides. The engine hides that much behind any fog, however thin, so it has to come and go
	/// with the fog. What the environment had before the first change is noted on it.
	static double own_fog_on_sky(const Ref<Environment> &environment) {
		const StringName &own = SC_NAME("_tallowmere_fog_sky_affect");
		if (!environment->has_meta(own)) {
			environment->set_meta(own, environment->get_fog_sky_affect());
		}
		return environment->get_meta(own);
	}

	/// Switches on what the property belongs to; fog and glow begin from nothing.
	static void make_visible(const Ref<Environment> &environment, int property, const Variant &to) {
		switch (property) {
			case K::FOG_DENSITY:
				if (!environment->is_fog_enabled() && (double)to > 0) {
					environment->set_fog_density(0);
					environment->set_fog_sky_affect(0);
					environment->set_fog_enabled(true);
				}
				break;
			case K::GLOW_INTENSITY:
				if (!environment->is_glow_enabled() && (double)to > 0) {
					environment->set_glow_intensity(0);
					environment->set_glow_enabled(true);
				}
				break;
			case K::AMBIENT_LIGHT_COLOR: environment->set_ambient_source(Environment::AMBIENT_SOURCE_COLOR); break;
			case K::BACKGROUND_COLOR: environment->set_background(Environment::BG_COLOR); break;
			default: break;
		}
	}
};

// ---- Screen Effect ----

struct ScreenEffect final : SCNativeAction {
	using K = SCScreenEffectAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const int effect = SC_SETTING(action, effect);
		const double seconds = SC_SETTING(action, over_seconds);
		if (effect < K::BRIGHTNESS || effect > K::TINT) {
			machine->finish(index);
			return;
		}
		if (effect == K::TINT) {
			if (CanvasModulate *canvas = first_in_scene<CanvasModulate>(scene_of(machine))) {
				const Variant tint = SC_SETTING(action, tint);
				change_steadily(machine, index, {.object = canvas, .property = SC_NAME("color"), .to = tint}, seconds);
				return;
			}
		} else if (const Ref<Environment> environment = shown_environment(machine); environment.is_valid()) {
			static const StringName *const properties[] = {&SC_NAME("adjustment_brightness"),
					&SC_NAME("adjustment_contrast"), &SC_NAME("adjustment_saturation")};
			environment->set_adjustment_enabled(true);
			const Variant amount = SC_SETTING(action, amount);
			change_steadily(machine, index,
					{.object = environment.ptr(), .property = *properties[effect], .to = amount}, seconds);
			return;
		}
		action->call(SC_NAME("_warn_screen"), machine, index);
		machine->finish(index);
	}

private:
	static Node *scene_of(const Node *machine) {
		if (!machine->is_inside_tree()) {
			return nullptr;
		}
		Node *scene = machine->get_tree()->get_current_scene();
		return scene ? scene : machine->get_tree()->get_root();
	}

	static Ref<Environment> shown_environment(const Node *machine) {
		Node *holder = camera_with_environment(machine);
		holder = holder ? holder : world_environment_of(machine, {scene_of(machine)});
		return holder ? own_environment(holder) : Ref<Environment>();
	}
};

} // namespace

SC_NATIVES(environment) {
	register_native_action<SetEnvironment>("set_environment");
	register_native_action<ScreenEffect>("screen_effect");
}
