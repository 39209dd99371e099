// Lets bullets fly and hit; see the header.
#include "kinds/node/bullets.h"

#include "common/names.h"
#include "common/values.h"
#include "sc_native_actions.h"
#include "world/facing.h"
#include "world/hits.h"
#include "world/new_nodes.h"
#include "world/space.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <limits>

SC_HELPER_CLASS(SCBullets);

// Bullets of a 3D game fly level, so a way is flat in either world.
namespace {

Vector2 to_world(const Vector2 &way, SCFlat) { return way; }
Vector3 to_world(const Vector2 &way, SCDeep) { return Vector3(way.x, 0, way.y); }
Vector2 seen_from_above(const Vector2 &place) { return place; }
Vector2 seen_from_above(const Vector3 &place) { return Vector2(place.x, place.z); }

Node *node_of(uint64_t id) { return Object::cast_to<Node>(ObjectDB::get_instance(id)); }

bool is_at_or_under(const Node *node, uint64_t above) {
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

/// What the volley's settings say. They are shared by its bullets.
struct Orders {
	const double speed, damage, homing;
	const StringName group, event;
	const uint64_t shooter, shooters_body;
	double seconds;
	int64_t pierce, bounces;

	explicit Orders(const Dictionary &settings) :
			Orders(settings, live_node(settings.get(SC_NAME("shooter"), Variant()))) {}

private:
	Orders(const Dictionary &settings, const Node *by) :
			speed(settings.get(SC_NAME("speed"), Variant())), damage(settings.get(SC_NAME("damage"), Variant())),
			homing(settings.get(SC_NAME("homing"), Variant())), group(settings.get(SC_NAME("group"), Variant())),
			event(settings.get(SC_NAME("event"), Variant())), shooter(by ? by->get_instance_id() : 0),
			shooters_body(body_of(by)), seconds(settings.get(SC_NAME("seconds"), Variant())),
			pierce(settings.get(SC_NAME("pierce"), Variant())), bounces(settings.get(SC_NAME("bounces"), Variant())) {}
};

/// The members of a group in this step. Bullets that look for them follow one another, and most look for the same.
class Members {
	StringName group;
	Array nodes;

public:
	const Array &of(const StringName &p_group, const Node *asking) {
		if (group != p_group) {
			group = p_group;
			nodes = asking->get_tree()->get_nodes_in_group(group);
		}
		return nodes;
	}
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

	virtual void step(double p_delta, Members &p_members) = 0;

protected:
	Orders orders;
	Vector2 way;
	/// What it has hit, by id.
	std::vector<uint64_t> hits;

	bool has_hit(const Node *p_node) const {
		return std::find(hits.begin(), hits.end(), p_node->get_instance_id()) != hits.end();
	}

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

namespace {

template <typename D>
class Flight final : public SCFlight {
	using Vector = typename D::Vector;
	using Body = std::conditional_t<std::is_same_v<D, SCFlat>, CollisionObject2D, CollisionObject3D>;
	using Area = std::conditional_t<std::is_same_v<D, SCFlat>, Area2D, Area3D>;
	using Shape = std::conditional_t<std::is_same_v<D, SCFlat>, CollisionShape2D, CollisionShape3D>;

	/// More than that isn't met in one step.
	static constexpr int MOST_LEGS = 16;

	const Ref<typename D::ShapeQuery> query = shape_query<D>(Ref<Resource>(), typename D::Transform());
	/// What it flies through from now on.
	TypedArray<RID> passed;
	bool is_new = true;
	/// Where it was before it ran into what it touches.
	Vector free_place;

	typename D::Node *node() const {
		typename D::Node *found = Object::cast_to<typename D::Node>(node_of(bullet));
		return found && !found->is_queued_for_deletion() ? found : nullptr;
	}

	void step(double p_delta, Members &p_members) override {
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
		turn_to_target(flying, orders.homing * p_delta, p_members);
		free_place = flying->get_global_position();
		double left = orders.speed * p_delta;
		for (int leg = 0; leg < MOST_LEGS; leg++) {
			const bool flies_on = meet_what_it_touches();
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
		const Body *body = Object::cast_to<Body>(flying);
		const Shape *shape = body ? shape_of(flying) : nullptr;
		if (!shape) {
			return nullptr;
		}
		query->set_shape(shape->get_shape());
		query->set_transform(shape->get_global_transform());
		query->set_collision_mask(body->get_collision_mask());
		return space_around(flying);
	}

	static const Shape *shape_of(const Node *flying) {
		for (int i = 0; i < flying->get_child_count(); i++) {
			const Shape *shape = Object::cast_to<Shape>(flying->get_child(i));
			if (shape && !shape->is_disabled() && shape->get_shape().is_valid()) {
				return shape;
			}
		}
		return nullptr;
	}

	// ---- Turning ----

	void turn_to_target(typename D::Node *flying, double most, Members &members) {
		const Vector2 here = seen_from_above(flying->get_global_position());
		Vector2 there;
		if (most > 0 && !orders.group.is_empty() && find_target(members.of(orders.group, flying), here, there)) {
			const double turn = Math::angle_difference((double)way.angle(), (double)(there - here).angle());
			set_way(flying, way.rotated((float)std::clamp(turn, -most, most)));
		}
	}

	bool find_target(const Array &members, const Vector2 &here, Vector2 &r_place) const {
		float nearest = std::numeric_limits<float>::infinity();
		for (int64_t i = 0; i < members.size(); i++) {
			const typename D::Node *member = Object::cast_to<typename D::Node>(live_object(members[i]));
			if (!member || !member->is_inside_tree() || member->is_queued_for_deletion() || has_hit(member) ||
					is_shooters(member)) {
				continue;
			}
			const Vector2 place = seen_from_above(member->get_global_position());
			if (const float distance = here.distance_squared_to(place); distance < nearest) {
				nearest = distance;
				r_place = place;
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
	bool meet_what_it_touches() {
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
			const Outcome outcome = meet(flying, node_of(touched[SC_NAME("collider_id")]), touched[SC_NAME("normal")]);
			if (outcome == END) {
				end();
				return false;
			}
			if (outcome == FLY_THROUGH) {
				passed.push_back(rid);
			}
			met.push_back(rid);
			TypedArray<RID> left_out = passed.duplicate();
			left_out.append_array(met);
			query->set_exclude(left_out);
		}
		if (!met.is_empty()) {
			query->set_exclude(passed);
		}
		return true;
	}

	enum Outcome { FLY_THROUGH, LEAVE, END };

	Outcome meet(typename D::Node *flying, Node *thing, const Vector &normal) {
		if (!thing || is_shooters(thing)) {
			return FLY_THROUGH;
		}
		if (Node *target = target_at(thing)) {
			if (has_hit(target)) {
				return FLY_THROUGH;
			}
			hits.push_back(target->get_instance_id());
			hit(target, orders.damage, orders.event, node_of(orders.shooter));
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

	/// All that is part of the body that the shooter is or belongs to. A shooter without one is left behind by what starts
	/// inside it.
	bool is_shooters(const Node *thing) const {
		if (orders.shooters_body) {
			return is_at_or_under(thing, orders.shooters_body);
		}
		return thing->get_instance_id() == orders.shooter || (is_new && is_at_or_under(thing, orders.shooter));
	}

public:
	Flight(typename D::Node *p_bullet, double p_angle, const Dictionary &p_settings) :
			SCFlight(p_bullet, p_angle, p_settings), passed(itself(p_bullet)) {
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
	// Saved scenes leave it out.
	made->set_meta(SC_NAME("tallowmere_bullet"), true);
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
	Members members;
	const size_t count = flights.size();
	for (size_t i = 0; i < count; i++) {
		flights[i]->step(p_delta, members);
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
