// Two stacks on the engine's main thread: its own, and one for the tests. Wherever a test has to wait for the engine, it
// gives way, and goes on where the engine has just done what it waited for:
//
// - Between two turns. At the end of one, the engine is handed an input event, which it delivers before the next turn, as
//   it does with a player's. In the frame callback itself a test would be too early: the frame's number hasn't moved yet.
// - Behind a physics frame, when the scene tree says that it begins with the idle frame.
// - At the game's end, when there is no tree any more.
//
// Time is simulated (clock.h), so the engine finds exactly as many physics frames due as a test wants.
#include "turns.h"

#include "clock.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <sys/mman.h>
#include <ucontext.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

using namespace godot;

namespace {

enum class Place { BETWEEN_TURNS, BEHIND_PHYSICS, AT_THE_END };

struct Stack {
	ucontext_t context;
	const void *bottom = nullptr;
	size_t size = 0;
};

Stack engine_stack, test_stack;
Stack *current = &engine_stack;

Place place = Place::BETWEEN_TURNS, awaited = Place::BETWEEN_TURNS;
int (*tests)();
bool are_over = false;

/// The input event that stands for "between two turns". A test may send others of its class.
Ref<InputEventAction> baton;
/// Ticks a second when the current turn began, which is what its rest is counted in.
double ticks_then = 60;
/// How long that turn is, in microseconds.
uint64_t turn_length = 0;
/// In microseconds. The engine makes no idle frame shorter than one, and rounds that.
constexpr uint64_t SHORTEST_TURN = 2;
/// By how much a physics frame is due, so that it never is a hair too early.
constexpr uint64_t MARGIN = 20;

/// What the game set, while a single idle frame needs other values.
struct Pace {
	double time_scale;
	int ticks;
};
std::optional<Pace> game_pace;

void go_to(Stack &r_next) {
	Stack &here = *current;
	current = &r_next;
#ifdef __SANITIZE_ADDRESS__
	void *fake_stack;
	__sanitizer_start_switch_fiber(&fake_stack, r_next.bottom, r_next.size);
#endif
	swapcontext(&here.context, &r_next.context);
#ifdef __SANITIZE_ADDRESS__
	__sanitizer_finish_switch_fiber(fake_stack, nullptr, nullptr);
#endif
}

SceneTree *scene_tree() { return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()); }

void begin_tests() {
#ifdef __SANITIZE_ADDRESS__
	__sanitizer_finish_switch_fiber(nullptr, &engine_stack.bottom, &engine_stack.size);
#endif
	const int failed = tests();
	if (!engine::has_ended()) {
		scene_tree()->quit(failed);
	}
	engine::leave();
}

void make_test_stack() {
	test_stack.size = 64 << 20;
	void *bottom =
			mmap(nullptr, test_stack.size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
	if (bottom == MAP_FAILED) {
		std::perror("No stack for the tests");
		std::abort();
	}
	// One that runs over ends here and not in what lies below.
	mprotect(bottom, 4096, PROT_NONE);
	test_stack.bottom = bottom;
	getcontext(&test_stack.context);
	test_stack.context.uc_stack.ss_sp = bottom;
	test_stack.context.uc_stack.ss_size = test_stack.size;
	makecontext(&test_stack.context, &begin_tests, 0);
}

void engine_is_at(Place p_place) {
	place = p_place;
	if (!are_over && (awaited == p_place || p_place == Place::AT_THE_END)) {
		go_to(test_stack);
	}
}

void hear_window_input(const Ref<InputEvent> &p_event) {
	if (p_event.ptr() == baton.ptr()) {
		engine_is_at(Place::BETWEEN_TURNS);
	}
}

void begin_idle_frame() {
	if (game_pace) {
		Engine::get_singleton()->set_time_scale(game_pace->time_scale);
		Engine::get_singleton()->set_physics_ticks_per_second(game_pace->ticks);
		game_pace.reset();
	}
	if (awaited == Place::BEHIND_PHYSICS) {
		engine_is_at(Place::BEHIND_PHYSICS);
	}
}

void end_turn() {
	if (baton.is_null()) {
		baton.instantiate();
		scene_tree()->get_root()->connect("window_input", callable_mp_static(&hear_window_input));
		scene_tree()->connect("process_frame", callable_mp_static(&begin_idle_frame));
		make_test_stack();
	}
	if (awaited == Place::BETWEEN_TURNS && !are_over) {
		Input::get_singleton()->parse_input_event(baton);
	}
}

void end_game() {
	engine_is_at(Place::AT_THE_END);
	baton.unref();
}

/// From the tests' stack: lets the engine go on until it is there.
void wait_for(Place p_place) {
	if (current != &test_stack) {
		std::fputs("A test can't step the engine from within one of its steps.\n", stderr);
		std::abort();
	}
	awaited = p_place;
	go_to(engine_stack);
}

/// Behind a physics frame, the turn's idle frame is still to come.
void finish_turn() {
	if (place == Place::BEHIND_PHYSICS) {
		wait_for(Place::BETWEEN_TURNS);
	}
}

void begin_turn(uint64_t p_usec) {
	ticks_then = Engine::get_singleton()->get_physics_ticks_per_second();
	turn_length = p_usec;
	stage_clock::move(p_usec);
}

} // namespace

bool engine::has_ended() { return place == Place::AT_THE_END; }

bool engine::iterate(double p_seconds) {
	finish_turn();
	if (!has_ended()) {
		// Up, so that 30 frames are never a hair short of half a second.
		begin_turn((uint64_t)std::ceil(p_seconds * 1e6));
		wait_for(Place::BETWEEN_TURNS);
	}
	return has_ended();
}

bool engine::run_idle_frame(double p_seconds) {
	// The one that waits behind a physics frame will do, when it is as long.
	const bool is_waiting = place == Place::BEHIND_PHYSICS && std::abs(p_seconds * 1e6 - turn_length) < 2 * MARGIN;
	finish_turn();
	if (is_waiting) {
		return has_ended();
	}
	if (!has_ended()) {
		Engine *engine = Engine::get_singleton();
		game_pace = {engine->get_time_scale(), engine->get_physics_ticks_per_second()};
		engine->set_time_scale(game_pace->time_scale * p_seconds / (SHORTEST_TURN * 1e-6));
		// Then no physics frame is due.
		engine->set_physics_ticks_per_second(1);
		begin_turn(SHORTEST_TURN);
		wait_for(Place::BETWEEN_TURNS);
	}
	return has_ended();
}

bool engine::run_physics_frame() {
	finish_turn();
	if (!has_ended()) {
		Engine *engine = Engine::get_singleton();
		const double tick = 1.0 / engine->get_physics_ticks_per_second();
		const double passed = engine->get_physics_interpolation_fraction() / ticks_then;
		begin_turn((uint64_t)std::ceil(std::max(0.0, tick - passed) * 1e6) + MARGIN);
		wait_for(Place::BEHIND_PHYSICS);
	}
	return has_ended();
}

GDExtensionMainLoopCallbacks engine::main_loop_callbacks(int (*p_tests)()) {
	tests = p_tests;
	return {nullptr, &end_game, &end_turn};
}

void engine::leave() {
	are_over = true;
	// The engine's end waits for threads that nap.
	stage_clock::let_go();
	go_to(engine_stack);
	std::abort();
}
