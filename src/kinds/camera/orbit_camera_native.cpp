// What Orbit Camera does while a machine runs.
//
// The camera stands on a ball round the look point, by its yaw (0 on the +Z side), its pitch and its distance.
//
// Where it stands on the ball can't be told from its place: a wall, a shoulder or its trailing keep it off. So a state that
// is left notes that on the camera, and the next one goes on from there, unless somebody has moved the camera since.
#include "common/kept_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/lasting_kicks.h"
#include "kinds/camera/orbit_camera.h"
#include "kinds/camera/view_ray.h"
#include "world/camera_lead.h"
#include "world/drawn.h"
#include "world/input.h"
#include "world/mouse_looking.h"
#include "world/mouse_owner.h"
#include "world/passing.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

const StringName &yaw_key() { return SC_NAME("yaw"); }
const StringName &pitch_key() { return SC_NAME("pitch"); }
const StringName &distance_key() { return SC_NAME("distance"); }
const StringName &pivot_key() { return SC_NAME("pivot"); }
/// Where the camera was put last.
const StringName &put_key() { return SC_NAME("put"); }
/// What the wheel has chosen, by the Distance that a state begins with.
const StringName &zoomed_key() { return SC_NAME("zoomed"); }

/// What the action is known by on its camera.
const StringName &lead_key() { return SC_NAME("lead"); }

/// On a camera that has circled: its yaw, pitch, pivot and choices of distance, the place where it stood, and its id, since
/// copies of a node have its notes, too.
const StringName &orbit_key() { return SC_NAME("tallowmere_orbit"); }

/// Null when there is nothing else than the camera to circle.
Node3D *orbited_node(SCMachineBase *machine, const Object *action, const Node3D *camera) {
	Node3D *node = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, around_path)));
	return node == camera ? nullptr : node;
}

bool is_placed(const Node3D *node) { return node && node->is_inside_tree(); }

/// Without what is added to it for a moment, such as a shake.
Vector3 own_place(const Node3D *camera) {
	const SCHeldOff added = hold_off_added(camera);
	return camera->get_global_position();
}

Vector3 aim_at(const Node3D *orbited, const Object *action) {
	return orbited->get_global_position() + Vector3(0, (float)finite_or_zero(SC_SETTING(action, height)), 0);
}

double limited_pitch(const Object *action, double pitch) {
	const auto limit = [](double degrees) { return Math::deg_to_rad(std::clamp(degrees, 0.0, 89.0)); };
	return std::clamp(pitch, -limit(SC_SETTING(action, lowest)), limit(SC_SETTING(action, highest)));
}

double nearest(const Object *action) {
	return std::min((double)SC_SETTING(action, closest), (double)SC_SETTING(action, farthest));
}
double limited_distance(const Object *action, double distance) {
	const double furthest = std::max((double)SC_SETTING(action, closest), (double)SC_SETTING(action, farthest));
	return std::clamp(finite_or_zero(distance), nearest(action), furthest);
}

/// As far as a wall lets it go, and a little less.
Vector3 before_walls(SCViewRay &ray, const Vector3 &from, const Vector3 &to) {
	constexpr float GAP = 0.2f;
	const std::optional<Vector3> wall = ray.blocked_at(from, to);
	return wall ? from + (to - from).normalized() * std::max(from.distance_to(*wall) - GAP, 0.0f) : to;
}

struct OrbitCamera final : SCNativeAction {
	using enum SCOrbitCameraAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node3D *camera = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, camera_path)));
		Dictionary memory = kept_memory(machine, index);
		// Who comes back may be somewhere else by now, and isn't to be trailed from there.
		memory.erase(pivot_key());
		memory.erase(lead_key());
		const bool is_new_here = !stands_where_it_was_put(camera, memory) && !go_on(camera, memory);
		Node3D *orbited = orbited_node(machine, action, camera);
		if (is_new_here) {
			begin_at_its_place(camera, orbited, action, memory);
			if (camera) {
				(void)take_lasting_kicks(camera);
			}
		}
		if (is_placed(camera)) {
			stand_alone(machine, index, camera);
			(void)leads(machine, index, camera, memory);
		}
		const Variant distance = SC_SETTING(action, distance);
		memory[pitch_key()] = limited_pitch(action, memory[pitch_key()]);
		memory[distance_key()] = limited_distance(action, Dictionary(memory[zoomed_key()]).get(distance, distance));
		if (SC_SETTING(action, capture_the_mouse) && ((StringName)SC_SETTING(action, only_while_held)).is_empty()) {
			hold_mouse(machine, index);
		}
		// From now on its movements count.
		(void)mouse_looked(machine);
		// The first picture of a scene already shows whom it circles. As he may still be brought to his place in this
		// frame, the first tick puts it there once more.
		if (is_new_here && is_placed(camera) && is_placed(orbited)) {
			update(machine, action, index, 0);
			memory.erase(put_key());
			memory.erase(pivot_key());
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node3D *camera = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, camera_path)));
		Node3D *orbited = orbited_node(machine, action, camera);
		if (!camera || !orbited) {
			const bool circles_itself = camera && camera == node_for_path(machine, SC_SETTING(action, around_path));
			warn(machine, action, index,
					!camera					 ? NO_CAMERA
							: circles_itself ? CIRCLES_ITSELF
											 : NOTHING_TO_CIRCLE,
					camera);
			return;
		}
		if (!is_placed(camera) || !is_placed(orbited)) {
			return;
		}
		Dictionary memory = machine->slot(index);
		if (!leads(machine, index, camera, memory)) {
			(void)mouse_looked(machine);
			return;
		}
		draw_as_smoothly(camera, orbited);
		// A recoil or a shake lies over where it stands and looks.
		const SCHeldOff added = hold_off_added(camera);
		turn(machine, action, memory, take_lasting_kicks(camera), delta);
		place(camera, orbited, action, memory, aim_point(orbited, action, memory, delta));
		if (!memory.has(put_key())) {
			draw_in_its_place(camera);
		}
		memory[put_key()] = camera->get_global_position();
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		let_mouse_go(machine, index);
		Node3D *camera = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, camera_path)));
		const Dictionary memory = machine->slot(index);
		if (stands_where_it_was_put(camera, memory)) {
			Dictionary orbit;
			for (const StringName &key : {yaw_key(), pitch_key(), pivot_key(), zoomed_key()}) {
				// A state can be left before its first tick.
				if (memory.has(key)) {
					orbit[key] = memory[key];
				}
			}
			orbit[SC_NAME("place")] = own_place(camera);
			orbit[SC_NAME("camera")] = camera->get_instance_id();
			camera->set_meta(orbit_key(), orbit);
		}
	}

private:
	static bool leads(SCMachineBase *machine, int index, Node3D *camera, Dictionary &memory) {
		int64_t lead = memory.get(lead_key(), 0);
		const bool is_last = leads_camera(machine, index, camera, lead);
		memory[lead_key()] = lead;
		return is_last;
	}

	/// Also after its machine has come back to the state that it was in.
	static bool stands_where_it_was_put(const Node3D *camera, const Dictionary &memory) {
		return is_placed(camera) && memory.has(put_key()) &&
				((Vector3)memory[put_key()]).is_equal_approx(own_place(camera));
	}

	/// Answers whether the camera still stands where another state has left it.
	static bool go_on(const Node3D *camera, Dictionary &memory) {
		if (!is_placed(camera) || !camera->has_meta(orbit_key())) {
			return false;
		}
		const Dictionary orbit = camera->get_meta(orbit_key());
		const bool stands_there = orbit[SC_NAME("camera")] == Variant(camera->get_instance_id()) &&
				((Vector3)orbit[SC_NAME("place")]).is_equal_approx(own_place(camera));
		if (stands_there) {
			memory.merge(orbit, true);
			memory[put_key()] = orbit[SC_NAME("place")];
		}
		return stands_there;
	}

	/// In a scene that comes back, it may stand where it was left.
	static Vector3 first_place(const Node3D *camera) {
		return camera->get_meta(SC_NAME("_tallowmere_first_view"), camera->get_global_position());
	}

	static void begin_at_its_place(Node3D *camera, const Node3D *orbited, const Object *action, Dictionary &memory) {
		constexpr double PITCH_AT_FIRST = 20;
		double yaw = 0, pitch = Math::deg_to_rad(PITCH_AT_FIRST);
		if (is_placed(orbited)) {
			const Vector3 aim = aim_at(orbited, action);
			memory[pivot_key()] = aim;
			// The designer has put the camera where it looks at the player's place in the scene, not at the door.
			const Transform3D way = !camera || orbited->is_ancestor_of(camera)
					? Transform3D()
					: (Transform3D)orbited->get_meta(SC_NAME("_tallowmere_brought"), Transform3D());
			const Vector3 out = is_placed(camera) ? way.xform(first_place(camera)) - aim : Vector3();
			if (is_placed(camera) && out.length() >= nearest(action)) {
				yaw = std::atan2(out.x, out.z);
				pitch = out.is_finite() ? std::asin(std::clamp((double)out.normalized().y, -1.0, 1.0)) : 0;
			}
		}
		memory[yaw_key()] = yaw;
		memory[pitch_key()] = pitch;
		memory[zoomed_key()] = Dictionary();
	}

	static void turn(const SCMachineBase *machine, const Object *action, Dictionary &memory, const Vector2 &kicked,
			double delta) {
		const StringName only_while_held = SC_SETTING(action, only_while_held);
		const double stick_speed = finite_or_zero(SC_SETTING(action, stick_speed));
		const double zoom_step = finite_or_zero(SC_SETTING(action, zoom_step));
		Vector2 degrees;
		if ((only_while_held.is_empty() || input_is_held(only_while_held)) &&
				!(SC_SETTING(action, capture_the_mouse) && is_mouse_taken_back())) {
			degrees = mouse_looked(machine) * (float)finite_or_zero(SC_SETTING(action, sensitivity));
		}
		if (stick_speed > 0) {
			degrees += right_stick_turn(stick_speed * delta);
		}
		if (SC_SETTING(action, invert_up_and_down)) {
			degrees.y = -degrees.y;
		}
		// The mouse goes to the right and down, a kick up and to the left.
		degrees -= Vector2(kicked.y, kicked.x);
		memory[yaw_key()] = (double)memory.get(yaw_key(), 0.0) - Math::deg_to_rad((double)degrees.x);
		memory[pitch_key()] =
				limited_pitch(action, (double)memory.get(pitch_key(), 0.0) + Math::deg_to_rad((double)degrees.y));
		if (zoom_step > 0) {
			const Variant at_first = SC_SETTING(action, distance);
			const double wheel = wheel_turned(machine);
			const double distance =
					limited_distance(action, (double)memory.get(distance_key(), at_first) - zoom_step * wheel);
			memory[distance_key()] = distance;
			if (wheel != 0) {
				Dictionary zoomed = memory[zoomed_key()];
				zoomed[at_first] = distance;
			}
		}
	}

	/// Trails what the camera circles.
	static Vector3 aim_point(const Node3D *orbited, const Object *action, Dictionary &memory, double delta) {
		const double smoothing = SC_SETTING(action, smoothing);
		Vector3 aim = aim_at(orbited, action);
		if (smoothing > 0 && memory.has(pivot_key())) {
			aim = ((Vector3)memory[pivot_key()]).lerp(aim, (float)std::clamp(smoothing * delta, 0.0, 1.0));
		}
		memory[pivot_key()] = aim;
		return aim;
	}

	static void place(
			Node3D *camera, Node3D *orbited, const Object *action, const Dictionary &memory, const Vector3 &aim) {
		constexpr float NO_WAY = 0.01f;
		const double yaw = memory[yaw_key()], pitch = memory[pitch_key()];
		const double distance = memory.get(distance_key(), SC_SETTING(action, distance));
		const Vector3 right((float)std::cos(yaw), 0, (float)-std::sin(yaw));
		const Vector3 out((float)(std::sin(yaw) * std::cos(pitch)), (float)std::sin(pitch),
				(float)(std::cos(yaw) * std::cos(pitch)));
		Vector3 look = aim + right * (float)finite_or_zero(SC_SETTING(action, over_the_shoulder));
		Vector3 place = look + out * (float)distance;
		if (SC_SETTING(action, keep_out_of_walls)) {
			SCViewRay ray(camera, orbited);
			ray.most_parts = 64;
			ray.only_objects = true;
			// Beside a wall the shoulder would look from inside of it.
			look = look == aim ? aim : before_walls(ray, aim, look);
			place = before_walls(ray, look, look + out * (float)distance);
		}
		camera->set_global_position(place);
		if (look.distance_to(place) > NO_WAY) {
			camera->look_at(look, Vector3(0, 1, 0), false);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *camera) {
		warn_action_once(machine, action, index, SC_NAME("_warn_orbit"), which, camera);
	}
};

} // namespace

SC_NATIVES(orbit_camera) { register_native_action<OrbitCamera>("orbit_camera"); }
