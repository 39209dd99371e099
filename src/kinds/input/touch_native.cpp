// What Touch Count and Pinch do while a machine runs. Touch Gesture stands in touch_gesture_native.cpp.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/input/fingers.h"
#include "kinds/input/touch.h"
#include "world/cameras.h"
#include "world/mouse_looking.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace {

// ---- Touch Count ----

struct TouchCount final : SCReadingAction {
	using enum SCTouchCountAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(machine, action, index, NO_VARIABLE);
			return;
		}
		if (!machine->is_inside_tree()) {
			return;
		}
		const Variant now = machine->get_value(store_in);
		if (!is_null_or_freed(now) && !is_number(now)) {
			warn(machine, action, index, NO_NUMBER, now);
			return;
		}
		const Dictionary fingers = fingers_down(machine);
		const bool without_mouse = !(bool)SC_SETTING(action, mouse_counts) && fingers.has(MOUSE_FINGER);
		store_count(machine, store_in, fingers.size() - without_mouse);
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, SCTouchCountAction::Problem which,
			const Variant &now = Variant()) {
		warn_action_once(machine, action, index, SC_NAME("_warn_touch_count"), which, now);
	}
};

// ---- Pinch ----
//
// The zoom is counted in times the camera's first view, which the camera itself remembers: so it goes on where it was in
// the next state, and means the same to every action that zooms this camera.

struct Zoom {
	double zoom = 1;
	/// The two fingers, and how far they were apart at first and last, in pixels.
	Vector2i fingers;
	double first_spread = 0;
	std::optional<double> spread;
	/// What the camera showed first.
	Variant start;

	static void each(auto &&field) {
		field(SC_NAME("zoom"), &Zoom::zoom);
		field(SC_NAME("fingers"), &Zoom::fingers);
		field(SC_NAME("first_spread"), &Zoom::first_spread);
		field(SC_NAME("spread"), &Zoom::spread);
		field(SC_NAME("start"), &Zoom::start);
	}
};

struct Pinch final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		listen_to_fingers(machine);
		(void)wheel_turned(machine);
		Zoom &memory = machine->memory<Zoom>(index);
		memory.spread.reset();
		const bool zooms_camera = SC_SETTING(action, zoom_the_camera);
		Node *node = node_for_path(machine, SC_SETTING(action, camera_path));
		double zoom = stored_zoom(machine, SC_SETTING(action, store_zoom_in));
		if (const double seen = remember_first_view(node, memory); seen == 0) {
			if (zooms_camera) {
				action->call(SC_NAME("_warn_pinch"), machine, index, node);
			}
		} else if (zooms_camera) {
			zoom = seen;
		}
		memory.zoom = zoom;
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!machine->is_inside_tree()) {
			return;
		}
		Zoom &memory = machine->memory<Zoom>(index);
		const double limits[] = {SC_SETTING(action, most_zoomed_out), SC_SETTING(action, most_zoomed_in)};
		const auto [least, most] = std::minmax(limits[0], limits[1]);
		const double times =
				times_by_wheel(machine, SC_SETTING(action, wheel_step)) * times_by_fingers(machine, memory);
		const bool zooms_camera = SC_SETTING(action, zoom_the_camera);
		if (times != 1 && zooms_camera) {
			// Others zoom the camera, too, such as a button that leads back to the whole map.
			const double seen = remember_first_view(node_for_path(machine, SC_SETTING(action, camera_path)), memory);
			memory.zoom = seen > 0 ? seen : memory.zoom;
		}
		// Nothing grows out of nothing, so it never gets that small.
		const double zoom = std::max(std::clamp(memory.zoom * times, least, most), LEAST);
		if (Math::is_equal_approx(std::exchange(memory.zoom, zoom), zoom)) {
			return;
		}
		if (zooms_camera) {
			show(node_for_path(machine, SC_SETTING(action, camera_path)), memory.start, zoom);
		}
		store(machine, SC_SETTING(action, store_zoom_in), zoom);
	}

private:
	static constexpr double LEAST = 0.0001;
	/// Two fingers that pinch come down within so many seconds.
	static constexpr double LAND_TOGETHER = 0.3;

	static double stored_zoom(SCMachineBase *machine, const StringName &variable) {
		const double held = variable.is_empty() ? 0 : finite_or_zero(as_number(machine->get_value(variable)));
		return held > 0 ? held : 1;
	}

	/// Gives what the camera shows now in times its first view; 0 for what is no camera.
	static double remember_first_view(Node *node, Zoom &memory) {
		Camera2D *flat = Object::cast_to<Camera2D>(node);
		Camera3D *deep = Object::cast_to<Camera3D>(node);
		if (!flat && !deep) {
			return 0;
		}
		const StringName &key = SC_NAME("tallowmere_pinch_first_view");
		if (!node->has_meta(key)) {
			node->set_meta(key, flat ? Variant(flat->get_zoom()) : Variant(view_width(deep)));
		}
		const Variant first = node->get_meta(key);
		memory.start = first;
		return flat ? flat->get_zoom().x / std::max((double)to_vector2(first).x, LEAST)
					: as_number(first) / std::max(view_width(deep), LEAST);
	}

	/// The two fingers that came first. The mouse never pinches. A thumb that steered already as the next finger came goes on
	/// with that, and so do two that each steer a stick. Where the other thumb looks around, none that steers pinches. Beside
	/// a thumb that looks or steers, one on a button presses that; but a map of buttons is pinched on them, too.
	static std::optional<Vector2i> pinching(const Dictionary &fingers) {
		const bool is_looked_around = is_looked_around_with_mouse();
		bool thumbs_play = is_looked_around;
		for (const Variant &press : fingers.values()) {
			thumbs_play |= Dictionary(press).has(steering());
		}
		std::vector<std::pair<double, int64_t>> down;
		for (const Variant &finger : fingers.keys()) {
			const Dictionary press = fingers[finger];
			const bool does_other_things =
					(is_looked_around && press.has(steering())) || (thumbs_play && button_taking(press));
			if ((int64_t)finger != MOUSE_FINGER && !does_other_things) {
				down.emplace_back(press["since"], finger);
			}
		}
		std::sort(down.begin(), down.end());
		const auto steers = [&](size_t place) { return Dictionary(fingers[down[place].second]).has(steering()); };
		size_t first = 0;
		while (first + 1 < down.size() && steers(first) && down[first + 1].first - down[first].first > LAND_TOGETHER) {
			first++;
		}
		if (first + 1 >= down.size() || (steers(first) && steers(first + 1))) {
			return {};
		}
		return Vector2i((int32_t)down[first].second, (int32_t)down[first + 1].second);
	}

	static double times_by_fingers(const SCMachineBase *machine, Zoom &memory) {
		const Dictionary fingers = fingers_down(machine);
		const std::optional<Vector2i> two = fingers.size() < 2 ? std::nullopt : pinching(fingers);
		if (!two) {
			memory.spread.reset();
			return 1;
		}
		Dictionary one = fingers[two->x], other = fingers[two->y];
		const double now = Vector2(one["where"]).distance_to(other["where"]);
		// Other two than before begin anew.
		if (!memory.spread || memory.fingers != *two) {
			memory.first_spread = now;
			memory.spread = now;
			memory.fingers = *two;
		}
		if (std::abs(now - memory.first_spread) > STILL_WITHIN) {
			one[has_pinched()] = true;
			other[has_pinched()] = true;
			note_pinch();
		}
		const double before = *std::exchange(memory.spread, now);
		return before > 1 ? now / before : 1;
	}

	static double times_by_wheel(const SCMachineBase *machine, double step) {
		return step > 0 && !Math::is_equal_approx(step, 1) ? std::pow(step, wheel_turned(machine)) : 1;
	}

	static void show(Node *camera, const Variant &first, double zoom) {
		if (Camera2D *flat = Object::cast_to<Camera2D>(camera); flat && first.get_type() == Variant::VECTOR2) {
			flat->set_zoom(Vector2(first) * (float)zoom);
		} else if (Camera3D *deep = Object::cast_to<Camera3D>(camera); deep && is_number(first)) {
			set_view_width(deep, (double)first / zoom);
		}
	}
};

} // namespace

SC_NATIVES(touch) {
	register_native_action<TouchCount>("touch_count");
	register_native_action<Pinch>("pinch");
}
