// What effects cost that go on in every frame: 500 torches that flicker, and 100 wheels that leave marks. The figures are for
// one of them.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <cmath>

using namespace godot;

// Puts an action that works in every frame on many nodes, beside a loop that does comparable work
// by hand. Torches run in idle frames. Wheels run in physics frames and are rolled by hand on both
// sides, so that there is new ground to mark.
BENCH("A torch flickers") {
	constexpr int COUNT = 500;
	constexpr double FRAME = 1.0 / 60;
	const Array waver = Array::make(bench::make("SCFlickerAction", {{"property", 1}}));
	const bench::Crowd<PointLight2D> torches(COUNT, waver, [](int i) { return Vector2((float)i, 0); });
	double time = 0;
	const auto waver_plainly = [&] {
		time += FRAME;
		for (PointLight2D *torch : torches.bodies) {
			const double seed = torch->get_position().x;
			// The weights add up to 1, so wave stays between -1 and 1 and the energy between 0.895
			// and 1. The place serves as seed, so torches waver out of step.
			const double wave = 0.5 * std::sin(7.3 * time + seed) + 0.3 * std::sin(13.1 * time + 2 * seed) +
					0.2 * std::sin(29.7 * time + 3 * seed);
			torch->set_energy((float)(1 - (0.5 * wave + 0.5) * 0.35 * 0.3));
		}
	};
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); }, waver_plainly, COUNT);
}

BENCH("A wheel leaves marks") {
	constexpr int COUNT = 100;
	Ref<BoxShape3D> slab;
	slab.instantiate();
	// With its centre at -0.5 the top lies at y 0. The comparison rolls the wheels about 163
	// units, well within the slab's 1,000 to each side.
	slab->set_size(Vector3(2000, 1, 2000));
	CollisionShape3D *shape = memnew(CollisionShape3D);
	shape->set_shape(slab);
	StaticBody3D *ground = memnew(StaticBody3D);
	ground->add_child(shape);
	ground->set_position(Vector3(0, -0.5f, 0));
	const Array mark = Array::make(bench::make("SCLeaveMarksAction", {}));
	const bench::Crowd<Node3D> wheels(
			COUNT, mark, [](int i) { return Vector3((float)i * 2, 0.3f, 0); }, ground);
	const auto roll = [&] {
		for (Node3D *wheel : wheels.bodies) {
			wheel->translate(Vector3(0, 0, 0.125f));
		}
	};
	Ref<MultiMesh> trail;
	trail.instantiate();
	// The format can only be changed while there are no instances, so it comes before the count.
	trail->set_transform_format(MultiMesh::TRANSFORM_3D);
	trail->set_instance_count(400);
	int laid = 0;
	// Every third frame brings a mark.
	const auto mark_plainly = [&] {
		roll();
		for (Node3D *wheel : wheels.bodies) {
			const Vector3 here = wheel->get_global_position();
			const Ref<PhysicsRayQueryParameters3D> query =
					PhysicsRayQueryParameters3D::create(here + Vector3(0, 0.5f, 0), here - Vector3(0, 2.5f, 0), 1);
			bench::keep(wheel->get_world_3d()->get_direct_space_state()->intersect_ray(query));
			// The counter runs on across wheels. 100 leaves 1 when divided by 3, so each wheel
			// gets its turn in every third call. Mark 401 goes to slot 1 again.
			if (++laid % 3 == 0) {
				trail->set_instance_transform(laid / 3 % 400, Transform3D(Basis(), here));
			}
		}
	};
	const auto mark_by_machines = [&] {
		roll();
		engine::run_physics_frame();
	};
	bench::compare(20, mark_by_machines, mark_plainly, COUNT);
}
