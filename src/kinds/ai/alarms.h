// The kinds that tell others: Alert Allies and Make Noise.
#pragma once

#include "kinds/kind.h"

// Passes on whom a character deals with to its friends.
class SCAlertAlliesAction : public SCMachineAction {
	SC_KIND(SCAlertAlliesAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	NodePath body_path;
	StringName ally_group = "guards";
	double within = 20.0;
	StringName within_variable;
	StringName target_variable;
	StringName event_name = "Alerted";
	bool give_them_the_target = true;
	StringName store_count_in;
	StringName nobody_event;

	String _summary() const override;
	void _warn_dealing(SCMachineBase *m, int index, Node *body);
	void _warn_deaf(SCMachineBase *m, int index, const PackedStringArray &deaf);
};

// Makes a noise that characters with ears hear.
class SCMakeNoiseAction : public SCMachineAction {
	SC_KIND(SCMakeNoiseAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum At : int { A_NODE, A_PLACE };
	/// What _warn_noise has words for.
	enum Problem : int { NO_NODE, NO_DISTANCE, ALL_DEAF };

	At at = A_NODE;
	NodePath at_node_path;
	Variant place = Vector3();
	double max_distance = 15.0;
	StringName only_group;
	StringName heard_event = "HEARD";
	StringName store_count_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_noise(SCMachineBase *m, int index, int which, const PackedStringArray &deaf);
};

VARIANT_ENUM_CAST(SCMakeNoiseAction::At);
