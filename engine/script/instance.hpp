// The script side of one object.
#pragma once

#include "core/script_instance.hpp"
#include "script/run.hpp"

#include <godot_cpp/classes/gd_script.hpp>

namespace engine::script {

class Instance final : public ScriptInstance {
public:
	Instance(Object *p_owner, const Ref<GDScript> &p_script, const std::shared_ptr<ClassCode> &p_code);
	~Instance() override;

	/// The instance of an object whose script is in this language, else null.
	static Instance *of(const Object *p_object);
	const ClassCode &code() const { return *data->code; }
	Callee callee() const { return {owner, data}; }

	bool set(const StringName &p_name, const Variant &p_value) override;
	bool get(const StringName &p_name, Variant &r_value) const override;
	void get_property_list(List<PropertyInfo> *p_list) const override;
	void get_method_list(List<MethodInfo> *p_list) const override;
	bool has_method(const StringName &p_method) const override;
	Variant callp(
			const StringName &p_method, const Variant **p_args, int p_count, GDExtensionCallError &r_error) override;
	void notification(int p_what, bool p_reversed) override;
	String to_string(bool &r_valid) override;
	Ref<Script> get_script() const override { return script; }

private:
	Object *owner;
	Ref<GDScript> script;
	std::shared_ptr<InstanceData> data;

	Variant call_own(const StringName &p_method, const Variant **p_args, int p_count) const;
};

bool is_of_class(const Object *p_object, const StringName &p_class);
/// Gives an object a script that it fits: its variables get their first values, then `_init` runs.
void attach(Object *p_object, const Ref<GDScript> &p_script, const Variant **p_args, int p_count,
		GDExtensionCallError &r_error);

} // namespace engine::script
