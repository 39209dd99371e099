// What Click To Move does while a machine runs.
//
// It moves nothing: each tick it writes the direction to walk into a variable that others write, too. A click sets a goal,
// on the ground or a node; a held button drags the ground goal along; a way round walls is looked up anew a few times a
// second. One zero is written when the walking ends, and then the variable belongs to the others. Whatever else somebody
// has written there means that he steers now, and the click is forgotten.
#include "common/by_object.h"
#include "common/ids.h"
#include "common/timed_work.h"
#include "common/twins.h"
#include "design/lists.h"
#include "kinds/input/click_to_move.h"
#include "kinds/input/fingers.h"
#include "kinds/input/players_event.h"
#include "kinds/obstacles.h"
#include "kinds/physics/move_character.h"
#include "kinds/reaching.h"
#include "kinds/steering.h"
#include "kinds/ui/visible.h"
#include "sc_machine.h"
#include "world/body_notes.h"
#include "world/collision_shapes.h"
#include "world/input.h"
#include "world/mouse_place.h"
#include "world/pointer_over_ui.h"
#include "world/senses.h"
#include "world/users.h"
#include "world/velocity.h"
#include "world/ways.h"

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>
#include <memory>
#include <optional>
#include <type_traits>

namespace {

// ---- What it remembers ----

/// A place on the ground, or in its stead a node.
const StringName &goal() { return SC_NAME("goal"); }
const StringName &target() { return SC_NAME("target"); }
/// Where he stood as that was clicked.
const StringName &came_from() { return SC_NAME("came_from"); }
/// Whether that node is to be used.
const StringName &use() { return SC_NAME("use"); }
/// The direction that it wrote last.
const StringName &wrote() { return SC_NAME("wrote"); }
/// Whether the button has been down since a click on the ground.
const StringName &leads() { return SC_NAME("leads"); }
const StringName &path() { return SC_NAME("path"); }
const StringName &path_goal() { return SC_NAME("path_goal"); }
const StringName &path_at() { return SC_NAME("path_at"); }
/// The number of the corner to which it walks; none where no way is known.
const StringName &next() { return SC_NAME("next"); }
/// Of a goal on which somebody stands: how near he came to it, and for how many steps he has leant on that one since.
const StringName &came_within() { return SC_NAME("came_within"); }
const StringName &in_vain() { return SC_NAME("in_vain"); }

// ---- Distances and ways ----

constexpr double STEERS_FROM = 0.05;
constexpr double LOOKS_AGAIN_AFTER = 0.3;
/// Who is this near to the end of a way has come to it: in pixels, or in metres.
template <typename V>
constexpr double NEAR_END = std::is_same_v<V, Vector2> ? 8 : 0.25;

/// Along the ground.
double distance(const Vector2 &a, const Vector2 &b) { return a.distance_to(b); }
double distance(const Vector3 &a, const Vector3 &b) { return std::hypot((double)b.x - a.x, (double)b.z - a.z); }

Vector2 along_ground(const Vector2 &way) { return way; }
Vector3 along_ground(const Vector3 &way) { return Vector3(way.x, 0, way.z); }

PackedVector2Array find_way(const RID &map, const Vector2 &from, const Vector2 &to) {
	return NavigationServer2D::get_singleton()->map_get_path(map, from, to, true);
}
PackedVector3Array find_way(const RID &map, const Vector3 &from, const Vector3 &to) {
	return NavigationServer3D::get_singleton()->map_get_path(map, from, to, true);
}

template <typename Corners>
double length_of(const Corners &way) {
	double length = 0;
	for (int64_t i = 1; i < way.size(); i++) {
		length += way[i - 1].distance_to(way[i]);
	}
	return length;
}

/// The upright box around a body or an area. Nothing for any other node, and without shapes.
template <typename V>
auto box_around(Node *thing) {
	constexpr bool IS_FLAT = std::is_same_v<V, Vector2>;
	auto *body = Object::cast_to<std::conditional_t<IS_FLAT, CollisionObject2D, CollisionObject3D>>(thing);
	std::conditional_t<IS_FLAT, Rect2, AABB> box;
	return body && box_of_shapes(body, box) ? std::optional(box) : std::nullopt;
}

template <typename V, typename Box>
double distance_to_box(const V &place, const Box &box) {
	return distance(place, place.clamp(box.position, box.get_end()));
}

/// The middle of the side through which somebody comes in who walks from there straight to the middle.
template <typename V, typename Box>
V side_towards(const V &from, const Box &box) {
	constexpr int ACROSS = std::is_same_v<V, Vector2> ? 1 : 2;
	const V half = box.size / 2, way = from - box.get_center();
	const int axis = std::abs(way.x) * half[ACROSS] > std::abs(way[ACROSS]) * half.x ? 0 : ACROSS;
	V side = box.get_center();
	side[axis] += std::copysign(half[axis], way[axis]);
	return side;
}

/// The mesh has a hole for a piece of furniture, and a way to its middle ends on whichever side is a hair nearer to that, or
/// beside what can be walked on above it. So he goes to the side from which he came if that is shorter and as close to the thing,
/// or else closer, with no wall in between.
template <typename Body, typename V, typename Corners>
Corners better_way_to(Node *thing, const RID &map, Body *body, const V &came_from, const Corners &way) {
	const auto box = box_around<V>(thing);
	const double gap = box && !way.is_empty() ? distance_to_box(way[way.size() - 1], *box) : 0;
	if (gap <= 0) {
		return way;
	}
	const V side = side_towards(came_from, *box);
	V foot = side;
	if constexpr (std::is_same_v<V, Vector3>) {
		foot.y = box->position.y;
	}
	const Corners other = find_way(map, body->get_global_position(), foot);
	if (other.is_empty()) {
		return way;
	}
	// No mesh keeps everywhere as far from a thing.
	constexpr double UNEVEN = 2 * NEAR_END<V>;
	const V end = other[other.size() - 1];
	const double closer_by = gap - distance_to_box(end, *box);
	if (closer_by < -UNEVEN || (closer_by <= UNEVEN && length_of(other) >= length_of(way))) {
		return way;
	}
	const int64_t walls = body->get(SC_NAME("collision_mask"));
	return is_line_clear(body, side + along_ground(end - side), side, thing, walls, Array()) ? other : way;
}

/// Looks up a way. One of less than two corners leads nowhere.
template <typename Body, typename V>
void look_for_way(Body *body, Dictionary memory, Node *thing, const V &to, double now) {
	const RID map = built_map_of(body);
	auto corners = map.is_valid() ? find_way(map, body->get_global_position(), to) : decltype(find_way(map, to, to))();
	if (thing) {
		corners = better_way_to(thing, map, body, V(memory[came_from()]), corners);
	}
	memory[path()] = corners;
	memory[path_goal()] = to;
	memory[path_at()] = now;
	memory[next()] = 1;
}

/// Others move the walker, and nobody knows how fast. Whoever trembles at a wall makes less than a share of this, and stands.
SCStride stride_of_walker(const Node *body) {
	return {.speed = 4 * slowest_walk_of(body), .falls = is_seen_from_the_side(body), .delta = 1};
}

/// Whoever turns any sooner runs into what the way leads round.
template <typename V>
bool lies_behind(const V &corner, const V &here, const V &before) {
	return along_ground(corner - here).dot(along_ground(corner - before)) <= 0;
}

/// The corner to walk to now, or the goal itself where there is no mesh. Nothing when the way has ended, and when something at
/// its end is in the way.
template <typename Body, typename V>
std::optional<V> next_corner(Body *body, Dictionary memory, Node *thing, const V &to, double tolerance) {
	const V here = body->get_global_position();
	const double now = (double)Time::get_singleton()->get_ticks_msec() / 1000.0;
	const bool knows_way = memory.has(next()) && distance(memory[path_goal()], to) <= tolerance &&
			now - (double)memory[path_at()] <= LOOKS_AGAIN_AFTER;
	if (!knows_way) {
		look_for_way(body, memory, thing, to, now);
	}

	const decltype(find_way(RID(), to, to)) corners = memory[path()];
	const int64_t last = corners.size() - 1;
	if (last < 1) {
		memory.erase(next());
		return to;
	}
	const SCStride stride = stride_of_walker(body);
	int64_t i = memory[next()];
	while (i < last &&
			(lies_behind(corners[i], here, corners[i - 1]) || is_held_off(body, distance(here, corners[i]), stride) ||
					is_taken(body, corners[i], stride))) {
		i++;
	}
	memory[next()] = i;
	const V ahead = corner_past_wall(body, corners[i], i == last, stride);
	const bool is_at_end = i == last && distance(here, corners[last]) <= std::max(tolerance, NEAR_END<V>);
	const bool comes_nearer = ahead == corners[i] && distance(corners[last], to) <= tolerance;
	return is_at_end && !comes_nearer ? std::nullopt : std::optional<V>(ahead);
}

// ---- Clicks ----

/// What a machine has come to. The click that led there isn't taken anew.
SCToldNow come_to_now;

/// Nil for nowhere.
Variant ground_under_mouse(SCMachineBase *machine, Node *body) {
	if (const Node3D *deep = Object::cast_to<Node3D>(body)) {
		return mouse_in_3d(machine->get_viewport()->get_camera_3d(), deep->get_global_position().y, 0xFFFFFFFF);
	}
	const Node2D *flat = Object::cast_to<Node2D>(body);
	return flat ? Variant(mouse_in_2d(flat)) : Variant();
}

/// Something on neither of the layers, such as a node without any, is no thing to use.
bool is_to_be_used(const Node *thing, int64_t targets, int64_t uses) {
	const Variant layer = thing->get(SC_NAME("collision_layer"));
	return layer.get_type() != Variant::NIL && !((int64_t)layer & targets) && (int64_t)layer & uses;
}

/// The machines that have led somebody by a click.
SCByObject<bool> &led_by_clicks() {
	static auto *const machines = new SCByObject<bool>;
	return *machines;
}

void take_click(SCMachineBase *machine, Object *action, Dictionary memory) {
	led_by_clicks().of(machine->get_instance_id()) = true;
	Node *body = machine_target(machine);
	const int64_t targets = SC_SETTING(action, targets), uses = SC_SETTING(action, uses);
	Node *thing = targets | uses ? node_under_mouse(body, targets | uses) : nullptr;
	if (thing && !is_at_or_under(body, thing)) {
		const bool is_used = is_to_be_used(thing, targets, uses);
		memory[target()] = thing;
		memory[came_from()] = node_position(body);
		memory.erase(next());
		memory[use()] = is_used;
		memory.erase(goal());
		memory.erase(leads());
		if (!is_used) {
			store(machine, SC_SETTING(action, store_target_in), thing);
		}
		return;
	}
	memory.erase(target());
	memory.erase(in_vain());
	memory[leads()] = true;
	if (const Variant ground = ground_under_mouse(machine, body); ground.get_type() != Variant::NIL) {
		memory[goal()] = ground;
	}
}

bool is_for_others(SCMachineBase *machine, Object *action) {
	const Viewport *view = machine->get_viewport();
	return is_pinched_now() || is_beside_view(view, view->get_mouse_position()) ||
			action->call(SC_NAME("_over_the_screen"), machine);
}

/// Whether a machine opens and shuts it, or what it is in.
bool is_menu(Control *control) {
	const Array machines = SCMachine::machines_in_the_scene();
	for (SCMachine *machine : live_in<SCMachine>(machines)) {
		const Array states = machine->all_states();
		for (const SCMachineState *state : live_in<SCMachineState>(states)) {
			for (const SCSetVisibleAction *action : live_in<SCSetVisibleAction>(state->actions)) {
				const Node *shown = node_for_path(machine, action->node_path);
				if (shown && is_at_or_under(control, shown)) {
					return true;
				}
			}
		}
	}
	return false;
}

/// The picture of a room may take each click. Once one has led somewhere, others are meant for what takes them.
void warn_of_background(SCMachineBase *machine, Object *action, int index) {
	if (led_by_clicks().find(machine->get_instance_id())) {
		return;
	}
	Control *background = background_taking_click(machine->get_viewport());
	if (background && !is_menu(background)) {
		action->call(SC_NAME("_warn_background"), machine, index, background);
	}
}

/// Takes a new click, or lets a held button drag the goal along. True for a click.
///
/// Only a press that began on the ground leads anybody. Another one is meant for a button of the interface.
bool follow_button(SCMachineBase *machine, Object *action, int index, Dictionary memory, Node *body) {
	const StringName button = SC_SETTING(action, button);
	if (input_just_pressed(machine, button) && !come_to_now.by(machine)) {
		if (!is_for_others(machine, action)) {
			take_click(machine, action, memory);
			return true;
		}
		warn_of_background(machine, action, index);
		memory.erase(leads());
	}
	if (!input_is_held(button) || is_held_on_touch_button()) {
		memory.erase(leads());
	} else if (is_pinched_now()) {
		memory.erase(leads());
		memory.erase(goal());
		memory.erase(target());
	} else if (memory.has(leads())) {
		if (const Variant ground = ground_under_mouse(machine, body); ground.get_type() != Variant::NIL) {
			memory[goal()] = ground;
		}
	}
	return false;
}

// ---- The direction ----

/// Whether somebody else has written a direction since this action did.
bool is_steered_by_others(const Variant &now, const Variant &written) {
	if (is_null_or_freed(now) || (now.get_type() == written.get_type() && now == written)) {
		return false;
	}
	return (now.get_type() == Variant::VECTOR2 && Vector2(now).length() > STEERS_FROM) ||
			(now.get_type() == Variant::VECTOR3 && Vector3(now).length() > STEERS_FROM);
}

void walk(SCMachineBase *machine, const StringName &store_in, Dictionary memory, const Variant &direction) {
	memory[wrote()] = direction;
	store(machine, store_in, direction);
}

/// Answers whether it walked until now.
template <typename V>
bool stand(SCMachineBase *machine, const StringName &store_in, Dictionary memory) {
	const Variant zero = V(), before = memory.get(wrote(), zero);
	const bool walked = before.get_type() != zero.get_type() || before != zero;
	if (walked || is_null_or_freed(machine->get_value(store_in))) {
		walk(machine, store_in, memory, zero);
	} else {
		memory[wrote()] = zero;
	}
	return walked;
}

// ---- A tick ----

/// Whether the edge of a thing is that near. The middle of something wide may be out of reach from all around.
template <typename V>
bool is_at_edge(const V &here, Node *thing, double reach) {
	const auto box = box_around<V>(thing);
	return box && distance_to_box(here, *box) <= reach;
}

/// Whether a character gets no further. Others move him, so that only the slowest walk is a measure. A floating one that runs straight
/// into a wall keeps a velocity there.
bool is_held_up(Node *body) {
	double speed = walking_speed_of(body).value_or(0);
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](const auto *character) {
		speed = std::min<double>(speed, along_ground(character->get_real_velocity()).length());
	});
	return speed <= slowest_walk_of(body);
}

/// Whether he leans on the wall right where a thing is that isn't solid itself, such as a door that is only a picture there.
template <typename V>
bool leans_on_wall_at(Node *body, Node *thing) {
	using Character = std::conditional_t<std::is_same_v<V, Vector2>, CharacterBody2D, CharacterBody3D>;
	Character *character = Object::cast_to<Character>(body);
	const auto own = box_around<V>(character), box = box_around<V>(thing);
	if (!own || !box || !own->grow(NEAR_END<V>).intersects(*box)) {
		return false;
	}
	const V way = along_ground(box->get_center() - own->get_center());
	bool leans = false;
	for (int i = 0; !leans && i < character->get_slide_collision_count(); i++) {
		leans = character->get_slide_collision(i)->get_normal().dot(way) < 0;
	}
	return leans;
}

/// Whether he leans on a thing and gets no further. Along a wall he slides on to its middle, or round it. But whatever moves by
/// itself may be walking off with him.
template <typename V>
bool is_stopped_by(Node *body, Node *thing) {
	if (leans_on(body, thing)) {
		return is_held_up(body) || velocity_of(thing).get_type() != Variant::NIL;
	}
	return thing && is_held_up(body) && leans_on_wall_at<V>(body, thing);
}

/// Whether the mesh leads nobody within reach of a thing. From behind a door or across a river, it may lead others there.
template <typename V>
bool is_out_of_reach_for_all(Node *body, Node *thing, const V &to, double reach) {
	const RID map = built_map_of(body);
	const V nearest = map.is_valid() ? nearest_on_mesh(map, to) : to;
	return distance(nearest, to) > reach && !is_at_edge(nearest, thing, reach);
}

/// Whether he leans on somebody or something that stands right there, and is no wall: the way leads round those.
template <typename V>
bool leans_on_what_is_at(Node *body, const V &place) {
	using Character = std::conditional_t<std::is_same_v<V, Vector2>, CharacterBody2D, CharacterBody3D>;
	constexpr float AS_LARGE_AS_A_WALL = 4;
	Character *character = Object::cast_to<Character>(body);
	for (int i = 0; character && i < character->get_slide_collision_count(); i++) {
		Node *other = Object::cast_to<Node>(character->get_slide_collision(i)->get_collider());
		const auto own = box_around<V>(body), box = box_around<V>(other);
		if (own && box && box->size.length() < AS_LARGE_AS_A_WALL * own->size.length() &&
				distance_to_box(place, *box) <= 0 && leans_on(body, other)) {
			return true;
		}
	}
	return false;
}

/// Whether somebody or something stands on the goal, and he comes no nearer to it. Until then he may be on his way round
/// to the other side, or push it on.
template <typename V>
bool finds_it_taken(Node *body, Dictionary memory, const V &to, double tolerance) {
	// A door there may be opening.
	constexpr int64_t STEPS_IN_VAIN = 90;
	const bool leans = leans_on_what_is_at(body, to);
	if (!leans && !memory.has(in_vain())) {
		return false;
	}
	const double left = distance(V(node_position(body)), to);
	const bool is_new = !memory.has(in_vain()) || distance(V(memory[path_goal()]), to) > tolerance;
	const double nearest = is_new ? INFINITY : (double)memory[came_within()];
	if (left < nearest - NEAR_END<V> / 20) {
		memory[came_within()] = left;
		memory[in_vain()] = 0;
	} else if (leans) {
		memory[in_vain()] = (int64_t)memory[in_vain()] + 1;
	}
	return (int64_t)memory[in_vain()] >= STEPS_IN_VAIN && left <= nearest + NEAR_END<V>;
}

/// clicked: whether the goal was chosen just now.
template <typename Body>
void step(SCMachineBase *machine, Object *action, int index, Body *body, bool clicked) {
	using V = decltype(body->get_global_position());
	const StringName store_in = SC_SETTING(action, store_in);
	Dictionary memory = machine->slot(index);
	if (is_steered_by_others(machine->get_value(store_in), memory.get(wrote(), Variant()))) {
		memory.erase(goal());
		memory.erase(target());
		memory.erase(wrote());
		return;
	}
	clicked |= follow_button(machine, action, index, memory, body);
	// Whoever watches the variable for what was clicked on can do anything.
	if (!machine->still_here() || machine_target(machine) != body) {
		return;
	}

	// Where to, and how near is there.
	Node *thing = live_node(memory.get(target(), Variant()));
	if (thing && !thing->is_inside_tree()) {
		thing = nullptr;
	}
	if (!thing) {
		memory.erase(target());
	}
	if (!thing && !memory.has(goal())) {
		stand<V>(machine, store_in, memory);
		return;
	}
	const V to = thing ? V(node_position(thing)) : V(memory[goal()]);
	const double stop_within = SC_SETTING(action, stop_within);
	const double near_enough = thing ? (double)SC_SETTING(action, reach) : stop_within;
	const V here = body->get_global_position();
	bool is_there = distance(here, to) <= near_enough || is_stopped_by<V>(body, thing) ||
			(!thing && finds_it_taken(body, memory, to, stop_within));
	if (const std::optional<V> ahead = is_there ? std::nullopt : next_corner(body, memory, thing, to, stop_within)) {
		walk(machine, store_in, memory, direction_of(along_ground(*ahead - here)));
		return;
	}

	// It has arrived, or can't come any nearer.
	is_there = is_there || leans_on(body, thing) || is_at_edge(here, thing, near_enough);
	memory.erase(goal());
	memory.erase(target());
	const bool is_used = memory.get(use(), false);
	if (thing && is_used && !is_there && is_out_of_reach_for_all(body, thing, to, near_enough)) {
		action->call(SC_NAME("_warn_reach"), machine, index, thing);
	}
	const uint64_t thing_id = id_of(thing);
	const StringName event = thing ? SC_SETTING(action, in_reach_event) : SC_SETTING(action, arrived_event);
	const StringName used_event = SC_SETTING(action, used_event);
	const bool walked = stand<V>(machine, store_in, memory);
	// A held button sets a goal in every tick, and that is no new arrival.
	if (!thing && !walked && !clicked) {
		return;
	}
	come_to_now.note(machine, thing_id);
	if (!thing) {
		send_for_player(machine, event);
	} else if (is_there && !is_used) {
		send_for_player(machine, event);
	} else if (is_there && machine->still_here()) {
		use_thing(node_of(thing_id), machine_target(machine), used_event);
	}
}

// ---- After its state ----

/// Whether Move Character is in a state around the one that is being left, and goes along the direction in that variable.
bool goes_on_walking(SCMachineBase *machine, const StringName &direction) {
	const Array states = machine->active_states();
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		for (const SCMoveCharacterAction *walk : live_in<SCMoveCharacterAction>(state->actions)) {
			if (walk->direction_variable == direction) {
				return true;
			}
		}
	}
	return false;
}

/// Has a walker whom nobody leads any more stand where he was sent to, unless somebody else has steered him by then.
class LastSteps final : public SCTimedWork {
	const StringName store_in;
	const Variant direction;
	const Vector3 goal;

	void go_on(SCMachineBase *machine, double delta) override {
		const Node *body = machine_target(machine);
		if (!body || !body->is_inside_tree() || machine->get_value(store_in) != direction) {
			kill();
		} else if (to_vector3(direction).dot(goal - to_vector3(node_position(body))) <= 0) {
			kill();
			store(machine, store_in,
					direction.get_type() == Variant::VECTOR2 ? Variant(Vector2()) : Variant(Vector3()));
		}
	}

public:
	LastSteps(const SCMachineBase *machine, const StringName &store_in, const Variant &direction, const Vector3 &goal) :
			SCTimedWork(machine), store_in(store_in), direction(direction), goal(goal) {}
};

struct ClickToMove final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		memory.clear();
		const Variant now = machine->get_value(SC_SETTING(action, store_in));
		if (is_left_from_before(machine, index, now)) {
			memory[wrote()] = now;
		}
		const bool is_held = machine->is_inside_tree() && input_is_held(SC_SETTING(action, button)) &&
				!is_for_others(machine, action);
		const std::optional<uint64_t> come_to = come_to_now.by(machine);
		const bool clicked = is_held && !come_to;
		if (clicked) {
			take_click(machine, action, memory);
		} else if (is_held && *come_to == 0) {
			memory[leads()] = true;
		}
		step_if_there(machine, action, index, clicked);
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action)) {
			step_if_there(machine, action, index, false);
		} else {
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		const Variant written = memory.get(wrote(), Variant());
		const bool others_steer = written.get_type() == Variant::NIL;
		const bool walks = is_steered_by_others(written, Variant());
		// Whoever stands may be about to get back, from a saved game, the direction in which he walked.
		if (others_steer || walks) {
			left_behind().of(machine->get_instance_id()) = written;
		}
		const StringName store_in = SC_SETTING(action, store_in);
		if (walks && !machine->is_leaving_tree() && goes_on_walking(machine, store_in)) {
			const Node *thing = live_node(memory.get(target(), Variant()));
			const bool is_there = thing && thing->is_inside_tree();
			const Vector3 to = to_vector3(is_there ? node_position(thing) : memory.get(goal(), Variant()));
			SCTimedWork::start(std::make_shared<LastSteps>(machine, store_in, written, to), machine);
		}
	}

private:
	/// What it wrote last as its state was left, by the machine.
	static SCByObject<Variant> &left_behind() {
		static auto *const directions = new SCByObject<Variant>;
		return *directions;
	}
	/// Whoever was led away, saved or sent through a door on his way still has its direction, which is nobody else's.
	static bool is_left_from_before(SCMachineBase *machine, int index, const Variant &now) {
		const Variant *left = left_behind().find(machine->get_instance_id());
		return is_steered_by_others(now, Variant()) &&
				(!left || machine->begins_again(index) || !is_steered_by_others(now, *left));
	}

	static void step_if_there(SCMachineBase *machine, Object *action, int index, bool clicked) {
		if (!machine->is_inside_tree()) {
			return;
		}
		Node *body = machine_target(machine);
		body = body && body->is_inside_tree() ? body : nullptr;
		const bool walks =
				with_twin<Node2D, Node3D>(body, [&](auto *walker) { step(machine, action, index, walker, clicked); });
		if (!walks && is_new_problem(machine, index, 0)) {
			action->call(SC_NAME("_warn_click"), machine, index, body);
		}
	}
};

} // namespace

SC_NATIVES(click_to_move) { register_native_action<ClickToMove>("click_to_move"); }
