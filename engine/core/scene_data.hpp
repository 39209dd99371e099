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
	/// The properties whose paths stand for the nodes there.
	PackedStringArray node_paths;
	/// Where it stands in its file.
	int line = 0;
};

struct SceneConnection {
	StringName signal;
	NodePath from;
	NodePath to;
	StringName method;
	int64_t flags = 2;
	int64_t unbinds = 0;
	Array binds;
	int line = 0;
};

struct SceneData {
	std::vector<SceneNode> nodes;
	std::vector<SceneConnection> connections;

	static SceneData &of(const PackedScene *p_scene) { return *p_scene->data; }
};

/// The properties of an object that a file holds: stored ones that differ from a new object's.
std::vector<std::pair<StringName, Variant>> stored_properties(const Object *p_object);

/// False when the object has the property but can't take the value. What a class doesn't know is passed over, since
/// files come from engines that know more.
bool set_from_file(Object *p_object, const StringName &p_name, const Variant &p_value);
String misfit_text(const Object *p_object, const StringName &p_name, const Variant &p_value);

} // namespace engine
