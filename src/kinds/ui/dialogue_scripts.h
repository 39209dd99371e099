// The add-on's scripts for dialogues: what they are made of, and the box in which they are had.
#pragma once

#include "common/addon_script.h"

/// Also remembers what was said.
SCAddonScript &conversation_script();
SCAddonScript &dialogue_box_script();
