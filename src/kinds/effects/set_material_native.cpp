// What Set Material does while a machine runs.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/effects/mesh_parts.h"
#include "kinds/effects/set_material.h"
#include "world/passing.h"

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/material.hpp>

#include <vector>

namespace {

/// On a node whose material is swapped: what it had before the first swap, or false for nothing. A list with it in it would be
/// lost when the scene is left.
const StringName &before_swap() { return SC_NAME("metadata/tallowmere_material_before"); }

/// The property that holds a node's look.
const StringName &look_of(const Node *node) {
	const GeometryInstance3D *part = Object::cast_to<GeometryInstance3D>(node);
	return part ? whole_look_of(part) : SC_NAME("material");
}

void swap_look(SCMachineBase *machine, Node *node, const Ref<Material> &look, double seconds) {
	const Variant own = at_rest(node, before_swap()), worn = at_rest(node, look_of(node));
	const bool is_first = own.get_type() == Variant::NIL;
	const SCMake before = becomes(!is_first ? own : is_null_or_freed(worn) ? Variant(false) : worn);
	if (!(seconds > 0)) {
		change_for_good(node, before_swap(), before);
		set_for_good(node, look_of(node), look);
		return;
	}
	for (const uint64_t change :
			{put_on(node, before_swap(), before, COVERS), put_on(node, look_of(node), becomes(look), COVERS)}) {
		take_off_later(machine, seconds, change, runs_through_pause(machine));
	}
}

void put_back_look(Node *node) {
	if (!node->has_meta(SC_NAME("tallowmere_material_before"))) {
		return;
	}
	const Variant own = at_rest(node, before_swap());
	const bool only_flashes = own.get_type() == Variant::NIL, was_bare = own.get_type() == Variant::BOOL;
	set_for_good(node, look_of(node), only_flashes ? at_rest(node, look_of(node)) : was_bare ? Variant() : own);
	set_for_good(node, before_swap(), Variant());
}

struct SetMaterial final : SCNativeAction {
	using enum SCSetMaterialAction::Mode;
	using enum SCSetMaterialAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const TypedArray<Node> drawn = SCSetMaterialAction::drawn_under(node, SC_SETTING(action, include_children));
		if (drawn.is_empty()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)NOTHING_DRAWN, node, Variant(), false);
		} else if ((int)SC_SETTING(action, mode) == PUT_BACK) {
			for (const Variant &each : drawn) {
				put_back_look(live_node(each));
			}
		} else {
			set(machine, action, index, node, drawn);
		}
		machine->finish(index);
	}

private:
	static void set(SCMachineBase *machine, Object *action, int index, Node *node, const TypedArray<Node> &drawn) {
		const Ref<Material> look = Object::cast_to<Material>(live_object(SC_SETTING(action, material)));
		const double seconds = SC_SETTING(action, for_seconds);
		if (look.is_null()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)NO_MATERIAL, node, Variant(), false);
			return;
		}
		std::vector<Node *> fitting;
		for (const Variant &each : drawn) {
			if (SCSetMaterialAction::fits(live_node(each), look)) {
				fitting.push_back(live_node(each));
			}
		}
		if (fitting.empty()) {
			action->call(SC_NAME("_warn_material"), machine, index, (int)DOES_NOT_FIT, node, drawn[0],
					SCSetMaterialAction::is_3d(look));
			return;
		}
		for (Node *each : fitting) {
			swap_look(machine, each, look, seconds);
		}
	}
};

} // namespace

SC_NATIVES(set_material) {
	register_native_action<SetMaterial>("set_material");
	register_native_helper("set_material_fits", &helper_of<&SCSetMaterialAction::fits>);
	register_native_helper("set_material_drawn_under", &helper_of<&SCSetMaterialAction::drawn_under>);
}
