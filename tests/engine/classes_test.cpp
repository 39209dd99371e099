// Every engine class at once: each can be made, and each of its stored properties keeps what it is given.
#include "stage.h"

#include <godot_cpp/classes/resource.hpp>

#include <cmath>

using namespace stage;

class ClassesTest : public Stage {};

/// Some other value of the same type that most properties accept.
static Variant another(const Variant &p_value, const PropertyInfo &p_property) {
	// Ranges begin with the least value.
	const double least = p_property.hint == PROPERTY_HINT_RANGE ? std::floor(p_property.hint_string.to_float()) : 0.0;
	switch (p_value.get_type()) {
		case Variant::BOOL: return !p_value.booleanize();
		case Variant::INT: return (int64_t)p_value != 1 ? 1 : p_property.hint == PROPERTY_HINT_ENUM ? 0 : 2;
		case Variant::FLOAT: return least + ((double)p_value == least + 0.5 ? 0.25 : 0.5);
		case Variant::STRING: return "other";
		case Variant::STRING_NAME: return StringName("other");
		case Variant::VECTOR2: return Vector2(2, 3);
		case Variant::VECTOR2I: return Vector2i(200, 300);
		case Variant::VECTOR3: return Vector3(0.5, 0.25, 1);
		case Variant::COLOR: return Color(0.5, 0.25, 1, 0.5);
		default: return p_value;
	}
}

TEST_F(ClassesTest, StoredPropertiesKeepTheirValues) {
	int checked = 0;
	const PackedStringArray classes = ClassDB::get_class_list();
	for (const String &name : classes) {
		const bool is_data = ClassDB::is_parent_class(name, "Node") || ClassDB::is_parent_class(name, "Resource");
		// The values of a range limit one another.
		const bool is_range = ClassDB::is_parent_class(name, "Range");
		if (!is_data || is_range || !ClassDB::can_instantiate(name) || ClassDB::is_parent_class(name, "Script")) {
			continue;
		}
		SCOPED_TRACE(name.utf8().get_data());
		const Variant made = ClassDB::instantiate(name);
		Object *object = made.get_validated_object();
		ASSERT_TRUE(object);
		const TypedArray<Dictionary> properties = object->get_property_list();
		for (const Variant &entry : properties) {
			const PropertyInfo property = PropertyInfo::from_dict(entry);
			const String called = property.name;
			const bool stored = property.usage & PROPERTY_USAGE_STORAGE;
			if (!stored || called == "script" || property.type == Variant::OBJECT) {
				continue;
			}
			// A length of 1, the items of a list, the animations of a sprite, and whether a button stays pressed.
			if (called == "up_direction" || called == "selected" || called == "animation" ||
					called == "button_pressed") {
				continue;
			}
			const Variant value = another(object->get(property.name), property);
			object->set(property.name, value);
			EXPECT_EQ(object->get(property.name), value) << called.utf8().get_data();
			checked++;
		}
		if (Node *node = Object::cast_to<Node>(object)) {
			memdelete(node);
		}
	}
	EXPECT_GT(checked, 100);
}
