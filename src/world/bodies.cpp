// Which way nodes face and how bodies fall; see the header.
#include "world/bodies.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/setting_reader.h"
#include "common/twins.h"
#include "common/unloading.h"
#include "common/values.h"
#include "common/warnings.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <array>
#include <cmath>
#include <set>

using namespace godot;

// ---- Facing ----

bool faces_left(const Node *p_node) {
	constexpr int LOOKED_AT = 4;
	for (int i = 0; i < LOOKED_AT && p_node && !Object::cast_to<Window>(p_node); i++, p_node = p_node->get_parent()) {
		if (p_node->has_meta(SC_NAME("tallowmere_faces_left"))) {
			return p_node->get_meta(SC_NAME("tallowmere_faces_left")).booleanize();
		}
	}
	return false;
}

void set_faces_left(Node *p_node, bool p_left) {
	p_node->set_meta(SC_NAME("tallowmere_faces_left"), p_left);
	for (int i = 0; i < p_node->get_child_count(); i++) {
		Node *child = p_node->get_child(i);
		const bool drawn_left = child->get_meta(SC_NAME("tallowmere_art_faces_left"), false).booleanize();
		if (Sprite2D *sprite = Object::cast_to<Sprite2D>(child)) {
			sprite->set_flip_h(p_left != drawn_left);
		} else if (AnimatedSprite2D *animated = Object::cast_to<AnimatedSprite2D>(child)) {
			animated->set_flip_h(p_left != drawn_left);
		} else if (Polygon2D *shape = Object::cast_to<Polygon2D>(child)) {
			const Vector2 scale = shape->get_scale();
			shape->set_scale(Vector2(p_left ? -std::abs(scale.x) : std::abs(scale.x), scale.y));
		}
	}
}

namespace {

constexpr double HALF_TURN = FULL_TURN / 2;

Transform2D parent_canvas_transform(const Node *p_node) {
	const CanvasItem *parent = Object::cast_to<CanvasItem>(p_node->get_parent());
	return parent ? parent->get_global_transform() : Transform2D();
}

/// From the x axis as it is drawn to where the node looks.
double turned_round(const Node2D *p_node, SCFront p_front) {
	return p_front == SCFront::AHEAD && p_node->get_transform().determinant() < 0 ? HALF_TURN : 0;
}

double half_turn_at_most(double p_angle) { return Math::wrapf(p_angle, -HALF_TURN, HALF_TURN); }

} // namespace

double facing_angle_2d(const Node2D *p_node, SCFront p_front) {
	const Vector2 x_axis = parent_canvas_transform(p_node).basis_xform(p_node->get_transform()[0]);
	return half_turn_at_most(x_axis.angle() - turned_round(p_node, p_front));
}

double marked_facing_angle_2d(const Node2D *p_node) {
	return p_node ? facing_angle_2d(p_node) + (faces_left(p_node) ? HALF_TURN : 0) : 0;
}

double rotation_to_face_2d(const Node2D *p_node, double p_angle, SCFront p_front) {
	const double now = p_node->get_rotation();
	const Transform2D parent = parent_canvas_transform(p_node);
	if (parent.determinant() == 0) {
		return now;
	}
	const Vector2 x_axis = parent.affine_inverse().basis_xform(Vector2(1, 0).rotated((float)p_angle));
	const double flipped = p_node->get_scale().x < 0 ? HALF_TURN : 0;
	return now + half_turn_at_most(x_axis.angle() + turned_round(p_node, p_front) - flipped - now);
}

void turn_toward(Node *p_node, const Variant &p_direction, double p_share, SCFront p_front) {
	if (Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		const Vector2 direction = to_vector2(p_direction);
		if (flat->has_meta(SC_NAME("tallowmere_side_on"))) {
			if (std::abs(direction.x) > 0.001f) {
				set_faces_left(flat, direction.x < 0);
			}
		} else if (direction.length() > 0) {
			const double angle = Math::lerp_angle(facing_angle_2d(flat, p_front), (double)direction.angle(), p_share);
			flat->set_rotation(rotation_to_face_2d(flat, angle, p_front));
		}
	} else if (Node3D *deep = Object::cast_to<Node3D>(p_node)) {
		const Vector3 direction = to_vector3(p_direction);
		if (Vector2(direction.x, direction.z).length() > 0) {
			Vector3 rotation = deep->get_global_rotation();
			const double yaw = std::atan2(-direction.x, -direction.z);
			rotation.y = Math::lerp_angle((double)rotation.y, yaw, p_share);
			deep->set_global_rotation(rotation);
		}
	}
}

static void turn_for_script(Node *p_node, const Variant &p_direction, double p_share) {
	turn_toward(p_node, p_direction, p_share);
}

SC_NATIVES(facing) {
	register_native_helper("faces_left", &helper_of<&faces_left>);
	register_native_helper("facing_angle_2d", &helper_of<&marked_facing_angle_2d>);
	register_native_helper("turn_toward", &helper_of<&turn_for_script>);
}

// ---- Falling ----

namespace {

struct ProjectGravity {
	double flat = 980.0;
	double deep = 9.8;
	bool is_known = false;
	/// Forgets what was read when the project's settings change.
	Callable forget;
};

/// Made on first use: before that the engine may not be there to make a Callable.
ProjectGravity &project_gravity() {
	static ProjectGravity *const gravity = new ProjectGravity();
	return *gravity;
}

class ForgetGravity : public SCCallable {
	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		project_gravity().is_known = false;
	}

public:
	explicit ForgetGravity(const Object *p_settings) : SCCallable(p_settings, "forget_gravity") {}
};

} // namespace

double default_gravity(bool p_is_2d) {
	ProjectGravity &gravity = project_gravity();
	if (!gravity.is_known) {
		ProjectSettings *settings = ProjectSettings::get_singleton();
		gravity.flat = settings->get_setting("physics/2d/default_gravity", 980.0);
		gravity.deep = settings->get_setting("physics/3d/default_gravity", 9.8);
		gravity.is_known = true;
		if (!gravity.forget.is_valid()) {
			gravity.forget = Callable(memnew(ForgetGravity(settings)));
			settings->connect(SC_NAME("settings_changed"), gravity.forget);
		}
	}
	return p_is_2d ? gravity.flat : gravity.deep;
}

SC_AT_UNLOADING(project_gravity) {
	ProjectGravity &gravity = project_gravity();
	if (gravity.forget.is_valid()) {
		ProjectSettings::get_singleton()->disconnect(SC_NAME("settings_changed"), gravity.forget);
	}
	gravity = ProjectGravity();
}

bool is_on_floor_of(Object *p_body) {
	bool on_floor = false;
	const auto ask = [&](const auto *body) { on_floor = body->is_on_floor(); };
	if (with_twin<CharacterBody2D, CharacterBody3D>(p_body, ask)) {
		return on_floor;
	}
	return p_body && p_body->call(SC_NAME("is_on_floor")).booleanize();
}

double gravity_or_default(const Object *p_body, double p_gravity) {
	if (!Math::is_zero_approx(p_gravity)) {
		return p_gravity;
	}
	return default_gravity(Object::cast_to<CharacterBody2D>(p_body) || Object::cast_to<RigidBody2D>(p_body));
}

double scaled_gravity(const Object *p_body, double p_gravity) {
	const double gravity = gravity_or_default(p_body, p_gravity);
	if (!p_body || !p_body->has_meta(SC_NAME("tallowmere_gravity_scale"))) {
		return gravity;
	}
	return gravity * (double)p_body->get_meta(SC_NAME("tallowmere_gravity_scale"));
}

bool falls_allowed(Node *p_machine, Object *p_action, const Node *p_body) {
	if (!read_setting_cached(p_action, SC_NAME("falls")).booleanize()) {
		return false;
	}
	const CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_body);
	if (!body || body->get_motion_mode() != CharacterBody2D::MOTION_MODE_FLOATING) {
		return true;
	}
	// Asked in every frame, so the text is worked out only once for each.
	constexpr size_t MOST_KNOWN = 4096;
	static auto *const told = new std::set<std::array<uint64_t, 3>>;
	if (told->size() > MOST_KNOWN) {
		told->clear();
	}
	if (!told->insert({p_machine->get_instance_id(), p_action->get_instance_id(), body->get_instance_id()}).second) {
		return false;
	}
	const String title = p_action->get_class().trim_prefix("SC").trim_suffix("Action").capitalize();
	warn_once_for(p_machine, vformat("falls_floating:%s:%s", title, body->get_instance_id()),
			vformat("%s on %s has Falls ticked, but %s has its Motion Mode set to Floating, which is for games seen "
					"from above, so it does not fall. Untick Falls on the action, or for a side-on game, set the "
					"body's Motion Mode to Grounded.",
					title, p_machine->get_name(), body->get_name()));
	return false;
}
