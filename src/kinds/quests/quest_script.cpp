// See the header.
#include "kinds/quests/quest_script.h"

#include "common/names.h"

SCAddonScript &quest_script() {
	static SCAddonScript script("quests.gd");
	return script;
}

SCQuestStatus status_of_quest(const Object *p_quest) {
	return (SCQuestStatus)(int)quest_script().call(SC_NAME("status_of"), p_quest);
}
