// The stage with a small game that can be saved.
#pragma once

#include "scenes_stage.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

namespace stage {

inline constexpr const char *SAVING = "SCSaveGameAction", *FILE_PATH = "user://tallowmere/save.json";
enum What { SAVE, LOAD, DELETE, EXISTS, SAVE_THE_SCENE, LOAD_THE_SCENE };

template <typename S>
class WithSaves : public S {
protected:
	static String saved(const char *p_path = FILE_PATH) { return FileAccess::get_file_as_string(p_path); }
	static void write(const String &p_text, const char *p_path = FILE_PATH) {
		DirAccess::make_dir_recursive_absolute("user://tallowmere");
		FileAccess::open(p_path, FileAccess::WRITE)->store_string(p_text);
	}
	static typename S::Settings doing(int p_what, typename S::Settings p_more = {}) {
		p_more.insert(p_more.end(), {{"what", p_what}, {"worked_event", "worked"}, {"failed_event", "failed"}});
		return p_more;
	}
};

class SavingScenesTest : public WithSaves<ScenesStage> {
protected:
	static constexpr const char *LEVEL = "res://level.tscn";
	static Node *below(Node *p_parent, const char *p_class, const char *p_name, const Settings &p_settings = {}) {
		Node *node = Object::cast_to<Node>(ClassDB::instantiate(p_class));
		node->set_name(p_name);
		for (const auto &[name, value] : p_settings) {
			node->set(name, value);
		}
		p_parent->add_child(node);
		return node;
	}
	/// As the engine puts those of a project there.
	Node *autoload(const char *p_name, const Variant &p_script) {
		Node *node = memnew(Node);
		node->set_name(p_name);
		node->set_script(p_script);
		tree->get_root()->add_child(node);
		return node;
	}
	/// A level of the test's own, in place of the last one.
	void enter(Node *p_level) {
		change(TITLE);
		std::erase_if(files, [](const Ref<PackedScene> &each) { return each->get_path() == LEVEL; });
		file(LEVEL, p_level);
		change(LEVEL);
	}
	void save() { memdelete(act(SAVING, doing(SAVE_THE_SCENE))); }
	/// As the program does.
	void begin_at(const char *p_scene) {
		ProjectSettings::get_singleton()->set_setting("application/run/main_scene", p_scene);
		const Ref<Resource> visit =
				ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_visit.gd");
		visit->set("now", visit->call("new"));
		tree->change_scene_to_file(p_scene);
		run(0.1);
	}
	/// In a game that has just begun and knows of nothing.
	void load_the_next_day(const char *p_scene) {
		begin_at(TITLE);
		change(p_scene);
		act(SAVING, doing(LOAD_THE_SCENE));
	}
	/// In the running level, and on the next day. p_expect: gets a word on which it was.
	template <typename Do>
	void expect_loaded(const Do &p_expect) {
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.1);
		p_expect("loaded");
		load_the_next_day(LEVEL);
		run(0.1);
		p_expect("loaded the next day");
	}
};

} // namespace stage
