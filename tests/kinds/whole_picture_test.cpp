// The kinds that change the whole picture, and the one that tints a single thing.
#include "inspected.h"
#include "kind_stage.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_modulate.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

#include "sc_native_actions.h"

using namespace stage;

namespace {

constexpr const char *TINT = "SCSetModulateAction", *ENVIRONMENT = "SCSetEnvironmentAction",
					 *SCREEN = "SCScreenEffectAction";

// Adds the helpers these tests share on top of KindStage. Each act() call plays a machine of its
// own, and the tests keep reading machines from earlier calls, so several fades can overlap on one
// node.
class WholePictureTest : public KindStage {
protected:
	// The values go as plain numbers into the "property" setting, so their order has to match the
	// kind's own. FOG is 0 and is also what empty settings give, as the first summary row shows.
	enum Property { FOG, FOG_COLOR, AMBIENT_COLOR, AMBIENT_ENERGY, GLOW, BACKGROUND_COLOR, BACKGROUND_ENERGY };
	// Passed by number as "effect". Empty settings give saturation, which is 2 here, not the first
	// value.
	enum Effect { BRIGHTNESS, CONTRAST, SATURATION, SCREEN_TINT };
	enum TintChange { ALL, COLOR, ALPHA };

	// The environment may be null, which gives a WorldEnvironment with nothing in it to change.
	WorldEnvironment *add_world(const char *p_name, const Ref<Environment> &p_environment, Node *p_parent = nullptr) {
		WorldEnvironment *world = add<WorldEnvironment>(p_name, p_parent);
		world->set_environment(p_environment);
		return world;
	}
	/// A machine that does one thing and then rests in another state.
	Node *act(const char *p_kind, const Settings &p_settings, Node *p_target = nullptr) {
		// The action sits alone in "Changing", and FINISHED leads to "Done", which has no actions
		// and no way out. Being in "Done" therefore means that the action has ended, whether it
		// ran its time, was replaced or did not wait.
		return play_states(Array::make(state("Changing", Array::make(KindStage::make(p_kind, p_settings)),
											   Array::make(transition("FINISHED", "Done"))),
								   state("Done", Array())),
				{}, p_target);
	}
	static bool is_done(const Node *p_machine) { return p_machine->get("current_state").stringify() == "Done"; }
};

} // namespace

TEST_F(WholePictureTest, SayWhatTheyDo) {
	// Each row gives a kind, its settings and the expected sentence. The summary shows the value
	// that will be applied, not the one typed: an energy of -2 reads as 0, and a colour-only tint
	// leaves out the alpha of 0.5.
	expect_summaries({
			{ENVIRONMENT, {}, "Set fog density to 0.02"},
			{ENVIRONMENT, {{"property", FOG_COLOR}, {"color", red}, {"environment_path", "../World"}, {"duration", 2}},
					"Set World's fog colour to #ff0000 over 2 s"},
			{ENVIRONMENT, {{"property", AMBIENT_COLOR}, {"color", red}}, "Set ambient light colour to #ff0000"},
			{ENVIRONMENT, {{"property", BACKGROUND_ENERGY}, {"background_energy_multiplier", -2}},
					"Set background energy multiplier to 0"},
			{SCREEN, {}, "Screen saturation 1"},
			{SCREEN, {{"effect", SCREEN_TINT}, {"over_seconds", 2}}, "Screen tint #ffffff over 2 s"},
			{TINT, {}, "Set Self's Modulate to #ff5959"},
			{TINT, {{"change", ALPHA}, {"alpha", 0.5}, {"duration", 2}}, "Set Self's Modulate alpha to 0.5 over 2 s"},
			{TINT, {{"change", COLOR}, {"color", Color(1, 0, 0, 0.5)}, {"property", 1}},
					"Set Self's Self Modulate colour to #ff0000"},
	});
	// The settings visible for each choice, in order. Curve, easing and wait_for_end appear only
	// in the row with a duration, since an instant change has no use for them.
	expect_shown({
			{ENVIRONMENT, {}, "environment_path property fog_density duration"},
			{ENVIRONMENT, {{"property", BACKGROUND_COLOR}, {"duration", 1}},
					"environment_path property color duration curve easing wait_for_end"},
			{ENVIRONMENT, {{"property", GLOW}}, "environment_path property glow_intensity duration"},
			{SCREEN, {}, "effect amount over_seconds"},
			{SCREEN, {{"effect", SCREEN_TINT}}, "effect tint over_seconds"},
			{TINT, {}, "node_path property change color duration"},
			{TINT, {{"change", ALPHA}}, "node_path property change alpha duration"},
	});
}

TEST_F(WholePictureTest, SayWhatIsMissing) {
	add("Crate");
	const NodePath crate("../../Crate");
	expect_complaints({
			{ENVIRONMENT, {}, "Set Environment on Machine: there is no WorldEnvironment in the scene to change."},
			{ENVIRONMENT, {{"environment_path", "../Nobody"}}, "Set Environment on Machine: there is no World"},
			{ENVIRONMENT, {{"environment_path", crate}},
					"Set Environment on Machine: Crate is neither a WorldEnvironment nor a Camera3D"},
			{SCREEN, {}, "Screen Effect on Machine: there is no WorldEnvironment with an Environment in the scene"},
			{SCREEN, {{"effect", SCREEN_TINT}}, "Screen Effect on Machine: there is no CanvasModulate in the scene"},
			{TINT, {}, "Set Modulate on Machine: there is nothing here to tint."},
			{TINT, {{"node_path", "../Nobody"}}, "Set Modulate on Machine: there is nothing here to tint."},
			{TINT, {{"node_path", crate}}, "Set Modulate on Machine: Crate is a Node, which has no colour to tint"},
	});
	// Now a WorldEnvironment is found but it is empty, so Set Environment names the node, while
	// Screen Effect still reports that none has an Environment.
	WorldEnvironment *world = add_world("World", nullptr);
	const char *const no_environment = "Set Environment on Machine: World has no Environment to change.";
	expect_complaints({{ENVIRONMENT, {}, no_environment},
			{SCREEN, {}, "Screen Effect on Machine: there is no WorldEnvironment with an Environment"}});
	// A canvas background shows the 2D game, and switching it to a plain colour would cover that
	// game, so the kind complains instead.
	const Ref<Environment> behind_2d = stage::make<Environment>();
	behind_2d->set_background(Environment::BG_CANVAS);
	world->set_environment(behind_2d);
	expect_complaints({{ENVIRONMENT, {{"property", BACKGROUND_COLOR}},
			"Set Environment on Machine: World shows the 2D game as its background"}});
	// The complaint must come without the switch to BG_COLOR having been made.
	EXPECT_EQ(world->get_environment()->get_background(), Environment::BG_CANVAS);
}

// ---- Set Environment ----

TEST_F(WholePictureTest, EachPropertyIsSwitchedOnAndSet) {
	WorldEnvironment *world = add_world("World", stage::make<Environment>());
	// Colouring the fog stores the colour but does not turn the fog on; only a density above zero
	// does.
	act(ENVIRONMENT, {{"property", FOG_COLOR}, {"color", red}});
	EXPECT_FALSE(world->get_environment()->is_fog_enabled());
	act(ENVIRONMENT, {{"fog_density", 0}});
	EXPECT_FALSE(world->get_environment()->is_fog_enabled()) << "no fog needs none";
	// From 0 to 0.05 over 2 s gives 0.025 after 1 s. Starting from the density stored while fog
	// was off would miss the narrow tolerance.
	act(ENVIRONMENT, {{"fog_density", 0.05}, {"duration", 2}});
	run(1);
	// Taken after the first changes, because a change may hand the world its own copy. The last
	// check compares against this reference.
	const Ref<Environment> air = world->get_environment();
	EXPECT_TRUE(air->is_fog_enabled());
	EXPECT_NEAR(air->get_fog_density(), 0.025, 0.001) << "it rolls in from nothing";
	// Glow was off, so it also rises from 0: halfway to 2 is 1. Without waiting, the machine moves
	// on while the glow keeps rising.
	act(ENVIRONMENT, {{"property", GLOW}, {"glow_intensity", 2}, {"duration", 1}, {"wait_for_end", false}});
	run(0.5);
	EXPECT_NEAR(air->get_glow_intensity(), 1, 0.05);
	// The ambient source has to become a plain colour as well, or the new colour would not be what
	// lights the scene.
	act(ENVIRONMENT, {{"property", AMBIENT_COLOR}, {"color", blue}});
	EXPECT_EQ(air->get_ambient_source(), Environment::AMBIENT_SOURCE_COLOR);
	// A negative energy is held at 0, which is checked below.
	act(ENVIRONMENT, {{"property", AMBIENT_ENERGY}, {"ambient_light_energy", -2}});
	act(ENVIRONMENT, {{"property", BACKGROUND_COLOR}, {"color", red}});
	EXPECT_EQ(air->get_background(), Environment::BG_COLOR);
	// An unknown property number is treated as the last one, background energy, and the machine
	// still finishes.
	act(ENVIRONMENT, {{"property", 99}, {"background_energy_multiplier", 3}});
	EXPECT_TRUE(is_done(machine));
	EXPECT_EQ(air->get_fog_light_color(), red);
	EXPECT_EQ(air->get_ambient_light_color(), blue);
	EXPECT_EQ(air->get_ambient_light_energy(), 0);
	EXPECT_EQ(air->get_bg_color(), red);
	EXPECT_EQ(air->get_bg_energy_multiplier(), 3);
	EXPECT_EQ(world->get_environment(), air) << "one copy serves for good";
}

TEST_F(WholePictureTest, AnEnvironmentIsChangedForItsHolderAlone) {
	const Ref<Environment> shared = stage::make<Environment>();
	// Both nodes hold the same Environment object, so changing it in place for Night would alter
	// Day too.
	WorldEnvironment *day = add_world("Day", shared), *night = add_world("Night", shared);
	act(ENVIRONMENT, {{"environment_path", "../Night"}, {"fog_density", 1}, {"duration", 1}, {"wait_for_end", false}});
	run(0.5);
	EXPECT_EQ(day->get_environment(), shared);
	EXPECT_FALSE(shared->is_fog_enabled());

	// A copy of the changed one shares its air until it is changed, and leaves the change of the first one alone.
	WorldEnvironment *dawn = Object::cast_to<WorldEnvironment>(night->duplicate());
	// Named before it joins the tree so that "../Dawn" finds it. The duplicate refers to the same
	// Environment as Night, whose fade is still under way.
	dawn->set_name("Dawn");
	root->add_child(dawn);
	act(ENVIRONMENT, {{"environment_path", "../Dawn"}, {"fog_density", 0.25}});
	act(SCREEN, {});
	// 0.5 s and 0.6 s together pass the end of Night's 1 s fade. Night reaches 1 and Dawn keeps
	// 0.25 only if they no longer share an Environment.
	run(0.6);
	EXPECT_FLOAT_EQ(dawn->get_environment()->get_fog_density(), 0.25f);
	EXPECT_FLOAT_EQ(night->get_environment()->get_fog_density(), 1);

	// What the game puts there later is changed as it is.
	const Ref<Environment> later = stage::make<Environment>();
	dawn->set_environment(later);
	act(ENVIRONMENT, {{"environment_path", "../Dawn"}, {"fog_density", 0.5}});
	// This compares references, so a copy with equal values would fail.
	EXPECT_EQ(dawn->get_environment(), later);
}

TEST_F(WholePictureTest, ACameraWithAnEnvironmentOfItsOwnComesFirst) {
	WorldEnvironment *world = add_world("World", stage::make<Environment>());
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_environment(stage::make<Environment>());
	// The camera has to be the current one for its Environment to be preferred over the world's.
	camera->make_current();
	act(ENVIRONMENT, {{"fog_density", 1}});
	act(SCREEN, {{"effect", BRIGHTNESS}, {"amount", 9}});
	EXPECT_EQ(camera->get_environment()->get_fog_density(), 1);
	EXPECT_EQ(camera->get_environment()->get_adjustment_brightness(), 9);
	EXPECT_TRUE(camera->get_environment()->is_adjustment_enabled());
	// A current camera without an Environment is passed over, and the change goes to the
	// WorldEnvironment.
	camera->set_environment(nullptr);
	act(ENVIRONMENT, {{"fog_density", 0.5}});
	EXPECT_EQ(world->get_environment()->get_fog_density(), 0.5);
}

// ---- Screen Effect ----

TEST_F(WholePictureTest, TheScreenFadesAndTheLastEffectWins) {
	WorldEnvironment *world = add_world("World", stage::make<Environment>());
	CanvasModulate *canvas = add<CanvasModulate>("Canvas");
	// Saturation goes from 1 to 0 over 2 s, so it is 0.5 after 1 s. The tint beside it takes green
	// from 1 to 0 at the same pace.
	const Node *first = act(SCREEN, {{"amount", 0}, {"over_seconds", 2}});
	const Node *tinting = act(SCREEN, {{"effect", SCREEN_TINT}, {"tint", red}, {"over_seconds", 2}});
	run(1);
	EXPECT_NEAR(world->get_environment()->get_adjustment_saturation(), 0.5, 0.02);
	EXPECT_NEAR(canvas->get_color().g, 0.5, 0.02);
	EXPECT_FALSE(is_done(first));
	// A new saturation effect ends the running one, and the replaced action counts as finished at
	// once. The tint changes something else and plays on.
	const Node *second = act(SCREEN, {{"amount", 1}, {"over_seconds", 1}});
	EXPECT_TRUE(is_done(first));
	EXPECT_FALSE(is_done(tinting));
	// It starts at the 0.5 reached so far, and half of the way to 1 is 0.75.
	run(0.5);
	EXPECT_NEAR(world->get_environment()->get_adjustment_saturation(), 0.75, 0.02) << "on from where it was";
	// By now 2.1 s have passed for the tint and 1.1 s for the second effect, so both are over.
	run(0.6);
	EXPECT_TRUE(is_done(second));
	EXPECT_TRUE(is_done(tinting));
	EXPECT_EQ(canvas->get_color(), red);

	EXPECT_TRUE(is_done(act(SCREEN, {{"effect", 9}, {"over_seconds", 1}}))) << "no such effect";
}

TEST_F(WholePictureTest, OnlyThePlayedSceneIsSearched) {
	WorldEnvironment *elsewhere = add_world("Elsewhere", stage::make<Environment>());
	Node *scene = add("Scene");
	// With Scene as the current scene, Elsewhere lies outside it. Screen Effect then finds nothing
	// and warns, while Set Environment still reaches Elsewhere.
	tree->set_current_scene(scene);
	act(SCREEN, {{"amount", 0}}, scene);
	EXPECT_EQ(elsewhere->get_environment()->get_adjustment_saturation(), 1);
	EXPECT_EQ(warnings.size(), 1u);
	act(ENVIRONMENT, {{"fog_density", 1}}, scene);
	EXPECT_EQ(elsewhere->get_environment()->get_fog_density(), 1) << "this one looks on";
	// Placed one level below a child of the scene, to show that the search goes deeper than direct
	// children.
	add_world("Here", stage::make<Environment>(), add("Air", scene));
	act(SCREEN, {{"amount", 0}}, scene);
	EXPECT_EQ(scene->get_node<WorldEnvironment>("Air/Here")->get_environment()->get_adjustment_saturation(), 0);
}

// ---- Set Modulate ----

TEST_F(WholePictureTest, OnlyWhatIsNamedOfTheColourChanges) {
	Sprite2D *ghost = add<Sprite2D>("Ghost");
	// Sets the starting colour, plays an instant tint and returns the resulting modulate, so each
	// check below starts afresh.
	const auto tint = [&](const Color &p_start, Settings p_settings) {
		ghost->set_modulate(p_start);
		act(TINT, p_settings, ghost);
		return ghost->get_modulate();
	};
	// COLOR keeps the node's alpha: 0.5 stays and the 0.25 in the setting is ignored. The alpha
	// checks that follow hold 1.7 to 1 and -0.3 to 0.
	EXPECT_EQ(tint(Color(1, 1, 1, 0.5), {{"change", COLOR}, {"color", Color(0, 0, 1, 0.25)}}), Color(0, 0, 1, 0.5));
	EXPECT_EQ(tint(red, {{"change", ALPHA}, {"alpha", 1.7}}), red);
	EXPECT_EQ(tint(red, {{"change", ALPHA}, {"alpha", -0.3}}), Color(1, 0, 0, 0));
	// Property 1 is self modulate, so modulate stays red and the blue lands in the other property.
	EXPECT_EQ(tint(red, {{"property", 1}, {"color", blue}}), red);
	EXPECT_EQ(ghost->get_self_modulate(), blue);

	// It fades while it turns blue, and stays faded.
	ghost->set_modulate(white);
	act(TINT, {{"change", COLOR}, {"color", blue}, {"duration", 1}}, ghost);
	run(0.5);
	// Something else changes the alpha in mid-fade. It survives only if each step writes red,
	// green and blue onto the current colour instead of a whole colour.
	ghost->set_modulate(Color(ghost->get_modulate(), 0.25f));
	run(0.6);
	EXPECT_EQ(ghost->get_modulate(), Color(0, 0, 1, 0.25f));
}

TEST_F(WholePictureTest, ASecondTintGoesOnFromTheFirst) {
	Sprite2D *ghost = add<Sprite2D>("Ghost");
	const Node *first = act(TINT, {{"color", Color(0, 0, 0)}, {"duration", 1}}, ghost);
	run(0.5);
	// White to black stands at 0.5 here. The second tint takes over from there and reaches 0.75
	// after half of its second.
	const Node *second = act(TINT, {{"color", white}, {"duration", 1}}, ghost);
	EXPECT_TRUE(is_done(first));
	run(0.5);
	EXPECT_NEAR(ghost->get_modulate().r, 0.75, 0.02);
	EXPECT_FALSE(is_done(second));
	// This replaces the second tint, which finishes it, and does not wait, so its own machine is
	// done immediately too.
	act(TINT, {{"color", blue}, {"duration", 1}, {"wait_for_end", false}}, ghost);
	EXPECT_TRUE(is_done(second) && is_done(machine));
	// The fade must not depend on the machine that started it, so it still reaches blue once that
	// machine is gone.
	memdelete(machine);
	run(1.1);
	EXPECT_EQ(ghost->get_modulate(), blue) << "it plays on by itself";
}

TEST_F(WholePictureTest, ASpriteUnderSelfIsTinted) {
	Node *hero = add<Node3D>("Hero");
	Label3D *name = add<Label3D>("Name", hero);
	// Hero is a Node3D without a colour, so the label below it is used. Label3D has no self
	// modulate, and asking for that property changes its modulate.
	act(TINT, {{"color", red}, {"property", 1}}, hero);
	EXPECT_EQ(name->get_modulate(), red);
	// The sprite is deeper and was added later than the label, yet it is chosen first. Only one
	// node is tinted, so the label stays red.
	Sprite3D *face = add<Sprite3D>("Face", add<MeshInstance3D>("Body", hero));
	act(TINT, {{"color", blue}}, hero);
	EXPECT_EQ(face->get_modulate(), blue);
	EXPECT_EQ(name->get_modulate(), red);

	EXPECT_EQ(sc_native_helper("set_modulate_can_tint", Array::make(face)), Variant(true));
	// The helper judges the node itself: Hero is refused although tintable nodes lie below it.
	// Null, a string and a missing argument also give false, not an error.
	for (const Variant &other : {Variant(hero), Variant(hero->get_node<Node>("Body")), Variant(), Variant("Face")}) {
		EXPECT_EQ(sc_native_helper("set_modulate_can_tint", Array::make(other)), Variant(false));
	}
	EXPECT_EQ(sc_native_helper("set_modulate_can_tint", Array()), Variant(false));
}
