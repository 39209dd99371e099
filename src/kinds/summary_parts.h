// Parts that the summaries and the warnings of many kinds share.
#pragma once

#include "common/words.h"

using namespace godot;

/// " on Door" for an action on a picked node, and nothing for one that works on what it finds itself.
inline String on_node(const NodePath &p_path) { return p_path.is_empty() ? String() : " on " + name_in_line(p_path); }
