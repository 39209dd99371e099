// Parts that the summaries and the warnings of many kinds share.
#pragma once

#include "common/words.h"

/// " on Door" for an action on a picked node, and nothing for one that works on what it finds itself.
inline godot::String on_node(const godot::NodePath &p_path) {
	return p_path.is_empty() ? godot::String() : " on " + name_in_line(p_path);
}
