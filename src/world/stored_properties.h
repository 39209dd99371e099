// Which properties of a thing a scene that is left or saved remembers: those that the engine stores with it, what lies in its
// metadata, and those of its script's variables that a machine has set.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <vector>

inline constexpr const char *SC_METADATA = "metadata/";

struct SCStoredProperty {
	godot::StringName name;
	/// For a resource: the classes that it may be of, with commas.
	godot::String classes;
};

struct SCStoredProperties {
	/// What all things of its class have.
	const std::vector<SCStoredProperty> &of_class;
	std::vector<SCStoredProperty> others;

	template <typename F>
	void for_each(F &&p_visit) const {
		for (const std::vector<SCStoredProperty> *list : {&of_class, &others}) {
			for (const SCStoredProperty &each : *list) {
				p_visit(each);
			}
		}
	}
};

/// Whoever runs a menu shows it anew, so hardly anything of it is remembered.
bool is_in_menu(const godot::Object *p_object);

/// Those that the thing or the fresh one may have, or that were noted of it.
SCStoredProperties stored_properties(const godot::Object *p_object, const godot::Object *p_fresh,
		const godot::Dictionary &p_noted = godot::Dictionary());

/// A script's own variables are its own business, but for those that the game maker's machines have set.
void note_set_variable(godot::Node *p_node, const godot::StringName &p_variable);
