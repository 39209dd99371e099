// The collision shapes, the bodies and the walls that lie in a node, and what rests on them.
#pragma once

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/variant/typed_array.hpp>

using namespace godot;

/// The shapes that make the node solid: itself, if it is one, else all below it but for those of bodies and areas inside.
TypedArray<Node> shapes_of(Node *p_node);
/// The node itself, if it is a body or an area, else the outermost ones below it.
TypedArray<Node> bodies_of(Node *p_node);
/// The node itself, if it is a shape, and all below it, also those of other bodies inside.
TypedArray<Node> all_shapes_in(Node *p_node);

/// Walls of tiles, CSG shapes and grid maps are solid without any body or shape that lies below them. The property that
/// makes one solid; empty for any other node.
const StringName &what_makes_solid(const Object *p_node);
/// The node itself, if it is such a wall, and all below it.
TypedArray<Node> all_walls_in(Node *p_node);

/// Whether the tile has a shape of its own on any of its set's physics layers, of which there are so many.
bool is_solid(const TileData *p_tile, int p_physics_layers);

/// The bodies that touch these shapes, those to which the shapes belong among them.
Array what_rests_on(const Array &p_shapes);
/// A body that has come to rest sleeps, and goes on hanging in the air when what it lies on goes. So wake what touches
/// these shapes before they go or are switched off.
void wake_what_rests_on(const Array &p_shapes);
/// The same for a node that goes as a whole, with all in it.
void let_fall_what_rests_in(Node *p_node);

/// Whether the node is or holds a body from which the engine doesn't wake what sleeps there when it is moved. Cheap enough to
/// ask for at every step.
bool has_ground_in_it(Node *p_node);
/// For a node that has just been moved or turned: the bodies that touched its ground in the last physics step, its own among
/// them.
Array riders_of(Node *p_node);

/// Calls p_each with every shape of a body or an area that is switched on, and where that is when the object is at that place.
template <typename Object, typename Transform, typename F>
void for_each_shape_at(const Transform &p_place, Object *p_object, F &&p_each) {
	for (const int32_t owner : p_object->get_shape_owners()) {
		if (p_object->is_shape_owner_disabled((uint32_t)owner)) {
			continue;
		}
		const auto there = p_place * p_object->shape_owner_get_transform((uint32_t)owner);
		for (int i = 0; i < p_object->shape_owner_get_shape_count((uint32_t)owner); i++) {
			if (const auto shape = p_object->shape_owner_get_shape((uint32_t)owner, i); shape.is_valid()) {
				p_each(shape, there);
			}
		}
	}
}
/// The same, and where it is in the world.
template <typename Object, typename F>
void for_each_shape(Object *p_object, F &&p_each) {
	for_each_shape_at(p_object->get_global_transform(), p_object, p_each);
}
/// Where a body or an area is: the upright box around its shapes, those that are switched on. Its origin can be anywhere. False
/// without any shapes; the box then stays as it was.
bool box_of_shapes(CollisionObject2D *p_object, Rect2 &r_box);
bool box_of_shapes(CollisionObject3D *p_object, AABB &r_box);
/// The box as the object itself sees it, in its own size, however it has turned.
bool own_box_of_shapes(CollisionObject2D *p_object, Rect2 &r_box);
bool own_box_of_shapes(CollisionObject3D *p_object, AABB &r_box);
