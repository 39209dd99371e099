// Places in the 3D world. Global transforms are worked out when asked for and forgotten when something above moves.
#include <godot_cpp/classes/node3d.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

// Keeps a node's place relative to its 3D parent and derives its place in the world from that. The
// local turn and size exist in two forms, the basis in local and the pair euler and factors;
// writing one form marks the other stale, and it is refreshed when needed. Changes to the local
// transform end in moved(), which marks the cached global transform stale here and below, and
// get_global_transform() rebuilds it by climbing the parent_3d links. Those links are made on
// entering the tree and dropped on leaving, so the world methods need a node inside the tree.
ENGINE_CLASS(Node3D)

namespace godot {

using engine::Watched;

static Vector3 in_degrees(const Vector3 &p_radians) {
	return Vector3(Math::rad_to_deg(p_radians.x), Math::rad_to_deg(p_radians.y), Math::rad_to_deg(p_radians.z));
}

static Vector3 in_radians(const Vector3 &p_degrees) {
	return Vector3(Math::deg_to_rad(p_degrees.x), Math::deg_to_rad(p_degrees.y), Math::deg_to_rad(p_degrees.z));
}

void Node3D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE: {
			parent_3d = cast_to<Node3D>(get_parent());
			if (parent_3d) {
				parent_3d->children_3d.push_back(this);
			}
			// The parent link must be in place before this, and both before ENTER_WORLD, so that a
			// handler asking for the global transform gets one based on the new parent.
			world_place_changed(this);
			notification(NOTIFICATION_ENTER_WORLD);
		} break;
		case NOTIFICATION_EXIT_TREE: {
			notification(NOTIFICATION_EXIT_WORLD, true);
			if (parent_3d) {
				auto &siblings = parent_3d->children_3d;
				// Erasing what find() returns needs this node to be in the list; ENTER_TREE put it
				// there whenever it set parent_3d.
				siblings.erase(std::find(siblings.begin(), siblings.end(), this));
			}
			parent_3d = nullptr;
			global_stale = true;
		} break;
		default: break;
	}
}

// Rebuilds the basis from euler and factors. The two stale flags are never raised together:
// set_transform() clears this one as it sets the other, and set_rotation() and set_scale() call
// update_angles() before they set this one. So one form is current for the other to be built from.
void Node3D::update_basis() const {
	if (basis_stale) {
		local.basis.set_euler_scale(euler, factors, rotation_order);
		basis_stale = false;
	}
}

// Splits the basis into size and angles, the reverse of update_basis(). The angles come back in
// their normal range, so 270 degrees about y reads as -90 once it has passed through the basis.
void Node3D::update_angles() const {
	if (angles_stale) {
		factors = local.basis.get_scale();
		euler = local.basis.get_euler_normalized(rotation_order);
		angles_stale = false;
	}
}

void Node3D::moved() {
	world_place_changed(this);
	if (notify_local_transform) {
		notification(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	}
}

// Marks the cached global transform stale for this node and, by recursion, for the 3D nodes below
// it. Nothing is worked out here, so ten moves in a row cost one calculation at the next read.
void Node3D::world_place_changed(const Node3D *p_source) {
	global_stale = true;
	if (!is_inside_tree()) {
		return;
	}
	for (Node3D *child : children_3d) {
		// A top-level child uses its local transform as its global one, so a move of this node
		// leaves it and its branch where they are.
		if (!child->top_level) {
			child->world_place_changed(p_source);
		}
	}
	if (notify_transform && !ignore_notification) {
		engine::TreeAccess::note_moved(this);
	}
}

// Local.

void Node3D::set_transform(const Transform3D &p_local) {
	// The basis is now the current form and the angles are read from it on demand. A pending
	// rebuild is dropped, as it would overwrite the new basis with old angles.
	local = p_local;
	basis_stale = false;
	angles_stale = true;
	moved();
}
Transform3D Node3D::get_transform() const {
	update_basis();
	return local;
}
void Node3D::set_position(const Vector3 &p_position) {
	local.origin = p_position;
	moved();
}
Vector3 Node3D::get_position() const { return local.origin; }
void Node3D::set_rotation(const Vector3 &p_euler_radians) {
	// Refreshes factors before the basis is marked stale, or a size held only in the basis would
	// be lost. After set_transform() with a scale of 2, factors becomes (2, 2, 2) here and the
	// next rebuild keeps it.
	update_angles();
	euler = p_euler_radians;
	basis_stale = true;
	moved();
}
Vector3 Node3D::get_rotation() const {
	update_angles();
	return euler;
}
void Node3D::set_rotation_degrees(const Vector3 &p_euler_degrees) { set_rotation(in_radians(p_euler_degrees)); }
Vector3 Node3D::get_rotation_degrees() const { return in_degrees(get_rotation()); }
void Node3D::set_rotation_order(EulerOrder p_order) {
	if (rotation_order == p_order) {
		return;
	}
	// Both forms are brought up to date under the old order, since the same euler means a
	// different turn under another one. The new angles are then read from the unchanged basis, so
	// the node does not turn.
	update_basis();
	update_angles();
	rotation_order = p_order;
	euler = local.basis.get_euler_normalized(p_order);
	notify_property_list_changed();
}
EulerOrder Node3D::get_rotation_order() const { return rotation_order; }
void Node3D::set_rotation_edit_mode(Node3D::RotationEditMode p_edit_mode) {
	rotation_edit_mode = p_edit_mode;
	notify_property_list_changed();
}
Node3D::RotationEditMode Node3D::get_rotation_edit_mode() const { return rotation_edit_mode; }
void Node3D::set_scale(const Vector3 &p_scale) {
	update_angles();
	factors = p_scale;
	basis_stale = true;
	moved();
}
Vector3 Node3D::get_scale() const {
	update_angles();
	return factors;
}
void Node3D::set_quaternion(const Quaternion &p_quaternion) {
	update_angles();
	set_basis(Basis(p_quaternion, factors));
}
Quaternion Node3D::get_quaternion() const { return get_transform().basis.get_rotation_quaternion(); }
void Node3D::set_basis(const Basis &p_basis) { set_transform(Transform3D(p_basis, local.origin)); }
Basis Node3D::get_basis() const { return get_transform().basis; }

// In the world.

void Node3D::set_global_transform(const Transform3D &p_global) {
	ERR_FAIL_COND(!is_inside_tree());
	const bool has_frame = parent_3d && !top_level;
	// Undoes the parent's place to get one relative to it. With an unturned, unscaled parent at x
	// = 10, a global x of 13 is stored as a local x of 3. A top-level node, or one without a 3D
	// parent, stores the value as it is.
	set_transform(has_frame ? parent_3d->get_global_transform().affine_inverse() * p_global : p_global);
}
// Calls itself up the parent_3d chain until it meets a fresh cache, a top-level node or a node
// without a 3D parent, then caches the result. Outside the tree it reports an error and returns
// the identity.
Transform3D Node3D::get_global_transform() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Transform3D());
	if (!global_stale) {
		return global;
	}
	update_basis();
	global = parent_3d && !top_level ? parent_3d->get_global_transform() * local : local;
	// The size is taken from the cached world basis; local and factors keep theirs. Children are
	// built on the cached value, so they do not inherit this size.
	if (disable_scale) {
		global.basis.orthonormalize();
	}
	global_stale = false;
	return global;
}
Transform3D Node3D::get_global_transform_interpolated() { return get_global_transform(); }
// Changes one part of the world place and writes the whole back through set_transform(), so the
// local angles are read anew from the basis afterwards.
void Node3D::set_global_position(const Vector3 &p_position) {
	Transform3D place = get_global_transform();
	place.origin = p_position;
	set_global_transform(place);
}
Vector3 Node3D::get_global_position() const { return get_global_transform().origin; }
void Node3D::set_global_basis(const Basis &p_basis) {
	Transform3D place = get_global_transform();
	place.basis = p_basis;
	set_global_transform(place);
}
Basis Node3D::get_global_basis() const { return get_global_transform().basis; }
void Node3D::set_global_rotation(const Vector3 &p_euler_radians) {
	Transform3D place = get_global_transform();
	// The new basis is a pure turn times the old global size. Neither from_euler() nor the
	// getter's get_euler_normalized() is given an order, so global angles use the default order of
	// Basis and not rotation_order.
	const Vector3 kept = place.basis.get_scale();
	place.basis = Basis::from_euler(p_euler_radians) * Basis::from_scale(kept);
	set_global_transform(place);
}
Vector3 Node3D::get_global_rotation() const { return get_global_transform().basis.get_euler_normalized(); }
void Node3D::set_global_rotation_degrees(const Vector3 &p_euler_degrees) {
	set_global_rotation(in_radians(p_euler_degrees));
}
Vector3 Node3D::get_global_rotation_degrees() const { return in_degrees(get_global_rotation()); }
Ref<World3D> Node3D::get_world_3d() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Ref<World3D>());
	return get_viewport()->find_world_3d();
}
// Asks get_parent() and not parent_3d, which is null outside the tree, so it also works before the
// node has entered.
Node3D *Node3D::get_parent_node_3d() const { return top_level ? nullptr : cast_to<Node3D>(get_parent()); }
void Node3D::set_as_top_level(bool p_enable) {
	if (top_level == p_enable) {
		return;
	}
	if (!is_inside_tree()) {
		top_level = p_enable;
		return;
	}
	// Read before the flag flips, because the flag decides how local becomes global. Under a plain
	// parent at x = 10, a local x of 3 becomes 13 on enabling, and the node stays put in the
	// world.
	const Transform3D place = get_global_transform();
	top_level = p_enable;
	set_global_transform(place);
}
bool Node3D::is_set_as_top_level() const { return top_level; }
void Node3D::set_disable_scale(bool p_disable) {
	disable_scale = p_disable;
	global_stale = true;
}
bool Node3D::is_scale_disabled() const { return disable_scale; }

// Moving and turning.

void Node3D::rotate(const Vector3 &p_axis, float p_angle) {
	Transform3D place = get_transform();
	place.basis.rotate(p_axis, p_angle);
	set_transform(place);
}
void Node3D::global_rotate(const Vector3 &p_axis, float p_angle) {
	Transform3D place = get_global_transform();
	place.basis.rotate(p_axis, p_angle);
	set_global_transform(place);
}
void Node3D::global_scale(const Vector3 &p_scale) {
	Transform3D place = get_global_transform();
	place.basis.scale(p_scale);
	set_global_transform(place);
}
void Node3D::global_translate(const Vector3 &p_offset) {
	Transform3D place = get_global_transform();
	place.origin += p_offset;
	set_global_transform(place);
}
// The axis is read in the node's own space: after a quarter turn about y, the node's x axis points
// along the parent's -z.
void Node3D::rotate_object_local(const Vector3 &p_axis, float p_angle) {
	Transform3D place = get_transform();
	place.basis.rotate_local(p_axis, p_angle);
	set_transform(place);
}
void Node3D::scale_object_local(const Vector3 &p_scale) {
	Transform3D place = get_transform();
	place.basis.scale_local(p_scale);
	set_transform(place);
}
// The offset passes through the basis, so it is turned and scaled with the node: at a scale of 2,
// an offset of (0, 0, 1) moves an unturned node by 2.
void Node3D::translate_object_local(const Vector3 &p_offset) {
	set_transform(get_transform().translated_local(p_offset));
}
void Node3D::rotate_x(float p_angle) { rotate(Vector3(1, 0, 0), p_angle); }
void Node3D::rotate_y(float p_angle) { rotate(Vector3(0, 1, 0), p_angle); }
void Node3D::rotate_z(float p_angle) { rotate(Vector3(0, 0, 1), p_angle); }
void Node3D::translate(const Vector3 &p_offset) { translate_object_local(p_offset); }
void Node3D::orthonormalize() { set_transform(get_transform().orthonormalized()); }
void Node3D::set_identity() { set_transform(Transform3D()); }
void Node3D::look_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	ERR_FAIL_COND_MSG(!is_inside_tree(), "Node not inside tree. Use look_at_from_position() instead.");
	look_at_from_position(get_global_position(), p_target, p_up, p_use_model_front);
}
void Node3D::look_at_from_position(
		const Vector3 &p_position, const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	// Equal points give no direction to face and a zero up vector leaves the roll open, so both
	// are refused before anything changes.
	ERR_FAIL_COND_MSG(
			p_position.is_equal_approx(p_target), "Node origin and target are in the same position, look_at() failed.");
	ERR_FAIL_COND_MSG(p_up.is_zero_approx(), "The up vector can't be zero, look_at() failed.");
	// Taken now, because the transform written below carries no size. A scaled parent would even
	// leave its inverse size in the local basis, which set_scale() replaces at the end.
	const Vector3 kept = get_scale();
	// Points the node's -z axis at the target, or +z with p_use_model_front. From (0, 0, 0) to (0,
	// 0, -5) with y up, the default gives no turn at all.
	const Basis turned = Basis::looking_at(p_target - p_position, p_up, p_use_model_front);
	const Transform3D place(turned, p_position);
	if (is_inside_tree()) {
		set_global_transform(place);
	} else {
		set_transform(place);
	}
	set_scale(kept);
}
// Undoes the whole global transform, size included. For an unturned node at x = 10 with a scale of
// 2, a global x of 14 gives (14 - 10) / 2 = 2, and to_global() takes 2 back to 14.
Vector3 Node3D::to_local(const Vector3 &p_global_point) const {
	return get_global_transform().affine_inverse().xform(p_global_point);
}
Vector3 Node3D::to_global(const Vector3 &p_local_point) const { return get_global_transform().xform(p_local_point); }

// Visibility and notifications.

void Node3D::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	visible = p_visible;
	if (is_inside_tree()) {
		tell_visibility_changed();
	}
}
// Handlers of the notification and of the signal may free this node, hence the checks before it is
// used again. Children hear of the change after their parent.
void Node3D::tell_visibility_changed() {
	static const StringName visibility_changed("visibility_changed");
	const Watched self(this);
	if (!engine::tell(this, NOTIFICATION_VISIBILITY_CHANGED)) {
		return;
	}
	emit_signal(visibility_changed);
	if (!self.still_here()) {
		return;
	}
	engine::ChildWalk walk(this);
	while (Node *node = walk.next()) {
		Node3D *child = cast_to<Node3D>(node);
		// A child hidden by its own flag was out of sight before and still is, so its branch has
		// nothing to hear. Plain nodes are not passed through, in line with parent_3d.
		if (child && child->visible) {
			child->tell_visibility_changed();
		}
	}
}
bool Node3D::is_visible() const { return visible; }
bool Node3D::is_visible_in_tree() const {
	const Node3D *node = this;
	// Climbs until a hidden node stops it; running off the top, with node null, means that none
	// was hidden. top_level plays no part, so a hidden parent hides a top-level child too.
	while (node && node->visible) {
		node = node->parent_3d;
	}
	return !node;
}
void Node3D::show() { set_visible(true); }
void Node3D::hide() { set_visible(false); }
void Node3D::set_notify_local_transform(bool p_enable) { notify_local_transform = p_enable; }
bool Node3D::is_local_transform_notification_enabled() const { return notify_local_transform; }
void Node3D::set_notify_transform(bool p_enable) { notify_transform = p_enable; }
bool Node3D::is_transform_notification_enabled() const { return notify_transform; }
void Node3D::set_ignore_transform_notification(bool p_enabled) { ignore_notification = p_enabled; }
void Node3D::force_update_transform() {
	ERR_FAIL_COND(!is_inside_tree());
	engine::NodeData &node = engine::TreeAccess::of(this);
	if (node.move_noted) {
		// Cleared before the handler runs, so a move noted during the handler is not wiped
		// afterwards.
		node.move_noted = false;
		notification(NOTIFICATION_TRANSFORM_CHANGED);
	}
}

void Node3D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_transform", "local"), &Node3D::set_transform);
	ClassDB::bind_method(D_METHOD("get_transform"), &Node3D::get_transform);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Node3D::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Node3D::get_position);
	ClassDB::bind_method(D_METHOD("set_rotation", "euler_radians"), &Node3D::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Node3D::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "euler_degrees"), &Node3D::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Node3D::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_rotation_order", "order"), &Node3D::set_rotation_order);
	ClassDB::bind_method(D_METHOD("get_rotation_order"), &Node3D::get_rotation_order);
	ClassDB::bind_method(D_METHOD("set_rotation_edit_mode", "edit_mode"), &Node3D::set_rotation_edit_mode);
	ClassDB::bind_method(D_METHOD("get_rotation_edit_mode"), &Node3D::get_rotation_edit_mode);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Node3D::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Node3D::get_scale);
	ClassDB::bind_method(D_METHOD("set_quaternion", "quaternion"), &Node3D::set_quaternion);
	ClassDB::bind_method(D_METHOD("get_quaternion"), &Node3D::get_quaternion);
	ClassDB::bind_method(D_METHOD("set_basis", "basis"), &Node3D::set_basis);
	ClassDB::bind_method(D_METHOD("get_basis"), &Node3D::get_basis);
	ClassDB::bind_method(D_METHOD("set_global_transform", "global"), &Node3D::set_global_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform"), &Node3D::get_global_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform_interpolated"), &Node3D::get_global_transform_interpolated);
	ClassDB::bind_method(D_METHOD("set_global_position", "position"), &Node3D::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &Node3D::get_global_position);
	ClassDB::bind_method(D_METHOD("set_global_basis", "basis"), &Node3D::set_global_basis);
	ClassDB::bind_method(D_METHOD("get_global_basis"), &Node3D::get_global_basis);
	ClassDB::bind_method(D_METHOD("set_global_rotation", "euler_radians"), &Node3D::set_global_rotation);
	ClassDB::bind_method(D_METHOD("get_global_rotation"), &Node3D::get_global_rotation);
	ClassDB::bind_method(
			D_METHOD("set_global_rotation_degrees", "euler_degrees"), &Node3D::set_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_global_rotation_degrees"), &Node3D::get_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_world_3d"), &Node3D::get_world_3d);
	ClassDB::bind_method(D_METHOD("get_parent_node_3d"), &Node3D::get_parent_node_3d);
	ClassDB::bind_method(
			D_METHOD("set_ignore_transform_notification", "enabled"), &Node3D::set_ignore_transform_notification);
	ClassDB::bind_method(D_METHOD("set_as_top_level", "enable"), &Node3D::set_as_top_level);
	ClassDB::bind_method(D_METHOD("is_set_as_top_level"), &Node3D::is_set_as_top_level);
	ClassDB::bind_method(D_METHOD("set_disable_scale", "disable"), &Node3D::set_disable_scale);
	ClassDB::bind_method(D_METHOD("is_scale_disabled"), &Node3D::is_scale_disabled);
	ClassDB::bind_method(D_METHOD("force_update_transform"), &Node3D::force_update_transform);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &Node3D::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &Node3D::is_visible);
	ClassDB::bind_method(D_METHOD("is_visible_in_tree"), &Node3D::is_visible_in_tree);
	ClassDB::bind_method(D_METHOD("show"), &Node3D::show);
	ClassDB::bind_method(D_METHOD("hide"), &Node3D::hide);
	ClassDB::bind_method(D_METHOD("set_notify_local_transform", "enable"), &Node3D::set_notify_local_transform);
	ClassDB::bind_method(
			D_METHOD("is_local_transform_notification_enabled"), &Node3D::is_local_transform_notification_enabled);
	ClassDB::bind_method(D_METHOD("set_notify_transform", "enable"), &Node3D::set_notify_transform);
	ClassDB::bind_method(D_METHOD("is_transform_notification_enabled"), &Node3D::is_transform_notification_enabled);
	ClassDB::bind_method(D_METHOD("rotate", "axis", "angle"), &Node3D::rotate);
	ClassDB::bind_method(D_METHOD("global_rotate", "axis", "angle"), &Node3D::global_rotate);
	ClassDB::bind_method(D_METHOD("global_scale", "scale"), &Node3D::global_scale);
	ClassDB::bind_method(D_METHOD("global_translate", "offset"), &Node3D::global_translate);
	ClassDB::bind_method(D_METHOD("rotate_object_local", "axis", "angle"), &Node3D::rotate_object_local);
	ClassDB::bind_method(D_METHOD("scale_object_local", "scale"), &Node3D::scale_object_local);
	ClassDB::bind_method(D_METHOD("translate_object_local", "offset"), &Node3D::translate_object_local);
	ClassDB::bind_method(D_METHOD("rotate_x", "angle"), &Node3D::rotate_x);
	ClassDB::bind_method(D_METHOD("rotate_y", "angle"), &Node3D::rotate_y);
	ClassDB::bind_method(D_METHOD("rotate_z", "angle"), &Node3D::rotate_z);
	ClassDB::bind_method(D_METHOD("translate", "offset"), &Node3D::translate);
	ClassDB::bind_method(D_METHOD("orthonormalize"), &Node3D::orthonormalize);
	ClassDB::bind_method(D_METHOD("set_identity"), &Node3D::set_identity);
	ClassDB::bind_method(D_METHOD("look_at", "target", "up", "use_model_front"), &Node3D::look_at,
			DEFVAL(Vector3(0, 1, 0)), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("look_at_from_position", "position", "target", "up", "use_model_front"),
			&Node3D::look_at_from_position, DEFVAL(Vector3(0, 1, 0)), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("to_local", "global_point"), &Node3D::to_local);
	ClassDB::bind_method(D_METHOD("to_global", "local_point"), &Node3D::to_global);

	// Properties with this usage are neither saved nor shown in the inspector, but scripts can use
	// them. The saved form is transform; position, rotation and scale are inspector views of it,
	// so the place is not stored twice.
	constexpr uint32_t NOT_STORED = PROPERTY_USAGE_NONE;
	const String radians = "-360,360,0.1,or_less,or_greater,radians_as_degrees";
	ADD_GROUP("Transform", "");
	ADD_PROPERTY(
			PropertyInfo(Variant::TRANSFORM3D, "transform", PROPERTY_HINT_NONE, "suffix:m", PROPERTY_USAGE_NO_EDITOR),
			"set_transform", "get_transform");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM3D, "global_transform", PROPERTY_HINT_NONE, "suffix:m", NOT_STORED),
			"set_global_transform", "get_global_transform");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "position", PROPERTY_HINT_RANGE,
						 "-99999,99999,0.001,or_greater,or_less,hide_control,suffix:m", PROPERTY_USAGE_EDITOR),
			"set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "rotation", PROPERTY_HINT_RANGE, radians, PROPERTY_USAGE_EDITOR),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "rotation_degrees", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::QUATERNION, "quaternion", PROPERTY_HINT_HIDE_QUATERNION_EDIT, "", NOT_STORED),
			"set_quaternion", "get_quaternion");
	ADD_PROPERTY(PropertyInfo(Variant::BASIS, "basis", PROPERTY_HINT_NONE, "", NOT_STORED), "set_basis", "get_basis");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "scale", PROPERTY_HINT_LINK, "", PROPERTY_USAGE_EDITOR), "set_scale",
			"get_scale");
	// The names stand for the numbers 0, 1 and 2, so their order has to match RotationEditMode;
	// the same goes for rotation_order and EulerOrder below.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "rotation_edit_mode", PROPERTY_HINT_ENUM, "Euler,Quaternion,Basis"),
			"set_rotation_edit_mode", "get_rotation_edit_mode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "rotation_order", PROPERTY_HINT_ENUM, "XYZ,XZY,YXZ,YZX,ZXY,ZYX"),
			"set_rotation_order", "get_rotation_order");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "top_level"), "set_as_top_level", "is_set_as_top_level");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_position", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_position", "get_global_position");
	ADD_PROPERTY(PropertyInfo(Variant::BASIS, "global_basis", PROPERTY_HINT_NONE, "", NOT_STORED), "set_global_basis",
			"get_global_basis");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_rotation", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_rotation", "get_global_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "global_rotation_degrees", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_rotation_degrees", "get_global_rotation_degrees");
	ADD_GROUP("Visibility", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	ADD_SIGNAL(MethodInfo("visibility_changed"));

	BIND_CONSTANT(NOTIFICATION_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_ENTER_WORLD);
	BIND_CONSTANT(NOTIFICATION_EXIT_WORLD);
	BIND_CONSTANT(NOTIFICATION_VISIBILITY_CHANGED);
	BIND_CONSTANT(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	BIND_ENUM_CONSTANT(ROTATION_EDIT_MODE_EULER);
	BIND_ENUM_CONSTANT(ROTATION_EDIT_MODE_QUATERNION);
	BIND_ENUM_CONSTANT(ROTATION_EDIT_MODE_BASIS);
}

} // namespace godot
