// A property that something is on; see the header.
#include "world/changed_property.h"

#include "common/name_map.h"
#include "common/names.h"

#include <algorithm>

// ---- Properties that the engine hasn't ----

static const SCOwnProperty *first_own_property = nullptr;

SCOwnProperty::SCOwnProperty(
		const char *p_name, Use p_use, Variant (*p_read)(const Object *), void (*p_write)(Object *, const Variant &)) :
		name(p_name),
		use(p_use), read(p_read), write(p_write), next(first_own_property) {
	first_own_property = this;
}

static const SCOwnProperty *own_property(const StringName &p_name) {
	const SCOwnProperty *each = first_own_property;
	while (each && StringName(each->name) != p_name) {
		each = each->next;
	}
	return each;
}

// ---- Properties as the sources write them ----

static SCNamedProperty read_name(const String &p_text) {
	const String metadata = "metadata/";
	SCNamedProperty named;
	named.name = p_text.get_slice(":", 0);
	if (p_text.contains(":")) {
		named.parts = 0;
		const String letters = p_text.get_slice(":", 1);
		for (int64_t i = 0; i < letters.length(); i++) {
			const String letter = letters.substr(i, 1);
			named.parts |= uint64_t(1) << std::max(String("xyz").find(letter), String("rgba").find(letter));
		}
	}
	if (p_text.begins_with(metadata)) {
		named.meta = p_text.substr(metadata.length());
	}
	named.own = own_property(named.name);
	named.has_layers = named.name == SC_NAME("collision_layer") || named.name == SC_NAME("collision_mask");
	named.lands_later = named.name == SC_NAME("disabled") || named.name == SC_NAME("freeze") ||
			named.name == SC_NAME("tallowmere_stands_alone");
	named.wakes_body = named.has_layers || named.name == SC_NAME("freeze") || named.name == SC_NAME("gravity_scale");
	return named;
}

const SCNamedProperty &SCNamedProperty::of(const StringName &p_text) {
	static auto *const all = new SCNameTable<SCNamedProperty>;
	const auto found = all->find(p_text);
	return found != all->end() ? found->second : all->emplace(p_text, read_name(p_text)).first->second;
}

Variant SCNamedProperty::read(const Object *p_object) const {
	if (own) {
		return own->read(p_object);
	}
	if (meta.is_empty()) {
		return p_object->get(name);
	}
	return p_object->has_meta(meta) ? p_object->get_meta(meta) : Variant();
}

void SCNamedProperty::write(Object *p_object, const Variant &p_value) const {
	if (own) {
		own->write(p_object, p_value);
	} else if (meta.is_empty()) {
		p_object->set(name, p_value);
	} else if (p_value.get_type() == Variant::NIL) {
		p_object->remove_meta(meta);
	} else {
		p_object->set_meta(meta, p_value);
	}
}

// ---- Values in parts ----

template <typename T>
static T mixed(T p_value, const T &p_other, uint64_t p_parts) {
	for (int i = 0; p_parts >> i; i++) {
		if (p_parts >> i & 1) {
			p_value[i] = p_other[i];
		}
	}
	return p_value;
}

template <typename T>
static uint64_t differing(const T &p_a, const T &p_b, int p_count) {
	uint64_t parts = 0;
	for (int i = 0; i < p_count; i++) {
		parts |= uint64_t(p_a[i] != p_b[i]) << i;
	}
	return parts;
}

SCChangedProperty::SCChangedProperty(const Object *p_object, const SCNamedProperty &p_property) :
		object(p_object->get_instance_id()), property(p_property), rest(p_property.read(p_object)), made(rest) {
	switch (rest.get_type()) {
		case Variant::VECTOR2: all_parts = 0b11; break;
		case Variant::VECTOR3: all_parts = 0b111; break;
		case Variant::COLOR: all_parts = 0b1111; break;
		default: all_parts = p_property.has_layers ? ALL_OF_IT : 1;
	}
}

Variant SCChangedProperty::with(const Variant &p_value, const Variant &p_other, uint64_t p_parts) const {
	if (!p_parts || p_parts == all_parts || p_value.get_type() != p_other.get_type()) {
		return p_parts ? p_other : p_value;
	}
	switch (p_value.get_type()) {
		case Variant::VECTOR2: return mixed<Vector2>(p_value, p_other, p_parts);
		case Variant::VECTOR3: return mixed<Vector3>(p_value, p_other, p_parts);
		case Variant::COLOR: return mixed<Color>(p_value, p_other, p_parts);
		default: return int64_t(((uint64_t)p_value & ~p_parts) | ((uint64_t)p_other & p_parts));
	}
}

uint64_t SCChangedProperty::parts_that_differ(const Variant &p_a, const Variant &p_b) const {
	if (p_a == p_b || p_a.get_type() != p_b.get_type()) {
		return p_a == p_b ? 0 : all_parts;
	}
	switch (p_a.get_type()) {
		case Variant::VECTOR2: return differing<Vector2>(p_a, p_b, 2);
		case Variant::VECTOR3: return differing<Vector3>(p_a, p_b, 3);
		case Variant::COLOR: return differing<Color>(p_a, p_b, 4);
		default: return property.has_layers ? (uint64_t)p_a ^ (uint64_t)p_b : all_parts;
	}
}
