// What Camera Follow does while a machine runs.
#include "common/ids.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/camera_follow.h"
#include "kinds/camera/view_ray.h"
#include "world/camera_lead.h"
#include "world/cameras.h"
#include "world/drawn.h"
#include "world/passing.h"

#include <algorithm>

namespace {

const Vector3 UP(0, 1, 0);

/// With a length of 1; zero for what points nowhere.
Vector3 direction_of(const Vector3 &way) { return way.is_finite() ? way.normalized() : Vector3(); }

/// The offset in the level frame of the node, which looks along its own -Z.
Vector3 turned_with(const Node3D *followed, const Vector3 &offset) {
	constexpr float NO_HEADING = 0.001f;
	const Vector3 back = followed->get_global_basis().get_column(2);
	const Vector3 level(back.x, 0, back.z);
	if (level.length() <= NO_HEADING) {
		return offset;
	}
	const Vector3 forward = direction_of(-level);
	return forward.cross(UP) * offset.x + UP * offset.y - forward * offset.z;
}

/// Rises over what hides the node, or comes in front of it when it is too high.
Vector3 in_sight(Node3D *camera, Node *followed, const Vector3 &target, const Vector3 &goal) {
	constexpr float EYES = 0.5f, RISE = 0.75f, GAP = 0.3f, NO_WAY = 0.001f;
	constexpr int MOST_RISES = 16;
	const Vector3 eyes = target + UP * EYES;
	SCViewRay ray(camera, followed);
	ray.pass_through(camera);
	const std::optional<Vector3> wall = ray.blocked_at(eyes, goal);
	if (!wall) {
		return goal;
	}
	for (int i = 1; i <= MOST_RISES; i++) {
		const Vector3 higher = goal + UP * (RISE * (float)i);
		if (!ray.blocked_at(eyes, higher)) {
			return higher;
		}
	}
	return eyes.distance_to(goal) < NO_WAY ? goal : *wall - (goal - eyes).normalized() * GAP;
}

/// Straight above or below the target any heading would do, so the camera keeps the one that it has.
void face(Node3D *camera, const Vector3 &target) {
	constexpr float NO_WAY = 0.01f, STRAIGHT_UP = 0.999f;
	const Vector3 way = target - camera->get_global_position();
	if (way.length() <= NO_WAY) {
		return;
	}
	const Vector3 direction = way.normalized();
	Vector3 up = UP;
	if (std::abs(direction.y) > STRAIGHT_UP) {
		const Basis now = camera->get_global_basis();
		const Vector3 own_up = direction_of(now.get_column(1)), forward = direction_of(-now.get_column(2));
		up = std::abs(direction.dot(forward)) > std::abs(direction.dot(own_up)) ? own_up : forward;
	}
	camera->look_at(target, up, false);
}

/// What the action has put on its camera.
struct Taken {
	int64_t lead = 0, stands_alone = 0;

	static void each(auto &&field) {
		field(SC_NAME("lead"), &Taken::lead);
		field(SC_NAME("stands_alone"), &Taken::stands_alone);
	}
};

struct CameraFollow final : SCNativeAction {
	using enum SCCameraFollowAction::Problem;

	/// The first picture of a scene already shows whom the camera follows. As he may still be brought to his place in this
	/// frame, the first tick puts it there once more.
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *camera = node_for_path(machine, SC_SETTING(action, camera_path));
		if (is_camera(camera) && !camera->has_meta(placed_before())) {
			update(machine, action, index, 0);
			camera->remove_meta(placed_before());
		} else if (camera && camera->is_inside_tree()) {
			const StringName follow_variable = SC_SETTING(action, follow_variable);
			const NodePath follow_path = SC_SETTING(action, follow_path);
			(void)leads(machine, action, index, camera, followed_node(machine, follow_variable, follow_path));
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *camera = node_for_path(machine, SC_SETTING(action, camera_path));
		const StringName follow_variable = SC_SETTING(action, follow_variable);
		const NodePath follow_path = SC_SETTING(action, follow_path);
		if (follow_variable.is_empty() && follow_path.is_empty()) {
			warn(machine, action, index, NOTHING_TO_FOLLOW);
			return;
		}
		Node *followed = followed_node(machine, follow_variable, follow_path);
		if (!followed) {
			return;
		}
		if (!camera) {
			warn(machine, action, index, NO_CAMERA);
			return;
		}
		if (!is_camera(camera)) {
			warn(machine, action, index, NOT_A_CAMERA, camera);
		}
		if (!camera->is_inside_tree()) {
			return;
		}
		if (!leads(machine, action, index, camera, followed)) {
			return;
		}
		draw_as_smoothly(camera, followed);
		const bool jumps = !camera->has_meta(placed_before());
		if (jumps) {
			camera->set_meta(placed_before(), true);
		}
		const float weight = jumps ? 1 : weight_of(action, delta);
		if (Node2D *flat = Object::cast_to<Node2D>(camera)) {
			follow(flat, followed, action, weight);
		} else if (Node3D *deep = Object::cast_to<Node3D>(camera)) {
			follow(deep, followed, action, weight);
		}
		if (jumps) {
			draw_in_its_place(camera);
		}
	}

private:
	/// Another camera may have been picked since.
	static bool leads(SCMachineBase *machine, const Object *action, int index, Node *camera, const Node *followed) {
		Taken &taken = machine->memory<Taken>(index);
		const int64_t before = taken.lead;
		const bool is_last = leads_camera(machine, index, camera, taken.lead);
		if (taken.lead == before) {
			return is_last;
		}
		take_off(taken.stands_alone);
		taken.stands_alone = 0;
		if (Node3D *deep = Object::cast_to<Node3D>(camera)) {
			if (const Node3D *hero = Object::cast_to<Node3D>(followed); hero && !SC_SETTING(action, behind_it)) {
				const SCHeldOff added = hold_off_added(deep);
				turn_back(deep, hero, to_vector3(SC_SETTING(action, offset)));
			}
			taken.stands_alone = (int64_t)stand_alone(machine, index, deep);
		} else if (followed && followed->is_ancestor_of(camera)) {
			// Else it would go with him as if it were tied to him.
			taken.stands_alone = (int64_t)stand_alone(machine, index, camera);
		}
		return is_last;
	}

	/// The variable holds the node, or its instance id.
	static Node *followed_node(SCMachineBase *machine, const StringName &variable, const NodePath &path) {
		const Variant held = variable.is_empty() ? Variant() : machine->get_value(variable);
		if (held.get_type() != Variant::INT) {
			return picked_node(machine, variable, path);
		}
		Node *node = node_of(held);
		return node && node->is_inside_tree() ? node : nullptr;
	}

	/// How much of the way to its place the camera goes now.
	static float weight_of(const Object *action, double delta) {
		const double smoothing = SC_SETTING(action, smoothing);
		return smoothing > 0 ? (float)std::clamp(smoothing * delta, 0.0, 1.0) : 1;
	}

	static void follow(Node2D *camera, const Node *followed, const Object *action, float weight) {
		const Vector2 goal = to_vector2(node_position(followed)) + to_vector2(SC_SETTING(action, offset));
		const Vector2 now = camera->get_global_position();
		const Vector2 next = now + (goal - now) * weight;
		if (!next.is_equal_approx(now)) {
			camera->set_global_position(next);
		}
	}

	static void follow(Node3D *camera, Node *followed, const Object *action, float weight) {
		const bool behind_it = SC_SETTING(action, behind_it);
		const bool keep_in_sight = SC_SETTING(action, keep_in_sight);
		const bool look_at_it = SC_SETTING(action, look_at_it);
		const Vector3 target = to_vector3(node_position(followed));
		Vector3 offset = to_vector3(SC_SETTING(action, offset));
		const Node3D *deep = Object::cast_to<Node3D>(followed);
		if (behind_it && deep) {
			offset = turned_with(deep, offset);
		}
		const Vector3 goal = keep_in_sight ? in_sight(camera, followed, target, target + offset) : target + offset;
		// A recoil or a shake lies over where it stands and looks.
		const SCHeldOff added = hold_off_added(camera);
		const Vector3 now = camera->get_global_position();
		camera->set_global_position(now + (goal - now) * weight);
		if (look_at_it) {
			face(camera, target);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *camera = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_follow"), which, camera);
	}
};

} // namespace

SC_NATIVES(camera_follow) { register_native_action<CameraFollow>("camera_follow"); }
