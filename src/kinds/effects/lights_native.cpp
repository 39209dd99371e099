// What Set Light and Flicker do while a machine runs.
#include "common/helper_of.h"
#include "common/kept_memory.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/effects/lights.h"
#include "kinds/timed_change.h"
#include "world/fades.h"
#include "world/found_node.h"
#include "world/passing.h"

#include <godot_cpp/classes/light2d.hpp>
#include <godot_cpp/classes/light3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// The light at the path itself; for an empty path the first one at or under Self, a 2D one before any 3D one.
/// memory: where the action remembers what it found.
Node *light_for(SCMachineBase *machine, const NodePath &path, const Dictionary &memory) {
	Node *flat = picked_or_found<Light2D>(machine, path, memory);
	return flat ? flat : picked_or_found<Light3D>(machine, path, memory);
}

const SCShown &shown(const Node *light) {
	static const SCShown *const flat = new SCShown{.seen = "enabled",
			.strength = "energy",
			.in_mark = "metadata/tallowmere_light_going",
			.full_mark = "metadata/tallowmere_light_energy"};
	static const SCShown *const deep = new SCShown{
			.seen = "visible", .strength = "light_energy", .in_mark = flat->in_mark, .full_mark = flat->full_mark};
	return Object::cast_to<Light2D>(light) ? *flat : *deep;
}

// ---- Set Light ----

/// What is no number counts as zero, too.
double at_least_zero(double value) { return value > 0 ? value : 0; }

struct SetLight final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *light = light_for(machine, SC_SETTING(action, light_path), machine->slot(index));
		if (!light) {
			action->call(SC_NAME("_warn_light"), machine, index, (int)SCSetLightAction::NO_LIGHT, light);
			machine->finish(index);
			return;
		}
		const int property = SC_SETTING(action, property);
		Variant to;
		switch (property) {
			case SCSetLightAction::ENABLED: switch_light(machine, action, index, light); return;
			case SCSetLightAction::SHADOW_ENABLED:
				light->set(SC_NAME("shadow_enabled"), SC_SETTING(action, shadow_enabled));
				machine->finish(index);
				return;
			case SCSetLightAction::COLOR: to = SC_SETTING(action, color); break;
			case SCSetLightAction::ENERGY:
				to = at_least_zero(SC_SETTING(action, energy));
				stay_half_faded(light, shown(light));
				break;
			case SCSetLightAction::RANGE: to = at_least_zero(SC_SETTING(action, light_range)); break;
			default: machine->finish(index); return;
		}
		const StringName changed = SCSetLightAction::setting_for(light, (SCSetLightAction::Property)property);
		if (changed.is_empty()) {
			action->call(SC_NAME("_warn_light"), machine, index, (int)SCSetLightAction::NO_RANGE, light);
			machine->finish(index);
			return;
		}
		change_over_time(machine, action, index, {{.object = light, .property = changed, .to = to}});
	}

private:
	static void switch_light(SCMachineBase *machine, Object *action, int index, Node *light) {
		const std::optional<bool> fades = fades_in(light);
		const bool was_on = fades.value_or(SCSetLightAction::is_on(light));
		const int wanted = SC_SETTING(action, enabled);
		const bool on =
				wanted == SCSetLightAction::TOGGLE ? toggled(machine, index, was_on) : wanted == SCSetLightAction::ON;
		const double duration = SC_SETTING(action, duration);
		if (duration > 0 && (fades || on != was_on)) {
			SCTimedChange change(machine, action, index, light);
			fade(light, shown(light), on, duration, change.tween);
			change.start();
			return;
		}
		if (!(duration > 0)) {
			show_at_once(light, shown(light), on);
		}
		machine->finish(index);
	}
};

// ---- Flicker ----

struct Unrest {
	Variant node;
	/// In seconds, since it began.
	double time = 0;
	/// Where in the flame it began, so that no two torches burn alike.
	double seed = 0;
	/// Whether it goes on and off, and when it does so next.
	bool can_switch = false;
	double next = 0;
	/// What is on the node: the one that goes on and off, and for a light that wavers its flame.
	uint64_t change = 0;
	std::optional<uint64_t> flame;

	static void each(auto &&field) {
		field(SC_NAME("node"), &Unrest::node);
		field(SC_NAME("time"), &Unrest::time);
		field(SC_NAME("seed"), &Unrest::seed);
		field(SC_NAME("can_switch"), &Unrest::can_switch);
		field(SC_NAME("next"), &Unrest::next);
		field(SC_NAME("switch"), &Unrest::change);
		field(SC_NAME("flame"), &Unrest::flame);
	}
};

struct Flicker final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const NodePath path = SC_SETTING(action, node_path);
		const bool wavers = (int)SC_SETTING(action, property) == SCFlickerAction::ENERGY;
		Node *node = wavers ? light_for(machine, path, Dictionary()) : node_for_path(machine, path);
		if (!node || !(wavers || Object::cast_to<CanvasItem>(node) || Object::cast_to<Node3D>(node))) {
			warn(machine, action, index, wavers ? SCFlickerAction::NO_LIGHT : SCFlickerAction::CANNOT_HIDE, node);
			return;
		}
		Unrest &unrest = machine->memory<Unrest>(index);
		unrest = Unrest();
		unrest.node = node;
		unrest.seed = 100 * UtilityFunctions::randf();
		const bool is_visible = wavers || (bool)node->get(SC_NAME("visible"));
		unrest.can_switch = is_visible;
		unrest.next = seconds_until_switch(true, SC_SETTING(action, flicker));
		if (!is_visible) {
			warn(machine, action, index, SCFlickerAction::HIDDEN_ALREADY, node);
		}
		// Whatever becomes of it meanwhile, it is as it was when the state is left.
		const StringName &property = wavers ? shown(node).strength : SC_NAME("visible");
		unrest.change = lasts_with_state(machine, index, put_on(node, property, stays(), COVERS));
		if (wavers && live_node(unrest.node)) {
			unrest.flame = lasts_with_state(machine, index, put_on(node, property, stays(), SHADES));
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Unrest &unrest = machine->memory<Unrest>(index);
		Node *node = live_node(unrest.node);
		if (!node) {
			return;
		}
		unrest.time += delta;
		const double flicker = SC_SETTING(action, flicker);
		if (unrest.flame) {
			const double dip = (0.5 * flame(unrest.time, unrest.seed) + 0.5) * 0.35 * flicker;
			remake(*unrest.flame, shows_a_share(std::max(1 - dip, 0.0)));
			return;
		}
		if (flicker <= 0 || !unrest.can_switch || unrest.next > unrest.time) {
			return;
		}
		const bool shows = !(bool)node->get(SC_NAME("visible"));
		unrest.next = unrest.time + seconds_until_switch(shows, flicker);
		remake(unrest.change, becomes(shows));
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, SCFlickerAction::Problem which, Node *node) {
		action->call(SC_NAME("_warn_flicker"), machine, index, (int)which, node);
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
	SCSetLightAction::set_on(light, on);
	return Variant();
}
StringName setting_for_script(Node *light, int64_t which) {
	return SCSetLightAction::setting_for(light, (SCSetLightAction::Property)which);
}

} // namespace

SC_NATIVES(lights) {
	register_native_action<SetLight>("set_light");
	register_native_action<Flicker>("flicker");
	register_native_helper("set_light_is_on", &helper_of<&SCSetLightAction::is_on>);
	register_native_helper("set_light_set_on", &helper_of<&switch_for_script>);
	register_native_helper("set_light_setting_for", &helper_of<&setting_for_script>);
}
