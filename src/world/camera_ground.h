// Right and back as a camera shows them, laid on level ground: what "up the screen" means to somebody who walks there.
#pragma once

#include <godot_cpp/variant/basis.hpp>

using namespace godot;

struct SCCameraGround {
	Vector3 right;
	Vector3 back;

	explicit SCCameraGround(const Basis &p_camera) :
			right(laid_flat(p_camera.get_column(0))), back(laid_flat(p_camera.get_column(2))) {
		if (back == Vector3()) {
			// It looks straight down.
			back = -laid_flat(p_camera.get_column(1));
		}
	}

private:
	/// Zero for an axis that stands upright.
	static Vector3 laid_flat(const Vector3 &p_axis) {
		const Vector3 flat(p_axis.x, 0, p_axis.z);
		return flat.length() > 0.001f ? flat.normalized() : Vector3();
	}
};
