// What Punch does while a machine runs.
//
// The whole kick is put on the node at once. A spring then takes it off again: in each step it adds only what has changed
// since its last one. So the node is always what everybody else makes of it, plus the kicks that are still on it.
//
// A container is the exception. When it lays a control out anew it overwrites the kicks, and a spring that went on taking
// its own off would leave the control shrunk for good. So each spring on a control remembers what it looked like after the
// last step of any of them, and begins anew from nothing when the container has changed that.
#include "kinds/shapes.h"
#include "kinds/timed_change.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/punch.h"
#include "kinds/tween_step.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

using What = SCPunchAction::What;

class Spring final : public SCTweenStep {
	const What what;
	const Variant kick;
	/// Which share of the kick is on the node.
	mutable double left = 0;
	/// For a control, what it looked like after the last step of any spring on it.
	mutable Variant shown;

	/// Those on controls.
	static std::vector<const Spring *> &on_controls() {
		static auto *const springs = new std::vector<const Spring *>;
		return *springs;
	}

	/// share: how much of the kick is to be on the node now.
	void step(Object *owner, const Variant &share) const override {
		Node *node = static_cast<Node *>(owner);
		const Control *control = Object::cast_to<Control>(node);
		if (control && Object::cast_to<Container>(control->get_parent())) {
			notice_layout(control);
		}
		const double change = (double)share - left;
		left = share;
		add(node, change);
		if (control && ObjectDB::get_instance(get_object())) {
			for (const Spring *each : on_controls()) {
				if (is_beside(each)) {
					each->shown = look_of(control);
				}
			}
		}
	}

	void add(Node *node, double change) const {
		const StringName &property = what == What::POSITION ? SC_NAME("global_position")
				: what == What::ROTATION					? SC_NAME("rotation")
															: SC_NAME("scale");
		Variant by;
		Variant changed;
		bool is_valid = false;
		Variant::evaluate(Variant::OP_MULTIPLY, kick, change, by, is_valid);
		Variant::evaluate(Variant::OP_ADD, node->get(property), by, changed, is_valid);
		if (is_valid) {
			node->set(property, changed);
		}
	}

	// ---- Controls in a container ----

	/// Whether both are on the same property of the same node; true for the spring itself.
	bool is_beside(const Spring *other) const {
		return other->what == what && (uint64_t)other->get_object() == (uint64_t)get_object();
	}

	Variant look_of(const Control *control) const {
		switch (what) {
			case What::POSITION: return control->get_position();
			case What::ROTATION: return control->get_rotation();
			default: return control->get_scale();
		}
	}

	void notice_layout(const Control *control) const {
		const Variant look = look_of(control);
		// A container gives its controls any place, but always the same turn and size.
		const Variant laid_out = what == What::POSITION ? look
				: what == What::ROTATION				? Variant(0.0)
														: Variant(Vector2(1, 1));
		for (const Spring *each : on_controls()) {
			if (look == laid_out && is_beside(each) && each->shown != look) {
				each->left = 0;
			}
		}
	}

public:
	Spring(const Node *node, What what, const Variant &kick) :
			SCTweenStep(node, "Punch: spring back"), what(what), kick(kick) {
		if (const Control *control = Object::cast_to<Control>(node)) {
			shown = look_of(control);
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
		const double duration = SC_SETTING(action, duration);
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
	static Variant kick_of(const Node *node, What what, const Variant &amount) {
		if (what == What::POSITION) {
			return vector_for(node, amount);
		}
		if (what == What::SCALE) {
			return vector_for(node, spread_number(Variant::VECTOR3, amount));
		}
		if (is_2d_node(node)) {
			return Math::deg_to_rad(is_number(amount) ? (double)amount : (double)to_vector2(amount).x);
		}
		// A single number turns it about the upright axis.
		const Vector3 degrees = is_number(amount) ? Vector3(0, amount, 0) : to_vector3(amount);
		return degrees * (float)Math::deg_to_rad(1.0);
	}
};

} // namespace

SC_NATIVES(punch) { register_native_action<Punch>("punch"); }
