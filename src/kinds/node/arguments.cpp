// The values that an action hands to a method or a signal; see the header.
#include "kinds/node/arguments.h"

#include "common/names.h"
#include "kinds/action_shapes.h"
#include "kinds/node_classes.h"

#include <algorithm>

SCArguments::SCArguments(Object *action, int64_t count) :
		count(count), first(count >= 1 ? setting_to_give(action, SC_NAME("argument_1")) : Variant()),
		second(count >= 2 ? setting_to_give(action, SC_NAME("argument_2")) : Variant()) {}

/// An empty list for what the engine calls these elements: "int", "Node2D", or the name of a script.
static Array list_of(const String &elements) {
	for (int type = Variant::NIL + 1; type < Variant::VARIANT_MAX; type++) {
		if (elements == Variant::get_type_name((Variant::Type)type)) {
			return Array(Array(), type, StringName(), Variant());
		}
	}
	const Ref<Script> script = global_script_named(elements);
	const StringName class_name = script.is_valid() ? script->get_instance_base_type() : StringName(elements);
	return Array(Array(), Variant::OBJECT, class_name, script);
}

bool SCArguments::fit_lists(const Dictionary &method) {
	const Array taken = method.get("args", Array());
	bool has_any = false;
	Variant *const values[] = {&first, &second};
	for (int64_t i = 0; i < std::min(count, taken.size()); i++) {
		const Dictionary argument = taken[i];
		if ((int64_t)argument["hint"] == PROPERTY_HINT_ARRAY_TYPE && values[i]->get_type() == Variant::ARRAY) {
			*values[i] = with_elements_like(list_of(argument["hint_string"]), *values[i]);
			has_any = true;
		}
	}
	return has_any;
}

Dictionary record_named(const TypedArray<Dictionary> &list, const StringName &name) {
	for (int64_t i = 0; i < list.size(); i++) {
		const Dictionary record = list[i];
		if (StringName(record["name"]) == name) {
			return record;
		}
	}
	return Dictionary();
}

Dictionary method_record(Object *object, const StringName &method) {
	if (!object) {
		return Dictionary();
	}
	if (Script *script = Object::cast_to<Script>(object)) {
		return record_named(script->get_script_method_list(), method);
	}
	const Ref<Script> script = object->get_script();
	const Dictionary own = script.is_valid() ? record_named(script->get_script_method_list(), method) : Dictionary();
	return own.is_empty() ? record_named(object->get_method_list(), method) : own;
}

Dictionary static_method_record(const StringName &class_name, const StringName &method) {
	const TypedArray<Dictionary> methods = ClassDB::class_get_method_list(class_name);
	for (int64_t i = 0; i < methods.size(); i++) {
		const Dictionary record = methods[i];
		if (StringName(record["name"]) == method && is_static(record)) {
			return record;
		}
	}
	return Dictionary();
}

bool is_static(const Dictionary &record) { return (int64_t)record.get("flags", 0) & METHOD_FLAG_STATIC; }

SCTaken::SCTaken(const Dictionary &record) :
		most(Array(record.get("args", Array())).size()),
		any_number(record.is_empty() || (int64_t)record.get("flags", 0) & METHOD_FLAG_VARARG) {
	least = most - Array(record.get("default_args", Array())).size();
}

String SCTaken::in_words(int64_t least, int64_t most, const char *between_neighbours) {
	if (least == most) {
		return String::num_int64(least);
	}
	return vformat("%d %s %d", least, most == least + 1 ? between_neighbours : "to", most);
}

SCFitting::SCFitting(const Variant &list) {
	const Array each = list.get_type() == Variant::ARRAY ? Array(list) : Array();
	if (each.size() == 4) {
		node = each[0];
		script = each[1];
		name = each[2];
		count = each[3];
	}
}

SCFitting::operator Variant() const { return node ? Variant(Array::make(node, script, name, count)) : Variant(); }
