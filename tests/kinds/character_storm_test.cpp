// Everything that can happen to a character while an action works on it, in every moment: nothing may crash or complain,
// and nobody may be left changed.
#include "bodies_stage.h"
#include "machine_stage.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

using namespace stage;

// Strikes a character with one blow in the midst of an action, for each pairing of action, blow
// and moment, and checks that whoever survives is unchanged. The hero runs the action beside a
// steady move, while the blow falls once, either inside the first event or just before a chosen
// frame. Afterwards the hero is put back into the tree and the machine set going again; then the
// machine is freed before the hero's shape is compared, so that the checks see what the action
// leaves behind.
class CharacterStormTest : public WithBodies<MachineStage> {
protected:
	struct Kind {
		const char *name;
		Settings settings;
	};
	/// All send an event in their first moments.
	const std::vector<Kind> kinds = {
			{"SCMoveCharacterAction",
					{{"heading", 2}, {"toward_place", Vector2(5, 0)}, {"stop_within", 10.0},
							{"arrived_event", "told"}}},
			{"SCJumpAction", {{"height", 64.0}, {"jumped_event", "told"}}},
			{"SCDashAction", {{"way", 1}, {"distance", 64.0}, {"dashed_event", "told"}}},
			{"SCCrouchAction", {{"crouched_height", 20.0}, {"room_above_event", "told"}, {"stood_up_event", "told"}}},
			{"SCStepUpAction", {{"tallest_step", 16.0}, {"stepped_event", "told"}}},
			{"SCWallClingAction", {{"slide_speed", 10.0}, {"clinging_event", "told"}, {"let_go_event", "told"}}},
			{"SCLedgeGrabAction", {{"reach_up", 60.0}, {"grabbed_event", "told"}, {"no_ledge_event", "told"}}},
	};
	using Blow = std::function<void(Node *p_hero)>;
	// The blows read root and machine only when they are called, so this one list works on the new
	// machine of each round. "freed" deletes at once, perhaps while an event is still being sent;
	// queue_free waits for the end of the frame.
	const std::vector<std::pair<const char *, Blow>> blows = {
			{"freed", [](Node *p_hero) { memdelete(p_hero); }},
			{"freed later", [](Node *p_hero) { p_hero->queue_free(); }},
			{"taken out", [this](Node *p_hero) { root->remove_child(p_hero); }},
			{"state left", [this](Node *) { machine->call("send_event", "leave", Variant()); }},
			{"entered again", [this](Node *) { machine->call("send_event", "again", Variant()); }},
			{"paused", [this](Node *) { machine->call("set_paused", true); }},
			{"switched off", [this](Node *) { machine->set_process_mode(Node::PROCESS_MODE_DISABLED); }},
			{"machine freed", [this](Node *) { machine->queue_free(); }},
	};
};

TEST_F(CharacterStormTest, NothingThatHappensDoesHarm) {
	solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(400, 20));
	solid<StaticBody2D>("Kerb", Vector2(40, -5), rectangle(40, 10));
	const Ref<Shape2D> standing = rectangle(20, 40);
	for (const Kind &kind : kinds) {
		for (const auto &[what, blow] : blows) {
			// In the first event, or between two frames.
			for (const int moment : {-1, 0, 1, 2, 5, 12}) {
				SCOPED_TRACE(testing::Message() << kind.name << " " << what << " " << moment);
				warnings.clear();
				// Half of the height of 40 is 20, so the feet hang 0.1 above the floor's top at 0.
				CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -20.1f), standing);
				const uint64_t id = hero->get_instance_id();
				// Looked up by id each time, because the pointer may dangle once the blow has
				// fallen; a freed hero gives null.
				const auto alive = [id] { return Object::cast_to<CharacterBody2D>(ObjectDB::get_instance(id)); };
				Settings settings = kind.settings;
				settings.push_back({"body_path", NodePath("/root/Hero")});
				play_states(
						Array::make(state("Acting",
											Array::make(make(kind.name, settings),
													make("SCMoveCharacterAction",
															{{"body_path", NodePath("/root/Hero")},
																	{"direction", Vector2(1, 0)}, {"speed", 600.0}})),
											Array::make(transition("leave", "Rest"), transition("again", "Acting"))),
								state("Rest", Array())));
				const uint64_t machine_id = machine->get_instance_id();
				bool struck = false;
				const Callable strike = doing([&, &blow = blow] {
					// The flag is set before the blow runs, so an event that the blow itself sends
					// can't strike a second time.
					if (alive() && !std::exchange(struck, true)) {
						blow(alive());
					}
				});
				if (moment < 0) {
					// Here the blow lands while the sender is still at work. A moment of -1
					// matches no frame of the loop below.
					machine->connect("event_sent", answering([&](const Variant **, int) { return strike.call(); }));
				}
				for (int frame = 0; frame < 15; frame++) {
					if (frame == moment) {
						strike.call();
					}
					run(FRAME);
				}

				// Back again, it goes on where it can, and what was changed is given back at the end.
				if (alive() && !alive()->is_inside_tree()) {
					root->add_child(alive());
				}
				if (ObjectDB::get_instance(machine_id)) {
					machine->set_process_mode(Node::PROCESS_MODE_INHERIT);
					machine->call("set_paused", false);
					run(5 * FRAME);
				}
				if (ObjectDB::get_instance(machine_id)) {
					memdelete(machine);
				}
				if (alive()) {
					EXPECT_TRUE(alive()->get_position().is_finite());
					// Compares the resource itself, so even an equal copy left in its place would
					// fail.
					EXPECT_EQ(alive()->get_child(0)->get("shape"), Variant(standing));
					EXPECT_EQ(alive()->get_child(0)->get("position"), Variant(Vector2()));
					memdelete(alive());
				}
			}
		}
	}
}
