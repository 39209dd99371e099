// The quest kinds: Start, Complete, Fail, Abandon and Track Quest. How quests stand is kept by the add-on's quest script.
#pragma once

#include "kinds/kind.h"

/// What all of them have.
#define SC_QUEST_KIND(m_class)                                                                                         \
	SC_KIND(m_class, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)                   \
                                                                                                                       \
public:                                                                                                                \
	Ref<Resource> quest;                                                                                               \
                                                                                                                       \
	String _summary() const override;

class SCStartQuestAction : public SCMachineAction {
	SC_QUEST_KIND(SCStartQuestAction)
	void _warn_quest(SCMachineBase *m, int index);
};

class SCCompleteQuestAction : public SCMachineAction {
	SC_QUEST_KIND(SCCompleteQuestAction)
	void _warn_quest(SCMachineBase *m, int index);
};

/// What _warn_quest of the others has words for.
enum class SCQuestProblem : int { NO_QUEST, NOT_UNDER_WAY, NOT_BEGUN };

class SCFailQuestAction : public SCMachineAction {
	SC_QUEST_KIND(SCFailQuestAction)
	void _warn_quest(SCMachineBase *m, int index, int which);
};

class SCAbandonQuestAction : public SCMachineAction {
	SC_QUEST_KIND(SCAbandonQuestAction)
	void _warn_quest(SCMachineBase *m, int index, int which);
};

class SCTrackQuestAction : public SCMachineAction {
	SC_QUEST_KIND(SCTrackQuestAction)
	bool tracked = true;
	void _warn_quest(SCMachineBase *m, int index, int which);
};
