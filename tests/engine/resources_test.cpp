// Resources and scenes as files: what is saved is there again when it is loaded, and files that the real engine wrote are
// understood.
#include "script_stage.hpp"
#include "stage.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/timer.hpp>

using namespace godot;
using namespace stage;

namespace {

class Files : public Stage {
protected:
	static void write(const char *p_path, const char *p_text) {
		// The file object is a temporary and closes at the end of this statement, so the text is
		// on disk before a test loads it.
		FileAccess::open(p_path, FileAccess::WRITE)->store_string(String::utf8(p_text));
	}
	// By default a resource that is still in use is handed out again for its path. Tests that need
	// the file read again pass CACHE_MODE_IGNORE.
	static Ref<Resource> load(const char *p_path, ResourceLoader::CacheMode p_mode = ResourceLoader::CACHE_MODE_REUSE) {
		return ResourceLoader::get_singleton()->load(p_path, "", p_mode);
	}
	static Error save(const Ref<Resource> &p_resource, const char *p_path) {
		return ResourceSaver::get_singleton()->save(p_resource, p_path);
	}
	/// Saves it and reads the file anew.
	static Ref<Resource> there_and_back(const Ref<Resource> &p_resource, const char *p_path = "user://saved.tres") {
		// This is an EXPECT because an ASSERT can't stand in a function that returns a value.
		// Callers check the result with is_valid().
		EXPECT_EQ(save(p_resource, p_path), OK);
		// Without CACHE_MODE_IGNORE an object already held for this path could come back, and the
		// saved file would go untested.
		return load(p_path, ResourceLoader::CACHE_MODE_IGNORE);
	}
	bool said(const char *p_text) {
		// Just the first message is searched, and it is copied before take_errors() is called.
		// Without any message the text is empty and the answer is false.
		const std::string all = errors.empty() ? std::string() : errors.front();
		take_errors();
		return all.find(p_text) != std::string::npos;
	}
};

// The fields cover the ways in which a value can be stored: plain, typed array of a built-in type
// or of objects, typed dictionary, a single resource and an untyped value. The default of 1 for
// amount matters, since SHOP leaves amount out of its main resource.
constexpr const char *ITEM = R"(extends Resource
@export var amount: int = 1
@export var names: Array[StringName]
@export var parts: Array[Resource]
@export var prices: Dictionary[StringName, int]
@export var next: Resource
@export var anything: Variant
)";

/// As the real engine's editor writes it.
constexpr const char *SHOP =
		R"([gd_resource type="Resource" script_class="Item" load_steps=4 format=3 uid="uid://c3wpvxy6mrvbj"]

[ext_resource type="Script" uid="uid://b1l0e7ck0x4ds" path="user://item.gd" id="1_item"]

[sub_resource type="Resource" id="Resource_nail"]
script = ExtResource("1_item")
amount = 200
metadata/_custom_type_script = "uid://b1l0e7ck0x4ds"

[sub_resource type="Resource" id="Resource_box"]
script = ExtResource("1_item")
next = SubResource("Resource_nail")

[resource]
resource_name = "Shop"
script = ExtResource("1_item")
names = Array[StringName]([&"nail", &"box"])
parts = Array[Resource]([SubResource("Resource_nail"), SubResource("Resource_box")])
prices = Dictionary[StringName, int]({
&"box": 12,
&"nail": 1
})
anything = {
"at": Vector2(1.5, -2),
"text": "two
lines, a \"quotation\" and ü",
4: [true, null, NodePath("../Door:position:x"), Color(1, 0.5, 0, 1), PackedFloat32Array(0.25, 1e+20)]
}
metadata/note = &"kept"
)";

TEST_F(Files, AFileOfTheRealEngineIsReadAndStaysTheSameWhenItIsSaved) {
	write("user://item.gd", ITEM);
	write("user://shop.tres", SHOP);
	const Ref<Resource> written = load("user://shop.tres");
	ASSERT_TRUE(written.is_valid());

	// Both resources exist before the first round, since the list is built first. The same checks
	// then run on the file as it was written and on its saved and reloaded copy.
	for (const Ref<Resource> &shop : {written, there_and_back(written)}) {
		ASSERT_TRUE(shop.is_valid());
		const Array parts = shop->get("parts");
		EXPECT_EQ(shop->get_name(), "Shop");
		// The [resource] section of SHOP doesn't mention amount, so this is the default from the
		// script.
		EXPECT_EQ(shop->get("amount"), Variant(1));
		EXPECT_EQ(text_of(shop->get("names")), R"([&"nail", &"box"])");
		// The text form shows the values but not the element type, so the type of the array, and
		// below that of the dictionary, is asked for separately.
		EXPECT_EQ(Array(shop->get("names")).get_typed_builtin(), Variant::STRING_NAME);
		EXPECT_EQ(Dictionary(shop->get("prices")).get_typed_value_builtin(), Variant::INT);
		EXPECT_EQ(text_of(shop->get("prices")), R"({ &"box": 12, &"nail": 1 })");
		ASSERT_EQ(parts.size(), 2);
		const Ref<Resource> nail = parts[0], box = parts[1];
		EXPECT_EQ(nail->get("amount"), Variant(200));
		EXPECT_EQ(Ref<Resource>(box->get("next")), nail) << "A part that is used twice is one object.";
		// In the first round this compares the resource with itself. It counts in the second,
		// where the nested dictionary must be equal in content after saving and loading.
		EXPECT_EQ(shop->get("anything"), written->get("anything"));
		EXPECT_EQ(
				Dictionary(shop->get("anything"))["text"], Variant(String::utf8("two\nlines, a \"quotation\" and ü")));
		EXPECT_EQ(shop->get_meta("note"), Variant(StringName("kept")));
	}
}

TEST_F(Files, AFileIsOneResourceAsLongAsItIsUsed) {
	Ref<Resource> made;
	made.instantiate();
	// The part has no file of its own and is saved inside one.tres.
	made->set_meta("part", Ref<Resource>(memnew(Resource)));
	ASSERT_EQ(save(made, "user://one.tres"), OK);

	Ref<Resource> first = load("user://one.tres");
	// This reference keeps the part in use after the whole has been let go below.
	const Ref<Resource> part = first->get_meta("part");
	EXPECT_EQ(load("user://one.tres"), first);
	EXPECT_NE(load("user://one.tres", ResourceLoader::CACHE_MODE_IGNORE), first);
	EXPECT_EQ(load("user://one.tres"), first) << "A copy beside it doesn't take its place.";
	// The test gives up its hold on the whole but not on the part. Loading again must then put the
	// part that is still in use into the new whole, not a second one.
	first.unref();
	EXPECT_EQ(Ref<Resource>(load("user://one.tres")->get_meta("part")), part);
}

TEST_F(Files, CopiesOwnWhatBelongsToTheOriginalAlone) {
	// A resource with a file of its own is shared by copies, in contrast to part, which belongs to
	// whole alone.
	write("user://other.tres", "[gd_resource type=\"Resource\" format=3]\n\n[resource]\n");
	const Ref<Resource> other = load("user://other.tres");
	Ref<Resource> part, whole;
	part.instantiate();
	whole.instantiate();
	// Part and whole refer to each other, so a deep copy that doesn't remember what it has copied
	// would never end.
	part->set_meta("whole", whole);
	// The part stands here twice on purpose. A deep copy must turn [part, part, other] into
	// [copied, copied, other], with one new object in the first two places.
	whole->set_meta("parts", Array::make(part, part, other));

	// A plain duplicate() copies the outer resource alone and still refers to the same part.
	EXPECT_EQ(Array(whole->duplicate()->get_meta("parts"))[0], Variant(part));
	const Ref<Resource> copy = whole->duplicate(true);
	const Array parts = copy->get_meta("parts");
	const Ref<Resource> copied = parts[0];
	EXPECT_NE(copied, part);
	EXPECT_EQ(parts[1], Variant(copied));
	EXPECT_EQ(parts[2], Variant(other));
	// The way back from the copied part must lead to the copy, not to the original.
	EXPECT_EQ(copied->get_meta("whole"), Variant(copy));
	// They hold each other, and would stay for ever.
	part->remove_meta("whole");
	copied->remove_meta("whole");
}

// The scene that STREET places twice. Its position, its rotation of 1.0 and its group are what the
// instances take over or change, so the tests of STREET depend on these values.
constexpr const char *LAMP = R"([gd_scene format=3 uid="uid://cecaux1sm7mo0"]

[node name="Lamp" type="Node2D" groups=["lamps"]]
position = Vector2(3, 4)
rotation = 1.0

[node name="Bulb" type="Node2D" parent="."]
)";

// Lamp sets the rotation back to 0.0 and keeps the position of the lamp scene; Lamp2 changes the
// position and keeps the rotation. Lamp is marked as editable, and its Bulb is changed from here
// by an entry that has no type.
constexpr const char *STREET = R"([gd_scene load_steps=4 format=3 uid="uid://dpx2n5eay7x6q"]

[ext_resource type="Script" path="user://street.gd" id="1_x0k2d"]
[ext_resource type="PackedScene" uid="uid://cecaux1sm7mo0" path="user://lamp.tscn" id="2_8nfrs"]

[sub_resource type="RectangleShape2D" id="RectangleShape2D_own"]
resource_local_to_scene = true
size = Vector2(4, 5)

[node name="Street" type="Node2D" node_paths=PackedStringArray("nearest", "lamps")]
script = ExtResource("1_x0k2d")
nearest = NodePath("Lamp")
lamps = [NodePath("Lamp"), NodePath("Lamp2")]
shape = SubResource("RectangleShape2D_own")

[node name="Clock" type="Timer" parent="."]
unique_name_in_owner = true
wait_time = 0.5

[node name="Lamp" parent="." instance=ExtResource("2_8nfrs")]
rotation = 0.0

[node name="Bulb" parent="Lamp" index="0"]
visible = false

[node name="Lamp2" parent="." groups=["far"] instance=ExtResource("2_8nfrs")]
position = Vector2(8, 8)

[connection signal="timeout" from="Clock" to="." method="_on_timeout" binds= ["tick"]]
[connection signal="timeout" from="Clock" to="Lamp" method="hide" flags=3]

[editable path="Lamp"]
)";

// The scene file gives nearest and lamps as node paths, named in node_paths, while the script
// wants nodes, so they must be resolved while the scene is made. The signal timeout has no
// argument; word is filled by the binds of the connection.
constexpr const char *STREET_SCRIPT = R"(extends Node2D
@export var nearest: Node
@export var lamps: Array[Node2D]
@export var shape: Resource
var heard := []
func _on_timeout(word):
	heard.append(word)
)";

// Puts the lamp, the script and the street into place for each test. The street names the other
// two by their path, so the three belong together.
class Scenes : public Files {
protected:
	void SetUp() override {
		Files::SetUp();
		write("user://lamp.tscn", LAMP);
		write("user://street.gd", STREET_SCRIPT);
		write("user://street.tscn", STREET);
	}
	// A path that leads nowhere gives null, which the tests can check before they use the node.
	static Node *node(Node *p_from, const char *p_path) { return p_from->get_node_or_null(p_path); }
};

TEST_F(Scenes, ASceneIsMadeAsItsFileSaysAlsoAfterItWasPackedAndSavedAgain) {
	const Ref<PackedScene> written = load("user://street.tscn");
	ASSERT_TRUE(written.is_valid());
	Node *first = written->instantiate();
	Ref<PackedScene> packed;
	packed.instantiate();
	// Packed before the loop sends signals: those hide the lamp and fill heard, and the saved
	// scene is meant to hold the state as it was just made.
	ASSERT_EQ(packed->pack(first), OK);
	const Ref<PackedScene> saved = there_and_back(packed, "user://saved.tscn");
	ASSERT_TRUE(saved.is_valid());

	for (Node *street : {first, saved->instantiate()}) {
		Node *lamp = node(street, "Lamp"), *far = node(street, "Lamp2");
		ASSERT_TRUE(lamp && far && node(lamp, "Bulb") && node(far, "Bulb"));
		EXPECT_EQ(lamp->get("position"), Variant(Vector2(3, 4)));
		// Leaving out values that equal the default of the class isn't enough when an instance is
		// saved: without an entry of 0.0 the lamp would come back with the 1.0 of its own scene.
		EXPECT_EQ(lamp->get("rotation"), Variant(0.0)) << "Back to the class's default, which its scene changes.";
		EXPECT_EQ(far->get("position"), Variant(Vector2(8, 8)));
		EXPECT_EQ(far->get("rotation"), Variant(1.0));
		EXPECT_EQ(lamp->get_scene_file_path(), "user://lamp.tscn");
		// The group "lamps" comes from the lamp scene and "far" from the entry in the street; an
		// instance must have both.
		EXPECT_TRUE(lamp->is_in_group("lamps") && far->is_in_group("lamps") && far->is_in_group("far"));
		// The path must lead to the lamp inside this very instance, in the saved scene as well.
		EXPECT_EQ(street->get("nearest"), Variant(lamp));
		EXPECT_EQ(Array(street->get("lamps")), Array::make(lamp, far));
		EXPECT_EQ(node(street, "%Clock"), node(street, "Clock"));

		root->add_child(street);
		node(street, "Clock")->emit_signal("timeout");
		// Exactly one "tick" shows that the bound word was kept and that the connection wasn't
		// made twice on the way through packing and saving.
		EXPECT_EQ(text_of(street->get("heard")), R"(["tick"])");
		EXPECT_EQ(lamp->get("visible"), Variant(true)) << "Its connection is a deferred one.";
		// The deferred call to hide() waits for the idle frame, so the lamp is still visible
		// before this and hidden after it.
		idle();
		EXPECT_EQ(lamp->get("visible"), Variant(false));
	}
	EXPECT_NE(root->get_child(0)->get("shape"), root->get_child(1)->get("shape")) << "Each scene has its own.";
}

TEST_F(Scenes, ASceneWithoutANameIsMadeWithoutComplaint) {
	Node *nameless = memnew(Node);
	Ref<PackedScene> packed;
	packed.instantiate();
	ASSERT_EQ(packed->pack(nameless), OK);
	// The node goes before the scene is used, so the packed scene has to stand on its own data.
	memdelete(nameless);
	Node *made = packed->instantiate();
	ASSERT_NE(made, nullptr);
	EXPECT_TRUE(made->get_name().is_empty());
	memdelete(made);
}

TEST_F(Scenes, FaultsInFilesNameTheFileAndTheLine) {
	const struct {
		const char *text;
		const char *message;
	} cases[] = {
			{"", "user://broken.tscn:1 - "},
			{"[gd_scene format=3]\n\n[node name=\"A\" type=\"Nod\n", "user://broken.tscn:3 - "},
			{"[gd_scene format=3]\n[ext_resource path=\"user://broken.tscn\" id=\"1\"]\n",
					"cyclic reference? user://broken.tscn"},
			{"[gd_scene format=3]\n[ext_resource path=\"none.tscn\" id=\"1\"]\n", "user://none.tscn"},
			{"[gd_scene format=3]\n\n[sub_resource type=\"Resource\" id=\"1\"]\n", "Unexpected end of file"},
			{"[gd_scene format=3]\n\n[node name=\"A\"]\n", "user://broken.tscn:3 - The node 'A' has no type"},
			{"[gd_scene format=3]\n\n[node name=\"A\" type=\"Lantern\"]\n", "no node class 'Lantern'"},
			{"[gd_scene format=3]\n\n[node name=\"A\" type=\"Timer\"]\none_shot = \"soon\"\n",
					":3 - The property 'one_shot'"},
			{"[gd_scene format=3]\n[node name=\"A\" type=\"Node\"]\n[node name=\"B\" type=\"Node\" parent=\"X\"]\n",
					"user://broken.tscn:3 - The node 'B' has no parent at 'X'"},
	};
	for (const auto &[text, message] : cases) {
		write("user://broken.tscn", text);
		// Some faults may show on loading and others when the nodes are made, so both are tried
		// and whatever comes out is freed. The reference ends with this block; if it lived on, the
		// next round could get the old scene from the cache, as all rounds use the same path.
		if (const Ref<PackedScene> scene = load("user://broken.tscn"); scene.is_valid()) {
			if (Node *made = scene->instantiate()) {
				memdelete(made);
			}
		}
		// Since said() looks at the first message alone, the expected one must come before any
		// that follow from it.
		EXPECT_TRUE(said(message)) << text;
	}
}

} // namespace
