// What a solid body is besides its shapes: how heavy it is, how it moves and what it touches. Nodes and the solver share
// these values, so that a change counts at once and nothing is written back over it.
#pragma once

#include "core/physics/solver.hpp"

#include <godot_cpp/classes/physics_material.hpp>

namespace engine {

using namespace godot;

class Solid;
struct Pair;

/// Slows a body down, beside what the project does or instead of it.
struct Damp {
	double strength = 0.0;
	bool replaces = false;

	double with(double p_of_project) const { return replaces ? strength : strength + p_of_project; }
};

/// What a body remembers of a touching point.
struct TouchRecord {
	uint64_t other = 0;
	Point place;
	/// The way in which the body is pushed.
	Point normal;
	/// At this place, before the touch changed them.
	Point speed;
	Point other_speed;
	double gap = 0.0;
};

class Body {
public:
	/// Numbered as the physics server numbers them.
	enum class Mode { STATIC, KINEMATIC, RIGID };

	double mass = 1.0;
	/// As the game sets it; what is 0 follows from the shapes.
	Point own_inertia;
	double gravity_scale = 1.0;
	Damp damp;
	Damp turn_damp;
	bool can_turn = true;
	Ref<PhysicsMaterial> material;
	/// Moves what lies on it, as a conveyor belt does.
	Point belt_speed;
	int most_records = 0;

	explicit Body(Solid &p_solid) : solid(p_solid) {}
	~Body();

	void set_mode(Mode p_mode);
	Mode get_mode() const { return held ? Mode::STATIC : mode; }
	/// Stands still as long as its node can't process.
	void hold(bool p_held);

	/// Of a rigid body.
	const Speed &get_speed() const { return speed; }
	void set_speed(const Speed &p_speed);
	/// How it carries what stands on it, whoever moves it.
	Speed carries() const;
	/// Changes the speed at once.
	void push(const Point &p_impulse);
	void twist(const Point &p_impulse);
	/// Act in the next step.
	void pull(const Point &p_force);
	void turn(const Point &p_torque);

	bool is_in_world() const;
	/// The physics moves it: it is rigid and awake.
	bool moves() const { return is_in_world() && get_mode() == Mode::RIGID && !sleeping; }
	void wake();
	void set_sleeping(bool p_sleeping);
	bool is_sleeping() const { return sleeping; }
	void set_can_sleep(bool p_can);
	bool get_can_sleep() const { return can_sleep; }

	/// About the axes of its node.
	Point inertia();
	/// In the flat world the inertia is known from the first step on.
	bool knows_inertia() const;
	const std::vector<TouchRecord> &get_records() const { return records; }

	/// What scripts read its touches through; made when first asked for, and freed with the body.
	Object *direct_state = nullptr;

private:
	friend class Motion;
	Solid &solid;
	Mode mode = Mode::STATIC;
	bool held = false;
	Speed speed;
	Point force;
	Point torque;
	bool sleeping = false;
	bool can_sleep = true;
	/// For how many seconds it has been all but still.
	double still_for = 0.0;

	/// Of one kilogram: where its centre is and how hard it is to turn, about the node's own axes.
	bool weighed = false;
	bool has_stepped = false;
	Point centre;
	Basis spread;

	/// How code moved it in this step, from where it was after the last one.
	Speed moved_by_code;
	Transform3D was_at;
	bool was_there = false;
	bool in_moved = false;

	/// Its number among this step's movers.
	int mover = -1;
	bool awake_listed = false;
	Box reach;
	std::vector<Pair *> pairs;
	std::vector<TouchRecord> records;
	bool records_due = false;

	void weigh();
	void turning_in_world(const Basis &p_turned, Point (&r_rows)[3]);
};

} // namespace engine
