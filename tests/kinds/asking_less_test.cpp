// Asking less often never changes an answer: every condition, asked as rarely as a Check gets away with, and in every
// frame, through the same random story.
//
// Two machines on one body play the same state. One has a Check, which may watch variables, rest, or leave the question to
// the fast lane; the other an action that simply asks each time. Whatever happens around them, both send the same events.
// Each change lasts some frames, since a shortcut may answer a frame later.
#include "actor_stage.h"

#include "sc_condition.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <random>

using namespace stage;

namespace {

// Builds a random condition from the property list of its class, lets two machines use it and
// compares the events they sent after each stretch of six frames. play_story sets up the body, the
// condition and both machines, then takes turns between comparing and happen, which does one
// random thing to the world or to both machines alike. The generator is seeded anew for each
// story, so a failing one can be played again by its number. The path leads from a machine up past
// its body to the prey beside it.
constexpr const char *PREY_PATH = "../../Prey";

/// Rests, since its answer can turn to yes only when the prey is shown, or another one takes its place.
class SeenPreyCondition : public SCMachineCondition {
	GDCLASS(SeenPreyCondition, SCMachineCondition)

public:
	SeenPreyCondition() { can_rest = true; }
	bool _check(SCMachineBase *m, int slot) override {
		// The path is looked up each time, since the prey may be freed, replaced or out of the
		// tree between two questions.
		const Node *prey = m->get_node_or_null(NodePath(PREY_PATH));
		return prey && (bool)prey->get("visible");
	}
	Array _rest_signals(SCMachineBase *m, int slot) override {
		Node *prey = m->get_node_or_null(NodePath(PREY_PATH));
		// Each entry is a pair of a node and the name of its signal. Without a prey there is
		// nothing to listen to, so the list is empty.
		return prey ? Array::make(Array::make(prey, "visibility_changed")) : Array();
	}

protected:
	static void _bind_methods() {}
};
// random_condition makes its conditions by class name through ClassDB, so this one has to be known
// there too.
const KnownClass<SeenPreyCondition> seen_prey_is_known;

class AskingLessTest : public ActorStage {
protected:
	std::mt19937 random;
	// The limit must be above 0. The engine's numbers are laid down by the standard, and a plain
	// remainder keeps them equal across libraries, which the standard distributions don't promise.
	int below(int p_limit) { return (int)(random() % (unsigned)p_limit); }
	bool chance(int p_percent) { return below(100) < p_percent; }
	template <typename T>
	T one_of(std::initializer_list<T> p_choices) {
		return p_choices.begin()[below((int)p_choices.size())];
	}

	// ---- The question ----

	static inline const std::initializer_list<const char *> VARIABLES = {"number", "other", "word", "held", "flag"};

	/// Something that a story can make true and false.
	Variant random_setting(const Dictionary &p_property) {
		const String name = p_property["name"];
		const String hint = p_property["hint_string"];
		switch ((int64_t)p_property["type"]) {
			case Variant::BOOL: return chance(50);
			case Variant::INT:
				// An enum gets the index of one of its entries, so a hint with three of them gives
				// 0 to 2. Other ints get 0 to 3.
				return below((int64_t)p_property["hint"] == PROPERTY_HINT_ENUM ? hint.split(",").size() : 4);
			case Variant::FLOAT:
				// What is left to chance is another chance for each machine.
				return name.contains("random") ? 0.0
						: name == "chance"	   ? (double)below(2)
											   : one_of({0.0, 0.2, 1.0, 5.0, 8.0});
			case Variant::STRING: return one_of({"", "a", "5"});
			case Variant::NODE_PATH: return NodePath(one_of({"", PREY_PATH, "../../Nobody"}));
			case Variant::STRING_NAME:
				// The order counts: a name like store_variable also ends in variable, but has to
				// get the variable that the story doesn't pick for its changes.
				return StringName(name.begins_with("store_")							? "stored"
								: name.ends_with("variable") || name == "variable_name" ? one_of(VARIABLES)
								: name == "group"										? "prey"
												  : one_of({"Asking", "Elsewhere", "visible"}));
			// A property of type NIL takes a value of any type.
			case Variant::NIL: return random_value();
			default: return Variant();
		}
	}
	// Null, equal numbers of different types and the text "5" beside the number 5.0 are there to
	// try comparisons across types.
	Variant random_value() { return one_of<Variant>({Variant(), 0, 1, 5.0, "a", "5", true}); }

	Ref<SCMachineCondition> random_condition(const String &p_kind) {
		const Ref<SCMachineCondition> made = ClassDB::instantiate(p_kind);
		// Lists only what the class itself declares; the inherited invert and wait_for_actions are
		// set at the end.
		for (const Variant &each : Array(ClassDB::class_get_property_list(p_kind, true))) {
			const Dictionary property = each;
			const String name = property["name"];
			// Numbers are always set: one may be a chance, which each machine would take for itself.
			const bool keeps_its_first = chance(30) && (int64_t)property["type"] != Variant::FLOAT;
			if (!((int64_t)property["usage"] & PROPERTY_USAGE_STORAGE) || keeps_its_first) {
				continue;
			}
			if (chance(10) && !name.contains("random")) {
				// Not each setting has such a partner. Setting a property that an object lacks
				// changes nothing.
				made->set(name + String("_variable"), one_of(VARIABLES));
			}
			const Variant value = random_setting(property);
			// Null stands for a type that random_setting has no values for, and the setting keeps
			// its default. Only where any type is allowed is null itself a value.
			if (value.get_type() != Variant::NIL || (int64_t)property["type"] == Variant::NIL) {
				made->set(name, value);
			}
		}
		made->invert = chance(30);
		made->wait_for_actions = chance(10);
		return made;
	}
	static std::string described(const Ref<SCMachineCondition> &p_condition) {
		std::string all = text(p_condition->get_class());
		// Takes inherited settings too, so that a failure's message shows everything needed to
		// build the condition again.
		for (const Variant &each : Array(p_condition->get_property_list())) {
			const Dictionary property = each;
			if ((int64_t)property["usage"] & PROPERTY_USAGE_STORAGE) {
				all += " " + text(property["name"]) + "=" + text(p_condition->get(property["name"]));
			}
		}
		return all;
	}

	// ---- The two machines ----

	/// A state that follows another one first lets two physics frames pass before it asks about such things.
	static bool is_about_what_was_done(const Ref<SCMachineCondition> &p_condition) {
		// This has to agree with what a Check does. A kind that waits there but isn't listed here
		// would be asked earlier by the other machine, and the events would differ.
		const String kind = p_condition->get_class();
		return kind == "SCTouchingCondition" || kind == "SCDistanceCondition" || kind == "SCPlayingCondition" ||
				(kind == "SCNavigationReachableCondition" && (bool)p_condition->get("it_has_arrived"));
	}

	/// Asks in each of its calls.
	Ref<Actor> asking_actor(const Ref<SCMachineCondition> &p_condition) {
		const Ref<Actor> asking = actor("");
		asking->log = nullptr;
		// Asks in the same kind of frame that the condition wants, or the two machines would see
		// the world at different moments.
		asking->physics = p_condition->wants_physics();
		const auto ask = [p_condition](SCMachineBase *m, int index) {
			// This action itself runs on without end, so it is left out of those that have to be
			// done.
			if (p_condition->wait_for_actions && !m->actions_done_except(index)) {
				return;
			}
			// A Dictionary is shared, not copied, so what is written to memory stays in the slot
			// for the next call.
			Dictionary memory = m->slot(index);
			const Variant answer = m->ask(p_condition.ptr(), index, memory);
			// Only a change of the answer is sent. At first there is no last answer, and null
			// differs from false too, so the first one is sent whatever it is.
			if (memory.get("check_last", Variant()) != answer) {
				memory["check_last"] = answer;
				m->send_event((bool)answer ? "yes" : "no");
			}
		};
		const auto frames = [] { return (int64_t)Engine::get_singleton()->get_physics_frames(); };
		asking->on_enter = [=](SCMachineBase *m, int index) {
			// The state that a machine starts in has no previous one and is asked about at once.
			const bool waits = m->previous_state().is_valid() && is_about_what_was_done(p_condition);
			// Entered in physics frame 100, the state first asks in frame 102. Without a wait the
			// 0 lets each update through.
			m->slot(index)["asks_from"] = waits ? frames() + 2 : 0;
			if (!waits) {
				ask(m, index);
			}
		};
		asking->on_update = [=](SCMachineBase *m, int index) {
			if (frames() >= (int64_t)m->slot(index)["asks_from"]) {
				ask(m, index);
			}
		};
		return asking;
	}

	SCMachineBase *play_asking(const Ref<Resource> &p_action, Node *p_body, const char *p_yes_leads_to) {
		// Both states share these ways, so back leads to Asking from either. No way listens to
		// "no"; it is sent to be compared.
		const Array ways = Array::make(transition("yes", p_yes_leads_to), transition("back", "Asking"));
		const Array states =
				Array::make(state("Asking", Array::make(p_action), ways), state("Elsewhere", Array(), ways));
		// Each name in VARIABLES has a value here, so the machines begin alike.
		return start(states,
				{{"number", 0}, {"other", 5.0}, {"word", "a"}, {"held", Variant()}, {"flag", false},
						{"stored", Variant()}},
				p_body);
	}
	using ActorStage::start;
	SCMachineBase *start(const Array &p_states, const Settings &p_variables, Node *p_body) {
		return Object::cast_to<SCMachineBase>(play_states(p_states, p_variables, p_body));
	}

	// ---- The story ----

	bool is_2d = true;
	Node *body = nullptr;
	// An id instead of a pointer, since the prey may be freed in mid-story; the_prey then gives
	// null.
	uint64_t prey = 0;

	Node *make_at(const char *p_name, float p_away) {
		Node *made = is_2d ? (Node *)memnew(Node2D) : memnew(Node3D);
		made->set_name(p_name);
		move(made, p_away);
		return made;
	}
	void move(Node *p_node, float p_away) {
		// In 3D the way goes up by half as much as it goes forward: 3 away is (0, 1.5, 3).
		p_node->set("position", is_2d ? Variant(Vector2(p_away, 0)) : Variant(Vector3(0, p_away / 2, p_away)));
	}
	Node *the_prey() const { return Object::cast_to<Node>(ObjectDB::get_instance(prey)); }

	/// One thing happens to the world and to both machines. Returns what.
	std::string happen(const std::vector<SCMachineBase *> &p_machines) {
		const float away = one_of({0.0f, 1.0f, 3.0f, 7.0f, 50.0f});
		Node *hunted = the_prey();
		// 0 and 1 both concern the prey's place, and 12 to 15 fall to the default, so a variable
		// changes in four of sixteen turns.
		switch (below(16)) {
			case 0:
			case 1:
				if (!hunted) {
					hunted = make_at("Prey", away);
					hunted->add_to_group("prey");
					prey = hunted->get_instance_id();
					root->add_child(hunted);
					return "prey appears " + std::to_string(away);
				}
				move(hunted, away);
				return "prey moves " + std::to_string(away);
			case 2: move(body, away); return "body moves " + std::to_string(away);
			case 3:
				if (hunted) {
					// The id is left as it is. It finds nothing from now on, so a later turn can
					// make a new prey.
					memdelete(hunted);
				}
				return "prey is freed";
			case 4:
				if (hunted && hunted->get_parent()) {
					// Out of the tree the prey lives on without a parent, so freeing the root
					// would not free it.
					root->remove_child(hunted);
				} else if (hunted) {
					root->add_child(hunted);
				}
				return "prey leaves or comes back";
			case 5: {
				// The first machine decides for both, which keeps them in step.
				const bool on = !p_machines[0]->is_paused();
				for (SCMachineBase *each : p_machines) {
					each->set_paused(on);
				}
				return on ? "paused" : "goes on";
			}
			case 6: {
				// INHERIT is there twice, so that the body goes back to normal in half of these
				// turns.
				const auto mode = one_of({Node::PROCESS_MODE_INHERIT, Node::PROCESS_MODE_DISABLED,
						Node::PROCESS_MODE_ALWAYS, Node::PROCESS_MODE_INHERIT});
				body->set_process_mode(mode);
				return "process mode " + std::to_string(mode);
			}
			case 7: tree->set_pause(!tree->is_paused()); return "the game's pause turns";
			case 8:
				for (SCMachineBase *each : p_machines) {
					each->send_event("back");
				}
				return "back";
			case 9:
				for (SCMachineBase *each : p_machines) {
					// Without a prey this sets null.
					each->set_value("held", the_prey());
				}
				return "held = prey";
			case 10:
				if (hunted) {
					hunted->set("visible", !(bool)hunted->get("visible"));
				}
				return "prey hides or shows up";
			case 11: {
				const Variant value = random_value();
				for (SCMachineBase *each : p_machines) {
					// A copy is changed and the whole set replaced, which is another way for a
					// variable to change than set_value.
					Dictionary values = Dictionary(each->get("values")).duplicate();
					values["number"] = value;
					each->set("values", values);
				}
				return "other values, with number = " + text(value);
			}
			default: {
				const char *variable = one_of(VARIABLES);
				// Drawn once, outside of the loop, so that both machines get the same value.
				const Variant value = random_value();
				for (SCMachineBase *each : p_machines) {
					each->set_value(variable, value);
				}
				return std::string(variable) + " = " + text(value);
			}
		}
	}

	void play_story(const String &p_kind) {
		is_2d = chance(50);
		body = make_at("Body", 0);
		root->add_child(body);
		// Both machines use this one object, so its random settings can't differ between them.
		const Ref<SCMachineCondition> condition = random_condition(p_kind);
		const char *leads_to = one_of({"Nowhere", "Asking", "Elsewhere"});
		SCMachineBase *rarely = play_asking(make("SCCheckAction",
													{{"condition", condition}, {"true_event", "yes"},
															{"false_event", "no"}, {"run_mode", EVERY_FRAME}}),
				body, leads_to);
		SCMachineBase *always = play_asking(asking_actor(condition), body, leads_to);
		if (chance(20)) {
			for (SCMachineBase *each : {rarely, always}) {
				// Both are switched to physics ticks and started again, so that the shortcuts are
				// tried there too.
				each->set("physics_tick", true);
				each->call("start");
			}
		}
		std::string story = described(condition) + ", yes leads to " + leads_to + (is_2d ? ", 2D" : ", 3D");
		for (int i = 0; i < 30; i++) {
			// Six frames leave time for an answer that comes a frame late before the events are
			// compared.
			run(6 * FRAME);
			ASSERT_EQ(heard_by(rarely), heard_by(always)) << story;
			ASSERT_TRUE(errors.empty()) << errors[0] << story;
			story += "\n" + happen({rarely, always});
		}
		// The story may end with the game paused, which would hold up the next one.
		tree->set_pause(false);
		memdelete(body);
		// The prey isn't a child of the body and may be out of the tree, so it is freed by its id.
		if (Node *left = the_prey()) {
			memdelete(left);
		}
	}
};

} // namespace

TEST_F(AskingLessTest, NeverChangesAnAnswer) {
	// Named by hand, since the loop below takes only kinds that have a doc.
	PackedStringArray conditions({"SeenPreyCondition"});
	for (const String &kind : ClassDB::get_inheriters_from_class("SCMachineCondition")) {
		// Other tests have conditions of their own.
		if (!SCMachineAction::doc_of(kind, "").is_empty()) {
			conditions.push_back(kind);
		}
	}
	// Should the filter let too little through, the test would otherwise pass without having asked
	// anything.
	EXPECT_GE(conditions.size(), 14);
	for (const String &kind : conditions) {
		for (int seed = 0; seed < stories(60); seed++) {
			SCOPED_TRACE(testing::Message() << "story " << seed);
			random.seed((unsigned)seed);
			play_story(kind);
			// A failed ASSERT leaves only play_story, before it has cleaned up, so no further
			// story may start on this stage.
			if (HasFatalFailure()) {
				return;
			}
		}
	}
}

TEST_F(AskingLessTest, AnAssertHearsOfTheEndOfANode) {
	Node *hero = add<Node2D>("Hero");
	const Ref<Resource> is_there = make("SCVariableCondition", {{"variable_name", "hero"}, {"test", 6}});
	play(Array::make(make("SCAssertAction", {{"condition", is_there}, {"run_mode", EVERY_FRAME}, {"when_false", 2}})),
			{{"hero", hero}});
	run(0.1);
	EXPECT_EQ(take_errors(), 0u);
	// The variable isn't set again; only the node it holds comes to its end, and the assert has to
	// notice that.
	root->remove_child(hero);
	memdelete(hero);
	run(0.1);
	// Asked in every frame of this stretch, the assert still reports the fault a single time.
	EXPECT_EQ(take_errors(), 1u);
}
