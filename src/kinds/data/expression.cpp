// The Expression kind; see the header.
#include "kinds/data/expression.h"

#include "kinds/data/formula.h"

void SCExpressionAction::_bind_methods() {
	using K = SCExpressionAction;
	about<K>("Work out a formula and keep the answer in a variable, for example speed * 2 + boost, "
			 "clamp(health - damage, 0, 100) or (target - here).normalized() * speed. Write the machine's variables by "
			 "their names. For the everyday sums Math, Vector and Set Variable do the same one step at a time, but a "
			 "formula says it in one line. Angles are in degrees with sine(), cosine(), tangent() and angle_of(x, y). "
			 "Godot's own sin() and cos() also work and take radians. Numbers, Vectors (Vector2(1, 2), "
			 "Vector3(0, 1, 0)), true and false, text in quotes, and Godot's functions such as min, max, clamp, lerp, "
			 "abs, floor, round and randf_range can all be used.");
	setting<&K::formula>(
			"The formula. A variable is written by its name, or in braces as Set Text writes them, like {time left}. A "
			"name with a space in it needs the braces. Whole numbers divide to whole numbers, 7 / 10 is 0. Write "
			"1.0 * 7 / 10 for 0.7. Both sides of and and or are always worked out, so list.size() > 0 and list[0] == 3 "
			"fails while the list is empty. Ask for its size in a state before.");
	setting<&K::store_in>("The variable the answer goes into.");

	ClassDB::bind_method(D_METHOD("_warn_no_formula", "m", "index"), &K::_warn_no_formula);
	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
	ClassDB::bind_method(D_METHOD("_warn_cannot_read", "m", "index", "wrong"), &K::_warn_cannot_read);
	ClassDB::bind_method(D_METHOD("_warn_could_not", "m", "index", "error"), &K::_warn_could_not);
	ClassDB::bind_method(D_METHOD("_warn_wrong_kind", "m", "index", "answer", "now"), &K::_warn_wrong_kind);
	ClassDB::bind_method(D_METHOD("answer_with", "design"), &K::answer_with);
	ClassDB::bind_static_method("SCExpressionAction", D_METHOD("braced_names", "text"), &formula_braced_names);
	ClassDB::bind_static_method("SCExpressionAction", D_METHOD("plain_formula", "text"), &formula_with_placeholders);
	ClassDB::bind_static_method("SCExpressionAction", D_METHOD("error_in", "text", "names"), &formula_error);
	ClassDB::bind_static_method("SCExpressionAction", D_METHOD("names_used", "text"), &formula_plain_names);
}

Variant SCExpressionAction::answer_with(const Ref<SCMachineTemplate> &design) const {
	if (design.is_null()) {
		return Variant();
	}
	const auto starting_value = [&design](const StringName &p_name, Variant &r_value) {
		const SCMachineVariable *variable = SCMachineVariable::find_in(design->variables, p_name);
		if (variable) {
			r_value = variable->default_value;
		}
		return variable != nullptr;
	};
	return work_out_formula(formula, starting_value, 1.0 / 60).value;
}

String SCExpressionAction::_summary() const {
	return vformat("%s = %s", name_or_pick_one(store_in), formula.strip_edges().is_empty() ? not_picked() : formula);
}

PackedStringArray SCExpressionAction::_variables_read() const { return formula_variables(formula); }

// ---- Warnings ----

void SCExpressionAction::_warn_no_formula(SCMachineBase *m, int index) {
	complain(m, index, " has no formula to work out, so nothing changed. Write one beside Formula, such as speed * 2.");
}

void SCExpressionAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, "no variable is picked to put the answer in, so it was lost. Pick one beside Store In.");
}

void SCExpressionAction::_warn_cannot_read(SCMachineBase *m, int index, const String &wrong) {
	complain(m, index, " cannot read its formula \"%s\": %s", formula, wrong);
}

void SCExpressionAction::_warn_could_not(SCMachineBase *m, int index, const String &error) {
	complain(m, index, " could not work out \"%s\": %s", formula, error);
}

void SCExpressionAction::_warn_wrong_kind(SCMachineBase *m, int index, const Variant &answer, const Variant &now) {
	const String held = kind_in_words(now);
	complain(m, index,
			"\"%s\" gives %s, and %s holds %s, so it was not changed. Make the formula give %s, or store it in a "
			"variable of that kind.",
			formula, kind_in_words(answer), store_in, held, held);
}
