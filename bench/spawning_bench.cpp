// What new nodes and bullets cost: 200 spawns in one frame, and 500 bullets in the air. The figures are for one of them.
#include "bench.h"

#include "bodies_stage.h"
#include "kinds/node/bullets.h"
#include "packing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

using namespace godot;

namespace {

// Measures spawning through an action, and physics frames with bullets in flight, each beside a
// loop that does the bare work. Both scenarios start a tree with a level node in it and
// instantiate the same small packed scene. The spawning rounds empty the level before they end,
// whereas the bullets are fired once and stay for all the frames that are timed.
Ref<PackedScene> bullet_scene() {
	Area2D *top = memnew(Area2D);
	top->set_name("Bullet");
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(stage::circle(2));
	top->add_child(shape);
	return stage::packed(top);
}

// The tree runs from construction to destruction, so anything that needs a node's path or global
// position has to happen in between.
struct World {
	SceneTree *tree = memnew(SceneTree);
	Node2D *level = memnew(Node2D);

	World() {
		engine::start_main_loop(tree);
		tree->get_root()->add_child(level);
	}
	~World() { engine::end_main_loop(); }

	void clear() {
		while (level->get_child_count()) {
			// Deletes at once instead of queueing, so the next round finds the level empty without
			// a frame in between.
			memdelete(level->get_child(level->get_child_count() - 1));
		}
	}
};

} // namespace

BENCH("Spawning 200 nodes in a frame") {
	constexpr int SPAWNS = 200;
	World world;
	const Ref<PackedScene> scene = bullet_scene();
	const Ref<Resource> spawn = ClassDB::instantiate("SCInstantiateAction");
	spawn->set("scene", scene);
	Node2D *gun = memnew(Node2D);
	world.tree->get_root()->add_child(gun);
	Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	// Has to be set before the machine enters the tree, which happens on the next line because the
	// gun is already there. The machine is only needed as an argument for the spawning.
	machine->set("autostart", false);
	gun->add_child(machine);
	spawn->set("parent_path", world.level->get_path());

	const auto spawn_all = [&] {
		for (int i = 0; i < SPAWNS; i++) {
			spawn->call("_spawn", machine, 0);
		}
		world.clear();
	};
	const auto add_all = [&] {
		for (int i = 0; i < SPAWNS; i++) {
			Node2D *made = Object::cast_to<Node2D>(scene->instantiate());
			// The level stays at the origin, so a global position can be used as a local one.
			made->set_position(gun->get_global_position());
			world.level->add_child(made);
		}
		world.clear();
	};
	bench::compare(1, spawn_all, add_all, SPAWNS);
}

BENCH("A physics frame with 500 bullets among 200 walls") {
	constexpr int BULLETS = 500, WALLS = 200;
	// At this speed a bullet covers about 0.00017 in a frame, so the layout is practically the
	// same in all of them.
	constexpr float SPEED = 0.01f;
	World world;
	std::vector<Vector2> walls, places;
	for (int i = 0; i < WALLS; i++) {
		// The walls lie 20 below the row of bullets. A wall's radius of 8 and a bullet's of 2 make
		// 10, so none of them touch.
		walls.push_back(Vector2((float)i * 40, 20));
		StaticBody2D *body = memnew(StaticBody2D);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(stage::circle(8));
		body->add_child(shape);
		body->set_position(walls.back());
		world.level->add_child(body);
	}
	const Ref<PackedScene> scene = bullet_scene();
	Dictionary settings;
	for (const auto &[name, value] : std::initializer_list<std::pair<const char *, Variant>>{{"speed", SPEED},
				 {"seconds", 1e9}, {"group", StringName("targets")}, {"event", StringName("HIT")}, {"damage", 1},
				 {"pierce", 0}, {"bounces", 0}, {"homing", 0.0}, {"shooter", Variant()}}) {
		settings[name] = value;
	}
	for (int i = 0; i < BULLETS; i++) {
		places.push_back(Vector2((float)i * 16, 0));
		SCBullets::fire(scene, world.level, places.back(), 0, settings);
	}
	// Work that the shots leave for the next idle frame is done here and stays out of the timing.
	engine::run_idle_frame(1.0 / 60);

	const auto frame = [] { engine::run_physics_frame(); };
	const auto frame_by_hand = [&] {
		int hits = 0;
		for (Vector2 &place : places) {
			place.x += SPEED / 60;
			for (const Vector2 &wall : walls) {
				// 100 is the square of 8 + 2, the distance at which the circles touch, which saves
				// a square root.
				hits += place.distance_squared_to(wall) < 100;
			}
		}
		bench::keep(hits);
	};
	bench::compare(1, frame, frame_by_hand, BULLETS);
}
