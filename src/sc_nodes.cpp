// The shared questions about nodes, and the cached reader of settings; see the header.
#include "sc_nodes.h"

#include "sc_callable.h"
#include "sc_machine.h"
#include "sc_name_map.h"
#include "sc_names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <cmath>
#include <mutex>
#include <typeinfo>

using namespace godot;

// ---- Places ----

Variant node_position(const Node *p_node) {
	if (const Node3D *node = Object::cast_to<Node3D>(p_node)) {
		return node->get_global_position();
	}
	if (const Node2D *node = Object::cast_to<Node2D>(p_node)) {
		return node->get_global_position();
	}
	if (const Control *control = Object::cast_to<Control>(p_node)) {
		return control->get_global_position();
	}
	// A null node fails every cast and ends here too, so the result alone doesn't tell a missing
	// node from one at the origin; has_place does.
	return Vector3();
}

bool is_2d_node(const Node *p_node) { return Object::cast_to<Node2D>(p_node) || Object::cast_to<Control>(p_node); }

bool has_place(const Object *p_object) {
	const Node *node = Object::cast_to<Node>(p_object);
	return Object::cast_to<Node3D>(node) || is_2d_node(node);
}

// A node is first turned into its place, which is a vector, so the call to itself goes one step
// deep at most. Vector3(3, 4, 5) gives (3, 4): the depth is dropped, not projected.
Vector2 to_vector2(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return p_value;
		case Variant::VECTOR3:
		case Variant::VECTOR3I: {
			const Vector3 value = p_value;
			return Vector2(value.x, value.y);
		}
		case Variant::OBJECT:
			if (const Node *node = Object::cast_to<Node>(live_object(p_value))) {
				return to_vector2(node_position(node));
			}
			return Vector2();
		default: return Vector2();
	}
}

Vector3 to_vector3(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: {
			const Vector2 value = p_value;
			return Vector3(value.x, value.y, 0);
		}
		case Variant::VECTOR3:
		case Variant::VECTOR3I: return p_value;
		case Variant::OBJECT:
			if (const Node *node = Object::cast_to<Node>(live_object(p_value))) {
				return to_vector3(node_position(node));
			}
			return Vector3();
		default: return Vector3();
	}
}

// The place may be given as another node, since both conversions accept one; the node then lands
// where that one stands. A node without a place is left alone.
void set_node_position(Node *p_node, const Variant &p_place) {
	if (Node3D *node = Object::cast_to<Node3D>(p_node)) {
		node->set_global_position(to_vector3(p_place));
	} else if (Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		flat->set_global_position(to_vector2(p_place));
	} else if (Control *control = Object::cast_to<Control>(p_node)) {
		control->set_global_position(to_vector2(p_place));
	}
}

double node_distance(const Node *p_a, const Node *p_b) {
	const Variant a = node_position(p_a);
	const Variant b = node_position(p_b);
	// With a 2D node at the origin and a 3D one at (3, 4, 12), the distance is 5, not 13, because
	// the depth has no counterpart in the plane.
	if (is_2d_node(p_a) || is_2d_node(p_b)) {
		return to_vector2(a).distance_to(to_vector2(b));
	}
	return to_vector3(a).distance_to(to_vector3(b));
}

// ---- Objects ----

Object *live_object(const Variant &p_value) {
	return p_value.get_type() == Variant::OBJECT ? p_value.get_validated_object() : nullptr;
}

bool is_null_or_freed(const Variant &p_value) {
	// An object value that holds null counts as well. Other empty values, such as 0 or false, are
	// values and give false.
	return p_value.get_type() == Variant::NIL || (p_value.get_type() == Variant::OBJECT && !live_object(p_value));
}

Node *machine_node_at(Object *p_machine, const NodePath &p_path) {
	// Actions ask this in every frame, and a call by name costs more than the look-up.
	if (SCMachine *machine = Object::cast_to<SCMachine>(p_machine)) {
		return machine->node_at(p_path);
	}
	// A machine of another class answers by name. The answer goes through live_object, so a freed
	// node or something that isn't an object comes back as null.
	return Object::cast_to<Node>(live_object(p_machine->call(SC_NAME("node_at"), p_path)));
}

Node *machine_target(Object *p_machine) {
	if (const SCMachine *machine = Object::cast_to<SCMachine>(p_machine)) {
		return machine->get_target();
	}
	return Object::cast_to<Node>(live_object(p_machine->get(SC_NAME("target"))));
}

namespace {

// Holds the parent by id, because it may be freed before the deferred call runs and a pointer
// would then dangle. The child is the callable's owner and reaches run as p_owner.
class AddLater final : public SCCallable {
	const uint64_t parent;

	void run(Object *p_owner, const Variant **p_arguments, int p_count) const override {
		Node *child = static_cast<Node *>(p_owner);
		if (Node *alive = Object::cast_to<Node>(ObjectDB::get_instance(parent))) {
			alive->add_child(child);
		} else {
			// A node outside the tree has no parent that would free it, so it would leak here.
			memdelete(child);
		}
	}

public:
	AddLater(uint64_t p_parent, Node *p_child) : SCCallable(p_child, "add later"), parent(p_parent) {}
};

} // namespace

// From here on the child belongs to the deferred call: give it no other parent in the meantime, as
// add_child refuses a child that has one, and a lost parent means that the child is deleted.
void add_child_later(Node *p_parent, Node *p_child) {
	Callable(memnew(AddLater(p_parent->get_instance_id(), p_child))).call_deferred();
}

void add_child_when_free(Node *p_parent, Node *p_child) {
	// Both ids are taken before add_child, which runs the child's own enter and ready code. That
	// code may free either node, so neither pointer is used afterwards.
	const uint64_t parent = p_parent->get_instance_id();
	const uint64_t child = p_child->get_instance_id();
	if (p_parent->is_node_ready() && SCBusyParents::awaking == 0) {
		p_parent->add_child(p_child);
	}
	// Other busy parents can't be told from free ones, and refuse the child. One that was added may be gone already.
	Node *left_over = Object::cast_to<Node>(ObjectDB::get_instance(child));
	// Having no parent is the sign that the child was held back above or refused by the engine;
	// both cases take the deferred way.
	if (left_over && !left_over->get_parent()) {
		Callable(memnew(AddLater(parent, left_over))).call_deferred();
	}
}

// ---- Facing ----

bool faces_left(const Node *p_node) {
	// The node itself and three parents. The nearest mark decides even when it says false, so a
	// child marked as facing right stays so under a parent that faces left. The walk stops at a
	// window without reading its mark.
	constexpr int LOOKED_AT = 4;
	for (int i = 0; i < LOOKED_AT && p_node && !Object::cast_to<Window>(p_node); i++, p_node = p_node->get_parent()) {
		if (p_node->has_meta(SC_NAME("tallowmere_faces_left"))) {
			return p_node->get_meta(SC_NAME("tallowmere_faces_left")).booleanize();
		}
	}
	return false;
}

void set_faces_left(Node *p_node, bool p_left) {
	p_node->set_meta(SC_NAME("tallowmere_faces_left"), p_left);
	for (int i = 0; i < p_node->get_child_count(); i++) {
		Node *child = p_node->get_child(i);
		// Art that was drawn facing left says so itself and is flipped for the other direction:
		// facing left with such art gives true != true, so no flip.
		const bool drawn_left = child->get_meta(SC_NAME("tallowmere_art_faces_left"), false).booleanize();
		if (Sprite2D *sprite = Object::cast_to<Sprite2D>(child)) {
			sprite->set_flip_h(p_left != drawn_left);
		} else if (AnimatedSprite2D *animated = Object::cast_to<AnimatedSprite2D>(child)) {
			animated->set_flip_h(p_left != drawn_left);
		} else if (Polygon2D *shape = Object::cast_to<Polygon2D>(child)) {
			const Vector2 scale = shape->get_scale();
			// A polygon has no flip, so the sign of its width does the work. Taking the absolute
			// value first makes repeated calls harmless: 2 becomes -2 and stays -2, instead of
			// turning back each time.
			shape->set_scale(Vector2(p_left ? -std::abs(scale.x) : std::abs(scale.x), scale.y));
		}
	}
}

// ---- Falling ----

namespace {

struct ProjectGravity {
	double flat = 980.0;
	double deep = 9.8;
	bool is_known = false;
	/// Forgets what was read when the project's settings change.
	Callable forget;
};

/// Made on first use: before that the engine may not be there to make a Callable.
ProjectGravity &project_gravity() {
	// Not deleted on purpose of order: a static object's destructor would run at exit, when the
	// engine that the Callable needs may be gone. release_project_gravity empties it in time.
	static ProjectGravity *const gravity = new ProjectGravity();
	return *gravity;
}

// Only marks the values as stale. The next default_gravity reads them again, so many changes in a
// row cost one read.
class ForgetGravity : public SCCallable {
	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		project_gravity().is_known = false;
	}

public:
	explicit ForgetGravity(const Object *p_settings) : SCCallable(p_settings, "forget_gravity") {}
};

} // namespace

double default_gravity(bool p_is_2d) {
	ProjectGravity &gravity = project_gravity();
	if (!gravity.is_known) {
		ProjectSettings *settings = ProjectSettings::get_singleton();
		gravity.flat = settings->get_setting("physics/2d/default_gravity", 980.0);
		gravity.deep = settings->get_setting("physics/3d/default_gravity", 9.8);
		gravity.is_known = true;
		// The connection outlasts each forgetting, so it is made only once; after a change, just
		// the two values are read anew.
		if (!gravity.forget.is_valid()) {
			gravity.forget = Callable(memnew(ForgetGravity(settings)));
			settings->connect(SC_NAME("settings_changed"), gravity.forget);
		}
	}
	return p_is_2d ? gravity.flat : gravity.deep;
}

void release_project_gravity() {
	ProjectGravity &gravity = project_gravity();
	if (gravity.forget.is_valid()) {
		ProjectSettings::get_singleton()->disconnect(SC_NAME("settings_changed"), gravity.forget);
	}
	// Drops the Callable while the engine is still there. A later default_gravity would start
	// afresh, reading and connecting again.
	gravity = ProjectGravity();
}

bool is_on_floor_of(Object *p_body) {
	if (const CharacterBody3D *body = Object::cast_to<CharacterBody3D>(p_body)) {
		return body->is_on_floor();
	}
	if (const CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_body)) {
		return body->is_on_floor();
	}
	return p_body && p_body->call(SC_NAME("is_on_floor")).booleanize();
}

double gravity_or_default(const Object *p_body, double p_gravity) {
	// Zero stands for "not given", so a body can't be made weightless through this argument; a
	// gravity scale of 0 in the metadata does that. Any object other than these two 2D bodies,
	// null included, gets the 3D value.
	if (!Math::is_zero_approx(p_gravity)) {
		return p_gravity;
	}
	return default_gravity(Object::cast_to<CharacterBody2D>(p_body) || Object::cast_to<RigidBody2D>(p_body));
}

double scaled_gravity(const Object *p_body, double p_gravity) {
	const double gravity = gravity_or_default(p_body, p_gravity);
	if (!p_body || !p_body->has_meta(SC_NAME("tallowmere_gravity_scale"))) {
		return gravity;
	}
	// With a gravity of 980 and a scale of 0.5, the body feels 490.
	return gravity * (double)p_body->get_meta(SC_NAME("tallowmere_gravity_scale"));
}

bool falls_allowed(Node *p_machine, Object *p_action, const Node *p_body) {
	if (!read_setting_cached(p_action, SC_NAME("falls")).booleanize()) {
		return false;
	}
	const CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_body);
	// Motion mode is asked only of a CharacterBody2D; for any other body, or none, the setting
	// alone decides.
	if (!body || body->get_motion_mode() != CharacterBody2D::MOTION_MODE_FLOATING) {
		return true;
	}
	// A class called SCStepUpAction would read "Step Up". The title and the body's id are both
	// part of the warning's key, so another kind of action or another body has a key of its own.
	const String title = p_action->get_class().trim_prefix("SC").trim_suffix("Action").capitalize();
	warn_once_for(p_machine, vformat("falls_floating:%s:%s", title, body->get_instance_id()),
			vformat("%s on %s has Falls ticked, but %s has its Motion Mode set to Floating, which is for games seen "
					"from above, so it does not fall. Untick Falls on the action, or for a side-on game, set the "
					"body's Motion Mode to Grounded.",
					title, p_machine->get_name(), body->get_name()));
	return false;
}

// ---- Settings ----
//
// A reader is found once for each class and setting and kept for good: what a class has doesn't change, and a kept name
// is never given to another text. Each thread looks into a small table of its own first, so that a hit takes no lock.

namespace {

struct SettingKey {
	/// Stands for the class: every object of it has the same.
	const std::type_info *type = nullptr;
	const void *setting = nullptr;

	bool operator==(const SettingKey &p_other) const { return type == p_other.type && setting == p_other.setting; }
	// The low four bits of an address vary little, so they are shifted out before the table index
	// is taken. A type at 0x1000 and a name at 0x2040 give 0x1F00 ^ 0x204 = 0x1D04, which is slot
	// 260 of 512.
	uint64_t hash() const { return ((uint64_t)type >> 4) * 31 ^ (uint64_t)setting >> 4; }
};

struct HashSettingKey {
	size_t operator()(const SettingKey &p_key) const { return p_key.hash(); }
};

struct KnownReader {
	/// Null when only the engine can read it, as with what a script declares.
	SCReader reader = nullptr;
	/// Keeps the name, and with it its identity.
	StringName setting;
};

// Holds no StringName of its own: the entry in shared_reader keeps the name alive, and thus the
// address in the key unique. An unused slot has a null type, which no real object matches.
struct NearReader {
	SettingKey key;
	SCReader reader = nullptr;
};

// Each key has one possible slot. Two keys that share it push each other out, which costs a locked
// look-up but doesn't give a wrong reader, as the whole key is compared.
constexpr uint64_t NEAR_READERS = 512;
thread_local NearReader near_readers[NEAR_READERS];

} // namespace

static SCNameTable<SCNameTable<SCReader>> &readers_by_class() {
	static auto &readers = *new SCNameTable<SCNameTable<SCReader>>();
	return readers;
}

// Has to run before the setting is first read from an object of that class, because shared_reader
// also keeps the answer that there is no reader. It takes no lock, so registering must not overlap
// with reading on other threads. A second reader for the same pair replaces the first.
void add_reader(const StringName &p_class, const StringName &p_setting, SCReader p_reader) {
	readers_by_class()[p_class][p_setting] = p_reader;
}

static SCReader find_reader(const Object *p_object, const StringName &p_setting) {
	// Goes from the object's own class upwards, so a reader of a derived class wins over one of
	// its parents. The walk ends when the engine has no further parent and gives an empty name.
	for (StringName each = p_object->get_class(); !each.is_empty(); each = ClassDB::get_parent_class(each)) {
		const auto of_class = readers_by_class().find(each);
		if (of_class == readers_by_class().end()) {
			continue;
		}
		if (const auto found = of_class->second.find(p_setting); found != of_class->second.end()) {
			return found->second;
		}
	}
	return nullptr;
}

static SCReader shared_reader(const SettingKey &p_key, const Object *p_object, const StringName &p_setting) {
	static std::mutex mutex;
	static auto &readers = *new std::unordered_map<SettingKey, KnownReader, HashSettingKey>();
	const std::lock_guard lock(mutex);
	// One look-up both finds the entry and makes it when missing. The search runs under the lock,
	// so two threads can't fill the same entry at once.
	const auto [place, is_new] = readers.try_emplace(p_key);
	if (is_new) {
		place->second = {find_reader(p_object, p_setting), p_setting};
	}
	return place->second.reader;
}

Variant read_setting_cached(const Object *p_object, const StringName &p_setting) {
	if (!p_object) {
		return Variant();
	}
	// The dereference makes typeid give the object's real class rather than Object, on which the
	// whole key depends.
	const SettingKey key = {&typeid(*p_object), name_identity(p_setting)};
	NearReader &near_reader = near_readers[key.hash() % NEAR_READERS];
	if (!(near_reader.key == key)) {
		near_reader = {key, shared_reader(key, p_object, p_setting)};
	}
	// A null reader is a valid kept answer. Objects with different scripts can share it, because
	// the engine then asks the object itself for the value.
	return near_reader.reader ? near_reader.reader(p_object) : p_object->get(p_setting);
}
