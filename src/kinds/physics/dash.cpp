// The Dash kind; see the header.
#include "kinds/physics/dash.h"

void SCDashAction::_bind_methods() {
	using K = SCDashAction;
	about<K>(
			"Send a character shooting off in one direction for a moment, for a dodge roll out of the way of a swing, "
			"a dart across a gap, or an air dash to a ledge one jump too far. Say how far it goes and how long that "
			"takes, and a dash always covers the same ground. While it runs, it alone moves the character and holds "
			"its state up, so the state it is in is the dash: leave it on FINISHED. It works on a CharacterBody2D or a "
			"CharacterBody3D. A dash ends at a standstill. To slide on, begin the next state with Set Velocity, and "
			"give Move Character an Acceleration.");
	setting<&K::body_path>("The character body to send. Leave empty for Self, the node this Machine works on.");
	setting<&K::way>(choices<K::Way>({{"THE_WAY_IT_IS_MOVING", "The Way It Is Moving"},
							 {"THE_WAY_IT_IS_FACING", "The Way It Is Facing"}, {"A_DIRECTION", "A Direction"},
							 {"TOWARD_A_NODE", "Toward A Node"}}),
			"Which way it goes. In 2D, a character faces the way of its last step, unless Look At turns it.");
	setting<&K::direction>(anything(Variant::VECTOR2),
			"The direction to dash along. A flat direction, as Get Input Vector stores it, fits straight in.")
			.shown_for<&K::way>({A_DIRECTION});
	setting<&K::direction_variable>("Read the direction from this variable instead.").shown_for<&K::way>({A_DIRECTION});
	setting<&K::toward_path>("The node to dash at.").shown_for<&K::way>({TOWARD_A_NODE});
	setting<&K::toward_variable>("Dash at the node held in this variable instead.").shown_for<&K::way>({TOWARD_A_NODE});
	setting<&K::distance>(SC::distance(), "How far the dash carries it, in metres in 3D or pixels in 2D.");
	setting<&K::distance_variable>("Read the distance from this variable instead.");
	setting<&K::seconds>(
			SC::seconds(), "How long the dash takes. A fifth of a second reads as a snap, half a second as a run-up.");
	setting<&K::ignores_gravity>(
			"Gravity does not pull it down while it dashes. Turn it off for a dash that falls as it goes.");
	setting<&K::wait_between>(SC::seconds(),
			"Refuse another dash until this many seconds have passed. Zero allows one every time the state is "
			"entered.");
	setting<&K::one_until_it_lands>("Allow only one dash until the character touches the ground again.");
	setting<&K::dashed_event>("Event sent as it dashes. Empty sends nothing.");
	setting<&K::refused_event>(
			"Event sent instead when it cannot dash, because it is too soon after the last one, there is none left "
			"until it lands, or there is nowhere to dash. Empty sends nothing. The action finishes straight away "
			"either way.");
	ClassDB::bind_method(D_METHOD("_warn_dash", "m", "index", "which", "body"), &K::_warn_dash);
}

String SCDashAction::_summary() const {
	const String far = distance_variable.is_empty() ? number(distance) : String(distance_variable);
	switch (way) {
		case A_DIRECTION:
			return vformat("Dash %s along %s", far,
					direction_variable.is_empty() ? String("a direction") : String(direction_variable));
		case TOWARD_A_NODE: return vformat("Dash %s at %s", far, name_in_line(toward_path));
		case THE_WAY_IT_IS_FACING: return vformat("Dash %s ahead", far);
		default: return vformat("Dash %s the way it is going", far);
	}
}

static const char *way_in_words(SCDashAction::Way p_way) {
	switch (p_way) {
		case SCDashAction::THE_WAY_IT_IS_MOVING: return "the way it is moving, and it is standing still";
		case SCDashAction::THE_WAY_IT_IS_FACING: return "the way it is facing";
		case SCDashAction::A_DIRECTION: return "along a direction, and that direction is nothing";
		default: return "at a node, and there is no such node";
	}
}

void SCDashAction::_warn_dash(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_CHARACTER) {
		complain(m, index, "%s is not a character body, and only a CharacterBody2D or CharacterBody3D can dash.",
				body ? name_of(body) : String("nothing"));
	} else if (which == NOWHERE_TO_GO) {
		complain(m, index, "there is nowhere to dash. It is set to go %s, and that works out to no direction at all.",
				way_in_words(way));
	}
}
