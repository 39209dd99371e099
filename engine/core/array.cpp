// Lists of values.
#include "core/containers.hpp"
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

using namespace godot;
using engine::ArrayData;

namespace {

// Implements Array as a handle to a counted ArrayData: copies share one list, and the last handle
// to go deletes it. Writers first refuse a read-only list, and values that come in singly pass the
// list's type check as a copy before they are stored. Methods that call a Callable work on a copy
// of the items or read the size anew at each step, since the call may change this very list.
// Sorting, searching by halves, min and max share one order.
void drop(ArrayData *p_list) {
	if (p_list->handles.fetch_sub(1) == 1) {
		delete p_list;
	}
}

/// The order of `sort()`: by value where the engine can compare, else by type.
bool comes_before(const Variant &p_a, const Variant &p_b) {
	Variant result;
	bool valid = false;
	Variant::evaluate(Variant::OP_LESS, p_a, p_b, result, valid);
	// An int and a String can't be compared, so the type numbers decide, and mixed lists still get
	// an order.
	return valid ? result.booleanize() : p_a.get_type() < p_b.get_type();
}

bool equal(const Variant &p_a, const Variant &p_b) {
	Variant result;
	bool valid = false;
	Variant::evaluate(Variant::OP_EQUAL, p_a, p_b, result, valid);
	// Values that can't be compared count as different, without an error.
	return valid && result.booleanize();
}

} // namespace

// The argument is what the method returns on refusal; void methods leave it empty.
#define REFUSE_READ_ONLY(...) ERR_FAIL_COND_V_MSG(list->read_only, __VA_ARGS__, "Array is in read-only state.")

Array::Array() : list(new ArrayData) {}
Array::Array(const Array &p_from) : list(p_from.list) { list->handles++; }
// The other one gets a fresh list, because the methods use `list` without asking whether it is
// null.
Array::Array(Array &&p_other) noexcept : list(p_other.list) { p_other.list = new ArrayData; }
Array::Array(const Array &p_base, int64_t p_type, const StringName &p_class_name, const Variant &p_script) : Array() {
	// The type comes first: it can only be set while the list is empty, and `assign` checks the
	// items against it.
	set_typed((uint32_t)p_type, p_class_name, p_script);
	assign(p_base);
}
Array::Array(std::initializer_list<Variant> p_init) : Array() { list->items = p_init; }

// Makes both ways between Array and one packed type. Going to packed, each item is cast to the
// element type, which is read off the iterator.
#define FROM_PACKED(m_type)                                                                                            \
	Array::Array(const m_type &p_from) : Array() { list->items.assign(p_from.ptr(), p_from.ptr() + p_from.size()); }   \
	m_type::m_type(const Array &p_from) {                                                                              \
		resize(p_from.size());                                                                                         \
		for (int64_t i = 0; i < p_from.size(); i++) {                                                                  \
			using Item = std::remove_cvref_t<decltype(*begin())>;                                                      \
			shared->items[i] = VariantCaster<Item>::cast(p_from[i]);                                                   \
		}                                                                                                              \
	}
FROM_PACKED(PackedByteArray)
FROM_PACKED(PackedInt32Array)
FROM_PACKED(PackedInt64Array)
FROM_PACKED(PackedFloat32Array)
FROM_PACKED(PackedFloat64Array)
FROM_PACKED(PackedStringArray)
FROM_PACKED(PackedVector2Array)
FROM_PACKED(PackedVector3Array)
FROM_PACKED(PackedColorArray)
FROM_PACKED(PackedVector4Array)

Array::~Array() { drop(list); }

Array &Array::operator=(const Array &p_other) {
	_ref(p_other);
	return *this;
}
Array &Array::operator=(Array &&p_other) noexcept {
	// The old list goes to the other handle, which drops it when it dies. Nothing is counted, as
	// the number of handles stays the same.
	std::swap(list, p_other.list);
	return *this;
}
void Array::_ref(const Array &p_from) const {
	// Counted up before the drop, so that assigning a list to itself goes from 1 to 2 and back to
	// 1 instead of deleting it.
	p_from.list->handles++;
	drop(list);
	const_cast<Array *>(this)->list = p_from.list;
}

int64_t Array::size() const { return (int64_t)list->items.size(); }
bool Array::is_empty() const { return list->items.empty(); }
void Array::clear() {
	REFUSE_READ_ONLY();
	// The items die with this local, after the list is already empty, so a destructor that reaches
	// the list finds it in order.
	std::vector<Variant> dropped;
	list->items.swap(dropped);
}
int64_t Array::hash() const { return Variant(*this).hash(); }

void Array::assign(const Array &p_array) {
	REFUSE_READ_ONLY();
	// Checked as a copy, so one refused item leaves the old content whole.
	std::vector<Variant> items = p_array.list->items;
	// The check is left out only when both lists are untyped.
	if (!(list->type == p_array.list->type) || !p_array.list->type.any()) {
		for (Variant &item : items) {
			ERR_FAIL_COND_MSG(!list->type.accept(item, "assign", "TypedArray"), "Unable to assign the array.");
		}
	}
	list->items.swap(items);
}

Variant Array::get(int64_t p_index) const { return (*this)[p_index]; }
void Array::set(int64_t p_index, const Variant &p_value) {
	REFUSE_READ_ONLY();
	// Negative places are refused here; `insert`, `remove_at` and `pop_at` count them from the
	// end.
	ERR_FAIL_INDEX(p_index, size());
	Variant value = p_value;
	if (list->type.accept(value, "set", "TypedArray")) {
		// The old item leaves through `value` and dies after the new one is in place.
		std::swap(list->items[p_index], value);
	}
}
void Array::push_back(const Variant &p_value) {
	REFUSE_READ_ONLY();
	Variant value = p_value;
	if (list->type.accept(value, "push_back", "TypedArray")) {
		list->items.push_back(std::move(value));
	}
}
void Array::append(const Variant &p_value) { push_back(p_value); }
void Array::push_front(const Variant &p_value) { insert(0, p_value); }
void Array::append_array(const Array &p_array) {
	// The copy lets a list be appended to itself: [1, 2] becomes [1, 2, 1, 2] and the walk still
	// ends.
	const std::vector<Variant> items = p_array.list->items;
	for (const Variant &item : items) {
		push_back(item);
	}
}
int64_t Array::resize(int64_t p_size) {
	REFUSE_READ_ONLY(ERR_LOCKED);
	ERR_FAIL_COND_V(p_size < 0 || p_size > INT32_MAX, ERR_INVALID_PARAMETER);
	// New places get the empty value of the list's type, so a typed list keeps its type when it
	// grows.
	list->items.resize(p_size, list->type.empty_value());
	return OK;
}
int64_t Array::insert(int64_t p_position, const Variant &p_value) {
	REFUSE_READ_ONLY(ERR_LOCKED);
	// With 3 items, -1 becomes 2, which puts the value before the last item. To append, give the
	// size itself, which is why the check below allows one more.
	const int64_t place = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX_V(place, size() + 1, ERR_INVALID_PARAMETER);
	Variant value = p_value;
	if (!list->type.accept(value, "insert", "TypedArray")) {
		return ERR_INVALID_PARAMETER;
	}
	list->items.insert(list->items.begin() + place, std::move(value));
	return OK;
}
void Array::remove_at(int64_t p_position) {
	REFUSE_READ_ONLY();
	const int64_t place = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX(place, size());
	// Moved out first, so that its destructor runs only after the gap is closed.
	const Variant dropped = std::move(list->items[place]);
	list->items.erase(list->items.begin() + place);
}
void Array::fill(const Variant &p_value) {
	REFUSE_READ_ONLY();
	Variant value = p_value;
	if (list->type.accept(value, "fill", "TypedArray")) {
		// Each place gets a copy of one Variant, so an Array given here is the same shared list in
		// all of them.
		std::fill(list->items.begin(), list->items.end(), value);
	}
}
void Array::erase(const Variant &p_value) {
	REFUSE_READ_ONLY();
	const int64_t place = find(p_value);
	if (place >= 0) {
		remove_at(place);
	}
}

Variant Array::front() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	return list->items.front();
}
Variant Array::back() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	return list->items.back();
}
Variant Array::pick_random() const {
	ERR_FAIL_COND_V_MSG(is_empty(), Variant(), "Can't take value from empty array.");
	// The check for an empty list above also keeps this from a remainder by 0.
	return list->items[UtilityFunctions::randi() % size()];
}

int64_t Array::find(const Variant &p_what, int64_t p_from) const {
	// A negative start counts from the end and stops at the beginning: with 3 items, -1 starts at
	// 2 and -5 at 0. A start past the end finds nothing.
	for (int64_t i = p_from < 0 ? std::max<int64_t>(0, p_from + size()) : p_from; i < size(); i++) {
		if (equal(list->items[i], p_what)) {
			return i;
		}
	}
	return -1;
}
int64_t Array::find_custom(const Callable &p_method, int64_t p_from) const {
	for (int64_t i = p_from < 0 ? std::max<int64_t>(0, p_from + size()) : p_from; i < size(); i++) {
		// The item is passed as a copy, because the call may remove it from the list while it is
		// still in use.
		if (p_method.call(Variant(list->items[i])).booleanize()) {
			return i;
		}
	}
	return -1;
}
int64_t Array::rfind(const Variant &p_what, int64_t p_from) const {
	// Starts too far on are pulled back to the last item. With 3 items, -5 becomes -2, so the loop
	// doesn't run and the answer is -1.
	for (int64_t i = std::min(p_from < 0 ? p_from + size() : p_from, size() - 1); i >= 0; i--) {
		if (equal(list->items[i], p_what)) {
			return i;
		}
	}
	return -1;
}
int64_t Array::rfind_custom(const Callable &p_method, int64_t p_from) const {
	// The size is asked at each step too, as the call may have shortened the list below `i`.
	for (int64_t i = std::min(p_from < 0 ? p_from + size() : p_from, size() - 1); i >= 0 && i < size(); i--) {
		if (p_method.call(Variant(list->items[i])).booleanize()) {
			return i;
		}
	}
	return -1;
}
int64_t Array::count(const Variant &p_value) const {
	return std::count_if(
			list->items.begin(), list->items.end(), [&](const Variant &p_item) { return equal(p_item, p_value); });
}
bool Array::has(const Variant &p_value) const { return find(p_value) >= 0; }

// An empty list gives null quietly, even when it is read-only.
Variant Array::pop_back() { return is_empty() ? Variant() : pop_at(size() - 1); }
Variant Array::pop_front() { return is_empty() ? Variant() : pop_at(0); }
Variant Array::pop_at(int64_t p_position) {
	REFUSE_READ_ONLY(Variant());
	if (is_empty()) {
		return Variant();
	}
	const int64_t place = p_position < 0 ? p_position + size() : p_position;
	ERR_FAIL_INDEX_V(place, size(), Variant());
	Variant taken = std::move(list->items[place]);
	list->items.erase(list->items.begin() + place);
	return taken;
}

// Sorting copies the items first: a comparison may run a script that changes this very list. The library's own sorts walk
// out of the list when a comparison contradicts itself, as one that throws dice does; this one merges and can't.

template <typename F>
static void merge_sort(std::vector<Variant> &r_items, F &&p_comes_before) {
	std::vector<Variant> merged(r_items.size());
	// Sorted runs double with each pass. [3, 1, 2] becomes [1, 3], [2] after the first and [1, 2,
	// 3] after the second.
	for (size_t run = 1; run < r_items.size(); run *= 2) {
		for (size_t start = 0; start < r_items.size(); start += 2 * run) {
			const size_t middle = std::min(start + run, r_items.size());
			const size_t end = std::min(middle + run, r_items.size());
			size_t left = start;
			size_t right = middle;
			for (size_t to = start; to < end; to++) {
				// The right item goes first only when it comes strictly before the left, so equal
				// items keep their order. The bounds are tested before the comparison, so no
				// answer of it can lead outside the run.
				const bool takes_right =
						left == middle || (right < end && p_comes_before(r_items[right], r_items[left]));
				merged[to] = std::move(r_items[takes_right ? right++ : left++]);
			}
		}
		r_items.swap(merged);
	}
}

void Array::sort() {
	REFUSE_READ_ONLY();
	std::vector<Variant> items = list->items;
	merge_sort(items, comes_before);
	// The sorted copy replaces whatever the list holds by now.
	list->items.swap(items);
}
void Array::sort_custom(const Callable &p_func) {
	REFUSE_READ_ONLY();
	std::vector<Variant> items = list->items;
	merge_sort(items, [&](const Variant &p_a, const Variant &p_b) { return p_func.call(p_a, p_b).booleanize(); });
	list->items.swap(items);
}
void Array::shuffle() {
	REFUSE_READ_ONLY();
	// Each place from the last down swaps with a random one from 0 up to itself; including itself
	// lets an item stay.
	for (int64_t i = size() - 1; i > 0; i--) {
		std::swap(list->items[i], list->items[UtilityFunctions::randi() % (i + 1)]);
	}
}
void Array::reverse() {
	REFUSE_READ_ONLY();
	std::reverse(list->items.begin(), list->items.end());
}
// The list must already be in the order of `sort()`. For 2 in [1, 2, 2, 3] the answer is 1 before
// and 3 after; a missing value gives the place where it would fit.
int64_t Array::bsearch(const Variant &p_value, bool p_before) const {
	const auto begin = list->items.begin(), end = list->items.end();
	return (p_before ? std::lower_bound(begin, end, p_value, comes_before)
					 : std::upper_bound(begin, end, p_value, comes_before)) -
			begin;
}
int64_t Array::bsearch_custom(const Variant &p_value, const Callable &p_func, bool p_before) const {
	const std::vector<Variant> items = list->items;
	// The callable gets (item, value) when looking before and (value, item) when looking after, so
	// it has to be a true "comes before" for both.
	const auto before = [&](const Variant &p_a, const Variant &p_b) { return p_func.call(p_a, p_b).booleanize(); };
	const auto place = p_before ? std::lower_bound(items.begin(), items.end(), p_value, before)
								: std::upper_bound(items.begin(), items.end(), p_value, before);
	return place - items.begin();
}

Array Array::duplicate(bool p_deep) const { return engine::duplicate(*this, p_deep, 0); }
Array Array::duplicate_deep(int64_t p_deep_subresources_mode) const { return engine::duplicate(*this, true, 0); }

Array Array::slice(int64_t p_begin, int64_t p_end, int64_t p_step, bool p_deep) const {
	Array part;
	// Set before the checks, so an empty answer has the type as well.
	part.list->type = list->type;
	ERR_FAIL_COND_V_MSG(p_step == 0, part, "Slice step cannot be zero.");
	const int64_t count = size();
	if (count == 0 || (p_begin < -count && p_step < 0) || (p_begin >= count && p_step > 0)) {
		return part;
	}
	const auto within = [count](int64_t p_place, int64_t p_lowest) {
		// With 5 items, -2 becomes 3. Going backwards the lowest end is -1, one before the first
		// item.
		return std::clamp(p_place < 0 ? p_place + count : p_place, p_lowest, count);
	};
	// Backwards there is nothing to read at `count`, so a start beyond the end becomes the last
	// item.
	const int64_t first = std::min(within(p_begin, 0), p_step < 0 ? count - 1 : count);
	// An end of -1 means the last item, so going backwards only an end below -count takes in item
	// 0: of [a, b, c], from 2 to -4 by -1 gives c, b, a.
	const int64_t last = p_step < 0 && p_end < -count ? -1 : within(p_end, p_step < 0 ? -1 : 0);
	for (int64_t i = first; p_step > 0 ? i < last : i > last; i += p_step) {
		part.list->items.push_back(p_deep ? list->items[i].duplicate(true) : list->items[i]);
	}
	return part;
}

Array Array::filter(const Callable &p_method) const {
	Array kept;
	// The items come from a list of this type, so they can go in unchecked.
	kept.list->type = list->type;
	const std::vector<Variant> items = list->items;
	for (const Variant &item : items) {
		if (p_method.call(item).booleanize()) {
			kept.list->items.push_back(item);
		}
	}
	return kept;
}
Array Array::map(const Callable &p_method) const {
	// Left untyped, as the callable may answer with values of another type.
	Array mapped;
	const std::vector<Variant> items = list->items;
	for (const Variant &item : items) {
		mapped.push_back(p_method.call(item));
	}
	return mapped;
}
Variant Array::reduce(const Callable &p_method, const Variant &p_accum) const {
	const std::vector<Variant> items = list->items;
	Variant result = p_accum;
	for (size_t i = 0; i < items.size(); i++) {
		// Without a start value the first item serves as one and isn't passed to the callable:
		// summing [1, 2, 3] calls (1, 2), then (3, 3). An empty list answers the start value as
		// given.
		const bool starts = i == 0 && p_accum.get_type() == Variant::NIL;
		result = starts ? items[i] : p_method.call(result, items[i]);
	}
	return result;
}
bool Array::any(const Callable &p_method) const { return find_custom(p_method) >= 0; }
bool Array::all(const Callable &p_method) const {
	const std::vector<Variant> items = list->items;
	for (const Variant &item : items) {
		if (!p_method.call(item).booleanize()) {
			return false;
		}
	}
	// Also the answer for an empty list.
	return true;
}
// The empty check comes first, since the iterator found in an empty list points at nothing.
Variant Array::max() const { return is_empty() ? Variant() : *std::max_element(begin(), end(), comes_before); }
Variant Array::min() const { return is_empty() ? Variant() : *std::min_element(begin(), end(), comes_before); }

bool Array::is_typed() const { return !list->type.any(); }
bool Array::is_same_typed(const Array &p_array) const { return list->type == p_array.list->type; }
int64_t Array::get_typed_builtin() const { return list->type.type; }
StringName Array::get_typed_class_name() const { return list->type.class_name; }
Variant Array::get_typed_script() const { return list->type.script; }
void Array::set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script) {
	REFUSE_READ_ONLY();
	// With no items inside, there is none that could break the new type.
	ERR_FAIL_COND_MSG(!is_empty(), "Type can only be set when array is empty.");
	list->type = {(Variant::Type)p_type, p_class_name, p_script};
}
// Stands in the shared list, so it holds for all handles to it.
void Array::make_read_only() { list->read_only = true; }
bool Array::is_read_only() const { return list->read_only; }

bool Array::operator==(const Array &p_other) const {
	// Handles to the same list are equal without a walk through the items.
	return list == p_other.list || engine::deep_equal(*this, p_other, 0);
}
bool Array::operator<(const Array &p_other) const {
	const std::vector<Variant> &mine = list->items, &others = p_other.list->items;
	// The first pair that differs decides, and a list that is the beginning of a longer one comes
	// first: [1, 2] is before [1, 2, 0].
	return std::lexicographical_compare(mine.begin(), mine.end(), others.begin(), others.end(), comes_before);
}
Array Array::operator+(const Array &p_other) const {
	Array sum;
	// Lists of different types add up to an untyped one, which can hold the items of both.
	if (is_same_typed(p_other)) {
		sum.list->type = list->type;
	}
	sum.list->items = list->items;
	sum.list->items.insert(sum.list->items.end(), p_other.list->items.begin(), p_other.list->items.end());
	return sum;
}

const Variant &Array::operator[](int64_t p_index) const {
	// Outlives the call, so the reference answered for a bad index stays valid.
	static const Variant nothing;
	ERR_FAIL_INDEX_V(p_index, size(), nothing);
	return list->items[p_index];
}
Variant &Array::operator[](int64_t p_index) {
	// What is written to a read-only list, or beside it, is lost.
	if (p_index < 0 || p_index >= size()) {
		_err_print_index_error(FUNCTION_STR, __FILE__, __LINE__, p_index, size(), "p_index", "size()");
		// Emptied each time, so that an earlier lost write isn't read back.
		list->scratch = Variant();
		return list->scratch;
	}
	if (list->read_only) {
		// A copy, so reading still gives the true value while writing doesn't reach the list.
		list->scratch = list->items[p_index];
		return list->scratch;
	}
	return list->items[p_index];
}

/// The engine's library walks off a read-only list here. This one has no places to give.
Array::Iterator Array::begin() {
	REFUSE_READ_ONLY(Iterator(nullptr));
	return Iterator(list->items.data());
}
// Null for a read-only list, to match `begin()`: a loop over it then runs zero times.
Array::Iterator Array::end() { return Iterator(list->read_only ? nullptr : list->items.data() + list->items.size()); }
// The const iterators can't write, so they walk read-only lists as well.
Array::ConstIterator Array::begin() const { return ConstIterator(list->items.data()); }
Array::ConstIterator Array::end() const { return ConstIterator(list->items.data() + list->items.size()); }
