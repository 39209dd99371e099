// The kinds that change the whole picture; see the header.
#include "kinds/effects/environment.h"

#include "kinds/timed_change.h"

// ---- Set Environment ----

void SCSetEnvironmentAction::_bind_methods() {
	using K = SCSetEnvironmentAction;
	about<K>("Change the look of the whole world while the game runs. Fog can roll in on the moor, a cave can turn "
			 "cold and blue, the sky can go red when the boss wakes, a dream can glow, or the shadows can lift when "
			 "the lights come on. It changes the Environment of the scene's WorldEnvironment, or of a camera that has "
			 "its own. Set it straight away or ease it there over a time. Each Set Environment changes one thing. Put "
			 "two in the state to thicken the fog and colour it too. Screen Effect changes brightness, contrast and "
			 "saturation.");
	setting<&K::environment_path>(
			"The WorldEnvironment, or a Camera3D with its own Environment. Leave empty for the one the game is shown "
			"with. That is the camera's own when it has one, else the scene's WorldEnvironment.");
	setting<&K::property>(
			choices<K::Property>({{"FOG_DENSITY", "Fog Density"}, {"FOG_LIGHT_COLOR", "Fog Light Color"},
					{"AMBIENT_LIGHT_COLOR", "Ambient Light Color"}, {"AMBIENT_LIGHT_ENERGY", "Ambient Light Energy"},
					{"GLOW_INTENSITY", "Glow Intensity"}, {"BACKGROUND_COLOR", "Background Color"},
					{"BACKGROUND_ENERGY_MULTIPLIER", "Background Energy Multiplier"}}),
			"What to change.");
	setting<&K::color>("The colour it becomes.").shown_if([](const K &k) { return is_colour(k.property); });
	setting<&K::fog_density>(range("0,1,0.001,or_greater,hide_slider"),
			"How thick the fog is. 0 is none, 0.01 a light haze, 0.05 thick, and 0.1 hard to see through.")
			.shown_for<&K::property>({FOG_DENSITY});
	setting<&K::ambient_light_energy>(range("0,16,0.01,hide_slider"),
			"How bright the light that reaches everywhere is. 1 is as made, 0 leaves the shade black, and 2 is twice "
			"as bright.")
			.shown_for<&K::property>({AMBIENT_LIGHT_ENERGY});
	setting<&K::glow_intensity>(range("0,8,0.01,hide_slider"),
			"How strongly bright things glow. 0 is none, 0.8 is Godot's usual, and 2 glows a lot.")
			.shown_for<&K::property>({GLOW_INTENSITY});
	setting<&K::background_energy_multiplier>(range("0,16,0.01,hide_slider"),
			"How bright the sky or the colour behind everything is. 1 is as made, 0 black, and 2 twice as bright.")
			.shown_for<&K::property>({BACKGROUND_ENERGY_MULTIPLIER});
	timed_change_settings<K>();
	ClassDB::bind_method(D_METHOD("_warn_environment", "m", "index", "which", "node"), &K::_warn_environment);
	ClassDB::bind_static_method(
			"SCSetEnvironmentAction", D_METHOD("colours"), +[] {
				return list_of_choices({FOG_LIGHT_COLOR, AMBIENT_LIGHT_COLOR, BACKGROUND_COLOR});
			});
}

StringName SCSetEnvironmentAction::name_of_property(int property) {
	switch (property) {
		case FOG_DENSITY: return SC_NAME("fog_density");
		case FOG_LIGHT_COLOR: return SC_NAME("fog_light_color");
		case AMBIENT_LIGHT_COLOR: return SC_NAME("ambient_light_color");
		case AMBIENT_LIGHT_ENERGY: return SC_NAME("ambient_light_energy");
		case GLOW_INTENSITY: return SC_NAME("glow_intensity");
		case BACKGROUND_COLOR: return SC_NAME("background_color");
		case BACKGROUND_ENERGY_MULTIPLIER: return SC_NAME("background_energy_multiplier");
		default: return StringName();
	}
}

Variant SCSetEnvironmentAction::value_for(const Object *action, int property) {
	const StringName name = name_of_property(property);
	if (is_colour(property) || name.is_empty()) {
		return SC_SETTING(action, color);
	}
	return std::max(0.0, (double)read_setting_cached(action, name));
}

String SCSetEnvironmentAction::_summary() const {
	const String whose = environment_path.is_empty() ? String() : vformat("%s's ", name_in_line(environment_path));
	const String name = name_of_property(property);
	const String words =
			property == FOG_LIGHT_COLOR ? String("fog colour") : name.replace("_", " ").replace("color", "colour");
	return vformat("Set %s%s to %s%s", whose, words, said(value_for(this, property)), time_in_words(duration));
}

bool SCSetEnvironmentAction::_finishes_as_it_starts() const { return finishes_before_its_change(*this); }

void SCSetEnvironmentAction::_warn_environment(SCMachineBase *m, int index, int which, Node *node) {
	switch (which) {
		case NO_ENVIRONMENT:
			complain(m, index, "%s has no Environment to change. Give it one in the Inspector under Environment.",
					name_of(node));
			break;
		case NOT_A_HOLDER:
			complain(m, index,
					"%s is neither a WorldEnvironment nor a Camera3D, so it has no Environment to change. Pick one "
					"under Environment, or leave it empty for the one the game is shown with.",
					name_of(node));
			break;
		case NO_HOLDER:
			complain(m, index,
					"there is no WorldEnvironment in the scene to change. Add one to the scene, or pick a Camera3D "
					"with an Environment of its own under Environment.");
			break;
		case SHOWS_2D:
			complain(m, index,
					"%s shows the 2D game as its background, so it has no background colour to change. The colour "
					"behind a 2D game is Default Clear Color, under Rendering > Environment in the Project Settings.",
					name_of(node));
			break;
		default: return;
	}
}

// ---- Screen Effect ----

void SCScreenEffectAction::_bind_methods() {
	using K = SCScreenEffectAction;
	about<K>("Change how the whole screen looks, such as darker and greyer when the player is low on health, washed "
			 "out in a flashback, or tinted red in a rage. In a 3D game it changes the brightness, contrast and "
			 "saturation of the Environment the game is shown with. That is the camera's own when it has one, else the "
			 "WorldEnvironment's. In a 2D one, Tint changes the CanvasModulate. Set it at once or ease it over a time. "
			 "Fog, glow, ambient light and the background are Set Environment's.");
	setting<&K::effect>(choices<K::Effect>({{"BRIGHTNESS", "Brightness"}, {"CONTRAST", "Contrast"},
								{"SATURATION", "Saturation"}, {"TINT", "Tint"}}),
			"What to change.");
	setting<&K::amount>(range("0,8,0.01,or_greater,hide_slider"), "How much, for everything but Tint.")
			.shown_if([](const K &k) { return k.effect != TINT; });
	setting<&K::tint>("The colour, for Tint.").shown_for<&K::effect>({TINT});
	setting<&K::over_seconds>(seconds(), "Ease it there over this many seconds. Zero changes it at once.");
	ClassDB::bind_method(D_METHOD("_warn_screen", "m", "index"), &K::_warn_screen);
}

String SCScreenEffectAction::_summary() const {
	const String name = choice_in_words(get_class_static(), "Effect", effect).to_lower();
	const String line =
			effect == TINT ? vformat("Screen tint %s", said(tint)) : vformat("Screen %s %s", name, number(amount));
	return line + time_in_words(over_seconds);
}

bool SCScreenEffectAction::_finishes_as_it_starts() const { return over_seconds <= 0 && is_typed_in("over_seconds"); }

void SCScreenEffectAction::_warn_screen(SCMachineBase *m, int index) {
	complain(m, index, "there is no %s in the scene to change. Add one to the scene.",
			effect == TINT ? "CanvasModulate" : "WorldEnvironment with an Environment");
}
