// How heavy a body is, and what the game does to it.
#include "core/physics/body.hpp"

#include "core/physics/space.hpp"

#include <godot_cpp/core/object.hpp>

namespace engine {

// Keeps a body's mode, sleep and speed, and works out how its mass resists turning. Setting a
// speed or adding an impulse, force or torque ends in wake(), which restarts the still time and
// lists the solid with its space's motion. push() and twist() change the speed at once, while
// pull() and turn() only add to sums. weigh() finds centre and spread for one kilogram; inertia()
// scales that by the mass, and turning_in_world() inverts it for twist().
Body::~Body() {
	if (direct_state) {
		memdelete(direct_state);
	}
}

void Body::set_mode(Mode p_mode) {
	// Whoever changes the mode to and fro puts the body somewhere without pushing others on the way.
	was_there = false;
	if (mode == p_mode) {
		return;
	}
	mode = p_mode;
	if (mode == Mode::RIGID) {
		wake();
	} else {
		speed = Speed();
	}
	solid.changed();
}
void Body::hold(bool p_held) {
	// The mode itself stays stored, and get_mode() answers STATIC until the body is let go.
	held = p_held;
	solid.space().motion.list(solid);
}

// A sleeping or held rigid body takes the second way too, so its belt counts only while the
// physics doesn't move it.
Speed Body::carries() const { return moves() ? speed : Speed{moved_by_code.along + belt_speed, moved_by_code.turn}; }
void Body::set_speed(const Speed &p_speed) {
	speed = p_speed;
	wake();
}
void Body::push(const Point &p_impulse) {
	speed.along += p_impulse * (1.0 / mass);
	wake();
}
void Body::twist(const Point &p_impulse) {
	// While the inertia isn't known, the impulse is dropped and the body only wakes.
	if (knows_inertia()) {
		Mover mover;
		turning_in_world(is_in_world() ? solid.place().basis : Basis(), mover.turning);
		speed.turn += mover.turned_by(p_impulse);
	}
	wake();
}
void Body::pull(const Point &p_force) {
	force += p_force;
	wake();
}
void Body::turn(const Point &p_torque) {
	torque += p_torque;
	wake();
}

bool Body::is_in_world() const { return solid.is_in_world(); }
void Body::wake() {
	still_for = 0.0;
	if (sleeping) {
		sleeping = false;
		solid.space().motion.note_sleep(solid);
	}
	solid.space().motion.list(solid);
}
void Body::set_sleeping(bool p_sleeping) {
	if (!p_sleeping) {
		wake();
	} else if (!sleeping) {
		sleeping = true;
		speed = Speed();
		solid.space().motion.note_sleep(solid);
	}
}
void Body::set_can_sleep(bool p_can) {
	can_sleep = p_can;
	if (!p_can) {
		wake();
	}
}

// Mass.

namespace {

/// How hard a shape of one kilogram is to turn about its own middle. What isn't round counts as a box.
Vector3 spread_of(const Convex &p_shape, const Vector3 &p_size, bool p_flat) {
	// A single point with a radius is round, and its box is as wide as its diameter. With a
	// diameter of 2, a disc gets 4 / 8 = 0.5 and a ball 4 / 10 = 0.4.
	const Vector3 squares = p_size * p_size;
	if (p_shape.points.size() == 1) {
		return p_flat ? Vector3(1, 1, squares.x / 8.0f) : Vector3(1, 1, 1) * (squares.x / 10.0f);
	}
	return Vector3(squares.y + squares.z, squares.x + squares.z, squares.x + squares.y) / 12.0f;
}

} // namespace

/// The mass lies in the shapes by their size.
void Body::weigh() {
	struct Piece {
		double share;
		Vector3 middle;
		Basis spread;
	};
	weighed = true;
	std::vector<Piece> pieces;
	double whole = 0.0;
	Vector3 middle;
	for (const ShapeOwner &owner : solid.get_owners()) {
		for (size_t i = 0; i < owner.shapes.size() && !owner.disabled; i++) {
			const Convex shape = ShapeAccess::outline_of(owner.shapes[i]).placed(Transform3D());
			// The scale goes into the size, so the basis below may only turn. Mirroring makes a
			// scale negative, hence abs().
			const Vector3 size = Vector3(shape.box.high - shape.box.low) * owner.place.basis.get_scale().abs();
			const Basis turned = owner.place.basis.orthonormalized();
			const double share = size.x * size.y * (solid.flat ? 1.0 : size.z);
			const Vector3 own_middle = owner.place.xform(Vector3((shape.box.low + shape.box.high) * 0.5));
			pieces.push_back({share, own_middle,
					turned * Basis::from_scale(spread_of(shape, size, solid.flat)) * turned.transposed()});
			whole += share;
			middle += own_middle * share;
		}
	}
	centre = Point();
	spread = Basis::from_scale(Vector3());
	// Without any enabled shape of some size, centre and spread stay zero, and nothing is divided
	// by zero.
	if (whole <= 0.0) {
		return;
	}
	middle /= whole;
	centre = Point(middle);
	for (const Piece &piece : pieces) {
		const Vector3 arm = piece.middle - middle;
		const float share = piece.share / whole;
		for (int row = 0; row < 3; row++) {
			for (int column = 0; column < 3; column++) {
				// Moves each piece's spread from its own middle to the common one. Shares of 1 and
				// 3 at x = 0 and x = 4 have their middle at 3; the arms of -3 and 1 add 0.25 * 9 +
				// 0.75 * 1 = 3 about y and z, and nothing about x.
				const float farther = (row == column ? arm.length_squared() : 0.0f) - arm[row] * arm[column];
				spread.rows[row][column] += share * (piece.spread.rows[row][column] + farther);
			}
		}
	}
}

Point Body::inertia() {
	if (!weighed) {
		weigh();
	}
	const auto about = [&](double p_own, int p_axis) {
		return p_own > 0.0 ? p_own : spread.rows[p_axis][p_axis] * mass;
	};
	return {about(own_inertia.x, 0), about(own_inertia.y, 1), about(own_inertia.z, 2)};
}
bool Body::knows_inertia() const { return !solid.flat || has_stepped || own_inertia.z > 0.0; }

void Body::turning_in_world(const Basis &p_turned, Point (&r_rows)[3]) {
	const Point about = inertia();
	std::fill_n(r_rows, 3, Point());
	// Rows left at zero mean that no impulse turns the body.
	if (!can_turn || about.z <= 0.0) {
		return;
	}
	if (solid.flat) {
		r_rows[2].z = 1.0 / about.z;
		return;
	}
	Basis all = spread;
	for (int row = 0; row < 3; row++) {
		all.rows[row] *= mass;
		// Values set by the game replace only the diagonal; the rest still comes from the shapes.
		all.rows[row][row] = about.dot(Point(row == 0, row == 1, row == 2));
	}
	if (all.determinant() == 0.0f) {
		return;
	}
	// Inverts about the node's axes, then turns the result into the world's. The transposed basis
	// undoes p_turned only if that is a pure rotation.
	const Basis turning = p_turned * all.inverse() * p_turned.transposed();
	for (int row = 0; row < 3; row++) {
		r_rows[row] = Point(turning.rows[row]);
	}
}

} // namespace engine
