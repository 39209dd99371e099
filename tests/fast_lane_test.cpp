// The fast lane: distance questions, chases and wandering for many machines in one batch.
#include "sc_fast_lane.h"
#include "machine_stage.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace stage;

namespace {

/// Stands in for a machine: hears events.
class Listener : public Node {
	GDCLASS(Listener, Node)

public:
	std::vector<std::string> heard;
	// Runs after the event has been written down, so a reaction that looks at the list already
	// finds its own event there.
	std::function<void()> reaction;

	void send_event(const StringName &p_event) {
		heard.push_back(String(p_event).utf8().get_data());
		if (reaction) {
			reaction();
		}
	}

protected:
	static void _bind_methods() { ClassDB::bind_method(D_METHOD("send_event", "event"), &Listener::send_event); }
};
const KnownClass<Listener> listener_is_known;

class FastLaneTest : public MachineStage {
protected:
	SCFastLane *lane = nullptr;
	Listener *ear = nullptr;

	void SetUp() override {
		MachineStage::SetUp();
		lane = add<SCFastLane>("Lane");
		ear = add<Listener>("Ear");
	}
	template <typename T, typename V>
	T *at(V p_place, const char *p_group = nullptr) {
		T *node = add<T>("Body");
		node->set_global_position(p_place);
		if (p_group) {
			node->add_to_group(p_group);
		}
		return node;
	}
	// Without p_to the body is measured against the others in the group "player". p_last is the
	// answer the caller already knows: with -1 the first answer is said either way, with 1 a first
	// "near" stays unsaid.
	int64_t watch(Node *p_body, Node *p_to, float p_distance, bool p_ignore_height = false, int p_last = -1) {
		return lane->add_distance_check(
				false, ear, p_body, "player", p_to, p_distance, p_ignore_height, "near", "far", p_last);
	}
	/// What a job says that was just added: it sits out the first pass.
	Words heard_after(int p_frames) {
		for (int i = 0; i < p_frames; i++) {
			idle();
		}
		// Empties the list as it hands it out, so each call returns just what was said since the
		// one before.
		return std::exchange(ear->heard, {});
	}
};

} // namespace

TEST_F(FastLaneTest, SaysWhetherSomethingIsNear) {
	Node2D *flat = at<Node2D>(Vector2(0, 0));
	Node3D *solid = at<Node3D>(Vector3(0, 0, 0));
	Node3D *above = at<Node3D>(Vector3(3, 10, 4));
	struct Case {
		const char *what;
		Node *body;
		Node *to;
		float distance;
		bool ignore_height;
		const char *answer;
	};
	// The first two differ by a hair: (3, 4) is 5 away, (3, 4.01) about 5.008. The node above is
	// at (3, 10, 4), which makes about 11.2 with its height and exactly 5 without.
	const Case cases[] = {
			{"exactly as far counts", flat, at<Node2D>(Vector2(3, 4)), 5, false, "near"},
			{"a little further doesn't", flat, at<Node2D>(Vector2(3, 4.01f)), 5, false, "far"},
			{"2D and 3D are never near", flat, solid, 1000, false, "far"},
			{"height counts", solid, above, 5, false, "far"},
			{"height left out", solid, above, 5, true, "near"},
			{"a thing without a place", solid, ear, 1000, false, "far"},
	};
	for (const Case &each : cases) {
		const int64_t job = watch(each.body, each.to, each.distance, each.ignore_height);
		EXPECT_EQ(heard_after(3), Words{each.answer}) << each.what;
		// The listener is shared, so a job left behind could put its own answers among those of
		// the next case.
		lane->remove(job);
	}
}

TEST_F(FastLaneTest, SaysOnlyWhatChanges) {
	Node2D *body = at<Node2D>(Vector2(0, 0), "player");
	Node2D *other = at<Node2D>(Vector2(100, 0), "player");
	watch(body, nullptr, 10);
	// Both are in the group, and the other one is 100 away. If the body counted itself, the
	// distance would be 0 and the answer "near".
	EXPECT_EQ(heard_after(3), Words{"far"}) << "the body is no neighbour of itself";
	other->set_global_position(Vector2(5, 0));
	EXPECT_EQ(heard_after(3), Words{"near"});
	other->queue_free();
	EXPECT_EQ(heard_after(3), Words{"far"});

	// The body is 0 away from itself, so the answer would be "near", which p_last = 1 has settled
	// beforehand. The first job is still there too, but stays at "far" and has nothing new to say.
	watch(body, body, 10, false, 1);
	EXPECT_EQ(heard_after(3), Words{}) << "the caller has already said so";
}

TEST_F(FastLaneTest, AJobAddedByAnEventWaitsForTheNextPass) {
	Node2D *body = at<Node2D>(Vector2(0, 0));
	const int64_t freed = watch(body, body, 1);
	watch(body, body, 1);
	// Leaves a hole in front of the second job, which a job added during a pass can fall into.
	lane->remove(freed);
	int frame = 0;
	std::vector<int> heard_in;
	// Holds frame by reference, so it notes the pass that is running as the event arrives.
	ear->reaction = [&] {
		heard_in.push_back(frame);
		// Without this, each of the hundred new jobs would add a hundred more as it speaks.
		if (heard_in.size() == 1) {
			// Goes into the freed slot and makes the table grow, while the lane is in the middle of it.
			for (int i = 0; i < 100; i++) {
				watch(body, body, 1);
			}
		}
	};
	for (; frame < 4; frame++) {
		idle();
	}
	// One event from the first job and one from each of the hundred it brought. The first job sits
	// out pass 0 and speaks in pass 1; those added then speak in pass 2, whether they took the
	// hole or a new slot.
	ASSERT_EQ(heard_in.size(), 101u);
	EXPECT_EQ(heard_in[0], 1);
	EXPECT_EQ(heard_in[1], 2);
	EXPECT_EQ(heard_in[100], 2);
}

TEST_F(FastLaneTest, ALateGoodbyeEndsNobodyElsesJob) {
	Node2D *gone = at<Node2D>(Vector2(0, 0));
	Node2D *body = at<Node2D>(Vector2(0, 0));
	const int64_t ended = watch(gone, body, 1);
	memdelete(gone);
	// The lane isn't told about the freed body; it finds out as it passes over the job.
	heard_after(2);
	EXPECT_EQ(lane->job_count(), 0) << "a job without its body is over";

	const int64_t newer = watch(body, body, 1);
	// A reused slot gives the same number again, as the last check here shows. So the newer job
	// must not get the number of the ended one while that one's machine may still hand it in.
	lane->remove(ended);
	EXPECT_EQ(lane->job_count(), 1);
	EXPECT_EQ(heard_after(2), Words{"near"});

	lane->remove(newer);
	// A second removal, a -1 and a number that was never given out must all leave the count where
	// it is.
	lane->remove(newer);
	lane->remove(-1);
	lane->remove(1000);
	EXPECT_EQ(lane->job_count(), 0);
	EXPECT_EQ(watch(body, body, 1), newer) << "slots are used again";
}

TEST_F(FastLaneTest, AMachineThatIsGoneLeavesNothingBehind) {
	Node2D *gone = at<Node2D>(Vector2(0, 0));
	Node2D *body = at<Node2D>(Vector2(0, 0));
	watch(gone, body, 1);
	watch(body, body, 1);
	memdelete(gone);
	heard_after(2);
	// The machine never removed its first job, whose body is gone, and now it can't. Its going has
	// to free that slot as well as end the job that still runs.
	memdelete(ear);
	idle();
	EXPECT_EQ(lane->job_count(), 0);
	idle();
	EXPECT_FALSE(lane->is_processing()) << "a lane without work sleeps";
	// watch() hands this pointer to the lane, so it has to be a living listener again.
	ear = add<Listener>("Ear");
	// Numbers start at 0, so the two slots used above are 0 and 1. A 2 would mean that one of them
	// was lost.
	EXPECT_LT(watch(body, body, 1), 2) << "both slots are free again";
	EXPECT_TRUE(lane->is_processing());
}

TEST_F(FastLaneTest, ChasesWhatAVariableHolds) {
	Node3D *dog = at<Node3D>(Vector3(0, 3, 0));
	Node3D *cat = at<Node3D>(Vector3(5, 10, 0));
	play(Array(), {{"prey", Variant()}});
	set_value("prey", cat);
	lane->add_chase(true, machine, dog, "prey", 2, 1, "caught", false);
	run(1);
	// The dog walks 2 a second. Of the 60 frames it uses 59, each worth 2/60, which makes 59/30.
	// Its height stays 3 although the prey is at 10.
	EXPECT_TRUE(dog->get_global_position().is_equal_approx(Vector3(59.0f / 30, 3, 0))) << "it sits out the first pass";
	EXPECT_EQ(heard(), Words{});
	run(2);
	// It stops 1 short of the cat at x = 5. The 4 it has to walk take two of the three seconds,
	// and the stop may be off by one frame's step.
	EXPECT_NEAR(dog->get_global_position().x, 4, 2.0 / 60 + 0.0001) << "height doesn't count";
	const Words caught{std::string("caught: ") + Variant(cat).stringify().utf8().get_data()};
	EXPECT_EQ(heard(), caught) << "once for an arrival";

	cat->set_global_position(Vector3(7, 0, 0));
	// With nothing in the variable the chase goes on existing but moves nobody, until the cat is
	// put back.
	set_value("prey", Variant());
	const Vector3 lost_it = dog->get_global_position();
	run(0.5);
	EXPECT_EQ(dog->get_global_position(), lost_it);
	set_value("prey", cat);
	run(2);
	EXPECT_EQ(heard(), caught);

	Node2D *hare = at<Node2D>(Vector2(0, 0));
	set_value("prey", at<Node2D>(Vector2(3, 4)));
	// At 1000 a second one frame is worth more than 16, while the prey is just 5 away. The step
	// has to be cut short to land on it.
	lane->add_chase(true, machine, hare, "prey", 1000, 0, "", false);
	run(0.1);
	EXPECT_TRUE(hare->get_global_position().is_equal_approx(Vector2(3, 4))) << "never past it";
}

TEST_F(FastLaneTest, StandsStillWithItsMachine) {
	Node2D *owner = at<Node2D>(Vector2(0, 0));
	play(Array(), {{"prey", at<Node2D>(Vector2(1000, 0))}}, owner);
	// The lane itself keeps running in a paused game, so the dog-tag for standing still must come
	// from the machine a job belongs to, not from the lane.
	lane->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	lane->add_chase(false, machine, owner, "prey", 60, 0, "", false);
	lane->add_wander(false, machine, owner, Vector2(), 4, 60, 0.5, 0, 0, 0, 0, Vector2(0, 1000));
	// Gets both jobs past the first pass, which they sit out, before anything is measured.
	run(0.1);
	// Both jobs push the same node, so it stays in place just when neither of them is at work.
	const auto moves = [&] {
		const Vector2 before = owner->get_global_position();
		run(0.1);
		return owner->get_global_position() != before;
	};
	EXPECT_TRUE(moves());
	machine->call("set_paused", true);
	EXPECT_FALSE(moves()) << "paused";
	machine->call("set_paused", false);
	// The mode is set on the owner, not on the machine: what counts is whether the machine can
	// process where it hangs in the tree.
	owner->set_process_mode(Node::PROCESS_MODE_DISABLED);
	EXPECT_FALSE(moves()) << "below a disabled node";
	owner->set_process_mode(Node::PROCESS_MODE_INHERIT);
	tree->set_pause(true);
	EXPECT_FALSE(moves()) << "in a paused game";
	tree->set_pause(false);
	EXPECT_TRUE(moves());
}

TEST_F(FastLaneTest, WandersAroundItsHome) {
	Node3D *body = at<Node3D>(Vector3(10, 3, 10));
	lane->add_wander(true, ear, body, Vector3(10, 0, 10), 4, 2, 0.5, 0.1f, 0.1f, 0, 0, Variant());
	double furthest = 0;
	double walked = 0;
	// About 33 seconds, enough for many walks at a speed of 2 within a radius of 4.
	for (int i = 0; i < 2000; i++) {
		const Vector3 before = body->get_global_position();
		physics();
		const Vector3 now = body->get_global_position();
		// Home is given at height 0 and the body stands at 3: wandering must leave the height
		// alone.
		EXPECT_FLOAT_EQ(now.y, 3);
		EXPECT_LE((now - before).length(), 2.0 / 60 + 0.0001);
		walked += (now - before).length();
		furthest = std::max<double>(furthest, (now - Vector3(10, 3, 10)).length());
	}
	EXPECT_LE(furthest, 4.001);
	// The checks above would also pass for a body that never moves; these two ask for real
	// walking.
	EXPECT_GT(furthest, 1);
	EXPECT_GT(walked, 10);
}

TEST_F(FastLaneTest, SaysWhatItNeeds) {
	Node2D *body = at<Node2D>(Vector2(0, 0));
	// Without a machine or without a body there is no job: the answer is -1, which remove() takes
	// without harm, and each refusal reports one error.
	EXPECT_EQ(lane->add_distance_check(false, nullptr, body, "", nullptr, 1, false, "", "", -1), -1);
	EXPECT_EQ(lane->add_chase(false, ear, nullptr, "target", 1, 1, "", false), -1);
	EXPECT_EQ(lane->job_count(), 0);
	EXPECT_EQ(take_errors(), 2u);
}
