// Who takes part in the game: not who is about to be removed, nor who is switched off, whether by himself or with his room.
#include "creature_stage.h"
#include "packing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace stage;

namespace {

class InTheGameTest : public CreatureStage {
protected:
	enum { PICK_UP, PUT_DOWN };

	/// Off is how it is switched off by default.
	void enable(const Node *p_node, bool p_on) {
		act("SCEnableNodeAction", {{"node_path", p_node->get_path()}, {"what", (int)p_on}});
	}
	void act(const char *p_kind, const Settings &p_settings, Node *p_self = nullptr) {
		play(Array::make(make(p_kind, p_settings)), {}, p_self);
		memdelete(machine);
	}
	bool has_child(Node *p_node, const char *p_class) {
		const Ref<Resource> condition = make("SCHasChildOfTypeCondition", {{"type", p_class}});
		play(Array::make(make("SCCheckAction", {{"condition", condition}, {"store_in", "answer"}})), {}, p_node);
		const bool yes = value("answer");
		memdelete(machine);
		return yes;
	}
	/// An enemy in a room, with a machine that tells what hits him.
	CharacterBody2D *enemy(Node *p_room, const Vector2 &p_place) {
		CharacterBody2D *body = solid<CharacterBody2D>("Enemy", p_place, circle(10));
		body->reparent(p_room);
		body->add_to_group("enemies");
		play(Array(), {}, body);
		return body;
	}
};

} // namespace

TEST_F(InTheGameTest, AWaveEndsInTheFrameInWhichItsLastEnemyIsDestroyed) {
	enum { COUNT = 2, LIST };
	Node2D *wave = add<Node2D>("Wave");
	Node *enemy = add("Enemy", wave);
	add<CharacterBody2D>("Body", enemy)->add_to_group("bodies");
	const auto left = [&] {
		play(Array::make(make("SCGroupAction", {{"change", COUNT}, {"group", "bodies"}, {"store_count_in", "count"}}),
					 make("SCGroupAction", {{"change", LIST}, {"group", "bodies"}, {"store_list_in", "all"}}),
					 make("SCFindChildAction", {{"node_name", "Body"}, {"where", 1}, {"store_in", "found"}})),
				{{"count", 9}, {"all", Array()}, {"found", Variant()}}, wave);
		const int64_t parts[] = {value("count"), Array(value("all")).size(), value("found").get_type() != Variant::NIL};
		memdelete(machine);
		return parts[0] * 100 + parts[1] * 10 + parts[2];
	};
	EXPECT_EQ(left(), 111);
	EXPECT_TRUE(has_child(wave, "CharacterBody2D"));
	enemy->queue_free();
	EXPECT_EQ(left(), 0);
	EXPECT_FALSE(has_child(wave, "CharacterBody2D"));
	EXPECT_TRUE(has_child(enemy, "CharacterBody2D")) << "a machine on its way out finds its own parts";
}

TEST_F(InTheGameTest, WhoIsSwitchedOffIsNeitherShotNorHurtNorSeenNorAlertedNorInTheWay) {
	Area2D *top = memnew(Area2D);
	top->set_name("Bullet");
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(circle(2));
	top->add_child(shape);
	const Ref<PackedScene> bullet = packed(top);
	const std::pair<const char *, std::function<void(CharacterBody2D *, Node2D *)>> ways[] = {
			{"himself", [&](CharacterBody2D *him, Node2D *) { enable(him, false); }},
			{"with his room", [&](CharacterBody2D *, Node2D *room) { enable(room, false); }},
			{"in the editor",
					[&](CharacterBody2D *him, Node2D *) {
						him->set_process_mode(Node::PROCESS_MODE_DISABLED);
						him->hide();
					}},
			// Who talks is disabled, too.
			{"only held", [&](CharacterBody2D *him, Node2D *) { him->set_process_mode(Node::PROCESS_MODE_DISABLED); }},
	};
	for (const auto &[way, switch_off] : ways) {
		SCOPED_TRACE(way);
		const bool is_there = std::string(way) == "only held";
		Node2D *room = add<Node2D>("Room"), *hero = add<Node2D>("Hero");
		CharacterBody2D *near = enemy(room, Vector2(60, 40));
		Node *of_near = machine;
		enemy(root, Vector2(-200, 0));
		Node *of_far = machine;
		switch_off(near, room);

		add_senses(near, {{"watch_group", "nobody"}});
		act("SCMakeNoiseAction", {{"max_distance", 100.0}, {"heard_event", "noise"}}, hero);
		act("SCAlertAlliesAction", {{"ally_group", "enemies"}, {"within", 100.0}, {"event_name", "alarm"}}, hero);
		EXPECT_EQ(heard_by(of_near), is_there ? Words({"noise: (0.0, 0.0)", "alarm"}) : Words());

		Node *eyes = add_senses(hero, {{"watch_group", "enemies"}, {"view_angle", 360.0}});
		eyes->call("look_now");
		EXPECT_EQ(eyes->get("target") == Variant(near), is_there);

		play(Array::make(make("SCExplosionAction", {{"radius", 100.0}, {"walls_shelter", false}, {"push", 0.0}})), {},
				hero);
		physics();
		memdelete(machine);
		EXPECT_EQ(heard_by(of_near).size(), is_there ? 1u : 0u);

		play(Array::make(make("SCKeepApartAction", {{"personal_space", 100.0}, {"push", 10.0}})), {}, hero);
		physics();
		memdelete(machine);
		EXPECT_EQ(hero->get_position() != Vector2(), is_there) << "makes room for him";
		hero->set_position(Vector2());

		if (!is_there) {
			play(Array::make(make("SCBulletPatternAction",
						 {{"scene", bullet}, {"hits_group", "enemies"}, {"homing", 360}, {"speed", 200}})),
					{}, hero);
			run(2.5);
			EXPECT_EQ(heard_by(of_near), Words());
			EXPECT_EQ(heard_by(of_far), Words({"HIT: 1.0"}));
		}
		while (root->get_child_count()) {
			memdelete(root->get_child(0));
		}
	}
}

TEST_F(InTheGameTest, WhoLeavesASwitchedOffRoomIsThereAgain) {
	Node2D *hero = add<Node2D>("Hero");
	for (const char *room_class : {"Node2D", "Node"}) {
		for (const char *kind : {"SCReparentAction", "SCCarryAction"}) {
			SCOPED_TRACE(std::string(room_class) + " " + kind);
			Node *pool = Object::cast_to<Node>(ClassDB::instantiate(room_class));
			root->add_child(pool);
			pool->set_name("Pool");
			Node2D *enemy = add<Node2D>("Enemy", pool), *other = add<Node2D>("Other", pool);
			RigidBody2D *body = solid<RigidBody2D>("Body", Vector2(), circle(5));
			body->set_disable_mode(CollisionObject2D::DISABLE_MODE_KEEP_ACTIVE);
			body->reparent(enemy);
			enable(pool, false);
			EXPECT_FALSE(body->is_visible_in_tree());
			act(kind, {{"node_path", enemy->get_path()}, {"new_parent_path", hero->get_path()}}, hero);
			EXPECT_EQ(enemy->get_parent(), hero);
			EXPECT_TRUE(body->is_visible_in_tree());
			EXPECT_TRUE(body->can_process());
			EXPECT_EQ(body->get_disable_mode(), CollisionObject2D::DISABLE_MODE_KEEP_ACTIVE);

			// From now on he is none of the pool's business.
			enemy->hide();
			enable(pool, true);
			EXPECT_FALSE(enemy->is_visible());
			EXPECT_TRUE(other->is_visible());
			memdelete(enemy);
			memdelete(pool);
		}
	}
}

TEST_F(InTheGameTest, AThingIsNotPutDownInARoomThatIsSwitchedOff) {
	Node2D *hero = add<Node2D>("Hero"), *room = add<Node2D>("Room");
	for (const bool is_off : {true, false}) {
		Node2D *key = add<Node2D>("Key", room);
		act("SCCarryAction", {{"node_path", NodePath("/root/Room/Key")}}, hero);
		if (is_off) {
			enable(room, false);
		} else {
			// Its machines rest, to save time.
			room->set_process_mode(Node::PROCESS_MODE_DISABLED);
		}
		act("SCCarryAction", {{"change", PUT_DOWN}, {"node_path", NodePath("/root/Room/Key")}}, hero);
		EXPECT_EQ(key->get_parent(), is_off ? (Node *)root : room);
		EXPECT_EQ(key->is_visible_in_tree(), true);
		memdelete(key);
		enable(room, true);
	}
}
