// Puts new nodes into the running game; see the header.
#include "world/new_nodes.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/values.h"
#include "sc_native_actions.h"
#include "world/facing.h"
#include "world/parent_space.h"
#include "world/velocity.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>

/// The scene that a script has put below the root with this node in it, such as a level, a bullet or a menu. Null in an autoload.
static Node *scene_by_script(Node *p_node) {
	const Node *root = p_node->get_tree()->get_root();
	Node *top = p_node;
	while (top->get_parent() && top->get_parent() != root) {
		top = top->get_parent();
	}
	const bool is_scene = top->get_parent() && !top->get_scene_file_path().is_empty() &&
			!ProjectSettings::get_singleton()->has_setting("autoload/" + String(top->get_name()));
	return is_scene ? top : nullptr;
}

/// A script may tell the engine of the next scene only when that is there. And a menu that puts its level beside itself hides, but
/// only when the first states in there are over. Beside a level, there are only things that belong to it, such as bullets.
static bool is_played_in_place_of(const Node *p_by_script, const Node *p_current) {
	return !p_current || p_current->is_queued_for_deletion() || p_current->get(SC_NAME("visible")) == Variant(false) ||
			(Object::cast_to<Control>(p_current) && !Object::cast_to<Control>(p_by_script));
}

Node *scene_with(const Node *p_node) {
	if (!p_node->is_inside_tree()) {
		return nullptr;
	}
	Node *node = const_cast<Node *>(p_node), *current = node->get_tree()->get_current_scene();
	if (current && is_at_or_under(node, current)) {
		return current;
	}
	Node *by_script = scene_by_script(node);
	return by_script && is_played_in_place_of(by_script, current) ? by_script : current;
}

Node *scene_around(const Node *p_node) {
	Node *scene = scene_with(p_node);
	Node *view = scene ? Object::cast_to<SubViewport>(p_node->get_viewport()) : nullptr;
	return view && scene->is_ancestor_of(view) ? view : scene;
}

Node *home_of_new_nodes(const Node *p_asking) {
	Node *scene = scene_around(p_asking);
	return scene || !p_asking->is_inside_tree() ? scene : p_asking->get_tree()->get_root();
}

// ---- The place of a node ----

namespace {

/// Without size, and for a mirrored node the right way up and looking where it looks.
Basis turn_of(const Basis &basis) {
	if (basis.determinant() == 0) {
		return Basis();
	}
	Basis turn = basis;
	if (basis.determinant() < 0) {
		turn.set_column(0, -turn.get_column(0));
	}
	return turn.orthonormalized();
}

} // namespace

Variant place_at_node(const Node *p_node, const Vector3 &p_offset) {
	if (!p_node || !p_node->is_inside_tree()) {
		return Variant();
	}
	if (const Node3D *deep = Object::cast_to<Node3D>(p_node)) {
		const Transform3D there = deep->get_global_transform();
		return Transform3D(turn_of(there.basis), there.origin + way_from(deep, p_offset));
	}
	if (const Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		const Transform2D there = flat->get_global_transform();
		const double back = looks_back(flat, SCFront::X_AXIS) ? FULL_TURN / 2 : 0;
		const Vector2 away = way_as_it_looks(flat, Vector2(p_offset.x, p_offset.y));
		return Transform2D((float)(there.get_rotation() + back), there.get_origin() + away);
	}
	return Variant();
}

// ---- Putting a node there ----

void stand_a_hair_aside(Node *p_new) {
	constexpr float PIXELS = 0.05f, METRES = 0.0016f;
	constexpr int DIFFERENT = 8;
	static int count = 0;
	if (CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_new)) {
		count = count % DIFFERENT + 1;
		flat->set_position(flat->get_position() + Vector2(PIXELS * (float)count, 0));
	} else if (CharacterBody3D *deep = Object::cast_to<CharacterBody3D>(p_new)) {
		count = count % DIFFERENT + 1;
		deep->set_position(deep->get_position() + Vector3(METRES * (float)count, 0, 0));
	}
}

/// As a menu that fills the screen is.
static bool is_anchored(const Control *p_control) {
	return p_control->get_anchor(SIDE_LEFT) != 0 || p_control->get_anchor(SIDE_TOP) != 0 ||
			p_control->get_anchor(SIDE_RIGHT) != 0 || p_control->get_anchor(SIDE_BOTTOM) != 0;
}

/// Where a damage number goes over its enemy, and not a menu. Under the root of a scene, it stands in the level, whatever that
/// root is.
static bool shows_the_level(const Node *p_parent) {
	return Object::cast_to<Node2D>(p_parent) || p_parent == scene_around(p_parent);
}

void put_new_node(Node *p_node, const Node *p_parent, const Variant &p_place) {
	if (Node3D *deep = Object::cast_to<Node3D>(p_node)) {
		const Transform3D space = space_of_parent(deep, p_parent);
		if (is_flat(space)) {
			return;
		}
		const Transform3D from_world = space.affine_inverse();
		if (p_place.get_type() == Variant::TRANSFORM3D) {
			const Transform3D place = p_place;
			const Basis sized = place.basis * Basis::from_scale(deep->get_scale());
			deep->set_transform(from_world * Transform3D(sized, place.origin));
		} else if (is_vector(p_place)) {
			deep->set_position(from_world.xform(to_vector3(p_place)));
		}
	} else if (Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		const Transform2D space = space_of_parent(flat, p_parent);
		if (is_flat(space)) {
			return;
		}
		const Transform2D from_world = space.affine_inverse();
		if (p_place.get_type() == Variant::TRANSFORM2D) {
			const Transform2D place = p_place;
			flat->set_transform(from_world *
					Transform2D(place.get_rotation(), flat->get_scale(), flat->get_skew(), place.get_origin()));
		} else if (is_vector(p_place)) {
			flat->set_position(from_world.xform(to_vector2(p_place)));
		}
	} else if (Control *control = Object::cast_to<Control>(p_node); control && !is_anchored(control)) {
		const bool is_at_node = p_place.get_type() == Variant::TRANSFORM2D && shows_the_level(p_parent);
		if (is_at_node || is_vector(p_place)) {
			const Vector2 place = is_at_node ? Transform2D(p_place).get_origin() : to_vector2(p_place);
			control->set_position(space_of_parent(control, p_parent).affine_inverse().xform(place));
		}
	}
	stand_a_hair_aside(p_node);
}

SC_NATIVES(new_nodes) { register_native_helper("scene_with", &helper_of<&scene_with>); }
