// The kinds that repaint 3D things; see the header.
#include "kinds/effects/paint.h"

#include "kinds/effects/mesh_parts.h"
#include "kinds/timed_change.h"

#include <godot_cpp/classes/canvas_item.hpp>

/// For what a shader paints.
static String other_material_words(const Node *node, const char *p_missing) {
	return vformat("%s is not painted with a StandardMaterial3D, so it has no %s to change. Give it one in the "
				   "Inspector under Material Override. A ShaderMaterial is changed with Set Shader Parameter.",
			name_of(node), p_missing);
}

static String name_or_the_node(const Node *node) { return node ? name_of(node) : String("the node"); }

// ---- Set Material Color ----

void SCSetMaterialColorAction::_bind_methods() {
	using K = SCSetMaterialColorAction;
	about<K>("Change the colour or the glow of a 3D thing. Think of a crystal that glows when it is charged, a door "
			 "panel that turns from red to green once it is unlocked, an enemy that goes pale as it weakens, or a "
			 "light bulb that glows while it is on. It changes the Albedo Color, the colour a surface is painted, or "
			 "the Emission, the glow it gives off by itself, of a StandardMaterial3D. Set it at once or ease it there "
			 "over a time. Only this one thing changes, never everything else painted with the same material, such as "
			 "every other copy of the same enemy.");
	setting<&K::node_path>("The 3D thing to colour, such as a mesh or a whole character. Leave empty for Self.");
	setting<&K::property>(choices<K::Property>({{"ALBEDO_COLOR", "Albedo Color"}, {"EMISSION", "Emission"}}),
			"Albedo Color is the colour it is painted. Emission is the glow it gives off by itself.");
	setting<&K::color>(
			"The colour. For Albedo Color, white shows its picture as it was made. A colour less than fully solid "
			"(lower alpha at the bottom of the picker) makes it see-through. For Emission, black is no glow.");
	setting<&K::emission_energy_multiplier>(range("0,16,0.01,or_greater,hide_slider"),
			"For Emission, how strongly it glows. 1 is Godot's usual, and 4 glows brightly.")
			.shown_for<&K::property>({EMISSION});
	setting<&K::include_children>("Colour everything drawn under the node too, so a character made of several parts "
								  "all changes. Off changes the node alone.");
	timed_change_settings<K>();
	ClassDB::bind_method(D_METHOD("_warn_colour", "m", "index", "which", "node"), &K::_warn_colour);
	ClassDB::bind_static_method(
			"SCSetMaterialColorAction", D_METHOD("can_colour", "part"),
			+[](GeometryInstance3D *part) { return part && has_changeable_material(part); });
	ClassDB::bind_static_method(
			"SCSetMaterialColorAction", D_METHOD("meshes_under", "node", "children"), &K::meshes_under);
}

String SCSetMaterialColorAction::_summary() const {
	return vformat("Set %s's %s to %s%s", name_in_line(node_path),
			property == ALBEDO_COLOR ? "Albedo Color" : "Emission", said(color), time_in_words(duration));
}

bool SCSetMaterialColorAction::_finishes_as_it_starts() const { return finishes_before_its_change(*this); }

void SCSetMaterialColorAction::_warn_colour(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_MESH_PART) {
		complain(m, index,
				"%s has no 3D mesh to colour. Pick a MeshInstance3D, or a character with one under it, under Node. A "
				"2D sprite is tinted with Set Modulate.",
				name_or_the_node(node));
	} else if (which == NO_MESH_YET) {
		complain(m, index, "%s has no mesh to draw yet, so there is nothing to colour. Give it a Mesh first.",
				name_of(node));
	} else {
		complain(m, index, "%s", other_material_words(node, property == ALBEDO_COLOR ? "Albedo Color" : "Emission"));
	}
}

TypedArray<GeometryInstance3D> SCSetMaterialColorAction::meshes_under(Node *node, bool children) {
	TypedArray<GeometryInstance3D> meshes;
	for (GeometryInstance3D *part : mesh_parts_under(node, children)) {
		meshes.push_back(part);
	}
	return meshes;
}

// ---- Set Material Texture ----

void SCSetMaterialTextureAction::_bind_methods() {
	using K = SCSetMaterialTextureAction;
	about<K>("Change the picture painted on a 3D thing, or slide it across the surface. Think of a screen that shows "
			 "another picture, a poster torn to show what is under it, a face that changes, a conveyor belt, running "
			 "water, or lava creeping along. It changes the Albedo Texture, the picture a StandardMaterial3D paints, "
			 "or its UV1 Offset, where that picture sits on the surface. Only this one thing changes, never everything "
			 "else painted with the same material, such as every other copy of the same belt. A 2D sprite's picture is "
			 "changed with Set Texture.");
	BIND_CONSTANT(ALBEDO_TEXTURE);
	BIND_CONSTANT(SCROLL);
	BIND_CONSTANT(UV1_OFFSET);
	setting<&K::node_path>("The 3D thing to change, such as a mesh or a whole character. Leave empty for Self.");
	setting<&K::property>(hinted(PROPERTY_HINT_ENUM, "Albedo Texture,UV1 Offset,Scroll"),
			"Albedo Texture swaps the picture. UV1 Offset slides the picture to a place on the surface, and Scroll "
			"keeps sliding it while the state is active, for a conveyor belt or running water.");
	setting<&K::albedo_texture>(resource("Texture2D"),
			"The picture to paint it with, picked from the FileSystem. Empty takes the picture away, leaving only its "
			"colour.")
			.shown_for<&K::property>({ALBEDO_TEXTURE});
	setting<&K::uv1_offset>("Where the picture sits, in whole pictures. 0.5 across slides it half its width, and 1 all "
							"the way round to where it began.")
			.shown_for<&K::property>({UV1_OFFSET});
	setting<&K::scroll_speed>("How far the picture slides each second, in whole pictures. 0.5 across slides it half "
							  "its width a second. A minus number slides it the other way.")
			.shown_for<&K::property>({SCROLL});
	setting<&K::include_children>("Change everything drawn under the node too, so a character made of several parts "
								  "all changes. Off changes the node alone.");
	ClassDB::bind_method(D_METHOD("_warn_texture", "m", "index", "which", "node"), &K::_warn_texture);
}

String SCSetMaterialTextureAction::_summary() const {
	const String who = name_in_line(node_path);
	if (property == UV1_OFFSET) {
		return vformat("Set %s's UV1 Offset to %s", who, said(uv1_offset));
	}
	if (property == SCROLL) {
		return vformat("Scroll %s's picture by %s a second", who, said(scroll_speed));
	}
	const String name = text_of(albedo_texture).get_basename();
	return vformat("Paint %s with %s", who,
			albedo_texture.is_null()  ? String("no picture")
					: name.is_empty() ? String("a picture")
									  : name);
}

bool SCSetMaterialTextureAction::_finishes_as_it_starts() const { return property != SCROLL; }

void SCSetMaterialTextureAction::_warn_texture(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_MESH_PART) {
		complain(m, index,
				"%s has no 3D mesh to paint. Pick a MeshInstance3D, or a character with one under it, under Node.%s",
				name_or_the_node(node),
				Object::cast_to<CanvasItem>(node) ? " A 2D sprite's picture is changed with Set Texture." : "");
	} else {
		complain(m, index, "%s",
				other_material_words(node, property == ALBEDO_TEXTURE ? "Albedo Texture" : "UV1 Offset"));
	}
}
