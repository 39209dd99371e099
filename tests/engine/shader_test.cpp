// Shaders: what their text declares, and materials that set some of it.
#include "stage.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <cstdio>

using namespace stage;

// Builds shaders from text and checks what can be read back without drawing. One test compares the
// declared uniforms with a table and asks the RenderingServer for their starting values. The
// others follow values through materials, their copies and a tween, and load a shader from a file.
class ShaderTest : public Stage {
protected:
	static Ref<Shader> shader(const char *p_code) {
		const Ref<Shader> made(memnew(Shader));
		made->set_code(p_code);
		return made;
	}
};

TEST_F(ShaderTest, ItsTextTellsItsModeAndItsValues) {
	// The text mixes what must be listed with what must not: uniforms inside both kinds of
	// comment, and those marked global or instance. Precision words, hints, two declarations on
	// one line and a number without a leading zero must not confuse the reading.
	const Ref<Shader> glow = shader(R"(
// uniform float not_this;
shader_type canvas_item;
render_mode unshaded;
group_uniforms looks;
uniform vec4 tint : source_color = vec4(1.0, 0.5, 0.25, 1.0);
uniform vec3 paint : source_color = vec3(0.5); /* uniform float nor_this; */
uniform highp float amount : hint_range(0.0, 2.0, 0.1) = -.5;
uniform vec4 rect;
uniform vec2 speed = vec2(1, -2);
uniform int steps = 3; uniform bool on = true;
uniform sampler2D noise : source_color, repeat_enable;
uniform float weights[4];
global uniform vec4 wind;
instance uniform float own = 1.0;
uniform mat4 turn;
void fragment() { COLOR = tint * amount; }
)");
	EXPECT_EQ(glow->get_mode(), Shader::MODE_CANVAS_ITEM);
	// In the order of the text. A vec3 or vec4 counts as a color only with source_color, so rect
	// stays a VECTOR4. An empty Variant stands for a uniform without a starting value.
	const struct {
		const char *name;
		Variant::Type type;
		Variant start;
	} expected[] = {{"tint", Variant::COLOR, Color(1, 0.5f, 0.25f)}, {"paint", Variant::COLOR, Color(0.5f, 0.5f, 0.5f)},
			{"amount", Variant::FLOAT, -0.5}, {"rect", Variant::VECTOR4, Variant()},
			{"speed", Variant::VECTOR2, Vector2(1, -2)}, {"steps", Variant::INT, 3}, {"on", Variant::BOOL, true},
			{"noise", Variant::OBJECT, Variant()}, {"weights", Variant::PACKED_FLOAT32_ARRAY, Variant()},
			{"turn", Variant::PROJECTION, Variant()}};
	const Array uniforms = glow->get_shader_uniform_list();
	// Stops the test here on a mismatch, as the loop uses the same index for both lists and could
	// run past the table.
	ASSERT_EQ(uniforms.size(), (int64_t)std::size(expected));
	for (int64_t i = 0; i < uniforms.size(); i++) {
		const Dictionary uniform = uniforms[i];
		const auto &[name, type, start] = expected[i];
		EXPECT_EQ(uniform["name"], Variant(name));
		EXPECT_EQ((Variant::Type)(int64_t)uniform["type"], type) << name;
		EXPECT_EQ(RenderingServer::get_singleton()->shader_get_parameter_default(glow->get_rid(), name), start) << name;
	}
	// Index 2 is amount, whose range is kept as text: least, greatest and step.
	EXPECT_EQ(Dictionary(uniforms[2])["hint_string"], Variant("0.0,2.0,0.1"));
	// Without a shader_type line the mode is spatial.
	EXPECT_EQ(shader("")->get_mode(), Shader::MODE_SPATIAL);
}

TEST_F(ShaderTest, AMaterialHoldsValuesOfItsOwn) {
	const Ref<ShaderMaterial> shared(memnew(ShaderMaterial));
	shared->set_shader(shader("shader_type canvas_item; uniform float amount = 0.5; uniform vec2 speed;"));
	// A value the material was never given reads as null, not as the 0.5 of the shader.
	EXPECT_EQ(shared->get_shader_parameter("amount"), Variant());
	shared->set("shader_parameter/amount", 0.25);
	shared->set_meta("mark", true);
	// The copy points to the same shader but has its own values and metadata.
	const Ref<ShaderMaterial> own = shared->duplicate();
	EXPECT_EQ(own->get_shader(), shared->get_shader());
	EXPECT_EQ(own->get_shader_parameter("amount"), Variant(0.25));
	EXPECT_TRUE(own->has_meta("mark"));

	Node2D *enemy = add<Node2D>("Enemy");
	enemy->set_material(own);
	// The path goes from the node to its material and on to the parameter, so the tween moves only
	// the copy from 0.25 to 1.0.
	enemy->create_tween()->tween_property(enemy, NodePath("material:shader_parameter/amount"), 1.0, 0.5);
	// Runs a little past the half second of the tween, so that the final value is reached.
	run(0.6);
	EXPECT_EQ(Ref<ShaderMaterial>(enemy->get_material())->get_shader_parameter("amount"), Variant(1.0));
	EXPECT_EQ(shared->get_shader_parameter("amount"), Variant(0.25));
}

TEST_F(ShaderTest, FilesHoldNothingButTheText) {
	// The file object is dropped at the end of this statement, which closes the file before it is
	// loaded.
	FileAccess::open("user://glow.gdshader", FileAccess::WRITE)->store_string("shader_type sky;\n");
	const Ref<Shader> glow = ResourceLoader::get_singleton()->load("user://glow.gdshader");
	ASSERT_TRUE(glow.is_valid());
	EXPECT_EQ(glow->get_mode(), Shader::MODE_SKY);
}
