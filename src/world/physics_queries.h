// What kinds ask the physics world: what a shape touches, what a rigid body touches, where the floor ends.
//
// Whoever asks the space itself writes the question once, over SCFlat or SCDeep:
//
//     template <typename D>
//     Array around(typename D::Node *node, double radius) {
//         typename D::Space *space = space_around(node);
//         const auto query = shape_query<D>(ball<D>(radius), node->get_global_position());
//         return space ? colliders_in(all_touched(space, query)) : Array();
//     }
#pragma once

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/variant/typed_array.hpp>

using namespace godot;

namespace godot {
class RigidBody2D;
class RigidBody3D;
} // namespace godot

class SCMachineBase;

// ---- Questions to the space ----

struct SCFlat {
	using Node = Node2D;
	using Vector = Vector2;
	using Transform = Transform2D;
	using Body = PhysicsBody2D;
	using Server = PhysicsServer2D;
	using Space = PhysicsDirectSpaceState2D;
	using RayQuery = PhysicsRayQueryParameters2D;
	using ShapeQuery = PhysicsShapeQueryParameters2D;
	using Ball = CircleShape2D;
	using Box = RectangleShape2D;
};
struct SCDeep {
	using Node = Node3D;
	using Vector = Vector3;
	using Transform = Transform3D;
	using Body = PhysicsBody3D;
	using Server = PhysicsServer3D;
	using Space = PhysicsDirectSpaceState3D;
	using RayQuery = PhysicsRayQueryParameters3D;
	using ShapeQuery = PhysicsShapeQueryParameters3D;
	using Ball = SphereShape3D;
	using Box = BoxShape3D;
};

/// The space of the world in which a node stands; null for one outside of the tree.
PhysicsDirectSpaceState2D *space_around(const Node2D *node);
PhysicsDirectSpaceState3D *space_around(const Node3D *node);

template <typename D>
Ref<typename D::Ball> ball(double radius) {
	Ref<typename D::Ball> shape;
	shape.instantiate();
	shape->set_radius((float)radius);
	return shape;
}
/// What a shape touches at this place. It asks about bodies on all layers, unless it is told otherwise.
template <typename D>
Ref<typename D::ShapeQuery> shape_query(const Ref<Resource> &shape, const typename D::Transform &place) {
	Ref<typename D::ShapeQuery> query;
	query.instantiate();
	query->set_shape(shape);
	query->set_transform(place);
	return query;
}

/// All that the shape touches. The engine stops at the number that it is told, which the cells of a floor use up alone.
template <typename Space, typename Query>
TypedArray<Dictionary> all_touched(Space *space, const Query &query) {
	constexpr int FEW = 64, MOST = 2048;
	const TypedArray<Dictionary> found = space->intersect_shape(query, FEW);
	return found.size() < FEW ? found : TypedArray<Dictionary>(space->intersect_shape(query, MOST));
}

/// For a question that a body or an area asks: what it must leave out. Empty for any other node.
TypedArray<RID> itself(Node *node);
/// The same for a question from the end of a gun or a sword: whoever bears the node is left out, with
/// his hurt box.
TypedArray<RID> itself_and_bearers(Node *node);
/// The nodes in what a shape touched, each once.
Array colliders_in(const TypedArray<Dictionary> &results);
/// The node that a value holds, if it is in the group. Without a group any node counts; null for what doesn't.
Node *node_that_counts(const Variant &thing, const StringName &group);
/// Whether what the physics feels has been put far from there, as a hero who begins anew at the start. It is felt in its old
/// place for one or two steps more. Only who asks about it in each step is told.
bool has_been_put_elsewhere(Node *node);
/// One that had come to rest falls, rolls and pushes again.
void wake(RigidBody2D *body);
void wake(RigidBody3D *body);
/// Rigid bodies among them that had come to rest fall, roll and push again.
void wake_sleepers(const Array &colliders);
/// The same for what may set off gently: on a slope that has become ice, or by a motor. It may not sleep for half a
/// second. Else it would again at once, unless it was fast after a single step.
void let_set_off(const SCMachineBase *machine, const Array &colliders);
/// The same for all that there are, as the frame ends: what they rested on has gone by then. They are looked for once,
/// however much goes in one frame.
void wake_all_sleepers(const SceneTree *tree);

/// A node that is switched off is in none, and the engine answers questions about its body with an error.
bool is_in_a_space(const PhysicsBody2D *body);
bool is_in_a_space(const PhysicsBody3D *body);

// ---- What an area holds ----

/// An area's own list is a physics step old: who has only just appeared, or was moved or switched on, isn't in it. So only who
/// asks in each physics frame may go by it. Whoever asks this here is noted as somebody who does: a machine, or the one thing
/// that is asked about.
bool knows_what_it_holds(const Object *area, const Object *asking);
bool is_area(const Node *node);
/// Whether an area's own list has somebody.
bool is_listed(Node *area, Node *who);
/// What is in an area at this moment, in the order of its own list. Nothing for one that has no part in the world.
Array held_now(Node *area, bool with_areas);
/// False for who was in the area and has just been put elsewhere: its own list has him for a step more.
bool still_holds(Node *area, Node *listed);

// ---- What a rigid body touches ----

/// Has the engine record a rigid body's contacts, more of them than a floor takes up. True when it begins to only now. One that
/// sleeps records none until it is woken.
bool record_contacts(Object *body);
/// False for the two physics frames after somebody switched the recording on: until then it is empty, whatever the body
/// touches.
bool knows_contacts(const Object *body);
/// What a rigid body touches. While its contacts aren't known yet, the space tells.
Array touched_bodies(Object *body);

/// A body or an area that still looks at the first layer alone learns to see the members of the group.
void let_notice(Node *node, const StringName &group);

// ---- The ground ----

/// Whether the floor on which a character body stands drops away one step ahead, on the side of that place. No for a body
/// in the air or outside of the tree, and for any other node.
/// A body that goes further than that before it is asked again says so.
bool floor_ends_toward(Object *body, const Variant &place, double step = 0);
/// Down so many times his own height, and a step, jumps who runs for his life or after somebody.
inline constexpr float DEEPEST_LEDGE = 2;
/// The same for who jumps down a ledge of that many heights, though he can't get back.
bool is_cliff_toward(Object *body, const Variant &place, double step = 0, float heights = DEEPEST_LEDGE);
