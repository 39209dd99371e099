// The Set Shader Parameter kind; see the header.
#include "kinds/effects/set_shader_value.h"

#include "kinds/effects/mesh_parts.h"

#include "kinds/easing.h"
#include "world/passing.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <algorithm>

void SCSetShaderParameterAction::_bind_methods() {
	using K = SCSetShaderParameterAction;
	about<K>("Change a value a shader reads, picked from the ones the shader has. Flash a sprite white when it is hit, "
			 "dissolve an enemy as it dies, make water ripple faster, or make a pickup glow. Set it at once or ease it "
			 "there over a time. Works on anything whose material is a ShaderMaterial, in 2D and 3D. Only this one "
			 "thing changes, never everything else drawn with the same material, such as every other copy of the same "
			 "enemy.");
	setting<&K::node_path>("The node whose shader to change. Leave empty for Self, the node this Machine works on.");
	setting<&K::shader_value>("The value to change, picked from the ones the shader has.");
	setting<&K::value>(anything(Variant::FLOAT), "What to set it to, such as a number, a colour or a place.");
	setting<&K::over_seconds>(seconds(), "Ease it there over this many seconds. Zero sets it at once.");
	ClassDB::bind_method(D_METHOD("_warn_shader", "m", "index", "which", "node", "wanted"), &K::_warn_shader);
	ClassDB::bind_static_method("SCSetShaderParameterAction", D_METHOD("material_of", "node"), &K::material_of);
}

String SCSetShaderParameterAction::_summary() const {
	const String where = node_path.is_empty() ? String() : " on " + name_in_line(node_path);
	return vformat(
			"Shader %s%s = %s%s", name_or_pick_one(shader_value), where, said(value), time_in_words(over_seconds));
}

bool SCSetShaderParameterAction::_finishes_as_it_starts() const {
	return over_seconds <= 0 && is_typed_in("over_seconds");
}

void SCSetShaderParameterAction::_warn_shader(SCMachineBase *m, int index, int which, Node *node, int wanted) {
	switch (which) {
		case NO_NAME:
			complain(m, index,
					"no shader value is picked, so nothing was set. Pick one from the list beside Shader Value.");
			break;
		case NO_SHADER:
			complain(m, index,
					"%s has no shader material, so there is no %s to set. Give it a ShaderMaterial in the Inspector, "
					"under Material.",
					node ? name_of(node) : String("the node"), shader_value);
			break;
		case NO_SUCH_VALUE:
			complain(m, index, "the shader has no value called %s. Pick one from the list beside the box.",
					shader_value);
			break;
		default:
			complain(m, index,
					"%s holds %s, and the value given is %s, so it is not set. Give it the kind the shader holds.",
					shader_value,
					Variant::get_type_name((Variant::Type)std::clamp(wanted, 0, Variant::VARIANT_MAX - 1)),
					kind_in_words(value));
	}
}

Ref<ShaderMaterial> SCSetShaderParameterAction::material_of(Node *node) {
	const auto shaded = [](const Ref<Material> &material) {
		return Ref<ShaderMaterial>(Object::cast_to<ShaderMaterial>(material.ptr()));
	};
	if (const CanvasItem *drawn = Object::cast_to<CanvasItem>(node)) {
		return Object::cast_to<ShaderMaterial>(live_object(at_rest(drawn, SC_NAME("material"))));
	}
	const GeometryInstance3D *part = Object::cast_to<GeometryInstance3D>(node);
	if (!part) {
		return Ref<ShaderMaterial>();
	}
	const Ref<ShaderMaterial> over_all = shaded(whole_material_of(part));
	const MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(part);
	if (over_all.is_valid() || !mesh || mesh->get_surface_override_material_count() == 0) {
		return over_all;
	}
	return shaded(surface_material_of(mesh, 0));
}
