// What the data actions that work with text do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/data/text.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace {

// ---- String ----

struct String_ final : SCNativeAction {
	using enum SCStringAction::Operation;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_answer_store"), machine, index);
		} else if ((int64_t)SC_SETTING(action, operation) == JOIN) {
			join(machine, action, index, store_in);
		} else {
			work_on_text(machine, action, index, store_in);
		}
		machine->finish(index);
	}

private:
	static void join(SCMachineBase *machine, Object *action, int index, const StringName &store_in) {
		const StringName array_variable = SC_SETTING(action, array_variable);
		const Variant held = array_variable.is_empty() ? Variant() : machine->get_value(array_variable, Variant());
		if (held.get_type() != Variant::ARRAY) {
			action->call(SC_NAME("_warn_join_no_list"), machine, index, held);
			return;
		}
		const Array list = held;
		PackedStringArray parts;
		for (int64_t i = 0; i < list.size(); i++) {
			parts.push_back(text_of(list[i]));
		}
		machine->set_value(store_in, String(SC_SETTING(action, delimiter)).join(parts));
	}

	static void work_on_text(SCMachineBase *machine, Object *action, int index, const StringName &store_in) {
		const int64_t operation = SC_SETTING(action, operation);
		if ((operation == REPLACE || operation == FIND) && String(SC_SETTING(action, what)).is_empty()) {
			action->call(SC_NAME("_warn_nothing_to_look_for"), machine, index);
		}
		const Variant result = answer(operation, SC_SETTING(action, string), action);
		const StringName not_found_event = SC_SETTING(action, not_found_event);
		machine->set_value(store_in, result);
		if (operation == FIND && (int64_t)result < 0) {
			machine->send_event(not_found_event);
		}
	}

	static Variant answer(int64_t operation, const String &text, Object *action) {
		switch (operation) {
			case LENGTH: return text.length();
			case LEFT: return text.left(SC_SETTING(action, length));
			case RIGHT: return text.right(SC_SETTING(action, length));
			case SUBSTR: return text.substr(start(action), SC_SETTING(action, length));
			case REPLACE: {
				const String what = SC_SETTING(action, what);
				const String for_what = SC_SETTING(action, for_what);
				if (what.is_empty()) {
					return text;
				}
				return ignores_case(action) ? text.replacen(what, for_what) : text.replace(what, for_what);
			}
			case SPLIT: return Array(text.split(SC_SETTING(action, delimiter), SC_SETTING(action, allow_empty)));
			case TO_UPPER: return text.to_upper();
			case TO_LOWER: return text.to_lower();
			case STRIP_EDGES: return text.strip_edges();
			case FIND: {
				const String what = SC_SETTING(action, what);
				if (what.is_empty()) {
					return -1;
				}
				return ignores_case(action) ? text.findn(what, start(action)) : text.find(what, start(action));
			}
			default: return text;
		}
	}

	static int64_t start(Object *action) { return std::max<int64_t>(SC_SETTING(action, from), 0); }
	static bool ignores_case(Object *action) { return SC_SETTING(action, ignore_case); }
};

// ---- Format String ----

struct BuildString final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		machine->set_value(store_in, fill_in(SC_SETTING(action, text), machine, machine_target(machine), Dictionary()));
	}
};

// ---- String To Number ----

struct StringToNumber final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_number_store"), machine, index);
			return;
		}
		const Variant held = machine->get_value(store_in, Variant());
		if (!is_number(held) && !is_null_or_freed(held)) {
			action->call(SC_NAME("_warn_store_not_a_number"), machine, index, held);
			return;
		}
		Dictionary memory = machine->slot(index);
		if (const std::optional<double> number = first_number(SC_SETTING(action, text))) {
			memory[SC_NAME("no_number")] = false;
			store(machine, store_in,
					held.get_type() == Variant::INT ? Variant(whole_number(*number)) : Variant(*number));
		} else if (!(bool)memory.get(SC_NAME("no_number"), false)) {
			// Said once, until there is a number again.
			memory[SC_NAME("no_number")] = true;
			const StringName event = SC_SETTING(action, not_a_number_event);
			if (event.is_empty()) {
				action->call(SC_NAME("_warn_no_number"), machine, index);
			} else {
				machine->send_event(event);
			}
		}
	}

private:
	/// It begins at the first digit, or at the point and the sign right before that.
	static std::optional<double> first_number(const String &text) {
		const std::u32string_view letters(text.ptr(), (size_t)text.length());
		size_t begin = letters.find_first_of(U"0123456789");
		if (begin == letters.npos) {
			return std::nullopt;
		}
		if (begin > 0 && letters[begin - 1] == '.') {
			begin--;
		}
		if (begin > 0 && (letters[begin - 1] == '-' || letters[begin - 1] == '+')) {
			begin--;
		}
		return text.substr((int64_t)begin).to_float();
	}
};

// ---- Format Time ----

struct FormatTime final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		const Variant seconds = machine->get_value(SC_SETTING(action, seconds_variable), Variant());
		if (!is_number(seconds)) {
			action->call(SC_NAME("_warn_not_a_number"), machine, index);
			return;
		}
		const auto style = (SCFormatTimeAction::Style)(int64_t)SC_SETTING(action, style);
		machine->set_value(store_in, SCFormatTimeAction::written(seconds, style, SC_SETTING(action, with_sign)));
	}
};

Variant format_time_written_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 3, String());
	const auto style = (SCFormatTimeAction::Style)(int64_t)p_arguments[1];
	return SCFormatTimeAction::written(p_arguments[0], style, p_arguments[2]);
}

} // namespace

SC_NATIVES(data_text) {
	register_native_action<String_>("string");
	register_native_action<BuildString>("build_string");
	register_native_action<StringToNumber>("string_to_number");
	register_native_action<FormatTime>("format_time");
	register_native_helper("format_time_written", &format_time_written_helper);
}
