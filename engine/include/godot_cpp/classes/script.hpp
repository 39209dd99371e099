// Code in a scripting language that objects can have attached.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace engine::script {
// Declares a script resource that keeps its state in a ScriptData behind a unique_ptr, so
// includers see nothing of how the language works. Source text goes in, reload() reports success
// or failure as an Error, and the queries describe the script.
struct ScriptData;
} // namespace engine::script

namespace godot {

class Script : public Resource {
	GDCLASS(Script, Resource)

	std::unique_ptr<engine::script::ScriptData> data;
	friend struct engine::script::ScriptData;

public:
	Script();
	// Must be defined where ScriptData is complete, since unique_ptr deletes it there. Defaulting
	// it in this header would not compile with the forward declaration alone.
	~Script() override;

	bool can_instantiate() const;
	bool instance_has(Object *p_base_object) const;
	bool has_source_code() const;
	String get_source_code() const;
	void set_source_code(const String &p_source);
	Error reload(bool p_keep_state = false);
	Ref<Script> get_base_script() const;
	StringName get_instance_base_type() const;
	StringName get_global_name() const;
	bool has_script_signal(const StringName &p_signal_name) const;
	TypedArray<Dictionary> get_script_property_list();
	TypedArray<Dictionary> get_script_method_list();
	TypedArray<Dictionary> get_script_signal_list();
	Dictionary get_script_constant_map();
	Variant get_property_default_value(const StringName &p_property);
	bool is_tool() const;
	bool is_abstract() const;

protected:
	static void _bind_methods();
};

} // namespace godot
