// Properties as designers write them; see the header.
#include "kinds/property_text.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "world/given.h"

SCPropertyText::SCPropertyText(const String &p_text) :
		name(p_text.get_slice(":", 0)), path(NodePath(p_text).get_as_property_path()), is_whole(!p_text.contains(":")),
		has_slashes(p_text.contains("/") && !p_text.contains(":")),
		is_place(name == SC_NAME("position") || name == SC_NAME("global_position") || name == SC_NAME("transform") ||
				name == SC_NAME("global_transform")),
		is_pose(is_place || name == SC_NAME("basis") || name == SC_NAME("global_basis") ||
				name == SC_NAME("quaternion") || String(name).contains("rotation") || String(name).contains("scale")),
		moves_load(name == SC_NAME("constant_linear_velocity") || name == SC_NAME("constant_angular_velocity") ||
				name == SC_NAME("collision_layer")) {}

const SCPropertyText &property_written(const StringName &p_text) {
	static auto &known = *new SCNameTable<SCPropertyText>();
	const auto found = known.find(p_text);
	return found != known.end() ? found->second : known.emplace(p_text, SCPropertyText(p_text)).first->second;
}

bool has_property(const Object *p_object, const StringName &p_name) {
	Variant found;
	bool is_valid = false;
	Variant::evaluate(Variant::OP_IN, p_name, p_object, found, is_valid);
	return is_valid && found.booleanize();
}

bool has_property(const Object *p_object, const SCPropertyText &p_text) {
	if (!has_property(p_object, p_text.name)) {
		return false;
	}
	Variant held = p_object->get(p_text.name);
	for (int64_t i = 1; i < p_text.path.get_subname_count(); i++) {
		if (is_null_or_freed(held) || held.get_type() == Variant::DICTIONARY) {
			return true;
		}
		bool is_there = false;
		held = held.get_named(p_text.path.get_subname(i), is_there);
		if (!is_there) {
			return false;
		}
	}
	return true;
}

Variant read_property(Node *p_node, const SCPropertyText &p_text) {
	return p_text.is_pose ? property_as_given(p_node, p_text.path) : p_node->get_indexed(p_text.path);
}
