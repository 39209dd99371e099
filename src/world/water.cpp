// Which areas are water, and who is in them; see the header.
#include "world/water.h"

#include "common/names.h"
#include "common/twins.h"
#include "common/words.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

Node *water_of(Node *node) {
	if (!node || is_area(node)) {
		return node;
	}
	for (int i = 0; i < node->get_child_count(true); i++) {
		Node *child = node->get_child(i, true);
		if (is_area(child) && child->is_in_group(SC_NAME("water"))) {
			return child;
		}
	}
	return nullptr;
}

bool is_monitoring(const Node *water) {
	if (const Area2D *flat = Object::cast_to<Area2D>(water)) {
		return flat->is_monitoring();
	}
	const Area3D *deep = Object::cast_to<Area3D>(water);
	return deep && deep->is_monitoring();
}

std::vector<Node *> waters_in_level(const SCMachineBase *machine) {
	std::vector<Node *> waters;
	if (machine && machine->is_inside_tree()) {
		const Array group = machine->get_tree()->get_nodes_in_group(SC_NAME("water"));
		for (int64_t i = 0; i < group.size(); i++) {
			Node *node = Object::cast_to<Node>(group[i]);
			if (is_monitoring(node)) {
				waters.push_back(node);
			}
		}
	}
	return waters;
}

void let_water_notice(Node *water, const Node *body) {
	constexpr uint32_t FIRST_LAYER = 1;
	uint32_t layers = FIRST_LAYER;
	with_twin<CollisionObject2D, CollisionObject3D>(
			const_cast<Node *>(body), [&](const auto *object) { layers = object->get_collision_layer(); });
	with_twin<CollisionObject2D, CollisionObject3D>(water, [&](auto *area) {
		const uint32_t mask = area->get_collision_mask();
		// Not one that the designer has chosen. Several swimmers may each have a layer of their own.
		const bool is_ours =
				mask == FIRST_LAYER || (int64_t)area->get_meta(SC_NAME("tallowmere_notices"), FIRST_LAYER) == mask;
		if (is_ours && !(layers & mask)) {
			area->set_collision_mask(mask | layers);
			area->set_meta(SC_NAME("tallowmere_notices"), mask | layers);
		}
	});
}

// ---- Who is in which water ----

SCWaters waters_at(SCMachineBase *machine, const NodePath &path) {
	SCWaters waters;
	if (path.is_empty()) {
		waters.all = waters_in_level(machine);
		waters.problem = waters.all.empty() ? SCWaters::NO_WATER : SCWaters::NONE;
	} else {
		Node *node = machine_node_at(machine, path), *water = water_of(node);
		if (is_monitoring(water)) {
			waters.all.push_back(water);
		} else {
			waters.problem = water ? SCWaters::NOT_MONITORING : SCWaters::NOT_WATER;
			waters.about = water ? water : node;
		}
	}
	return waters;
}

String water_problem_in_words(int problem, const Node *about) {
	switch (problem) {
		case SCWaters::NO_WATER:
			return "there is no water in the level. Water is an Area2D or Area3D in the group water, as a Terrain's "
				   "lake or sea is. Put your own water's Area in the group water, or pick it under Water.";
		case SCWaters::NOT_WATER:
			return vformat("%s is not water and holds none. Pick an Area2D or Area3D under Water, or a Terrain with a "
						   "lake or sea.",
					about ? name_of(about) : String("Water points at nothing, so it"));
		case SCWaters::NOT_MONITORING:
			return vformat("%s has Monitoring off, so it cannot tell who is in it. Tick Monitoring on it.",
					about ? name_of(about) : String("the water"));
		case SCWaters::NO_PLACE:
			return vformat("%s, so it is never in the water. Pick a 2D or 3D node under Who.",
					about ? vformat("%s has no place in the world", name_of(about)) : String("Who points at nothing"));
		default: return String();
	}
}

bool can_be_in_water(const Node *node) {
	return node && node->is_inside_tree() && (Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node));
}

bool is_covered(Node *water, Node *thing) {
	const bool is_flat = Object::cast_to<Area2D>(water);
	if (!(is_flat ? (Node *)Object::cast_to<CollisionObject2D>(thing) : Object::cast_to<CollisionObject3D>(thing))) {
		return false;
	}
	if (!is_area(thing)) {
		let_water_notice(water, thing);
	}
	const bool covered = is_listed(water, thing);
	// Its own list is a step old, so in a level's first state nobody would be in the water.
	return knows_what_it_holds(water, thing) || covered ? covered : held_now(water, is_area(thing)).has(thing);
}

namespace {

double top_of(const Rect2 &box) { return -box.position.y; }
double top_of(const AABB &box) { return box.position.y + box.size.y; }
double bottom_of(const Rect2 &box) { return -(box.position.y + box.size.y); }
double bottom_of(const AABB &box) { return box.position.y; }

template <typename Solid, typename Box, typename Place>
bool measure(Place *who, Solid *water, SCWaterLevels &r_levels) {
	Box pool, body;
	body.position = who->get_global_position();
	if (!box_of_shapes(water, pool)) {
		return false;
	}
	if (Solid *solid = Object::cast_to<Solid>(who)) {
		if (!is_covered(water, solid)) {
			return false;
		}
		box_of_shapes(solid, body);
	} else if (!pool.has_point(body.position)) {
		return false;
	}
	r_levels = {top_of(pool), bottom_of(body), top_of(body)};
	return true;
}

} // namespace

bool measure_in_water(Node *who, Node *water, SCWaterLevels &r_levels) {
	Node2D *flat = Object::cast_to<Node2D>(who);
	if (Area2D *pool = Object::cast_to<Area2D>(water)) {
		return flat && measure<CollisionObject2D, Rect2>(flat, pool, r_levels);
	}
	Node3D *deep = Object::cast_to<Node3D>(who);
	Area3D *lake = Object::cast_to<Area3D>(water);
	return deep && lake && measure<CollisionObject3D, AABB>(deep, lake, r_levels);
}
