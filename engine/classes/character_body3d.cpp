// A character. The twins share core/physics/twins/character_body.inl.
#include <godot_cpp/classes/character_body3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/touch_access.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Supplies the 3D names and up direction, then includes the shared code that is written in terms
// of them.
ENGINE_CLASS(CharacterBody3D)

namespace godot {

using Self = CharacterBody3D;
using Way = Vector3;
using Touch = KinematicCollision3D;
// In 3D, y grows upwards, the reverse of 2D.
static const Way UP = Vector3(0, 1, 0);

// The base class has already set up solid when this body runs.
CharacterBody3D::CharacterBody3D() : state(new engine::SlideState) {
	solid->body->set_mode(engine::Body::Mode::KINEMATIC);
}
CharacterBody3D::~CharacterBody3D() { delete state; }

} // namespace godot

#include "core/physics/twins/character_body.inl"
