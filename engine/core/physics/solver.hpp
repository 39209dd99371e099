// Finds the speeds with which bodies that touch neither run into each other nor slip more than they should.
//
// Every touching point pushes and rubs until all of them are content, one after the other, over and over; a point begins
// with what it did in the last step. At first bodies may still come as near as they are apart: with these speeds they are
// moved. Then those that arrived come to rest or bounce, and that is what they are left with. What leads bodies out of
// each other is reckoned apart, so that it moves them without adding to their speed.
#pragma once

#include "core/physics/convex.hpp"

namespace engine {

/// How something moves and turns about its centre of mass.
struct Speed {
	Point along;
	Point turn;

	/// Of a point of it that lies off the centre.
	Point at(const Point &p_arm) const { return along + turn.cross(p_arm); }
};

struct Mover {
	Point centre;
	/// Before this step's forces, after them, and as the solver has it.
	Speed before;
	Speed free;
	Speed now;
	/// Leads it out of what it is in.
	Speed led;
	/// One over the mass; 0 can't be pushed.
	double lightness = 0.0;
	/// Row by row, how a push at a lever turns it.
	Point turning[3];
	/// The last round of solving in which anything changed its speed.
	int stirred_in = 0;

	Point turned_by(const Point &p_push) const {
		return {turning[0].dot(p_push), turning[1].dot(p_push), turning[2].dot(p_push)};
	}
};

/// Where two movers touch or will touch in this step.
class Contact {
public:
	int first = 0;
	int second = 0;
	/// The way in which the first is pushed off the second.
	Point normal;
	Point place;
	/// From their centres to that place, once they are there.
	Point first_arm, second_arm;
	double gap = 0.0;
	double friction = 0.0;
	double bounce = 0.0;
	/// Code has moved the second already. As long as there is a gap, only the first comes nearer.
	bool second_has_moved = false;
	/// What the point did so far in this step. To begin with, what it did in the last.
	double push = 0.0;
	Point rub;
	/// Known afterwards: whether they really touched, and rather lay there than arrived just now.
	bool touches = false;
	bool lasts = false;

private:
	friend class Solver;
	/// One way in which the movers push each other.
	struct Row {
		Point way;
		Point first_lever, second_lever;
		Point first_turn, second_turn;
		double mass = 0.0;

		void aim(const Point &p_way, const Contact &p_contact, const Mover &p_first, const Mover &p_second);
		double speed(const Speed &p_first, const Speed &p_second) const {
			return way.dot(p_first.along - p_second.along) + first_lever.dot(p_first.turn) -
					second_lever.dot(p_second.turn);
		}
		void push(Mover &r_first, Mover &r_second, double p_by, Speed Mover::*p_speed = &Mover::now) const {
			(r_first.*p_speed).along += way * (p_by * r_first.lightness);
			(r_first.*p_speed).turn += first_turn * p_by;
			(r_second.*p_speed).along += way * (-p_by * r_second.lightness);
			(r_second.*p_speed).turn += second_turn * -p_by;
		}
	};
	Row apart;
	Row across[2];
	double rubs[2] = {};
	/// The speed apart that is asked for now, and once they have arrived.
	double wanted = 0.0;
	double wanted_after = 0.0;
	/// What leads the two out of each other, and how fast it should.
	double lead = 0.0;
	double wanted_lead = 0.0;
};

class Solver {
public:
	std::vector<Mover> movers;
	std::vector<Contact> contacts;

	explicit Solver(bool p_flat);
	/// Bodies lie this far apart, and touch while they are nearer than that.
	double resting_gap() const { return rest; }
	double touching_gap() const { return touch; }

	void begin(double p_delta);
	/// Takes in the contacts from this one on and finds speeds with which nobody runs into anybody.
	void hold_apart(size_t p_first_new);
	void lead_out();
	/// Finds the speeds that movers are left with.
	void settle();

private:
	const bool flat;
	/// How many ways there are to slip.
	const int ways_across;
	const double rest;
	const double touch;
	/// The most that bodies which are inside each other are led out by, and the difference in speed that is as good as
	/// none.
	const double leading_speed;
	const double nothing;
	double delta = 0.0;

	void prepare(Contact &r_contact);
	/// Improves contact after contact until nothing changes any more. The call answers whether it changed anything.
	template <typename F>
	void solve(int p_most_rounds, F p_improve);
	void solve_speeds();
	bool improve(Contact &r_contact, Mover &r_first, Mover &r_second) const;
};

} // namespace engine
