// A step of the world, from the speeds that bodies have to the places that they get. Who touches whom is found in
// motion_touches.cpp.
#include "core/physics/motion.hpp"

#include "core/physics/space.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <numeric>

namespace engine {

using Mode = Body::Mode;

// What the game does between the steps.

void Motion::list(Solid &p_solid) {
	// The flag keeps a body from being listed twice, which would give it two movers in one step.
	if (!p_solid.body->awake_listed && p_solid.body->moves()) {
		p_solid.body->awake_listed = true;
		awake.push_back(&p_solid);
	}
}
void Motion::moved(Solid &p_solid, bool p_came) {
	if (p_solid.body->get_mode() == Mode::RIGID) {
		p_came ? list(p_solid) : p_solid.body->wake();
	} else if (!p_solid.body->in_moved) {
		p_solid.body->in_moved = true;
		carried.push_back(&p_solid);
	}
}
void Motion::changed(Solid &p_solid) {
	p_solid.body->weighed = false;
	// Touches among sleepers aren't looked for in a step.
	const std::vector<Pair *> before = p_solid.body->pairs;
	// Goes through a copy, since drop takes the pair out of the body's own list.
	for (Pair *pair : before) {
		if (!touch(*pair->first, *pair->second)) {
			drop(pair);
		}
	}
}
void Motion::leave(Solid &p_solid) {
	Body &body = *p_solid.body;
	while (!body.pairs.empty()) {
		drop(body.pairs.back());
	}
	// Comes after the pairs are dropped, because drop may put the body into renewed again. A
	// pointer left in one of these lists would outlive the solid.
	for (std::vector<Solid *> *list : {&awake, &carried, &were_carried, &renewed}) {
		std::erase(*list, &p_solid);
	}
	body.awake_listed = body.in_moved = body.records_due = body.was_there = false;
	body.records.clear();
}

// Keeps the id and not the pointer, since the body may have left before tell_sleep runs.
void Motion::note_sleep(const Solid &p_solid) { sleep_news.push_back(p_solid.node->get_instance_id()); }
void Motion::tell_sleep() {
	static const StringName changed("sleeping_state_changed");
	std::vector<uint64_t> news;
	// The signals run game code that may note more sleepers. Those go into the emptied list and
	// wait for the next call, and the loop below isn't disturbed.
	news.swap(sleep_news);
	for (const uint64_t id : news) {
		// Asked anew for each one, since a handler before it may have removed the body.
		if (space.solid_of(id)) {
			ObjectDB::get_instance(id)->emit_signal(changed);
		}
	}
}

void Motion::forget_forces() {
	for (Solid *solid : awake) {
		solid->body->force = solid->body->torque = Point();
	}
}

// Bodies that code moves.

void Motion::wake_around(Solid &p_solid) {
	// First those that touched it where it was, since what they rested on may be gone; then the
	// sleepers that it touches where it is now.
	for (const Pair *pair : p_solid.body->pairs) {
		pair->other(&p_solid)->body->wake();
	}
	for (Solid *near : space.solids_on_way(p_solid.box.grown(solver.touching_gap()))) {
		if (near->body && near->body->is_sleeping() && near != &p_solid && touch(*near, p_solid)) {
			near->body->wake();
		}
	}
}

/// How fast a body was carried. One that was put somewhere and didn't come from anywhere pushes nobody.
void Motion::follow_carried() {
	// One that isn't moved again has stopped. Without this it would go on carrying others at its
	// old speed.
	for (Solid *solid : were_carried) {
		solid->body->moved_by_code = Speed();
	}
	for (Solid *solid : carried) {
		Body &body = *solid->body;
		body.in_moved = false;
		wake_around(*solid);
		const Transform3D &now = solid->placed_at;
		if (body.was_there && body.get_mode() == Mode::KINEMATIC) {
			// Moved by 0.5 in a step of 0.02 seconds, it counts as having a speed of 25.
			body.moved_by_code.along = Point(now.origin - body.was_at.origin) * (1.0 / delta);
			// The transposed basis undoes the old turn, so only the turn since the last step is
			// left.
			const Basis change = now.basis.orthonormalized() * body.was_at.basis.orthonormalized().transposed();
			if (change.determinant() > 0) { // A character that turns round by its scale is mirrored, not turned.
				const Quaternion turned(change);
				body.moved_by_code.turn = Point(turned.get_axis()) * (turned.get_angle() / delta);
			}
		}
		body.was_at = now;
		body.was_there = true;
	}
	were_carried.clear();
	// Who was carried now is looked at again in the next step, to have its speed taken back.
	were_carried.swap(carried);
}

// The step.

void Motion::read_world() {
	// The flag is used as an index: the first row is for 3D, the second for 2D.
	static const String names[2][4] = {{"physics/3d/default_gravity", "physics/3d/default_gravity_vector",
											   "physics/3d/default_linear_damp", "physics/3d/default_angular_damp"},
			{"physics/2d/default_gravity", "physics/2d/default_gravity_vector", "physics/2d/default_linear_damp",
					"physics/2d/default_angular_damp"}};
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	const auto setting = [&](int p_number) { return settings->get_setting(names[flat][p_number]); };
	const Variant down = setting(1);
	world.gravity = (flat ? Point(Vector2(down)) : Point(Vector3(down))) * (double)setting(0);
	world.damp = setting(2);
	world.turn_damp = setting(3);
}

void Motion::start(Solid &p_solid) {
	Body &body = *p_solid.body;
	body.has_stepped = true;
	Mover mover;
	mover.lightness = 1.0 / body.mass;
	body.turning_in_world(p_solid.placed_at.basis, mover.turning);
	mover.centre = Point(p_solid.placed_at.xform(Vector3(body.centre)));
	// The speed before stays as the body brought it, while the free one gets damping, gravity and
	// forces as if nothing were in the way.
	mover.before = mover.free = body.speed;
	Speed &speed = mover.free;
	// Held at 0, since strong damping would otherwise turn the motion round: a damp of 20 over 0.1
	// seconds gives 1 - 2 = -1.
	speed.along = speed.along * std::max(0.0, 1.0 - body.damp.with(world.damp) * delta) +
			(world.gravity * body.gravity_scale + body.force * mover.lightness) * delta;
	speed.turn = speed.turn * std::max(0.0, 1.0 - body.turn_damp.with(world.turn_damp) * delta) +
			mover.turned_by(body.torque) * delta;
	if (!body.can_turn) {
		speed.turn = mover.before.turn = Point();
	}
	// Forces act for one step, so they are used up here.
	body.force = body.torque = Point();
	// A single such speed would spread through the contacts to every body that is touched.
	if (!std::isfinite(speed.along.length() + speed.turn.length())) {
		ERR_PRINT(described(p_solid.node) + " was to move at a speed that is no number. It stops instead.");
		mover.before = mover.free = Speed();
	}
	mover.now = mover.free;
	// Kept as a number and not as a pointer, since the list of movers grows during the step.
	body.mover = (int)solver.movers.size();
	solver.movers.push_back(mover);

	// Others find it wherever it may be in this step.
	body.reach = p_solid.box.with(p_solid.box.moved(speed.along * delta)).grown(solver.touching_gap());
	space.reserve(p_solid, body.reach);
}
void Motion::start_woken() {
	// Goes on where the last call stopped, so that bodies woken in the middle of a step get their
	// movers too, and nobody gets a second one.
	for (; started < awake.size(); started++) {
		start(*awake[started]);
	}
}

void Motion::find_new_places() {
	new_places.clear();
	for (const Solid *solid : awake) {
		const Mover &mover = solver.movers[solid->body->mover];
		// What led adds moves the body in this step only: step copies nothing but now back into
		// the body's speed.
		const Speed speed = {mover.now.along + mover.led.along, mover.now.turn + mover.led.turn};
		if (speed.along.dot(speed.along) == 0.0 && speed.turn.dot(speed.turn) == 0.0) {
			continue;
		}
		Transform3D place = solid->placed_at;
		const double angle = speed.turn.length() * delta;
		if (angle > 0.0) {
			place.basis = Basis(Vector3(speed.turn.normalized()), angle) * place.basis;
			// Many small turns add up rounding errors, which would slowly skew the axes.
			place.basis.orthonormalize();
		}
		const Point centre = mover.centre + speed.along * delta;
		// The body turns around its centre of mass, not its origin. With the centre at (1, 0, 0)
		// and a quarter turn around z, the centre lies at (0, 1, 0) from the origin, so the origin
		// is put that much before it.
		place.origin = Vector3(centre - Point(place.basis.xform(Vector3(solid->body->centre))));
		new_places.push_back({solid->node->get_instance_id(), place});
	}
}

/// Bodies that touch each other fall asleep together, once all of them have been still for long enough.
void Motion::fall_asleep() {
	constexpr double LONG_ENOUGH = 0.5;
	// Speeds in 2D are in pixels, hence the larger limit.
	const double slow = flat ? 2.0 : 0.1, slow_turn = Math::deg_to_rad(8.0);
	std::vector<int> leader(solver.movers.size());
	std::iota(leader.begin(), leader.end(), 0);
	const auto leader_of = [&](int p_one) {
		while (leader[p_one] != p_one) {
			// Shortens the chain on the way up, so later searches are quick.
			p_one = leader[p_one] = leader[leader[p_one]];
		}
		return p_one;
	};
	for (const Solid *solid : awake) {
		for (const Pair *pair : solid->body->pairs) {
			const Solid &other = *pair->other(solid);
			// A floor joins nobody: two crates that lie on it apart from each other fall asleep on
			// their own.
			if (other.body->moves()) {
				leader[leader_of(solid->body->mover)] = leader_of(other.body->mover);
			}
		}
	}
	std::vector<char> restless(leader.size(), false);
	for (const Solid *solid : awake) {
		Body &body = *solid->body;
		const bool still = body.speed.along.length() < slow && body.speed.turn.length() < slow_turn;
		body.still_for = still ? body.still_for + delta : 0.0;
		// One restless body keeps its whole group awake. In a stack of three where the top one
		// still rocks, the lower two stay awake as well.
		if (!body.can_sleep || body.still_for < LONG_ENOUGH) {
			restless[leader_of(body.mover)] = true;
		}
	}
	for (const Solid *solid : awake) {
		if (!restless[leader_of(solid->body->mover)]) {
			solid->body->set_sleeping(true);
		}
	}
}

void Motion::step(double p_delta) {
	delta = p_delta;
	// Has to come before the list is cleaned and used, since it wakes bodies that must take part
	// in this step.
	follow_carried();
	std::erase_if(awake, [](const Solid *p_solid) {
		// The flag goes down together with the entry, so that list can add the body again when it
		// wakes.
		p_solid->body->awake_listed = p_solid->body->moves();
		return !p_solid->body->awake_listed;
	});
	if (!awake.empty()) {
		steps++;
		started = 0;
		read_world();
		solver.begin(delta);
		approaches.clear();
		touches.clear();
		start_woken();
		// Counted by index, since find_contacts may wake sleepers, which are added to the end and
		// need their turn as well.
		for (size_t i = 0; i < awake.size(); i++) {
			find_contacts(*awake[i]);
		}
		solver.hold_apart(0);
		const size_t near = solver.contacts.size();
		// These are met with the speeds that the first round has left. Only the contacts that they
		// add are then held apart in a second round.
		for (const Couple &couple : approaches) {
			meet(couple);
		}
		if (solver.contacts.size() > near) {
			solver.hold_apart(near);
		}
		solver.lead_out();
		// Places follow from the speeds as they are before settle, while the bodies keep those
		// after it.
		find_new_places();
		solver.settle();
		for (Solid *solid : awake) {
			solid->body->speed = solver.movers[solid->body->mover].now;
		}
		// Comes before falling asleep, which groups the bodies by their pairs and must not see
		// those that have ended.
		remember_contacts();
		fall_asleep();
	}
	make_records();
	// Looked up by id, since carrying one body may run game code that removes another.
	for (const NewPlace &moved : new_places) {
		if (Solid *solid = space.solid_of(moved.node)) {
			space.carry(*solid, moved.place);
		}
	}
	new_places.clear();
}

} // namespace engine
