// Show Item; see the header.
#include "kinds/items/show_item.h"

#include "kinds/items/items.h"

void SCShowItemAction::_bind_methods() {
	using K = SCShowItemAction;
	about<K>("Show an item, with its picture on a sprite or a picture box and its name and its line in labels, for a "
			 "pedestal, a shop shelf, a popup or a collection page. It can also store the item's price and charge in "
			 "variables, for a shop to check the player's coins and an active item's bar to fill. With no item, the "
			 "picture and the labels are cleared.");
	setting<&K::item>(resource("SCItem"), "The item.");
	setting<&K::item_variable>("A Resource variable holding the item instead, such as the one Pick Item chose.");
	setting<&K::picture_path>("The Sprite2D, Sprite3D or TextureRect that shows its picture. Empty shows no picture.");
	setting<&K::name_path>("The label that shows its name. Empty shows no name.");
	setting<&K::line_path>("The label that shows what it does. Empty shows no line.");
	setting<&K::store_price_in>("Store its price in this variable.");
	setting<&K::store_charge_in>("Store how many rooms it takes to charge, for an active item, in this variable.");
	setting<&K::store_active_in>("Store whether it is an active item, one used with a button, in this bool variable.");
	ClassDB::bind_method(D_METHOD("_warn", "m", "index", "which", "found"), &K::_warn);
}

String SCShowItemAction::_summary() const {
	PackedStringArray parts;
	for (const auto &[path, part] : {std::pair(&picture_path, "picture"), {&name_path, "name"}, {&line_path, "line"}}) {
		if (!path->is_empty()) {
			parts.push_back(part);
		}
	}
	String what = "Show " + item_in_words(item_variable, item, not_picked());
	return parts.is_empty() ? what : what + "'s " + String(", ").join(parts);
}

void SCShowItemAction::_warn(SCMachineBase *p_machine, int index, int which, Node *found) {
	ERR_FAIL_NULL(p_machine);
	const auto fault = [&](const char *setting, const NodePath &path) {
		return found ? vformat("%s is a %s", found->get_name(), found->get_class())
					 : vformat("the node named in %s, %s, was not found", setting, name_in_line(path));
	};
	if (which == NO_PICTURE) {
		warn_once_for(p_machine, vformat("show item picture %d", index),
				vformat("Show Item on %s: %s, so no picture is shown. Texture wants a Sprite2D, a Sprite3D or a "
						"TextureRect.",
						name_of(p_machine), fault("Texture", picture_path)));
		return;
	}
	const char *label = which == NO_NAME ? "Name" : "Line";
	warn_once_for(p_machine, vformat("show item %s %d", label, index),
			vformat("Show Item on %s: %s, so the item's %s is not shown. %s wants a Label, a RichTextLabel, a Label3D "
					"or a Button.",
					name_of(p_machine), fault(label, which == NO_NAME ? name_path : line_path),
					String(label).to_lower(), label));
}
