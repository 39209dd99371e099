// The Jump kind; see the header.
#include "kinds/physics/jump.h"

#include <cmath>

void SCJumpAction::_bind_methods() {
	using K = SCJumpAction;
	about<K>(
			"Make a character body jump. Say how high it should go and the action works out the push from the gravity "
			"it is under. A jump is set in units you can see, with no trial and error. It only pushes, and the body is "
			"moved by Move Character. A state with a Jump and nothing else works as long as it lasts; a next state "
			"needs a Move Character, or the body hangs in the air. A jumping character normally has Move Character "
			"running too, on the same state or on the parent state above it, so it can still steer while it is in the "
			"air.");
	setting<&K::body_path>("The character body to push. Leave empty for Self, the node this Machine works on.");
	setting<&K::height>(distance(), "How high it should reach, in metres in 3D or pixels in 2D.");
	setting<&K::height_variable>("Read the height from this variable instead, so a held button can jump higher.");
	setting<&K::only_from_the_floor>(
			"Refuse to jump unless it is standing on something. Turn it off for a double jump, and count the jumps "
			"yourself with a variable. A CharacterBody2D hops down steep slopes, and a jump can be refused while it is "
			"off the ground. Set its Floor Snap Length to 16 to keep it there.");
	setting<&K::still_allowed_after_a_ledge>(SC::seconds(),
			"Still allow the jump this long after it walks off a ledge, in seconds. A player who presses a moment too "
			"late still jumps and never notices the extra time. Zero allows a jump only while it is really standing on "
			"something. Only while Only From The Floor is on.")
			.shown_if(&K::only_from_the_floor);
	setting<&K::waits_to_land_for>(SC::seconds(),
			"When a jump is pressed just before it lands, wait this long for the ground, in seconds, and jump as soon "
			"as it touches down. A jump pressed a few hundredths too early is then not swallowed. Zero refuses "
			"straight away. Only while Only From The Floor is on.")
			.shown_if(&K::only_from_the_floor);
	setting<&K::cut_short_input>(
			"The button that makes it jump. Let go of it while still rising and the jump is cut short, so a tap is a "
			"hop and a held press goes the whole height. Empty always jumps the whole height.");
	setting<&K::off_walls>("Jump off a wall it is sliding down as well as off the floor, pushed away from the wall.");
	setting<&K::away_from_wall>(distance(),
			"How hard a jump off a wall pushes it away from the wall, in metres per second in 3D or pixels per second "
			"in 2D.")
			.shown_if(&K::off_walls);
	setting<&K::jumped_event>("Event sent when it jumps. Empty sends nothing.");
	setting<&K::refused_event>(
			"Event sent when it could not jump because it was not on the floor, so the template can do something else. "
			"Only while Only From The Floor is on, because with that off nothing is ever refused.")
			.shown_if(&K::only_from_the_floor);
	setting<&K::falls>(
			"Pulled down by gravity afterwards. Off would leave it rising for ever, so turn it off only in a game with "
			"no gravity at all. A 2D body whose Motion Mode is Floating is seen from above and never falls, even with "
			"this ticked.");
	setting<&K::gravity>(distance(),
			"The gravity it is jumping against. The push is worked out from it. Zero uses the Gravity of the Move "
			"Character walking it, or the project's own setting when that is zero too.");
	ClassDB::bind_method(D_METHOD("_warn_jump", "m", "index", "body"), &K::_warn_jump);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("launch_speed", "pull", "high", "hang", "top_lasts"),
			&K::launch_speed, DEFVAL(SCMoveCharacterAction::TOP_LASTS));
	ClassDB::bind_static_method(get_class_static(), D_METHOD("hangs"), &K::hangs);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("walk_gravity"), &K::walk_gravity);
}

double SCJumpAction::launch_speed(double pull, double high, double hang, double top_lasts) {
	const double plain = 2 * pull * high;
	if (!(hang > 0 && hang < 1 && pull > 0)) {
		return std::sqrt(plain);
	}
	// Squares of speeds all: where the top begins, and what the full pull below it needs.
	const double top = pull * top_lasts * pull * top_lasts;
	const double below_top = plain - (1 / hang - 1) * top;
	return std::sqrt(below_top >= top ? below_top : hang * plain);
}

String SCJumpAction::_summary() const {
	return vformat("Jump %s high%s", height_variable.is_empty() ? number(height) : String(height_variable),
			off_walls ? ", off walls too" : "");
}

void SCJumpAction::_warn_jump(SCMachineBase *m, int index, Node *body) {
	const String problem = body ? vformat("%s is a %s, not a character body", body->get_name(), body->get_class())
								: vformat("there is no node at %s", name_in_line(body_path, "Self"));
	complain(m, index,
			"%s, so nothing jumps. Only a CharacterBody2D or CharacterBody3D can jump, so pick one under Body.",
			problem);
}
