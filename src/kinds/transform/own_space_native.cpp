// What To Global and To Local do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/transform/own_space.h"
#include "kinds/transform/places.h"
#include "world/parent_space.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace {

/// One conversion. K: the kind, whose problems it warns about.
template <typename K>
struct Conversion final : SCRepeatingAction {
	static constexpr bool TO_LOCAL = std::is_same_v<K, SCToLocalAction>;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName &point = TO_LOCAL ? SC_NAME("global_point") : SC_NAME("local_point");
		const Variant place = read_setting_cached(action, point);
		const StringName store_in = SC_SETTING(action, store_in);
		if (!has_place(node) || !node->is_inside_tree()) {
			warn(machine, action, index, K::NO_SPACE, has_place(node) ? nullptr : node);
			return;
		}
		Variant answer;
		if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
			answer = converted(deep->get_global_transform(), to_vector3(place));
		} else {
			answer = converted(Object::cast_to<CanvasItem>(node)->get_global_transform(), to_vector2(place));
		}
		if constexpr (TO_LOCAL) {
			if (answer.get_type() == Variant::NIL) {
				warn(machine, action, index, K::FLAT, node);
				return;
			}
		}
		if (is_without_value(machine, action, point)) {
			return;
		}
		if (store_in.is_empty()) {
			warn(machine, action, index, K::NOT_STORED, node);
		}
		store(machine, store_in, answer);
	}

private:
	/// Nil when the space is squashed flat and the world has no place in it.
	template <typename Space, typename V>
	static Variant converted(const Space &space, const V &place) {
		if (!TO_LOCAL) {
			return space.xform(place);
		}
		return is_flat(space) ? Variant() : Variant(space.affine_inverse().xform(place));
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) {
		const StringName &method = TO_LOCAL ? SC_NAME("_warn_local") : SC_NAME("_warn_global");
		if (is_new_problem(machine, index, which)) {
			action->call(method, machine, index, which, node);
		}
	}
};

} // namespace

SC_NATIVES(own_space) {
	register_native_action<Conversion<SCToGlobalAction>>("to_global");
	register_native_action<Conversion<SCToLocalAction>>("to_local");
}
