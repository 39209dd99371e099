// Items with numbers of their own; see the header.
#include "kinds/items/item_numbers.h"

#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>

StringName item_varied_from() { return SC_NAME("tallowmere_varied_from"); }

namespace {

/// With changes of its own. The engine's copy shares those that have a file, and every other item made from it would
/// change as well.
Ref<Resource> own_copy_of(const Ref<Resource> &item) {
	const Ref<Resource> copy = item->duplicate(true);
	if (copy.is_null()) {
		return copy;
	}
	Array changes = copy->get(SC_NAME("changes")).operator Array().duplicate();
	for (int64_t i = 0; i < changes.size(); i++) {
		if (const Resource *change = Object::cast_to<Resource>(live_object(changes[i]))) {
			changes[i] = change->duplicate();
		}
	}
	copy->set(SC_NAME("changes"), changes);
	// A copy of a copy was made from the same item.
	if (!item->get_path().is_empty() || !item->has_meta(item_varied_from())) {
		copy->set_meta(item_varied_from(), item->get_path());
	}
	return copy;
}

double any_factor(double by) { return UtilityFunctions::randf_range(1 - by, 1 + by); }

double varied_amount(double amount, double by) {
	const double varied = amount * any_factor(by);
	// Whole numbers stay whole; 1.5 times the speed doesn't become twice the speed.
	return amount >= 2 ? std::max(1.0, std::round(varied)) : amount <= -2 ? std::round(varied) : varied;
}

} // namespace

Ref<Resource> varied_item(const Ref<Resource> &p_item, double p_by) {
	const Ref<Resource> copy = own_copy_of(p_item);
	if (copy.is_null()) {
		return p_item;
	}
	if (const double damage = as_number(copy->get(SC_NAME("damage"))); damage > 0) {
		copy->set(SC_NAME("damage"), std::max(1.0, std::round(damage * any_factor(p_by))));
	}
	const Array changes = copy->get(SC_NAME("changes"));
	for (const Variant &each : changes) {
		if (Object *change = live_object(each)) {
			change->set(SC_NAME("amount"), varied_amount(as_number(change->get(SC_NAME("amount"))), p_by));
		}
	}
	return copy;
}

Dictionary numbers_of_item(const Ref<Resource> &p_item) {
	ERR_FAIL_COND_V(p_item.is_null(), Dictionary());
	Array amounts;
	const Array changes = p_item->get(SC_NAME("changes"));
	for (const Variant &each : changes) {
		const Object *change = live_object(each);
		amounts.push_back(change ? change->get(SC_NAME("amount")) : Variant(0.0));
	}
	Dictionary numbers;
	numbers["damage"] = p_item->get(SC_NAME("damage"));
	numbers["changes"] = amounts;
	return numbers;
}

Ref<Resource> item_with_numbers(const Ref<Resource> &p_item, const Dictionary &p_numbers) {
	ERR_FAIL_COND_V(p_item.is_null(), Ref<Resource>());
	const Ref<Resource> copy = own_copy_of(p_item);
	ERR_FAIL_COND_V(copy.is_null(), Ref<Resource>());
	copy->set(SC_NAME("damage"), as_number(p_numbers.get("damage", copy->get(SC_NAME("damage")))));
	const Array changes = copy->get(SC_NAME("changes")), amounts = p_numbers.get("changes", Array());
	for (int64_t i = 0; i < std::min(changes.size(), amounts.size()); i++) {
		if (Object *change = live_object(changes[i])) {
			change->set(SC_NAME("amount"), as_number(amounts[i]));
		}
	}
	return copy;
}
