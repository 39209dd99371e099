// Resources: their path and its cache, and copies.
#include "core/resource_cache.hpp"

#include "core/containers.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <map>
#include <mutex>

// Gives each resource path at most one registered owner and copies resources by walking their
// stored properties. set_path, take_over_path and the destructor keep a process-wide table from
// path to instance ID in step with each resource's own path, under one lock. Duplication has two
// modes: the shallow one passes values on as they are, the deep one sends each through DeepCopy.
ENGINE_CLASS(Resource)

namespace {

struct Cache {
	std::mutex lock;
	// IDs instead of handles, so that the table doesn't keep a resource alive.
	std::map<godot::String, uint64_t> ids;
};
Cache &cache() {
	// Never freed: resources may outlive every static.
	static Cache *const the_cache = new Cache;
	return *the_cache;
}

} // namespace

namespace engine {

godot::Ref<godot::Resource> cached_resource(const godot::String &p_path) {
	const std::lock_guard<std::mutex> guard(cache().lock);
	auto found = cache().ids.find(p_path);
	if (found == cache().ids.end()) {
		return nullptr;
	}
	// An ID whose object is gone gives null here, the same answer as for an unknown path.
	return godot::Object::cast_to<godot::Resource>(godot::ObjectDB::get_instance(found->second));
}

} // namespace engine

namespace godot {

Resource::~Resource() {
	if (path.is_empty()) {
		return;
	}
	const std::lock_guard<std::mutex> guard(cache().lock);
	auto found = cache().ids.find(path);
	// The path may meanwhile be registered to another resource, whose entry must stay.
	if (found != cache().ids.end() && found->second == get_instance_id()) {
		cache().ids.erase(found);
	}
}

void Resource::set_path(const String &p_path) {
	if (path == p_path) {
		return;
	}
	const std::lock_guard<std::mutex> guard(cache().lock);
	// An empty path is never registered; setting it is how a resource gives up its place.
	if (!p_path.is_empty()) {
		auto other = cache().ids.find(p_path);
		// Checked before anything changes, so a refused path leaves both the table and this
		// resource as they were. An entry whose object no longer exists is simply overwritten.
		ERR_FAIL_COND_MSG(other != cache().ids.end() && ObjectDB::get_instance(other->second),
				"Another resource is loaded from path '" + p_path + "' (possible cyclic resource inclusion).");
		cache().ids[p_path] = get_instance_id();
	}
	auto before = cache().ids.find(path);
	if (before != cache().ids.end() && before->second == get_instance_id()) {
		cache().ids.erase(before);
	}
	path = p_path;
}

void Resource::take_over_path(const String &p_path) {
	// The old owner must let go first, or set_path would refuse. The table's lock is free again
	// when cached_resource returns, which matters because set_path takes it and std::mutex can't
	// be locked twice by one thread.
	if (const Ref<Resource> other = engine::cached_resource(p_path); other.is_valid() && other != this) {
		other->set_path(String());
	}
	set_path(p_path);
}

void Resource::set_name(const String &p_name) {
	name = p_name;
	emit_changed();
}

RID Resource::get_rid() const { return _get_rid(); }

String Resource::generate_scene_unique_id() {
	String id;
	for (int i = 0; i < 5; i++) {
		// 0 to 25 give a to z, and 26 to 35 give the digits: 27 becomes '1'. Nothing checks the
		// result against IDs already in use.
		const int64_t letter = UtilityFunctions::randi_range(0, 35);
		id += (char32_t)(letter < 26 ? 'a' + letter : '0' + letter - 26);
	}
	return id;
}

void Resource::emit_changed() {
	static const StringName changed("changed");
	emit_signal(changed);
}

namespace {

/// Copies a resource with all that belongs to it alone. One that is used twice is copied once, and resources that hold
/// each other come to an end.
struct DeepCopy {
	// From the original's instance ID to its copy, for one whole duplication.
	std::map<uint64_t, Ref<Resource>> copies;

	Variant value(const Variant &p_value) {
		switch (p_value.get_type()) {
			case Variant::ARRAY:
			case Variant::DICTIONARY:
				return engine::changed_copy(p_value, true, [this](const Variant &p_item) { return value(p_item); });
			case Variant::OBJECT: {
				const Resource *held = Object::cast_to<Resource>(p_value.get_validated_object());
				// A path with "::" names a resource inside another one's file, so it is copied
				// with its holder. One with a file of its own stays shared, as do scripts.
				const bool has_own_file = held && !held->get_path().is_empty() && !held->get_path().contains("::");
				return held && !has_own_file && !held->is_class("Script") ? Variant(resource(held)) : p_value;
			}
			// The packed arrays come last in Variant's list of types. They are shared when
			// assigned, so they need a real copy; the plain types before them don't.
			default: return p_value.get_type() >= Variant::PACKED_BYTE_ARRAY ? p_value.duplicate() : p_value;
		}
	}

	template <typename F>
	static void copy_properties(const Resource *p_from, const Ref<Resource> &p_to, F &&p_value) {
		// The script comes first, because the properties it declares exist only once it is
		// attached.
		p_to->set_script(p_from->get_script());
		const TypedArray<Dictionary> properties = p_from->get_property_list();
		for (const Variant &entry : properties) {
			const PropertyInfo property = PropertyInfo::from_dict(entry);
			if ((property.usage & PROPERTY_USAGE_STORAGE) && String(property.name) != "script") {
				p_to->set(property.name, p_value(p_from->get(property.name)));
			}
		}
	}

	Ref<Resource> resource(const Resource *p_resource) {
		// The copy enters the map before its properties are filled, so a resource that leads back
		// to itself finds it there. The reference survives the nested calls, since std::map
		// doesn't move its entries when it grows.
		Ref<Resource> &copy = copies[p_resource->get_instance_id()];
		if (copy.is_null()) {
			copy = ClassDB::instantiate(p_resource->get_class());
			ERR_FAIL_COND_V(copy.is_null(), nullptr);
			copy_properties(p_resource, copy, [this](const Variant &p_value) { return value(p_value); });
		}
		return copy;
	}
};

} // namespace

/// A shallow copy shares lists and tables too.
Ref<Resource> Resource::duplicate(bool p_subresources) const {
	if (p_subresources) {
		// The resource asked for is copied even if it has its own file; that test applies only to
		// what it holds.
		return DeepCopy().resource(this);
	}
	const Ref<Resource> copy = ClassDB::instantiate(get_class());
	ERR_FAIL_COND_V(copy.is_null(), nullptr);
	DeepCopy::copy_properties(this, copy, [](const Variant &p_value) { return p_value; });
	return copy;
}

void Resource::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_path", "path"), &Resource::set_path);
	ClassDB::bind_method(D_METHOD("take_over_path", "path"), &Resource::take_over_path);
	ClassDB::bind_method(D_METHOD("get_path"), &Resource::get_path);
	ClassDB::bind_method(D_METHOD("is_built_in"), &Resource::is_built_in);
	ClassDB::bind_method(D_METHOD("set_path_cache", "path"), &Resource::set_path_cache);
	ClassDB::bind_method(D_METHOD("set_name", "name"), &Resource::set_name);
	ClassDB::bind_method(D_METHOD("get_name"), &Resource::get_name);
	ClassDB::bind_method(D_METHOD("get_rid"), &Resource::get_rid);
	ClassDB::bind_method(D_METHOD("set_local_to_scene", "enable"), &Resource::set_local_to_scene);
	ClassDB::bind_method(D_METHOD("is_local_to_scene"), &Resource::is_local_to_scene);
	ClassDB::bind_method(D_METHOD("set_scene_unique_id", "id"), &Resource::set_scene_unique_id);
	ClassDB::bind_method(D_METHOD("get_scene_unique_id"), &Resource::get_scene_unique_id);
	ClassDB::bind_static_method("Resource", D_METHOD("generate_scene_unique_id"), &Resource::generate_scene_unique_id);
	ClassDB::bind_method(D_METHOD("emit_changed"), &Resource::emit_changed);
	ClassDB::bind_method(D_METHOD("duplicate", "subresources"), &Resource::duplicate, DEFVAL(false));

	ADD_SIGNAL(MethodInfo("changed"));
	ADD_GROUP("Resource", "resource_");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "resource_local_to_scene"), "set_local_to_scene", "is_local_to_scene");
	// Without the storage flag, copy_properties passes over the path, so a duplicate doesn't claim
	// the original's. The scene ID below stays behind in the same way.
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_path", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR),
			"set_path", "get_path");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_name"), "set_name", "get_name");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "resource_scene_unique_id", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_scene_unique_id", "get_scene_unique_id");
}

} // namespace godot
