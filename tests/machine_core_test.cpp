// The flat machine: a table of states that events lead through, and broadcasts to those in the tree.
#include "machine_stage.h"

#include "machine/flat_machine.h"

using namespace stage;

namespace {

/// Scripts extend the class; a test does it in C++.
class FlatMachine : public SCMachineCore {
	// GDCLASS lets the engine treat FlatMachine as a class of its own, which it must be before
	// ClassDB can register it.
	GDCLASS(FlatMachine, SCMachineCore)

protected:
	static void _bind_methods() {}
};

class MachineCoreTest : public MachineStage {
protected:
	void SetUp() override {
		// A static local is initialised once for the whole program, so the class is registered
		// before the first test and not again for later ones.
		[[maybe_unused]] static const bool known = (ClassDB::register_class<FlatMachine>(), true);
		MachineStage::SetUp();
	}

	static Ref<Resource> design() {
		// On "go" the first listed target that exists wins: Nowhere is passed over, and B comes
		// before A. The states are listed as B, A, so starting in A shows that initial_state
		// decides and not the order.
		const Ref<Resource> a = state(
				"A", Array(), Array::make(transition("go", "Nowhere"), transition("go", "B"), transition("go", "A")));
		const Ref<Resource> b = state("B", Array(), Array::make(transition("back", "A"), transition("stay", "B")));
		return make("SCMachineTemplate", {{"states", Array::make(b, a)}, {"initial_state", a}});
	}
	FlatMachine *flat(const char *p_name) {
		FlatMachine *made = memnew(FlatMachine);
		made->set_name(p_name);
		made->set_design(design());
		// Each change is logged as "old>new", such as "A>B".
		made->connect("state_changed", answering([this](const Variant **p_names, int) {
			log.push_back((String(*p_names[0]) + ">" + String(*p_names[1])).utf8().get_data());
			return Variant();
		}));
		root->add_child(made);
		return made;
	}
};

} // namespace

TEST_F(MachineCoreTest, EventsLeadFromStateToState) {
	FlatMachine *one = flat("One");
	EXPECT_EQ(one->get_current_state(), StringName("A"));
	// Of these five, A ignores the first "back" and B the second "go", which leaves A>B, B>B and
	// B>A. A state that leads to itself counts as a change, hence three.
	for (const char *event : {"back", "go", "go", "stay", "back"}) {
		one->send_event(event);
	}
	EXPECT_EQ(told(), (Log{"A>B", "B>B", "B>A"}));
	EXPECT_EQ(one->get_changes(), 3);

	// A new design begins when the machine next enters the tree.
	one->set_design(design());
	one->send_event("go");
	EXPECT_EQ(one->get_current_state(), StringName());
	root->remove_child(one);
	root->add_child(one);
	EXPECT_EQ(one->get_current_state(), StringName("A"));
}

TEST_F(MachineCoreTest, ABroadcastReachesThoseInTheTree) {
	FlatMachine *first = flat("First");
	FlatMachine *second = flat("Second");
	FlatMachine *away = flat("Away");
	root->remove_child(away);
	// The sender is itself outside the tree: it can still broadcast, but isn't reached by its own
	// event and stays in A.
	away->broadcast_everywhere("go");
	EXPECT_EQ(told(), (Log{"A>B", "A>B"}));
	EXPECT_EQ(away->get_current_state(), StringName("A"));
	// Second is freed while the broadcast is under way, so only First may log a change. The next
	// broadcast finds First in A, where "back" leads nowhere, so this doesn't run again.
	first->connect("state_changed", doing([&] { memdelete(second); }));
	first->broadcast_everywhere("back");
	EXPECT_EQ(told(), Log{"B>A"});
	first->broadcast_everywhere("back");
	// Nothing in the tree owns it any more, so the test frees it.
	memdelete(away);
}

TEST_F(MachineCoreTest, TimesReadsAndCalls) {
	EXPECT_GE(SCMachineCore::time_gets(root, "name", 100), 0.0);
	EXPECT_GE(SCMachineCore::time_calls(root, "get_name", 100), 0.0);
	// Without an object the answer is 0 and exactly one error.
	EXPECT_EQ(SCMachineCore::time_gets(nullptr, "name", 100), 0.0);
	EXPECT_EQ(take_errors(), 1u);
}
