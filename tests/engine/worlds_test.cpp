// The worlds that views show: how nodes get there, and how what lies in them is found without looking at everything.
#include "stage.h"

#include "core/physics/box_tree.hpp"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

#include <algorithm>
#include <random>
#include <set>

using namespace stage;
using engine::Box;
using engine::BoxTree;
using engine::Point;

namespace {

// Checks which world a node gets from the view around it, which environment that world uses and
// how large a sprite in it is. The last test leaves the scene tree and compares the engine's tree
// of boxes with a plain search through all boxes, while boxes are added, removed and moved at
// random.
class Worlds : public Stage {};

TEST_F(Worlds, NodesAreInTheWorldOfTheViewAroundThem) {
	Node2D *flat = add<Node2D>("Flat");
	Node3D *solid = add<Node3D>("Solid");
	ASSERT_TRUE(flat->get_world_2d().is_valid());
	EXPECT_EQ(flat->get_world_2d(), tree->get_root()->get_world_2d());
	EXPECT_EQ(solid->get_world_3d(), tree->get_root()->find_world_3d());
	EXPECT_TRUE(solid->get_world_3d()->get_navigation_map().is_valid());
	EXPECT_NE(solid->get_world_3d()->get_navigation_map(), flat->get_world_2d()->get_navigation_map());

	Window *window = add<Window>("Own");
	Node3D *inside = memnew(Node3D);
	window->add_child(inside);
	// A window without a world of its own shows the one outside it. Once it is given one, the
	// nodes already inside must follow.
	EXPECT_EQ(inside->get_world_3d(), solid->get_world_3d());
	Ref<World3D> own;
	own.instantiate();
	window->set_world_3d(own);
	EXPECT_EQ(inside->get_world_3d(), own);

	root->remove_child(solid);
	// Outside the tree there is no view to ask, so the answer is null and one error.
	EXPECT_TRUE(solid->get_world_3d().is_null());
	EXPECT_EQ(take_errors(), 1u);
	// Taken out of the tree, the node is no longer freed along with it.
	memdelete(solid);
}

TEST_F(Worlds, TheFirstWorldEnvironmentInTheTreeCounts) {
	const Ref<World3D> world = root->find_world_3d();
	const Ref<Environment> day = memnew(Environment), night = memnew(Environment);
	WorldEnvironment *level = add<WorldEnvironment>("Level");
	// A node without an environment doesn't count yet, though it is in the tree.
	EXPECT_TRUE(world->get_environment().is_null());
	level->set_environment(day);
	WorldEnvironment *cave = add<WorldEnvironment>("Cave");
	cave->set_environment(night);
	// Order in the tree decides, not which was set last: Level comes before Cave.
	EXPECT_EQ(world->get_environment(), day);
	// With the first one gone, the next in the tree takes its place.
	root->remove_child(level);
	EXPECT_EQ(world->get_environment(), night);
	memdelete(cave);
	EXPECT_TRUE(world->get_environment().is_null());
	memdelete(level);
}

TEST_F(Worlds, ASprite3DIsAsLargeAsItsPicture) {
	Sprite3D *sprite = add<Sprite3D>("Sprite");
	EXPECT_EQ(sprite->get_aabb(), AABB());
	const Ref<PlaceholderTexture2D> picture = memnew(PlaceholderTexture2D);
	picture->set_size(Vector2(200, 100));
	sprite->set_texture(picture);
	// At the default 0.01 units per pixel, 200 by 100 pixels are 2 by 1 units. The picture is
	// centred, so the box starts at half of that below zero, and it has no depth.
	EXPECT_TRUE(sprite->get_aabb().is_equal_approx(AABB(Vector3(-1, -0.5, 0), Vector3(2, 1, 0))));
}

/// What a search of all boxes finds, the tree finds too, whatever came, went and moved before.
TEST(BoxTreeTest, FindsWhatASearchOfAllFinds) {
	// A fixed seed gives the same run each time, so a failure can be repeated.
	std::mt19937 random(7);
	const auto number = [&](double p_most) { return std::uniform_real_distribution<double>(0.0, p_most)(random); };
	const auto box_at = [&](double p_x) {
		const Point low(p_x, number(100), number(100));
		return Box{low, low + Point(number(5), number(5), number(5))};
	};
	constexpr size_t COUNT = 600;
	BoxTree tree;
	// The addresses of these boxes are what the tree stores and reports, so the vector must not
	// grow after this.
	std::vector<Box> boxes(COUNT);
	// The tree's number for each box, or NONE while the box isn't in it.
	std::vector<int> numbers(COUNT, BoxTree::NONE);
	// In a row, which would make a list of a tree that doesn't stay level.
	for (size_t i = 0; i < COUNT; i++) {
		boxes[i] = box_at(i);
		numbers[i] = tree.add(&boxes[i], boxes[i]);
	}
	for (int round = 0; round < 2000; round++) {
		// A box that is out goes back in. One that is in is removed in every third round and
		// otherwise moved to a new place.
		const size_t changed = random() % COUNT;
		if (numbers[changed] == BoxTree::NONE) {
			numbers[changed] = tree.add(&boxes[changed], boxes[changed]);
		} else if (round % 3 == 0) {
			tree.remove(numbers[changed]);
			numbers[changed] = BoxTree::NONE;
		} else {
			boxes[changed] = box_at(number(COUNT));
			tree.move(numbers[changed], boxes[changed]);
		}
		const Box searched = box_at(number(COUNT));
		// Odd rounds sweep the box up to 100 along x and 25 along y, either way; even rounds
		// search where it stands.
		const Point motion = round % 2 ? Point(number(200) - 100, number(50) - 25, 0) : Point();
		std::set<const void *> found;
		// The insertion fails for a box already in the set, so this also proves that none is
		// reported twice.
		tree.each_on_way(searched, motion, [&](const void *p_box) { EXPECT_TRUE(found.insert(p_box).second); });
		for (size_t i = 0; i < COUNT; i++) {
			const bool there = numbers[i] != BoxTree::NONE;
			// The check goes one way: what the plain search meets must be found, but the tree may
			// report a few more.
			if (there && searched.meets_on_way(motion, boxes[i])) {
				EXPECT_TRUE(found.count(&boxes[i]));
			}
			EXPECT_TRUE(there || !found.count(&boxes[i]));
		}
		// Fewer than 150 of the 600, or else the tree would pass by reporting everything.
		EXPECT_LT(found.size(), COUNT / 4);
	}
}

} // namespace
