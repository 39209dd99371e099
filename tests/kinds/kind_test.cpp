// Every kind at once: each setting can be set and read back, and has a text; a new one has a summary.
#include "stage.h"

#include "sc_action.h"
#include "common/nodes.h"
#include "common/setting_reader.h"

using namespace stage;

// Goes through the action and condition classes that Godot has registered and tests them by their
// property lists, so a new kind or setting is covered without being named here. For each stored
// setting it makes a fresh object, sets a value made by other_value(), and reads it back in two
// ways. Further tests ask a new object for its summary and compare the starting values for 2D with
// what suit_settings_2d() does to an object.
class KindTest : public Stage {
protected:
	/// But for actions of the tests' own.
	static PackedStringArray all_kinds() {
		PackedStringArray found = ClassDB::get_inheriters_from_class("SCMachineAction"), kinds;
		found.append_array(ClassDB::get_inheriters_from_class("SCMachineCondition"));
		for (const String &kind : found) {
			if (kind.begins_with("SC")) {
				kinds.append(kind);
			}
		}
		return kinds;
	}

	/// Something else that fits into a setting of this type.
	static Variant other_value(const Dictionary &p_property, const Variant &p_value) {
		switch ((int64_t)p_property["type"]) {
			case Variant::BOOL: return !p_value.booleanize();
			case Variant::INT: return (int64_t)p_value + 1;
			case Variant::FLOAT: return (double)p_value + 0.5;
			case Variant::STRING: return String(p_value) + "x";
			case Variant::STRING_NAME: return StringName(String(p_value) + "x");
			case Variant::NODE_PATH: return NodePath("Other/Node");
			case Variant::VECTOR2: return Vector2(p_value) + Vector2(1, 2);
			case Variant::VECTOR3: return Vector3(p_value) + Vector3(1, 2, 3);
			case Variant::COLOR: return Color(0.25, 0.5, 0.75);
			// A property declared without a type takes any Variant, so a text will do.
			case Variant::NIL: return "anything";
			// Types without a case, such as arrays and objects, get their present value back. For
			// them the test shows just that setting it does no harm.
			default: return p_value;
		}
	}
};

TEST_F(KindTest, SettingsAreKeptAndDescribed) {
	const PackedStringArray kinds = all_kinds();
	// With an empty list the loop below would pass without testing anything.
	ASSERT_TRUE(kinds.has("SCWaitAction"));
	for (const String &kind : kinds) {
		SCOPED_TRACE(kind.utf8().get_data());
		EXPECT_FALSE(SCMachineAction::doc_of(kind, "").is_empty());
		// The second argument leaves out inherited properties, so what the base classes declare is
		// not tested here.
		const TypedArray<Dictionary> settings = ClassDB::class_get_property_list(kind, true);
		for (int64_t i = 0; i < settings.size(); i++) {
			const Dictionary setting = settings[i];
			const StringName name = setting["name"];
			// The list also holds entries that are not saved, such as group headings.
			if (!((int64_t)setting["usage"] & PROPERTY_USAGE_STORAGE)) {
				continue;
			}
			SCOPED_TRACE(String(name).utf8().get_data());
			EXPECT_FALSE(SCMachineAction::doc_of(kind, name).is_empty());
			if (name == StringName("feel")) {
				// Picking one fills in other settings, and leaves none picked.
				continue;
			}
			// A new object for each setting, so that one changed before can't affect this one.
			const Ref<Resource> object = ClassDB::instantiate(kind);
			const Variant value = other_value(setting, object->get(name));
			object->set(name, value);
			EXPECT_EQ(object->get(name), value);
			// The second way of reading has to agree with get().
			EXPECT_EQ(read_setting_cached(object.ptr(), name), value);
		}
	}
}

TEST_F(KindTest, ANewOneHasASummary) {
	for (const String &kind : all_kinds()) {
		const Ref<Resource> object = ClassDB::instantiate(kind);
		EXPECT_FALSE(String(object->call("shown_summary")).is_empty()) << kind.utf8().get_data();
	}
}

TEST_F(KindTest, StartingValuesFor2DNameRealSettings) {
	const Dictionary table = SCMachineAction::starts_in_2d();
	EXPECT_FALSE(table.is_empty());
	for (const Variant &key : Array(table.keys())) {
		// A key is a class and a setting with a colon between them.
		const PackedStringArray names = String(key).split(":");
		EXPECT_FALSE(ClassDB::class_get_property_getter(names[0], names[1]).is_empty())
				<< String(key).utf8().get_data();
		const Ref<Resource> object = ClassDB::instantiate(names[0]);
		// Has to be read first, because suit_settings_2d() changes the object itself.
		const Variant before = object->get(names[1]);
		SCMachineAction::suit_settings_2d(object.ptr());
		// A text in the table means 32 times the 3D value, so 2 becomes 64; anything else is the
		// 2D value itself.
		const Variant expected = table[key].get_type() == Variant::STRING ? Variant((double)before * 32) : table[key];
		EXPECT_EQ(object->get(names[1]), expected) << String(key).utf8().get_data();
	}
}
