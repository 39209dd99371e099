// The stage with a small game on it: a village and a cave, a hero who goes from one to the other, and a wolf to beat.
#pragma once

#include "kind_stage.h"
#include "packing.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <thread>

namespace stage {

class ScenesStage : public KindStage {
protected:
	static constexpr const char *CHANGE = "SCChangeSceneAction", *VILLAGE = "res://village.tscn",
								*CAVE = "res://cave.tscn", *TITLE = "res://title.tscn", *WOLF = "res://wolf.tscn";
	Ref<Resource> hero_design, wolf_design;
	/// Files live as long as somebody holds them.
	std::vector<Ref<PackedScene>> files;

	/// A machine that isn't in the tree yet.
	static Node *machine_for(const Ref<Resource> &p_design) {
		Node *made = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		made->set_name("Machine");
		made->set("template", p_design);
		return made;
	}
	/// A node that isn't in the tree yet, with a machine below it if there is a design.
	static Node2D *put(const char *p_name, Node *p_parent = nullptr, const Vector2 &p_place = Vector2(),
			const Ref<Resource> &p_design = nullptr) {
		Node2D *node = memnew(Node2D);
		node->set_name(p_name);
		node->set("position", p_place);
		if (p_design.is_valid()) {
			node->add_child(machine_for(p_design));
		}
		if (p_parent) {
			p_parent->add_child(node);
		}
		return node;
	}
	Ref<PackedScene> file(const char *p_path, Node *p_top) {
		files.push_back(packed(p_top));
		files.back()->set_path(p_path);
		return files.back();
	}

	void SetUp() override {
		KindStage::SetUp();
		hero_design = design(Array::make(state("Standing", Array(), Array::make(transition("hide", "Hiding"))),
									 state("Hiding", Array(), Array::make(transition("stand", "Standing")))),
				Array::make(variable("health", 10), variable("bag", Array()),
						variable("coins", 0, {{"is_global", true}}), variable("lives", 3, {{"is_global", true}})));
		hero_design->set("carries_over", true);
		wolf_design = design(Array::make(state("Asleep", Array(), Array::make(transition("noise", "Awake"))),
									 state("Awake", Array())),
				Array::make(variable("hunger", 1)));
		file(WOLF, put("Wolf", nullptr, Vector2(), wolf_design));

		Node *village = put("Village");
		put("Hero", village, Vector2(1, 1), hero_design);
		put("CaveDoor", put("Hill", village, Vector2(100, 0)), Vector2(5, 5));
		for (const char *name : {"Grey", "White"}) {
			put(name, village, Vector2(50, 50), wolf_design);
		}
		file(VILLAGE, village);
		Node *cave = put("Cave");
		put("Hero", cave, Vector2(2, 2), hero_design);
		put("Entry", cave, Vector2(30, 0));
		put("Bat", cave, Vector2(9, 9), wolf_design);
		file(CAVE, cave);
		file(TITLE, put("Title"));
		// Global values outlive every test.
		ClassDB::class_call_static("SCMachine", "set_global_value", "coins", 0);
		ClassDB::class_call_static("SCMachine", "set_global_value", "lives", 3);
		tree->change_scene_to_file(VILLAGE);
		run(0.05);
	}
	void TearDown() override {
		// Nobody is carried over into the next test.
		change(TITLE);
		change(TITLE);
		KindStage::TearDown();
		files.clear();
		hero_design.unref();
		wolf_design.unref();
	}

	Node *scene() const { return tree->get_current_scene(); }
	String running() const { return scene() ? String(scene()->get_name()) : String(); }
	Node *in_scene(const char *p_path) const { return scene()->get_node_or_null(NodePath(p_path)); }
	Vector2 place_of(const char *p_path) const { return in_scene(p_path)->get("position"); }
	static Node *machine_in(Node *p_node) { return p_node->get_node_or_null(NodePath("Machine")); }
	Variant held(const char *p_path, const char *p_variable) const {
		return machine_in(in_scene(p_path))->call("get_value", p_variable);
	}
	void give(const char *p_path, const char *p_variable, const Variant &p_value) const {
		machine_in(in_scene(p_path))->call("set_value", p_variable, p_value);
	}
	String state_of(const char *p_path) const { return machine_in(in_scene(p_path))->get("current_state").stringify(); }
	void send(const char *p_path, const char *p_event) const {
		machine_in(in_scene(p_path))->call("send_event", p_event);
	}

	/// A machine in the running scene that does it.
	Node *act(const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		Node *own = play(Array::make(make(p_kind, p_settings)), p_variables, scene());
		return own;
	}
	void change(const char *p_path, Settings p_more = {}) {
		p_more.insert(p_more.begin(), {"scene_path", p_path});
		act(CHANGE, p_more);
		run(0.1);
	}
	void restart(Settings p_more = {}) {
		p_more.insert(p_more.begin(), {"go_to", 1});
		act(CHANGE, p_more);
		run(0.1);
	}
};

/// For an engine that has played nothing yet.
class FreshScenesStage : public KindStage {
protected:
	/// Whether the scene changer gets there while a machine runs that may need it later, and not for any other.
	bool is_changer_loaded_for(const char *p_kind) {
		ResourceLoader *loader = ResourceLoader::get_singleton();
		const char *const changer = "res://addons/tallowmere/runtime/tallowmere_scene_changer.gd";
		const auto play_with = [&](const char *p_later) {
			play_template(design(Array::make(state("Playing", Array()), state("Later", Array::make(make(p_later))))));
		};
		play_with("SCWaitAction");
		EXPECT_FALSE(loader->load("res://addons/tallowmere/runtime/warm_up.gd")->get("_loader").booleanize());
		play_with(p_kind);
		for (int turn = 0; turn < 1'000'000 && !loader->has_cached(changer); turn++) {
			engine::iterate(FRAME);
			std::this_thread::yield();
		}
		return loader->has_cached(changer);
	}
};

} // namespace stage
