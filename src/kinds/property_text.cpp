// Properties as designers write them; see the header.
#include "kinds/property_text.h"

#include "common/name_map.h"
#include "common/names.h"

SCPropertyText::SCPropertyText(const String &p_text) :
		name(p_text.get_slice(":", 0)), path(NodePath(p_text).get_as_property_path()), is_whole(!p_text.contains(":")),
		has_slashes(p_text.contains("/") && !p_text.contains(":")),
		is_place(name == SC_NAME("position") || name == SC_NAME("global_position") || name == SC_NAME("transform") ||
				name == SC_NAME("global_transform")),
		is_pose(is_place || name == SC_NAME("basis") || name == SC_NAME("global_basis") ||
				name == SC_NAME("quaternion") || String(name).contains("rotation") || String(name).contains("scale")) {}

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
