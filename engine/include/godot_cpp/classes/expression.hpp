// A formula as text, worked out as often as needed.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <memory>

namespace engine::script {
// Splits the work in two: parse() gets the text and the names of the inputs, execute() their
// values. The parsed form is owned by the object and only declared here.
struct Formula;
} // namespace engine::script

namespace godot {

class Expression : public RefCounted {
	GDCLASS(Expression, RefCounted)

	std::unique_ptr<engine::script::Formula> formula;
	String error_text;
	bool execution_failed = false;

public:
	Expression();
	// Must be defined where Formula is complete, as unique_ptr cannot delete an incomplete type.
	~Expression() override;

	Error parse(const String &p_expression, const PackedStringArray &p_input_names = PackedStringArray());
	Variant execute(const Array &p_inputs = Array(), Object *p_base_instance = nullptr, bool p_show_error = true,
			bool p_const_calls_only = false);
	bool has_execute_failed() const { return execution_failed; }
	String get_error_text() const { return error_text; }

protected:
	static void _bind_methods();
};

} // namespace godot
