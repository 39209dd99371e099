// The kinds that change what things are drawn with: material, colour, glow, picture and the values of shaders.
#include "inspected.h"
#include "kind_stage.h"

#include <godot_cpp/classes/canvas_item_material.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include "kinds/effects/paint.h"
#include "kinds/effects/set_material.h"
#include "sc_native_actions.h"

using namespace stage;

namespace {

// KindStage::make takes these class names as text, so a misspelt one shows up when a test runs and
// not when it is compiled.
constexpr const char *LOOK = "SCSetMaterialAction", *COLOR = "SCSetMaterialColorAction",
					 *TEXTURE = "SCSetMaterialTextureAction", *SHADER = "SCSetShaderParameterAction";

Ref<StandardMaterial3D> painted(const Color &p_color) {
	const Ref<StandardMaterial3D> made = stage::make<StandardMaterial3D>();
	made->set_albedo(p_color);
	return made;
}
// The shader is new on each call, so two materials made from the same code share nothing. The
// shader_type that p_code begins with decides whether the material suits 2D or 3D nodes.
Ref<ShaderMaterial> shaded(const char *p_code) {
	const Ref<ShaderMaterial> made = stage::make<ShaderMaterial>();
	// The shader goes in before its code, since the next line reaches it through the material.
	made->set_shader(stage::make<Shader>());
	made->get_shader()->set_code(p_code);
	return made;
}
constexpr const char *ON_CANVAS = "shader_type canvas_item;", *IN_SPACE = "shader_type spatial;";

/// With a surface for each material.
Ref<ImmediateMesh> mesh_with(const std::vector<Ref<Material>> &p_materials) {
	// One point for each surface is enough: an ImmediateMesh refuses to end a surface without a
	// vertex. A null material still gives a surface, one that nothing has painted.
	const Ref<ImmediateMesh> mesh = stage::make<ImmediateMesh>();
	for (const Ref<Material> &material : p_materials) {
		mesh->surface_begin(Mesh::PRIMITIVE_POINTS, material);
		mesh->surface_add_vertex(Vector3());
		mesh->surface_end();
	}
	return mesh;
}

class MaterialsTest : public KindStage {
protected:
	// The material lies in the mesh and not on the node, so it is what shows until a surface
	// override or a material override covers it. With a null p_material the node has a mesh to
	// draw but no paint, unlike a MeshInstance3D straight from add(), which has no mesh at all.
	MeshInstance3D *add_mesh(const char *p_name, const Ref<Material> &p_material, Node *p_parent = nullptr) {
		MeshInstance3D *made = add<MeshInstance3D>(p_name, p_parent);
		made->set_mesh(mesh_with({p_material}));
		return made;
	}
	/// Lets one action of a machine on the node run; it must finish as it starts, unless it waits.
	void act(Node *p_node, const char *p_kind, const Settings &p_settings) {
		play(Array::make(KindStage::make(p_kind, p_settings)), {}, p_node);
	}
	// Reads what is really drawn: get_active_material prefers the node's material override, then
	// the surface's override, then the mesh's own material. Without a material, or with a
	// shader's, it answers transparent black, which none of the expected colours equals, so the
	// comparison fails without a crash.
	static Color color_of(const MeshInstance3D *p_mesh, int p_surface = 0) {
		const Ref<BaseMaterial3D> material = p_mesh->get_active_material(p_surface);
		return material.is_valid() ? material->get_albedo() : Color(0, 0, 0, 0);
	}
};
/// Without a screen the engine doesn't know what a shader begins with, and complains of meshes that go.
class ShownMaterialsTest : public MaterialsTest {};

} // namespace

TEST_F(MaterialsTest, SayWhatTheyDo) {
	const Ref<Texture2D> picture = stage::make<PlaceholderTexture2D>();
	const Ref<Material> look = stage::make<StandardMaterial3D>();
	// Settings that are left out keep their defaults, so the empty ones also pin those down: {}
	// for COLOR must read as Albedo Color and #59ff73.
	expect_summaries({
			{LOOK, {}, "Draw Self and all under it with (pick one)"},
			{LOOK, {{"material", look}, {"include_children", false}, {"for_seconds", 2}},
					"Draw Self with StandardMaterial3D for 2 s"},
			{LOOK, {{"mode", 1}}, "Put back Self's material and all under it"},
			{COLOR, {}, "Set Self's Albedo Color to #59ff73"},
			{COLOR, {{"property", 1}, {"color", red}, {"duration", 2}}, "Set Self's Emission to #ff0000 over 2 s"},
			{TEXTURE, {}, "Paint Self with no picture"},
			{TEXTURE, {{"albedo_texture", picture}}, "Paint Self with a picture"},
			{TEXTURE, {{"property", 1}, {"uv1_offset", Vector2(0.5, 0)}}, "Set Self's UV1 Offset to (0.5, 0)"},
			{TEXTURE, {{"property", 2}}, "Scroll Self's picture by (0.5, 0) a second"},
			{SHADER, {}, "Shader (pick one) = 1"},
			{SHADER, {{"shader_value", "glow"}, {"node_path", "../Lamp"}, {"over_seconds", 2}},
					"Shader glow on Lamp = 1 over 2 s"},
	});
	// A setting is listed only while it matters. Mode 1 drops material and for_seconds, as nothing
	// new is put on, and a duration above 0 brings in curve, easing and wait_for_end.
	expect_shown({
			{LOOK, {}, "node_path mode material include_children for_seconds"},
			{LOOK, {{"mode", 1}}, "node_path mode include_children"},
			{COLOR, {}, "node_path property color include_children duration"},
			{COLOR, {{"property", 1}, {"duration", 1}},
					"node_path property color emission_energy_multiplier include_children duration curve easing "
					"wait_for_end"},
			{TEXTURE, {}, "node_path property albedo_texture include_children"},
			{TEXTURE, {{"property", 1}}, "node_path property uv1_offset include_children"},
			{TEXTURE, {{"property", 2}}, "node_path property scroll_speed include_children"},
	});
}

TEST_F(MaterialsTest, SayWhatIsMissing) {
	Node *here = add("Here");
	// Ball has a shader with two known values, so the later checks, those of a value's name and
	// type, can be reached. Bare has no mesh and Bird is 2D, which stop the kinds earlier.
	add_mesh("Ball", shaded("shader_type spatial; uniform float glow; uniform vec2 drift;"), here);
	add<MeshInstance3D>("Bare", here);
	add<Sprite2D>("Bird", here);
	// The last path leads to no node, so the warnings have no name to give and say "the node".
	const NodePath ball("../../Here/Ball"), bare("../../Here/Bare"), bird("../../Here/Bird"), none("../Nobody");
	const Ref<Material> solid = painted(red);
	const std::string other = " is not painted with a StandardMaterial3D, so it has no ";
	const std::string color = "Set Material Color on Machine: ", texture = "Set Material Texture on Machine: ",
					  shader = "Set Shader Parameter on Machine: ", swap = "Set Material on Machine: ";
	struct Case {
		const char *kind;
		Settings settings;
		std::string warning;
	};
	// The cases also fix which complaint wins when several would do. With neither a node nor a
	// shader value, the shader kind speaks of the value; once "glow" is picked, it speaks of the
	// node.
	const Case cases[] = {
			{LOOK, {{"material", solid}}, swap + "Self has nothing drawn to swap the look of. Pick a mesh"},
			{LOOK, {{"node_path", none}, {"mode", 1}}, swap + "the node has nothing drawn to put back. Pick a mesh"},
			{LOOK, {{"node_path", ball}}, swap + "no material is picked, so nothing was swapped."},
			{LOOK, {{"node_path", bird}, {"material", solid}},
					swap +
							"StandardMaterial3D is a material for 3D, and Bird is drawn in 2D, so nothing was swapped. "
							"Pick a ShaderMaterial or CanvasItemMaterial."},
			{COLOR, {{"node_path", bird}}, color + "Bird has no 3D mesh to colour. Pick a MeshInstance3D"},
			{COLOR, {{"node_path", none}}, color + "the node has no 3D mesh to colour."},
			{COLOR, {{"node_path", bare}}, color + "Bare has no mesh to draw yet"},
			{COLOR, {{"node_path", ball}, {"property", 1}, {"duration", 1}}, color + "Ball" + other + "Emission"},
			{TEXTURE, {{"node_path", bird}},
					texture +
							"Bird has no 3D mesh to paint. Pick a MeshInstance3D, or a character with one under it, "
							"under Node. A 2D sprite's picture is changed with Set Texture."},
			{TEXTURE, {{"node_path", bare}, {"property", 2}}, texture + "Bare" + other + "UV1 Offset"},
			{TEXTURE, {{"node_path", ball}}, texture + "Ball" + other + "Albedo Texture"},
			{SHADER, {{"node_path", none}}, shader + "no shader value is picked, so nothing was set."},
			{SHADER, {{"node_path", none}, {"shader_value", "glow"}}, shader + "the node has no shader material, so"},
			{SHADER, {{"node_path", bird}, {"shader_value", "glow"}},
					shader + "Bird has no shader material, so there is no glow to set."},
			{SHADER, {{"node_path", ball}, {"shader_value", "glare"}},
					shader + "the shader has no value called glare."},
			{SHADER, {{"node_path", ball}, {"shader_value", "glow"}, {"value", "much"}},
					shader + "glow holds float, and the value given is a String, so it is not set."},
			{SHADER, {{"node_path", ball}, {"shader_value", "drift"}, {"value", red}},
					shader + "drift holds Vector2, and the value given is a Color"},
	};
	std::vector<Complaint> complaints;
	for (const Case &each : cases) {
		// The text stays owned by cases, which lives until the test ends, so the pointer is still
		// good when the complaints are checked.
		complaints.push_back({each.kind, each.settings, each.warning.c_str()});
	}
	expect_complaints(complaints);
}

// ---- Set Material ----

TEST_F(MaterialsTest, ALookIsSwappedAndPutBackOnAllThatItFits) {
	// Body has a look of its own to come back to and Hat has none, so putting back must restore a
	// material for one and null for the other.
	const Ref<Material> armour = painted(red), flash = painted(white);
	Node *hero = add("Hero");
	MeshInstance3D *body = add_mesh("Body", nullptr, hero);
	body->set_material_override(armour);
	CSGBox3D *hat = add<CSGBox3D>("Hat", body);
	Sprite3D *shadow = add<Sprite3D>("Shadow", hero);
	Sprite2D *name = add<Sprite2D>("Name", hero);

	// The swap starts at Hero, who draws nothing himself, and goes down to Hat, two levels below.
	// Shadow and Name are met on the way and passed over.
	act(hero, LOOK, {{"material", flash}});
	EXPECT_EQ(body->get_material_override(), flash);
	EXPECT_EQ(hat->get_material_override(), flash);
	EXPECT_TRUE(shadow->get_material_override().is_null()) << "its picture is its look";
	EXPECT_TRUE(name->get_material().is_null());
	// This is a second swap without putting back between them. What is remembered must be the look
	// from before the first: if the second swap had noted the flash, Hat would get that back in
	// place of null.
	act(hero, LOOK, {{"material", armour}});
	act(hero, LOOK, {{"mode", 1}});
	EXPECT_EQ(body->get_material_override(), armour);
	EXPECT_TRUE(hat->get_material_override().is_null());
	// Hat is a child of Body, so it shows whether include_children stops the swap at the node
	// itself.
	act(body, LOOK, {{"material", flash}, {"include_children", false}});
	EXPECT_TRUE(hat->get_material_override().is_null());
	// A Sprite3D that is passed over below another node does take the material when the action is
	// played on it directly.
	act(shadow, LOOK, {{"material", flash}});
	EXPECT_EQ(shadow->get_material_override(), flash);
	act(name, LOOK, {{"material", stage::make<CanvasItemMaterial>()}});
	EXPECT_TRUE(name->get_material().is_valid());
	// Putting back from Hero reaches 2D nodes too, although Name was swapped by an action of its
	// own.
	act(hero, LOOK, {{"mode", 1}});
	EXPECT_TRUE(name->get_material().is_null());
	// Parts that are passed over because the material doesn't suit them cause no warning as long
	// as something else was swapped.
	EXPECT_TRUE(warnings.empty());
}

TEST_F(MaterialsTest, OnlyTheLastFlashIsPutBack) {
	const Ref<Material> a = painted(red), b = painted(green);
	MeshInstance3D *ball = add_mesh("Ball", nullptr);
	// A p_seconds of 0 means that the look stays.
	const auto flash = [&](const Ref<Material> &p_look, double p_seconds) {
		act(ball, LOOK, {{"material", p_look}, {"for_seconds", p_seconds}});
	};
	flash(a, 1);
	run(0.5);
	// The second flash comes 0.5 s into the first, so the first would end at 1 s and the second at
	// 1.5 s.
	flash(b, 1);
	// Whoever swapped it is gone, and the action with him.
	for (const Variant &below : Array(ball->get_children())) {
		memdelete(Object::cast_to<Node>(below));
	}
	// Two seconds in a pause must not count. If they did, the flash would be over before the next
	// check.
	tree->set_pause(true);
	run(2);
	tree->set_pause(false);
	// Now 0.9 s of the second flash have gone by, and the 0.5 s that the first had left are long
	// over. Its end must not take off the look that came after it; 0.2 s later the second one's
	// own end does.
	run(0.9);
	EXPECT_EQ(ball->get_material_override(), b);
	run(0.2);
	EXPECT_TRUE(ball->get_material_override().is_null());

	// The first flash would end after 0.5 s, but a look without an end has replaced it by then.
	flash(a, 0.5);
	flash(b, 0);
	run(1);
	EXPECT_EQ(ball->get_material_override(), b) << "a lasting look outlives an earlier flash";
}

TEST_F(MaterialsTest, WhatIsPaintedDuringAFlashShowsOnceItIsOver) {
	const Ref<StandardMaterial3D> flash = painted(white);
	// Both actions and the flash's material serve all four rounds, so a round that wrote into the
	// flash would spoil the next ones.
	const Ref<Resource> flashes = KindStage::make(LOOK, {{"material", flash}, {"for_seconds", 0.3}});
	const Ref<Resource> colours = KindStage::make(COLOR, {{"color", green}});
	for (const bool has_override : {false, true}) {
		// Both orders matter. Colouring during the flash must find the material beneath it, and a
		// flash after the colouring must remember the coloured one.
		for (const Array &actions : {Array::make(flashes, colours), Array::make(colours, flashes)}) {
			MeshInstance3D *enemy = add_mesh("Enemy", painted(red));
			if (has_override) {
				// With an override the colour has to end up in a copy of that, and without one in
				// a copy of the mesh's material. The flash covers either.
				enemy->set_material_override(painted(red));
			}
			CSGBox3D *shield = add<CSGBox3D>("Shield", enemy);
			shield->set_material(painted(red));
			play(actions, {}, enemy);
			// The flash lasts 0.3 s: at 0.2 s it still hides the green, and at 0.4 s it is gone.
			run(0.2);
			EXPECT_EQ(color_of(enemy), white);
			EXPECT_EQ(shield->get_material_override(), flash);
			run(0.2);
			EXPECT_EQ(color_of(enemy), green);
			// Shield's red was in its CSG material and not in an override. The green turns up in
			// the override, which is where a coloured CSG shape gets its copy.
			EXPECT_EQ(Ref<BaseMaterial3D>(shield->get_material_override())->get_albedo(), green);
			EXPECT_EQ(flash->get_albedo(), white) << "others may flash, too";
			memdelete(enemy);
		}
	}

	Sprite2D *ghost = add<Sprite2D>("Ghost");
	ghost->set_material(shaded("shader_type canvas_item; uniform float glow;"));
	// This shader has no glow at all, so the value can only be set if the action looks past the
	// flash to the ghost's own material.
	const Ref<Material> blank = shaded(ON_CANVAS);
	play(Array::make(KindStage::make(LOOK, {{"material", blank}, {"for_seconds", 0.3}}),
				 KindStage::make(SHADER, {{"shader_value", "glow"}, {"value", 1.0}})),
			{}, ghost);
	run(0.2);
	EXPECT_EQ(ghost->get_material(), blank);
	run(0.2);
	EXPECT_EQ(Ref<ShaderMaterial>(ghost->get_material())->get_shader_parameter("glow"), Variant(1.0));
}

TEST_F(MaterialsTest, ASwapBeforeTheMachineIsInTheTreeFinishes) {
	MeshInstance3D *ball = add_mesh("Ball", nullptr);
	const Ref<Material> look = painted(red);
	const Ref<Resource> flash = KindStage::make(LOOK, {{"material", look}, {"for_seconds", 1}});
	const Ref<Resource> flashing = state("Flashing", Array::make(flash), Array::make(transition("FINISHED", "Done")));
	new_machine(
			{{"states", Array::make(flashing, state("Done", Array()))}, {"initial_state", flashing}, {"target", ball}});
	// The machine starts while it is outside the tree, where no frames reach it. The look must
	// still be there at once, and the flash must not keep the action waiting for an end.
	machine->call("start");
	EXPECT_EQ(ball->get_material_override(), look);
	root->add_child(machine);
	// The flash is meant for 1 s, but Done is reached after 0.05 s, so FINISHED doesn't wait until
	// the look is put back.
	run(0.05);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
}

TEST_F(MaterialsTest, WhatFitsWhat) {
	Node *mesh = add<MeshInstance3D>("Mesh"), *sprite = add<Sprite2D>("Sprite");
	struct Case {
		const char *name;
		Ref<Material> look;
		bool fits_3d;
		bool fits_2d;
	};
	// A ShaderMaterial without a shader has no type that could speak against either node, so it
	// fits both.
	const Case cases[] = {{"paint", painted(red), true, false},
			{"blending", stage::make<CanvasItemMaterial>(), false, true}, {"3D shader", shaded(IN_SPACE), true, false},
			{"2D shader", shaded(ON_CANVAS), false, true}, {"no shader", stage::make<ShaderMaterial>(), true, true}};
	for (const Case &each : cases) {
		EXPECT_EQ(SCSetMaterialAction::fits(mesh, each.look), each.fits_3d) << each.name;
		EXPECT_EQ(SCSetMaterialAction::fits(sprite, each.look), each.fits_2d) << each.name;
	}
}

TEST_F(MaterialsTest, HelpersTakeWhatTheyGet) {
	Node *mesh = add<MeshInstance3D>("Mesh"), *gone = add("Gone");
	// The Variant is taken before the node is deleted, so it goes on naming an object that no
	// longer exists. The helpers must notice that and not follow it.
	const Variant freed = gone;
	memdelete(gone);
	EXPECT_EQ(sc_native_helper("set_material_fits", Array::make(mesh, painted(red))), Variant(true));
	// The root itself isn't drawn and is left out of the answer. With false below, the mesh still
	// counts itself.
	EXPECT_EQ(sc_native_helper("set_material_drawn_under", Array::make(root, true)), Variant(Array::make(mesh)));
	EXPECT_EQ(
			sc_native_helper("set_material_color_meshes_under", Array::make(mesh, false)), Variant(Array::make(mesh)));
	// No arguments, too few, deleted objects and plain values must all end in the same harmless
	// answers: true for the fit, empty lists, and no material.
	for (const Array &arguments : {Array(), Array::make(freed), Array::make(freed, freed), Array::make(5, "five")}) {
		EXPECT_EQ(sc_native_helper("set_material_fits", arguments), Variant(true)) << "neither is 3D";
		EXPECT_EQ(sc_native_helper("set_material_drawn_under", arguments), Variant(Array()));
		EXPECT_EQ(sc_native_helper("set_material_color_meshes_under", arguments), Variant(Array()));
		EXPECT_FALSE(sc_native_helper("set_shader_value_material_of", arguments).booleanize());
	}
}

// ---- Set Material Color ----

TEST_F(ShownMaterialsTest, ADuplicateKeepsItsLookWhenTheFirstOneChanges) {
	MeshInstance3D *slime = add_mesh("Slime", painted(white));
	Sprite2D *ghost = add<Sprite2D>("Ghost", slime);
	ghost->set_material(shaded("shader_type canvas_item; uniform float glow = 0.0;"));
	const auto shine = [&](double p_glow) { act(ghost, SHADER, {{"shader_value", "glow"}, {"value", p_glow}}); };
	// The first colouring gives Slime a material of its own, and later ones write into that same
	// material. A duplicate that shared it would turn green together with Slime.
	act(slime, COLOR, {{"color", red}});
	shine(0.5);
	act(slime, "SCDuplicateAction", {{"store_in", "half"}});
	run(0.1);
	act(slime, COLOR, {{"color", green}});
	shine(1);
	// The duplicate's name isn't known, so it is found as the mesh under the root that isn't
	// Slime.
	MeshInstance3D *half = nullptr;
	for (int i = 0; i < root->get_child_count(); i++) {
		auto *mesh = Object::cast_to<MeshInstance3D>(root->get_child(i));
		half = mesh && mesh != slime ? mesh : half;
	}
	ASSERT_NE(half, nullptr);
	EXPECT_EQ(color_of(half), red);
	// The ghost below the duplicate must have been parted from the first one as well: 0.5 is what
	// it had when it was copied, and the first has 1 by now.
	const Ref<ShaderMaterial> glowing = half->get_node<Sprite2D>("Ghost")->get_material();
	EXPECT_EQ(glowing->get_shader_parameter("glow"), Variant(0.5));
	// The engine complains of a mesh that goes in the frame in which it got a material.
	run(FRAME);
}

TEST_F(ShownMaterialsTest, OneEnemyOfAHundredIsColoured) {
	const Ref<StandardMaterial3D> shared = painted(white);
	const Ref<Material> shader = shaded(IN_SPACE);
	// One mesh for all hundred, with a painted surface, one with a shader and one with nothing.
	// Writing into the mesh or its materials would show on every enemy.
	const Ref<ImmediateMesh> mesh = mesh_with({shared, shader, nullptr});
	std::vector<MeshInstance3D *> enemies;
	for (int i = 0; i < 100; i++) {
		enemies.push_back(add<MeshInstance3D>("Enemy"));
		enemies.back()->set_mesh(mesh);
	}
	Ref<Material> own;
	for (int i = 0; i < 10; i++) {
		act(enemies[5], COLOR, {{"color", Color(1, 0, i / 10.0f)}});
		// The first round's copy is kept, and the nine later rounds must find that same one. A new
		// material for each colouring would pile up in a fade.
		own = i == 0 ? enemies[5]->get_active_material(0) : own;
		EXPECT_EQ(enemies[5]->get_active_material(0), own) << "one copy serves for good";
	}
	EXPECT_EQ(color_of(enemies[5]), Color(1, 0, 0.9f));
	EXPECT_EQ(enemies[5]->get_active_material(1), shader);
	EXPECT_EQ(color_of(enemies[5], 2), Color(1, 0, 0.9f)) << "what nothing painted";

	// A copy of the coloured one has its material, but only until it's coloured itself.
	MeshInstance3D *twin = Object::cast_to<MeshInstance3D>(enemies[5]->duplicate());
	root->add_child(twin);
	act(twin, COLOR, {{"color", green}});
	EXPECT_EQ(color_of(twin), green);
	EXPECT_EQ(color_of(enemies[5]), Color(1, 0, 0.9f));
	EXPECT_EQ(color_of(enemies[6]), white);
	EXPECT_EQ(shared->get_albedo(), white);
	EXPECT_TRUE(mesh->surface_get_material(2).is_null());
	// The engine complains of a mesh that goes in the frame in which it got a material.
	run(FRAME);
}

TEST_F(MaterialsTest, ColourAndGlowOverTime) {
	MeshInstance3D *lamp = add_mesh("Lamp", painted(white));
	CSGBox3D *foot = add<CSGBox3D>("Foot", lamp);
	// Red goes from 1 to 0 in a second, so halfway it is 0.5. Foot has no material, and its new
	// one begins white like Lamp's, so it gives the same number.
	act(lamp, COLOR, {{"color", Color(0, 1, 1, 0.5)}, {"duration", 1}});
	run(0.5);
	const Ref<BaseMaterial3D> paint = lamp->get_active_material(0), foot_paint = foot->get_material_override();
	EXPECT_NEAR(paint->get_albedo().r, 0.5, 0.02);
	EXPECT_NEAR(foot_paint->get_albedo().r, 0.5, 0.02) << "all parts together";
	// The target's alpha of 0.5 would not be seen on an opaque material, so transparency has to be
	// switched on with it.
	EXPECT_EQ(paint->get_transparency(), BaseMaterial3D::TRANSPARENCY_ALPHA);
	run(0.6);

	// Emission is white here but its feature is off, so nothing glows. The fade must start from
	// black: halfway that gives red 0 and green 0.5, where a start from white would give red 0.5.
	paint->set_emission(white);
	act(lamp, COLOR,
			{{"property", 1}, {"color", green}, {"emission_energy_multiplier", -3}, {"duration", 1},
					{"wait_for_end", false}});
	// With wait_for_end off the fade belongs to the node and must run on after its machine is
	// gone.
	memdelete(machine);
	run(0.5);
	EXPECT_TRUE(paint->get_feature(BaseMaterial3D::FEATURE_EMISSION));
	EXPECT_NEAR(paint->get_emission().g, 0.5, 0.02) << "a glow begins from black";
	EXPECT_NEAR(paint->get_emission().r, 0, 1e-6);
	run(0.6);
	EXPECT_EQ(paint->get_emission(), green);
	// The multiplier of -3 is held at 0.
	EXPECT_EQ(paint->get_emission_energy_multiplier(), 0);
	EXPECT_EQ(paint->get_albedo(), Color(0, 1, 1, 0.5));
}

TEST_F(MaterialsTest, WhatCanBeColouredIsKnownBefore) {
	const auto can_colour = [](const Variant &p_part) {
		// The question is put from a script, which shows that can_colour can be called on the
		// class by name there. The asking node is made for one question and deleted again.
		const Variant asker =
				scripted("extends Node\nfunc ask(part): return SCSetMaterialColorAction.can_colour(part)\n");
		Object *object = asker;
		const bool answer = object->call("ask", p_part);
		memdelete(object);
		return answer;
	};
	EXPECT_FALSE(can_colour(Variant()));
	EXPECT_FALSE(can_colour(add<MeshInstance3D>("Bare")));
	EXPECT_FALSE(can_colour(add_mesh("Shaded", shaded(IN_SPACE))));
	EXPECT_TRUE(can_colour(add_mesh("Painted", painted(red))));
	// A surface without a material counts as one that can be coloured, since it gets a new one. A
	// shader's material doesn't, and neither does a node without a mesh.
	EXPECT_TRUE(can_colour(add_mesh("Unpainted", nullptr)));
	CSGBox3D *box = add<CSGBox3D>("Box");
	EXPECT_TRUE(can_colour(box));
	box->set_material(shaded(IN_SPACE));
	EXPECT_FALSE(can_colour(box));
}

// ---- Set Material Texture ----

TEST_F(MaterialsTest, APictureIsPaintedAndSlides) {
	const Ref<StandardMaterial3D> rubber = painted(white);
	// The offset has three parts and the settings give two. The 3 in z shows that the third is
	// left as it was.
	rubber->set_uv1_offset(Vector3(0, 0, 3));
	MeshInstance3D *belt = add_mesh("Belt", rubber), *other_belt = add_mesh("OtherBelt", rubber);
	// The material is fetched anew on each call, since the first painting puts a copy in the place
	// of the shared one.
	const auto offset = [&] { return Ref<BaseMaterial3D>(belt->get_active_material(0))->get_uv1_offset(); };

	const Ref<Texture2D> picture = stage::make<PlaceholderTexture2D>();
	act(belt, TEXTURE, {{"albedo_texture", picture}});
	const Ref<BaseMaterial3D> own = belt->get_active_material(0);
	EXPECT_EQ(own->get_texture(BaseMaterial3D::TEXTURE_ALBEDO), picture);
	act(belt, TEXTURE, {{"property", 1}, {"uv1_offset", Vector2(0.5, 0)}});
	EXPECT_EQ(offset(), Vector3(0.5, 0, 3));
	// Without settings the picture is empty, which takes the earlier one off.
	act(belt, TEXTURE, {});
	EXPECT_TRUE(own->get_texture(BaseMaterial3D::TEXTURE_ALBEDO).is_null());

	const Ref<Resource> scroll = KindStage::make(TEXTURE, {{"property", 2}, {"scroll_speed", Vector2(0.5, -0.25)}});
	// FINISHED leads to Still too, so a scroll that finished by itself would stop and miss the
	// offsets below. It must run until the state is left.
	play_states(Array::make(state("Running", Array::make(scroll),
									Array::make(transition("stop", "Still"), transition("FINISHED", "Still"))),
						state("Still", Array())),
			{}, belt);
	// Offsets wrap into 0 to 1. After 2 s x is 0.5 + 2 * 0.5 = 1.5, which becomes 0.5, and y is 0
	// - 2 * 0.25 = -0.5, which also becomes 0.5.
	run(2);
	EXPECT_NEAR(offset().x, 0.5, 1e-4) << "once round";
	EXPECT_NEAR(offset().y, 0.5, 1e-4);
	EXPECT_EQ(offset().z, 3);
	// The speed is read while the scroll runs, so the change counts at once: y goes from 0.5 to
	// 0.75 in a quarter of a second.
	scroll->set("scroll_speed", Vector2(0, 1));
	run(0.25);
	EXPECT_NEAR(offset().y, 0.75, 1e-4);
	machine->call("send_event", "stop");
	run(0.25);
	EXPECT_NEAR(offset().y, 0.75, 1e-4);
	EXPECT_EQ(other_belt->get_active_material(0).ptr(), rubber.ptr());
	EXPECT_EQ(rubber->get_uv1_offset(), Vector3(0, 0, 3));
}

TEST_F(MaterialsTest, AChoiceThatDoesNotExistHoldsNobodyUp) {
	MeshInstance3D *belt = add_mesh("Belt", nullptr);
	// No choice has the number 7. The action must finish all the same, or the machine would hang
	// in Painting, and it must not give the belt a material.
	play_states(Array::make(state("Painting", Array::make(KindStage::make(TEXTURE, {{"property", 7}})),
									Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{}, belt);
	run(0.05);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	EXPECT_TRUE(belt->get_active_material(0).is_null());
}

// ---- Set Shader Parameter ----

TEST_F(MaterialsTest, ShadersTakeWhatFitsThem) {
	const Ref<ShaderMaterial> material =
			shaded("shader_type canvas_item; uniform int steps; uniform vec3 place; uniform vec4 corner; uniform vec4 "
				   "tint : source_color; uniform float glow; uniform bool on; uniform sampler2D picture;");
	Sprite2D *sprite = add<Sprite2D>("Sprite");
	const Ref<Texture2D> picture = stage::make<PlaceholderTexture2D>();
	struct Case {
		const char *name;
		Variant given;
		Variant held;
	};
	// Whole numbers are rounded with halves going away from zero, so 2.5 becomes 3 and -2.5
	// becomes -3. A colour loses its alpha in a vec3, and a missing z is filled with 0. A vec4 is
	// held as a Color only if it is marked source_color, otherwise as a Vector4.
	const Case cases[] = {{"steps", 2.5, 3}, {"steps", -2.5, -3}, {"steps", true, 1},
			{"place", Color(1, 0.5, 0, 0.25), Vector3(1, 0.5, 0)},
			{"corner", Color(1, 0.5, 0, 0.25), Vector4(1, 0.5, 0, 0.25)}, {"place", Vector2(1, 2), Vector3(1, 2, 0)},
			{"tint", Vector3(1, 0, 0), red}, {"tint", Vector4(1, 0, 0, 0.5), Color(1, 0, 0, 0.5)}, {"glow", 2, 2.0},
			{"on", 0.5, true}, {"picture", picture, picture}};
	for (const Case &each : cases) {
		// Each case starts again from the shared material, so the copy made for the case before
		// can't help it, and the shared one must stay without values.
		sprite->set_material(material);
		act(sprite, SHADER, {{"shader_value", each.name}, {"value", each.given}});
		const Ref<ShaderMaterial> own = sprite->get_material();
		expect_same(own->get_shader_parameter(each.name), each.held, each.name);
		EXPECT_EQ(material->get_shader_parameter(each.name), Variant());
	}
}

TEST_F(ShownMaterialsTest, OneShaderValueEasesForOneNode) {
	const Ref<ShaderMaterial> shared = shaded("shader_type spatial; uniform float glow = 0.5; uniform sampler2D "
											  "picture; uniform vec4 tint : source_color;");
	MeshInstance3D *ball = add_mesh("Ball", shared), *covered = add_mesh("Covered", nullptr);
	covered->set_material_override(shared);
	// The material has no glow set, so the start is the shader's own 0.5. Halfway to 1.5 that
	// makes 1.0.
	act(ball, SHADER, {{"shader_value", "glow"}, {"value", 1.5}, {"over_seconds", 1}});
	run(0.5);
	const Ref<ShaderMaterial> own = ball->get_surface_override_material(0);
	ASSERT_TRUE(own.is_valid());
	EXPECT_NEAR((double)own->get_shader_parameter("glow"), 1.0, 0.02) << "from what the shader begins with";
	run(0.6);
	EXPECT_EQ(own->get_shader_parameter("glow"), Variant(1.5));
	// tint has no default in the shader, so red starts from 0 and is 0.5 halfway.
	act(ball, SHADER, {{"shader_value", "tint"}, {"value", red}, {"over_seconds", 1}});
	run(0.5);
	EXPECT_NEAR(Color(own->get_shader_parameter("tint")).r, 0.5, 0.02) << "from nothing";
	run(0.6);
	EXPECT_EQ(ball->get_surface_override_material(0).ptr(), own.ptr());

	// Covered wears the shared material as its override and not in its mesh, so the copy has to go
	// into the override.
	act(covered, SHADER, {{"shader_value", "glow"}, {"value", 2}});
	EXPECT_NE(covered->get_material_override().ptr(), shared.ptr());
	EXPECT_EQ(shared->get_shader_parameter("glow"), Variant(0.5)) << "the engine notes it as the material is copied";
	// The twin begins with the very material that Ball uses. Setting 9 on it must not reach Ball's
	// 1.5.
	MeshInstance3D *twin = Object::cast_to<MeshInstance3D>(ball->duplicate());
	root->add_child(twin);
	act(twin, SHADER, {{"shader_value", "glow"}, {"value", 9}});
	EXPECT_EQ(own->get_shader_parameter("glow"), Variant(1.5));

	// Nothing lies between no picture and a picture.
	const Ref<Texture2D> picture = stage::make<PlaceholderTexture2D>();
	// A texture can't be eased, so over_seconds is passed over: the picture is set at once, and
	// Done is reached after 0.05 s and not after 1 s.
	play_states(Array::make(state("Painting",
									Array::make(KindStage::make(SHADER,
											{{"shader_value", "picture"}, {"value", picture}, {"over_seconds", 1}})),
									Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{}, ball);
	run(0.05);
	EXPECT_EQ(own->get_shader_parameter("picture"), Variant(picture));
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
}
