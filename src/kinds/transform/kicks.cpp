// The springs that hold kicks; see the header.
//
// The whole kick is put on the node at once. In each of its steps the spring then adds only what has changed since its last
// one. So the node is always what everybody else makes of it, plus the kicks that are still on it.
//
// A container is the exception. When it lays a control out anew it overwrites the kicks, and a spring that went on taking
// its own off would leave the control shrunk for good. So each spring on a control remembers what it looked like after the
// last step of any of them, and begins anew from nothing when the container has changed that.
#include "kinds/transform/kicks.h"

#include "common/spaces.h"
#include "common/ids.h"
#include "kinds/transform/angles.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/places.h"
#include "kinds/tween_step.h"
#include "world/added_to_place.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <deque>
#include <set>
#include <unordered_map>

using What = SCPunchAction::What;

namespace {

class Spring final : public SCTweenStep {
	const What what;
	const Vector3 kick;
	/// How much of the kick is to be on the node, unless it is held off.
	mutable double share = 0;
	mutable bool is_held_off = false;
	/// What of the kick is on the node, in the numbers of the node's own property.
	mutable Vector3 on_node;
	/// For a kick aside: what of it is on the node in the world, and the parent that the node stood under then.
	mutable Vector3 in_world;
	mutable uint64_t parent = 0;
	/// For a 3D node that is turned, the angles that it was given last.
	mutable Variant angles;
	/// For a control, what it looked like after the last step of any spring on it.
	mutable Variant shown;

	/// Outside of the tree the node rests until all is to be off.
	void step(Object *owner, const Variant &p_share) const override {
		Node *node = static_cast<Node *>(owner);
		share = p_share;
		if (is_held_off || (share != 0 && !node->is_inside_tree())) {
			return;
		}
		bring_on(node, share);
	}

	/// That can run the game's own code, which may end this spring.
	void bring_on(Node *node, double p_share) const {
		const SCAsGiven given(node);
		const uint64_t id = node->get_instance_id();
		const Control *control = Object::cast_to<Control>(node);
		if (control && Object::cast_to<Container>(control->get_parent())) {
			for_all_on(id, [&](const Spring *each) { each->notice_layout(control); });
		}
		put_on(node, kick * (float)p_share);
		if (control && node_of(id)) {
			for_all_on(id, [&](const Spring *each) { each->shown = control->get(each->property()); });
		}
	}

	const StringName &property() const {
		switch (what) {
			case What::POSITION: return SC_NAME("position");
			case What::ROTATION: return SC_NAME("rotation");
			default: return SC_NAME("scale");
		}
	}

	/// Changes what is on the node to this much.
	void put_on(Node *node, const Vector3 &wanted) const {
		if (what == What::ROTATION) {
			const Vector3 turn = wanted - on_node;
			on_node = wanted;
			if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
				angles = angles_of(deep) + turn;
				node->set(property(), angles);
			} else {
				node->set(property(), (double)node->get(property()) + turn.x);
			}
			return;
		}
		Vector3 own = wanted;
		if (what == What::POSITION) {
			notice_parent(node);
			own = way_in_parent(node, wanted);
			in_world = wanted;
		}
		const Vector3 now = to_vector3(node->get(property()));
		Vector3 changed = now - on_node + own;
		if (what == What::SCALE && !is_2d_node(node)) {
			keep_some(changed, now);
		}
		on_node += changed - now;
		add_to_place(node, [&] { node->set(property(), vector_for(node, changed)); });
	}

	// ---- Kicks aside ----

	/// Whoever gives a node another parent leaves it where it is in the world.
	void notice_parent(const Node *node) const {
		if (node->is_inside_tree() && node->get_parent()->get_instance_id() != parent) {
			parent = node->get_parent()->get_instance_id();
			on_node = way_in_parent(node, in_world);
		}
	}

	/// The node's own place is told in the space of its parent, which can turn while the kick is on.
	static Vector3 way_in_parent(const Node *node, const Vector3 &way) {
		if (way == Vector3()) {
			return way;
		}
		if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
			const Transform3D space = space_of_parent(deep);
			return is_flat(space) ? Vector3() : space.basis.inverse().xform(way);
		}
		const Transform2D space = space_of_parent(Object::cast_to<CanvasItem>(node));
		return is_flat(space) ? Vector3() : to_vector3(space.affine_inverse().basis_xform(to_vector2(way)));
	}

	// ---- 3D nodes that are moved meanwhile ----

	/// Several kicks can take more than a node's whole size. Beyond nothing it would be mirrored, and a mirrored node tells
	/// other sizes as soon as it is moved.
	static void keep_some(Vector3 &size, const Vector3 &now) {
		for (int side = 0; side < 3; side++) {
			if (now[side] * size[side] <= 0 && now[side] != 0) {
				size[side] = std::copysign(SMALLEST_SCALE, now[side]);
			}
		}
	}

	/// A node that is moved can call its angles otherwise than it was told.
	Vector3 angles_of(const Node3D *node) const {
		if (angles.get_type() == Variant::NIL) {
			return node->get_rotation();
		}
		return stands_in(node, angles) ? (Vector3)angles
									   : told_like(angles, node->get_rotation(), node->get_rotation_order());
	}

	// ---- Controls in a container ----

	/// A container gives its controls any place, but always the same turn and size.
	void notice_layout(const Control *control) const {
		const Variant look = control->get(property());
		const bool can_be_laid_out =
				what == What::POSITION || look == (what == What::ROTATION ? Variant(0.0) : Variant(Vector2(1, 1)));
		if (look != shown && can_be_laid_out) {
			on_node = Vector3();
		}
	}

	// ---- All springs ----

	/// By the node that they are on.
	static std::unordered_multimap<uint64_t, const Spring *> &all() {
		static auto *const springs = new std::unordered_multimap<uint64_t, const Spring *>;
		return *springs;
	}

	template <typename F>
	static void for_all_on(uint64_t node, F &&work) {
		const auto [first, end] = all().equal_range(node);
		std::for_each(first, end, [&](const auto &each) { work(each.second); });
	}

public:
	Spring(const Node *node, What what, const Vector3 &kick) :
			SCTweenStep(node, "Punch: spring back"), what(what), kick(kick) {
		all().emplace(node->get_instance_id(), this);
		shown = node->get(property());
	}
	~Spring() override {
		const auto [first, end] = all().equal_range(get_object());
		all().erase(std::find_if(first, end, [this](const auto &each) { return each.second == this; }));
	}

	static std::set<uint64_t> kicked_nodes_under(const Node *node) {
		std::set<uint64_t> kicked;
		for (const auto &[id, spring] : all()) {
			Node *each = node_of(id);
			if (each && (each == node || node->is_ancestor_of(each))) {
				kicked.insert(id);
			}
		}
		return kicked;
	}

	/// Each change can run the game's own code, which may end springs. So each time they are looked through anew.
	static void hold_off(uint64_t id, bool off) {
		while (!all().empty()) {
			Node *node = node_of(id);
			const auto [first, end] = all().equal_range(id);
			const auto next =
					std::find_if(first, end, [&](const auto &each) { return each.second->is_held_off != off; });
			if (next == end || !node || !node->is_inside_tree()) {
				break;
			}
			const Spring *spring = next->second;
			spring->is_held_off = off;
			spring->bring_on(node, off ? 0 : spring->share);
		}
	}
};

} // namespace

Callable new_kick(const Node *node, What what, const Vector3 &kick) {
	return Callable(memnew(Spring(node, what, kick)));
}

// ---- Head Bob ----

static Vector3 bob_on(const Node *node) {
	const Variant walk = node->has_meta(bob_key()) ? node->get_meta(bob_key()) : Variant();
	return walk.get_type() == Variant::DICTIONARY ? (Vector3)Dictionary(walk).get(added_offset_key(), Vector3())
												  : Vector3();
}

static void shift(uint64_t id, const Vector3 &way) {
	Node3D *node = way == Vector3() ? nullptr : Object::cast_to<Node3D>(node_of(id));
	if (node) {
		add_to_place(node, [&] { node->set_position(node->get_position() + way); });
	}
}

// ---- For others ----

SCWithoutKicks::SCWithoutKicks(const Node *p_node) :
		given(p_node), node(p_node->get_instance_id()), bob(bob_on(p_node)) {
	Spring::hold_off(node, true);
	shift(node, -bob);
}
SCWithoutKicks::~SCWithoutKicks() {
	shift(node, bob);
	Spring::hold_off(node, false);
}

namespace {

class SetWithoutKicks final : public SCTweenStep {
	const NodePath property;

	void step(Object *owner, const Variant &value) const override {
		const SCWithoutKicks own(static_cast<Node *>(owner));
		owner->set_indexed(property, value);
	}

public:
	SetWithoutKicks(const Node *node, const NodePath &property) :
			SCTweenStep(node, "change without kicks"), property(property) {}
};

} // namespace

Callable set_without_kicks(const Node *node, const NodePath &property) {
	return Callable(memnew(SetWithoutKicks(node, property)));
}

Node *copy_without_kicks(Node *p_original) {
	const uint64_t id = p_original->get_instance_id();
	std::deque<SCWithoutKicks> held_off;
	for (const uint64_t kicked : Spring::kicked_nodes_under(p_original)) {
		if (const Node *node = node_of(kicked)) {
			held_off.emplace_back(node);
		}
	}
	Node *original = node_of(id);
	return original ? original->duplicate() : nullptr;
}
