// The types of script variables: what fits into them, what is turned into them, how they are named.
#include "script/program.hpp"

#include "script/instance.hpp"

namespace engine::script {

// Decides whether values suit a declared type, converts them where that is allowed, and describes
// types and functions to the engine. A type that is not `known` accepts any value. `has` tests
// without changing the value, while `fit` may replace it and uses `has` for objects and typed
// containers. Element types are nested ValueTypes, so comparing, naming, converting and describing
// recurse into them. `described` builds a function's description from `as_property`, and the
// ClassCode lookups search a class together with its ancestors.
bool ValueType::is_plain() const {
	if (!known) {
		return false;
	}
	switch (type) {
		case Variant::OBJECT:
		case Variant::CALLABLE:
		case Variant::SIGNAL:
		case Variant::ARRAY:
		case Variant::DICTIONARY: return false;
		default: return true;
	}
}

bool ValueType::operator==(const ValueType &p_other) const {
	return known == p_other.known && type == p_other.type && native == p_other.native && script == p_other.script &&
			elements == p_other.elements;
}

String ValueType::shown() const {
	if (!known) {
		return "Variant";
	}
	if (type == Variant::OBJECT) {
		// The script is held by id, so it is looked up anew and may be gone; the native class then
		// gives the name. For a living script the global name is preferred, then the class's own
		// name, then the file name.
		if (GDScript *named = cast_to_script(ObjectDB::get_instance(script))) {
			const ClassCode *code = code_of(named);
			const StringName name = code && !code->global_name.is_empty() ? code->global_name
					: code												  ? code->name
																		  : StringName();
			return name.is_empty() && code ? code->path.get_file() : String(name);
		}
		return native.is_empty() ? String("Object") : String(native);
	}
	String text = type == Variant::NIL ? String("null") : Variant::get_type_name(type);
	for (size_t i = 0; i < elements.size(); i++) {
		// The first element brings the opening bracket and later ones a comma: two elements give
		// `Dictionary[String, int]`. Without elements no bracket is opened or closed.
		text += (i ? ", " : "[") + elements[i].shown();
	}
	return elements.empty() ? text : text + "]";
}

namespace {

Variant script_for(const ValueType &p_type) {
	return p_type.script ? Variant(ObjectDB::get_instance(p_type.script)) : Variant();
}

Array typed_array(const ValueType &p_type) {
	Array array;
	// An element type that isn't known leaves the array untyped.
	if (!p_type.elements.empty() && p_type.elements[0].known) {
		const ValueType &item = p_type.elements[0];
		array.set_typed(item.type, item.native, script_for(item));
	}
	return array;
}

Dictionary typed_dictionary(const ValueType &p_type) {
	Dictionary table;
	if (p_type.elements.size() == 2) {
		const ValueType &key = p_type.elements[0];
		const ValueType &value = p_type.elements[1];
		table.set_typed(key.type, key.native, script_for(key), value.type, value.native, script_for(value));
	}
	return table;
}

// Wants the very same element type, not a related one: an array typed for a subclass doesn't pass
// as an array of its base class.
bool has_item_type(const ValueType &p_item, int64_t p_type, const StringName &p_class, const Variant &p_script) {
	// An untyped container reports NIL as its element type, so an unknown element type is compared
	// as NIL.
	const int64_t type = p_item.known ? p_item.type : Variant::NIL;
	if (type != p_type) {
		return false;
	}
	const Object *script = p_script.get_validated_object();
	// Id 0 stands for no script on either side.
	return p_item.native == p_class && p_item.script == (script ? script->get_instance_id() : 0);
}

bool has_elements(const ValueType &p_type, const Array &p_array) {
	// A plain `Array`, written without an element type, takes arrays of whatever typing.
	return p_type.elements.empty() ||
			has_item_type(p_type.elements[0], p_array.get_typed_builtin(), p_array.get_typed_class_name(),
					p_array.get_typed_script());
}

bool has_elements(const ValueType &p_type, const Dictionary &p_table) {
	return p_type.elements.size() != 2 ||
			(has_item_type(p_type.elements[0], p_table.get_typed_key_builtin(), p_table.get_typed_key_class_name(),
					 p_table.get_typed_key_script()) &&
					has_item_type(p_type.elements[1], p_table.get_typed_value_builtin(),
							p_table.get_typed_value_class_name(), p_table.get_typed_value_script()));
}

} // namespace

Variant ValueType::initial_value() const {
	// Objects begin as null. Containers below begin empty but already carry their element types,
	// and the remaining types come from their constructor without arguments, such as 0 for int.
	if (!known || type == Variant::OBJECT || type == Variant::NIL) {
		return Variant();
	}
	if (type == Variant::ARRAY) {
		return typed_array(*this);
	}
	if (type == Variant::DICTIONARY) {
		return typed_dictionary(*this);
	}
	GDExtensionCallError error = {};
	return construct(type, nullptr, 0, error);
}

bool ValueType::has(const Variant &p_value) const {
	if (!known) {
		return true;
	}
	if (p_value.get_type() != type) {
		return false;
	}
	switch (type) {
		case Variant::OBJECT: {
			// Null and freed objects fail here. `fit` lets null through before it asks.
			Object *object = p_value.get_validated_object();
			if (!object) {
				return false;
			}
			// A script type is matched through the ancestry of the object's own script, and the
			// native class is then not looked at.
			if (script) {
				const Instance *instance = Instance::of(object);
				return instance && instance->code().extends(script);
			}
			return native.is_empty() || is_of_class(object, native);
		}
		case Variant::ARRAY: return has_elements(*this, VariantAccess::get<Array>(p_value));
		case Variant::DICTIONARY: return has_elements(*this, VariantAccess::get<Dictionary>(p_value));
		default: return true;
	}
}

bool ValueType::fit(Variant &r_value, Source p_source) const {
	if (!known) {
		return true;
	}
	const Variant::Type given = r_value.get_type();
	if (type == Variant::OBJECT) {
		// Null fits an object type, also as an object value with id 0. A freed object still has
		// its id, so it goes on to `has` and is refused.
		return given == Variant::NIL || (given == Variant::OBJECT && VariantAccess::object_id(r_value) == 0) ||
				has(r_value);
	}
	if (given == type) {
		// A container that already has the right element types is passed on as it is, still shared
		// with whoever else holds it.
		if (elements.empty() || has(r_value)) {
			return true;
		}
		if (type == Variant::ARRAY) {
			const Array &from = VariantAccess::get<Array>(r_value);
			// A plain assignment doesn't convert element types. For other sources a new array is
			// filled, so `[1, 2]` becomes `[1.0, 2.0]` for `Array[float]` and the given array is
			// left as it was.
			if (p_source == ASSIGNED) {
				return false;
			}
			Array to = typed_array(*this);
			for (const Variant &item : from) {
				Variant fitting = item;
				if (!elements[0].fit(fitting, p_source)) {
					return false;
				}
				to.push_back(fitting);
			}
			r_value = to;
			return true;
		}
		const Dictionary &from = VariantAccess::get<Dictionary>(r_value);
		if (p_source == ASSIGNED) {
			return false;
		}
		Dictionary to = typed_dictionary(*this);
		const Array keys = from.keys();
		for (const Variant &item : keys) {
			Variant key = item;
			Variant value = from.get(item, Variant());
			// Keys are converted too. Two that become equal, such as 1 and 1.0 for float keys, end
			// as one entry with the later value.
			if (!elements[0].fit(key, p_source) || !elements[1].fit(value, p_source)) {
				return false;
			}
			to[key] = value;
		}
		r_value = to;
		return true;
	}
	if (type == Variant::FLOAT && given == Variant::INT) {
		r_value = (double)VariantAccess::data(r_value).integer;
		return true;
	}
	// Pairs that the engine doesn't convert strictly are refused; for the others the target type
	// is constructed with the value as its one argument.
	if (!Variant::can_convert_strict(given, type)) {
		return false;
	}
	const Variant *argument = &r_value;
	GDExtensionCallError error = {};
	Variant made = construct(type, &argument, 1, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		return false;
	}
	r_value = made;
	// Conversion gives a container without element types, as when a packed array becomes an
	// `Array[int]`. It is new, so its items may be converted even for an assignment, hence
	// FROM_OUTSIDE. The type now matches, so the second pass ends in the container branch above.
	return elements.empty() || has(r_value) || fit(r_value, FROM_OUTSIDE);
}

PropertyInfo ValueType::as_property(const StringName &p_name) const {
	PropertyInfo info(known ? type : Variant::NIL, p_name);
	if (!known) {
		// Without this flag NIL would read as "no value" instead of "a value of any type".
		info.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	} else if (type == Variant::OBJECT) {
		const String shown_name = shown();
		info.class_name = shown_name;
		if (!native.is_empty() && ClassDB::is_parent_class(native, "Resource")) {
			info.hint = PROPERTY_HINT_RESOURCE_TYPE;
			info.hint_string = shown_name;
		} else if (!native.is_empty() && ClassDB::is_parent_class(native, "Node")) {
			info.hint = PROPERTY_HINT_NODE_TYPE;
			info.hint_string = shown_name;
		}
	} else if (!elements.empty()) {
		// The inspector reads an element as "type/hint:hint text" where it has a hint, else by its name.
		String text;
		for (size_t i = 0; i < elements.size(); i++) {
			const PropertyInfo item = elements[i].as_property(StringName());
			text += i ? ";" : "";
			// `Array[int]` gives `int`, `Dictionary[String, int]` gives `String;int`, and an array
			// of nodes gives the object type and node hint as numbers, a colon and the class name.
			text += item.hint ? itos(item.type) + "/" + itos(item.hint) + ":" + item.hint_string : elements[i].shown();
		}
		info.hint = type == Variant::ARRAY ? PROPERTY_HINT_TYPE_STRING : PROPERTY_HINT_DICTIONARY_TYPE;
		info.hint_string = text;
	}
	return info;
}

ValueType ValueType::from_property(const PropertyInfo &p_info) {
	ValueType type;
	// NIL becomes the type that accepts everything. For the rest the type and, for objects, the
	// class name are taken over; element types in the hint are not read.
	if (p_info.type == Variant::NIL) {
		return type;
	}
	type.known = true;
	type.type = p_info.type;
	if (p_info.type == Variant::OBJECT) {
		type.native = p_info.class_name;
	}
	return type;
}

MethodInfo Function::described() const {
	MethodInfo info(name);
	info.return_val = returns.as_property(StringName());
	info.flags = METHOD_FLAG_NORMAL | (is_static ? METHOD_FLAG_STATIC : 0) | (takes_rest ? METHOD_FLAG_VARARG : 0);
	for (const Parameter &parameter : parameters) {
		info.arguments.push_back(parameter.type.as_property(parameter.name));
	}
	if (takes_rest) {
		// The rest parameter is expressed by the VARARG flag, so it leaves the argument list. This
		// relies on it being the last one.
		info.arguments.pop_back();
	}
	info.default_arguments = defaults;
	return info;
}

bool ClassCode::extends(uint64_t p_script) const {
	// Compares ids, so no script object has to be alive for the answer.
	for (uint64_t id : lineage) {
		if (id == p_script) {
			return true;
		}
	}
	return false;
}

bool ClassCode::has_signal(const StringName &p_name) const {
	// Each class holds just its own signals, so the search climbs through the bases.
	for (const ClassCode *code = this; code; code = code->base.get()) {
		for (const MethodInfo &signal : code->own_signals) {
			if (signal.name == p_name) {
				return true;
			}
		}
	}
	return false;
}

} // namespace engine::script
