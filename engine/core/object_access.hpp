// What the engine's own code does with an object beyond its public methods.
#pragma once

#include "core/class_info.hpp"

namespace engine {

struct ScriptInstance;

struct Connection {
	Callable callable;
	uint32_t flags = 0;
	int times = 1;
};

struct SignalSlots {
	StringName name;
	std::vector<Connection> connections;
};

/// The part of an object that many objects never need.
struct ObjectExtra {
	std::vector<SignalSlots> signals;
	std::vector<MethodInfo> user_signals;
	std::vector<std::pair<StringName, Variant>> metadata;
	Variant script;
	ScriptInstance *script_instance = nullptr;
	bool blocks_signals = false;
	bool is_dying = false;
	bool translates = true;
};

struct ObjectAccess {
	static Variant callp(Object *p_object, const StringName &p_method, const Variant **p_args, int p_count,
			GDExtensionCallError &r_error);
	static Variant get(const Object *p_object, const StringName &p_name, bool &r_found);
	static bool set(Object *p_object, const StringName &p_name, const Variant &p_value);
	static Error emit(Object *p_object, const StringName &p_signal, const Variant *p_values, int p_count) {
		return p_object->emit_with(p_signal, p_values, p_count);
	}

	static ObjectExtra &extra(const Object *p_object);
	static ScriptInstance *script_instance(const Object *p_object) {
		return p_object->extra ? p_object->extra->script_instance : nullptr;
	}
	/// Takes over the instance; the object deletes it when it gets another script or goes.
	static void set_script_instance(Object *p_object, ScriptInstance *p_instance, const Variant &p_script);
	static bool is_dying(const Object *p_object) { return p_object->extra && p_object->extra->is_dying; }
	/// Whether a script may free it; says why when it may not.
	static bool may_be_freed(const Object *p_object);
	static void set_queued_for_deletion(Object *p_object) { p_object->queued_for_deletion = true; }
};

/// Calls any callable with the values it is given, those bound to it included.
void call_callable(const Callable &p_callable, const Variant **p_args, int p_count, Variant &r_result,
		GDExtensionCallError &r_error);
/// "Method expected 1 argument(s), but called with 0." and the like.
String call_error_text(
		const StringName &p_method, const Variant **p_args, int p_count, const GDExtensionCallError &p_error);

/// Walking over a table's keys in their order.
Variant first_key(const Dictionary &p_table);
bool next_key(const Dictionary &p_table, Variant &r_key);

} // namespace engine
