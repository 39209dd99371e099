// How an animation tree runs. The nodes of a tree are resources that many trees may share, so what changes while they
// play lies here: each tree makes one part for each of its nodes.
#pragma once

#include "core/animation/clip.hpp"

#include <godot_cpp/classes/animation_node.hpp>

#include <limits>
#include <memory>
#include <vector>

namespace godot {
class AnimationTree;
}

namespace engine {

using namespace godot;

struct TreePart {
	struct Parameter {
		StringName name;
		Variant value;
		uint32_t usage = PROPERTY_USAGE_DEFAULT;
	};
	/// The seconds that are left of something without an end.
	static constexpr double ENDLESS = std::numeric_limits<double>::infinity();

	const AnimationTree *const tree;
	const Ref<AnimationNode> node;
	/// What the names of its parameters begin with: "parameters/Jump/".
	const String path;
	/// In the order in which the node adds them.
	std::vector<Parameter> parameters;
	/// The parts of the nodes inside this one, and those whose play comes in here.
	std::vector<std::unique_ptr<TreePart>> inside;
	std::vector<TreePart *> inputs;
	/// For a clip, and for one that fades out.
	ClipPlace place;
	double fade_left = ENDLESS;
	/// By way between states: the number of the parameter that opens it, or -1.
	std::vector<int> conditions;

	TreePart(const AnimationTree *p_tree, const Ref<AnimationNode> &p_node, const String &p_path);

	/// Answers its number. A second one of the same name is the first one.
	int add_parameter(const String &p_name, const Variant &p_value, uint32_t p_usage = PROPERTY_USAGE_DEFAULT);
	TreePart *add_inside(const StringName &p_name, const Ref<AnimationNode> &p_node);

	/// Goes on by some seconds, or begins anew. Answers how many are left, 0 at the end.
	double run(double p_seconds, bool p_afresh);
	/// The end at once, when nothing comes in there.
	double run_input(size_t p_input, double p_seconds, bool p_afresh);

private:
	bool running = false;
};

/// A node inside another, as files name it: "nodes/Jump/node", "states/idle/position".
struct NamedNode {
	StringName name;
	Ref<AnimationNode> node;
	Vector2 position;
};
/// The nodes inside a node, for its properties.
class NamedNodes {
	const String folder;

public:
	std::vector<NamedNode> all;

	explicit NamedNodes(const char *p_folder) : folder(p_folder) {}
	NamedNode *find(const StringName &p_name);
	Ref<AnimationNode> node(const StringName &p_name);
	/// Null and an error when the name can't be had.
	NamedNode *add(const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position);
	bool set(const StringName &p_property, const Variant &p_value);
	bool get(const StringName &p_property, Variant &r_value);
	void list(List<PropertyInfo> *p_list) const;
};

} // namespace engine
