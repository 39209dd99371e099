// Inventories that are asked, and items that are shown, in every frame. The figures are for one of 200 machines.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

static Ref<Script> script(const char *p_file) {
	return ResourceLoader::get_singleton()->load(String("res://addons/tallowmere/runtime/") + p_file);
}

// An inventory of 100 stacks, beside a plain loop that looks the item up in a table.
BENCH("Has the inventory an item?") {
	constexpr int COUNT = 200, STACKS = 100;
	Node *inventory = nullptr;
	Dictionary counts;
	std::vector<Ref<Resource>> items;
	for (int i = 0; i < STACKS; i++) {
		items.push_back(script("item.gd")->call("new"));
		items.back()->set_path(vformat("res://item_%d.tres", i));
		counts[items.back()->call("key")] = 1;
	}
	const Variant key = items.back()->call("key");
	const Ref<Resource> question =
			bench::make("SCInventoryHasCondition", {{"bag_path", NodePath("/root/Pack")}, {"item", items.back()}});
	const bench::Crowd<Node2D> crowd(COUNT,
			Array::make(
					bench::make("SCCheckAction", {{"condition", question}, {"false_event", "none"}, {"run_mode", 1}})),
			[&](int i) {
				if (!inventory) {
					inventory = memnew(Node);
					inventory->set_name("Pack");
					inventory->set_script(script("bag.gd"));
					for (const Ref<Resource> &item : items) {
						inventory->call("add", item, 1);
					}
					Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())
							->get_root()
							->add_child(inventory);
				}
				return Vector2((float)i, 0);
			});
	bench::compare(
			20, [] { engine::run_idle_frame(1.0 / 60); },
			[&] {
				for (int i = 0; i < COUNT; i++) {
					bench::keep((int64_t)counts.get(key, 0) >= 1);
				}
			},
			COUNT);
}

// Beside a plain loop that writes the item's name on as many labels.
BENCH("Showing an item") {
	constexpr int COUNT = 200;
	const Ref<Resource> item = script("item.gd")->call("new");
	item->set("title", "Sword");
	item->set("line", "Adds 2 to damage.");
	const bench::Crowd<Label> crowd(COUNT,
			Array::make(bench::make("SCShowItemAction",
					{{"item", item}, {"name_path", NodePath("..")}, {"store_price_in", "price"}, {"run_mode", 1}})),
			[](int i) { return Vector2((float)i, 0); });
	bench::compare(
			20, [] { engine::run_idle_frame(1.0 / 60); },
			[&] {
				for (Label *label : crowd.bodies) {
					label->set_text(item->get("title"));
				}
			},
			COUNT);
}
