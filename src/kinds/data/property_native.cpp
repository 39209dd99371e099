// What Get Property does while a machine runs.
#include "common/values.h"
#include "kinds/action_shapes.h"
#include "kinds/data/property.h"
#include "kinds/property_text.h"
#include "sc_machine.h"

namespace {

struct GetProperty final : SCRepeatingAction {
	using enum SCGetPropertyAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(machine, action, index, NO_VARIABLE);
			return;
		}
		Node *node = node_of_class<Node>(
				machine, SC_SETTING(action, node_path), [&](Node *) { warn(machine, action, index, NO_NODE); });
		if (!node) {
			return;
		}
		const SCPropertyText &property = property_written(SC_SETTING(action, property));
		SCMachine::ask_about(node);
		const Variant value = name_as_text(read_property(node, property));
		// Nothing can be what the property holds, or it can mean that there is no such property.
		if (value.get_type() == Variant::NIL && !has_property(node, property)) {
			warn(machine, action, index, NO_PROPERTY, node);
			return;
		}
		store(machine, store_in,
				as_it_is_now(machine->get_value(store_in), list_for_variable(machine, store_in, value)));
	}

private:
	/// A list goes on changing where it belongs, such as that of what is in a bag. Whoever shows it hears only of a new one.
	static Variant as_it_is_now(const Variant &held, const Variant &list) {
		if (list.get_type() != Variant::ARRAY && list.get_type() != Variant::DICTIONARY) {
			return list;
		}
		return values_equal(held, list) ? held : list.duplicate();
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Object *node = nullptr) {
		action->call(SC_NAME("_warn_get"), machine, index, which, node);
	}
};

} // namespace

SC_NATIVES(property) { register_native_action<GetProperty>("get_property"); }
