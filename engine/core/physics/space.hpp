// What lies in a world, what is inside what, and what is in the way.
//
// Each collision object has a `Solid`, which tells the space of its world where it is and what it is made of. After the
// nodes ran in a physics frame, `step` moves the bodies and looks who lies in whom; before they run in the next one,
// `tell_overlaps` says so with signals. A world in which nothing moves costs nothing.
#pragma once

#include "core/physics/box_tree.hpp"
#include "core/physics/motion.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <optional>
#include <unordered_map>

namespace engine {

using namespace godot;

class Space;

/// Shapes that one node gave to a collision object.
struct ShapeOwner {
	uint32_t id = 0;
	uint64_t owner = 0;
	Transform3D place;
	bool disabled = false;
	std::vector<Ref<Resource>> shapes;
};

/// The physics of one collision object.
class Solid {
public:
	enum class Kind { AREA, BODY };
	/// What becomes of it while its node can't process, numbered as nodes do.
	enum class WhenDisabled { LEAVES, STANDS, GOES_ON };

	Node *const node;
	const Kind kind;
	const bool flat;
	/// Null for an area.
	const std::unique_ptr<Body> body;
	uint32_t layer = 1;
	uint32_t mask = 1;
	/// An area that other areas notice.
	bool monitorable = false;
	/// Bodies that it passes through.
	std::vector<uint64_t> exceptions;

	Solid(Node *p_node, Kind p_kind, bool p_flat);
	~Solid();
	Solid(const Solid &) = delete;

	/// Follows the node into the tree and out of it, off and on, and from place to place.
	void notification(int p_what);
	/// To be called after anything here has changed.
	void changed();
	void set_when_disabled(WhenDisabled p_what);
	/// Makes sure that it is where its node is now. Nodes tell of their moves later.
	void catch_up();
	/// False also for one at a place that is no number.
	bool is_in_world() const { return in_world && placed_at.is_finite(); }
	/// Of its node, unless that is still to follow.
	Transform3D place() const;
	Space &space() const;

	// A body that keeps step with the physics.

	void node_came() { told = place_of_node(); }
	/// Its node was put somewhere, but goes back until the physics has got there.
	void go_with_next_step();

	/// Whether it notices what it touches.
	void set_watching(bool p_watching);
	bool is_watching() const { return watching; }
	/// Signals about the contents are being sent just now.
	bool is_telling() const { return telling; }
	/// What it was told to hold, in the order of arrival.
	std::vector<Node *> contents(Kind p_kind) const;
	bool contains(const Node *p_node) const;

	/// Whether one of the two looks for the other.
	bool may_meet(const Solid &p_other) const;
	/// Whether they are nearer than a gap.
	bool overlaps(const Solid &p_other, double p_gap) const;
	/// The number of its shape at a place in the world, or -1.
	int part_at(const Point &p_place) const;

	uint32_t add_owner(Object *p_owner);
	void remove_owner(uint32_t p_id);
	/// Null and an error when there is none.
	ShapeOwner *owner(uint32_t p_id);
	const std::vector<ShapeOwner> &get_owners() const { return owners; }
	/// Its shapes as they stand in the world.
	const std::vector<Convex> &get_parts() const { return parts; }

private:
	friend class Space;
	friend class Motion;
	bool in_world = false;
	bool watching = false;
	bool telling = false;
	WhenDisabled when_disabled = WhenDisabled::LEAVES;
	uint32_t last_owner = 0;
	/// Its number among all that ever came into the world.
	uint64_t arrival = 0;

	/// For one that keeps step: where its node stands, where that was put since, and where the last step has taken the body.
	Transform3D told;
	std::optional<Transform3D> goal, reached;
	bool putting_node = false;

	/// Its shapes aren't placed yet where they are now. Then: it has other shapes or layers, has come just now, or was
	/// moved by code.
	bool stale = false;
	bool reshaped = false;
	bool came = false;
	bool moved = false;
	std::vector<ShapeOwner> owners;
	/// Its shapes about its node, the same in the world, the box around them, and the place that they were put to.
	std::vector<Convex> shapes;
	std::vector<Convex> parts;
	Box box;
	int in_tree = BoxTree::NONE;
	Transform3D placed_at;

	/// Ids of the nodes inside, as told, and as the last step found them.
	std::vector<uint64_t> inside;
	std::vector<uint64_t> found;
	bool to_search = false;

	void join();
	void leave(bool p_tell_at_once);
	void follow_switch();
	Transform3D place_of_node() const;
	void put_node(const Transform3D &p_place);
};

/// What a moved body met.
struct Meeting {
	Solid *with = nullptr;
	Point normal;
	Point place;
	/// The share of the motion that was free.
	double fraction = 1.0;
	double depth = 0.0;
};

class Space {
public:
	/// How its bodies move.
	Motion motion;

	explicit Space(bool p_flat) : motion(*this, p_flat) {}
	static Space &of(bool p_flat);

	void add(Solid *p_solid);
	/// Nodes that leave the tree are told of at once, others after the next step.
	void remove(Solid *p_solid, bool p_tell_at_once);
	/// To be called after it has moved or has other shapes.
	void place_later(Solid *p_solid);
	/// For a body that keeps step and has somewhere to go.
	void take_along(Solid *p_solid);
	/// Null for a node that isn't in this world.
	Solid *solid_of(uint64_t p_node) const;

	/// All that are in the world now, brought up to date. The call must not change the world.
	template <typename F>
	void each_solid(F p_call) {
		refresh();
		for (Solid *solid : solids) {
			p_call(*solid);
		}
	}

	/// All that a box may meet on a straight way, or where it is, in the order of their arrival. The list holds until the
	/// next search or change.
	const std::vector<Solid *> &solids_on_way(const Box &p_box, const Point &p_motion = Point());

	/// Moves the bodies on and finds out who lies in whom.
	void step(double p_delta);
	/// Puts the nodes of bodies that keep step where those are by now.
	void bring_nodes();
	void tell_overlaps();
	/// Signals at once that nothing is inside any more.
	void tell_empty(Solid *p_watcher);

	/// The first body in the way of one that is to be moved from an offset on. What is closer than half the gap counts
	/// as met, so that a body that rests at the gap can move along what it rests on.
	bool find_meeting(Solid &p_mover, const Point &p_offset, const Point &p_motion, double p_gap, Meeting &r_meeting);
	/// The body that is nearest to it or deepest in it, if it is closer than the gap.
	bool find_nearest(Solid &p_mover, const Point &p_offset, double p_gap, Meeting &r_meeting);

private:
	friend class Motion;
	/// In the order of their arrival.
	std::vector<Solid *> solids;
	std::vector<Solid *> stale;
	std::vector<Solid *> on_way;
	/// Bodies that keep step, and their nodes with them.
	std::vector<Solid *> travelling;
	BoxTree tree;
	std::unordered_map<uint64_t, Solid *> by_node;
	uint64_t arrivals = 0;
	/// How many areas there are.
	int areas = 0;
	uint64_t shapes_seen = 0;
	/// Areas around which something has changed, and ids of watchers that don't hold any more what they were told.
	std::vector<Solid *> to_search;
	std::vector<uint64_t> news;

	void refresh();
	void place(Solid &p_solid);
	void put_parts(Solid &p_solid);
	/// Searches find a solid anywhere in the box.
	void reserve(Solid &p_solid, const Box &p_box);
	void take_from_tree(Solid &p_solid);
	/// Puts a body's node where the physics has moved it.
	void carry(Solid &p_solid, const Transform3D &p_place);

	void search_later(Solid &p_watcher);
	void search_around(const Box &p_box);
	void find_overlaps();
	/// What a body touches, which `Motion` knows.
	void found(Solid &p_body, std::vector<uint64_t> &r_ids);
	void note_news(Solid &p_watcher);
	uint64_t arrival_of(uint64_t p_node) const;
	void tell(uint64_t p_watcher, uint64_t p_other, bool p_entered);
	template <typename F>
	void each_near(const Solid &p_mover, const Box &p_box, const Point &p_motion, F p_call);
};

/// How shapes tell the space what they look like.
struct ShapeAccess {
	static Convex outline_of(const Ref<Resource> &p_shape);
	/// To be called after a shape has another size. Whoever uses it is placed anew.
	static void changed(Resource *p_shape);
};

} // namespace engine
