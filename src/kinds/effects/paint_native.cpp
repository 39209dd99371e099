// What the kinds that repaint 3D things do while a machine runs.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/effects/mesh_parts.h"
#include "kinds/effects/paint.h"
#include "kinds/timed_change.h"

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <algorithm>
#include <optional>

namespace {

std::vector<Ref<BaseMaterial3D>> own_materials_of_all(const std::vector<GeometryInstance3D *> &parts) {
	std::vector<Ref<BaseMaterial3D>> all;
	for (GeometryInstance3D *part : parts) {
		const std::vector<Ref<BaseMaterial3D>> own = own_materials_of(part);
		all.insert(all.end(), own.begin(), own.end());
	}
	return all;
}

struct SetMaterialColor final : SCNativeAction {
	using K = SCSetMaterialColorAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const bool glows = (int)SC_SETTING(action, property) == K::EMISSION;
		const Color color = SC_SETTING(action, color);
		const double energy = std::max(0.0, (double)SC_SETTING(action, emission_energy_multiplier));
		const double duration = SC_SETTING(action, duration);
		const auto refuse = [&](K::Problem problem, Node *about) {
			action->call(SC_NAME("_warn_colour"), machine, index, (int)problem, about);
			machine->finish(index);
		};
		const std::vector<GeometryInstance3D *> parts = mesh_parts_under(node, SC_SETTING(action, include_children));
		if (parts.empty()) {
			return refuse(K::NO_MESH_PART, node);
		}
		const std::vector<Ref<BaseMaterial3D>> materials = own_materials_of_all(parts);
		if (materials.empty()) {
			return refuse(
					std::all_of(parts.begin(), parts.end(), lacks_mesh) ? K::NO_MESH_YET : K::OTHER_MATERIAL, parts[0]);
		}

		std::optional<SCTimedChange> timed;
		if (duration > 0) {
			timed.emplace(machine, action, index, parts[0]);
			timed->tween->set_parallel(true);
		}
		const auto change = [&](const Ref<BaseMaterial3D> &material, const StringName &property, const Variant &to) {
			if (timed) {
				go_for_good(material.ptr(), property, to, duration, timed->tween);
			} else {
				set_for_good(material.ptr(), property, to);
			}
		};
		for (const Ref<BaseMaterial3D> &material : materials) {
			if (glows) {
				light_up(material);
				change(material, SC_NAME("emission"), color);
				change(material, SC_NAME("emission_energy_multiplier"), energy);
			} else {
				let_through(material, color);
				change(material, SC_NAME("albedo_color"), color);
			}
		}
		if (timed) {
			timed->start();
		} else {
			machine->finish(index);
		}
	}

private:
	static bool lacks_mesh(const GeometryInstance3D *part) {
		const MeshInstance3D *shown = Object::cast_to<MeshInstance3D>(part);
		return shown && shown->get_mesh().is_null();
	}

	/// What didn't glow begins from black.
	static void light_up(const Ref<BaseMaterial3D> &material) {
		if (!material->get_feature(BaseMaterial3D::FEATURE_EMISSION)) {
			material->set_feature(BaseMaterial3D::FEATURE_EMISSION, true);
			material->set_emission(Color(0, 0, 0));
		}
	}

	/// What is to be see-through must be drawn so from the start.
	static void let_through(const Ref<BaseMaterial3D> &material, const Color &color) {
		if (color.a < 1 && material->get_transparency() == BaseMaterial3D::TRANSPARENCY_DISABLED) {
			material->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
		}
	}
};

struct SetMaterialTexture final : SCNativeAction {
	using K = SCSetMaterialTextureAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const int64_t property = SC_SETTING(action, property);
		if (property < K::ALBEDO_TEXTURE || property > K::SCROLL) {
			machine->finish(index);
			return;
		}
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const std::vector<GeometryInstance3D *> parts = mesh_parts_under(node, SC_SETTING(action, include_children));
		const std::vector<Ref<BaseMaterial3D>> materials = own_materials_of_all(parts);
		if (materials.empty()) {
			const K::Problem problem = parts.empty() ? K::NO_MESH_PART : K::OTHER_MATERIAL;
			action->call(SC_NAME("_warn_texture"), machine, index, (int)problem, parts.empty() ? node : parts[0]);
			machine->finish(index);
			return;
		}
		if (property == K::SCROLL) {
			Array sliding;
			for (const Ref<BaseMaterial3D> &material : materials) {
				sliding.push_back(material);
			}
			machine->slot(index)[SC_NAME("materials")] = sliding;
			return;
		}
		const Ref<Texture2D> picture = Object::cast_to<Texture2D>(live_object(SC_SETTING(action, albedo_texture)));
		const Vector2 offset = SC_SETTING(action, uv1_offset);
		for (const Ref<BaseMaterial3D> &material : materials) {
			if (property == K::ALBEDO_TEXTURE) {
				material->set_texture(BaseMaterial3D::TEXTURE_ALBEDO, picture);
			} else {
				material->set_uv1_offset(Vector3(offset.x, offset.y, material->get_uv1_offset().z));
			}
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if ((int64_t)SC_SETTING(action, property) != K::SCROLL) {
			return;
		}
		const Vector2 step = Vector2(SC_SETTING(action, scroll_speed)) * (float)delta;
		const Array sliding = machine->slot(index).get(SC_NAME("materials"), Variant());
		for (int64_t i = 0; i < sliding.size(); i++) {
			if (BaseMaterial3D *material = Object::cast_to<BaseMaterial3D>(live_object(sliding[i]))) {
				const Vector3 now = material->get_uv1_offset();
				material->set_uv1_offset(Vector3(once_round(now.x + step.x), once_round(now.y + step.y), now.z));
			}
		}
	}

private:
	/// After a whole picture it begins anew, so that the numbers stay small and exact.
	static double once_round(double offset) { return Math::fposmod(offset, 1.0); }
};

} // namespace

SC_NATIVES(paint) {
	register_native_action<SetMaterialColor>("set_material_color");
	register_native_action<SetMaterialTexture>("set_material_texture");
	register_native_helper("set_material_color_meshes_under", &helper_of<&SCSetMaterialColorAction::meshes_under>);
}
