// Who lies in whom, and what is in the way.
//
// Overlaps: solids are sorted along x, so that each meets only those whose extents reach it. Signals run user code that
// may free any node, so whatever is told is told by ids.
// Moving: the gap between two shapes never shrinks faster than at first, so a body may advance by what the gap allows at
// its speed, over and over until the gap is used up or stops shrinking.
#include "core/physics/space.hpp"

#include "core/frames.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <limits>

namespace engine {

namespace {

/// Bodies that touch rest a little apart.
constexpr double TOUCH_FLAT = 0.08 * 1.5;
constexpr double TOUCH_SOLID = 0.001 * 1.5;

/// Counts the changes of all shapes.
uint64_t shape_changes = 0;

bool holds(const std::vector<uint64_t> &p_ids, uint64_t p_id) {
	return std::find(p_ids.begin(), p_ids.end(), p_id) != p_ids.end();
}

Transform3D place_of(const Solid &p_solid) {
	return p_solid.flat ? upright(static_cast<const CanvasItem *>(p_solid.node)->get_global_transform())
						: static_cast<const Node3D *>(p_solid.node)->get_global_transform();
}

} // namespace

Convex ShapeAccess::outline_of(const Ref<Resource> &p_shape) {
	if (const Shape2D *flat = Object::cast_to<Shape2D>(p_shape.ptr())) {
		return flat->outline();
	}
	return static_cast<const Shape3D *>(p_shape.ptr())->outline();
}
void ShapeAccess::changed(Resource *p_shape) {
	shape_changes++;
	p_shape->emit_changed();
}

// Solids.

Solid::~Solid() { leave(false); }

Space &Solid::space() const { return Space::of(flat); }

void Solid::notification(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			if (!removed_when_disabled || TreeAccess::enabled(node)) {
				join();
			}
			break;
		case Node::NOTIFICATION_EXIT_TREE: leave(true); break;
		case Node::NOTIFICATION_DISABLED:
			if (removed_when_disabled) {
				leave(false);
			}
			break;
		case Node::NOTIFICATION_ENABLED:
			if (node->is_inside_tree()) {
				join();
			}
			break;
		case Node3D::NOTIFICATION_TRANSFORM_CHANGED: changed(); break;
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
		in_world = false;
		space().remove(this, p_tell_at_once);
	}
}

void Solid::changed() {
	if (in_world) {
		space().place_later(this);
	}
}
void Solid::catch_up() {
	if (in_world && !stale && place_of(*this) != placed_at) {
		changed();
	}
}

void Solid::set_removed_when_disabled(bool p_removed) {
	removed_when_disabled = p_removed;
	if (!node->is_inside_tree() || TreeAccess::enabled(node)) {
		return;
	}
	if (p_removed) {
		leave(false);
	} else {
		join();
	}
}

void Solid::set_watching(bool p_watching) {
	if (watching == p_watching) {
		return;
	}
	watching = p_watching;
	changed();
	if (!p_watching) {
		space().tell_empty(this);
	}
}

std::vector<Node *> Solid::contents(Kind p_kind) const {
	std::vector<Node *> nodes;
	for (const uint64_t id : inside) {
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
	spot.points = {p_place};
	for (size_t i = 0; i < parts.size(); i++) {
		if (parts[i].box.meets({p_place, p_place}) && gap_between(spot, Point(), parts[i]).distance <= 0.0) {
			return (int)i;
		}
	}
	return -1;
}

uint32_t Solid::add_owner(Object *p_owner) {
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
	return &*found;
}

// The space.

Space &Space::of(bool p_flat) {
	static Space spaces[2];
	return spaces[p_flat];
}

Solid *Space::solid_of(uint64_t p_node) const {
	const auto found = by_node.find(p_node);
	return found == by_node.end() ? nullptr : found->second;
}

void Space::add(Solid *p_solid) {
	by_node[p_solid->node->get_instance_id()] = p_solid;
	p_solid->arrival = ++arrivals;
	solids.push_back(p_solid);
	place_later(p_solid);
}
void Space::place_later(Solid *p_solid) {
	has_changed = true;
	if (!p_solid->stale) {
		p_solid->stale = true;
		stale.push_back(p_solid);
	}
}

void Space::remove(Solid *p_solid, bool p_tell_at_once) {
	const uint64_t id = p_solid->node->get_instance_id();
	by_node.erase(id);
	std::erase(solids, p_solid);
	if (p_solid->stale) {
		std::erase(stale, p_solid);
		p_solid->stale = false;
	}
	take_from_tree(*p_solid);
	has_changed = true;
	tell_empty(p_solid);
	if (!p_tell_at_once) {
		return;
	}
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
	p_solid.stale = false;
	p_solid.placed_at = place_of(p_solid);
	p_solid.parts.clear();
	p_solid.box = Box();
	for (const ShapeOwner &owner : p_solid.owners) {
		if (owner.disabled) {
			continue;
		}
		for (const Ref<Resource> &shape : owner.shapes) {
			Convex part = ShapeAccess::outline_of(shape).placed(p_solid.placed_at * owner.place);
			if (!part.points.empty()) {
				p_solid.box = p_solid.box.with(part.box);
				p_solid.parts.push_back(std::move(part));
			}
		}
	}
	if (!p_solid.box.is_sound()) {
		p_solid.parts.clear();
		p_solid.box = Box();
		take_from_tree(p_solid);
	} else if (p_solid.in_tree == BoxTree::NONE) {
		p_solid.in_tree = tree.add(&p_solid, p_solid.box);
	} else {
		tree.move(p_solid.in_tree, p_solid.box);
	}
}

void Space::take_from_tree(Solid &p_solid) {
	if (p_solid.in_tree != BoxTree::NONE) {
		tree.remove(p_solid.in_tree);
		p_solid.in_tree = BoxTree::NONE;
	}
}

void Space::refresh() {
	if (shapes_seen != shape_changes) {
		shapes_seen = shape_changes;
		for (Solid *solid : solids) {
			place_later(solid);
		}
	}
	for (Solid *solid : stale) {
		place(*solid);
	}
	stale.clear();
}

// Overlaps.

void Space::note_if_inside(Solid &p_watcher, const Solid &p_other) {
	const bool by_mask = p_watcher.mask & p_other.layer;
	double gap = 0.0;
	if (p_watcher.kind == Solid::Kind::AREA) {
		if (!by_mask || (p_other.kind == Solid::Kind::AREA && !p_other.monitorable)) {
			return;
		}
	} else {
		if (p_other.kind == Solid::Kind::AREA || !(by_mask || (p_other.mask & p_watcher.layer))) {
			return;
		}
		gap = p_watcher.flat ? TOUCH_FLAT : TOUCH_SOLID;
	}
	for (const Convex &part : p_watcher.parts) {
		for (const Convex &other : p_other.parts) {
			if (part.box.grown(gap).meets(other.box) && gap_between(part, Point(), other).distance < gap) {
				p_watcher.found.push_back(p_other.node->get_instance_id());
				return;
			}
		}
	}
}

void Space::find_overlaps() {
	refresh();
	if (!has_changed) {
		return;
	}
	has_changed = false;
	for (Solid *solid : solids) {
		solid->found.clear();
		solid->has_news = solid->watching;
	}
	along_x = solids;
	std::sort(along_x.begin(), along_x.end(),
			[](const Solid *p_a, const Solid *p_b) { return p_a->box.low.x < p_b->box.low.x; });
	for (size_t i = 0; i < along_x.size(); i++) {
		Solid &solid = *along_x[i];
		for (size_t j = i + 1; j < along_x.size() && along_x[j]->box.low.x <= solid.box.high.x + TOUCH_FLAT; j++) {
			Solid &other = *along_x[j];
			if (solid.watching) {
				note_if_inside(solid, other);
			}
			if (other.watching) {
				note_if_inside(other, solid);
			}
		}
	}
	// What came first is told first, so that a game goes the same way each time.
	for (Solid *solid : solids) {
		std::sort(solid->found.begin(), solid->found.end(),
				[&](uint64_t p_a, uint64_t p_b) { return by_node[p_a]->arrival < by_node[p_b]->arrival; });
	}
}

void Space::tell(uint64_t p_watcher, uint64_t p_other, bool p_entered) {
	static const StringName body_signals[] = {"body_exited", "body_entered"};
	static const StringName area_signals[] = {"area_exited", "area_entered"};
	Solid *watcher = solid_of(p_watcher);
	Object *other = ObjectDB::get_instance(p_other);
	if (!watcher || !other || holds(watcher->inside, p_other) == p_entered) {
		return;
	}
	if (p_entered) {
		watcher->inside.push_back(p_other);
	} else {
		std::erase(watcher->inside, p_other);
	}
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
	for (Solid *solid : solids) {
		if (solid->has_news) {
			solid->has_news = false;
			if (solid->inside != solid->found) {
				watchers.push_back(solid->node->get_instance_id());
			}
		}
	}
	for (const uint64_t id : watchers) {
		const Solid *watcher = solid_of(id);
		if (!watcher) {
			continue;
		}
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
	each_near(p_mover, p_mover.box.moved(p_offset).grown(p_gap), p_motion,
			[&](Solid &p_solid, const Convex &p_part, const Convex &p_other) {
				double fraction = 0.0;
				for (int step = 0; step < MOST_STEPS; step++) {
					const Gap gap = gap_between(p_part, p_offset + p_motion * fraction, p_other);
					const double speed = -p_motion.dot(gap.normal);
					if (speed <= 1e-6 * length) {
						return;
					}
					if (gap.distance < p_gap * 0.5) {
						r_meeting = {&p_solid, gap.normal, gap.place, fraction, p_gap - gap.distance};
						return;
					}
					fraction += (gap.distance - p_gap * 0.25) / speed;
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
				if (gap.distance < least) {
					least = gap.distance;
					r_meeting = {&p_solid, gap.normal, gap.place, 0.0, p_gap - gap.distance};
				}
			});
	return r_meeting.with;
}

// Its share of a frame.

template <void (Space::*Share)()>
static void do_in_both(double p_delta) {
	const SceneTree *tree = TreeAccess::current_tree();
	if (tree && !tree->is_paused()) {
		(Space::of(false).*Share)();
		(Space::of(true).*Share)();
	}
}

static const bool added = [] {
	add_to_frames(Moment::TELL_TOUCHES, do_in_both<&Space::tell_overlaps>);
	add_to_frames(Moment::MOVE_BODIES, do_in_both<&Space::find_overlaps>);
	return true;
}();

} // namespace engine
