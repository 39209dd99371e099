// Keeps the navigation maps of all worlds.
#include "core/navigation/maps.hpp"

#include "core/frames.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <unordered_map>

namespace engine {

namespace {

/// By the number of their world.
std::unordered_map<uint64_t, NavigationMap> &maps() {
	// Allocated with new and not deleted, so the table still exists when static objects are
	// destroyed at exit and a Region destroyed then can still look up its map.
	static auto *const all = new std::unordered_map<uint64_t, NavigationMap>;
	return *all;
}

struct Waiting {
	uint64_t object;
	void (*call)(Object *);
};
std::vector<Waiting> &waiting() {
	static auto *const calls = new std::vector<Waiting>;
	return *calls;
}

void navigate(double p_delta) {
	NavigationMap::take_in_changes();
	// The list is emptied before the first call runs. A call that registers itself again with
	// call_after_maps() lands in the fresh list and runs in the next frame, and the loop isn't
	// disturbed.
	for (const Waiting &each : std::exchange(waiting(), {})) {
		if (Object *object = ObjectDB::get_instance(each.object)) {
			each.call(object);
		}
	}
}
// Initialising this constant is what registers navigate(). The value itself isn't read.
const bool added = (add_to_frames(Moment::NAVIGATE, navigate), true);

} // namespace

void call_after_maps(const Object *p_object, void (*p_call)(Object *)) {
	waiting().push_back({p_object->get_instance_id(), p_call});
}

// Maps.

NavigationMap *NavigationMap::find(const RID &p_map) {
	const auto found = maps().find(p_map.get_id());
	return found == maps().end() ? nullptr : &found->second;
}
NavigationMap *NavigationMap::of(const RID &p_map) {
	NavigationMap *map = find(p_map);
	ERR_FAIL_NULL_V_MSG(map, nullptr, "There is no navigation map with this RID.");
	return map;
}

RID NavigationMap::of_world(const Object *p_world, double p_gap) {
	const uint64_t id = p_world->get_instance_id();
	// The first call makes the entry, later calls only replace the gap. A map with a new gap isn't
	// marked as changed, so the gap takes effect at the next rebuild.
	maps()[id].gap = p_gap;
	// The RID carries the instance id of the world, which is also the key in maps(), so find()
	// needs no second table.
	return RID::_from_id(id);
}
// Regions keep only the RID of their map. When they leave later, find() gives null and they skip
// the list that went with the map.
void NavigationMap::forget_world(const Object *p_world) { maps().erase(p_world->get_instance_id()); }

void NavigationMap::take_in_changes() {
	for (auto &[world, map] : maps()) {
		// The flag starts as true, so a new map reaches iteration 1 on its first pass even without
		// regions.
		if (!std::exchange(map.has_changed, false)) {
			continue;
		}
		map.iteration++;
		map.known_regions.clear();
		map.ground = Ground();
		for (const Region *region : map.regions) {
			// Disabled regions are listed too, they only add no polygons.
			map.known_regions.push_back(region->id);
			if (region->enabled) {
				region->lay(map.ground);
			}
		}
		// Joining waits until all regions have laid their polygons, since the edges to be joined
		// can belong to different regions.
		map.ground.join(map.gap);
	}
}

// Regions.

Region::Region(const Node *p_node, std::function<void(Ground &)> p_lay) :
		id(p_node->get_instance_id()), lay(std::move(p_lay)) {}
// The map holds plain pointers to its regions, so a region has to take itself out before it goes.
Region::~Region() { leave(); }

void Region::join(const RID &p_map) {
	// A region that is in another map has to leave() first: only the newest RID is kept, and the
	// older map would hold on to the pointer.
	map = p_map;
	if (NavigationMap *joined = NavigationMap::find(map)) {
		joined->regions.push_back(this);
		joined->has_changed = true;
	}
}
void Region::leave() {
	// Has to come before the RID is cleared, because the map is found by it.
	changed();
	if (NavigationMap *left = NavigationMap::find(map)) {
		std::erase(left->regions, this);
	}
	map = RID();
}
void Region::changed() {
	if (NavigationMap *changed = NavigationMap::find(map)) {
		changed->has_changed = true;
	}
}

} // namespace engine
