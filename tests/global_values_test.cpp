// Global variables: what one machine does to them, all have.
#include "actor_stage.h"

#include "design/variable.h"
#include "sc_machine.h"

using namespace stage;

namespace {

class GlobalValuesTest : public ActorStage {
protected:
	static Ref<Resource> shared(const char *p_name, const Variant &p_value, const Settings &p_more = {}) {
		return with(variable(p_name, p_value, p_more), "is_global", true);
	}
	/// A machine with these variables and an actor for each visit of its one state.
	SCMachineBase *play_with(const Array &p_variables, const Ref<Actor> &p_actor = {}) {
		const Array actions = p_actor.is_valid() ? Array::make(p_actor) : Array();
		// Each machine gets an owner of its own, so a test can take out or free one with its
		// parent and leave the others. The member m ends up at the machine played last.
		return m = Object::cast_to<SCMachineBase>(
					   play_template(design(Array::make(state("S", actions)), p_variables), add("Owner")));
	}
	/// Keeps the variable at no more than that.
	Ref<Actor> clamp(const char *p_variable, int p_most) {
		const Ref<Actor> clamping = actor("clamp");
		// Without ticks it is updated when the watched variable is written, not in each frame.
		clamping->ticks = false;
		clamping->watched = PackedStringArray({p_variable});
		// Its own write may bring it here again, but then the value equals the limit and nothing
		// more is written: 150 becomes 100, and 100 isn't above 100. The name is held as a
		// pointer, so it must outlive the machine, as a literal does.
		clamping->on_update = [p_variable, p_most](SCMachineBase *machine, int) {
			if ((int)machine->get_value(p_variable) > p_most) {
				machine->set_value(p_variable, p_most);
			}
		};
		return clamping;
	}
	static void expect_all(const char *p_variable, const Variant &p_value, const std::vector<SCMachineBase *> &p_all,
			const std::string &p_what) {
		// A machine answers with a value of its own that can differ from the shared one while it
		// is out of the tree. So both are asked.
		EXPECT_EQ(SCMachine::global_value(p_variable), p_value) << p_what;
		for (SCMachineBase *each : p_all) {
			EXPECT_EQ(each->get_value(p_variable), p_value) << p_what << ", machine " << each->get_instance_id();
		}
	}
};

/// The ways in which a global variable gets a new value.
struct Way {
	const char *name;
	std::function<void(SCMachineBase *, const char *, const Variant &)> write;
};
// The order counts: a test picks out the third way by its index, since that one leaves telling the
// writer's own watchers to the caller.
const Way WAYS[] = {
		{"by an action",
				[](SCMachineBase *m, const char *variable, const Variant &value) { m->set_value(variable, value); }},
		{"from outside",
				[](SCMachineBase *, const char *variable, const Variant &value) {
					SCMachine::set_global_value(variable, value);
				}},
		{"with an event",
				[](SCMachineBase *m, const char *variable, const Variant &value) {
					m->call("_core_store_event_data", variable, value);
				}},
};

} // namespace

TEST_F(GlobalValuesTest, WhatComesBackFindsTheValuesOfToday) {
	const auto play_bank = [&] {
		return play_with(
				Array::make(shared("bank", 0), shared("purse", 0, {{"never_above", "10"}}), variable("own", 1)));
	};
	SCMachineBase *away = play_bank();
	SCMachineBase *stays = play_bank();
	away->set_value("own", 7);
	Node *owner = away->get_parent();
	// Out of the tree it misses both writes that follow and has to catch up when it returns. Its
	// own variable must come through unchanged.
	root->remove_child(owner);
	stays->set_value("bank", 50);
	SCMachine::set_global_value("purse", 99);
	root->add_child(owner);
	EXPECT_EQ(away->get_value("own"), Variant(7));
	// The shared value was set to 99, but the limit of 10 holds for the value it takes over as
	// well.
	EXPECT_EQ(away->get_value("purse"), Variant(10));
	// With the 0 it left with, this would write 1 and wipe out the 50 that the other one has
	// stored.
	away->set_value("bank", (int)away->get_value("bank") + 1);
	expect_all("bank", 51, {away, stays}, "one coin more");
}

TEST_F(GlobalValuesTest, AFreedNodeIsNoValue) {
	// The path leads to the machine's parent. Each machine would pick a different node, so the
	// value shows whose choice counts.
	const Array variables = Array::make(shared("hero", Variant(), {{"starting_node", NodePath("..")}}));
	SCMachineBase *first = play_with(variables);
	Node *first_hero = first->get_parent();
	// One that outlives the scene, and one that waits outside of it.
	SCMachineBase *lasting = play_with(variables);
	SCMachineBase *pooled = play_with(variables);
	Node *pool = pooled->get_parent();
	// The first to come has picked the value, and the other two take it over instead of their own
	// parents.
	expect_all("hero", first_hero, {first, lasting, pooled}, "the first scene");
	root->remove_child(pool);
	memdelete(first_hero);
	// The shared value now points to a freed node. That counts as none, so the newcomer's own pick
	// is used and reaches the lasting one too.
	SCMachineBase *second = play_with(variables);
	expect_all("hero", second->get_parent(), {second, lasting}, "the second scene");
	memdelete(second->get_parent());
	// The same again, with a machine that returns instead of starting: it has to pick its own
	// parent afresh.
	root->add_child(pool);
	expect_all("hero", pool, {lasting, pooled}, "the pooled one came back");
}

TEST_F(GlobalValuesTest, EachSceneHasTheNodesThatArePickedInIt) {
	const auto picking = [](const Array &p_paths) {
		return Array::make(shared("camps", p_paths, {{"items_are", SCMachineVariable::NODES}}));
	};
	// Two steps up, past the machine's own owner, to the camps beside it.
	const Array both = picking(Array::make(NodePath("../../Camp1"), NodePath("../../Camp2")));
	for (const char *land : {"the first land", "the next one"}) {
		tree->set_current_scene(add("Land"));
		const Array camps = Array::make(add("Camp1"), add("Camp2"));
		// Starts first and has picked nothing. Its empty list must not keep the judge's two camps
		// from counting.
		SCMachineBase *camp = play_with(picking(Array()));
		SCMachineBase *judge = play_with(both);
		expect_all("camps", camps, {camp, judge}, land);
		SCMachine::set_global_value("camps", Array());
		// It picks both camps, but the list was emptied on purpose while the scene runs, and its
		// start must not fill it again.
		SCMachineBase *latecomer = play_with(both);
		expect_all("camps", Array(), {camp, judge, latecomer}, "razed");
		// Who is gone still counts, until the scene is left.
		SCMachine::set_global_value("camps", camps);
		memdelete(Object::cast_to<Node>(camps[0]));
		memdelete(Object::cast_to<Node>(camps[1]));
		// Two freed nodes still make a list of two; the newcomer, who picked none, may not replace
		// it.
		EXPECT_EQ(Array(play_with(picking(Array()))->get_value("camps")).size(), 2);
		clear(tree);
	}
}

TEST_F(GlobalValuesTest, ACorrectedValueIsWhatAllHave) {
	for (const Way &way : WAYS) {
		// Says which of the three holds the limit: 0 is the writer itself, 1 and 2 are others that
		// hear of the write.
		for (int corrects = 0; corrects < 3; corrects++) {
			std::vector<SCMachineBase *> all;
			for (int i = 0; i < 3; i++) {
				all.push_back(
						play_with(Array::make(shared("fuel", 0)), i == corrects ? clamp("fuel", 100) : Ref<Actor>()));
			}
			way.write(all[0], "fuel", 50);
			expect_all("fuel", 50, all, std::string("allowed ") + way.name);
			way.write(all[0], "fuel", 150);
			if (corrects == 0 && way.name == WAYS[2].name) {
				// A transition tells the watchers once it was taken.
				all[0]->_tell_watchers("fuel");
			}
			expect_all("fuel", 100, all, std::string("corrected ") + way.name);
			for (SCMachineBase *each : all) {
				// A machine left from this round would go on correcting, and the next round
				// couldn't tell whose limit was at work.
				memdelete(each);
			}
		}
	}
}

TEST_F(GlobalValuesTest, WhoeverHearsOfAWriteFindsItEverywhere) {
	std::vector<SCMachineBase *> all;
	std::vector<std::string> found;
	for (int i = 0; i < 3; i++) {
		const Ref<Actor> hearing = actor("hearing");
		hearing->ticks = false;
		hearing->watched = PackedStringArray({"alarm"});
		// Looks at the machines through a reference, as the list is still growing here. The first
		// write comes after all three are in it.
		hearing->on_update = [&](SCMachineBase *, int) {
			std::string held;
			for (SCMachineBase *each : all) {
				held += text(each->get_value("alarm"));
			}
			found.push_back(held);
		};
		all.push_back(play_with(Array::make(shared("alarm", 0)), hearing));
	}
	all[1]->set_value("alarm", 1);
	SCMachine::set_global_value("alarm", 2);
	SCMachine::set_global_value("alarm", 2);
	// Three listeners for each of two writes, and each finds the new value in all three machines.
	// Writing 2 a second time changes nothing, so nobody is told.
	EXPECT_EQ(found, std::vector<std::string>({"111", "111", "111", "222", "222", "222"}));
}

TEST_F(GlobalValuesTest, ALimitThatIsGlobalLimitsForAll) {
	const auto limited = [&] {
		return play_with(Array::make(shared("max_hp", 100), shared("hp", 80, {{"never_above", "max_hp"}})));
	};
	for (const Way &way : WAYS) {
		SCMachineBase *writer = limited();
		// The third one has no limit and doesn't know max_hp. It still has to get the 50, since hp
		// itself is shared.
		const std::vector<SCMachineBase *> all = {writer, limited(), play_with(Array::make(shared("hp", 1)))};
		// The ways share their globals, so the values of the round before are overwritten. The
		// limit goes first, or it would hold the 80 down to 50.
		writer->set_value("max_hp", 100);
		writer->set_value("hp", 80);
		way.write(writer, "max_hp", 50);
		expect_all("hp", 50, all, way.name);
		// Lifting the limit gives back nothing that was cut: hp stays 50, and the next machine
		// finds that instead of its own 80.
		writer->set_value("max_hp", 100);
		EXPECT_EQ(limited()->get_value("hp"), Variant(50)) << "the next one, " << way.name;
	}

	// A limit of one's own is nobody else's.
	SCMachineBase *careful =
			play_with(Array::make(variable("most", 100), shared("speed", 80, {{"never_above", "most"}})));
	// This limit isn't global, so it holds down what this machine sees, while the shared speed
	// stays 80.
	careful->set_value("most", 50);
	EXPECT_EQ(careful->get_value("speed"), Variant(50));
	EXPECT_EQ(SCMachine::global_value("speed"), Variant(80));
}

TEST_F(GlobalValuesTest, LastWordsCount) {
	const std::pair<const char *, std::function<void(SCMachineBase *)>> ends[] = {
			{"stopped", [](SCMachineBase *machine) { machine->stop(); }},
			{"freed", [](SCMachineBase *machine) { memdelete(machine->get_parent()); }},
			{"freed later", [&](SCMachineBase *machine) { machine->get_parent()->queue_free(); }},
			{"taken out", [&](SCMachineBase *machine) { root->remove_child(machine->get_parent()); }},
	};
	SCMachineBase *counter = play_with(Array::make(shared("kills", 0)));
	int killed = 0;
	for (const auto &[name, end] : ends) {
		const Ref<Actor> dying = actor("dying");
		// The write comes while the machine is already on its way out, and it must still reach the
		// counter.
		dying->on_exit = [](SCMachineBase *machine, int) {
			machine->set_value("kills", (int)machine->get_value("kills") + 1);
		};
		SCMachineBase *enemy = play_with(Array::make(shared("kills", 0)), dying);
		// Kept as a number, since the pointer can't be used to ask whether the node is still
		// alive.
		const uint64_t body = enemy->get_parent()->get_instance_id();
		end(enemy);
		// The owner that was queued is freed during this frame, so its machine's exit has run
		// before the count is checked.
		run(FRAME);
		expect_all("kills", ++killed, {counter}, name);
		// Some ends leave the body alive, such as stopping and taking it out of the tree.
		if (Object *left = ObjectDB::get_instance(body)) {
			memdelete(left);
		}
	}

	// The first exit takes the machine out of the tree, and the second one still has something to say.
	const Ref<Actor> leaving = actor("leaving");
	leaving->on_exit = [&](SCMachineBase *machine, int) { machine->get_parent()->remove_child(machine); };
	const Ref<Actor> dying = actor("dying");
	dying->on_exit = [](SCMachineBase *machine, int) { machine->set_value("kills", 99); };
	SCMachineBase *gone = Object::cast_to<SCMachineBase>(
			play_template(design(Array::make(state("S", Array::make(leaving, dying)), state("T", Array())),
					Array::make(shared("kills", 0)))));
	// Both exits run in their order: the first removes the machine from its parent, the second
	// then writes 99 from outside the tree.
	gone->go_to("T");
	expect_all("kills", 99, {counter}, "taken out by its own exit");
	counter->set_value("kills", 0);
	// Out of the tree it no longer follows the others and keeps the 99 it wrote.
	EXPECT_EQ(gone->get_value("kills"), Variant(99)) << "it has left";
	// It has no parent any more that would free it.
	memdelete(gone);
}
