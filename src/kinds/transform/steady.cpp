// The words of the kinds that turn and move things on and on; see the header.
#include "kinds/transform/steady.h"

#include "kinds/transform/words.h"

// ---- Rotate ----

void SCRotateAction::_bind_methods() {
	using K = SCRotateAction;
	about<K>("Keep a node turning at a steady speed, in degrees per second, for as long as the state runs. It suits a "
			 "coin spinning, a fan, a radar dish, or a pickup turning to catch the eye. The same speed on any "
			 "computer, however fast it draws. A 2D node or a Control turns one way only, but a 3D node can tip, turn "
			 "and roll at once. That adds to the angles in the inspector, so what lies on its side still turns around "
			 "an upright axis. To turn to an angle and stop, use Rotate To.");
	setting<&K::node_path>("The node to turn. Leave empty for Self, the node this Machine works on.");
	setting<&K::degrees_per_second>("Degrees a second, for a 2D node or a Control. It turns clockwise, or "
									"anticlockwise below zero. 360 is a whole turn every second.")
			.shown_if(&shows_flat_angle);
	setting<&K::tip_per_second>("For a 3D node, degrees a second to tip it forward or back, around its X axis.")
			.shown_if(&shows_deep_angles);
	setting<&K::turn_per_second>("For a 3D node, degrees a second to turn it left or right, around its Y axis, the one "
								 "pointing up. A spinning pickup turns this way.")
			.shown_if(&shows_deep_angles);
	setting<&K::roll_per_second>(
			"For a 3D node, degrees a second to roll it, around its Z axis, the one pointing forward.")
			.shown_if(&shows_deep_angles);
	ClassDB::bind_method(D_METHOD("_warn_turn", "m", "index", "turning"), &K::_warn_turn);
}

String SCRotateAction::_summary() const {
	if (is_surely_2d(*this)) {
		return vformat("Keep%s turning %s degrees a second", named_node(node_path), number(degrees_per_second));
	}
	return vformat("Keep%s turning: %s degrees a second", named_node(node_path),
			angle_words(tip_per_second, turn_per_second, roll_per_second, "0"));
}

void SCRotateAction::_warn_turn(SCMachineBase *m, int index, Node *turning) {
	warn_pick_node(this, m, index, no_node_words(node_path, turning, "turn"));
}

// ---- Translate ----

void SCTranslateAction::_bind_methods() {
	using K = SCTranslateAction;
	about<K>("Keep a node moving at a steady speed for as long as the state runs. Think of a bullet flying the way it "
			 "was fired, a cloud drifting, a conveyor's boxes, or a rock rolling down a slope. Forward is the way the "
			 "node faces, so a bullet spawned at a turned gun flies the way the gun points. Works on anything in 2D or "
			 "3D. A physics body is given the speed and left to its own collisions.");
	setting<&K::node_path>("The node to move. Leave empty for Self, the node this Machine works on.");
	setting<&K::way>(choices<K::Way>({{"FORWARD", "Forward"}, {"A_DIRECTION", "A Direction"}}), "Which way it goes.");
	setting<&K::direction>(anything(Variant::VECTOR2),
			"The direction, for A Direction, with two numbers in a 2D game and three in a 3D one.")
			.shown_for<&K::way>({A_DIRECTION});
	setting<&K::speed>(distance(), "How fast, in metres per second in 3D or pixels per second in 2D.");
	ClassDB::bind_method(D_METHOD("_warn_move", "m", "index", "node"), &K::_warn_move);
}

String SCTranslateAction::_summary() const {
	const String goes = way == A_DIRECTION ? "along " + said(direction) : String("forward");
	return vformat("Keep%s moving %s at %s", named_node(node_path), goes, number(speed));
}

void SCTranslateAction::_warn_move(SCMachineBase *m, int index, Node *node) {
	warn_pick_node(this, m, index, no_node_words(node_path, node, "move"));
}
