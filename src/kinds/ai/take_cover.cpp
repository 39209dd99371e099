// The Take Cover kind; see the header.
#include "kinds/ai/take_cover.h"

#include "kinds/ai/pursuit.h"
#include "kinds/steering.h"

void SCTakeCoverAction::_bind_methods() {
	using K = SCTakeCoverAction;
	about<K>(
			"Get behind something. It looks at the places you have marked as cover, picks the best one (near enough to "
			"reach, and with the thing it is hiding from actually out of sight from there) and goes to it. Several "
			"characters take a place each, as long as there are enough. Marking cover takes no new node. Put any node "
			"where you want cover to be (an empty Node3D or Node2D beside a crate or a wall), put them all in one "
			"group, and name that in Cover Group.");
	setting<&K::body_path>("The character taking cover. Leave empty for Self, the node this Machine works on.");
	setting<&K::target_variable>("Hide from whatever is in this variable instead of what the Perception node found.");
	setting<&K::cover_group>("The group of the places it can hide behind." SC_JOIN_GROUP);
	setting<&K::within>(distance(), "Only consider cover this close. Zero considers all of it, however far.");
	setting<&K::must_be_out_of_sight>(
			"Only count a place as cover when the thing it is hiding from really cannot see it from there. Turn it off "
			"to use the markers as they are. That is quicker, and you decide by hand what counts.");
	setting<&K::blocked_by>(layers_3d(),
			"Which layers count as something to hide behind. World is walls, ground and anything you add yourself.");
	setting<&K::eye_height>(
			distance(), "How far above the ground to check from, so cover is judged at eye level. 3D only.");
	setting<&K::speed>(distance(), "How fast it moves to cover.");
	setting<&K::speed_variable>("Read the speed from this variable instead.");
	setting<&K::arrive_within>(distance(), "How close to the marker counts as being there.");
	setting<&K::store_cover_in>("Store the marker it chose, so the rest of the template can use it.");
	setting<&K::in_cover_event>("Event sent once it is behind cover.");
	setting<&K::no_cover_event>(
			"Event sent when there is nowhere to hide, so the template does not leave it standing in the open.");
	steering_settings<K>("Turn it to face the way it is going.");
	ClassDB::bind_method(D_METHOD("_hidden_at", "spot", "danger", "hider"), &K::_hidden_at);
	ClassDB::bind_method(D_METHOD("_warn_dealing", "m", "index", "body"), &K::_warn_dealing);
}

String SCTakeCoverAction::_summary() const { return vformat("Get behind the nearest %s", cover_group); }

bool SCTakeCoverAction::_hidden_at(Node *spot, Node *danger, Node *hider) {
	return sc_native_helper(SC_NAME("take_cover_hidden_at"), Array::make(this, spot, danger, hider));
}

void SCTakeCoverAction::_warn_dealing(SCMachineBase *m, int index, Node *body) {
	SCChaseAction::warn_dealing_with(m, index, body, target_variable, "Take Cover");
}
