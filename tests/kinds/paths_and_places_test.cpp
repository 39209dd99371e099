// Moving along a drawn path, measuring how far along it something is, and places in a node's own space.
#include "kinds/transform/own_space.h"
#include "kinds/transform/paths.h"
#include "kind_stage.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>

using namespace stage;

namespace {

// Plays the path and own-space actions in a state machine on real nodes, steps the engine frame by
// frame, and compares places, stored variables, events and warnings with the numbers expected. The
// draw overloads build a curve and hang it on a path node. The follow helper plays a follow action
// over such a path, which writes its progress, sends an event on arrival and leaves its state when
// it finishes. Nodes and paths have to be in the tree before an action is set up for them, because
// the settings hold node paths. Several tests delete the node or the machine between cases, so
// that an earlier action doesn't go on moving things.
class PathsAndPlacesTest : public KindStage {
protected:
	using Follow = SCFollowPathAction;

	// Path, Curve and Place have to belong together, all 2D or all 3D. Path and Curve can't be
	// deduced from the arguments, so the two draw overloads name them. The order of the points is
	// the direction of travel.
	template <typename Path, typename Curve, typename Place>
	Path *draw_path(const char *p_name, std::initializer_list<Place> p_points, Node *p_parent) {
		Ref<Curve> curve;
		curve.instantiate();
		// The default spacing of a Curve3D, 0.2, is as long as the whole walk in the facing test,
		// two legs of 0.1, so the shape between its points needs a finer one.
		if constexpr (std::is_same_v<Curve, Curve3D>) {
			// The paths in space are tiny.
			curve->set_bake_interval(0.001f);
		}
		for (const Place &point : p_points) {
			curve->add_point(point);
		}
		Path *path = add<Path>(p_name, p_parent);
		path->set_curve(curve);
		return path;
	}
	// The type of the points picks the overload: {Vector2(), Vector2(400, 0)} makes a Path2D, and
	// a list of Vector3 a Path3D.
	Path2D *draw(const char *p_name, std::initializer_list<Vector2> p_points, Node *p_parent = nullptr) {
		return draw_path<Path2D, Curve2D>(p_name, p_points, p_parent);
	}
	Path3D *draw(const char *p_name, std::initializer_list<Vector3> p_points, Node *p_parent = nullptr) {
		return draw_path<Path3D, Curve3D>(p_name, p_points, p_parent);
	}

	/// Sends the node along the path in a state that is left for "Done" when the action finishes.
	void follow(Node *p_node, const Node *p_path, const Settings &p_settings) {
		const Ref<Resource> action = make("SCFollowPathAction", p_settings);
		action->set("path_path", p_path->get_path());
		action->set("arrived_event", "arrived");
		action->set("store_progress_in", "progress");
		// The progress starts at -1, which no share between 0 and 1 can be, so a stored 0 differs
		// from nothing stored. Done has no actions, so finding the machine there means that the
		// action has finished.
		play_states(Array::make(state("Going", Array::make(action), Array::make(transition("FINISHED", "Done"))),
							state("Done", Array())),
				{{"progress", -1.0}}, p_node);
	}
	void run_at(int p_frames_a_second, double p_seconds) {
		// Rounding, not cutting off, picks the number of frames: 0.004 s at 240 frames a second is
		// 0.96, which has to give one frame and not none.
		for (int i = 0; i < (int)std::lround(p_seconds * p_frames_a_second); i++) {
			engine::iterate(1.0 / p_frames_a_second);
		}
	}
	std::string current_state() { return machine->get("current_state").stringify().utf8().get_data(); }
	static void expect_near(const Vector2 &p_place, const Vector2 &p_expected, const std::string &p_what) {
		// The engine takes a curve apart into pieces, and places on it are off by up to this.
		EXPECT_LT(p_place.distance_to(p_expected), 0.13)
				<< p_what << ": " << Variant(p_place).stringify().utf8().get_data();
	}
};

} // namespace

TEST_F(PathsAndPlacesTest, SaysWhatItDoes) {
	// Settings left out show the defaults: without node_path the node is called Self, and without
	// a point To Local speaks of (0, 0, 0).
	expect_summaries({
			{"SCFollowPathAction", {}, "Follow (pick one)"},
			{"SCFollowPathAction", {{"path_path", NodePath("../Track")}, {"going", Follow::LOOP}}, "Go round Track"},
			{"SCFollowPathAction", {{"path_path", NodePath("../Track")}, {"going", Follow::PING_PONG}},
					"Go back and forth along Track"},
			{"SCPathProgressAction", {{"path_path", NodePath("../Track")}}, "How far Self is along Track"},
			{"SCToGlobalAction", {{"store_in", "spot"}, {"local_point", Vector2(0, -2)}},
					"spot = (0, -2) from Self, in the world"},
			{"SCToLocalAction", {{"store_in", "spot"}, {"node_path", NodePath("../Gun")}},
					"spot = (0, 0, 0) in Gun's own space"},
	});
}

// A round that ends where it began has no jump in it, so the drawn train has to glide over the
// seam like over any other place on the track.
TEST_F(PathsAndPlacesTest, ATrainIsDrawnSmoothlyWhereItsRoundBeginsAnew) {
	tree->set_physics_interpolation_enabled(true);
	Node3D *train = add<Node3D>("Train");
	train->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_ON);
	follow(train, draw("Track", {Vector3(), Vector3(2, 0, 0), Vector3(2, 0, 2), Vector3()}, nullptr),
			{{"speed", 6.0}, {"going", Follow::LOOP}, {"turn_to_face", false}});
	run(0.1);
	// One round is 2 + 2 + 2.83 = 6.83 units long. At speed 6, the 0.1 s before and these 2 s
	// cover about 12.6 units, so the seam is crossed once while the frames are watched.
	for (int frame = 0; frame < 480; frame++) {
		engine::iterate(1.0 / 240);
		const Vector3 drawn = train->get_global_transform_interpolated().origin;
		// With interpolation the drawn place trails the real one. If the new round reset the
		// interpolation, the two would coincide for a moment, so they have to stay apart in every
		// frame.
		EXPECT_GT(drawn.distance_to(train->get_global_position()), 0.001f) << frame << ": it is still on its way there";
	}
	EXPECT_GE(heard().size(), 1u);
	// The setting belongs to the whole tree and not to the train, so it is put back here. The
	// checks above are EXPECT, which lets the test get this far even when one of them fails.
	tree->set_physics_interpolation_enabled(false);
}

// The path lies beside the node, or below it, as in a scene of its own: then it would be pushed along.
TEST_F(PathsAndPlacesTest, ANodeGoesOnceRoundOrBackAndForthAtAnyFrameRate) {
	for (const int rate : {20, 60, 240}) {
		for (const bool below : {false, true}) {
			const std::string what =
					std::to_string(rate) + (below ? " frames a second, path below" : " frames a second");
			// The platform starts at (1000, 0) + (10, 10) = (1010, 10) in the world, and the path
			// is moved to the same place whichever parent it has. All the expected numbers below
			// hold for both layouts.
			const auto start = [&](Follow::Going p_going) {
				Node2D *ship = add<Node2D>("Ship");
				ship->set_position(Vector2(1000, 0));
				Node2D *platform = add<Node2D>("Platform", ship);
				platform->set_position(Vector2(10, 10));
				// A path below the platform is carried along by each move of it. An action that
				// read the path's place anew in every frame would chase its own movement.
				Node2D *path = draw("Path", {Vector2(), Vector2(400, 0)}, below ? platform : (Node *)ship);
				path->set_global_position(Vector2(1010, 10));
				follow(platform, path, {{"speed", 100.0}, {"going", p_going}});
				return platform;
			};
			Node2D *platform = start(Follow::ONCE);
			// No frame has been run yet: playing the action already puts the platform at the start
			// of the path and stores 0 over the initial -1.
			expect_near(platform->get_global_position(), Vector2(1010, 10), what);
			EXPECT_EQ(value("progress"), Variant(0.0)) << what;
			// 2 s at speed 100 is 200 of 400 units, so x is 1010 + 200 = 1210 and the progress
			// 0.5.
			run_at(rate, 2);
			expect_near(platform->get_global_position(), Vector2(1210, 10), what);
			EXPECT_NEAR(value("progress"), 0.5, 0.0001) << what;
			// The ship moves by 50 in the middle of the journey, and the line has to move with it.
			// After 3.9 s in all, the platform is at 1010 + 390 = 1400 and 10 + 50 = 60.
			Object::cast_to<Node2D>(platform->get_parent())->set_position(Vector2(1000, 50));
			run_at(rate, 1.9);
			expect_near(platform->get_global_position(), Vector2(1400, 60), what + ", on its ship");
			EXPECT_EQ(current_state(), "Going") << what;
			// 4.05 s would be 405 units, 5 more than there are. The platform stops at the end, 10
			// + 400 = 410 within the ship, tells of it once and finishes.
			run_at(rate, 0.15);
			expect_near(platform->get_position(), Vector2(410, 10), what);
			EXPECT_EQ(heard(), Words{"arrived"}) << what;
			EXPECT_EQ(current_state(), "Done") << what;
			memdelete(platform->get_parent());

			for (const Follow::Going going : {Follow::LOOP, Follow::PING_PONG}) {
				platform = start(going);
				// 1000 units over a path of 400: a loop passes the end twice and is 200 into its
				// third round, while back and forth is 400 out, 400 back and 200 out again. Both
				// are at 10 + 200 = 210 after two arrivals.
				run_at(rate, 10);
				expect_near(platform->get_position(), Vector2(210, 10), what);
				EXPECT_EQ(heard(), (Words{"arrived", "arrived"})) << what;
				memdelete(platform->get_parent());
			}
		}
	}
}

// The path lies below the platform and is moved with it. If every new start took the path from
// where it had been carried to, the line would creep further out with each pull of the lever.
TEST_F(PathsAndPlacesTest, APlatformThatIsStoppedAndStartedKeepsToItsPath) {
	Node2D *platform = add<Node2D>("Platform");
	Node2D *path = draw("Path", {Vector2(), Vector2(500, 0)}, platform);
	const Ref<Resource> action = make("SCFollowPathAction", {{"speed", 400.0}, {"going", Follow::PING_PONG}});
	action->set("path_path", path->get_path());
	play_states(Array::make(state("On", Array::make(action), Array::make(transition("lever", "Off"))),
						state("Off", Array(), Array::make(transition("lever", "On")))),
			{}, platform);
	float furthest = 0;
	// The machine starts in On and the lever is pulled after every 60 frames, so pulls 0, 2, 4 and
	// 6 end a stretch of moving, and the odd ones a stretch of rest.
	for (int pull = 0; pull < 8; pull++) {
		for (int frame = 0; frame < 60; frame++) {
			run(FRAME);
			furthest = std::max(furthest, platform->get_position().x);
		}
		machine->call("send_event", "lever");
	}
	// The lower bound shows that the platform moves at all; without it, one that stood still would
	// pass. The upper bound is the end of the path with a little room for rounding.
	EXPECT_GT(furthest, 350);
	EXPECT_LE(furthest, 500.01f);
}

TEST_F(PathsAndPlacesTest, ATrainGoesBackWithASpeedBelowZero) {
	const Node *path = draw("Path", {Vector2(), Vector2(400, 0)});
	// The speed is 50 for the first second, -100 for two and 100 for two. Once stops at 0 and
	// sends nothing there. The loop goes from 50 by -100 to 350, then 250, 350 and, over the end,
	// 50. Back and forth turns at 0 and is at 50 again; its direction is now reversed, so -100
	// leads on to 150 and 100 back to 50, and the last second turns at 0 once more.
	const struct {
		Follow::Going going;
		/// Where it is after each second.
		std::vector<float> places;
		Words heard;
	} cases[] = {
			{Follow::ONCE, {50, 0, 0, 100, 200}, {}},
			{Follow::LOOP, {50, 350, 250, 350, 50}, {"arrived"}},
			{Follow::PING_PONG, {50, 50, 150, 50, 50}, {"arrived", "arrived"}},
	};
	// The third part is named told because the name heard would hide the method that is called
	// below.
	for (const auto &[going, places, told] : cases) {
		Node2D *train = add<Node2D>("Train");
		play(Array::make(make("SCFollowPathAction",
					 {{"path_path", path->get_path()}, {"going", going}, {"arrived_event", "arrived"},
							 {"speed_variable", "speed"}})),
				{{"speed", 50.0}}, train);
		for (size_t second = 0; second < places.size(); second++) {
			run(1);
			EXPECT_NEAR(train->get_position().x, places[second], 0.2) << going << " after " << second + 1;
			// The new speed takes effect from the following second, while the action is running,
			// so it has to read the variable again after it has started.
			set_value("speed", second < 2 ? -100.0 : 100.0);
		}
		EXPECT_EQ(heard(), told) << going;
		memdelete(train);
	}
}

// At speed 1000, a frame longer than 0.01 s covers more than the 10 units of the path, so one step
// can pass its end, and in the modes that go on several times over.
TEST_F(PathsAndPlacesTest, AStepOverTheWholePathStaysOnIt) {
	const Node *path = draw("Path", {Vector2(), Vector2(10, 0)});
	for (const Follow::Going going : {Follow::ONCE, Follow::LOOP, Follow::PING_PONG}) {
		Node2D *node = add<Node2D>("Node");
		follow(node, path, {{"speed", 1000.0}, {"going", going}});
		for (int i = 0; i < 50; i++) {
			idle();
			const double progress = value("progress");
			// This also fails if nothing was ever stored, since the progress starts at -1.
			EXPECT_TRUE(progress >= 0 && progress <= 1) << going << ": " << progress;
		}
		memdelete(node);
	}
}

TEST_F(PathsAndPlacesTest, ItFacesTheWayItGoesHoweverSlowly) {
	Node3D *ghost = add<Node3D>("Ghost");
	ghost->set_position(Vector3(0, 0, 5));
	follow(ghost, draw("Walk", {Vector3(), Vector3(0.1f, 0, 0), Vector3(0.1f, 0, 0.1f)}),
			{{"speed", 0.1}, {"going", Follow::LOOP}});
	// This is a single frame. It takes the ghost from z = 5 to the start of the path, and that
	// jump must not count as a direction to face.
	run_at(240, 0.004);
	EXPECT_EQ(ghost->get_rotation().y, 0) << "the way to the start doesn't count";
	run_at(240, 0.5);
	// A 3D node looks along -Z, so -90 degrees around Y turns it to +X, the direction of the first
	// leg.
	EXPECT_NEAR(ghost->get_rotation().y, -Math::PI / 2, 0.001);
	run_at(240, 1);
	// The second leg leads to +Z, half a turn from the resting direction. Half a turn may come out
	// as plus or minus pi, so the sign is dropped.
	EXPECT_NEAR(std::abs(ghost->get_rotation().y), Math::PI, 0.001);
	// These 121 frames make 482 in all, or 2.008 s, just over the 2 s that one round of 0.2 units
	// takes. The ghost has jumped from the last corner to the start, and that slanting jump must
	// not turn it.
	run_at(240, 0.505);
	EXPECT_NEAR(std::abs(ghost->get_rotation().y), Math::PI, 0.001) << "nor does the way back to the start";
	run_at(240, 0.5);
	EXPECT_NEAR(ghost->get_rotation().y, -Math::PI / 2, 0.001);
	memdelete(machine);

	Node2D *beetle = add<Node2D>("Beetle");
	follow(beetle, draw("Twig", {Vector2(), Vector2(0, 50)}), {{"speed", 100.0}, {"going", Follow::PING_PONG}});
	run(0.25);
	EXPECT_NEAR(beetle->get_rotation(), Math::PI / 2, 0.001);
	// 75 units on a twig of 50 means 25 on the way back, heading up, which is -90 degrees in 2D,
	// where Y points down.
	run(0.5);
	EXPECT_NEAR(beetle->get_rotation(), -Math::PI / 2, 0.001) << "on its way back";
}

TEST_F(PathsAndPlacesTest, AnotherPathIsFollowedFromWhereItLies) {
	Node2D *platform = add<Node2D>("Platform");
	Node2D *below = draw("Below", {Vector2(), Vector2(100, 0)}, platform);
	Node2D *beside = draw("Beside", {Vector2(0, 500), Vector2(100, 500)});
	const Ref<Resource> action = make("SCFollowPathAction", {{"speed", 10.0}, {"path_path_variable", "way"}});
	// The variable that should name the path holds nothing yet. One warning is expected, not one
	// for each path setting that is empty.
	play(Array::make(action), {{"way", Variant()}}, platform);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_EQ(warnings[0], "Follow Path on Machine: no path is named, so nothing moves along it.");
	memdelete(machine);

	// The variable is set by an action that stands before the follow action in the same state, so
	// the path is there when following begins.
	play(Array::make(make("SCSetVariableAction", {{"variable_name", "way"}, {"value", below}}), action),
			{{"way", Variant()}}, platform);
	run(1);
	expect_near(platform->get_position(), Vector2(10, 0), "below");
	// The distance covered is kept over the change: 10 units on the first path and 10 more give
	// 20, now counted from the start of the other path, at (0, 500).
	set_value("way", beside);
	run(1);
	expect_near(platform->get_position(), Vector2(20, 500), "beside");
	// The path goes away while it is being followed and the variable still refers to it. Nothing
	// is compared afterwards; the frames only have to run through.
	memdelete(beside);
	run(0.1);
}

TEST_F(PathsAndPlacesTest, MeasuresHowFarAlongAPathSomethingIs) {
	Node2D *road = draw("Road", {Vector2(), Vector2(100, 0)});
	Node2D *car = add<Node2D>("Car");
	play(Array::make(make("SCPathProgressAction",
				 {{"path_path", road->get_path()}, {"store_distance_in", "distance"}, {"store_share_in", "share"},
						 {"store_point_in", "point"}, {"store_direction_in", "way"}, {"store_off_by_in", "off"}})),
			{}, car);
	// The second case is the first one moved by (200, 50): the distance stays 30, while the
	// nearest point moves along, as it is told in the world. In the third, the car is beyond the
	// end, so the distance stops at 100 and the gap is the root of 30² + 40², which is 50.
	const struct {
		Vector2 road, car;
		double distance;
		Vector2 point;
		double off;
	} cases[] = {
			{Vector2(), Vector2(30, 20), 30, Vector2(30, 0), 20},
			{Vector2(200, 50), Vector2(230, 70), 30, Vector2(230, 50), 20},
			{Vector2(), Vector2(130, 40), 100, Vector2(100, 0), 50},
	};
	for (const auto &each : cases) {
		road->set_position(each.road);
		car->set_position(each.car);
		idle();
		const std::string what = Variant(each.car).stringify().utf8().get_data();
		EXPECT_NEAR(value("distance"), each.distance, 0.001) << what;
		EXPECT_NEAR(value("share"), each.distance / 100, 0.0001) << what;
		expect_near(value("point"), each.point, what);
		expect_near(value("way"), Vector2(1, 0), what);
		EXPECT_NEAR(value("off"), each.off, 0.001) << what;
	}
	// With a scale of 0 the car's place can't be turned into the road's own space, so the last
	// answer, 100, has to stay in the variable.
	road->set_scale(Vector2());
	idle();
	EXPECT_NEAR(value("distance"), 100, 0.001) << "a road without any size changes nothing";
	memdelete(machine);

	Node3D *plane = add<Node3D>("Plane");
	// The nearest point of the route is (0, 0, -5), so the plane is off by the root of 3² + 4²,
	// which is 5.
	plane->set_position(Vector3(3, 4, -5));
	const Settings settings = {{"path_path", draw("Route", {Vector3(), Vector3(0, 0, -10)})->get_path()},
			{"run_mode", SCMachineAction::ONCE}};
	// Each copy stores a single answer, so the action has to work with its other variables left
	// empty.
	Settings way = settings, off = settings;
	way.push_back({"store_direction_in", "it"});
	off.push_back({"store_off_by_in", "it"});
	play(Array::make(make("SCPathProgressAction", way)), {}, plane);
	EXPECT_EQ(value("it"), Variant(Vector3(0, 0, -1)));
	play(Array::make(make("SCPathProgressAction", off)), {}, plane);
	EXPECT_EQ(value("it"), Variant(5.0));
}

TEST_F(PathsAndPlacesTest, TurnsPlacesIntoANodesOwnSpaceAndBack) {
	Node3D *gun = add<Node3D>("Gun");
	gun->set_position(Vector3(10, 0, 0));
	gun->set_rotation(Vector3(0, (float)Math::PI / 2, 0));
	gun->set_scale(Vector3(0.02f, 0.02f, 0.02f));
	Node2D *turret = add<Node2D>("Turret");
	turret->set_position(Vector2(100, 50));
	turret->set_scale(Vector2(2, 2));
	Control *panel = add<Control>("Panel");
	panel->set_position(Vector2(7, 8));
	// For the gun, (0, 0, -50) times 0.02 is (0, 0, -1); a quarter turn around Y makes it (-1, 0,
	// 0), and from x = 10 that is (9, 0, 0). For the turret, (5, -5) times 2 is (10, -10), and
	// with (100, 50) that is (110, 40).
	const struct {
		Node *node;
		Variant local, global;
	} cases[] = {
			{gun, Vector3(0, 0, -50), Vector3(9, 0, 0)},
			{turret, Vector2(5, -5), Vector2(110, 40)},
			{panel, Vector2(1, 1), Vector2(8, 9)},
	};
	for (const auto &each : cases) {
		const std::string name = String(each.node->get_name()).utf8().get_data();
		const auto answer = [&](const char *p_kind, const char *p_point, const Variant &p_place) {
			play(Array::make(make(p_kind, {{p_point, p_place}, {"store_in", "it"}})), {}, each.node);
			const Variant held = value("it");
			memdelete(machine);
			return held;
		};
		const Variant global = answer("SCToGlobalAction", "local_point", each.local);
		const Variant local = answer("SCToLocalAction", "global_point", each.global);
		// The type is compared by itself, because the distance below is taken after both sides
		// have been turned into a Vector3.
		EXPECT_EQ(global.get_type(), each.global.get_type()) << name;
		EXPECT_LT(Vector3(to_vector3(global) - to_vector3(each.global)).length(), 0.001) << name;
		EXPECT_EQ(local.get_type(), each.local.get_type()) << name;
		// More room than above: going into the gun's space divides by 0.02, which makes any
		// rounding 50 times as large.
		EXPECT_LT(Vector3(to_vector3(local) - to_vector3(each.local)).length(), 0.01) << name;
	}
}

TEST_F(PathsAndPlacesTest, StoresNoPlaceForNothing) {
	// Self stays at the origin, neither turned nor scaled, so a place has the same numbers in its
	// own space and in the world.
	Node3D *self = add<Node3D>("Self"), *gone = add<Node3D>("Gone");
	gone->set_position(Vector3(1, 2, 3));
	const Array actions =
			Array::make(make("SCToGlobalAction",
								{{"local_point_variable", "thing"}, {"store_in", "it"}, {"run_mode", EVERY_FRAME}}),
					make("SCToLocalAction",
							{{"global_point_variable", "thing"}, {"store_in", "its"}, {"run_mode", EVERY_FRAME}}));
	play(actions, {{"thing", Variant()}, {"it", "kept"}, {"its", "kept"}}, self);
	EXPECT_EQ(value("it"), Variant("kept"));
	EXPECT_EQ(value("its"), Variant("kept"));
	// A node held in the variable stands for its place, so both answers become (1, 2, 3).
	set_value("thing", gone);
	idle();
	EXPECT_EQ(value("it"), Variant(Vector3(1, 2, 3)));
	EXPECT_EQ(value("its"), Variant(Vector3(1, 2, 3)));
	// The variable goes on referring to a node that is gone. That has to count as no place, like
	// the empty variable at first, and without a warning in every frame.
	memdelete(gone);
	set_value("it", "kept");
	idle();
	EXPECT_EQ(value("it"), Variant("kept"));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(PathsAndPlacesTest, SaysWhatIsMissing) {
	const Node *flat = draw("Flat", {Vector2(), Vector2(100, 0)});
	// Empty never gets a curve, and Dot has a curve with a single point. Neither has any length to
	// move along, so both get the same complaint.
	const Node *empty = add<Path2D>("Empty");
	const Node *dot = draw("Dot", {Vector3(1, 1, 1)});
	const NodePath nowhere("../Nowhere");
	expect_complaints({
			{"SCToLocalAction", {}, "To Local on Machine: Self is not a 2D node, a 3D node or a Control"},
			{"SCFollowPathAction", {{"node_path", nowhere}, {"path_path", flat->get_path()}},
					"Follow Path on Machine: there is no node at ../Nowhere, so nothing moves along the path."},
			{"SCFollowPathAction", {}, "Follow Path on Machine: no path is named, so nothing moves along it."},
			{"SCFollowPathAction", {{"path_path", nowhere}}, "Follow Path on Machine: ../Nowhere was not found"},
			{"SCFollowPathAction", {{"path_path", empty->get_path()}},
					"Follow Path on Machine: Empty has no line drawn on it yet"},
			{"SCFollowPathAction", {{"path_path", dot->get_path()}},
					"Follow Path on Machine: Dot has no line drawn on it yet"},
			{"SCPathProgressAction", {{"node_path", nowhere}, {"run_mode", 0}},
					"Path Progress on Machine: there is no node at ../Nowhere, so there is nothing to measure."},
			{"SCPathProgressAction", {{"path_path", empty->get_path()}, {"run_mode", 0}},
					"Path Progress on Machine: Empty has no line drawn on it yet, so there is nothing to measure"},
			{"SCToGlobalAction", {{"node_path", nowhere}},
					"To Global on Machine: there is no node here to measure from. Pick a 2D node"},
	});

	Node3D *self = add<Node3D>("Deep");
	self->set_scale(Vector3(1, 0, 1));
	warnings.clear();
	play(Array::make(make("SCToLocalAction"), make("SCToGlobalAction")), {}, self);
	// ASSERT ends the test here if the count is wrong, as the lines below would otherwise read
	// past the end of the list.
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(warnings[0].starts_with("To Local on Machine: Deep has a scale of 0, so its space is squashed flat"))
			<< warnings[0];
	// The flat scale matters only on the way into the node's space, which needs the inverse. The
	// way out only multiplies, so here the complaint is about Store In.
	EXPECT_TRUE(warnings[1].starts_with("To Global on Machine: Store In is empty, so the answer goes nowhere."))
			<< warnings[1];

	Node2D *sheet = add<Node2D>("Sheet");
	sheet->set_scale(Vector2(2, 2));
	Node2D *speck = add<Node2D>("Speck", sheet);
	speck->set_scale(Vector2());
	warnings.clear();
	play(Array::make(make("SCToLocalAction", {{"store_in", "spot"}})), {{"spot", "kept"}}, speck);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("To Local on Machine: Speck has a scale of 0")) << warnings[0];
	EXPECT_EQ(value("spot"), Variant("kept"));

	self->set_scale(Vector3(1, 1, 1));
	warnings.clear();
	// A 3D node on a 2D path stays where it is, yet the 100 units are still counted at speed 100,
	// so the arrival comes after 1 s and a machine waiting for it isn't stuck.
	follow(self, flat, {{"speed", 100.0}});
	run(1.1);
	EXPECT_EQ(self->get_position(), Vector3());
	EXPECT_EQ(heard(), Words{"arrived"}) << "it goes on as if it moved";
	play(Array::make(make("SCPathProgressAction", {{"path_path", flat->get_path()}})), {}, self);
	// One warning comes from following and one from measuring, so the many frames of following in
	// between have added no more.
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(warnings[0].ends_with(
			": Deep cannot follow Flat, because one is 2D and the other 3D, so it does not move."))
			<< warnings[0];
	EXPECT_TRUE(warnings[1].ends_with(": Deep cannot be measured along Flat, because one is 2D and the other 3D."))
			<< warnings[1];
	warnings.clear();
	Control *label = memnew(Control);
	label->set_name("Label");
	root->add_child(label);
	follow(label, flat, {});
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].ends_with(": Label cannot follow Flat, because only 2D and 3D nodes can. Put it below one, "
									  "and pick that under Node."))
			<< warnings[0];
}
