// Who is in an area, or touches a body, when a scene is saved or left. As soon as the scene is back, the engine tells anew that he
// enters. Machines that go on there have heard of that, and it is no news to them. Others hear who is there.
//
// A game that is loaded into its own scene takes everybody out of where he has come since. No machine there knows that he has come,
// so it is no news either that he leaves.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

using namespace godot;

class SCMachineBase;

/// Asked about each signal that a machine hears: false for one that tells it once more who is there, or tells of
/// somebody who only gets another parent.
bool is_news(const Object *machine, const Object *source, const StringName &signal, const Variant &who);
/// Whether a signal tells of a node that is just leaving the tree. Who is freed is told to leave all areas that he is in.
bool tells_of_leaving_tree(const StringName &signal, const Variant &who);
/// Called with each event that a machine's states hear, since it may say who was touched. newest_run: the machine's last one so far.
void note_delivered(const SCMachineBase *machine, const StringName &event, const Variant &who, uint64_t newest_run);
