// A property that something is on: what it is at rest, the changes on it in their order, and what they make of it. Only for
// world/changed_things and world/passing.cpp.
#pragma once

#include "world/passing.h"

#include <vector>

/// A property as the sources write it: "energy", "modulate:rgb", "metadata/tallowmere_gravity_scale".
struct SCNamedProperty {
	StringName name;
	uint64_t parts = ALL_OF_IT;
	/// For what lies in the metadata, its name there.
	StringName meta;
	const SCOwnProperty *own = nullptr;
	bool has_layers = false;
	/// It changes as the frame ends: physics may be busy with it, or the next state wants it as the last one had it.
	bool lands_later = false;
	/// A body that has come to rest wouldn't notice.
	bool wakes_body = false;

	/// Worked out once for each text.
	static const SCNamedProperty &of(const StringName &p_text);

	bool is_added() const { return own && own->use != SCOwnProperty::ANYBODYS; }
	Variant read(const Object *p_object) const;
	void write(Object *p_object, const Variant &p_value) const;
};

struct SCPassingChange {
	uint64_t id;
	SCMake make;
	SCManner manner;
	uint64_t parts;
	bool ends_with_state = false;
	/// What takes the property to where it is at rest.
	Ref<Tween> way = {};
	/// What somebody else has made of these parts since, in place of what the change makes.
	Variant written = {};
	uint64_t written_parts = 0;
};

struct SCChangedProperty {
	const uint64_t object;
	const SCNamedProperty &property;
	/// The numbers of a vector or a colour, the bits of a set of layers.
	uint64_t all_parts;
	Variant rest;
	/// What the changes made of it last, as the object has taken it.
	Variant made;
	/// How often it was set. Whoever sets it sees here whether somebody else has done so meanwhile.
	uint64_t times_set = 0;
	bool is_landing = false;
	bool is_noted = false;
	/// How many keep it at rest just now.
	int times_held = 0;
	/// Those that cover, then those that shade.
	std::vector<SCPassingChange> changes;

	SCChangedProperty(const Object *p_object, const SCNamedProperty &p_property);

	/// The value with these parts of the other one.
	Variant with(const Variant &p_value, const Variant &p_other, uint64_t p_parts) const;
	uint64_t parts_that_differ(const Variant &p_a, const Variant &p_b) const;

	/// What those changes make of it that count.
	template <typename F>
	Variant value_with(F &&p_counts) const {
		Variant value = rest;
		for (const SCPassingChange &change : changes) {
			if (p_counts(change)) {
				value = with(value, with(change.make(value), change.written, change.written_parts), change.parts);
			}
		}
		return value;
	}
	Variant value_below_shades() const {
		return value_with([](const SCPassingChange &p_change) { return p_change.manner == COVERS; });
	}
};
