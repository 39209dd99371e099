// Which way nodes look, and how they turn; see the header.
#include "world/facing.h"

#include "common/by_object.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/unloading.h"
#include "common/values.h"
#include "sc_native_actions.h"
#include "world/body_notes.h"
#include "world/found_node.h"
#include "world/frames_since.h"
#include "world/parent_space.h"
#include "world/playback.h"
#include "world/sprite_sides.h"
#include "world/velocity.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <cmath>
#include <utility>

// ---- Marks ----
//
// A rotation alone doesn't tell where somebody looks: who is seen from the side is mirrored, and some have only their picture turned.
// So what turns them leaves a mark, and whoever has none looks the way he went last (body_notes).

/// True or false once something has turned the node itself, from the side or from above. It holds for what is below it, too.
static const StringName &faces_left_key() { return SC_NAME("tallowmere_faces_left"); }

/// The way that only the picture looks, by Flip Sprite. What turns the node itself comes first.
static const StringName &picture_looks() { return SC_NAME("tallowmere_picture_looks"); }

/// On what Look At turns by itself, as a gun: it looks there wherever it goes.
static const StringName &aims_itself_key() { return SC_NAME("tallowmere_aims_itself"); }

/// On something new, until it is turned there: which way the picture of its maker looked.
static const StringName &sent_along() { return SC_NAME("tallowmere_sent_along"); }

/// On what was turned round to the left for that. What goes up in its own axes is to go up in the world, too.
static const StringName &sent_left() { return SC_NAME("tallowmere_sent_left"); }

/// On somebody upside down: his picture is turned over for his gravity, which is no turn to the other side.
const StringName &turned_picture() { return SC_NAME("tallowmere_turned_picture"); }

/// A node itself and three parents: a gun belongs to who bears it.
static constexpr int LOOKED_AT = 4;

/// The node itself or the nearest of its three parents that has such a mark.
static const Node *marked_at(const Node *p_node, const StringName &p_mark = faces_left_key()) {
	for (int i = 0; i < LOOKED_AT && p_node && !Object::cast_to<Window>(p_node); i++, p_node = p_node->get_parent()) {
		if (p_node->has_meta(p_mark)) {
			return p_node;
		}
	}
	return nullptr;
}

bool faces_left(const Node *p_node) {
	const Node *marked = marked_at(p_node);
	return marked && marked->get_meta(faces_left_key()).booleanize();
}

static bool is_mirrored_sideways(const Transform2D &p_space) { return p_space.determinant() < 0 && p_space[0].x < 0; }

static bool mirrors_its_pictures(const Node *p_node) {
	const Node2D *flat = Object::cast_to<Node2D>(p_node);
	return flat && is_mirrored_sideways(flat->get_global_transform());
}

bool is_shown_mirrored(const Node *p_picture) {
	const Node2D *flat = Object::cast_to<Node2D>(p_picture);
	return flat && is_mirrored_sideways(space_of_parent(flat));
}

/// Whether the front of a node that isn't turned is on the left.
static bool has_its_front_left(const Node2D *p_node, SCFront p_front) {
	return p_front == SCFront::AHEAD ? is_shown_mirrored(p_node) : mirrors_its_pictures(p_node);
}

bool looks_back(const Node2D *p_node, SCFront p_front) {
	const Node *marked = marked_at(p_node);
	// One that is seen from above is turned to where it looks.
	return marked && faces_left(marked) != (is_seen_from_the_side(marked) && has_its_front_left(p_node, p_front));
}

void note_picture_looks(Node *p_character, const Vector2 &p_way) {
	if (!p_character->has_meta(picture_looks()) || p_character->get_meta(picture_looks()) != Variant(p_way)) {
		p_character->set_meta(picture_looks(), p_way);
	}
}

bool has_turning_picture(const Node *p_character) { return p_character->has_meta(picture_looks()); }

void look_to_side(Node *p_character, bool p_left) {
	if (!p_character->has_meta(faces_left_key())) {
		note_way(p_character, Vector2(p_left ? -1 : 1, 0));
	} else if (is_seen_from_the_side(p_character)) {
		p_character->set_meta(faces_left_key(), p_left);
	}
}

void look_to_other_side(Node *p_character, bool p_drawn_left) {
	const bool is_marked = p_character->has_meta(faces_left_key());
	const float side = is_marked ? (faces_left(p_character) ? -1 : 1) : heading_of(p_character).x;
	look_to_side(p_character, side == 0 ? p_drawn_left : side > 0);
}

// ---- Pictures that a script turns ----
//
// A script leaves no mark. So its character looks to the left while a picture is mirrored otherwise than it was as he came.

namespace {

struct KnownPicture {
	/// The drawing looks left, and its scene has it mirrored.
	bool was_mirrored_at_first = false;
	bool has_turned = false;
};
SCByObject<KnownPicture> &known_pictures() {
	static auto *const pictures = new SCByObject<KnownPicture>;
	return *pictures;
}

/// The body that the node is or belongs to, if it has a script.
const PhysicsBody2D *scripted_body_of(const Node *p_node) {
	for (int i = 0; i < LOOKED_AT && p_node; i++, p_node = p_node->get_parent()) {
		if (const PhysicsBody2D *body = Object::cast_to<PhysicsBody2D>(p_node)) {
			return body->get_script().get_type() == Variant::NIL ? nullptr : body;
		}
	}
	return nullptr;
}

/// With each picture right under the body, or what turns it together with a sword or with its bones: whether it is mirrored.
template <typename Do>
void for_each_picture(const PhysicsBody2D *p_body, const Do &p_do) {
	for (int i = 0; i < p_body->get_child_count(); i++) {
		Node2D *part = Object::cast_to<Node2D>(p_body->get_child(i));
		// Another body is something that it holds.
		if (!part || Object::cast_to<CollisionObject2D>(part)) {
			continue;
		}
		Node *sprite = self_or_child<&is_sprite>(part);
		const bool is_flipped = sprite && sprite->get(SC_NAME("flip_h")).booleanize();
		p_do(sprite ? sprite : part, is_mirrored_sideways(part->get_transform()) != is_flipped);
	}
}

} // namespace

SC_AT_UNLOADING(known_pictures) { known_pictures().clear(); }

void note_pictures_at_first(const Node *p_character) {
	const PhysicsBody2D *body = Object::cast_to<PhysicsBody2D>(p_character);
	// Whoever comes back may have been turned since.
	if (!body || body->is_node_ready() || !scripted_body_of(body)) {
		return;
	}
	for_each_picture(body, [](const Node *p_picture, bool p_is_mirrored) {
		if (p_is_mirrored) {
			known_pictures().of(p_picture->get_instance_id()).was_mirrored_at_first = true;
		}
	});
}

Vector2 look_by_script(const Node2D *p_node) {
	const PhysicsBody2D *body = scripted_body_of(p_node);
	if (!body || marked_at(p_node) || marked_at(p_node, picture_looks())) {
		return Vector2();
	}
	// A hand in the picture is turned with it, and a gun aims as it is turned.
	const Vector2 ahead = p_node->get_global_transform()[0].normalized();
	if (!ahead.is_equal_approx(body->get_global_transform()[0].normalized())) {
		return Vector2();
	}
	bool is_turned = false, has_turned = false;
	for_each_picture(body, [&](const Node *p_picture, bool p_is_mirrored) {
		KnownPicture *known = known_pictures().find(p_picture->get_instance_id());
		const bool is_drawn_left = is_drawn_looking_left(p_picture) || (known && known->was_mirrored_at_first);
		if (p_is_mirrored != is_drawn_left) {
			is_turned = true;
			known_pictures().of(p_picture->get_instance_id()).has_turned = true;
		}
		has_turned = has_turned || is_turned || (known && known->has_turned);
	});
	return is_turned ? -ahead : has_turned ? ahead : Vector2();
}

Vector2 look_of_picture(const Node2D *p_node) {
	Node *character = marked_at(p_node) ? nullptr : const_cast<Node *>(marked_at(p_node, picture_looks()));
	if (!character) {
		return look_by_script(p_node);
	}
	// A gun that a script has turned aims as it is turned.
	const double unturned = is_shown_mirrored(p_node) ? FULL_TURN / 2 : 0;
	if (!Math::is_zero_approx(std::abs(facing_angle_2d(p_node)) - unturned)) {
		return Vector2();
	}
	const Vector2 flipped = character->get_meta(picture_looks());
	const Vector2 look = flipped == Vector2() ? (Vector2)looks_along(character) : flipped;
	return std::abs(look.x) <= HAIR_OF_A_SIDE ? Vector2(0, look.y).sign() : look;
}

/// To the left things are mirrored, and not turned over.
static bool is_to_the_left(const Vector2 &p_look) { return p_look.x < -std::abs(p_look.y); }

Vector2 way_as_it_looks(const Node2D *p_node, const Vector2 &p_way) {
	const Vector2 look = look_of_picture(p_node);
	// A game maker may ask himself how the script has turned the picture, and send things to the left by a number below 0.
	if (look == Vector2() || (p_way.x < 0 && look == look_by_script(p_node))) {
		return way_from(p_node, Vector2(looks_back(p_node, SCFront::X_AXIS) ? -p_way.x : p_way.x, p_way.y));
	}
	return look * p_way.x + Vector2(-look.y, look.x) * (is_to_the_left(look) ? -p_way.y : p_way.y);
}

void note_sent_along(Node2D *p_new, const Vector2 &p_way) {
	if (p_way != Vector2()) {
		p_new->set_meta(sent_along(), p_way);
	}
}

void turn_as_sent(Node *p_node) {
	Node2D *flat = Object::cast_to<Node2D>(p_node);
	if (flat && flat->has_meta(sent_along())) {
		const Vector2 way = flat->get_meta(sent_along());
		flat->remove_meta(sent_along());
		flat->set_rotation(rotation_to_face_2d(flat, way.angle()));
		if (is_to_the_left(way)) {
			note_sent_left(flat);
		}
	}
}

void note_sent_left(Node2D *p_new) { p_new->set_meta(sent_left(), true); }

bool was_sent_left(const Node2D *p_node) { return p_node->has_meta(sent_left()); }

void note_aims_itself(Node2D *p_node) {
	if (!p_node->has_meta(aims_itself_key())) {
		p_node->set_meta(aims_itself_key(), true);
	}
	// Seen from the side, it turns round, which marks it.
	if (!is_seen_from_the_side(p_node) && !p_node->has_meta(faces_left_key())) {
		p_node->set_meta(faces_left_key(), false);
	}
}

bool aims_itself(const Node2D *p_node) { return p_node->has_meta(aims_itself_key()); }

void set_faces_left(Node *p_node, bool p_left) {
	p_node->set_meta(faces_left_key(), p_left);
	const bool left = p_left != mirrors_its_pictures(p_node);
	for (int i = 0; i < p_node->get_child_count(); i++) {
		Node *child = p_node->get_child(i);
		if (Sprite2D *sprite = Object::cast_to<Sprite2D>(child)) {
			sprite->set_flip_h(left != is_drawn_looking_left(sprite));
		} else if (AnimatedSprite2D *animated = Object::cast_to<AnimatedSprite2D>(child)) {
			animated->set_flip_h(is_mirrored_to_look(animated, animated->get_animation(), left));
		} else if (Polygon2D *shape = Object::cast_to<Polygon2D>(child)) {
			const Vector2 scale = shape->get_scale();
			shape->set_scale(Vector2(left ? -std::abs(scale.x) : std::abs(scale.x), scale.y));
		}
	}
}

bool is_turned_by_its_width(const Node *p_picture) {
	const Node *above = p_picture->get_parent();
	return Object::cast_to<Polygon2D>(p_picture) && above && above->has_meta(faces_left_key());
}

// ---- Creatures ----

static Vector3 look_of(Node3D *p_node) {
	const Vector3 ahead = -p_node->get_global_basis().get_column(2).normalized();
	if (!is_seen_from_the_side(p_node)) {
		return ahead;
	}
	// It may be turning round just now, or look into the picture.
	constexpr float INTO_THE_PICTURE = 0.001f;
	const float side = std::abs(ahead.x) > INTO_THE_PICTURE ? ahead.x : heading_of(p_node).x;
	return Vector3(side < 0 ? -1 : 1, 0, 0);
}

static Vector2 look_of(Node2D *p_node) {
	// Seen from the side, its rotation only tells how it leans.
	const bool is_from_above = !is_seen_from_the_side(p_node), is_marked = marked_at(p_node);
	if (!is_marked && (!is_from_above || p_node->get_rotation() == 0)) {
		const Vector2 heading = heading_of(p_node);
		if (heading != Vector2()) {
			return heading;
		}
	}
	if (is_from_above) {
		const Vector2 ahead = Vector2(1, 0).rotated((float)facing_angle_2d(p_node, SCFront::X_AXIS));
		return faces_left(p_node) ? -ahead : ahead;
	}
	// A level can be built with somebody who is mirrored to look left.
	const bool looks_left = is_marked ? faces_left(p_node) : mirrors_its_pictures(p_node);
	return Vector2(looks_left ? -1 : 1, 0);
}

Variant looks_along(Node *p_node) {
	if (Node3D *deep = Object::cast_to<Node3D>(p_node)) {
		return look_of(deep);
	}
	Node2D *flat = Object::cast_to<Node2D>(p_node);
	return flat ? Variant(look_of(flat)) : Variant();
}

// ---- Turning ----

namespace {

constexpr double HALF_TURN = FULL_TURN / 2;

/// From the x axis as it is drawn to where the node looks.
double turned_round(const Node2D *p_node, SCFront p_front) {
	const bool is_mirrored = p_node->get_transform().determinant() < 0;
	return p_front == SCFront::AHEAD && is_mirrored != p_node->has_meta(turned_picture()) ? HALF_TURN : 0;
}

double half_turn_at_most(double p_angle) { return Math::wrapf(p_angle, -HALF_TURN, HALF_TURN); }

} // namespace

double facing_angle_2d(const Node2D *p_node, SCFront p_front) {
	const Vector2 x_axis = space_of_parent(p_node).basis_xform(p_node->get_transform()[0]);
	return half_turn_at_most(x_axis.angle() - turned_round(p_node, p_front));
}

double marked_facing_angle_2d(const Node2D *p_node) {
	return p_node ? facing_angle_2d(p_node) + (looks_back(p_node, SCFront::AHEAD) ? HALF_TURN : 0) : 0;
}

double rotation_to_face_2d(const Node2D *p_node, double p_angle, SCFront p_front) {
	const double now = p_node->get_rotation();
	const Transform2D parent = space_of_parent(p_node);
	if (parent.determinant() == 0) {
		return now;
	}
	const Vector2 x_axis = parent.affine_inverse().basis_xform(Vector2(1, 0).rotated((float)p_angle));
	const double flipped = p_node->get_scale().x < 0 ? HALF_TURN : 0;
	return now + half_turn_at_most(x_axis.angle() + turned_round(p_node, p_front) - flipped - now);
}

void turn_toward(Node *p_node, const Variant &p_direction, double p_share, SCFront p_front) {
	if (Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		const Vector2 direction = to_vector2(p_direction);
		if (is_seen_from_the_side(flat)) {
			if (std::abs(direction.x) > 0.001f) {
				set_faces_left(flat, direction.x < 0);
			}
		} else if (direction.length() > 0) {
			flat->remove_meta(aims_itself_key());
			const double angle = Math::lerp_angle(facing_angle_2d(flat, p_front), (double)direction.angle(), p_share);
			flat->set_rotation(rotation_to_face_2d(flat, angle, p_front));
			// Whoever never turns looks the way he goes, which rotation 0 alone can't tell.
			if (p_front == SCFront::X_AXIS && flat->get_rotation() == 0 && !marked_at(flat)) {
				flat->set_meta(faces_left_key(), false);
			}
		}
	} else if (Node3D *deep = Object::cast_to<Node3D>(p_node)) {
		const Vector3 direction = to_vector3(p_direction);
		if (Vector2(direction.x, direction.z).length() > 0) {
			Vector3 rotation = deep->get_global_rotation();
			const double yaw = std::atan2(-direction.x, -direction.z);
			rotation.y = Math::lerp_angle((double)rotation.y, yaw, p_share);
			deep->set_global_rotation(rotation);
		}
	}
}

/// One whose picture alone turns stays upright, and looks there.
static void look_toward(Node *p_creature, const Variant &p_direction) {
	Node2D *flat = Object::cast_to<Node2D>(p_creature);
	if (!flat || !has_turning_picture(flat) || look_of_picture(flat) == Vector2()) {
		turn_toward(p_creature, p_direction, 1, SCFront::X_AXIS);
		return;
	}
	const Vector2 direction = to_vector2(p_direction), shown = flat->get_meta(picture_looks());
	note_way(flat, direction);
	if (shown.x * direction.x < 0) {
		if (Node *sprite = self_or_child<&is_sprite>(flat)) {
			sprite->set(SC_NAME("flip_h"), !sprite->get(SC_NAME("flip_h")).booleanize());
		}
		note_picture_looks(flat, -shown);
	}
}

namespace {

/// Somebody was turned while a machine moved him.
struct BrokenWay {
	int64_t frame = 0;
	Variant velocity;
	/// Where he was turned to. Nil once he is known to stand.
	Variant direction;
};
SCByObject<BrokenWay> &broken_ways() {
	static auto *const ways = new SCByObject<BrokenWay>;
	return *ways;
}

} // namespace

SC_AT_UNLOADING(facing) { broken_ways().clear(); }

void face(Node *p_creature, const Variant &p_direction) {
	if (const int64_t now = physics_frame_now(); last_driven_frame(p_creature) >= now - 1) {
		broken_ways().of(p_creature->get_instance_id()) = {now, velocity_of(p_creature), p_direction};
	}
	look_toward(p_creature, p_direction);
}

bool look_where_it_was_turned(Node *p_creature) {
	BrokenWay *way = broken_ways().find(p_creature->get_instance_id());
	// Whoever goes on does so with the next frame.
	if (!way || physics_frame_now() <= way->frame + 1 || last_driven_frame(p_creature) > way->frame ||
			velocity_of(p_creature) != way->velocity) {
		return false;
	}
	if (const Variant direction = std::exchange(way->direction, Variant()); direction.get_type() != Variant::NIL) {
		look_toward(p_creature, direction);
	}
	return true;
}

static void turn_for_script(Node *p_node, const Variant &p_direction, double p_share) {
	turn_toward(p_node, p_direction, p_share, SCFront::X_AXIS);
}

SC_NATIVES(facing) {
	register_native_helper("looks_along", &helper_of<&looks_along>);
	register_native_helper("turn_toward", &helper_of<&turn_for_script>);
	register_native_helper("way_as_it_looks", &helper_of<&way_as_it_looks>);
}
