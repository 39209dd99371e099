// The navigation maps: each world has one, and the regions in that world give it ground.
//
// What changes is taken in once for each physics frame, after the nodes ran.
#pragma once

#include "core/navigation/ground.hpp"

#include <godot_cpp/classes/node.hpp>

#include <functional>

namespace engine {

using namespace godot;

/// A node's share in the map of its world.
class Region {
public:
	uint32_t layers = 1;
	bool enabled = true;

	/// The call adds the node's polygons as they lie in the world.
	Region(const Node *p_node, std::function<void(Ground &)> p_lay);
	~Region();
	Region(const Region &) = delete;

	void join(const RID &p_map);
	void leave();
	/// To be called after anything about it has changed.
	void changed();
	uint64_t get_id() const { return id; }

private:
	friend class NavigationMap;
	const uint64_t id;
	const std::function<void(Ground &)> lay;
	RID map;
};

class NavigationMap {
public:
	/// Null with an error where there is none.
	static NavigationMap *of(const RID &p_map);
	/// A world's map, made when it is first asked for. Edges of neighbouring regions join over this gap.
	static RID of_world(const Object *p_world, double p_gap);
	static void forget_world(const Object *p_world);

	/// How often it has changed. At 0 nothing is known yet.
	uint32_t get_iteration() const { return iteration; }
	const Ground &get_ground() const { return ground; }
	const std::vector<uint64_t> &get_regions() const { return known_regions; }

	static void take_in_changes();

private:
	friend class Region;
	static NavigationMap *find(const RID &p_map);

	double gap = 0.0;
	uint32_t iteration = 0;
	bool has_changed = true;
	std::vector<const Region *> regions;
	std::vector<uint64_t> known_regions;
	Ground ground;
};

/// Calls once in the next physics frame, after the maps have changed, if the object is still there.
void call_after_maps(const Object *p_object, void (*p_call)(Object *p_object));

} // namespace engine
