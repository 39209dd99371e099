// The stage with actors: actions that write down each of their calls and then do what the test wants there.
#pragma once

#include "machine_stage.h"

#include "sc_action.h"
#include "sc_machine_base.h"

namespace stage {

class Actor : public SCMachineAction {
	GDCLASS(Actor, SCMachineAction)

public:
	using Reaction = std::function<void(SCMachineBase *, int)>;

	/// Reactions use the test's own things, which are gone when the tree comes down.
	static inline bool test_is_on = false;

	std::string name;
	Log *log = nullptr;
	Reaction on_enter;
	Reaction on_update;
	Reaction on_exit;
	bool physics = false;
	bool ticks = true;
	bool goes_on = false;
	PackedStringArray watched;
	/// The time that the last update was told.
	double delta = -1.0;

	void _enter(SCMachineBase *p_machine, int p_index) override { act("enter", on_enter, p_machine, p_index); }
	void _update(SCMachineBase *p_machine, int p_index, double p_delta) override {
		delta = p_delta;
		act("update", on_update, p_machine, p_index);
	}
	void _exit(SCMachineBase *p_machine, int p_index) override { act("exit", on_exit, p_machine, p_index); }
	bool _wants_physics() const override { return physics; }
	bool _needs_every_tick() const override { return ticks; }
	bool _works_after_finishing() const override { return goes_on; }
	PackedStringArray _variables_to_watch() const override { return watched; }
	bool _has_enter() const override { return true; }
	bool _has_update() const override { return true; }
	bool _has_exit() const override { return true; }

protected:
	static void _bind_methods() {}

private:
	void act(const char *p_what, const Reaction &p_reaction, SCMachineBase *p_machine, int p_index) {
		if (log) {
			log->push_back(name + " " + p_what);
		}
		if (const Reaction react = p_reaction; react && test_is_on) {
			react(p_machine, p_index);
		}
	}
};

class ActorStage : public MachineStage {
protected:
	void SetUp() override {
		static const bool registered = (ClassDB::register_class<Actor>(), true);
		ASSERT_TRUE(registered);
		MachineStage::SetUp();
		Actor::test_is_on = true;
	}
	void TearDown() override {
		Actor::test_is_on = false;
		MachineStage::TearDown();
	}

	Ref<Actor> actor(const char *p_name, const Actor::Reaction &p_on_enter = {}) {
		Ref<Actor> made;
		made.instantiate();
		made->name = p_name;
		made->log = &log;
		made->on_enter = p_on_enter;
		return made;
	}
	/// One that finishes as it is entered.
	Ref<Actor> quick_actor(const char *p_name) {
		return actor(p_name, [](SCMachineBase *m, int index) { m->finish(index); });
	}
	static Ref<Resource> with(const Ref<Resource> &p_resource, const char *p_setting, const Variant &p_value) {
		p_resource->set(p_setting, p_value);
		return p_resource;
	}

	SCMachineBase *start(const Array &p_states, const Settings &p_variables = {}) {
		return m = Object::cast_to<SCMachineBase>(play_states(p_states, p_variables));
	}
	std::string now() const { return text(m->get_current_state()); }
	static std::string text(const Variant &p_value) {
		const bool nothing = p_value.get_type() == Variant::NIL ||
				(p_value.get_type() == Variant::OBJECT && !p_value.get_validated_object());
		return nothing ? "" : p_value.stringify().utf8().get_data();
	}
	/// The names of all states that the machine is in, outermost first.
	std::string states() const {
		std::string all;
		const Array active = m->active_states();
		for (int64_t i = 0; i < active.size(); i++) {
			all += (i ? " " : "") + text(active[i]);
		}
		return all;
	}

	SCMachineBase *m = nullptr;
};

} // namespace stage
