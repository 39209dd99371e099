// The Add Node kind; see the header.
#include "kinds/node/add_node.h"

#include "common/names.h"
#include "kinds/node_classes.h"

void SCAddNodeAction::_bind_methods() {
	using K = SCAddNodeAction;
	about<K>("Make a brand-new node of any kind and put it under another. It might be a Timer for a bomb, a Label over "
			 "an enemy's head, an AudioStreamPlayer, or a class from your own project. To add a scene with everything "
			 "in it, such as an enemy, use Instantiate.");
	setting<&K::type>(
			"The kind of node to make, picked from a list. It can be Godot's own (such as Timer), TallowMere's (such "
			"as Hurt Box), or a class_name class from your project. Capitals and blanks do not matter.");
	setting<&K::parent_path>("The node the new one goes under. Leave empty for Self, the node this Machine works on.");
	setting<&K::node_name>("What the new node is called. Leave empty and Godot names it.");
	setting<&K::store_in>(
			"The Node variable the new node goes into, so other actions can work on it. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_add", "m", "index", "which", "kind"), &K::_warn_add, DEFVAL(StringName()));
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("class_named", "type"), &node_class_named);
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("is_a_node", "kind"), &is_node_class);
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("can_make", "kind"), &can_make_node);
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("type_problem", "type"), &K::type_problem);
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("why_not", "kind"), &K::why_not);
	ClassDB::bind_static_method("SCAddNodeAction", D_METHOD("in_games", "kind"), &is_in_games);
}

String SCAddNodeAction::_summary() const {
	const String parent = name_in_line(parent_path, "Self");
	if (String(type).strip_edges().is_empty()) {
		return vformat("Pick a kind of node to add under %s", parent);
	}
	const String name = node_name.strip_edges();
	const String what = vformat("a new %s under %s", type, parent) + (name.is_empty() ? name : ", called " + name);
	return store_in.is_empty() ? "Add " + what : vformat("%s = %s", store_in, what);
}

TypedArray<StringName> SCAddNodeAction::_optional_names() const { return Array::make(SC_NAME("store_in")); }

/// One of the kinds that are built on a base which can't be made itself.
static String example_under(const StringName &base) {
	for (const String &each : ClassDB::get_inheriters_from_class(base)) {
		if (ClassDB::can_instantiate(each) && is_in_games(each)) {
			return each;
		}
	}
	return "Node";
}

String SCAddNodeAction::why_not(const StringName &kind) {
	if (!is_node_class(kind)) {
		return "It is not a kind of node. Pick one from the list beside Type.";
	}
	if (ClassDB::class_exists(kind) && !is_in_games(kind)) {
		return "It is part of Godot's editor, which a game does not have.";
	}
	return vformat(
			"It is only a base the other kinds are built on. Pick one of those, such as %s.", example_under(kind));
}

String SCAddNodeAction::type_problem(const String &type) {
	const StringName kind = node_class_named(type);
	if (kind.is_empty()) {
		return vformat("there is no kind of node called %s", type.strip_edges());
	}
	if (can_make_node(kind)) {
		return String();
	}
	const String reason = why_not(kind).get_slice(".", 0);
	return vformat("%s cannot be added as a node of its own: %s", type.strip_edges(),
			reason.left(1).to_lower() + reason.substr(1));
}

void SCAddNodeAction::_warn_add(SCMachineBase *m, int index, int which, const StringName &kind) {
	switch (which) {
		case NO_TYPE:
			return complain(
					m, index, " has no kind of node picked, so nothing is added. Pick one under Type, such as Timer.");
		case NO_PARENT:
			return complain(m, index,
					"Parent points at nothing, so there is nowhere to add the %s. Pick the node it goes under.", type);
		case NO_SUCH_CLASS:
			return complain(m, index,
					"there is no kind of node called %s, so nothing is added. Pick one from the list beside Type.",
					type);
		default: return complain(m, index, "%s cannot be added as a node of its own. %s", type, why_not(kind));
	}
}
