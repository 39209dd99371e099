// Events wait for the next physics frame. There each goes to every pickable object of the 2D world below the pointer.
#include "core/physics/picking.hpp"

#include "core/frames.hpp"
#include "core/physics/space.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>

#include <algorithm>

namespace engine {

namespace {

struct WaitingEvent {
	uint64_t viewport;
	Ref<InputEventMouse> event;
	bool covered;
};

struct Picking {
	std::vector<WaitingEvent> waiting;
	/// Objects that the pointer is over.
	std::vector<uint64_t> hovered;
};
Picking &picking() {
	static Picking *const one = new Picking;
	return *one;
}

CollisionObject2D *object_with(uint64_t p_id) {
	return Object::cast_to<CollisionObject2D>(ObjectDB::get_instance(p_id));
}

struct Picked {
	uint64_t object;
	int shape;
};
std::vector<Picked> objects_at(Viewport *p_viewport, const Vector2 &p_place) {
	std::vector<Picked> picked;
	Space::of(true).each_solid([&](Solid &p_solid) {
		const CollisionObject2D *object = static_cast<const CollisionObject2D *>(p_solid.node);
		if (!object->is_pickable() || object->get_viewport() != p_viewport || !object->can_process() ||
				!object->is_visible_in_tree()) {
			return;
		}
		const Point there(object->get_canvas_transform().affine_inverse().xform(p_place));
		const int shape = p_solid.part_at(there);
		if (shape >= 0) {
			picked.push_back({object->get_instance_id(), shape});
		}
	});
	return picked;
}

void hover(Viewport *p_viewport, const std::vector<Picked> &p_now) {
	static const StringName entered("mouse_entered"), exited("mouse_exited");
	const auto is_over = [&](uint64_t p_id) {
		return std::any_of(p_now.begin(), p_now.end(), [&](const Picked &p_one) { return p_one.object == p_id; });
	};
	const std::vector<uint64_t> before = picking().hovered;
	for (const uint64_t id : before) {
		CollisionObject2D *object = object_with(id);
		const bool elsewhere = object && object->is_inside_tree() && object->get_viewport() != p_viewport;
		if (elsewhere || is_over(id)) {
			continue;
		}
		std::erase(picking().hovered, id);
		if (object) {
			object->emit_signal(exited);
		}
	}
	for (const Picked &one : p_now) {
		if (std::find(before.begin(), before.end(), one.object) != before.end()) {
			continue;
		}
		if (CollisionObject2D *object = object_with(one.object)) {
			picking().hovered.push_back(one.object);
			object->emit_signal(entered);
		}
	}
}

void pick(double p_delta) {
	static const StringName input_event("input_event");
	std::vector<WaitingEvent> events;
	events.swap(picking().waiting);
	for (const WaitingEvent &waiting : events) {
		Viewport *viewport = Object::cast_to<Viewport>(ObjectDB::get_instance(waiting.viewport));
		if (!viewport || !viewport->is_inside_tree()) {
			continue;
		}
		const std::vector<Picked> picked =
				waiting.covered ? std::vector<Picked>() : objects_at(viewport, waiting.event->get_position());
		const Watched there(viewport);
		hover(viewport, picked);
		for (const Picked &one : picked) {
			CollisionObject2D *object = object_with(one.object);
			if (object && there.still_here()) {
				object->emit_signal(input_event, viewport, waiting.event, one.shape);
			}
		}
	}
}

const bool added = (add_to_frames(Moment::PICK, pick), true);

} // namespace

void pick_later(Viewport *p_viewport, const Ref<InputEvent> &p_event, bool p_covered) {
	const Ref<InputEventMouse> mouse = p_event;
	if (mouse.is_valid()) {
		picking().waiting.push_back({p_viewport->get_instance_id(), mouse, p_covered});
	}
}

} // namespace engine
