// The Set Modulate kind; see the header.
#include "kinds/effects/set_modulate.h"

#include "kinds/timed_change.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/sprite_base3d.hpp>

void SCSetModulateAction::_bind_methods() {
	using K = SCSetModulateAction;
	about<K>("Tint or fade something drawn. Think of a sprite that flashes red when it is hit, a ghost that fades to "
			 "see-through, a pickup that glows gold, a button greyed out, or a sign that fades in as the player comes "
			 "near. It works on anything 2D or on a Control, which Godot calls a CanvasItem, and on a 3D sprite or 3D "
			 "label. Set it at once or ease it there over a time. Modulate colours the node and everything under it. "
			 "Self Modulate colours only the node itself, so a character's name label above it keeps its colour. White "
			 "is the colour as it was drawn. For the night in a 2D game, take Screen Effect, whose Tint changes the "
			 "CanvasModulate.");
	setting<&K::node_path>(
			"The node to tint, such as a sprite, a shape, a Control, a 3D sprite or a 3D label. Leave empty for Self, "
			"or the first 3D sprite or 3D label under Self when Self is not drawn itself.");
	setting<&K::property>(choices<K::Property>({{"MODULATE", "Modulate"}, {"SELF_MODULATE", "Self Modulate"}}),
			"Modulate tints the node and everything under it, while Self Modulate tints only the node itself. A 3D "
			"sprite or label has only Modulate, which already leaves what is under it alone.");
	setting<&K::change>(choices<K::Change>({{"ALL", "All"}, {"COLOR", "Color"}, {"ALPHA", "Alpha"}}),
			"What to change, which can be the colour and how see-through it is, only the colour, or only how "
			"see-through it is.");
	setting<&K::color>(
			"The colour to tint it. White is the colour it was drawn. Its alpha, at the bottom of the picker, is how "
			"see-through it is, with 0 invisible.")
			.shown_if([](const K &k) { return k.change != ALPHA; });
	setting<&K::alpha>(range("0,1,0.01,hide_slider"),
			"How see-through, for Alpha. 1 is solid, 0.5 half see-through, and 0 invisible.")
			.shown_for<&K::change>({ALPHA});
	timed_change_settings<K>();
	ClassDB::bind_method(D_METHOD("_warn_modulate", "m", "index", "which", "named"), &K::_warn_modulate);
	ClassDB::bind_static_method("SCSetModulateAction", D_METHOD("can_tint", "node"), &K::can_tint);
}

String SCSetModulateAction::_summary() const {
	const String what =
			vformat("%s's %s", name_in_line(node_path), property == SELF_MODULATE ? "Self Modulate" : "Modulate");
	const String tail = time_in_words(duration);
	switch (change) {
		case COLOR: return vformat("Set %s colour to %s%s", what, said(Color(color, 1)), tail);
		case ALPHA: return vformat("Set %s alpha to %s%s", what, number(alpha), tail);
		default: return vformat("Set %s to %s%s", what, said(color), tail);
	}
}

bool SCSetModulateAction::_finishes_as_it_starts() const { return finishes_before_its_change(*this); }

void SCSetModulateAction::_warn_modulate(SCMachineBase *m, int index, int which, Node *named) {
	if (which == HAS_NO_COLOUR) {
		complain(m, index,
				"%s is a %s, which has no colour to tint, so nothing changed. Pick a sprite, a shape, a Control, a 3D "
				"sprite or a 3D label under Node. A 3D model is coloured with Set Material Color.",
				name_of(named), named ? String(named->get_class()) : String());
	} else {
		complain(m, index,
				"there is nothing here to tint. Pick a sprite, a shape, a Control, a 3D sprite or a 3D label under "
				"Node.");
	}
}

bool SCSetModulateAction::can_tint(Node *node) {
	return Object::cast_to<CanvasItem>(node) || Object::cast_to<SpriteBase3D>(node) || Object::cast_to<Label3D>(node);
}
