// What Leave Marks does while a machine runs.
//
// The marks of one part are drawn as one thing, whoever lays them: a ring in which a new mark takes the place of the
// oldest.
#include "kinds/action_shapes.h"
#include "kinds/effects/leave_marks.h"
#include "world/dungeon_floor.h"
#include "world/new_nodes.h"
#include "world/own_copies.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include <algorithm>

namespace {

const StringName &last_point() { return SC_NAME("last"); }
/// Which way the last mark went.
const StringName &last_way() { return SC_NAME("way"); }
/// On the holder: the instance that the next mark is written into.
const StringName &next_mark() { return SC_NAME("next"); }

int marks_kept(Object *action) { return (int)std::clamp<int64_t>(SC_SETTING(action, marks_kept), 1, INT32_MAX); }

// ---- The ground ----

/// What lies under the part, but for the vehicle that it belongs to.
Dictionary ground_under(Node3D *part, uint32_t layers) {
	PhysicsDirectSpaceState3D *space = space_around(part);
	if (!space) {
		return Dictionary();
	}
	TypedArray<RID> vehicle;
	for (Node *node = part; node; node = node->get_parent()) {
		if (const auto *body = Object::cast_to<CollisionObject3D>(node)) {
			vehicle.push_back(body->get_rid());
		}
	}
	const Vector3 here = part->get_global_position();
	return space->intersect_ray(PhysicsRayQueryParameters3D::create(
			here + Vector3(0, 0.5f, 0), here - Vector3(0, 2.5f, 0), layers, vehicle));
}

// ---- The marks ----

Ref<MultiMesh> new_ring(int kept) {
	Ref<QuadMesh> quad;
	quad.instantiate();
	quad->set_size(Vector2(1, 1));
	quad->set_orientation(PlaneMesh::FACE_Y);
	Ref<MultiMesh> marks;
	marks.instantiate();
	marks->set_transform_format(MultiMesh::TRANSFORM_3D);
	marks->set_mesh(quad);
	marks->set_instance_count(kept);
	marks->set_visible_instance_count(0);
	return marks;
}

Ref<StandardMaterial3D> new_paint(const Color &colour) {
	Ref<StandardMaterial3D> paint;
	paint.instantiate();
	paint->set_albedo(colour);
	paint->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
	paint->set_cull_mode(BaseMaterial3D::CULL_DISABLED);
	paint->set_shading_mode(BaseMaterial3D::SHADING_MODE_PER_PIXEL);
	paint->set_roughness(1);
	return paint;
}

/// The node that shows the part's marks, made for the first of them. Null when there is nowhere to put it, and when the
/// game has thrown it out at once.
MultiMeshInstance3D *holder_of(SCMachineBase *machine, Object *action, Node3D *part) {
	const StringName &key = SC_NAME("tallowmere_marks");
	if (part->has_meta(key)) {
		// A copy of a part has the note of the first one.
		auto *known = Object::cast_to<MultiMeshInstance3D>(live_object(part->get_meta(key)));
		if (known && is_marked_for(part, known, key)) {
			return known;
		}
	}
	Node *parent = scene_around(part);
	parent = parent ? parent : machine->get_owner();
	parent = parent ? parent : part->get_parent();
	if (!parent) {
		return nullptr;
	}
	MultiMeshInstance3D *holder = memnew(MultiMeshInstance3D);
	holder->set_name("Marks " + String(part->get_name()));
	holder->set_multimesh(new_ring(marks_kept(action)));
	holder->set_material_override(new_paint(SC_SETTING(action, colour)));
	holder->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
	holder->set_as_top_level(true);
	// A mark would be drawn on its way there from the middle of the world.
	holder->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	holder->set_meta(next_mark(), 0);
	mark_for(part, holder, key);
	SCFloorOfMaker(part).take(holder);
	part->set_meta(key, holder);
	return Object::cast_to<MultiMeshInstance3D>(add_child_when_free(parent, holder));
}

/// The holder's ring with room for as many marks as the action keeps. One of another size loses what was laid.
Ref<MultiMesh> ring_of(MultiMeshInstance3D *holder, int kept) {
	Ref<MultiMesh> ring = holder->get_multimesh();
	if (ring.is_null()) {
		ring = new_ring(kept);
		holder->set_multimesh(ring);
		holder->set_meta(next_mark(), 0);
	} else if (ring->get_instance_count() != kept) {
		ring->set_instance_count(kept);
		ring->set_visible_instance_count(0);
		holder->set_meta(next_mark(), 0);
	}
	return ring;
}

/// A flat mark between two points on the ground. In a bend it is a little longer than the way, so that the trail has no gaps;
/// where it runs straight, that would be seen as a dark line.
Transform3D mark_between(
		const Vector3 &from, const Vector3 &to, const Vector3 &normal, float width, const Vector3 &way_before) {
	constexpr float ABOVE_GROUND = 0.03f, MOST_OVERLAP = 0.2f;
	const Vector3 way = to - from;
	const Vector3 along = way.normalized();
	const Vector3 across = normal.cross(along).normalized();
	const Vector3 up = along.cross(across).normalized();
	const float overlap = std::min(way_before.normalized().cross(along).length(), MOST_OVERLAP);
	Basis basis;
	basis.set_column(0, across * width);
	basis.set_column(1, up);
	basis.set_column(2, along * (way.length() + overlap * width));
	return Transform3D(basis, (from + to) / 2 + up * ABOVE_GROUND);
}

struct LeaveMarks final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->slot(index).erase(last_point());
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		auto *part = Object::cast_to<Node3D>(node);
		if (!part) {
			const int problem = node ? SCLeaveMarksAction::NOT_3D : SCLeaveMarksAction::NO_PART;
			warn_action_once(machine, action, index, SC_NAME("_warn_marks"), problem, node);
			return;
		}
		Dictionary memory = machine->slot(index);
		const Dictionary ground = ground_under(part, (uint32_t)(int64_t)SC_SETTING(action, ground_layers));
		if (ground.is_empty()) {
			memory.erase(last_point());
			return;
		}
		const Vector3 here = ground[SC_NAME("position")];
		if (!memory.has(last_point())) {
			memory[last_point()] = here;
			return;
		}
		const Vector3 last = memory[last_point()];
		const double spacing = std::max((double)SC_SETTING(action, spacing), 0.01);
		const double gone = last.distance_to(here);
		if (gone < spacing) {
			return;
		}
		memory[last_point()] = here;
		// A longer way was no drive but a teleport.
		constexpr double MOST_SPACINGS = 8, ALWAYS_A_DRIVE = 5;
		if (gone <= std::max(MOST_SPACINGS * spacing, ALWAYS_A_DRIVE)) {
			const Vector3 way_before = memory.get(last_way(), Vector3());
			memory[last_way()] = here - last;
			lay(machine, action, part,
					mark_between(last, here, ground[SC_NAME("normal")], (float)(double)SC_SETTING(action, width),
							way_before));
		}
	}

private:
	static void lay(SCMachineBase *machine, Object *action, Node3D *part, const Transform3D &mark) {
		MultiMeshInstance3D *holder = holder_of(machine, action, part);
		if (!holder) {
			return;
		}
		const int kept = marks_kept(action);
		const Ref<MultiMesh> ring = ring_of(holder, kept);
		const int next = std::clamp((int)holder->get_meta(next_mark(), 0), 0, kept - 1);
		ring->set_instance_transform(next, mark);
		holder->set_meta(next_mark(), (next + 1) % kept);
		ring->set_visible_instance_count(std::min(kept, std::max(ring->get_visible_instance_count(), 0) + 1));

		const Ref<StandardMaterial3D> paint = holder->get_material_override();
		const Color colour = SC_SETTING(action, colour);
		if (paint.is_valid() && paint->get_albedo() != colour) {
			paint->set_albedo(colour);
		}
	}
};

} // namespace

SC_NATIVES(leave_marks) { register_native_action<LeaveMarks>("leave_marks"); }
