// A node's own copy of a resource that others may share; see the header.
#include "kinds/own_copies.h"

#include "common/names.h"

#include <godot_cpp/variant/typed_array.hpp>

using namespace godot;

static const StringName &made_for() { return SC_NAME("tallowmere_made_for"); }

/// A mark that somebody set by hand names nobody, and holds for whoever has it.
bool is_marked_for(const Node *p_node, const Object *p_marked, const StringName &p_mark) {
	const int64_t id = (int64_t)p_node->get_instance_id();
	return p_marked->has_meta(p_mark) && p_marked->get_meta(made_for(), id) == Variant(id);
}

void mark_for(const Node *p_node, Object *p_marked, const StringName &p_mark) {
	p_marked->set_meta(p_mark, true);
	p_marked->set_meta(made_for(), (int64_t)p_node->get_instance_id());
}

Ref<Resource> clean_copy_of(const Resource *p_resource) {
	const Ref<Resource> copy = p_resource->duplicate();
	for (const Variant &name : Array(copy->get_meta_list())) {
		if (String(name).begins_with("tallowmere_")) {
			copy->remove_meta(name);
		}
	}
	return copy;
}
