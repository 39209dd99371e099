// Drop Item: puts an item down in the world, inside a pickup of the designer's own.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/packed_scene.hpp>

class SCDropItemAction : public SCMachineAction {
	SC_KIND(SCDropItemAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Problem : int { NO_INVENTORY, NO_ITEM, NO_SCENE, NO_INVENTORY_IN_SCENE, NO_PLACE };

	NodePath bag_path;
	Ref<Resource> item;
	StringName item_variable;
	int64_t how_many = 1;
	StringName how_many_variable;
	Ref<PackedScene> pickup_scene;
	NodePath at_path;
	Variant offset = Vector3();
	StringName store_pickup_in;
	StringName dropped_event;
	StringName cannot_event;

	String _summary() const override;
	void _warn(SCMachineBase *p_machine, int index, int which, const Ref<Resource> &p_dropping);
};
