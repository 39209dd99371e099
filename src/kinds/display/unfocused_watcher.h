// The node that carries out what Run When Unfocused chose, as the player switches to another program and comes back.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

class SCRunWhenUnfocusedWatcher : public Node {
	GDCLASS(SCRunWhenUnfocusedWatcher, Node)

public:
	/// p_what: an SCRunWhenUnfocusedAction::WhenUnfocused. What the last choice did is undone first.
	void choose(int64_t p_what, int64_t p_fps);

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	static constexpr int64_t NOT_REPLACED = -1;

	int64_t what = 0;
	int64_t fps = 10;
	bool unfocused = false;
	/// The game's own limit, while another stands in its place.
	int64_t max_fps_before = NOT_REPLACED;

	void apply_policy();
	/// Only what it did itself: a game that a menu had paused stays paused.
	void undo_policy();
};
