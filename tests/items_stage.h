// Adds to a stage what tests about items need: items, inventories and what they hold.
#pragma once

#include "kind_stage.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

namespace stage {

// Stacks on the stage fixture given as Base and builds game objects out of the addon's runtime
// scripts. The makers of items, stacks and changes go through made, which instances a script and
// hands the settings to set_all; inventory does the same for a Node. SetUp and TearDown wrap those
// of Base, so that global values whose names begin with tallowmere_ are set to null on both sides
// of a test.
template <typename Base>
class ItemsStage : public Base {
protected:
	using typename Base::Settings;

	static Ref<Script> script(const char *p_file) {
		return ResourceLoader::get_singleton()->load(String("res://addons/tallowmere/runtime/") + p_file);
	}
	static Ref<Resource> made(const char *p_file, const Settings &p_settings) {
		const Ref<Resource> object = script(p_file)->call("new");
		set_all(*object.ptr(), p_settings);
		return object;
	}
	/// A script's typed lists refuse others, silently. Lists are as if a script had declared them as constants.
	static void set_all(Object &p_object, const Settings &p_settings) {
		for (const auto &[name, value] : p_settings) {
			if (value.get_type() != Variant::ARRAY) {
				p_object.set(name, value);
				continue;
			}
			// The present list is read for its element type, class and script alone; its contents
			// are dropped.
			const Array before = p_object.get(name);
			Array after(value, before.get_typed_builtin(), before.get_typed_class_name(), before.get_typed_script());
			after.make_read_only();
			p_object.set(name, after);
		}
	}
	static Ref<Resource> item(const char *p_title, Settings p_settings = {}) {
		// Settings are applied in order, so this title wins over one that the caller put into
		// p_settings.
		p_settings.push_back({"title", p_title});
		return made("item.gd", p_settings);
	}
	static Ref<Resource> stack(const Ref<Resource> &p_item, int p_how_many) {
		return made("item_stack.gd", {{"item", p_item}, {"how_many", p_how_many}});
	}
	static Ref<Resource> change_of(const char *p_stat, double p_amount, Settings p_settings = {}) {
		p_settings.push_back({"stat", p_stat});
		p_settings.push_back({"amount", p_amount});
		return made("item_change.gd", p_settings);
	}

	static Array list(const std::vector<Variant> &p_values) {
		Array all;
		for (const Variant &value : p_values) {
			all.push_back(value);
		}
		return all;
	}

	/// Without a parent it stays outside of the tree.
	static Node *inventory(const char *p_name, Node *p_parent, const Settings &p_settings = {}) {
		// The script comes before the settings, which it declares, and the settings before the
		// tree, so that they are in place when the node enters it. Without a parent the caller has
		// to free the node.
		Node *bag = memnew(Node);
		bag->set_name(p_name);
		bag->set_script(script("bag.gd"));
		set_all(*bag, p_settings);
		if (p_parent) {
			p_parent->add_child(bag);
		}
		return bag;
	}
	/// "10 Arrow, 1 Bread"
	static String held_by(Node *p_inventory) {
		PackedStringArray words;
		for (const Variant &each : Array(p_inventory->get("held"))) {
			words.push_back(vformat("%d %s", each.get("how_many"), each.stringify()));
		}
		return String(", ").join(words);
	}

	CharacterBody2D *add_body(const char *p_name, const Vector2 &p_place) {
		CharacterBody2D *body = memnew(CharacterBody2D);
		body->set_name(p_name);
		body->set_position(p_place);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		const Ref<CircleShape2D> circle = memnew(CircleShape2D);
		shape->set_shape(circle);
		body->add_child(shape);
		this->root->add_child(body);
		return body;
	}

	void SetUp() override {
		// Base sets up after the old globals are gone. In TearDown they go last, so that whatever
		// Base::TearDown may still write goes with them.
		forget_run();
		Base::SetUp();
	}
	void TearDown() override {
		Base::TearDown();
		forget_run();
	}

private:
	/// Global values outlive every test.
	static void forget_run() {
		for (const Variant &name : Array(ClassDB::class_call_static("SCMachine", "global_names"))) {
			if (String(name).begins_with("tallowmere_")) {
				ClassDB::class_call_static("SCMachine", "set_global_value", name, Variant());
			}
		}
	}
};

} // namespace stage
