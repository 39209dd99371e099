// Prompts; see the header. The action's memory holds the label: "floating" is one made here, "label" the designer's own.
#include "kinds/ai/prompt.h"
#include "kinds/property_text.h"

#include "common/addon_script.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/words.h"
#include "sc_machine.h"
#include "world/input.h"
#include "world/new_nodes.h"

#include <godot_cpp/classes/canvas_item_material.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/node2d.hpp>

#include <algorithm>
#include <limits>
#include <vector>

static SCAddonScript devices_script("tallowmere_devices.gd");
static SCAddonScript hurt_box_script("hurt_box.gd");

// ---- Words ----

/// On the device that the player used last, if it can do it.
static String key_words(SCMachineBase *machine, const StringName &input) {
	Script *inputs = input_script();
	Script *devices = devices_script.get();
	if (!inputs || !devices) {
		return input;
	}
	const bool plays_on_gamepad = devices->call(SC_NAME("last_used"), machine->get_tree()) ==
			devices->get_script_constant_map()[SC_NAME("GAMEPAD")];
	const Variant style =
			inputs->get_script_constant_map()[plays_on_gamepad ? SC_NAME("GAMEPAD") : SC_NAME("KEYBOARD_AND_MOUSE")];
	String words = inputs->call(SC_NAME("key_name"), input, style);
	if (words.is_empty()) {
		words = inputs->call(SC_NAME("key_name"), input);
	}
	return words.is_empty() ? String(input) : words;
}

static String text_for(SCMachineBase *machine, const SCPrompt &prompt, Node *thing) {
	SCMachine *of_thing = SCMachine::machine_with(thing, SC_NAME("prompt"));
	const Variant own = of_thing ? of_thing->get_value(SC_NAME("prompt")) : Variant();
	const bool has_own = is_text(own) && !String(own).is_empty();
	const String words =
			fill_in_translated(has_own ? String(own) : prompt.words, has_own ? of_thing : machine, thing, machine);
	return (key_words(machine, prompt.input) + " " + machine->atr(words)).strip_edges();
}

// ---- The designer's label ----

static bool can_show_text(const Node *node) {
	if (!Object::cast_to<CanvasItem>(node) && !Object::cast_to<Node3D>(node)) {
		return false;
	}
	return has_property(node, SC_NAME("text"));
}

static Node *picked_label(SCMachineBase *machine, Dictionary &memory, const NodePath &path) {
	Node *node = machine_node_at(machine, path);
	if (!node || node == live_node(memory.get(SC_NAME("label"), Variant()))) {
		return node;
	}
	const bool is_label = can_show_text(node);
	memory[SC_NAME("label")] = is_label ? Variant(node) : Variant();
	return is_label ? node : nullptr;
}

// ---- One that floats over the thing ----

static Node *new_label_2d() {
	Label *label = memnew(Label);
	Ref<CanvasItemMaterial> readable_in_the_dark;
	readable_in_the_dark.instantiate();
	readable_in_the_dark->set_light_mode(CanvasItemMaterial::LIGHT_MODE_UNSHADED);
	label->set_material(readable_in_the_dark);
	label->add_theme_font_size_override("font_size", 24);
	label->add_theme_color_override("font_outline_color", Color(0.05f, 0.05f, 0.08f));
	label->add_theme_constant_override("outline_size", 8);
	label->set_horizontal_alignment(HORIZONTAL_ALIGNMENT_CENTER);
	label->set_size(Vector2(320, 34));
	label->set_z_index(100);
	label->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	return label;
}

static Node *new_label_3d() {
	Label3D *label = memnew(Label3D);
	label->set_billboard_mode(BaseMaterial3D::BILLBOARD_ENABLED);
	label->set_draw_flag(Label3D::FLAG_DISABLE_DEPTH_TEST, true);
	label->set_outline_modulate(Color(0.05f, 0.05f, 0.08f));
	label->set_font_size(48);
	label->set_pixel_size(0.006f);
	return label;
}

/// Those of all players in the order in which they were made, each with what it was last over.
struct Floating {
	uint64_t label = 0;
	uint64_t thing = 0;
};
static std::vector<Floating> floating_labels;

/// Several players may stand before the same thing, each with a key of his own. Gives how many rows above the first one this
/// label has its place, or -1 when another one says the same there.
template <typename L>
static int row_over(const Node *thing, const L *label) {
	std::erase_if(floating_labels, [](const Floating &each) { return !node_of(each.label); });
	const uint64_t over = thing->get_instance_id();
	int row = 0;
	for (Floating &each : floating_labels) {
		const L *other = node_of<L>(each.label);
		if (other == label) {
			each.thing = over;
			return row;
		}
		if (other && each.thing == over && other->is_visible()) {
			if (other->get_text() == label->get_text()) {
				return -1;
			}
			row++;
		}
	}
	floating_labels.push_back({label->get_instance_id(), over});
	return row;
}

static void place_label(Label *label, Node *thing, int row) {
	constexpr double ROOM = 34;
	const double height =
			Object::cast_to<Node2D>(thing) ? as_number(hurt_box_script.call(SC_NAME("_height_2d"), thing)) : 0;
	const Vector2 size = label->get_size();
	const Vector2 up = Vector2(-size.x * 0.5f, (float)(-height - ROOM) - size.y * (float)(row + 1));
	label->set_global_position(to_vector2(node_position(thing)) + up);
}

/// How far what is seen of a thing reaches above its middle. Light, sparks and smoke don't count.
static double height_of(Node3D *thing) {
	constexpr double UNSEEN = 1;
	const TypedArray<Node> parts = thing->find_children("*", "GeometryInstance3D", true, false);
	double top = -std::numeric_limits<double>::infinity();
	for (int64_t i = 0; i < parts.size(); i++) {
		const GeometryInstance3D *part = Object::cast_to<GeometryInstance3D>(live_object(parts[i]));
		if (part && !part->is_class("GPUParticles3D") && !part->is_class("CPUParticles3D")) {
			const AABB room = part->get_global_transform().xform(part->get_aabb());
			top = std::max(top, (double)room.position.y + room.size.y);
		}
	}
	return std::isfinite(top) ? top - thing->get_global_position().y : UNSEEN;
}

static void place_label(Label3D *label, Node3D *thing, int row) {
	constexpr double ROOM = 0.35;
	constexpr float ROW_IN_PIXELS = 64;
	// On the screen, since the camera may look down from above.
	label->set_offset(Vector2(0, ROW_IN_PIXELS * (float)row));
	label->set_global_position(thing->get_global_position() + Vector3(0, (float)(height_of(thing) + ROOM), 0));
}

/// The label of that kind, made if need be. Null when the game has thrown it out at once.
template <typename L, typename F>
static L *floating_label(SCMachineBase *machine, Dictionary &memory, F &&make) {
	Node *label = live_node(memory.get(SC_NAME("floating"), Variant()));
	if (L *ours = Object::cast_to<L>(label)) {
		return ours;
	}
	if (label) {
		label->queue_free();
	}
	label = make();
	label->set_name("Prompt");
	memory[SC_NAME("floating")] = label;
	return Object::cast_to<L>(add_child_when_free(home_of_new_nodes(machine), label));
}

static void float_over(SCMachineBase *machine, Dictionary &memory, const String &text, Node *thing) {
	const uint64_t thing_id = thing->get_instance_id();
	const auto show = [&](auto *label, auto *over) {
		if (!label || !node_of(thing_id)) {
			return;
		}
		label->set_text(text);
		// One that isn't in the scene yet can't be put in its place.
		const int row = label->is_inside_tree() ? row_over(over, label) : -1;
		label->set_visible(row >= 0);
		if (row >= 0) {
			place_label(label, over, row);
		}
	};
	if (Node3D *deep = Object::cast_to<Node3D>(thing)) {
		show(floating_label<Label3D>(machine, memory, &new_label_3d), deep);
	} else {
		show(floating_label<Label>(machine, memory, &new_label_2d), thing);
	}
}

// ---- Showing it ----

bool show_prompt(SCMachineBase *machine, Dictionary memory, const SCPrompt &prompt, Node *thing) {
	if (!prompt.label.is_empty()) {
		Node *label = picked_label(machine, memory, prompt.label);
		if (label && thing) {
			label->set(SC_NAME("text"), text_for(machine, prompt, thing));
		}
		if (label) {
			label->set(SC_NAME("visible"), thing != nullptr);
		}
		return label != nullptr;
	}
	if (thing && machine->is_inside_tree()) {
		float_over(machine, memory, text_for(machine, prompt, thing), thing);
	} else if (Node *label = live_node(memory.get(SC_NAME("floating"), Variant()))) {
		label->set(SC_NAME("visible"), false);
	}
	return true;
}

void clear_prompt(Dictionary memory) {
	if (Node *label = live_node(memory.get(SC_NAME("floating"), Variant()))) {
		label->queue_free();
	}
	if (Node *label = live_node(memory.get(SC_NAME("label"), Variant()))) {
		label->set(SC_NAME("visible"), false);
	}
	memory.erase(SC_NAME("floating"));
	memory.erase(SC_NAME("label"));
}
