// Lets the bodies of a world fall, push each other and come to rest, step by step.
//
// Only bodies that are awake are looked at. Those that have been still for a while fall asleep with all that they touch;
// what touches a sleeper in a step wakes it.
#pragma once

#include "core/physics/body.hpp"
#include "core/physics/touching.hpp"

#include <memory>

namespace engine {

class Space;

/// Two bodies that touched in the last step, the first of them a rigid one.
struct Pair {
	struct Memory {
		/// Which of their shapes touched.
		const Convex *first_part;
		const Convex *second_part;
		Point place;
		Point normal;
		/// From the first one's centre, by which it is known again in the next step.
		Point arm;
		double gap;
		Point first_speed;
		Point second_speed;
		/// What the point did, as forces.
		double push;
		Point rub;
		/// Two new points may lie near the same old one, which counts once.
		bool is_used;
	};
	Solid *first = nullptr;
	Solid *second = nullptr;
	std::vector<Memory> points;
	uint64_t seen_in = 0;

	Solid *other(const Solid *p_one) const { return p_one == first ? second : first; }
	bool touched_with(const Convex *p_part, const Convex *p_other_part) const;
};

class Motion {
public:
	Motion(Space &p_space, bool p_flat) : space(p_space), flat(p_flat), solver(p_flat) {}

	/// Moves all bodies on by some seconds. Their nodes are told of their new places last, since that may run game code.
	void step(double p_delta);
	/// For a frame in which nothing moves: forces act in one step or not at all.
	void forget_forces();

	/// To be called when a body has come to life in any way.
	void list(Solid &p_solid);
	/// When code has put a body elsewhere, or it has just come.
	void moved(Solid &p_solid, bool p_came);
	/// When a body has other shapes or layers.
	void changed(Solid &p_solid);
	void leave(Solid &p_solid);
	/// The body's records have to be made anew, though it may be asleep.
	void renew_records(Solid &p_solid);
	/// Sends `sleeping_state_changed`.
	void note_sleep(const Solid &p_solid);
	void tell_sleep();

private:
	/// A shape of each of two bodies.
	struct Couple {
		Solid *first;
		Solid *second;
		const Convex *first_part;
		const Convex *second_part;
	};
	struct World {
		Point gravity;
		double damp;
		double turn_damp;
	};

	Space &space;
	const bool flat;
	Solver solver;
	uint64_t steps = 0;
	double delta = 0.0;
	World world;
	std::vector<Solid *> awake;
	size_t started = 0;
	/// Bodies that code has moved since the last step, and those that it had moved in the step before.
	std::vector<Solid *> carried;
	std::vector<Solid *> were_carried;
	std::vector<Solid *> renewed;
	std::vector<uint64_t> sleep_news;
	/// Those that don't lie against each other yet, but may meet in this step.
	std::vector<Couple> approaches;
	/// What each of the solver's contacts is between.
	struct Touch {
		Pair *pair;
		const Convex *first_part;
		const Convex *second_part;
	};
	std::vector<Touch> touches;
	std::vector<std::unique_ptr<Pair>> pairs;
	std::vector<Pair *> unused;
	struct NewPlace {
		uint64_t node;
		Transform3D place;
	};
	std::vector<NewPlace> new_places;

	/// A little inside each other, or what slides over a floor would run into its next tile.
	double meeting_gap() const { return solver.resting_gap() * -0.5; }

	void read_world();
	void follow_carried();
	void wake_around(Solid &p_solid);
	bool touch(const Solid &p_first, const Solid &p_second) const;

	void start(Solid &p_solid);
	void start_woken();
	void find_contacts(Solid &p_solid);
	void meet(const Couple &p_couple);
	/// The first comes nearer by that way until they touch.
	void add_contacts(const Couple &p_couple, const TouchingSide &p_side, const Point &p_approach);
	/// What a touching point did in the last step; null for a new one.
	Pair::Memory *known_point(Pair &p_pair, const Point &p_arm, const Point &p_normal) const;
	int mover_for(const Solid &p_solid, bool p_is_pushed);

	void find_new_places();
	void remember_contacts();
	void fall_asleep();
	void make_records();
	void make_records_of(Solid &p_solid);

	/// Null when they didn't touch in the last step.
	Pair *known_pair(const Solid &p_first, const Solid &p_second) const;
	Pair *pair_between(Solid &p_first, Solid &p_second);
	void drop(Pair *p_pair);
};

} // namespace engine
