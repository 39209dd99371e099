// The kinds that switch nodes off and on; see the header.
#include "kinds/node/switching.h"

// ---- Enable Node ----

void SCEnableNodeAction::_bind_methods() {
	using K = SCEnableNodeAction;
	about<K>("Switch a node off completely, or on again, for an enemy waiting in a room the player has not reached, a "
			 "trap that is not armed yet, a door that is not there at all until a lever is pulled, or a whole group of "
			 "pickups that only appear in the second half of a level. Everything under the node goes with it. Switched "
			 "off, it is hidden, it stops running (its own machine, its animations and its timers all hold where they "
			 "are), and nothing touches it. Bodies and areas are taken out of the physics world, so things fall and "
			 "walk through them, anything resting on them falls, and areas stop noticing them. This is Godot's Process "
			 "Mode Disabled, with the node hidden as well. Set Visible only hides a node, and Set Collision only stops "
			 "it touching things. Switched on again, it is put back as it was. Switching off the node this Machine "
			 "works on switches this Machine off with it, so only another Machine can switch it on again.");
	setting<&K::node_path>("The node to switch. Leave empty for Self, the node this Machine works on.");
	setting<&K::what>(choices<K::What>({{"DISABLE", "Disable"}, {"ENABLE", "Enable"}, {"TOGGLE", "Toggle"}}),
			"Switch it off, switch it on, or flip whichever it is now.");
	ClassDB::bind_method(D_METHOD("_warn_enable", "m", "index", "which", "node", "holding"), &K::_warn_enable);
}

String SCEnableNodeAction::_summary() const {
	const char *line = what == ENABLE ? "Enable %s" : what == TOGGLE ? "Enable or disable %s" : "Disable %s";
	return vformat(line, name_in_line(node_path));
}

void SCEnableNodeAction::_warn_enable(SCMachineBase *m, int index, int which, Node *node, Node *holding) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node here to switch. Pick one under Node.");
	} else if (node && holding) {
		complain(m, index,
				"%s is switched on, but %s above it is switched off, so it still does nothing. Switch %s on as well.",
				name_of(node), name_of(holding), name_of(holding));
	}
}

// ---- Set Process Mode ----

void SCSetProcessModeAction::_bind_methods() {
	using K = SCSetProcessModeAction;
	about<K>(
			"Choose whether a node keeps running while the game is paused. It suits a pause menu that must still "
			"answer its buttons, a clock on the screen that keeps ticking, music visuals that keep moving, or a part "
			"of the world that only moves while the game is paused, such as a photo mode camera. Everything under the "
			"node follows it, unless it is given a different Process Mode. These are Godot's five Process Modes. Pause "
			"Game pauses and resumes the game itself. Enable Node switches a node off completely, hiding it as well.");
	setting<&K::node_path>("The node to set. Leave empty for Self, the node this Machine works on.");
	setting<&K::process_mode>(choices<K::ProcessMode>({{"INHERIT", "Inherit"}, {"PAUSABLE", "Pausable"},
									  {"WHEN_PAUSED", "When Paused"}, {"ALWAYS", "Always"}, {"DISABLED", "Disabled"}}),
			"Inherit does what the node above it does. Pausable stops while the game is paused, When Paused runs only "
			"while it is paused, Always runs either way, and Disabled never runs.");
	ClassDB::bind_method(D_METHOD("_warn_process_mode", "m", "index"), &K::_warn_process_mode);
}

String SCSetProcessModeAction::_summary() const {
	const String mode = choice_in_words(get_class_static(), "ProcessMode", process_mode);
	return mode.is_empty() ? mode : vformat("Set %s's Process Mode to %s", name_in_line(node_path), mode);
}

void SCSetProcessModeAction::_warn_process_mode(SCMachineBase *m, int index) {
	complain(m, index, "there is no node here to set. Pick one under Node.");
}
