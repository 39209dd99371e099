// The add-on's quest script, as the quest kinds and conditions ask it.
#pragma once

#include "common/addon_script.h"

using namespace godot;

SCAddonScript &quest_script();

/// Its Status, with the same values.
enum class SCQuestStatus : int { NOT_STARTED, ACTIVE, DONE, FAILED, ABANDONED };
SCQuestStatus status_of_quest(const Object *p_quest);
