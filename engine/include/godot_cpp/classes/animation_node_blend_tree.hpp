// Nodes that feed each other, up to the one called "output".
#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>

#include <memory>
#include <vector>

namespace engine {
// Holds animation nodes by name together with the connections between them, and acts towards the
// tree around it as a single node. Nodes come in through add_node and wires through connect_node,
// while _set, _get and _get_property_list offer the contents as properties. set_up and run are
// const, so the graph is shared and the playing state stays in the TreePart.
class NamedNodes;
}

namespace godot {

class AnimationNodeBlendTree : public AnimationRootNode {
	GDCLASS(AnimationNodeBlendTree, AnimationRootNode)

public:
	AnimationNodeBlendTree();
	~AnimationNodeBlendTree() override;

	void add_node(const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position = Vector2());
	Ref<AnimationNode> get_node(const StringName &p_name) const;
	bool has_node(const StringName &p_name) const;
	void connect_node(const StringName &p_input_node, int32_t p_input_index, const StringName &p_output_node);

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void set_up(engine::TreePart &r_part) const override;
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;

private:
	/// What a node's input takes in.
	struct Connection {
		// The receiving end: the node called `to` takes the result of `from` at its input number
		// `input`.
		StringName to;
		int32_t input;
		StringName from;
	};
	// NamedNodes is only declared here, so the constructor and destructor must be defined where it
	// is complete.
	const std::unique_ptr<engine::NamedNodes> nodes;
	std::vector<Connection> connections;

	void _set_node_connections(const Array &p_connections);
	Array _get_node_connections() const;
};

} // namespace godot
