// The wheels and the body of an arcade car; see the header.
//
// Wheels and model keep their own pose: how they roll, steer and lean is added to it.
#include "kinds/physics/car_looks.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "kinds/physics/driving.h"
#include "world/added_pose.h"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <algorithm>
#include <optional>
#include <vector>

namespace {

struct Wheel {
	uint64_t node;
	/// Turns it on top of its own pose.
	uint64_t turn;
	double radius;
	bool steers;
	double rolled_by = 0;
};

struct Looks {
	/// Nothing before they were looked for.
	std::optional<std::vector<Wheel>> wheels;
	/// In radians; nothing before it first drives.
	std::optional<double> steers_by;
	uint64_t model = 0, model_turn = 0;
	Vector3 lean;
};

Looks &looks_of(const CharacterBody3D *car) {
	static auto *const all = new SCByObject<Looks>;
	return all->of(car->get_instance_id());
}

/// Whatever else is added to the part just now stays on top.
void turn(const Node3D *part, uint64_t change, const SCMake &make) {
	const SCHeldOff kicks = hold_off_added(part, change);
	remake(change, make);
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

/// Of a part of the wheel, as it is mounted: a cylinder lies on its side.
double height_of(const Node *part, const Node3D *wheel) {
	const MeshInstance3D *shown = Object::cast_to<MeshInstance3D>(part);
	if (!shown || shown->get_mesh().is_null()) {
		return 0;
	}
	Transform3D mount;
	for (const Node *node = part; node != wheel->get_parent(); node = node->get_parent()) {
		if (const Node3D *placed = Object::cast_to<Node3D>(node)) {
			mount = placed->get_transform() * mount;
		}
	}
	return mount.xform(shown->get_mesh()->get_aabb()).size.y;
}
double radius_of(const Node3D *wheel) {
	constexpr double WITHOUT_A_MESH = 0.3;
	const SCHeldOff rolls = hold_off_added(wheel);
	double height = height_of(wheel, wheel);
	const Array parts = wheel->find_children("*", "MeshInstance3D", true, false);
	for (int64_t i = 0; i < parts.size(); i++) {
		height = std::max(height, height_of(Object::cast_to<Node>(parts[i]), wheel));
	}
	const double radius = height / 2;
	return radius > 0.001 ? radius : WITHOUT_A_MESH;
}

bool has_all(const CharacterBody3D *car, const std::vector<Wheel> &wheels) {
	return std::all_of(wheels.begin(), wheels.end(), [car](const Wheel &wheel) {
		Node *node = node_of(wheel.node);
		return node && car->is_ancestor_of(node);
	});
}

std::vector<Wheel> new_wheels_of(const CharacterBody3D *car) {
	std::vector<Node3D *> found;
	find_wheels(car, found);
	const auto back = [car](const Node3D *wheel) { return car->to_local(wheel->get_global_position()).z; };
	float middle = 0;
	for (const Node3D *wheel : found) {
		middle += back(wheel) / (float)found.size();
	}
	std::vector<Wheel> wheels;
	for (Node3D *wheel : found) {
		wheels.push_back({.node = wheel->get_instance_id(),
				.turn = put_on(wheel, added_basis(), stays(), SHADES),
				.radius = radius_of(wheel),
				.steers = back(wheel) < middle - 0.01f});
	}
	return wheels;
}

} // namespace

void turn_wheels(Object *action, CharacterBody3D *car, double speed, double steer, double delta) {
	Looks &looks = looks_of(car);
	if (!looks.wheels || !has_all(car, *looks.wheels)) {
		looks.wheels = new_wheels_of(car);
	}
	const double most = finite_or_zero(SC_SETTING(action, steering_degrees));
	const double before = looks.steers_by.value_or(-steer * Math::deg_to_rad(most));
	looks.steers_by = eased_steering(before, steer, most, delta);
	for (Wheel &wheel : *looks.wheels) {
		wheel.rolled_by = Math::wrapf(wheel.rolled_by - speed / wheel.radius * delta, -FULL_TURN, FULL_TURN);
		const float steers_by = wheel.steers ? (float)*looks.steers_by : 0.0f, rolled_by = (float)wheel.rolled_by;
		const Node3D *node = static_cast<Node3D *>(node_of(wheel.node));
		turn(node, wheel.turn, [steers_by, rolled_by](const Variant &now) -> Variant {
			return Basis(Vector3(0, 1, 0), steers_by) * Basis(Vector3(1, 0, 0), rolled_by);
		});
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
	Looks &looks = looks_of(car);
	if (looks.model != model->get_instance_id()) {
		take_off(looks.model_turn);
		looks.model = model->get_instance_id();
		looks.model_turn = put_on(model, added_basis(), stays(), SHADES);
	}
	const double most = Math::deg_to_rad(finite_or_zero(SC_SETTING(action, lean_degrees)));
	const double sideways = std::clamp(turned / delta * speed / G, -1.0, 1.0);
	const double ahead = std::clamp((speed - speed_before) / delta / G, -1.0, 1.0);
	const Vector3 wanted((float)(most * 0.5 * ahead), 0, (float)(most * sideways));
	looks.lean += (wanted - looks.lean) * (float)std::min(1.0, SPRINGS * delta);
	turn(model, looks.model_turn,
			[lean = looks.lean](const Variant &now) -> Variant { return Basis::from_euler(lean); });
}
