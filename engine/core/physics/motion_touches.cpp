// Who touches whom in a step, what bodies remember of it, and what they tell the game.
#include "core/physics/motion.hpp"

#include "core/physics/crossing.hpp"
#include "core/physics/space.hpp"

#include <algorithm>

namespace engine {

// Pairs.

static bool pushes(const Solid &p_pusher, const Solid &p_pushed) { return p_pushed.mask & p_pusher.layer; }

bool Motion::touch(const Solid &p_first, const Solid &p_second) const {
	return p_first.may_meet(p_second) && p_first.overlaps(p_second, solver.touching_gap());
}

// Asks in both orders, since the two bodies may have changed roles since the pair was made.
bool Pair::touched_with(const Convex *p_part, const Convex *p_other_part) const {
	return std::any_of(points.begin(), points.end(), [&](const Memory &p_point) {
		return (p_point.first_part == p_part && p_point.second_part == p_other_part) ||
				(p_point.first_part == p_other_part && p_point.second_part == p_part);
	});
}

Pair *Motion::known_pair(const Solid &p_first, const Solid &p_second) const {
	// A pair stands in the lists of both bodies, so either one's list will do.
	for (Pair *pair : p_first.body->pairs) {
		if (pair->other(&p_first) == &p_second) {
			return pair;
		}
	}
	return nullptr;
}
Pair *Motion::pair_between(Solid &p_first, Solid &p_second) {
	if (Pair *known = known_pair(p_first, p_second)) {
		if (known->first != &p_first) {
			std::swap(known->first, known->second);
			// Normals and arms are told from the first one's side and would be wrong after the
			// swap. The contacts start without memory for this step.
			known->points.clear();
		}
		return known;
	}
	// Pairs are owned by one list and used again after a drop. Each has its own memory, so
	// pointers to it stay valid while the list grows.
	if (unused.empty()) {
		pairs.push_back(std::make_unique<Pair>());
		unused.push_back(pairs.back().get());
	}
	Pair *pair = unused.back();
	unused.pop_back();
	pair->first = &p_first;
	pair->second = &p_second;
	pair->seen_in = 0;
	p_first.body->pairs.push_back(pair);
	p_second.body->pairs.push_back(pair);
	return pair;
}
void Motion::drop(Pair *p_pair) {
	for (Solid *solid : {p_pair->first, p_pair->second}) {
		std::erase(solid->body->pairs, p_pair);
		// Both bodies have lost a touch, so what they told the game about it is out of date.
		renew_records(*solid);
	}
	p_pair->points.clear();
	unused.push_back(p_pair);
}

// Contacts.

int Motion::mover_for(const Solid &p_solid, bool p_is_pushed) {
	const Body &body = *p_solid.body;
	const bool moves = body.moves();
	// Only a body that heeds the other takes part with its own mover. Otherwise the solver gets an
	// extra one, and whatever it does to that never reaches the body.
	if (moves && p_is_pushed) {
		return body.mover;
	}
	Mover unmoved;
	if (moves) {
		const Mover &own = solver.movers[body.mover];
		unmoved.centre = own.centre;
		// The extra mover has the speed with which the body came into the step.
		unmoved.before = unmoved.free = unmoved.now = own.before;
	} else {
		unmoved.centre = Point(p_solid.placed_at.origin);
		unmoved.before = unmoved.free = unmoved.now = body.carries();
	}
	// Added only after own has been read, since the list may move in memory when it grows.
	solver.movers.push_back(unmoved);
	return (int)solver.movers.size() - 1;
}

/// Both surfaces have a say: a smooth one lets the other slip, and bounces add up.
static void set_surface(const Body &p_first, const Body &p_second, Contact &r_contact) {
	double friction = 1e300, bounce = 0.0;
	for (const Body *body : {&p_first, &p_second}) {
		const PhysicsMaterial *material = body->material.ptr();
		const double own_friction = material ? material->get_friction() : 1.0;
		const double own_bounce = material ? material->get_bounce() : 0.0;
		// Roughness is marked by a minus, so the smaller number wins in each case: 1 and 0.3 give
		// 0.3, but a rough 0.8 against 0.3 gives -0.8, and so 0.8.
		friction = std::min(friction, material && material->is_rough() ? -own_friction : own_friction);
		// An absorbent surface takes its bounce away from the other's: 0.7 against an absorbent
		// 0.5 leaves 0.2.
		bounce += material && material->is_absorbent() ? -own_bounce : own_bounce;
	}
	r_contact.friction = std::abs(friction);
	r_contact.bounce = std::clamp(bounce, 0.0, 1.0);
}

Pair::Memory *Motion::known_point(Pair &p_pair, const Point &p_arm, const Point &p_normal) const {
	constexpr double SAME_WAY = 0.9;
	Pair::Memory *known = nullptr;
	// The limit shrinks with each find, so the nearest point wins, and none when all are too far
	// off or face another way.
	double nearest = 20.0 * solver.touching_gap();
	for (Pair::Memory &point : p_pair.points) {
		const double distance = (point.arm - p_arm).length();
		if (distance < nearest && !point.is_used && point.normal.dot(p_normal) > SAME_WAY) {
			nearest = distance;
			known = &point;
		}
	}
	return known;
}

void Motion::add_contacts(const Couple &p_couple, const TouchingSide &p_side, const Point &p_approach) {
	Solid &first = *p_couple.first, &second = *p_couple.second;
	Pair *pair = pair_between(first, second);
	pair->seen_in = steps;
	Contact contact;
	// Each side is asked for itself. When only the first one's mask holds the other's layer, the
	// first is pushed and the second goes on as if nothing were there.
	contact.first = mover_for(first, pushes(second, first));
	contact.second = mover_for(second, pushes(first, second));
	contact.normal = p_side.normal;
	contact.second_has_moved = !second.body->moves();
	set_surface(*first.body, *second.body, contact);
	for (int i = 0; i < p_side.count; i++) {
		contact.place = p_side.points[i].place;
		// The place is where they will touch, after the approach. The arm is wanted from where the
		// first stands now, so the approach is taken off.
		contact.first_arm = contact.place - p_approach - solver.movers[contact.first].centre;
		contact.second_arm = contact.place - solver.movers[contact.second].centre;
		// The normal points away from the second, so an approach counts below 0 and widens the
		// gap: touching after a way of 0.3 straight in means a gap of 0.3 now.
		contact.gap = p_side.points[i].gap - p_side.normal.dot(p_approach);
		contact.push = 0.0;
		contact.rub = Point();
		// Starts from what held in the last step, so a resting stack needn't be solved from
		// nothing. Forces are kept rather than pushes, which lets steps differ in length: a force
		// of 50 over 0.02 seconds is a push of 1.
		if (Pair::Memory *known = known_point(*pair, contact.first_arm, contact.normal)) {
			known->is_used = true;
			contact.push = known->push * delta;
			contact.rub = known->rub * delta;
		}
		solver.contacts.push_back(contact);
		// Has to grow together with the contacts, since remember_contacts matches the two lists by
		// index.
		touches.push_back({pair, p_couple.first_part, p_couple.second_part});
	}
}

void Motion::find_contacts(Solid &p_solid) {
	if (p_solid.parts.empty()) {
		return;
	}
	const Body &body = *p_solid.body;
	const double touching = solver.touching_gap();
	// How far the body may get in this step. Whatever is farther off than both ways together can't
	// be met.
	const double reach = solver.movers[body.mover].free.along.length() * delta + touching;
	for (Solid *other : space.solids_on_way(body.reach)) {
		const bool other_moves = other->body && other->body->moves();
		if (other == &p_solid || !other->body || !p_solid.may_meet(*other)) {
			continue;
		}
		// Two that are awake are looked at once.
		if (other_moves && (other->body->mover < body.mover || !other->body->reach.meets(body.reach))) {
			continue;
		}
		const double other_reach = other_moves ? solver.movers[other->body->mover].free.along.length() * delta : 0.0;
		for (const Convex &part : p_solid.parts) {
			for (const Convex &other_part : other->parts) {
				// The boxes are cheap to compare and spare most of the exact gaps.
				if (!part.box.grown(reach + other_reach).meets(other_part.box)) {
					continue;
				}
				const Gap gap = gap_between(part, Point(), other_part);
				if (gap.distance > reach + other_reach) {
					continue;
				}
				const Couple couple = {&p_solid, other, &part, &other_part};
				TouchingSide side;
				bool lies = false;
				if (gap.distance <= touching) {
					const Pair *known = known_pair(p_solid, *other);
					side = touching_side(part, Point(), other_part, gap, flat, touching);
					// Without a flush side or a touch in the last step, even a close couple isn't
					// held apart yet. It has to be met on its way first.
					lies = side.is_flush || (known && known->touched_with(&part, &other_part));
				}
				if (other->body->is_sleeping() && other->body->get_mode() == Body::Mode::RIGID) {
					const Point motion = solver.movers[body.mover].free.along * delta;
					// A sleeper isn't woken by one that only passes near it.
					if (!lies && share_until(part, motion, other_part, meeting_gap()) < 0.0) {
						continue;
					}
					other->body->wake();
					// Its mover is needed at once by add_contacts and meet. As it is started last,
					// its number is higher than this body's, so its own turn in the loop leaves
					// this couple out.
					start_woken();
				}
				if (lies) {
					add_contacts(couple, side, Point());
				} else {
					approaches.push_back(couple);
				}
			}
		}
	}
}

/// By now the speeds heed what lies close, so a crate that slides over a floor of tiles doesn't catch on the next one.
void Motion::meet(const Couple &p_couple) {
	const Solid &second = *p_couple.second;
	Point motion = solver.movers[p_couple.first->body->mover].now.along;
	if (second.body->moves()) {
		// Only the first can be moved in gap_between, so it gets the motion of both: 5 and 2 in
		// the same direction make 3.
		motion = motion - solver.movers[second.body->mover].now.along;
	}
	motion = motion * delta;
	const double share = share_until(*p_couple.first_part, motion, *p_couple.second_part, meeting_gap());
	if (share < 0.0) {
		return;
	}
	const Gap gap = gap_between(*p_couple.first_part, motion * share, *p_couple.second_part);
	const TouchingSide side = touching_side(
			*p_couple.first_part, motion * share, *p_couple.second_part, gap, flat, solver.touching_gap());
	add_contacts(p_couple, side, motion * share);
}

void Motion::remember_contacts() {
	// All are emptied before any is filled, since several touches may belong to one pair.
	for (const Touch &touch : touches) {
		touch.pair->points.clear();
	}
	for (size_t i = 0; i < touches.size(); i++) {
		const Contact &contact = solver.contacts[i];
		const Touch &touch = touches[i];
		if (!contact.touches) {
			continue;
		}
		renew_records(*touch.pair->first);
		renew_records(*touch.pair->second);
		Pair::Memory point;
		point.first_part = touch.first_part;
		point.second_part = touch.second_part;
		point.place = contact.place;
		point.normal = contact.normal;
		point.arm = contact.first_arm;
		point.gap = contact.gap;
		// Speeds from before the step's solving, so the game learns how hard the two came
		// together.
		point.first_speed = solver.movers[contact.first].before.at(contact.first_arm);
		point.second_speed = solver.movers[contact.second].before.at(contact.second_arm);
		// What stopped a fall has nothing to do in the next step.
		point.push = contact.lasts ? contact.push / delta : 0.0;
		point.rub = contact.lasts ? contact.rub * (1.0 / delta) : Point();
		point.is_used = false;
		touch.pair->points.push_back(point);
	}
	// Pairs among sleepers aren't seen in a step and have to stay, so only the lists of awake
	// bodies are cleaned.
	for (const Solid *solid : awake) {
		const std::vector<Pair *> &own = solid->body->pairs;
		// Goes backwards, since drop takes the entry out of this very list.
		for (size_t i = own.size(); i-- > 0;) {
			if (own[i]->seen_in != steps || own[i]->points.empty()) {
				drop(own[i]);
			}
		}
	}
}

// Records for those who asked for them.

void Motion::renew_records(Solid &p_solid) {
	// One that no longer watches but still has records is listed too, to get them cleared.
	const bool has_any = p_solid.is_watching() || !p_solid.body->records.empty();
	if (has_any && p_solid.is_in_world() && !p_solid.body->records_due) {
		p_solid.body->records_due = true;
		renewed.push_back(&p_solid);
	}
}
void Motion::make_records() {
	for (Solid *solid : renewed) {
		solid->body->records_due = false;
		make_records_of(*solid);
	}
	renewed.clear();
}
void Motion::make_records_of(Solid &p_solid) {
	std::vector<TouchRecord> &records = p_solid.body->records;
	records.clear();
	if (!p_solid.is_watching()) {
		return;
	}
	for (const Pair *pair : p_solid.body->pairs) {
		const bool is_first = pair->first == &p_solid;
		for (const Pair::Memory &point : pair->points) {
			records.push_back({pair->other(&p_solid)->node->get_instance_id(), point.place,
					is_first ? point.normal : -point.normal, is_first ? point.first_speed : point.second_speed,
					is_first ? point.second_speed : point.first_speed, point.gap});
		}
	}
	const size_t most = p_solid.body->most_records;
	// When there are too many, those with the smallest gap stay, which are the deepest. Otherwise
	// the order is left as it is.
	if (records.size() > most) {
		std::stable_sort(records.begin(), records.end(),
				[](const TouchRecord &p_a, const TouchRecord &p_b) { return p_a.gap < p_b.gap; });
		records.resize(most);
	}
	// Each body is named once, however many points it touches with, and one whose records were all
	// cut off isn't named.
	std::vector<uint64_t> touched;
	for (const TouchRecord &record : records) {
		if (std::find(touched.begin(), touched.end(), record.other) == touched.end()) {
			touched.push_back(record.other);
		}
	}
	space.found(p_solid, touched);
}

} // namespace engine
