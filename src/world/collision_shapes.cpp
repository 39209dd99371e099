// Finds collision shapes and wakes what rests on them; see the header.
#include "world/collision_shapes.h"

#include "common/helper_of.h"
#include "common/known_node.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_native_actions.h"
#include "world/parent_space.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

namespace {

/// A shape and where it stands in the world.
template <typename Shape, typename Transform>
struct Placed {
	Ref<Shape> shape;
	Transform transform;
};

Rect2 box_around(const PackedVector2Array &points) {
	Rect2 box(points[0], Vector2());
	for (const Vector2 &point : points) {
		box.expand_to(point);
	}
	return box;
}

/// For a polygon the box around it.
Placed<Shape2D, Transform2D> placed_shape(const Node2D *node) {
	if (const CollisionShape2D *holder = Object::cast_to<CollisionShape2D>(node)) {
		return {holder->get_shape(), holder->get_global_transform()};
	}
	const CollisionPolygon2D *polygon = Object::cast_to<CollisionPolygon2D>(node);
	if (!polygon || polygon->get_polygon().is_empty()) {
		return {};
	}
	const Rect2 box = box_around(polygon->get_polygon());
	Ref<RectangleShape2D> shape;
	shape.instantiate();
	shape->set_size(box.size);
	return {shape, polygon->get_global_transform() * Transform2D(0, box.get_center())};
}

Placed<Shape3D, Transform3D> placed_shape(const Node3D *node) {
	if (const CollisionShape3D *holder = Object::cast_to<CollisionShape3D>(node)) {
		return {holder->get_shape(), holder->get_global_transform()};
	}
	const CollisionPolygon3D *polygon = Object::cast_to<CollisionPolygon3D>(node);
	if (!polygon || polygon->get_polygon().is_empty()) {
		return {};
	}
	const Rect2 box = box_around(polygon->get_polygon());
	const Vector2 center = box.get_center();
	Ref<BoxShape3D> shape;
	shape.instantiate();
	shape->set_size(Vector3(box.size.x, box.size.y, polygon->get_depth()));
	return {shape, polygon->get_global_transform() * Transform3D(Basis(), Vector3(center.x, center.y, 0))};
}

/// From where the shape's node stands to where the physics still has the shape, in a frame in which somebody moves its body.
template <typename D>
typename D::Transform way_back(const typename D::Node *shape) {
	const typename D::Body *body = Object::cast_to<typename D::Body>(shape->get_parent());
	const typename D::Transform here = body ? body->get_global_transform() : typename D::Transform();
	if (!body || is_flat(here)) {
		return here;
	}
	const typename D::Transform there =
			D::Server::get_singleton()->body_get_state(body->get_rid(), D::Server::BODY_STATE_TRANSFORM);
	return there * here.affine_inverse();
}

template <typename D>
Array all_around(const typename D::Node *node, float margin) {
	const auto placed = placed_shape(node);
	typename D::Space *space = space_around(node);
	if (placed.shape.is_null() || !space) {
		return Array();
	}
	const auto query = shape_query<D>(placed.shape, way_back<D>(node) * placed.transform);
	query->set_margin(margin);
	return colliders_in(all_touched(space, query));
}

} // namespace

static bool is_shape(const Object *p_node) {
	return Object::cast_to<CollisionShape2D>(p_node) || Object::cast_to<CollisionShape3D>(p_node) ||
			Object::cast_to<CollisionPolygon2D>(p_node) || Object::cast_to<CollisionPolygon3D>(p_node);
}
static bool is_body(const Object *p_node) {
	return Object::cast_to<CollisionObject2D>(p_node) || Object::cast_to<CollisionObject3D>(p_node);
}

static void add_shapes_below(const Node *p_node, TypedArray<Node> &r_shapes) {
	for (int i = 0; i < p_node->get_child_count(); i++) {
		Node *child = p_node->get_child(i);
		if (is_shape(child)) {
			r_shapes.push_back(child);
		}
		if (!is_body(child)) {
			add_shapes_below(child, r_shapes);
		}
	}
}

TypedArray<Node> shapes_of(Node *p_node) {
	TypedArray<Node> shapes;
	ERR_FAIL_NULL_V(p_node, shapes);
	if (is_shape(p_node)) {
		shapes.push_back(p_node);
	} else {
		add_shapes_below(p_node, shapes);
	}
	return shapes;
}

static void add_bodies(Node *p_node, TypedArray<Node> &r_bodies) {
	if (is_body(p_node)) {
		r_bodies.push_back(p_node);
		return;
	}
	for (int i = 0; i < p_node->get_child_count(); i++) {
		add_bodies(p_node->get_child(i), r_bodies);
	}
}

TypedArray<Node> bodies_of(Node *p_node) {
	TypedArray<Node> bodies;
	ERR_FAIL_NULL_V(p_node, bodies);
	add_bodies(p_node, bodies);
	return bodies;
}

static Array all_in(Node *p_node) {
	Array nodes = p_node->find_children("*", "", true, false);
	nodes.push_front(p_node);
	return nodes;
}

static TypedArray<Node> shapes_among(const Array &p_nodes) {
	TypedArray<Node> shapes;
	for (int64_t i = 0; i < p_nodes.size(); i++) {
		if (is_shape(p_nodes[i])) {
			shapes.push_back(p_nodes[i]);
		}
	}
	return shapes;
}

TypedArray<Node> all_shapes_in(Node *p_node) {
	ERR_FAIL_NULL_V(p_node, TypedArray<Node>());
	return shapes_among(all_in(p_node));
}

// ---- Walls ----

const StringName &what_makes_solid(const Object *p_node) {
	static auto *const nothing = new StringName;
	return Object::cast_to<TileMapLayer>(p_node)  ? SC_NAME("collision_enabled")
			: Object::cast_to<CSGShape3D>(p_node) ? SC_NAME("use_collision")
			: Object::cast_to<GridMap>(p_node)	  ? SC_NAME("collision_layer")
												  : *nothing;
}

static TypedArray<Node> walls_among(const Array &p_nodes) {
	TypedArray<Node> walls;
	for (int64_t i = 0; i < p_nodes.size(); i++) {
		if (!what_makes_solid(p_nodes[i]).is_empty()) {
			walls.push_back(p_nodes[i]);
		}
	}
	return walls;
}

TypedArray<Node> all_walls_in(Node *p_node) { return walls_among(all_in(p_node)); }

bool is_solid(const TileData *p_tile, int p_physics_layers) {
	for (int i = 0; i < p_physics_layers; i++) {
		if (p_tile->get_collision_polygons_count(i) > 0) {
			return true;
		}
	}
	return false;
}

// ---- What rests on them ----

Array what_rests_on(const Array &p_shapes) {
	constexpr float NEAR_2D = 1.0f, NEAR_3D = 0.05f;
	Array resting;
	for (int64_t i = 0; i < p_shapes.size(); i++) {
		const Node *node = live_node(p_shapes[i]);
		if (!node || !node->is_inside_tree() || node->get(SC_NAME("disabled")).booleanize()) {
			continue;
		}
		if (const Node2D *flat = Object::cast_to<Node2D>(node)) {
			resting.append_array(all_around<SCFlat>(flat, NEAR_2D));
		} else if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
			resting.append_array(all_around<SCDeep>(deep, NEAR_3D));
		}
	}
	return resting;
}

void wake_what_rests_on(const Array &p_shapes) { wake_sleepers(what_rests_on(p_shapes)); }

// ---- What is moved with something on it ----

/// A crate is the ground of another one that lies on it.
static bool is_ground(const Object *p_body) {
	return Object::cast_to<PhysicsBody2D>(p_body) || Object::cast_to<PhysicsBody3D>(p_body);
}

static Node *first_ground_in(Node *p_node) {
	if (is_body(p_node)) {
		return is_ground(p_node) ? p_node : nullptr;
	}
	Node *ground = nullptr;
	const int count = p_node->get_child_count();
	for (int i = 0; i < count && !ground; i++) {
		ground = first_ground_in(p_node->get_child(i));
	}
	return ground;
}
bool has_ground_in_it(Node *p_node) { return found_once<&first_ground_in>(p_node); }

Array riders_of(Node *p_node) {
	const TypedArray<Node> bodies = bodies_of(p_node);
	Array riders;
	for (int64_t i = 0; i < bodies.size(); i++) {
		if (is_ground(bodies[i])) {
			riders.append_array(what_rests_on(shapes_of(live_node(bodies[i]))));
		}
	}
	return riders;
}

void let_fall_what_rests_in(Node *p_node) {
	const Array nodes = all_in(p_node);
	wake_what_rests_on(shapes_among(nodes));
	if (p_node->is_inside_tree() && !walls_among(nodes).is_empty()) {
		wake_all_sleepers(p_node->get_tree());
	}
}

// ---- Where bodies are ----

namespace {

bool get_box(const Ref<Shape2D> &shape, Rect2 &r_box) {
	r_box = shape->get_rect();
	return true;
}
bool get_box(const Ref<Shape3D> &shape, AABB &r_box) {
	const Ref<ArrayMesh> mesh = shape->get_debug_mesh();
	if (mesh.is_valid()) {
		r_box = mesh->get_aabb();
	}
	return mesh.is_valid();
}

template <typename Object, typename Transform, typename Box>
bool box_around(Object *object, const Transform &at, Box &r_box) {
	bool found = false;
	for_each_shape_at(at, object, [&](const auto &shape, const auto &place) {
		if (Box box; get_box(shape, box)) {
			r_box = found ? r_box.merge(place.xform(box)) : place.xform(box);
			found = true;
		}
	});
	return found;
}

} // namespace

bool box_of_shapes(CollisionObject2D *p_object, Rect2 &r_box) {
	return box_around(p_object, p_object->get_global_transform(), r_box);
}
bool box_of_shapes(CollisionObject3D *p_object, AABB &r_box) {
	return box_around(p_object, p_object->get_global_transform(), r_box);
}
bool own_box_of_shapes(CollisionObject2D *p_object, Rect2 &r_box) { return box_around(p_object, Transform2D(), r_box); }
bool own_box_of_shapes(CollisionObject3D *p_object, AABB &r_box) { return box_around(p_object, Transform3D(), r_box); }

/// For scripts: the box, or nil for what has no shapes.
static Variant room_of(Node *p_node) {
	Variant room;
	const auto measure = [&](auto *object, auto box) { room = box_of_shapes(object, box) ? Variant(box) : Variant(); };
	if (CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(p_node)) {
		measure(flat, Rect2());
	} else if (CollisionObject3D *deep = Object::cast_to<CollisionObject3D>(p_node)) {
		measure(deep, AABB());
	}
	return room;
}

SC_NATIVES(room) { register_native_helper("room_of", &helper_of<&room_of>); }
