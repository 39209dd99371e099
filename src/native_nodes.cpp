// What the actions on any node do while a machine runs: set and get a property, listen to a signal.
#include "sc_callable.h"
#include "sc_machine_base.h"
#include "sc_name_map.h"
#include "sc_native_actions.h"
#include "sc_values.h"

#include <algorithm>

using namespace godot;

// ---- How a property is written ----

namespace {

struct Property {
	/// What stands before the first colon.
	StringName name;
	NodePath path;
	/// It holds "/" and no ":", so only the node knows where the property's name ends.
	bool has_slashes = false;
	/// Setting it is a teleport, which must not be smoothed.
	bool is_place = false;

	explicit Property(const String &p_text) :
			name(p_text.get_slice(":", 0)), path(NodePath(p_text).get_as_property_path()),
			has_slashes(p_text.contains("/") && !p_text.contains(":")),
			is_place(name == SC_NAME("position") || name == SC_NAME("global_position") ||
					name == SC_NAME("transform") || name == SC_NAME("global_transform")) {}
};

} // namespace

/// Worked out once for each text, of which a game has as many as its designers wrote.
static const Property &property_written(const StringName &p_text) {
	static auto &known = *new SCNameTable<Property>();
	const auto found = known.find(p_text);
	return found != known.end() ? found->second : known.emplace(p_text, Property(p_text)).first->second;
}

// ---- Set Property ----
//
// Run every frame, it works out everything once: which property of the node is meant and what it holds, once for a node;
// whether the node takes the value, once for a node and a type.

struct SetProperty final : SCNativeAction {
	/// The problems that the kind has words for.
	enum Problem { NO_NODE, NO_PROPERTY, NUMBER_FOR_COLOR, DID_NOT_TAKE };

	void enter(SCMachineBase *machine, Object *action, int index) override {
		apply(machine, action, index);
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action)) {
			apply(machine, action, index);
		}
	}

private:
	void apply(SCMachineBase *machine, Object *action, int index) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName text = SC_SETTING(action, property);
		if (!node || text.is_empty()) {
			warn(machine, action, index, node ? NO_PROPERTY : NO_NODE, node);
			return;
		}
		const Property &property = property_written(text);
		Dictionary memory = machine->slot(index);
		const NodePath path = property.has_slashes ? path_on(node, text, memory) : property.path;
		const bool is_place = property.is_place;

		const Variant wanted = SC_SETTING(action, value);
		Variant value = wanted;
		if (value.get_type() == Variant::INT || value.get_type() == Variant::FLOAT) {
			const Variant::Type held = type_on(node, path, memory);
			if (held == Variant::COLOR) {
				warn(machine, action, index, NUMBER_FOR_COLOR, node);
				return;
			}
			value = spread_number(held, value);
		}
		const uint64_t id = node->get_instance_id();
		node->set_indexed(path, value);
		if (!ObjectDB::get_instance(id)) {
			return;
		}
		if (is_place && node->is_inside_tree() && node->is_physics_interpolated_and_enabled()) {
			node->reset_physics_interpolation();
		}
		confirm(machine, action, index, node, path, value, wanted, memory);
	}

	/// The longest beginning that is a property of the node is the property; the rest reaches inside it.
	static NodePath path_on(Node *node, const String &text, Dictionary memory) {
		const int64_t id = (int64_t)node->get_instance_id();
		if ((int64_t)memory.get(SC_NAME("path_for"), 0) == id) {
			return memory[SC_NAME("path")];
		}
		PackedStringArray names;
		const TypedArray<Dictionary> list = node->get_property_list();
		for (int64_t i = 0; i < list.size(); i++) {
			names.push_back(Dictionary(list[i])["name"]);
		}
		String path = text;
		for (String start = text; !start.is_empty(); start = start.substr(0, std::max<int64_t>(start.rfind("/"), 0))) {
			if (names.has(start)) {
				path = start + text.substr(start.length()).replace("/", ":");
				break;
			}
		}
		memory[SC_NAME("path_for")] = id;
		memory[SC_NAME("path")] = NodePath(path);
		return path;
	}

	static Variant::Type type_on(Node *node, const NodePath &path, Dictionary memory) {
		const int64_t id = (int64_t)node->get_instance_id();
		if ((int64_t)memory.get(SC_NAME("kind_for"), 0) != id) {
			memory[SC_NAME("kind_for")] = id;
			memory[SC_NAME("kind")] = (int64_t)node->get_indexed(path).get_type();
		}
		return (Variant::Type)(int64_t)memory[SC_NAME("kind")];
	}

	void confirm(SCMachineBase *machine, Object *action, int index, Node *node, const NodePath &path, Variant value,
			const Variant &wanted, Dictionary memory) {
		const int64_t id = (int64_t)node->get_instance_id();
		const int64_t type = value.get_type();
		if (memory.has(SC_NAME("warned")) ||
				((int64_t)memory.get(SC_NAME("took_on"), 0) == id &&
						(int64_t)memory.get(SC_NAME("took_kind"), -1) == type)) {
			return;
		}
		Variant now = node->get_indexed(path);
		if (took(now, value)) {
			memory[SC_NAME("took_on")] = id;
			memory[SC_NAME("took_kind")] = type;
			return;
		}
		memory[SC_NAME("warned")] = true;
		warn(machine, action, index, DID_NOT_TAKE, node, now, wanted);
	}

	/// Whether the value read back can be the one that was written: equal, or of a type that the engine turns it into.
	static bool took(Variant &now, Variant &value) {
		const Variant::Type wanted_type = value.get_type();
		if (values_equal_in_place(now, value)) {
			return true;
		}
		const Variant::Type type = now.get_type();
		const auto is_number = [](Variant::Type each) {
			return each == Variant::BOOL || each == Variant::INT || each == Variant::FLOAT;
		};
		const auto is_text = [](Variant::Type each) { return each == Variant::STRING || each == Variant::STRING_NAME; };
		return type == wanted_type || (is_number(type) && is_number(wanted_type)) ||
				(is_text(type) && is_text(wanted_type)) || (type == Variant::OBJECT && wanted_type == Variant::NIL);
	}

	static void warn(SCMachineBase *machine, Object *action, int index, Problem which, Node *node,
			const Variant &now = Variant(), const Variant &wanted = Variant()) {
		action->call(SC_NAME("_warn_set"), machine, index, (int)which, node, now, wanted);
	}
};

// ---- Get Property ----

struct GetProperty final : SCRepeatingAction {
	/// The problems that the kind has words for.
	enum Problem { NO_VARIABLE, NO_NODE, NO_PROPERTY };

	void act(SCMachineBase *machine, Object *action, int index, double delta) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(machine, action, index, NO_VARIABLE);
			return;
		}
		const Variant node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!live_object(node)) {
			warn(machine, action, index, NO_NODE);
			return;
		}
		const Property &property = property_written(SC_SETTING(action, property));
		const Variant value = live_object(node)->get_indexed(property.path);
		// Nothing can be what the property holds, or it can mean that there is no such property.
		if (value.get_type() == Variant::NIL && !has_property(node, property.name)) {
			warn(machine, action, index, NO_PROPERTY, live_object(node));
			return;
		}
		machine->set_value(store_in, value);
	}

private:
	static bool has_property(const Variant &node, const StringName &name) {
		Variant found;
		bool is_valid = false;
		Variant::evaluate(Variant::OP_IN, name, node, found, is_valid);
		return is_valid && found.booleanize();
	}

	static void warn(SCMachineBase *machine, Object *action, int index, Problem which, Object *node = nullptr) {
		action->call(SC_NAME("_warn_get"), machine, index, (int)which, node);
	}
};

// ---- Event On Signal ----

/// Hears a signal for one machine and one action, whatever the signal hands over.
class SignalHeard final : public SCCallable {
	uint64_t action_id;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(owner);
		Object *action = ObjectDB::get_instance(action_id);
		if (!machine || !action) {
			return;
		}
		refresh_settings(machine, action);
		const int64_t which = std::clamp<int64_t>(SC_SETTING(action, argument), 1, 8);
		const Variant data = which <= argument_count ? *arguments[which - 1] : Variant();
		const StringName event = SC_SETTING(action, event_name);
		if (const StringName store_in = SC_SETTING(action, store_argument_in); !store_in.is_empty()) {
			machine->set_value(store_in, data);
		}
		if (!event.is_empty() && is_valid()) {
			machine->send_event_from_signal(event, data);
		}
	}

public:
	SignalHeard(SCMachineBase *p_machine, Object *p_action) :
			SCCallable(p_machine, "Event On Signal"), action_id(p_action->get_instance_id()) {}
};

struct EventOnSignal final : SCNativeAction {
	/// The problems that the kind has words for.
	enum Problem { NO_NODE, NO_SIGNAL };

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName signal = SC_SETTING(action, signal_name);
		if (!node || !node->has_signal(signal)) {
			action->call(SC_NAME("_warn_signal"), machine, index, (int)(node ? NO_SIGNAL : NO_NODE), node);
			machine->finish(index);
			return;
		}
		const Callable handler(memnew(SignalHeard(machine, action)));
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("handler")] = handler;
		memory[SC_NAME("node")] = node;
		// The setting can name another signal by the time the state is left.
		memory[SC_NAME("signal")] = signal;
		node->connect(signal, handler);
		machine->finish(index);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		Object *node = memory.get(SC_NAME("node"), Variant()).get_validated_object();
		if (!node) {
			return;
		}
		const StringName signal = memory[SC_NAME("signal")];
		const Callable handler = memory[SC_NAME("handler")];
		if (node->is_connected(signal, handler)) {
			node->disconnect(signal, handler);
		}
	}
};

SC_NATIVES(nodes) {
	register_native_action<SetProperty>("set_property");
	register_native_action<GetProperty>("get_property");
	register_native_action<EventOnSignal>("event_on_signal");
}
