// Changes that take a node from how it is to how it is to be. There are three roads: at once without a duration, in steps
// with an Update Interval, and else by a tween, which costs the machine nothing.
//
//     void enter(SCMachineBase *machine, Object *action, int index) override {
//         ...
//         set_out(machine, action, index, node, {.from = now, .goal = goal});  // without kicks, see kicks.h
//     }
//     void put(Node *node, const Variant &value, const Dictionary &memory) const override { ... }
#pragma once

#include "kinds/action_shapes.h"
#include "world/put_at_once.h"

#include <godot_cpp/classes/tween.hpp>

#include <algorithm>

struct SCGradualChange {
	Variant from;
	Variant goal;
	/// Whether it sets off and comes to rest slowly.
	bool smooth = false;
	/// Whether a tween changes physics bodies in the physics frames.
	bool bodies_in_physics = false;
};

/// The settings node_path and duration say what changes and how long that takes.
struct SCGradualAction : SCNativeAction {
	/// Goes on with a change that is made in steps.
	void update(SCMachineBase *machine, Object *action, int index, double delta) override;

	/// Makes the node what the change has come to at this share of it, from 0 to exactly 1.
	void put_share(Node *node, double share, const Dictionary &memory) const;
	/// Makes the node this. The kicks that are on it stay on it.
	void put_without_kicks(Node *node, const Variant &value, const Dictionary &memory) const;

protected:
	virtual void put(Node *node, const Variant &value, const Dictionary &memory) const = 0;
	/// The node was made so at once.
	virtual void arrive(Node *node) const { show_turned_at_once(node); }
	/// Makes the change, or begins it, and finishes the action at its end.
	void set_out(SCMachineBase *machine, Object *action, int index, Node *node, const SCGradualChange &change) const;
	/// In seconds; 0 for a change that is made at once.
	static double duration_of(Object *action) { return std::max(finite_or_zero(SC_SETTING(action, duration)), 0.0); }
	/// Whether the change is seen to be made in steps.
	static bool goes_in_steps(Object *action);
};

// ---- What these and other changes of a node need ----

/// The node that the action works on. Null for one outside of the tree, which has no place.
Node *placed_node(SCMachineBase *machine, Object *action);

/// The value with as many numbers as the node's own places and sizes have.
inline Variant vector_for(const Node *node, const Variant &value) {
	return is_2d_node(node) ? Variant(to_vector2(value)) : Variant(to_vector3(value));
}

/// What a 3D node keeps of its size in place of nothing: without any, it forgets how it is turned as soon as it is moved.
constexpr float SMALLEST_SCALE = 0.000001f;

/// Has the tween work in the physics frames when it changes a physics body or an area.
void keep_step_with_physics(const Ref<Tween> &tween, const Node *node);

/// Has a Control grow and turn about its middle, unless somebody has moved its pivot or it is grown or turned already.
void pivot_to_middle(Node *node);
