// The conditions about the player's progress; see the header.
#include "kinds/conditions/progress.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/unloading.h"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_uid.hpp>

/// Each condition has its say once.
static void warn_once_of(
		const SCMachineCondition *p_condition, SCMachineBase *m, const char *p_key, const String &p_message) {
	warn_once_for(m, vformat(p_key, (int64_t)p_condition->get_instance_id()), p_message);
}
static String machine_in_words(const SCMachineBase *m) { return m ? name_of(m) : String("a machine"); }

// ---- Quest Is ----

void SCQuestIsCondition::_bind_methods() {
	using K = SCQuestIsCondition;
	about<K>("Where a quest has got, whether not started, active, done or failed. The question the one who gives a "
			 "quest asks before offering it again, or thanking the player for it.");
	setting<&K::quest>(resource("SCQuest"), "The quest to ask about.");
	setting<&K::status>(
			choices_of("SCQuests.Status", "Not Started:0,Active:1,Done:2,Failed:3,Abandoned:4"), "What to ask.");
	ClassDB::bind_method(D_METHOD("_warn_quest_is", "m"), &K::_warn_quest_is);
}

void SCQuestIsCondition::_warn_quest_is(SCMachineBase *m) {
	warn_once_of(this, m, "quest_is:%d",
			vformat("Quest Is on %s has no quest to ask about, so the answer is always no. Pick a quest under Quest.",
					machine_in_words(m)));
}

// ---- Quest Step Is ----

void SCQuestStepIsCondition::_bind_methods() {
	using K = SCQuestStepIsCondition;
	about<K>("Where one step of a quest has got, whether done, not done, or the one to do now. The question a villager "
			 "asks to say \"you found the mushrooms, now bring them to me\", or a door asks before it opens for the "
			 "second part of a quest.");
	setting<&K::set_quest, &K::get_quest>("quest", resource("SCQuest"), "The quest to ask about.");
	setting<&K::step>(range("0,100,1,or_greater,hide_slider"), "Which of its steps, picked by what it says.");
	setting<&K::status>(choices<StepStatus>({{"DONE", "Done"}, {"NOT_DONE", "Not Done"}, {"TO_DO_NOW", "To Do Now"}}),
			"What to ask.");
	ClassDB::bind_method(D_METHOD("_warn_quest_step_is", "m"), &K::_warn_quest_step_is);
}

/// The inspector lists the new quest's steps.
void SCQuestStepIsCondition::set_quest(const Ref<Resource> &p_quest) {
	quest = p_quest;
	list_settings_anew(this);
}

Array SCQuestStepIsCondition::steps() const {
	const Variant listed = quest.is_valid() ? quest->get(SC_NAME("steps")) : Variant();
	return listed.get_type() == Variant::ARRAY ? Array(listed) : Array();
}

static String words_of(const Variant &p_spoken) {
	const Object *object = live_object(p_spoken);
	return object ? object->get(SC_NAME("words")).stringify() : String();
}

void SCQuestStepIsCondition::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name != SC_NAME("step")) {
		return;
	}
	PackedStringArray entries;
	const Array listed = steps();
	for (int64_t i = 0; i < listed.size(); i++) {
		entries.push_back(vformat("%d. %s:%d", i + 1, words_of(listed[i]).replace(",", " ").replace(":", " "), i));
	}
	p_property.hint = PROPERTY_HINT_ENUM;
	p_property.hint_string = entries.is_empty() ? "Pick a quest first:0" : String(",").join(entries);
}

String SCQuestStepIsCondition::_summary() const {
	const Array listed = steps();
	const bool is_there = step >= 0 && step < listed.size() && live_object(listed[step]);
	static const char *const words[] = {"done", "not done", "to do now"};
	return vformat("\"%s\" is %s", is_there ? words_of(listed[step]) : String("(pick a step)"),
			status >= DONE && status <= TO_DO_NOW ? words[status] : "");
}

void SCQuestStepIsCondition::_warn_quest_step_is(SCMachineBase *m) {
	warn_once_of(this, m, "quest_step_is:%d",
			vformat("Quest Step Is on %s has %s, so the answer is always no.", machine_in_words(m),
					quest.is_valid() ? "a step the quest does not have, so pick one under Step"
									 : "no quest to ask about, so pick one under Quest"));
}

// ---- Dialogue Line Said ----

void SCDialogueLineSaidCondition::_bind_methods() {
	using K = SCDialogueLineSaidCondition;
	about<K>("Has a line of a dialogue been said this game? The question a villager asks to greet the player "
			 "differently the second time, or a door asks before it opens because the guard has told the player the "
			 "password. Kept in a saved game.");
	setting<&K::set_dialogue, &K::get_dialogue>("dialogue", resource("SCDialogue"), "The dialogue to ask about.");
	setting<&K::line>("Which of its lines, picked by what it says.");
	ClassDB::bind_method(D_METHOD("_warn_dialogue_line_said", "m"), &K::_warn_dialogue_line_said);
}

/// Those that are asked about, by their files. No condition holds its own, which may hold the condition.
static SCNameTable<Ref<Resource>> dialogues_by_file;
SC_AT_UNLOADING(dialogues_by_file) { dialogues_by_file.clear(); }

void SCDialogueLineSaidCondition::set_dialogue(const Ref<Resource> &p_dialogue) {
	dialogue = p_dialogue;
	dialogue_file = StringName();
	go_by_file();
	list_settings_anew(this);
}

/// A new dialogue gets its file when it is saved for the first time.
void SCDialogueLineSaidCondition::go_by_file() const {
	if (dialogue.is_valid() && !dialogue->is_built_in()) {
		dialogue_file = ResourceUID::path_to_uid(dialogue->get_path());
		dialogue.unref();
	}
}

Ref<Resource> SCDialogueLineSaidCondition::get_dialogue() const {
	go_by_file();
	if (dialogue_file.is_empty()) {
		return dialogue;
	}
	if (const auto known = dialogues_by_file.find(dialogue_file); known != dialogues_by_file.end()) {
		return known->second;
	}
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const Ref<Resource> loaded = loader->exists(dialogue_file) ? loader->load(dialogue_file) : Ref<Resource>();
	if (loaded.is_valid()) {
		dialogues_by_file[dialogue_file] = loaded;
	}
	return loaded;
}

bool SCDialogueLineSaidCondition::_get(const StringName &p_name, Variant &r_value) const {
	if (p_name != SC_NAME("dialogue_file")) {
		return SCMachineCondition::_get(p_name, r_value);
	}
	r_value = String(dialogue_file);
	return true;
}

bool SCDialogueLineSaidCondition::_set(const StringName &p_name, const Variant &p_value) {
	if (p_name != SC_NAME("dialogue_file")) {
		return SCMachineCondition::_set(p_name, p_value);
	}
	dialogue_file = p_value.stringify();
	dialogue.unref();
	return true;
}

void SCDialogueLineSaidCondition::_get_property_list(List<PropertyInfo> *p_list) const {
	go_by_file();
	if (!dialogue_file.is_empty()) {
		p_list->push_back(PropertyInfo(Variant::STRING, "dialogue_file", PROPERTY_HINT_NONE, "",
				PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_INTERNAL));
	}
}

void SCDialogueLineSaidCondition::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("dialogue")) {
		go_by_file();
		if (!dialogue_file.is_empty()) {
			p_property.usage &= ~PROPERTY_USAGE_STORAGE;
		}
	}
	if (p_property.name != SC_NAME("line")) {
		return;
	}
	PackedStringArray ids;
	const Ref<Resource> dialogue = get_dialogue();
	const Variant held = dialogue.is_valid() ? dialogue->get(SC_NAME("lines")) : Variant();
	const Array lines = held.get_type() == Variant::ARRAY ? Array(held) : Array();
	for (const Variant &each : lines) {
		if (const Object *spoken = live_object(each)) {
			ids.push_back(spoken->get(SC_NAME("id")).stringify());
		}
	}
	p_property.hint = PROPERTY_HINT_ENUM_SUGGESTION;
	p_property.hint_string = String(",").join(ids);
}

String SCDialogueLineSaidCondition::_summary() const {
	constexpr int LONGEST = 30;
	const Ref<Resource> in = get_dialogue();
	const Variant spoken =
			in.is_valid() && in->has_method(SC_NAME("line")) ? in->call(SC_NAME("line"), line) : Variant();
	return vformat("\"%s\" was said", live_object(spoken) ? words_of(spoken).left(LONGEST) : String("(pick a line)"));
}

void SCDialogueLineSaidCondition::_warn_dialogue_line_said(SCMachineBase *m) {
	warn_once_of(this, m, "dialogue_line_said:%d",
			vformat("Dialogue Line Said on %s has %s, so the answer is always no.", machine_in_words(m),
					get_dialogue().is_valid() ? "a line the dialogue does not have, so pick one under Line"
											  : "no dialogue to ask about, so pick one under Dialogue"));
}
