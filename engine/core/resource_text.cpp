// Text resources (.tres) and scenes (.tscn): read and written in the engine's own layout.
//
// A file lists what it needs from other files (ext_resource), the resources that live in it (sub_resource), and then
// either one resource or the nodes of a scene. Each thing is known before it is referred to.
#include "core/object_access.hpp"
#include "core/resource_cache.hpp"
#include "core/resource_files.hpp"
#include "core/scene_data.hpp"
#include "core/text/variant_text.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <map>
#include <set>
#include <utility>

namespace engine {

namespace {

// Reads one file from top to bottom in a single pass. `text` hands out tags and assignments, and
// while it parses a value it calls back into `find` for references, which therefore only see what
// earlier tags have put into the two maps.
class Reader {
	const String path;
	const ResourceLoader::CacheMode mode;
	TextReader text;
	std::map<String, Ref<Resource>> external;
	std::map<String, Ref<Resource>> internal;

	// Turns a reference inside a value into the resource with that id. Every kind other than
	// "ExtResource" is looked up among the file's own parts, and a reference without arguments
	// counts as not found.
	bool find(const String &p_kind, const Array &p_arguments, Variant &r_value) {
		const std::map<String, Ref<Resource>> &known = p_kind == "ExtResource" ? external : internal;
		const auto found = p_arguments.is_empty() ? known.end() : known.find(String(p_arguments[0]));
		if (found == known.end()) {
			return false;
		}
		r_value = found->second;
		return true;
	}

	// Prints the reason with the path and the current line, and always gives null. The methods
	// that return a bool call it for the message alone and have to return false themselves.
	Ref<Resource> fail(const String &p_reason) {
		ERR_FAIL_V_MSG(
				nullptr, path + String(":") + String::num_int64(text.line) + " - Parse Error: " + p_reason + ".");
	}

	String field(const char *p_name) const { return text.fields.get(p_name, String()); }

	// The two deep modes are handed on to the files that this one needs. Plain ignoring or
	// replacing holds for this file only, so the others are taken from the cache where they are
	// there.
	ResourceLoader::CacheMode mode_of_others() const {
		const bool deep =
				mode == ResourceLoader::CACHE_MODE_IGNORE_DEEP || mode == ResourceLoader::CACHE_MODE_REPLACE_DEEP;
		return deep ? mode : ResourceLoader::CACHE_MODE_REUSE;
	}

	bool read_external() {
		String file = field("path");
		if (file.is_relative_path()) {
			file = path.get_base_dir().path_join(file);
		}
		// This can come back to `load_text_resource` for another text file, with a new Reader. One
		// that can't be loaded ends the reading of this file too.
		const Ref<Resource> resource = ResourceLoader::get_singleton()->load(file, field("type"), mode_of_others());
		if (resource.is_null()) {
			fail("[ext_resource] referenced non-existent resource at: " + file);
			return false;
		}
		external[field("id")] = resource;
		return true;
	}

	Ref<Resource> make(const String &p_type) {
		const Variant made = ClassDB::can_instantiate(p_type) ? ClassDB::instantiate(p_type) : Variant();
		// `made` holds the object until the returned Ref has its own hold on it, so it has to
		// outlive the cast. A class that is no Resource ends as null here, like one that can't be
		// made.
		Resource *resource = Object::cast_to<Resource>(made.get_validated_object());
		return resource ? Ref<Resource>(resource) : fail("Can't create resource of type: '" + p_type + "'");
	}

	/// Reads assignments up to the next tag. False at a fault.
	template <typename F>
	bool read_properties(TextReader::Item &r_next, F &&p_take) {
		// The item that ended the assignments stays in `r_next`. The caller must go on with that
		// one, as another `next()` would skip a tag.
		for (r_next = text.next(); r_next == TextReader::ASSIGNMENT; r_next = text.next()) {
			p_take(text.name, text.value);
		}
		if (r_next == TextReader::FAULT) {
			fail(text.error);
		}
		return r_next != TextReader::FAULT;
	}

	bool read_into(const Ref<Resource> &p_resource, TextReader::Item &r_next) {
		return read_properties(r_next, [&](const String &p_name, const Variant &p_value) {
			// A value that doesn't fit is reported and left out, and the rest of the resource is
			// still read. Only a fault in the text itself makes the result false.
			if (!set_from_file(p_resource.ptr(), p_name, p_value)) {
				fail(misfit_text(p_resource.ptr(), p_name, p_value));
			}
		});
	}

	/// A resource that lives in this file. Whoever still holds it from an earlier load shares it, as with whole files.
	bool read_part(TextReader::Item &r_next) {
		const String id = field("id");
		const String part_path = path + String("::") + id;
		Ref<Resource> part = mode == ResourceLoader::CACHE_MODE_REUSE ? cached_resource(part_path) : Ref<Resource>();
		if (part.is_valid()) {
			internal[id] = part;
			// The part in use keeps its present values. Its assignments are still read, to get to
			// the next tag, but dropped.
			return read_properties(r_next, [](const String &, const Variant &) {});
		}
		part = make(field("type"));
		if (part.is_null()) {
			return false;
		}
		// Under this path a later load that reuses can find the part. The ignoring modes leave
		// whatever the cache holds in its place.
		if (mode != ResourceLoader::CACHE_MODE_IGNORE && mode != ResourceLoader::CACHE_MODE_IGNORE_DEEP) {
			part->take_over_path(part_path);
		}
		part->set_scene_unique_id(id);
		// Entered before its assignments are read, so that they can already refer to the part
		// itself.
		internal[id] = part;
		return read_into(part, r_next);
	}

	bool read_node(SceneData &r_scene, TextReader::Item &r_next) {
		SceneNode node;
		// Taken before the properties are read, since `text.line` moves on with them.
		node.line = (int)text.line;
		node.name = field("name");
		node.type = field("type");
		node.parent = NodePath(field("parent"));
		node.groups = text.fields.get("groups", Array());
		// Goes through a String, so that both index="2" and index=2 give 2. Without the field it
		// is -1.
		node.index = (int)String(text.fields.get("index", "-1")).to_int();
		node.node_paths = text.fields.get("node_paths", PackedStringArray());
		// The Ref comes out null for a resource of another class as well, so the check below
		// catches both a missing resource and one that is no scene.
		const Ref<PackedScene> instance = text.fields.get("instance", Variant());
		node.instance = instance;
		if (text.fields.has("instance") && instance.is_null()) {
			fail("The node '" + String(node.name) + "' is an instance of something that is no scene");
			return false;
		}
		// Properties are only collected here, in file order. No node exists yet that they could be
		// set on.
		const bool whole = read_properties(r_next, [&](const String &p_name, const Variant &p_value) {
			node.properties.push_back({p_name, p_value});
		});
		r_scene.nodes.push_back(node);
		return whole;
	}

	void read_connection(SceneData &r_scene) {
		SceneConnection connection;
		connection.line = (int)text.line;
		connection.signal = field("signal");
		connection.from = NodePath(field("from"));
		connection.to = NodePath(field("to"));
		connection.method = field("method");
		// What is missing gets the value for which `scene_text` leaves the field out. The two have
		// to stay in step, or connections would change by being saved and loaded.
		connection.flags = text.fields.get("flags", Object::CONNECT_PERSIST);
		connection.unbinds = text.fields.get("unbinds", 0);
		connection.binds = text.fields.get("binds", Array());
		r_scene.connections.push_back(connection);
	}

public:
	// The callback keeps `this`, so a Reader must not be copied or moved. The maps are also built
	// after `text`, so nothing may be resolved before the constructor is done.
	Reader(const String &p_path, const String &p_text, ResourceLoader::CacheMode p_mode) :
			path(p_path), mode(p_mode),
			text(p_text, [this](const String &p_kind, const Array &p_arguments, Variant &r_value) {
				return find(p_kind, p_arguments, r_value);
			}) {}

	// Goes from tag to tag, with `item` always the next thing to handle. Branches that read
	// assignments get it from `read_properties`; the others have to call `next()` themselves, or
	// the loop would see the same tag again.
	Ref<Resource> read() {
		TextReader::Item item = text.next();
		const bool is_scene = text.name == "gd_scene";
		if (item != TextReader::TAG || (!is_scene && text.name != "gd_resource")) {
			return fail(text.error.is_empty() ? String("Unrecognized file type: '") + text.name + "'" : text.error);
		}
		const String type = is_scene ? String("PackedScene") : field("type");
		Ref<Resource> main = make(type);
		if (main.is_null()) {
			return main;
		}
		item = text.next();
		String tag;
		while (item == TextReader::TAG) {
			tag = text.name;
			if (tag == "ext_resource") {
				if (!read_external()) {
					return nullptr;
				}
				item = text.next();
			} else if (tag == "sub_resource") {
				if (!read_part(item)) {
					return nullptr;
				}
			} else if (tag == "resource" && !is_scene) {
				if (!read_into(main, item)) {
					return nullptr;
				}
			} else if (tag == "node" && is_scene) {
				if (!read_node(SceneData::of(Object::cast_to<PackedScene>(main.ptr())), item)) {
					return nullptr;
				}
			} else if (tag == "connection" && is_scene) {
				read_connection(SceneData::of(Object::cast_to<PackedScene>(main.ptr())));
				item = text.next();
			} else if (tag == "editable") {
				item = text.next();
			} else {
				return fail("Unexpected tag '" + tag + "'");
			}
		}
		// Something other than a tag stopped the loop, such as an assignment right after an
		// [ext_resource], which takes none.
		if (item != TextReader::END) {
			return fail(text.error.is_empty() ? String("Expected a tag, found '") + text.name + "'" : text.error);
		}
		// The last tag tells whether the file is whole. One that ends after its header or its
		// lists has no resource or node, and is refused instead of giving an empty result.
		if (tag.is_empty() || tag == "ext_resource" || tag == "sub_resource") {
			return fail("Unexpected end of file");
		}
		return main;
	}
};

/// What the file says of a resource. A number that equals its usual value is left out even when one of the two is whole
/// and the other isn't, as 0 for 0.0.
std::vector<std::pair<StringName, Variant>> properties_of(const Resource *p_resource) {
	auto properties = stored_properties(p_resource);
	std::erase_if(properties, [p_resource](const auto &p_property) {
		const Variant usual = ClassDB::class_get_property_default_value(p_resource->get_class(), p_property.first);
		Variant equal;
		bool valid = false;
		Variant::evaluate(Variant::OP_EQUAL, p_property.second, usual, equal, valid);
		// Without a known usual value, or with one that can't be compared, the property stays in
		// the file. It is better to write too much than to lose a value.
		return usual.get_type() != Variant::NIL && valid && equal.booleanize();
	});
	return properties;
}

// Works in two passes. Gathering fills the lists, the ids and the lines of each resource; then
// `head`, `parts` and the rest put the text together from them. One Writer serves for one file.
class Writer {
	const String path;
	/// Written in full, wherever it came from.
	Resource *const main;
	/// In the order in which the file lists them: each after all that it refers to.
	std::vector<Ref<Resource>> external;
	std::vector<Ref<Resource>> internal;
	// By instance id, in three states: no entry for what hasn't been gathered, an empty id while a
	// resource's parts are being gathered, and the final id after that.
	std::map<uint64_t, String> ids;
	std::set<String> taken;
	/// The assignments of each resource.
	std::map<uint64_t, String> lines;
	int depth = 0;

	// Parts of other files, with "::" in their path, don't count as external: they are written
	// into this file in full. So is anything that bears the path being saved to.
	bool is_external(const Resource *p_resource) const {
		const String file = p_resource->get_path();
		return p_resource != main && !file.is_empty() && !file.contains("::") && file != path;
	}

	// Only `gather_resource` adds ids, so whatever is found here is a Resource. An empty id means
	// that the resource is still being gathered: if A holds B and B holds A, then B's line for A
	// says null, while A refers to B as usual.
	String reference(const Object *p_object) const {
		const auto id = ids.find(p_object->get_instance_id());
		if (id == ids.end()) {
			return String();
		}
		const Resource *resource = Object::cast_to<Resource>(p_object);
		ERR_FAIL_COND_V_MSG(id->second.is_empty(), "null",
				"Circular reference to resource being saved found: '" + path + "' will be null next time it's loaded.");
		return (is_external(resource) ? String("ExtResource(\"") : String("SubResource(\"")) + id->second + "\")";
	}

	/// Keeps the id that a resource was loaded with; else makes one that is the same each time it is saved.
	String new_id(const Resource *p_resource) {
		String id = p_resource->get_scene_unique_id();
		// `ids` already counts this resource. If only the main resource and its first part are
		// noted, the number starts at 3, as in "Gradient_3". A kept id that another part has taken
		// is replaced in the same way, so no two parts share one.
		for (int64_t number = (int64_t)ids.size() + 1; id.is_empty() || taken.count(id); number++) {
			id = p_resource->get_class() + "_" + String::num_int64(number);
		}
		taken.insert(id);
		return id;
	}

	void gather(const Variant &p_value) {
		// The writer of values goes no deeper either; a list that holds itself has no end.
		if (depth >= DEEPEST_VALUE) {
			return;
		}
		depth++;
		gather_any(p_value);
		depth--;
	}

	void gather_any(const Variant &p_value) {
		switch (p_value.get_type()) {
			case Variant::ARRAY: {
				const Array list = p_value;
				// The script that types a list is named in the text of the list, so it needs an id
				// even when the list is empty. The same goes for the keys and values of a
				// dictionary.
				gather(list.get_typed_script());
				for (const Variant &item : list) {
					gather(item);
				}
				break;
			}
			case Variant::DICTIONARY: {
				const Dictionary table = p_value;
				gather(table.get_typed_key_script());
				gather(table.get_typed_value_script());
				for (const Variant &key : table.keys()) {
					gather(key);
					gather(table[key]);
				}
				break;
			}
			case Variant::OBJECT: gather_resource(Object::cast_to<Resource>(p_value.get_validated_object())); break;
			default: break;
		}
	}

	// Adds a resource after all that it refers to. If the main resource holds A and A holds B,
	// `internal` becomes B, A, main. Objects that are no resources arrive as null and are passed
	// over.
	void gather_resource(Resource *p_resource) {
		if (!p_resource || ids.count(p_resource->get_instance_id())) {
			return;
		}
		if (is_external(p_resource)) {
			external.push_back(p_resource);
			const String name = p_resource->get_path().get_file().get_basename().validate_node_name();
			ids[p_resource->get_instance_id()] = String::num_int64((int64_t)external.size()) + "_" + name;
			return;
		}
		// Noted before its parts are looked at, so that resources which hold each other come to an end. It has its id only
		// when it stands in the file, after its parts.
		ids[p_resource->get_instance_id()] = String();
		// The depth counts within one value. A resource is written as a short reference, not
		// inside the value that holds it, so its own properties start from 0 again.
		const int outer_depth = std::exchange(depth, 0);
		const auto properties = properties_of(p_resource);
		for (const auto &property : properties) {
			gather(property.second);
		}
		depth = outer_depth;
		// Has to come after the loop, when the parts have their ids, and before this resource gets
		// its own: a reference to itself must become null, as its id isn't known yet to whoever
		// reads the file.
		lines[p_resource->get_instance_id()] = lines_of(properties);
		ids[p_resource->get_instance_id()] = new_id(p_resource);
		internal.push_back(p_resource);
	}

	String text_of(const Variant &p_value) const {
		return variant_to_text(p_value, [this](Object *p_object) { return reference(p_object); });
	}
	String lines_of(const std::vector<std::pair<StringName, Variant>> &p_properties) const {
		String text;
		for (const auto &[name, value] : p_properties) {
			String key = name;
			// A name with a space is put in quotes, so that it stays one key.
			text += (key.contains(" ") ? quoted(key) : key) + " = " + text_of(value) + "\n";
		}
		return text;
	}
	static String quoted(const String &p_text) { return "\"" + p_text.c_escape() + "\""; }

	String head(const String &p_tag) const {
		String text = "[" + p_tag + " format=3]\n";
		for (const Ref<Resource> &resource : external) {
			text += (resource == external.front() ? String("\n") : String()) +
					"[ext_resource type=" + quoted(file_type(resource.ptr())) +
					" path=" + quoted(resource->get_path()) + " id=" + quoted(ids.at(resource->get_instance_id())) +
					"]\n";
		}
		return text;
	}
	// Scripts are listed under the common class, whatever language's class they really have.
	static String file_type(const Resource *p_resource) {
		return p_resource->is_class("Script") ? String("Script") : p_resource->get_class();
	}
	String parts() const {
		String text;
		for (const Ref<Resource> &resource : internal) {
			text += "\n[sub_resource type=" + quoted(resource->get_class()) +
					" id=" + quoted(ids.at(resource->get_instance_id())) + "]\n" +
					lines.at(resource->get_instance_id());
		}
		return text;
	}

	String scene_text(const SceneData &p_scene) {
		String text;
		for (const SceneNode &node : p_scene.nodes) {
			text += "\n[node name=" + quoted(node.name);
			if (!node.type.is_empty()) {
				text += " type=" + quoted(node.type);
			}
			// The first node is the root and has no parent field. It is told apart by its place in
			// the list, so the root has to stay in front.
			if (&node != &p_scene.nodes.front()) {
				text += " parent=" + quoted(node.parent);
			}
			if (!node.node_paths.is_empty()) {
				text += " node_paths=" + text_of(node.node_paths);
			}
			if (node.instance.is_valid()) {
				text += " instance=" + text_of(node.instance);
			}
			if (!node.groups.is_empty()) {
				PackedStringArray groups;
				for (const Variant &group : node.groups) {
					groups.push_back(quoted(group));
				}
				text += " groups=[" + String(", ").join(groups) + "]";
			}
			text += "]\n" + lines_of(node.properties);
		}
		for (const SceneConnection &connection : p_scene.connections) {
			text += "\n[connection signal=" + quoted(connection.signal) + " from=" + quoted(connection.from) +
					" to=" + quoted(connection.to) + " method=" + quoted(connection.method);
			if (connection.flags != Object::CONNECT_PERSIST) {
				text += " flags=" + String::num_int64(connection.flags);
			}
			if (connection.unbinds) {
				text += " unbinds=" + String::num_int64(connection.unbinds);
			}
			if (!connection.binds.is_empty()) {
				text += " binds= " + text_of(connection.binds);
			}
			text += "]\n";
		}
		return text;
	}

public:
	// The main resource is held by a bare pointer, so the caller has to keep it alive while the
	// Writer is in use.
	Writer(Resource *p_main, const String &p_path) : path(p_path), main(p_main) {}

	String write() {
		if (const PackedScene *scene = Object::cast_to<PackedScene>(main)) {
			const SceneData &data = SceneData::of(scene);
			// A scene's nodes are kept beside its properties, so they are gone through here and
			// the scene itself isn't gathered. This must come before `scene_text`, which needs the
			// ids for its references.
			for (const SceneNode &node : data.nodes) {
				gather(node.instance);
				for (const auto &property : node.properties) {
					gather(property.second);
				}
			}
			const String nodes = scene_text(data);
			return head("gd_scene") + parts() + nodes;
		}
		gather_resource(main);
		// The main resource was added last, after all its parts. It leaves the list because it
		// gets the [resource] tag instead of a [sub_resource]; its lines stay in `lines`.
		internal.pop_back();
		const Ref<Script> script = main->get_script();
		String tag = "gd_resource type=" + quoted(main->get_class());
		if (script.is_valid() && !script->get_global_name().is_empty()) {
			tag += " script_class=" + quoted(script->get_global_name());
		}
		return head(tag) + parts() + "\n[resource]\n" + lines.at(main->get_instance_id());
	}
};

} // namespace

Ref<Resource> load_text_resource(const String &p_path, ResourceLoader::CacheMode p_mode) {
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::READ);
	ERR_FAIL_COND_V_MSG(file.is_null(), nullptr, "Cannot open file '" + p_path + "'.");
	// Files that need each other would be read without end.
	static thread_local std::set<String> being_read;
	ERR_FAIL_COND_V_MSG(!being_read.insert(p_path).second, nullptr,
			"Attempted to load a resource already being loaded from this thread, cyclic reference? " + p_path);
	// The path must be taken out again however the reading ends. A return between the insert and
	// the erase would make every later load of this path on this thread fail as a cycle.
	const Ref<Resource> resource = Reader(p_path, file->get_as_text(), p_mode).read();
	being_read.erase(p_path);
	return resource;
}

Error save_text_resource(const Ref<Resource> &p_resource, const String &p_path) {
	// The text is finished before the file is opened, because opening it for writing empties it.
	const String text = Writer(p_resource.ptr(), p_path).write();
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	ERR_FAIL_COND_V_MSG(file.is_null(), ERR_FILE_CANT_OPEN, "Cannot save file '" + p_path + "'.");
	return file->store_string(text) ? OK : ERR_FILE_CANT_WRITE;
}

} // namespace engine
