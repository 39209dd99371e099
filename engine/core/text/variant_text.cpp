// The reader goes through the text once: characters make tokens, tokens make values. What begins
// with a word, such as `Vector2(...)` or `ExtResource(...)`, has a function of its own.
#include "core/text/variant_text.hpp"
#include "core/containers.hpp"
#include "core/text/letters.hpp"
#include "core/text/number_rows.hpp"
#include "core/text/numbers.hpp"

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <cmath>
#include <unordered_map>

using namespace godot;

namespace engine {

// While this is null, `read_reference` skips loading and reports that the resource can't be
// loaded.
Variant (*load_resource_for_text)(const String &p_path) = nullptr;

// Tokens.

bool TextReader::fail(const String &p_error) {
	// The first error is kept, as it is closest to the cause; callers further out may add theirs
	// on the way back. The result is false in each case, so that a reader can write `return
	// fail(...)`.
	if (error.is_empty()) {
		error = p_error;
	}
	return false;
}

void TextReader::skip_blanks() {
	for (; at < text.size() && (text[at] <= ' ' || text[at] == ';'); at++) {
		if (text[at] == ';') {
			// Stops on the line break, so that it is counted below. A comment in the last line may
			// have none; then the last character is taken, and the loop's step ends the text.
			at = std::min(text.find(U'\n', at), text.size() - 1);
		}
		line += text[at] == '\n';
	}
}

/// Reads what stands between quotation marks; `at` is behind the first one.
bool TextReader::read_text(Variant &r_value) {
	static constexpr TextView LETTERS = U"btnfr";
	static constexpr TextView MEANT = U"\b\t\n\f\r";
	String made;
	while (true) {
		// Everything up to the next quotation mark or backslash is taken over in one piece. Texts
		// may run over several lines, so the breaks in it are counted for `line`.
		const size_t stop = text.find_first_of(U"\"\\", at);
		if (stop == TextView::npos) {
			return fail("Unterminated string");
		}
		const TextView part = text.substr(at, stop - at);
		line += std::count(part.begin(), part.end(), U'\n');
		TextAccess::append(made, part);
		at = stop + 1;
		if (text[stop] == '"') {
			r_value = made;
			return true;
		}
		const char32_t letter = peek();
		if (!letter) {
			return fail("Unterminated string");
		}
		at++;
		if (letter == 'u' || letter == 'U') {
			char32_t code = 0;
			// A small "u" is followed by exactly four hexadecimal digits, a capital one by six.
			for (int digits = letter == 'u' ? 4 : 6; digits > 0; digits--, at++) {
				const int digit = hex_value(peek());
				if (digit < 0) {
					return fail("Malformed hex constant in string");
				}
				code = code * 16 + digit;
			}
			// Two halves of one character, as JSON writes those beyond the first 65,536.
			const int64_t last = made.length() - 1;
			if (code >= 0xDC00 && code < 0xE000 && last >= 0 && (made.ptr()[last] & 0xFFFFFC00) == 0xD800) {
				// The first half was added as a character of its own and is now overwritten by the
				// whole: D83D and DE00 make 0x10000 + 0xF400 + 0x200, which is 0x1F600. A half
				// without its partner stays as it is.
				made[last] = 0x10000 + ((made.ptr()[last] - 0xD800) << 10) + (code - 0xDC00);
			} else {
				made += code;
			}
			continue;
		}
		// The place in LETTERS is the place in MEANT, so both must keep the same order. Other
		// letters stand for themselves, which covers the escaped quotation mark and backslash.
		const size_t known = LETTERS.find(letter);
		line += letter == '\n';
		made += known == TextView::npos ? letter : MEANT[known];
	}
}

void TextReader::read_number(Token &r_token) {
	const size_t start = at;
	bool real = false;
	// The first character, a digit or a minus, was checked by `read_token` and is stepped over. It
	// therefore doesn't count for `real`: "-5" stays an integer, while "1e3" and "-.5" become
	// floats.
	for (at++; at < text.size(); at++) {
		const char32_t c = text[at];
		// A sign belongs to the number directly behind an "e"; elsewhere it ends the number, as in
		// "1-2".
		const bool exponent_sign = (c == '-' || c == '+') && (text[at - 1] == 'e' || text[at - 1] == 'E');
		if (!is_digit(c) && c != '.' && c != 'e' && c != 'E' && !exponent_sign) {
			break;
		}
		real |= !is_digit(c);
	}
	const String digits = engine::text(text.substr(start, at - start));
	r_token.kind = Token::VALUE;
	r_token.value = real ? Variant(digits.to_float()) : Variant(digits.to_int());
}

bool TextReader::read_token(Token &r_token) {
	// A token is a finished VALUE, a WORD or a punctuation mark, whose kind is the character
	// itself. Kind 0 is the end of the text.
	skip_blanks();
	const char32_t c = peek();
	const auto take_word = [&] {
		const size_t start = at;
		// The comparison with 128 keeps words to ASCII, whatever else `is_word` lets through.
		while (peek() < 128 && is_word(peek())) {
			at++;
		}
		return engine::text(text.substr(start, at - start));
	};
	if (c == '"') {
		at++;
		r_token.kind = Token::VALUE;
		return read_text(r_token.value);
	}
	if ((c == '&' || c == '@') && peek(1) == '"') {
		at += 2;
		r_token.kind = Token::VALUE;
		if (!read_text(r_token.value)) {
			return false;
		}
		// `read_text` leaves a String, which the mark before the quotation turns into a name.
		r_token.value = StringName(r_token.value.operator String());
		return true;
	}
	if (c == '#') {
		at++;
		r_token.kind = Token::VALUE;
		r_token.value = Color::html(take_word());
		return true;
	}
	if (is_digit(c) || (c == '-' && is_digit(peek(1))) || (c == '-' && peek(1) == '.')) {
		read_number(r_token);
		return true;
	}
	// The number test above needs a digit or a point behind the minus, so this one gets past it.
	// Without the minus, `inf` is an ordinary word for `read_word`.
	if (c == '-' && text.substr(at).starts_with(U"-inf")) {
		at += 4;
		r_token.kind = Token::VALUE;
		r_token.value = -INFINITY;
		return true;
	}
	if (is_ascii_alphabet_char(c) || c == '_') {
		r_token.kind = Token::WORD;
		r_token.value = take_word();
		return true;
	}
	if (c && TextView(U"{}[]():,.=").find(c) == TextView::npos) {
		return fail("Unexpected character \"" + String::chr(c) + "\"");
	}
	r_token.kind = c;
	// At the end of the text `at` stays where it is, so reading again gives the same end token.
	at += c != 0;
	return true;
}

bool TextReader::expect(char32_t p_kind) {
	Token token;
	// The token is used up even if it is the wrong one. Where something else may follow, `next_is`
	// has to be asked first, because it leaves other characters in place.
	if (!read_token(token)) {
		return false;
	}
	return token.kind == p_kind || fail("Expected '" + String::chr(p_kind) + "'");
}

/// Takes the punctuation mark if it is the next thing.
bool TextReader::next_is(char32_t p_kind) {
	skip_blanks();
	const bool found = peek() == p_kind;
	at += found;
	return found;
}

// Tags and assignments.

TextReader::Item TextReader::next() {
	String target;
	while (true) {
		// Blanks are skipped before each character, so those within an unquoted name are lost: `a
		// b = 1` assigns to "ab".
		skip_blanks();
		const char32_t c = peek();
		if (!c) {
			// The text may end between two items, but not after a name that still waits for its
			// value.
			return target.is_empty() ? END : (fail("Expected a value for \"" + target + "\""), FAULT);
		}
		at++;
		// A bracket opens a tag only while no name has begun; later it is part of the name.
		if (c == '[' && target.is_empty()) {
			return read_tag() ? TAG : FAULT;
		}
		if (c == '=') {
			// `name` and `value` are overwritten by the next item, so a caller has to use them
			// before it calls `next` again.
			name = target;
			return read_value(value) ? ASSIGNMENT : FAULT;
		}
		if (c == '"') {
			Variant quoted;
			if (!read_text(quoted)) {
				return FAULT;
			}
			// A quoted name replaces what was collected before it, and may itself contain blanks,
			// brackets or "=".
			target = quoted;
		} else {
			target += c;
		}
	}
}

bool TextReader::read_tag() {
	Token word;
	if (!read_token(word)) {
		return false;
	}
	if (word.kind != Token::WORD) {
		return fail("Expected identifier (tag name)");
	}
	name = word.value;
	// A new Dictionary, not a cleared one: copies share their content, so clearing would also
	// empty the fields that a caller kept from the last tag.
	fields = Dictionary();
	while (!next_is(']')) {
		if (!read_token(word)) {
			return false;
		}
		if (word.kind != Token::WORD && word.kind != Token::VALUE) {
			return fail("Expected identifier or ']' in tag \"" + name + "\"");
		}
		Variant field;
		if (!expect('=') || !read_value(field)) {
			return false;
		}
		// A field that is given twice keeps the last value.
		fields[word.value] = field;
	}
	return true;
}

// Values.

bool TextReader::read_value(Variant &r_value) {
	Token first;
	return read_token(first) && read_from(first, r_value);
}

bool TextReader::read_from(const Token &p_first, Variant &r_value) {
	// Nested values come back here through `read_list`, `read_table` and `read_word`, and each
	// level uses the call stack. The limit ends this before the depth is raised, so that raising
	// and lowering stay in balance.
	if (depth >= DEEPEST_VALUE) {
		return fail("Value is nested too deeply");
	}
	depth++;
	bool read = true;
	if (p_first.kind == Token::VALUE) {
		r_value = p_first.value;
	} else if (p_first.kind == Token::WORD) {
		read = read_word(p_first.value, r_value);
	} else if (p_first.kind == '[') {
		Array list;
		read = read_list(']', list);
		r_value = list;
	} else if (p_first.kind == '{') {
		Dictionary table;
		read = read_table(table);
		r_value = table;
	} else {
		// Kind 0 is the end of the text and has no character to show.
		read = fail(p_first.kind ? "Expected value, got '" + String::chr(p_first.kind) + "'"
								 : String("Unexpected end of the text"));
	}
	depth--;
	return read;
}

bool TextReader::read_list(char32_t p_end, Array &r_list) {
	while (!next_is(p_end)) {
		Variant item;
		if (!read_value(item)) {
			return false;
		}
		r_list.push_back(item);
		// After a comma the loop asks for the end again, which allows one trailing comma: `[1, 2,
		// ]`. Without a comma nothing but the end may follow. The opening bracket was already
		// taken by the caller.
		if (!next_is(',')) {
			return expect(p_end);
		}
	}
	return true;
}

bool TextReader::read_table(Dictionary &r_table) {
	while (!next_is('}')) {
		Variant key, held;
		if (!read_value(key) || !expect(':') || !read_value(held)) {
			return false;
		}
		// A key that appears twice keeps its last value.
		r_table[key] = held;
		if (!next_is(',')) {
			return expect('}');
		}
	}
	return true;
}

static const std::unordered_map<std::u32string_view, Variant::Type> &types_by_name() {
	static const std::unordered_map<std::u32string_view, Variant::Type> types = [] {
		std::unordered_map<std::u32string_view, Variant::Type> made;
		// Starting at BOOL leaves out the type of null, which `read_word` knows as `null` and
		// `nil`.
		for (int i = Variant::BOOL; i < Variant::VARIANT_MAX; i++) {
			// The interned text lives as long as the process.
			made[view(StringName(Variant::get_type_name((Variant::Type)i)))] = (Variant::Type)i;
		}
		return made;
	}();
	return types;
}

bool TextReader::read_word(const String &p_word, Variant &r_value) {
	static const std::unordered_map<std::u32string_view, Variant> words = {{U"true", true}, {U"false", false},
			{U"null", Variant()}, {U"nil", Variant()}, {U"inf", (double)INFINITY}, {U"inf_neg", -(double)INFINITY},
			{U"nan", (double)NAN}};
	if (const auto word = words.find(view(p_word)); word != words.end()) {
		r_value = word->second;
		return true;
	}
	if (p_word == "ExtResource" || p_word == "SubResource" || p_word == "Resource") {
		return read_reference(p_word, r_value);
	}
	// Object, Array and Dictionary are names of Variant types as well, so they have to be caught
	// before the search in `types_by_name`, which would send them to `read_built`.
	if (p_word == "Object") {
		return read_object(r_value);
	}
	if (p_word == "Array") {
		return read_typed_list(r_value);
	}
	if (p_word == "Dictionary") {
		return read_typed_table(r_value);
	}
	const auto type = types_by_name().find(view(p_word));
	if (type == types_by_name().end()) {
		return fail("Unexpected identifier '" + p_word + "'");
	}
	return read_built(type->second, r_value);
}

bool TextReader::read_reference(const String &p_kind, Variant &r_value) {
	Array arguments;
	if (!expect('(') || !read_list(')', arguments)) {
		return false;
	}
	if (arguments.is_empty()) {
		return fail("Expected the name of a resource in " + p_kind + "()");
	}
	// The owner of the reader is asked first, for all three kinds. If it is absent or declines,
	// only `Resource` can still be loaded here.
	if (reference && reference(p_kind, arguments, r_value)) {
		return true;
	}
	if (p_kind != "Resource") {
		return fail("Can't find " + p_kind + " \"" + arguments[0].stringify() + "\"");
	}
	// `Resource("uid://...", "res://...")`: the path is what the text's writer saw, so it is tried first.
	for (int64_t i = arguments.size() - 1; i >= 0 && load_resource_for_text; i--) {
		r_value = load_resource_for_text(arguments[i]);
		// A path that loads nothing leaves no object, and the argument before it is tried.
		if (r_value.get_validated_object()) {
			return true;
		}
	}
	return fail("Can't load resource at path: \"" + arguments[arguments.size() - 1].stringify() + "\"");
}

/// `Object(Node,"name":"Door")`
bool TextReader::read_object(Variant &r_value) {
	Token word;
	if (!expect('(') || !read_token(word)) {
		return false;
	}
	// Anything but a word leaves the name empty, and the check below refuses it.
	const StringName class_name = word.kind == Token::WORD ? word.value.operator StringName() : StringName();
	if (!ClassDB::can_instantiate(class_name)) {
		return fail("Can't instantiate Object() of type '" + class_name + "'");
	}
	// `r_value` holds the object from here on, which keeps a reference-counted one alive while its
	// properties are set.
	r_value = ClassDB::instantiate(class_name);
	Object *object = r_value.get_validated_object();
	while (!next_is(')')) {
		Variant property, held;
		if (!expect(',')) {
			return false;
		}
		if (next_is(')')) {
			break;
		}
		if (!read_value(property) || !expect(':') || !read_value(held)) {
			return false;
		}
		// Properties are set one by one in the order of the text, so a setter sees what the
		// earlier ones left.
		object->set(property, held);
	}
	return true;
}

// Typed lists and tables: `Array[int]([1, 2])`, `Dictionary[StringName, Resource]({...})`.

bool TextReader::read_element_type(ElementType &r_type) {
	Token word;
	if (!read_token(word)) {
		return false;
	}
	if (word.kind != Token::WORD) {
		return fail("Expected type identifier");
	}
	const String name = word.value;
	const bool refers = name == "ExtResource" || name == "SubResource" || name == "Resource";
	skip_blanks();
	if (refers && peek() == '(') {
		if (!read_reference(name, r_type.script)) {
			return false;
		}
		Object *script = r_type.script.get_validated_object();
		if (!script || !script->has_method("get_instance_base_type")) {
			return fail("The type of the elements is no script");
		}
		r_type.type = Variant::OBJECT;
		r_type.class_name = script->call("get_instance_base_type");
	} else if (const auto type = types_by_name().find(view(name)); type != types_by_name().end()) {
		r_type.type = type->second;
	} else if (name != "Variant") {
		// Names that are no Variant type are taken as classes without a check. For "Variant"
		// nothing is set, and `r_type` keeps its initial values.
		r_type.type = Variant::OBJECT;
		r_type.class_name = name;
	}
	return true;
}

bool TextReader::read_typed_list(Variant &r_value) {
	ElementType type;
	Array items;
	// The parts are read in the order of the text, and the first that fails ends the chain with
	// its own error.
	if (!expect('[') || !read_element_type(type) || !expect(']') || !expect('(') || !expect('[') ||
			!read_list(']', items) || !expect(')')) {
		return false;
	}
	Array list;
	// The type is set while the list is still empty; `assign` then brings in the elements, which
	// were read without a type.
	list.set_typed((uint32_t)type.type, type.class_name, type.script);
	list.assign(items);
	r_value = list;
	return true;
}

bool TextReader::read_typed_table(Variant &r_value) {
	ElementType key, held;
	Dictionary items;
	if (!expect('[') || !read_element_type(key) || !expect(',') || !read_element_type(held) || !expect(']') ||
			!expect('(') || !expect('{') || !read_table(items) || !expect(')')) {
		return false;
	}
	Dictionary table;
	// As with lists, the types come before the content.
	table.set_typed((uint32_t)key.type, key.class_name, key.script, (uint32_t)held.type, held.class_name, held.script);
	table.assign(items);
	r_value = table;
	return true;
}

// Values that are built from numbers.

static PackedByteArray bytes_from_base64(const String &p_text) {
	static constexpr TextView DIGITS = U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
	PackedByteArray bytes;
	uint32_t bits = 0;
	int count = 0;
	for (const char32_t c : view(p_text)) {
		const size_t digit = DIGITS.find(c);
		// The padding "=" is no digit and ends the reading, as does any other foreign character.
		if (digit == TextView::npos) {
			break;
		}
		// Each digit adds six bits, and a byte is taken as soon as eight are there. "TQ==" gives
		// 19 and 16, together 1232; shifted by the four spare bits that is 77, the letter "M".
		// Bits already used drop out at the top or in the cast to a byte.
		bits = bits << 6 | (uint32_t)digit;
		count += 6;
		if (count >= 8) {
			count -= 8;
			bytes.push_back((uint8_t)(bits >> count));
		}
	}
	return bytes;
}

bool TextReader::read_built(Variant::Type p_type, Variant &r_value) {
	Array arguments;
	if (!expect('(') || !read_list(')', arguments)) {
		return false;
	}
	const Variant first = arguments.is_empty() ? Variant() : arguments[0];
	const bool is_text = first.get_type() == Variant::STRING;
	switch (p_type) {
		case Variant::NODE_PATH:
		case Variant::STRING_NAME:
			if (!is_text || arguments.size() != 1) {
				return fail("Expected string as argument for " + Variant::get_type_name(p_type) + "()");
			}
			r_value = first.operator String();
			r_value = p_type == Variant::NODE_PATH ? Variant(r_value.operator NodePath())
												   : Variant(r_value.operator StringName());
			return true;
		case Variant::PACKED_STRING_ARRAY: r_value = PackedStringArray(arguments); return true;
		// These three live only as long as the game: their text is a placeholder.
		case Variant::RID: r_value = RID(); return true;
		case Variant::CALLABLE: r_value = Callable(); return true;
		case Variant::SIGNAL: r_value = Signal(); return true;
		default: break;
	}
	// Byte arrays come in two forms: one Base64 text, or a list of numbers like the other packed
	// arrays.
	if (is_text && p_type == Variant::PACKED_BYTE_ARRAY) {
		r_value = bytes_from_base64(first);
		return true;
	}
	String wrong;
	r_value = from_numbers(p_type, arguments, wrong);
	if (!wrong.is_empty()) {
		return fail(wrong);
	}
	// Even without a message in `wrong`, a result of another type than the one asked for is
	// refused.
	return r_value.get_type() == p_type || fail("Unexpected identifier '" + Variant::get_type_name(p_type) + "'");
}

Variant text_to_variant(const String &p_text, String *r_error) {
	TextReader reader(p_text);
	Variant value;
	// One value is read, and what follows it is left unread. Null is also a proper value, so a
	// caller that must tell it from a failure has to pass `r_error`, which is written on failure
	// alone.
	if (reader.read_value(value)) {
		return value;
	}
	if (r_error) {
		*r_error = reader.error;
	}
	return Variant();
}

// Written.

namespace {

/// Zero has no sign in files, so that they don't change without a reason.
template <typename T>
String written(T p_number) {
	if constexpr (std::is_integral_v<T>) {
		return String::num_int64(p_number);
	} else {
		// The comparison holds for negative zero too, which drops its sign. `inf_neg` is a word
		// that `read_word` knows, and so are the "inf" and "nan" that come from `shortest`.
		return p_number == 0						   ? String("0")
				: std::isinf(p_number) && p_number < 0 ? String("inf_neg")
													   : shortest(p_number);
	}
}

// Collects the text in `made`. `write` watches the depth and hands over to `write_any`, whose
// lists, tables and objects call `write` again for what they hold. The callback is kept as a
// reference and has to outlive the writer.
class Writer {
	String made;
	int depth = 0;
	const WriteReference &reference;

	template <typename Part>
	void write_row(const void *p_from, size_t p_bytes, Part *) {
		// Reads the value's memory as a row of Parts, which requires that it consists of nothing
		// else: a Vector3 of three floats has 12 bytes and gives three numbers. The last parameter
		// has no name, as it merely tells the compiler the type.
		made += "(";
		for (size_t i = 0; i < p_bytes / sizeof(Part); i++) {
			made += (i ? ", " : "") + written(static_cast<const Part *>(p_from)[i]);
		}
		made += ")";
	}

	void write_numbers(const Variant &p_value) {
		const Variant::Type type = p_value.get_type();
		made += Variant::get_type_name(type);
		with_number_row(type, [&]<typename T, typename Part>(T *, Part *p_part) {
			const T value = p_value;
			write_row(&value, sizeof(T), p_part);
		});
		with_packed_numbers(type, [&]<typename T, typename Part>(T *, Part *p_part) {
			const T list = p_value;
			// An element can hold several numbers, so the size is passed in bytes: three elements
			// of two floats are 24 bytes and give six numbers. The sizeof doesn't read the
			// pointer, so an empty list is fine.
			write_row(list.ptr(), (size_t)list.size() * sizeof(*list.ptr()), p_part);
		});
	}

	void write_element_type(int64_t p_type, const StringName &p_class, const Variant &p_script) {
		// The most exact description wins: the script, then the class, then the built-in type.
		// Type 0 is written as "Variant", which `read_element_type` reads as no type at all.
		if (Object *script = p_script.get_validated_object()) {
			write_object(script);
		} else if (!p_class.is_empty()) {
			made += p_class;
		} else {
			made += p_type ? Variant::get_type_name((Variant::Type)p_type) : String("Variant");
		}
	}

	void write_list(const Array &p_list) {
		// Tells whether this list is already being written further out; then null takes its place,
		// since it would never end.
		const Walk walk(VariantAccess::identity(p_list), this);
		if (walk.goes_round) {
			made += "null";
			return;
		}
		if (p_list.is_typed()) {
			made += "Array[";
			write_element_type(p_list.get_typed_builtin(), p_list.get_typed_class_name(), p_list.get_typed_script());
			made += "](";
		}
		made += "[";
		for (int64_t i = 0; i < p_list.size(); i++) {
			made += i ? ", " : "";
			write(p_list[i]);
		}
		// A typed list has opened a parenthesis as well, which has to be closed.
		made += p_list.is_typed() ? "])" : "]";
	}

	void write_table(const Dictionary &p_table) {
		const Walk walk(VariantAccess::identity(p_table), this);
		if (walk.goes_round) {
			made += "null";
			return;
		}
		if (p_table.is_typed()) {
			made += "Dictionary[";
			write_element_type(p_table.get_typed_key_builtin(), p_table.get_typed_key_class_name(),
					p_table.get_typed_key_script());
			made += ", ";
			write_element_type(p_table.get_typed_value_builtin(), p_table.get_typed_value_class_name(),
					p_table.get_typed_value_script());
			made += "](";
		}
		const Array keys = p_table.keys();
		made += keys.is_empty() ? "{" : "{\n";
		for (int64_t i = 0; i < keys.size(); i++) {
			write(keys[i]);
			made += ": ";
			write(p_table[keys[i]]);
			// The last entry gets a line break but no comma, and an empty table stays "{}".
			made += i + 1 < keys.size() ? ",\n" : "\n";
		}
		made += p_table.is_typed() ? "})" : "}";
	}

	void write_object(Object *p_object) {
		// The caller's own name for the object comes first, then the path of a resource, and only
		// then is the object written out with its properties.
		const String known = reference && p_object ? reference(p_object) : String();
		if (!p_object || !known.is_empty()) {
			made += p_object ? known : String("null");
			return;
		}
		const String path =
				p_object->is_class("Resource") ? p_object->get("resource_path").operator String() : String();
		if (!path.is_empty()) {
			made += "Resource(\"" + path.c_escape() + "\")";
			return;
		}
		made += "Object(" + p_object->get_class();
		for (const Variant &row : p_object->get_property_list()) {
			const Dictionary property = row;
			const StringName name = property["name"];
			// Only properties marked for storage are written. Each brings its own comma in front,
			// which is what `read_object` expects after the class name.
			if (property["usage"].operator int64_t() & PROPERTY_USAGE_STORAGE) {
				made += ",\"" + String(name).c_escape() + "\":";
				// Objects have no `Walk`, so those that hold each other are ended by the depth
				// limit in `write`.
				write(p_object->get(name));
			}
		}
		made += ")";
	}

public:
	explicit Writer(const WriteReference &p_reference) : reference(p_reference) {}

	void write(const Variant &p_value) {
		if (depth >= DEEPEST_VALUE) {
			made += "null"; // A list that holds itself has no end.
			return;
		}
		depth++;
		write_any(p_value);
		depth--;
	}
	String take() { return made; }

private:
	void write_any(const Variant &p_value) {
		switch (p_value.get_type()) {
			case Variant::NIL: made += "null"; break;
			case Variant::BOOL: made += p_value.operator bool() ? "true" : "false"; break;
			case Variant::INT: made += String::num_int64(p_value); break;
			case Variant::FLOAT: {
				String number = written(p_value.operator double());
				// A float without a point would be read back as an integer, so 2.0 is written as
				// "2.0" and not "2". Forms such as "1e+20" and "inf" are no valid integers and
				// stay as they are.
				const bool whole = number.trim_prefix("-").is_valid_int();
				made += whole ? number + ".0" : number;
				break;
			}
			// Line breaks stay in a String as they are, and `read_text` takes them in. Names and
			// paths below go through `c_escape` instead.
			case Variant::STRING: made += "\"" + escape_quotes(p_value) + "\""; break;
			case Variant::STRING_NAME: made += "&\"" + p_value.operator String().c_escape() + "\""; break;
			case Variant::NODE_PATH: made += "NodePath(\"" + p_value.operator String().c_escape() + "\")"; break;
			case Variant::RID: made += "RID()"; break;
			case Variant::CALLABLE: made += "Callable()"; break;
			case Variant::SIGNAL: made += "Signal()"; break;
			// An object that has been freed arrives as null and is written as `null`.
			case Variant::OBJECT: write_object(p_value.get_validated_object()); break;
			case Variant::ARRAY: write_list(p_value); break;
			case Variant::DICTIONARY: write_table(p_value); break;
			case Variant::PACKED_STRING_ARRAY: {
				const PackedStringArray list = p_value;
				made += "PackedStringArray(";
				for (int64_t i = 0; i < list.size(); i++) {
					made += (i ? ", \"" : "\"") + list[i].c_escape() + "\"";
				}
				made += ")";
				break;
			}
			// What is left are the types made of numbers, such as vectors and packed number
			// arrays.
			default: write_numbers(p_value); break;
		}
	}
};

} // namespace

String variant_to_text(const Variant &p_value, const WriteReference &p_reference) {
	Writer writer(p_reference);
	writer.write(p_value);
	return writer.take();
}

} // namespace engine
