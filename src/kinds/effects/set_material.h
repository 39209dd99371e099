// The Set Material kind: another look for a time.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/material.hpp>

// Swaps the material that things are drawn with, and puts back what they had before the first swap.
class SCSetMaterialAction : public SCMachineAction {
	SC_KIND(SCSetMaterialAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { SET, PUT_BACK };
	/// What _warn_material has words for.
	enum Problem : int { NOTHING_DRAWN, NO_MATERIAL, DOES_NOT_FIT };

	NodePath node_path;
	Mode mode = SET;
	Ref<Material> material;
	bool include_children = true;
	double for_seconds = 0;

	String _summary() const override;
	/// part: what the material doesn't fit; look_is_3d: what it would fit.
	void _warn_material(SCMachineBase *m, int index, int which, Node *node, Node *part, bool look_is_3d);

	static bool is_3d(const Ref<Material> &look);
	/// A shader material without a shader fits everything.
	static bool fits(Node *part, const Ref<Material> &look);
	/// Everything with a look of its own: the node itself and, with children, what is below it.
	static TypedArray<Node> drawn_under(Node *node, bool children);

private:
	String material_in_words() const;
};
