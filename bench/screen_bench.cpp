// Machines that ask in every frame where things show on the screen. The figures are for one of them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/variant/typed_array.hpp>

using namespace godot;

namespace {

// Compares machines that ask about the screen in idle frames with loops that put the same
// questions to the viewport or the camera. The crowds are laid out so that neighbours fall on
// opposite sides of an edge, left and right of the screen's in 2D, before and behind the camera in
// 3D. Thus both answers, yes and no, are part of what is timed.
constexpr double FRAME = 1.0 / 60.0;
constexpr int ASKING = 1000, NAMED = 500;

void run_frame() { engine::run_idle_frame(FRAME); }

Array on_screen() {
	return Array::make(bench::make("SCCheckAction",
			{{"run_mode", 1}, {"condition", bench::make("SCOnScreenCondition", {})}, {"true_event", "seen"}}));
}
/// Every other one is in sight.
Vector3 place_in_3d(int p_number) { return Vector3(0, 0, (float)(p_number % 2 ? 1 + p_number : -1 - p_number)); }

} // namespace

BENCH("Asking whether a 2D node is on the screen") {
	// Number 3 stands at x = 3 and number 4 at x = -5, beyond the left edge.
	const bench::Crowd<> crowd(ASKING, on_screen(), [](int i) { return Vector2((float)(i % 2 ? i : -1 - i), 10); });
	const auto ask_plainly = [&] {
		for (const Node2D *body : crowd.bodies) {
			bench::keep(body->is_visible_in_tree() &&
					body->get_viewport_rect().has_point(body->get_global_transform_with_canvas().get_origin()));
		}
	};
	bench::compare(20, &run_frame, ask_plainly, ASKING);
}

BENCH("Asking whether a 3D node is on the screen") {
	// An unturned camera looks along negative z, so the even numbers are ahead of it: 0 is at z =
	// -1, while 1 is behind at z = 2.
	Camera3D *camera = memnew(Camera3D);
	const bench::Crowd<Node3D> crowd(ASKING, on_screen(), &place_in_3d, camera);
	const auto ask_plainly = [&] {
		for (const Node3D *body : crowd.bodies) {
			// Fetched anew for every node, as if each asked on its own.
			const TypedArray<Plane> edges = camera->get_frustum();
			bool seen = body->is_visible_in_tree();
			for (int i = 0; seen && i < edges.size(); i++) {
				// The planes face outwards, so a point is inside when it lies in front of none of
				// them. The loop stops at the first plane that rules it out.
				seen = ((Plane)edges[i]).distance_to(body->get_global_position()) <= 0;
			}
			bench::keep(seen);
		}
	};
	bench::compare(20, &run_frame, ask_plainly, ASKING);
}

BENCH("Keeping the point over a head") {
	Camera3D *camera = memnew(Camera3D);
	const Array find = Array::make(bench::make("SCWorldToScreenAction", {{"store_in_front_in", "in_front"}}));
	const bench::Crowd<Node3D> crowd(NAMED, find, &place_in_3d, camera);
	const auto find_plainly = [&] {
		for (const Node3D *body : crowd.bodies) {
			const Vector3 place = body->get_global_position();
			bench::keep(camera->unproject_position(place));
			// A point behind the camera gets a place on the screen as well, so only this question
			// tells the two apart.
			bench::keep(camera->is_position_behind(place));
		}
	};
	bench::compare(20, &run_frame, find_plainly, NAMED);
}
