// The parts of a running animation tree, and the nodes inside nodes.
#include "core/animation/tree_part.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

namespace engine {

// Builds and runs the parts of an animation tree, and keeps the named nodes that lie inside a
// node. A new part lets its node set it up, which is when parameters and inner parts can be added
// under its path. Running goes from a part to its node, which can call back into the inputs.
// NamedNodes turns property paths into entries of a list and back.
TreePart::TreePart(const AnimationTree *p_tree, const Ref<AnimationNode> &p_node, const String &p_path) :
		tree(p_tree), node(p_node), path(p_path) {
	if (node.is_valid()) {
		node->set_up(*this);
	}
}
int TreePart::add_parameter(const String &p_name, const Variant &p_value, uint32_t p_usage) {
	const StringName name = path + p_name;
	const auto same = std::find_if(parameters.begin(), parameters.end(),
			[&name](const Parameter &p_parameter) { return p_parameter.name == name; });
	// The index of the parameter found, or the old size, which is just where the new one is
	// pushed.
	const int number = (int)(same - parameters.begin());
	if (same == parameters.end()) {
		parameters.push_back({name, p_value, p_usage});
	}
	return number;
}
TreePart *TreePart::add_inside(const StringName &p_name, const Ref<AnimationNode> &p_node) {
	// The parts are held by pointer, so the one answered stays where it is when the list grows.
	inside.push_back(std::make_unique<TreePart>(tree, p_node, path + String(p_name) + "/"));
	return inside.back().get();
}

double TreePart::run(double p_seconds, bool p_afresh) {
	// Nodes that feed each other come to an end.
	if (running || node.is_null()) {
		// A part reached again during its own run answers 0, as if it had ended, and so breaks the
		// circle.
		return 0.0;
	}
	running = true;
	const double left = node->run(*this, p_seconds, p_afresh);
	running = false;
	return left;
}
double TreePart::run_input(size_t p_input, double p_seconds, bool p_afresh) {
	// An input that is out of range or not connected counts as ended.
	return p_input < inputs.size() && inputs[p_input] ? inputs[p_input]->run(p_seconds, p_afresh) : 0.0;
}

// Nodes inside nodes.

NamedNode *NamedNodes::find(const StringName &p_name) {
	const auto found =
			std::find_if(all.begin(), all.end(), [&](const NamedNode &p_node) { return p_node.name == p_name; });
	return found == all.end() ? nullptr : &*found;
}
Ref<AnimationNode> NamedNodes::node(const StringName &p_name) {
	const NamedNode *found = find(p_name);
	ERR_FAIL_NULL_V_MSG(found, nullptr, "No node with the name '" + String(p_name) + "'.");
	return found->node;
}
NamedNode *NamedNodes::add(const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position) {
	ERR_FAIL_COND_V(p_node.is_null(), nullptr);
	// A slash would split the name when the property path is cut up again.
	ERR_FAIL_COND_V_MSG(p_name.is_empty() || p_name.contains("/"), nullptr,
			"A node can't be named '" + String(p_name) + "' in an animation tree.");
	ERR_FAIL_COND_V_MSG(find(p_name), nullptr, "There is a node with the name '" + String(p_name) + "' already.");
	all.push_back({p_name, p_node, p_position});
	// Points into the vector, so it holds only until the next node is added.
	return &all.back();
}

bool NamedNodes::set(const StringName &p_property, const Variant &p_value) {
	const String property = p_property;
	// Three slices are folder, name and field, as in "states/idle/position".
	if (!property.begins_with(folder) || property.get_slice_count("/") != 3) {
		return false;
	}
	const StringName name = property.get_slice("/", 1);
	NamedNode *node = find(name);
	if (!node) {
		// The first property of an unknown name makes the entry, so node and position may come in
		// either order.
		all.push_back({name, {}, {}});
		node = &all.back();
	}
	if (property.ends_with("/node")) {
		node->node = p_value;
	} else {
		node->position = p_value;
	}
	return true;
}
bool NamedNodes::get(const StringName &p_property, Variant &r_value) {
	const String property = p_property;
	if (!property.begins_with(folder)) {
		return false;
	}
	const NamedNode *node = find(property.get_slice("/", 1));
	if (!node) {
		// Unlike `set`, reading an unknown name makes no entry.
		return false;
	}
	r_value = property.ends_with("/node") ? Variant(node->node) : Variant(node->position);
	return true;
}
void NamedNodes::list(List<PropertyInfo> *p_list) const {
	for (const NamedNode &node : all) {
		String name = folder + String(node.name);
		// An entry without a node still lists its position.
		if (node.node.is_valid()) {
			p_list->push_back(PropertyInfo(Variant::OBJECT, name + "/node", PROPERTY_HINT_RESOURCE_TYPE,
					"AnimationNode", PROPERTY_USAGE_NO_EDITOR));
		}
		p_list->push_back(
				PropertyInfo(Variant::VECTOR2, name + "/position", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR));
	}
}

} // namespace engine
