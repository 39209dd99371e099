// What Recoil does while a machine runs.
//
// A kick is added to how the node is turned. While it settles, what doesn't come back of it becomes the node's own turn bit by
// bit, or that of whoever aims the node.
#include "common/by_object.h"
#include "common/callable.h"
#include "common/timed_work.h"
#include "common/unloading.h"
#include "kinds/camera/added_offset.h"
#include "kinds/camera/lasting_kicks.h"
#include "kinds/camera/recoil.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

struct Kick {
	/// Up and aside, in degrees: how far it has turned the view by now, and how much of that stays.
	Vector2 turned, lasting;
	uint64_t change = 0;
	Ref<Tween> tween;
	/// The frame in which the tween has last begun or gone on.
	uint64_t frame = 0;
};
SCByObject<Kick> &kicks() {
	static auto *const all = new SCByObject<Kick>;
	return *all;
}
SC_AT_UNLOADING(kicks) { kicks().clear(); }

uint64_t this_frame() { return Engine::get_singleton()->get_process_frames(); }

Vector3 turn_of(const Vector2 &degrees) { return Vector3(degrees.x, degrees.y, 0) * (float)Math::deg_to_rad(1.0); }

void turn_for_good(Node3D *node, const Vector2 &degrees) {
	const SCHeldOff added = hold_off_added(node);
	node->set_rotation(node->get_rotation() + turn_of(degrees));
	lasting_kicks().of(node->get_instance_id()) += degrees;
}

// Both belong to the node, so the view settles even when the gun with its machine is gone.

void turn_view(Node3D *node, const Vector4 &now) {
	Kick *kick = kicks().find(node->get_instance_id());
	if (!kick) {
		return;
	}
	const Vector2 turned(now.x, now.y), lasting(now.z, now.w), more = lasting - kick->lasting;
	kick->turned = turned;
	kick->lasting = lasting;
	kick->frame = this_frame();
	const uint64_t change = kick->change;
	if (more != Vector2()) {
		turn_for_good(node, more);
	}
	remake(change, plus(turn_of(turned - lasting)));
}

void settle_view(Node3D *node) {
	if (const Kick *kick = kicks().find(node->get_instance_id())) {
		take_off(kick->change);
		kicks().forget(node->get_instance_id());
	}
}

/// What has waited for this frame comes before the engine steps the last kick in it. That one is to settle in each frame, or a
/// gun that fires on climbs higher at few frames a second.
void end_last_kick(Node3D *node) {
	const Kick *kick = kicks().find(node->get_instance_id());
	if (!kick || kick->tween.is_null()) {
		return;
	}
	const Ref<Tween> tween = kick->tween;
	if (kick->frame != this_frame() && SCTimedWork::is_under_way()) {
		tween->custom_step(node->get_process_delta_time());
	}
	tween->kill();
}

struct Recoil final : SCNativeAction {
	using enum SCRecoilAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *picked = node_for_path(machine, SC_SETTING(action, node_path));
		Node3D *node = Object::cast_to<Node3D>(picked);
		if (!node) {
			warn(machine, action, index, NO_NODE, nullptr);
		} else if (machine->is_inside_tree()) {
			Node3D *turned = view_on(node);
			if (!turned) {
				warn(machine, action, index, NO_CAMERA_ON_BODY, node);
			} else if (turned->is_inside_tree()) {
				kick(turned, action);
			}
		}
		machine->finish(index);
	}

private:
	/// From wherever the last one has got to.
	static void kick(Node3D *node, const Object *action) {
		constexpr double SHORTEST = 0.001;
		const double climb = finite_or_zero(SC_SETTING(action, climb));
		const double sideways = finite_or_zero(SC_SETTING(action, sideways));
		const double kick_seconds = SC_SETTING(action, kick_seconds);
		const double settle_seconds = SC_SETTING(action, settle_seconds);
		const double comes_back = finite_or_zero(SC_SETTING(action, comes_back));
		end_last_kick(node);
		Kick kick = kicks().of(node->get_instance_id());
		const Vector2 start = kick.turned, lasting = kick.lasting;
		const Vector2 peak = start + Vector2((float)climb, (float)UtilityFunctions::randf_range(-sideways, sideways));
		const Vector2 rest = peak * (float)(1 - comes_back);
		if (!is_on(kick.change)) {
			kick.change = put_on(node, added_turn(), stays(), SHADES);
		}
		const auto point = [](const Vector2 &turned, const Vector2 &stays) {
			return Vector4(turned.x, turned.y, stays.x, stays.y);
		};
		const Callable turn = when_called(node, "Recoil: turn", turn_view);
		const Ref<Tween> tween = node->create_tween();
		tween->tween_method(turn, point(start, lasting), point(peak, lasting), std::max(kick_seconds, SHORTEST))
				->set_trans(Tween::TRANS_QUAD)
				->set_ease(Tween::EASE_OUT);
		tween->tween_method(turn, point(peak, lasting), point(rest, rest), std::max(settle_seconds, SHORTEST))
				->set_trans(Tween::TRANS_SINE)
				->set_ease(Tween::EASE_OUT);
		tween->tween_callback(when_called(node, "Recoil: settled", settle_view));
		kick.tween = tween;
		kick.frame = this_frame();
		kicks().of(node->get_instance_id()) = kick;
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) {
		action->call(SC_NAME("_warn_recoil"), machine, index, which, node);
	}
};

} // namespace

SC_NATIVES(recoil) { register_native_action<Recoil>("recoil"); }
