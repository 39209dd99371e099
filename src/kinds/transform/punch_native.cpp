// What Punch does while a machine runs.
//
// The whole kick is put on the node at once. A spring then takes it off again: in each step it adds only what has changed
// since its last one. So the node is always what everybody else makes of it, plus the kicks that are still on it.
//
// A container is the exception. When it lays a control out anew it overwrites the kicks, and a spring that went on taking
// its own off would leave the control shrunk for good. So each spring on a control remembers what it looked like after the
// last step of any of them, and begins anew from nothing when the container has changed that.
#include "kinds/added_to_place.h"
#include "kinds/places.h"
#include "kinds/shapes.h"
#include "kinds/timed_change.h"
#include "kinds/transform/angles.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/punch.h"
#include "kinds/tween_step.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>

namespace {

using What = SCPunchAction::What;

class Spring final : public SCTweenStep {
	const What what;
	/// For a flat node that is turned, the first number.
	const Vector3 kick;
	/// What of the kick is on the node, in the numbers of the node's own property.
	mutable Vector3 on_node;
	/// For a kick aside: what of it is on the node in the world, and the parent that the node stood under then.
	mutable Vector3 in_world;
	mutable uint64_t parent = 0;
	/// For a 3D node that is turned, the angles that it was given last.
	mutable Variant angles;
	/// For a control, what it looked like after the last step of any spring on it.
	mutable Variant shown;

	/// Those on controls.
	static std::vector<const Spring *> &on_controls() {
		static auto *const springs = new std::vector<const Spring *>;
		return *springs;
	}

	/// share: how much of the kick is to be on the node now. Outside of the tree the node rests until all is to be off.
	void step(Object *owner, const Variant &share) const override {
		Node *node = static_cast<Node *>(owner);
		if ((double)share != 0 && !node->is_inside_tree()) {
			return;
		}
		const Control *control = Object::cast_to<Control>(node);
		if (control && Object::cast_to<Container>(control->get_parent())) {
			notice_layout(control);
		}
		put_on(node, kick * (float)(double)share);
		if (control && ObjectDB::get_instance(get_object())) {
			for (const Spring *each : on_controls()) {
				if (is_beside(each)) {
					each->shown = control->get(property());
				}
			}
		}
	}

	const StringName &property() const {
		return what == What::POSITION	 ? SC_NAME("position")
				: what == What::ROTATION ? SC_NAME("rotation")
										 : SC_NAME("scale");
	}

	/// Changes what is on the node to this much of the kick.
	void put_on(Node *node, const Vector3 &wanted) const {
		if (what == What::ROTATION) {
			turn(node, wanted - on_node);
			on_node = wanted;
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

	/// Whoever gives a node another parent leaves it where it is in the world.
	void notice_parent(const Node *node) const {
		if (node->is_inside_tree() && node->get_parent()->get_instance_id() != parent) {
			parent = node->get_parent()->get_instance_id();
			on_node = way_in_parent(node, in_world);
		}
	}

	void turn(Node *node, const Vector3 &by) const {
		if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
			angles = angles_of(deep) + by;
			node->set(property(), angles);
		} else {
			node->set(property(), (double)node->get(property()) + by.x);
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

	/// Several kicks can take more than a 3D node's whole size. Beyond nothing it would be mirrored, and a mirrored node tells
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
		return stands_in(node, angles) ? (Vector3)angles : told_like(angles, node->get_rotation());
	}

	// ---- Controls in a container ----

	/// Whether both are on the same property of the same node; true for the spring itself.
	bool is_beside(const Spring *other) const {
		return other->what == what && (uint64_t)other->get_object() == (uint64_t)get_object();
	}

	void notice_layout(const Control *control) const {
		const Variant look = control->get(property());
		// A container gives its controls any place, but always the same turn and size.
		const Variant laid_out = what == What::POSITION ? look
				: what == What::ROTATION				? Variant(0.0)
														: Variant(Vector2(1, 1));
		for (const Spring *each : on_controls()) {
			if (look == laid_out && is_beside(each) && each->shown != look) {
				each->on_node = Vector3();
			}
		}
	}

public:
	Spring(const Node *node, What what, const Vector3 &kick) :
			SCTweenStep(node, "Punch: spring back"), what(what), kick(kick) {
		if (Object::cast_to<Control>(node)) {
			shown = node->get(property());
			on_controls().push_back(this);
		}
	}
	~Spring() override { std::erase(on_controls(), this); }
};

struct Punch final : SCNativeAction {
	using enum SCPunchAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		const int64_t picked = SC_SETTING(action, what);
		const What what = (What)std::clamp<int64_t>(picked, What::POSITION, What::SCALE);
		const double duration = finite_or_zero(SC_SETTING(action, duration));
		const bool waits = SC_SETTING(action, wait_for_end);
		const auto refuse = [&](int which) {
			action->call(SC_NAME("_warn_punch"), machine, index, which, node);
			machine->finish(index);
		};
		if (!has_place(node)) {
			return refuse(NO_PLACE);
		}
		if (what == What::SCALE && Object::cast_to<RigidBody2D>(node)) {
			return refuse(RIGID);
		}
		if (duration <= 0) {
			return refuse(NO_TIME);
		}
		if (what != What::POSITION) {
			pivot_to_middle(node);
		}
		const Callable spring(memnew(Spring(node, what, kick_of(node, what, SC_SETTING(action, amount)))));
		const Ref<Tween> tween = tween_played_by(machine, node, waits);
		keep_step_with_physics(tween, node);
		tween->tween_method(spring, 1.0, 0.0, duration)->set_trans(Tween::TRANS_ELASTIC)->set_ease(Tween::EASE_OUT);
		if (waits) {
			machine->slot(index)[SC_NAME("spring")] = spring;
			machine->finish_with_tween(index, tween);
		} else {
			machine->finish(index);
		}
		spring.call(1.0);
	}

	/// Takes off what is left of a kick that was waited for.
	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		const Callable spring = memory.get(SC_NAME("spring"), Callable());
		memory.erase(SC_NAME("spring"));
		if (spring.is_valid()) {
			spring.call(0.0);
		}
	}

private:
	static Vector3 kick_of(const Node *node, What what, const Variant &amount) {
		if (what == What::POSITION) {
			return to_vector3(amount);
		}
		if (what == What::SCALE) {
			return to_vector3(spread_number(Variant::VECTOR3, amount));
		}
		// A single number turns a 3D node about the upright axis.
		const Vector3 degrees = !is_number(amount) ? to_vector3(amount)
				: is_2d_node(node)				   ? Vector3(amount, 0, 0)
												   : Vector3(0, amount, 0);
		return degrees * (float)Math::deg_to_rad(1.0);
	}
};

} // namespace

SC_NATIVES(punch) { register_native_action<Punch>("punch"); }
