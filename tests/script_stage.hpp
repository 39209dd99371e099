// Short ways to run a piece of script and look at what it gives.
#pragma once

#include "output.h"

#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/classes/gd_script.hpp>

#include <gtest/gtest.h>

#include <string>

/// What goes to the error output while this lives.
class Captured {
	std::string text;

public:
	Captured() {
		engine::set_output_listener([this](const engine::OutputMessage &p_message) {
			if (p_message.kind != engine::OutputKind::LINE) {
				text += (p_message.text + godot::String("\n   at: ") + p_message.function + " (" + p_message.file +
						":" + godot::String::num_int64(p_message.line) + ")\n")
								.utf8()
								.get_data();
			}
		});
	}
	~Captured() { engine::set_output_listener({}); }
	const std::string &errors() const { return text; }
};

inline std::string as_text(const godot::Variant &p_value) { return p_value.stringify().utf8().get_data(); }

inline godot::Ref<godot::GDScript> compiled(const std::string &p_code) {
	godot::Ref<godot::GDScript> script;
	script.instantiate();
	script->set_source_code(godot::String::utf8(p_code.c_str()));
	EXPECT_EQ(script->reload(), godot::OK) << p_code;
	return script;
}

/// What a function with this body gives.
inline godot::Variant ran(const std::string &p_body) {
	std::string code = "static func run():\n\t";
	for (const char letter : p_body) {
		code += letter;
		code += letter == '\n' ? "\t" : "";
	}
	return compiled(code)->call("run");
}

inline godot::Variant evaluated(const std::string &p_expression) {
	return compiled("static func run():\n\treturn " + p_expression)->call("run");
}
