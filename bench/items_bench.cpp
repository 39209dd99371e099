// 200 machines that ask in every frame whether an inventory of 100 stacks has an item, beside a plain loop that looks it up
// in a table. The figures are for one question.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

static Ref<Script> script(const char *p_file) {
	return ResourceLoader::get_singleton()->load(String("res://addons/tallowmere/runtime/") + p_file);
}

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
