// What Attack does while a machine runs. The add-on's Hit Box does the hitting; this aims it, switches it on for the length
// of a swing, and shows the weapon.
//
// A character has one Hit Box for all that attack with it. So each swing has a number, and only the last one may switch it
// off again.
#include "common/addon_script.h"
#include "common/internal_nodes.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/combat/attack.h"
#include "kinds/items/items.h"
#include "kinds/steering.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/collision_shapes.h"
#include "world/facing.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include <cmath>
#include <optional>

namespace {

SCAddonScript hit_box_script("hit_box.gd");

// ---- What it strikes with ----

struct Weapon {
	double damage, reach, seconds, knockback;
	/// Null for a fist, and for a weapon without a picture.
	Ref<Texture2D> icon;
};

Weapon weapon_of(Object *action, Node *fighter) {
	constexpr double SHORTEST_SWING = 0.05;
	Object *inventory = inventory_on(fighter, SCWhichInventory::WORN);
	const Variant held = inventory ? inventory->call(SC_NAME("worn"), SC_SETTING(action, slot)) : Variant();
	const Object *item = live_object(held);
	const double damage = item ? as_number(item->get(SC_NAME("damage"))) : 0;
	if (damage <= 0) {
		return {SC_SETTING(action, unarmed_damage), SC_SETTING(action, unarmed_reach), 0.25, 0.5, {}};
	}
	// In a 2D game, a reach that nobody set is a metre, too.
	constexpr double AS_IT_COMES = 1;
	const double reach = as_number(item->get(SC_NAME("reach")));
	return {damage, reach == AS_IT_COMES && is_2d_node(fighter) ? SCMachineAction::pixels_per_metre() : reach,
			std::max(as_number(item->get(SC_NAME("swing_seconds"))), SHORTEST_SWING),
			as_number(item->get(SC_NAME("knockback"))), item->get(SC_NAME("icon"))};
}

/// What the machine's strength adds to the damage.
double strength_of(SCMachineBase *machine, Object *action, int index, Node *fighter) {
	const StringName variable = SC_SETTING(action, strength_variable);
	if (variable.is_empty() || machine->has_value(variable)) {
		return variable.is_empty() ? 0 : as_number(machine->get_value(variable));
	}
	// Not every machine with the usual name here has a strength.
	if (variable != SC_NAME("strength")) {
		action->call(SC_NAME("_warn_attack"), machine, index, (int)SCAttackAction::NO_STRENGTH, fighter);
	}
	return 0;
}

// ---- Which way ----

/// Whoever is seen from above has no height.
bool has_height(const Node *fighter) { return !is_2d_node(fighter) || is_seen_from_the_side(fighter); }

/// A sentry who has never walked can't tell by himself that the game is seen from the side.
void stand_as_upright_as(const Node *other, Node *fighter) {
	if (Object::cast_to<CharacterBody2D>(fighter) && other && is_seen_from_the_side(other)) {
		note_seen_from_the_side(fighter);
	}
}

/// Where a body begins and ends, counted downwards. Without one, it is beside nobody.
struct Heights {
	float head = INFINITY, feet = -INFINITY;
	bool is_beside(const Heights &other) const { return head < other.feet && other.head < feet; }
};
Heights heights_of(Node2D *node) {
	Rect2 box;
	CollisionObject2D *body = Object::cast_to<CollisionObject2D>(node);
	return body && box_of_shapes(body, box) ? Heights{box.position.y, box.get_end().y} : Heights();
}
Heights heights_of(Node3D *node) {
	AABB box;
	CollisionObject3D *body = Object::cast_to<CollisionObject3D>(node);
	return body && box_of_shapes(body, box) ? Heights{-box.get_end().y, -box.position.y} : Heights();
}

/// How much lower he strikes at somebody beside him who stands below a step: a blow is round, and reaches less far at his feet.
/// As if both stood down there, but no lower than the other's head.
float stoop_to(const Heights &other, const Heights &own) {
	const float middle = (own.head + own.feet) / 2;
	return std::max(0.0f, std::min(other.feet - own.feet, other.head - middle));
}

/// The way to whom it strikes at, if they are in reach; else zero.
template <typename D>
typename D::Vector way_to_aim(typename D::Node *fighter, const Variant &aimed_at, double furthest, float &r_stoop) {
	constexpr double NEAREST = 0.001;
	auto *aim = Object::cast_to<typename D::Node>(live_node(aimed_at));
	if (!aim || aim == fighter || !aim->is_inside_tree()) {
		return {};
	}
	typename D::Vector way = aim->get_global_position() - fighter->get_global_position();
	if (has_height(fighter)) {
		const Heights own = heights_of(fighter), others = heights_of(aim);
		if (own.is_beside(others)) {
			// From his middle, a giant would strike down at the ground before his own feet.
			way.y = 0;
			r_stoop = stoop_to(others, own);
		}
	}
	const double distance = way.length();
	return distance > NEAREST && distance <= furthest ? direction_of(way) : typename D::Vector();
}

/// Where it last went, also while it still turns there. With Look At, and in 3D, it strikes where it looks.
Vector2 way_ahead(Node2D *fighter) {
	const Vector2 heading = aims_itself(fighter) ? Vector2() : heading_of(fighter);
	// Asked in each blow, as it learns from that whether his script turns him.
	const Vector2 look = look_by_script(fighter);
	// Where a script led him since he struck last, nobody has seen. Who stands on no floor, though he stands, is seen from
	// above, and may look up or down.
	if (look != Vector2() && is_on_floor_of(fighter) && to_vector2(velocity_of(fighter)).is_zero_approx()) {
		return look;
	}
	return heading == Vector2() ? (Vector2)looks_along(fighter) : heading;
}
Vector3 way_ahead(Node3D *fighter) { return looks_along(fighter); }

/// As the fighter itself sees it.
Vector3 seen_from(const Node2D *fighter, const Vector2 &way) {
	const Transform2D place = fighter->get_global_transform();
	const Vector2 seen = direction_of(Vector2(place[0].dot(way), place[1].dot(way)));
	return Vector3(seen.x, seen.y, 0);
}
Vector3 seen_from(const Node3D *fighter, const Vector3 &way) {
	const Basis basis = fighter->get_global_basis();
	return basis.determinant() == 0 ? Vector3() : direction_of(basis.inverse().xform(way));
}

/// So far below the fighter's origin, as the fighter itself sees it.
Vector3 below(const Node2D *fighter, float depth) {
	const Vector2 there = fighter->to_local(fighter->get_global_position() + Vector2(0, depth));
	return Vector3(there.x, there.y, 0);
}
Vector3 below(const Node3D *fighter, float depth) {
	return fighter->to_local(fighter->get_global_position() - Vector3(0, depth, 0));
}

// ---- How large ----

/// The fighter's body as he sees it himself; empty without one.
AABB body_of(Node *fighter) {
	AABB body;
	if (CollisionObject3D *deep = Object::cast_to<CollisionObject3D>(fighter)) {
		own_box_of_shapes(deep, body);
	} else if (CollisionObject2D *flat = Object::cast_to<CollisionObject2D>(fighter)) {
		Rect2 box;
		own_box_of_shapes(flat, box);
		body = AABB(Vector3(box.position.x, box.position.y, 0), Vector3(box.size.x, box.size.y, 0));
	}
	return body;
}

/// Half as wide as everybody counts at least. Who is slimmer would miss whom he has run up to.
double slimmest(const Node *fighter) { return is_2d_node(fighter) ? 16.0 : 0.5; }

/// How far the body goes on from there, that way. How tall it is doesn't count.
double body_beyond(const Vector3 &from, const Vector3 &heading, const Node *fighter, const AABB &body) {
	const Vector3 level = has_height(fighter) ? Vector3(heading.x, 0, heading.z) : heading;
	const double half_width = (body.size * 0.5f * level).length();
	return std::max(slimmest(fighter), half_width + (body.get_center() - from).dot(heading));
}

/// How the blow fits his body.
struct Stature {
	double height = 0;
	/// Where it begins.
	Vector3 middle;
	/// By how much it is larger.
	double growth = 0;
};

/// Seen from above, when his origin is at his feet, so is that of others, and their bodies lie above it in the picture, however
/// he has turned: the blow grows to reach as far up as they do.
Stature stature_of(Node *fighter, const AABB &body, double reach) {
	const float up = body.get_center().y;
	if (has_height(fighter)) {
		// Who is wide doesn't strike higher for that, through the floor above him.
		return {std::max<double>(body.size.y, reach + slimmest(fighter)), Vector3(0, up, 0)};
	}
	const float growth = std::abs(up) / 2;
	return {0, seen_from(Object::cast_to<Node2D>(fighter), Vector2(0, up)) * growth, growth};
}

// ---- Whom it strikes at ----

/// The way to strike, and how much lower than usual, as the fighter sees it.
struct Aim {
	Vector3 heading, stoop;
};

/// Turns the fighter to whom it strikes at.
template <typename D>
Aim take_aim(typename D::Node *fighter, const Variant &aimed_at, double furthest) {
	float stoop = 0;
	typename D::Vector way = way_to_aim<D>(fighter, aimed_at, furthest, stoop);
	if (way == typename D::Vector()) {
		way = way_ahead(fighter);
		stoop = 0;
	} else {
		face(fighter, way);
	}
	return {seen_from(fighter, way), stoop > 0 ? below(fighter, stoop) : Vector3()};
}

Aim take_aim(Node *fighter, const Variant &aimed_at, const AABB &body, double reach) {
	constexpr double OTHERS_BODY_2D = 24, OTHERS_BODY_3D = 0.3;
	const auto furthest = [&](const Vector3 &ahead, double others_body) {
		return body_beyond(body.get_center(), ahead, fighter, body) + others_body + 1.5 * reach;
	};
	if (Node2D *flat = Object::cast_to<Node2D>(fighter)) {
		return take_aim<SCFlat>(flat, aimed_at, furthest(Vector3(1, 0, 0), OTHERS_BODY_2D));
	}
	return take_aim<SCDeep>(Object::cast_to<Node3D>(fighter), aimed_at, furthest(Vector3(0, 0, -1), OTHERS_BODY_3D));
}

// ---- What hangs on the fighter ----

/// What an earlier swing has made: by its name, or, if that was taken, the hidden child of its kind.
template <typename F>
Node *made_before(Node *fighter, const StringName &name, F &&is_of_kind) {
	const Array all = fighter->get_children(true), designers = fighter->get_children();
	Node *renamed = nullptr;
	for (int64_t i = 0; i < all.size(); i++) {
		Node *child = live_node(all[i]);
		if (!is_of_kind(child)) {
			continue;
		}
		if (child->get_name() == name) {
			return child;
		}
		renamed = designers.has(child) ? renamed : child;
	}
	return renamed;
}

/// Null when the game has thrown it out at once.
Node *swinging_box(Node *fighter) {
	const auto is_hit_box = [](const Node *child) { return hit_box_script.is_script_of(child); };
	if (Node *box = made_before(fighter, SC_NAME("Swing"), is_hit_box)) {
		return box;
	}
	Script *script = hit_box_script.get();
	Node *box = script ? live_node(script->call(SC_NAME("new"))) : nullptr;
	ERR_FAIL_NULL_V(box, nullptr);
	constexpr int BALL = 1, ONCE_A_SWING = 1;
	box->set_name("Swing");
	box->set(SC_NAME("shape"), BALL);
	box->set(SC_NAME("hit_again"), ONCE_A_SWING);
	box->set(SC_NAME("on"), false);
	return add_internal_child_when_free(fighter, box);
}

Sprite2D *weapon_picture(Node *fighter) {
	const auto is_picture = [](const Node *child) { return Object::cast_to<Sprite2D>(child) != nullptr; };
	return Object::cast_to<Sprite2D>(made_before(fighter, SC_NAME("SwungWeapon"), is_picture));
}

/// Null when the game has thrown it out at once.
Sprite2D *show_weapon(Node *fighter, const Weapon &weapon) {
	Sprite2D *picture = weapon_picture(fighter);
	if (!picture) {
		picture = memnew(Sprite2D);
		picture->set_name("SwungWeapon");
		picture = Object::cast_to<Sprite2D>(add_internal_child_when_free(fighter, picture));
	}
	if (!picture) {
		return nullptr;
	}
	const Vector2 size = weapon.icon->get_size();
	const double longest = std::max(size.x, size.y);
	const double scale = longest > 0 ? std::min(0.8 * weapon.reach / longest, 1.0) : 1;
	picture->set_texture(weapon.icon);
	picture->set_scale(Vector2((float)scale, (float)scale));
	picture->set_visible(true);
	return picture;
}

/// share: how much of the swing is over. The weapon sweeps around the hand, from one radian behind the heading to one past it.
void place_weapon(Sprite2D *picture, const Vector2 &hand, const Vector2 &heading, double share, double reach) {
	const double angle = heading.angle() + 2 * share - 1;
	picture->set_position(hand + Vector2(1, 0).rotated((float)angle) * (float)(0.6 * reach));
	picture->set_rotation(angle + FULL_TURN / 4);
}

// ---- The action ----

struct Swing {
	/// How many of its seconds are left; none of a swing that is over.
	std::optional<double> left;
	double seconds = 0;
	/// The Hit Box, and the number of the swing there.
	Variant box;
	int64_t number = 0;
	/// The picture of the weapon, where the fighter holds it, and where he aims with it.
	Variant shown;
	Vector2 hand, heading;

	static void each(auto &&field) {
		field(SC_NAME("left"), &Swing::left);
		field(SC_NAME("seconds"), &Swing::seconds);
		field(SC_NAME("box"), &Swing::box);
		field(SC_NAME("swing"), &Swing::number);
		field(SC_NAME("shown"), &Swing::shown);
		field(SC_NAME("hand"), &Swing::hand);
		field(SC_NAME("heading"), &Swing::heading);
	}

	Sprite2D *picture() const { return Object::cast_to<Sprite2D>(live_object(shown)); }
	/// Whether nobody else has attacked with the same character since.
	bool is_last() const {
		const Node *hit_box = live_node(box);
		return hit_box && hit_box->get(SC_NAME("swing")) == Variant(number);
	}
	void end() {
		if (left && is_last()) {
			live_node(box)->set(SC_NAME("on"), false);
			if (Sprite2D *weapon = picture()) {
				weapon->set_visible(false);
			}
		}
		left.reset();
	}
};

struct Attack final : SCNativeAction {
	using enum SCAttackAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *fighter = machine_target(machine);
		const bool has_body = Object::cast_to<Node2D>(fighter) || Object::cast_to<Node3D>(fighter);
		if (!has_body && is_new_problem(machine, index, NO_BODY)) {
			action->call(SC_NAME("_warn_attack"), machine, index, (int)NO_BODY, fighter);
		}
		if (!has_body || !fighter->is_inside_tree()) {
			machine->finish(index);
			return;
		}
		const Weapon weapon = weapon_of(action, fighter);
		const double damage = weapon.damage + strength_of(machine, action, index, fighter);
		const StringName aim_variable = SC_SETTING(action, aim_at_variable);
		if (!aim_variable.is_empty() && !machine->has_value(aim_variable)) {
			action->call(SC_NAME("_warn_attack"), machine, index, (int)NO_AIM, fighter);
		}
		const Variant aimed_at = aim_variable.is_empty() ? Variant() : machine->get_value(aim_variable);
		stand_as_upright_as(live_node(aimed_at), fighter);
		const AABB body = body_of(fighter);
		const auto [heading, stoop] = take_aim(fighter, aimed_at, body, weapon.reach);

		Swing &swing = machine->memory<Swing>(index);
		swing = Swing();
		swing.left = swing.seconds = weapon.seconds;
		Node *box = swinging_box(fighter);
		if (!box) {
			// The swing takes its time, and hits nobody.
			return;
		}
		static int64_t last_swing = 0;
		box->set(SC_NAME("swing"), ++last_swing);
		box->set(SC_NAME("machine"), machine);
		box->set(SC_NAME("damage"), damage);
		box->set(SC_NAME("damage_variable"), StringName());
		box->set(SC_NAME("hurts_group"), SC_SETTING(action, hurts_group));
		box->set(SC_NAME("knockback"), weapon.knockback);
		box->set(SC_NAME("hit_event"), SC_SETTING(action, hit_event));
		const Stature stature = stature_of(fighter, body, weapon.reach);
		// It reaches that far in front of his body.
		const Vector3 from = stature.middle + heading * (float)stature.growth;
		const double half = 0.5 * (weapon.reach + body_beyond(from, heading, fighter, body));
		box->call(
				SC_NAME("aim"), half + stature.growth, heading * (float)half + stature.middle + stoop, stature.height);

		swing.box = box;
		swing.number = last_swing;
		if (weapon.icon.is_valid() && (bool)SC_SETTING(action, show_weapon) && Object::cast_to<Node2D>(fighter)) {
			if (Sprite2D *picture = show_weapon(fighter, weapon)) {
				swing.shown = picture;
				const double edge = body_beyond(body.get_center(), heading, fighter, body);
				const Vector3 hand = stature.middle + heading * (float)(edge - slimmest(fighter));
				swing.hand = Vector2(hand.x, hand.y);
				swing.heading = Vector2(heading.x, heading.y);
				place_weapon(picture, swing.hand, swing.heading, 0, weapon.reach);
				picture->reset_physics_interpolation();
			}
		} else if (Sprite2D *from_before = weapon_picture(fighter)) {
			from_before->set_visible(false);
		}

		// It strikes at once, and whoever hears of that can end the state. So can whoever has seen the weapon come. One that begins
		// again has struck before its scene came back, and only takes its time.
		box = live_node(swing.box);
		if (box && machine->still_here() && !machine->begins_again(index)) {
			box->set(SC_NAME("on"), false);
			box->set(SC_NAME("on"), true);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Swing &swing = machine->memory<Swing>(index);
		if (!swing.left) {
			return;
		}
		const double left = *swing.left - delta;
		swing.left = left;
		Sprite2D *picture = swing.picture();
		if (picture && swing.is_last()) {
			const double share = 1 - std::clamp(left / swing.seconds, 0.0, 1.0);
			const double reach = weapon_of(action, machine_target(machine)).reach;
			place_weapon(picture, swing.hand, swing.heading, share, reach);
		}
		if (left <= 0) {
			swing.end();
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override { machine->memory<Swing>(index).end(); }
};

} // namespace

SC_NATIVES(attack) { register_native_action<Attack>("attack"); }
