// Who is who in a saved scene; see the header.
#include "world/origins.h"

#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

static SCAddonScript kept_by_scripts("tallowmere_kept_by_scripts.gd");

namespace {

const StringName &made_of_note() { return SC_NAME("_tallowmere_made_of"); }
const StringName &home_note() { return SC_NAME("_tallowmere_home"); }
/// On what came out of a file while the game ran: where it stood before it was first moved. It is kept with the scene.
const StringName &found_note() { return SC_NAME("tallowmere_found"); }
/// On what came into the running game with a script of the project: its own transform as it came.
const StringName &came_at_note() { return SC_NAME("_tallowmere_came_at"); }
/// On the same, when it is no scene: how long the game had been played by then.
const StringName &came_when_note() { return SC_NAME("_tallowmere_came_when"); }
/// And the paths of those in it whom scripts had freed by then, such as a wave that is to come.
const StringName &sent_away_note() { return SC_NAME("_tallowmere_sent_away"); }

/// On what a script had put into such a one before that came, such as the gun of a tower.
const StringName &came_along_note() { return SC_NAME("_tallowmere_came_along"); }

/// On a part of that which has a script, too: the id of the whole, and where the file of that has it.
const StringName &part_of_note() { return SC_NAME("_tallowmere_part_of"); }

const Node *scene_of(const Node *node) {
	return node->is_inside_tree() ? node->get_tree()->get_current_scene() : nullptr;
}

/// Where the scene has one of its own that was moved. Empty for all others, also for copies of such a one.
String home_of(const Node *node) {
	const Array noted = node->get_meta(home_note(), Array());
	return noted.size() == 2 && noted[0] == Variant(node->get_instance_id()) ? (String)noted[1] : String();
}

void keep_home(Node *node, const String &path) {
	node->set_meta(home_note(), Array::make(node->get_instance_id(), path));
}

/// What a script has taken out of something else that had come, such as a key out of a room. Empty for all others.
String taken_out_of(const Node *node) {
	const Array noted = node->get_owner() ? Array() : (Array)node->get_meta(part_of_note(), Array());
	if (noted.size() != 2 || !home_of(node).is_empty()) {
		return String();
	}
	const Node *whole = node_of<Node>(noted[0]);
	return whole && whole->is_ancestor_of(const_cast<Node *>(node)) ? String() : (String)noted[1];
}

bool is_made_by_the_game(const Node *node) {
	return node->has_meta(made_of_note()) ||
			(!node->get_owner() && !node->get_scene_file_path().is_empty() && home_of(node).is_empty()) ||
			!taken_out_of(node).is_empty();
}

/// What the game has made it of. Empty for the scene's own, and for what can't be made again.
String made_of(const Node *node) {
	if (!is_made_by_the_game(node)) {
		return String();
	}
	if (node->has_meta(made_of_note())) {
		return node->get_meta(made_of_note());
	}
	const String file = node->get_scene_file_path().is_empty() ? taken_out_of(node) : node->get_scene_file_path();
	return lies_in_project(file) ? file : String();
}

/// The file of a scene, "::" and the node's path in it, where that file has it. Empty for what no file knows.
String origin_of(const Node *node) {
	if (node->has_meta(made_of_note())) {
		return node->get_meta(made_of_note());
	}
	const Node *scene = scene_of(node);
	if (const String first = home_of(node); scene && !first.is_empty()) {
		return vformat("%s::%s", scene->get_scene_file_path(), first);
	}
	if (node == scene || is_made_by_the_game(node)) {
		const String file = node->get_scene_file_path();
		return file.is_empty() ? String() : file + String("::");
	}
	const Node *above = node->get_parent();
	const String around = above ? origin_of(above) : String();
	if (!around.contains("::")) {
		return String();
	}
	return around + String(around.ends_with("::") ? "" : "/") + String(node->get_name());
}

/// What was moved into the original has a home there. In the copy, the game has made it.
void note_parts_of_copy(Node *copy, const String &scene_file) {
	for (const Variant &entry : copy->find_children("*", "", true, false)) {
		Node *part = Object::cast_to<Node>(entry);
		const Array noted = part->get_meta(home_note(), Array());
		if (noted.size() == 2 && !part->has_meta(made_of_note())) {
			note_made_of(part, vformat("%s::%s", scene_file, noted[1]));
		}
	}
}

/// The frame in which the last one with a script of the project came into the running game.
uint64_t last_came_in = 0;

void note_who_came_along(const Node *whole) {
	for (const Variant &entry : whole->get_children()) {
		Node *part = Object::cast_to<Node>(entry);
		if (!part->get_owner() && !part->get_scene_file_path().is_empty()) {
			part->set_meta(came_along_note(), true);
		}
	}
}

void note_who_was_sent_away(Node *whole) {
	PackedStringArray sent_away;
	for (const Variant &entry : whole->find_children("*")) {
		if (Node *part = Object::cast_to<Node>(entry); part->is_queued_for_deletion()) {
			sent_away.push_back(whole->get_path_to(part));
		}
	}
	if (!sent_away.is_empty()) {
		whole->set_meta(sent_away_note(), sent_away);
	}
}

/// Scripts note in `_ready` where they begin, such as the middle of a patrol, or where all that they are a part of does.
void note_where_it_comes(Node *node) {
	if (!is_own_script(Object::cast_to<Script>(live_object(node->get_script())))) {
		return;
	}
	Node *whole = node;
	while (Node *owner = whole->get_owner()) {
		whole = owner;
	}
	const bool is_scene = Object::cast_to<Window>(whole->get_parent());
	if (!whole->is_node_ready()) {
		if (!is_scene && whole->get_child_count() > 0 && !whole->has_meta(came_when_note())) {
			whole->set_meta(came_when_note(), sc_native_helper(SC_NAME("played_seconds"), Array()));
			note_who_came_along(whole);
			whole->connect(SC_NAME("ready"), callable_mp_static(&note_who_was_sent_away).bind(whole),
					Object::CONNECT_ONE_SHOT);
		}
		whole->set_meta(came_at_note(), whole->get(SC_NAME("transform")));
		if (whole == node && !is_scene) {
			last_came_in = Engine::get_singleton()->get_process_frames();
			kept_by_scripts.call(SC_NAME("note_told"), node);
		}
	}
	const String file = whole->get_scene_file_path();
	if (whole != node && !file.is_empty() && !is_scene) {
		const String place = vformat("%s::%s", file, whole->get_path_to(node));
		node->set_meta(part_of_note(), Array::make(whole->get_instance_id(), place));
	}
}

} // namespace

bool is_own_script(const Script *p_script) {
	return p_script && !p_script->get_path().begins_with("res://addons/tallowmere/");
}

void note_where_all_come(SceneTree *p_tree) {
	const Callable note = callable_mp_static(&note_where_it_comes);
	if (!p_tree->is_connected(SC_NAME("node_added"), note)) {
		p_tree->connect(SC_NAME("node_added"), note);
	}
}

bool lies_in_project(const String &p_path) { return p_path.begins_with("res://") && !p_path.contains(".."); }

Ref<Resource> load_from_project(const String &p_path) {
	ResourceLoader *loader = ResourceLoader::get_singleton();
	const auto load = [loader](const String &file) {
		return lies_in_project(file) && loader->exists(file) ? loader->load(file) : Ref<Resource>();
	};
	// What was made in the inspector lies in the file of a scene, and the engine finds it only while that is loaded.
	const Ref<Resource> around = p_path.contains("::") ? load(p_path.get_slice("::", 0)) : Ref<Resource>();
	return load(p_path);
}

void note_made_of(Node *p_made, const String &p_origin) {
	if (!p_origin.is_empty()) {
		p_made->set_meta(made_of_note(), p_origin);
	}
}

void note_copy_of(Node *p_copy, const Node *p_original) {
	if (p_copy->get_scene_file_path().is_empty()) {
		note_made_of(p_copy, origin_of(p_original));
	}
	if (const Node *scene = scene_of(p_original)) {
		note_parts_of_copy(p_copy, scene->get_scene_file_path());
	}
}

static void note_where_one_is_from(Node *p_node, const Node *p_scene) {
	if (is_made_by_the_game(p_node)) {
		if (!p_node->has_meta(made_of_note()) && !p_node->has_meta(found_note())) {
			p_node->set_meta(found_note(), origin_of(p_node->get_parent()) + String("/"));
		}
		return;
	}
	if (!home_of(p_node).is_empty()) {
		return;
	}
	const String origin = origin_of(p_node);
	const Node *above = p_node->get_parent();
	while (above != p_scene && home_of(above).is_empty() && !is_made_by_the_game(above)) {
		above = above->get_parent();
	}
	if (above != p_scene && home_of(above).is_empty()) {
		note_made_of(p_node, origin);
	} else if (const int64_t inside = origin.find("::"); inside >= 0) {
		keep_home(p_node, origin.substr(inside + 2));
	}
}

void note_where_from(Node *p_node) {
	const Node *scene = scene_of(p_node);
	if (!scene || !scene->is_ancestor_of(p_node)) {
		return;
	}
	// The engine takes the owner from what leaves an instance. Other instances below it would seem to have been made.
	for (const Variant &entry : p_node->find_children("*", "", true, false)) {
		Node *part = Object::cast_to<Node>(entry);
		const Node *owner = part->get_scene_file_path().is_empty() ? nullptr : part->get_owner();
		if (owner && owner->is_ancestor_of(p_node)) {
			note_where_one_is_from(part, scene);
		}
	}
	note_where_one_is_from(p_node, scene);
}

void note_only_for_now(Node *p_made) { p_made->set_meta(SC_NAME("_tallowmere_only_for_now"), true); }

// ---- For scripts ----

static String home_for_script(const Node *p_node) { return p_node ? home_of(p_node) : String(); }
static String made_of_for_script(const Node *p_node) { return p_node ? made_of(p_node) : String(); }
static void keep_home_for_script(Node *p_node, const String &p_path) {
	if (p_node) {
		keep_home(p_node, p_path);
	}
}

static bool has_anybody_come_in_this_frame() { return last_came_in == Engine::get_singleton()->get_process_frames(); }

SC_NATIVES(origins) {
	register_native_helper("has_anybody_come_in_this_frame", &helper_of<&has_anybody_come_in_this_frame>);
	register_native_helper("home_of", &helper_of<&home_for_script>);
	register_native_helper("made_of", &helper_of<&made_of_for_script>);
	register_native_helper("keep_home", &helper_of<&keep_home_for_script>);
	register_native_helper("is_own_script", &helper_of<&is_own_script>);
	register_native_helper("lies_in_project", &helper_of<&lies_in_project>);
	register_native_helper("load_from_project", &helper_of<&load_from_project>);
}
