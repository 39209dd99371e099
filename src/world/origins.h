// Who is who in a saved scene: a node says on itself what it is made of and where its scene has it, so that the scene can make it
// again or find it.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

/// Players may have changed a saved game, so nothing that one names comes from anywhere else.
bool lies_in_project(const String &p_path);
/// Null for what isn't there.
Ref<Resource> load_from_project(const String &p_path);

/// Whether it isn't the add-on's. It may go on from one of that, such as a hurt box of its own.
bool is_own_script(const Script *p_script);

/// Notes on a node what it is made of, so that its scene can make it again: see tallowmere_scene_origins.gd. One that comes out
/// of a scene of the project says so by itself.
void note_made_of(Node *p_made, const String &p_origin);
void note_copy_of(Node *p_copy, const Node *p_original);
/// Before a node is moved. The scene's own are found again by where its file has them: see tallowmere_scene_nodes.gd. A part of
/// what the game has made counts as made by itself from then on.
void note_where_from(Node *p_node);

/// From now on, what comes with a script of the project notes where. It begins there again when its scene makes it again.
void note_where_all_come(SceneTree *p_tree);

/// It is there only for now, such as a sound, a drawing or a bullet: the record of its scene passes over it.
void note_only_for_now(Node *p_made);
