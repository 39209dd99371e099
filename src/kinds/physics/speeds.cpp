// Set Velocity and Get Velocity; see the header.
#include "kinds/physics/speeds.h"

// ---- Set Velocity ----

void SCSetVelocityAction::_bind_methods() {
	using K = SCSetVelocityAction;
	about<K>("Set how fast a RigidBody or a CharacterBody is moving, in 2D or 3D. An axis left unticked keeps whatever "
			 "the body is doing on it, so a direction can change without cancelling a fall. A character walked by Move "
			 "Character has its sideways speed set by that action every frame, so there only the up-and-down speed "
			 "lasts, as for a bounce or a launch pad, and only while its Falls is ticked. To push a walking character "
			 "sideways, use Apply Force. With a formula between Get Velocity and this, tick Physics Tick on the "
			 "machine, or a ball sticks to walls. A ball that is put back rolls off again until its angular_velocity "
			 "is set to 0, too, with Set Property.");
	setting<&K::node_path>("The body. Leave empty for Self, the node this Machine works on.");
	setting<&K::velocity>(anything(Variant::VECTOR3),
			"The speed and direction, in metres per second in 3D or pixels per second in 2D. A 2D body uses X and Y.");
	setting<&K::local_space>("Treat it as the body's own directions, so forward means the body's forward.");
	setting<&K::set_x>("Change the sideways speed.");
	setting<&K::set_y>("Change the up-and-down speed.");
	setting<&K::set_z>("Change the forward speed. 3D only, because a 2D body has no third axis.");
	ClassDB::bind_method(D_METHOD("_warn_set_velocity", "m", "index", "node"), &K::_warn_set_velocity);
}

String SCSetVelocityAction::_summary() const {
	const String body = name_in_line(node_path, "");
	return vformat("Move%s at %s", body.is_empty() ? body : " " + body, said(velocity));
}

void SCSetVelocityAction::_warn_set_velocity(SCMachineBase *m, int index, Node *node) {
	const String problem = node
			? vformat("%s is not a RigidBody or a CharacterBody, so it has no velocity to set", node->get_name())
			: String("Node points at nothing");
	complain(m, index, "%s, so nothing is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.", problem);
}

// ---- Get Velocity ----

void SCGetVelocityAction::_bind_methods() {
	using K = SCGetVelocityAction;
	about<K>("Read how fast a body is moving, and which way: a character's running speed for its animation, how hard a "
			 "crate is falling, whether a ball has stopped rolling. It works on a CharacterBody, as its last move left "
			 "it, and on a RigidBody, in 2D and 3D.");
	setting<&K::node_path>("The body to read. Leave empty for Self, the node this Machine works on.");
	setting<&K::store_in>(
			"Variable the velocity goes into: which way and how fast, in metres per second in 3D or pixels per second "
			"in 2D. It is two numbers in a 2D game and three in a 3D one. Empty stores no velocity.");
	setting<&K::store_speed_in>(
			"Variable the speed goes into, as one number for how fast, whichever way. 0 is standing still. Empty "
			"stores no speed.");
	setting<&K::local_space>(
			"Give the velocity in the body's own directions, not the world's. Forward is minus Z in 3D and plus X in "
			"2D.");
	ClassDB::bind_method(D_METHOD("_warn_velocity", "m", "index", "which", "node"), &K::_warn_velocity);
}

String SCGetVelocityAction::_summary() const {
	const String body = name_in_line(node_path);
	PackedStringArray parts;
	if (!store_in.is_empty()) {
		parts.push_back(vformat("%s = %s's %svelocity", store_in, body, local_space ? "own " : ""));
	}
	if (!store_speed_in.is_empty()) {
		parts.push_back(vformat("%s = %s's speed", store_speed_in, body));
	}
	return parts.is_empty() ? vformat("Pick a variable for %s's velocity", body) : String(", ").join(parts);
}

void SCGetVelocityAction::_warn_velocity(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_BODY) {
		const String problem = node
				? vformat("%s is not a CharacterBody or a RigidBody, so it has no velocity of its own",
						  node->get_name())
				: String("there is no body here to read");
		complain(m, index, "%s. Pick a CharacterBody or a RigidBody, 2D or 3D, under Node.", problem);
	} else if (which == NO_VARIABLE) {
		complain(m, index,
				"Store In and Store Speed In are both empty, so what it reads goes nowhere. Pick a variable under one "
				"of them.");
	}
}
