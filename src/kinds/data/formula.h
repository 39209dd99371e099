// Formulas as designers type them: clamp(health - {last hit}, 0, 100).
//
// A formula is written in the language of the engine's Expression, with the machine's variables by their names, or in
// braces where a name isn't a single word. The engine has to know the names of the inputs when it parses a formula, so
// every name in braces gets a placeholder, and of the other names those become inputs that stand for a variable. What
// is left belongs to the add-on's script calculate_helpers.gd, which a formula runs on.
//
// A formula that runs every frame is read and parsed once, for each choice of variables that its machines have.
#pragma once

#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>

using namespace godot;

/// Gives the value of a variable; false when there is none of that name.
using SCVariableLookup = std::function<bool(const StringName &p_name, Variant &r_value)>;

struct SCFormulaAnswer {
	enum Outcome { WORKED_OUT, CANNOT_READ, COULD_NOT };
	Outcome outcome;
	Variant value;
	/// What is wrong, for the designer.
	String error;
};

/// p_delta: what `delta` stands for, unless there is a variable of that name.
SCFormulaAnswer work_out_formula(const String &p_text, const SCVariableLookup &p_variables, double p_delta);

// ---- What a text says ----

/// The names in braces, each once.
PackedStringArray formula_braced_names(const String &p_text);
/// The text with a placeholder for each of them, as the engine can read it.
String formula_with_placeholders(const String &p_text);
/// The other names, each once, but for those of functions, of members and of the language itself.
PackedStringArray formula_plain_names(const String &p_text);
/// Every variable that a formula reads.
PackedStringArray formula_variables(const String &p_text);
bool formula_says_delta(const String &p_text);

// ---- Parsing ----

/// What keeps a text with placeholders from being parsed with these inputs, or nothing.
String formula_error(const String &p_plain, const PackedStringArray &p_inputs);
/// The parsed formula, which is kept, or null.
Ref<Expression> parsed_formula(const String &p_plain, const PackedStringArray &p_inputs);
/// What formulas run on: the functions that the add-on brings along. Null while their script can't be loaded.
Object *formula_helpers();
