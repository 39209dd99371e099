// Who lies in whom, and what is in the way.
//
// Only areas near which something has changed look again for what is in them. Signals run user code that may free any
// node, so whatever is told is told by ids.
#include "core/physics/space.hpp"

#include "core/frames.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <limits>

namespace engine {

namespace {

/// Counts the changes of all shapes.
uint64_t shape_changes = 0;

bool holds(const std::vector<uint64_t> &p_ids, uint64_t p_id) {
	return std::find(p_ids.begin(), p_ids.end(), p_id) != p_ids.end();
}

} // namespace

// What isn't a `Shape2D` is taken for a `Shape3D` unchecked, so callers must hand in one of the
// two.
Convex ShapeAccess::outline_of(const Ref<Resource> &p_shape) {
	if (const Shape2D *flat = Object::cast_to<Shape2D>(p_shape.ptr())) {
		return flat->outline();
	}
	return static_cast<const Shape3D *>(p_shape.ptr())->outline();
}
void ShapeAccess::changed(Resource *p_shape) {
	// Counted before the signal, so that a handler that searches a space already makes `refresh`
	// take the new outline.
	shape_changes++;
	p_shape->emit_changed();
}

// Solids.

Solid::Solid(Node *p_node, Kind p_kind, bool p_flat) :
		node(p_node), kind(p_kind), flat(p_flat), body(p_kind == Kind::BODY ? new Body(*this) : nullptr) {}
Solid::~Solid() { leave(false); }

Space &Solid::space() const { return Space::of(flat); }

// Between `step` and `bring_nodes` the body of one that keeps step is ahead of its node, and
// `reached` says where. Otherwise the node decides.
Transform3D Solid::place() const { return reached ? *reached : place_of_node(); }
Transform3D Solid::place_of_node() const {
	Transform3D place = flat ? upright(static_cast<const Node2D *>(node)->get_global_transform())
							 : static_cast<const Node3D *>(node)->get_global_transform();
	if (body && body->get_mode() == Body::Mode::RIGID) {
		// What the physics moves has no scale.
		place.basis.orthonormalize();
	}
	return place;
}

void Solid::put_node(const Transform3D &p_place) {
	// Moving the node can report back to this solid. The flag keeps `go_with_next_step` from
	// taking that for a new goal.
	putting_node = true;
	if (flat) {
		static_cast<Node2D *>(node)->set_global_transform(flattened(p_place));
	} else {
		static_cast<Node3D *>(node)->set_global_transform(p_place);
	}
	putting_node = false;
}

// The node's new place becomes the goal and the node goes back to `told`. The next `step` turns
// the goal into `reached`, which places the body there, and `bring_nodes` then lets the node
// follow. A second call before that step just replaces the goal.
void Solid::go_with_next_step() {
	if (putting_node || !in_world) {
		return;
	}
	goal = place_of_node();
	space().take_along(this);
	put_node(told);
}

void Solid::notification(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			// Whoever saw it come may have taken it out again.
			if (node->is_inside_tree() && (when_disabled != WhenDisabled::LEAVES || TreeAccess::enabled(node))) {
				join();
			}
			break;
		case Node::NOTIFICATION_EXIT_TREE: leave(true); break;
		case Node::NOTIFICATION_DISABLED:
		case Node::NOTIFICATION_ENABLED: follow_switch(); break;
		// Godot gives this notification the same number for 2D and 3D nodes, so one case serves
		// both worlds.
		case Node3D::NOTIFICATION_TRANSFORM_CHANGED: catch_up(); break;
		default: break;
	}
}

void Solid::join() {
	if (!in_world) {
		in_world = true;
		space().add(this);
	}
}
void Solid::leave(bool p_tell_at_once) {
	if (in_world) {
		// Cleared before the space is told, because `remove` sends signals and a handler that gets
		// back here must find nothing left to do.
		in_world = false;
		space().remove(this, p_tell_at_once);
	}
}

void Solid::set_when_disabled(WhenDisabled p_what) {
	when_disabled = p_what;
	follow_switch();
}
// May be called again at will: `join` and `leave` do nothing when the solid already is where it
// should be.
void Solid::follow_switch() {
	if (!node->is_inside_tree()) {
		return;
	}
	const bool enabled = TreeAccess::enabled(node);
	if (!enabled && when_disabled == WhenDisabled::LEAVES) {
		leave(false);
	} else {
		join();
	}
	if (body) {
		body->hold(!enabled && when_disabled == WhenDisabled::STANDS);
	}
}

void Solid::changed() {
	reshaped = true;
	if (in_world) {
		space().place_later(this);
	}
}
void Solid::catch_up() {
	// A stale solid is queued already. For the others the comparison also drops notices of moves
	// that the physics made itself, since `carry` has noted the new place by then.
	if (in_world && !stale && place() != placed_at) {
		space().place_later(this);
	}
}

void Solid::set_watching(bool p_watching) {
	if (watching == p_watching) {
		return;
	}
	watching = p_watching;
	// Placing an area anew queues it for a search, which is how one that starts to watch finds
	// what already lies in it. This needs `watching` to be set first.
	changed();
	if (body) {
		space().motion.renew_records(*this);
	}
	if (!p_watching) {
		space().tell_empty(this);
	}
}

bool Solid::may_meet(const Solid &p_other) const {
	// One mask that fits is enough here, whereas `each_near` asks for the mover's mask alone. An
	// exception on either side rules the pair out.
	return ((mask & p_other.layer) || (p_other.mask & layer)) && !holds(exceptions, p_other.node->get_instance_id()) &&
			!holds(p_other.exceptions, node->get_instance_id());
}

bool Solid::overlaps(const Solid &p_other, double p_gap) const {
	for (const Convex &part : parts) {
		for (const Convex &other : p_other.parts) {
			// The boxes are compared first to spare the costlier distance. It has to be less than
			// the gap, so with a gap of 0 solids that just touch don't overlap.
			if (part.box.grown(p_gap).meets(other.box) && gap_between(part, Point(), other).distance < p_gap) {
				return true;
			}
		}
	}
	return false;
}

std::vector<Node *> Solid::contents(Kind p_kind) const {
	std::vector<Node *> nodes;
	for (const uint64_t id : inside) {
		// An id may belong to a node that has left the world since it was told, so each is looked
		// up again.
		const Solid *other = space().solid_of(id);
		if (other && other->kind == p_kind) {
			nodes.push_back(other->node);
		}
	}
	return nodes;
}
bool Solid::contains(const Node *p_node) const { return p_node && holds(inside, p_node->get_instance_id()); }

int Solid::part_at(const Point &p_place) const {
	Convex spot;
	// A convex of a single point has distance 0 or less when it is on or in a part. Where parts
	// overlap, the first one wins.
	spot.points = {p_place};
	for (size_t i = 0; i < parts.size(); i++) {
		if (parts[i].box.meets({p_place, p_place}) && gap_between(spot, Point(), parts[i]).distance <= 0.0) {
			return (int)i;
		}
	}
	return -1;
}

uint32_t Solid::add_owner(Object *p_owner) {
	// Ids start at 1 and aren't given out again after a removal. Without shapes the new owner
	// changes nothing in the world yet, so `changed` isn't called.
	owners.push_back({++last_owner, p_owner ? p_owner->get_instance_id() : 0, Transform3D(), false, {}});
	return last_owner;
}
void Solid::remove_owner(uint32_t p_id) {
	if (owner(p_id)) {
		std::erase_if(owners, [&](const ShapeOwner &p_owner) { return p_owner.id == p_id; });
		changed();
	}
}
ShapeOwner *Solid::owner(uint32_t p_id) {
	const auto found =
			std::find_if(owners.begin(), owners.end(), [&](const ShapeOwner &p_owner) { return p_owner.id == p_id; });
	ERR_FAIL_COND_V_MSG(found == owners.end(), nullptr, "There is no shape owner with this id.");
	// Points into the vector, so it holds only until an owner is added or removed.
	return &*found;
}

// The space.

Space &Space::of(bool p_flat) {
	static Space solid(false), flat(true);
	return p_flat ? flat : solid;
}

Solid *Space::solid_of(uint64_t p_node) const {
	const auto found = by_node.find(p_node);
	return found == by_node.end() ? nullptr : found->second;
}

void Space::add(Solid *p_solid) {
	by_node[p_solid->node->get_instance_id()] = p_solid;
	p_solid->arrival = ++arrivals;
	// Both marks make the first `refresh` build the shapes and report the solid to the motion as
	// newly come.
	p_solid->reshaped = p_solid->came = true;
	areas += p_solid->kind == Solid::Kind::AREA;
	solids.push_back(p_solid);
	place_later(p_solid);
}
void Space::place_later(Solid *p_solid) {
	if (!p_solid->stale) {
		p_solid->stale = true;
		stale.push_back(p_solid);
	}
}

void Space::take_along(Solid *p_solid) {
	if (std::find(travelling.begin(), travelling.end(), p_solid) == travelling.end()) {
		travelling.push_back(p_solid);
	}
}

// Takes the solid out of every list before the first signal goes out, since handlers may search
// the space. Watchers nearby are queued by `search_around` and learn of it after the next step;
// with `p_tell_at_once` those that hold it hear of it here.
void Space::remove(Solid *p_solid, bool p_tell_at_once) {
	const uint64_t id = p_solid->node->get_instance_id();
	by_node.erase(id);
	std::erase(solids, p_solid);
	std::erase(travelling, p_solid);
	p_solid->goal = p_solid->reached = std::nullopt;
	std::erase(to_search, p_solid);
	areas -= p_solid->kind == Solid::Kind::AREA;
	p_solid->to_search = false;
	if (p_solid->stale) {
		std::erase(stale, p_solid);
		p_solid->stale = false;
	}
	if (p_solid->body) {
		motion.leave(*p_solid);
	}
	take_from_tree(*p_solid);
	search_around(p_solid->box);
	tell_empty(p_solid);
	if (!p_tell_at_once) {
		return;
	}
	// Collected as ids first, because the signals sent below may change `solids` or free a holder.
	std::vector<uint64_t> holders;
	for (const Solid *solid : solids) {
		if (solid->watching && holds(solid->inside, id)) {
			holders.push_back(solid->node->get_instance_id());
		}
	}
	for (const uint64_t holder : holders) {
		tell(holder, id, false);
	}
}

void Space::place(Solid &p_solid) {
	const Transform3D now = p_solid.place();
	// Lets the error below appear when a solid gets lost or comes in lost, but not again while it
	// stays so.
	const bool was_somewhere = p_solid.came || p_solid.placed_at.is_finite();
	p_solid.moved = p_solid.came || now != p_solid.placed_at;
	p_solid.placed_at = now;
	// Outlines about the node are kept from one placing to the next, and a mere move just carries
	// them to the new place. Disabled owners and empty outlines are left out.
	if (p_solid.reshaped) {
		p_solid.shapes.clear();
		for (const ShapeOwner &owner : p_solid.owners) {
			for (size_t i = 0; i < owner.shapes.size() && !owner.disabled; i++) {
				Convex shape = ShapeAccess::outline_of(owner.shapes[i]).placed(owner.place);
				if (!shape.points.empty()) {
					p_solid.shapes.push_back(std::move(shape));
				}
			}
		}
	}
	if (was_somewhere && !now.is_finite()) {
		ERR_PRINT(described(p_solid.node) + " is at a place that is no number. The physics leaves it out until it is " +
				"put somewhere else.");
	}
	// Searched around before and after the parts move, so that areas at the old place notice the
	// leaving and those at the new place the coming.
	search_around(p_solid.box);
	put_parts(p_solid);
	search_around(p_solid.box);
	if (p_solid.kind == Solid::Kind::AREA) {
		search_later(p_solid);
	}
}

void Space::put_parts(Solid &p_solid) {
	p_solid.box = Box();
	// Parts are written into slots that exist already, which reuses their memory. An empty one
	// doesn't advance `count`, so the next shape overwrites it, and the rest is cut off at the
	// end.
	p_solid.parts.resize(p_solid.shapes.size());
	size_t count = 0;
	for (size_t i = 0; i < p_solid.shapes.size() && p_solid.placed_at.is_finite(); i++) {
		Convex &part = p_solid.parts[count];
		p_solid.shapes[i].place(p_solid.placed_at, part);
		p_solid.box = p_solid.box.with(part.box);
		count += !part.points.empty();
	}
	p_solid.parts.resize(count);
	// Without a sound box the solid leaves the tree, so that searches don't find it until it is
	// placed well again.
	if (p_solid.box.is_sound()) {
		reserve(p_solid, p_solid.box);
	} else {
		p_solid.parts.clear();
		p_solid.box = Box();
		take_from_tree(p_solid);
	}
}
void Space::reserve(Solid &p_solid, const Box &p_box) {
	if (!p_box.is_sound()) {
		return;
	}
	if (p_solid.in_tree == BoxTree::NONE) {
		p_solid.in_tree = tree.add(&p_solid, p_box);
	} else {
		tree.move(p_solid.in_tree, p_box);
	}
}
void Space::take_from_tree(Solid &p_solid) {
	if (p_solid.in_tree != BoxTree::NONE) {
		tree.remove(p_solid.in_tree);
		p_solid.in_tree = BoxTree::NONE;
	}
}

void Space::refresh() {
	// The counter covers the shapes of both worlds and doesn't say which one changed, so every
	// solid here builds its shapes anew.
	if (shapes_seen != shape_changes) {
		shapes_seen = shape_changes;
		for (Solid *solid : solids) {
			solid->changed();
		}
	}
	if (stale.empty()) {
		return;
	}
	for (Solid *solid : stale) {
		place(*solid);
	}
	// A second pass, so that the motion hears of changes when all stale solids already stand at
	// their new places. The marks are cleared after it has read them.
	for (Solid *solid : stale) {
		if (solid->body && solid->reshaped) {
			motion.changed(*solid);
		}
		if (solid->body && solid->moved) {
			motion.moved(*solid, solid->came);
		}
		solid->stale = solid->reshaped = solid->came = false;
	}
	stale.clear();
}

// The solid is looked up by the id taken beforehand, as the pointer may be dead after `put_node`.
// A stale one is left to the next `refresh`. Noting the new place here keeps the move from
// counting as one made by code.
void Space::carry(Solid &p_solid, const Transform3D &p_place) {
	const uint64_t id = p_solid.node->get_instance_id();
	p_solid.put_node(p_place);
	// The node may have told game code, which may have done anything.
	if (solid_of(id) == &p_solid && !p_solid.stale) {
		search_around(p_solid.box);
		p_solid.placed_at = p_solid.place();
		put_parts(p_solid);
		search_around(p_solid.box);
	}
}

// Overlaps.

void Space::search_later(Solid &p_watcher) {
	if (p_watcher.watching && !p_watcher.to_search) {
		p_watcher.to_search = true;
		to_search.push_back(&p_watcher);
	}
}
void Space::search_around(const Box &p_box) {
	// Without areas in the world there is nobody to queue, which spares the walk through the tree.
	if (!areas) {
		return;
	}
	// Queues areas just by their box; whether something really lies in them is left to
	// `find_overlaps`.
	tree.each_on_way(p_box, Point(), [&](void *p_solid) {
		Solid &solid = *static_cast<Solid *>(p_solid);
		if (solid.kind == Solid::Kind::AREA) {
			search_later(solid);
		}
	});
}

// Compares each queued area with what its box meets and writes the result to `found`. Nothing is
// signalled here: where `found` differs from `inside`, the id goes to `news` for `tell_overlaps`.
void Space::find_overlaps() {
	refresh();
	for (Solid *area : to_search) {
		area->to_search = false;
		area->found.clear();
		for (const Solid *other : solids_on_way(area->box)) {
			const bool counts = other->kind == Solid::Kind::BODY || other->monitorable;
			// The area's mask alone decides, not the other's. Bodies count in any case, areas if
			// they are `monitorable`.
			if (other != area && counts && (area->mask & other->layer) && area->overlaps(*other, 0.0)) {
				area->found.push_back(other->node->get_instance_id());
			}
		}
		note_news(*area);
	}
	to_search.clear();
}
void Space::found(Solid &p_body, std::vector<uint64_t> &r_ids) {
	// What came first is told first, so that a game goes the same way each time.
	std::sort(
			r_ids.begin(), r_ids.end(), [&](uint64_t p_a, uint64_t p_b) { return arrival_of(p_a) < arrival_of(p_b); });
	p_body.found.swap(r_ids);
	note_news(p_body);
}
void Space::note_news(Solid &p_watcher) {
	// Order counts too, so a watcher may be queued though it holds the same nodes. `tell_overlaps`
	// then finds nothing to tell.
	if (p_watcher.found != p_watcher.inside) {
		news.push_back(p_watcher.node->get_instance_id());
	}
}

uint64_t Space::arrival_of(uint64_t p_node) const {
	const Solid *solid = solid_of(p_node);
	return solid ? solid->arrival : 0;
}

void Space::tell(uint64_t p_watcher, uint64_t p_other, bool p_entered) {
	static const StringName body_signals[] = {"body_exited", "body_entered"};
	static const StringName area_signals[] = {"area_exited", "area_entered"};
	Solid *watcher = solid_of(p_watcher);
	// Asked of the object database and not of the space, because a node that is leaving is out of
	// `by_node` already and its exit must still be told. For the same reason its class says
	// whether it is an area.
	Object *other = ObjectDB::get_instance(p_other);
	if (!watcher || !other || holds(watcher->inside, p_other) == p_entered) {
		return;
	}
	// Changed before the signal, so that a handler that asks for the contents sees them as just
	// told.
	if (p_entered) {
		watcher->inside.push_back(p_other);
	} else {
		std::erase(watcher->inside, p_other);
	}
	// A handler can lead to another signal of the same watcher. Putting the old value back,
	// instead of false, keeps the flag up until the outermost one is done.
	const bool before = watcher->telling;
	watcher->telling = true;
	const bool is_area = other->is_class(watcher->flat ? "Area2D" : "Area3D");
	watcher->node->emit_signal(is_area ? area_signals[p_entered] : body_signals[p_entered], other);
	if (Solid *still = solid_of(p_watcher)) {
		still->telling = before;
	}
}

void Space::tell_overlaps() {
	std::vector<uint64_t> watchers;
	watchers.swap(news);
	std::sort(watchers.begin(), watchers.end(),
			[&](uint64_t p_a, uint64_t p_b) { return arrival_of(p_a) < arrival_of(p_b); });
	for (const uint64_t id : watchers) {
		const Solid *watcher = solid_of(id);
		if (!watcher) {
			continue;
		}
		// Copies, because handlers may change both lists or free the watcher. Exits go out before
		// entries, and one that has left the world since the search isn't told as entering.
		const std::vector<uint64_t> found = watcher->found;
		const std::vector<uint64_t> before = watcher->inside;
		for (const uint64_t other : before) {
			if (!holds(found, other)) {
				tell(id, other, false);
			}
		}
		for (const uint64_t other : found) {
			if (solid_of(other)) {
				tell(id, other, true);
			}
		}
	}
}

void Space::tell_empty(Solid *p_watcher) {
	static const StringName body_exited("body_exited"), area_exited("area_exited");
	std::vector<uint64_t> before;
	// Emptied first, so that handlers find nothing inside any more. If one of them frees the
	// watcher, `there` ends the signals.
	before.swap(p_watcher->inside);
	Node *node = p_watcher->node;
	const Watched there(node);
	for (const uint64_t id : before) {
		const Solid *other = there.still_here() ? solid_of(id) : nullptr;
		if (other) {
			node->emit_signal(other->kind == Solid::Kind::AREA ? area_exited : body_exited, other->node);
		}
	}
}

// What is in the way.

const std::vector<Solid *> &Space::solids_on_way(const Box &p_box, const Point &p_motion) {
	refresh();
	// The list is shared by all searches of this space, so a nested search would overwrite it. The
	// tree's order depends on how it was built; sorting by arrival makes results repeatable.
	on_way.clear();
	tree.each_on_way(p_box, p_motion, [&](void *p_solid) { on_way.push_back(static_cast<Solid *>(p_solid)); });
	std::sort(on_way.begin(), on_way.end(),
			[](const Solid *p_a, const Solid *p_b) { return p_a->arrival < p_b->arrival; });
	return on_way;
}

/// Calls with each pair of a part of the mover and a part of a body that it may meet.
template <typename F>
void Space::each_near(const Solid &p_mover, const Box &p_box, const Point &p_motion, F p_call) {
	const uint64_t id = p_mover.node->get_instance_id();
	for (Solid *solid : solids_on_way(p_box, p_motion)) {
		if (solid == &p_mover || solid->kind == Solid::Kind::AREA || !(p_mover.mask & solid->layer) ||
				holds(solid->exceptions, id) || holds(p_mover.exceptions, solid->node->get_instance_id())) {
			continue;
		}
		for (const Convex &part : p_mover.parts) {
			for (const Convex &other : solid->parts) {
				p_call(*solid, part, other);
			}
		}
	}
}

// Steps along the motion, each time by as much as the distance surely leaves free, until a part is
// near enough. With a gap of 1, a motion of 10 straight at a wall and a distance of 6, `hair` is
// 0.05 and the first step goes to (6 - 1 + 0.0375) / 10 = 0.50375. There the distance is 0.9625,
// below 0.975, so that fraction is the meeting.
bool Space::find_meeting(
		Solid &p_mover, const Point &p_offset, const Point &p_motion, double p_gap, Meeting &r_meeting) {
	constexpr int MOST_STEPS = 32;
	p_mover.catch_up();
	refresh();
	r_meeting = Meeting();
	const double length = p_motion.length();
	if (length == 0.0 || p_mover.parts.empty()) {
		return false;
	}
	// Whoever leans on a wall meets it each time, however gently.
	const double hair = std::min(length, p_gap * 0.05);
	each_near(p_mover, p_mover.box.moved(p_offset).grown(p_gap), p_motion,
			[&](Solid &p_solid, const Convex &p_part, const Convex &p_other) {
				double fraction = 0.0;
				for (int step = 0; step < MOST_STEPS; step++) {
					const Gap gap = gap_between(p_part, p_offset + p_motion * fraction, p_other);
					const double speed = -p_motion.dot(gap.normal);
					// Moving along the surface or away from it isn't a meeting, even when they are
					// closer than the gap. It also keeps the division below from a speed of 0.
					if (speed <= 1e-6 * length) {
						return;
					}
					if (gap.distance < p_gap - hair * 0.5) {
						r_meeting = {&p_solid, gap.normal, gap.place, fraction, p_gap - gap.distance};
						return;
					}
					// Aims a little past the limit tested above, so each step gets on by at least
					// a quarter of `hair`.
					fraction += (gap.distance - p_gap + hair * 0.75) / speed;
					// The fraction starts at 1, so this drops what lies beyond the motion as well
					// as what comes later than a meeting already found.
					if (fraction >= r_meeting.fraction) {
						return;
					}
				}
			});
	return r_meeting.with;
}

bool Space::find_nearest(Solid &p_mover, const Point &p_offset, double p_gap, Meeting &r_meeting) {
	p_mover.catch_up();
	refresh();
	r_meeting = Meeting();
	if (p_mover.parts.empty()) {
		return false;
	}
	double least = p_gap;
	each_near(p_mover, p_mover.box.moved(p_offset).grown(p_gap), Point(),
			[&](Solid &p_solid, const Convex &p_part, const Convex &p_other) {
				const Gap gap = gap_between(p_part, p_offset, p_other);
				// Starting at the gap and asking for less, this leaves out what is just at the
				// gap. On a tie the one that arrived first stays.
				if (gap.distance < least) {
					least = gap.distance;
					r_meeting = {&p_solid, gap.normal, gap.place, 0.0, p_gap - gap.distance};
				}
			});
	return r_meeting.with;
}

// Its share of a frame.

void Space::step(double p_delta) {
	for (Solid *solid : travelling) {
		// From here on `place` answers with the goal, so the `refresh` below puts the body there
		// while its node still waits.
		solid->reached = std::exchange(solid->goal, std::nullopt);
		place_later(solid);
	}
	refresh();
	if (p_delta > 0.0) {
		motion.step(p_delta);
	} else {
		motion.forget_forces();
	}
	find_overlaps();
}

void Space::bring_nodes() {
	for (Solid *solid : travelling) {
		// Taken out before the node moves, so that `place` follows the node again when its notices
		// arrive.
		if (const std::optional<Transform3D> there = std::exchange(solid->reached, std::nullopt)) {
			solid->told = *there;
			solid->put_node(*there);
		}
	}
	// One that was given a new goal meanwhile stays on the list for the next step.
	std::erase_if(travelling, [](const Solid *p_solid) { return !p_solid->goal; });
}

static void move_bodies(double p_delta) {
	SceneTree *tree = TreeAccess::current_tree();
	if (!tree) {
		return;
	}
	// Nodes tell of their moves late; this makes them do so now, so that the step starts from
	// where they are.
	TreeAccess::tell_moved_nodes(tree);
	for (const bool flat : {false, true}) {
		if (tree->is_paused()) {
			// Forces given during a pause are dropped, so that they don't pile up and act at once
			// afterwards.
			Space::of(flat).motion.forget_forces();
		} else {
			Space::of(flat).step(p_delta);
		}
	}
}
static void tell_touches(double p_delta) {
	const SceneTree *tree = TreeAccess::current_tree();
	for (const bool flat : {false, true}) {
		if (tree && !tree->is_paused()) {
			// Nodes are brought first, so that handlers of the signals find them where the
			// overlaps were seen.
			Space::of(flat).bring_nodes();
			Space::of(flat).tell_overlaps();
			Space::of(flat).motion.tell_sleep();
		}
	}
}

// Set up while the program or library loads, which is what enters both functions into the frame.
static const bool added = [] {
	add_to_frames(Moment::TELL_TOUCHES, tell_touches);
	add_to_frames(Moment::MOVE_BODIES, move_bodies);
	return true;
}();

} // namespace engine
