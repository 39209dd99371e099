// The Set Material kind; see the header.
#include "kinds/effects/set_material.h"

#include "kinds/effects/mesh_parts.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/viewport.hpp>

void SCSetMaterialAction::_bind_methods() {
	using K = SCSetMaterialAction;
	about<K>("Swap how something is drawn for another look, and put the original back later. Think of a red glow while "
			 "an enemy is enraged, a ghostly see-through look while the player is invisible, a burnt skin once a car "
			 "is wrecked, or a white flash for a moment when something is hit. The look is a material, a resource "
			 "saying how a surface is drawn, made in the FileSystem or picked from one already made. In 3D it becomes "
			 "the node's Material Override. In 2D it becomes its Material, which needs a shader to change anything. "
			 "Put Back gives back what was there before the first swap, however many swaps came between.");
	const auto sets = [](const K &k) { return k.mode != PUT_BACK; };
	setting<&K::node_path>(
			"The node whose look to swap, such as a mesh, a sprite or a whole character. Leave empty for Self.");
	setting<&K::mode>(choices<K::Mode>({{"SET", "Set"}, {"PUT_BACK", "Put Back"}}),
			"Set swaps in the material below, and Put Back gives back the one it had before.");
	setting<&K::material>(resource("Material"),
			"The material to draw it with, picked from the FileSystem. Use a StandardMaterial3D or a ShaderMaterial in "
			"3D, and a ShaderMaterial or a CanvasItemMaterial in 2D.")
			.shown_if(sets);
	setting<&K::include_children>(
			"Swap it on everything drawn under the node too, so a character made of several parts all changes. Off "
			"changes the node alone.");
	setting<&K::for_seconds>(seconds(),
			"Put the original back by itself after this many seconds, as a flash when something is hit. Zero keeps the "
			"new look until a Put Back.")
			.shown_if(sets);
	ClassDB::bind_method(
			D_METHOD("_warn_material", "m", "index", "which", "node", "part", "look_is_3d"), &K::_warn_material);
	ClassDB::bind_static_method("SCSetMaterialAction", D_METHOD("fits", "part", "look"), &K::fits);
	ClassDB::bind_static_method("SCSetMaterialAction", D_METHOD("drawn_under", "node", "children"), &K::drawn_under);
}

String SCSetMaterialAction::material_in_words() const {
	const String text = text_of(material);
	return text.is_empty() && material.is_valid() ? String(material->get_class()) : text;
}

String SCSetMaterialAction::_summary() const {
	const String who = name_in_line(node_path), under = include_children ? " and all under it" : "";
	if (mode == PUT_BACK) {
		return vformat("Put back %s's material%s", who, under);
	}
	const String until = for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String();
	return vformat("Draw %s%s with %s%s", who, under, material.is_valid() ? material_in_words() : not_picked(), until);
}

void SCSetMaterialAction::_warn_material(
		SCMachineBase *m, int index, int which, Node *node, Node *part, bool look_is_3d) {
	if (which == NOTHING_DRAWN) {
		complain(m, index,
				"%s has nothing drawn to %s. Pick a mesh, a sprite or a character with some under it under Node.",
				node ? name_of(node) : String("the node"), mode == PUT_BACK ? "put back" : "swap the look of");
	} else if (which == NO_MATERIAL) {
		complain(m, index,
				"no material is picked, so nothing was swapped. Pick one beside Material, or use Put Back to give back "
				"the one it had.");
	} else {
		const bool part_is_2d = Object::cast_to<CanvasItem>(part);
		complain(m, index, "%s is a material for %s, and %s is drawn in %s, so nothing was swapped. Pick a %s.",
				material_in_words(), look_is_3d ? "3D" : "2D", name_of(part), part_is_2d ? "2D" : "3D",
				part_is_2d ? "ShaderMaterial or CanvasItemMaterial" : "StandardMaterial3D or ShaderMaterial");
	}
}

// ---- What can be swapped ----

bool SCSetMaterialAction::is_3d(const Ref<Material> &look) {
	if (const ShaderMaterial *shaded = Object::cast_to<ShaderMaterial>(look.ptr())) {
		return shaded->get_shader().is_valid() && shaded->get_shader()->get_mode() == Shader::MODE_SPATIAL;
	}
	return Object::cast_to<BaseMaterial3D>(look.ptr());
}

bool SCSetMaterialAction::fits(Node *part, const Ref<Material> &look) {
	const ShaderMaterial *shaded = Object::cast_to<ShaderMaterial>(look.ptr());
	const bool is_blank = shaded && shaded->get_shader().is_null();
	return is_blank || is_3d(look) == (Object::cast_to<GeometryInstance3D>(part) != nullptr);
}

/// Null for what lies in the world itself.
static const CanvasLayer *layer_around(const Node *node) {
	while (node && !Object::cast_to<CanvasLayer>(node) && !Object::cast_to<Viewport>(node)) {
		node = node->get_parent();
	}
	return Object::cast_to<CanvasLayer>(node);
}

TypedArray<Node> SCSetMaterialAction::drawn_under(Node *node, bool children) {
	TypedArray<Node> drawn;
	if (Object::cast_to<GeometryInstance3D>(node) || Object::cast_to<CanvasItem>(node)) {
		drawn.push_back(node);
	}
	if (node && children) {
		for (GeometryInstance3D *part : mesh_parts_under(node, true)) {
			if (part != node) {
				drawn.push_back(part);
			}
		}
		// A HUD in the hero's own scene isn't a part of him.
		const CanvasLayer *layer = layer_around(node);
		for (const Variant &below : Array(node->find_children("*", "CanvasItem", true, false))) {
			if (layer_around(live_node(below)) == layer) {
				drawn.push_back(below);
			}
		}
	}
	return drawn;
}
