// What actions change on things of the world for good: a gun that is put away, a wall that lets everybody through. A scene
// that is saved or left remembers it: see tallowmere_lasting.gd.
#pragma once

#include <godot_cpp/classes/node.hpp>

/// Before each such change. Menus are shown anew by whoever runs them, so a Control has none.
void note_lasting_change(godot::Object *p_node, const godot::StringName &p_property);

/// On a node that blinks: whether it is seen when it doesn't.
const godot::StringName &seen_at_rest_key();
