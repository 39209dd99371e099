// Which properties of a thing a scene that is left or saved remembers: those that the engine stores with it, what lies in its
// metadata, and those of its script's variables that a machine has set.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <vector>

using namespace godot;

inline constexpr const char *SC_METADATA = "metadata/";
inline constexpr const char *SC_THEME_OVERRIDE = "theme_override_";

struct SCStoredProperty {
	StringName name;
	/// For a resource: the classes that it may be of, with commas.
	String classes;
	/// It says where a control is in what lies around it.
	bool is_place_around = false;
	/// It lies in the metadata, under the name behind SC_METADATA.
	bool is_metadata = false;
};

struct SCStoredProperties {
	/// What all things of its class have.
	const std::vector<SCStoredProperty> &of_class;
	std::vector<SCStoredProperty> others;
	/// Its container puts it somewhere, which is another place in a window of another size.
	bool lies_in_container = false;

	template <typename F>
	void for_each(F &&p_visit) const {
		for (const std::vector<SCStoredProperty> *list : {&of_class, &others}) {
			for (const SCStoredProperty &each : *list) {
				if (!(lies_in_container && each.is_place_around)) {
					p_visit(each);
				}
			}
		}
	}
};

/// Whether it belongs to what is drawn over the game, such as goals, hints and menus.
bool lies_in_layer(const Node *p_node);

/// What says how many entries a list or tabs have. Entries that aren't there have no properties, nor can one of them be
/// chosen, so it comes first. Empty for all else.
StringName entry_count_of(const Object *p_object);

/// Those that the thing or the fresh one may have, or that were noted of it.
SCStoredProperties stored_properties(
		const Object *p_object, const Object *p_fresh, const Dictionary &p_noted = Dictionary());

/// A script's own variables are its own business, but for those that the game maker's machines have set.
void note_set_variable(Node *p_node, const StringName &p_variable);
