// What the item kinds share: the add-on's scripts that keep items, the inventory, the item and how many of it an action
// works on, and how they are worded. Send an event and then finish with send_and_finish (kinds/action_shapes.h).
#pragma once

#include "common/addon_script.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// Inventories; see `on` for the inventory of a node.
SCAddonScript &bag_script();
/// What items do to machines, and what a run has seen of them.
SCAddonScript &items_script();
/// What lies on the floor of a 2D game.
SCAddonScript &ground_loot_script();

/// The one that things are carried in before the one with slots for what is worn; only the first; only the second.
enum class SCWhichInventory : int { ANY, CARRIED, WORN };

/// The inventory that the node is or has, or null.
Object *inventory_on(Node *p_node, SCWhichInventory p_which);
/// That of the node at the path in this setting; an empty path means the node that the machine works on.
Object *inventory_at(SCMachineBase *p_machine, const NodePath &p_path, SCWhichInventory p_which);

/// The machine that the node at the path is or has, for settings that say whose numbers an item changes; an empty path means
/// the running one. Null for none.
SCMachineBase *machine_at_path(SCMachineBase *p_machine, const NodePath &p_path);

/// The one in the action's item_variable, if it names one, else its item. Null for none; a variable that holds something
/// else says so.
Ref<Resource> item_of(SCMachineBase *p_machine, Object *p_action);
/// The action's how_many, or the number in its how_many_variable.
int64_t how_many_of(SCMachineBase *p_machine, Object *p_action);

// ---- Lists of items, to choose from ----

/// An empty list that takes items only.
Array new_item_list();
/// Gives a setting its new list, which may be one of any values.
void take_item_list(Array &r_items, const Array &p_value);
/// The action's chances of common, uncommon, rare and legendary items, as the add-on's `pick` wants them.
PackedFloat32Array rarity_weights(Object *p_action);

// ---- In words ----

String shown_name_of(const Ref<Resource> &p_item);
/// The variable that holds the item, else the item's name, else p_otherwise.
String item_in_words(const StringName &p_variable, const Ref<Resource> &p_item, const String &p_otherwise);
/// How many, or the variable that says so.
String how_many_in_words(int64_t p_how_many, const StringName &p_variable);
/// The same where less than 1 means every one there is.
String some_or_every(int64_t p_how_many, const StringName &p_variable);
/// Why there is no item, as the beginning of a sentence.
String no_item_words(const StringName &p_variable);
/// Why machine_at_path found none, as the beginning of a sentence.
String no_machine_words(SCMachineBase *p_machine, const NodePath &p_path);
