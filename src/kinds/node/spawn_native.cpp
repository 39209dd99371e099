// What Instantiate does while a machine runs.
//
// A new node's own code can run as it is made and as it joins the tree, and do anything: change the settings of a template
// that machines share, free the parent, spawn more. So everything is read first into a NewNode, which holds ids. One that
// comes after a warning waits in the same form, and needs neither the state nor the machine any more.
#include "common/callable.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/node/children.h"
#include "kinds/node/every_so_often.h"
#include "kinds/node/spawn.h"
#include "world/areas.h"
#include "world/body_notes.h"
#include "world/facing.h"
#include "world/joining.h"
#include "world/new_nodes.h"
#include "world/parent_space.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>
#include <optional>

namespace {

using At = SCInstantiateAction::At;

// ---- One new node ----

bool is_turned_round(const Variant &place) {
	return place.get_type() == Variant::TRANSFORM2D &&
			Math::is_equal_approx(std::abs(((Transform2D)place).get_rotation()), (float)FULL_TURN / 2);
}

/// Turns the node so that its up points away from the surface, at any angle about that.
void stand_on(Node3D *node, const Node *parent, const Vector3 &surface, const Vector3 &size, bool keeps_size_in_world) {
	const Transform3D space = space_of_parent(node, parent);
	if (is_flat(space)) {
		return;
	}
	const Vector3 up = surface.normalized();
	const Vector3 ahead(0, 0, -1);
	const Vector3 across = up.cross(std::abs(up.dot(ahead)) < 0.99f ? ahead : Vector3(1, 0, 0)).normalized();
	const Basis standing(across, up, across.cross(up));
	const Basis turn = Basis(up, (float)(UtilityFunctions::randf() * FULL_TURN)) * standing;
	node->set_basis((keeps_size_in_world ? space.basis : space.basis.orthonormalized()).inverse() * turn *
			Basis::from_scale(size));
}

struct NewNode : SCSceneCopies {
	enum Role { REAL, WARNING };
	using SCSceneCopies::SCSceneCopies;

	Variant place;
	/// Where a warning stood that announced it.
	Variant announced_place;
	/// Where only the picture of who stands there looks.
	Vector2 look;
	/// Whether who stands there has himself been turned to the left.
	bool is_sent_left = false;
	/// Where another control appears, such as a card at its deck, and where a 2D node does, such as a tower on its plot.
	std::optional<Vector2> deck, plot;
	Vector3 surface;
	StringName store_in;
	/// Known as the warning comes.
	uint64_t set_up_by = id_of(SCMachineBase::setting_up());

	void stand_at(const Node *node, const Vector3 &offset) {
		const Node2D *flat = Object::cast_to<Node2D>(node);
		place = place_at_node(node, offset);
		look = flat ? look_of_picture(flat) : Vector2();
		is_sent_left = flat && looks_back(flat, SCFront::X_AXIS);
	}

	/// The node in its parent, or on the way there; null when there can be none.
	Node *make(Role role) const {
		return node_of(bring([&](Node *node, const Node *home) { return node && put(node, home, role); }));
	}

	void make_and_store() const {
		Node *made = make(REAL);
		// What ran in between may have freed the machine.
		SCMachineBase *maker = node_of<SCMachineBase>(machine);
		if (made && maker) {
			store(maker, store_in, made);
		}
	}

private:
	bool put(Node *node, const Node *home, Role role) const {
		Node3D *deep = Object::cast_to<Node3D>(node);
		const Vector3 size = deep ? deep->get_scale() : Vector3();
		// A warning of the other world has no place for this one.
		const bool was_announced = announced_place.get_type() == (deep ? Variant::TRANSFORM3D : Variant::TRANSFORM2D);
		const Variant &where = was_announced ? announced_place : place;
		const std::optional<Vector2> on_control = Object::cast_to<Control>(node) ? deck
				: Object::cast_to<Node2D>(node)									 ? plot
																				 : std::nullopt;
		put_new_node(node, home, on_control ? Variant(*on_control) : where);
		if (Node *maker = node_of(set_up_by)) {
			node->set_meta(SC_NAME("_tallowmere_set_up_by"), maker);
		}
		if (CharacterBody2D *body = Object::cast_to<CharacterBody2D>(node); body && is_turned_round(where)) {
			note_made_turned_round(body);
		}
		if (Node2D *flat = Object::cast_to<Node2D>(node)) {
			note_sent_along(flat, look);
			// A character stands up again as it walks.
			if (is_sent_left && !Object::cast_to<CharacterBody2D>(node)) {
				note_sent_left(flat);
			}
		}
		if (deep && role == REAL && !surface.is_zero_approx()) {
			stand_on(deep, home, surface, size, where.get_type() == Variant::TRANSFORM3D);
		}
		return true;
	}
};

// ---- Where it appears ----

/// What places are to keep away from.
struct Shunned {
	const Node *node;
	double distance;
	bool is_any() const { return node && distance > 0; }
};

Node *pick(const Array &nodes) { return Object::cast_to<Node>(nodes.is_empty() ? Variant() : nodes.pick_random()); }

Node *one_of_the_nodes_under(const Node *holder, const Shunned &shunned) {
	const Array all = holder ? children_without_machines(holder) : Array();
	if (!shunned.is_any()) {
		return pick(all);
	}
	Array far_enough;
	Node *farthest = nullptr;
	double farthest_distance = -1;
	for (int64_t i = 0; i < all.size(); i++) {
		Node *node = Object::cast_to<Node>(all[i]);
		const double distance = node_distance(node, shunned.node);
		if (distance >= shunned.distance) {
			far_enough.push_back(node);
		}
		if (distance > farthest_distance) {
			farthest = node;
			farthest_distance = distance;
		}
	}
	return far_enough.is_empty() ? farthest : pick(far_enough);
}

Variant somewhere_inside(Node *holder, const Shunned &shunned) {
	constexpr int TRIES = 16;
	const std::optional<SCArea> area = area_of_shape(area_shape_of(holder));
	if (!area) {
		return Variant();
	}
	if (!shunned.is_any()) {
		return area->place_of(area->random_spot());
	}
	const Variant away = node_position(shunned.node);
	Variant farthest;
	double farthest_distance = -1;
	for (int i = 0; i < TRIES && farthest_distance < shunned.distance; i++) {
		const Variant place = area->place_of(area->random_spot());
		const double distance = place.get_type() == Variant::VECTOR2 ? to_vector2(place).distance_to(to_vector2(away))
																	 : to_vector3(place).distance_to(to_vector3(away));
		if (distance > farthest_distance) {
			farthest = place;
			farthest_distance = distance;
		}
	}
	return farthest;
}

/// A node's own place, or the point that the value gives; nothing for nothing.
Variant place_of_value(const Variant &value, const Vector3 &offset) {
	if (const Object *object = live_object(value)) {
		return place_at_node(Object::cast_to<Node>(object), offset);
	}
	return is_null_or_freed(value) ? Variant() : Variant(to_vector3(value) + offset);
}

// ---- The action ----

/// The path's scene, which the machine keeps from then on, so that it needn't be looked for each time.
Ref<PackedScene> load_scene(SCMachineBase *machine, const String &path) {
	const StringName &kept_scenes = SC_NAME("_tallowmere_kept_scenes");
	Dictionary kept = machine->get_meta(kept_scenes, Dictionary());
	Ref<PackedScene> scene = kept.get(path, Variant());
	ResourceLoader *loader = ResourceLoader::get_singleton();
	if (scene.is_null() && !path.is_empty() && loader->exists(path)) {
		scene = loader->load(path, "", ResourceLoader::CACHE_MODE_REUSE);
		if (scene.is_valid() && !Engine::get_singleton()->is_editor_hint()) {
			kept[path] = scene;
			machine->set_meta(kept_scenes, kept);
		}
	}
	return scene;
}

/// Whichever way it faces: it has been turned already.
Variant place_as_it_stands(const Node *node) {
	if (const Node2D *flat = Object::cast_to<Node2D>(node)) {
		const Transform2D there = flat->get_global_transform();
		const double mirrored = there.determinant() < 0 ? FULL_TURN / 2 : 0;
		return Transform2D((float)(there.get_rotation() + mirrored), there.get_origin());
	}
	return place_at_node(node);
}

/// Puts the real node where its warning stands, if that is still there.
void end_warning(Node *warning, const NewNode &real) {
	const uint64_t id = warning->get_instance_id();
	const Node *parent = node_of(real.parent);
	if (parent && parent->is_inside_tree() && warning->is_inside_tree()) {
		NewNode announced = real;
		announced.announced_place = place_as_it_stands(warning);
		announced.make_and_store();
	}
	if (Node *left = node_of(id)) {
		left->queue_free();
	}
}

/// The layer around the node that stays where it is on the screen, as the level moves.
const CanvasLayer *hud_around(const Node *node) {
	const CanvasLayer *layer = nullptr;
	while (node && !layer) {
		layer = Object::cast_to<CanvasLayer>(node);
		node = node->get_parent();
	}
	return layer && !layer->is_following_viewport() ? layer : nullptr;
}

struct Spawn final : SCEverySoOften {
	void act(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](int which) { action->call(SC_NAME("_warn_spawn"), machine, index, which); };
		const Variant picked = SC_SETTING(action, scene);
		const String path = SC_SETTING(action, scene_path);
		Ref<PackedScene> scene = picked;
		if (scene.is_null()) {
			scene = load_scene(machine, path);
		}
		if (scene.is_null()) {
			return warn(live_object(picked) || path.is_empty() ? SCInstantiateAction::NO_SCENE
															   : SCInstantiateAction::SCENE_NOT_LOADED);
		}
		if (!machine->is_inside_tree()) {
			return;
		}
		const NodePath parent_path = SC_SETTING(action, parent_path);
		const Node *parent = parent_for_new_nodes(machine, parent_path, [&] { warn(SCInstantiateAction::NO_PARENT); });
		NewNode real("Instantiate", scene, machine, parent);
		if (!choose_place(machine, action, real, warn)) {
			return;
		}
		real.surface = SC_SETTING(action, stand_on);
		real.store_in = SC_SETTING(action, store_in);

		const Ref<PackedScene> warning_scene = SC_SETTING(action, warning_scene);
		const double warning_seconds = SC_SETTING(action, warning_seconds);
		// A menu that comes this way was asked for.
		const SCMachineBase::Telling telling(machine, index);
		if (warning_scene.is_null() || warning_seconds <= 0) {
			return real.make_and_store();
		}
		NewNode warning = real;
		warning.scene = warning_scene;
		const bool works_in_pause = runs_through_pause(machine);
		Node *shown = warning.make(NewNode::WARNING);
		// The machine may have gone already, but not the time that the warning takes.
		if (const Node *home = node_of(real.parent); shown && home) {
			// For the record of the scene, which may be left before.
			if (const String file = scene->get_path(); !file.is_empty()) {
				shown->set_meta(
						SC_NAME("_tallowmere_announces"), Array::make(file, node_of(real.machine), real.store_in));
			}
			const Callable over =
					when_called(shown, "Spawn: warning over", [real](Node *stands) { end_warning(stands, real); });
			call_after(home, warning_seconds, over, works_in_pause);
		}
	}

	/// Spawns one more, for a script that asks for it at any time.
	void run_later(SCMachineBase *machine, Object *action, int index, int phase) override {
		if (phase == SCInstantiateAction::ONE_MORE) {
			refresh_settings(machine, action);
			act(machine, action, index);
		}
	}

private:
	/// False when nothing may appear.
	template <typename F>
	static bool choose_place(SCMachineBase *machine, Object *action, NewNode &r_new, F &&warn) {
		const At at = (At)(int64_t)SC_SETTING(action, at);
		const Vector3 offset = to_vector3(SC_SETTING(action, offset));
		Node *at_node = machine_node_at(machine, SC_SETTING(action, at_node_path));
		const Shunned shunned = {
				machine_node_at(machine, SC_SETTING(action, away_from_path)), SC_SETTING(action, at_least)};
		switch (at) {
			case SCInstantiateAction::SELF: r_new.stand_at(machine_target(machine), offset); return true;
			case SCInstantiateAction::A_PLACE:
				r_new.place = place_of_value(SC_SETTING(action, place), offset);
				return true;
			case SCInstantiateAction::A_NODE:
			case SCInstantiateAction::ONE_OF_THE_NODES_UNDER: {
				const Node *chosen =
						at == SCInstantiateAction::A_NODE ? at_node : one_of_the_nodes_under(at_node, shunned);
				if (!chosen) {
					warn(SCInstantiateAction::NO_PLACE);
				}
				r_new.stand_at(chosen, offset);
				// A label in the HUD goes where the picked one is seen on the screen.
				const CanvasLayer *hud = hud_around(node_of(r_new.parent));
				const Node2D *flat = Object::cast_to<Node2D>(chosen);
				if (at == SCInstantiateAction::A_NODE && hud && flat && flat->is_inside_tree() && !hud_around(flat)) {
					const Vector2 on_screen = flat->get_global_transform_with_canvas().get_origin();
					r_new.deck = hud->get_final_transform().affine_inverse().xform(on_screen) + to_vector2(offset);
				}
				if (const Control *control = Object::cast_to<Control>(chosen); control && control->is_inside_tree()) {
					const Vector2 middle = control->get_global_transform_with_canvas().xform(control->get_size() / 2);
					r_new.deck = control->get_global_position() + to_vector2(offset);
					r_new.plot = control->get_viewport()->get_canvas_transform().affine_inverse().xform(middle) +
							to_vector2(offset);
				}
				return true;
			}
			case SCInstantiateAction::SOMEWHERE_INSIDE:
				r_new.place = place_of_value(somewhere_inside(at_node, shunned), offset);
				if (r_new.place.get_type() == Variant::NIL) {
					warn(SCInstantiateAction::NO_AREA);
				}
				return r_new.place.get_type() != Variant::NIL;
			default: return true;
		}
	}
};

} // namespace

SC_NATIVES(spawn) { register_native_action<Spawn>("spawn"); }
