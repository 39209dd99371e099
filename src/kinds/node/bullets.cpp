// Lets bullets fly and hit; see the header.
#include "kinds/node/bullets.h"

#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_native_actions.h"
#include "world/collision_shapes.h"
#include "world/facing.h"
#include "world/hits.h"
#include "world/in_the_game.h"
#include "world/new_nodes.h"
#include "world/origins.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

SC_HELPER_CLASS(SCBullets);

// Bullets of a 3D game fly level, so a way is flat in either world.
namespace {

Vector2 to_world(const Vector2 &way, SCFlat) { return way; }
Vector3 to_world(const Vector2 &way, SCDeep) { return Vector3(way.x, 0, way.y); }
Vector2 seen_from_above(const Vector2 &place) { return place; }
Vector2 seen_from_above(const Vector3 &place) { return Vector2(place.x, place.z); }

/// Bullets know each other by it.
const StringName &bullet_mark() { return SC_NAME("_tallowmere_bullet"); }

/// above: 0 for none.
bool is_within(const Node *node, uint64_t above) {
	while (node && node->get_instance_id() != above) {
		node = node->get_parent();
	}
	return node != nullptr;
}

/// The body or area that the node is or belongs to; 0 for none.
uint64_t body_of(const Node *node) {
	while (node && !Object::cast_to<CollisionObject2D>(node) && !Object::cast_to<CollisionObject3D>(node)) {
		node = node->get_parent();
	}
	return node ? node->get_instance_id() : 0;
}

} // namespace

/// What the volley's settings say. They are shared by its bullets.
struct SCFlightOrders {
	const double speed, damage, homing;
	const StringName group, event;
	const uint64_t shooter;
	/// What a bullet never touches: the bodies of the shooter and of what it is fired from.
	const uint64_t own_bodies[2];
	/// Without such a body, it passes what it starts in when that lies in this node.
	const uint64_t left_behind;
	double seconds;
	int64_t pierce, bounces;

	explicit SCFlightOrders(const Dictionary &settings) :
			SCFlightOrders(settings, live_node(settings.get(SC_NAME("shooter"), Variant()))) {}

private:
	SCFlightOrders(const Dictionary &settings, const Node *by) :
			speed(settings.get(SC_NAME("speed"), Variant())), damage(settings.get(SC_NAME("damage"), Variant())),
			homing(settings.get(SC_NAME("homing"), Variant())), group(settings.get(SC_NAME("group"), Variant())),
			event(settings.get(SC_NAME("event"), Variant())),
			shooter(id_of(by)), own_bodies{body_of(by), body_of(live_node(settings.get(SC_NAME("from"), Variant())))},
			// For a level's machine that would be the whole scene.
			left_behind(own_bodies[0] || own_bodies[1] || !by || is_top_of_scene(by) ? 0 : shooter),
			seconds(settings.get(SC_NAME("seconds"), Variant())), pierce(settings.get(SC_NAME("pierce"), Variant())),
			bounces(settings.get(SC_NAME("bounces"), Variant())) {}
};

namespace {

/// What bullets ask about their Hits Group in this step. They follow one another, and most have the same.
class Surroundings {
public:
	struct Target {
		uint64_t id;
		Vector2 place;
		bool is_2d;
	};

	explicit Surroundings(const std::vector<std::unique_ptr<SCFlight>> &p_flights) : flights(p_flights) {}

	/// The members that are in the game, for bullets that look for them.
	const std::vector<Target> &targets_in(const StringName &p_group, const Node *p_asking);
	/// All bullets in the air that aren't in the group themselves.
	const TypedArray<RID> &bullets_outside(const StringName &p_group);

private:
	const std::vector<std::unique_ptr<SCFlight>> &flights;
	std::optional<StringName> group_of_targets, group_of_bullets;
	std::vector<Target> targets;
	TypedArray<RID> bullets;
};

} // namespace

// ---- One bullet ----

class SCFlight {
public:
	const uint64_t bullet;
	/// Whoever ends it may be called in the middle of its step, so it goes when the step is done.
	bool is_over = false;

	SCFlight(const Node *p_bullet, double p_angle, const Dictionary &p_settings) :
			bullet(p_bullet->get_instance_id()), orders(p_settings), way(Vector2(1, 0).rotated((float)p_angle)) {}
	virtual ~SCFlight() = default;

	virtual void step(double p_delta, Surroundings &p_around) = 0;

protected:
	SCFlightOrders orders;
	Vector2 way;
	/// What it has hit, by id.
	std::vector<uint64_t> hits;

	bool has_hit(uint64_t p_target) const { return std::find(hits.begin(), hits.end(), p_target) != hits.end(); }

	/// The thing to hit that the touched body or area is or belongs to; null for none.
	Node *target_at(Node *p_touched) const {
		Node *node = orders.group.is_empty() ? nullptr : p_touched;
		while (node && !node->is_in_group(orders.group)) {
			node = node->get_parent();
		}
		return node;
	}

	void end() {
		is_over = true;
		if (Node *node = node_of(bullet)) {
			node->queue_free();
		}
	}
};

const std::vector<Surroundings::Target> &Surroundings::targets_in(const StringName &p_group, const Node *p_asking) {
	if (group_of_targets == p_group) {
		return targets;
	}
	group_of_targets = p_group;
	targets.clear();
	const Array members = p_asking->get_tree()->get_nodes_in_group(p_group);
	for (int64_t i = 0; i < members.size(); i++) {
		Node *member = live_node(members[i]);
		if (!is_in_the_game(member)) {
			continue;
		}
		if (const Node2D *flat = Object::cast_to<Node2D>(member)) {
			targets.push_back({flat->get_instance_id(), flat->get_global_position(), true});
		} else if (const Node3D *deep = Object::cast_to<Node3D>(member)) {
			targets.push_back({deep->get_instance_id(), seen_from_above(deep->get_global_position()), false});
		}
	}
	return targets;
}

const TypedArray<RID> &Surroundings::bullets_outside(const StringName &p_group) {
	if (group_of_bullets != p_group) {
		group_of_bullets = p_group;
		bullets = TypedArray<RID>();
		for (const std::unique_ptr<SCFlight> &each : flights) {
			Node *bullet = node_of(each->bullet);
			if (bullet && !bullet->is_in_group(p_group)) {
				bullets.append_array(itself(bullet));
			}
		}
	}
	return bullets;
}

namespace {

template <typename D>
class Flight final : public SCFlight {
	using Vector = typename D::Vector;
	using Body = std::conditional_t<std::is_same_v<D, SCFlat>, CollisionObject2D, CollisionObject3D>;
	using Area = std::conditional_t<std::is_same_v<D, SCFlat>, Area2D, Area3D>;

	/// More than that isn't met in one step.
	static constexpr int MOST_LEGS = 16;

	Ref<typename D::ShapeQuery> query;
	/// What it flies through from now on.
	TypedArray<RID> passed;
	/// The same, for the bullets that were in the air when it last met one.
	TypedArray<RID> other_bullets;
	bool is_new = true;
	/// Where it was before it ran into what it touches.
	Vector free_place;

	typename D::Node *node() const {
		typename D::Node *found = Object::cast_to<typename D::Node>(node_of(bullet));
		return found && !found->is_queued_for_deletion() ? found : nullptr;
	}

	void step(double p_delta, Surroundings &p_around) override {
		typename D::Node *flying = node();
		if (!flying) {
			is_over = true;
			return;
		}
		if (!flying->is_inside_tree() || !flying->can_process()) {
			return;
		}
		orders.seconds -= p_delta;
		if (orders.seconds <= 0) {
			return end();
		}
		turn_to_target(flying, orders.homing * p_delta, p_around);
		free_place = flying->get_global_position();
		double left = orders.speed * p_delta;
		for (int leg = 0; leg < MOST_LEGS; leg++) {
			const bool flies_on = meet_what_it_touches(p_around);
			flying = node();
			if (!flies_on || !flying || !flying->is_inside_tree()) {
				return;
			}
			is_new = false;
			left -= fly(flying, left);
			if (left <= 0) {
				return;
			}
		}
	}

	// ---- Flying ----

	/// Up to the next thing in its way; gives the length.
	double fly(typename D::Node *flying, double length) {
		const Vector motion = to_world(way * (float)length, D());
		double share = 1;
		if (typename D::Space *space = length > 0 ? ask_from(flying) : nullptr) {
			query->set_motion(motion);
			const PackedFloat32Array shares = space->cast_motion(query);
			// Else it would touch all that lies so far ahead of it.
			query->set_motion(Vector());
			if (shares.size() == 2 && shares[1] < 1) {
				free_place = flying->get_global_position() + motion * shares[0];
				share = shares[1];
			}
		}
		flying->set_global_position(flying->get_global_position() + motion * (float)share);
		return share < 1 ? length * share : length;
	}

	/// The space, with the question ready for it; null for a bullet that can't touch anything now.
	typename D::Space *ask_from(typename D::Node *flying) {
		Body *body = Object::cast_to<Body>(flying);
		bool has_shape = false;
		if (body) {
			for_each_shape(body, [&](const auto &shape, const auto &place) {
				if (!std::exchange(has_shape, true)) {
					query->set_shape(shape);
					query->set_transform(place);
				}
			});
		}
		if (!has_shape) {
			return nullptr;
		}
		query->set_collision_mask(body->get_collision_mask());
		return space_around(flying);
	}

	// ---- Turning ----

	void turn_to_target(typename D::Node *flying, double most, Surroundings &around) {
		const Vector2 here = seen_from_above(flying->get_global_position());
		Vector2 there;
		if (most > 0 && !orders.group.is_empty() && find_target(around.targets_in(orders.group, flying), here, there)) {
			const double turn = Math::angle_difference((double)way.angle(), (double)(there - here).angle());
			set_way(flying, way.rotated((float)std::clamp(turn, -most, most)));
		}
	}

	bool find_target(const std::vector<Surroundings::Target> &targets, const Vector2 &here, Vector2 &r_place) const {
		float nearest = std::numeric_limits<float>::infinity();
		for (const Surroundings::Target &each : targets) {
			const float distance = here.distance_squared_to(each.place);
			if (each.is_2d != std::is_same_v<D, SCFlat> || distance >= nearest || has_hit(each.id)) {
				continue;
			}
			// Another bullet's hit may have freed it in this step.
			const Node *target = node_of(each.id);
			if (target && !is_shooters(target)) {
				nearest = distance;
				r_place = each.place;
			}
		}
		return std::isfinite(nearest);
	}

	void set_way(typename D::Node *flying, const Vector2 &new_way) {
		way = new_way.normalized();
		turn_toward(flying, to_world(way, D()), 1);
	}

	// ---- Hitting ----

	/// False when that was the end of it.
	bool meet_what_it_touches(Surroundings &around) {
		// What it has met in this place, beside what it passes for good.
		TypedArray<RID> met;
		for (;;) {
			typename D::Node *flying = node();
			typename D::Space *space = flying && flying->is_inside_tree() ? ask_from(flying) : nullptr;
			const Dictionary touched = space ? space->get_rest_info(query) : Dictionary();
			if (touched.is_empty()) {
				break;
			}
			const RID rid = touched[SC_NAME("rid")];
			Node *thing = node_of(touched[SC_NAME("collider_id")]);
			const bool is_bullet = thing && thing->has_meta(bullet_mark());
			const Outcome outcome = meet(flying, thing, touched[SC_NAME("normal")]);
			if (outcome == END) {
				end();
				return false;
			}
			if (outcome == FLY_THROUGH) {
				passed.push_back(rid);
			}
			if (is_bullet) {
				// In a dense volley, each would meet hundreds of others, one after the other.
				other_bullets = around.bullets_outside(orders.group);
			}
			met.push_back(rid);
			leave_out(met);
		}
		if (!met.is_empty()) {
			leave_out({});
		}
		return true;
	}

	void leave_out(const TypedArray<RID> &met) {
		TypedArray<RID> left_out = passed.duplicate();
		left_out.append_array(other_bullets);
		left_out.append_array(met);
		query->set_exclude(left_out);
	}

	enum Outcome { FLY_THROUGH, LEAVE, END };

	Outcome meet(typename D::Node *flying, Node *thing, const Vector &normal) {
		if (!thing || is_shooters(thing)) {
			return FLY_THROUGH;
		}
		if (Node *target = target_at(thing)) {
			const uint64_t id = target->get_instance_id();
			if (has_hit(id)) {
				return FLY_THROUGH;
			}
			hits.push_back(id);
			// Once its shooter is gone, it is still somebody's.
			Node *shooter = node_of(orders.shooter);
			hit(target, orders.damage, orders.event, shooter ? shooter : flying);
			return orders.pierce-- > 0 ? FLY_THROUGH : END;
		}
		if (Object::cast_to<Area>(thing)) {
			return FLY_THROUGH;
		}
		// A wall stops only what flies into it, not what comes off it or glides along.
		constexpr float ALONG = 0.001f;
		const Vector2 out = seen_from_above(normal).normalized();
		if (way.dot(seen_from_above(normal)) > -ALONG) {
			return LEAVE;
		}
		if (orders.bounces-- <= 0) {
			return END;
		}
		flying->set_global_position(free_place);
		set_way(flying, way - out * (2 * way.dot(out)));
		return LEAVE;
	}

	/// Whether it belongs to those who fired the bullet.
	bool is_shooters(const Node *thing) const {
		return thing->get_instance_id() == orders.shooter || is_within(thing, orders.own_bodies[0]) ||
				is_within(thing, orders.own_bodies[1]) || (is_new && is_within(thing, orders.left_behind));
	}

public:
	Flight(typename D::Node *p_bullet, double p_angle, const Dictionary &p_settings) :
			SCFlight(p_bullet, p_angle, p_settings), passed(itself(p_bullet)) {
		query.instantiate();
		query->set_collide_with_areas(true);
		query->set_exclude(passed);
	}
};

/// The one that moves the bullets of the tree, made when it is first needed.
SCBullets *bullets_in(SceneTree *tree) {
	static uint64_t known = 0;
	SCBullets *bullets = Object::cast_to<SCBullets>(node_of(known));
	if (!bullets || bullets->is_queued_for_deletion()) {
		bullets = memnew(SCBullets);
		known = bullets->get_instance_id();
		add_child_later(tree->get_root(), bullets);
	}
	return bullets;
}

} // namespace

// ---- All bullets ----

SCBullets::SCBullets() {
	set_name("TallowMereBullets");
	set_process_mode(PROCESS_MODE_ALWAYS);
}

SCBullets::~SCBullets() = default;

Node *SCBullets::fire(const Ref<PackedScene> &p_scene, Node *p_parent, const Variant &p_place, double p_angle,
		const Dictionary &p_settings) {
	ERR_FAIL_COND_V(p_scene.is_null() || !p_parent || !p_parent->is_inside_tree(), nullptr);
	SCBullets *bullets = bullets_in(p_parent->get_tree());
	Node *made = p_scene->instantiate();
	std::unique_ptr<SCFlight> flight;
	Variant place;
	if (Node2D *flat = cast_to<Node2D>(made)) {
		if (p_place.get_type() != Variant::VECTOR2) {
			return made;
		}
		flight = std::make_unique<Flight<SCFlat>>(flat, p_angle, p_settings);
		place = Transform2D((float)p_angle, p_place);
	} else if (Node3D *deep = cast_to<Node3D>(made)) {
		if (p_place.get_type() != Variant::VECTOR3) {
			return made;
		}
		flight = std::make_unique<Flight<SCDeep>>(deep, p_angle, p_settings);
		const double yaw = std::atan2(-std::cos(p_angle), -std::sin(p_angle));
		place = Transform3D(Basis(Vector3(0, 1, 0), (float)yaw), p_place);
	} else {
		if (made) {
			memdelete(made);
		}
		return nullptr;
	}
	made->set_meta(bullet_mark(), true);
	note_only_for_now(made);
	put_new_node(made, p_parent, place);
	bullets->flights.push_back(std::move(flight));
	bullets->set_physics_process(true);
	return add_child_when_free(p_parent, made);
}

void SCBullets::remove(Node *p_bullet) {
	if (p_bullet->is_inside_tree()) {
		p_bullet->queue_free();
	} else {
		memdelete(p_bullet);
	}
}

void SCBullets::_physics_process(double p_delta) {
	// Hits can fire further bullets, which begin in the next frame.
	Surroundings around(flights);
	const size_t count = flights.size();
	for (size_t i = 0; i < count; i++) {
		flights[i]->step(p_delta, around);
	}
	std::erase_if(flights, [](const std::unique_ptr<SCFlight> &each) { return each->is_over; });
	set_physics_process(!flights.empty());
}

static Variant fire_bullet(const Array &p_arguments) {
	return SCBullets::fire(p_arguments[0], live_node(p_arguments[1]), p_arguments[2], p_arguments[3], p_arguments[4]);
}
static Variant remove_bullet(const Array &p_arguments) {
	if (Node *bullet = live_node(p_arguments[0])) {
		SCBullets::remove(bullet);
	}
	return Variant();
}

SC_NATIVES(bullets) {
	register_native_helper("fire_bullet", &fire_bullet);
	register_native_helper("remove_bullet", &remove_bullet);
}
