// The condition about what touches a node; see the header.
#include "kinds/conditions/touching.h"

#include "common/twins.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

void SCTouchingCondition::_bind_methods() {
	using K = SCTouchingCondition;
	about<K>("True while something is touching, such as a player standing in a trigger, a crate resting on a plate, or "
			 "a character with its feet on the ground or its shoulder against a wall. Where Event On Collision fires "
			 "the moment something arrives, this asks whether it is touching right now, so a state can be left the "
			 "moment the contact ends. Works in 2D and in 3D.");
	setting<&K::node_path>("The area or body to ask about. Leave empty for Self, the node this Machine works on.");
	setting<&K::set_test, &K::get_test>("test",
			choices<K::Test>({{"TOUCHING", "Touching"}, {"ON_FLOOR", "On Floor"}, {"ON_WALL", "On Wall"},
					{"ON_CEILING", "On Ceiling"}, {"AT_A_LEDGE", "At A Ledge"}}),
			"What to ask.");
	setting<&K::only_group>("Only count what is in this group, so a door ignores everything but the player. Empty "
							"counts anything. Used by Touching." SC_JOIN_GROUP);
	setting<&K::include_areas>(
			"Also count other areas, not only physics bodies, so one trigger notices another. Used by Touching, and "
			"only when the node asked about is itself an Area, because a body cannot be asked what areas it is in.");
	setting<&K::store_touching_in>(
			"Store what is being touched in this variable, so the state can act on it. On Floor, On Wall and On "
			"Ceiling store what the character last slid against. Empty stores nothing, and nothing touching stores "
			"nothing.");
	ClassDB::bind_method(D_METHOD("_warn_touching", "m", "which", "node"), &K::_warn_touching);
}

void SCTouchingCondition::set_test(int value) {
	test = value;
	can_rest = test == TOUCHING;
}

String SCTouchingCondition::_summary() const {
	switch (test) {
		case ON_FLOOR: return "On the floor";
		case ON_WALL: return "Against a wall";
		case ON_CEILING: return "Hit the ceiling";
		case AT_A_LEDGE: return "At a ledge";
		default: return vformat("Touching %s", only_group.is_empty() ? String("something") : String(only_group));
	}
}

Array SCTouchingCondition::_rest_signals(SCMachineBase *m, int slot) {
	Array signals;
	// Another node may be meant at the next question.
	if (test != TOUCHING || from_variables.has(SC_NAME("node_path"))) {
		return signals;
	}
	with_twin<Area2D, Area3D>(node_of(m, node_path), [&](const auto *area) {
		// One that sees the first layer alone must be asked, or it never learns to see a group on another.
		const bool sees = only_group.is_empty() || area->get_collision_mask() != 1;
		const bool tells = sees && area->is_monitoring() && knows_what_it_holds(area, m);
		if (!tells || area->has_overlapping_bodies() || (include_areas && area->has_overlapping_areas())) {
			return;
		}
		signals.push_back(Array::make(area, SC_NAME("body_entered"), 1));
		if (include_areas) {
			signals.push_back(Array::make(area, SC_NAME("area_entered"), 1));
		}
	});
	return signals;
}

void SCTouchingCondition::_warn_touching(SCMachineBase *m, int which, Node *node) {
	static const char *const warnings[] = {
			"Touching on %s: Node points at nothing, so the answer is always no. Pick an area or a body under Node.",
			"Touching on %s: %s is not a CharacterBody2D or CharacterBody3D, so On Floor, On Wall and On Ceiling are "
			"always no. Pick the character body under Node, or ask Touching instead.",
			"Touching on %s: %s is not an area, a RigidBody or a CharacterBody, so it can never say what touches it "
			"and the answer is always no. Pick one of those under Node.",
			"Touching on %s: %s is not a CharacterBody2D or CharacterBody3D, so At A Ledge is always no. Pick the "
			"character body under Node."};
	if (which == NO_NODE) {
		say_warning(vformat(warnings[which], name_of(m)));
	} else if (which > NO_NODE && which <= WALKS_NOWHERE) {
		say_warning(vformat(warnings[which], name_of(m), name_of(node)));
	}
}
