// The script side of an object. A script language makes one when a script is attached.
#pragma once

#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/object.hpp>

namespace engine {

using namespace godot;

struct ScriptInstance {
	virtual ~ScriptInstance() {}
	virtual bool set(const StringName &p_name, const Variant &p_value) = 0;
	virtual bool get(const StringName &p_name, Variant &r_value) const = 0;
	virtual void get_property_list(List<PropertyInfo> *p_list) const = 0;
	virtual void get_method_list(List<MethodInfo> *p_list) const = 0;
	virtual bool has_method(const StringName &p_method) const = 0;
	virtual Variant callp(
			const StringName &p_method, const Variant **p_args, int p_count, GDExtensionCallError &r_error) = 0;
	virtual void notification(int p_what, bool p_reversed) = 0;
	virtual String to_string(bool &r_valid) = 0;
	virtual Ref<Script> get_script() const = 0;
};

/// Makes a script's instance for an object and runs its `_init`. The script language defines this.
void attach_script(Object *p_object, const Ref<Script> &p_script);

} // namespace engine
