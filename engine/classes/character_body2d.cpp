// A character. The twins share core/physics/twins/character_body.inl.
#include <godot_cpp/classes/character_body2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/touch_access.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Supplies the 2D names and up direction for the shared code, which is included last because it
// relies on them.
ENGINE_CLASS(CharacterBody2D)

namespace godot {

using Self = CharacterBody2D;
using Way = Vector2;
using Touch = KinematicCollision2D;
// In 2D, y grows downwards, so up is negative.
static const Way UP = Vector2(0, -1);

CharacterBody2D::CharacterBody2D() : state(new engine::SlideState) {
	solid->body->set_mode(engine::Body::Mode::KINEMATIC);
}
// The slide state belongs to this object alone.
CharacterBody2D::~CharacterBody2D() { delete state; }

} // namespace godot

#include "core/physics/twins/character_body.inl"
