// How things differ from fresh ones; see the header.
//
// A property that differs is noted as a plain value, as the file of a resource, or as what differs within a resource. Lists in metadata
// are noted with the files of the resources in them.
#include "world/differences.h"

#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/fades.h"
#include "world/given.h"
#include "world/origins.h"
#include "world/own_copies.h"
#include "world/passing.h"
#include "world/sent_off.h"
#include "world/stored_properties.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <algorithm>
#include <optional>

static SCAddonScript noted_values("tallowmere_noted_values.gd");

namespace {

// ---- Reading ----

Variant read(const Object *object, const SCStoredProperty &property) {
	if (property.is_metadata) {
		const StringName name_there = String(property.name).trim_prefix(SC_METADATA);
		return object->has_meta(name_there) ? object->get_meta(name_there) : Variant();
	}
	return object->get(property.name);
}

/// A 3D node stores place, turn and size in one.
Variant whole_pose(const Node3D *node, const Dictionary &at_rest) {
	Transform3D pose = node->get_transform();
	if (at_rest.has(SC_NAME("position"))) {
		pose.origin = at_rest[SC_NAME("position")];
	}
	if (at_rest.has(SC_NAME("rotation")) || at_rest.has(SC_NAME("scale"))) {
		const Vector3 turn = at_rest.get(SC_NAME("rotation"), node->get_rotation());
		const Vector3 size = at_rest.get(SC_NAME("scale"), node->get_scale());
		pose.basis = Basis::from_euler(turn, node->get_rotation_order()) * Basis::from_scale(size);
	}
	return pose;
}

/// While it lives, what the module adds to how the thing stands is off it, a platform is where it was put last, and what goes
/// somewhere by itself is there.
struct AtRest {
	const Object *object;
	const SCAsGiven given{Object::cast_to<Node>(object)};
	const SCHeldOff added = hold_off_own(object);
	const SCHeldOff at_goals = stand_at_goals(object);
	const Dictionary properties = all_at_rest(object);

	explicit AtRest(const Object *p_object) : object(p_object) {}
	Variant get(const SCStoredProperty &property) const {
		if (properties.is_empty()) {
			return read(object, property);
		}
		const StringName &name = property.name;
		if (const Node3D *node = name == SC_NAME("transform") ? Object::cast_to<Node3D>(object) : nullptr) {
			return whole_pose(node, properties);
		}
		return properties.has(name) ? properties[name] : read(object, property);
	}
};

// ---- Resources ----

Resource *resource_in(const Variant &value) { return Object::cast_to<Resource>(live_object(value)); }

/// Of a resource that belongs to a thing alone, only these few are noted: no code lies in them.
bool can_note_within(const StringName &type) {
	static constexpr const char *types[] = {"Material", "Environment", "PhysicsMaterial"};
	return ClassDB::class_exists(type) && ClassDB::can_instantiate(type) &&
			std::any_of(std::begin(types), std::end(types),
					[&](const char *each) { return ClassDB::is_parent_class(type, each); });
}

Ref<Resource> fresh_resource(const StringName &type) {
	return can_note_within(type) ? Ref<Resource>(resource_in(ClassDB::instantiate(type))) : Ref<Resource>();
}

// ---- One property ----

constexpr const char *GROUPS = "groups", *PROPERTIES = "properties", *FILES = "files", *WITHIN = "within",
					 *MADE = "made";

void note(Dictionary &r_differences, const char *part, const StringName &name, const Variant &value) {
	if (!r_differences.has(part)) {
		r_differences[part] = Dictionary();
	}
	Dictionary noted = r_differences[part];
	noted[name] = value;
}

/// Notes a resource in whose place was none, or another kind.
Dictionary made_anew(const Resource *resource) {
	const StringName type = resource->get_class();
	Dictionary within = differences(resource, fresh_resource(type).ptr());
	within[MADE] = type;
	return within;
}

void note_resource(Dictionary &r_differences, const StringName &name, const Resource *now, const Resource *then) {
	const String path = now->get_path();
	if (then && !path.is_empty() && path == then->get_path()) {
		return;
	}
	if (lies_in_project(path)) {
		note(r_differences, FILES, name, path);
		return;
	}
	const StringName type = now->get_class();
	if (!can_note_within(type)) {
		return;
	}
	if (then && StringName(then->get_class()) == type) {
		if (const Dictionary within = differences(now, then); !within.is_empty()) {
			note(r_differences, WITHIN, name, within);
		}
		return;
	}
	note(r_differences, WITHIN, name, made_anew(now));
}

/// Notes nothing when both are alike, or when nobody could find it again.
void note_difference(Dictionary &r_differences, const StringName &name, const Variant &now, const Variant &then) {
	if (now.get_type() == then.get_type() && now == then) {
		return;
	}
	if (const Resource *resource = resource_in(now)) {
		note_resource(r_differences, name, resource, resource_in(then));
	} else if (!holds_an_object(now) || is_null_or_freed(now)) {
		if (!is_null_or_freed(now) || !is_null_or_freed(then)) {
			note(r_differences, PROPERTIES, name, is_null_or_freed(now) ? Variant() : now);
		}
	}
}

/// Such as how many there are of each item in a chest. What the module notes for itself isn't among them.
void note_list_with_resources(Dictionary &r_differences, const StringName &name, const Variant &now) {
	if (!resource_in(now) && holds_a_resource(now) && !String(name).begins_with("metadata/tallowmere")) {
		Dictionary list;
		list[name] = now;
		const Dictionary noted = noted_values.call(SC_NAME("all_noted"), list);
		if (noted.has(name)) {
			note(r_differences, FILES, name, noted[name]);
		}
	}
}

// ---- Putting back ----

Dictionary part_of(const Dictionary &differences, const char *part) {
	const Variant held = differences.get(part, Variant());
	return held.get_type() == Variant::DICTIONARY ? (Dictionary)held : Dictionary();
}

bool may_hold(const SCStoredProperty &property, const Resource *resource) {
	const PackedStringArray classes = property.classes.split(",", false);
	return resource && std::any_of(classes.ptr(), classes.ptr() + classes.size(), [&](const String &type) {
		return resource->is_class(type);
	});
}

/// The resource of the thing's own that was noted; null for a damaged note.
Ref<Resource> made_again(const Variant &noted, Resource *then) {
	const Dictionary within = noted.get_type() == Variant::DICTIONARY ? (Dictionary)noted : Dictionary();
	const Ref<Resource> fresh = within.has(MADE) ? fresh_resource(within[MADE]) : Ref<Resource>(then);
	if (fresh.is_null() || !can_note_within(fresh->get_class())) {
		return Ref<Resource>();
	}
	const Ref<Resource> own = clean_copy_of(fresh.ptr());
	make_differ(own.ptr(), fresh.ptr(), within);
	return own;
}

/// Scripts and clips hold what a thing has for itself, such as the material that flashes. So that stays the same one, and is
/// made as it was. But machines may still be at work on a copy that they have made, which has a mark. And several things may
/// have in common what a script has made for them: that stays only if it is as it was, with all that can't be noted, such as
/// what a camera films.
bool stays_its_own(const Variant &now, const Variant &then, const Variant &noted) {
	Resource *own = resource_in(now);
	const Dictionary within = noted.get_type() == Variant::DICTIONARY ? (Dictionary)noted : Dictionary();
	const Ref<Resource> fresh = within.has(MADE) ? fresh_resource(within[MADE]) : Ref<Resource>(resource_in(then));
	if (!own || fresh.is_null() || own == fresh.ptr() || !own->get_path().is_empty() ||
			!own->get_meta_list().is_empty() || own->get_class() != fresh->get_class() ||
			!can_note_within(own->get_class())) {
		return false;
	}
	if (within.has(MADE) && made_anew(own) != within) {
		return false;
	}
	make_differ(own, fresh.ptr(), within);
	return true;
}

struct Noted {
	const Dictionary properties, files, within;

	explicit Noted(const Dictionary &differences) :
			properties(part_of(differences, PROPERTIES)), files(part_of(differences, FILES)),
			within(part_of(differences, WITHIN)) {}

	Dictionary by_name() const {
		Dictionary all = properties.duplicate();
		all.merge(files);
		all.merge(within);
		return all;
	}
	/// What the property is to become; nothing when it stays.
	std::optional<Variant> wanted(const SCStoredProperty &property, const Variant &now, const Variant &then) const {
		const StringName &name = property.name;
		if (properties.has(name)) {
			const Variant value = properties[name];
			const Variant::Type type = is_null_or_freed(then) ? now.get_type() : then.get_type();
			const bool fits = value.get_type() == type || property.is_metadata || type == Variant::NIL ||
					(type == Variant::OBJECT && value.get_type() == Variant::NIL);
			return fits && !holds_an_object(value) ? std::optional(value) : std::nullopt;
		}
		if (!files.has(name) && stays_its_own(now, then, within.get(name, Variant()))) {
			return std::nullopt;
		}
		if (property.is_metadata && files.has(name) && files[name].get_type() != Variant::STRING) {
			return noted_values.call(SC_NAME("found"), files[name]);
		}
		if (files.has(name) || within.has(name)) {
			const Ref<Resource> found =
					files.has(name) ? load_from_project(files[name]) : made_again(within[name], resource_in(then));
			return may_hold(property, found.ptr()) ? std::optional<Variant>(found) : std::nullopt;
		}
		// It was as in its file. What can't be noted may have been there then, too.
		Dictionary changed;
		note_difference(changed, name, now, then);
		const bool is_known = then.get_type() != Variant::NIL || now.get_type() == Variant::OBJECT ||
				property.is_metadata || String(name).begins_with(SC_THEME_OVERRIDE) ||
				String(name).begins_with("shader_parameter/");
		return !changed.is_empty() && is_known ? std::optional(then) : std::nullopt;
	}
};

// ---- Groups ----

/// The engine has some for itself, and some nodes join theirs as they begin.
bool is_joined_by_itself(const StringName &group) {
	return String(group).begins_with("_") || group == SC_NAME("tallowmere_hearing");
}

void note_groups(Dictionary &r_differences, const Node *node, const Node *fresh) {
	const auto note_others = [&](const Node *in, const Node *other, bool joined) {
		const TypedArray<StringName> groups = in->get_groups();
		for (const Variant &group : groups) {
			if (!other->is_in_group(group) && !is_joined_by_itself(group)) {
				note(r_differences, GROUPS, group, joined);
			}
		}
	};
	note_others(node, fresh, true);
	note_others(fresh, node, false);
}

void join(Node *node, const Node *fresh, const Dictionary &noted) {
	Dictionary changed;
	note_groups(changed, node, fresh);
	Dictionary wanted = part_of(changed, GROUPS);
	for (const Variant &group : wanted.keys()) {
		wanted[group] = !(bool)wanted[group];
	}
	wanted.merge(noted, true);
	for (const Variant &group : wanted.keys()) {
		if (is_truthy(wanted[group])) {
			node->add_to_group(group, true);
		} else if (node->is_in_group(group)) {
			node->remove_from_group(group);
		}
	}
}

} // namespace

/// What has begun since isn't so any more. False when the thing is gone then.
static bool end_what_passes(Object *object) {
	const uint64_t id = object->get_instance_id();
	end_ways(object);
	end_fade(object);
	if (ObjectDB::get_instance(id)) {
		end_short_changes(object);
	}
	return ObjectDB::get_instance(id);
}

static const StringName &smoothness() { return SC_NAME("physics_interpolation_mode"); }

/// Whoever was drawn smoothly is again, with the cameras on it first: the engine warns of one that falls behind.
static void draw_smoothly(Object *object, const Dictionary &properties) {
	const bool was_smooth = properties.get(smoothness(), Variant()) == Variant(Node::PHYSICS_INTERPOLATION_MODE_ON);
	if (was_smooth && SCMachineBase::core_smoothing_switched_on()) {
		SCMachineBase::core_smooth_moved_in_physics(Object::cast_to<Node>(object));
	}
}

/// A menu that fades out as it loads a game goes on with that, unless it was open then.
static bool fades_out_on_screen(const Object *object) {
	const Control *control = Object::cast_to<Control>(object);
	return control && fades_in(control) == false && lies_in_layer(control);
}

Dictionary differences(const Object *p_object, const Object *p_fresh) {
	Dictionary found;
	const AtRest now(p_object);
	stored_properties(p_object, p_fresh).for_each([&](const SCStoredProperty &property) {
		const Variant value = now.get(property), fresh = read(p_fresh, property);
		note_difference(found, property.name, value, fresh);
		if (property.is_metadata && (value.get_type() != fresh.get_type() || value != fresh)) {
			note_list_with_resources(found, property.name, value);
		}
	});
	if (const Node *node = Object::cast_to<Node>(p_object), *fresh = Object::cast_to<Node>(p_fresh); node && fresh) {
		note_groups(found, node, fresh);
	}
	return found;
}

void make_differ(Object *p_object, const Object *p_fresh, const Dictionary &p_differences) {
	const uint64_t id = p_object->get_instance_id();
	const bool fades_out = fades_out_on_screen(p_object);
	if (!fades_out && !end_what_passes(p_object)) {
		return;
	}
	const Noted noted(p_differences);
	if (Node *node = Object::cast_to<Node>(p_object)) {
		join(node, Object::cast_to<Node>(p_fresh), part_of(p_differences, GROUPS));
	}
	SCAsGiven given(Object::cast_to<Node>(p_object));
	const SCHeldOff added = hold_off_own(p_object);
	draw_smoothly(p_object, noted.properties);
	const Node *node = Object::cast_to<Node>(p_object);
	const bool is_yet_to_come = node && !node->is_inside_tree();
	// All views are off as soon as somebody is drawn smoothly, which may have been later than what was noted.
	const bool keeps_smoothness =
			is_yet_to_come || (Object::cast_to<Viewport>(node) && SCMachineBase::core_smoothing_switched_on());
	const auto give_back = [&](const SCStoredProperty &property) {
		// Setting one can run the game's own code.
		if (!ObjectDB::get_instance(id) || (keeps_smoothness && property.name == smoothness())) {
			return;
		}
		const Variant now = at_rest(p_object, property.name);
		const std::optional<Variant> wanted = noted.wanted(property, now, read(p_fresh, property));
		if (!wanted || (wanted->get_type() == now.get_type() && *wanted == now)) {
			return;
		}
		// What was never set in a material has no value that one could go back to.
		if (property.name == SC_NAME("transform") ||
				(wanted->get_type() == Variant::NIL && Object::cast_to<Resource>(p_object))) {
			p_object->set(property.name, *wanted);
		} else {
			set_for_good(p_object, property.name, *wanted);
		}
	};
	if (const StringName count = entry_count_of(p_object); !count.is_empty()) {
		give_back({count, String()});
	}
	if (ObjectDB::get_instance(id)) {
		stored_properties(p_object, p_fresh, noted.by_name()).for_each(give_back);
	}
	given.stand_at_once();
	if (fades_out && ObjectDB::get_instance(id) && is_truthy(at_rest(p_object, SC_NAME("visible")))) {
		end_what_passes(p_object);
	}
}

// ---- For scripts ----

static Dictionary differences_for_script(const Object *p_object, const Object *p_fresh) {
	return p_object && p_fresh ? differences(p_object, p_fresh) : Dictionary();
}
static void make_differ_for_script(Object *p_object, const Object *p_fresh, const Dictionary &p_differences) {
	if (p_object && p_fresh) {
		make_differ(p_object, p_fresh, p_differences);
	}
}

SC_NATIVES(differences) {
	register_native_helper("differences", &helper_of<&differences_for_script>);
	register_native_helper("make_differ", &helper_of<&make_differ_for_script>);
	register_native_helper("lies_in_layer", &helper_of<&lies_in_layer>);
}
