// The Drive kind; see the header.
#include "kinds/physics/drive.h"

void SCDriveAction::_bind_methods() {
	using K = SCDriveAction;
	const auto only_3d = [](const K &k) { return !shown_on_2d(&k); };
	about<K>("Drive a car, a kart, a boat or a tank with the keys or a gamepad. It speeds up, slows down and reverses, "
			 "and it steers, turning more the faster it goes and the right way round when reversing. On a "
			 "VehicleBody3D, the engine's own car with wheels, it works the engine, the brake and the steering. On a "
			 "CharacterBody2D or CharacterBody3D it drives the arcade way, as a top-down racer or a kart does, and "
			 "turns the wheel models the car came with. Such a car is stopped by a cone or a box as by a wall. To have "
			 "it knock them over, give them a layer of their own that isn't in the car's Collision Mask, and put the "
			 "car's layer into theirs. A VehicleBody3D that rolls over in corners needs its weight lower: set its "
			 "Center Of Mass Mode to Custom, and Center Of Mass to 0.3 below its middle. A boat in 3D sinks without a "
			 "Swim beside this. A car that leaves at one edge and comes in at the other keeps its speed if this stands "
			 "in a state around. Whoever walks out of a shop that he has driven into finds his car still driven: have "
			 "the shop's door send it the event that ends this, above Change Scene. It never holds its state up.");
	setting<&K::body_path>(
			"The vehicle. Leave empty for Self, the node this Machine works on. Its front, where a VehicleBody3D has "
			"the wheels that steer, is toward minus Z in 3D, and toward plus X in 2D. Cars that were made for scripts, "
			"such as those of Godot's examples, have it toward plus Z: turn the model below the body round by 180°, "
			"and let the wheels at the other end steer.");
	setting<&K::accelerate_input>("The control for speeding up. A trigger pulled half way is half the throttle.");
	setting<&K::reverse_input>("The control for braking, and for reversing once it has stopped.");
	setting<&K::left_input>("The control for steering left.");
	setting<&K::right_input>("The control for steering right.");
	setting<&K::top_speed>(SC::distance(),
			"The fastest it goes forward, in metres per second in 3D or pixels per second in 2D. Reversing tops out at "
			"half of it. A VehicleBody3D is held to it too.");
	setting<&K::acceleration>(SC::distance(),
			"How quickly a character body gets up to speed, and slows when nothing is pressed, in speed gained per "
			"second. Braking is twice as quick at the default Brake Strength. A VehicleBody3D uses Engine Force "
			"instead.");
	setting<&K::turn_speed>(range("0,720,1,or_greater,suffix:°,hide_slider"),
			"How quickly a character body turns at full lock, in degrees per second. Standing still it does not turn "
			"at all.");
	setting<&K::turn_at_top_speed>(range("0,1,0.01,hide_slider"),
			"How much of Turn Speed is left at Top Speed, as a share, for a character body. 1 turns as sharply flat "
			"out as at a crawl; 0.5 halves it, so a fast corner needs the brakes or the handbrake. The cut eases in "
			"from a third of Top Speed.");
	setting<&K::engine_force>(range("0,2000,1,or_greater,hide_slider"),
			"How hard the engine of a VehicleBody3D pulls. Heavier vehicles need more.")
			.shown_if(only_3d);
	setting<&K::steering_degrees>(range("0,90,0.1,suffix:°,hide_slider"),
			"How far the front wheels turn at full lock, in degrees. A VehicleBody3D steers by it; an arcade car turns "
			"by Turn Speed and only shows it on its wheels.")
			.shown_if(only_3d);
	setting<&K::handbrake_input>("The control for the handbrake. Empty means the car has none at all.");
	setting<&K::grip>(range("0,10,0.01,or_greater,hide_slider"),
			"How quickly a 3D arcade car turns to point where it is going, in turns a second. High keeps it on rails; "
			"lower lets the back drift wide in a fast corner.")
			.shown_if(only_3d);
	setting<&K::handbrake_grip>(range("0,10,0.01,or_greater,hide_slider"),
			"The same while the handbrake is pulled. Small numbers let the back step right out, the way a rally car "
			"takes a hairpin.")
			.shown_if(only_3d);
	setting<&K::brake_strength>(range("0,10,0.01,or_greater,hide_slider"),
			"How much harder the brake is than the accelerator. 2 stops it twice as quickly as it gets going. Higher "
			"suits something light and grippy.");
	setting<&K::sideways_scrub>(range("0,10,0.01,or_greater,hide_slider"),
			"How quickly going sideways scrubs speed off a 3D arcade car. This decides what a slide costs, not the "
			"handbrake. Higher and a drift kills the speed, lower and the car carries its momentum through.")
			.shown_if(only_3d);
	setting<&K::handbrake_turn>(range("0,10,0.01,or_greater,hide_slider"),
			"How much more an arcade car turns while the handbrake is pulled. 0 turns no faster than usual; higher "
			"throws the tail out harder.");
	setting<&K::body_model_path>(
			"The car's body model, which leans in corners and dips under braking on an arcade car, as a body does on "
			"its springs. Empty leans nothing. A VehicleBody3D leans by itself.")
			.shown_if(only_3d);
	setting<&K::lean_degrees>(range("0,45,0.1,suffix:°,hide_slider"),
			"How far the body model of an arcade car leans in a hard corner, in degrees. It dips half as far under "
			"hard braking. 0 keeps it rigid.")
			.shown_if(only_3d);
	setting<&K::store_speed_in>(
			"Store its speed in this variable, forward positive and backward negative, for a speedometer. Empty stores "
			"nothing.");
	setting<&K::store_slide_in>(
			"Store how far sideways it is sliding, 0 going straight and 1 fully sideways, for tyre smoke and marks. A "
			"3D car only, because a 2D car goes the way it points. Empty stores nothing.")
			.shown_if(only_3d);
	setting<&K::pull>(range("-1,1,0.01,hide_slider"),
			"Steering that the car does by itself, from -1 hard left to 1 hard right, on top of the driver's, such as "
			"a puncture pulling to one side, a crosswind or a bent track rod. 0 runs straight. Read it from a variable "
			"and damage can set it.");
	setting<&K::crash_share>(range("0,1,0.01,hide_slider"),
			"How much speed it has to lose in one hit for it to count as a crash, as a share of Top Speed. 0.25 is a "
			"quarter of it. Brushing or scraping along a wall is not a crash; running into a tree is.");
	setting<&K::crash_event>(
			"Event sent when it crashes, meaning it loses Crash Share of its top speed at once. Empty sends nothing.");
	setting<&K::store_crash_in>(
			"Store how much speed the last crash took off, in metres per second in 3D or pixels per second in 2D, for "
			"damage that grows with how hard it hit. Empty stores nothing.");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("speed"), &K::speed);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("last_speed"), &K::last_speed);
	ClassDB::bind_method(D_METHOD("_warn_drive", "m", "index", "which", "body"), &K::_warn_drive);
}

String SCDriveAction::_summary() const { return vformat("Drive at up to %s", number(top_speed)); }

void SCDriveAction::_warn_drive(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_BODY) {
		complain(m, index, "there is no vehicle at Body to drive. Pick one, or leave it empty for Self.");
	} else if (which == NOT_A_VEHICLE && body) {
		complain(m, index,
				"%s is a %s, and Drive drives a VehicleBody3D, a CharacterBody2D or a CharacterBody3D, so it does not "
				"move. Pick one of those under Body.",
				name_of(body), body->get_class());
	}
}
