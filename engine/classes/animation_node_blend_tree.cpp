// Nodes that feed each other, up to the one called "output".
#include <godot_cpp/classes/animation_node_blend_tree.hpp>

#include "core/animation/tree_part.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <map>

// Holds named nodes and the connections between them, and turns both into a net of TreeParts that
// a tree can run. set_up() makes a part for each node and then links the parts, and run() only
// pulls on the input of the output, from where each part runs its own inputs. Changes to nodes and
// connections are announced by tell_changed(), since parts that were set up before don't follow
// them.
ENGINE_CLASS(AnimationNodeBlendTree)

namespace godot {

static const StringName OUTPUT = "output";

AnimationNodeBlendTree::AnimationNodeBlendTree() : nodes(new engine::NamedNodes("nodes/")) {
	// The output is there from the beginning and has no AnimationNode of its own; set_up() lets
	// the tree's part stand in for it.
	nodes->all = {{OUTPUT, {}, Vector2(300, 150)}};
}
AnimationNodeBlendTree::~AnimationNodeBlendTree() {}

void AnimationNodeBlendTree::add_node(
		const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position) {
	// A refused node must be neither watched nor announced.
	if (nodes->add(p_name, p_node, p_position)) {
		watch(p_node);
		tell_changed();
	}
}
Ref<AnimationNode> AnimationNodeBlendTree::get_node(const StringName &p_name) const { return nodes->node(p_name); }
bool AnimationNodeBlendTree::has_node(const StringName &p_name) const { return nodes->find(p_name); }

void AnimationNodeBlendTree::connect_node(
		const StringName &p_input_node, int32_t p_input_index, const StringName &p_output_node) {
	// set_up() makes the list of inputs as long as the highest index, so the limit also bounds
	// that list.
	constexpr int32_t MOST_INPUTS = 32;
	ERR_FAIL_INDEX(p_input_index, MOST_INPUTS);
	ERR_FAIL_COND(!has_node(p_input_node) || !has_node(p_output_node));
	ERR_FAIL_COND_MSG(p_input_node == p_output_node, "A node can't take itself in.");
	// An input takes in one node at most, so a new connection pushes out the old one at the same
	// input. The output of a node may still feed several inputs.
	std::erase_if(connections, [&](const Connection &p_connection) {
		return p_connection.to == p_input_node && p_connection.input == p_input_index;
	});
	connections.push_back({p_input_node, p_input_index, p_output_node});
	tell_changed();
}

// Running.

void AnimationNodeBlendTree::set_up(engine::TreePart &r_part) const {
	// What comes out is what this node takes in.
	std::map<StringName, engine::TreePart *> parts = {{OUTPUT, &r_part}};
	// All parts have to exist before the connections are followed, because a connection may name
	// its nodes in any order.
	for (const engine::NamedNode &node : nodes->all) {
		if (node.name != OUTPUT) {
			parts[node.name] = r_part.add_inside(node.name, node.node);
		}
	}
	for (const Connection &connection : connections) {
		std::vector<engine::TreePart *> &inputs = parts[connection.to]->inputs;
		// The list only grows, and gaps are filled with null: if input 2 is connected first, it
		// gets three places, and 0 and 1 stay null until their connections come.
		inputs.resize(std::max(inputs.size(), (size_t)connection.input + 1));
		inputs[connection.input] = parts[connection.from];
	}
}
double AnimationNodeBlendTree::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	// The time left is that of the node connected to the output. Time and a fresh start are passed
	// on unchanged.
	return r_part.run_input(0, p_seconds, p_afresh);
}

// As files hold it.

static const StringName CONNECTIONS = "node_connections";

bool AnimationNodeBlendTree::_set(const StringName &p_name, const Variant &p_value) {
	if (p_name == CONNECTIONS) {
		_set_node_connections(p_value);
		return true;
	}
	if (!nodes->set(p_name, p_value)) {
		return false;
	}
	// A value that is no AnimationNode turns into an empty Ref here, which watch() passes over.
	watch(p_value);
	tell_changed();
	return true;
}
bool AnimationNodeBlendTree::_get(const StringName &p_name, Variant &r_ret) const {
	if (p_name == CONNECTIONS) {
		r_ret = _get_node_connections();
		return true;
	}
	return nodes->get(p_name, r_ret);
}
void AnimationNodeBlendTree::_get_property_list(List<PropertyInfo> *p_list) const {
	nodes->list(p_list);
	// Last, since it names the nodes.
	p_list->push_back(PropertyInfo(Variant::ARRAY, CONNECTIONS, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR));
}

void AnimationNodeBlendTree::_set_node_connections(const Array &p_connections) {
	// The array is flat, with three entries for each connection: the node that takes in, the index
	// of its input, and the node that feeds it. A length that doesn't fit is refused before the
	// old connections are cleared.
	ERR_FAIL_COND(p_connections.size() % 3 != 0);
	connections.clear();
	for (int64_t i = 0; i < p_connections.size(); i += 3) {
		// connect_node() refuses names it doesn't know, so the nodes have to be set before this
		// property.
		connect_node(p_connections[i], p_connections[i + 1], p_connections[i + 2]);
	}
}
Array AnimationNodeBlendTree::_get_node_connections() const {
	Array all;
	for (const Connection &connection : connections) {
		// The same order of three that _set_node_connections() reads.
		all.append_array(Array::make(connection.to, connection.input, connection.from));
	}
	return all;
}

void AnimationNodeBlendTree::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("add_node", "name", "node", "position"), &AnimationNodeBlendTree::add_node, DEFVAL(Vector2()));
	BIND_METHOD(get_node, "name");
	BIND_METHOD(has_node, "name");
	BIND_METHOD(connect_node, "input_node", "input_index", "output_node");
}

} // namespace godot
