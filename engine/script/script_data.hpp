// What a Script object keeps.
#pragma once

#include "script/program.hpp"

#include <godot_cpp/classes/gd_script.hpp>

namespace engine::script {

struct ScriptData {
	String source;
	std::shared_ptr<ClassCode> code;
	/// Objects that have this script now.
	int instances = 0;

	static ScriptData &of(const Script &p_script) { return *p_script.data; }
};

/// Reads and compiles the script's text. Errors go to the error output.
Error compile_script(GDScript &r_script, const String &p_path);

} // namespace engine::script
