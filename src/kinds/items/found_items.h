// What turns up in a run of the game, and who gets it: Pick Item, Offer Item, Give Item, New Run.
#pragma once

#include "kinds/kind.h"

/// What Pick Item and Offer Item have in common, but for the words.
#define SC_CHOOSES_AN_ITEM(m_class)                                                                                    \
	SC_KIND(m_class, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)                   \
	Array items;                                                                                                       \
                                                                                                                       \
public:                                                                                                                \
	double common_chance = 60;                                                                                         \
	double uncommon_chance = 25;                                                                                       \
	double rare_chance = 12;                                                                                           \
	double legendary_chance = 3;                                                                                       \
	StringName store_in = "item";                                                                                      \
	StringName none_left_event;                                                                                        \
                                                                                                                       \
	void set_starting_values();                                                                                        \
	void set_items(const Array &value);                                                                                \
	Array get_items() const { return items; }                                                                          \
	String _summary() const override;                                                                                  \
	void _warn(SCMachineBase *p_machine, int index);

// Chooses something new, which then has turned up in this run.
class SCPickItemAction : public SCMachineAction {
	SC_CHOOSES_AN_ITEM(SCPickItemAction)
	bool not_seen_this_run = true;
};

// Chooses something to look at, which is spent only when somebody takes it.
class SCOfferItemAction : public SCMachineAction {
	SC_CHOOSES_AN_ITEM(SCOfferItemAction)
	bool not_taken_this_run = true;
};

class SCGiveItemAction : public SCMachineAction {
	SC_KIND(SCGiveItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum What : int { GIVE, REMOVE };
	enum Problem : int { NO_MACHINE, NO_ITEM };

	What what = GIVE;
	Ref<Resource> item;
	StringName item_variable;
	NodePath machine_path;
	StringName item_event;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which);
};

class SCNewRunAction : public SCMachineAction {
	SC_KIND(SCNewRunAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	String _summary() const override { return "Start a new run of items"; }
};
