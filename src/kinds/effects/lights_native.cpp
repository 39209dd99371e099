// What Set Light and Flicker do while a machine runs.
#include "common/helper_of.h"
#include "kinds/effects/lights.h"
#include "kinds/lasting_changes.h"
#include "kinds/shapes.h"
#include "kinds/timed_change.h"
#include "world/found_node.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/light2d.hpp>
#include <godot_cpp/classes/light3d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>

namespace {

using K = SCSetLightAction;

/// The light at the path itself; for an empty path the first one at or under Self, a 2D one before any 3D one.
Node *light_for(SCMachineBase *machine, int index, const NodePath &path) {
	const Dictionary memory = machine->slot(index);
	Node *flat = picked_or_found<Light2D>(machine, path, memory);
	return flat ? flat : picked_or_found<Light3D>(machine, path, memory);
}

// ---- A light's energy ----

StringName energy_of(Node *light) { return K::setting_for(light, K::ENERGY); }
void set_energy(Node *light, double energy) {
	if (auto *flat = Object::cast_to<Light2D>(light)) {
		flat->set_energy((float)energy);
	} else if (auto *deep = Object::cast_to<Light3D>(light)) {
		deep->set_param(Light3D::PARAM_ENERGY, (float)energy);
	}
}
/// Where the light keeps the change of one of its properties.
StringName change_of(const StringName &property) { return "tallowmere_light_fade_" + String(property); }

// While a light fades in or out, or when it was left in the middle of that: its full energy, and whether it goes on.
const StringName &full_energy() { return SC_NAME("tallowmere_light_energy"); }
const StringName &going() { return SC_NAME("tallowmere_light_going"); }

/// While a light flickers: the energy that it has else. A scene that is saved then remembers this one.
const StringName &steady_energy() { return SC_NAME("tallowmere_steady_energy"); }

void forget_fade(Node *light) {
	light->remove_meta(full_energy());
	light->remove_meta(going());
}
void end_fade(Node *light) {
	if (light->has_meta(full_energy())) {
		set_energy(light, light->get_meta(full_energy()));
	}
	forget_fade(light);
}

/// The end of a fade.
class FadeOver final : public SCCallable {
	const bool on;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		Node *light = Object::cast_to<Node>(owner);
		end_fade(light);
		// Last, since hiding it tells the game.
		if (!on) {
			K::set_on(light, false);
		}
	}

public:
	FadeOver(const Node *light, bool on) : SCCallable(light, "Set Light: fade over"), on(on) {}
};

// ---- Set Light ----

/// What is no number counts as zero, too.
double at_least_zero(double value) { return value > 0 ? value : 0; }

struct SetLight final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *light = light_for(machine, index, SC_SETTING(action, light_path));
		if (!light) {
			action->call(SC_NAME("_warn_light"), machine, index, (int)K::NO_LIGHT, light);
			machine->finish(index);
			return;
		}
		const int property = SC_SETTING(action, property);
		Variant to;
		switch (property) {
			case K::ENABLED: switch_light(machine, action, index, light); return;
			case K::SHADOW_ENABLED:
				note_lasting_change(light, SC_NAME("shadow_enabled"));
				light->set(SC_NAME("shadow_enabled"), SC_SETTING(action, shadow_enabled));
				machine->finish(index);
				return;
			case K::COLOR: to = SC_SETTING(action, color); break;
			case K::ENERGY:
				to = at_least_zero(SC_SETTING(action, energy));
				forget_fade(light);
				break;
			case K::RANGE: to = at_least_zero(SC_SETTING(action, light_range)); break;
			default: machine->finish(index); return;
		}
		const StringName changed = K::setting_for(light, (K::Property)property);
		if (changed.is_empty()) {
			action->call(SC_NAME("_warn_light"), machine, index, (int)K::NO_RANGE, light);
			machine->finish(index);
			return;
		}
		note_lasting_change(light, changed);
		change_over_time(
				machine, action, index, {.object = light, .property = changed, .to = to, .key = change_of(changed)});
	}

private:
	static void switch_light(SCMachineBase *machine, Object *action, int index, Node *light) {
		const bool was_on = light->has_meta(going()) ? (bool)light->get_meta(going()) : K::is_on(light);
		const int wanted = SC_SETTING(action, enabled);
		const bool on = wanted == K::ON || (wanted == K::TOGGLE && !was_on);
		const double duration = SC_SETTING(action, duration);
		note_lasting_change(light, K::setting_for(light, K::ENABLED));
		if (duration > 0) {
			fade(machine, action, index, light, on, was_on, duration);
			return;
		}
		const Ref<Tween> stopped = stop_change(light, change_of(energy_of(light)));
		end_fade(light);
		K::set_on(light, on);
		end_stopped_change(stopped);
		machine->finish(index);
	}

	static void fade(
			SCMachineBase *machine, Object *action, int index, Node *light, bool on, bool was_on, double duration) {
		const StringName energy = energy_of(light);
		if (!light->has_meta(full_energy())) {
			if (on == was_on) {
				machine->finish(index);
				return;
			}
			light->set_meta(full_energy(), (double)light->get(energy));
		}
		light->set_meta(going(), on);
		if (on && !K::is_on(light)) {
			set_energy(light, 0);
			// The game hears of it, and may free the light or switch it otherwise.
			const uint64_t id = light->get_instance_id();
			K::set_on(light, true);
			if (!ObjectDB::get_instance(id) || !light->has_meta(going())) {
				machine->finish(index);
				return;
			}
		}
		SCTimedChange change(machine, action, index, light);
		change.tween->tween_property(
				light, NodePath(energy), on ? light->get_meta(full_energy()) : Variant(0.0), duration);
		change.tween->tween_callback(Callable(memnew(FadeOver(light, on))));
		change.start(light, change_of(energy));
	}
};

// ---- Flicker ----

struct Flicker final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const NodePath path = SC_SETTING(action, node_path);
		const bool wavers = (int)SC_SETTING(action, property) == SCFlickerAction::ENERGY;
		Node *node = wavers ? light_for(machine, index, path) : node_for_path(machine, path);
		if (!node || !(wavers || Object::cast_to<CanvasItem>(node) || Object::cast_to<Node3D>(node))) {
			warn(machine, action, index, wavers ? SCFlickerAction::NO_LIGHT : SCFlickerAction::CANNOT_HIDE, node);
			return;
		}
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("node")] = node;
		memory[SC_NAME("time")] = 0.0;
		memory[SC_NAME("seed")] = 100 * UtilityFunctions::randf();
		if (wavers) {
			const double was = node->get_meta(full_energy(), node->get(energy_of(node)));
			memory[SC_NAME("was")] = was;
			node->set_meta(steady_energy(), was);
			return;
		}
		const bool is_visible = node->get(SC_NAME("visible"));
		memory[SC_NAME("was")] = is_visible;
		memory[SC_NAME("next")] = seconds_until_switch(true, SC_SETTING(action, flicker));
		if (!is_visible) {
			warn(machine, action, index, SCFlickerAction::HIDDEN_ALREADY, node);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Dictionary memory = machine->slot(index);
		Node *node = live_node(memory.get(SC_NAME("node"), Variant()));
		if (!node) {
			return;
		}
		const double time = (double)memory[SC_NAME("time")] + delta;
		memory[SC_NAME("time")] = time;
		const double flicker = SC_SETTING(action, flicker);
		if ((int)SC_SETTING(action, property) == SCFlickerAction::ENERGY) {
			// A fade has the energy to itself until it is over.
			if (!is_fading(node)) {
				const double dip = (0.5 * flame(time, memory[SC_NAME("seed")]) + 0.5) * 0.35 * flicker;
				set_energy(node, std::max(1 - dip, 0.0) * (double)memory[SC_NAME("was")]);
			}
			return;
		}
		if (flicker <= 0 || !is_truthy(memory[SC_NAME("was")]) || (double)memory[SC_NAME("next")] > time) {
			return;
		}
		const bool shown = !(bool)node->get(SC_NAME("visible"));
		memory[SC_NAME("next")] = time + seconds_until_switch(shown, flicker);
		node->set(SC_NAME("visible"), shown);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		Node *node = live_node(memory.get(SC_NAME("node"), Variant()));
		if (!node) {
			return;
		}
		const Variant was = memory[SC_NAME("was")];
		if ((int)SC_SETTING(action, property) != SCFlickerAction::ENERGY) {
			node->set(SC_NAME("visible"), is_truthy(was));
			return;
		}
		if (node->has_meta(full_energy())) {
			node->set_meta(full_energy(), (double)was);
		}
		node->remove_meta(steady_energy());
		if (!is_fading(node)) {
			set_energy(node, was);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, SCFlickerAction::Problem which, Node *node) {
		action->call(SC_NAME("_warn_flicker"), machine, index, (int)which, node);
	}

	static bool is_fading(Node *light) {
		return light->has_meta(going()) && is_changing(light, change_of(energy_of(light)));
	}

	/// From -1 to 1.
	static double flame(double time, double seed) {
		return 0.5 * std::sin(7.3 * time + seed) + 0.3 * std::sin(13.1 * time + 2 * seed) +
				0.2 * std::sin(29.7 * time + 3 * seed);
	}

	static double seconds_until_switch(bool shown, double flicker) {
		return shown ? UtilityFunctions::randf_range(0.04, std::max(1 - flicker, 0.0) * 2.5 + 0.1)
					 : UtilityFunctions::randf_range(0.03, 0.03 + 0.07 * std::min(flicker, 1.0));
	}
};

// ---- For scripts ----

Variant switch_for_script(Node *light, bool on) {
	K::set_on(light, on);
	return Variant();
}
StringName setting_for_script(Node *light, int64_t which) { return K::setting_for(light, (K::Property)which); }

} // namespace

SC_NATIVES(lights) {
	register_native_action<SetLight>("set_light");
	register_native_action<Flicker>("flicker");
	register_native_helper("set_light_is_on", &helper_of<&K::is_on>);
	register_native_helper("set_light_set_on", &helper_of<&switch_for_script>);
	register_native_helper("set_light_setting_for", &helper_of<&setting_for_script>);
}
