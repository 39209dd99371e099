// Nodes that keep moving for a machine without its doing.
#include "machine_stage.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace stage;

namespace {

// Hands nodes to the add-on's script of movers and checks how far physics frames carry them. A
// mover is tied to the machine: it stops while the machine is paused, and otherwise goes on until
// it is removed. The helper keep_moving fixes the speed at 60 a second, so the expected places
// count one unit a frame at 60 ticks.
class MoversTest : public MachineStage {
protected:
	Ref<Script> movers;

	void SetUp() override {
		MachineStage::SetUp();
		movers = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_movers.gd");
		play(Array());
	}
	Variant keep_moving(Node *p_node, bool p_forward, const Variant &p_direction = Variant()) {
		return movers->call("add", machine, p_node, 60.0, p_forward, p_direction);
	}
};

} // namespace

TEST_F(MoversTest, ANodeMovesUntilItIsTakenOff) {
	Node2D *ball = add<Node2D>("Ball");
	const Variant mover = keep_moving(ball, false, Vector2(3, 4));
	physics();
	physics();
	// (3, 4) only gives the direction, (0.6, 0.8); two frames of one unit each make (1.2, 1.6).
	EXPECT_TRUE(ball->get_position().is_equal_approx(Vector2(1.2f, 1.6f)));

	// It rests with its machine, and takes each single step along.
	machine->call("set_paused", true);
	physics();
	EXPECT_TRUE(ball->get_position().is_equal_approx(Vector2(1.2f, 1.6f)));
	machine->call("step_once");
	EXPECT_TRUE(ball->get_position().is_equal_approx(Vector2(1.8f, 2.4f)));

	machine->call("set_paused", false);
	movers->call("remove", mover);
	physics();
	EXPECT_TRUE(ball->get_position().is_equal_approx(Vector2(1.8f, 2.4f)));
	// The node goes while its mover is still listed; the next frame has to get by without it.
	keep_moving(ball, true);
	memdelete(ball);
	physics();
}

TEST_F(MoversTest, ForwardIsWhereANodeFaces) {
	// Rotation turns the way forward, while neither a double scale nor a mirrored one changes it.
	// The mark for facing left counts even though it is on the holder above.
	const struct {
		double degrees;
		Vector2 scale;
		bool faces_left;
		Vector2 moved;
	} cases[] = {
			{0, Vector2(1, 1), false, Vector2(1, 0)},
			{90, Vector2(2, 2), false, Vector2(0, 1)},
			{0, Vector2(-1, 1), false, Vector2(1, 0)},
			{0, Vector2(1, 1), true, Vector2(-1, 0)},
			{0, Vector2(-1, 1), true, Vector2(-1, 0)},
	};
	for (const auto &each : cases) {
		Node2D *holder = add<Node2D>("Holder");
		Node2D *arrow = add<Node2D>("Arrow", holder);
		arrow->set_rotation_degrees(each.degrees);
		arrow->set_scale(each.scale);
		holder->set_meta("tallowmere_faces_left", each.faces_left);
		keep_moving(arrow, true);
		physics();
		EXPECT_TRUE(arrow->get_position().is_equal_approx(each.moved))
				<< each.degrees << " " << testing::PrintToString(arrow->get_position());
		memdelete(holder);
	}
	Node3D *rocket = add<Node3D>("Rocket");
	keep_moving(rocket, true);
	physics();
	EXPECT_TRUE(rocket->get_position().is_equal_approx(Vector3(0, 0, -1)));
	Control *label = add<Control>("Label");
	// A Control has no depth, so the 9 is dropped before the length is taken: (0, 2) becomes (0,
	// 1).
	keep_moving(label, true, Vector3(0, 2, 9));
	physics();
	EXPECT_TRUE(label->get_position().is_equal_approx(Vector2(0, 1)));
}
