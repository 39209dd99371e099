// The Inventory Has condition; see the header.
#include "kinds/conditions/inventory.h"

#include "kinds/items/items.h"

void SCInventoryHasCondition::_bind_methods() {
	using K = SCInventoryHasCondition;
	about<K>("What an inventory is carrying. Has it at least so many of something? Is it full? Is it empty? The "
			 "question a door asks about a key, a shop asks about coins, and a \"your pack is full\" message asks "
			 "before a pickup.");
	setting<&K::bag_path>("The inventory to ask about. Leave empty for the Inventory on this machine's own node.");
	setting<&K::test>(
			choices<Test>({{"HAS", "Has"}, {"IS_FULL", "Is Full"}, {"IS_EMPTY", "Is Empty"}}), "What to ask.");
	setting<&K::item>(resource("SCItem"), "The item to look for.").shown_for<&K::test>({HAS});
	setting<&K::item_variable>("A Resource variable holding the item instead, such as the one Pick Item chose.")
			.shown_for<&K::test>({HAS});
	setting<&K::at_least>(range("1,100,1,or_greater,hide_slider"),
			"How many of it there must be for the answer to be yes. Less than 1 asks for 1.")
			.shown_for<&K::test>({HAS});
	ClassDB::bind_method(D_METHOD("_warn_bag_has", "m", "which"), &K::_warn_bag_has);
}

String SCInventoryHasCondition::_summary() const {
	const String what = SCMachineAction::name_in_line(bag_path, "The inventory");
	switch (test) {
		case IS_FULL: return vformat("%s is full", what);
		case IS_EMPTY: return vformat("%s is empty", what);
		default:
			return vformat("%s has %d %s", what, std::max<int64_t>(at_least, 1),
					item_in_words(item_variable, item, "nothing"));
	}
}

void SCInventoryHasCondition::_warn_bag_has(SCMachineBase *m, int which) {
	const String problem =
			which == NO_INVENTORY ? String("there is no Inventory to ask about") : no_item_words(item_variable);
	const String advice = which == NO_INVENTORY
			? vformat(" Add an Inventory node under %s, or point Bag at one.",
					  with_what_is_held(SCMachineAction::name_in_line(bag_path), this, m))
			: String();
	say_warning(vformat("Inventory Has on %s: %s, so the answer is no.%s", name_of(m), problem, advice));
}
