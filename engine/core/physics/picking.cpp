// Events wait for the next physics frame. There each goes to every pickable object of the 2D world below the pointer, and
// to the one of the 3D world that the camera sees first there.
#include "core/physics/picking.hpp"

#include "core/frames.hpp"
#include "core/physics/crossing.hpp"
#include "core/physics/space.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>

#include <algorithm>

namespace engine {

namespace {

// The viewport is kept by its id, not by a pointer, since it may be freed before the frame in
// which pick looks it up again.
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
// Made on first use and never deleted, so it is there for whoever calls, however early or late in
// the life of the program.
Picking &picking() {
	static Picking *const one = new Picking;
	return *one;
}

// Null when the object is gone. The cast is not checked, so only ids of nodes may be passed.
Node *object_with(uint64_t p_id) { return static_cast<Node *>(ObjectDB::get_instance(p_id)); }

// An object of 0 means that nothing was found.
struct Picked {
	uint64_t object = 0;
	int shape = 0;
	/// In the 3D world, where the pointer meets it and how its surface lies there.
	Point place = {};
	// Both stay zero for 2D objects, whose signal doesn't carry them.
	Point normal = {};
};

template <typename T>
bool hears(const T *p_object, const Viewport *p_viewport) {
	return p_object->get_viewport() == p_viewport && p_object->can_process() && p_object->is_visible_in_tree();
}

void pick_flat(const Viewport *p_viewport, const Vector2 &p_place, std::vector<Picked> &r_picked) {
	Space::of(true).each_solid([&](Solid &p_solid) {
		const CollisionObject2D *object = static_cast<const CollisionObject2D *>(p_solid.node);
		if (!object->is_pickable() || !hears(object, p_viewport)) {
			return;
		}
		// The transform is asked of each object, because canvas layers in one viewport can be
		// scrolled or scaled differently.
		const Point there(object->get_canvas_transform().affine_inverse().xform(p_place));
		const int shape = p_solid.part_at(there);
		if (shape >= 0) {
			r_picked.push_back({object->get_instance_id(), shape});
		}
	});
}

void pick_first_seen(const Viewport *p_viewport, const Vector2 &p_place, std::vector<Picked> &r_picked) {
	const Camera3D *camera = p_viewport->get_camera_3d();
	if (!camera) {
		return;
	}
	const Point from(camera->project_ray_origin(p_place));
	const Ray ray(from, from + Point(camera->project_ray_normal(p_place)) * camera->get_far());
	Picked first;
	double nearest = 1.0;
	for (const Solid *solid : Space::of(false).solids_on_way(ray.start.box, ray.motion)) {
		const CollisionObject3D *object = static_cast<const CollisionObject3D *>(solid->node);
		// What is skipped here doesn't hide what lies behind it either.
		if (!object->is_ray_pickable() || !hears(object, p_viewport)) {
			continue;
		}
		const std::vector<Convex> &parts = solid->get_parts();
		for (size_t i = 0; i < parts.size(); i++) {
			Entry entry;
			if (enters(ray, parts[i], entry) && entry.share < nearest) {
				nearest = entry.share;
				first = {object->get_instance_id(), (int)i, from + ray.motion * nearest, entry.normal};
			}
		}
	}
	if (first.object) {
		r_picked.push_back(first);
	}
}

std::vector<Picked> objects_at(const Viewport *p_viewport, const Vector2 &p_place) {
	std::vector<Picked> picked;
	pick_flat(p_viewport, p_place, picked);
	pick_first_seen(p_viewport, p_place, picked);
	return picked;
}

// Compares what was hovered with what is picked now. With A and B before, and B and C now, A is
// told that the pointer left, B hears nothing and C is told that it came. Exits are sent before
// entries.
void hover(Viewport *p_viewport, const std::vector<Picked> &p_now) {
	static const StringName entered("mouse_entered"), exited("mouse_exited");
	const auto is_over = [&](uint64_t p_id) {
		return std::any_of(p_now.begin(), p_now.end(), [&](const Picked &p_one) { return p_one.object == p_id; });
	};
	// A copy, since the list itself changes in both loops below.
	const std::vector<uint64_t> before = picking().hovered;
	for (const uint64_t id : before) {
		Node *object = object_with(id);
		// One viewport's event says nothing about objects in another, so those stay hovered.
		const bool elsewhere = object && object->is_inside_tree() && object->get_viewport() != p_viewport;
		if (elsewhere || is_over(id)) {
			continue;
		}
		// Taken off the list before the signal, and also when the object is gone and nobody is
		// left to tell.
		std::erase(picking().hovered, id);
		if (object) {
			object->emit_signal(exited);
		}
	}
	for (const Picked &one : p_now) {
		if (std::find(before.begin(), before.end(), one.object) != before.end()) {
			continue;
		}
		// Looked up only now, as a handler of an earlier signal may have freed it.
		if (Node *object = object_with(one.object)) {
			picking().hovered.push_back(one.object);
			object->emit_signal(entered);
		}
	}
}

// The two worlds have different signals: 2D objects get the viewport, 3D ones the camera with
// place and normal. An object that was freed since the picking gets none.
void hand_over(const Ref<InputEventMouse> &p_event, const Picked &p_to, Viewport *p_viewport) {
	static const StringName input_event("input_event");
	Node *object = object_with(p_to.object);
	if (Object::cast_to<CollisionObject2D>(object)) {
		object->emit_signal(input_event, p_viewport, p_event, p_to.shape);
	} else if (object) {
		object->emit_signal(input_event, p_viewport->get_camera_3d(), p_event, Vector3(p_to.place),
				Vector3(p_to.normal), p_to.shape);
	}
}

void pick(double p_delta) {
	std::vector<WaitingEvent> events;
	// Handlers may cause new events while these are handed out. Those go to the emptied list and
	// wait for the next call, so the loop's own list never changes.
	events.swap(picking().waiting);
	for (const WaitingEvent &waiting : events) {
		Viewport *viewport = Object::cast_to<Viewport>(ObjectDB::get_instance(waiting.viewport));
		if (!viewport || !viewport->is_inside_tree()) {
			continue;
		}
		// With nothing picked, a covered pointer still goes through hover, which sends the exits.
		const std::vector<Picked> picked =
				waiting.covered ? std::vector<Picked>() : objects_at(viewport, waiting.event->get_position());
		// Set up before hover sends the first signals, because any handler may remove the viewport
		// that the later ones are given.
		const Watched there(viewport);
		hover(viewport, picked);
		for (const Picked &one : picked) {
			if (there.still_here()) {
				hand_over(waiting.event, one, viewport);
			}
		}
	}
}

// Runs while the program loads, just to have pick registered; the value itself has no meaning.
const bool added = (add_to_frames(Moment::PICK, pick), true);

} // namespace

void pick_later(Viewport *p_viewport, const Ref<InputEvent> &p_event, bool p_covered) {
	const Ref<InputEventMouse> mouse = p_event;
	// The reference is empty for events of any other kind, which are dropped here.
	if (mouse.is_valid()) {
		picking().waiting.push_back({p_viewport->get_instance_id(), mouse, p_covered});
	}
}

} // namespace engine
