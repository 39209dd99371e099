// What Carry does while a machine runs.
//
// A carried thing hangs under the hand and keeps a record of how it was: its name, its parent, what it collided with. Its
// old path no longer leads to it, so Put Down and Throw look through all carried things for the one that had that name
// and that parent.
//
// Moving a node runs the game's own code. All settings are read before, and nodes are looked up again afterwards. When
// a script asks the machine while its scene is still coming, the parents are busy with their children, and the whole step
// waits for the end of the frame.
#include "common/addon_script.h"
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/nodes.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/node/carry.h"
#include "sc_machine.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/collision_shapes.h"
#include "world/facing.h"
#include "world/in_the_game.h"
#include "world/new_nodes.h"
#include "world/passing.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>

#include <algorithm>
#include <functional>
#include <type_traits>
#include <vector>

namespace {

// ---- What is carried ----

const StringName &record_key() { return SC_NAME("tallowmere_carried"); }

/// Empty for what isn't carried.
Dictionary record_of(const Node *thing) {
	const Variant record = thing->get_meta(record_key(), Dictionary());
	return record.get_type() == Variant::DICTIONARY ? Dictionary(record) : Dictionary();
}
bool is_carried(const Node *thing) { return !record_of(thing).is_empty(); }

/// All carried things, in the order in which they were picked up.
std::vector<uint64_t> &carried_things() {
	static std::vector<uint64_t> things;
	return things;
}

/// The one that stood at the path before it was picked up.
Node *carried_from(Node *machine, const NodePath &path) {
	const int64_t last = path.get_name_count() - 1;
	if (last < 0 || !machine->is_inside_tree()) {
		return nullptr;
	}
	PackedStringArray above;
	for (int64_t i = 0; i < last; i++) {
		above.push_back(path.get_name(i));
	}
	const String names = (path.is_absolute() ? "/" : "") + String("/").join(above);
	const Node *home = machine_node_at(machine, NodePath(names.is_empty() ? String(".") : names));

	std::vector<uint64_t> &things = carried_things();
	std::erase_if(things, [](uint64_t id) {
		const Node *thing = node_of(id);
		return !thing || !is_carried(thing);
	});
	Node *found = nullptr;
	for (const uint64_t id : things) {
		Node *thing = node_of(id);
		const Dictionary record = record_of(thing);
		if (StringName(record.get("name", "")) != path.get_name(last) ||
				live_node(record.get("parent", Variant())) != home) {
			continue;
		}
		// Others may carry something that was called so there, too.
		if (const Node *self = machine_target(machine); self && is_at_or_under(thing, self)) {
			return thing;
		}
		found = found ? found : thing;
	}
	return found;
}

/// Something else may stand at its place by now. And of several that were carried off from there, the machine finds any.
Node *find_thing(SCMachineBase *machine, const NodePath &path, int change) {
	Node *there = path.is_empty() ? nullptr : machine_node_at(machine, path);
	const bool is_in_a_hand = there && is_carried(there) && machine->get_node_or_null(path) == there;
	if (change != SCCarryAction::PICK_UP && !is_in_a_hand) {
		if (Node *thing = carried_from(machine, path)) {
			there = thing;
		}
	}
	return there && there->is_inside_tree() ? there : nullptr;
}

// ---- Moving ----

using Rest = std::function<void(Node *thing)>;

/// A parent that is letting another child go takes the thing at the end of the frame. The rest waits until then.
void move_thing(Node *thing, Node *parent, const Rest &rest) {
	const uint64_t id = thing->get_instance_id(), new_parent = parent->get_instance_id();
	SCMachine::move_node(thing, parent);
	if (!node_of(id)) {
		return;
	}
	if (const Node *above = thing->get_parent(); above && above->get_instance_id() == new_parent) {
		rest(thing);
	} else {
		when_called(thing, "Carry: rest of the move", rest).call_deferred();
	}
}

// ---- Bodies ----

bool is_physics_body(const Node *node) {
	return Object::cast_to<PhysicsBody2D>(node) || Object::cast_to<PhysicsBody3D>(node);
}

constexpr float FAR_UP = 10000;
void reach_up_to_falling(Rect2 &box, const Variant &speed) {
	if (to_vector2(speed).y > 0) {
		box = Rect2(box.position - Vector2(0, FAR_UP), box.size + Vector2(0, FAR_UP));
	}
}
void reach_up_to_falling(AABB &box, const Variant &speed) {
	if (to_vector3(speed).y < 0) {
		box.size.y += FAR_UP;
	}
}

/// On a thing that was let go of: through whom it passes until it lies clear of him, by his id.
const StringName &passing_key() { return SC_NAME("tallowmere_passing"); }

/// What still comes down on his head isn't: the engine lets nobody walk who has something on that.
template <typename Body>
bool is_clear(Body *thing, Body *bearer) {
	std::conditional_t<std::is_same_v<Body, PhysicsBody2D>, Rect2, AABB> here, there;
	if (!thing->is_inside_tree() || !bearer->is_inside_tree() || !box_of_shapes(thing, here) ||
			!box_of_shapes(bearer, there)) {
		return true;
	}
	reach_up_to_falling(there, velocity_of(thing));
	return !here.intersects(there);
}

/// Lets a thing pass through who had it, until it lies clear of him: it is let go of where he stands. With Jolt, a body that
/// has found another parent is somewhere else for a step. And who is put somewhere else goes there in one step for the engine,
/// and would hit what lay in him.
template <typename Body>
void pass_until_clear(Body *thing, Body *bearer, int steps_to_come = 2) {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	const auto look = [id = bearer->get_instance_id(), steps_to_come](Body *passing) {
		Body *other = node_of<Body>(id);
		if (!other) {
			return;
		}
		const bool clear = is_clear(passing, other);
		if (clear && steps_to_come <= 0) {
			passing->remove_collision_exception_with(other);
			passing->remove_meta(passing_key());
		} else {
			pass_until_clear(passing, other, clear ? steps_to_come - 1 : std::max(steps_to_come - 1, 1));
		}
	};
	tree->connect(
			SC_NAME("physics_frame"), when_called(thing, "Carry: passes its bearer", look), Object::CONNECT_ONE_SHOT);
}

void let_pass(Node *thing, Node *bearer) {
	for (const Variant &each : bodies_of(thing)) {
		with_twin<PhysicsBody2D, PhysicsBody3D>(each, [bearer](auto *body) {
			using Body = std::remove_pointer_t<decltype(body)>;
			Body *other = Object::cast_to<Body>(bearer);
			if (other && !body->get_collision_exceptions().has(other)) {
				body->add_collision_exception_with(other);
				body->set_meta(passing_key(), other->get_instance_id());
				pass_until_clear(body, other);
			}
		});
	}
}

Node *body_above(Node *node) {
	while (node && !is_physics_body(node)) {
		node = node->get_parent();
	}
	return node;
}

// ---- Picking up ----

bool is_mirrored(const Node *thing) {
	const Node2D *flat = Object::cast_to<Node2D>(thing);
	return flat && flat->get_global_transform().determinant() < 0;
}

/// Takes a thing out of the world's way until it is let go of. Then it gets back its name, its home and whether it is mirrored.
void take_hold(Node *thing, const Variant &name, const Variant &home, bool mirrored) {
	wake_what_rests_on(all_shapes_in(thing));
	Dictionary record;
	record["name"] = name;
	record["parent"] = home;
	record["mirrored"] = mirrored;
	record["holders"] = Dictionary();
	Array changes = Array::make(put_on(thing, "metadata/" + String(record_key()), becomes(record), SHADES));
	for (const Variant &each : bodies_of(thing)) {
		Node *body = live_node(each);
		// The area of a sword goes on hitting.
		if (body != thing && !is_physics_body(body)) {
			continue;
		}
		changes.push_back(put_on(body, SC_NAME("collision_layer"), becomes(0), SHADES));
		changes.push_back(put_on(body, SC_NAME("collision_mask"), becomes(0), SHADES));
		if (Object::cast_to<RigidBody2D>(body) || Object::cast_to<RigidBody3D>(body)) {
			changes.push_back(put_on(body, SC_NAME("freeze"), becomes(true), SHADES));
			land_now(body, SC_NAME("freeze"));
		}
		// The engine leaves the wheels of a car behind that is drawn smoothly.
		if (Object::cast_to<VehicleBody3D>(body)) {
			changes.push_back(put_on(body, SC_NAME("physics_interpolation_mode"),
					becomes(Node::PHYSICS_INTERPOLATION_MODE_OFF), SHADES));
			land_now(body, SC_NAME("physics_interpolation_mode"));
		}
	}
	record["changes"] = changes;
	carried_things().push_back(thing->get_instance_id());
}

/// Stands in the copy where the node stands in the original. Null for one that isn't in that.
Node *counterpart_in(Node *copy, const Node *original, Node *node) {
	if (!node || !is_at_or_under(node, original)) {
		return nullptr;
	}
	// A copy has the same names, but for the @ in those that the engine has given.
	return copy->get_node_or_null(NodePath(String(original->get_path_to(node)).replace("@", "_")));
}

/// Nothing that passes is on a copy, but what is held in the original is held in the copy, too: the thing itself, or what
/// somebody has in his hand.
void hold_copy(Node *copy, const Node *original) {
	const std::vector<uint64_t> things = carried_things();
	for (const uint64_t id : things) {
		Node *thing = node_of(id);
		Node *copied = counterpart_in(copy, original, thing);
		const Dictionary record = copied ? record_of(thing) : Dictionary();
		if (!record.is_empty()) {
			Node *home = live_node(record["parent"]), *own_home = counterpart_in(copy, original, home);
			take_hold(copied, record["name"], own_home ? own_home : home, record["mirrored"]);
		}
	}
}

/// A mirrored hand mirrors what it holds; by itself the thing stands upright in it.
void snap_to_parent(Node *thing) {
	if (Node3D *deep = Object::cast_to<Node3D>(thing)) {
		deep->set_transform(Transform3D(Basis::from_scale(deep->get_scale().abs()), Vector3()));
	} else if (Node2D *flat = Object::cast_to<Node2D>(thing)) {
		flat->set_transform(Transform2D(0, flat->get_scale().abs(), 0, Vector2()));
	}
}

/// Whether another one has taken it from him since. His machine hears nothing of that.
bool was_taken_from(Node *who, const Node *thing) {
	const Node *body = body_above(who);
	const Dictionary holders = record_of(thing).get("holders", Dictionary());
	return body && !(bool)holders.get(id_of(body), true);
}

/// Whoever gives it to another one, such as a cart that he loads, still has it in hand, too.
void pick_up(Node *thing, Node *hand, bool snaps, Node *giver) {
	if (!is_carried(thing)) {
		take_hold(thing, thing->get_name(), thing->get_parent(), is_mirrored(thing));
	}
	// Or it would slide out of the hand by what has hit it before.
	thing->remove_meta(SC_NAME("tallowmere_push"));
	Dictionary holders = record_of(thing)["holders"];
	for (const Variant &each : holders.keys()) {
		holders[each] = false;
	}
	for (Node *each : {hand, giver}) {
		holders[id_of(body_above(each))] = true;
	}
	move_thing(
			thing, hand, snaps ? snap_to_parent : [](Node *) {});
}

// ---- Letting go ----

/// Where it came from; when that is gone or switched off, the scene being played.
Node *home_of(Node *thing, const Dictionary &record) {
	Node *home = live_node(record.get("parent", Variant()));
	return is_in_the_game(home) && !is_at_or_under(home, thing) ? home : home_of_new_nodes(thing);
}

/// A speed in the directions that the hand faces, as it is in the world. Nothing when the two are of different worlds.
Variant speed_from(const Node *hand, const Node *thing, const Vector3 &speed) {
	const Node3D *deep = Object::cast_to<Node3D>(hand);
	if (deep && Object::cast_to<Node3D>(thing)) {
		return way_from(deep, speed);
	}
	const Node2D *flat = Object::cast_to<Node2D>(hand);
	if (flat && Object::cast_to<Node2D>(thing)) {
		return way_as_it_looks(flat, Vector2(speed.x, speed.y));
	}
	return Variant();
}

/// Keeps its heading and its size.
void stand_upright(Node3D *thing) {
	Basis basis = thing->get_global_basis();
	Vector3 size = basis.get_scale_abs();
	if (basis.determinant() < 0) {
		// A mirrored one has a heading only when it is seen as mirrored by its width.
		basis.set_column(0, -basis.get_column(0));
		size.x = -size.x;
	}
	const Vector3 heading(0, basis.get_euler_normalized().y, 0);
	thing->set_global_basis(Basis::from_euler(heading) * Basis::from_scale(size));
}

/// The hand was mirrored, and what it held with it.
void turn_over(Node2D *thing) {
	Transform2D place = thing->get_global_transform();
	place[0] = -place[0];
	thing->set_global_transform(place);
}

void let_fly(Node *thing, const Variant &flight) {
	if (is_character(thing) && last_driven_frame(thing) >= 0) {
		// Its machine gives it a speed of its own in the next tick.
		move_script.call(SC_NAME("add_push"), thing, flight);
	} else {
		set_velocity_of(thing, flight);
	}
}

/// Gives it back what it was before it was picked up.
void set_free(Node *thing, const Dictionary &record, const Variant &flight) {
	// The engine changed the name if the hand held another one of it. One that it had made up before isn't worth having again.
	const StringName name = record.get("name", thing->get_name());
	if (thing->get_name() != name && !String(name).begins_with("@")) {
		thing->set_name(name);
	}
	if (Node3D *deep = Object::cast_to<Node3D>(thing)) {
		stand_upright(deep);
	} else if (is_mirrored(thing) != (bool)record.get("mirrored", false)) {
		turn_over(Object::cast_to<Node2D>(thing));
	}
	for (const Variant &change : (Array)record.get("changes", Array())) {
		take_off(change);
	}
	for (const Variant &body : bodies_of(thing)) {
		land_now(live_node(body), SC_NAME("freeze"));
	}
	std::erase(carried_things(), thing->get_instance_id());
	if (flight.get_type() != Variant::NIL) {
		let_fly(thing, flight);
	}
}

/// A hand reaches through walls, and what it lets go of there would be lost behind them. So the thing comes from its bearer
/// then, and stays where that ends. It is lifted first, as the board of a shelf is no wall to who reaches over it.
template <typename D>
void keep_before_walls(typename D::Node *thing, typename D::Body *bearer) {
	std::conditional_t<std::is_same_v<D, SCFlat>, Rect2, AABB> box;
	typename D::Space *space = space_around(bearer);
	if (!space || !box_of_shapes(bearer, box)) {
		return;
	}
	const auto wall_between = [&](const typename D::Vector &from, const typename D::Vector &to) -> Dictionary {
		return space->intersect_ray(
				D::RayQuery::create(from, to, bearer->get_collision_mask(), itself(bearer) + itself(thing)));
	};
	const typename D::Vector middle = box.get_center(), hand = thing->get_global_position();
	typename D::Vector from = middle;
	from.y = hand.y;
	if (!wall_between(middle, from).is_empty()) {
		from = middle;
	}
	const Dictionary wall = wall_between(from, hand);
	if (wall.is_empty()) {
		return;
	}
	typename D::Vector end = wall[SC_NAME("position")];
	if (auto *body = Object::cast_to<typename D::Body>(thing); body && is_in_a_space(body)) {
		Ref<std::conditional_t<std::is_same_v<D, SCFlat>, KinematicCollision2D, KinematicCollision3D>> stop;
		stop.instantiate();
		auto start = thing->get_global_transform();
		start.set_origin(from);
		end = body->test_move(start, hand - from, stop) ? from + stop->get_travel() : hand;
	}
	thing->set_global_position(end);
}

/// When a 2D character turns round, his hand stays on its side, and what he throws from behind would hit him.
void bring_before(const Node *bearer, Node *thing) {
	const Node2D *thrower = Object::cast_to<Node2D>(bearer), *hand = Object::cast_to<Node2D>(thing->get_parent());
	Node2D *flat = Object::cast_to<Node2D>(thing);
	if (!thrower || !hand || !flat) {
		return;
	}
	const Vector2 ahead = way_as_it_looks(hand, Vector2(1, 0)), place = flat->get_global_position();
	const float behind = (thrower->get_global_position() - place).dot(ahead);
	if (behind > 0) {
		flat->set_global_position(place + ahead * behind * 2);
	}
}

/// Whether Move To has laid it there, such as onto an altar.
bool is_laid_down(const Node *thing) {
	const StringName &mark = SC_NAME("tallowmere_laid_at");
	return thing->has_meta(mark) && to_vector3(thing->get_meta(mark)).is_equal_approx(to_vector3(node_position(thing)));
}

void let_go(Node *thing, const Vector3 &speed) {
	const Dictionary record = record_of(thing);
	if (record.is_empty()) {
		return;
	}
	// The hand may be gone once the thing has left it.
	const Variant flight = speed == Vector3() ? Variant() : speed_from(thing->get_parent(), thing, speed);
	const uint64_t bearer = id_of(body_above(thing->get_parent()));
	if (speed != Vector3()) {
		bring_before(node_of(bearer), thing);
	}
	const bool is_laid = speed == Vector3() && is_laid_down(thing);
	move_thing(thing, home_of(thing, record), [record, flight, bearer, is_laid](Node *moved) {
		let_pass(moved, node_of(bearer));
		set_free(moved, record, flight);
		if (is_laid) {
			return;
		}
		with_twin<PhysicsBody2D, PhysicsBody3D>(node_of(bearer), [moved](auto *body) {
			using D = std::conditional_t<std::is_same_v<decltype(body), PhysicsBody2D *>, SCFlat, SCDeep>;
			if (auto *thing = Object::cast_to<typename D::Node>(moved)) {
				keep_before_walls<D>(thing, body);
			}
		});
	});
}

/// For a scene that is put back as it was.
bool put_down(Node *thing) {
	const bool is_held = thing && thing->is_inside_tree() && is_carried(thing);
	if (is_held) {
		let_go(thing, Vector3());
	}
	return is_held;
}

/// The same for what was in a hand then.
bool take_up(Node *thing, Node *hand) {
	const bool can_hold =
			thing && hand && thing->is_inside_tree() && hand->is_inside_tree() && !is_at_or_under(hand, thing);
	if (can_hold) {
		pick_up(thing, hand, false, nullptr);
	}
	return can_hold;
}

// ---- The action ----

/// All that one of them needs, since it may have to wait.
struct Step {
	int change;
	uint64_t hand;
	bool snaps;
	Vector3 speed;
	/// Who is told that a thing can't fly.
	uint64_t machine;
	uint64_t action;
	int index;
};

void carry_out(const Step &step, Node *thing) {
	if (!thing->is_inside_tree()) {
		return;
	}
	Object *machine = ObjectDB::get_instance(step.machine);
	Node *self = machine ? machine_target(machine) : nullptr;
	if (step.change == SCCarryAction::PICK_UP) {
		Node *hand = node_of(step.hand);
		if (hand && hand->is_inside_tree() && !is_at_or_under(hand, thing)) {
			pick_up(thing, hand, step.snaps, self);
		}
		return;
	}
	Object *action = ObjectDB::get_instance(step.action);
	if (was_taken_from(self, thing)) {
		return;
	}
	if (step.change == SCCarryAction::THROW && machine && action && is_carried(thing) &&
			velocity_of(thing) == Variant()) {
		action->call(SC_NAME("_warn_carry"), machine, step.index, (int)SCCarryAction::CANNOT_FLY, thing);
	}
	let_go(thing, step.speed);
}

struct Carry final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const int change = SC_SETTING(action, change);
		Node *thing = find_thing(machine, SC_SETTING(action, node_path), change);
		Node *hand = change == SCCarryAction::PICK_UP ? node_for_path(machine, SC_SETTING(action, carried_by_path))
													  : nullptr;
		const auto refuse = [&](int which) { action->call(SC_NAME("_warn_carry"), machine, index, which, thing); };

		if (!thing) {
			refuse(SCCarryAction::NO_NODE);
		} else if (change == SCCarryAction::PICK_UP && !(hand && hand->is_inside_tree())) {
			refuse(SCCarryAction::NO_HAND);
		} else if (change == SCCarryAction::PICK_UP && is_at_or_under(hand, thing)) {
			refuse(SCCarryAction::CARRIES_ITSELF);
		} else if (change == SCCarryAction::PICK_UP || change == SCCarryAction::PUT_DOWN ||
				change == SCCarryAction::THROW) {
			const Step step = {change, hand ? hand->get_instance_id() : 0, SC_SETTING(action, snap_to_the_hand),
					change == SCCarryAction::THROW ? to_vector3(SC_SETTING(action, throw)) : Vector3(),
					machine->get_instance_id(), action->get_instance_id(), index};
			// What is put down may only be picked up at the end of this frame, so the machine's own start counts as well.
			const Node *parents[] = {machine->get_parent(), thing->get_parent(),
					change == SCCarryAction::PICK_UP ? hand : home_of(thing, record_of(thing))};
			if (std::any_of(std::begin(parents), std::end(parents),
						[](const Node *each) { return each && is_busy_with_children(each); })) {
				when_called(thing, "Carry: later", [step](Node *later) { carry_out(step, later); }).call_deferred();
			} else {
				carry_out(step, thing);
			}
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(carry) {
	register_native_action<Carry>("carry");
	register_native_helper("carry_put_down", &helper_of<&put_down>);
	register_native_helper("carry_pick_up", &helper_of<&take_up>);
	register_native_helper("hold_copy", &helper_of<&hold_copy>);
}
