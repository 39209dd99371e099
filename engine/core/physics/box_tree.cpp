// A tree of boxes that stays level while boxes come, go and move.
//
// A new box goes down to where the boxes on its way have to grow least. Boxes are kept with some room, so that what
// moves a little changes nothing.
#include "core/physics/box_tree.hpp"

#include <algorithm>

namespace engine {

/// Half the length of its edges: how much there is to search.
static double extent(const Box &p_box) {
	const Point size = p_box.high - p_box.low;
	return size.x + size.y + size.z;
}

static Box with_room(const Box &p_box) { return p_box.grown(0.05 * extent(p_box)); }

int BoxTree::add(void *p_what, const Box &p_box) {
	const int leaf = make();
	branches[leaf].what = p_what;
	branches[leaf].box = with_room(p_box);
	hang_in(leaf);
	return leaf;
}
void BoxTree::move(int p_number, const Box &p_box) {
	if (branches[p_number].box.encloses(p_box)) {
		return;
	}
	take_out(p_number);
	branches[p_number].box = with_room(p_box);
	hang_in(p_number);
}
void BoxTree::remove(int p_number) {
	take_out(p_number);
	unused.push_back(p_number);
}

int BoxTree::make() {
	if (unused.empty()) {
		branches.emplace_back();
		return (int)branches.size() - 1;
	}
	const int number = unused.back();
	unused.pop_back();
	branches[number] = Branch();
	return number;
}

void BoxTree::hang_in(int p_leaf) {
	if (top == NONE) {
		top = p_leaf;
		branches[p_leaf].above = NONE;
		return;
	}
	const Box box = branches[p_leaf].box;
	const auto growth = [&](int p_branch) {
		const Box &now = branches[p_branch].box;
		return extent(now.with(box)) - extent(now);
	};
	int beside = top;
	while (branches[beside].height > 0) {
		const int *below = branches[beside].below;
		beside = below[growth(below[1]) < growth(below[0])];
	}
	const int joint = make();
	replace(beside, joint);
	branches[joint].below[0] = beside;
	branches[joint].below[1] = p_leaf;
	branches[beside].above = branches[p_leaf].above = joint;
	fit_upwards(joint);
}

void BoxTree::take_out(int p_leaf) {
	const int joint = branches[p_leaf].above;
	if (joint == NONE) {
		top = NONE;
		return;
	}
	const int *below = branches[joint].below;
	const int left = below[below[0] == p_leaf];
	replace(joint, left);
	unused.push_back(joint);
	fit_upwards(branches[left].above);
}

void BoxTree::replace(int p_old, int p_new) {
	const int above = branches[p_old].above;
	branches[p_new].above = above;
	if (above == NONE) {
		top = p_new;
	} else {
		int *below = branches[above].below;
		below[below[1] == p_old] = p_new;
	}
}

void BoxTree::fit(int p_branch) {
	Branch &branch = branches[p_branch];
	const Branch &first = branches[branch.below[0]], &second = branches[branch.below[1]];
	branch.box = first.box.with(second.box);
	branch.height = 1 + std::max(first.height, second.height);
}
void BoxTree::fit_upwards(int p_branch) {
	for (int branch = p_branch; branch != NONE; branch = branches[branch].above) {
		branch = level(branch);
		fit(branch);
	}
}

int BoxTree::level(int p_branch) {
	const auto height = [&](int p_number) { return branches[p_number].height; };
	const auto higher_side = [&](int p_number) {
		const int *below = branches[p_number].below;
		return height(below[1]) > height(below[0]);
	};
	const bool side = higher_side(p_branch);
	const int lifted = branches[p_branch].below[side];
	if (height(lifted) < height(branches[p_branch].below[!side]) + 2) {
		return p_branch;
	}
	// The lifted one keeps its own higher side and hands over the other.
	const bool given_side = !higher_side(lifted);
	const int given = branches[lifted].below[given_side];
	replace(p_branch, lifted);
	branches[lifted].below[given_side] = p_branch;
	branches[p_branch].above = lifted;
	branches[p_branch].below[side] = given;
	branches[given].above = p_branch;
	fit(p_branch);
	return lifted;
}

} // namespace engine
