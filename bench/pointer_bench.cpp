// 500 cards that wait to be dragged, and 200 walkers on their way to where the player clicked. The figures are for one of
// them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/world2d.hpp>

using namespace godot;

// Compares idle frames in which machines deal with the pointer with loops that ask the input or
// the navigation server themselves. The cards only wait, since nothing is pressed in their
// scenario. The walkers need a goal before the timing starts, so a physics frame readies the map,
// and then a made-up mouse button goes down, is held for one idle frame and goes up again.
static void press(const Vector2 &p_place, bool p_down) {
	Ref<InputEventMouseButton> event;
	event.instantiate();
	event->set_button_index(MOUSE_BUTTON_LEFT);
	event->set_position(p_place);
	event->set_pressed(p_down);
	Input::get_singleton()->parse_input_event(event);
}

BENCH("A card waits to be dragged") {
	constexpr int CARDS = 500;
	const Array drag = Array::make(bench::make("SCDragAction", {{"from_anywhere", true}}));
	const bench::Crowd<> cards(CARDS, drag, [](int i) { return Vector2((float)i * 10, 0); });
	const Input *input = Input::get_singleton();
	// The action has no events, so it is never pressed, but asking about a name the input map
	// doesn't know would print an error each time.
	InputMap::get_singleton()->add_action("grab");
	// Made once, so that the loop doesn't turn text into a name for every card.
	const StringName grab = "grab";
	const auto ask_plainly = [&] {
		for (const Node2D *card : cards.bodies) {
			bench::keep(card->is_inside_tree() && input->is_action_just_pressed(grab));
		}
	};
	bench::compare(
			100, [] { engine::run_idle_frame(1.0 / 60); }, ask_plainly, CARDS);
}

/// A level of one long field, so that the ways themselves cost little.
static NavigationRegion2D *field() {
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	// The field holds every start, from (0, 0) to (190, 90), as well as the goal at (1000, 600).
	ground->set_vertices({Vector2(-100, -100), Vector2(10000, -100), Vector2(10000, 10000), Vector2(-100, 10000)});
	ground->add_polygon({0, 1, 2, 3});
	NavigationRegion2D *region = memnew(NavigationRegion2D);
	region->set_navigation_polygon(ground);
	return region;
}

BENCH("A walker is on its way") {
	constexpr int WALKERS = 200, FRAMES_PER_LOOK = 18;
	const Array click = Array::make(bench::make("SCClickToMoveAction", {{"targets", 0}, {"stop_within", 4}}));
	const bench::Crowd<> walkers(
			WALKERS, click, [](int i) { return Vector2((float)(i % 20) * 10, (float)(i / 20) * 10); }, field());
	engine::run_physics_frame();
	const Vector2 goal(1000, 600);
	press(goal, true);
	engine::run_idle_frame(1.0 / 60);
	press(goal, false);

	NavigationServer2D *server = NavigationServer2D::get_singleton();
	const RID map = walkers.player->get_world_2d()->get_navigation_map();
	std::vector<PackedVector2Array> ways(WALKERS);
	std::vector<Vector2> directions(WALKERS);
	int frame = 0;
	const auto walk_plainly = [&] {
		for (int i = 0; i < WALKERS; i++) {
			const Vector2 here = walkers.bodies[i]->get_global_position();
			// The count starts at 0, so the first call fetches a way for every walker before any
			// is read. After that a way is used for 18 frames, which is 0.3 seconds at 60 frames a
			// second.
			if (frame % FRAMES_PER_LOOK == 0) {
				ways[i] = server->map_get_path(map, here, goal, true);
			}
			// The first point of a way is its start, so the second one gives the direction. It is
			// read only beyond a distance of 4, the same number the action gets as stop_within.
			directions[i] = here.distance_to(goal) > 4 ? (ways[i][1] - here).normalized() : Vector2();
		}
		frame++;
		bench::keep(directions);
	};
	bench::compare(
			100, [] { engine::run_idle_frame(1.0 / 60); }, walk_plainly, WALKERS);
	// A zero way after the timed frames means that the first machine had nowhere to go, and the
	// figures would then not be those of walkers.
	if (Vector2(walkers.machines[0]->call("get_value", "way", Variant())) == Vector2()) {
		std::printf("Nobody walks!\n");
	}
}
