// What a scene file says, in its order: nodes with their properties, and connections.
#pragma once

#include <godot_cpp/classes/packed_scene.hpp>

#include <vector>

namespace engine {

using namespace godot;

struct SceneNode {
	StringName name;
	/// Empty for a node that an instanced scene brings along and this scene only changes.
	StringName type;
	/// From the scene's root; empty for the root itself.
	NodePath parent;
	int index = -1;
	Ref<PackedScene> instance;
	Array groups;
	std::vector<std::pair<StringName, Variant>> properties;
};

struct SceneConnection {
	StringName signal;
	NodePath from;
	NodePath to;
	StringName method;
	int64_t flags = 2;
	int64_t unbinds = 0;
	Array binds;
};

struct SceneData {
	std::vector<SceneNode> nodes;
	std::vector<SceneConnection> connections;

	static SceneData &of(const PackedScene *p_scene) { return *p_scene->data; }
};

/// The properties of an object that a file holds: stored ones that differ from a new object's.
std::vector<std::pair<StringName, Variant>> stored_properties(const Object *p_object);

} // namespace engine
