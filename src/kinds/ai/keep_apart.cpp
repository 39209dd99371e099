// The Keep Apart kind; see the header.
#include "kinds/ai/keep_apart.h"

#include "kinds/steering.h"

void SCKeepApartAction::_bind_methods() {
	using K = SCKeepApartAction;
	about<K>(
			"Stop a crowd standing in each other. Every character in the group that comes within its personal space is "
			"pushed gently away, so a pack closing on the same target spreads round it and does not pile into one "
			"spot, shoving itself to a standstill. Put it beside Chase, Keep Distance and Strafe Around, as it only "
			"adds a push on top of whatever they decided. It never holds a state up either. Godot's NavigationAgent "
			"has a cleverer avoidance built in that works out a whole path round a crowd. Switch it on with the "
			"agent's Avoidance Enabled tick and TallowMere will use its answer. This action is the simple version "
			"that needs no navigation mesh and no agent, and in practice it is enough to keep a pack from jamming. A "
			"crowd of hundreds costs little. Each character looks only at those standing near it, found in a grid of "
			"the floor made once each physics step.");
	setting<&K::body_path>("The character being kept clear. Leave empty for Self, the node this Machine works on.");
	setting<&K::crowd_group>("The group of what it keeps out of the way of, usually every enemy. They do not need a "
							 "machine each." SC_JOIN_GROUP);
	setting<&K::personal_space>(
			distance(), "How close is too close, in metres in 3D or pixels in 2D. Roughly two of them side by side.");
	setting<&K::push>(range("0,10,0.01,or_greater,hide_slider"),
			"How hard it pushes away. Keep it below the speed it walks at, or the push wins and nobody gets anywhere.");
	setting<&K::falls>(FALLS);
}

String SCKeepApartAction::_summary() const {
	return vformat("Keep %s clear of the %s", format_number(personal_space), crowd_group);
}
