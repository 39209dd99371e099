// Reading, parsing and keeping formulas; see the header.
#include "kinds/data/formula.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/unloading.h"

#include <godot_cpp/classes/input.hpp>

#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

static const char *const placeholder = "_braced_";

// ---- What a text says ----

static bool is_figure(char32_t p_letter) { return p_letter >= '0' && p_letter <= '9'; }

static bool belongs_to_word(char32_t p_letter) {
	return is_figure(p_letter) || p_letter == '_' || (p_letter >= 'a' && p_letter <= 'z') ||
			(p_letter >= 'A' && p_letter <= 'Z') || p_letter >= 0x80;
}

/// Where quoted text that begins here ends; the same place when none begins here.
static int64_t end_of_quoted(const String &p_text, int64_t p_at) {
	const char32_t quote = p_text[p_at];
	if (quote != '"' && quote != '\'') {
		return p_at;
	}
	for (int64_t at = p_at + 1; at < p_text.length(); at++) {
		if (p_text[at] == quote) {
			return at + 1;
		}
		at += p_text[at] == '\\';
	}
	return p_text.length();
}

namespace {

/// Walks through the words of a formula, past quoted text and numbers with letters in them, such as 1e3.
class Words {
	const String text;
	int64_t at = 0;

public:
	String word;
	/// It stands behind a dot.
	bool is_member = false;
	bool is_called = false;

	int64_t start() const { return at - word.length(); }
	explicit Words(const String &p_text) : text(p_text) {}

	bool next() {
		is_member = false;
		while (at < text.length()) {
			const int64_t start = at;
			at = end_of_quoted(text, at);
			if (at > start) {
				continue;
			}
			if (!belongs_to_word(text[at])) {
				is_member = text[at] == '.' || (is_member && text[at] == ' ');
				at++;
				continue;
			}
			const bool is_number = is_figure(text[at]);
			while (at < text.length() && (belongs_to_word(text[at]) || (is_number && text[at] == '.'))) {
				at++;
			}
			if (!is_number) {
				word = text.substr(start, at - start);
				is_called = text.substr(at).strip_edges().begins_with("(");
				return true;
			}
		}
		return false;
	}
};

} // namespace

/// The placeholder of a name, which joins those that they stand for.
static String placeholder_of(const String &p_name, PackedStringArray &r_names) {
	if (!r_names.has(p_name)) {
		r_names.push_back(p_name);
	}
	return placeholder + String::num_int64(r_names.find(p_name));
}

/// The text with placeholders, and the names that they stand for.
static String replace_braces(const String &p_text, PackedStringArray &r_names) {
	String plain;
	int64_t copied = 0;
	for (int64_t at = 0; at < p_text.length();) {
		if (const int64_t end = end_of_quoted(p_text, at); end > at) {
			at = end;
			continue;
		}
		const int64_t close = p_text[at] == '{' ? p_text.find("}", at) : -1;
		const String name = close < 0 ? String() : p_text.substr(at + 1, close - at - 1).strip_edges();
		if (name.is_empty() || name.contains("{")) {
			at++;
			continue;
		}
		plain += p_text.substr(copied, at - copied) + placeholder_of(name, r_names);
		at = copied = close + 1;
	}
	return plain + p_text.substr(copied);
}

PackedStringArray formula_braced_names(const String &p_text) {
	PackedStringArray names;
	replace_braces(p_text, names);
	return names;
}

String formula_with_placeholders(const String &p_text) {
	PackedStringArray names;
	return replace_braces(p_text, names);
}

/// Words that never name a variable.
static bool is_reserved(const String &p_word) {
	static constexpr const char *reserved[] = {
			"true", "false", "null", "PI", "TAU", "INF", "NAN", "and", "or", "not", "in", "delta"};
	for (const char *each : reserved) {
		if (p_word == each) {
			return true;
		}
	}
	return p_word.begins_with(placeholder);
}

PackedStringArray formula_plain_names(const String &p_text) {
	PackedStringArray names;
	for (Words words(p_text); words.next();) {
		if (!words.is_member && !words.is_called && !is_reserved(words.word) && !names.has(words.word)) {
			names.push_back(words.word);
		}
	}
	return names;
}

/// The engine takes some names for its functions, such as round and min, also where nobody calls them. They get placeholders
/// as if they stood in braces.
static String replace_names_of_functions(const String &p_plain, PackedStringArray &r_names) {
	Ref<Expression> alone;
	alone.instantiate();
	String plain;
	int64_t copied = 0;
	for (Words words(p_plain); words.next();) {
		if (!words.is_member && !words.is_called && !is_reserved(words.word) &&
				alone->parse(words.word, PackedStringArray({words.word})) != OK) {
			plain += p_plain.substr(copied, words.start() - copied) + placeholder_of(words.word, r_names);
			copied = words.start() + words.word.length();
		}
	}
	return plain + p_plain.substr(copied);
}

PackedStringArray formula_variables(const String &p_text) {
	PackedStringArray braced;
	PackedStringArray names = formula_plain_names(replace_braces(p_text, braced));
	names.append_array(braced);
	return names;
}

bool formula_says_delta(const String &p_text) {
	// Where it stands in quoted text it counts too: an input that nobody reads does no harm.
	constexpr int64_t length = 5;
	for (int64_t at = p_text.find("delta"); at >= 0; at = p_text.find("delta", at + length)) {
		const bool goes_on = at + length < p_text.length() && belongs_to_word(p_text[at + length]);
		if (!goes_on && (at == 0 || (!belongs_to_word(p_text[at - 1]) && p_text[at - 1] != '.'))) {
			return true;
		}
	}
	return false;
}

// ---- Parsing ----

/// Null when it can't be read; then r_error says why.
static Ref<Expression> parse(const String &p_plain, const PackedStringArray &p_inputs, String &r_error) {
	for (Words words(p_plain); words.next();) {
		if (words.word == "if" || words.word == "else") {
			r_error = "a formula cannot choose with if and else, so write choose(condition, when true, when false), "
					  "such as choose(health < 30, 2, 1)";
			return Ref<Expression>();
		}
	}
	Ref<Expression> expression;
	expression.instantiate();
	if (expression->parse(p_plain, p_inputs) != OK) {
		r_error = expression->get_error_text();
		return Ref<Expression>();
	}
	// The engine stops where the first value ends and passes over the rest, unless brackets go around the whole.
	if (expression->parse("(" + p_plain + ")", p_inputs) != OK) {
		r_error = "it goes on where it should end. Write a sign such as + between two values, a point in a number like "
				  "1.5, and a name with a space in braces, like {time left}";
		return Ref<Expression>();
	}
	return expression;
}

String formula_error(const String &p_plain, const PackedStringArray &p_inputs) {
	String error;
	parse(p_plain, p_inputs, error);
	return error;
}

// ---- Keeping ----

namespace {

/// What one text says, whatever machine runs it.
struct Formula {
	/// What a name stands for when there is no such variable.
	enum Otherwise { NOTHING, HELPERS, DELTA };

	struct Input {
		StringName variable;
		/// Its name in the text that the engine reads.
		String written;
		Otherwise otherwise;
	};

	/// The formula as the engine read it for some of the inputs.
	struct Parsed {
		Ref<Expression> expression;
		/// Why there is none.
		String error;
	};

	String plain;
	std::vector<Input> inputs;
	/// Such as enemy.get_health().
	bool calls_methods = false;
	/// By the inputs that are left to the helpers, one bit for each.
	std::unordered_map<uint64_t, Parsed> parsed;

	explicit Formula(const String &p_text) {
		// So many names can be told apart in the bits of a number. Further ones are nothing when they are missing.
		constexpr size_t MOST_FOR_HELPERS = 60;
		PackedStringArray braced;
		plain = replace_names_of_functions(replace_braces(p_text, braced), braced);
		for (Words words(plain); words.next();) {
			calls_methods |= words.is_member && words.is_called;
		}
		for (const String &name : formula_plain_names(plain)) {
			inputs.push_back({name, name, inputs.size() < MOST_FOR_HELPERS ? HELPERS : NOTHING});
		}
		for (int64_t i = 0; i < braced.size(); i++) {
			inputs.push_back({braced[i], placeholder + String::num_int64(i), NOTHING});
		}
		if (formula_says_delta(plain)) {
			inputs.push_back({"delta", "delta", DELTA});
		}
	}

	const Parsed &parsed_without(uint64_t p_missing) {
		const auto [place, is_new] = parsed.try_emplace(p_missing);
		Parsed &made = place->second;
		if (is_new) {
			PackedStringArray names;
			for (size_t i = 0; i < inputs.size(); i++) {
				const bool is_missing = inputs[i].otherwise == HELPERS && (p_missing >> i & 1);
				names.push_back(is_missing ? String() : inputs[i].written);
			}
			made.expression = parsed_formula(plain, names);
			if (made.expression.is_null()) {
				made.error = formula_error(plain, names);
			}
		}
		return made;
	}
};

struct TextHash {
	size_t operator()(const String &p_text) const { return (size_t)p_text.hash(); }
};
template <typename T>
using TextTable = std::unordered_map<String, T, TextHash>;

/// What was found for a text that lies in one place in memory. While the text is held, no other can lie there.
struct Recent {
	String text;
	std::shared_ptr<Formula> formula;
};

struct Kept {
	std::array<Recent, 256> recent;
	TextTable<std::shared_ptr<Formula>> formulas;
	TextTable<Ref<Expression>> expressions;
	Variant helpers;
};

} // namespace

static std::unique_ptr<Kept> all_kept;

static Kept &kept() {
	if (!all_kept) {
		all_kept = std::make_unique<Kept>();
	}
	return *all_kept;
}

SC_AT_UNLOADING(formulas) { all_kept.reset(); }

/// What the table holds for the text, made when it holds nothing yet.
template <typename T, typename F>
static T kept_in(TextTable<T> &r_table, const String &p_text, F &&p_make) {
	// A game has far fewer formulas, unless it makes them up as it runs.
	constexpr size_t MOST = 512;
	const auto found = r_table.find(p_text);
	if (found != r_table.end()) {
		return found->second;
	}
	if (r_table.size() >= MOST) {
		r_table.clear();
	}
	const T made = p_make();
	r_table[p_text] = made;
	return made;
}

/// Looks at where the text lies first, and only when it is new there at its letters.
static Formula &formula_of(const String &p_text) {
	// Places are multiples of 16.
	Recent &recent = kept().recent[(uintptr_t)p_text.ptr() / 16 % kept().recent.size()];
	if (!recent.formula || recent.text.ptr() != p_text.ptr()) {
		recent = {p_text, kept_in(kept().formulas, p_text, [&] { return std::make_shared<Formula>(p_text); })};
	}
	return *recent.formula;
}

Ref<Expression> parsed_formula(const String &p_plain, const PackedStringArray &p_inputs) {
	return kept_in(kept().expressions, p_plain + String("|") + String(",").join(p_inputs), [&] {
		String error;
		return parse(p_plain, p_inputs, error);
	});
}

static SCAddonScript helpers_script("calculate_helpers.gd");

Object *formula_helpers() {
	Variant &helpers = kept().helpers;
	if (!live_object(helpers)) {
		helpers = helpers_script.call(SC_NAME("new"));
	}
	return live_object(helpers);
}

// ---- Working out ----

/// Puts nothing in place of an object that is gone, also in copies of lists and tables, however deep it lies in them: the
/// engine would call its methods, and crash. Tells whether there was any.
static bool drop_gone_objects(Variant &r_value, int p_depth = 0) {
	// Lists that hold themselves have no end.
	constexpr int DEEPEST = 8;
	if (r_value.get_type() == Variant::OBJECT && !live_object(r_value)) {
		r_value = Variant();
		return true;
	}
	bool any = false;
	if (r_value.get_type() == Variant::ARRAY && p_depth < DEEPEST) {
		const Array list = r_value;
		Array copy;
		for (int64_t i = 0; i < list.size(); i++) {
			Variant held = list[i];
			if (drop_gone_objects(held, p_depth + 1)) {
				copy = any ? copy : list.duplicate();
				copy[i] = held;
				any = true;
			}
		}
		if (any) {
			r_value = copy;
		}
	} else if (r_value.get_type() == Variant::DICTIONARY) {
		const Dictionary table = r_value;
		Variant values = table.values();
		any = drop_gone_objects(values, p_depth);
		if (any) {
			Dictionary copy = table.duplicate();
			const Array keys = table.keys();
			const Array kept = values;
			for (int64_t i = 0; i < keys.size(); i++) {
				copy[keys[i]] = kept[i];
			}
			r_value = copy;
		}
	}
	return any;
}

SCFormulaAnswer work_out_formula(const String &p_text, const SCVariableLookup &p_variables, double p_delta) {
	Formula &formula = formula_of(p_text);
	Array values;
	values.resize((int64_t)formula.inputs.size());
	uint64_t missing = 0;
	for (size_t i = 0; i < formula.inputs.size(); i++) {
		const Formula::Input &input = formula.inputs[i];
		Variant &value = values[(int64_t)i];
		if (p_variables(input.variable, value)) {
			if (formula.calls_methods) {
				drop_gone_objects(value);
			}
			continue;
		}
		if (input.otherwise == Formula::HELPERS) {
			missing |= 1ull << i;
		} else if (input.otherwise == Formula::DELTA) {
			value = p_delta;
		}
	}
	const Formula::Parsed &parsed = formula.parsed_without(missing);
	if (parsed.expression.is_null()) {
		return {SCFormulaAnswer::CANNOT_READ, Variant(), parsed.error};
	}
	// A formula can call methods that work out others, so the kept ones may be gone before it ends.
	const Ref<Expression> expression = parsed.expression;
	const Variant value = expression->execute(values, formula_helpers(), false);
	if (expression->has_execute_failed()) {
		return {SCFormulaAnswer::COULD_NOT, Variant(), expression->get_error_text()};
	}
	return {SCFormulaAnswer::WORKED_OUT, value, String()};
}
