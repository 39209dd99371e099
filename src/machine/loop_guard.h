// Counts the states that a machine enters, against designs whose states lead straight back to one another.
//
// What counts is the row of states from what came from outside, a tick or an event, to the one that is about to be entered.
// Moves that don't follow from each other lie in different rows; only what a whole frame may enter counts them together.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

class SCLoopGuard {
	int limit = 50;
	int entries_in_row = 0;
	int entries_in_frame = 0;
	uint64_t frame = UINT64_MAX;
	/// By walker: how often it went on in the frame.
	std::vector<std::pair<uint64_t, int>> progress;
	uint64_t progress_frame = UINT64_MAX;

public:
	/// How far along its row a state was entered, and in which frame.
	class Place {
		friend class SCLoopGuard;
		int entries = 0;
		uint64_t frame = 0;
		Place(int p_entries, uint64_t p_frame) : entries(p_entries), frame(p_frame) {}

	public:
		Place() = default;
	};
	/// While it lives, what is entered follows from that place. Then all is where it was before.
	class Row {
		SCLoopGuard &guard;
		const int entries_before;

	public:
		Row(SCLoopGuard &r_guard, const Place &p_from) :
				guard(r_guard), entries_before(std::exchange(r_guard.entries_in_row, p_from.entries)) {}
		Row(const Row &) = delete;
		void operator=(const Row &) = delete;
		~Row() { guard.entries_in_row = entries_before; }
	};

	void set_limit(int p_limit) { limit = p_limit; }
	Place here() const { return {entries_in_row, frame}; }
	/// That place, or here. A state that finishes in the frame in which it was entered leads on from there, even when something
	/// else was going on meanwhile.
	Place further_along(const Place &p_place) const;
	/// Counts a state that is about to be entered. False when it is one too many; r_entered then says how many there were.
	bool may_enter(int &r_entered);
	/// A walker went on, so the row begins anew. That counts so many times a frame; false after them.
	bool begin_anew(uint64_t p_walker, int p_most);
};
