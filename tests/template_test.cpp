// The resources of a design: what a template knows of its states, how states nest, what the inspector shows of them,
// what is saved, and where variables start.
#include "inspected.h"
#include "machine_stage.h"

#include "sc_action.h"
#include "design/note.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

using namespace stage;

using State = Ref<SCMachineState>;
using Region = Ref<SCMachineParallelState>;

// Builds designs in memory and asks them directly, without playing a machine. Assigning a field
// with -> goes past the property's setter, while set() takes the way of the inspector and of
// files, so the choice between them matters in each test.
class TemplateTest : public Stage {
protected:
	static State state(const char *p_name, const Array &p_inner = Array(), const Array &p_regions = Array()) {
		const State made = make<SCMachineState>();
		made->state_name = p_name;
		// Appending fills the list that the state already has, so it keeps its element type and is
		// not shared with the caller's array.
		made->sub_states.append_array(p_inner);
		made->parallel_states.append_array(p_regions);
		return made;
	}
	static Region region(const Array &p_states = Array()) {
		const Region made = make<SCMachineParallelState>();
		made->states.append_array(p_states);
		return made;
	}
	/// "Idle Walk -", with a dash for null.
	static std::string names(const Array &p_states) {
		std::string all;
		for (int64_t i = 0; i < p_states.size(); i++) {
			all += (i ? " " : "") + std::string(p_states[i] ? p_states[i].stringify().utf8().get_data() : "-");
		}
		return all;
	}
	// Writes the default straight into the field. An Array or Dictionary is a reference, so the
	// variable then shares it with the caller.
	static Ref<SCMachineVariable> variable(const Variant &p_default) {
		const Ref<SCMachineVariable> made = make<SCMachineVariable>();
		made->default_value = p_default;
		return made;
	}
};

// ---- States ----

TEST_F(TemplateTest, ListsEveryStateOnceFromTheOutside) {
	const State leaf = state("Leaf");
	const State blink = state("Blink");
	// Leaf is a direct sub-state, Blink lies in the first region, and the second region is empty.
	const State body = state("Body", Array::make(leaf), Array::make(region(Array::make(blink)), region()));
	const Ref<SCMachineTemplate> design = make<SCMachineTemplate>();
	// Whoever sets an untyped list may leave gaps and strangers in it.
	design->set("states", Array::make(Variant(), body, make<SCMachineNote>(), leaf, body, state("Last")));
	// Body now lies within itself by way of Blink, so a search that did not remember what it has
	// seen would never end.
	blink->sub_states.push_back(body);

	const Array all = design->all_states();
	// Each state comes before what it holds, and sub-states come before regions. Leaf and Body
	// stand in the top list again but are not repeated; the null and the note are left out.
	EXPECT_EQ(names(all), "Body Leaf Blink Last");
	EXPECT_EQ(all.get_typed_class_name(), StringName("SCMachineState"));
	// The array is both the result and the memory of what has been seen: Leaf, collected first,
	// keeps its place and is not added again below Body. Null adds nothing.
	Array collected;
	SCMachineTemplate::_collect(leaf.ptr(), collected);
	SCMachineTemplate::_collect(body.ptr(), collected);
	SCMachineTemplate::_collect(nullptr, collected);
	EXPECT_EQ(names(collected), "Leaf Body Blink");

	// Leaf stands in the top list too, yet Body, which holds it, is reported as its parent.
	EXPECT_EQ(design->parent_of(leaf.ptr()), body);
	EXPECT_EQ(design->parent_of(blink.ptr()), body);
	EXPECT_EQ(design->parent_of(state("Stranger").ptr()), State());
	// Blink lies in a region and gets that region, while Leaf lies directly in Body and gets null.
	EXPECT_EQ(design->parallel_state_of(blink.ptr()), Region(body->parallel_states[0]));
	EXPECT_EQ(design->parallel_state_of(leaf.ptr()), Region());
	// Breaks the ring. Resources are counted references, so two that hold each other would never
	// be freed.
	blink->sub_states.clear();
}

TEST_F(TemplateTest, NamesTheTargetsThatNoStateHas) {
	const State inner = state("Inner");
	const State outer = state("Outer", Array::make(inner));
	for (const char *target : {"Inner", "Lost", "", "Lost", "Gone"}) {
		const Ref<SCMachineTransition> transition = make<SCMachineTransition>();
		// Gone is put on the nested state, which shows that transitions below the top level are
		// searched too.
		transition->to_state = target;
		(String(target) == "Gone" ? inner : outer)->transitions.push_back(transition);
	}
	const Ref<SCMachineTemplate> design = make<SCMachineTemplate>();
	design->states.push_back(outer);
	// Inner exists, the empty target does not count as missing, and Lost is named once although
	// two transitions lead there.
	EXPECT_EQ(design->missing_state_names(), PackedStringArray({"Lost", "Gone"}));
}

TEST_F(TemplateTest, RegionsGoBeforeSubStates) {
	const State deep = state("Deep");
	const State first = state("First");
	const State second = state("Second", Array::make(deep));
	const State flat = state("Flat", Array::make(first, second));
	// Without a chosen start, the first sub-state is taken.
	EXPECT_EQ(names(flat->inner_starts()), "First");
	flat->start_sub_state = second;
	EXPECT_EQ(names(flat->inner_starts()), "Second");
	// Deep lies inside Second and not directly in Flat, so the choice is passed over and First is
	// taken again.
	flat->start_sub_state = deep;
	EXPECT_EQ(flat->first_sub_state(), first) << "a state from elsewhere is no start";
	// Sub-states share slot 0, and Deep counts as being there through Second. The state itself is
	// in none of its slots, hence -1.
	EXPECT_EQ(flat->inner_slot_of(deep.ptr()), 0);
	EXPECT_EQ(flat->inner_slot_of(flat.ptr()), -1);
	EXPECT_EQ(names(deep->inner_starts()), "");

	const Region walking = region(Array::make(first, second));
	walking->start_state = second;
	const State own = state("Own");
	const State wide = state("Wide", Array::make(own));
	// An empty region, a gap, a region that starts at Second, and one with a single state. set()
	// lets the null in.
	wide->set("parallel_states", Array::make(region(), Variant(), walking, region(Array::make(state("Other")))));
	// The empty region gives a null, shown as a dash, and the gap gives nothing. Own is absent,
	// because a state with regions does not start its sub-states.
	EXPECT_EQ(names(wide->inner_starts()), "- Second Other");
	// Walking is at index 2 of the list, but the null before it is not counted, which leaves slot
	// 1.
	EXPECT_EQ(wide->inner_slot_of(deep.ptr()), 1) << "gaps take no number";
	// Own lies in Wide, as contains() says below, but sub-states have no slot once there are
	// regions.
	EXPECT_EQ(wide->inner_slot_of(own.ptr()), -1);
	// A state contains itself as well as everything nested in it, at whatever depth and by either
	// list.
	EXPECT_TRUE(wide->contains(own.ptr()) && wide->contains(deep.ptr()) && wide->contains(wide.ptr()));
	EXPECT_FALSE(wide->contains(flat.ptr()) || wide->contains(nullptr) || walking->contains(own.ptr()));
}

TEST_F(TemplateTest, SearchesEndInAStateThatNestsItself) {
	// Each of them lies in all the others, so that following every path would take for ever.
	Array circle;
	for (int i = 0; i < 24; i++) {
		circle.push_back(state("Circle"));
	}
	for (int64_t i = 0; i < circle.size(); i++) {
		const State each = circle[i];
		// The circle includes the state itself, so each one is its own sub-state too.
		each->sub_states.append_array(circle);
		each->parallel_states.push_back(region(circle));
	}
	const State stranger = state("Stranger");
	const State each = circle[0];
	EXPECT_FALSE(each->contains(stranger.ptr()));
	EXPECT_EQ(each->inner_slot_of(stranger.ptr()), -1);
	// The one region of the state holds the whole circle, so the tenth state is found in slot 0.
	EXPECT_EQ(each->inner_slot_of(State(circle[9]).ptr()), 0);
	// Empties both lists of each state, as the references in a ring would otherwise keep all of
	// them alive.
	for (int64_t i = 0; i < circle.size(); i++) {
		State(circle[i])->sub_states.clear();
		State(circle[i])->parallel_states.clear();
	}
}

// ---- Events, and everything in words ----

TEST_F(TemplateTest, KnowsItsEventsByName) {
	const Ref<SCMachineTemplate> design = make<SCMachineTemplate>();
	// Contains the same name with different scopes, a name given twice and an event without a
	// name.
	const struct {
		const char *name;
		bool is_global;
	} declared[] = {{"hit", false}, {"", true}, {"won", true}, {"hit", true}, {"won", true}};
	for (const auto &each : declared) {
		const Ref<SCMachineEvent> event = make<SCMachineEvent>();
		event->event_name = each.name;
		event->is_global = each.is_global;
		design->events.push_back(event);
	}
	// The nameless event is left out and won appears once. hit counts through its fourth entry,
	// which is global, and so comes after won.
	EXPECT_EQ(design->global_event_names(), Array::make(StringName("won"), StringName("hit")));
	// The first event of that name is found, although it is the one that is not global.
	EXPECT_EQ(design->event_named("hit"), Ref<SCMachineEvent>(design->events[0]));
	EXPECT_EQ(design->event_named(""), Ref<SCMachineEvent>(design->events[1]));
	EXPECT_TRUE(design->event_named("lost").is_null());
}

TEST_F(TemplateTest, EverythingHasAName) {
	// Each row changes one setting of a fresh resource. An empty value shows the words used in
	// place of a name; a transition without event or target reads "(nothing) -> (nowhere)".
	const struct {
		const char *class_name;
		const char *setting;
		Variant value;
		const char *words;
	} cases[] = {
			{"SCMachineTemplate", "display_name", "", "MachineTemplate"},
			{"SCMachineTemplate", "display_name", "Door", "Door"},
			{"SCMachineState", "is_end_state", false, "State"},
			{"SCMachineParallelState", "start_state", Variant(), "Parallel"},
			{"SCMachineNote", "text", "", "Note"},
			{"SCMachineNote", "title", "", "Note"},
			{"SCMachineEvent", "event_name", "", "Event"},
			{"SCMachineEvent", "event_name", "hit", "hit"},
			{"SCMachineTransition", "event", "", "(nothing) -> (nowhere)"},
			{"SCMachineTransition", "event", "FINISHED", "on FINISHED -> (nowhere)"},
			{"SCMachineTransition", "to_state", "Open", "(nothing) -> Open"},
			{"SCMachineVariable", "description", "", "variable = 0.0"},
	};
	for (const auto &each : cases) {
		const Ref<Resource> made = ClassDB::instantiate(each.class_name);
		made->set(each.setting, each.value);
		EXPECT_EQ(made->to_string(), String(each.words));
	}
}

TEST_F(TemplateTest, WordsWhatAnEventCarries) {
	// Variant has a label but no word, and numbers outside the list, 12 and -1, give empty text
	// for both.
	const struct {
		int carries;
		const char *label;
		const char *word;
	} cases[] = {{0, "Nothing", ""}, {4, "Vector2 or Vector3", "vector"}, {7, "Color", "colour"}, {8, "Variant", ""},
			{9, "Resource", "resource"}, {12, "", ""}, {-1, "", ""}};
	const Ref<SCMachineEvent> event = make<SCMachineEvent>();
	// A name of blanks counts as no name, so the label falls back to the type.
	event->data_name = "  ";
	for (const auto &each : cases) {
		event->set("carries", each.carries);
		EXPECT_EQ(event->value_label(), String(each.label)) << each.carries;
		EXPECT_EQ(SCMachineEvent::kind_of_carries(each.carries), String(each.word)) << each.carries;
	}
	// The name is trimmed and goes before the type's label. carries is still -1 from the last row,
	// so the name does not depend on it.
	event->data_name = " damage ";
	EXPECT_EQ(event->value_label(), String("damage"));
}

// ---- The inspector ----

TEST_F(TemplateTest, TheInspectorShowsWhatFitsTheVariable) {
	// Joins the names that are shown, each followed by a blank, which is why the expected texts
	// end in one. whole_number and resource_path are asked for too, and appear in none of the
	// expectations.
	const auto shown = [](const Ref<SCMachineVariable> &p_variable) {
		std::string all;
		for (const char *name : {"items_are", "default_value", "starting_node", "never_below", "never_above", "starts",
					 "share", "holds_resource", "whole_number", "resource_path"}) {
			all += is_shown(p_variable.ptr(), name) ? std::string(name) + " " : "";
		}
		return all;
	};
	EXPECT_EQ(shown(variable("text")), "default_value ");
	EXPECT_EQ(shown(variable(Array())), "items_are default_value ");
	// A null default means a variable for a node, unless holds_resource says otherwise.
	const Ref<SCMachineVariable> node = variable(Variant());
	EXPECT_TRUE(node->holds_node());
	EXPECT_EQ(shown(node), "starting_node ");
	node->holds_resource = true;
	EXPECT_EQ(shown(node), "default_value ");

	const Ref<SCMachineVariable> health = variable(3);
	EXPECT_EQ(shown(health), "default_value never_below never_above ");
	int refreshed = 0;
	health->connect("property_list_changed", doing([&] { refreshed++; }));
	health->set("never_above", "max_health");
	// One limit takes the place of another, so the same properties remain and the list is not
	// refreshed.
	health->set("never_above", "10");
	EXPECT_EQ(refreshed, 1) << "only when a limit comes or goes";
	EXPECT_EQ(shown(health), "default_value never_below never_above starts ");
	health->set("starts", SCMachineVariable::FULL);
	// A variable that starts full takes its start from the limit, so default_value disappears.
	EXPECT_EQ(shown(health), "never_below never_above starts ");
	health->set("starts", SCMachineVariable::AT_A_SHARE);
	EXPECT_EQ(shown(health), "never_below never_above starts share ");
	// Blanks count as no limit. starts still holds AT_A_SHARE, but without a limit it is hidden
	// along with share, and default_value is back.
	health->set("never_above", "  ");
	EXPECT_EQ(shown(health), "default_value never_below never_above ");
	// One refresh each for the limit that came, the two changes of starts and the limit that went.
	EXPECT_EQ(refreshed, 4);
}

TEST_F(TemplateTest, TheInspectorShowsDataOnlyOfEventsThatCarrySome) {
	const Ref<SCMachineEvent> event = make<SCMachineEvent>();
	EXPECT_FALSE(is_shown(event.ptr(), "data_name") || is_shown(event.ptr(), "data_description"));
	// The order of this list gives the numbers that carries stores: float is 1 and Resource is 9.
	// Moving an entry would change the meaning of saved events.
	EXPECT_EQ(String(property_of(event.ptr(), "carries")["hint_string"]),
			String("Nothing,float,bool,String,Vector2 or Vector3,Node,Array,Color,Variant,Resource"));
	int refreshed = 0;
	event->connect("property_list_changed", doing([&] { refreshed++; }));
	event->set("carries", SCMachineEvent::FLOAT);
	EXPECT_EQ(refreshed, 1);
	EXPECT_TRUE(is_shown(event.ptr(), "data_name") && is_shown(event.ptr(), "data_description"));
	// The position is kept out of the inspector but still saved, as the file further down shows.
	EXPECT_FALSE(is_shown(make<SCMachineTransition>().ptr(), "graph_position"));
}

TEST_F(TemplateTest, ListsSayWhatTheyHold) {
	// The engine's hint for typed lists puts the element type before the colon, with a further
	// hint after a slash, and the class after the colon.
	const struct {
		const char *class_name;
		const char *list;
		const char *hint;
	} cases[] = {{"SCMachineTemplate", "states", "24/17:SCMachineState"},
			{"SCMachineTemplate", "notes", "24/17:SCMachineNote"},
			{"SCMachineState", "actions", "24/17:SCMachineAction"}, {"SCMachineNote", "holds", "21:"}};
	for (const auto &each : cases) {
		const Ref<Resource> made = ClassDB::instantiate(each.class_name);
		const Dictionary property = property_of(made.ptr(), each.list);
		EXPECT_EQ((int64_t)property["hint"], PROPERTY_HINT_TYPE_STRING);
		EXPECT_EQ(String(property["hint_string"]), String(each.hint));
		EXPECT_TRUE(Array(made->get(each.list)).is_typed());
		// The list that somebody sets is shared and not copied.
		Array given;
		made->set(each.list, given);
		// Added after set(), through the test's own reference. It appears in the resource only if
		// the setter has kept the same array.
		given.push_back(Variant());
		EXPECT_EQ(Array(made->get(each.list)).size(), 1) << each.list;
	}
}

// ---- Variables ----

TEST_F(TemplateTest, WholeNumbersAreMarkedAsSuch) {
	// Marking cuts towards zero, so -2.7 becomes -2 and not -3, and 1e300 stops at the largest
	// integer. Text stays text, and taking the mark from a 3 leaves it a whole number.
	const struct {
		Variant held;
		bool mark;
		Variant result;
	} cases[] = {{2.7, true, 2}, {-2.7, true, -2}, {3, false, 3}, {2.7, false, 2.7}, {1e300, true, INT64_MAX},
			{"text", true, "text"}};
	for (const auto &each : cases) {
		const Ref<SCMachineVariable> number = variable(each.held);
		number->set("whole_number", each.mark);
		// Types are compared separately, since as Variants 2 and 2.0 are equal.
		EXPECT_EQ(number->default_value.get_type(), each.result.get_type()) << testing::PrintToString(each.held);
		EXPECT_EQ(number->default_value, each.result);
		// The property answers from the type of the default and not from what was set: 3 with the
		// mark taken away still reads true, text with the mark reads false.
		EXPECT_EQ(number->get("whole_number"), Variant(each.result.get_type() == Variant::INT));
	}
}

TEST_F(TemplateTest, VariablesStartWithTheNodesThatEachMachineFinds) {
	Node *brain = add<Node>("Brain");
	Node *eye = add<Node>("Eye", brain);
	const Ref<SCMachineVariable> seen = variable(Variant());
	seen->name = "seen";
	// Without a path the variable starts as null and nobody is warned.
	EXPECT_EQ(seen->starting_value_for(brain), Variant());
	seen->starting_node = NodePath("Eye");
	EXPECT_EQ(seen->starting_value_for(brain), Variant(eye));
	EXPECT_EQ(seen->starting_value_for(nullptr), Variant());

	// A path that leads to a node, one that leads nowhere, a value that is no path, and an empty
	// path.
	const Ref<SCMachineVariable> parts = variable(Array::make(NodePath("Eye"), NodePath("Ear"), 5, NodePath()));
	parts->name = "parts";
	EXPECT_EQ(parts->starting_value_for(brain), parts->default_value) << "paths are only values here";
	parts->items_are = SCMachineVariable::NODES;
	// Without a node to search from, the paths stay as they are and bring no warning.
	EXPECT_EQ(parts->starting_value_for(nullptr), parts->default_value);
	EXPECT_TRUE(warnings.empty());
	const Array found = parts->starting_value_for(brain);
	EXPECT_EQ(found[0], Variant(eye));
	EXPECT_FALSE(found[1].booleanize() || found[3].booleanize());
	// Values that are not paths pass through unchanged, and each item keeps its place in the list.
	EXPECT_EQ(found[2], Variant(5));
	seen->starting_node = NodePath("../Nose");
	EXPECT_FALSE(seen->starting_value_for(brain).booleanize());
	// Items are counted from 1, so Ear is item 2 and the empty path item 4, which leaves two
	// blanks after "at". Unlike an empty starting_node, an empty path in a list is warned about.
	EXPECT_EQ(warnings,
			(Log{"Item 2 of list parts on Brain holds no node, as nothing is at Ear from the machine.",
					"Item 4 of list parts on Brain holds no node, as nothing is at  from the machine.",
					"Variable seen on Brain starts with no node, as nothing is at ../Nose from the machine."}));
}

TEST_F(TemplateTest, MachinesDoNotShareListsThatTheyStartWith) {
	const Ref<SCMachineVariable> list = variable(Array::make(1, Array::make(2)));
	Array started = list->starting_value_for(nullptr);
	// Changes the inner array, which a shallow copy would still share with the default.
	Array(started[1]).push_back(3);
	started.clear();
	EXPECT_EQ(list->default_value, Variant(Array::make(1, Array::make(2))));
	Dictionary table;
	table["a"] = 1;
	const Ref<SCMachineVariable> filed = variable(table);
	Dictionary(filed->starting_value_for(nullptr)).clear();
	// The default is this very dictionary, so its size shows whether the clear() on the starting
	// value reached it.
	EXPECT_EQ(table.size(), 1);
}

// ---- Files ----

TEST_F(TemplateTest, ADesignComesBackFromItsFile) {
	const State idle = state("Idle");
	const State walk = state("Walk", Array(), Array::make(region(Array::make(state("Step")))));
	// Facts of a run are not part of the design: the field is filled here and must be null after
	// loading.
	idle->run_facts = Ref<RefCounted>(walk);
	walk->graph_color = Color(1, 0, 0);
	const Ref<SCMachineTemplate> design = make<SCMachineTemplate>();
	design->states.append_array(Array::make(idle, walk));
	design->initial_state = walk;
	design->loop_increment_limit = 0;
	const Ref<SCMachineVariable> coins = variable(3);
	const Ref<SCMachineVariable> sword = variable(Variant());
	// With a null default, this flag alone tells a resource variable from a node variable, so it
	// has to survive the file.
	sword->holds_resource = true;
	design->variables.append_array(Array::make(coins, sword));

	const String path = "user://design.tres";
	ASSERT_EQ(ResourceSaver::get_singleton()->save(design, path), OK);
	// Reads past the engine's cache, so that the comparisons below are made with what the file
	// says and not with a resource still in memory.
	const Ref<SCMachineTemplate> loaded =
			ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_IGNORE);
	ASSERT_TRUE(loaded.is_valid());
	EXPECT_EQ(names(loaded->all_states()), "Idle Walk Step");
	EXPECT_EQ(loaded->initial_state, State(loaded->states[1])) << "the same state, not a copy of it";
	EXPECT_EQ(loaded->initial_state->graph_color, Color(1, 0, 0));
	EXPECT_TRUE(State(loaded->states[0])->run_facts.is_null());
	EXPECT_EQ(loaded->loop_increment_limit, 0);
	// The 3 has to come back as an integer and not as a float.
	EXPECT_EQ(Ref<SCMachineVariable>(loaded->variables[0])->default_value.get_type(), Variant::INT);
	EXPECT_TRUE(Ref<SCMachineVariable>(loaded->variables[1])->holds_resource);
}

// A file as the engine's editor writes it, with a setting read from a variable, a script that starts on another run mode, a
// variable that starts as 0, a node variable.
TEST_F(TemplateTest, FilesOfTheEditorStayAsTheyAre) {
	// _init() sets another run mode than the file. What the file says is applied after it, so the
	// action must end up with ONCE.
	const Variant shout = scripted("extends SCMachineAction\n@export var loudness := 5\n"
								   "func _init():\n\trun_mode = EVERY_FRAME\n",
			"res://shout.gd");
	// coins has no default_value line and gets its integer type from whole_number alone. enemy
	// states its null, because a variable without that line starts as a number.
	const String written = String::utf8(R"([gd_resource type="SCMachineTemplate" format=3]

[ext_resource type="Script" path="res://shout.gd" id="1_shout"]

[sub_resource type="SCMachineAction" id="SCMachineAction_2x4fa"]
run_mode_saved = 0
script = ExtResource("1_shout")
loudness = 7

[sub_resource type="SCChanceCondition" id="SCChanceCondition_k3m2p"]
chance = 0.25
invert = true
from_variables = Dictionary[StringName, StringName]({
&"chance": &"luck"
})

[sub_resource type="SCCheckAction" id="SCCheckAction_8f2ds"]
condition = SubResource("SCChanceCondition_k3m2p")
true_event = &"Lucky"

[sub_resource type="SCMachineTransition" id="SCMachineTransition_wv51x"]
event = &"Lucky"
to_state = &"Walk"
graph_position = Vector2(-120.5, 40)

[sub_resource type="SCMachineState" id="SCMachineState_4hd7s"]
state_name = &"Step"

[sub_resource type="SCMachineParallelState" id="SCMachineParallelState_b0yqe"]
parallel_name = &"Legs"
states = Array[SCMachineState]([SubResource("SCMachineState_4hd7s")])
start_state = SubResource("SCMachineState_4hd7s")

[sub_resource type="SCMachineState" id="SCMachineState_j6tnc"]
state_name = &"Idle"
actions = Array[SCMachineAction]([SubResource("SCMachineAction_2x4fa"), SubResource("SCCheckAction_8f2ds")])
transitions = Array[SCMachineTransition]([SubResource("SCMachineTransition_wv51x")])
parallel_states = Array[SCMachineParallelState]([SubResource("SCMachineParallelState_b0yqe")])
graph_color = Color(0.5, 0, 1, 1)

[sub_resource type="SCMachineVariable" id="SCMachineVariable_m1ru8"]
name = &"coins"
whole_number = true

[sub_resource type="SCMachineVariable" id="SCMachineVariable_o5gd3"]
name = &"enemy"
default_value = null
starting_node = NodePath("../Enemy")

[sub_resource type="SCMachineEvent" id="SCMachineEvent_qn7w2"]
event_name = &"Lucky"
carries = 1

[sub_resource type="SCMachineNote" id="SCMachineNote_xc3h4"]
text = "Two
lines"
holds = Array[StringName]([&"Idle"])
level = &"Idle›Legs"

[resource]
initial_state = SubResource("SCMachineState_j6tnc")
states = Array[SCMachineState]([SubResource("SCMachineState_j6tnc")])
variables = Array[SCMachineVariable]([SubResource("SCMachineVariable_m1ru8"), SubResource("SCMachineVariable_o5gd3")])
events = Array[SCMachineEvent]([SubResource("SCMachineEvent_qn7w2")])
notes = Array[SCMachineNote]([SubResource("SCMachineNote_xc3h4")])
)");
	const String path = "user://design.tres", copy = "user://copy.tres";
	// The FileAccess is a temporary, so its last reference goes at the end of this statement and
	// the file is closed before it is loaded.
	FileAccess::open(path, FileAccess::WRITE)->store_string(written);
	const Ref<SCMachineTemplate> loaded = ResourceLoader::get_singleton()->load(path);
	ASSERT_TRUE(loaded.is_valid());
	const State idle = loaded->initial_state;
	EXPECT_EQ(Ref<SCMachineAction>(idle->actions[0])->get_run_mode(), SCMachineAction::ONCE);
	EXPECT_EQ(Ref<SCMachineVariable>(loaded->variables[0])->default_value.get_type(), Variant::INT);
	EXPECT_TRUE(Ref<SCMachineVariable>(loaded->variables[1])->holds_node());

	ASSERT_EQ(ResourceSaver::get_singleton()->save(loaded, copy), OK);
	// The engine has its own order for what a file holds, and its own name for the script in it.
	const auto lines = [](const String &p_text) {
		// Sorting makes the comparison blind to the order of lines, while a line that is missing,
		// added or changed still shows.
		PackedStringArray all = p_text.split("\n");
		all.sort();
		return String("\n").join(all);
	};
	const String saved = FileAccess::get_file_as_string(copy);
	// Cuts out the id that the engine gave the script, from behind id=" to the next quote.
	// Replacing it by 1_shout covers both the declaration and the place that uses it.
	const String script = saved.get_slice("path=\"res://shout.gd\" id=\"", 1).get_slice("\"", 0);
	EXPECT_EQ(lines(saved.replace(script, "1_shout")), lines(written));
}

TEST_F(TemplateTest, GamesSaveActionsThatBeginWithAResourceWithoutAWord) {
	// The actions are saved just as they are made, with their settings at the defaults, and must
	// bring no warning.
	for (const char *name : {"SCAssertAction", "SCEaseAlongCurveAction", "SCRandomColorAction"}) {
		ResourceSaver::get_singleton()->save(ClassDB::instantiate(name), "user://action.tres");
	}
	EXPECT_EQ(warnings, std::vector<std::string>());
}

TEST_F(TemplateTest, FilesThatNeedThemselvesComeToAnEnd) {
	const String path = "user://circle.tres";
	const Ref<SCMachineTemplate> design = make<SCMachineTemplate>();
	// The variable's default is the design that holds the variable, so saving would go round in a
	// circle.
	const Ref<SCMachineVariable> itself = variable(design);
	design->variables.push_back(itself);
	// The save still ends with OK, and reports the circle as a single error.
	EXPECT_EQ(ResourceSaver::get_singleton()->save(design, path), OK);
	// Lets go of the design, as the two would otherwise keep each other alive.
	itself->default_value = Variant();
	EXPECT_EQ(take_errors(), 1u);
	const Ref<SCMachineTemplate> loaded = ResourceLoader::get_singleton()->load(path);
	ASSERT_TRUE(loaded.is_valid());
	// The circle is not in the file: the default comes back as null, which reads as a node
	// variable.
	EXPECT_TRUE(Ref<SCMachineVariable>(loaded->variables[0])->holds_node());

	// Now the file names itself as an external resource, so loading it needs the very file that is
	// being loaded.
	FileAccess::open(path, FileAccess::WRITE)
			->store_string("[gd_resource type=\"SCMachineTemplate\" format=3]\n[ext_resource path=\"" + path +
					"\" id=\"1\"]\n[resource]\n");
	// Takes the design out of the engine's cache. With its path still set, load() would hand it
	// back without reading the new file.
	loaded->set_path("");
	EXPECT_TRUE(ResourceLoader::get_singleton()->load(path).is_null());
	// The number of errors is left open here, since the engine's loader may report one failure at
	// several steps.
	EXPECT_GT(take_errors(), 0u);
}
