// What Crouch does while a machine runs.
//
// The shape may be shared, so the character gets a shorter copy of it for the time being.
#include "common/callable.h"
#include "common/ids.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/crouch.h"
#include "world/characters.h"
#include "world/input.h"
#include "world/passing.h"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>

#include <cmath>
#include <optional>
#include <type_traits>
#include <utility>

namespace {

struct Posture {
	bool crouched = false;
	/// How much lower it is, in its own space, and whether it could stand up when it was last looked at.
	double lost = 0;
	std::optional<bool> had_room = {};
	/// Who crouches, by the id, and what makes the shape shorter and lower meanwhile.
	uint64_t body = 0, shorter = 0, lower = 0;
	/// What was shortened, and the shape with which it stands.
	uint64_t shape_node = 0, standing = 0;

	static void each(auto &&field) {
		field(SC_NAME("crouched"), &Posture::crouched);
		field(SC_NAME("lost"), &Posture::lost);
		field(SC_NAME("had_room"), &Posture::had_room);
		field(SC_NAME("body"), &Posture::body);
		field(SC_NAME("shorter"), &Posture::shorter);
		field(SC_NAME("lower"), &Posture::lower);
		field(SC_NAME("shape_node"), &Posture::shape_node);
		field(SC_NAME("standing"), &Posture::standing);
	}
};

// ---- The shape ----

Node *first_shape_below(const Node *body) {
	for (int i = 0; body && i < body->get_child_count(); i++) {
		Node *child = body->get_child(i);
		if (Object::cast_to<CollisionShape2D>(child) || Object::cast_to<CollisionShape3D>(child)) {
			return child;
		}
	}
	return nullptr;
}

/// The property that is the height of a shape; empty for one without a height.
NodePath height_of(const Object *shape) {
	if (Object::cast_to<CapsuleShape2D>(shape) || Object::cast_to<CapsuleShape3D>(shape) ||
			Object::cast_to<CylinderShape3D>(shape)) {
		return NodePath("height");
	}
	const bool is_box = Object::cast_to<RectangleShape2D>(shape) || Object::cast_to<BoxShape3D>(shape);
	return is_box ? NodePath("size:y") : NodePath();
}

/// Where the feet are along the body's y axis: 1 or -1.
float side_of_feet(const Node *body, const Node *shape) {
	if (const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(body)) {
		return flat->get_global_transform()[1].dot(flat->get_up_direction()) > 0 ? -1.0f : 1.0f;
	}
	if (const CharacterBody3D *deep = Object::cast_to<CharacterBody3D>(body)) {
		return deep->get_global_basis().get_column(1).dot(deep->get_up_direction()) < 0 ? 1.0f : -1.0f;
	}
	return is_2d_node(shape) ? 1.0f : -1.0f;
}

Variant lowered(const Variant &place, float by) {
	if (place.get_type() == Variant::VECTOR2) {
		return (Vector2)place + Vector2(0, by);
	}
	return (Vector3)place + Vector3(0, by, 0);
}

void shorten(SCMachineBase *machine, int index, const Node *body, Node *shape_node, const Ref<Resource> &shape,
		double standing, double wanted) {
	const Ref<Resource> shorter = shape->duplicate();
	shorter->set_indexed(height_of(shorter.ptr()), wanted);
	const double lost = (standing - wanted) * std::abs(to_vector3(shape_node->get(SC_NAME("scale"))).y);
	const float down = side_of_feet(body, shape_node) * (float)lost * 0.5f;
	Posture &posture = machine->memory<Posture>(index);
	posture.shape_node = id_of(shape_node);
	posture.standing = shape->get_instance_id();
	posture.lost = lost;
	posture.shorter = lasts_with_state(machine, index, put_on(shape_node, SC_NAME("shape"), becomes(shorter), COVERS));
	const SCMake lower = [down](const Variant &place) { return lowered(place, down); };
	posture.lower = lasts_with_state(machine, index, put_on(shape_node, SC_NAME("position"), lower, COVERS));
}

void stand_up(Posture &posture) {
	posture.crouched = false;
	take_off(posture.shorter);
	take_off(posture.lower);
}

/// Whether the body could grow to its full height. The crouched shape, moved up by what it lost, covers just that space.
/// It starts a little above the floor: a lift that rises is ahead of who stands on it, and would be in the way.
bool has_room_above(const Posture &posture, Node *body) {
	if (posture.lost == 0) {
		return true;
	}
	bool room = true;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		SCVectorOf<std::remove_pointer_t<decltype(character)>> lost;
		lost.y = (float)posture.lost;
		const float in_world = (character->to_global(lost) - character->get_global_position()).length();
		const auto way = character->get_up_direction() * in_world;
		room = is_way_free(character, character->get_global_position() + way * 0.25f, way * 0.75f);
	});
	return room;
}

struct Crouch final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = node_for_path(machine, SC_SETTING(action, body_path));
		// Also one who can't get any shorter: he has to get out of the state all the same.
		machine->memory<Posture>(index) = {.crouched = true, .body = id_of(body)};
		machine->finish(index);

		const NodePath path = SC_SETTING(action, shape_path);
		Node *shape_node = path.is_empty() ? first_shape_below(body) : machine_node_at(machine, path);
		const double wanted = std::max(0.01,
				number_or_variable(
						machine, SC_SETTING(action, crouched_height), SC_SETTING(action, crouched_height_variable)));
		const auto warn = [&](int which, Node *node, double standing = 0, double asked = 0) {
			action->call(SC_NAME("_warn_crouch"), machine, index, which, node, standing, asked);
		};
		if (!shape_node) {
			return warn(SCCrouchAction::NO_SHAPE, body);
		}
		const Ref<Resource> shape = shape_node->get(SC_NAME("shape"));
		const NodePath height = height_of(shape.ptr());
		const double standing = height.is_empty() ? 0.0 : (double)shape->get_indexed(height);
		if (standing <= 0) {
			return warn(SCCrouchAction::NO_HEIGHT, shape_node);
		}
		if (wanted >= standing) {
			return warn(SCCrouchAction::NOT_SHORTER, shape_node, standing, wanted);
		}
		shorten(machine, index, body, shape_node, shape, standing, wanted);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Posture &posture = machine->memory<Posture>(index);
		Node *body = node_of(posture.body);
		if (!posture.crouched || !body || !body->is_inside_tree()) {
			return;
		}
		const StringName held = SC_SETTING(action, stays_while_held),
						 stood_up_event = SC_SETTING(action, stood_up_event);
		const bool room = has_room_above(posture, body);
		if (std::exchange(posture.had_room, room) != room) {
			const StringName event =
					room ? SC_SETTING(action, room_above_event) : SC_SETTING(action, no_room_above_event);
			if (!goes_on_after(machine, event, body)) {
				return;
			}
		}
		if (room && !held.is_empty() && !input_is_held(held)) {
			stand_up(posture);
			machine->send_event(stood_up_event);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Posture &posture = machine->memory<Posture>(index);
		if (!posture.crouched) {
			return;
		}
		// When the whole scene goes, there is nothing left to bump into.
		Node *body = node_of(posture.body);
		if (body && body->is_inside_tree() && !has_room_above(posture, body)) {
			warn_if_it_stands(machine, action, index, body, posture);
		}
	}

private:
	/// The next state may crouch, too, and is entered only after this one is left. And who loads a game is put where he stood.
	static void warn_if_it_stands(SCMachineBase *machine, Object *action, int index, Node *body, const Posture &left) {
		const auto warn = [action = Ref<Resource>(Object::cast_to<Resource>(action)), index,
								  place = to_vector3(node_position(body)), left](SCMachineBase *machine) {
			Node *body = node_of(left.body);
			const Node *shortened = node_of(left.shape_node);
			const Object *shape = shortened ? live_object(shortened->get(SC_NAME("shape"))) : nullptr;
			if (body && body->is_inside_tree() && shape && shape->get_instance_id() == left.standing &&
					to_vector3(node_position(body)).distance_to(place) < left.lost) {
				action->call(SC_NAME("_warn_crouch"), machine, index, (int)SCCrouchAction::STOOD_UP_WITHOUT_ROOM, body,
						0.0, 0.0);
			}
		};
		when_called(machine, "Crouch: warn", warn).call_deferred();
	}
};

} // namespace

SC_NATIVES(crouch) { register_native_action<Crouch>("crouch"); }
