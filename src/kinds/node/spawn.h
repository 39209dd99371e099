// The Instantiate kind: adds a scene to the running game.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/packed_scene.hpp>

// Adds a scene to the running game, once or again and again, with a warning before it if one is picked.
class SCInstantiateAction : public SCMachineAction {
	SC_KIND(SCInstantiateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum At : int { SELF, A_NODE, A_PLACE, WHERE_THE_SCENE_SAYS, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE };
	/// What _warn_spawn has words for.
	enum Problem : int { SCENE_NOT_LOADED, NO_SCENE, NO_PARENT, NO_PLACE, NO_AREA };
	/// The follow-up that spawns one more.
	static constexpr int ONE_MORE = 3;

	Ref<PackedScene> scene;
	String scene_path;
	NodePath parent_path;
	At at = SELF;
	NodePath at_node_path;
	NodePath away_from_path;
	double at_least = 0;
	Variant place = Vector3();
	Variant offset = Vector3();
	Vector3 stand_on;
	StringName store_in;
	double every_seconds = 0;
	Ref<PackedScene> warning_scene;
	double warning_seconds = 0.8;

	/// For scripts: adds the child under the parent at the end of the frame.
	static void add_later(Node *parent, Node *child);

	String _summary() const override;
	bool _needs_every_tick() const override;
	void _warn_spawn(SCMachineBase *m, int index, int which);
	/// For scripts: spawns one more.
	void _spawn(SCMachineBase *m, int index);
};
