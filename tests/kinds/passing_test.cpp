// Changes that pass, where several meet on one thing: however they begin and end, it is as it was afterwards.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "world/passing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

#include <random>

using namespace stage;

namespace {

// Lets several machines change the same property of one node and checks what it shows while their
// changes overlap and after they have ended. Most tests start changes with enter() or play(), let
// time pass with run(), end them with leave() or by their own duration, and compare the node with
// what it was before. What must hold is that the order of beginning and ending leaves no trace,
// neither in the property nor in the metadata that actions keep on a node, and that copies made
// meanwhile carry none of it.
class PassingTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *COLLISION = "SCSetCollisionAction", *DUPLICATE = "SCDuplicateAction",
								*FLICKER = "SCFlickerAction", *FREEZE = "SCFreezeAction",
								*GRAVITY = "SCSetGravityAction", *LIGHT = "SCSetLightAction",
								*MODULATE = "SCSetModulateAction", *VISIBLE = "SCSetVisibleAction";
	// The values of these lists go into the settings as plain numbers, so their order must match
	// that of the actions. GRAVITY_OFF, for one, is passed as 2.
	enum Frozen { FREEZES, UNFREEZES, GRAVITY_OFF, GRAVITY_ON };
	enum Collision { DISABLE, ENABLE, ADD_LAYERS, REMOVE_LAYERS };
	enum Gravity { SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP };
	enum Shown { SHOW, HIDE };
	enum Lit { ENABLED, COLOR, ENERGY };

	/// A machine in a state with these actions, until it is left.
	Node *enter(const Array &p_actions, Node *p_target) {
		// Leaving leads to an empty state rather than freeing the machine, so what the actions
		// undo is what they undo at the end of their state. The machine is returned because a test
		// holds several at once.
		return play_states(
				Array::make(state("In", p_actions, Array::make(transition("leave", "Out"))), state("Out", Array())), {},
				p_target);
	}
	static void leave(Node *p_machine) { p_machine->call("send_event", "leave"); }

	static Ref<Resource> gravity(int p_change, double p_strength = 1, bool p_resets = true) {
		return make(GRAVITY, {{"change", p_change}, {"strength", p_strength}, {"reset_on_exit", p_resets}});
	}

	template <typename T>
	T *copied(const T *p_original) {
		// Copies by way of the action, which puts the new node into a variable of its machine. The
		// variable is declared empty beforehand and read after an idle frame. A copy of another
		// type comes back as null.
		play(Array::make(make(DUPLICATE, {{"node_path", p_original->get_path()}, {"store_in", "copy"}})),
				{{"copy", Variant()}});
		idle();
		return Object::cast_to<T>(value("copy"));
	}
};

} // namespace

TEST_F(PassingTest, GravityIsWhatAllMakeOfIt) {
	const Ref<Resource> light = gravity(SCALE, 0.25), up = gravity(UPSIDE_DOWN);
	// Both orders must give the same: one action sets the strength, the other the direction. 0.25
	// replaces the 1.5 instead of multiplying it, and upside down makes it -0.25.
	for (const Array &actions : {Array::make(light, up), Array::make(up, light)}) {
		RigidBody2D *flat = add<RigidBody2D>("Flat");
		RigidBody3D *deep = add<RigidBody3D>("Deep");
		flat->set_gravity_scale(1.5);
		deep->set_gravity_scale(1.5);
		CharacterBody2D *hero = add<CharacterBody2D>("Hero");
		CharacterBody3D *diver = add<CharacterBody3D>("Diver");
		std::vector<Node *> machines;
		for (Node *body : std::vector<Node *>{flat, deep, hero, diver}) {
			machines.push_back(enter(actions, body));
		}
		EXPECT_EQ(flat->get_gravity_scale(), -0.25);
		EXPECT_EQ(deep->get_gravity_scale(), -0.25);
		// A character body has no gravity scale of its own. Its direction goes into the up
		// direction and its strength into metadata.
		EXPECT_EQ(hero->get_up_direction(), Vector2(0, 1));
		EXPECT_EQ(diver->get_up_direction(), Vector3(0, -1, 0));
		EXPECT_EQ(hero->get_meta("tallowmere_gravity_scale"), Variant(0.25));
		std::for_each(machines.begin(), machines.end(), leave);
		EXPECT_EQ(flat->get_gravity_scale(), 1.5);
		EXPECT_EQ(deep->get_gravity_scale(), 1.5);
		EXPECT_EQ(hero->get_up_direction(), Vector2(0, -1));
		EXPECT_EQ(hero->get_scale(), Vector2(1, 1));
		EXPECT_EQ(diver->get_up_direction(), Vector3(0, 1, 0));
		for (Node *body : std::vector<Node *>{flat, deep, hero, diver}) {
			// The machine is the body's one child here. With it gone, no metadata may be left
			// behind.
			memdelete(body->get_child(0));
			EXPECT_TRUE(body->get_meta_list().is_empty()) << String(body->get_name()).utf8().get_data();
			memdelete(body);
		}
	}
}

TEST_F(PassingTest, ARoomIsLeftWhileASpellGoesOn) {
	RigidBody2D *crate = add<RigidBody2D>("Crate");
	crate->set_gravity_scale(1.5);
	Node *room = enter(Array::make(gravity(SCALE, 0.25)), crate);
	// The spell begins while the room has set 0.25. If it stored that as the value to return to,
	// the crate would keep 0.25 after both are over. At 0.4 seconds the room is left and the spell
	// still holds 0; at 0.6 it is back to 1.5.
	play(Array::make(make(FREEZE, {{"change", GRAVITY_OFF}, {"for_seconds", 0.5}})), {}, crate);
	run(0.2);
	leave(room);
	run(0.2);
	EXPECT_EQ(crate->get_gravity_scale(), 0);
	run(0.2);
	EXPECT_EQ(crate->get_gravity_scale(), 1.5);
}

TEST_F(PassingTest, EachEndsInItsOwnTime) {
	// An action to start at a given time in the story, on the thing the story is about.
	struct Step {
		double at;
		const char *kind;
		Settings settings;
	};
	const auto freezes = [](double p_at, int p_change, double p_seconds) {
		return Step{p_at, FREEZE, {{"change", p_change}, {"for_seconds", p_seconds}}};
	};
	const auto collides = [](double p_at, int p_change, double p_seconds, int p_layers = 1) {
		return Step{p_at, COLLISION, {{"change", p_change}, {"for_seconds", p_seconds}, {"layers", p_layers}}};
	};
	// A story is a list of steps and the values the property must have at certain times. A
	// duration of 0 lasts for good. In the one where layers come and go, the thing starts on layer
	// value 1, gets 6 and shows 7, loses 4 and shows 3, and drops to 1 once the added layers end
	// at 0.2.
	const struct {
		const char *what;
		std::vector<Step> steps;
		const char *property;
		std::vector<std::pair<double, Variant>> values;
	} stories[] = {
			{"off, then on", {collides(0, DISABLE, 0.5), collides(0.3, ENABLE, 0.4)}, "disabled",
					{{0.1, true}, {0.4, false}, {0.6, false}, {0.9, false}}},
			{"frozen, then loose", {freezes(0, FREEZES, 0.5), freezes(0.3, UNFREEZES, 0.4)}, "freeze",
					{{0.1, true}, {0.4, false}, {0.6, false}, {0.9, false}}},
			{"weightless, then not", {freezes(0, GRAVITY_OFF, 0.5), freezes(0.3, GRAVITY_ON, 0.4)}, "gravity_scale",
					{{0.1, 0.0}, {0.4, 1.5}, {0.6, 1.5}, {0.9, 1.5}}},
			{"off a layer, then on it", {collides(0, REMOVE_LAYERS, 0.5), collides(0.3, ADD_LAYERS, 0.4)},
					"collision_layer", {{0.1, 0}, {0.4, 1}, {0.6, 1}, {0.9, 1}}},
			{"layers come and go", {collides(0, ADD_LAYERS, 0.2, 6), collides(0.1, REMOVE_LAYERS, 0.4, 4)},
					"collision_layer", {{0.05, 7}, {0.15, 3}, {0.3, 1}, {0.6, 1}}},
			{"through one platform", {collides(0, DISABLE, 0.5), collides(0.2, DISABLE, 0.5)}, "disabled",
					{{0.4, true}, {0.6, false}, {0.9, false}}},
			{"frozen, loose and frozen for good",
					{freezes(0, FREEZES, 3), freezes(1, UNFREEZES, 0), freezes(2, FREEZES, 0)}, "freeze",
					{{0.5, true}, {1.5, false}, {2.5, true}, {4, true}}},
			{"weightless for good", {freezes(0, GRAVITY_OFF, 0.3), freezes(0.1, GRAVITY_OFF, 0)}, "gravity_scale",
					{{0.2, 0.0}, {0.5, 0.0}}},
			{"weightless for good, but not just now",
					{freezes(0, GRAVITY_OFF, 0), freezes(0.1, GRAVITY_ON, 0.2), freezes(0.5, GRAVITY_ON, 0)},
					"gravity_scale", {{0.2, 1.5}, {0.4, 0.0}, {0.6, 1.5}}},
	};
	for (const auto &story : stories) {
		RigidBody2D *thing = solid<RigidBody2D>("Thing", Vector2(), rectangle(10, 10));
		thing->set_gravity_scale(1.5);
		// Whether a shape is disabled is a property of the collision shape below the body; the
		// others belong to the body itself.
		Object *changed = std::string(story.property) == "disabled" ? thing->get_child(0) : thing;
		auto step = story.steps.begin();
		auto value = story.values.begin();
		for (double time = 0; value != story.values.end(); time += FRAME) {
			// A step starts before the frame is run and a value is compared after it, so a change
			// has had a frame to take effect. One step and one value at most are taken per frame,
			// so their times must be in rising order.
			if (step != story.steps.end() && time >= step->at) {
				play(Array::make(make(step->kind, step->settings)), {}, thing);
				step++;
			}
			run(FRAME);
			if (time >= value->first) {
				EXPECT_EQ(changed->get(story.property), value->second) << story.what << " at " << value->first;
				value++;
			}
		}
		memdelete(thing);
	}
}

TEST_F(PassingTest, WhatAScriptChangesMeanwhileStays) {
	StaticBody2D *door = add<StaticBody2D>("Door");
	play(Array::make(make(COLLISION, {{"change", ADD_LAYERS}, {"layers", 6}, {"for_seconds", 0.2}})), {}, door);
	// The door starts with 1, has 6 added and gets 8 from the script, which makes 15. Taking back
	// just the 6 leaves 9, while restoring the old value would lose the script's 8.
	door->set_collision_layer(door->get_collision_layer() | 8);
	PointLight2D *lamp = add<PointLight2D>("Lamp");
	play(Array::make(make(LIGHT, {{"enabled", false}, {"duration", 0.4}})), {}, lamp);
	run(0.1);
	// The energy is set in the middle of the fade. The fade has to give way from then on instead
	// of writing its own next value over it.
	lamp->set_energy(3);
	RigidBody2D *crate = add<RigidBody2D>("Crate");
	play(Array::make(make(FREEZE, {{"change", GRAVITY_OFF}, {"for_seconds", 0.2}})), {}, crate);
	crate->set_gravity_scale(2);
	run(0.5);
	EXPECT_EQ(door->get_collision_layer(), 9u);
	EXPECT_EQ(lamp->get_energy(), 3);
	EXPECT_EQ(crate->get_gravity_scale(), 2);
}

TEST_F(PassingTest, AGhostFadesInToHalf) {
	// The tint comes at once or over 0.2 seconds, before or after the fade in the list of actions.
	// The fade and the tint multiply: halfway in, 0.5 times 0.5 is 0.25, and at the end the tint's
	// 0.5 remains.
	for (const double seconds : {0.0, 0.2}) {
		for (const bool tints_first : {false, true}) {
			Sprite2D *ghost = add<Sprite2D>("Ghost");
			ghost->hide();
			const Ref<Resource> shows = make(VISIBLE, {{"what", SHOW}, {"fade_seconds", 0.5}});
			const Ref<Resource> tints = make(MODULATE, {{"change", 2}, {"alpha", 0.5}, {"duration", seconds}});
			play(tints_first ? Array::make(tints, shows) : Array::make(shows, tints), {}, ghost);
			run(0.25);
			EXPECT_NEAR(ghost->get_modulate().a, 0.25, 0.05);
			run(0.35);
			EXPECT_EQ(ghost->get_modulate().a, 0.5f);
			EXPECT_EQ(ghost->get_modulate().r, 1.0f);
			memdelete(ghost);
		}
	}
}

TEST_F(PassingTest, CopiesOfTheBusyAreWhole) {
	PointLight2D *torch = add<PointLight2D>("Torch");
	// Takes the torch by reference, so it sets the newest copy flickering and not the first one.
	const auto flickers = [&] {
		return enter(
				Array::make(make(FLICKER, {{"node_path", torch->get_path()}, {"property", 1}, {"flicker", 1}})), root);
	};
	// Makes copies of copies, in turn by the action and by a plain duplicate, each while the light
	// flickers. If a copy took the brightness of the moment for its own, the error would be
	// carried on through eight rounds. The last one must come to rest at 1.
	for (int i = 0; i < 8; i++) {
		flickers();
		run(0.2);
		if (i % 2) {
			torch = copied(torch);
			continue;
		}
		// Copied by a script; whoever changes that one next sees to it.
		torch = Object::cast_to<PointLight2D>(torch->duplicate());
		root->add_child(torch);
	}
	Node *last = flickers();
	run(0.2);
	leave(last);
	EXPECT_NEAR(torch->get_energy(), 1, 0.001);

	Sprite2D *ghost = add<Sprite2D>("Ghost");
	// With 5 seconds between blinks the ghost is surely hidden when it is copied. The copy has no
	// machine that would show it again, so it must start out visible.
	play(Array::make(make(VISIBLE, {{"node_path", ghost->get_path()}, {"what", HIDE}, {"blink_every", 5}})));
	EXPECT_FALSE(ghost->is_visible());
	EXPECT_TRUE(copied(ghost)->is_visible());
}

TEST_F(PassingTest, ACopyOfADuckingSwimmerStandsUpAndSinks) {
	Area2D *water = solid<Area2D>("Pool", Vector2(0, 100), rectangle(400, 200));
	water->add_to_group("water");
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, 100), rectangle(20, 40));
	const NodePath path = hero->get_path();
	// The pool reaches from 0 to 200 and the hero is in the middle of it. Swimming sets his
	// gravity to 0 and crouching from 40 to 20 moves his shape down by 10.
	play(Array::make(make("SCCrouchAction", {{"body_path", path}, {"crouched_height", 20.0}}),
			make("SCSwimAction", {{"body_path", path}, {"water_path", water->get_path()}})));
	run(0.1);
	EXPECT_EQ(hero->get_meta("tallowmere_gravity_scale"), Variant(0.0));
	EXPECT_EQ(hero->get_child(0)->get("position"), Variant(Vector2(0, 10)));
	const Node *copy = copied(hero);
	// The copy is neither swimming nor crouched, so it must have no metadata and the full shape in
	// its old place.
	EXPECT_TRUE(copy->get_meta_list().is_empty());
	EXPECT_EQ(copy->get_child(0)->get("position"), Variant(Vector2()));
	EXPECT_EQ(Ref<Resource>(copy->get_child(0)->get("shape"))->get("size"), Variant(Vector2(20, 40)));
}

TEST_F(PassingTest, WhenItsStateEndsItIsAsBefore) {
	RigidBody2D *crate = add<RigidBody2D>("Crate");
	crate->set_gravity_scale(1.5);
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	PointLight2D *lamp = add<PointLight2D>("Lamp");
	Sprite2D *ghost = add<Sprite2D>("Ghost");
	ghost->hide();
	// These states hold changes that are undone on leaving. The machines played after them change
	// the same properties without a reset of their own.
	std::vector<Node *> machines = {enter(Array::make(gravity(SCALE, 0.5)), crate),
			enter(Array::make(gravity(SCALE, 0.5)), hero), enter(Array::make(make(FLICKER, {{"property", 1}})), lamp),
			enter(Array::make(make(FLICKER)), ghost)};
	warnings.clear();
	play(Array::make(gravity(SCALE, 3, false)), {}, crate);
	play(Array::make(gravity(FLIP, 1, false), gravity(SCALE, 3, false)), {}, hero);
	play(Array::make(make(LIGHT, {{"property", ENERGY}, {"energy", 4}})), {}, lamp);
	play(Array::make(make(VISIBLE)), {}, ghost);
	run(0.1);
	// The later change is the one seen while both last.
	EXPECT_EQ(crate->get_gravity_scale(), 3);
	EXPECT_EQ(hero->get_meta("tallowmere_gravity_scale"), Variant(3.0));
	EXPECT_EQ(hero->get_scale(), Vector2(1, -1));
	EXPECT_NEAR(lamp->get_energy(), 4, 0.5);
	EXPECT_TRUE(ghost->is_visible());
	// The end of the first state takes the later changes with it: the crate goes back to 1.5, not
	// to 3 or 0.5.
	std::for_each(machines.begin(), machines.end(), leave);
	EXPECT_EQ(crate->get_gravity_scale(), 1.5);
	EXPECT_FALSE(hero->has_meta("tallowmere_gravity_scale"));
	EXPECT_EQ(hero->get_up_direction(), Vector2(0, -1));
	EXPECT_EQ(hero->get_scale(), Vector2(1, 1));
	EXPECT_EQ(lamp->get_energy(), 1);
	EXPECT_FALSE(ghost->is_visible());
}

/// A body that moves forgets how it was mirrored, and calls it turned by half a turn.
TEST_F(PassingTest, WhoWasMirroredOnTheCeilingComesDownOnHisFeet) {
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	Node *on_ceiling = enter(Array::make(gravity(UPSIDE_DOWN)), hero);
	// He now faces left while mirrored top to bottom. Both axes turned round are the same matrix
	// as half a turn, so after the transform is set the node reads a rotation and no mirroring.
	hero->set_scale(Vector2(-1, hero->get_scale().y));
	hero->set_global_transform(hero->get_global_transform().translated(Vector2(5, 0)));
	leave(on_ceiling);
	// The feet are down again, he still faces left, and the move of 5 is kept. Undoing the
	// mirroring by the scale alone would leave him wrong.
	EXPECT_TRUE(hero->get_transform().is_equal_approx(Transform2D(Vector2(-1, 0), Vector2(0, 1), Vector2(5, 0))));
}

/// All that passes at once, begun and ended in any order, with machines freed in between.
TEST_F(PassingTest, NothingOfAStormIsLeftNorOnItsCopies) {
	// Rounds numbers and vectors to 0.0001 and drops the sign of zero, so that small errors from
	// many changes and undone changes do not count as a difference.
	const auto text_of = [](const Variant &p_value) {
		constexpr double STEP = 0.0001;
		const Variant::Type type = p_value.get_type();
		const Variant step = type == Variant::FLOAT ? Variant(STEP) : Variant(Vector2(STEP, STEP));
		const bool rounds = type == Variant::FLOAT || type == Variant::VECTOR2;
		return std::string((rounds ? UtilityFunctions::snapped(p_value, step) : p_value)
								   .stringify()
								   .replace("-0.0", "0.0")
								   .utf8()
								   .get_data());
	};
	// Puts down as one text what the storm can change, the metadata included. A property that one
	// of the two bodies lacks reads as null, the same before and after. The body's own position is
	// left out, because the crate falls.
	const auto look_of = [text_of](const Node *p_thing) {
		std::string look;
		for (const char *name : {"gravity_scale", "freeze", "collision_layer", "collision_mask", "up_direction",
					 "scale", "rotation", "modulate", "visible"}) {
			look += std::string(name) + "=" + text_of(p_thing->get(name)) + " ";
		}
		for (const char *name : {"disabled", "position"}) {
			look += std::string(name) + "=" + text_of(p_thing->get_child(0)->get(name)) + " ";
		}
		look += text_of(Ref<Resource>(p_thing->get_child(0)->get("shape"))->get("size"));
		return look + " notes: " + text_of(p_thing->get_meta_list());
	};
	// The fixed seed makes each run the same, so a failure can be repeated. The remainder is used
	// since the standard does not fix what its distributions return.
	std::mt19937 random(5);
	const auto one_of = [&](int p_count) { return (int)(random() % (unsigned)p_count); };
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(), rectangle(20, 40));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(500, 0), rectangle(20, 40));
	crate->set_gravity_scale(1.5);
	// The rotation is part of the look, so physics must not turn the crate.
	crate->set_lock_rotation_enabled(true);
	const std::string as_crate = look_of(crate), as_hero = look_of(hero);
	// Keeps ids and not pointers, and looks the machines up when they are to end.
	std::vector<uint64_t> machines;
	for (int i = 0; i < 600; i++) {
		Node *thing = one_of(2) ? (Node *)crate : hero;
		const NodePath path = thing->get_path();
		const double seconds = 0.05 + one_of(8) * 0.05;
		const Settings for_seconds = {
				{"node_path", path}, {"change", one_of(4)}, {"for_seconds", seconds}, {"layers", 1 + one_of(7)}};
		const Ref<Resource> actions[] = {make(COLLISION, for_seconds),
				make(thing == crate ? FREEZE : COLLISION, for_seconds),
				make(GRAVITY, {{"node_path", path}, {"change", one_of(4)}, {"strength", 0.5}, {"reset_on_exit", true}}),
				make(FLICKER, {{"node_path", path}, {"flicker", 1}}),
				make(VISIBLE, {{"node_path", path}, {"what", one_of(3)}, {"blink_every", 0.05}}),
				make("SCPunchAction",
						{{"node_path", path}, {"what", thing == crate ? 1 : 1 + one_of(2)}, {"duration", seconds},
								{"wait_for_end", (bool)one_of(2)}}),
				make("SCCrouchAction", {{"body_path", path}, {"crouched_height", 10.0 + one_of(20)}})};
		machines.push_back(enter(Array::make(actions[one_of((int)std::size(actions))]), root)->get_instance_id());
		// About one round in twenty copies the thing while changes are under way. The copy has to
		// look as the thing did before the storm.
		if (one_of(20) == 0) {
			EXPECT_EQ(look_of(copied(thing)), thing == crate ? as_crate : as_hero) << i;
		}
		if (one_of(3)) {
			// Swaps a random machine to the back, to be ended and taken off the list. So they end
			// in another order than they began, some left properly and others freed while their
			// state still runs.
			std::swap(machines[(size_t)one_of((int)machines.size())], machines.back());
			Node *ended = Object::cast_to<Node>(ObjectDB::get_instance(machines.back()));
			one_of(2) ? memdelete(ended) : leave(ended);
			machines.pop_back();
		}
		run(one_of(10) * FRAME);
	}
	for (const uint64_t id : machines) {
		leave(Object::cast_to<Node>(ObjectDB::get_instance(id)));
	}
	// The longest duration drawn is 0.05 + 7 * 0.05 = 0.4 seconds, so a second is enough for what
	// is still running.
	run(1);
	warnings.clear();
	EXPECT_EQ(look_of(crate), as_crate);
	EXPECT_EQ(look_of(hero), as_hero);
}

// Frees the node, the machine or both from within the signal that an action's own change sets off.
// The action must not touch what is gone when control returns to it, so the test is passed by
// getting to its end.
TEST_F(PassingTest, WhoeverHearsOfAChangeMayFreeEverything) {
	const Ref<Resource> actions[] = {make(VISIBLE, {{"what", HIDE}}),
			make(VISIBLE, {{"what", HIDE}, {"fade_seconds", 0.1}}),
			make(VISIBLE, {{"what", HIDE}, {"blink_every", 0.1}}), make(FLICKER, {{"flicker", 1}}),
			make(LIGHT, {{"enabled", 1}}), make(LIGHT, {{"enabled", 1}, {"duration", 0.1}})};
	for (const Ref<Resource> &action : actions) {
		for (const char *freed : {"node", "machine", "both"}) {
			// Once as it changes, once as it changes back.
			for (const int heard_before : {0, 1}) {
				OmniLight3D *lamp = add<OmniLight3D>("Lamp");
				new_machine({{"states",
						Array::make(state("In", Array::make(action), Array::make(transition("leave", "Out"))),
								state("Out", Array()))}});
				machine->set("initial_state", Array(machine->get("states"))[0]);
				action->set(action->get_class() == String(LIGHT) ? "light_path" : "node_path", lamp->get_path());
				// The ids outlive the nodes: looking one up gives null once its node has been
				// freed.
				const uint64_t ids[] = {lamp->get_instance_id(), machine->get_instance_id()};
				// Counts down the changes to let pass first. With 1 the handler waits for the
				// second change, and below zero it does nothing more.
				int left = heard_before;
				lamp->connect("visibility_changed", doing([&] {
					for (const int i : {0, 1}) {
						const bool is_meant =
								std::string(freed) == "both" || (std::string(freed) == "node") == (i == 0);
						Object *object = left == 0 && is_meant ? ObjectDB::get_instance(ids[i]) : nullptr;
						if (object) {
							Object::cast_to<Node>(object)->queue_free();
						}
					}
					left--;
				}));
				// The machine enters the tree after the signal is connected, so that a change made
				// right at its start is heard.
				root->add_child(machine);
				run(0.5);
				// Leaving the state makes the action undo its change, the second chance for the
				// handler, provided that the machine is still there.
				if (ObjectDB::get_instance(ids[1])) {
					leave(Object::cast_to<Node>(ObjectDB::get_instance(ids[1])));
				}
				for (const uint64_t id : ids) {
					if (Object *object = ObjectDB::get_instance(id)) {
						memdelete(object);
					}
				}
			}
		}
	}
}
