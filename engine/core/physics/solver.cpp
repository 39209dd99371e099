// Speeds with which bodies stay apart; see the header.
#include "core/physics/solver.hpp"

#include <algorithm>

namespace engine {

// Works out once what a push along this way does to the two movers, so that the rounds of `solve`
// get by with dot products. The arms of the contact, and how the movers turn and how light they
// are, have to be set before.
void Contact::Row::aim(const Point &p_way, const Contact &p_contact, const Mover &p_first, const Mover &p_second) {
	way = p_way;
	first_lever = p_contact.first_arm.cross(way);
	second_lever = p_contact.second_arm.cross(way);
	first_turn = p_first.turned_by(first_lever);
	second_turn = p_second.turned_by(second_lever);
	// The speed that a push of one brings between the two here; `mass` is its inverse. Two movers
	// of lightness 1 that don't turn give 2, so a push of 0.5 parts them by 1. Two that can
	// neither move nor turn give 0, and the mass of 0 avoids a division by zero.
	const double ease =
			p_first.lightness + p_second.lightness + first_turn.dot(first_lever) + second_turn.dot(second_lever);
	mass = ease > 0.0 ? 1.0 / ease : 0.0;
}

/// Pixels in the flat world, metres in the other.
Solver::Solver(bool p_flat) :
		flat(p_flat), ways_across(p_flat ? 1 : 2), rest(p_flat ? 0.04 : 0.0005), touch(p_flat ? 0.12 : 0.0015),
		leading_speed(p_flat ? 200.0 : 2.0), nothing(p_flat ? 1e-2 : 1e-4) {}

void Solver::begin(double p_delta) {
	delta = p_delta;
	movers.clear();
	contacts.clear();
}

void Solver::prepare(Contact &r_contact) {
	Mover &first = movers[r_contact.first], &second = movers[r_contact.second];
	const Point &first_arm = r_contact.first_arm, &second_arm = r_contact.second_arm, &normal = r_contact.normal;
	r_contact.apart.aim(normal, r_contact, first, second);

	// Along the way of sliding, so that it is slowed straight.
	const Point sliding = (first.free.at(first_arm) - second.free.at(second_arm)).along(normal);
	Point across = flat ? Point(-normal.y, normal.x, 0) : sliding;
	// Without sliding there is no way to take from it. The axis is chosen so that it can't be
	// parallel to the normal, which would make the cross product vanish.
	if (across.length() < nothing) {
		across = normal.cross(std::abs(normal.x) < 0.5 ? Point(1, 0, 0) : Point(0, 1, 0));
	}
	across = across.normalized();
	r_contact.across[0].aim(across, r_contact, first, second);
	r_contact.across[1].aim(normal.cross(across), r_contact, first, second);

	// Negative once they are nearer than the resting gap. In the flat world a gap of -0.96 gives
	// -1, and with a step of 1/60 the lead asked for is (1 - 0.02) * 0.2 * 60 = 11.76.
	const double distance = r_contact.gap - rest;
	const double hair = 0.5 * rest;
	constexpr double SHARE_LED_OUT = 0.2;
	r_contact.wanted = distance > hair ? -distance / delta : 0.0;
	r_contact.wanted_lead = std::clamp((-distance - hair) * SHARE_LED_OUT / delta, 0.0, leading_speed);
	// The second's motion is taken out of the speed asked for, which leaves a limit for the first
	// alone. `settle` adds the same term back.
	r_contact.second_has_moved &= distance > hair;
	if (r_contact.second_has_moved) {
		r_contact.wanted -= normal.dot(second.now.at(second_arm));
	}

	// A thrown body flies along steps that lie on a parabola. Its height and the mean of its speeds around a step tell how
	// fast it really arrives at the surface, and how fast it must leave to rise as high as it should.
	const auto closing = [&](const Speed &p_first, const Speed &p_second) {
		return normal.dot(p_second.at(second_arm) - p_first.at(first_arm));
	};
	const double before = closing(first.before, second.before), after = closing(first.free, second.free);
	const double gained = after - before;
	r_contact.lasts = before * delta < touch;
	// The square of a speed grows by twice the acceleration times the way. With 3 before and 4
	// after the forces, a distance of 0.2 and a step of 0.1, this is sqrt(12 + 4) = 4. A bounce of
	// 0.5 makes that 2, and `wanted_after` becomes 2 + 0.5 = 2.5.
	const double arrival = std::sqrt(std::max(0.0, before * after + 2.0 * gained * distance / delta));
	const auto force = [&](const Mover &p_mover) {
		return std::abs(normal.dot(p_mover.free.along - p_mover.before.along));
	};
	// A bounce has to beat what one step of forces adds, or a body lying under gravity would keep
	// hopping.
	const bool bounces = before > 0.0 && r_contact.bounce * arrival > std::max(force(first), force(second));
	r_contact.wanted_after = bounces ? r_contact.bounce * arrival + gained * 0.5 : 0.0;

	r_contact.apart.push(first, second, r_contact.push);
	// The rub comes as a vector in the world because the ways across may point elsewhere than in
	// the last step.
	for (int i = 0; i < ways_across; i++) {
		r_contact.rubs[i] = r_contact.rub.dot(r_contact.across[i].way);
		r_contact.across[i].push(first, second, r_contact.rubs[i]);
	}
}

// The rub goes first, limited by the push known so far, and the push has the last word. Limits
// apply to the totals and not to the changes, so a later round can take back what an earlier one
// gave.
bool Solver::improve(Contact &r_contact, Mover &r_first, Mover &r_second) const {
	double rubs[2] = {};
	for (int i = 0; i < ways_across; i++) {
		rubs[i] = r_contact.rubs[i] - r_contact.across[i].mass * r_contact.across[i].speed(r_first.now, r_second.now);
	}
	const double most = r_contact.friction * r_contact.push;
	const double size = std::sqrt(rubs[0] * rubs[0] + rubs[1] * rubs[1]);
	// Both rubs shrink by the same share, which keeps their direction. Rubs of 3 and 4 have size
	// 5; friction 0.5 and a push of 5 allow 2.5, so they become 1.5 and 2.
	const double kept = size > most ? most / size : 1.0;
	double change = 0.0;
	for (int i = 0; i < ways_across; i++) {
		const double more = rubs[i] * kept - r_contact.rubs[i];
		r_contact.across[i].push(r_first, r_second, more);
		r_contact.rubs[i] += more;
		change += std::abs(more);
	}

	const double missing = r_contact.wanted - r_contact.apart.speed(r_first.now, r_second.now);
	const double push = std::max(0.0, r_contact.push + r_contact.apart.mass * missing);
	r_contact.apart.push(r_first, r_second, push - r_contact.push);
	change += std::abs(push - r_contact.push);
	r_contact.push = push;
	// Times the greater lightness, a change of push becomes a change of speed, which is what
	// `nothing` measures.
	return change * std::max(r_first.lightness, r_second.lightness) > nothing;
}

template <typename F>
void Solver::solve(int p_most_rounds, F p_improve) {
	for (Mover &mover : movers) {
		mover.stirred_in = 0;
	}
	bool stirred = true;
	for (int round = 1; round <= p_most_rounds && stirred; round++) {
		stirred = false;
		// To and fro, so that a push gets through a whole stack.
		for (size_t i = 0; i < contacts.size(); i++) {
			Contact &contact = contacts[round % 2 ? i : contacts.size() - 1 - i];
			Mover &first = movers[contact.first], &second = movers[contact.second];
			// A contact whose movers were left alone in this round and the last would find nothing
			// new. The marks start at 0, so the first round takes every contact.
			const bool may_have_changed = std::max(first.stirred_in, second.stirred_in) >= round - 1;
			if (may_have_changed && p_improve(contact, first, second)) {
				first.stirred_in = second.stirred_in = round;
				stirred = true;
			}
		}
	}
}

void Solver::solve_speeds() {
	constexpr int MOST_ROUNDS = 40;
	solve(MOST_ROUNDS,
			[&](Contact &r_contact, Mover &r_first, Mover &r_second) { return improve(r_contact, r_first, r_second); });
}

void Solver::hold_apart(size_t p_first_new) {
	for (size_t i = p_first_new; i < contacts.size(); i++) {
		prepare(contacts[i]);
	}
	solve_speeds();
}

void Solver::lead_out() {
	constexpr int MOST_ROUNDS = 10;
	solve(MOST_ROUNDS, [&](Contact &r_contact, Mover &r_first, Mover &r_second) {
		const double missing = r_contact.wanted_lead - r_contact.apart.speed(r_first.led, r_second.led);
		const double lead = std::max(0.0, r_contact.lead + r_contact.apart.mass * missing);
		const double change = lead - r_contact.lead;
		r_contact.apart.push(r_first, r_second, change, &Mover::led);
		r_contact.lead = lead;
		return std::abs(change) * std::max(r_first.lightness, r_second.lightness) > nothing;
	});
}

void Solver::settle() {
	bool something_arrived = false;
	for (Contact &contact : contacts) {
		const Mover &first = movers[contact.first], &second = movers[contact.second];
		double speed = contact.apart.speed(first.now, second.now);
		if (contact.second_has_moved) {
			speed += contact.normal.dot(second.now.at(contact.second_arm));
		}
		contact.touches = contact.gap + speed * delta <= touch;
		// Whoever had to push has arrived, so the limit on coming nearer gives way to rest or
		// bounce.
		if (contact.push > 0.0 && contact.wanted != contact.wanted_after) {
			contact.wanted = contact.wanted_after;
			something_arrived = true;
		}
	}
	if (something_arrived) {
		solve_speeds();
	}
	for (Contact &contact : contacts) {
		// In the flat world `rubs[1]` stays 0, so the second way adds nothing.
		contact.rub = contact.across[0].way * contact.rubs[0] + contact.across[1].way * contact.rubs[1];
	}
}

} // namespace engine
