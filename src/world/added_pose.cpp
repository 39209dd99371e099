// What is added to how a node stands; see the header.
//
// How much that is stands in the node's metadata, so that a copy knows it, too. Each change of it changes the node by the
// difference, wherever the node has got to since.
#include "world/added_pose.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "world/angles.h"
#include "world/given.h"
#include "world/parent_space.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/control.hpp>

#include <cmath>

namespace {

enum What { PLACE, TURN, SIZE };

/// How the node was left after the last change, and how it would have been without anything added.
struct Left {
	Vector3 as, own;
	uint64_t parent = 0;
};

template <What W>
SCByObject<Left> &left_nodes() {
	static auto *const all = new SCByObject<Left>;
	return *all;
}

template <What W>
const StringName &property() {
	return W == PLACE ? SC_NAME("position") : W == TURN ? SC_NAME("rotation") : SC_NAME("scale");
}
template <What W>
const StringName &name() {
	return W == PLACE ? added_place() : W == TURN ? added_turn() : added_size();
}

// ---- Places in parents ----

Vector3 way_in_world(const Node *parent, const Vector3 &way) {
	if (const Node3D *deep = Object::cast_to<Node3D>(parent)) {
		return deep->get_global_basis().xform(way);
	}
	const CanvasItem *flat = Object::cast_to<CanvasItem>(parent);
	return flat ? to_vector3(flat->get_global_transform().basis_xform(to_vector2(way))) : way;
}

// ---- Reading ----

template <What W>
Vector3 pose_of(const Node *node) {
	if (W == TURN && is_2d_node(node)) {
		return Vector3(node->get(property<W>()), 0, 0);
	}
	return to_vector3(node->get(property<W>()));
}

/// When a container lays a control out, it gives it any place, but always the same turn and size.
template <What W>
bool is_laid_out_anew(const Node *node, const Vector3 &left_as) {
	const Control *control = Object::cast_to<Control>(node);
	if (!control || !Object::cast_to<Container>(control->get_parent())) {
		return false;
	}
	const Vector3 now = pose_of<W>(node);
	return now != left_as && (W == PLACE || now == (W == TURN ? Vector3() : Vector3(1, 1, 0)));
}

template <What W>
Variant read(const Object *object) {
	if (!object->has_meta(name<W>())) {
		return Vector3();
	}
	const Node *node = static_cast<const Node *>(object);
	const Vector3 added = object->get_meta(name<W>());
	const Left *left = left_nodes<W>().find(node->get_instance_id());
	if (left && is_laid_out_anew<W>(node, left->as)) {
		return Vector3();
	}
	// Whoever gives a node another parent leaves it where it is in the world.
	if (W == PLACE && left && node->is_inside_tree() && id_of(node->get_parent()) != left->parent) {
		return way_in_parent(node, way_in_world(node_of(left->parent), added));
	}
	return added;
}

// ---- Writing ----

/// A 3D node that is moved can call its angles otherwise than it was told.
Vector3 told_as_left(const Node3D *node, const Vector3 &left_as) {
	return stands_in(node, left_as) ? left_as : told_like(left_as, node->get_rotation(), node->get_rotation_order());
}

/// Several kicks can take more than a 3D node's whole size. Beyond nothing it would be mirrored, and a mirrored node tells other
/// sizes as soon as it is moved. Without any size, it forgets how it is turned.
void keep_some(Vector3 &size, const Vector3 &own) {
	constexpr float SMALLEST = 0.000001f;
	for (int side = 0; side < 3; side++) {
		if (own[side] * size[side] <= 0 && own[side] != 0) {
			size[side] = std::copysign(SMALLEST, own[side]);
		}
	}
}

template <What W>
void write(Object *object, const Variant &added) {
	Node *node = static_cast<Node *>(object);
	const Node3D *deep = Object::cast_to<Node3D>(node);
	const SCAsGiven given(node);
	const uint64_t id = node->get_instance_id();
	const Left *left = left_nodes<W>().find(id);
	const Vector3 now = W == TURN && deep && left ? told_as_left(deep, left->as) : pose_of<W>(node);
	const Vector3 own = left && left->as == now ? left->own : now - (Vector3)read<W>(node);
	Vector3 pose = own + (Vector3)added;
	if (W == SIZE && deep) {
		keep_some(pose, own);
	}
	if (pose == own) {
		node->remove_meta(name<W>());
		left_nodes<W>().forget(id);
	} else {
		node->set_meta(name<W>(), pose - own);
		left_nodes<W>().of(id) = {pose, own, id_of(node->get_parent())};
	}
	const bool is_angle = W == TURN && !deep;
	node->set(property<W>(), is_angle ? Variant(pose.x) : deep ? Variant(pose) : Variant(to_vector2(pose)));
}

const SCOwnProperty place("tallowmere_added_place", SCOwnProperty::ADDED_ON_TOP, &read<PLACE>, &write<PLACE>);
const SCOwnProperty turn("tallowmere_added_turn", SCOwnProperty::ADDED_ON_TOP, &read<TURN>, &write<TURN>);
const SCOwnProperty size("tallowmere_added_size", SCOwnProperty::ADDED_ON_TOP, &read<SIZE>, &write<SIZE>);

// ---- Turned as a whole ----

struct Turned {
	/// How it was turned without what is added, and with it.
	Basis own, as;
};
SCByObject<Turned> &turned_nodes() {
	static auto *const all = new SCByObject<Turned>;
	return *all;
}

Variant read_basis(const Object *object) { return object->get_meta(added_basis(), Basis()); }

void write_basis(Object *object, const Variant &value) {
	Node3D *node = static_cast<Node3D *>(object);
	const uint64_t id = node->get_instance_id();
	const Basis added = value, now = node->get_basis();
	const Turned *left = turned_nodes().find(id);
	const Basis own = left && left->as == now ? left->own : Basis(read_basis(node)).inverse() * now;
	if (added == Basis()) {
		node->remove_meta(added_basis());
	} else {
		node->set_meta(added_basis(), added);
	}
	node->set_basis(added * own);
	if (node_of(id)) {
		turned_nodes().of(id) = {own, node->get_basis()};
	}
}

const SCOwnProperty basis("tallowmere_added_basis", SCOwnProperty::ADDED, &read_basis, &write_basis);

} // namespace

const StringName &added_place() { return SC_NAME("tallowmere_added_place"); }
const StringName &added_turn() { return SC_NAME("tallowmere_added_turn"); }
const StringName &added_size() { return SC_NAME("tallowmere_added_size"); }
const StringName &added_basis() { return SC_NAME("tallowmere_added_basis"); }

SCMake plus(const Vector3 &amount) {
	return [amount](const Variant &now) { return (Vector3)now + amount; };
}

Vector3 way_in_parent(const Node *node, const Vector3 &way) {
	if (way == Vector3()) {
		return way;
	}
	if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
		const Transform3D space = space_of_parent(deep);
		return is_flat(space) ? Vector3() : space.basis.inverse().xform(way);
	}
	const Transform2D space = space_of_parent(Object::cast_to<CanvasItem>(node));
	return is_flat(space) ? Vector3() : to_vector3(space.affine_inverse().basis_xform(to_vector2(way)));
}

void notice_new_place(Node3D *node) {
	Left *left = left_nodes<PLACE>().find(node->get_instance_id());
	if (!left) {
		return;
	}
	const Vector3 now = node->get_position();
	for (int axis = 0; axis < 3; axis++) {
		if (!Math::is_equal_approx(left->as[axis], now[axis])) {
			left->own[axis] = now[axis];
		}
	}
	left->as = now;
	if (now == left->own) {
		node->remove_meta(added_place());
		left_nodes<PLACE>().forget(node->get_instance_id());
	} else {
		node->set_meta(added_place(), now - left->own);
	}
}
