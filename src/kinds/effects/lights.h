// The kinds that change lights while the game runs: Set Light, and Flicker, which also makes other things flicker.
#pragma once

#include "kinds/kind.h"

// Switches, colours or brightens a light, at once or over time.
class SCSetLightAction : public SCMachineAction {
	SC_KIND(SCSetLightAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum Property : int { ENABLED, COLOR, ENERGY, RANGE, SHADOW_ENABLED };
	enum Switch : int { ON, OFF, TOGGLE };
	/// What _warn_light has words for.
	enum Problem : int { NO_LIGHT, NO_RANGE };

	NodePath light_path;
	Property property = ENABLED;
	Switch enabled = ON;
	Color color = Color(1, 0.8f, 0.55f);
	double energy = 1;
	double light_range = 3;
	bool shadow_enabled = true;
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_light(SCMachineBase *m, int index, int which, Node *light);

	static bool is_on(Node *light);
	static void set_on(Node *light, bool on);
	/// The engine's name for what a choice of Property changes on this light. Empty for a range that it lacks.
	static StringName setting_for(Node *light, Property which);
};

VARIANT_ENUM_CAST(SCSetLightAction::Property);

// Switches something drawn off and on at random, or lets a light waver like a flame, until the state is left.
class SCFlickerAction : public SCMachineAction {
	SC_KIND(SCFlickerAction, SCMachineAction, .uses_run_mode = false, .is_taken_off = true)

public:
	enum Property : int { VISIBLE, ENERGY };
	/// What _warn_flicker has words for.
	enum Problem : int { NO_LIGHT, CANNOT_HIDE, HIDDEN_ALREADY };

	NodePath node_path;
	Property property = VISIBLE;
	double flicker = 0.3;

	String _summary() const override;
	String _holds_its_state() const override { return "Move on with an event sent after a Delay"; }
	void _warn_flicker(SCMachineBase *m, int index, int which, Node *node);
};
