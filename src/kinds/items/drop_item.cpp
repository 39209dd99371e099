// Drop Item; see the header.
#include "kinds/items/drop_item.h"

#include "common/names.h"
#include "kinds/items/items.h"

void SCDropItemAction::_bind_methods() {
	using K = SCDropItemAction;
	about<K>("Put something down where it can be picked up again, for dropped loot, a weapon thrown away or a defeated "
			 "enemy spilling what it carried. It takes the item out of an inventory and puts your pickup scene into "
			 "the world with the item inside it. That scene needs an Inventory on it, and what is dropped goes in "
			 "there, so picking it up again is a Move Item from that inventory into the player's, and a dropped pile "
			 "of twenty arrows stays a stack of twenty. With no scene to put it in, or a scene with no Inventory on "
			 "it, nothing is dropped. The item stays where it was and Cannot Event is sent.");
	setting<&K::bag_path>("The inventory to take it out of. Leave empty for the Inventory on this machine's own node.");
	setting<&K::item>(resource("SCItem"), "The item to put down.");
	setting<&K::item_variable>("A Resource variable holding the item instead, such as the one a panel was showing.");
	setting<&K::how_many>(
			range("0,100,1,or_greater,hide_slider"), "How many of it. Zero or less drops every one there is.");
	setting<&K::how_many_variable>("Read how many from this variable instead.");
	setting<&K::pickup_scene>(resource("PackedScene"),
			"The scene put into the world to hold it. This is your own pickup, with an Inventory on it and whatever "
			"picture and area it needs. Without one there is nowhere for the item to go and nothing is dropped.");
	setting<&K::at_path>("Where it lands. Empty drops it at the node this machine works on.");
	setting<&K::offset>(anything(Variant::VECTOR3),
			"How far from there it lands, in the world's directions. Two numbers in a 2D game, three in a 3D one. 0 "
			"drops it into the hands of whoever takes things by touching them.");
	setting<&K::store_pickup_in>(
			"Store the dropped pickup in this variable, so a later action can move it or watch it. Empty stores "
			"nothing.");
	setting<&K::dropped_event>("Sent once it is down. Empty sends nothing.");
	setting<&K::cannot_event>(
			"Sent instead when it could not be, because it is not being carried, there is no scene to put it in, or "
			"that scene has no Inventory. Empty sends nothing.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "dropping"), &K::_warn);
}

String SCDropItemAction::_summary() const {
	return vformat(
			"Drop %s %s", some_or_every(how_many, how_many_variable), item_in_words(item_variable, item, "nothing"));
}

void SCDropItemAction::_warn(SCMachineBase *p_machine, int index, int which, const Ref<Resource> &p_dropping) {
	ERR_FAIL_NULL(p_machine);
	switch (which) {
		case NO_INVENTORY:
			complain(p_machine, index,
					"there is no Inventory to take anything out of. Add an Inventory node under %s, or point Bag at "
					"one.",
					name_in_line(bag_path));
			break;
		case NO_ITEM:
			complain(p_machine, index, "%s, so there is nothing to put down.", no_item_words(item_variable));
			break;
		case NO_SCENE:
			ERR_FAIL_COND(p_dropping.is_null());
			complain(p_machine, index,
					"no Pickup Scene is set, so there is nowhere for %s to go. Make a small scene with an Inventory on "
					"it and whatever picture and area a pickup needs.",
					shown_name_of(p_dropping));
			break;
		case NO_INVENTORY_IN_SCENE:
			ERR_FAIL_COND(pickup_scene.is_null());
			complain(p_machine, index,
					"%s has no Inventory on it, so there is nowhere in it for the item to go. Add an Inventory node to "
					"that scene.",
					pickup_scene->get_path().get_file());
			break;
		case NO_PLACE:
			ERR_FAIL_COND(p_dropping.is_null());
			complain(p_machine, index,
					"the node named in At, %s, was not found, so %s is dropped where the scene starts rather than "
					"where it should land.",
					name_in_line(at_path), shown_name_of(p_dropping));
			break;
		default: break;
	}
}
