// A script in the engine's own language.
#pragma once

#include <godot_cpp/classes/script.hpp>

namespace godot {

class GDScript : public Script {
	GDCLASS(GDScript, Script)

public:
	/// Makes an object of the class that the script describes.
	template <typename... Args>
	Variant new_(const Args &...p_args) {
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		const Variant *pointers[sizeof...(p_args) + 1];
		for (size_t i = 0; i < sizeof...(p_args); i++) {
			pointers[i] = &values[i];
		}
		GDExtensionCallError error;
		return make(pointers, sizeof...(p_args), error);
	}

protected:
	static void _bind_methods();
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	/// The script's own static functions.
	bool _call_own(const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result,
			GDExtensionCallError &r_error) override;

	bool _has_own_method(const StringName &p_method) const override;

private:
	Variant make(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
};

} // namespace godot
