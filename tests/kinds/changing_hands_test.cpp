// Things that leave whom they belonged to: each is there exactly once, on every way back into a scene.
#include "../saves_stage.h"

#include <godot_cpp/core/class_db.hpp>

#include <functional>

using namespace stage;

namespace {

constexpr const char *KEEP = "res://keep.tscn", *GUARD = "res://guard.tscn";

class ChangingHandsTest : public SavingScenesTest {
protected:
	Ref<PackedScene> guard;

	/// A keep with a cart and two guards, each with a sword in his hand. All stand in different places.
	void SetUp() override {
		SavingScenesTest::SetUp();
		Node *man = put("Guard");
		put("Gem", put("Sword", put("Hand", man, Vector2(0, 1)), Vector2(0, 2)), Vector2(0, 4));
		guard = file(GUARD, man);
		Node *keep = put("Keep");
		put("Hero", keep, Vector2(1000, 0), hero_design);
		put("Cart", keep, Vector2(2000, 0));
		for (int i = 1; i <= 2; i++) {
			Node *one = Object::cast_to<Node>(guard->instantiate());
			one->set_name(vformat("Guard%d", i));
			one->set("position", Vector2(100.0f * (float)i, 0));
			keep->add_child(one);
		}
		put("Banner", put("Flag", keep, Vector2(3000, 0)), Vector2(0, 3));
		file(KEEP, keep);
		change(KEEP);
	}
	void TearDown() override {
		guard.unref();
		SavingScenesTest::TearDown();
	}

	void spawn(float p_x) {
		act("SCInstantiateAction", {{"scene", guard}, {"parent_path", NodePath("..")}, {"store_in", "made"}},
				{{"made", Variant()}});
		run(0.05);
		scene()->get_node_or_null(NodePath("Guard"))->set("position", Vector2(p_x, 0));
	}
	void move(const char *p_path, const char *p_above) const {
		ClassDB::class_call_static("SCMachine", "move_node", in_scene(p_path), in_scene(p_above));
	}
	/// Where everybody stands, below whom, and in which order. Names may differ.
	String everybody() const {
		String all;
		for (const Variant &entry : scene()->find_children("*", "Node2D", true, false)) {
			const Node *node = Object::cast_to<Node>(entry);
			if (!node->is_queued_for_deletion()) {
				all += vformat("%s in %s\n", node->get("global_position"), node->get_parent()->get("global_position"));
			}
		}
		return all;
	}
};

TEST_F(ChangingHandsTest, EachThingIsThereOnceOnEveryRoad) {
	const struct {
		const char *name;
		std::function<void()> happens;
	} cases[] = {
			{"two of one name in one cart",
					[&] {
						move("Guard1/Hand/Sword", "Cart");
						move("Guard2/Hand/Sword", "Cart");
					}},
			{"dropped by two who fell, and the next one has their name",
					[&] {
						move("Guard1/Hand/Sword", ".");
						memdelete(in_scene("Guard1"));
						move("Guard/Hand/Sword", "Cart");
						memdelete(in_scene("Guard"));
						spawn(600);
					}},
			{"taken out of what was taken",
					[&] {
						move("Guard/Hand/Sword", "Cart");
						move("Cart/Sword/Gem", "Flag");
					}},
			{"in the hero's hand",
					[&] {
						move("Guard1/Hand/Sword", "Hero");
						move("Guard/Hand/Sword/Gem", "Hero");
					}},
			{"the newcomer himself, in the hero's hand", [&] { move("Guard", "Hero"); }},
			{"below what was below it",
					[&] {
						move("Guard1/Hand", "Flag");
						move("Guard1", "Flag/Hand/Sword");
					}},
			{"copied with what was put there",
					[&] {
						move("Flag", "Cart");
						move("Guard2/Hand", "Cart");
						act("SCDuplicateAction", {{"node_path", NodePath("../Cart")}, {"offset", Vector3(7, 0, 0)}});
						run(0.05);
					}},
			{"carried as the next one comes",
					[&] {
						act("SCCarryAction",
								{{"node_path", NodePath("../Guard")}, {"carried_by_path", NodePath("../Cart")}})
								->call("stop");
						spawn(700);
					}},
			{"dropped by one of the scene's own, who broke",
					[&] {
						move("Flag/Banner", ".");
						memdelete(in_scene("Flag"));
					}},
			{"gone", [&] { memdelete(in_scene("Guard/Hand/Sword")); }},
	};
	for (const auto &each : cases) {
		SCOPED_TRACE(each.name);
		change(TITLE);
		change(KEEP);
		spawn(500);
		const String before = everybody();
		act(SAVING, doing(SAVE_THE_SCENE, {{"slot", "before"}}));
		each.happens();
		const String after = everybody();
		ASSERT_NE(before, after);
		act(SAVING, doing(SAVE_THE_SCENE));

		act(SAVING, doing(LOAD_THE_SCENE, {{"slot", "before"}}));
		EXPECT_EQ(everybody(), before) << "loaded from before";
		act(SAVING, doing(LOAD_THE_SCENE));
		EXPECT_EQ(everybody(), after) << "loaded";
		if (!String(each.name).begins_with("carried")) {
			for (const char *visit : {"visited", "visited again"}) {
				change(CAVE);
				change(KEEP);
				EXPECT_EQ(everybody(), after) << visit;
			}
		}
		load_the_next_day(KEEP);
		EXPECT_EQ(everybody(), after) << "the next day";
		act(SAVING, doing(SAVE_THE_SCENE));
		load_the_next_day(KEEP);
		EXPECT_EQ(everybody(), after) << "saved once more";
		EXPECT_EQ(warnings, Words());
	}
}

TEST_F(ChangingHandsTest, WhatTheHeroHasTakenGoesOnWhereItStayedBehind) {
	Node *keep = put("Keep");
	put("Hero", keep, Vector2(), hero_design);
	put("Wolf", keep, Vector2(9, 0), wolf_design);
	enter(keep);
	move("Wolf", "Hero");
	change(CAVE);
	change(LEVEL);
	ASSERT_EQ(state_of("Hero/Wolf"), "Asleep");
	send("Hero/Wolf", "noise");
	EXPECT_EQ(state_of("Hero/Wolf"), "Awake");
}

} // namespace
