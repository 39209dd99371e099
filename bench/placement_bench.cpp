// A wood of 5,000 trees from a seed, beside a plain loop that makes as many. The figures are for one tree.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>

using namespace godot;

// Times an action that plants 5,000 instances of a scene in a rectangle against a loop that
// instantiates, places and adds as many. Both plant below the same collision shape and clear it
// before they return, so every round starts from an empty field, and the clearing is part of both
// figures. The crowd supplies just the running tree and one machine to pass to the action.
BENCH("A tree in a wood of 5,000") {
	constexpr int TREES = 5000;
	Node2D *tree = memnew(Node2D);
	Ref<PackedScene> scene;
	scene.instantiate();
	scene->pack(tree);
	// Setting the path enters the scene in the resource cache, where loading by that path finds it
	// for as long as this reference lives.
	scene->set_path("res://tree.tscn");
	memdelete(tree);
	Ref<RectangleShape2D> field;
	field.instantiate();
	field->set_size(Vector2(1000, 1000));
	const Ref<Resource> plant = bench::make("SCProceduralPlacementAction",
			{{"scene_path", "res://tree.tscn"}, {"area_path", NodePath("/root/Field")}, {"count", TREES},
					{"parent_path", NodePath("/root/Field")}, {"placement_seed", 1}});
	// The field joins the tree while the crowd places its only body. The crowd is still being
	// built then, so the tree is reached through the engine and not through the crowd.
	const bench::Crowd<Node2D> crowd(1, Array(), [&](int) {
		CollisionShape2D *area = memnew(CollisionShape2D);
		area->set_name("Field");
		area->set_shape(field);
		Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())->get_root()->add_child(area);
		return Vector2();
	});
	Node *wood = crowd.tree->get_root()->get_node_or_null(NodePath("Field"));
	const auto fell = [&] {
		// Taking the last child first spares the rest from moving up.
		while (wood->get_child_count() > 0) {
			memdelete(wood->get_child(wood->get_child_count() - 1));
		}
	};
	Node *machine = crowd.machines[0];
	bench::compare(
			2,
			[&] {
				plant->call("enter", machine, 0);
				fell();
			},
			[&] {
				Ref<RandomNumberGenerator> draws;
				draws.instantiate();
				for (int i = 0; i < TREES; i++) {
					Node2D *made = Object::cast_to<Node2D>(scene->instantiate());
					// The rectangle lies around the middle of its shape, so a width of 1,000 means
					// -500 to 500.
					made->set_position(Vector2(draws->randf_range(-500, 500), draws->randf_range(-500, 500)));
					wood->add_child(made);
				}
				fell();
			},
			TREES);
}
