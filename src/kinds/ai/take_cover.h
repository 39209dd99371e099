// The Take Cover kind: hides a character from somebody.
#pragma once

#include "kinds/kind.h"

// Goes to the nearest of the places marked as cover that the danger can't see.
class SCTakeCoverAction : public SCMachineAction {
	SC_KIND(SCTakeCoverAction, SCMachineAction, .physics = true, .uses_run_mode = false, .begins_once = true)

public:
	NodePath body_path;
	StringName target_variable;
	StringName cover_group = "cover";
	double within = 25.0;
	bool must_be_out_of_sight = true;
	int64_t blocked_by = 1;
	double eye_height = 1.6;
	double speed = 4.0;
	StringName speed_variable;
	double arrive_within = 0.8;
	StringName store_cover_in;
	StringName in_cover_event = "InCover";
	StringName no_cover_event = "NoCover";
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	bool _hidden_at(Node *spot, Node *danger, Node *hider);
	void _warn_dealing(SCMachineBase *m, int index, Node *body);
};
