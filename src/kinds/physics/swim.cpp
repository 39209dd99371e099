// The Swim kind; see the header.
#include "kinds/physics/swim.h"

void SCSwimAction::_bind_methods() {
	using K = SCSwimAction;
	about<K>("Let a character move through water. While it is in there, nothing pulls it down, and it drifts, rises or "
			 "sinks at the speed chosen here. The water is an Area with a collision shape, or a Terrain with a lake or "
			 "sea, and whatever the area covers is water. Put it beside the Move Character that walks the character, "
			 "which keeps steering it about; a lower speed there makes the water feel thick. To leap out of the water, "
			 "use a Jump with Only From The Floor off. An enemy, who holds no control, gets out at a bank with a "
			 "Step Up that is over half as tall as the enemy. It works on a CharacterBody2D or a CharacterBody3D.");
	setting<&K::body_path>("The character body that swims. Leave empty for Self, the node this Machine works on.");
	setting<&K::water_path>(
			"The water it swims in, an Area2D in a 2D game and an Area3D in a 3D one, or a Terrain with a lake or "
			"sea.");
	setting<&K::settles_at>(
			"How fast it drifts while no swimming control is held, in metres per second in 3D or pixels per second in "
			"2D. Above zero it sinks, below zero it bobs up to the surface, and zero hangs exactly where it is.");
	setting<&K::up_input>("The control that swims it upward, up to the surface, and out at a low bank. Empty leaves "
						  "it no way up but the drift.");
	setting<&K::down_input>("The control that swims it downward. Empty leaves it no way down but the drift.");
	setting<&K::swim_speed>(SC::distance(),
			"How fast it swims up or down while one of those controls is held, in metres per second in 3D or pixels "
			"per second in 2D.");
	setting<&K::entered_event>("Event sent the moment it gets into the water, for a splash. Empty sends nothing.");
	setting<&K::left_event>(
			"Event sent the moment it is out of the water again. Leave the swimming state on it. Empty sends nothing.");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("was_gravity"), &K::was_gravity);
	ClassDB::bind_method(D_METHOD("_warn_swim", "m", "index", "which", "node"), &K::_warn_swim);
}

String SCSwimAction::_summary() const { return vformat("Swim in %s", name_in_line(water_path, "the water")); }

void SCSwimAction::_warn_swim(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_CHARACTER) {
		complain(m, index, "%s is not a character body, and only a CharacterBody2D or CharacterBody3D can swim.",
				node ? name_of(node) : String("nothing"));
	} else if (which == NO_WATER) {
		complain(m, index,
				"Water is not an Area and holds none, and without one there is nothing to say where the water is. Pick "
				"an Area2D or an Area3D with a collision shape, or a Terrain with a lake or sea.");
	} else if (which == NOT_MONITORING && node) {
		complain(m, index, "%s has Monitoring off, so it cannot tell who is in the water. Tick Monitoring on it.",
				name_of(node));
	}
}
