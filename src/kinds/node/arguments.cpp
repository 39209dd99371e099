// The values that an action hands to a method or a signal; see the header.
#include "kinds/node/arguments.h"

#include "common/names.h"
#include "kinds/action_shapes.h"
#include "kinds/node_classes.h"

#include <algorithm>

SCArguments::SCArguments(Object *action, int64_t count) :
		count(count), first(count >= 1 ? setting_to_give(action, SC_NAME("argument_1")) : Variant()),
		second(count >= 2 ? setting_to_give(action, SC_NAME("argument_2")) : Variant()) {}

/// What a list takes, by the engine's name for it: "int", "Node2D", or the name of a script or an enum.
struct Elements {
	int64_t type = Variant::NIL;
	StringName class_name;
	Ref<Script> script;

	explicit Elements(const String &name) {
		if (name == "Variant") {
			return;
		}
		for (type = Variant::NIL + 1; type < Variant::VARIANT_MAX; type++) {
			if (name == Variant::get_type_name((Variant::Type)type)) {
				return;
			}
		}
		script = global_script_named(name);
		class_name = script.is_valid() ? script->get_instance_base_type() : StringName(name);
		type = Variant::OBJECT;
		if (!ClassDB::class_exists(class_name)) {
			// An enum.
			class_name = StringName();
			type = Variant::INT;
		}
	}
};

/// An empty list or table of the kind that the argument takes; nothing when it takes any, or something else.
static Variant typed_for(const Dictionary &argument) {
	const int64_t hint = argument["hint"];
	const String names = argument["hint_string"];
	if (hint == PROPERTY_HINT_ARRAY_TYPE) {
		const Elements each(names);
		return Array(Array(), each.type, each.class_name, each.script);
	}
	if (hint == PROPERTY_HINT_DICTIONARY_TYPE) {
		const Elements key(names.get_slice(";", 0)), value(names.get_slice(";", 1));
		return Dictionary(
				Dictionary(), key.type, key.class_name, key.script, value.type, value.class_name, value.script);
	}
	return Variant();
}

bool SCArguments::fit_lists(const Dictionary &method) {
	const Array taken = method.get("args", Array());
	bool has_any = false;
	Variant *const values[] = {&first, &second};
	for (int64_t i = 0; i < std::min(count, taken.size()); i++) {
		const Variant typed = typed_for(taken[i]);
		if (typed.get_type() != Variant::NIL && typed.get_type() == values[i]->get_type()) {
			*values[i] = with_elements_like(typed, *values[i]);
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
