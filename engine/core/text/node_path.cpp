// Node paths: "../Door:position:y" is the names ".." and "Door" and the sub-names "position" and "y".
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <atomic>
#include <vector>

using namespace godot;
using engine::PathData;
using engine::TextAccess;
using engine::TextView;
using engine::view;

namespace engine {

// Keeps a path as two lists of names in a body that copied handles share and count; the empty path
// is a null pointer without a body. Text is cut at the first colon, and both halves are split into
// their parts. Whatever builds a body passes it through `finish` as the last step, which sets the
// hash or deletes a body with nothing in it. After that the code here only reads the lists, and
// the last `drop` deletes them.
struct PathData {
	std::atomic<int> handles = 1;
	bool absolute = false;
	std::vector<StringName> names;
	std::vector<StringName> subnames;
	uint32_t hash = 0;

	/// A path without any part is the empty path, which has no data.
	static PathData *finish(PathData *p_path) {
		// The lone root "/" has no names but is absolute, so it keeps its data.
		if (!p_path->absolute && p_path->names.empty() && p_path->subnames.empty()) {
			delete p_path;
			return nullptr;
		}
		p_path->hash = p_path->absolute;
		for (const std::vector<StringName> *part : {&p_path->names, &p_path->subnames}) {
			for (const StringName &name : *part) {
				p_path->hash = p_path->hash * 31 + (uint32_t)name.hash();
			}
			// Marks the end of a list, so that the hash depends on which list a name is in: with h
			// for the name's hash, "a" gives 961h + 32 and ":a" gives 31h + 962.
			p_path->hash = p_path->hash * 31 + 1;
		}
		return p_path;
	}
};

static String joined(const std::vector<StringName> &p_names, char32_t p_separator) {
	String made;
	for (size_t i = 0; i < p_names.size(); i++) {
		if (i) {
			made += p_separator;
		}
		made += p_names[i];
	}
	return made;
}

} // namespace engine

using engine::joined;

/// Calls back with every part between separators that isn't empty.
template <typename F>
static void for_each_part(TextView p_text, char32_t p_separator, F &&p_call) {
	while (!p_text.empty()) {
		const size_t end = std::min(p_text.find(p_separator), p_text.size());
		if (end) {
			p_call(StringName(engine::text(p_text.substr(0, end))));
		}
		// Without a separator `end` is the whole size, and removing one more than that would be
		// undefined.
		p_text.remove_prefix(std::min(end + 1, p_text.size()));
	}
}

NodePath::NodePath(const String &p_from) {
	if (p_from.is_empty()) {
		return;
	}
	const TextView whole = view(p_from);
	const TextView names = whole.substr(0, whole.find(U':'));
	PathData *read = new PathData;
	read->absolute = names.starts_with(U'/');
	for_each_part(names, U'/', [&](const StringName &p_name) { read->names.push_back(p_name); });
	// This rest still begins with the colon; the empty part before it is skipped.
	for_each_part(
			whole.substr(names.size()), U':', [&](const StringName &p_name) { read->subnames.push_back(p_name); });
	path = PathData::finish(read);
}

NodePath::NodePath(const NodePath &p_from) : path(p_from.path) {
	if (path) {
		// The source's own handle keeps the body alive meanwhile, so the count needs no ordering.
		path->handles.fetch_add(1, std::memory_order_relaxed);
	}
}

void NodePath::drop() {
	// Needs a path with data. The count before the subtraction is 1 for the last handle, and the
	// ordering makes the other handles' work visible before the delete.
	if (path->handles.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		delete path;
	}
}

String::String(const NodePath &p_from) {
	if (p_from.is_empty()) {
		return;
	}
	*this = p_from.is_absolute() ? "/" : "";
	*this += p_from.get_concatenated_names();
	if (p_from.get_subname_count()) {
		*this += U':';
		*this += p_from.get_concatenated_subnames();
	}
}

bool NodePath::is_absolute() const { return path && path->absolute; }
int64_t NodePath::get_name_count() const { return path ? (int64_t)path->names.size() : 0; }
int64_t NodePath::get_subname_count() const { return path ? (int64_t)path->subnames.size() : 0; }
int64_t NodePath::hash() const { return path ? path->hash : 1; }

StringName NodePath::get_name(int64_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_name_count(), StringName());
	return path->names[p_idx];
}
StringName NodePath::get_subname(int64_t p_idx) const {
	ERR_FAIL_INDEX_V(p_idx, get_subname_count(), StringName());
	return path->subnames[p_idx];
}

StringName NodePath::get_concatenated_names() const { return path ? joined(path->names, U'/') : String(); }
StringName NodePath::get_concatenated_subnames() const { return path ? joined(path->subnames, U':') : String(); }

/// Counts names and sub-names as one row; numbers below zero count from the end.
NodePath NodePath::slice(int64_t p_begin, int64_t p_end) const {
	const int64_t names = get_name_count();
	const int64_t total = names + get_subname_count();
	// "a/b:c" has a total of 3: from -2 to 3 gives "b:c", from 0 to -1 gives "a/b".
	const int64_t from = std::clamp<int64_t>(p_begin < 0 ? p_begin + total : p_begin, 0, total);
	const int64_t to = std::clamp<int64_t>(p_end < 0 ? p_end + total : p_end, 0, total);
	NodePath part;
	// Also the way out for the empty path, whose total is 0, before `path` is read.
	if (from >= to) {
		return part;
	}
	PathData *cut = new PathData;
	cut->absolute = path->absolute && from == 0;
	for (int64_t i = from; i < to; i++) {
		if (i < names) {
			cut->names.push_back(path->names[i]);
		} else {
			cut->subnames.push_back(path->subnames[i - names]);
		}
	}
	part.path = PathData::finish(cut);
	return part;
}

/// "Door/Leaf:modulate" turns into ":Door/Leaf:modulate", which names a property of a property.
NodePath NodePath::get_as_property_path() const {
	if (!path || path->names.empty()) {
		return *this;
	}
	PathData *made = new PathData;
	// A leading slash is lost here, since the new body isn't absolute.
	made->subnames.push_back(joined(path->names, U'/'));
	made->subnames.insert(made->subnames.end(), path->subnames.begin(), path->subnames.end());
	NodePath property;
	property.path = PathData::finish(made);
	return property;
}

bool NodePath::operator==(const NodePath &p_other) const {
	if (path == p_other.path) {
		return true;
	}
	// The hash is only a quick way to say no; equal hashes still need the lists compared.
	return path && p_other.path && path->hash == p_other.path->hash && path->absolute == p_other.path->absolute &&
			path->names == p_other.path->names && path->subnames == p_other.path->subnames;
}
