// Copies of scenes on their way into a running game. A scene may build itself from copies of itself, but one that does so
// without end would end the stack or the frame.
#pragma once

#include "sc_machine_base.h"
#include "world/dungeon_floor.h"

#include <godot_cpp/classes/packed_scene.hpp>

#include <functional>

using namespace godot;

/// Who has fired a shot. A grenade is gone before its blast does anything: then whoever threw it. Null for anything else.
Node *who_fired(const Node *p_shot);

/// What an action brings into the game, and for whom. A copy's own code can run as it is made and as it joins, and free
/// anything, so this holds ids.
struct SCSceneCopies {
	/// The kind of the action, for warnings.
	const char *kind;
	Ref<PackedScene> scene;
	uint64_t machine, made_by, parent;
	SCFloorOfMaker floor;

	SCSceneCopies(const char *p_kind, const Ref<PackedScene> &p_scene, SCMachineBase *p_machine, const Node *p_parent);

	/// Readies a copy before it joins, which is null for a scene without any node. False when it isn't to come.
	using Put = std::function<bool(Node *p_copy, const Node *p_parent)>;
	/// Makes one that joins now, or at the end of the frame when its parent is busy or it has to wait. Gives its id, or 0 when
	/// there can be no more: then it tells once in a frame why.
	uint64_t bring(const Put &p_put) const;
};
