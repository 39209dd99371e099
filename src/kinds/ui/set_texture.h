// The Set Texture kind: changes the picture that a node shows.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/texture2d.hpp>

class SCSetTextureAction : public SCMachineAction {
	SC_KIND(SCSetTextureAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_picture has words for.
	enum Problem : int { SHOWS_NO_PICTURE, NO_NODE };

	NodePath node_path;
	Ref<Texture2D> picture;

	String _summary() const override;
	void _warn_picture(SCMachineBase *m, int index, int which, Node *node);
};
