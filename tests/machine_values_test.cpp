// Variables of a running machine: limits, who is told of a write, and values that machines share.
#include "actor_stage.h"

#include "machine/shared.h"

using namespace stage;

namespace {

// A machine is started with a few variables, written to through set_value, and then asked what it
// holds, what its actors were told and what other machines see. The first test puts limits
// straight into the machine's dictionaries, while the sharing tests need a template, since that is
// where shared variables come from. Checks follow a write without a frame between them, as limits,
// watchers and shared values all have to act within set_value itself.
class MachineValuesTest : public ActorStage {
protected:
	// Dictionaries are shared by reference in Godot, so entries added here after the start reach
	// the machine. The upper limit of health is the name of another variable, and limited_by holds
	// the way back, from most to health.
	SCMachineBase *start_limited() {
		start(Array::make(state("S", Array())), {{"health", 5}, {"speed", 5.0}, {"most", 10.0}, {"name", "Bo"}});
		Dictionary limits = m->get("_limits");
		Dictionary limited_by = m->get("_limited_by");
		limits[StringName("health")] = Array::make(0.0, StringName("most"));
		limits[StringName("speed")] = Array::make(0.0, 10.0);
		limits[StringName("name")] = Array::make(0.0, 10.0);
		limited_by[StringName("most")] = Array::make(StringName("health"));
		return m;
	}
};

} // namespace

TEST_F(MachineValuesTest, WritesStayWithinLimits) {
	start_limited();
	struct Case {
		const char *variable;
		Variant written;
		Variant held;
	};
	// The number type of the written value is kept: 12 becomes a whole 10 although speed began as
	// 5.0 and its limit is 10.0. A hair above the limit, 10.00005, stays as it is. Text passes in
	// spite of limits, and a variable without limits takes anything.
	const Case cases[] = {
			{"speed", 12, 10},
			{"speed", 12.7, 10.0},
			{"speed", -3.5, 0.0},
			{"speed", 10.00005, 10.00005},
			{"health", 12, 10},
			{"name", "Ann", "Ann"},
			{"new", 99, 99},
	};
	for (const Case &each : cases) {
		m->set_value(each.variable, each.written);
		EXPECT_EQ(value(each.variable).get_type(), each.held.get_type()) << each.variable;
		EXPECT_EQ(value(each.variable), each.held);
	}
	// Lowering a limit pulls what it limits down; whole numbers stay whole.
	m->set_value("most", 2.5);
	// From 10 it goes down to 2.5, which rounds to 3, so a whole number can end up slightly above
	// its limit.
	EXPECT_EQ(value("health"), Variant(3));
	EXPECT_EQ(m->limits_of("health"), Array::make(0.0, 2.5));
	EXPECT_EQ(m->limits_of("new"), Array::make(Variant(), Variant()));
	EXPECT_EQ(m->get_value("missing", 7), Variant(7));
}

TEST_F(MachineValuesTest, WatchersAreToldOfEachChangeAtOnce) {
	const Ref<Actor> watching = actor("watching");
	watching->ticks = false;
	watching->watched = PackedStringArray({"fuel"});
	start(Array::make(state("S", Array::make(watching), Array::make(transition("FINISHED", "T"))), state("T", Array())),
			{{"fuel", 1}, {"other", 1}});
	// Drops what the start has logged, so that the next comparison sees the writes alone.
	told();
	m->set_value("fuel", 1);
	m->set_value("other", 2);
	EXPECT_EQ(told(), Log{});
	// An equal number of another type counts as a change.
	m->set_value("fuel", 1.0);
	EXPECT_EQ(told(), Log{"watching update"});
	EXPECT_EQ(watching->delta, 0.0);

	// One that writes what it watches goes round only so often.
	watching->on_update = [](SCMachineBase *m, int) { m->set_value("fuel", (double)m->get_value("fuel") + 1.0); };
	// The update writes fuel again from inside the write, which would never end without a bound;
	// it stops after 50 updates.
	m->set_value("fuel", 2);
	EXPECT_EQ(told().size(), 50u);

	watching->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	m->set_value("fuel", 0);
	EXPECT_EQ(now(), "T");
	m->set_value("fuel", 5);
	// The one update comes from writing 0, which finished S at once. Writing 5 finds the machine
	// in T, so the actor hears nothing.
	EXPECT_EQ(told("update"), Log{"watching update"});
}

TEST_F(MachineValuesTest, SharedValuesReachTheOthersWithinTheirOwnLimits) {
	const Ref<Resource> gold = make("SCMachineVariable", {{"name", "gold"}, {"default_value", 5}, {"is_global", true}});
	const Ref<Resource> little = make(
			"SCMachineVariable", {{"name", "gold"}, {"default_value", 5}, {"is_global", true}, {"never_above", "10"}});
	const auto start_with = [&](const Ref<Resource> &p_variable) {
		// Only a template's variables are shared.
		const Array states = Array::make(state("S", Array()));
		start(states);
		machine->set("template",
				make("SCMachineTemplate",
						{{"states", states}, {"initial_state", states[0]}, {"variables", Array::make(p_variable)}}));
		machine->call("start");
		return m;
	};
	SCMachineBase *rich = start_with(gold);
	SCMachineBase *poor = start_with(little);
	rich->set_value("gold", 50);
	EXPECT_EQ(rich->get_value("gold"), Variant(50));
	EXPECT_EQ(poor->get_value("gold"), Variant(10));
	// The writer's own limit comes first: 20 becomes 10 in poor, and that 10 replaces the 50 in
	// rich.
	poor->set_value("gold", 20);
	EXPECT_EQ(rich->get_value("gold"), Variant(10));
}

TEST_F(MachineValuesTest, AMachineThatIsFreedOutsideOfTheTreeSharesNothingAnyMore) {
	play_template(design(Array::make(state("S", Array())), Array::make(variable("lent", 1, {{"is_global", true}}))));
	root->remove_child(machine);
	machine->call("start");
	EXPECT_TRUE(SCMachineShared::get().sharing.has("lent"));
	// Outside of the tree, freeing the machine doesn't make it leave a tree, so the entry has to
	// go with the object itself.
	memdelete(machine);
	EXPECT_FALSE(SCMachineShared::get().sharing.has("lent"));
}
