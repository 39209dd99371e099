// Get Property: what it reads, when, and what it says when there is nothing to read.
#include "kind_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line2d.hpp>
#include <godot_cpp/classes/node2d.hpp>

using namespace stage;

namespace {
class GetPropertyTest : public KindStage {};
} // namespace

TEST_F(GetPropertyTest, ReadsWhatIsNamed) {
	Node2D *lamp = add<Node2D>("Lamp");
	lamp->set_position(Vector2(1, 2));
	// The alpha of 0.5 can be told from the default of 1, so reading modulate:a proves that one
	// part of the color was picked out.
	lamp->set_modulate(Color(1, 1, 1, 0.5));
	// Adds a property whose value is null and a dictionary, so that parts:bulb has to be found by
	// key.
	lamp->set_script(compiled("extends Node2D\nvar lit = null\nvar parts = {\"bulb\": [3]}"));
	struct Case {
		const char *property;
		Variant value;
	};
	const Case cases[] = {{"position", Vector2(1, 2)}, {"position:y", 2.0}, {"modulate:a", 0.5}, {"visible", true},
			{"parts:bulb", Array::make(3)}, {"lit", Variant()}, {"name", "Lamp"}};
	// The variable starts with a text, so a null read from lit differs from a variable that was
	// never written. As lit exists, its null gives no warning either.
	for (const Case &each : cases) {
		expect_same(after("SCGetPropertyAction",
							{{"node_path", lamp->get_path()}, {"property", each.property}, {"store_in", "it"}},
							{{"it", "nothing yet"}}, "it"),
				each.value, each.property);
	}
	expect_same(after("SCCallMethodAction",
						{{"node_path", lamp->get_path()}, {"method", "get_name"}, {"store_result_in", "it"}},
						{{"it", "nothing yet"}}, "it"),
			"Lamp", "by a method");
	EXPECT_EQ(warnings.size(), 0u);

	// The position exists but the part doesn't. The variable keeps its 3, and the warning names
	// the whole path.
	expect_same(after("SCGetPropertyAction",
						{{"node_path", lamp->get_path()}, {"property", "position:hight"}, {"store_in", "it"}},
						{{"it", 3}}, "it"),
			3, "a part that it lacks");
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("Lamp has no property called position:hight"), std::string::npos);
}

// Array would start it again as an empty list.
TEST_F(GetPropertyTest, APackedListIsAnArrayWhereThatIsHeld) {
	Line2D *rope = add<Line2D>("Rope");
	const PackedVector2Array points = {Vector2(1, 2), Vector2(3, 4)};
	rope->set_points(points);
	// The same points by property and by method, which name the variable's setting differently.
	// Each is stored once into an Array and once into a packed list, and the type held before
	// decides the type stored.
	const Settings get = {{"node_path", rope->get_path()}, {"property", "points"}, {"store_in", "it"}},
				   call = {{"node_path", rope->get_path()}, {"method", "get_points"}, {"store_result_in", "it"}};
	for (const auto &[kind, settings] : {std::pair{"SCGetPropertyAction", get}, {"SCCallMethodAction", call}}) {
		expect_same(after(kind, settings, {{"it", Array()}}, "it"), Array::make(points[0], points[1]), kind);
		expect_same(after(kind, settings, {{"it", PackedVector2Array()}}, "it"), points, kind);
	}
}

TEST_F(GetPropertyTest, FollowsTheNodeEveryFrame) {
	Node2D *lamp = add<Node2D>("Lamp");
	const Ref<Resource> get =
			make("SCGetPropertyAction", {{"property", "position:x"}, {"store_in", "x"}, {"run_mode", EVERY_FRAME}});
	// No node_path is set, so the lamp that the machine runs on is read.
	play(Array::make(get), {}, lamp);
	for (const double x : {1.0, 2.0}) {
		lamp->set_position(Vector2(x, 0));
		idle();
		expect_same(value("x"), x, "the machine's own node");
	}
	// The rotation is 0 while x last held 2, so the change of property shows in the value.
	get->set("property", "rotation");
	idle();
	expect_same(value("x"), 0.0, "another property");

	// A node that lacks it leaves the variable as it was, and is named once.
	get->set("node_path", add("Post")->get_path());
	// Lasts several frames, and each of them fails to find a rotation on the plain Node, yet only
	// one warning may come.
	run(0.1);
	expect_same(value("x"), 0.0, "another node");
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_EQ(warnings[0],
			"Get Property on Machine: Post has no property called rotation, so x is left as it was. Pick one from the "
			"list beside the box.");
}

TEST_F(GetPropertyTest, WhoShowsAListHearsThatItHasGrown) {
	Node *bag = add("Bag");
	Array held;
	// Arrays are shared by reference, so the push_back below grows the very list that the bag
	// holds. It remains the same array, and the label must nevertheless show the new item.
	bag->set_meta("held", held);
	Label *label = add<Label>("Label");
	play(Array::make(make("SCGetPropertyAction",
							 {{"node_path", bag->get_path()}, {"property", "metadata/held"}, {"store_in", "pack"},
									 {"run_mode", EVERY_FRAME}}),
				 make("SCSetTextAction",
						 {{"node_path", label->get_path()}, {"text", "{pack}"}, {"run_mode", EVERY_FRAME}})),
			{{"pack", Array()}}, label);
	for (const char *item : {"rope", "lamp"}) {
		held.push_back(item);
		run(0.1);
		EXPECT_NE(label->get_text().find(item), -1) << label->get_text().utf8().get_data();
	}
}

TEST_F(GetPropertyTest, SaysWhatIsMissing) {
	// The first row asks for a part of a property that is missing altogether, and the warning
	// keeps the part in the name.
	expect_complaints({
			{"SCGetPropertyAction", {{"store_in", "x"}, {"property", "glow:r"}},
					"Get Property on Machine: Self has no property called glow:r, so x is left as it was."},
			{"SCGetPropertyAction", {}, "Get Property on Machine has no variable to put the value in."},
			{"SCGetPropertyAction", {{"store_in", "x"}, {"node_path", NodePath("../Gone")}},
					"Get Property on Machine: Gone points at nothing, so x is left as it was. Pick the node"},
	});
	expect_summaries(
			{{"SCGetPropertyAction", {{"property", "position:y"}, {"store_in", "height"}}, "height = position:y"}});
}
