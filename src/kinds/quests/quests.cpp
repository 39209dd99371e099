// The quest kinds; see the header.
#include "kinds/quests/quests.h"

#include "common/names.h"
#include "kinds/quests/quest_script.h"

static String title_of(const Ref<Resource> &p_quest) {
	return p_quest.is_valid() ? p_quest->get(SC_NAME("title")).stringify() : not_picked();
}

template <typename K>
static void quest_setting(const char *p_about, const char *p_quest) {
	about<K>(p_about);
	setting<&K::quest>(resource("SCQuest"), p_quest);
}

// ---- Start Quest ----

void SCStartQuestAction::_bind_methods() {
	using K = SCStartQuestAction;
	quest_setting<K>("Begin a quest. Its steps start ticking themselves off as the game is played. When they are all "
					 "done the quest is done and its reward given. A quest already active or done is left as it is, "
					 "but a failed one begins again. Make a quest with Create New > Resource > SCQuest in the "
					 "FileSystem dock. An answer in a dialogue can start one too, with nothing else in between.",
			"The quest to begin.");
	ClassDB::bind_method(D_METHOD("_warn_quest", "m", "index"), &K::_warn_quest);
}
String SCStartQuestAction::_summary() const { return "Start quest " + title_of(quest); }
void SCStartQuestAction::_warn_quest(SCMachineBase *m, int index) { complain(m, index, " has no quest to begin."); }

// ---- Complete Quest ----

void SCCompleteQuestAction::_bind_methods() {
	using K = SCCompleteQuestAction;
	quest_setting<K>("Mark a quest done now and give its reward, whatever its steps say. This is for a quest whose end "
					 "the game decides, such as being thanked by the one who gave it. A quest that was never started "
					 "is started and done in one go.",
			"The quest that is done.");
	ClassDB::bind_method(D_METHOD("_warn_quest", "m", "index"), &K::_warn_quest);
}
String SCCompleteQuestAction::_summary() const { return "Complete quest " + title_of(quest); }
void SCCompleteQuestAction::_warn_quest(SCMachineBase *m, int index) {
	complain(m, index, " has no quest to complete.");
}

// ---- Fail Quest ----

void SCFailQuestAction::_bind_methods() {
	using K = SCFailQuestAction;
	quest_setting<K>("Fail a quest active, for example when the prisoner was not saved in time or the cart was lost. "
					 "It gives no reward, sends its Failed Event, and Start Quest can begin it again.",
			"The quest that has failed.");
	ClassDB::bind_method(D_METHOD("_warn_quest", "m", "index", "which"), &K::_warn_quest);
}
String SCFailQuestAction::_summary() const { return "Fail quest " + title_of(quest); }
void SCFailQuestAction::_warn_quest(SCMachineBase *m, int index, int which) {
	if (which == (int)SCQuestProblem::NO_QUEST) {
		complain(m, index, " has no quest to fail.");
		return;
	}
	static const char *const words[] = {"not started", "under way", "done already", "failed already", "abandoned"};
	const int status = (int)status_of_quest(quest.ptr());
	if (status >= 0 && status < (int)std::size(words)) {
		complain(m, index,
				"the quest \"%s\" is %s, not under way, so it was not failed. Only a quest started with Start Quest, "
				"and not done yet, can fail.",
				title_of(quest), words[status]);
	}
}

// ---- Abandon Quest ----

void SCAbandonQuestAction::_bind_methods() {
	using K = SCAbandonQuestAction;
	quest_setting<K>("The player gives a quest up, from a journal or by answering \"never mind\". Its steps stop "
					 "counting, no reward is given, its Abandoned Event is sent, and Start Quest can begin it again.",
			"The quest given up.");
	ClassDB::bind_method(D_METHOD("_warn_quest", "m", "index", "which"), &K::_warn_quest);
}
String SCAbandonQuestAction::_summary() const { return "Abandon quest " + title_of(quest); }
void SCAbandonQuestAction::_warn_quest(SCMachineBase *m, int index, int which) {
	if (which == (int)SCQuestProblem::NO_QUEST) {
		complain(m, index, " has no quest to give up. Pick one under Quest.");
	} else {
		complain(m, index,
				"the quest \"%s\" is not under way, so there was nothing to give up. Only a quest begun and not "
				"finished can be abandoned.",
				title_of(quest));
	}
}

// ---- Track Quest ----

void SCTrackQuestAction::_bind_methods() {
	using K = SCTrackQuestAction;
	quest_setting<K>("Track a quest, or stop tracking it. A quest is tracked from the moment it begins. A player with "
					 "many quests can so tell the ones they are following from the others.",
			"The quest.");
	setting<&K::tracked>("Tracked, or not.");
	ClassDB::bind_method(D_METHOD("_warn_quest", "m", "index", "which"), &K::_warn_quest);
}
String SCTrackQuestAction::_summary() const {
	return vformat("%s quest %s", tracked ? "Track" : "Stop tracking", title_of(quest));
}
void SCTrackQuestAction::_warn_quest(SCMachineBase *m, int index, int which) {
	if (which == (int)SCQuestProblem::NO_QUEST) {
		complain(m, index, " has no quest to track. Pick one under Quest.");
	} else {
		complain(m, index,
				"the quest \"%s\" has not begun, so it cannot be tracked yet. Start it with Start Quest first.",
				title_of(quest));
	}
}
