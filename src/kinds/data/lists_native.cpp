// What the list and table actions do while a machine runs.
//
// A list or table is never changed in place, since others may hold the same one: a copy is changed and written back
// whole. That comes before the answer and the event, which may lead to states that change the variable again.
#include "kinds/action_shapes.h"
#include "kinds/data/lists.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

// ---- Order ----

/// What a value is ordered by, worked out once: numbers by their size, anything else behind them by its text.
struct SortKey {
	bool numeric;
	double number = 0;
	String text;

	explicit SortKey(const Variant &p_value) : numeric(is_number(p_value)) {
		if (!numeric) {
			text = p_value.stringify();
			return;
		}
		number = p_value;
		if (std::isnan(number)) {
			// Compared as it is, it would be neither before nor behind any other.
			number = INFINITY;
		}
	}

	bool ties_with(const SortKey &p_other) const {
		return numeric == p_other.numeric && text == p_other.text &&
				(number == p_other.number || Math::is_zero_approx(number - p_other.number));
	}
};

void sort_list(Array &r_list) {
	struct Item {
		SortKey key;
		Variant value;
	};
	std::vector<Item> items;
	for (int64_t i = 0; i < r_list.size(); i++) {
		items.push_back({SortKey(r_list[i]), r_list[i]});
	}
	std::stable_sort(items.begin(), items.end(), [](const Item &p_a, const Item &p_b) {
		const SortKey &a = p_a.key;
		const SortKey &b = p_b.key;
		if (a.numeric != b.numeric) {
			return a.numeric;
		}
		return a.numeric ? a.number < b.number : a.text.naturalnocasecmp_to(b.text) < 0;
	});
	for (int64_t i = 0; i < r_list.size(); i++) {
		r_list.set(i, items[(size_t)i].value);
	}
}

/// Numbers come first either way, and entries of the same value by their names.
Array names_by_value(const Dictionary &table, bool largest_first) {
	struct Entry {
		SortKey key;
		Variant name;
		String name_text;
	};
	std::vector<Entry> entries;
	const Array names = table.keys();
	for (int64_t i = 0; i < names.size(); i++) {
		entries.push_back({SortKey(table[names[i]]), names[i], names[i].stringify()});
	}
	std::stable_sort(entries.begin(), entries.end(), [largest_first](const Entry &p_a, const Entry &p_b) {
		if (p_a.key.numeric != p_b.key.numeric) {
			return p_a.key.numeric;
		}
		const SortKey &a = largest_first ? p_b.key : p_a.key;
		const SortKey &b = largest_first ? p_a.key : p_b.key;
		return a.numeric ? a.number < b.number : a.text < b.text;
	});
	for (auto first = entries.begin(); first != entries.end();) {
		const auto last =
				std::find_if(first, entries.end(), [&](const Entry &each) { return !first->key.ties_with(each.key); });
		std::sort(first, last, [](const Entry &a, const Entry &b) { return a.name_text < b.name_text; });
		first = last;
	}
	Array sorted;
	for (const Entry &each : entries) {
		sorted.push_back(each.name);
	}
	return sorted;
}

// ---- Lists and tables in a variable ----

/// What an operation leaves to do.
struct Outcome {
	/// Goes into the variable picked for it.
	std::optional<Variant> answer = {};
	/// The item, the place or the entry isn't there, which has its event.
	bool is_missing = false;
	/// The variable is as it should be: the operation couldn't begin, or has written it.
	bool is_settled = false;
};

/// A copy of a list (T is Array) or table (Dictionary), an empty one for nothing, and none for anything else.
template <typename T>
std::optional<T> copy_of(const Variant &held) {
	if (held.get_type() == (Variant::Type)GetTypeInfo<T>::VARIANT_TYPE) {
		return T(held).duplicate();
	}
	return is_null_or_freed(held) ? std::optional<T>(T()) : std::nullopt;
}

template <typename T>
struct ContainerAction : SCNativeAction {
	/// Names of settings, and of the warning for a variable that holds something else.
	struct Names {
		StringName variable;
		StringName missing_event;
		StringName wrong_kind_warning;
	};

	explicit ContainerAction(const Names &p_names) : names(p_names) {}

	void enter(SCMachineBase *machine, Object *action, int index) final {
		const StringName variable = read_setting_cached(action, names.variable);
		const StringName missing_event = read_setting_cached(action, names.missing_event);
		const StringName store_in = SC_SETTING(action, store_in);
		const int64_t operation = SC_SETTING(action, operation);

		const Variant held = machine->get_value(variable, Variant());
		std::optional<T> copy = copy_of<T>(held);
		if (!copy) {
			action->call(names.wrong_kind_warning, machine, index, held);
			copy.emplace();
		}
		if (store_in.is_empty() && needs_answer(operation, !missing_event.is_empty())) {
			action->call(SC_NAME("_warn_answer_lost"), machine, index);
		}

		const Outcome outcome = change(machine, action, index, operation, *copy);
		// Others who wait for the list aren't told of it once more because somebody looks into it.
		const bool is_as_before = needs_answer(operation, false) && held.get_type() == Variant(*copy).get_type();
		if (!outcome.is_settled && !is_as_before) {
			machine->set_value(variable, *copy);
		}
		if (outcome.answer) {
			store(machine, store_in, *outcome.answer);
		}
		if (outcome.is_missing) {
			machine->send_event(missing_event);
		}
		machine->finish(index);
	}

protected:
	/// Whether the operation is pointless with nowhere to put its answer. Some also tell by their event.
	virtual bool needs_answer(int64_t operation, bool has_event) const = 0;
	virtual Outcome change(SCMachineBase *machine, Object *action, int index, int64_t operation, T &r_held) const = 0;

private:
	const Names names;
};

// ---- Array ----

struct Array_ final : ContainerAction<Array> {
	using enum SCArrayAction::Operation;

	Array_() : ContainerAction({"list_variable", "empty_event", "_warn_not_a_list"}) {}

protected:
	bool needs_answer(int64_t operation, bool has_event) const override {
		switch (operation) {
			case SIZE: return true;
			case GET:
			case PICK_RANDOM:
			case HAS:
			case FIND: return !has_event;
			default: return false;
		}
	}

	Outcome change(SCMachineBase *machine, Object *action, int index, int64_t operation, Array &r_list) const override {
		switch (operation) {
			case APPEND: r_list.push_back(picked_item(machine, action)); break;
			case ERASE:
				if (const int64_t place = place_of(picked_item(machine, action), r_list); place >= 0) {
					r_list.remove_at(place);
				}
				break;
			case GET:
			case SET:
			case REMOVE_AT: return work_at_place(machine, action, operation, r_list);
			case SIZE: return {.answer = r_list.size()};
			case PICK_RANDOM:
				return r_list.is_empty() ? Outcome{.is_missing = true} : Outcome{.answer = r_list.pick_random()};
			case CLEAR: r_list.clear(); break;
			case HAS: {
				const bool is_there = place_of(picked_item(machine, action), r_list) >= 0;
				return {.answer = is_there, .is_missing = !is_there};
			}
			case INSERT: {
				const int64_t place = SC_SETTING(action, index);
				const int64_t from_front = place < 0 ? place + 1 + r_list.size() : place;
				r_list.insert(std::clamp<int64_t>(from_front, 0, r_list.size()), picked_item(machine, action));
				break;
			}
			case FIND: {
				const int64_t place = place_of(picked_item(machine, action), r_list);
				return {.answer = place, .is_missing = place < 0};
			}
			case SORT: sort_list(r_list); break;
			case SORT_DESCENDING:
				sort_list(r_list);
				r_list.reverse();
				break;
			case SHUFFLE: r_list.shuffle(); break;
			case APPEND_ARRAY: append_other(machine, action, index, r_list); break;
			case MOVE_ITEM: return move_item(machine, action, index, r_list);
			case RESIZE: resize(machine, action, index, r_list); break;
			case REVERSE: r_list.reverse(); break;
			default: break;
		}
		return {};
	}

private:
	static Variant picked_item(SCMachineBase *machine, Object *action) {
		return value_or_variable(machine, SC_SETTING(action, item), SC_SETTING(action, item_variable));
	}

	static int64_t place_of(const Variant &item, const Array &list) {
		for (int64_t i = 0; i < list.size(); i++) {
			if (values_equal(list[i], item)) {
				return i;
			}
		}
		return -1;
	}

	/// Counted from the front, or -1 when the list has no such place.
	static int64_t picked_place(Object *action, const Array &list) {
		const int64_t place = SC_SETTING(action, index);
		const int64_t from_front = place < 0 ? place + list.size() : place;
		return from_front >= 0 && from_front < list.size() ? from_front : -1;
	}

	static Outcome work_at_place(SCMachineBase *machine, Object *action, int64_t operation, Array &r_list) {
		const int64_t place = picked_place(action, r_list);
		if (place < 0) {
			return {.is_missing = true};
		}
		switch (operation) {
			case GET: return {.answer = r_list[place]};
			case SET: r_list.set(place, picked_item(machine, action)); break;
			default: r_list.remove_at(place);
		}
		return {};
	}

	static void append_other(SCMachineBase *machine, Object *action, int index, Array &r_list) {
		const StringName name = SC_SETTING(action, other_array_variable);
		const Variant other = name.is_empty() ? Variant() : machine->get_value(name, Variant());
		if (other.get_type() == Variant::ARRAY) {
			r_list.append_array(other);
		} else {
			action->call(SC_NAME("_warn_no_other_list"), machine, index, other);
		}
	}

	static Outcome move_item(SCMachineBase *machine, Object *action, int index, Array &r_list) {
		const StringName to = SC_SETTING(action, store_moved_item_in);
		if (to.is_empty()) {
			action->call(SC_NAME("_warn_nowhere_to_move"), machine, index);
			return {.is_settled = true};
		}
		const Variant there = machine->get_value(to, Variant());
		const StringName from = SC_SETTING(action, list_variable);
		if (to != from && there.get_type() != Variant::ARRAY && !is_null_or_freed(there)) {
			action->call(SC_NAME("_warn_move_not_a_list"), machine, index, there);
			return {.is_settled = true};
		}
		const int64_t place = picked_place(action, r_list);
		if (place < 0) {
			return {.is_missing = true};
		}
		const Variant item = r_list.pop_at(place);
		if (to == from) {
			r_list.push_back(item);
			return {};
		}
		machine->set_value(from, r_list);
		// Read again, since the first write may have set off something that changes it.
		Array other = copy_of<Array>(machine->get_value(to, Variant())).value_or(Array());
		other.push_back(item);
		machine->set_value(to, other);
		return {.is_settled = true};
	}

	static void resize(SCMachineBase *machine, Object *action, int index, Array &r_list) {
		const int64_t new_size = SC_SETTING(action, new_size);
		if (new_size < 0) {
			action->call(SC_NAME("_warn_negative_size"), machine, index);
		}
		// The engine refuses a size that no list can have, says so, and leaves the list as it is.
		r_list.resize(std::max<int64_t>(new_size, 0));
	}
};

// ---- Dictionary ----

struct Dictionary_ final : ContainerAction<Dictionary> {
	using enum SCDictionaryAction::Operation;

	Dictionary_() : ContainerAction({"table_variable", "missing_event", "_warn_not_a_table"}) {}

protected:
	bool needs_answer(int64_t operation, bool has_event) const override {
		switch (operation) {
			case SIZE:
			case KEYS:
			case KEYS_BY_VALUE_ASCENDING:
			case KEYS_BY_VALUE_DESCENDING: return true;
			case GET:
			case HAS: return !has_event;
			default: return false;
		}
	}

	Outcome change(
			SCMachineBase *machine, Object *action, int index, int64_t operation, Dictionary &r_table) const override {
		const Variant entry = name_in(r_table, SC_SETTING(action, entry));
		switch (operation) {
			case SET: r_table[entry] = picked_value(machine, action); break;
			case GET: return r_table.has(entry) ? Outcome{.answer = r_table[entry]} : Outcome{.is_missing = true};
			case HAS: return {.answer = r_table.has(entry), .is_missing = !r_table.has(entry)};
			case ERASE: return {.is_missing = !r_table.erase(entry)};
			case SIZE: return {.answer = r_table.size()};
			case KEYS: return {.answer = r_table.keys()};
			case CLEAR: r_table.clear(); break;
			case ADD: return {.answer = add(machine, action, entry, r_table)};
			case KEYS_BY_VALUE_ASCENDING: return {.answer = names_by_value(r_table, false)};
			case KEYS_BY_VALUE_DESCENDING: return {.answer = names_by_value(r_table, true)};
			default: break;
		}
		return {};
	}

private:
	/// Where no such text is in the table, the number that reads like it is meant: a name typed in as 1 is an int.
	static Variant name_in(const Dictionary &table, const String &entry) {
		if (table.has(entry) || !entry.is_valid_float()) {
			return entry;
		}
		const double number = entry.to_float();
		const Variant names[] = {nearest_whole(number), number};
		const auto is_meant = [&](const Variant &name) { return table.has(name) && text_of(name) == entry; };
		const auto found = std::find_if(std::begin(names), std::end(names), is_meant);
		return found == std::end(names) ? Variant(entry) : *found;
	}

	static Variant picked_value(SCMachineBase *machine, Object *action) {
		return value_or_variable(machine, SC_SETTING(action, value), SC_SETTING(action, value_variable));
	}

	static Variant add(SCMachineBase *machine, Object *action, const Variant &entry, Dictionary &r_table) {
		const Variant before = r_table.get(entry, 0);
		const double total = as_number(before) + as_number(picked_value(machine, action));
		const Variant after = before.get_type() == Variant::FLOAT ? Variant(total) : int_if_whole(total);
		if ((bool)SC_SETTING(action, remove_at_nothing) && total < CMP_EPSILON) {
			r_table.erase(entry);
		} else {
			r_table[entry] = after;
		}
		return after;
	}
};

} // namespace

SC_NATIVES(data_lists) {
	register_native_action<Array_>("array");
	register_native_action<Dictionary_>("dictionary");
}
