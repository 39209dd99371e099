// What Set Modulate does while a machine runs.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/effects/set_modulate.h"
#include "kinds/timed_change.h"
#include "world/found_node.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/sprite_base3d.hpp>

#include <algorithm>

namespace {

struct SetModulate final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const NodePath path = SC_SETTING(action, node_path);
		Node *node = path.is_empty() ? drawn_at_self(machine, index) : machine_node_at(machine, path);
		if (!SCSetModulateAction::can_tint(node)) {
			action->call(SC_NAME("_warn_modulate"), machine, index,
					(int)(node ? SCSetModulateAction::HAS_NO_COLOUR : SCSetModulateAction::NOTHING_TO_TINT), node);
			machine->finish(index);
			return;
		}
		const bool alone = (int)SC_SETTING(action, property) == SCSetModulateAction::SELF_MODULATE &&
				Object::cast_to<CanvasItem>(node);
		StringName property = alone ? SC_NAME("self_modulate") : SC_NAME("modulate");
		// What something else does meanwhile to the other parts stays.
		Color goal = SC_SETTING(action, color);
		switch ((int)SC_SETTING(action, change)) {
			case SCSetModulateAction::COLOR:
				property = alone ? SC_NAME("self_modulate:rgb") : SC_NAME("modulate:rgb");
				break;
			case SCSetModulateAction::ALPHA:
				property = alone ? SC_NAME("self_modulate:a") : SC_NAME("modulate:a");
				goal.a = std::clamp((float)SC_SETTING(action, alpha), 0.0f, 1.0f);
				break;
			default: break;
		}
		std::vector<SCChange> changes = {{.object = node, .property = property, .to = goal}};
		if (Object::cast_to<Label3D>(node) && (int)SC_SETTING(action, change) != SCSetModulateAction::COLOR) {
			// Else its words could still be read by their edge.
			changes.push_back({.object = node, .property = SC_NAME("outline_modulate:a"), .to = goal});
		}
		change_over_time(machine, action, index, changes);
	}

private:
	static Node *drawn_at_self(SCMachineBase *machine, int index) {
		Node *self = machine_target(machine);
		if (!self || SCSetModulateAction::can_tint(self)) {
			return self;
		}
		const Dictionary memory = machine->slot(index);
		Node *sprite = remembered_node_of<SpriteBase3D>(self, memory);
		return sprite ? sprite : remembered_node_of<Label3D>(self, memory);
	}
};

} // namespace

SC_NATIVES(set_modulate) {
	register_native_action<SetModulate>("set_modulate");
	register_native_helper("set_modulate_can_tint", &helper_of<&SCSetModulateAction::can_tint>);
}
