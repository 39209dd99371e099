// System events: "pressed", "body_entered", "shown" and others come from signals of the target or the game's window.
//
// A machine connects just those that its transitions wait for. When its target can never send one of them, the designer
// is told so, since the machine would otherwise wait in silence.
#include "common/callable.h"
#include "common/engine_bridge.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/words.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "design/node_events.h"
#include "design/state.h"
#include "sc_action.h"
#include "sc_machine.h"
#include "world/known_touches.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

enum class Heard { PLAIN, WITH_DATA, VISIBILITY, MOUSE_OVER_CONTROL, MOUSE_OVER_BODY };

bool is_a(const Object *p_object, const char *p_class, const char *p_or = nullptr) {
	return p_object && (p_object->is_class(p_class) || (p_or && p_object->is_class(p_or)));
}

/// Turns one signal into one event of a machine.
class SystemCall : public SCCallable {
	Heard kind;
	StringName wanted;

	int least() const { return kind == Heard::WITH_DATA || kind == Heard::MOUSE_OVER_CONTROL; }
	int most() const { return kind == Heard::MOUSE_OVER_BODY ? 5 : least(); }

	void run(Object *p_owner, const Variant **p_arguments, int p_count) const override {
		SCMachine *machine = Object::cast_to<SCMachine>(p_owner);
		if (!machine) {
			return;
		}
		switch (kind) {
			case Heard::PLAIN: machine->_core_system_event(wanted, Variant()); break;
			case Heard::WITH_DATA:
				if (!SCMachine::would_send_back(machine, *p_arguments[0], wanted) &&
						is_news(machine, machine->get_target(), wanted, *p_arguments[0])) {
					const SCBusyParents busy(tells_of_leaving_tree(wanted, *p_arguments[0]));
					machine->_core_system_event(wanted, *p_arguments[0]);
				}
				break;
			case Heard::VISIBILITY: machine->_on_visibility_changed(wanted); break;
			case Heard::MOUSE_OVER_CONTROL: machine->_on_mouse_button(*p_arguments[0], wanted); break;
			case Heard::MOUSE_OVER_BODY:
				machine->_on_mouse_button(p_count > 1 ? *p_arguments[1] : Variant(), wanted);
				break;
		}
	}

public:
	SystemCall(const SCMachine *p_machine, Heard p_kind, const StringName &p_wanted) :
			SCCallable(p_machine, "SCMachine system event"), kind(p_kind), wanted(p_wanted) {}

	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return most();
	}
	void call(
			const Variant **p_arguments, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		if (p_count < least()) {
			r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, least()};
		} else if (p_count > most()) {
			r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, most()};
		} else {
			SCCallable::call(p_arguments, p_count, r_result, r_error);
		}
	}
};

} // namespace

/// Whether some action of these states sends an event of that name itself.
static bool sends(const Array &p_states, const StringName &p_event) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (action->events_sent().has(p_event)) {
				return true;
			}
		}
	}
	return false;
}

/// Whether a machine, a script or a connection that was made in the editor may send what the node has a signal for.
static bool is_sent_for(const Node *p_node, const StringName &p_event) {
	for (const Node *above = p_node; above; above = above->get_parent()) {
		if (has_script_with(above, p_event)) {
			return true;
		}
	}
	const Array machines = SCMachine::machines_in_the_scene();
	return !p_node->get_signal_connection_list(p_event).is_empty() ||
			std::any_of(begin(machines), end(machines), [&](const Variant &p_machine) {
				return sends(states_of(design_of(live_object(p_machine))), p_event);
			});
}

/// A machine below a button hears "pressed", so makers expect the same of a slider's "value_changed". What all nodes have a
/// signal for, such as "ready" or "draw", is rather an event of the game.
static bool is_taken_for_heard(const Node *p_node, const StringName &p_event) {
	return p_node && p_node->has_signal(p_event) && !ClassDB::class_has_signal("Node3D", p_event) &&
			!ClassDB::class_has_signal("CanvasItem", p_event) && !is_sent_for(p_node, p_event);
}

void SCMachine::_connect_system_events() {
	_disconnect_system_events();
	if (!is_inside_tree()) {
		return;
	}
	const Node *node = get_target();
	for (const Variant &name : _core_listening_for()) {
		const SCNodeEvent *event = find_node_event(name);
		if (!event && is_taken_for_heard(node, name)) {
			UtilityFunctions::push_warning(
					vformat("Machine on %s waits for %s, which nobody sends. To hear that signal of %s, add Event On "
							"Signal to the state that waits, with %s under Signal Name and under Event Name.",
							name_of(this), name, node->get_name(), name));
		}
		if (!event || _listen_to_system_event(name) || sends(all_states(), name)) {
			continue;
		}
		UtilityFunctions::push_warning(
				vformat("Machine on %s waits for %s, but %s is %s, which never sends it. That takes %s.", name_of(this),
						name, node ? String(node->get_name()) : String("its node"),
						node ? "a " + node->get_class() : String("missing"), event->senders.in_words));
	}
}

void SCMachine::_disconnect_system_events() {
	if (system_connections.is_empty()) {
		return;
	}
	const Array connections = system_connections.duplicate();
	system_connections.clear();
	for (const Variant &entry : connections) {
		const Array connection = entry;
		Object *source = connection[0].get_validated_object();
		if (source && source->is_connected(connection[1], connection[2])) {
			source->disconnect(connection[1], connection[2]);
		}
	}
}

bool SCMachine::_hear(Object *p_source, const StringName &p_signal_name, const Callable &p_handler) {
	if (!p_source || !p_source->has_signal(p_signal_name)) {
		return false;
	}
	p_source->connect(p_signal_name, p_handler);
	system_connections.push_back(Array::make(p_source, p_signal_name, p_handler));
	return true;
}

bool SCMachine::_listen_to_system_event(const StringName &p_wanted) {
	const SCNodeEvent *event = find_node_event(p_wanted);
	if (!event || !is_inside_tree()) {
		return false;
	}
	Node *node = event->kind == SCNodeEvent::OF_WINDOW ? get_tree()->get_root() : get_target();
	if (!event->is_sent_by(node)) {
		return false;
	}
	const auto hear = [&](const char *p_signal, Heard p_kind) {
		return _hear(node, p_signal, Callable(memnew(SystemCall(this, p_kind, p_wanted))));
	};
	switch (event->kind) {
		case SCNodeEvent::TOUCH:
			// Rigid bodies notice others only when they are told to.
			record_contacts(node);
			return hear(event->signal, Heard::WITH_DATA);
		case SCNodeEvent::WITH_DATA: return hear(event->signal, Heard::WITH_DATA);
		case SCNodeEvent::VISIBILITY:
			last_visible[p_wanted == SC_NAME("shown")] = is_target_visible();
			return hear(event->signal, Heard::VISIBILITY);
		case SCNodeEvent::MOUSE_OVER: return _pickable(node) && hear(event->signal, Heard::PLAIN);
		case SCNodeEvent::MOUSE_BUTTON:
			if (p_wanted == SC_NAME("pressed") && is_a(node, "BaseButton", "TouchScreenButton")) {
				return hear(event->signal, Heard::PLAIN);
			}
			return _pickable(node) &&
					(is_a(node, "Control") ? hear("gui_input", Heard::MOUSE_OVER_CONTROL)
										   : hear("input_event", Heard::MOUSE_OVER_BODY));
		default: return hear(event->signal, Heard::PLAIN);
	}
}

bool SCMachine::_pickable(Node *p_node) {
	if (Control *control = Object::cast_to<Control>(p_node)) {
		if (control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
			control->set_mouse_filter(Control::MOUSE_FILTER_PASS);
		}
		return true;
	}
	const bool is_flat = is_a(p_node, "CollisionObject2D");
	if (!is_flat && !is_a(p_node, "CollisionObject3D")) {
		return false;
	}
	p_node->call(is_flat ? SC_NAME("set_pickable") : SC_NAME("set_ray_pickable"), true);
	// The engine looks for bodies under the pointer in the window, and elsewhere only when it is told to.
	if (Viewport *view = p_node->get_viewport()) {
		view->set_physics_object_picking(true);
	}
	return true;
}

bool SCMachine::is_target_visible() const {
	Node *node = get_target();
	return is_a(node, "CanvasItem", "Node3D") && node->is_inside_tree() &&
			node->call(SC_NAME("is_visible_in_tree")).booleanize();
}

/// The engine also reports changes below a hidden parent, which nobody sees.
void SCMachine::_on_visibility_changed(const StringName &p_wanted) {
	const bool wants_shown = p_wanted == SC_NAME("shown");
	const bool visible = is_target_visible();
	if (std::exchange(last_visible[wants_shown], visible) != visible && visible == wants_shown) {
		// Until it has told all nodes below it, the node that is shown takes no children.
		call_deferred(SC_NAME("_core_take_event_deferred"), p_wanted, Variant());
	}
}

/// A click is a press and a release of the same button over the target.
void SCMachine::_on_mouse_button(const Ref<InputEvent> &p_event, const StringName &p_wanted) {
	const Ref<InputEventMouseButton> event = p_event;
	const int button = p_wanted == SC_NAME("right_pressed") ? MOUSE_BUTTON_RIGHT
			: p_wanted == SC_NAME("middle_pressed")			? MOUSE_BUTTON_MIDDLE
															: MOUSE_BUTTON_LEFT;
	if (event.is_null() || event->get_button_index() != button) {
		return;
	}
	// A greyed-out button does nothing. It only reports what the mouse does there.
	if (const BaseButton *clicked = Object::cast_to<BaseButton>(get_target()); clicked && clicked->is_disabled()) {
		return;
	}
	if (event->is_pressed()) {
		held_buttons[button] = true;
		if (p_wanted == SC_NAME("button_down")) {
			_core_system_event(p_wanted, Variant());
		}
		return;
	}
	bool inside = true;
	if (const Control *control = Object::cast_to<Control>(get_target())) {
		inside = Rect2(Vector2(), control->get_size()).has_point(event->get_position());
	}
	if (p_wanted == SC_NAME("button_up")) {
		if (inside) {
			_core_system_event(p_wanted, Variant());
		}
		return;
	}
	if (p_wanted != SC_NAME("pressed") && p_wanted != SC_NAME("right_pressed") &&
			p_wanted != SC_NAME("middle_pressed")) {
		return;
	}
	const bool was_held = held_buttons[button];
	held_buttons[button] = false;
	if (was_held && inside) {
		_core_system_event(p_wanted, Variant());
	}
}

void SCMachine::_system_event(const StringName &p_event_name, const Variant &p_data) {
	_core_system_event(p_event_name, p_data);
}
