// Making nodes of a scene, and a scene of nodes.
#include <godot_cpp/classes/packed_scene.hpp>

#include "core/containers.hpp"
#include "core/engine_class.hpp"
#include "core/object_access.hpp"
#include "core/scene_data.hpp"
#include "core/text/variant_text.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <map>

// Turns stored scene data into live nodes and live nodes back into scene data. instantiate goes
// through the stored entries in order, with the first as the root, so a parent has to stand before
// its children. Plain values are set at once, while properties that hold nodes and the signal
// connections wait until the tree is complete, because both are found by path. pack walks the tree
// depth first and so writes entries in the order that instantiate needs. Both agree that a
// property named in node_paths holds paths in place of nodes.
ENGINE_CLASS(PackedScene)

namespace engine {

// Only values that differ from their default are returned, so whoever reads the result has to take
// a missing name as "at its default".
std::vector<std::pair<StringName, Variant>> stored_properties(const Object *p_object) {
	std::vector<std::pair<StringName, Variant>> stored;
	const Ref<Script> own_script = p_object->get_script();
	const TypedArray<Dictionary> properties = p_object->get_property_list();
	for (const Variant &entry : properties) {
		const PropertyInfo property = PropertyInfo::from_dict(entry);
		if (!(property.usage & PROPERTY_USAGE_STORAGE)) {
			continue;
		}
		const Variant value = p_object->get(property.name);
		Variant usual = ClassDB::class_get_property_default_value(p_object->get_class(), property.name);
		// The class has no default for a variable that a script declares, so the script itself is
		// asked for it.
		if ((property.usage & PROPERTY_USAGE_SCRIPT_VARIABLE) && own_script.is_valid()) {
			usual = const_cast<Script *>(own_script.ptr())->get_property_default_value(property.name);
		}
		// An object value that is null or already freed is left out, even where the default is
		// something else.
		const bool is_null = value.get_type() == Variant::OBJECT && !value.get_validated_object();
		if (!value.hash_compare(usual) && !is_null) {
			stored.push_back({property.name, value});
		}
	}
	return stored;
}

// False means that the class has the property but didn't take the value. A name that the class
// doesn't know counts as success, so it passes without a report.
bool set_from_file(Object *p_object, const StringName &p_name, const Variant &p_value) {
	return ObjectAccess::set(p_object, p_name, p_value) || !ClassInfo::of(p_object)->find_property(p_name);
}

String misfit_text(const Object *p_object, const StringName &p_name, const Variant &p_value) {
	return "The property '" + String(p_name) + "' of " + p_object->get_class() + " can't be " +
			Variant::get_type_name(p_value.get_type()) + " " + variant_to_text(p_value);
}

namespace {

/// What a node gets of the scene's values: containers of its own, so that two nodes made of one scene don't share them,
/// and one copy of each resource that is local to its scene for each time the scene is made.
class OwnValues {
	// Keyed by the instance id of the original. instantiate holds one OwnValues for each call, so
	// two nodes that use the same local resource share one copy within a made scene, but not
	// across two of them.
	std::map<uint64_t, Ref<Resource>> copies;

public:
	Variant of(const Variant &p_value) {
		switch (p_value.get_type()) {
			case Variant::ARRAY:
			case Variant::DICTIONARY:
				// Each item goes through this method again, so a local resource deep inside nested
				// containers is swapped for its copy too.
				return changed_copy(p_value, true, [this](const Variant &p_item) { return of(p_item); });
			case Variant::OBJECT: break;
			default: return p_value;
		}
		const Resource *resource = Object::cast_to<Resource>(p_value.get_validated_object());
		// A resource that isn't local is shared as it is, and nothing inside it is looked at.
		if (!resource || !resource->is_local_to_scene()) {
			return p_value;
		}
		// This reference is still used after the nested calls below may have added entries. A
		// std::map keeps references valid through that; a container that moves its elements would
		// not.
		Ref<Resource> &copy = copies[resource->get_instance_id()];
		if (copy.is_null()) {
			// The copy is in the map before its properties are gone through, so a resource that
			// leads back to itself finds the copy instead of recursing without end.
			copy = resource->duplicate();
			for (const auto &[name, value] : stored_properties(resource)) {
				copy->set(name, of(value));
			}
		}
		return copy;
	}
};

/// A fault in a scene, with the line that it comes from.
void report(const PackedScene *p_scene, int p_line, const String &p_reason) {
	ERR_PRINT(p_scene->get_path() + ":" + String::num_int64(p_line) + " - " + p_reason + ".");
}

// An entry with an instance makes that whole scene, and one with a type makes a new node. One with
// neither means a child that the parent's instanced scene has already made, looked up by name;
// null comes back if it isn't there.
Node *make_node(const PackedScene *p_scene, const SceneNode &p_entry, Node *p_parent) {
	if (p_entry.instance.is_valid()) {
		return p_entry.instance->instantiate();
	}
	if (p_entry.type.is_empty()) {
		return p_parent ? p_parent->get_node_or_null(NodePath(String(p_entry.name))) : nullptr;
	}
	const Variant made = ClassDB::can_instantiate(p_entry.type) ? ClassDB::instantiate(p_entry.type) : Variant();
	Node *node = Object::cast_to<Node>(made.get_validated_object());
	if (!node) {
		report(p_scene, p_entry.line,
				"Can't make the node '" + String(p_entry.name) + "': there is no node class '" + String(p_entry.type) +
						"'. A plain Node stands in for it");
		node = memnew(Node);
	}
	return node;
}

/// The node at a path, or the nodes at a list or table of paths.
Variant nodes_at(const Node *p_node, const Variant &p_paths) {
	if (p_paths.get_type() == Variant::NODE_PATH) {
		return p_node->get_node_or_null(p_paths);
	}
	return changed_copy(p_paths, false, [&](const Variant &p_path) { return nodes_at(p_node, p_path); });
}

/// The other way round, as a file holds nodes.
Variant paths_of(const Node *p_node, const Variant &p_nodes, bool &r_found) {
	if (Node *other = Object::cast_to<Node>(p_nodes.get_validated_object())) {
		// This is only ever set to true, so one node anywhere in a container marks the whole
		// value. The caller has to start it at false.
		r_found = true;
		return p_node->get_path_to(other);
	}
	return changed_copy(p_nodes, false, [&](const Variant &p_item) { return paths_of(p_node, p_item, r_found); });
}

using Properties = std::vector<std::pair<StringName, Variant>>;

auto named(Properties &r_properties, const StringName &p_name) {
	return std::find_if(r_properties.begin(), r_properties.end(),
			[&](const auto &p_property) { return p_property.first == p_name; });
}

/// What a scene gives its root, through the scenes that it inherits from.
Properties root_properties(const Ref<PackedScene> &p_scene) {
	const SceneData &data = SceneData::of(p_scene.ptr());
	if (data.nodes.empty()) {
		return {};
	}
	const SceneNode &root = data.nodes.front();
	// The inner scene's values come first and this scene's own replace them by name: if the inner
	// one gives x = 1 and this one x = 2, the result holds x once, as 2.
	Properties properties = root.instance.is_valid() ? root_properties(root.instance) : Properties();
	for (const auto &[name, value] : root.properties) {
		const auto inherited = named(properties, name);
		if (inherited == properties.end()) {
			properties.push_back({name, value});
		} else {
			inherited->second = value;
		}
	}
	return properties;
}

/// An instance holds what its scene doesn't give it: neither more, nor less where it went back to a class's default.
void keep_what_differs(const Node *p_node, Properties p_given, Properties &r_stored) {
	// Say the scene gives 5 and the class default is 0. A node at 0 was skipped by
	// stored_properties, so 0 is added here; a node at 5 was stored and is erased; a node at 7
	// stays stored. Names that the scene doesn't give are left alone.
	for (const auto &[name, value] : p_given) {
		const Variant now = p_node->get(name);
		// Looked up anew for each name, because adding and erasing below invalidate iterators into
		// the vector.
		const auto stored = named(r_stored, name);
		const bool differs = !now.hash_compare(value);
		if (differs && stored == r_stored.end()) {
			r_stored.push_back({name, now});
		} else if (!differs && stored != r_stored.end()) {
			r_stored.erase(stored);
		}
	}
}

} // namespace

} // namespace engine

namespace godot {

using engine::SceneConnection;
using engine::SceneData;
using engine::SceneNode;

PackedScene::PackedScene() : data(std::make_unique<SceneData>()) {}
// Defined where SceneData is a complete type, which unique_ptr needs to delete it.
PackedScene::~PackedScene() {}

// True only says that entries exist. instantiate still returns null if the first one has neither a
// type nor an instance.
bool PackedScene::can_instantiate() const { return !data->nodes.empty(); }

Node *PackedScene::instantiate(PackedScene::GenEditState p_edit_state) const {
	ERR_FAIL_COND_V_MSG(data->nodes.empty(), nullptr, "Scene '" + get_path() + "' has no nodes.");
	engine::OwnValues own_values;
	Node *root = nullptr;
	/// Made once all nodes are there.
	std::vector<std::pair<Node *, const SceneNode *>> with_paths;
	for (const SceneNode &entry : data->nodes) {
		// Parent paths start at the root. If a parent was left out, its children don't find it and
		// are left out as well, each with its own report.
		Node *parent = root ? root->get_node_or_null(entry.parent) : nullptr;
		if (root && !parent) {
			engine::report(this, entry.line,
					"The node '" + String(entry.name) + "' has no parent at '" + String(entry.parent) +
							"' and is left out");
			continue;
		}
		Node *node = engine::make_node(this, entry, parent);
		if (!node) {
			engine::report(this, entry.line,
					"The node '" + String(entry.name) + "' has no type, and no instanced scene brings it along");
			// Without a root there is nothing to hang later entries on, so the whole scene fails;
			// any other entry is just skipped. After the first pass of the loop root is therefore
			// never null.
			if (!root) {
				return nullptr;
			}
			continue;
		}
		for (const auto &[name, value] : entry.properties) {
			// The path may lead to a node that a later entry makes, so this waits for the second
			// pass.
			if (entry.node_paths.has(name)) {
				continue;
			}
			if (!engine::set_from_file(node, name, own_values.of(value))) {
				engine::report(this, entry.line, engine::misfit_text(node, name, value));
			}
		}
		if (!entry.node_paths.is_empty()) {
			// Points into data->nodes, which must not change before the second pass is over.
			with_paths.push_back({node, &entry});
		}
		for (const Variant &group : entry.groups) {
			// Added as persistent, since pack_node stores only persistent groups.
			node->add_to_group(group, true);
		}
		if (!root) {
			if (!entry.name.is_empty()) { // What code has packed may have no name.
				node->set_name(entry.name);
			}
			root = node;
		} else if (!node->get_parent()) {
			// Only a new node gets here. One that an instanced scene brought along keeps its name,
			// its parent and its owner.
			node->set_name(entry.name);
			parent->add_child(node);
			// pack_node takes only nodes whose owner is the root, so without this the node would
			// be lost when the tree is packed again.
			node->set_owner(root);
			// add_child puts the node last. With three children after adding, index 1 moves it
			// from 2 to 1, while a negative index or one of 3 and more leaves it last.
			if (entry.index >= 0 && entry.index < parent->get_child_count()) {
				parent->move_child(node, entry.index);
			}
		}
	}
	for (const auto &[node, entry] : with_paths) {
		for (const auto &[name, value] : entry->properties) {
			if (entry->node_paths.has(name)) {
				// Paths are resolved from the node that has the property, not from the root.
				node->set(name, engine::nodes_at(node, value));
			}
		}
	}
	// A path with "::" names a resource inside another file, which can't be loaded as a scene file
	// of its own. For an inherited scene this replaces the path that the inner scene set on the
	// same root.
	if (!get_path().is_empty() && !get_path().contains("::")) {
		root->set_scene_file_path(get_path());
	}
	for (const SceneConnection &connection : data->connections) {
		Node *from = root->get_node_or_null(connection.from);
		Node *to = root->get_node_or_null(connection.to);
		if (!from || !to) {
			engine::report(this, connection.line,
					"The connection of '" + String(connection.signal) + "' leads from or to a node that isn't there");
			continue;
		}
		Callable callable(to, connection.method);
		if (connection.unbinds > 0) {
			callable = callable.unbind(connection.unbinds);
		}
		if (!connection.binds.is_empty()) {
			callable = callable.bindv(connection.binds);
		}
		from->connect(connection.signal, callable, (uint32_t)connection.flags);
	}
	return root;
}

static void pack_connections(Node *p_root, Node *p_node, SceneData &r_data) {
	const TypedArray<Dictionary> signals = p_node->get_signal_list();
	for (const Variant &signal : signals) {
		const StringName name = Dictionary(signal)["name"];
		const TypedArray<Dictionary> connections = p_node->get_signal_connection_list(name);
		for (const Variant &entry : connections) {
			const Dictionary connection = entry;
			const Callable callable = connection["callable"];
			Node *to = Object::cast_to<Node>(callable.get_object());
			const int64_t flags = connection["flags"];
			// Kept are connections marked as persistent that end at the root or below it; others
			// couldn't be found again by a path from the root.
			if (!to || !(flags & Object::CONNECT_PERSIST) || (to != p_root && !p_root->is_ancestor_of(to))) {
				continue;
			}
			r_data.connections.push_back(
					{name, p_root->get_path_to(p_node), p_root->get_path_to(to), callable.get_method(), flags,
							callable.get_unbound_arguments_count(), callable.get_bound_arguments()});
		}
	}
}

static void pack_node(Node *p_root, Node *p_node, SceneData &r_data) {
	// A node with another owner is left out with everything below it, as the children are only
	// visited further down. This is how the inside of an instanced scene stays out of the data.
	if (p_node != p_root && p_node->get_owner() != p_root) {
		return;
	}
	SceneNode entry;
	entry.name = p_node->get_name();
	entry.parent = p_node == p_root ? NodePath() : p_root->get_path_to(p_node->get_parent());
	const String file = p_node->get_scene_file_path();
	// The root may carry the file path of the very scene that is being packed. Stored as an
	// instance, the scene would contain itself.
	if (p_node != p_root && !file.is_empty()) {
		entry.instance = ResourceLoader::get_singleton()->load(file, "PackedScene");
	}
	// Also reached when the file couldn't be loaded; the node is then stored by its class.
	if (entry.instance.is_null()) {
		entry.type = p_node->get_class();
	}
	entry.properties = engine::stored_properties(p_node);
	if (entry.instance.is_valid()) {
		engine::keep_what_differs(p_node, engine::root_properties(entry.instance), entry.properties);
	}
	// This has to follow keep_what_differs, which compares live values and may add some that hold
	// nodes.
	for (auto &[name, value] : entry.properties) {
		bool holds_nodes = false;
		const Variant paths = engine::paths_of(p_node, value, holds_nodes);
		if (holds_nodes) {
			value = paths;
			entry.node_paths.push_back(name);
		}
	}
	for (const auto &membership : engine::TreeAccess::of(p_node).groups) {
		if (membership.persistent) {
			entry.groups.push_back(membership.name);
		}
	}
	// Stored ahead of its children, so that instantiate finds the parent when it comes to them.
	r_data.nodes.push_back(entry);
	for (int32_t i = 0; i < p_node->get_child_count(); i++) {
		pack_node(p_root, p_node->get_child(i), r_data);
	}
	pack_connections(p_root, p_node, r_data);
}

// A null node leaves the earlier content as it was; otherwise that is thrown away before the new
// tree is gathered.
Error PackedScene::pack(Node *p_path) {
	ERR_FAIL_NULL_V(p_path, ERR_INVALID_PARAMETER);
	*data = SceneData();
	pack_node(p_path, p_path, *data);
	return OK;
}

void PackedScene::_bind_methods() {
	ClassDB::bind_method(D_METHOD("pack", "path"), &PackedScene::pack);
	ClassDB::bind_method(
			D_METHOD("instantiate", "edit_state"), &PackedScene::instantiate, DEFVAL(GEN_EDIT_STATE_DISABLED));
	ClassDB::bind_method(D_METHOD("can_instantiate"), &PackedScene::can_instantiate);
	BIND_ENUM_CONSTANT(GEN_EDIT_STATE_DISABLED);
	BIND_ENUM_CONSTANT(GEN_EDIT_STATE_INSTANCE);
	BIND_ENUM_CONSTANT(GEN_EDIT_STATE_MAIN);
	BIND_ENUM_CONSTANT(GEN_EDIT_STATE_MAIN_INHERITED);
}

} // namespace godot
