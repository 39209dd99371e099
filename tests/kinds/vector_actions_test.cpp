// The vector actions on a running machine: sums with directions and places, their parts, and random ones.
#include "kinds/data/vectors.h"
#include "kind_stage.h"

#include "sc_machine_base.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace stage;

namespace {

// Runs the vector actions on a machine and compares what they leave in its variables with values
// worked out by hand. Most checks go one way: settings from a table make an action, a machine
// plays it, and the answer is read back from a variable. Random vectors are judged by their limits
// and averages, or repeated from a seed. The last tests turn to what the actions tell a person:
// their complaints, their one-line summaries and the settings they show.
class VectorActionsTest : public KindStage {
protected:
	Node *add_at(const char *p_name, const Vector3 &p_place) {
		Node3D *node = add<Node3D>(p_name);
		node->set_position(p_place);
		return node;
	}

	/// What a Random Vector action puts into an empty variable of a machine on the target.
	Variant drawn(const Settings &p_settings, Node *p_target = nullptr) {
		const Ref<Resource> draw = make("SCRandomVectorAction", p_settings);
		draw->set("store_in", "it");
		play(Array::make(draw), {}, p_target);
		const Variant held = value("it");
		// The value is read before this, because it is held by the machine. Without the delete,
		// the machines of repeated draws would pile up in the tree.
		memdelete(machine);
		return held;
	}
};

/// The same type, and equal but for rounding.
void expect_close(const Variant &p_value, const Variant &p_expected, const std::string &p_what) {
	// The type is checked on its own because to_vector3 evens it out: Vector2(1, 0) and Vector3(1,
	// 0, 0) would have no gap between them.
	EXPECT_EQ(p_value.get_type(), p_expected.get_type()) << p_what;
	const bool is_number = p_expected.get_type() == Variant::FLOAT;
	const double gap = is_number ? (double)p_value - (double)p_expected
								 : (double)to_vector3(p_value).distance_to(to_vector3(p_expected));
	EXPECT_NEAR(gap, 0, 0.0001) << p_what << ": " << p_value.stringify().utf8().get_data();
}

} // namespace

// ---- Vector ----

TEST_F(VectorActionsTest, VectorAnswers) {
	using enum SCVectorAction::Operation;
	struct Case {
		// A plain int rather than the enum, so that the table can also pass 99, which is no
		// operation.
		int operation;
		Variant first;
		Variant second;
		Variant answer;
		// Its sign and size matter in some rows. MOVE_TOWARD with -3 goes 3 toward the target,
		// LERP with 2 goes past it to (20, 0), and LIMIT_LENGTH with -1 leaves a zero vector.
		double amount = 1;
	};
	// Dividing an infinite vector by its length gives no number, so NORMALIZED has to answer with
	// zero for it.
	const double infinite = Math::INF;
	// One flat side makes the answer flat, whole-number vectors give vectors of floats, and text
	// counts as a zero vector. Angles are in degrees. SIGNED_ANGLE_TO leaves the heights out in
	// 3D: from (0, 5, 1) to (1, -3, 0) it is 90. A part divided by 0 becomes 0, so (4, 6) by (2,
	// 0) is (2, 0). An unknown operation hands back the first value.
	const Case cases[] = {
			{ADD, Vector2(1, 2), Vector3(1, 1, 1), Vector2(2, 3)},
			{ADD, Vector3i(1, 2, 3), "no vector", Vector3(1, 2, 3)},
			{SUBTRACT, Vector3(1, 2, 3), Vector3(3, 2, 1), Vector3(-2, 0, 2)},
			{SCALE, Vector2(1, -2), Variant(), Vector2(-3, 6), -3},
			{NORMALIZED, Vector2(3, 4), Variant(), Vector2(0.6, 0.8)},
			{NORMALIZED, Vector3(), Variant(), Vector3()},
			{NORMALIZED, Vector2(infinite, 1), Variant(), Vector2()},
			{LENGTH, Vector3(3, 4, 0), Variant(), 5.0},
			{DISTANCE_TO, Vector2(1, 1), Vector2(4, 5), 5.0},
			{ANGLE_TO, Vector2(1, 0), Vector2(0, -1), 90.0},
			{ANGLE_TO, Vector3(1, 0, 0), Vector3(-1, 0, 0), 180.0},
			{DIRECTION_TO, Vector3(1, 1, 1), Vector3(1, 5, 1), Vector3(0, 1, 0)},
			{MULTIPLY, Vector2(2, 3), Vector2(4, -5), Vector2(8, -15)},
			{DIVIDE, Vector2(4, 6), Vector2(2, 0), Vector2(2, 0)},
			{MIN, Vector3(1, 5, 3), Vector3(4, 2, 6), Vector3(1, 2, 3)},
			{MAX, Vector3(1, 5, 3), Vector3(4, 2, 6), Vector3(4, 5, 6)},
			{DOT, Vector3(1, 2, 3), Vector3(4, 5, 6), 32.0},
			{CROSS, Vector2(1, 0), Vector2(0, 1), 1.0},
			{CROSS, Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)},
			{LERP, Vector2(), Vector2(10, 0), Vector2(20, 0), 2},
			{MOVE_TOWARD, Vector2(), Vector2(10, 0), Vector2(3, 0), -3},
			{MOVE_TOWARD, Vector2(9, 0), Vector2(10, 0), Vector2(10, 0), 3},
			{LIMIT_LENGTH, Vector2(30, 40), Variant(), Vector2(3, 4), 5},
			{LIMIT_LENGTH, Vector2(3, 4), Variant(), Vector2(), -1},
			{PROJECT, Vector2(3, 4), Vector2(0, 2), Vector2(0, 4)},
			{PROJECT, Vector2(3, 4), Vector2(), Vector2()},
			{REFLECT, Vector2(1, -1), Vector2(0, 2), Vector2(1, 1)},
			{REFLECT, Vector2(1, -1), Vector2(), Vector2(1, -1)},
			{NEGATE, Vector3(1, -2, 3), Variant(), Vector3(-1, 2, -3)},
			{ROTATED, Vector2(1, 0), Variant(), Vector2(0, 1), 90},
			{ROTATED, Vector3(1, 5, 0), Variant(), Vector3(0, 5, -1), 90},
			{SIGNED_ANGLE_TO, Vector2(1, 0), Vector2(0, -1), -90.0},
			{SIGNED_ANGLE_TO, Vector3(0, 5, 1), Vector3(1, -3, 0), 90.0},
			{SIGNED_ANGLE_TO, Vector3(1, -3, 0), Vector3(0, 5, 1), -90.0},
			{99, Vector2(1, 2), Vector2(5, 5), Vector2(1, 2)},
	};
	for (const Case &each : cases) {
		const Variant answer = after("SCVectorAction",
				{{"operation", each.operation}, {"first", each.first}, {"second", each.second}, {"amount", each.amount},
						{"store_in", "answer"}},
				{}, "answer");
		expect_close(answer, each.answer, std::to_string(each.operation));
	}
}

TEST_F(VectorActionsTest, VectorTakesItsValuesFromNodesAndVariables) {
	using enum SCVectorAction::Operation;
	add_at("Guard", Vector3(1, 2, 3));
	add<Node2D>("Coin")->set_position(Vector2(4, 5));
	const NodePath guard = "/root/Guard";
	const NodePath coin = "/root/Coin";
	const NodePath gone = "/root/Gone";
	struct Case {
		const char *what;
		Settings settings;
		Variant answer;
	};
	// A node wins over a variable, and a variable over the plain value: the first row gives
	// Guard's (1, 2, 3), not the 7 or the 9s. Guard and Coin add up to (1 + 4, 2 + 5), and the
	// third part is dropped because Coin is flat. NEGATE needs one value, so the second node that
	// is gone must not cause a warning.
	const Case cases[] = {
			{"a node", {{"first_node", guard}, {"first_variable", "there"}, {"first", Vector3(9, 9, 9)}},
					Vector3(1, 2, 3)},
			{"one flat side makes it flat", {{"first_node", guard}, {"second_node", coin}}, Vector2(5, 7)},
			{"a variable", {{"first_variable", "there"}, {"first", Vector3(9, 9, 9)}}, Vector3(7, 0, 0)},
			{"an amount from a variable",
					{{"operation", SCALE}, {"first_variable", "there"}, {"amount_variable", "much"}},
					Vector3(14, 0, 0)},
			{"one value only", {{"operation", NEGATE}, {"first_variable", "there"}, {"second_node", gone}},
					Vector3(-7, 0, 0)},
	};
	for (const Case &each : cases) {
		Settings settings = each.settings;
		settings.push_back({"store_in", "answer"});
		const Variant answer = after("SCVectorAction", settings, {{"there", Vector3(7, 0, 0)}, {"much", 2}}, "answer");
		expect_close(answer, each.answer, each.what);
	}
	EXPECT_EQ(warnings, Words{});
}

TEST_F(VectorActionsTest, VectorPerSecondIsTheSameAtAnyFrameRate) {
	using enum SCVectorAction::Operation;
	struct Case {
		int operation;
		double amount;
		Vector2 after_a_second;
	};
	const Vector2 start(4, 0);
	// Rows begin 6 short of the target at (10, 0). MOVE_TOWARD by 30 stops there instead of
	// overshooting. LERP by 0.5 halves the gap to 3 in a second, so its share per frame has to
	// compound: with 2 frames, a plain 0.25 each would leave 6 * 0.75 * 0.75 = 3.375.
	const Case cases[] = {{MOVE_TOWARD, -3, Vector2(7, 0)}, {MOVE_TOWARD, 30, Vector2(10, 0)},
			{LERP, 0.5, Vector2(7, 0)}, {ROTATED, 90, Vector2(0, 4)}};
	for (const Case &each : cases) {
		for (const int frames : {2, 60}) {
			// The action reads and writes the same variable, so every frame goes on from the
			// result of the last and errors per frame would add up.
			play(Array::make(make("SCVectorAction",
						 {{"operation", each.operation}, {"first_variable", "it"}, {"second", Vector2(10, 0)},
								 {"amount", each.amount}, {"store_in", "it"}, {"per_second", true},
								 {"run_mode", EVERY_FRAME}})),
					{{"it", start}});
			expect_same(value("it"), start, "no time has passed");
			for (int i = 0; i < frames; i++) {
				idle(1.0 / frames);
			}
			expect_close(value("it"), each.after_a_second, std::to_string(each.operation));
			memdelete(machine);
		}
	}
	// Run once, there are no seconds to count.
	expect_close(after("SCVectorAction",
						 {{"operation", MOVE_TOWARD}, {"second", Vector2(10, 0)}, {"amount", 4.0}, {"store_in", "it"},
								 {"per_second", true}},
						 {}, "it"),
			Vector2(4, 0), "once");
}

// ---- Components ----

TEST_F(VectorActionsTest, GetVectorComponentsWritesEachPart) {
	add_at("Guard", Vector3(1, 2, 3));
	struct Case {
		Variant vector;
		NodePath from_node;
		Vector3 parts;
	};
	// The variables start at 7, so a part that wasn't written shows. A flat vector writes 0 as its
	// Z, and text writes three zeros. A node that is gone leaves the 7s alone, even though a plain
	// vector is given too.
	const Case cases[] = {
			{Vector2(3, -2), NodePath(), Vector3(3, -2, 0)},
			{Vector3i(3, 4, 5), NodePath(), Vector3(3, 4, 5)},
			{"no vector", NodePath(), Vector3()},
			{Vector3(9, 9, 9), "/root/Guard", Vector3(1, 2, 3)},
			{Vector3(9, 9, 9), "/root/Gone", Vector3(7, 7, 7)},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCGetVectorComponentsAction",
					 {{"vector", each.vector}, {"from_node", each.from_node}, {"store_x_in", "x"}, {"store_y_in", "y"},
							 {"store_z_in", "z"}})),
				{{"x", 7.0}, {"y", 7.0}, {"z", 7.0}});
		const Vector3 stored(value("x"), value("y"), value("z"));
		EXPECT_EQ(stored, each.parts) << String(each.from_node).utf8().get_data();
		memdelete(machine);
	}
}

TEST_F(VectorActionsTest, SetVectorComponentsChangesOnlyTheTickedParts) {
	using K = SCSetVectorComponentsAction;
	struct Case {
		Variant before;
		int parts;
		Variant after;
	};
	// parts is a set of flags, and the new values are 5, 6 and 7. Vector2i(1, 2) with X becomes
	// the float vector (5, 2). Z does nothing to a flat vector. An empty variable becomes a 3D
	// vector with 0 in the parts that aren't ticked, even when none is. A Color is no vector and
	// stays.
	const Case cases[] = {
			{Vector2i(1, 2), K::X, Vector2(5, 2)},
			{Vector2(1, 2), K::Z, Vector2(1, 2)},
			{Vector3(1, 2, 3), K::Y | K::Z, Vector3(1, 6, 7)},
			{Variant(), K::X | K::Z, Vector3(5, 0, 7)},
			{Variant(), 0, Vector3()},
			{Color(1, 0, 0), K::X, Color(1, 0, 0)},
	};
	const Settings numbers = {{"variable_name", "it"}, {"x", 5.0}, {"y", 6.0}, {"z", 7.0}};
	for (const Case &each : cases) {
		Settings settings = numbers;
		settings.push_back({"parts", each.parts});
		expect_same(after("SCSetVectorComponentsAction", settings, {{"it", each.before}}, "it"), each.after,
				each.before.stringify().utf8().get_data());
	}
	// Asks by name, as a script would, which works only if the constant is bound to the class.
	EXPECT_EQ(ClassDB::class_get_integer_constant("SCSetVectorComponentsAction", "Z"), K::Z) << "for scripts";

	// A machine that sits in a flat world makes a flat vector.
	play(Array::make(make("SCSetVectorComponentsAction", numbers)), {}, add<Node2D>("Player"));
	expect_same(value("it"), Vector2(5, 6), "in 2D");
}

// ---- Random Vector ----

TEST_F(VectorActionsTest, RandomVectorIsOfTheKindThatIsWanted) {
	struct Case {
		Variant held;
		Variant::Type type;
	};
	// What the variable holds decides the kind. An empty one gets a 3D vector here, while the draw
	// below has a Control as its target and gets a flat one.
	const Case cases[] = {{Vector2i(), Variant::VECTOR2}, {Vector3(), Variant::VECTOR3}, {Variant(), Variant::VECTOR3}};
	for (const Case &each : cases) {
		const Variant answer = after("SCRandomVectorAction", {{"store_in", "it"}}, {{"it", each.held}}, "it");
		EXPECT_EQ(answer.get_type(), each.type) << each.held.stringify().utf8().get_data();
	}
	EXPECT_EQ(drawn({}, add<Control>("Menu")).get_type(), Variant::VECTOR2);
}

TEST_F(VectorActionsTest, RandomVectorsFillTheirShapeEvenly) {
	using enum SCRandomVectorAction::Shape;
	const Vector3 middle(10, 20, 30);
	struct Case {
		const char *what;
		Settings settings;
		/// As far from the middle as any may be, along each axis.
		Vector3 reach;
		/// The mean of the squares of how far along each axis, for an even spread.
		Vector3 spread;
		// A direction is measured from zero and must have a length of 3, whereas a place is
		// measured from the middle.
		bool is_direction = false;
		bool in_2d = false;
	};
	// The spreads follow from the shapes. A direction of length 3 shares 9 among its axes: 4.5
	// each for two, 3 for three. A box has a third of the squared half side, so sides 6 and 12
	// give 3 and 12. A disc has a quarter of the squared radius, 16 / 4 = 4, and a ball a fifth,
	// 25 / 5 = 5. Points crowding toward a centre would fall short of these.
	const Case cases[] = {
			{"a flat direction", {{"length", -3.0}}, Vector3(3, 3, 0), Vector3(4.5, 4.5, 0), true, true},
			{"a direction on the ground", {{"length", 3.0}}, Vector3(3, 0, 3), Vector3(4.5, 0, 4.5), true},
			{"any direction", {{"length", 3.0}, {"on_ground", false}}, Vector3(3, 3, 3), Vector3(3, 3, 3), true},
			{"a box", {{"shape", IN_BOX}, {"size", Vector3(6, 0, -12)}}, Vector3(3, 0, 6), Vector3(3, 0, 12)},
			{"a flat box", {{"shape", IN_BOX}, {"size", Vector2(6, 12)}}, Vector3(3, 6, 0), Vector3(3, 12, 0), false,
					true},
			{"a disc on the ground", {{"shape", IN_CIRCLE}, {"radius", -4.0}}, Vector3(4, 0, 4), Vector3(4, 0, 4)},
			{"a flat disc", {{"shape", IN_CIRCLE}, {"radius", 4.0}}, Vector3(4, 4, 0), Vector3(4, 4, 0), false, true},
			{"a ball", {{"shape", IN_CIRCLE}, {"radius", 5.0}, {"on_ground", false}}, Vector3(5, 5, 5),
					Vector3(5, 5, 5)},
	};
	// With this many draws chance shifts a mean by less than one percent as a rule, well inside
	// the 5 percent allowed below.
	constexpr int DRAWS = 20000;
	for (const Case &each : cases) {
		const Ref<Resource> draw = make("SCRandomVectorAction", each.settings);
		Vector3 squares;
		for (int i = 0; i < DRAWS; i++) {
			// In 2D the answer has no third part and to_vector3 gives 0 for it, so the 30 of the
			// middle must not be taken off there.
			const Vector3 offset = to_vector3(draw->call(each.in_2d ? "random_in_2d" : "random_in_3d", middle)) -
					(each.is_direction ? Vector3() : Vector3(10, 20, each.in_2d ? 0 : 30));
			squares += offset * offset;
			// max works on each axis, so the result equals the limit only if no axis goes beyond
			// it. An axis with a reach of 0 has to be exactly 0. Negative sizes and radii count by
			// their absolute value.
			ASSERT_EQ(offset.abs().max(each.reach * 1.00001), each.reach * 1.00001) << each.what;
			if (each.is_direction) {
				ASSERT_NEAR(offset.length(), 3, 0.00001) << each.what;
			}
		}
		for (int axis = 0; axis < 3; axis++) {
			EXPECT_NEAR(squares[axis] / DRAWS, each.spread[axis], each.spread[axis] * 0.05) << each.what << " " << axis;
		}
	}
}

TEST_F(VectorActionsTest, ASeedBringsTheSameRandomVectorsBack) {
	using enum SCRandomVectorAction::Shape;
	add_at("Nest", Vector3(100, 0, 0));
	const auto draw_all = [&] {
		// Seeds the generator that all random functions of the engine share, so both rounds must
		// draw in the same order to match.
		UtilityFunctions::seed(7);
		Array all;
		for (const int shape : {DIRECTION, IN_BOX, IN_CIRCLE}) {
			all.push_back(drawn({{"shape", shape}, {"center_node", NodePath("/root/Nest")}}));
		}
		return all;
	};
	const Array first = draw_all();
	EXPECT_EQ(Variant(first), Variant(draw_all()));
	// Nest is 100 away, so adding it to a direction would break this limit at once.
	EXPECT_LE(Vector3(first[0]).length(), 1.001) << "a direction has no use for a centre";
	EXPECT_NEAR(Vector3(first[1]).x, 100, 5);
	EXPECT_NEAR(Vector3(first[2]).x, 100, 5);

	// The height of any direction is drawn before the way it points across.
	UtilityFunctions::seed(7);
	// Heights drawn evenly from -1 to 1 spread directions evenly over a sphere. The first number
	// after the seed has to be that height. With another order of draws, known seeds would give
	// other vectors.
	const double height = UtilityFunctions::randf_range(-1, 1);
	UtilityFunctions::seed(7);
	EXPECT_FLOAT_EQ(Vector3(drawn({{"on_ground", false}})).y, height);
}

TEST_F(VectorActionsTest, TheRandomHelpersNeedAnAction) {
	for (const char *helper : {"random_vector_in_2d", "random_vector_in_3d"}) {
		const Variant given = SCMachineBase::native_helper(helper, Array::make(Variant(), Vector3(1, 2, 3)));
		EXPECT_EQ(to_vector3(given), Vector3()) << helper;
		ASSERT_EQ(errors.size(), 1u);
		EXPECT_EQ(errors[0], "Parameter \"action\" is null.");
		// Empties the list, so that the next helper is again expected to leave exactly one error.
		take_errors();
	}
}

// ---- What is missing, and what the editor shows ----

TEST_F(VectorActionsTest, SayWhatTheyLack) {
	const NodePath gone = "/root/Gone";
	const NodePath placeless = add("Clock")->get_path();
	// The first row lacks a place for the answer as well as a node, and its message is about the
	// answer. Where a row has a fourth entry, it sets the variable that the action finds, such as
	// a Color it can't write a vector into.
	expect_complaints({
			{"SCVectorAction", {{"first_node", gone}},
					"Vector on Machine: there is nowhere to put the answer, so it was lost."},
			{"SCVectorAction", {{"first_node", gone}, {"store_in", "way"}},
					"Vector on Machine: First Node points at nothing, so way was left as it was."},
			{"SCVectorAction", {{"second_node", placeless}, {"store_in", "way"}},
					"Vector on Machine: way was left as it was. Clock is a Node, which has no place"},
			{"SCGetVectorComponentsAction", {{"from_node", gone}},
					"Get Vector Components on Machine: From Node points at nothing"},
			{"SCGetVectorComponentsAction", {{"from_node", placeless}},
					"Get Vector Components on Machine: Clock is a Node, which has no place"},
			{"SCSetVectorComponentsAction", {}, "Set Vector Components on Machine: no variable is picked"},
			{"SCSetVectorComponentsAction", {{"variable_name", "paint"}},
					"Set Vector Components on Machine: paint holds a Color, not a Vector", {{"paint", Color()}}},
			{"SCRandomVectorAction", {}, "Random Vector on Machine: no variable is picked"},
			{"SCRandomVectorAction", {{"store_in", "speed"}},
					"Random Vector on Machine: speed holds a float, not a Vector", {{"speed", 1.5}}},
			{"SCRandomVectorAction", {{"store_in", "spot"}, {"shape", 1}, {"center_node", gone}},
					"Random Vector on Machine: Center Node points at nothing, so spot was left as it was."},
			{"SCRandomVectorAction", {{"store_in", "spot"}, {"shape", 2}, {"center_node", placeless}},
					"Random Vector on Machine: spot was left as it was. Clock is a Node, which has no place"},
	});
}

TEST_F(VectorActionsTest, SayWhatTheyDo) {
	using enum SCVectorAction::Operation;
	// A variable or node is named in place of the plain value. "a second" appears in the row that
	// runs every frame, not in the MOVE_TOWARD row, which ticks per_second but runs once. A parts
	// value of 5 names X and Z.
	expect_summaries({
			{"SCVectorAction", {{"store_in", "way"}, {"first_node", NodePath("..")}, {"second_variable", "home"}},
					"way = Self + home"},
			{"SCVectorAction",
					{{"store_in", "way"}, {"operation", ROTATED}, {"first_variable", "way"}, {"amount", 90.0},
							{"per_second", true}, {"run_mode", EVERY_FRAME}},
					"way = way turned 90 degrees a second"},
			{"SCVectorAction",
					{{"store_in", "way"}, {"operation", MOVE_TOWARD}, {"first_variable", "way"},
							{"second_node", NodePath("Door")}, {"amount_variable", "step"}, {"per_second", true}},
					"way = way moved step toward Door"},
			{"SCGetVectorComponentsAction", {{"from_node", NodePath("..")}, {"store_x_in", "px"}, {"store_y_in", "py"}},
					"Take Self apart: px = its X, py = its Y"},
			{"SCGetVectorComponentsAction", {{"vector", Vector2(1, 2)}}, "Take (1, 2) apart (pick one)"},
			{"SCSetVectorComponentsAction", {{"parts", 5}, {"x", 1.5}}, "(pick one): X = 1.5, Z = 0"},
			{"SCSetVectorComponentsAction", {{"variable_name", "way"}, {"parts", 0}}, "Leave way as it is"},
			{"SCRandomVectorAction", {{"store_in", "way"}}, "way = a random direction"},
			{"SCRandomVectorAction", {{"store_in", "way"}, {"length", 2.0}}, "way = a random direction, 2 long"},
			{"SCRandomVectorAction", {{"store_in", "spot"}, {"shape", 2}, {"center_node", NodePath("Nest")}},
					"spot = a random place within 5 of Nest"},
	});
}

TEST_F(VectorActionsTest, ShowOnlyTheSettingsThatMatter) {
	using enum SCVectorAction::Operation;
	// second is hidden for an operation that takes one value, and per_second is listed only for
	// the row that runs every frame.
	expect_shown({
			{"SCVectorAction", {},
					"operation first first_variable second second_variable first_node second_node store_in"},
			{"SCVectorAction", {{"operation", LENGTH}}, "operation first first_variable first_node store_in"},
			{"SCVectorAction", {{"operation", ROTATED}, {"run_mode", EVERY_FRAME}},
					"operation first first_variable first_node amount amount_variable store_in per_second"},
			{"SCSetVectorComponentsAction", {{"parts", 5}}, "variable_name parts x z"},
			{"SCRandomVectorAction", {}, "shape length on_ground store_in"},
			{"SCRandomVectorAction", {{"shape", 1}}, "shape center center_node size store_in"},
			{"SCRandomVectorAction", {{"shape", 2}}, "shape center center_node radius on_ground store_in"},
	});
	// Shared by the whole class and not tied to one action, so it is set back to -1 at the end. In
	// 2D, store_z_in, z and on_ground disappear.
	SCMachineAction::set_shown_on_2d(1);
	expect_shown({
			{"SCGetVectorComponentsAction", {}, "vector from_node store_x_in store_y_in"},
			{"SCSetVectorComponentsAction", {}, "variable_name parts x y"},
			{"SCRandomVectorAction", {}, "shape length store_in"},
	});
	SCMachineAction::set_shown_on_2d(-1);
}

TEST_F(VectorActionsTest, TwoFlatNodesGiveAFlatVector) {
	Node2D *hero = add<Node2D>("Hero"), *coin = add<Node2D>("Coin");
	coin->set_position(Vector2(3, 4));
	play(Array::make(make("SCVectorAction",
				 {{"operation", SCVectorAction::SUBTRACT}, {"first_variable", "coin"}, {"second_variable", "hero"},
						 {"store_in", "way"}})),
			{{"hero", Variant()}, {"coin", Variant()}, {"way", Variant()}});
	set_value("hero", hero);
	set_value("coin", coin);
	// The action has already run when play began, with both variables empty. Starting the state
	// again runs it with the nodes: (3, 4) minus (0, 0), and flat because both nodes are.
	machine->call("restart_state", machine->get("current_state"));
	EXPECT_EQ(value("way"), Variant(Vector2(3, 4)));
}
