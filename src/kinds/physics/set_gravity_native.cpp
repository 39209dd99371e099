// What Set Gravity does while a machine runs.
#include "common/twins.h"
#include "kinds/physics/set_gravity.h"
#include "kinds/physics/swim.h"
#include "kinds/shapes.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

#include <cmath>

namespace {

using enum SCSetGravityAction::Change;

bool swims(const Node *character) { return character->has_meta(SCSwimAction::was_gravity()); }

/// How much of the gravity a character feels; it has it all without this. A swimmer feels none until he leaves the water.
StringName share_key(const Node *character) {
	return swims(character) ? SCSwimAction::was_gravity() : SC_NAME("tallowmere_gravity_scale");
}

// ---- Rigid bodies ----

/// One that sleeps wouldn't notice.
template <typename Body>
void set_scale_of(Body *body, double scale) {
	body->set_gravity_scale((float)scale);
	body->set_sleeping(false);
}

double changed_scale(Object *action, double now) {
	switch ((int)SC_SETTING(action, change)) {
		case GRAVITY_SCALE: return std::copysign((double)SC_SETTING(action, strength), now < 0 ? -1.0 : 1.0);
		case UPSIDE_DOWN: return -std::abs(now);
		case RIGHT_WAY_UP: return std::abs(now);
		case FLIP: return -now;
		default: return now;
	}
}

// ---- Characters ----

bool is_upside_down(const CharacterBody2D *body) { return body->get_up_direction().y > 0; }
bool is_upside_down(const CharacterBody3D *body) { return body->get_up_direction().y < 0; }

void set_picture_height(CharacterBody2D *body, float scale) { body->set_scale(Vector2(body->get_scale().x, scale)); }

template <typename Body>
void turn_over(Body *body, bool turns_picture) {
	body->set_up_direction(-body->get_up_direction());
	auto velocity = body->get_velocity();
	velocity.y = 0;
	body->set_velocity(velocity);
	if constexpr (std::is_same_v<Body, CharacterBody2D>) {
		if (turns_picture) {
			set_picture_height(body, -body->get_scale().y);
		}
	}
}

template <typename Body>
void change_character(Object *action, Body *body) {
	const int change = SC_SETTING(action, change);
	if (change == GRAVITY_SCALE) {
		body->set_meta(share_key(body), std::abs((double)SC_SETTING(action, strength)));
	} else if (change == FLIP || (change == UPSIDE_DOWN && !is_upside_down(body)) ||
			(change == RIGHT_WAY_UP && is_upside_down(body))) {
		turn_over(body, SC_SETTING(action, turn_picture).booleanize());
	}
}

// ---- Both ----

void apply(Object *action, Node *body) {
	const bool is_body = with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) {
		set_scale_of(rigid, changed_scale(action, rigid->get_gravity_scale()));
	}) || with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		change_character(action, character);
	});
	if (!is_body) {
		action->call(SC_NAME("_warn_set_gravity"), Variant(), 0, (int)SCSetGravityAction::NO_BODY, body);
	}
}

/// The body's id and what put_back needs; just the id for what has no gravity.
Array gravity_of(Node *body) {
	Array was = Array::make((int64_t)body->get_instance_id());
	with_twin<RigidBody2D, RigidBody3D>(body, [&](const auto *rigid) { was.push_back(rigid->get_gravity_scale()); });
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](const auto *character) {
		was.push_back(character->get_meta(share_key(character), 1.0));
		was.push_back(character->get_up_direction());
		was.push_back(character->get_scale().y);
	});
	return was;
}

template <typename Body>
void put_back(Body *character, const Array &was) {
	const double share = was[1];
	if (Math::is_equal_approx(share, 1.0) && !swims(character)) {
		character->remove_meta(share_key(character));
	} else {
		character->set_meta(share_key(character), share);
	}
	if (Variant(character->get_up_direction()) == was[2]) {
		return;
	}
	character->set_up_direction(was[2]);
	if constexpr (std::is_same_v<Body, CharacterBody2D>) {
		set_picture_height(character, was[3]);
	}
}

struct SetGravity final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Node *body = node_for_path(machine, SC_SETTING(action, node_path))) {
			if (SC_SETTING(action, reset_on_exit).booleanize()) {
				machine->slot(index)[SC_NAME("was")] = gravity_of(body);
			}
			apply(action, body);
		} else {
			action->call(SC_NAME("_warn_set_gravity"), machine, index, (int)SCSetGravityAction::NO_NODE, Variant());
		}
		machine->finish(index);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		const Array was = memory.get(SC_NAME("was"), Array());
		if (was.is_empty()) {
			return;
		}
		memory.erase(SC_NAME("was"));
		Object *body = ObjectDB::get_instance((uint64_t)(int64_t)was[0]);
		with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) { set_scale_of(rigid, was[1]); });
		with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) { put_back(character, was); });
	}
};

Variant apply_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, Variant());
	Object *action = live_object(arguments[0]);
	Node *body = live_node(arguments[1]);
	ERR_FAIL_NULL_V(action, Variant());
	ERR_FAIL_NULL_V(body, Variant());
	apply(action, body);
	return Variant();
}

} // namespace

SC_NATIVES(set_gravity) {
	register_native_action<SetGravity>("set_gravity");
	register_native_helper("set_gravity_apply", &apply_helper);
}
