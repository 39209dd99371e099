// What Punch does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/timed_change.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/punch.h"
#include "world/added_pose.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

using What = SCPunchAction::What;

struct Punch final : SCNativeAction {
	using enum SCPunchAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		const int64_t picked = SC_SETTING(action, what);
		const What what = (What)std::clamp<int64_t>(picked, What::POSITION, What::SCALE);
		// The engine counts a tween's time in single precision.
		const double duration = finite_or_zero((float)SC_SETTING(action, duration));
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
		const Vector3 kick = kick_of(node, what, SC_SETTING(action, amount));
		const uint64_t change = put_on(node,
				what == What::POSITION		  ? added_place()
						: what == What::SCALE ? added_size()
											  : added_turn(),
				stays(), SHADES);
		const Ref<Tween> tween = tween_played_by(machine, node, waits);
		keep_step_with_physics(tween, node);
		// The spring that wears the kick off keeps a share of it on the node, from 1 to 0. It passes through 0 several times on
		// the way. Outside of the tree the node rests.
		const Callable spring = when_called(node, "Punch: spring back",
				[change, kick, goes_aside = what == What::POSITION](Node *kicked, const Variant &share) {
					if (kicked->is_inside_tree()) {
						const Vector3 left = kick * (float)(double)share;
						remake(change, plus(goes_aside ? way_in_parent(kicked, left) : left));
					}
				});
		tween->tween_method(spring, 1.0, 0.0, duration)->set_trans(Tween::TRANS_ELASTIC)->set_ease(Tween::EASE_OUT);
		tween->tween_callback(takes_off(node, change));
		if (waits) {
			lasts_with_state(machine, index, change);
			machine->finish_with_tween(index, tween);
		} else {
			machine->finish(index);
		}
		spring.call(1.0);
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
