// The kinds that change the whole picture: the air and light of the 3D world, the colours of the screen, the tint of the 2D
// one.
#pragma once

#include "kinds/kind.h"

// Changes the fog, the ambient light, the glow or the background of the 3D world.
class SCSetEnvironmentAction : public SCMachineAction {
	SC_KIND(SCSetEnvironmentAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum Property : int {
		FOG_DENSITY,
		FOG_LIGHT_COLOR,
		AMBIENT_LIGHT_COLOR,
		AMBIENT_LIGHT_ENERGY,
		GLOW_INTENSITY,
		BACKGROUND_COLOR,
		BACKGROUND_ENERGY_MULTIPLIER,
	};
	/// What _warn_environment has words for.
	enum Problem : int { NO_ENVIRONMENT, NOT_A_HOLDER, NO_HOLDER, SHOWS_2D };

	NodePath environment_path;
	Property property = FOG_DENSITY;
	Color color = Color(0.62f, 0.68f, 0.78f);
	double fog_density = 0.02;
	double ambient_light_energy = 1;
	double glow_intensity = 0.8;
	double background_energy_multiplier = 1;
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_environment(SCMachineBase *m, int index, int which, Node *node);

	static bool is_colour(int property) {
		return property == FOG_LIGHT_COLOR || property == AMBIENT_LIGHT_COLOR || property == BACKGROUND_COLOR;
	}
	/// What the action makes of the property: the colour, or the number in the setting that is called like the property.
	static Variant value_for(const Object *action, int property);
	/// The environment's own name for it.
	static StringName name_of_property(int property);
};

// Changes the brightness, contrast or saturation of the screen, or tints a 2D game.
class SCScreenEffectAction : public SCMachineAction {
	SC_KIND(SCScreenEffectAction, SCMachineAction, .uses_run_mode = false)

public:
	enum Effect : int { BRIGHTNESS, CONTRAST, SATURATION, TINT };

	Effect effect = SATURATION;
	double amount = 1;
	Color tint = Color(1, 1, 1);
	double over_seconds = 0;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_screen(SCMachineBase *m, int index);
};
