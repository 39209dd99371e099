// The kinds that change lights; see the header.
#include "kinds/effects/lights.h"

#include "kinds/timed_change.h"

#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/spot_light3d.hpp>

// ---- Set Light ----

void SCSetLightAction::_bind_methods() {
	using K = SCSetLightAction;
	about<K>(
			"Change a light while the game runs. Think of a lamp switched on by a lever, a torch that dims as it burns "
			"down, an alarm that turns the room red, a lantern that lights further once it is upgraded, or a "
			"flickering bulb. It works on a 2D light (PointLight2D or DirectionalLight2D) and on a 3D one "
			"(OmniLight3D, SpotLight3D or DirectionalLight3D). Set it at once or ease it there over a time. Switched "
			"off over a time, a light fades out, and switched on, it fades in. Each Set Light changes one thing. Put "
			"two in the state to switch a light on and colour it too.");
	setting<&K::light_path>(
			"The light. Leave empty for Self when it is one, or the first light under Self, whatever it is called.");
	setting<&K::property>(choices<K::Property>({{"ENABLED", "Enabled"}, {"COLOR", "Color"}, {"ENERGY", "Energy"},
								  {"RANGE", "Range"}, {"SHADOW_ENABLED", "Shadow Enabled"}}),
			"What to change.");
	setting<&K::enabled>(choices<K::Switch>({{"ON", "On"}, {"OFF", "Off"}, {"TOGGLE", "Toggle"}}),
			"On, Off, or Toggle to switch it the other way from how it is now.")
			.shown_for<&K::property>({ENABLED});
	setting<&K::color>("The colour of its light. White is plain light. Orange is a fire, and blue moonlight.")
			.shown_for<&K::property>({COLOR});
	setting<&K::energy>(range("0,16,0.01,or_greater,hide_slider"),
			"How bright. 1 is as bright as Godot makes a light to start with, 0 gives no light, and 2 is twice as "
			"bright.")
			.shown_for<&K::property>({ENERGY});
	setting<&K::light_range>(SC::distance(),
			"How far it reaches. For a 3D light, in metres. For a 2D light, how many times the size of its picture, so "
			"2 lights twice as far.")
			.shown_for<&K::property>({RANGE});
	setting<&K::shadow_enabled>("On, whatever it lights casts shadows. Off, nothing does. Shadows cost more to draw.")
			.shown_for<&K::property>({SHADOW_ENABLED});
	timed_change_settings<K>([](const K &k) { return k.property != SHADOW_ENABLED; });
	ClassDB::bind_method(D_METHOD("_warn_light", "m", "index", "which", "light"), &K::_warn_light);
	ClassDB::bind_static_method("SCSetLightAction", D_METHOD("is_on", "light"), &K::is_on);
	ClassDB::bind_static_method("SCSetLightAction", D_METHOD("set_on", "light", "on"), &K::set_on);
	ClassDB::bind_static_method("SCSetLightAction", D_METHOD("setting_for", "light", "which"), &K::setting_for);
}

String SCSetLightAction::_summary() const {
	const String light = name_in_line(light_path, "the light");
	const String tail = time_in_words(duration);
	switch (property) {
		case COLOR: return vformat("Set %s's colour to %s%s", light, said(color), tail);
		case ENERGY: return vformat("Set %s's energy to %s%s", light, number(energy), tail);
		case RANGE: return vformat("Set %s's range to %s%s", light, number(light_range), tail);
		case SHADOW_ENABLED: return vformat("%s shadows for %s", shadow_enabled ? "Turn on" : "Turn off", light);
		default: break;
	}
	switch (enabled) {
		case OFF: return vformat("Switch off %s%s", light, tail);
		case TOGGLE: return vformat("Switch %s on or off%s", light, tail);
		default: return vformat("Switch on %s%s", light, tail);
	}
}

bool SCSetLightAction::_finishes_as_it_starts() const {
	return property == SHADOW_ENABLED || finishes_before_its_change(*this);
}

void SCSetLightAction::_warn_light(SCMachineBase *m, int index, int which, Node *light) {
	if (which == NO_LIGHT) {
		complain(m, index,
				"there is no light here to change. Pick a PointLight2D, DirectionalLight2D, OmniLight3D, SpotLight3D "
				"or DirectionalLight3D under Light.");
		return;
	}
	complain(m, index,
			"%s is a %s, which lights everything wherever it is, so it has no range to set. Use an OmniLight3D, a "
			"SpotLight3D or a PointLight2D for a light that reaches so far.",
			name_of(light), light ? String(light->get_class()) : String());
}

bool SCSetLightAction::is_on(Node *light) {
	if (const auto *flat = Object::cast_to<Light2D>(light)) {
		return flat->is_enabled();
	}
	const auto *deep = Object::cast_to<Node3D>(light);
	return deep && deep->is_visible();
}

void SCSetLightAction::set_on(Node *light, bool on) {
	if (auto *flat = Object::cast_to<Light2D>(light)) {
		flat->set_enabled(on);
	} else if (auto *deep = Object::cast_to<Node3D>(light)) {
		deep->set_visible(on);
	}
}

StringName SCSetLightAction::setting_for(Node *light, Property which) {
	const bool is_flat = Object::cast_to<Light2D>(light);
	switch (which) {
		case COLOR: return is_flat ? SC_NAME("color") : SC_NAME("light_color");
		case ENERGY: return is_flat ? SC_NAME("energy") : SC_NAME("light_energy");
		case SHADOW_ENABLED: return SC_NAME("shadow_enabled");
		case RANGE: break;
		default: return is_flat ? SC_NAME("enabled") : SC_NAME("visible");
	}
	if (Object::cast_to<PointLight2D>(light)) {
		return SC_NAME("texture_scale");
	}
	if (Object::cast_to<OmniLight3D>(light)) {
		return SC_NAME("omni_range");
	}
	return Object::cast_to<SpotLight3D>(light) ? SC_NAME("spot_range") : StringName();
}

// ---- Flicker ----

void SCFlickerAction::_bind_methods() {
	using K = SCFlickerAction;
	about<K>(
			"Make something flicker while its state is active, for a broken lamp that cuts out now and then, a sign on "
			"the blink, a ghost that keeps dropping out of sight, or a lantern or a campfire whose light wavers like a "
			"flame. When the state is left it is put back as it was, so a light that flickered while the power was "
			"failing is steady again once it is back. Visible switches it off and on at random moments, and works on "
			"anything drawn and on a light. Energy wavers a light's brightness the way a flame does, never quite "
			"going out. It carries on until the state is left.");
	setting<&K::node_path>(
			"The thing to flicker, such as a sprite, a mesh, a sign or a light. Leave empty for Self, or with Energy, "
			"the first light under Self when Self is not one.");
	setting<&K::property>(choices<K::Property>({{"VISIBLE", "Visible"}, {"ENERGY", "Energy"}}),
			"Visible switches it off and on at random. Energy wavers a light's brightness like a flame.");
	setting<&K::flicker>(range("0,1,0.01,hide_slider"),
			"How much it flickers, where 0 is steady. With Visible, 0.3 cuts out now and then like a failing bulb and "
			"1 is out nearly as much as it is on. With Energy, 0.3 is a torch and 1 a fire in a draught.");
	ClassDB::bind_method(D_METHOD("_warn_flicker", "m", "index", "which", "node"), &K::_warn_flicker);
}

String SCFlickerAction::_summary() const {
	const String node = name_in_line(node_path, property == VISIBLE ? "Self" : "the light");
	return vformat(property == ENERGY ? "Flicker %s's energy by %s" : "Flicker %s in and out of sight by %s", node,
			number(flicker));
}

void SCFlickerAction::_warn_flicker(SCMachineBase *m, int index, int which, Node *node) {
	switch (which) {
		case NO_LIGHT:
			complain(m, index,
					"there is no light here to flicker. Pick a PointLight2D, OmniLight3D, SpotLight3D or another light "
					"under Node.");
			break;
		case CANNOT_HIDE:
			complain(m, index,
					"%s cannot be hidden, so it cannot flicker. Pick something drawn, such as a sprite, a mesh or a "
					"light, under Node.",
					node ? name_of(node) : String("the node"));
			break;
		case HIDDEN_ALREADY:
			complain(m, index,
					"%s is out of sight already, so it stays out of sight rather than flicker. Show it first with Set "
					"Visible.",
					name_of(node));
			break;
		default: break;
	}
}
