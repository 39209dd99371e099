// The module in the engine's editor, whose parts are used as a designer does: what is selected is inspected, New makes
// actions, and settings are changed in their rows. And a game that somebody plays from the editor.
#include "inspected.h"
#include "machine_stage.h"
#include "packing.h"
#include "script_stage.hpp"

#include "common/nodes.h"
#include "design/editor_side.h"
#include "sc_action.h"
#include "sc_machine.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <poll.h>

#include <fstream>

using namespace stage;

namespace {

class EditorSideTest : public MachineStage {
protected:
	Object *editor = Engine::get_singleton()->get_singleton("EditorInterface");

	void TearDown() override {
		editor->call("edit_node", Variant());
		editor->call("close_scene");
		SCMachineAction::set_shown_on_2d(-1);
		MachineStage::TearDown();
	}

	/// A machine with these settings on that node, which is all that the edited scene has. It is selected.
	void edit_machine_on(Node *p_target, const Settings &p_settings = {}) {
		editor->call("close_scene");
		editor->call("add_root_node", p_target);
		p_target->add_child(new_machine(p_settings));
		machine->set_owner(p_target);
		editor->call("edit_node", machine);
		idle();
	}

	/// The same for a machine with this template, in whose scene there is another one.
	void edit_machine_beside(const Ref<Resource> &p_template, const Settings &p_other) {
		Node *level = memnew(Node2D), *other = new_machine(p_other);
		level->add_child(other);
		other->set_owner(level);
		edit_machine_on(level, {{"template", p_template}});
	}

	/// What New makes in the row of a setting that takes this class.
	Variant made(const char *p_class) {
		Node *picker = Object::cast_to<Node>(ClassDB::instantiate("EditorResourcePicker"));
		picker->set("base_type", p_class);
		Object::cast_to<Node>(editor->call("get_base_control"))->add_child(picker);
		picker->get_child(-1, true)->emit_signal("pressed");
		Node *menu = picker->get_child(-1, true);
		menu->call("hide");
		for (int64_t item = 0; item < (int64_t)menu->get("item_count"); item++) {
			if (menu->call("get_item_text", item) == Variant(p_class)) {
				menu->emit_signal("id_pressed", menu->call("get_item_id", item));
				break;
			}
		}
		const Variant resource = picker->get("edited_resource");
		memdelete(picker);
		return resource;
	}

	Node *row_of(const char *p_setting) {
		Node *inspector = Object::cast_to<Node>(editor->call("get_inspector"));
		for (const Variant &each : Array(inspector->find_children("*", "EditorProperty", true, false))) {
			Node *row = Object::cast_to<Node>(each);
			if (row->call("get_edited_property") == Variant(StringName(p_setting))) {
				return row;
			}
		}
		ADD_FAILURE() << "No row for " << p_setting;
		return nullptr;
	}
	/// Changes a setting in its row.
	void change(const char *p_setting, const Variant &p_value) {
		if (Node *row = row_of(p_setting)) {
			row->call("emit_changed", p_setting, p_value);
		}
	}
	void undo_for(const Variant &p_object, const char *p_way = "undo") {
		Object *all = editor->call("get_editor_undo_redo");
		Object *history = all->call("get_history_undo_redo", all->call("get_object_history_id", p_object));
		history->call(p_way);
		all->emit_signal("version_changed");
	}
	PackedStringArray triangle() const { return Object::cast_to<SCMachine>(machine)->_get_configuration_warnings(); }
};

/// Whatever comes from outside of the stage takes real time.
bool wait_until(const std::function<bool()> &p_is_so) {
	for (int tries = 0; tries < 3000; tries++) {
		if (p_is_so()) {
			return true;
		}
		poll(nullptr, 0, 10);
	}
	return false;
}

/// What the inspector shows of an object, in short.
int64_t rows_of(const Object *p_object) {
	Array rows;
	for (const Variant &each : Array(p_object->get_property_list())) {
		if ((int64_t)Dictionary(each)["usage"] & PROPERTY_USAGE_EDITOR) {
			rows.push_back(each);
		}
	}
	return rows.hash();
}

Array values_for(int64_t p_type) {
	switch (p_type) {
		case Variant::BOOL: return Array::make(true, false);
		// All choices of an enum.
		case Variant::INT: return Array::make(0, 1, 2, 3, 4, 5, 6, 7, 8, 9);
		case Variant::FLOAT: return Array::make(0.0, 7.0);
		case Variant::STRING:
		case Variant::STRING_NAME: return Array::make("", "x");
		case Variant::NODE_PATH: return Array::make(NodePath("X"));
		case Variant::NIL: return Array::make(Variant(), 1, 1.5, "x", Array());
		default: return Array();
	}
}

} // namespace

TEST_F(EditorSideTest, EachChoiceBringsUpItsSettings) {
	struct Inspected {
		Ref<Resource> object;
		std::string change;
		int64_t at_first, listed;
		int times = 0;
	};
	std::vector<std::unique_ptr<Inspected>> all;
	const auto inspect = [&](const String &p_class, const StringName &p_setting, const Variant &p_value) {
		const Ref<Resource> object = ClassDB::instantiate(p_class);
		const int64_t rows = rows_of(object.ptr());
		const String change = vformat("%s.%s = %s", p_class, p_setting, p_value);
		all.push_back(std::make_unique<Inspected>(Inspected{object, change.utf8().get_data(), rows, rows}));
		object->connect("property_list_changed", doing([one = all.back().get()] {
			one->listed = rows_of(one->object.ptr());
			one->times++;
		}));
		object->set(p_setting, p_value);
		return all.back().get();
	};
	const Inspected &speed = *inspect("SCTranslateAction", "speed", 5.0);
	const Inspected &way = *inspect("SCTranslateAction", "way", 1);

	PackedStringArray classes = ClassDB::get_inheriters_from_class("SCMachineAction");
	classes.append_array(ClassDB::get_inheriters_from_class("SCMachineCondition"));
	classes.append_array({"SCMachineVariable", "SCMachineEvent", "SCMachineState", "SCMachineTransition"});
	for (const String &name : classes) {
		const Ref<Resource> first = ClassDB::instantiate(name);
		for (const Variant &each : Array(first->get_property_list())) {
			const Dictionary property = each;
			if ((int64_t)property["usage"] & PROPERTY_USAGE_EDITOR) {
				for (const Variant &value : values_for(property["type"])) {
					inspect(name, property["name"], value);
				}
			}
		}
	}
	idle();
	int changed = 0;
	for (const auto &each : all) {
		const int64_t rows = rows_of(each->object.ptr());
		changed += rows != each->at_first;
		EXPECT_EQ(each->listed, rows) << each->change;
		EXPECT_LE(each->times, 1) << each->change;
	}
	EXPECT_GT(changed, 300);
	EXPECT_EQ(speed.times, 0) << "a new list would take the focus from the field";
	EXPECT_EQ(way.times, 1);
}

TEST_F(EditorSideTest, TypesOnWhereItWasWhenOtherSettingsComeUp) {
	const Ref<Resource> health = make("SCMachineVariable");
	editor->call("edit_resource", health);
	idle();
	Node *row = row_of("never_above");
	ASSERT_TRUE(row);
	Object::cast_to<Object>(row->find_children("*", "LineEdit", true, false)[0])->call("grab_focus");
	for (const char *key : {"1", "2", "5"}) {
		Object *field = root->call("gui_get_focus_owner");
		ASSERT_TRUE(field);
		field->call("insert_text_at_caret", key);
		field->emit_signal("text_changed", field->get("text"));
		idle();
	}
	EXPECT_EQ(health->get("never_above"), Variant("125"));
	EXPECT_TRUE(row_of("starts"));
}

TEST_F(EditorSideTest, WhatADesignerMakesSuitsTheWorldOfTheMachine) {
	const struct {
		Node *target;
		double speed, stop_within, distance;
		PropertyHint layers;
	} cases[] = {
			{memnew(Node2D), 128, 48, 160, PROPERTY_HINT_LAYERS_2D_PHYSICS},
			{memnew(Node3D), 4, 1.5, 5, PROPERTY_HINT_LAYERS_3D_PHYSICS},
	};
	for (const auto &[target, speed, stop_within, distance, layers] : cases) {
		edit_machine_on(target);
		const Ref<Resource> chase = made("SCChaseAction");
		ASSERT_TRUE(chase.is_valid());
		EXPECT_EQ(chase->get("speed"), Variant(speed));
		EXPECT_EQ(chase->get("stop_within"), Variant(stop_within));
		EXPECT_EQ(Ref<Resource>(made("SCDistanceCondition"))->get("distance"), Variant(distance));
		EXPECT_EQ(property_of(make("SCRaycastAction").ptr(), "layers")["hint"], Variant(layers));
		EXPECT_EQ(make("SCChaseAction")->get("speed"), Variant(4.0)) << "a script made this one";
	}
}

TEST_F(EditorSideTest, HelpSaysWhatSettingsAreFor) {
	Node *pages = Object::cast_to<Node>(editor->call("get_script_editor"));
	const std::pair<const char *, const char *> settings[] = {{"SCWaitAction", ""}, {"SCWaitAction", "real_time"},
			{"SCMachineAction", "wait_for_previous"}, {"SCMachineNote", "level"}, {"SCMachine", "state_finished"},
			{"SCMachine", "machine_of()"}, {"SCMachineBase", "is_running()"}};
	for (const auto &[name, setting] : settings) {
		pages->call("goto_help", vformat("class_name:%s", name));
		run(0.5);
		String text;
		for (const Variant &each : Array(pages->find_children("*", "RichTextLabel", true, false))) {
			text += String(Variant(each).call("get_parsed_text"));
		}
		EXPECT_TRUE(text.contains(SCMachineAction::doc_of(name, setting))) << name << "." << setting;
		for (int64_t at = text.find("currently no"); at >= 0; at = text.find("currently no", at + 5)) {
			ADD_FAILURE() << text.substr(at - 130, 180).utf8().get_data();
		}
	}
}

TEST_F(EditorSideTest, OffersInputsAndSaysHowTheyAreWritten) {
	ProjectSettings *project = ProjectSettings::get_singleton();
	project->set_setting("input/leap", Dictionary());
	const Ref<Resource> listen = make("SCEventOnInputAction");
	edit_machine_on(memnew(Node2D), {{"template", design(Array::make(state("Only", Array::make(listen))))}});
	const String names = property_of(listen.ptr(), "input_action")["hint_string"];
	for (const char *name :
			{"leap", "ui_cancel", "Key: Escape", "Mouse: Left Button", "Pad: Start", "Any Key or Button"}) {
		EXPECT_TRUE(names.split(",").has(name)) << name;
	}
	EXPECT_FALSE(names.contains("ui_text")) << "nobody plays with those";
	project->clear("input/leap");
	EXPECT_NE(docs_as_xml().find("or Any Key or Button. Write a key as in Key: F5"), std::string::npos);
}

TEST_F(EditorSideTest, AFeelIsUndoneWithItsNumbers) {
	const Ref<Resource> walk = make("SCMoveCharacterAction", {{"acceleration", 3.0}, {"fastest_fall", 9.0}});
	editor->call("edit_resource", walk);
	idle();
	change("feel", 1);
	EXPECT_NE(walk->get("acceleration"), Variant(3.0));
	undo_for(walk);
	EXPECT_EQ(walk->get("acceleration"), Variant(3.0));
	EXPECT_EQ(walk->get("fastest_fall"), Variant(9.0));
}

static Ref<Resource> saved_and_loaded(const Ref<Resource> &p_resource) {
	const String path = "user://saved.tres";
	ResourceSaver::get_singleton()->save(p_resource, path);
	return ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_IGNORE);
}

TEST_F(EditorSideTest, WhatIsPutBackIsTheActionsOwnAndSaved) {
	const std::pair<const char *, const char *> settings[] = {{"SCAssertAction", "condition"},
			{"SCEaseAlongCurveAction", "curve"}, {"SCRandomColorAction", "gradient"},
			{"SCSampleGradientAction", "gradient"}};
	for (const auto &[name, setting] : settings) {
		const Ref<Resource> action = make(name);
		EXPECT_FALSE(action->property_can_revert(setting)) << name;
		action->set(setting, Variant());
		EXPECT_TRUE(action->property_can_revert(setting)) << name;
		EXPECT_FALSE(live_object(saved_and_loaded(action)->get(setting))) << name << " was emptied";
		const Variant back = action->property_get_revert(setting);
		EXPECT_TRUE(Ref<Resource>(back).is_valid()) << name;
		EXPECT_NE(back, action->property_get_revert(setting)) << name;
	}
	// The engine leaves what a class usually has out of files, and asks each class once.
	for (const String &name : ClassDB::get_inheriters_from_class("SCMachineAction")) {
		for (const Variant &each : Array(ClassDB::class_get_property_list(name, true))) {
			const StringName setting = Dictionary(each)["name"];
			EXPECT_FALSE(live_object(ClassDB::class_get_property_default_value(name, setting)))
					<< vformat("%s.%s", name, setting).utf8().get_data();
		}
	}
}

TEST_F(EditorSideTest, MachinesOfTheEditedSceneOnlyShowTheirSettings) {
	edit_machine_on(memnew(Node2D), {{"states", Array::make(state("Only", Array()))}});
	EXPECT_TRUE(machine->is_part_of_edited_scene());
	EXPECT_FALSE(machine->call("is_running"));
	EXPECT_FALSE(machine->is_processing() || machine->is_physics_processing());
	EXPECT_FALSE(SCMachine::machines_in_the_scene().has(machine));

	Dictionary values = machine->get("starting_values");
	values["health"] = 50;
	change("starting_values", values);
	EXPECT_EQ(Dictionary(machine->get("starting_values"))["health"], Variant(50));

	Node *table = row_of("starting_values");
	Object *unfold = table->find_children("*", "Button", true, false)[0];
	unfold->call("set_pressed", true);
	unfold->emit_signal("pressed");
	EXPECT_FALSE(table->find_children("*", "EditorPropertyText", true, false).is_empty());
	EXPECT_TRUE(table->find_children("*", "EditorPropertyResource", true, false).is_empty())
			<< "takes resources, and no numbers";
}

TEST_F(EditorSideTest, KnowsTheNamesOfADesignAndWhatIsWrongWithIt) {
	const Ref<Resource> to_chase = transition("Spotted", "Chaze"),
						shout = make("SCSendEventAction", {{"event_name", "Shouted"}}),
						listen = make("SCEventOnSignalAction", {{"store_argument_in", "heard"}});
	const Ref<Resource> patrol = state("Patrol", Array::make(shout, listen), Array::make(to_chase));
	const Ref<Resource> copied = patrol->duplicate();
	const Ref<Resource> enemy = design(Array::make(patrol, state("Chase", Array()), Variant(), Variant()),
			Array::make(variable("health", 3), Variant()));
	enemy->set("initial_state", copied);
	copied->set_name("");
	shout->set_name("Typed");
	edit_machine_on(memnew(Node2D), {{"template", enemy}});

	const Array states = enemy->get("states");
	EXPECT_EQ(enemy->get("initial_state"), Variant(patrol)) << "changes in the list would have no effect";
	EXPECT_TRUE(Ref<Resource>(states[2]).is_valid()) << "a gap has only one use";
	EXPECT_EQ(patrol->get_name(), "Patrol");
	EXPECT_EQ(to_chase->get_name(), "on Spotted -> Chaze");
	EXPECT_FALSE((int64_t)property_of(patrol.ptr(), "resource_name")["usage"] & PROPERTY_USAGE_STORAGE);
	EXPECT_EQ(shout->get_name(), "Typed");
	EXPECT_TRUE((int64_t)property_of(shout.ptr(), "resource_name")["usage"] & PROPERTY_USAGE_STORAGE);
	const struct {
		const Ref<Resource> &object;
		const char *setting, *names;
	} offers[] = {{to_chase, "to_state", "Patrol,Chase,State,State 2"},
			{to_chase, "event",
					"FINISHED,Shouted,shown,hidden,child_order_changed,application_focus_in,application_focus_out,"
					"close_requested"},
			{to_chase, "store_data_in", "health,variable,heard"}, {shout, "event_name", "FINISHED,Shouted"},
			{shout, "delay_variable", "health,variable,heard"}};
	for (const auto &[object, setting, names] : offers) {
		EXPECT_EQ(property_of(object.ptr(), setting)["hint_string"], Variant(names)) << setting;
	}

	const String signals = property_of(listen.ptr(), "signal_name")["hint_string"];
	EXPECT_TRUE(signals.split(",").has("visibility_changed")) << signals.utf8().get_data();
	EXPECT_FALSE(is_shown(shout.ptr(), "to_node_path_variable")) << "nor is To Node Path";

	const SCMachine *guard = Object::cast_to<SCMachine>(machine);
	EXPECT_EQ(guard->_get_configuration_warnings(),
			PackedStringArray({"Patrol: the transition \"on Spotted -> Chaze\" is never taken, as no state has that "
							   "name."}));
	to_chase->set("to_state", "Chase");
	EXPECT_TRUE(guard->_get_configuration_warnings().is_empty());
	Array(enemy->get("variables")).push_back(variable("health", 5));
	EXPECT_EQ(guard->_get_configuration_warnings().size(), 1) << "the machine has one health";
	Array(enemy->get("variables")).pop_back();
	enemy->set("initial_state", Variant());
	EXPECT_EQ(guard->_get_configuration_warnings().size(), 1) << "it has nowhere to start";
	EXPECT_FALSE(is_shown(machine, "states")) << "the template's take their place";
}

TEST_F(EditorSideTest, AConditionMayOnlyAskForWhatTheMachineCanHave) {
	const auto ask = [](const char *p_variable, const Settings &p_more = {}) {
		Settings settings = {{"condition", make("SCVariableCondition", {{"variable_name", p_variable}})}};
		settings.insert(settings.end(), p_more.begin(), p_more.end());
		return make("SCCheckAction", settings);
	};
	const Array asking = Array::make(ask("health"), ask("seen", {{"store_in", "saw"}}), ask("saw"), ask("foes"),
			ask("for each step"), ask("damage"), ask("helth"), ask("gone", {{"disabled", true}}),
			make("SCArrayAction", {{"list_variable", "foes"}}), make("SCForEachAction"),
			make("SCRunTemplateAction", {{"shared_variables", Array::make("seen")}}));
	edit_machine_on(memnew(Node2D),
			{{"template",
					design(Array::make(state("Look", asking,
								   Array::make(make("SCMachineTransition",
										   {{"event", "HURT"}, {"to_state", "Look"}, {"store_data_in", "damage"}})))),
							Array::make(variable("health", 3)))}});
	EXPECT_EQ(triangle(),
			PackedStringArray(
					{"Look: Check asks for helth, which this machine neither declares nor writes. Add helth to its "
					 "Variables, and tick Is Global if another machine counts it, or pick another variable."}));
}

TEST_F(EditorSideTest, SettingsThatAScriptGetsLaterAreKnownToo) {
	const std::string code = "@tool\nextends SCMachineAction\n@export var speed := 1.0\n";
	const Ref<GDScript> script = compiled(code);
	const Ref<Resource> action = script->call("new");
	EXPECT_TRUE(is_shown(action.ptr(), "speed_variable"));
	EXPECT_FALSE(SCMachineAction::holds_any_type(script, "goal"));
	EXPECT_EQ(action->call("events_sent"), Variant(PackedStringArray()));
	script->set_source_code((code + "@export var goal: Variant = 1\n@export var seen_event := &\"seen\"\n").c_str());
	script->reload(true);
	Object::cast_to<Object>(editor->call("get_resource_filesystem"))->emit_signal("filesystem_changed");
	EXPECT_TRUE(is_shown(action.ptr(), "goal_variable"));
	EXPECT_TRUE(SCMachineAction::holds_any_type(script, "goal"));
	EXPECT_EQ(Variant(script->call("new")).call("events_sent"), Variant(PackedStringArray({"seen"})));
}

TEST_F(EditorSideTest, OffersWhatTheNodeSends) {
	Node *door = memnew(Area2D), *hurt_box = memnew(Node);
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	door->add_child(hurt_box);
	const Ref<Resource> open = transition("", "Open");
	edit_machine_on(door, {{"template", design(Array::make(state("Closed", Array(), Array::make(open))))}});
	const String offered = property_of(open.ptr(), "event")["hint_string"];
	EXPECT_TRUE(offered.begins_with("FINISHED,HURT,DIED,body_entered,")) << offered.utf8().get_data();
}

TEST_F(EditorSideTest, ATemplateThatIsMadeUniqueKeepsItsFirstStateInItsList) {
	const Ref<Resource> enemy = design(Array::make(state("Patrol", Array())));
	edit_machine_on(memnew(Node2D), {{"template", enemy}});
	const Ref<Resource> unique = enemy->duplicate(true);
	unique->set("initial_state", state("Patrol", Array()));
	change("template", unique);
	idle();
	EXPECT_EQ(unique->get("initial_state"), Array(unique->get("states"))[0]);
}

/// Copies get names of their own, so the two may no longer say the same.
TEST_F(EditorSideTest, AFirstStateThatIsMadeUniqueInItsListIsTheFirstOneAgainWhenThatIsUndone) {
	const Ref<Resource> idle_state = state("Idle", Array());
	idle_state->set("sub_states", Array::make(state("Inner", Array())));
	const Ref<Resource> guard = design(Array::make(idle_state));
	edit_machine_on(memnew(Node2D), {{"template", guard}});
	Ref<Resource>(Array(idle_state->get("sub_states"))[0])->set("state_name", "Idle");
	editor->call("edit_resource", guard);
	idle();
	const Variant unique = idle_state->duplicate(true);
	change("states", Array::make(unique));
	idle();
	EXPECT_EQ(guard->get("initial_state"), unique);
	undo_for(guard);
	idle();
	EXPECT_EQ(guard->get("initial_state"), Variant(idle_state));
	undo_for(guard, "redo");
	idle();
	EXPECT_EQ(guard->get("initial_state"), unique);
}

TEST_F(EditorSideTest, AStateUnderInitialStateAloneIsKnown) {
	const Ref<Resource> again = transition("FINISHED", "Begin");
	const Ref<Resource> only =
			make("SCMachineTemplate", {{"initial_state", state("Begin", Array(), Array::make(again))}});
	edit_machine_on(memnew(Node2D), {{"template", only}});
	EXPECT_EQ(property_of(again.ptr(), "to_state")["hint_string"], Variant("Begin"));
	EXPECT_TRUE(triangle().is_empty()) << triangle()[0].utf8().get_data();
}

TEST_F(EditorSideTest, AllMachinesWithATemplateHearOfItsChange) {
	const Ref<Resource> shared = design(Array::make(state("Only", Array::make(make("SCPauseGameAction")))));
	Node *level = memnew(Node2D), *first = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	first->set("template", shared);
	edit_machine_on(level, {{"template", shared}});
	level->add_child(first);
	first->set_owner(level);
	Array asked;
	const Callable note = Callable::create(asked, "push_back");
	level->get_tree()->connect("node_configuration_warning_changed", note);
	editor->call("edit_resource", shared);
	idle();
	change("display_name", "Guard");
	idle();
	EXPECT_TRUE(asked.has(first));

	const Ref<Resource> score = variable("score", 0),
						coin = design(Array::make(state("Taken", Array())), Array::make(score));
	machine->set("template", coin);
	editor->call("edit_node", machine);
	editor->call("edit_resource", score);
	idle();
	asked.clear();
	change("is_global", true);
	idle();
	EXPECT_TRUE(asked.has(first)) << "it may use that name without sharing the value";

	Node *button = Object::cast_to<Node>(ClassDB::instantiate("Button"));
	level->add_child(button);
	button->set_owner(level);
	for (const bool is_new : {true, false}) {
		asked.clear();
		change("default_value", is_new);
		idle();
		EXPECT_EQ(asked.has(first), is_new) << "it pauses the game, and may wait for the button";
	}
	level->get_tree()->disconnect("node_configuration_warning_changed", note);
}

TEST_F(EditorSideTest, NamesWhatHasNoEffect) {
	const Ref<Resource> coin = design(Array::make(state("Taken", Array())), Array::make(variable("mine", 0)));
	edit_machine_beside(
			coin, {{"variables", Array::make(variable("score", 0, {{"is_global", true}}), variable("mine", 0))}});
	const std::pair<const char *, Settings> cases[] = {{"SCSetVariableAction", {{"variable_name", "score"}}},
			{"SCSetTextAction", {{"text", "Coins: {score}"}}},
			{"SCSetTextAction", {{"text", "Coins: {score}"}, {"run_mode", 0}}},
			{"SCSetTextAction", {{"text", "Coins: {mine}"}}},
			{"SCSetTextAction", {{"text", "{score}"}, {"text_variable", "mine"}}}};
	PackedStringArray told;
	for (const auto &[kind, settings] : cases) {
		Ref<Resource>(coin->get("initial_state"))->set("actions", Array::make(make(kind, settings)));
		told.append_array(triangle());
	}
	const String ends =
			" uses score, which other machines of this scene share. This one has a score of its own, as its "
			"Variables don't name it. Add score to them, and tick Is Global.";
	EXPECT_EQ(told,
			PackedStringArray({"Taken: Set Variable" + ends, "Taken: Set Text" + ends, "Taken: Set Text" + ends}));

	EXPECT_EQ(property_of(make("SCSetVariableAction").ptr(), "variable_name")["hint_string"], Variant("mine,score"));

	coin->set("variables", Array::make(variable("score", 0, {{"is_global", true}})));
	Ref<Resource>(coin->get("initial_state"))->set("actions", Array::make(make(cases[0].first, cases[0].second)));
	EXPECT_TRUE(triangle().is_empty());

	Array(Ref<Resource>(coin->get("initial_state"))->get("actions")).push_back(make("SCMachineAction"));
	EXPECT_EQ(triangle().size(), 1) << "it has no kind";
}

TEST_F(EditorSideTest, NamesVariablesThatOnlyLackIsGlobal) {
	const auto names_coins = [](const std::string &p_begins) {
		return compiled(p_begins + "\nvar its := \"coins\"\n");
	};
	const auto act = [](const Ref<Resource> &p_design, const Variant &p_action) {
		Array(Ref<Resource>(p_design->get("initial_state"))->get("actions")).push_back(p_action);
	};
	Ref<Resource> hero, label;
	const auto nothing_more = [] {};
	const struct {
		const char *what;
		Ref<Resource> own;
		std::function<void()> prepare;
		bool is_told;
	} cases[] = {
			{"as new", variable("coins", 0.0), nothing_more, true},
			{"as new, where the shared one isn't empty and is hurt", variable("health", 0.0),
					[&] {
						machine->get_parent()->set_script(
								ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
					},
					true},
			{"shared", variable("coins", 0, {{"is_global", true}}), nothing_more, false},
			{"with a value", variable("coins", 5), nothing_more, false},
			{"full", variable("coins", 0, {{"never_above", "5"}, {"starts", 1}}), nothing_more, false},
			{"with a node", variable("coins", Variant(), {{"starting_node", NodePath("..")}}), nothing_more, false},
			{"counted here", variable("coins", 0),
					[&] {
						act(label, make("SCSetVariableAction", {{"variable_name", "coins"}}));
					},
					false},
			{"counted by another machine", variable("coins", 0),
					[&] {
						act(hero, make("SCMachineVariableAction", {{"their_variable", "coins"}}));
					},
					false},
			{"in an action's script", variable("coins", 0),
					[&] { act(label, names_coins("@tool\nextends SCMachineAction")->call("new")); }, false},
			{"in a node's script", variable("coins", 0),
					[&] { machine->get_parent()->set_script(names_coins("extends Node")); }, false},
			{"with a value on another machine with this template", variable("coins", 0),
					[&] {
						Dictionary values;
						values["coins"] = 2;
						Node *second = machine->duplicate(), *level = machine->get_parent();
						second->set("starting_values", values);
						level->add_child(second);
						second->set_owner(level);
					},
					false},
	};
	for (const auto &[what, own, prepare, is_told] : cases) {
		const String name = own->get("name");
		hero = design(Array::make(state("Play", Array())),
				Array::make(variable("coins", 0, {{"is_global", true}}), variable("health", 3, {{"is_global", true}})));
		label = design(Array::make(state("Show", Array::make(make("SCSetTextAction", {{"text", "{" + name + "}"}})))),
				Array::make(own));
		edit_machine_beside(label, {{"template", hero}});
		prepare();
		EXPECT_EQ(triangle(),
				is_told ? PackedStringArray(
								  {vformat("Show: Set Text uses %s, which other machines of this scene share. "
										   "This one has a %s of its own, as Is Global isn't ticked for it. "
										   "Tick that in its Variables.",
										  name, name)})
						: PackedStringArray())
				<< what;
	}
}

// A menu whose buttons stand still with the game.
TEST_F(EditorSideTest, NamesButtonsThatThePauseStops) {
	const auto pause = [](const char *p_keeps = "") {
		return make("SCPauseGameAction", {{"keep_running_path", NodePath(p_keeps)}});
	};
	const Variant resume = make("SCPauseGameAction", {{"what", 1}}),
				  tell = make("SCSendEventAction", {{"event_name", "resume"}});
	const Ref<Resource> hears = make("SCEventOnSignalAction",
			{{"node_path", NodePath("../Menu/Continue")}, {"signal_name", "pressed"}, {"event_name", "resume"}});
	const Ref<Resource> pausing = state("Paused", Array(),
								Array::make(transition("resume", "Playing"), transition("pause", "Playing"),
										transition("quit", "Title"))),
						pauser = design(
								Array::make(state("Playing", Array(), Array::make(transition("pause", "Paused"))),
										pausing, state("Title", Array())));
	const Ref<Resource> button = design(Array::make(state("Ready", Array())));
	Control *menu = nullptr;
	const auto add = [&](Node *p_to, const Ref<Resource> &p_template) {
		Node *added = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		added->set("template", p_template);
		p_to->add_child(added);
		own_all_below(menu->get_parent(), menu->get_parent());
	};
	const auto add_to_screen = [&](const char *p_event) {
		Node *shown = Object::cast_to<Node>(ClassDB::instantiate("Button"));
		shown->set_name("Shown");
		menu->get_parent()->add_child(shown);
		add(shown, design(Array::make(state("Up", Array::make(make("SCSendEventAction", {{"event_name", p_event}}))))));
	};
	const auto nothing_more = [] {};
	const struct {
		const char *what;
		Array paused, pressed;
		std::function<void()> prepare;
		const char *dead;
	} cases[] = {
			{"the menu is forgotten", Array::make(pause()), Array::make(resume, tell), nothing_more, "Continue"},
			{"the menu runs on", Array::make(pause("../Menu")), Array::make(resume, tell), nothing_more, ""},
			{"a menu that always runs", Array::make(pause()), Array::make(tell),
					[&] { menu->set_process_mode(Node::PROCESS_MODE_ALWAYS); }, ""},
			{"a script may keep it running", Array::make(pause()), Array::make(tell),
					[&] { menu->set_script(compiled("extends Control\nfunc open(): process_mode = 3\n")); }, ""},
			{"another machine keeps it running", Array::make(pause()), Array::make(tell),
					[&] { add(menu->get_parent(), design(Array::make(state("On", Array::make(pause("../Menu")))))); },
					""},
			{"a button for something else", Array::make(pause()), Array::make(resume), nothing_more, ""},
			{"the machine waits for the button itself", Array::make(pause(), hears), Array(), nothing_more, "Continue"},
			{"so it does, and the menu runs on", Array::make(pause("../Menu"), hears), Array(), nothing_more, ""},
			{"what has opened the menu rests behind it", Array::make(pause("../Menu")), Array::make(tell),
					[&] { add_to_screen("pause"); }, ""},
			{"nothing in the menu does the same", Array::make(pause("../Menu")), Array::make(tell),
					[&] { add_to_screen("quit"); }, "Shown"},
			{"there is no menu", Array::make(pause()), Array(), [&] { add_to_screen("pause"); }, "Shown"},
	};
	for (const auto &[what, paused, pressed, prepare, dead] : cases) {
		Node *level = memnew(Node2D), *go_on = Object::cast_to<Node>(ClassDB::instantiate("Button"));
		menu = memnew(Control);
		menu->set_name("Menu");
		go_on->set_name("Continue");
		level->add_child(menu);
		menu->add_child(go_on);
		Ref<Resource>(button->get("initial_state"))->set("actions", pressed);
		add(go_on, button);
		pausing->set("actions", paused);
		edit_machine_on(level, {{"template", pauser}});
		prepare();
		idle();
		PackedStringArray expected;
		if (*dead) {
			expected.push_back(vformat("Paused: Pause Game stops %s as well, so nobody can press it. Pick it, or the "
									   "menu that it is in, under Keep Running Path.",
					dead));
		}
		EXPECT_EQ(triangle(), expected) << what;
	}
}

TEST_F(EditorSideTest, AButtonMayOpenAMenuThatIsElsewhere) {
	const Ref<Resource> hears = make("SCEventOnSignalAction", {{"signal_name", "pressed"}, {"event_name", "go on"}});
	const Ref<Resource> paused = state("Paused",
			Array::make(make("SCPauseGameAction"), make("SCSendEventAction", {{"event_name", "open menu"}}), hears));
	const Ref<Resource> button =
			design(Array::make(state("Playing", Array(), Array::make(transition("pressed", "Paused"))), paused));
	for (const std::string event : {"FINISHED", "pressed", "go on"}) {
		paused->set("transitions", Array::make(transition(event.c_str(), "Playing")));
		edit_machine_on(Object::cast_to<Node>(ClassDB::instantiate("Button")), {{"template", button}});
		EXPECT_EQ(triangle().size(), event != "FINISHED") << "it can't be pressed again";
	}
}

TEST_F(EditorSideTest, NamesWhoeverLeavesForNoScene) {
	const Ref<Resource> leave = make("SCChangeSceneAction");
	edit_machine_on(memnew(Node2D), {{"template", design(Array::make(state("Leaving", Array::make(leave))))}});
	const PackedStringArray told = {"Leaving: Change Scene has no scene to go to. Pick one under Scene Path."};
	EXPECT_EQ(triangle(), told);
	const std::pair<const char *, Variant> ways[] = {{"scene", packed(memnew(Node))}, {"scene_path", "res://a.tscn"},
			{"path_variable", "level"}, {"go_to", 1}, {"disabled", true}};
	for (const auto &[setting, value] : ways) {
		const Variant before = leave->get(setting);
		leave->set(setting, value);
		EXPECT_EQ(triangle(), PackedStringArray()) << setting;
		leave->set(setting, before);
	}
}

TEST_F(EditorSideTest, NamesQuestionsThatAreAskedTooEarly) {
	const auto global = [](const char *p_name) { return variable(p_name, 0, {{"is_global", true}}); };
	const auto set = [](const char *p_name) { return make("SCSetVariableAction", {{"variable_name", p_name}}); };
	const Ref<Resource> coin = design(Array::make(state("Taken",
											  Array::make(set("coins"), set("health"), set("pulled"),
													  make("SCSendEventAction", {{"event_name", "pull"}})))),
			Array::make(global("coins"), global("pulled"), variable("health", 3)));
	const auto variable_is = [](const char *p_name) {
		return make("SCVariableCondition", {{"variable_name", p_name}});
	};
	const auto check = [](const Variant &p_question, const Settings &p_more = {}) {
		Settings settings = {{"condition", p_question}, {"true_event", "open"}};
		settings.insert(settings.end(), p_more.begin(), p_more.end());
		return make("SCCheckAction", settings);
	};
	const Variant near = make("SCDistanceCondition", {{"group", "player"}}), coins = variable_is("coins");
	const Ref<Resource> open = transition("open", "Open"), hurt = transition("HURT", "Open");
	const struct {
		const char *what;
		Array actions, transitions;
		bool is_told;
	} cases[] = {
			{"three coins", Array::make(check(coins)), Array::make(open), true},
			{"who comes near", Array::make(make("SCPatrolAction"), check(near)), Array::make(open), true},
			{"who goes away", Array::make(check(near, {{"true_event", ""}, {"false_event", "open"}})),
					Array::make(open), true},
			{"what the state itself counts",
					Array::make(make("SCTimerAction", {{"variable_name", "left"}}), check(variable_is("left"))),
					Array::make(open), true},
			{"again and again", Array::make(check(coins, {{"run_mode", 1}})), Array::make(open), false},
			{"at the end", Array::make(make("SCWaitAction"), check(coins, {{"wait_for_previous", true}})),
					Array::make(open), false},
			{"with another way on", Array::make(check(near)), Array::make(open, hurt), false},
			{"with a way on for each answer", Array::make(check(near, {{"false_event", "HURT"}})),
					Array::make(open, hurt), false},
			{"and others open it, too", Array::make(check(variable_is("pulled"), {{"true_event", "pull"}})),
					Array::make(transition("pull", "Open")), false},
			{"what only this machine has", Array::make(check(variable_is("health"))), Array::make(open), false},
			{"what was on the last visit", Array::make(check(variable_is("boss_dead"))), Array::make(open), false},
			{"the dice", Array::make(check(make("SCChanceCondition"))), Array::make(open), false},
			{"for no way on", Array::make(check(coins)), Array(), false},
	};
	const Ref<Resource> door = design(Array::make(state("Closed", Array()), state("Open", Array())),
			Array::make(global("coins"), global("pulled"), global("boss_dead"), variable("health", 3)));
	edit_machine_beside(door, {{"template", coin}});
	for (const auto &[what, actions, transitions, is_told] : cases) {
		const Ref<Resource> closed = door->get("initial_state");
		closed->set("actions", actions);
		closed->set("transitions", transitions);
		EXPECT_EQ(triangle(),
				is_told ? PackedStringArray(
								  {"Closed: Check asks only once, as the state begins, and nothing else leads "
								   "on. To have it go on asking, pick Every Frame under its Run Mode."})
						: PackedStringArray())
				<< what;
	}
}

TEST_F(EditorSideTest, NamesStatesThatNeverRun) {
	const Ref<Resource> walk = state("Walk", Array::make(make("SCWaitAction"))),
						beside = make("SCMachineParallelState", {{"states", Array::make(state("Pain", Array()))}});
	const Ref<Resource> hero = design(Array::make(walk));
	edit_machine_on(memnew(Node2D), {{"template", hero}});
	editor->call("edit_resource", hero);
	idle();
	change("initial_state", made("SCMachineState"));
	idle();
	EXPECT_EQ(triangle(),
			PackedStringArray(
					{"This machine starts in State, which does nothing and leads nowhere. Drag the state that "
					 "it should start in from the list onto Initial State."}));
	hero->set("states", Array());
	EXPECT_EQ(triangle(),
			PackedStringArray(
					{"This machine starts in State, which does nothing and leads nowhere. Make its states under "
					 "States, and drag the first one from the list onto Initial State."}));
	hero->set("states", Array::make(walk));
	const Ref<Resource> idle_state = state("Idle", Array());
	walk->set("sub_states", Array::make(idle_state));
	hero->set("initial_state", idle_state);
	EXPECT_TRUE(triangle().is_empty()) << "the state around it leads on";

	walk->set("parallel_states", Array::make(beside));
	EXPECT_EQ(triangle(),
			PackedStringArray({"Walk: its Sub States never run, since it has Parallel States. Put them into one more "
							   "parallel state."}));

	walk->set("parallel_states", Array());
	edit_machine_on(memnew(Node2D), {{"states", Array::make(walk)}, {"initial_state", walk}});
	change("template", make("SCMachineTemplate"));
	idle();
	EXPECT_EQ(triangle(),
			PackedStringArray({"This machine does nothing, as its template has no states. Those that were made on the "
							   "machine itself are still there. Clear Template, and they are back."}));
	change("template", Variant());
	idle();
	EXPECT_TRUE(triangle().is_empty()) << triangle()[0].utf8().get_data();
	EXPECT_TRUE(is_shown(machine, "states"));
}

/// What a state and its insides say: "Big(1.0, hit -> Big)[Inner(2.0)[]]".
static String told_of(const Ref<Resource> &p_state) {
	PackedStringArray rows, inner;
	for (const Variant &action : Array(p_state->get("actions"))) {
		rows.push_back(Variant(Ref<Resource>(action)->get("seconds")).stringify());
	}
	for (const Variant &way : Array(p_state->get("transitions"))) {
		rows.push_back(vformat("%s -> %s", Ref<Resource>(way)->get("event"), Ref<Resource>(way)->get("to_state")));
	}
	for (const Variant &state : Array(p_state->get("sub_states"))) {
		inner.push_back(told_of(state));
	}
	return vformat("%s(%s)[%s]", p_state->get("state_name"), String(", ").join(rows), String(", ").join(inner));
}

TEST_F(EditorSideTest, WhatIsPastedIsAStateOfItsOwn) {
	const String first = "Big(1.0, hit -> Big)[Inner(2.0, done -> Inner)[]]",
				 copy = "Big 2(1.0, hit -> Big 2)[Inner 2(2.0, done -> Inner 2)[]]";
	const std::pair<const char *, std::function<Variant(const Ref<Resource> &)>> ways[] = {
			{"Paste", [](const Ref<Resource> &p_state) { return p_state; }},
			{"Paste as Unique", [](const Ref<Resource> &p_state) { return p_state->duplicate(); }},
			{"Paste as Unique, all ticked", [](const Ref<Resource> &p_state) { return p_state->duplicate(true); }}};
	for (const auto &[name, paste] : ways) {
		const Ref<Resource> inner = state("Inner", Array::make(make("SCWaitAction", {{"seconds", 2.0}})),
				Array::make(transition("done", "Inner")));
		const Ref<Resource> big =
				state("Big", Array::make(make("SCWaitAction")), Array::make(transition("hit", "Big")));
		big->set("sub_states", Array::make(inner));
		const Ref<Resource> giant = design(Array::make(big));
		edit_machine_on(memnew(Node2D), {{"template", giant}});
		editor->call("edit_resource", giant);
		idle();

		change("states", Array::make(big, paste(big)));
		idle();
		const Ref<Resource> pasted = Array(giant->get("states"))[1];
		EXPECT_EQ(told_of(pasted), copy) << name;
		EXPECT_EQ(told_of(big), first) << name;
		EXPECT_TRUE(triangle().is_empty()) << name << triangle()[0].utf8().get_data();

		Ref<Resource>(Array(pasted->get("actions"))[0])->set("seconds", 5.0);
		Ref<Resource>(Array(pasted->get("transitions"))[0])->set("to_state", "Inner");
		undo_for(giant);
		idle();
		EXPECT_EQ(Array(giant->get("states")), Array::make(big)) << name;
		undo_for(giant, "redo");
		idle();
		EXPECT_EQ(Array(giant->get("states")), Array::make(big, pasted)) << name;
		EXPECT_EQ(told_of(big), first) << name << " and changed";

		Array(big->get("sub_states")).push_back(big);
		editor->call("edit_resource", giant);
		idle();
		const Array inside = big->get("sub_states");
		EXPECT_EQ(told_of(inside[1]), "Big 3(1.0, hit -> Big 3)[Inner 3(2.0, done -> Inner 3)[]]")
				<< name << " into itself";
	}
}

TEST_F(EditorSideTest, AFirstStateThatWasMadeByItselfStays) {
	const Ref<Resource> begin = state("Begin", Array::make(make("SCWaitAction"))),
						enemy = make("SCMachineTemplate", {{"initial_state", begin}});
	edit_machine_on(memnew(Node2D), {{"template", enemy}});
	editor->call("edit_resource", enemy);
	idle();
	for (const Ref<Resource> &added :
			{state("Other", Array()), state("Begin", Array()), state("Begin", Array::make(make("SCWaitAction")))}) {
		change("states", Array::make(added));
		idle();
		EXPECT_EQ(enemy->get("initial_state"), Variant(begin));
		EXPECT_EQ(Array(begin->get("actions")).size(), 1);
		EXPECT_NE(added->get("state_name"), begin->get("state_name")) << "transitions would lead to one of them";
		undo_for(enemy);
		idle();
		EXPECT_EQ(enemy->get("initial_state"), Variant(begin));
	}
	const Ref<Resource> listed = state("Other", Array());
	change("states", Array::make(listed));
	idle();
	listed->set("state_name", "Begin");
	EXPECT_EQ(triangle().size(), 1) << "two have one name";

	change("initial_state", listed);
	idle();
	change("states", Array::make(state("New", Array())));
	idle();
	EXPECT_EQ(enemy->get("initial_state"), Variant(listed)) << "it was taken off the list";
	undo_for(enemy);
	idle();
	EXPECT_EQ(Array(enemy->get("states")), Array::make(listed));
	EXPECT_EQ(enemy->get("initial_state"), Variant(listed));
}

/// When a node is pasted into another scene, the engine gives its template the lists and the first state of the one that was
/// copied, and that one gets a copy of its first state.
TEST_F(EditorSideTest, AnEnemyThatIsPastedIntoAnotherSceneIsAnother) {
	const Ref<Resource> begin = state("Begin", Array::make(make("SCWaitAction")));
	const std::pair<const char *, Ref<Resource>> cases[] = {{"in the list", design(Array::make(begin))},
			{"alone", make("SCMachineTemplate", {{"initial_state", begin->duplicate(true)}})}};
	for (const auto &[name, first] : cases) {
		Node *level = memnew(Node2D);
		edit_machine_on(level, {{"template", first}});
		const Ref<Resource> before = first->get("initial_state");

		const Ref<Resource> pasted = first->duplicate();
		first->set("initial_state", before->duplicate());
		for (const Ref<Resource> &each : {pasted, first}) {
			Node *guard = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
			guard->set("template", each);
			level->add_child(guard);
			guard->set_owner(level);
		}
		Object::cast_to<Object>(editor->call("get_editor_undo_redo"))->emit_signal("version_changed");
		idle();
		EXPECT_EQ(first->get("initial_state"), Variant(before)) << name;
		const Ref<Resource> copy = pasted->get("initial_state");
		EXPECT_NE(copy, before) << name;
		EXPECT_EQ(told_of(copy), told_of(before)) << name;
		EXPECT_NE(Array(copy->get("actions"))[0], Array(before->get("actions"))[0]) << name;
		EXPECT_EQ(Array(pasted->get("states")).has(copy), Array(first->get("states")).has(before)) << name;
	}
}

TEST_F(EditorSideTest, WhatLiesInAFileStaysShared) {
	const Ref<Resource> rest = state("Rest", Array());
	rest->take_over_path("user://rest.tres");
	const Ref<Resource> shared = design(Array::make(rest)), other = design(Array::make(rest));
	shared->take_over_path("user://shared.tres");
	for (const Ref<Resource> &each : {shared, other, shared}) {
		edit_machine_on(memnew(Node2D), {{"template", each}});
		EXPECT_EQ(machine->get("template"), Variant(each));
		EXPECT_EQ(each->get("states"), Variant(Array::make(rest)));
	}
}

TEST_F(EditorSideTest, ScenesThatHoldEachOtherAreToldBeforeTheyAreLost) {
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const auto save = [](const char *p_path, const Variant &p_held) {
		Node *top = memnew(Node);
		top->set_name("Top");
		top->set_meta("held", p_held);
		ResourceSaver::get_singleton()->save(packed(top), p_path);
	};
	save("user://level.tscn", Variant());
	save("user://film.tscn", loader->load("user://level.tscn"));
	save("user://over.tscn", loader->load("user://film.tscn"));
	const Ref<Resource> over = loader->load("user://over.tscn"), level = loader->load("user://level.tscn");
	const auto edit_level = [this](const Settings &p_settings) {
		edit_machine_on(memnew(Node2D), p_settings);
		machine->get_parent()->set_scene_file_path("user://level.tscn");
	};
	const std::string ends = " Once both are saved and closed, neither opens again. ";
	const struct {
		const char *kind;
		Settings settings;
		std::string told;
	} cases[] = {
			{"SCChangeSceneAction", {{"scene", over}},
					"Go: Change Scene holds over.tscn, which leads back to this scene." + ends +
							"Clear its Scene, and pick it under Scene Path."},
			{"SCInstantiateAction", {{"scene", over}},
					"Go: Instantiate holds over.tscn, which leads back to this scene." + ends +
							"Clear its Scene, and pick it under Scene Path."},
			{"SCInstantiateAction", {{"scene", level}},
					"Go: Instantiate holds this scene itself. Once it is saved and closed, it never opens again. Clear "
					"its Scene, and pick it under Scene Path."},
			{"SCBuildDungeonAction", {{"fight_rooms", Array::make(over)}},
					"Go: Build Dungeon holds over.tscn, which leads back to this scene." + ends +
							"Clear its Fight Rooms, and have over.tscn lead back by a Scene Path."},
			{"SCChangeSceneAction", {{"scene_path", "user://over.tscn"}}, ""},
	};
	for (const auto &[kind, settings, told] : cases) {
		const Ref<Resource> go = state("Go", Array::make(make(kind, settings))), around = state("Around", Array()),
							beside = make("SCMachineParallelState", {{"states", Array::make(go)}});
		around->set("parallel_states", Array::make(beside));
		for (const Ref<Resource> &top : {go, around}) {
			edit_level({{"template", design(Array::make(top))}});
			const PackedStringArray faults = triangle();
			EXPECT_EQ(faults.is_empty() ? "" : std::string(faults[0].utf8().get_data()), told) << kind;
		}
	}

	const Ref<Resource> go = state("Go", Array::make(make("SCChangeSceneAction", {{"scene", over}})));
	edit_level({{"template", design(Array::make(go))}});
	EXPECT_EQ(triangle().size(), 1);
	save("user://film.tscn", Variant());
	Object::cast_to<Object>(editor->call("get_resource_filesystem"))->emit_signal("filesystem_changed");
	EXPECT_TRUE(triangle().is_empty()) << "the way back is gone";
}

// ---- What the editor hears of a game ----

TEST_F(EditorSideTest, TakesWhatMachinesTell) {
	// Nobody else on this computer has that port.
	const Ref<RefCounted> server = ClassDB::instantiate("TCPServer"), game = ClassDB::instantiate("StreamPeerTCP"),
						  line = ClassDB::instantiate("PacketPeerStream");
	server->call("listen", 0, "127.0.0.1");
	const Variant port = server->call("get_local_port");
	server->call("stop");
	Object::cast_to<Object>(editor->call("get_editor_settings"))->set("network/debug/remote_port", port);
	const auto switch_server = [this] {
		for (const Variant &each : Array(root->find_children("*", "PopupMenu", true, false))) {
			Object *menu = each;
			for (int64_t item = 0; item < (int64_t)menu->get("item_count"); item++) {
				if (menu->call("get_item_text", item) == Variant("Keep Debug Server Open")) {
					menu->emit_signal("id_pressed", menu->call("get_item_id", item));
				}
			}
		}
	};
	switch_server();
	game->call("connect_to_host", "127.0.0.1", port);
	ASSERT_TRUE(wait_until([&] {
		game->call("poll");
		return game->call("get_status") == Variant(2);
	}));
	line->call("set_stream_peer", game);
	for (const char *message : {"tallowmere:state", "tallowmere:values", "tallowmere:events", "tallowmere:paused",
				 "tallowmere:actions", "nobodys:message"}) {
		line->call("put_var", Array::make(message, 1, Array::make("/root/Machine", "Open", "Closed")));
	}
	wait_until([this] {
		idle();
		return !warnings.empty();
	});
	EXPECT_EQ(warnings, Words{"Unknown message: nobodys:message"});
	game->call("disconnect_from_host");
	idle();
	switch_server();
}

namespace {

/// A game in an engine of its own, for which the test is the editor.
class DebuggedGameTest : public MachineStage {
protected:
	Ref<RefCounted> server = ClassDB::instantiate("TCPServer"), line = ClassDB::instantiate("PacketPeerStream");
	int64_t game = 0, main_thread = 0;

	void play_apart(Node *p_scene, const String &p_project = "res://") {
		const Ref<PackedScene> scene = stage::make<PackedScene>();
		scene->pack(p_scene);
		ResourceSaver::get_singleton()->save(scene, "user://game.tscn");
		ASSERT_EQ(server->call("listen", 0, "127.0.0.1"), Variant(OK));
		const String address = vformat("tcp://127.0.0.1:%d", server->call("get_local_port"));
		// Without a sanitizer's own library, that engine can't load the tests' one.
		OS::get_singleton()->set_environment("LD_PRELOAD", OS::get_singleton()->get_environment("preload"));
		game = OS::get_singleton()->create_process(OS::get_singleton()->get_environment("program"),
				{"--headless", "--path", ProjectSettings::get_singleton()->globalize_path(p_project), "--remote-debug",
						address, "--scene", "user://game.tscn"});
		OS::get_singleton()->unset_environment("LD_PRELOAD");
		ASSERT_TRUE(wait_until([this] { return server->call("is_connection_available"); }));
		line->call("set_stream_peer", server->call("take_connection"));
	}
	void TearDown() override {
		if (game > 0) {
			OS::get_singleton()->kill((int32_t)game);
		}
		MachineStage::TearDown();
	}

	/// The next message that begins so: its name, a thread and what it says. Empty when none comes.
	Array next_message_of(const PackedStringArray &p_beginnings) {
		Array message;
		wait_until([&] {
			while ((int64_t)line->call("get_available_packet_count") > 0) {
				message = line->call("get_var");
				main_thread = message[1];
				for (const String &each : p_beginnings) {
					if (String(message[0]).begins_with(each)) {
						return true;
					}
				}
			}
			message = Array();
			return false;
		});
		return message;
	}
	/// The next message of a machine: "state: First, ".
	std::string next_message() {
		const Array message = next_message_of({"tallowmere:"});
		return !message.is_empty()
				? (String(message[0]).trim_prefix("tallowmere:") + " " + message[2].stringify()).utf8().get_data()
				: "nothing";
	}
	void tell_engine(const String &p_message, const Array &p_data = Array()) {
		line->call("put_var", Array::make(p_message, main_thread, p_data));
	}
	void tell(const char *p_message, const Array &p_data) {
		tell_engine(vformat("tallowmere_control:%s", p_message), p_data);
	}
};

} // namespace

/// The editor sends placeholders for what a list holds.
TEST_F(DebuggedGameTest, GoesOnWithItsListsWhenTheyAreChangedInTheEditor) {
	const Ref<Resource> work = state("Work", Array::make(make("SCWaitAction"))), whole = design(Array::make(work));
	new_machine({{"states", Array::make(work)}, {"variables", Array::make(variable("score", 1))}});
	const std::pair<Object *, const char *> lists[] = {
			{work.ptr(), "actions"}, {whole.ptr(), "states"}, {machine, "states"}, {machine, "variables"}};
	for (const auto &[object, name] : lists) {
		const Array before = object->get(name);
		object->set(name, Array::make(Variant(), ClassDB::instantiate("EncodedObjectAsID")));
		EXPECT_EQ(Array(object->get(name)), before) << name;
	}
}

TEST_F(DebuggedGameTest, TellsTheEditorAndObeysIt) {
	const Ref<Resource> second = state("Second",
			Array::make(
					make("SCWaitAction", {{"disabled", true}}), Variant(), make("SCWaitAction", {{"seconds", 9.0}})));
	second->set("pause_here", true);
	const Array states = Array::make(
			state("First", Array::make(make("SCSendEventAction", {{"event_name", "go"}, {"data", 3}, {"delay", 0.2}})),
					Array::make(transition("go", "Second"))),
			second);
	Node *door = memnew(Node);
	door->set_name("Door");
	door->add_child(new_machine({{"template", design(states, Array::make(variable("score", 1)))}}));
	machine->set_owner(door);
	play_apart(door);
	memdelete(door);

	const std::string path = "[\"/root/Door/Machine\", ", values = "values " + path + "{ \"score\": \"1\" }]";
	for (const std::string &expected :
			{values, "state " + path + "\"First\", \"\"]", values, "events " + path + "\"go\", \"3\", false]",
					"state " + path + "\"Second\", \"First\"]", "paused " + path + "\"Second\"]", values}) {
		EXPECT_EQ(next_message(), expected);
	}
	tell("watch", Array::make("/root/Door/Machine"));
	EXPECT_EQ(next_message(), values);
	EXPECT_EQ(next_message(),
			"actions " + path + "[[\"Second\", 0, \"off\", \"\"], [\"Second\", 2, \"running\", \"\"]]]");
}

TEST_F(DebuggedGameTest, ShowsPausedMachinesOneAfterTheOther) {
	const Ref<Resource> held = state(
			"Held", Array::make(make("SCWaitAction", {{"seconds", 0.1}})), Array::make(transition("FINISHED", "Free")));
	held->set("pause_here", true);
	const Ref<Resource> both = design(Array::make(held, state("Free", Array())));
	Node *scene = memnew(Node);
	for (const char *name : {"First", "Second"}) {
		new_machine({{"template", both}})->set_name(name);
		scene->add_child(machine);
		machine->set_owner(scene);
	}
	play_apart(scene);
	memdelete(scene);

	int breaks = 0, free = 0;
	while (free < 2) {
		const Array message = next_message_of({"tallowmere:paused", "tallowmere:state", "debug_enter"});
		ASSERT_FALSE(message.is_empty()) << breaks;
		const Array said = message[2];
		if (message[0] == Variant("tallowmere:paused")) {
			tell("show", Array::make(said[0]));
		} else if (message[0] == Variant("debug_enter")) {
			breaks++;
			tell_engine("continue");
		} else {
			free += said[1] == Variant("Free");
		}
	}
	EXPECT_EQ(breaks, 2);
}

/// No space can be asked there outside of a physics step.
TEST_F(DebuggedGameTest, PhysicsOnAThreadOfItsOwnEndsNoGame) {
	// The same project but for its settings.
	const std::filesystem::path project = user_folder / "project";
	std::filesystem::create_directory(project);
	for (const auto &each : std::filesystem::directory_iterator(
				 ProjectSettings::get_singleton()->globalize_path("res://").utf8().get_data())) {
		std::filesystem::create_symlink(each.path(), project / each.path().filename());
	}
	std::filesystem::remove(project / "project.godot");
	std::ofstream(project / "project.godot") << R"(config_version=5
[application]
config/name="tests"
[physics]
2d/run_on_separate_thread=true
3d/run_on_separate_thread=true
)";

	const auto add_below = [](Node *p_parent, const String &p_class, const char *p_name) {
		Node *made = Object::cast_to<Node>(ClassDB::instantiate(p_class));
		made->set_name(p_name);
		p_parent->add_child(made);
		return made;
	};
	const auto carry = [](const char *p_state, int p_change, const char *p_next) {
		return state(p_state,
				Array::make(make("SCCarryAction", {{"change", p_change}, {"node_path", NodePath("../Key")}})),
				Array::make(transition("FINISHED", p_next)));
	};
	const Ref<Resource> acts =
			design(Array::make(carry("Picking Up", 0, "Putting Down"), carry("Putting Down", 1, "Pointing"),
					state("Pointing",
							Array::make(make("SCMousePickAction"),
									make("SCSendEventAction", {{"event_name", "enough"}, {"delay", 0.1}})),
							Array::make(transition("enough", "Done"))),
					state("Done", Array())));
	Node *level = memnew(Node);
	add_below(level, "Camera3D", "Camera");
	for (const String thing : {"Area2D", "Area3D", "RigidBody2D", "RigidBody3D"}) {
		const String world = thing.right(2);
		Node *hero = add_below(level, "CharacterBody" + world, "Hero");
		add_below(hero, "CollisionShape" + world, "Shape")->set("shape", ClassDB::instantiate("CapsuleShape" + world));
		add_below(hero, thing, "Key");
		hero->add_child(new_machine({{"template", acts}}));
	}
	own_all_below(level, level);
	play_apart(level, "user://project");
	memdelete(level);
	for (int done = 0; done < 4;) {
		const Array message = next_message_of({"tallowmere:state"});
		ASSERT_FALSE(message.is_empty()) << done;
		done += Array(message[2])[1] == Variant("Done");
	}
}
