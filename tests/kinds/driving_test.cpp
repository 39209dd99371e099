// Drive, on each kind of car.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "sc_action.h"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

#include <limits>

using namespace stage;

namespace {

// Drives cars by pressing real input actions and running physics ticks, then reads the variables
// and events that the machine has stored. Input and InputMap belong to the whole program, so the
// controls are made before each test and removed after it.
class DrivingTest : public WithBodies<KindStage> {
protected:
	// These names appear again as settings in drive. A control missing here would not exist in the
	// InputMap.
	static constexpr const char *controls[] = {"gas", "back", "left", "right", "hand"};

	void SetUp() override {
		KindStage::SetUp();
		for (const char *control : controls) {
			InputMap::get_singleton()->add_action(control);
		}
	}
	void TearDown() override {
		for (const char *control : controls) {
			// Released before it is erased, so that no pedal stays down into the next test.
			Input::get_singleton()->action_release(control);
			InputMap::get_singleton()->erase_action(control);
		}
		KindStage::TearDown();
	}

	/// Holds just these.
	static void hold(const std::vector<const char *> &p_controls) {
		// Lets go of everything first, so a control not in the list is up afterwards. Called with
		// an empty list, it takes the driver's hands and feet off the car.
		for (const char *control : controls) {
			Input::get_singleton()->action_release(control);
		}
		for (const char *control : p_controls) {
			Input::get_singleton()->action_press(control);
		}
	}
	void drive(Node *p_car, const Settings &p_settings = {}) {
		const Ref<Resource> action = make("SCDriveAction",
				{{"accelerate_input", "gas"}, {"reverse_input", "back"}, {"left_input", "left"},
						{"right_input", "right"}, {"handbrake_input", "hand"}, {"crash_event", "crash"},
						{"store_crash_in", "lost"}, {"store_speed_in", "speed"}, {"store_slide_in", "slide"}});
		// The test's own settings come last and so replace the usual ones, such as an empty
		// crash_event to keep crashes quiet.
		for (const auto &[name, setting] : p_settings) {
			action->set(name, setting);
		}
		// The machine becomes a child of the car. Deleting the car therefore takes the machine
		// along, while deleting the machine leaves the car to be driven again.
		play(Array::make(action), {{"lost", 0.0}, {"speed", 0.0}, {"slide", 0.0}}, p_car);
	}
	double speed() { return value("speed"); }
	void seconds(double p_seconds) {
		// Counts ticks at 60 a second and rounds to the nearest: 0.31 s are 18.6 ticks and so 19.
		// Cutting off could lose a tick when a product falls just short of a whole number.
		for (int frame = 0; frame < (int)std::lround(p_seconds * 60); frame++) {
			physics();
		}
	}
	// The kart is 1 high, so a centre at 0.51 leaves it a hundredth above the floor, whose top is
	// at 0. Its front points along negative z.
	CharacterBody3D *kart(const Vector3 &p_place = Vector3(0, 0.51f, 0)) {
		return solid<CharacterBody3D>("Kart", p_place, box({1.5f, 1, 3}));
	}
	void floor() { solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box({500, 1, 500})); }
};

TEST_F(DrivingTest, SaysWhatItDoesAndLacks) {
	expect_summaries({{"SCDriveAction", {{"top_speed", 12.5}}, "Drive at up to 12.5"}});
	// Asks for the settings as shown in a 2D scene, so that the result doesn't depend on what is
	// open. The switch is static, so it has to go back to -1 for later tests.
	SCMachineAction::set_shown_on_2d(1);
	expect_shown({{"SCDriveAction", {},
			"body_path accelerate_input reverse_input left_input right_input top_speed acceleration turn_speed "
			"turn_at_top_speed handbrake_input brake_strength handbrake_turn store_speed_in pull crash_share "
			"crash_event "
			"store_crash_in"}});
	SCMachineAction::set_shown_on_2d(-1);
	add("Thought");
	for (const auto &[path, warning] : {std::pair("../Nobody", "Drive on Machine: there is no vehicle at Body"),
				 {"../Thought", "Drive on Machine: Thought is a Node, and Drive drives a VehicleBody3D"}}) {
		warnings.clear();
		drive(nullptr, {{"body_path", NodePath(path)}});
		seconds(0.1);
		// Six ticks have run by now, and there is still just one warning: the action complains
		// once and not at every tick.
		ASSERT_EQ(warnings.size(), 1u) << warning;
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		memdelete(machine);
	}
}

TEST_F(DrivingTest, AnArcadeCarSpeedsUpBrakesAndReverses) {
	floor();
	CharacterBody3D *deep = kart();
	CharacterBody2D *flat = solid<CharacterBody2D>("Racer", Vector2(), rectangle(60, 30));
	// The same numbers must come out on both kinds of body, so each car goes through the whole
	// drive with a machine of its own.
	for (Node *car : {(Node *)deep, (Node *)flat}) {
		SCOPED_TRACE(String(car->get_name()).utf8().get_data());
		drive(car);
		hold({"gas"});
		seconds(1);
		EXPECT_NEAR(speed(), 10, 0.3);
		seconds(1.5);
		// After 2.5 s at 10 a second the car would do 25, but the top speed holds it at 20.
		EXPECT_NEAR(speed(), 20, 0.01);
		hold({"back"});
		seconds(0.5);
		// Braking takes 20 a second, against 10 for speeding up: half a second brings 20 down to
		// 10.
		EXPECT_NEAR(speed(), 10, 0.3) << "twice as quick";
		seconds(2);
		// The first half second brakes the car to 0, and the rest takes it backwards until it is
		// held at half the top speed.
		EXPECT_NEAR(speed(), -10, 0.01) << "half as fast";
		// The handbrake wins over the pedal: with both down the car comes to rest at exactly 0 and
		// doesn't creep forwards.
		hold({"hand", "gas"});
		seconds(1.1);
		EXPECT_EQ(speed(), 0);
		// Hard braking is a quick loss of speed too, and it must not pass for a crash.
		EXPECT_EQ(heard(), Words());
		memdelete(machine);
	}
	// The flat car drives along its x axis and the deep one along negative z, each from the
	// origin.
	EXPECT_GT(flat->get_position().x, 20);
	EXPECT_LT(deep->get_position().z, -20);
	EXPECT_NEAR(deep->get_position().y, 0.5, 0.02);
}

TEST_F(DrivingTest, AParkedCarWaitsForItsDriver) {
	CharacterBody3D *deep = kart();
	CharacterBody2D *flat = solid<CharacterBody2D>("Racer", Vector2(), rectangle(60, 30));
	for (Node *car : {(Node *)deep, (Node *)flat}) {
		// A machine that takes over after 0.1 s finds the car still rolling, one that comes after
		// 0.5 s finds it parked. This lets a change of state go by unnoticed without giving a
		// parked car its old speed.
		for (const double left_for : {0.1, 0.5}) {
			drive(car);
			hold({"gas"});
			seconds(1);
			const double fast = speed();
			memdelete(machine);
			// With the gas still down, a car that started from 0 would also gain speed, and the
			// two cases would be harder to tell apart.
			hold({});
			seconds(left_for);
			drive(car);
			seconds(0.05);
			EXPECT_NEAR(speed(), left_for < 0.2 ? fast : 0, 1) << String(car->get_name()).utf8().get_data();
			memdelete(machine);
		}
	}
}

TEST_F(DrivingTest, ACarThatIsPutBackOntoTheRoadStands) {
	CharacterBody3D *car = kart();
	drive(car);
	hold({"gas"});
	seconds(1);
	memdelete(machine);
	// No time passes between the two machines, so by time alone the car would keep its 10. The
	// leap of 50 has to show that it was put somewhere else.
	car->set_position(Vector3(50, 0.51f, 0));
	drive(car);
	seconds(0.05);
	// The gas is still held, and three ticks at 10 a second add about 0.5, so the limit is 1 and
	// not 0.
	EXPECT_LT(speed(), 1);
}

TEST_F(DrivingTest, ACarKeepsTheSpeedThatItHasInAnotherState) {
	floor();
	const Ref<Resource> jump = make("SCJumpAction", {{"height", 1.0}}), wait = make("SCWaitAction", {{"seconds", 0.1}});
	// Makes an action that sets the velocity from outside, in 2D or 3D depending on the vector
	// that it gets.
	const auto push = [](const Variant &p_velocity) { return make("SCSetVelocityAction", {{"velocity", p_velocity}}); };
	const struct {
		const char *what;
		bool is_flat;
		Array actions;
		/// How long it drives before, and how fast it is afterwards.
		double seconds_before, fast;
	} cases[] = {{"as it hops", false, Array::make(jump, wait), 1, 10},
			{"as it is pushed off at the start", false, Array::make(push(Vector3(0, 0, -15))), 0, 15},
			{"the same from above", true, Array::make(push(Vector2(15, 0))), 0, 15}};
	for (const auto &[what, is_flat, actions, seconds_before, fast] : cases) {
		Node *car = is_flat ? (Node *)solid<CharacterBody2D>("Racer", Vector2(), rectangle(60, 30)) : kart();
		const Ref<Resource> driving = make("SCDriveAction", {{"accelerate_input", "gas"}, {"store_speed_in", "speed"}});
		Array states = Array::make(state("Racing", Array::make(driving), Array::make(transition("act", "Acting"))),
				state("Acting", actions, Array::make(transition("FINISHED", "Racing"))));
		// The machine begins in the first state. A case without a drive beforehand needs Acting
		// there, so that the push comes first and Racing starts on a car already in motion.
		if (seconds_before == 0) {
			states.reverse();
		}
		play_states(states, {{"speed", 0.0}}, car);
		if (seconds_before > 0) {
			hold({"gas"});
			seconds(seconds_before);
			// The gas goes up before the change of state, so any speed found afterwards was kept
			// and not newly gained.
			hold({});
			machine->call("send_event", "act");
		}
		seconds(0.3);
		// The car rolls without gas for a moment, and the tolerance leaves room for what it loses
		// on the way.
		EXPECT_NEAR(speed(), fast, 3) << what;
		memdelete(car);
	}
}

TEST_F(DrivingTest, AKartThatIsPutBackFromAHopStands) {
	floor();
	// Racing comes back at once or after a second. The kart must stand in both cases, so neither
	// the short gap nor the hop may bring the old speed back.
	for (const double waits : {0.0, 1.0}) {
		CharacterBody3D *car = kart();
		const Ref<Resource> driving = make("SCDriveAction", {{"accelerate_input", "gas"}, {"store_speed_in", "speed"}});
		const Ref<Resource> jump = make("SCJumpAction", {{"height", 1.0}});
		const Ref<Resource> back =
				make("SCSetPropertyAction", {{"property", "position"}, {"value", Vector3(0, 0.51f, 0)}});
		// Unlike the hop in the test before, this one ends with the kart set back to its start.
		// Hopping waits for the event fall, so the kart is still in the air when it is moved.
		play_states(Array::make(state("Racing", Array::make(driving), Array::make(transition("hop", "Hopping"))),
							state("Hopping", Array::make(jump), Array::make(transition("fall", "Fallen"))),
							state("Fallen", Array::make(back, make("SCWaitAction", {{"seconds", waits}})),
									Array::make(transition("FINISHED", "Racing")))),
				{{"speed", 0.0}}, car);
		hold({"gas"});
		seconds(2);
		hold({});
		machine->call("send_event", "hop");
		seconds(0.1);
		machine->call("send_event", "fall");
		// Waits out the pause in Fallen and gives Racing another six ticks to show a speed.
		seconds(waits + 0.1);
		EXPECT_LT(speed(), 1) << waits;
		memdelete(car);
	}
}

TEST_F(DrivingTest, AKerbIsNoCrashForACarThatStepsUp) {
	floor();
	// The box is 0.3 high and centred on the floor, so its kerb is 0.15 high. It begins at z -15
	// and runs on underneath the house, whose front is at z -40.
	solid<StaticBody3D>("Pavement", Vector3(0, 0, -30), box({400, 0.3f, 30}));
	solid<StaticBody3D>("House", Vector3(0, 0, -50), box({400, 20, 20}));
	CharacterBody3D *car = kart();
	const Ref<Resource> driving =
			make("SCDriveAction", {{"accelerate_input", "gas"}, {"crash_event", "crash"}, {"store_speed_in", "speed"}});
	// The step up comes before the driving in the list, so the kerb is dealt with before the car's
	// own move in the same tick.
	play(Array::make(make("SCStepUpAction", {{"stepped_event", "up"}}), driving), {{"speed", 0.0}}, car);
	hold({"gas"});
	for (double before = 0; car->get_position().z > -20;) {
		physics();
		const double now = value("speed");
		// Looks at each tick, since a car slowed by the kerb would soon be fast again and a check
		// at the end would miss it. A loss of more than 0.1 ends the test.
		ASSERT_GE(now, before - 0.1) << car->get_position().z;
		before = now;
	}
	seconds(4);
	// The kerb gives one step and no crash. The house then gives exactly one crash, so the crash
	// is not merely switched off by stepping up.
	EXPECT_EQ(heard(), Words({"up", "crash"}));
}

TEST_F(DrivingTest, SteersTheMoreTheFasterAndTheOtherWayRoundBackwards) {
	floor();
	CharacterBody3D *car = kart();
	drive(car);
	hold({"right"});
	seconds(0.5);
	EXPECT_EQ(car->get_rotation().y, 0) << "standing it doesn't turn";
	hold({"gas", "right"});
	seconds(0.5);
	const double turned = car->get_rotation().y;
	// A turn to the right is a negative angle round y.
	EXPECT_LT(turned, -0.2);
	// Stops the car at once, so that the half second is spent going backwards and not braking.
	car->set_velocity(Vector3());
	hold({"back", "right"});
	seconds(0.5);
	// With the wheel still to the right, the car turns the other way when it goes backwards, as a
	// real one does.
	EXPECT_GT(car->get_rotation().y, turned + 0.1);
	hold({"gas"});
	seconds(2);
	// Straight driving lets the sideways motion die away, so the slide seen next comes from the
	// handbrake alone.
	EXPECT_NEAR((double)value("slide"), 0, 0.001);
	hold({"gas", "hand", "right"});
	seconds(0.4);
	EXPECT_GT((double)value("slide"), 0.05) << "it drifts";
}

TEST_F(DrivingTest, OnlyRunningIntoSomethingIsACrash) {
	floor();
	// The wall's face is at z -21.5 and the kart's nose 1.5 ahead of its centre, so it hits after
	// 20 units. At 10 a second gained each second that is just enough to reach 20, the loss
	// expected below.
	solid<StaticBody3D>("Wall", Vector3(0, 0, -22), box({400, 10, 1}));
	solid<StaticBody2D>("Cliff", Vector2(25, 0), rectangle(2, 800));
	for (const bool is_flat : {false, true}) {
		SCOPED_TRACE(is_flat);
		Node *car = is_flat ? (Node *)solid<CharacterBody2D>("Racer", Vector2(), rectangle(3, 2)) : kart();
		drive(car);
		hold({"gas"});
		seconds(4);
		// The gas stays down against the wall for the rest of the 4 s, and there must still be
		// only one crash.
		EXPECT_EQ(heard(), Words({"crash"}));
		EXPECT_NEAR((double)value("lost"), 20, 2);
		EXPECT_LT(speed(), 1);
		memdelete(car);

		// Nearly along the wall.
		const double shallow = 0.12;
		if (is_flat) {
			CharacterBody2D *racer = solid<CharacterBody2D>("Racer", Vector2(20, -300), rectangle(3, 2));
			// Turned to head mostly along positive y with a slight lean towards the cliff, which
			// is long enough for the whole drive. The kart below is turned the same way against
			// its wall.
			racer->set_rotation(Math::PI / 2 - shallow);
			car = racer;
		} else {
			CharacterBody3D *scraper = kart(Vector3(-100, 0.51f, -18));
			scraper->set_rotation(Vector3(0, (float)(-Math::PI / 2 + shallow), 0));
			car = scraper;
		}
		drive(car);
		seconds(4);
		EXPECT_EQ(heard(), Words());
		// Scraping along costs a little speed at most. The gas is still held from the first half.
		EXPECT_GT(speed(), 15);
		memdelete(car);
	}
}

TEST_F(DrivingTest, GoesOnFromAPushAndFromWhatIsNoNumber) {
	floor();
	CharacterBody3D *car = kart();
	drive(car);
	seconds(0.2);
	car->set_velocity(Vector3(0, 0, -8));
	seconds(0.1);
	// The push becomes the car's own speed, and rolling takes about 1 from it in a tenth of a
	// second.
	EXPECT_NEAR(speed(), 7, 0.3);
	// A jump pad gives no speed.
	car->set_velocity(car->get_velocity() + Vector3(0, 5, 0));
	// Only the motion along the ground counts as speed. With the 5 upwards included it would be
	// about 8.6 and not 6 after this tenth.
	seconds(0.1);
	EXPECT_NEAR(speed(), 6, 0.3);
	EXPECT_LT(car->get_velocity().y, 5);
	memdelete(machine);
	const double none = std::numeric_limits<double>::quiet_NaN();
	hold({"gas", "right"});
	for (const char *setting :
			{"top_speed", "acceleration", "turn_speed", "grip", "pull", "sideways_scrub", "brake_strength"}) {
		// One setting at a time is not a number. The crash event is left empty, since only the
		// place of the car matters here.
		drive(car, {{setting, none}, {"crash_event", ""}});
		seconds(0.2);
		EXPECT_TRUE(car->get_global_position().is_finite()) << setting;
		memdelete(machine);
		// The same car is then driven with sound settings. If a NaN had stayed behind in its
		// velocity or in what driving remembers about it, it would not get going again.
		drive(car);
		seconds(1);
		EXPECT_GT(speed(), 3) << setting;
		memdelete(machine);
	}
}

TEST_F(DrivingTest, WorksTheEngineOfAVehicle) {
	VehicleBody3D *car = solid<VehicleBody3D>("Car", Vector3(), box({2, 1, 4}));
	// There is no floor here, and the car has to stay where it is while the pedals are checked.
	car->set_gravity_scale(0);
	// A wheel keeps the place at which it is added.
	VehicleWheel3D *front = memnew(VehicleWheel3D), *rear = memnew(VehicleWheel3D);
	for (const auto &[wheel, place] : {std::pair(front, -1.0f), {rear, 1.0f}}) {
		wheel->set_position(Vector3(0, 0, place));
		car->add_child(wheel);
	}
	// By the name that stands in scenes.
	rear->set("wheel_friction_slip", 8);
	drive(car);
	// Forwards is a negative force. Past the top speed of 20, or of 10 in reverse, the engine
	// gives nothing. The back pedal brakes at speed 10, but at 0.4 the car counts as standing and
	// gets the reverse force, half of 300. With the handbrake the engine is cut and the brake is
	// 15.
	const struct {
		std::vector<const char *> held;
		float speed, brake, force;
	} cases[] = {{{"gas"}, 5, 0, -300}, {{"gas"}, 20.5f, 0, 0}, {{"back"}, 10, 6, 0}, {{"back"}, 0.4f, 0, 150},
			{{"back"}, -10.5f, 0, 0}, {{"gas", "hand"}, 5, 15, 0}, {{}, 5, 0, 0}};
	for (const auto &each : cases) {
		hold(each.held);
		// Sets the speed afresh for each case, so that the pedals are judged at exactly this speed
		// and not at what the case before left.
		car->set_linear_velocity(Vector3(0, 0, -each.speed));
		seconds(2.0 / 60);
		EXPECT_NEAR(car->get_brake(), each.brake, 1e-3) << each.speed;
		EXPECT_NEAR(car->get_engine_force(), each.force, 1e-3) << each.speed;
		// Only the case with the handbrake holds two controls. It lowers the grip of the rear
		// wheel to 0.16 of its own, 8 to 1.28, and the next case must find the 8 again. The front
		// wheel keeps Godot's 10.5 throughout.
		const bool slips = each.held.size() == 2;
		EXPECT_NEAR(rear->get_friction_slip(), slips ? 8 * 0.16 : 8, 1e-3);
		EXPECT_NEAR(front->get_friction_slip(), 10.5, 1e-3);
	}
	hold({"right"});
	seconds(0.3);
	EXPECT_NEAR(car->get_steering(), -Math::deg_to_rad(30.0), 1e-4);

	car->set_linear_velocity(Vector3(0, 0, -10));
	seconds(0.1);
	// Empties the list of events. The speeds forced on the car above were sudden changes too and
	// may have been taken for crashes.
	heard();
	car->set_linear_velocity(Vector3(0, 0, -4));
	seconds(0.1);
	EXPECT_EQ(heard(), Words({"crash"}));
	// The loss is the difference from one tick to the next, 10 down to 4.
	EXPECT_NEAR((double)value("lost"), 6, 0.1);

	// Back onto the road.
	car->set_linear_velocity(Vector3(0, 0, -10));
	seconds(0.1);
	// A sudden stop together with a leap to another place is a reset and no crash, though the
	// speed lost is greater than in the crash above.
	car->set_linear_velocity(Vector3());
	car->set_position(Vector3(30, 0, 0));
	seconds(0.1);
	EXPECT_EQ(heard(), Words());

	// It is left with the foot down.
	for (const auto &held : {std::vector{"gas"}, {"gas", "hand"}}) {
		hold(held);
		seconds(0.1);
		// The machine goes while the pedals are still down. A vehicle keeps its last engine force
		// by itself, so leaving has to clear it and give the rear wheel its grip back, or the car
		// would drive off without a driver.
		memdelete(machine);
		EXPECT_EQ(car->get_engine_force(), 0);
		EXPECT_NEAR(rear->get_friction_slip(), 8, 1e-3);
		drive(car);
	}
	memdelete(machine);
	// What driving noted on the car must go with the last machine, or it would stay on the node.
	EXPECT_FALSE(car->has_meta("tallowmere_driving_last_speed"));
}

TEST_F(DrivingTest, AVehicleThatWasFrozenDrivesOn) {
	floor();
	VehicleBody3D *car = solid<VehicleBody3D>("Car", Vector3(0, 1, 0), box({2, 0.6f, 4}));
	car->set_mass(800);
	for (const Vector3 &place : {Vector3(-0.8f, -0.2f, -1.4f), Vector3(0.8f, -0.2f, -1.4f), Vector3(-0.8f, -0.2f, 1.4f),
				 Vector3(0.8f, -0.2f, 1.4f)}) {
		VehicleWheel3D *wheel = memnew(VehicleWheel3D);
		wheel->set_position(place);
		wheel->set_use_as_traction(true);
		car->add_child(wheel);
	}
	// Lets the car settle on its springs first, so that sinking in isn't mistaken for motion
	// later.
	seconds(1);
	car->set_linear_velocity(Vector3(0, 0, -10));
	play(Array::make(make("SCFreezeAction", {{"for_seconds", 1.0}})), {}, car);
	seconds(0.1);
	const Vector3 held_at = car->get_position();
	// On 800 of mass this impulse gives a speed of 5 sideways, which would carry the car some
	// metres in the time below. Frozen, it may not move even a hundredth.
	car->apply_central_impulse(Vector3(4000, 0, 0));
	seconds(0.8);
	EXPECT_LT(car->get_position().distance_to(held_at), 0.01f);
	// Now 1.1 s have passed since the freeze of 1 s, so it has ended by itself.
	seconds(0.2);
	car->set_engine_force(-3000);
	seconds(1);
	// Shows that the body is awake and its wheels grip again, as an engine force alone must move
	// it.
	EXPECT_GT(car->get_position().distance_to(held_at), 1);
}

TEST_F(DrivingTest, UnfreezeLeavesTheLocksOfTheDesigner) {
	enum { FREEZE, UNFREEZE };
	VehicleBody3D *bike = solid<VehicleBody3D>("Bike", Vector3(), box({1, 1, 2}));
	// A lock set by hand before any freeze. It must outlast all of them, so a freeze has to
	// remember which locks it found.
	bike->set("axis_lock_angular_z", true);
	// Frozen twice, for a time and for good: what was found first counts.
	for (const auto &[change, seconds, is_held] :
			{std::tuple(UNFREEZE, 0.0, false), {FREEZE, 0.1, true}, {FREEZE, 0.0, true}, {FREEZE, 0.0, true},
					{UNFREEZE, 0.0, false}, {FREEZE, 9.0, true}, {UNFREEZE, 0.0, false}}) {
		play(Array::make(make("SCFreezeAction", {{"change", change}, {"for_seconds", seconds}})), {}, bike);
		run(0.05);
		// By the fourth round 0.15 s have passed since the freeze of 0.1 s, whose end must not
		// undo the two lasting ones made in the meantime. A second freeze finds all locks on, and
		// if it remembered those, unfreezing would leave the bike stuck.
		EXPECT_EQ((bool)bike->get("axis_lock_linear_x"), is_held) << change << seconds;
		EXPECT_TRUE((bool)bike->get("axis_lock_angular_z")) << change << seconds;
	}
}

TEST_F(DrivingTest, EachCarTurnsItsOwnWheelsAndLeans) {
	floor();
	CharacterBody3D *car = kart();
	Node3D *wheels = add<Node3D>("Wheels", car), *model = add<Node3D>("Model", car);
	const Ref<Mesh> tyre = box({0.2f, 0.7f, 0.7f})->get_debug_mesh();
	for (const auto &[name, back] : {std::pair("Wheel_F", -1.2f), {"TYRE_R", 1.3f}}) {
		Node3D *wheel = add<Node3D>(name, wheels);
		wheel->set_position(Vector3(0, 0, back));
		add<MeshInstance3D>("WheelMesh", wheel)->set_mesh(tyre);
	}
	const auto turned = [](Node *p_car, const char *p_wheel) {
		// Wheels start without any rotation, so any other basis means that driving has turned
		// them.
		return !Object::cast_to<Node3D>(p_car->get_node_or_null(p_wheel))->get_basis().is_equal_approx(Basis());
	};
	hold({"gas", "right"});
	drive(car, {{"body_model_path", NodePath("../Model")}});
	seconds(0.5);
	EXPECT_TRUE(turned(car, "Wheels/Wheel_F"));
	EXPECT_GT(model->get_rotation().x, 0.01) << "the nose lifts";
	// The right turn tips the model to the left, which is a positive angle round z when the front
	// points along negative z.
	EXPECT_GT(model->get_rotation().z, 0.001) << "it leans out of the corner";
	const Vector3 rear = Object::cast_to<Node3D>(car->get_node_or_null("Wheels/TYRE_R"))->get_basis().get_column(0);
	// The first column is the axle. Rolling turns the wheel round it and leaves it as it is, while
	// steering would swing it away from x.
	EXPECT_NEAR(rear.x, 1, 1e-4) << "only the front wheels steer";
	// Goes before the car is copied, so that the copy doesn't bring a second machine along.
	memdelete(machine);

	// The copy is made after the first drive, so it may carry over what driving left on the car.
	// It still has to find its own wheels and not those of the original.
	Node3D *copy = Object::cast_to<Node3D>(car->duplicate());
	copy->set_position(Vector3(30, 0.51f, 0));
	root->add_child(copy);
	const Basis before = Object::cast_to<Node3D>(car->get_node_or_null("Wheels/Wheel_F"))->get_basis();
	drive(copy);
	seconds(0.31);
	// Compared exactly: not even a small turn may reach the first car while the copy is driven.
	EXPECT_EQ(Object::cast_to<Node3D>(car->get_node_or_null("Wheels/Wheel_F"))->get_basis(), before);
	EXPECT_FALSE(
			Object::cast_to<Node3D>(copy->get_node_or_null("Wheels/Wheel_F"))->get_basis().is_equal_approx(before));
}

TEST_F(DrivingTest, AModelIsPunchedWhileItLeans) {
	floor();
	CharacterBody3D *car = kart();
	Node3D *model = add<Node3D>("Model", car);
	// It is still on when the car is driven for the first time.
	play(Array::make(make("SCPunchAction", {{"node_path", NodePath("../Model")}, {"duration", 0.5}})), {}, car);
	// The punch lasts 0.5 s and has barely begun, so the model has a changed scale at the moment
	// when driving first looks at it.
	run(0.05);
	hold({"gas"});
	drive(car, {{"body_model_path", NodePath("../Model")}});
	run(0.05);
	// Both actions write to the same model in each frame. Leaning must leave the scale to the
	// punch.
	EXPECT_GT(std::abs(model->get_scale().x - 1), 0.01);
	run(1);
	// The punch is over, and the scale must be 1 again. Had driving taken the punched scale for
	// the model's own, it would stay wrong here.
	EXPECT_NEAR(model->get_scale().x, 1, 1e-4);
}

TEST_F(DrivingTest, ACrashMayEndEverything) {
	for (const char *victim : {"Racer", "Machine"}) {
		solid<StaticBody2D>("Cliff", Vector2(25, 0), rectangle(2, 800));
		solid<CharacterBody2D>("Racer", Vector2(), rectangle(3, 2));
		hold({"gas"});
		// The machine is under the root and not under the car, so either can be deleted while the
		// other lives on.
		drive(root, {{"body_path", NodePath("../Racer")}});
		int crashes = 0;
		machine->connect("event_sent", doing([&] {
			crashes++;
			// Runs in the middle of the action's own tick, as the event is sent. After this the
			// car, or the machine with its action, is gone, and the rest of that tick must not
			// touch it.
			memdelete(root->get_node_or_null(victim));
		}),
				Object::CONNECT_ONE_SHOT);
		// The drive goes on well past the crash, so a machine that has lost its car has to get
		// through many more ticks.
		seconds(4);
		EXPECT_EQ(crashes, 1);
		// Which node is left depends on the victim. All that remain go, so that the next round can
		// use the same names.
		for (const char *name : {"Racer", "Machine", "Cliff"}) {
			if (Node *node = root->get_node_or_null(name)) {
				memdelete(node);
			}
		}
	}
	// A machine without its car may have complained, and that isn't what this test judges.
	warnings.clear();
}

} // namespace
