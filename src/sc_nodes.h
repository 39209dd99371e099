// Where nodes are, which way they face, how they fall, and what a setting holds now: the questions that nearly every
// kind asks. Each takes a missing node or object as it comes.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

// ---- Places ----

/// A Vector3 for a 3D node, a Vector2 for a 2D node or a control; nothing else has a place and gives Vector3().
godot::Variant node_position(const godot::Node *p_node);
bool is_2d_node(const godot::Node *p_node);
bool has_place(const godot::Object *p_object);
/// Vectors by their parts, nodes by their place, anything else as zero.
godot::Vector2 to_vector2(const godot::Variant &p_value);
godot::Vector3 to_vector3(const godot::Variant &p_value);
void set_node_position(godot::Node *p_node, const godot::Variant &p_place);
/// Measured in the plane as soon as one of the two is 2D. A missing node stands at the origin.
double node_distance(const godot::Node *p_a, const godot::Node *p_b);

// ---- Objects ----

/// The live object that a value holds, or null.
godot::Object *live_object(const godot::Variant &p_value);
bool is_null_or_freed(const godot::Variant &p_value);
/// The node at a path from the machine, as the machine looks it up.
godot::Node *machine_node_at(godot::Object *p_machine, const godot::NodePath &p_path);
godot::Node *machine_target(godot::Object *p_machine);

/// Adds the child at the end of the frame, for a parent that is still busy with its children. When the parent is gone by
/// then, the child goes too.
void add_child_later(godot::Node *p_parent, godot::Node *p_child);
/// Adds the child at once, or at the end of the frame when the parent is busy.
void add_child_when_free(godot::Node *p_parent, godot::Node *p_child);

/// Lives while nodes that come back, or are switched on again, wake a machine below them. They are busy with their
/// children then, which the engine tells only of nodes that are new to the tree.
struct SCBusyParents {
	static inline int awaking = 0;
	SCBusyParents() { awaking++; }
	~SCBusyParents() { awaking--; }
	SCBusyParents(const SCBusyParents &) = delete;
	void operator=(const SCBusyParents &) = delete;
};

// ---- Facing ----

/// The node's own mark, or that of the nearest of its three parents.
bool faces_left(const godot::Node *p_node);
/// Marks the node and turns the pictures right under it.
void set_faces_left(godot::Node *p_node, bool p_left);

// ---- Falling ----

/// The project's gravity.
double default_gravity(bool p_is_2d);
/// Stops listening for changes of it; the module calls this before it goes.
void release_project_gravity();
bool is_on_floor_of(godot::Object *p_body);
/// No gravity given means the project's.
double gravity_or_default(const godot::Object *p_body, double p_gravity);
/// The same, as much as this body feels of it.
double scaled_gravity(const godot::Object *p_body, double p_gravity);
/// Whether the action's Falls lets the body fall; a floating 2D body doesn't, and the designer is told.
bool falls_allowed(godot::Node *p_machine, godot::Object *p_action, const godot::Node *p_body);

// ---- Settings ----

using SCReader = godot::Variant (*)(const godot::Object *p_object);
/// Says how to read a setting of a class, and of those that derive from it, without asking the engine.
void add_reader(const godot::StringName &p_class, const godot::StringName &p_setting, SCReader p_reader);
/// The current value of an action's or condition's setting. Fast: its reader is found once for each class and name.
godot::Variant read_setting_cached(const godot::Object *p_object, const godot::StringName &p_setting);
