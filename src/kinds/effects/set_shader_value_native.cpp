// What Set Shader Parameter does while a machine runs.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/effects/mesh_parts.h"
#include "kinds/effects/set_shader_value.h"
#include "world/own_copies.h"
#include "world/passing.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace {

// ---- What a shader takes ----

/// Nil when the shader has no value of that name.
Variant::Type type_in(const Ref<Shader> &shader, const StringName &name) {
	for (const Variant &each : shader->get_shader_uniform_list()) {
		const Dictionary uniform = each;
		if (StringName(uniform["name"]) == name) {
			return (Variant::Type)(int64_t)uniform["type"];
		}
	}
	return Variant::NIL;
}

/// Numbers go with numbers, and places with places and colours. Nil for what doesn't go together.
Variant fitted_to_shader(const Variant &value, Variant::Type wanted) {
	const Variant::Type given = value.get_type();
	if (given == wanted) {
		return value;
	}
	const bool is_place = given == Variant::VECTOR2 || given == Variant::VECTOR3 || given == Variant::VECTOR4;
	switch (wanted) {
		case Variant::BOOL:
		case Variant::FLOAT:
			return is_number_or_bool(value) ? UtilityFunctions::type_convert(value, wanted) : Variant();
		case Variant::INT: return is_number_or_bool(value) ? Variant(nearest_whole(value)) : Variant();
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::VECTOR4: {
			if (given == Variant::COLOR && wanted != Variant::VECTOR2) {
				const Color color = value;
				return wanted == Variant::VECTOR3 ? Variant(Vector3(color.r, color.g, color.b))
												  : Variant(Vector4(color.r, color.g, color.b, color.a));
			}
			return is_place ? UtilityFunctions::type_convert(value, wanted) : Variant();
		}
		case Variant::COLOR: {
			if (given == Variant::VECTOR3) {
				const Vector3 parts = value;
				return Color(parts.x, parts.y, parts.z);
			}
			if (given == Variant::VECTOR4) {
				const Vector4 parts = value;
				return Color(parts.x, parts.y, parts.z, parts.w);
			}
			return Variant();
		}
		default: return Variant();
	}
}

/// What the value is now: the material's, else what the shader begins with, else nothing of its kind.
Variant value_now(const Ref<ShaderMaterial> &material, const StringName &name, Variant::Type type) {
	Variant now = material->get_shader_parameter(name);
	if (now.get_type() == Variant::NIL) {
		now = RenderingServer::get_singleton()->shader_get_parameter_default(material->get_shader()->get_rid(), name);
	}
	now = fitted_to_shader(now, type);
	return now.get_type() == Variant::NIL ? UtilityFunctions::type_convert(0, type) : now;
}

// ---- The action ----

struct SetShaderValue final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto refuse = [&](SCSetShaderParameterAction::Problem problem, Node *node,
									Variant::Type wanted = Variant::NIL) {
			action->call(SC_NAME("_warn_shader"), machine, index, (int)problem, node, (int)wanted);
			machine->finish(index);
		};
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName name = SC_SETTING(action, shader_value);
		if (name.is_empty()) {
			return refuse(SCSetShaderParameterAction::NO_NAME, node);
		}
		const Ref<ShaderMaterial> found = SCSetShaderParameterAction::material_of(node);
		if (found.is_null() || found->get_shader().is_null()) {
			return refuse(SCSetShaderParameterAction::NO_SHADER, node);
		}
		const Variant::Type type = type_in(found->get_shader(), name);
		if (type == Variant::NIL) {
			return refuse(SCSetShaderParameterAction::NO_SUCH_VALUE, node);
		}
		const Variant value = fitted_to_shader(setting_to_give(action, SC_NAME("value")), type);
		if (is_null_or_freed(value)) {
			return refuse(SCSetShaderParameterAction::WRONG_KIND, node, type);
		}
		const double seconds = SC_SETTING(action, over_seconds);

		const Ref<ShaderMaterial> material = own_copy_for(node, found, SC_NAME("tallowmere_own_shader_copy"));
		if (material != found) {
			paint_with(node, material, found);
			let_animations_find_copies(node);
		}
		const Variant from = value_now(material, name, type);
		// There is nothing between no picture and a picture.
		if (seconds > 0 && !is_null_or_freed(from)) {
			const Ref<Tween> tween = machine->create_tween();
			const auto paint = [material, name](
									   Object *, const Variant &now) { material->set_shader_parameter(name, now); };
			tween->tween_method(when_called(action, "Set Shader Parameter: ease", paint), from, value, seconds);
			machine->finish_with_tween(index, tween);
			return;
		}
		material->set_shader_parameter(name, value);
		machine->finish(index);
	}

private:
	/// Puts the material where the other one was found.
	static void paint_with(Node *node, const Ref<ShaderMaterial> &material, const Ref<ShaderMaterial> &found) {
		if (CanvasItem *drawn = Object::cast_to<CanvasItem>(node)) {
			replace_at_rest(drawn, SC_NAME("material"), material);
			return;
		}
		GeometryInstance3D *part = Object::cast_to<GeometryInstance3D>(node);
		MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(part);
		if (mesh && whole_material_of(mesh) != found) {
			mesh->set_surface_override_material(0, material);
		} else {
			replace_at_rest(part, whole_look_of(part), material);
		}
	}
};

} // namespace

SC_NATIVES(set_shader_value) {
	register_native_action<SetShaderValue>("set_shader_value");
	register_native_helper("set_shader_value_material_of", &helper_of<&SCSetShaderParameterAction::material_of>);
}
