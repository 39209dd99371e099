// What Show Item does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/items/items.h"
#include "kinds/items/show_item.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

namespace {

/// Does the work with the node as the one of these classes that it is. False when it is none.
template <typename T, typename... Others, typename F>
bool with_any_of(Node *node, F &&work) {
	if (T *found = Object::cast_to<T>(node)) {
		work(found);
		return true;
	}
	if constexpr (sizeof...(Others) > 0) {
		return with_any_of<Others...>(node, work);
	}
	return false;
}

bool show_picture(Node *node, const Ref<Texture2D> &picture) {
	return with_any_of<Sprite2D, Sprite3D, TextureRect>(node, [&](auto *box) { box->set_texture(picture); });
}
bool show_words(Node *node, const String &words) {
	return with_any_of<Label, RichTextLabel, Label3D, Button>(node, [&](auto *label) { label->set_text(words); });
}

struct ShowItem final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Ref<Resource> item = item_of(machine, action);
		const NodePath picture_path = SC_SETTING(action, picture_path), name_path = SC_SETTING(action, name_path),
					   line_path = SC_SETTING(action, line_path);
		const StringName price = SC_SETTING(action, store_price_in), charge = SC_SETTING(action, store_charge_in),
						 active = SC_SETTING(action, store_active_in);
		const auto of_item = [&](const StringName &property, const Variant &without) {
			return item.is_valid() ? item->get(property) : without;
		};
		/// An empty path shows nothing.
		const auto show = [&](const NodePath &path, SCShowItemAction::Problem problem, auto &&work) {
			Node *node = path.is_empty() ? nullptr : machine_node_at(machine, path);
			if (!path.is_empty() && !work(node) && is_new_problem(machine, index, problem)) {
				action->call(SC_NAME("_warn"), machine, index, (int)problem, node);
			}
		};
		show(picture_path, SCShowItemAction::NO_PICTURE, [&](Node *node) {
			return show_picture(node, Object::cast_to<Texture2D>(live_object(of_item(SC_NAME("icon"), Variant()))));
		});
		show(name_path, SCShowItemAction::NO_NAME,
				[&](Node *node) { return show_words(node, item.is_valid() ? shown_name_of(item) : String()); });
		show(line_path, SCShowItemAction::NO_LINE,
				[&](Node *node) { return show_words(node, of_item(SC_NAME("line"), "")); });
		if (!price.is_empty()) {
			machine->set_value(price, of_item(SC_NAME("price"), 0));
		}
		if (!charge.is_empty()) {
			machine->set_value(charge, of_item(SC_NAME("charge"), 0));
		}
		if (!active.is_empty()) {
			machine->set_value(active, of_item(SC_NAME("active"), false).booleanize());
		}
	}
};

} // namespace

SC_NATIVES(show_item) { register_native_action<ShowItem>("show_item"); }
