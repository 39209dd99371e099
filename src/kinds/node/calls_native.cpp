// What the kinds that call methods and send signals do while a machine runs.
//
// The called code can do anything: free the node, the machine and the action, or start another run of the same action.
// So each reads all settings first, and afterwards touches nothing but the machine, which its caller holds.
#include "common/helper_of.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/node/arguments.h"
#include "kinds/node/calls.h"
#include "kinds/node_classes.h"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace {

void store_answer(SCMachineBase *machine, const StringName &variable, const Variant &answer) {
	store(machine, variable, list_for_variable(machine, variable, name_as_text(answer)));
}

/// Says which value the method doesn't take. The engine converts them for its own methods, and says that by itself.
GDExtensionCallError call_with(SCArguments arguments, Object *object, const StringName &method, Variant &r_result) {
	GDExtensionCallError error = {};
	const bool has_scripts_methods = object->get_script().get_type() != Variant::NIL || Object::cast_to<Script>(object);
	const bool is_scripts = has_scripts_methods && !ClassDB::class_has_method(object->get_class(), method);
	const auto call = [&](const auto &...values) {
		if (is_scripts) {
			const Variant *list[] = {&values..., nullptr};
			Variant(object).callp(method, list, sizeof...(values), r_result, error);
		} else {
			r_result = object->call(method, values...);
		}
	};
	arguments.hand_to(call);
	if (error.error == GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT && arguments.fit_lists(method_record(object, method))) {
		arguments.hand_to(call);
	}
	return error;
}

struct CallMethod final : SCRepeatingAction {
	using enum SCCallMethodAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		StringName method = SC_SETTING(action, method);
		if (method == SC_NAME("free")) {
			// The engine may be adding the node right now, or sending one of its signals.
			method = SC_NAME("queue_free");
		}
		if (node && method == SC_NAME("queue_free") && is_root_window(node)) {
			node = nullptr;
		}
		const int64_t count = std::clamp<int64_t>(SC_SETTING(action, argument_count), 0, SCArguments::MOST);
		const StringName store_in = SC_SETTING(action, store_result_in);
		if (!node || method.is_empty() || !node->has_method(method)) {
			const int problem = !node ? NO_NODE : method.is_empty() ? NO_METHOD : NO_SUCH_METHOD;
			action->call(SC_NAME("_warn_call"), machine, index, problem, node);
			return;
		}
		SCFitting &known = machine->memory<SCCallMemory>(index).known;
		if (const SCFitting wanted(node, method, count); known != wanted) {
			const SCTaken taken(method_record(node, method));
			if (!taken.fits(count)) {
				action->call(
						SC_NAME("_warn_call"), machine, index, (int)WRONG_COUNT, node, taken.least, taken.most, count);
				return;
			}
			known = wanted;
		}
		Variant result;
		const GDExtensionCallError error = call_with(SCArguments(action, count), node, method, result);
		if (error.error == GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT) {
			// Nothing was called, so the node is still there.
			action->call(
					SC_NAME("_warn_call"), machine, index, (int)WRONG_TYPE, node, error.argument + 1, error.expected);
		}
		store_answer(machine, store_in, result);
	}
};

struct CallStaticMethod final : SCRepeatingAction {
	using enum SCCallStaticMethodAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Call call = {SC_SETTING(action, class_or_singleton), SC_SETTING(action, method_name),
				SC_SETTING(action, argument_count)};
		const StringName store_in = SC_SETTING(action, store_result_in);
		Dictionary memory = machine->slot(index);
		Variant plan = memory.get(SC_NAME("plan"), Variant());
		if (!call.is_planned_in(plan)) {
			Variant target;
			if (!find_target(machine, action, index, call, target)) {
				return;
			}
			plan = Array::make(call.named, call.method, call.count, target);
			memory[SC_NAME("plan")] = plan;
		}
		const Variant target = Array(plan)[3];
		SCArguments arguments(action, call.count);
		Variant result;
		if (Object *object = live_object(target)) {
			const GDExtensionCallError error = call_with(arguments, object, call.method, result);
			if (error.error == GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT) {
				action->call(SC_NAME("_warn_static"), machine, index, WRONG_TYPE, call.named, error.argument + 1,
						error.expected);
			}
		} else {
			result = arguments.hand_to(
					[&](const auto &...values) { return ClassDB::class_call_static(target, call.method, values...); });
		}
		store_answer(machine, store_in, result);
	}

private:
	struct Call {
		StringName named;
		StringName method;
		int64_t count;

		/// The plan holds the call, and then the object to call, or the name of an engine class with a static method.
		bool is_planned_in(const Variant &plan) const {
			if (plan.get_type() != Variant::ARRAY) {
				return false;
			}
			const Array each = plan;
			return StringName(each[0]) == named && StringName(each[1]) == method && (int64_t)each[2] == count &&
					(each[3].get_type() == Variant::STRING_NAME || live_object(each[3]));
		}
	};

	/// Finds out what the call goes to and whether it can be made. False after a warning that says why not.
	static bool find_target(SCMachineBase *machine, Object *action, int index, const Call &call, Variant &r_target) {
		const String named = String(call.named).strip_edges();
		const auto refuse = [&](int problem, int64_t least = 0, int64_t most = 0) {
			action->call(SC_NAME("_warn_static"), machine, index, problem, named, least, most, call.count);
			return false;
		};
		if (named.is_empty() || call.method.is_empty()) {
			return refuse(NOTHING_PICKED);
		}
		if (call.count < 0 || call.count > SCArguments::MOST) {
			return refuse(COUNT_OUT_OF_RANGE);
		}
		Dictionary record;
		const Variant holder = object_named(machine, named);
		if (Object *object = live_object(holder)) {
			record = as_new(method_record(object, call.method));
			if (!object->has_method(call.method)) {
				// Of a script, only the static methods can be called.
				return refuse(Object::cast_to<Script>(object) && !record.is_empty() ? NOT_STATIC : NO_SUCH_METHOD);
			}
			r_target = holder;
		} else {
			record = as_new(static_method_record(named, call.method));
			if (record.is_empty()) {
				return refuse(ClassDB::class_exists(named) ? NO_STATIC_METHOD : NO_SUCH_CLASS);
			}
			r_target = StringName(named);
		}
		const SCTaken taken(record);
		return taken.fits(call.count) || refuse(WRONG_COUNT, taken.least, taken.most);
	}

	/// The singleton, autoload or script of that name, whichever comes first.
	static Variant object_named(SCMachineBase *machine, const String &named) {
		if (Object *singleton = singleton_named(named)) {
			return singleton;
		}
		if (machine->is_inside_tree() && ProjectSettings::get_singleton()->has_setting("autoload/" + named)) {
			if (Node *autoload = machine->get_tree()->get_root()->get_node_or_null(NodePath(named))) {
				return autoload;
			}
		}
		return global_script_named(named);
	}
};

struct EmitSignal final : SCRepeatingAction {
	using enum SCEmitSignalAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName name = SC_SETTING(action, signal_name);
		const int64_t count = SC_SETTING(action, argument_count);
		const auto refuse = [&](int problem, int64_t takes = 0) {
			action->call(SC_NAME("_warn_emit"), machine, index, problem, node, takes);
		};
		if (!node || name.is_empty() || !node->has_signal(name)) {
			return refuse(!node ? NO_NODE : name.is_empty() ? NO_SIGNAL : NO_SUCH_SIGNAL);
		}
		if (count < 0 || count > SCArguments::MOST) {
			return refuse(COUNT_OUT_OF_RANGE);
		}
		SCFitting &known = machine->memory<SCCallMemory>(index).known;
		if (const SCFitting wanted(node, name, count); known != wanted) {
			const SCTaken taken(record_named(node->get_signal_list(), name));
			if (!taken.fits(count)) {
				return refuse(WRONG_COUNT, taken.most);
			}
			known = wanted;
		}
		SCArguments(action, count).hand_to([&](const auto &...values) { return node->emit_signal(name, values...); });
	}
};

} // namespace

SC_NATIVES(calls) {
	register_native_action<CallMethod>("call_method");
	register_native_action<CallStaticMethod>("call_static_method");
	register_native_action<EmitSignal>("emit_signal");
	register_native_helper("call_static_global_script", &helper_of<&global_script_named>);
	register_native_helper("call_static_native_record", &helper_of<&static_method_record>);
	register_native_helper("call_static_method_record", &helper_of<&method_record>);
}
