// What Set Gravity does while a machine runs.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/set_gravity.h"
#include "world/collision_shapes.h"
#include "world/facing.h"
#include "world/passing.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

#include <cmath>

namespace {

// ---- Rigid bodies ----

SCMake change_of_scale(Object *action) {
	const int change = SC_SETTING(action, change);
	const double strength = SC_SETTING(action, strength);
	return [=](const Variant &scale) -> Variant {
		const double now = scale;
		switch (change) {
			case SCSetGravityAction::GRAVITY_SCALE: return std::copysign(strength, now < 0 ? -1.0 : 1.0);
			case SCSetGravityAction::UPSIDE_DOWN: return -std::abs(now);
			case SCSetGravityAction::RIGHT_WAY_UP: return std::abs(now);
			case SCSetGravityAction::FLIP: return -now;
			default: return now;
		}
	};
}

// ---- Characters ----
//
// How one stands is 1 or -1 for the way that its up direction points, and the same for its picture.

/// A character on a wall has its ways up, too.
bool is_upside_down(const CharacterBody2D *body) {
	const Vector2 up = body->get_up_direction();
	return up.y > 0 || (up.y == 0 && up.x < 0);
}
bool is_upside_down(const CharacterBody3D *body) {
	const Vector3 up = body->get_up_direction();
	return up.y < 0 || (up.y == 0 && up.x + up.z < 0);
}

Variant read_stand(const Object *character) {
	bool down = false;
	with_twin<CharacterBody2D, CharacterBody3D>(
			const_cast<Object *>(character), [&](const auto *body) { down = is_upside_down(body); });
	return Vector2(down ? -1 : 1, character->has_meta(turned_picture()) ? -1 : 1);
}

/// Turns the picture over as it is: it may have been mirrored and turned since. The body stays in its place, wherever its
/// origin is.
void turn_over(CharacterBody2D *body) {
	const SCHeldOff kicks = hold_off_added(body);
	Rect2 before, after;
	const bool has_shapes = box_of_shapes(body, before);
	body->set_scale(body->get_scale() * Vector2(1, -1));
	if (has_shapes && box_of_shapes(body, after)) {
		body->set_global_position(body->get_global_position() + before.get_center() - after.get_center());
	}
}

void write_stand(Object *character, const Variant &stand) {
	const Vector2 now = read_stand(character), wanted = stand;
	if (now.y != wanted.y) {
		wanted.y < 0 ? character->set_meta(turned_picture(), true) : character->remove_meta(turned_picture());
		turn_over(static_cast<CharacterBody2D *>(character));
	}
	if (now.x != wanted.x) {
		with_twin<CharacterBody2D, CharacterBody3D>(
				character, [](auto *body) { body->set_up_direction(-body->get_up_direction()); });
	}
}

const SCOwnProperty stand("tallowmere_stand", SCOwnProperty::ANYBODYS, &read_stand, &write_stand);

SCMake change_of_stand(Object *action, bool has_picture) {
	const int change = SC_SETTING(action, change);
	const float picture = has_picture && SC_SETTING(action, turn_picture).booleanize() ? -1.0f : 1.0f;
	return [=](const Variant &now) -> Variant {
		const Vector2 stand = now;
		const bool turns = change == SCSetGravityAction::FLIP ||
				(change == SCSetGravityAction::UPSIDE_DOWN && stand.x > 0) ||
				(change == SCSetGravityAction::RIGHT_WAY_UP && stand.x < 0);
		return turns ? stand * Vector2(-1, picture) : stand;
	};
}

/// Whoever turns over falls from where it is.
template <typename Body>
void stop_rising(Body *body) {
	auto velocity = body->get_velocity();
	velocity.y = 0;
	body->set_velocity(velocity);
}

// ---- Both ----

/// For good, or until the state of the action at the index is left.
void apply(Object *action, Node *body, SCMachineBase *machine = nullptr, int index = 0) {
	const bool resets = machine && SC_SETTING(action, reset_on_exit).booleanize();
	const auto change = [&](const StringName &property, const SCMake &make) {
		if (resets) {
			lasts_with_state(machine, index, put_on(body, property, make, COVERS));
		} else {
			change_for_good(body, property, make);
		}
	};
	if (Object::cast_to<RigidBody2D>(body) || Object::cast_to<RigidBody3D>(body)) {
		change(SC_NAME("gravity_scale"), change_of_scale(action));
		return;
	}
	const bool is_character = with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const bool is_scaled = (int)SC_SETTING(action, change) == SCSetGravityAction::GRAVITY_SCALE;
		const SCMake turn = change_of_stand(action, is_2d_node(body));
		const Variant stands = read_stand(body);
		if (turn(stands) != stands) {
			stop_rising(character);
		}
		if (is_scaled || resets) {
			const double strength = std::abs((double)SC_SETTING(action, strength));
			change(SC_NAME("metadata/tallowmere_gravity_scale"), is_scaled ? becomes(strength) : stays());
		}
		if (!is_scaled || resets) {
			change(SC_NAME("tallowmere_stand"), turn);
		}
	});
	if (!is_character) {
		action->call(SC_NAME("_warn_set_gravity"), Variant(), 0, (int)SCSetGravityAction::NO_BODY, body);
	}
}

struct SetGravity final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Node *body = node_for_path(machine, SC_SETTING(action, node_path))) {
			apply(action, body, machine, index);
		} else {
			action->call(SC_NAME("_warn_set_gravity"), machine, index, (int)SCSetGravityAction::NO_NODE, Variant());
		}
		machine->finish(index);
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
