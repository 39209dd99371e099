// Copies of nodes with everything below them. First all nodes are made, then their properties are copied, so that a
// property that holds a node of the original can hold its counterpart in the copy.
#include "core/tree_data.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

namespace engine {

/// The node in the copy that stands where a node below the original stands.
static Node *counterpart(const Node *p_original, const Node *p_copy, Node *p_node) {
	// The original itself maps to the copy, a node below it to the one at the same path, and a
	// node elsewhere to null. The path goes by names, so the copied nodes need the names of their
	// originals.
	if (p_node == p_original) {
		return const_cast<Node *>(p_copy);
	}
	return p_original->is_ancestor_of(p_node) ? p_copy->get_node_or_null(p_original->get_path_to(p_node)) : nullptr;
}

static void copy_properties(
		const Node *p_original, const Node *p_top, Node *p_copy, const Node *p_copy_top, int p_flags) {
	// The script comes first, since the properties it declares can be set only once it is
	// attached.
	if (p_flags & Node::DUPLICATE_SCRIPTS) {
		p_copy->set_script(p_original->get_script());
	}
	const TypedArray<Dictionary> properties = p_original->get_property_list();
	for (const Variant &entry : properties) {
		const Dictionary property = entry;
		const int64_t usage = property["usage"];
		const StringName name = property["name"];
		// The script is left out here because the flag above decides about it. Without this a copy
		// made without DUPLICATE_SCRIPTS would get one all the same.
		if (!(usage & PROPERTY_USAGE_STORAGE) || name == tree_names().script) {
			continue;
		}
		Variant value = p_original->get(name);
		if (value.get_type() == Variant::ARRAY || value.get_type() == Variant::DICTIONARY) {
			// A deep copy, so that changing the container in the copy doesn't change the one in
			// the original.
			value = value.duplicate(true);
		} else if (Object *object = value.get_validated_object()) {
			Node *node = Object::cast_to<Node>(object);
			Node *twin = node ? counterpart(p_top, p_copy_top, node) : nullptr;
			// The counterpart goes first. Without one, an object is duplicated only if its
			// property asks for that, and otherwise original and copy share it.
			if (twin) {
				value = twin;
			} else if (usage & PROPERTY_USAGE_ALWAYS_DUPLICATE && object->has_method("duplicate")) {
				value = object->call("duplicate");
			}
		}
		p_copy->set(name, value);
	}
}

// Makes the node and, by recursion, all below it, with names, scene paths and groups but no
// properties. A child that can't be made is left out together with its branch.
static Node *copy_without_properties(const Node *p_node, int p_flags) {
	Node *copy = Object::cast_to<Node>(ClassDB::instantiate(p_node->get_class()).get_validated_object());
	ERR_FAIL_NULL_V(copy, nullptr);
	if (!p_node->get_name().is_empty()) {
		// Set before the node gets a parent, so that counterpart() can later find it by the same
		// path.
		copy->set_name(p_node->get_name());
	}
	copy->set_scene_file_path(p_node->get_scene_file_path());
	if (p_flags & Node::DUPLICATE_GROUPS) {
		for (const NodeData::Membership &membership : TreeAccess::of(p_node).groups) {
			copy->add_to_group(membership.name, membership.persistent);
		}
	}
	for (int i = 0; i < p_node->get_child_count(); i++) {
		if (Node *child = copy_without_properties(p_node->get_child(i), p_flags)) {
			copy->add_child(child);
		}
	}
	return copy;
}

static void finish_copy(const Node *p_original, const Node *p_top, Node *p_copy, Node *p_copy_top, int p_flags) {
	// The top of the copy gets no owner, as it has no parent yet. Below it, an owner inside the
	// original is replaced by its counterpart, and one outside is dropped. The counterparts exist
	// because the whole copy was built before.
	if (Node *owner = p_original->get_owner(); owner && p_copy != p_copy_top) {
		if (Node *twin = counterpart(p_top, p_copy_top, owner)) {
			p_copy->set_owner(twin);
		}
	}
	copy_properties(p_original, p_top, p_copy, p_copy_top, p_flags);
	// The counts can differ, for example when a child couldn't be made. The smaller one keeps both
	// get_child() calls in range.
	const int count = std::min(p_original->get_child_count(), p_copy->get_child_count());
	for (int i = 0; i < count; i++) {
		finish_copy(p_original->get_child(i), p_top, p_copy->get_child(i), p_copy_top, p_flags);
	}
}

/// Only connections made in a scene file are copied; those to nodes of the copy lead there.
static void copy_connections(const Node *p_original, const Node *p_top, Node *p_copy, Node *p_copy_top) {
	const TypedArray<Dictionary> signals = p_original->get_signal_list();
	for (const Variant &entry : signals) {
		const StringName signal = Dictionary(entry)["name"];
		if (!p_original->has_connections(signal)) {
			continue;
		}
		const TypedArray<Dictionary> connections = p_original->get_signal_connection_list(signal);
		for (const Variant &made : connections) {
			const Dictionary connection = made;
			const Callable callable = connection["callable"];
			const int64_t flags = connection["flags"];
			Node *target = Object::cast_to<Node>(callable.get_object());
			// Connections without CONNECT_PERSIST are skipped, and so are those whose target isn't
			// a node.
			if (!(flags & Object::CONNECT_PERSIST) || !target) {
				continue;
			}
			Node *twin = counterpart(p_top, p_copy_top, target);
			// A target outside the original stays the target, so the copy then calls the same node
			// as the original does.
			Callable copied(twin ? twin : target, callable.get_method());
			// The new callable is made from object and method alone, so bound values have to be
			// added again.
			if (callable.get_bound_arguments_count() > 0) {
				copied = copied.bindv(callable.get_bound_arguments());
			}
			// Setting scripts and properties may already have made this connection, and connecting
			// twice is an error.
			if (!p_copy->is_connected(signal, copied)) {
				p_copy->connect(signal, copied, (uint32_t)flags);
			}
		}
	}
	const int count = std::min(p_original->get_child_count(), p_copy->get_child_count());
	for (int i = 0; i < count; i++) {
		copy_connections(p_original->get_child(i), p_top, p_copy->get_child(i), p_copy_top);
	}
}

// The order matters: all nodes first, then owners and properties, then connections, because the
// later steps look up counterparts anywhere in the copy. The result has no parent and belongs to
// the caller. It is null if the top node can't be made.
Node *copy_of(const Node *p_node, int32_t p_flags) {
	Node *copy = copy_without_properties(p_node, p_flags);
	if (!copy) {
		return nullptr;
	}
	finish_copy(p_node, p_node, copy, copy, p_flags);
	if (p_flags & Node::DUPLICATE_SIGNALS) {
		copy_connections(p_node, p_node, copy, copy);
	}
	return copy;
}

} // namespace engine
