// Whether a creature has got to somebody; see the header.
#include "kinds/reaching.h"

#include "common/nodes.h"
#include "common/twins.h"
#include "kinds/stride.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"
#include "world/senses.h"

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

/// Asks about a body, somebody and the boxes around both. Not for who walks to a bell or onto a lift: he is there, below the
/// one and above the other.
template <typename F>
static bool ask_of_boxes(Node *body, Node *other, F &&ask) {
	const auto find = [&]<typename D, typename Box>(D twin, Box own, auto *here, auto *there) {
		Box its;
		return here && there && box_of_shapes(here, own) && box_of_shapes(there, its) &&
				ask(twin, here, own, there, its);
	};
	return find(SCFlat(), Rect2(), Object::cast_to<CollisionObject2D>(body), Object::cast_to<CharacterBody2D>(other)) ||
			find(SCDeep(), AABB(), Object::cast_to<CollisionObject3D>(body), Object::cast_to<CharacterBody3D>(other));
}

/// How far from the middle of a box no part of it is, seen from above.
static float clear_of(const Rect2 &box) { return box.size.x / 2; }
static float clear_of(const AABB &box) { return Vector2(box.size.x, box.size.z).length() / 2; }

bool is_deck_for(Node *body, Node *other) {
	return ask_of_boxes(body, other, [](auto, auto *, const auto &own, auto *, const auto &its) {
		return clear_of(its) > 1.5f * clear_of(own);
	});
}

bool hovers(Node *somebody, const Node *walker, SCArrival &arrival) {
	constexpr float STILL = 0.2f;
	constexpr int LONGER_THAN_ON_TOP_OF_A_JUMP = 8;
	bool is_up_there = false;
	with_twin<CharacterBody2D, CharacterBody3D>(somebody, [&](auto *body) {
		const auto up = body->get_up_direction(), here = body->get_global_position();
		const float half = half_a_metre(up);
		is_up_there = std::abs((here - decltype(here)(node_position(walker))).dot(up)) > half &&
				std::abs(body->get_velocity().dot(up)) < STILL * half &&
				!body->test_move(body->get_global_transform(), -up * half);
	});
	arrival.hovers_for = is_up_there ? arrival.hovers_for + 1 : 0;
	return arrival.hovers_for > LONGER_THAN_ON_TOP_OF_A_JUMP;
}

bool leans_on(Node *body, Node *thing) {
	bool leans = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&]<typename Character>(Character *character) {
		const bool stands = character->is_on_floor();
		for (int i = 0; thing && !leans && i < character->get_slide_collision_count(); i++) {
			const auto touch = character->get_slide_collision(i);
			const auto normal = touch->get_normal();
			if (touch->get_collider() != thing || (stands && is_floor_for(character, normal))) {
				continue;
			}
			// What he can step up to is no wall. And one of the two may have been put elsewhere since.
			const bool may_step_up = stands && (!is_character(thing) || is_deck_for(body, thing));
			const double step = may_step_up ? (double)character->get_meta(SC_NAME("tallowmere_steps_up"), 0.0) : 0;
			// The engine may press him into the floor a bit, which he would touch first.
			const auto lift =
					character->get_up_direction() * ((float)(1.1 * step) + (stands ? half_a_metre(normal) / 12 : 0));
			Ref<SCCollisionOf<Character>> hit;
			hit.instantiate();
			leans = character->test_move(character->get_global_transform().translated(lift),
							-normal * (half_a_metre(normal) / 5), hit) &&
					hit->get_collider() == thing;
		}
	});
	return leans;
}

/// How far the feet of the higher one are above the other's head; less than nothing when they stand beside each other.
static float gap_over_head(const auto &one, const auto &other) {
	return std::max(other.position.y - one.get_end().y, one.position.y - other.get_end().y);
}

/// Whether a wall holds the body up within a fist's reach of somebody in plain sight, as the step does on which he stands.
static bool is_held_up_beside(Node *body, Node *other, double reach) {
	bool is_held_up = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		is_held_up = other && character->is_on_wall() &&
				way_to(character, node_position(other)).dot(character->get_wall_normal()) < 0;
	});
	return is_held_up && !is_deck_for(body, other) &&
			ask_of_boxes(body, other, [&](auto, auto *here, const auto &own, auto *, const auto &its) {
				const double fist = 1.5 * half_a_metre(own.position);
				return gap_over_head(own, its) < 0 && own.grow((float)std::min(reach, fist)).intersects(its) &&
						is_line_clear(body, own.get_center(), its.get_center(), other, here->get_collision_mask(), {});
			});
}

/// Whether the higher one stands on a roof over the other's head.
template <typename D, typename Box>
static bool has_floor_between(auto *one, const Box &own, auto *other, const Box &its) {
	const bool is_below = (its.get_center() - own.get_center()).dot(other->get_up_direction()) > 0;
	const Box &low = is_below ? own : its, &high = is_below ? its : own;
	typename D::Vector at_his_feet = low.get_center();
	at_his_feet.y = std::clamp(at_his_feet.y, high.position.y, high.get_end().y);
	const auto ray =
			D::RayQuery::create(low.get_center(), at_his_feet, one->get_collision_mask(), itself(one) + itself(other));
	typename D::Space *space = space_around(one);
	return space && !space->intersect_ray(ray).is_empty();
}

/// Whoever stops further off than a blade reaches shoots. Who is wide has to stop further off.
static bool shoots(const auto &own, double reach) { return reach > 4 * half_a_metre(own.position) + clear_of(own); }

/// Whether one has his feet above the other's head, as on a balcony, by more than half of the reach: a rat reaches whoever stands
/// a bit uphill, and an archer whoever stands on a tower. Nobody reaches through the floor that he stands on, however thin.
static bool is_on_another_floor(Node *body, Node *other, double reach) {
	return ask_of_boxes(body, other, [&]<typename D>(D, auto *here, const auto &own, auto *there, const auto &its) {
		const float gap = gap_over_head(own, its);
		const float arm = 2 * half_a_metre(its.position);
		const auto has_roof = [&] { return has_floor_between<D>(here, own, there, its); };
		const bool is_archer = shoots(own, reach);
		// One stands on the other.
		if (gap < arm / 32) {
			return false;
		}
		if (gap < (is_archer ? reach / 2 : std::min<double>(reach / 2, arm))) {
			// Further than an arm's length, an archer shoots past the edge of a roof.
			return gap < arm && has_roof();
		}
		// From below a porch, too, he shoots at whom he has in sight.
		return !is_archer ||
				(has_roof() &&
						!is_line_clear(
								body, own.get_center(), its.get_center(), other, here->get_collision_mask(), {}));
	});
}

/// Whether the body has walked off a ledge, or off somebody's head, and still falls. Not for who has jumped: he bites in the air.
/// Nor for who sinks in water, where nothing weighs anything, or steps off a quay with nothing below it.
static bool falls_off_ledge(Node *body) {
	constexpr float DEEPEST = 8;
	bool falls = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto up = character->get_up_direction();
		falls = !character->is_on_floor() && character->get_velocity().dot(up) < 0 &&
				last_grounded_frame(character) >= 0 &&
				(double)character->get_meta(SC_NAME("tallowmere_gravity_scale"), 1.0) != 0 &&
				character->test_move(character->get_global_transform(), -up * (DEEPEST * half_a_metre(up)));
	});
	return falls;
}

/// As whoever is above somebody is, wherever in their bodies the two have their origins.
static bool is_higher_up(Node *body, const Node *other) {
	bool is_higher = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), there = decltype(here)(node_position(other));
		is_higher = (here - there).dot(character->get_up_direction()) > half_a_metre(here) / 2;
	});
	return is_higher;
}

/// Where a body above somebody lands beside him: behind him when he runs, as nobody gets ahead of who carries him, else on the
/// side on which it is. As long as there is room to fall.
template <typename Character, typename Box>
static Variant place_beside(Character *body, const Box &own, Character *other, const Box &its) {
	using V = SCVectorOf<Character>;
	const int half_turn = std::is_same_v<V, Vector2> || is_seen_from_the_side(body) ? 1 : 4;
	const V up = other->get_up_direction(), gap = own.get_center() - its.get_center(), off = with_rise(gap, up, 0);
	const V run = with_rise(other->get_real_velocity(), up, 0);
	const float half = half_a_metre(up);
	V side = run.length() > half ? -run : off;
	if (side == V()) {
		side.x = 1;
	}
	const V aside = side.normalized() * (clear_of(own) + clear_of(its) + half / 2);
	const V over_him = body->get_global_position() - off, down_to_his_chest = up * (own.size.y / 2 - gap.dot(up));
	for (int turn = 0; turn <= 2 * half_turn; turn++) {
		// To both sides of that one, further and further round.
		const double angle = (turn % 2 ? 1 : -1) * ((turn + 1) / 2) * Math::PI / half_turn;
		const V beside = over_him + turned(aside, angle);
		if (is_way_free(body, beside, down_to_his_chest)) {
			return with_rise(beside, up, other->get_global_position().dot(up));
		}
	}
	return Variant();
}

Variant place_to_get_down_to(Node *body, Node *other, double reach) {
	Variant found;
	if (!is_higher_up(body, other)) {
		return found;
	}
	ask_of_boxes(body, other, [&]<typename D>(D, auto *here, const auto &own, auto *there, const auto &its) {
		const float half = half_a_metre(own.position), gap = gap_over_head(own, its);
		// Heads may be round. And the engine has who rides on one off the floor in every other tick. But whose head shows right
		// beside a step isn't below who stands on that.
		auto feet = own.grow(-half / 32);
		feet.position.y -= half / 8;
		feet.size.y += half / 4;
		const bool is_on_head = gap > -half / 2 && feet.intersects(its);
		const auto is_on_ledge = [&] {
			const double near_enough = reach + clear_of(own) + clear_of(its) + half;
			return gap > -half / 8 && ai_distance(body, node_position(other), true) <= near_enough &&
					!shoots(own, reach) &&
					(falls_off_ledge(body) || (stands_on_floor(body) && stands_on_floor(other))) &&
					!has_floor_between<D>(here, own, there, its);
		};
		if (is_on_head || is_on_ledge()) {
			found = place_beside(Object::cast_to<std::remove_pointer_t<decltype(there)>>(here), own, there, its);
		}
		return true;
	});
	return found;
}

/// Whether he has been held up for a moment, by somebody wide or by what stands between the two, so that he strikes from there. Before
/// that, he may hop over the side of a cart, or get round a doorpost, and a lift may be on its way down to him.
static bool is_held_up(Node *body, Node *other, bool leans, double reach, SCArrival &arrival) {
	constexpr int STEPS_TO_HOP = 6;
	constexpr float HARDLY = 0.2f, SLOWLY = 0.01f;
	if (!leans && !is_held_up_beside(body, other, reach)) {
		return false;
	}
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), up = character->get_up_direction();
		const float half = half_a_metre(here);
		// On a lift or a ferry, he is carried on all the time.
		const auto step = character->get_platform_velocity() * (float)character->get_physics_process_delta_time();
		const auto before = decltype(here)(arrival.held_up_at) + step, way = here - before;
		const bool gets_on = arrival.held_up_at.get_type() == Variant::NIL ||
				(leans ? std::abs(way.dot(up)) : way.length()) > HARDLY * half;
		arrival.held_up_at = gets_on ? here : before;
		arrival.held_up_for = gets_on ? 0 : arrival.held_up_for;
		const double above = (decltype(here)(node_position(other)) - here).dot(up);
		const bool comes_down = above < std::exchange(arrival.is_above_by, above) - SLOWLY * half;
		arrival.held_up_for += !comes_down;
	});
	return arrival.there || arrival.held_up_for > STEPS_TO_HOP;
}

bool has_come_to(Node *body, Node *other, bool is_near, SCArrival &arrival, double reach, bool falls) {
	const bool leans = !is_near && leans_on(body, other);
	const bool has_come =
			is_near || (leans && (is_character(other) || !falls)) || is_held_up(body, other, leans, reach, arrival);
	const auto has_to_land = [&] { return !arrival.there && falls_off_ledge(body); };
	return has_come && !(falls && (has_to_land() || is_on_another_floor(body, other, reach)));
}
