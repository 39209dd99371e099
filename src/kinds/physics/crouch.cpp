// The Crouch kind; see the header.
#include "kinds/physics/crouch.h"

void SCCrouchAction::_bind_methods() {
	using K = SCCrouchAction;
	about<K>("Make a character shorter while this state runs, and give it its own height back when the state is left, "
			 "for crouching, ducking under a swing, crawling through a gap or sliding along the floor. The collision "
			 "shape changes, not only the picture, and the feet stay where they are. It watches the space overhead and "
			 "sends one event when there is room to stand up and another when there is not, so a template normally "
			 "leaves the crouch on Room Above. It works on a CharacterBody2D or a CharacterBody3D with a collision "
			 "shape under it. In first person, lower the camera as well, with Move To.");
	setting<&K::body_path>("The character body to shorten. Leave empty for Self, the node this Machine works on.");
	setting<&K::shape_path>("The collision shape to shorten. Leave empty for the first one under the body.");
	setting<&K::crouched_height>(range("0.01,100,0.01,or_greater,hide_slider"),
			"How tall it is while crouched, in metres in 3D or pixels in 2D. About half its standing height reads as a "
			"crouch, a third as a crawl.");
	setting<&K::crouched_height_variable>("Read the crouched height from this variable instead.");
	setting<&K::room_above_event>(
			"Event sent when there is room overhead to stand up: at once if there is room as it crouches, and again "
			"each time room comes back. Leave the crouch on it to stand up as soon as there is room. Empty sends "
			"nothing.");
	setting<&K::no_room_above_event>(
			"Event sent when something overhead is in the way of standing up: at once if it crouches under something, "
			"and again each time something gets in the way. Empty sends nothing.");
	setting<&K::stays_while_held>(
			"An input. It stays crouched while this is held, and stands up by itself once it is let go and there is "
			"room overhead. On a stick it stays down while the stick is pushed at least half way. Empty leaves "
			"standing up to the template.");
	setting<&K::stood_up_event>(
			"Event sent when it has stood up by itself. Leave the crouching state on it. Empty sends nothing.");
	ClassDB::bind_method(
			D_METHOD("_warn_crouch", "m", "index", "which", "node", "standing", "wanted"), &K::_warn_crouch);
}

String SCCrouchAction::_summary() const {
	return vformat("Crouch to %s tall",
			crouched_height_variable.is_empty() ? number(crouched_height) : String(crouched_height_variable));
}

void SCCrouchAction::_warn_crouch(SCMachineBase *m, int index, int which, Node *node, double standing, double wanted) {
	if (!node && which != NO_SHAPE) {
		return;
	}
	const String who = node ? name_of(node) : String("nothing");
	String problem;
	switch (which) {
		case NO_SHAPE:
			problem = vformat("%s has no CollisionShape under it, and a character with no shape has no height to "
							  "change.",
					who);
			break;
		case NO_HEIGHT:
			problem = vformat("%s's shape has no height to change. A capsule, a cylinder, a box or a rectangle can be "
							  "crouched, but a circle or a sphere cannot.",
					who);
			break;
		case NOT_SHORTER:
			problem = vformat("%s is %s tall and was asked to crouch to %s, which is no shorter, so nothing happens.",
					who, number(standing), number(wanted));
			break;
		case STOOD_UP_WITHOUT_ROOM:
			problem = vformat("%s stood up with something overhead in the way, so it may be pushed out of the scenery. "
							  "Leave the crouching state on Room Above, or set Stays While Held and leave it on Stood "
							  "Up.",
					who);
			break;
		default: return;
	}
	complain(m, index, "%s", problem);
}
