// The wheels and the body of an arcade car; see the header.
//
// Wheels and model turn about the pose that they had when the car first drove, which each keeps for itself.
#include "kinds/physics/car_looks.h"

#include "kinds/physics/driving.h"
#include "kinds/transform/kicks.h"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <vector>

namespace {

/// The pose of a model before anybody turned it.
Basis rest_of(Node3D *model, const StringName &key) {
	if (!model->has_meta(key)) {
		model->set_meta(key, model->get_basis());
	}
	return model->get_meta(key);
}

// ---- Finding the wheels ----

bool is_named_like_a_wheel(const Node *node) {
	const String name = String(node->get_name()).to_lower();
	return name.contains("wheel") || name.contains("tyre") || name.contains("tire");
}
int wheel_names_below(const Node *node) {
	int count = 0;
	for (int i = 0; i < node->get_child_count(); i++) {
		const Node *child = node->get_child(i);
		count += (is_named_like_a_wheel(child) ? 1 : 0) + wheel_names_below(child);
	}
	return count;
}

/// A node named like a wheel is one, unless it holds several. What is hidden isn't turned.
void find_wheels(const Node *node, std::vector<Node3D *> &r_wheels) {
	for (int i = 0; i < node->get_child_count(); i++) {
		Node *child = node->get_child(i);
		Node3D *wheel = Object::cast_to<Node3D>(child);
		if (!wheel || !is_named_like_a_wheel(child) || wheel_names_below(child) > 1) {
			find_wheels(child, r_wheels);
		} else if (wheel->is_visible()) {
			r_wheels.push_back(wheel);
		}
	}
}

double height_of(const Node *node) {
	const MeshInstance3D *shown = Object::cast_to<MeshInstance3D>(node);
	return shown && shown->get_mesh().is_valid() ? shown->get_mesh()->get_aabb().size.y : 0;
}
double radius_of(const Node3D *wheel) {
	constexpr double WITHOUT_A_MESH = 0.3;
	double height = height_of(wheel);
	const Array parts = wheel->find_children("*", "MeshInstance3D", true, false);
	for (int64_t i = 0; i < parts.size(); i++) {
		const Node3D *part = Object::cast_to<Node3D>(parts[i]);
		height = std::max(height, height_of(part) * std::abs((double)part->get_scale().y));
	}
	const double radius = height / 2;
	return radius > 0.001 ? radius * std::abs((double)wheel->get_scale().y) : WITHOUT_A_MESH;
}

/// A copy of a car has the first one's list, whose wheels aren't its own.
bool is_own_list(const CharacterBody3D *car, const Variant &wheels) {
	if (wheels.get_type() != Variant::ARRAY) {
		return false;
	}
	const Array list = wheels;
	for (int64_t i = 0; i < list.size(); i++) {
		Node *wheel = live_node(Dictionary(list[i])[SC_NAME("node")]);
		if (!wheel || !car->is_ancestor_of(wheel)) {
			return false;
		}
	}
	return true;
}

Array wheels_of(CharacterBody3D *car) {
	const StringName &key = SC_NAME("tallowmere_driving_wheels");
	if (car->has_meta(key) && is_own_list(car, car->get_meta(key))) {
		return car->get_meta(key);
	}
	std::vector<Node3D *> wheels;
	find_wheels(car, wheels);
	const auto back = [car](const Node3D *wheel) { return car->to_local(wheel->get_global_position()).z; };
	float middle = 0;
	for (const Node3D *wheel : wheels) {
		middle += back(wheel) / (float)wheels.size();
	}
	Array list;
	for (Node3D *wheel : wheels) {
		const SCWithoutKicks own(wheel);
		Dictionary entry;
		entry[SC_NAME("node")] = wheel;
		entry[SC_NAME("rest")] = rest_of(wheel, SC_NAME("tallowmere_driving_wheel_rest"));
		entry[SC_NAME("radius")] = radius_of(wheel);
		entry[SC_NAME("steers")] = back(wheel) < middle - 0.01f;
		list.push_back(entry);
	}
	car->set_meta(key, list);
	return list;
}

} // namespace

void turn_wheels(Object *action, CharacterBody3D *car, double speed, double steer, double delta) {
	const Array wheels = wheels_of(car);
	if (wheels.is_empty()) {
		return;
	}
	const StringName &steer_key = SC_NAME("tallowmere_driving_wheel_steer"),
					 &roll_key = SC_NAME("tallowmere_driving_wheel_roll");
	const double most = finite_or_zero(SC_SETTING(action, steering_degrees));
	const double now = car->get_meta(steer_key, -steer * Math::deg_to_rad(most));
	const double angle = eased_steering(now, steer, most, delta);
	car->set_meta(steer_key, angle);
	for (int64_t i = 0; i < wheels.size(); i++) {
		const Dictionary entry = wheels[i];
		Node3D *wheel = Object::cast_to<Node3D>(live_object(entry[SC_NAME("node")]));
		const double before = wheel->get_meta(roll_key, 0.0);
		const double roll =
				Math::wrapf(before - speed / (double)entry[SC_NAME("radius")] * delta, -FULL_TURN, FULL_TURN);
		wheel->set_meta(roll_key, roll);
		const SCWithoutKicks own(wheel);
		const Basis steered(Vector3(0, 1, 0), entry[SC_NAME("steers")] ? (float)angle : 0.0f);
		wheel->set_basis(steered * Basis(Vector3(1, 0, 0), (float)roll) * (Basis)entry[SC_NAME("rest")]);
	}
}

void lean_model(SCMachineBase *machine, Object *action, CharacterBody3D *car, double speed_before, double speed,
		double turned, double delta) {
	constexpr double G = 9.8, SPRINGS = 8;
	const NodePath path = SC_SETTING(action, body_model_path);
	Node3D *model = path.is_empty() ? nullptr : Object::cast_to<Node3D>(node_for_path(machine, path));
	if (!model || !(delta > 0)) {
		return;
	}
	const double most = Math::deg_to_rad(finite_or_zero(SC_SETTING(action, lean_degrees)));
	const double sideways = std::clamp(turned / delta * speed / G, -1.0, 1.0);
	const double ahead = std::clamp((speed - speed_before) / delta / G, -1.0, 1.0);
	const Vector3 wanted((float)(most * 0.5 * ahead), 0, (float)(most * sideways));
	const StringName &key = SC_NAME("tallowmere_driving_lean");
	const Vector3 before = car->get_meta(key, Vector3());
	const Vector3 lean = before + (wanted - before) * (float)std::min(1.0, SPRINGS * delta);
	car->set_meta(key, lean);
	const SCWithoutKicks own(model);
	model->set_basis(Basis::from_euler(lean) * rest_of(model, SC_NAME("tallowmere_driving_model_rest")));
}
