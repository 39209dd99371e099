// Keeps the physics of both worlds still while no time passes.
//
// At a time scale of 0 the engine goes on stepping them, by no time at all, and divides by it: bodies that fall, touch
// something or hang on a joint are nowhere from then on. A pause switches the physics off by itself, but its end may
// switch them on in the middle of a frame. So a node below the root window looks before each step, and as a pause ends.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

class SCStandstill : public Node {
	GDCLASS(SCStandstill, Node)

public:
	SCStandstill();
	/// To be called when the time scale becomes 0.
	static void begin(SceneTree *p_tree);

	void _physics_process(double p_delta) override { look(); }

protected:
	static void _bind_methods() {}
	void _notification(int p_what);

private:
	bool holds_physics = false;

	void look();
};
