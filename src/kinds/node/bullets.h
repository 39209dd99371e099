// The bullets in the air: one node moves them all, in the physics frames.
//
// A bullet is a plain scene with an area on top. A fast one would jump over what is thin, so its shape is swept along its
// way, as long as that is free; then it meets what it touches there, and flies on or ends. A bullet rests with its own node,
// in a pause as well as in a room that is switched off.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/packed_scene.hpp>

#include <memory>
#include <vector>

using namespace godot;

class SCFlight;

class SCBullets : public Node {
	GDCLASS(SCBullets, Node)

public:
	SCBullets();
	~SCBullets() override;

	/// Makes a bullet and lets it fly. The place is a Vector2 or Vector3 in the world; the angle is 0 along X and grows
	/// towards Y, in 3D towards Z. A bullet of the other world is given back as it is, outside of the tree. Null when the
	/// scene has no 2D or 3D node on top.
	static Node *fire(const Ref<PackedScene> &p_scene, Node *p_parent, const Variant &p_place, double p_angle,
			const Dictionary &p_settings);
	/// Takes a bullet back, also one that is still on its way into the tree.
	static void remove(Node *p_bullet);

	void _physics_process(double p_delta) override;

protected:
	static void _bind_methods() {}

private:
	std::vector<std::unique_ptr<SCFlight>> flights;
};
