// Objects found by their ids, and the description of a method or signal.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/object_id.hpp>

#include <vector>

namespace godot {

struct MethodInfo {
	StringName name;
	PropertyInfo return_val;
	uint32_t flags = METHOD_FLAGS_DEFAULT;
	int id = 0;
	std::vector<PropertyInfo> arguments;
	std::vector<Variant> default_arguments;

	MethodInfo() {}
	MethodInfo(const StringName &p_name) : name(p_name) {}
	template <typename... Args>
	MethodInfo(const StringName &p_name, const Args &...p_arguments) : name(p_name), arguments{p_arguments...} {}
	MethodInfo(Variant::Type p_return) : return_val(p_return, StringName()) {}
	template <typename... Args>
	MethodInfo(Variant::Type p_return, const StringName &p_name, const Args &...p_arguments) :
			name(p_name), return_val(p_return, StringName()), arguments{p_arguments...} {}
	template <typename... Args>
	MethodInfo(const PropertyInfo &p_return, const StringName &p_name, const Args &...p_arguments) :
			name(p_name), return_val(p_return), arguments{p_arguments...} {}

	operator Dictionary() const;
};

class ObjectDB {
public:
	/// The object of that id, or null once it is gone. An id is never given twice.
	static Object *get_instance(uint64_t p_object_id);
};

} // namespace godot
