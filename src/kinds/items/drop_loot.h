// Drop Loot: a beaten enemy, a broken pot or an opened chest drops an item by chance, what it carried, and gold.
#pragma once

#include "common/names.h"
#include "kinds/kind.h"

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/script.hpp>

class SCDropLootAction : public SCMachineAction {
	SC_KIND(SCDropLootAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	double item_chance = 50;
	double common_chance = 60;
	double uncommon_chance = 25;
	double rare_chance = 12;
	double legendary_chance = 3;
	bool drops_what_it_carries = true;
	double varies_by = 20;
	int64_t gold_least = 0;
	int64_t gold_most = 0;
	StringName gold_goes_into = "gold";
	Ref<AudioStream> item_sound;
	Ref<AudioStream> gold_sound;
	StringName dropped_event;

	void set_starting_values();
	void set_items(const Array &value);
	Array get_items() const { return items; }

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override { return Array::make(SC_NAME("dropped_event")); }
	void _warn(SCMachineBase *p_machine, int index, Node *body);

	/// The script of what lies on the floor of a 2D game.
	static Ref<Script> ground_loot();

private:
	Array items;
};
