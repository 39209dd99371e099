// The words of the kinds that deal with a path; see the header.
#include "kinds/transform/paths.h"

namespace {

/// A setting that is read from a variable without a node names none either.
bool names_a_node(const NodePath &path) { return !path.is_empty() && path != no_node(); }

String missing_node_words(const NodePath &node_path, const char *otherwise) {
	return names_a_node(node_path) ? vformat("there is no node at %s", node_path) : String(otherwise);
}

/// Why a path can't be used.
String path_words(const NodePath &path_path, const Node *path) {
	if (path) {
		return vformat("%s has no line drawn on it yet", path->get_name());
	}
	return names_a_node(path_path) ? vformat("%s was not found", path_path) : String("no path is named");
}

/// Why a node and a path don't go together.
String not_alike_words(const Node *node, const char *so = "") {
	return node->is_class("Node2D") || node->is_class("Node3D")
			? vformat("one is 2D and the other 3D%s", so)
			: String("only 2D and 3D nodes can. Put it below one, and pick that under Node");
}

} // namespace

// ---- Follow Path ----

void SCFollowPathAction::_bind_methods() {
	using K = SCFollowPathAction;
	about<K>(
			"Move along a path drawn in the scene, a Path2D or Path3D. A moving platform on a curve, a car on a track, "
			"a ghost on its round, a camera flying through a level. Works in 2D and in 3D. Going Once, the state "
			"finishes at the end of the path. Going round or back and forth, it carries on for as long as the state "
			"runs. Whenever its state begins, it begins at the start of the path. For a train that waits on the way, "
			"read Speed from a variable, and set that to 0 meanwhile. One that comes back takes Ping Pong or, in a "
			"state of its own, a second path that is drawn the other way: with a speed below zero, it would begin at "
			"the start, too, and never end.");
	setting<&K::node_path>("What moves. Leave empty for Self, the node this Machine works on.");
	setting<&K::path_path>("The Path2D or Path3D to follow.");
	setting<&K::speed>(
			distance(), "How fast it moves along the path, in metres a second in 3D and pixels a second in 2D.");
	setting<&K::going>(choices<K::Going>({{"ONCE", "Once"}, {"LOOP", "Loop"}, {"PING_PONG", "Ping Pong"}}),
			"How it goes along the path.");
	setting<&K::turn_to_face>("Turn to face the way it is going.");
	setting<&K::arrived_event>(
			"Sent when it reaches the end of the path. Going back and forth, it is sent at each end.");
	setting<&K::store_progress_in>(
			"The variable how far along the path it is goes into, from 0 at the start to 1 at the end. Empty stores "
			"nothing.");
	ClassDB::bind_method(D_METHOD("_warn_follow", "m", "index", "which", "node", "path"), &K::_warn_follow);
}

String SCFollowPathAction::_summary() const {
	const String path = name_in_line(path_path, not_picked());
	switch (going) {
		case LOOP: return vformat("Go round %s", path);
		case PING_PONG: return vformat("Go back and forth along %s", path);
		default: return vformat("Follow %s", path);
	}
}

String SCFollowPathAction::_holds_its_state() const {
	return going == ONCE || !is_typed_in(SC_NAME("going"))
			? ""
			: "Set Going to Once, or move on with an event sent after a Delay";
}

void SCFollowPathAction::_warn_follow(SCMachineBase *m, int index, int which, Node *node, Node *path) {
	if (which == NO_NODE) {
		complain(m, index,
				"%s, so nothing moves along the path. Pick what moves under Node, or leave it empty for Self.",
				missing_node_words(node_path, "there is no node here to move"));
	} else if (which == NO_LINE) {
		complain(m, index, "%s, so nothing moves along it.", path_words(path_path, path));
	} else if (which == NOT_ALIKE && node && path) {
		complain(m, index, "%s cannot follow %s, because %s.", node->get_name(), path->get_name(),
				not_alike_words(node, ", so it does not move"));
	}
}

// ---- Path Progress ----

void SCPathProgressAction::_bind_methods() {
	using K = SCPathProgressAction;
	about<K>("Find out how far along a path something has got, however it got there. It tells how far round a "
			 "racetrack a car is, which call a co-driver should make next, or how much of a level the player has "
			 "crossed. It also finds the nearest point of the path and the way the path runs there, which gives the "
			 "place to put a car back after it has left the road. Works with a Path2D or a Path3D. The thing does not "
			 "have to be on the path, because it is measured from the nearest point of it. Store How Far Off to know "
			 "how far away that is.");
	setting<&K::node_path>("What is measured. Leave empty for Self, the node this Machine works on.");
	setting<&K::path_path>(
			"The Path2D or Path3D to measure along, drawn from where the route starts to where it ends.");
	setting<&K::store_distance_in>(
			"The variable the distance goes into. This is how far along the path, in metres in 3D or pixels in 2D, "
			"from its start. Empty stores nothing.");
	setting<&K::store_share_in>(
			"The variable the share of the path covered goes into, from 0 at the start to 1 at the end. Empty stores "
			"nothing.");
	setting<&K::store_point_in>(
			"The variable the nearest point of the path goes into, as a place in the world. Empty stores nothing.");
	setting<&K::store_direction_in>(
			"The variable the way the path runs at that point goes into, as a direction one long, pointing on toward "
			"the end. Empty stores nothing.");
	setting<&K::store_off_by_in>(
			"The variable how far the thing is from the path goes into, in metres in 3D or pixels in 2D. It is 0 on "
			"it, and more the further off it has strayed. Empty stores nothing.");
	ClassDB::bind_method(D_METHOD("_warn_progress", "m", "index", "which", "node", "path"), &K::_warn_progress);
}

String SCPathProgressAction::_summary() const {
	return vformat("How far %s is along %s", name_in_line(node_path), name_in_line(path_path, not_picked()));
}

void SCPathProgressAction::_warn_progress(SCMachineBase *m, int index, int which, Node *node, Node *path) {
	if (which == NO_NODE) {
		complain(m, index,
				"%s, so there is nothing to measure. Pick what is measured under Node, or leave it empty for Self.",
				missing_node_words(node_path, "there is no node here"));
	} else if (which == NO_LINE) {
		complain(m, index, "%s, so there is nothing to measure along.", path_words(path_path, path));
	} else if (which == NOT_ALIKE && node && path) {
		complain(m, index, "%s cannot be measured along %s, because %s.", node->get_name(), path->get_name(),
				not_alike_words(node));
	}
}
