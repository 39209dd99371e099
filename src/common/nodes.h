// Where nodes are, whether an object still lives, and how a node gets a child: the questions that nearly every kind asks.
// Each takes a missing node or object as it comes.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// ---- Places ----

/// Where something is. Games get it as the vector of its world.
struct SCPlace {
	/// In 2D, z is 0.
	Vector3 at;
	bool is_2d = false;

	operator Vector2() const { return Vector2(at.x, at.y); }
	operator Vector3() const { return at; }
	operator Variant() const { return is_2d ? Variant(Vector2(at.x, at.y)) : Variant(at); }
};

/// 3D for a 3D node, 2D for a 2D node or a control; nothing else has a place and gives the origin in 3D, nor has a 3D node
/// outside of the tree.
SCPlace node_position(const Node *p_node);
bool is_2d_node(const Node *p_node);
bool is_character(const Node *p_node);
bool has_place(const Object *p_object);
/// Vectors by their parts, nodes by their place, anything else as zero.
Vector2 to_vector2(const Variant &p_value);
Vector3 to_vector3(const Variant &p_value);
inline Vector2 to_vector2(const SCPlace &p_place) { return p_place; }
inline Vector3 to_vector3(const SCPlace &p_place) { return p_place; }
void set_node_position(Node *p_node, const Variant &p_place);
/// Measured in the plane as soon as one of the two is 2D. A missing node stands at the origin.
double node_distance(const Node *p_a, const Node *p_b);

// ---- Pausing ----

/// That of the node or the nearest one above it that doesn't inherit; INHERIT when all do.
Node::ProcessMode effective_process_mode(const Node *p_node);
/// Whether the node goes on while the game is paused.
bool runs_through_pause(const Node *p_node);

// ---- Objects ----

/// The live object that a value holds, or null.
Object *live_object(const Variant &p_value);
/// The same, if it is a node.
Node *live_node(const Variant &p_value);
bool is_null_or_freed(const Variant &p_value);
/// An object that was there once.
bool is_freed(const Variant &p_value);
/// A node without a parent, and the current scene itself.
bool is_top_of_scene(const Node *p_node);
/// Whether it is that other node or lies anywhere below it.
bool is_at_or_under(Node *p_node, const Node *p_above);
/// Removed at the end of this frame, by itself or with something above it. Whoever looks around in a node names that as
/// p_below: a machine on its way out still finds its own parts.
bool is_going(const Node *p_node, const Node *p_below = nullptr);
/// The one node that nobody may free while the game runs.
bool is_root_window(const Node *p_node);
/// Whether the node is busy with its children: it would refuse to take one or to let one go.
bool is_busy_with_children(const Node *p_node);
/// Adds the child at the end of the frame, for a parent that is still busy with its children. When the parent is gone by
/// then, the child goes too. One that has found a parent meanwhile is left alone.
void add_child_later(Node *p_parent, Node *p_child, bool p_readable_name = false);
/// Adds the child at once, or at the end of the frame when the parent is busy or going. Without a parent the child goes.
///
/// Whoever hears of it can free anything: go by ids afterwards. Gives the child, or null when it is gone already.
Node *add_child_when_free(Node *p_parent, Node *p_child, bool p_readable_name = false);
/// Takes the node out of the tree at once, so that its place and its name are free, and frees it at the end of the frame.
/// Whoever hears of it can free anything: go by ids afterwards.
void take_out(Node *p_node);

/// Lives while a machine hears of nodes that leave the tree. They are busy with their children then, which the engine tells
/// only of nodes that are new to the tree.
struct SCBusyParents {
	static inline int leaving = 0;
	const bool are_busy;
	explicit SCBusyParents(bool p_are_busy) : are_busy(p_are_busy) { leaving += are_busy; }
	~SCBusyParents() { leaving -= are_busy; }
	SCBusyParents(const SCBusyParents &) = delete;
	void operator=(const SCBusyParents &) = delete;
};
