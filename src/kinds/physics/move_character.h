// The Move Character kind: walks a character body about.
#pragma once

#include "kinds/kind.h"

// Walks a character along a direction, or to a node or a place.
class SCMoveCharacterAction : public SCMachineAction {
	SC_KIND(SCMoveCharacterAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	enum Heading : int { A_DIRECTION, TOWARD_A_NODE, TOWARD_A_PLACE, A_VELOCITY };
	enum Space : int { GLOBAL, LOCAL, CAMERA, SIDE_ON };
	enum Feel : int { CUSTOM, TIGHT, FLOATY, HEAVY, ARCADE };
	/// What _warn_move has words for.
	enum Problem : int { NOT_A_CHARACTER, NO_BODY, NO_NODE_PICKED, NO_NODE_THERE };

	/// How long the top of a jump lasts, in seconds at full gravity.
	static constexpr double TOP_LASTS = 0.15;

	NodePath body_path;
	Heading heading = A_DIRECTION;
	Variant direction = Vector2();
	StringName direction_variable;
	Space space = GLOBAL;
	NodePath camera_path;
	NodePath toward_path;
	StringName toward_variable;
	Variant toward_place = Vector3();
	double stop_within = 1;
	StringName arrived_event;
	double speed = 5;
	StringName speed_variable;
	double acceleration = 0;
	bool turn_to_face = false;
	double turn_speed = 10;
	bool falls = true;
	double gravity = 0;
	double falls_faster_than_it_rises = 1;
	double floats_at_the_top = 1;
	double fastest_fall = 0;
	double slips_round_corners = 0;
	double acceleration_in_the_air = 0;

	/// Fills in the five numbers that make a feel, by the speed that stands there now.
	void set_feel(Feel value);
	/// The numbers may be changed afterwards, so none is ever picked.
	Feel get_feel() const { return CUSTOM; }
	static Dictionary feels();
	/// The editor asks for the settings that change with another one, to undo them with it.
	PackedStringArray _get_linked_undo_properties(const StringName &property, const Variant &value) const;
	static double the_top_lasts() { return TOP_LASTS; }

	String _summary() const override;
	void _warn_move(SCMachineBase *m, int index, int which, Node *body);

private:
	bool has_goal() const { return heading == TOWARD_A_NODE || heading == TOWARD_A_PLACE; }
	bool has_direction() const { return !has_goal(); }
	bool has_speed() const { return heading != A_VELOCITY; }
	bool does_fall() const { return falls; }
	String direction_words() const;
};

VARIANT_ENUM_CAST(SCMoveCharacterAction::Feel);
