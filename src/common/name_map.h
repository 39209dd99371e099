// A small table from names to values that keeps the order in which they came in.
//
// Interned names are equal exactly when they are the same entry of the engine's table, so a lookup compares addresses
// and never text. Up to a handful of names they are simply walked through; beyond that an index of places is kept.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <unordered_map>
#include <vector>

using namespace godot;

/// The address that makes an interned name what it is.
inline const void *name_identity(const StringName &p_name) { return *(const void *const *)p_name._native_ptr(); }

struct SCNameIdentity {
	size_t operator()(const StringName &p_name) const {
		return (size_t)(((uint64_t)name_identity(p_name) * 0x9E3779B97F4A7C15ull) >> 20);
	}
	bool operator()(const StringName &p_a, const StringName &p_b) const {
		return name_identity(p_a) == name_identity(p_b);
	}
};

/// For what has no order and is rarely added to.
template <typename T>
using SCNameTable = std::unordered_map<StringName, T, SCNameIdentity, SCNameIdentity>;

template <typename T>
class SCNameMap {
public:
	struct Entry {
		StringName name;
		T value;
	};

	size_t size() const { return entries.size(); }
	bool is_empty() const { return entries.empty(); }
	auto begin() const { return entries.begin(); }
	auto end() const { return entries.end(); }

	void clear() {
		// Letting values go can run somebody else's code, which must find the map empty and whole.
		std::vector<Entry> gone;
		gone.swap(entries);
		places.clear();
	}

	T *find(const StringName &p_name) {
		const void *wanted = name_identity(p_name);
		if (places.empty()) {
			for (Entry &entry : entries) {
				if (name_identity(entry.name) == wanted) {
					return &entry.value;
				}
			}
			return nullptr;
		}
		for (size_t at = first_place(p_name); places[at]; at = (at + 1) & (places.size() - 1)) {
			Entry &entry = entries[places[at] - 1];
			if (name_identity(entry.name) == wanted) {
				return &entry.value;
			}
		}
		return nullptr;
	}
	const T *find(const StringName &p_name) const { return const_cast<SCNameMap *>(this)->find(p_name); }

	/// Adds a name that the map doesn't hold yet.
	void add(const StringName &p_name, const T &p_value) {
		entries.push_back({p_name, p_value});
		if (entries.size() <= WALKED_THROUGH) {
			return;
		}
		if (entries.size() * 2 > places.size()) {
			places.assign(places.empty() ? WALKED_THROUGH * 4 : places.size() * 2, 0);
			for (size_t i = 0; i < entries.size(); i++) {
				note_place(i);
			}
			return;
		}
		note_place(entries.size() - 1);
	}

private:
	static constexpr size_t WALKED_THROUGH = 8;

	std::vector<Entry> entries;
	/// Places in entries, counted from 1, by the name's hash; 0 is free. Empty while the entries are few.
	std::vector<uint32_t> places;

	size_t first_place(const StringName &p_name) const { return SCNameIdentity()(p_name) & (places.size() - 1); }
	void note_place(size_t p_entry) {
		size_t at = first_place(entries[p_entry].name);
		while (places[at]) {
			at = (at + 1) & (places.size() - 1);
		}
		places[at] = (uint32_t)p_entry + 1;
	}
};
