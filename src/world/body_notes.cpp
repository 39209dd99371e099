// What is remembered of things that move; see the header.
#include "world/body_notes.h"

#include "common/addon_script.h"
#include "common/by_object.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "sc_native_actions.h"
#include "world/bodies.h"
#include "world/camera_ground.h"
#include "world/frames_since.h"
#include "world/velocity.h"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

// ---- The tables ----

namespace {

/// What is noted of each body, by its id, in a table of the move script.
class BodyNotes {
	static constexpr int64_t FEW = 4096;

	Dictionary notes;
	int64_t room = FEW;

	/// Looks through all only when they have doubled, so that each of many bodies costs no more than one of few.
	void forget_gone_bodies() {
		const Array bodies = notes.keys();
		for (int64_t i = 0; i < bodies.size(); i++) {
			if (!ObjectDB::get_instance((int64_t)bodies[i])) {
				notes.erase(bodies[i]);
			}
		}
		room = std::max(FEW, notes.size() * 2);
	}

public:
	void take(const Dictionary &p_notes) {
		notes = p_notes;
		room = FEW;
	}
	void set(int64_t p_body, const Variant &p_note) {
		notes[p_body] = p_note;
		if (notes.size() > room) {
			forget_gone_bodies();
		}
	}
	Variant get(int64_t p_body, const Variant &p_else) const { return notes.get(p_body, p_else); }
	void erase(int64_t p_body) { notes.erase(p_body); }
};

constexpr int64_t NEVER = -1000000;

/// The tables, as long as the script stands.
struct Tables {
	BodyNotes driven;
	BodyNotes heading;
	BodyNotes grounded;
	uint64_t script = 0;

	/// False while the script isn't there.
	bool fetch() {
		Script *found = move_script.get();
		if (found && found->get_instance_id() != script) {
			script = found->get_instance_id();
			driven.take(found->get(SC_NAME("_driven")));
			heading.take(found->get(SC_NAME("_heading")));
			grounded.take(found->get(SC_NAME("_grounded")));
		}
		return found != nullptr;
	}
};
Tables &body_tables() {
	static Tables *const tables = new Tables;
	return *tables;
}

int64_t id_in_tables(const Node *p_node) { return (int64_t)p_node->get_instance_id(); }

} // namespace

// ---- Which way ----

static const StringName &side_on() { return SC_NAME("tallowmere_side_on"); }

bool is_seen_from_the_side(const Node *p_node) { return p_node->has_meta(side_on()); }

static const StringName &made_turned_round() { return SC_NAME("tallowmere_made_turned_round"); }

void note_made_turned_round(CharacterBody2D *p_body) { p_body->set_meta(made_turned_round(), true); }

static void stand_up_if_turned_round(Node *p_node) {
	if (CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_node); body && body->has_meta(made_turned_round())) {
		body->remove_meta(made_turned_round());
		body->rotate((float)Math::PI);
	}
}

void note_seen_from_the_side(Node *p_node, bool p_is_seen) {
	if (is_seen_from_the_side(p_node) == p_is_seen) {
		return;
	}
	if (p_is_seen) {
		p_node->set_meta(side_on(), true);
		stand_up_if_turned_round(p_node);
	} else {
		p_node->remove_meta(side_on());
	}
}

namespace {

/// Looked up once in a frame for all bodies. A tree without one is a scene itself.
uint64_t running_scene(const Node *p_body) {
	static uint64_t looked_in = UINT64_MAX, found = 0;
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	if (std::exchange(looked_in, frame) != frame) {
		const SceneTree *tree = p_body->get_tree();
		const Node *scene = tree->get_current_scene();
		found = scene ? scene->get_instance_id() : tree->get_instance_id();
	}
	return found;
}

/// The last scene in which somebody needed a floor, and where in it.
uint64_t scene_with_floor = 0;
Rect2 floors;

/// Within a screen of them, as large as the game is made for, whatever window it is played in.
bool is_near_floors(const CharacterBody2D *p_body) {
	static const ProjectSettings *settings = ProjectSettings::get_singleton();
	static const Vector2 screen(settings->get_setting("display/window/size/viewport_width"),
			settings->get_setting("display/window/size/viewport_height"));
	return Rect2(floors.position - screen, floors.size + screen * 2).has_point(p_body->get_global_position());
}

/// Whether it has ever gone up or down without falling. It is asked at each of its steps.
bool has_gone_up_or_down(const CharacterBody2D *p_body) {
	static auto *const known = new SCByObject<bool>;
	bool &has_gone = known->of(p_body->get_instance_id());
	return has_gone = has_gone || p_body->get_velocity().y != 0;
}

} // namespace

bool has_floor(const CharacterBody2D *p_body) {
	if (is_seen_from_the_side(p_body)) {
		return true;
	}
	// Far from all who fall, a guard who only walks may still stand on a lift.
	return scene_with_floor == running_scene(p_body) && (is_near_floors(p_body) || !has_gone_up_or_down(p_body));
}

void note_floor(const CharacterBody2D *p_body) {
	const Vector2 place = p_body->get_global_position();
	const uint64_t scene = running_scene(p_body);
	floors = std::exchange(scene_with_floor, scene) == scene ? floors.expand(place) : Rect2(place, Vector2());
}

void forget_floors() { scene_with_floor = 0; }

namespace {

/// Whoever goes slower than this only settles, in pixels a second or pixels on the way.
constexpr float HARDLY = 1.0f;

/// In pixels, as the player sees it. Zero for what has no such way: a 3D node that isn't seen from the side.
Vector2 as_seen(const Node *p_node, const Variant &p_way) {
	if (p_way.get_type() == Variant::VECTOR2) {
		return p_way;
	}
	if (p_way.get_type() != Variant::VECTOR3 || !is_seen_from_the_side(p_node)) {
		return Vector2();
	}
	const Vector3 deep = p_way;
	return Vector2(deep.x, -deep.y) * PIXELS_PER_METRE;
}

void set_heading(int64_t p_id, const Vector2 &p_way) {
	BodyNotes &headings = body_tables().heading;
	Vector2 heading = p_way.normalized();
	if (std::abs(heading.x) < HAIR_OF_A_SIDE) {
		const float last_side = Vector2(headings.get(p_id, Vector2())).x;
		heading.x = last_side == 0 ? heading.x : std::copysign(HAIR_OF_A_SIDE, last_side);
	}
	headings.set(p_id, heading);
}

/// Where a node was when its way was noted last, and in which physics frame.
struct KnownPlace {
	Vector2 place;
	int64_t frame = NEVER;
};
SCByObject<KnownPlace> &known_places() {
	static auto *const places = new SCByObject<KnownPlace>;
	return *places;
}
void set_known_place(const Node *p_node, const Vector2 &p_place) {
	known_places().of(p_node->get_instance_id()) = {p_place, physics_frame_now()};
}

/// Whether it hasn't moved since a machine did that. It keeps the velocity with which it slid along others at last.
bool is_left_standing(const Node *p_node, int64_t p_driven) {
	const KnownPlace *known = known_places().find(p_node->get_instance_id());
	return p_driven != NEVER &&
			(!known || known->frame <= p_driven || known->place == as_seen(p_node, node_position(p_node)));
}

/// The way since somebody asked last; none when a machine has moved it since, in that frame, which knows the way better. One
/// that stands is carried by its floor.
Vector2 way_since_asked(Node *p_node, int64_t p_driven) {
	const Vector2 place = as_seen(p_node, node_position(p_node));
	KnownPlace *known = known_places().find(p_node->get_instance_id());
	if (!known || known->frame <= p_driven) {
		set_known_place(p_node, place);
		return Vector2();
	}
	const Vector2 way = place - known->place;
	if (way.length_squared() <= HARDLY) {
		return Vector2();
	}
	*known = {place, physics_frame_now()};
	bool stands = false;
	with_twin<CharacterBody2D, CharacterBody3D>(p_node, [&](const auto *body) { stands = body->is_on_floor(); });
	return stands ? Vector2() : way;
}

/// Finds out where it goes, unless a machine moves it. With an Update Interval it does that only now and then.
void look_up_way(Node *p_node) {
	constexpr int64_t NOW_AND_THEN = 15;
	const int64_t id = id_in_tables(p_node), driven = body_tables().driven.get(id, NEVER);
	if (physics_frame_now() - driven <= NOW_AND_THEN) {
		return;
	}
	// Its place is noted in any case: once it stops, only the last of its way counts.
	const Vector2 speed = is_left_standing(p_node, driven) ? Vector2() : as_seen(p_node, velocity_of(p_node));
	const Vector2 gone = way_since_asked(p_node, driven);
	const Vector2 way = speed.length_squared() > HARDLY ? speed : gone;
	if (way != Vector2()) {
		set_heading(id, way);
	}
}

} // namespace

void note_way(Node *p_node, const Vector2 &p_way) {
	if (p_way != Vector2() && body_tables().fetch()) {
		set_heading(id_in_tables(p_node), p_way);
		set_known_place(p_node, as_seen(p_node, node_position(p_node)));
	}
}

Vector2 heading_of(Node *p_node) {
	if (!p_node || !p_node->is_inside_tree() || !body_tables().fetch()) {
		return Vector2();
	}
	look_up_way(p_node);
	const Vector2 heading = body_tables().heading.get(id_in_tables(p_node), Vector2());
	return is_seen_from_the_side(p_node) ? Vector2(heading.x, 0).sign() : heading;
}

/// For a saved game: the node was put where it stands, which is no way that it went. Zero when it had gone nowhere yet.
static void put_back_heading(Node *p_node, const Vector2 &p_heading) {
	if (!p_node || !body_tables().fetch()) {
		return;
	}
	const int64_t id = id_in_tables(p_node);
	if (p_heading == Vector2()) {
		body_tables().heading.erase(id);
	} else {
		body_tables().heading.set(id, p_heading);
	}
	set_known_place(p_node, as_seen(p_node, node_position(p_node)));
}
SC_NATIVES(body_notes) { register_native_helper("put_back_heading", &helper_of<&put_back_heading>); }

// ---- Keys ----

/// By the ids of the bodies.
static SCByObject<uint64_t> &leading_cameras() {
	static auto *const cameras = new SCByObject<uint64_t>;
	return *cameras;
}

void note_leading_camera(const Node3D *p_body, const Node3D *p_camera) {
	const uint64_t body = p_body->get_instance_id();
	if (p_camera) {
		leading_cameras().of(body) = p_camera->get_instance_id();
	} else {
		leading_cameras().forget(body);
	}
}

Vector3 flat_way_for(const Node3D *p_body, const Vector2 &p_flat) {
	const uint64_t *id = leading_cameras().find(p_body->get_instance_id());
	const Node3D *camera = id ? Object::cast_to<Node3D>(node_of(*id)) : nullptr;
	if (camera && camera->is_inside_tree()) {
		const SCCameraGround ground(camera->get_global_basis());
		return ground.right * p_flat.x + ground.back * p_flat.y;
	}
	return is_seen_from_the_side(p_body) ? Vector3(p_flat.x, -p_flat.y, 0) : Vector3(p_flat.x, 0, p_flat.y);
}

// ---- Steps ----

bool rises(Node *p_body) {
	constexpr float STANDING = 0.001f;
	bool rises = false;
	with_twin<CharacterBody2D, CharacterBody3D>(
			p_body, [&](auto *body) { rises = body->get_velocity().dot(body->get_up_direction()) > STANDING; });
	return rises;
}

bool stands_on_floor(Node *p_body) { return is_on_floor_of(p_body) && !rises(p_body); }

void note_step(Node *p_body, int64_t p_frame) {
	Tables &notes = body_tables();
	if (!p_body || !notes.fetch()) {
		return;
	}
	const int64_t id = id_in_tables(p_body);
	notes.driven.set(id, p_frame);
	const Vector2 way = as_seen(p_body, velocity_of(p_body));
	if (way.length_squared() > HARDLY) {
		set_heading(id, way);
	}
	if (stands_on_floor(p_body)) {
		notes.grounded.set(id, p_frame);
	}
}

int64_t last_driven_frame(const Node *p_body) {
	return p_body && body_tables().fetch() ? (int64_t)body_tables().driven.get(id_in_tables(p_body), NEVER) : NEVER;
}

int64_t last_grounded_frame(const Node *p_body) {
	return p_body && body_tables().fetch() ? (int64_t)body_tables().grounded.get(id_in_tables(p_body), NEVER) : NEVER;
}

void forget_grounded(const Node *p_body) {
	if (body_tables().fetch()) {
		body_tables().grounded.erase(id_in_tables(p_body));
	}
}
