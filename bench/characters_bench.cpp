// 1,000 characters that walk over a floor, beside a loop that gives as many bodies their speed and slides them. The
// figures are for one character in one physics frame.
#include "bench.h"

#include "core/frames.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <vector>

using namespace godot;

namespace {

// Builds the same world twice through cost_of_frames, which hands each new body to a callback that
// attaches what moves it. The first run gives each body a machine, the second puts the bodies into
// the list of a single PlainWalk node. Floor, shapes and physics are alike in both, so what
// differs is the way the bodies are driven.
constexpr int WALKERS = 1000;
constexpr float SPEED = 160;

/// What a C++ programmer would write.
class PlainWalk : public Node {
	GDCLASS(PlainWalk, Node)

public:
	std::vector<CharacterBody2D *> bodies;

	void _physics_process(double p_delta) override {
		for (CharacterBody2D *body : bodies) {
			// is_on_floor() tells what the last move_and_slide() found, so speed downwards builds
			// up only in the air: from 0 to about 16.3 after a frame of 1/60 s.
			const float fall = body->is_on_floor() ? 0 : body->get_velocity().y + 980 * (float)p_delta;
			body->set_velocity(Vector2(SPEED, fall));
			body->move_and_slide();
		}
	}

protected:
	static void _bind_methods() {}
};

template <typename T>
T *add_body(SceneTree *p_tree, const Vector2 &p_place, const Vector2 &p_size) {
	Ref<RectangleShape2D> rectangle;
	rectangle.instantiate();
	rectangle->set_size(p_size);
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(rectangle);
	T *body = memnew(T);
	body->add_child(shape);
	body->set_position(p_place);
	p_tree->get_root()->add_child(body);
	return body;
}

/// Nanoseconds and blocks for a frame, once everybody stands.
std::pair<double, double> cost_of_frames(const std::function<void(CharacterBody2D *)> &p_take) {
	SceneTree *tree = memnew(SceneTree);
	engine::start_main_loop(tree);
	add_body<StaticBody2D>(tree, Vector2(0, 10), Vector2(1e6, 20));
	for (int i = 0; i < WALKERS; i++) {
		// The body is 40 high, so its lower edge starts at -0.1, just above the floor's top at 0.
		// It is in the tree before p_take gets it, which add_sibling() in the plain run relies on.
		p_take(add_body<CharacterBody2D>(tree, Vector2((float)i * 60, -20.1f), Vector2(20, 40)));
	}
	// These frames let the bodies land and do their first-time work outside the measurement.
	for (int frame = 0; frame < 10; frame++) {
		engine::run_physics_frame();
	}
	const double time = bench::time_of(60, [] { engine::run_physics_frame(); });
	const uint64_t before = bench::allocations;
	for (int frame = 0; frame < 10; frame++) {
		engine::run_physics_frame();
	}
	const double blocks = (double)(bench::allocations - before) / 10;
	engine::end_main_loop();
	return {time / WALKERS, blocks / WALKERS};
}

} // namespace

BENCH("A character walks") {
	// The static registers the class once per process, before memnew makes a PlainWalk.
	[[maybe_unused]] static const bool known = (ClassDB::register_class<PlainWalk>(), true);
	const Ref<Resource> walk = ClassDB::instantiate("SCMoveCharacterAction");
	walk->set("direction", Vector2(1, 0));
	walk->set("speed", SPEED);
	const Ref<Resource> state = ClassDB::instantiate("SCMachineState");
	state->set("actions", Array::make(walk));
	const auto [module, module_blocks] = cost_of_frames([&](CharacterBody2D *p_body) {
		Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		machine->set("states", Array::make(state));
		machine->set("initial_state", state);
		p_body->add_child(machine);
	});
	PlainWalk *plain_walk = nullptr;
	const auto [plain, plain_blocks] = cost_of_frames([&](CharacterBody2D *p_body) {
		// Only the first body brings the node; the later ones just join its list.
		if (!plain_walk) {
			plain_walk = memnew(PlainWalk);
			p_body->add_sibling(plain_walk);
		}
		plain_walk->bodies.push_back(p_body);
	});
	// Blocks that the physics takes in both runs cancel out here.
	bench::print(module, plain, module_blocks - plain_blocks);
}
