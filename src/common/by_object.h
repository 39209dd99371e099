// What a source keeps about things of the game, by their ids. They may be freed without a word, so it forgets those who are
// gone whenever it has grown much.
#pragma once

#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <unordered_map>

using namespace godot;

template <typename T>
class SCByObject {
	static constexpr size_t FEW = 64;

	std::unordered_map<uint64_t, T> kept;
	size_t many = FEW;

public:
	/// Null when nothing is kept about it.
	T *find(uint64_t p_id) {
		const auto found = kept.find(p_id);
		return found == kept.end() ? nullptr : &found->second;
	}
	/// Keeps something about it from now on.
	T &of(uint64_t p_id) {
		if (kept.size() >= many) {
			std::erase_if(kept, [](const auto &p_each) { return !ObjectDB::get_instance(p_each.first); });
			many = std::max(FEW, kept.size() * 2);
		}
		return kept[p_id];
	}
	/// Pairs of an id and what is kept, some of things that are gone.
	auto begin() const { return kept.begin(); }
	auto end() const { return kept.end(); }
	bool is_empty() const { return kept.empty(); }
	void forget(uint64_t p_id) { kept.erase(p_id); }
	void clear() { kept.clear(); }
};
