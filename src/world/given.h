// Bodies that tell late where they are.
//
// An AnimatableBody has Sync To Physics on by default: it goes where it is put with the next physics step, and tells
// its old place until then. Whoever adds to what it tells would lose what was added meanwhile. A rigid body's node
// stands where the body was before the last physics step, and whoever only turns it would hand that place back: a
// falling crate would hang in the air. So whoever places a node makes one of these first:
//
//     const SCAsGiven now(node);
//     node->set_rotation(node->get_rotation() + turn);
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

/// Whether the ground below a body has just been turned so far in one step that the engine takes it for a fast spin, and would
/// hurl the body away.
bool has_ground_turned_at_once(const Node *p_body);

/// While it lives, a platform is where it was put last, and goes where it is put now. A rigid body is where the physics has
/// it, and goes where it is put. Any other node is left alone. There may be none.
///
/// What sleeps on a floor, a lift or a door that is moved or turned meanwhile, wakes.
class SCAsGiven {
	/// Whether any of this is about the node. Most nodes are moved without more ado.
	bool matters = false;

	uint64_t id = 0;
	/// 0 for a node that tells its place at once.
	uint64_t platform = 0;
	Variant before;
	/// Where it stands until the physics takes it along.
	Variant shown;
	/// Where it was put last isn't where it stands yet.
	bool is_ahead = false;

	/// 0 for a node that isn't a rigid body.
	uint64_t rigid = 0;

	/// 0 for a node on which nothing can sleep.
	uint64_t ground = 0;
	Variant stood;

	static bool matters_for(const Node *p_node);
	void begin(Node *p_node);
	/// With who stands on it, who would hang in the air, and fall once the game goes on.
	void go_in_pause(Node *p_platform);
	void end();

public:
	explicit SCAsGiven(const Node *p_node) : matters(p_node && matters_for(p_node)) {
		if (matters) {
			begin(const_cast<Node *>(p_node));
		}
	}
	/// For a platform that comes back to where it was: it hasn't gone there, so it takes nobody along, nor hurls away what lies
	/// where its scene had it at first.
	void stand_at_once();
	~SCAsGiven() {
		if (matters) {
			end();
		}
	}
	SCAsGiven(const SCAsGiven &) = delete;
	SCAsGiven &operator=(const SCAsGiven &) = delete;
};

/// What a property of the node holds, for who only reads it: a platform that was put somewhere is there.
Variant property_as_given(Node *p_node, const NodePath &p_property);

/// To be called for each physics frame in a pause: no step comes in which platforms would hear where they were put.
void keep_given_in_pause();
/// A ship that wraps around the screen is read and put back in each frame, and its node is a step behind the physics: it would be
/// held on the spot. So a frame begins with all who were placed in the last one where the physics has them.
void let_placed_bodies_catch_up();

/// Has the physics take a character or a platform along at once, and not a step later: until then it would set off what comes
/// where it stood before, or sweep over all that lies in between. Other nodes are left alone.
void put_in_physics(Node *p_node);

/// For a lift that a clip or somebody's script moves: who walks on it would sink into it and tremble.
void draw_carrier_as_smoothly(const Node *p_rider, Object *p_ground);
