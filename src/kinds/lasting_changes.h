// What actions change on things of the world for good: a gun that is put away, a wall that lets everybody through. A scene
// that is saved or left remembers it: see tallowmere_lasting.gd.
#pragma once

#include <godot_cpp/classes/node.hpp>

/// Before each such change. Menus are shown anew by whoever runs them, so only 2D and 3D nodes have any, but for the process
/// mode and the groups.
void note_lasting_change(godot::Object *p_node, const godot::StringName &p_property);
void note_lasting_membership(godot::Node *p_node, const godot::StringName &p_group);
