// Tells who takes part in the game; see the header.
#include "world/in_the_game.h"

#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_native_actions.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>

static const StringName &switched_off_key() { return SC_NAME("tallowmere_enable_node"); }

bool can_be_hidden(const Node *p_node) { return p_node->get(SC_NAME("visible")).get_type() == Variant::BOOL; }

bool is_visible(const Node *p_node) {
	if (const Node3D *solid = Object::cast_to<Node3D>(p_node)) {
		return solid->is_visible_in_tree();
	}
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(p_node)) {
		return item->is_visible_in_tree();
	}
	// Layers and windows have a visibility of their own.
	return !can_be_hidden(p_node) || (bool)p_node->get(SC_NAME("visible"));
}

Node *disabled_by(Node *p_node) {
	Node *node = p_node;
	while (node && node->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		node = node->get_parent();
	}
	return node && node->get_process_mode() == Node::PROCESS_MODE_DISABLED ? node : nullptr;
}

bool is_switched_off(Node *p_node) {
	// True of nearly everybody, and the engine has it at hand.
	if (p_node->is_inside_tree() && p_node->can_process()) {
		return false;
	}
	const Node *holding = disabled_by(p_node);
	return holding && (holding->has_meta(switched_off_key()) || !is_visible(holding));
}

bool is_in_the_game(Node *p_node) {
	return p_node && p_node->is_inside_tree() && !is_going(p_node) && !is_switched_off(p_node);
}

// ---- What Enable Node has switched off ----

static void collect_shown(const Node *p_node, std::vector<uint64_t> &r_ids) {
	if (can_be_hidden(p_node)) {
		r_ids.push_back(p_node->get_instance_id());
		return;
	}
	for (int i = 0; i < p_node->get_child_count(); i++) {
		collect_shown(p_node->get_child(i), r_ids);
	}
}

std::vector<uint64_t> shown_parts_of(const Node *p_node) {
	std::vector<uint64_t> ids;
	collect_shown(p_node, ids);
	return ids;
}

/// Takes out what is about the node and all below it. What several rooms have switched off was as the first of them found
/// it; the others found it hidden.
static void take_part_about(const Node *p_node, Dictionary p_from, Dictionary r_part) {
	const Array ids = p_from.keys();
	for (int64_t i = 0; i < ids.size(); i++) {
		Node *each = node_of((int64_t)ids[i]);
		if (each && is_at_or_under(each, p_node)) {
			if (!is_truthy(r_part.get(ids[i], false))) {
				r_part[ids[i]] = p_from[ids[i]];
			}
			p_from.erase(ids[i]);
		}
	}
}

/// A copy of a switched-off node has the first one's note, and so has one from a scene that was saved meanwhile. It finds
/// its own parts in the same order.
static void make_about(const Node *p_node, const Node *p_just_left, SCSwitchedOff &r_note) {
	Array ids = r_note.visible.keys();
	ids.append_array(r_note.disable_modes.keys());
	for (int64_t i = 0; i < ids.size(); i++) {
		Node *each = node_of((int64_t)ids[i]);
		if (each && (is_at_or_under(each, p_node) || (p_just_left && is_at_or_under(each, p_just_left)))) {
			return;
		}
	}
	const Array visible = r_note.visible.values();
	const std::vector<uint64_t> own = shown_parts_of(p_node);
	r_note.visible = as_new(Dictionary());
	r_note.disable_modes = as_new(Dictionary());
	for (int64_t i = 0; i < std::min<int64_t>(visible.size(), (int64_t)own.size()); i++) {
		r_note.visible[(int64_t)own[(size_t)i]] = visible[i];
	}
}

std::optional<SCSwitchedOff> switched_off_note_on(const Node *p_node, const Node *p_just_left) {
	const Variant held = p_node->get_meta(switched_off_key(), Array());
	const Array parts = held.get_type() == Variant::ARRAY ? Array(held) : Array();
	if (parts.size() != 3 || parts[0].get_type() != Variant::INT || parts[1].get_type() != Variant::DICTIONARY ||
			parts[2].get_type() != Variant::DICTIONARY) {
		return std::nullopt;
	}
	SCSwitchedOff note = {parts[0], parts[1], parts[2]};
	make_about(p_node, p_just_left, note);
	return note;
}

void remove_switched_off_note(Node *p_node) { p_node->remove_meta(switched_off_key()); }

void SCSwitchedOff::note_on(Node *p_node) const {
	p_node->set_meta(switched_off_key(), Array::make(process_mode, visible, disable_modes));
}

void SCSwitchedOff::give_back() const {
	const auto give = [](const Dictionary &values, const StringName &property) {
		const Array ids = values.keys();
		for (int64_t i = 0; i < ids.size(); i++) {
			if (Object *object = ObjectDB::get_instance((uint64_t)(int64_t)ids[i])) {
				object->set(property, values[ids[i]]);
			}
		}
	};
	give(disable_modes, SC_NAME("disable_mode"));
	give(visible, SC_NAME("visible"));
}

// Each wall keeps by itself what it was. What its room notes goes by instance ids, and copies and loaded games have
// others.
void open_walls_while_off(Node *p_node) {
	const StringName &key = SC_NAME("tallowmere_solid");
	bool has_opened = false;
	const uint64_t id = p_node->get_instance_id();
	const Array walls = all_walls_in(p_node);
	for (int64_t i = 0; i < walls.size(); i++) {
		Node *wall = live_node(walls[i]);
		if (!wall || is_switched_off(wall) == wall->has_meta(key)) {
			continue;
		}
		const StringName &solid = what_makes_solid(wall);
		if (wall->has_meta(key)) {
			const Variant before = wall->get_meta(key);
			wall->remove_meta(key);
			wall->set(solid, before);
		} else if (const Variant now = wall->get(solid); now.booleanize()) {
			wall->set_meta(key, now);
			wall->set(solid, now.get_type() == Variant::BOOL ? Variant(false) : Variant(0));
			has_opened = true;
		}
	}
	const Node *alive = has_opened ? node_of(id) : nullptr;
	if (alive && alive->is_inside_tree()) {
		wake_all_sleepers(alive->get_tree());
	}
}

void leave_switched_off_rooms(Node *p_moved, Node *p_old_parent) {
	const uint64_t id = p_moved->get_instance_id();
	SCSwitchedOff before;
	for (Node *room = p_old_parent; room && !room->is_ancestor_of(p_moved); room = room->get_parent()) {
		if (const std::optional<SCSwitchedOff> note = switched_off_note_on(room, p_moved)) {
			take_part_about(p_moved, note->visible, before.visible);
			take_part_about(p_moved, note->disable_modes, before.disable_modes);
			note->note_on(room);
		}
	}
	before.give_back();
	if (Node *moved = node_of(id)) {
		open_walls_while_off(moved);
	}
}

SC_NATIVES(in_the_game) { register_native_helper("is_in_the_game", &helper_of<&is_in_the_game>); }
