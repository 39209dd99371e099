// Runs compiled functions.
#pragma once

#include "script/program.hpp"

#include <godot_cpp/classes/ref_counted.hpp>

namespace engine::script {

/// What an object with a script has of its own. A call under way keeps it, so that a method may free its object.
struct InstanceData {
	std::shared_ptr<ClassCode> code;
	std::vector<Variant> members;
	/// Its functions that wait for something.
	std::vector<class GDScriptFunctionState *> waiting;
};

/// Whom a function is called on; both are empty for a static function.
struct Callee {
	Object *object = nullptr;
	std::shared_ptr<InstanceData> data;
};

/// A run-time error ends the function, writes itself to the error output and gives null; `r_error` only tells whether
/// the call itself was possible.
Variant call_function(const Function &p_function, Callee p_on, const Variant **p_args, int p_count,
		GDExtensionCallError &r_error, const std::vector<Variant> *p_captured = nullptr);

/// A static variable or constant by name, as an object or the script itself answers it.
bool get_fixed(const ClassCode &p_class, const StringName &p_name, Variant &r_value);
bool set_static(const ClassCode &p_class, const StringName &p_name, const Variant &p_value);

/// Why a call couldn't be made, in the engine's words. `p_where`: "function 'f' in base 'B'".
String call_error_text(const GDExtensionCallError &p_error, const String &p_where, const Variant **p_args);
/// The type of a value as an error text names it; tells freed objects apart.
String shown_type(const Variant &p_value);
/// The script functions under way, the innermost first, a line for each.
String running_functions();
void report_script_error(const String &p_text, const String &p_function, const String &p_file, int p_line);

} // namespace engine::script
