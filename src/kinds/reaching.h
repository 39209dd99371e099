// Whether a creature has got to somebody, so that a blow of its reaches him: he may be wide, stand on a step, or on another floor.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// What a walker remembers of his way to somebody.
struct SCArrival {
	bool there = false;
	/// Where something holds him up, and for how many steps.
	Variant held_up_at;
	int held_up_for = 0;
	/// How much higher up the one is to whom he goes.
	double is_above_by = 0;
	/// For so many steps, that one has hovered in the air.
	int hovers_for = 0;
	static void each(auto &&field) {
		field(SC_NAME("there"), &SCArrival::there);
		field(SC_NAME("held_up_at"), &SCArrival::held_up_at);
		field(SC_NAME("held_up_for"), &SCArrival::held_up_for);
		field(SC_NAME("hovers_for"), &SCArrival::hovers_for);
		field(SC_NAME("is_above_by"), &SCArrival::is_above_by);
	}
};
/// Whether a character leans on that thing since its last step, and doesn't stand on it or before a step up to it. The middle of
/// something wide may be out of reach.
bool leans_on(Node *body, Node *thing);
/// Whether somebody has room for the body on top, as a wagon has.
bool is_deck_for(Node *body, Node *other);
/// Whether somebody, who is higher up or further down than the walker, has no floor under him: a boat is boarded from the quay above
/// it, a helicopter from below, and a frog leaps at a fly.
bool hovers(Node *somebody, const Node *walker, SCArrival &arrival);
/// Where a body lands beside somebody above whose head it is, on a ledge or on him: nobody strikes from up there, and who is stood
/// on can't move. Nil for anybody else, under whom there is a roof or no room, or who shoots from a ledge.
Variant place_to_get_down_to(Node *body, Node *other, double reach);
/// Whether the body is where it wanted to get to somebody: near enough, or as near as it gets, and on the same floor. The middle of
/// something wide stays further off, when it bumps into him or into the step on which he stands. Who comes down from a ledge has to
/// land first: the next state may leave him in the air. Ask in each step.
bool has_come_to(Node *body, Node *other, bool is_near, SCArrival &arrival, double reach, bool falls);
