// The markers that show where something is: over it, at the edge of the screen, or round its middle.
#include "kind_stage.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

#include <numbers>

using namespace stage;

// Each test puts a target somewhere, has a state machine run the indicator action on the marker
// for a frame, and then compares where the marker's centre landed and how far it is turned. The
// marker is made anew in SetUp, while the machine is the one last played.
class OffScreenIndicatorTest : public KindStage {
protected:
	static constexpr const char *INDICATOR = "SCOffScreenIndicatorAction";
	// Screen angles, with y growing downward, so up is the negative quarter turn.
	static constexpr double RIGHT = 0, UP = -std::numbers::pi / 2, DOWN = std::numbers::pi / 2;
	// Neither zero nor one of the angles above, so a marker that keeps its own turn can be told
	// from one that was pointed somewhere.
	static constexpr float OWN_TURN = 0.5f;
	TextureRect *marker = nullptr;
	const Vector2 screen = Vector2(1152, 648), middle = screen / 2;

	void SetUp() override {
		KindStage::SetUp();
		root->set_size(screen);
		marker = new_marker();
	}

	TextureRect *new_marker() {
		TextureRect *made = add<TextureRect>("Marker");
		made->set_size(Vector2(20, 10));
		made->set_rotation(OWN_TURN);
		return made;
	}
	// The marker turns about its corner, so its position alone doesn't tell where its middle is
	// drawn. The canvas transform also brings in the offset and scale of a layer it may lie in.
	static Vector2 centre(const Control *p_marker) {
		return p_marker->get_global_transform_with_canvas().xform(p_marker->get_size() / 2);
	}

	// Plays the action in a state that "stop" leaves for an empty one, so a test can see what is
	// put back afterwards. The machine stays alive, and whoever calls this again deletes the old
	// one first.
	void mark(const Node *p_target, Settings p_settings) {
		p_settings.push_back({"marker_path", marker->get_path()});
		if (p_target) {
			p_settings.push_back({"target_path", p_target->get_path()});
		}
		play_states(Array::make(
				state("Marks", Array::make(make(INDICATOR, p_settings)), Array::make(transition("stop", "Done"))),
				state("Done", Array())));
		idle();
	}
	void expect_marker(const Vector2 &p_centre, double p_turn, const std::string &p_what) {
		EXPECT_TRUE(marker->is_visible()) << p_what;
		EXPECT_LT(centre(marker).distance_to(p_centre), 0.01) << p_what << testing::PrintToString(centre(marker));
		EXPECT_NEAR(marker->get_rotation(), p_turn, 1e-4) << p_what;
	}
};

TEST_F(OffScreenIndicatorTest, ItsLinesAndComplaints) {
	const Variant boss = NodePath("World/Boss"), nobody = NodePath("/root/Nobody");
	expect_summaries({
			{INDICATOR, {}, "Mark (pick one) on the screen"},
			{INDICATOR, {{"target_path", boss}}, "Mark Boss on the screen"},
			{INDICATOR, {{"target_path", boss}, {"around_the_middle", true}}, "Point round the middle at Boss"},
	});
	// Going round the middle swaps the lift and the edge settings for a radius.
	expect_shown({
			{INDICATOR, {},
					"marker_path target_path lift edge_margin point_when_off_screen only_when_off_screen "
					"around_the_middle"},
			{INDICATOR, {{"around_the_middle", true}}, "marker_path target_path around_the_middle radius"},
	});
	const Variant path = marker->get_path();
	expect_complaints({
			{INDICATOR, {}, "Off Screen Indicator on Machine: Self is not a Control,"},
			{INDICATOR, {{"marker_path", nobody}},
					"Off Screen Indicator on Machine: there is no node at Nobody to use"},
			{INDICATOR, {{"marker_path", path}}, "Off Screen Indicator on Machine: nothing is picked to mark,"},
			{INDICATOR, {{"marker_path", path}, {"target_path", nobody}},
					"Off Screen Indicator on Machine: there is no node at Nobody to mark,"},
	});
	EXPECT_FALSE(marker->is_visible());
}

TEST_F(OffScreenIndicatorTest, ATargetIn2DIsMarkedWhereItIsOrAtTheEdge) {
	Node2D *target = add<Node2D>("Target");
	struct Case {
		const char *what;
		Vector2 place;
		Settings settings;
		Vector2 centre;
		double turn;
	};
	// With the default margin of 32 the right edge for markers lies at 1152 - 32 = 1120. The
	// target that is 2920 up and 292 right is pulled in along its own line: 292 up reaches y 32, a
	// tenth of the way, so x is 576 + 29.2 = 605.2. A target exactly on the right edge counts as
	// outside and is pointed at, one on the left edge counts as inside. By compass the distance
	// doesn't matter, and a target right in the middle gives up.
	const Case cases[] = {
			{"in the middle", middle, {}, middle - Vector2(0, 40), OWN_TURN},
			{"far right", Vector2(9000, 324), {{"lift", 0.0}}, Vector2(1120, 324), RIGHT},
			{"far up and a little right", middle + Vector2(292, -2920), {{"lift", 0.0}}, Vector2(605.2f, 32),
					Vector2(1, -10).angle()},
			{"on the right edge", Vector2(1120, 324), {{"lift", 0.0}}, Vector2(1120, 324), RIGHT},
			{"on the left edge", Vector2(32, 324), {{"lift", 0.0}}, Vector2(32, 324), OWN_TURN},
			{"without pointing", Vector2(9000, 324), {{"lift", 0.0}, {"point_when_off_screen", false}},
					Vector2(1120, 324), OWN_TURN},
			{"with no room at the edge", Vector2(9000, 324), {{"lift", 0.0}, {"edge_margin", 5000.0}}, middle, RIGHT},
			{"by compass", middle + Vector2(0, 7), {{"around_the_middle", true}}, middle + Vector2(0, 180), DOWN},
			{"by compass, right there", middle, {{"around_the_middle", true}}, middle - Vector2(0, 180), UP},
	};
	for (const Case &each : cases) {
		target->set_position(each.place);
		mark(target, each.settings);
		expect_marker(each.centre, each.turn, each.what);
		// Leaving the state has to hide the marker and give it back the turn it had before.
		machine->call("send_event", "stop");
		EXPECT_FALSE(marker->is_visible()) << each.what;
		EXPECT_NEAR(marker->get_rotation(), OWN_TURN, 1e-6) << each.what;
		memdelete(machine);
	}
	target->set_position(middle);
	mark(target, {{"only_when_off_screen", true}});
	EXPECT_FALSE(marker->is_visible());
}

TEST_F(OffScreenIndicatorTest, ATargetIn3DIsMarkedAndPointedAt) {
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 5, 0));
	Node3D *target = add<Node3D>("Target");
	// The last place lies 75 below the camera, so that a compass that let height count would not
	// point straight right.
	const Vector3 ahead(0, 5, -10), behind(0, 5, 10), right(10, -70, 0);
	const auto at = [&](const Vector3 &place, const Settings &settings) {
		if (machine) {
			memdelete(machine);
		}
		target->set_position(place);
		mark(target, settings);
	};
	at(ahead, {{"lift", 0.0}});
	expect_marker(middle, OWN_TURN, "ahead");
	at(behind, {});
	expect_marker(Vector2(middle.x, 2 * middle.y - 32), DOWN, "behind the camera");

	const Settings compass = {{"around_the_middle", true}};
	// Looking straight down, the camera's forward has no level part left to take a heading from,
	// and just short of that it is tiny. The compass must give the same three answers there as for
	// a level camera.
	for (const double tilt : {0.0, -60.0, -90.0, -89.99}) {
		camera->set_rotation_degrees(Vector3((float)tilt, 0, 0));
		const std::string seen = " seen at a tilt of " + std::to_string(tilt);
		at(ahead, compass);
		expect_marker(middle - Vector2(0, 180), UP, "ahead" + seen);
		at(behind, compass);
		expect_marker(middle + Vector2(0, 180), DOWN, "behind" + seen);
		at(right, compass);
		expect_marker(middle + Vector2(180, 0), RIGHT, "right" + seen);
	}
}

TEST_F(OffScreenIndicatorTest, ItFollowsACameraThatMovesLateInTheFrame) {
	Node2D *target = add<Node2D>("Target");
	target->set_position(middle);
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_position(middle);
	mark(target, {{"lift", 0.0}});
	// Deferred calls run after the nodes have had their turn in the frame, so a marker placed
	// during that turn would still show the old view. The camera goes 100 right, so the target is
	// seen 100 left of the middle.
	doing([&] { camera->set_position(middle + Vector2(100, 0)); }).call_deferred();
	idle();
	expect_marker(middle - Vector2(100, 0), OWN_TURN, "moved at the end of the frame");
}

TEST_F(OffScreenIndicatorTest, ItsLayerMayBeMovedAndScaled) {
	CanvasLayer *layer = add<CanvasLayer>("Hud");
	layer->set_scale(Vector2(2, 2));
	layer->set_offset(Vector2(100, 50));
	marker->reparent(layer);
	Node2D *target = add<Node2D>("Target");
	target->set_position(Vector2(5000, middle.y));
	// The expected place is in pixels of the window, where the edge is at 1152 - 32 = 1120
	// whatever the layer does. The action has to undo the layer's scale and offset to put the
	// marker there.
	mark(target, {{"lift", 0.0}});
	expect_marker(Vector2(2 * middle.x - 32, middle.y), RIGHT, "at the edge");
}

// The second player's view looks into the same worlds as the window, with cameras of its own.
TEST_F(OffScreenIndicatorTest, EachHalfOfASplitScreenMarksWhatItShows) {
	SubViewport *half = add<SubViewport>("Half");
	half->set_size(Vector2(400, 300));
	half->set_world_2d(root->get_world_2d());
	marker->reparent(half);
	Node2D *car = add<Node2D>("Car");
	car->set_position(Vector2(5000, 100));
	// The eye's place is drawn at the middle of the 400 by 300 view, (200, 150). The car is 50 to
	// the left of it and so belongs at (150, 150), not where the window's own view would have it.
	add<Camera2D>("Eye", half)->set_position(Vector2(5050, 100));
	Node3D *plane = add<Node3D>("Plane");
	plane->set_position(Vector3(500, 0, 0));
	add<Camera3D>("Camera", half)->set_position(Vector3(500, 0, 10));
	run(0.1);
	const std::pair<Node *, Vector2> marked[] = {{car, Vector2(150, 150)}, {plane, Vector2(200, 150)}};
	for (const auto &[target, place] : marked) {
		mark(target, {{"lift", 0.0}});
		expect_marker(place, OWN_TURN, "over it");
		memdelete(machine);
		// World To Screen, played inside the same view, must come to the same place as the marker.
		play(Array::make(make("SCWorldToScreenAction", {{"node_path", target->get_path()}})), {{"point", Vector2()}},
				half);
		idle();
		EXPECT_LT(Vector2(value("point")).distance_to(place), 0.01);
		memdelete(machine);
	}
}

// With physics interpolation, a new camera is drawn from the middle of the world at first.
TEST_F(OffScreenIndicatorTest, ATargetBesideTheCameraIsNoError) {
	tree->set_physics_interpolation_enabled(true);
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 0, 5));
	// The target stays at the origin, which is where the camera is first drawn from, so there is
	// no direction between the two to work with.
	mark(add<Node3D>("Target"), {});
	EXPECT_EQ(errors, Words());
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(OffScreenIndicatorTest, AHundredMachinesOfOneDesignMarkAHundredTargets) {
	const Ref<Resource> indicator = make(INDICATOR, {{"lift", 0.0}});
	Dictionary from;
	// The design is shared, so the target can't be written into the action: each machine reads it
	// from its own variable. No marker is picked either, which makes the node the machine is
	// played on the marker.
	from["target_path"] = "target";
	indicator->set("from_variables", from);
	const Ref<Resource> shared =
			design(Array::make(state("Marks", Array::make(indicator))), Array::make(variable("target", Variant())));
	std::vector<std::pair<Control *, Node2D *>> marked;
	for (int i = 0; i < 100; i++) {
		marked.push_back({new_marker(), add<Node2D>("Target")});
		marked.back().second->set_position(Vector2(100 + i, 200));
		play_template(shared, marked.back().first);
		set_value("target", marked.back().second);
	}
	idle();
	idle();
	for (const auto &[shown, target] : marked) {
		EXPECT_LT(centre(shown).distance_to(target->get_position()), 0.01);
	}
}

TEST_F(OffScreenIndicatorTest, ATargetThatGoesHidesItsMarkerWithoutAWord) {
	Node2D *target = add<Node2D>("Target");
	target->set_position(middle);
	mark(target, {});
	EXPECT_TRUE(marker->is_visible());
	memdelete(target);
	idle();
	EXPECT_FALSE(marker->is_visible());
	EXPECT_EQ(warnings, Words());
	// A lost marker, unlike a lost target, is worth a warning.
	memdelete(marker);
	idle();
	EXPECT_EQ(warnings.size(), 1u);
}
