// The kinds that reach a game's own code by name; see the header.
#include "kinds/node/calls.h"

#include "kinds/node/arguments.h"
#include "kinds/node_classes.h"

#include <godot_cpp/classes/project_settings.hpp>

/// "1 value", "0 to 2 values".
static String values_in_words(const String &count) { return count + String(count == "1" ? " value" : " values"); }

// ---- Call Method ----

void SCCallMethodAction::_bind_methods() {
	using K = SCCallMethodAction;
	about<K>("Call any method of any node, with up to two values, and keep what it returns in a variable. Use it for a "
			 "func of your own script, such as open_door or take_damage, and for what Godot's nodes can do that no "
			 "other action does. It doesn't wait for a func that awaits something, nor get its result. Let such a func "
			 "end with SCMachine.tell(self, \"done\"), and wait for that event. Call Static Method calls the methods "
			 "that need no node.");
	setting<&K::node_path>("The node to call. Leave empty for Self, the node this Machine works on.");
	setting<&K::method>("The method's name, picked from the list of what the node can do.");
	argument_settings<K>(range("0.0,2.0,1.0"),
			"How many values are handed to the method, from 0 to 2. It must match the number the method takes.",
			"First value handed to the method.", "Second value handed to the method.");
	setting<&K::store_result_in>("The variable that what the method returns goes into. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_call", "m", "index", "which", "node", "least", "most", "count"),
			&K::_warn_call, DEFVAL(Variant()), DEFVAL(0), DEFVAL(0), DEFVAL(0));
}

String SCCallMethodAction::_summary() const {
	return method.is_empty() ? String("Pick something to call") : vformat("Call %s", method);
}

void SCCallMethodAction::_warn_call(
		SCMachineBase *m, int index, int which, Node *node, int least, int most, int count) {
	if (which == NO_NODE) {
		complain(m, index, "%s points at nothing, so nothing is called. Pick the node under Node.",
				name_in_line(node_path, "Self"));
	} else if (which == NO_METHOD) {
		complain(m, index, " has no method picked, so nothing is called. Pick one from the list beside Method.");
	} else if (which == NO_SUCH_METHOD && node) {
		complain(m, index,
				"%s can do nothing called \"%s\", so nothing happens. The list beside the box shows what it can do.",
				node->get_name(), method);
	} else if (which == WRONG_TYPE && node) {
		// In least and most stand the argument and the type.
		complain(m, index, "%s's %s takes %s as Argument %d, so nothing is called.", node->get_name(), method,
				type_in_words((Variant::Type)most), least);
	} else if (node) {
		const String takes = SCTaken::in_words(least, most, "or");
		complain(m, index,
				"%s's %s takes %s, and Argument Count hands it %d, so nothing is called. Set Argument Count to %s.",
				node->get_name(), method, values_in_words(takes), count, takes);
	}
}

// ---- Call Static Method ----

void SCCallStaticMethodAction::_bind_methods() {
	using K = SCCallStaticMethodAction;
	about<K>("Call a method that needs no node, with up to two values, and keep what it returns in a variable. It can "
			 "be a method of one of Godot's singletons, such as Input or OS, of an autoload of your project, a static "
			 "func of a class_name script, or a static method of one of Godot's classes, such as FileAccess. Call "
			 "Method calls the others on a node.");
	setting<&K::class_or_singleton>(
			"The singleton, autoload or class that has the method. Capitals count, as in FileAccess.");
	setting<&K::method_name>("The method's name, picked from the list of what it can do.");
	argument_settings<K>(range("0,2,1,hide_slider"),
			"How many values are handed to the method, from 0 to 2. It must match the number the method takes.",
			"First value handed to the method.", "Second value handed to the method.");
	setting<&K::store_result_in>("The variable that what the method returns goes into. Empty keeps nothing.");
	ClassDB::bind_method(D_METHOD("_warn_static", "m", "index", "which", "named", "least", "most", "count"),
			&K::_warn_static, DEFVAL(String()), DEFVAL(0), DEFVAL(0), DEFVAL(0));
	ClassDB::bind_method(D_METHOD("call_problem"), &K::call_problem);
}

String SCCallStaticMethodAction::_summary() const {
	if (class_or_singleton.is_empty() || method_name.is_empty()) {
		return "Pick a class and a method to call";
	}
	const String called = vformat("%s.%s", class_or_singleton, method_name);
	return store_result_in.is_empty() ? "Call " + called : vformat("%s = %s", store_result_in, called);
}

String SCCallStaticMethodAction::call_problem() const {
	const String named = String(class_or_singleton).strip_edges();
	if (named.is_empty() || method_name.is_empty()) {
		return String();
	}
	if (Object *singleton = singleton_named(named)) {
		return singleton->has_method(method_name) ? count_problem(named, method_record(singleton, method_name))
												  : vformat("%s can do nothing called %s", named, method_name);
	}
	if (ProjectSettings::get_singleton()->has_setting("autoload/" + named)) {
		// Its node exists only while the game runs.
		return String();
	}
	if (const Ref<Script> script = global_script_named(named); script.is_valid()) {
		const Dictionary record = method_record(script.ptr(), method_name);
		if (record.is_empty()) {
			return vformat("%s has nothing called %s", named, method_name);
		}
		return is_static(record) ? count_problem(named, record)
								 : vformat("%s's %s is not a static func, so it needs a node to be called on. Use Call "
										   "Method on that node",
										   named, method_name);
	}
	if (!ClassDB::class_exists(named)) {
		return vformat("there is no class, singleton or autoload called %s", named);
	}
	const Dictionary record = static_method_record(named, method_name);
	return record.is_empty()
			? vformat("%s has no static method called %s. Call Method calls the others on a node", named, method_name)
			: count_problem(named, record);
}

String SCCallStaticMethodAction::count_problem(const String &named, const Dictionary &record) const {
	const SCTaken taken(record);
	return taken.fits(argument_count) ? String()
									  : vformat("%s.%s takes %s, and Argument Count is %d", named, method_name,
												SCTaken::in_words(taken.least, taken.most), argument_count);
}

void SCCallStaticMethodAction::_warn_static(
		SCMachineBase *m, int index, int which, const String &named, int least, int most, int count) {
	switch (which) {
		case NOTHING_PICKED:
			return complain(m, index, " has %s, so nothing is called. Pick the class and the method to call.",
					named.is_empty() ? "no class picked" : "no method picked");
		case COUNT_OUT_OF_RANGE:
			return complain(m, index,
					"Argument Count is %d, and a method can be handed 0, 1 or 2 values here, so nothing is called. Set "
					"it to one of those.",
					argument_count);
		case NOT_STATIC:
			return complain(m, index,
					"%s's %s is not a static func, so it needs a node with the script to be called on and nothing "
					"happens. Use Call Method on that node, or mark the func static.",
					named, method_name);
		case NO_SUCH_METHOD:
			return complain(m, index,
					"%s can do nothing called \"%s\", so nothing happens. Check the spelling against the list of what "
					"it can do.",
					named, method_name);
		case NO_STATIC_METHOD:
			return complain(m, index,
					"%s has no static method called \"%s\", so nothing happens. Only a method marked static can be "
					"called without an object. Call Method calls the others on a node.",
					named, method_name);
		case NO_SUCH_CLASS:
			return complain(m, index,
					"there is no class, singleton or autoload called %s, so nothing is called. Check the spelling. "
					"Capitals count, as in FileAccess.",
					named);
		case WRONG_TYPE:
			// In least and most stand the argument and the type.
			return complain(m, index, "%s.%s takes %s as Argument %d, so nothing is called.", named, method_name,
					type_in_words((Variant::Type)most), least);
		default: {
			const String takes = SCTaken::in_words(least, most);
			return complain(m, index,
					"%s.%s takes %s, and Argument Count hands it %d, so nothing is called. Set Argument Count to %s.",
					named, method_name, values_in_words(takes), count, takes);
		}
	}
}

// ---- Emit Signal ----

void SCEmitSignalAction::_bind_methods() {
	using K = SCEmitSignalAction;
	about<K>(
			"Make a node send one of its signals, with up to two values, as though the node had sent it itself. Send a "
			"button's pressed and whatever listens to the button acts as if it were clicked. It also works for a "
			"timer's timeout, or a signal from your own script such as died or opened, heard by plain scripts and "
			"other plugins connected to it. Event On Signal is the other half. It listens for a signal and sends the "
			"machine an event. Send Event talks to machines, but this talks to anything connected to the node's "
			"signal.");
	BIND_CONSTANT(MOST_ARGUMENTS);
	setting<&K::node_path>("The node that sends the signal. Leave empty for Self, the node this Machine works on.");
	setting<&K::signal_name>("The signal to send, picked from the ones the node has, such as pressed or timeout.");
	argument_settings<K>(range("0,2,1,hide_slider"),
			"How many values the signal hands over, from 0 to 2. It must match the number of values the signal "
			"declares.",
			"First value handed over with the signal.", "Second value handed over with the signal.");
	ClassDB::bind_method(D_METHOD("_warn_emit", "m", "index", "which", "node", "takes"), &K::_warn_emit);
	ClassDB::bind_static_method("SCEmitSignalAction", D_METHOD("values_of", "node", "called"), &K::values_of);
}

int SCEmitSignalAction::values_of(Node *node, const StringName &called) {
	const Dictionary record = node ? record_named(node->get_signal_list(), called) : Dictionary();
	return record.is_empty() ? -1 : (int)SCTaken(record).most;
}

String SCEmitSignalAction::_summary() const {
	const String node = name_in_line(node_path, "Self");
	if (signal_name.is_empty()) {
		return vformat("Pick a signal for %s to emit", node);
	}
	PackedStringArray values;
	for (const Variant &each : {argument_1, argument_2}) {
		if (values.size() < argument_count) {
			values.push_back(is_null_or_freed(each) ? String("nothing") : said(each));
		}
	}
	return vformat("%s emits %s", node, signal_name) +
			(values.is_empty() ? String() : " with " + String(", ").join(values));
}

void SCEmitSignalAction::_warn_emit(SCMachineBase *m, int index, int which, Node *node, int takes) {
	if (which == NO_NODE) {
		complain(m, index, "there is no node here to send a signal from. Pick one under Node.");
	} else if (which == NO_SIGNAL) {
		complain(m, index, " has no signal picked, so nothing is sent. Pick one from the list beside Signal Name.");
	} else if (which == NO_SUCH_SIGNAL && node) {
		complain(m, index, "%s has no signal called %s, so nothing is sent. Pick one from the list beside Signal Name.",
				node->get_name(), signal_name);
	} else if (which == COUNT_OUT_OF_RANGE) {
		complain(m, index,
				"Argument Count is %d, and a signal can hand over 0, 1 or 2 values here, so nothing is sent. Set it to "
				"one of those.",
				argument_count);
	} else if (which == WRONG_COUNT && node) {
		complain(m, index,
				"%s's %s hands over %s, and Argument Count is %d, so nothing is sent. Set Argument Count to %d.",
				node->get_name(), signal_name, values_in_words(String::num_int64(takes)), argument_count, takes);
	}
}
