// The numbers that make one found sword better than another, and copies of an item with numbers of their own.
#pragma once

#include <godot_cpp/classes/resource.hpp>

/// On such a copy: the path of the item that it was made from.
godot::StringName item_varied_from();

/// A copy whose numbers are up to this much better or worse, 0.2 for a fifth. The item itself when it can't be copied.
godot::Ref<godot::Resource> varied_item(const godot::Ref<godot::Resource> &p_item, double p_by);

/// {damage, changes: the amount of each}, for a script to keep.
godot::Dictionary numbers_of_item(const godot::Ref<godot::Resource> &p_item);
/// The same item again, with these numbers.
godot::Ref<godot::Resource> item_with_numbers(
		const godot::Ref<godot::Resource> &p_item, const godot::Dictionary &p_numbers);
