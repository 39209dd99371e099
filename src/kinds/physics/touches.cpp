// The kinds that tell what touches what; see the header.
#include "kinds/physics/touches.h"

#include "common/nodes.h"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

/// "speed = how fast", for each variable that is picked.
static String stored_in_words(std::initializer_list<std::pair<StringName, const char *>> stores) {
	PackedStringArray parts;
	for (const auto &[variable, what] : stores) {
		if (!variable.is_empty()) {
			parts.push_back(vformat("%s = %s", variable, what));
		}
	}
	return String(", ").join(parts);
}

static String group_or(const StringName &group, const char *everybody) {
	return group.is_empty() ? String(everybody) : String(group);
}

// ---- Get Contact ----

void SCGetContactAction::_bind_methods() {
	using K = SCGetContactAction;
	about<K>("Find out where a rigid body is touching something and how hard, such as a crate that thuds louder the "
			 "harder it lands, sparks where a falling rock strikes, or damage for a fall from too high. Touching "
			 "several things at once, it tells of the one it met fastest. Something new touching it is told first. "
			 "Works with a RigidBody2D and a RigidBody3D. For a character body, use Get Last Collision.");
	setting<&K::node_path>("The rigid body. Leave empty for Self, the node this Machine works on.");
	setting<&K::only_group>("Only count what is in this group, so that the floor a crate rests on does not hide the "
							"thing that struck it. Empty counts everything." SC_JOIN_GROUP);
	setting<&K::store_node_in>("The variable the node it touches goes into. Emptied while it touches nothing.");
	setting<&K::store_point_in>("The variable the point where they meet goes into. It keeps the last point while the "
								"body touches nothing.");
	setting<&K::store_normal_in>("The variable the way the surface faces goes into, out of what was touched and toward "
								 "the body. It points up from a floor the body rests on.");
	setting<&K::store_speed_in>(
			"The variable how fast they came together goes into, in metres per second in 3D or pixels per second in "
			"2D. Resting on something gives close to 0, which suits a thud's loudness or damage from a fall.");
	setting<&K::hit_event>("Sent when the body starts touching something it was not touching a step before, such as "
						   "each bounce of a ball, a crate landing or a rock striking a wall.");
	ClassDB::bind_method(D_METHOD("_warn_contact", "m", "index", "which", "body"), &K::_warn_contact);
}

TypedArray<StringName> SCGetContactAction::_optional_names() const {
	return Array::make(SC_NAME("only_group"), SC_NAME("hit_event"));
}

String SCGetContactAction::_summary() const {
	const String where = vformat("here %s touches %s", name_in_line(node_path), group_or(only_group, "anything"));
	const String parts = stored_in_words({{store_node_in, "the node"}, {store_point_in, "the point"},
			{store_normal_in, "the normal"}, {store_speed_in, "how fast"}});
	if (parts.is_empty() && hit_event.is_empty()) {
		return "Pick a variable for w" + where;
	}
	const char *const before_event = parts.is_empty() ? "" : ", then ";
	return "W" + where + ": " + parts + (hit_event.is_empty() ? String() : before_event + String(hit_event));
}

void SCGetContactAction::_warn_contact(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_RIGID_BODY) {
		complain(m, index, "%s. Pick a RigidBody2D or RigidBody3D under Node%s.",
				body ? vformat("%s is not a RigidBody2D or RigidBody3D, so Godot keeps no record of what it touches",
							   name_of(body))
					 : String("there is no rigid body here"),
				is_character(body) ? ". For a character body, Get Last Collision says what it bumped into" : "");
	} else if (which == NOTHING_TO_STORE) {
		complain(m, index,
				"every Store setting and Hit Event are empty, so what it finds goes nowhere. Pick a variable to store "
				"into, or an event to send.");
	}
}

// ---- Get Last Collision ----

void SCGetLastCollisionAction::_bind_methods() {
	using K = SCGetLastCollisionAction;
	about<K>("Find out what a character last bumped into as it moved, such as a player who runs into an enemy, a car "
			 "that hits a wall or a ball that bounces off what it struck. A character on the ground touches the floor "
			 "at every step, so pick a group to find the last thing of that kind instead. On Every Frame it tells only "
			 "what the character bumps into from now on, not what it met in an earlier state. Works with a "
			 "CharacterBody2D and a CharacterBody3D. For a rigid body, use Get Contact.");
	setting<&K::node_path>("The character body. Leave empty for Self, the node this Machine works on.");
	setting<&K::only_group>("Only count what is in this group, so that the floor under a character's feet does not "
							"hide the enemy it ran into. Empty counts whatever it met last." SC_JOIN_GROUP);
	setting<&K::store_node_in>("The variable the node it bumped into goes into. Emptied while it bumps into nothing.");
	setting<&K::store_point_in>("The variable the point where they met goes into. It keeps the last point while the "
								"character bumps into nothing.");
	setting<&K::store_normal_in>("The variable the way the surface faces goes into, such as straight out of a wall or "
								 "up from a floor. Spawn can use it to stand sparks on that surface.");
	ClassDB::bind_method(D_METHOD("_warn_last_collision", "m", "index", "which", "node"), &K::_warn_last_collision);
}

TypedArray<StringName> SCGetLastCollisionAction::_optional_names() const { return Array::make(SC_NAME("only_group")); }

String SCGetLastCollisionAction::_summary() const {
	const String what = vformat("hat %s last bumped into", name_in_line(node_path));
	const String parts = stored_in_words(
			{{store_node_in, "the node"}, {store_point_in, "the point"}, {store_normal_in, "the normal"}});
	return parts.is_empty() ? "Pick a variable for w" + what
							: vformat("W%s (%s): %s", what, group_or(only_group, "anything"), parts);
}

void SCGetLastCollisionAction::_warn_last_collision(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_CHARACTER) {
		const bool is_rigid = Object::cast_to<RigidBody2D>(node) || Object::cast_to<RigidBody3D>(node);
		complain(m, index, "%s. Pick a CharacterBody2D or CharacterBody3D under Node%s.",
				node ? vformat("%s is not a CharacterBody2D or CharacterBody3D, so it never slides into anything",
							   name_of(node))
					 : String("there is no character body here"),
				is_rigid ? ". For a RigidBody, Get Contact says what it touches" : "");
	} else if (which == NOTHING_TO_STORE) {
		complain(m, index,
				"Store Node In, Store Point In and Store Normal In are all empty, so what it finds goes nowhere. Pick "
				"a variable under one of them.");
	}
}

// ---- Get Overlapping ----

void SCGetOverlappingAction::_bind_methods() {
	using K = SCGetOverlappingAction;
	about<K>("Ask an area what is inside it right now and put the answer in a list, such as every enemy in the blast, "
			 "everything standing on a pressure plate or every coin within reach. Where Event On Collision tells when "
			 "something arrives, this asks whenever it runs. Works with an Area2D and an Area3D.");
	setting<&K::area_path>("The area to look inside. Leave empty for Self, the node this Machine works on.");
	setting<&K::include_areas>("Include other areas as well as physics bodies.");
	setting<&K::only_group>("Only count what is in this group. Empty counts everything." SC_JOIN_GROUP);
	setting<&K::store_in>(
			"The variable the list goes into. The Array action can walk it, or For Each can do something to each one.");
	setting<&K::store_count_in>("The variable how many were found goes into. Zero means the area is empty.");
	setting<&K::store_nearest_in>(
			"The variable the one closest to the area goes into, so that an action can act on just that one.");
	ClassDB::bind_method(D_METHOD("_warn_overlapping", "m", "index", "which", "area"), &K::_warn_overlapping);
}

String SCGetOverlappingAction::_summary() const {
	return vformat("%s = %s inside the area", store_in, group_or(only_group, "everything"));
}

void SCGetOverlappingAction::_warn_overlapping(SCMachineBase *m, int index, int which, Node *area) {
	if (which == NO_NODE) {
		complain(m, index,
				"Area points at nothing, so the answer is always nothing. Pick an Area2D or an Area3D under Area.");
	} else if (which == NO_AREA && area) {
		complain(m, index,
				"%s is not an Area2D or an Area3D, so it can never say what is inside it and the answer is always "
				"nothing.",
				name_of(area));
	} else if (which == NOT_MONITORING && area) {
		complain(m, index, "%s has Monitoring off, so it cannot tell what is inside it. Tick Monitoring on it.",
				name_of(area));
	}
}

// ---- Event On Collision ----

void SCEventOnCollisionAction::_bind_methods() {
	using K = SCEventOnCollisionAction;
	about<K>("Send an event when something touches a node, or stops touching it, as when the player walks into a "
			 "trigger, a bullet hits a wall or a coin is picked up. It can also remember what touched it, so that the "
			 "next action can move it, count it or destroy it. Point it at an Area or a RigidBody, in 2D or in 3D. A "
			 "character body says nothing by itself, so give it an Area as a child and point at that. That "
			 "Area feels the character's own body, too. Where players catch each other, put these Areas in a group, "
			 "pick it under Only Group, and Areas under What. Areas don't notice a static body that comes later, such "
			 "as a tower that is built: make that an AnimatableBody. Who came while another state ran isn't noticed: "
			 "listen there, too, or ask with Touching. To count who is there, take Get Overlapping: who comes back to "
			 "a room enters once more, and never left for it.");
	setting<&K::node_path>(
			"The area or body that does the watching. Leave empty for Self, the node this Machine works on.");
	setting<&K::when>(choices<K::When>({{"ENTERED", "Entered"}, {"EXITED", "Exited"}}),
			"Whether to send it as something arrives or as it leaves.");
	setting<&K::what>(
			choices<K::What>({{"BODIES", "Bodies"}, {"AREAS", "Areas"}}), "What to watch for, bodies or areas.");
	setting<&K::only_group>("Only react to what is in this group, so that a door can ignore everything but the player. "
							"Empty reacts to anything." SC_JOIN_GROUP);
	setting<&K::event_name>("The event sent when it happens.");
	setting<&K::store_node_in>("The variable what touched it goes into. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_collision_event", "m", "_index", "which", "node"), &K::_warn_collision_event);
}

String SCEventOnCollisionAction::_summary() const {
	const bool only_stores = event_name.is_empty() && !store_node_in.is_empty();
	return vformat("%s %s %s: %s", group_or(only_group, "anything"), when == ENTERED ? "touches" : "stops touching",
			name_in_line(node_path, "it"), only_stores ? vformat("keep it in %s", store_node_in) : String(event_name));
}

void SCEventOnCollisionAction::_warn_collision_event(SCMachineBase *m, int index, int which, Node *node) {
	const String event = group_or(event_name, "the event");
	if (which == NO_NODE) {
		say_warning(vformat("Event On Collision on %s: Node points at nothing, so %s is never sent. Pick an Area2D, an "
							"Area3D or a RigidBody under Node.",
				name_of(m), event));
	} else if (which == FEELS_NO_CHARACTER && node) {
		say_warning(vformat("Event On Collision on %s: %s doesn't feel a character that runs into it, so %s is never "
							"sent for that. Put an area below it that is a little larger, and pick that under Node.",
				name_of(m), name_of(node), event));
	} else if (node) {
		say_warning(vformat("Event On Collision on %s: %s never says when something %s it, so %s is never sent. An "
							"Area2D or Area3D notices anything, a RigidBody notices bodies, and a CharacterBody and a "
							"StaticBody notice nothing by themselves.",
				name_of(m), name_of(node), when == ENTERED ? "touches" : "stops touching", event));
	}
}
