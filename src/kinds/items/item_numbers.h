// The numbers that make one found sword better than another, and copies of an item with numbers of their own.
#pragma once

#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// On such a copy: the path of the item that it was made from.
StringName item_varied_from();

/// A copy whose numbers are up to this much better or worse, 0.2 for a fifth. The item itself when it can't be copied.
Ref<Resource> varied_item(const Ref<Resource> &p_item, double p_by);

/// {damage, changes: the amount of each}, for a script to keep.
Dictionary numbers_of_item(const Ref<Resource> &p_item);
/// The same item again, with these numbers.
Ref<Resource> item_with_numbers(const Ref<Resource> &p_item, const Dictionary &p_numbers);
