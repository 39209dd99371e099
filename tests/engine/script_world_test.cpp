// Scripts on nodes, and scripts as files that name each other.
#include "script_stage.hpp"
#include "stage.h"

#include "core/project.hpp"
#include "script/scripts.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

#include <filesystem>
#include <fstream>
#include <map>

using namespace godot;

namespace {

// Runs GDScript against a tree and a set of files that lives in memory. SetUp points a static
// pointer at this test's map and installs a reader that looks paths up in it, so a test fills the
// map first and calls load_script afterwards. TearDown drops the loaded scripts and takes the
// reader out again. Tests that need only one script pass its text to scripted and put the node
// into the tree themselves.
class ScriptWorld : public stage::Stage {
protected:
	std::map<std::string, std::string> files;

	void SetUp() override {
		Stage::SetUp();
		// The reader below captures nothing, so this pointer is its only way to the map. It is set
		// anew for each test, as each has a fixture and a map of its own.
		files_read() = &files;
		engine::set_script_reader([](const String &p_path, String &r_text) {
			auto found = files_read()->find(p_path.utf8().get_data());
			// An unknown path is told by the result alone, and r_text stays as it was.
			if (found == files_read()->end()) {
				return false;
			}
			r_text = String::utf8(found->second.c_str());
			return true;
		});
	}
	void TearDown() override {
		Stage::TearDown();
		engine::forget_scripts();
		// A reader left in place would look into a map that is destroyed with this fixture.
		engine::set_script_reader(nullptr);
	}

	// Returns a reference to the pointer itself, so that SetUp can assign through the call.
	static std::map<std::string, std::string> *&files_read() {
		static std::map<std::string, std::string> *read = nullptr;
		return read;
	}

	/// A node with that script, not yet in the tree.
	static Node *scripted(const std::string &p_code) {
		// Gives null when the script does not extend a Node. A node is not counted by references,
		// so the caller must put it into the tree or delete it.
		return Object::cast_to<Node>(Variant(compiled(p_code)->new_()).get_validated_object());
	}
};

/// A module's class with a method that scripts may override.
class Greeter : public Resource {
	GDCLASS(Greeter, Resource)

public:
	GDVIRTUAL1R(String, _greet, const String &)
	String greet(const String &p_name) {
		// The answer for a Greeter without an override. GDVIRTUAL_CALL writes to words only when a
		// script has its own _greet.
		String words = "nobody greets " + p_name;
		GDVIRTUAL_CALL(_greet, p_name, words);
		return words;
	}
	String plain(const String &p_name) const { return "plain " + p_name; }

protected:
	static void _bind_methods() {
		// Makes _greet known to ClassDB as a virtual method, beside the two ordinary methods that
		// scripts can call.
		GDVIRTUAL_BIND(_greet, "name");
		ClassDB::bind_method(D_METHOD("greet", "name"), &Greeter::greet);
		ClassDB::bind_method(D_METHOD("plain", "name"), &Greeter::plain);
	}
};

TEST_F(ScriptWorld, overrides_the_virtual_methods_of_a_module) {
	// The static lets the class be registered once in a process, even when the test is repeated.
	static const bool known = (ClassDB::register_class<Greeter>(), true);
	ASSERT_TRUE(known);
	const Ref<Greeter> greeter = compiled(R"(
extends Greeter
func _greet(name): return "hello " + super.plain(name) + self.plain("too")
)")
										 ->new_();
	ASSERT_TRUE(greeter.is_valid());
	// super.plain gives "plain you" and self.plain gives "plain too"; the script joins them
	// without a space.
	EXPECT_EQ(greeter->greet("you"), String("hello plain youplain too"));
	// Taking the script away leaves the object alive, and greet falls back to its own words.
	greeter->set_script(Variant());
	EXPECT_EQ(greeter->greet("you"), String("nobody greets you"));
}

TEST_F(ScriptWorld, runs_the_virtual_methods_of_nodes) {
	// The script writes down what it sees at each stage. Variables with @onready are filled just
	// before _ready, so child is still null in _enter_tree. By the end told holds four entries:
	// one each from entering, being ready, one frame and leaving.
	Node *node = scripted(R"(
extends Node2D
@onready var child: Node = $Child
@onready var deep := $"Child/Deep" as Node2D
@onready var marked = %Deep
var told = []
func _enter_tree(): told.append([name, child])
func _ready(): told.append([child.name, deep == marked, get_parent() == get_tree().root, PROCESS_MODE_ALWAYS])
func _process(delta): if told.size() < 4: told.append(is_equal_approx(delta, 0.25))
func _notification(what): if what == NOTIFICATION_EXIT_TREE: told.append("exit")
func move():
	position.x += 2
	position = position * 2 + Vector2.DOWN
	return position
)");
	node->set_name("Top");
	Node *child = memnew(Node);
	child->set_name("Child");
	node->add_child(child);
	Node2D *deep = memnew(Node2D);
	deep->set_name("Deep");
	child->add_child(deep);
	// %Deep is looked up through the owner, which must be an ancestor, so this follows add_child.
	// It must also come before the node enters the tree, when marked is filled.
	deep->set_owner(node);
	deep->set_unique_name_in_owner(true);
	root->add_child(node);
	idle(0.25);
	// From (0, 0), x becomes 2; doubled that is (4, 0), and Vector2.DOWN adds 1 to y.
	EXPECT_EQ(text_of(node->call("move")), "(4.0, 1.0)");
	// Leaving the tree adds "exit" before told is read. The node then belongs to the test, which
	// deletes it.
	root->remove_child(node);
	EXPECT_EQ(text_of(node->get("told")), "[[&\"Top\", <null>], [&\"Child\", true, true, 3], true, \"exit\"]");
	memdelete(node);
}

TEST_F(ScriptWorld, waits_for_frames_and_timers) {
	Node *node = scripted(R"(
extends Node
var told = []
func _ready():
	await get_tree().process_frame
	told.append("frame")
	await get_tree().create_timer(0.5).timeout
	told.append("timer")
	queue_free()
	await tree_exited
	told.append("gone")
)");
	root->add_child(node);
	// An Array shares its contents when copied, so this one sees later entries and can still be
	// read after the node has freed itself.
	const Array told = node->get("told");
	const uint64_t id = node->get_instance_id();
	EXPECT_EQ(text_of(told), "[]");
	// Enough for the next frame, but not for the timer of half a second.
	run(0.1);
	EXPECT_EQ(text_of(told), "[\"frame\"]");
	// The timer runs out, queue_free takes the node away, and its tree_exited signal wakes the
	// function a last time.
	run(0.6);
	EXPECT_EQ(text_of(told), "[\"frame\", \"timer\", \"gone\"]");
	EXPECT_EQ(ObjectDB::get_instance(id), nullptr);
}

// Only the waiting call of _ready holds the box, since the script keeps its id as a plain number.
// Deleting the node must end that call and so free the box.
TEST_F(ScriptWorld, lets_go_of_what_a_node_waited_for) {
	Node *node = scripted(R"(
extends Node
class Box extends RefCounted:
	signal opened
var id: int
func _ready():
	var box := Box.new()
	id = box.get_instance_id()
	await box.opened
)");
	root->add_child(node);
	const uint64_t box = node->get("id");
	EXPECT_NE(ObjectDB::get_instance(box), nullptr);
	memdelete(node);
	EXPECT_EQ(ObjectDB::get_instance(box), nullptr);
}

TEST_F(ScriptWorld, attaches_to_objects_that_are_there) {
	Node *node = add("Plain");
	// Attaching a script to an existing object also runs _init, so a goes from 3 to 4.
	node->set_script(compiled("extends Node\nvar a = 3\nfunc _init(): a += 1\nfunc f(): return a"));
	EXPECT_EQ(text_of(node->call("f")), "4");
	EXPECT_EQ(text_of(node->get("a")), "4");
	// The variable has no type, so it takes a text in place of a number.
	node->set("a", "x");
	EXPECT_EQ(text_of(node->get("a")), "x");
	node->set_script(Variant());
	EXPECT_FALSE(node->has_method("f"));

	node->set_script(compiled("extends Node2D"));
	// Exactly one error also shows that the steps before this one raised none.
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_NE(errors[0].find("inherits from native type 'Node2D'"), std::string::npos) << errors[0];
	errors.clear();
}

TEST_F(ScriptWorld, loads_files_that_name_each_other) {
	// The files a.gd and b.gd preload each other, one by a full path and the other by a relative
	// one. LIMIT needs SIZE from b.gd while loading, but b.gd reads LIMIT only when greet runs.
	files = {{"res://game/a.gd", R"(
extends "base.gd"
const B = preload("res://game/b.gd")
const LIMIT = B.SIZE + 1
static var count := 0
var partner: B
func meet():
	partner = B.new()
	partner.friend = self
	return partner.greet()
)"},
			{"res://game/b.gd", R"(
const A = preload("a.gd")
const SIZE = 4
var friend: A
func greet():
	A.count += 1
	return [friend is A, friend.kind(), A.LIMIT, A.count]
)"},
			{"res://game/base.gd", "extends RefCounted\nfunc kind(): return \"base\""},
			{"res://game/bad.gd", "var a = = 1"}, {"res://game/needs_bad.gd", "extends \"bad.gd\""}};
	const Ref<GDScript> script = engine::load_script("res://game/a.gd");
	ASSERT_TRUE(script.is_valid());
	// The Variant holds the reference that keeps the object alive; made is only a bare pointer to
	// it.
	const Variant held = script->new_();
	Object *made = held;
	ASSERT_NE(made, nullptr);
	// kind comes from base.gd, LIMIT is 4 + 1, and the static count goes from 0 to 1.
	EXPECT_EQ(text_of(made->call("meet")), "[true, \"base\", 5, 1]");
	// The two objects hold each other, so without this neither would be freed.
	made->set("partner", Variant());
	// Both spellings lead to one path, and a second load gives the same script.
	EXPECT_EQ(engine::load_script("res://game/../game/a.gd").ptr(), script.ptr());
	EXPECT_EQ(script->get_base_script()->get_path(), String("res://game/base.gd"));

	EXPECT_TRUE(errors.empty());
	EXPECT_TRUE(engine::load_script("res://game/none.gd").is_null());
	// Unlike a missing file, a script with a broken base comes back as an object, one that cannot
	// be instantiated.
	const Ref<GDScript> bad = engine::load_script("res://game/needs_bad.gd");
	EXPECT_FALSE(bad->can_instantiate());
	EXPECT_EQ(take_errors(), 2u) << "each of the two files says what is wrong with it";
}

/// Names that a project's files and settings make known everywhere.
TEST_F(ScriptWorld, knows_global_classes_and_autoloads) {
	namespace fs = std::filesystem;
	const fs::path folder = user_folder / "project", elsewhere = user_folder / "elsewhere";
	fs::create_directories(folder / "deep");
	fs::create_directories(folder / ".hidden");
	// The star makes Game a global name for scripts.
	std::ofstream(folder / "project.godot") << "config_version=5\n[autoload]\nGame=\"*res://game.gd\"\n";
	std::ofstream(folder / "deep/coin.gd") << "@tool\n## words\nclass_name Coin extends Resource\nconst WORTH = 5\n";
	std::ofstream(folder / ".hidden/other.gd") << "class_name Hidden";
	// An add-on lies elsewhere and links back into the project; another project lies inside this one.
	fs::create_directories(elsewhere);
	std::ofstream(elsewhere / "gem.gd") << "class_name Gem";
	// The two links form a ring, so the search has to follow them and still come to an end.
	fs::create_directory_symlink(elsewhere, folder / "linked");
	fs::create_directory_symlink(folder, elsewhere / "back");
	fs::create_directories(folder / "demo");
	std::ofstream(folder / "demo/project.godot") << "";
	std::ofstream(folder / "demo/rock.gd") << "class_name Rock";
	std::ofstream(folder / "unfinished.gd") << "if true:\n\tprint(";
	// From here on files come from the disk, not from the map.
	engine::set_script_reader(nullptr);
	ASSERT_TRUE(engine::load_project(folder.c_str()));
	engine::register_global_scripts();
	// No game.gd is written; this node under the root, named like the autoload, is what Game
	// finds.
	Node *game = scripted("extends Node\nvar score = 1\nfunc add(n): score += n\n");
	game->set_name("Game");
	root->add_child(game);

	// The score starts at 1, gains 5 from WORTH and is doubled to 12.
	EXPECT_EQ(
			text_of(ran(
					"var c: Coin = Coin.new()\nGame.add(Coin.WORTH)\nGame.score *= 2\nreturn [c is Coin, Game.score]")),
			"[true, 12]");
	EXPECT_EQ(engine::global_script_path("Coin"), String("res://deep/coin.gd"));
	EXPECT_EQ(engine::global_script_path("Gem"), String("res://linked/gem.gd"));
	EXPECT_TRUE(engine::global_script_path("Hidden").is_empty());
	EXPECT_TRUE(engine::global_script_path("Rock").is_empty());
	fs::remove_all(folder);
	// With the folder gone, registering again after the reset keeps this project's names out of
	// later tests.
	engine::reset_project_settings();
	engine::register_global_scripts();
}

} // namespace
