// What the kinds that move, turn and scale things say and show alike.
#pragma once

#include "kinds/kind.h"

// ---- Parts of a summary ----

/// " Door"; empty for the node that the machine works on.
String named_node(const NodePath &node_path);
/// " over 2 s"; empty for a change that takes no time.
String over_words(double duration);
/// "Tip 45, Roll -10": the parts of a turn in 3D that turn anything, or these words when none does.
String angle_words(double tip, double turn, double roll, const char *none);

// ---- Which angles the inspector shows ----

/// A 2D machine has one angle and a 3D one three. All are shown while the editor doesn't know which it is.
inline bool shows_flat_angle(const SCMachineAction &k) {
	return !SCMachineAction::shown_on_2d_known() || SCMachineAction::shown_on_2d(&k);
}
inline bool shows_deep_angles(const SCMachineAction &k) {
	return !SCMachineAction::shown_on_2d_known() || !SCMachineAction::shown_on_2d(&k);
}
/// For a summary, which names the one angle only when that is sure to be the right one.
inline bool is_surely_2d(const SCMachineAction &k) {
	return SCMachineAction::shown_on_2d_known() && SCMachineAction::shown_on_2d(&k);
}

// ---- Warnings ----

/// The problem with what stands under Node, and the fix.
void warn_pick_node(const SCMachineAction *action, SCMachineBase *m, int index, const String &problem);
/// Why there is nothing to "move". node: what stands at the path, or null.
String no_node_words(const NodePath &node_path, const Node *node, const char *verb);
