// Finds the boxes near a place without looking at all of them: a tree in which each branch has a box around all below.
#pragma once

#include "core/physics/convex.hpp"

namespace engine {

class BoxTree {
public:
	static constexpr int NONE = -1;

	/// Answers the number by which the box is moved and removed.
	int add(void *p_what, const Box &p_box);
	void move(int p_number, const Box &p_box);
	void remove(int p_number);

	/// Calls with what each box stands for that a box may meet on its way. Boxes are kept a little too big.
	template <typename F>
	void each_on_way(const Box &p_box, const Point &p_motion, F p_call) const {
		// Both sides of a branch are nearly as high, so this is enough for any number of boxes.
		int waiting[96];
		int count = 0;
		if (top != NONE) {
			waiting[count++] = top;
		}
		while (count) {
			const Branch &branch = branches[waiting[--count]];
			if (!p_box.meets_on_way(p_motion, branch.box)) {
				continue;
			}
			if (branch.height == 0) {
				p_call(branch.what);
				continue;
			}
			waiting[count++] = branch.below[0];
			waiting[count++] = branch.below[1];
		}
	}

private:
	struct Branch {
		Box box;
		void *what = nullptr;
		int above = NONE;
		int below[2] = {NONE, NONE};
		/// 0 for a box that was added.
		int height = 0;
	};
	std::vector<Branch> branches;
	std::vector<int> unused;
	int top = NONE;

	int make();
	void hang_in(int p_leaf);
	void take_out(int p_leaf);
	/// Puts another in a branch's place.
	void replace(int p_old, int p_new);
	void fit(int p_branch);
	void fit_upwards(int p_branch);
	/// Lifts the higher side where one is much higher than the other. Answers who stands there now.
	int level(int p_branch);
};

} // namespace engine
