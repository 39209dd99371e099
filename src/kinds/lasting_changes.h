// What actions change on things of the world for good: a gun that is put away, a wall that lets everybody through. A scene
// that is saved or left remembers it: see tallowmere_lasting.gd.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/color.hpp>

/// Before each such change. Menus are shown anew by whoever runs them, so only 2D and 3D nodes have any, but for the process
/// mode and the groups.
void note_lasting_change(godot::Object *p_node, const godot::StringName &p_property);
void note_lasting_membership(godot::Node *p_node, const godot::StringName &p_group);

/// The colour that something drawn keeps: without fades and blinks that pass, and at the end of a change that goes on.
godot::Color lasting_color(godot::Node *p_node, const godot::StringName &p_property);
/// For a change of the colour: what it comes to.
void note_lasting_color(godot::Node *p_node, const godot::StringName &p_property, const godot::Color &p_goal);

/// Where the node keeps the change of its colour that goes on.
const godot::StringName &color_change_key();

/// On a node that blinks: whether it is seen when it doesn't.
const godot::StringName &seen_at_rest_key();
