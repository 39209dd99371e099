// What Recoil does while a machine runs.
//
// A kicked node knows how far up and aside the kick has turned it so far, in degrees, and the tween that does it. Each step
// adds only the difference, so whatever else turns the node goes on doing so.
#include "kinds/camera/recoil.h"
#include "kinds/shapes.h"
#include "kinds/tween_step.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

const StringName &kick_key() { return SC_NAME("tallowmere_recoil"); }

Array kick_of(const Node3D *node) { return node->get_meta(kick_key(), Array::make(0.0, 0.0, Variant())); }

// Both belong to the node, so the view settles even when the gun with its machine is gone.

struct Turn final : SCTweenStep {
	explicit Turn(const Node3D *node) : SCTweenStep(node, "Recoil: turn") {}

private:
	void step(Object *owner, const Variant &degrees) const override {
		Node3D *node = static_cast<Node3D *>(owner);
		const Vector2 turned = degrees;
		Array kick = kick_of(node);
		Vector3 rotation = node->get_rotation();
		rotation.x = (float)(rotation.x + Math::deg_to_rad(turned.x - (double)kick[0]));
		rotation.y = (float)(rotation.y + Math::deg_to_rad(turned.y - (double)kick[1]));
		node->set_rotation(rotation);
		kick[0] = turned.x;
		kick[1] = turned.y;
		node->set_meta(kick_key(), kick);
	}
};

struct Settled final : SCCallable {
	explicit Settled(const Node3D *node) : SCCallable(node, "Recoil: settled") {}

private:
	void run(Object *node, const Variant **arguments, int argument_count) const override {
		node->remove_meta(kick_key());
	}
};

/// The node itself, or for a body the camera on it that shows the game.
Node3D *node_to_turn(Node3D *node) {
	if (!Object::cast_to<PhysicsBody3D>(node)) {
		return node;
	}
	Camera3D *camera = node->is_inside_tree() ? node->get_viewport()->get_camera_3d() : nullptr;
	return camera && node->is_ancestor_of(camera) ? camera : nullptr;
}

struct Recoil final : SCNativeAction {
	using enum SCRecoilAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *picked = node_for_path(machine, SC_SETTING(action, node_path));
		Node3D *node = Object::cast_to<Node3D>(picked);
		if (!node) {
			warn(machine, action, index, NO_NODE, nullptr);
		} else if (machine->is_inside_tree()) {
			Node3D *turned = node_to_turn(node);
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
		const Array last = kick_of(node);
		const Ref<Tween> last_tween = last[2];
		if (last_tween.is_valid()) {
			last_tween->kill();
		}
		const Vector2 start(last[0], last[1]);
		const Vector2 peak = start + Vector2((float)climb, (float)UtilityFunctions::randf_range(-sideways, sideways));
		const Vector2 rest = peak * (float)(1 - comes_back);
		const Callable turn(memnew(Turn(node)));
		const Ref<Tween> tween = node->create_tween();
		tween->tween_method(turn, start, peak, std::max(kick_seconds, SHORTEST))
				->set_trans(Tween::TRANS_QUAD)
				->set_ease(Tween::EASE_OUT);
		tween->tween_method(turn, peak, rest, std::max(settle_seconds, SHORTEST))
				->set_trans(Tween::TRANS_SINE)
				->set_ease(Tween::EASE_OUT);
		tween->tween_callback(Callable(memnew(Settled(node))));
		node->set_meta(kick_key(), Array::make(start.x, start.y, tween));
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) {
		action->call(SC_NAME("_warn_recoil"), machine, index, which, node);
	}
};

} // namespace

SC_NATIVES(recoil) { register_native_action<Recoil>("recoil"); }
