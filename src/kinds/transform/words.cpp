// The shared words of the kinds that move, turn and scale things; see the header.
#include "kinds/transform/words.h"

String named_node(const NodePath &node_path) {
	const String name = name_in_line(node_path, "");
	return name.is_empty() ? name : " " + name;
}

String over_words(double duration) { return duration > 0 ? vformat(" over %s s", format_number(duration)) : String(); }

String angle_words(double tip, double turn, double roll, const char *none) {
	PackedStringArray words;
	for (const auto &[name, angle] : {std::pair("Tip", tip), {"Turn", turn}, {"Roll", roll}}) {
		if (!Math::is_zero_approx(angle)) {
			words.push_back(vformat("%s %s", name, format_number(angle)));
		}
	}
	return words.is_empty() ? String(none) : String(", ").join(words);
}

void warn_pick_node(const SCMachineAction *action, SCMachineBase *m, int index, const String &problem) {
	action->complain(m, index, "%s. Pick a 2D node, a 3D node or a Control under Node.", problem);
}

String no_node_words(const NodePath &node_path, const Node *node, const char *verb) {
	if (node) {
		return vformat("%s is a %s, which has no place in the world, so it cannot %s", node->get_name(),
				node->get_class(), verb);
	}
	return node_path.is_empty() ? vformat("there is no node here to %s", verb)
								: vformat("there is no node at %s to %s", node_path, verb);
}
