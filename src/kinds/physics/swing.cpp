// The Swing kind; see the header.
#include "kinds/physics/swing.h"

#include <godot_cpp/classes/character_body2d.hpp>

void SCSwingAction::_bind_methods() {
	using K = SCSwingAction;
	about<K>("Swing a character from a point as if on a rope, such as a grappling hook caught on a ring, a vine or a "
			 "chain in a dungeon. It falls round the point like a pendulum, faster at the bottom and slowing at the "
			 "ends. Holding a way pumps the swing higher, and holding up or down climbs the rope. When the state is "
			 "left it lets go and flies on with the speed it had. For that, give the Move Character of the next state "
			 "an Acceleration In The Air, or it stops the flight at once. Swing moves the character itself, so put no "
			 "Move Character beside it, nor in a state around this one. It holds its state up, so leave that with an "
			 "event, such as a key let go. It works on a CharacterBody2D or a CharacterBody3D.");
	setting<&K::body_path>("The character body that swings. Leave empty for Self, the node this Machine works on.");
	setting<&K::point_path>(
			"The point it swings from, which can be any 2D node for a 2D character and any 3D node for a 3D one.");
	setting<&K::point_variable>(
			"Swing from the node held in this variable instead, so one template swings from whichever point it "
			"reached.");
	setting<&K::rope_length>(SC::distance(),
			"How long the rope is, in metres in 3D or pixels in 2D. Zero takes however far the character is from the "
			"point when it catches hold.");
	setting<&K::rope_length_variable>("Read the rope's length from this variable instead.");
	setting<&K::direction>(anything(Variant::VECTOR2),
			"The way held, which pumps the swing and climbs the rope. The variable that a Get Input Vector fills in "
			"drops straight in.");
	setting<&K::direction_variable>(
			"Read the way held from this variable instead, normally the one a Get Input Vector fills in.");
	setting<&K::pump>(SC::distance(),
			"How hard holding a way pushes the swing along, in metres a second each second in 3D or pixels in 2D. Zero "
			"swings only as gravity takes it.");
	setting<&K::climb_speed>(SC::distance(),
			"How fast holding up or down climbs the rope, shortening or lengthening it. Zero keeps the rope's length "
			"unchanged. In 2D only, because in 3D every way held pumps the swing.");
	setting<&K::shortest>(SC::distance(), "The shortest the rope can be climbed to.");
	setting<&K::longest>(
			SC::distance(), "The longest it can be let out to. Zero lets it out no further than it started.");
	setting<&K::stiff>(
			"A pole, not a rope. It holds the character at its length both ways and never goes slack, so a hard enough "
			"swing goes all the way over the top. Off, a rope holds it out but lets it fall inside.");
	setting<&K::top_speed>(SC::distance(), "The fastest it can swing, however hard it is pumped. Zero sets no limit.");
	setting<&K::slows_down>(range("0,1,0.001,hide_slider"),
			"How much of its speed it loses each second, from 0 for a swing that never dies down to 1 for one that "
			"barely moves. A little keeps a swing from growing wild.");
	setting<&K::gravity>(SC::distance(),
			"How strongly it is pulled down, in metres a second each second in 3D or pixels in 2D. Zero uses the "
			"project's gravity.");
	setting<&K::rope_line_path>(hinted(PROPERTY_HINT_NODE_PATH_VALID_TYPES, "Line2D"),
			"A Line2D drawn as the rope, from the character to the point, while it swings. Empty draws nothing.");
	ClassDB::bind_method(D_METHOD("_warn_swing", "m", "index", "which", "body", "point"), &K::_warn_swing);
}

String SCSwingAction::_summary() const {
	const String point =
			point_variable.is_empty() ? name_in_line(point_path, not_picked()) : vformat("[%s]", point_variable);
	const char *thing = stiff ? "pole" : "rope";
	String rope = stiff ? " on a pole" : "";
	if (!rope_length_variable.is_empty()) {
		rope = vformat(" on a %s [%s] long", thing, rope_length_variable);
	} else if (rope_length > 0) {
		rope = vformat(" on a %s %s long", thing, number(rope_length));
	}
	return vformat("Swing from %s%s%s", point, rope, climb_speed > 0 ? ", climbing the rope" : "");
}

void SCSwingAction::_warn_swing(SCMachineBase *m, int index, int which, Node *body, Node *point) {
	if (which == NO_CHARACTER) {
		complain(m, index, "%s is not a character body, and only a CharacterBody2D or CharacterBody3D can swing.",
				body ? name_of(body) : String("nothing"));
	} else if (which == NO_POINT) {
		const char *kind = Object::cast_to<CharacterBody2D>(body) ? "2D" : "3D";
		complain(m, index,
				"%s, so there is nothing to swing from. Pick a node under Point, or hold one in its variable.",
				point ? vformat("%s is not a %s node with a place", name_of(point), kind)
					  : String("there is no point"));
	}
}
