// The tokenizer of the script language.
#include "script/tokens.hpp"

#include "core/text/letters.hpp"

#include <string>
#include <unordered_map>

namespace engine::script {

namespace {

// Cuts script text into tokens on demand, moving one cursor, `at`, through it. `next` calls
// `read`, which settles indentation at a line start, hands out owed DEDENTs, skips blanks, and
// then picks a reader by the first character. The bracket count decides whether line ends and
// indentation matter, while the stack of indent widths decides when blocks open and close.
// `open_block` and `close_block` save and restore that state around a nested block, so they must
// be called in pairs. Faults are thrown as SyntaxError with a line number.
bool is_word_start(char32_t p_char) {
	return p_char == '_' || (p_char >= 'a' && p_char <= 'z') || (p_char >= 'A' && p_char <= 'Z') || p_char >= 0x80;
}
// Digits continue a word but don't start one: `x2` is one word, while `2x` goes to `read_number`,
// which rejects it.
bool is_word(char32_t p_char) { return is_word_start(p_char) || is_digit(p_char); }
String text_of(const std::u32string &p_text) { return String(p_text.c_str()); }

struct Keyword {
	const char *word;
	Token type;
};
constexpr Keyword KEYWORDS[] = {{"and", Token::AND}, {"as", Token::AS}, {"assert", Token::ASSERT},
		{"await", Token::AWAIT}, {"break", Token::BREAK}, {"breakpoint", Token::BREAKPOINT}, {"class", Token::CLASS},
		{"class_name", Token::CLASS_NAME}, {"const", Token::CONST}, {"continue", Token::CONTINUE},
		{"elif", Token::ELIF}, {"else", Token::ELSE}, {"enum", Token::ENUM}, {"extends", Token::EXTENDS},
		{"for", Token::FOR}, {"func", Token::FUNC}, {"if", Token::IF}, {"in", Token::IN}, {"is", Token::IS},
		{"match", Token::MATCH}, {"not", Token::NOT}, {"or", Token::OR}, {"pass", Token::PASS},
		{"preload", Token::PRELOAD}, {"return", Token::RETURN}, {"self", Token::SELF}, {"signal", Token::SIGNAL},
		{"static", Token::STATIC}, {"super", Token::SUPER}, {"var", Token::VAR}, {"void", Token::VOID},
		{"while", Token::WHILE}};

struct NameHash {
	size_t operator()(const StringName &p_name) const { return p_name.hash(); }
};

// The table is built on the first call and kept. A word that is not in it is an ordinary NAME.
Token keyword_of(const StringName &p_word) {
	static const std::unordered_map<StringName, Token, NameHash> table = [] {
		std::unordered_map<StringName, Token, NameHash> words;
		for (const Keyword &keyword : KEYWORDS) {
			words[keyword.word] = keyword.type;
		}
		return words;
	}();
	auto found = table.find(p_word);
	return found == table.end() ? Token::NAME : found->second;
}

struct Sign {
	const char *text;
	Token type;
};
/// Longer signs stand before those that they begin with.
constexpr Sign SIGNS[] = {{"**=", Token::POWER_ASSIGN}, {"<<=", Token::SHIFT_LEFT_ASSIGN},
		{">>=", Token::SHIFT_RIGHT_ASSIGN}, {"...", Token::DOT_DOT_DOT}, {"..", Token::DOT_DOT}, {"->", Token::ARROW},
		{"**", Token::POWER}, {"<<", Token::SHIFT_LEFT}, {">>", Token::SHIFT_RIGHT}, {"==", Token::EQUAL},
		{"!=", Token::NOT_EQUAL}, {"<=", Token::LESS_EQUAL}, {">=", Token::GREATER_EQUAL}, {"&&", Token::AND},
		{"||", Token::OR}, {"+=", Token::PLUS_ASSIGN}, {"-=", Token::MINUS_ASSIGN}, {"*=", Token::STAR_ASSIGN},
		{"/=", Token::SLASH_ASSIGN}, {"%=", Token::PERCENT_ASSIGN}, {"&=", Token::AMPERSAND_ASSIGN},
		{"|=", Token::PIPE_ASSIGN}, {"^=", Token::CARET_ASSIGN}, {"(", Token::PAREN_OPEN}, {")", Token::PAREN_CLOSE},
		{"[", Token::BRACKET_OPEN}, {"]", Token::BRACKET_CLOSE}, {"{", Token::BRACE_OPEN}, {"}", Token::BRACE_CLOSE},
		{",", Token::COMMA}, {";", Token::SEMICOLON}, {":", Token::COLON}, {".", Token::DOT}, {"=", Token::ASSIGN},
		{"+", Token::PLUS}, {"-", Token::MINUS}, {"*", Token::STAR}, {"/", Token::SLASH}, {"%", Token::PERCENT},
		{"~", Token::TILDE}, {"&", Token::AMPERSAND}, {"|", Token::PIPE}, {"^", Token::CARET}, {"!", Token::BANG},
		{"<", Token::LESS}, {">", Token::GREATER}};

} // namespace

String TokenData::shown() const {
	switch (type) {
		case Token::END: return "end of file";
		case Token::NEWLINE: return "end of line";
		case Token::INDENT: return "indent";
		case Token::DEDENT: return "end of block";
		case Token::LITERAL: return "literal";
		case Token::NODE: return "node path";
		case Token::ANNOTATION: return "\"@" + String(name) + "\"";
		default: break;
	}
	// The word comes before the sign table because `and` and `&&` share a type: the keyword has a
	// name and is shown as written, the sign has none and is found below.
	if (!name.is_empty()) {
		return "\"" + String(name) + "\"";
	}
	for (const Sign &sign : SIGNS) {
		if (sign.type == type) {
			return "\"" + String(sign.text) + "\"";
		}
	}
	return "token";
}

// Remembers whether the token just read can end a value, for the next call to `read` to use. After
// `a` or `)` a `%` is the remainder sign; after `=` or `(` it can begin a node path such as
// `%Name`. It is set after reading, as `read` still needs the answer for the token before.
TokenData Tokens::next() {
	TokenData token = read();
	switch (token.type) {
		case Token::NAME:
		case Token::LITERAL:
		case Token::NODE:
		case Token::SELF:
		case Token::PAREN_CLOSE:
		case Token::BRACKET_CLOSE:
		case Token::BRACE_CLOSE: after_operand = true; break;
		default: after_operand = false; break;
	}
	return token;
}

// Looks ahead on a cursor of its own, so nothing is consumed. The end of the text counts as a line
// end.
bool Tokens::line_ends_here() const {
	const char32_t *ahead = at;
	while (ahead < end && (*ahead == ' ' || *ahead == '\t' || *ahead == '\r')) {
		ahead++;
	}
	return ahead == end || *ahead == '\n' || *ahead == '#';
}

void Tokens::open_block() {
	// Keeps the outer bracket count and the number of indent levels. That number is the floor
	// below which dedents inside the block don't pop.
	blocks.push_back({brackets, indents.size()});
	brackets = 0;
}

void Tokens::close_block(bool p_bracket_read) {
	// Inside the block the count began at zero, so the bracket that ended it was not subtracted by
	// `read_sign`. In `f(func(): pass)` the saved count is 1, and the `)` already read brings it
	// to 0 here.
	brackets = blocks.back().brackets - p_bracket_read;
	indents.resize(blocks.back().indents);
	blocks.pop_back();
	// Levels opened inside the block were just cut off, so DEDENTs still owed for them are
	// dropped, and the rest of the line is not measured as indentation.
	dedents_to_give = 0;
	line_start = false;
}

/// Skips spaces, comments, joined lines and, between brackets, line ends. True when a line has ended.
bool Tokens::skip_blanks() {
	while (at < end) {
		const char32_t c = *at;
		if (c == ' ' || c == '\t' || c == '\r' || c == 0xFEFF) {
			at++;
		} else if (c == '#') {
			while (at < end && *at != '\n') {
				at++;
			}
		} else if (c == '\\') {
			at++;
			// A carriage return may stand between the backslash and the line feed, so both kinds
			// of line end can be joined.
			if (peek() == '\r') {
				at++;
			}
			if (peek() != '\n') {
				throw SyntaxError{line, "Expected new line after \"\\\"."};
			}
			at++;
			line++;
		} else if (c == '\n') {
			at++;
			// `line` is not advanced when the line end counts: `read` first stamps NEWLINE with
			// the old number. Between brackets no token comes of it, so it is counted here.
			if (!brackets) {
				return true;
			}
			line++;
		} else {
			return false;
		}
	}
	return false;
}

/// At the start of a line: gives INDENT or DEDENT when its depth differs from the line before.
bool Tokens::read_indentation(TokenData &r_token) {
	// An INDENT is returned at once, but one line can close several blocks, so DEDENTs are only
	// counted here and `read` hands them out. Lines that are blank or hold just a comment are
	// passed over and leave the depth alone.
	int width = 0;
	while (true) {
		width = 0;
		const char32_t *start = at;
		while (at < end && (*at == ' ' || *at == '\t' || *at == 0xFEFF)) {
			// A tab is worth four, a space one and a byte order mark nothing.
			width += *at == '\t' ? 4 : *at == ' ';
			at++;
		}
		const bool blank = at < end && (*at == '\n' || *at == '#' || *at == '\r');
		if (!blank) {
			if (width && at < end) {
				// Past a leading byte order mark, the next character is the indentation; a width
				// above zero ensures that there is one.
				const char32_t used = *start == 0xFEFF ? start[1] : *start;
				if (!indent_character) {
					indent_character = used;
				} else if (used != indent_character) {
					throw SyntaxError{line,
							used == '\t'
									? "Used tab character for indentation instead of space as used before in the file."
									: "Used space character for indentation instead of tab as used before in the "
									  "file."};
				}
			}
			break;
		}
		while (at < end && *at != '\n') {
			at++;
		}
		if (at < end) {
			at++;
			line++;
		}
	}
	line_start = false;
	// Spaces at the very end of the text don't count, so the open blocks close.
	if (at >= end) {
		width = 0;
	}
	r_token.line = line;
	if (width > indents.back()) {
		indents.push_back(width);
		r_token.type = Token::INDENT;
		return true;
	}
	// The bottom entry, 0, stays on the stack outside nested blocks. With widths {0, 4, 8}, a line
	// of width 0 pops two levels and owes two DEDENTs; a line of width 6 pops just the 8, doesn't
	// match 4 and is an error.
	const size_t lowest = blocks.empty() ? 1 : blocks.back().indents;
	while (indents.size() > lowest && width < indents.back()) {
		indents.pop_back();
		dedents_to_give++;
	}
	// A line that leaves a nested block belongs to the bracketed text around it, where depth means
	// nothing, so its width need not match a level.
	const bool left_block = !blocks.empty() && indents.size() == lowest;
	if (!left_block && width != indents.back()) {
		throw SyntaxError{line, "Unindent doesn't match the previous indentation level."};
	}
	return false;
}

TokenData Tokens::read() {
	TokenData token;
	if (line_start && !brackets && read_indentation(token)) {
		return token;
	}
	line_start = false;
	token.line = line;
	// One DEDENT goes out per call. `line_start` is already cleared, so the indentation is not
	// measured again in between.
	if (dedents_to_give > 0) {
		dedents_to_give--;
		token.type = Token::DEDENT;
		return token;
	}
	if (skip_blanks()) {
		// NEWLINE carries the number of the line that it ends; the count then moves on.
		token.line = line++;
		token.type = Token::NEWLINE;
		line_start = true;
		return token;
	}
	token.line = line;
	if (at >= end) {
		const size_t lowest = blocks.empty() ? 1 : blocks.back().indents;
		if (indents.size() > lowest) {
			// The last line may lack its line end, or a closing bracket; the block around it still closes.
			brackets = 0;
			// The next call measures the end of the text as a line of width 0 and queues the
			// DEDENTs. A last line `pass` inside a function, without a line end, gives NEWLINE,
			// DEDENT, END.
			line_start = true;
			token.type = Token::NEWLINE;
		}
		return token;
	}

	const char32_t c = *at;
	const char32_t after = peek(1);
	const bool quote_follows = after == '"' || after == '\'';
	// Must come before the test for words, or the `r` of `r"..."` would be read as a name.
	if (c == 'r' && quote_follows) {
		at++;
		token.type = Token::LITERAL;
		token.value = read_string(true);
	} else if (is_word_start(c)) {
		token.name = read_word();
		token.type = keyword_of(token.name);
	} else if (is_digit(c) || (c == '.' && is_digit(after))) {
		token.type = Token::LITERAL;
		token.value = read_number();
	} else if (c == '"' || c == '\'') {
		token.type = Token::LITERAL;
		token.value = read_string(false);
	} else if (c == '&' && quote_follows) {
		at++;
		token.type = Token::LITERAL;
		token.value = StringName(read_string(false));
	} else if (c == '^' && quote_follows) {
		at++;
		token.type = Token::LITERAL;
		token.value = NodePath(read_string(false));
	} else if (c == '@') {
		at++;
		if (!is_word_start(peek())) {
			throw SyntaxError{line, "Expected annotation identifier after \"@\"."};
		}
		token.type = Token::ANNOTATION;
		token.name = read_word();
	} else if (c == '$') {
		at++;
		token.type = Token::NODE;
		token.value = read_node_path();
	} else if (c == '%' && !after_operand && (is_word_start(after) || quote_follows)) {
		// The `%` is not skipped, unlike `$` above, since `read_node_path` keeps it as part of the
		// path.
		token.type = Token::NODE;
		token.value = read_node_path();
	} else {
		token.type = read_sign();
	}
	return token;
}

// Takes the first entry of SIGNS that matches in full, which is why the order of that table
// matters: with `*` before `**=`, the longer sign would never be found. Past the end `peek` gives
// 0, which matches no sign character.
Token Tokens::read_sign() {
	for (const Sign &sign : SIGNS) {
		int length = 0;
		while (sign.text[length] && peek(length) == (char32_t)sign.text[length]) {
			length++;
		}
		if (sign.text[length]) {
			continue;
		}
		at += length;
		switch (sign.type) {
			case Token::PAREN_OPEN:
			case Token::BRACKET_OPEN:
			case Token::BRACE_OPEN: brackets++; break;
			case Token::PAREN_CLOSE:
			case Token::BRACKET_CLOSE:
			// Stays at zero for a closing bracket without an open one, as happens when it ends a
			// nested block; `close_block` accounts for that one.
			case Token::BRACE_CLOSE: brackets -= brackets > 0; break;
			default: break;
		}
		return sign.type;
	}
	throw SyntaxError{line, "Invalid character \"" + String::chr(*at) + "\"."};
}

String Tokens::read_word() {
	std::u32string word;
	while (at < end && is_word(*at)) {
		word += *at++;
	}
	return text_of(word);
}

Variant Tokens::read_number() {
	// Setting bit 0x20 turns an upper case letter into its lower case, so `0X` and `0B` work too.
	const int base = peek() != '0' ? 10 : (peek(1) | 0x20) == 'x' ? 16 : (peek(1) | 0x20) == 'b' ? 2 : 10;
	if (base != 10) {
		at += 2;
		uint64_t whole = 0;
		int digits = 0;
		// Runs over the whole word, so `0b102` fails at the 2 instead of splitting into two
		// tokens. `0x1F` gives 1 * 16 + 15 = 31.
		for (; at < end && (is_word(*at)); at++) {
			if (*at == '_') {
				continue;
			}
			const int digit = hex_value(*at);
			if (digit < 0 || digit >= base) {
				throw SyntaxError{line, "Invalid numeric notation."};
			}
			whole = whole * base + digit;
			digits++;
		}
		if (!digits) {
			throw SyntaxError{line,
					base == 16 ? "Expected hexadecimal digit after \"0x\"." : "Expected binary digit after \"0b\"."};
		}
		// The 64 bits are kept as they are: sixteen `F` digits give -1.
		return (int64_t)whole;
	}
	// Underscores are left out of the collected digits, as the C conversions below would stop at
	// them.
	std::string digits;
	bool real = false;
	auto read_digits = [&]() {
		while (at < end && (is_digit(*at) || *at == '_')) {
			if (*at != '_') {
				digits += (char)*at;
			}
			at++;
		}
	};
	read_digits();
	// The point is part of the number unless another point or a word follows: `5.` is real, while
	// `1..` leaves `..` and `1.x` leaves the point for the next token.
	if (peek() == '.' && peek(1) != '.' && !is_word_start(peek(1))) {
		real = true;
		digits += '.';
		at++;
		read_digits();
	}
	if ((peek() | 0x20) == 'e') {
		real = true;
		digits += 'e';
		at++;
		if (peek() == '+' || peek() == '-') {
			digits += (char)*at++;
		}
		if (!is_digit(peek())) {
			throw SyntaxError{line, "Expected exponent value after \"e\"."};
		}
		read_digits();
	}
	// A letter straight after the number is an error, so `12ab` doesn't become a number and a
	// name.
	if (at < end && is_word_start(*at)) {
		throw SyntaxError{line, "Invalid numeric notation."};
	}
	if (real) {
		return std::strtod(digits.c_str(), nullptr);
	}
	return (int64_t)std::strtoull(digits.c_str(), nullptr, 10);
}

// Reads exactly `p_digits` digits. `0041` gives 4 * 16 + 1 = 65, the letter A.
char32_t Tokens::read_hex(int p_digits) {
	char32_t value = 0;
	for (int i = 0; i < p_digits; i++, at++) {
		const int digit = hex_value(peek());
		if (digit < 0) {
			throw SyntaxError{line, "Invalid hexadecimal digit in unicode escape sequence."};
		}
		value = value * 16 + digit;
	}
	return value;
}

// Starts behind the backslash, which the caller has consumed.
void Tokens::read_escape(std::u32string &r_text) {
	const char32_t code = peek();
	at++;
	switch (code) {
		case 'a': r_text += U'\a'; return;
		case 'b': r_text += U'\b'; return;
		case 'f': r_text += U'\f'; return;
		case 'n': r_text += U'\n'; return;
		case 'r': r_text += U'\r'; return;
		case 't': r_text += U'\t'; return;
		case 'v': r_text += U'\v'; return;
		case '\'': r_text += U'\''; return;
		case '"': r_text += U'"'; return;
		case '\\': r_text += U'\\'; return;
		case 'u': r_text += read_hex(4); return;
		case 'U': r_text += read_hex(6); return;
		// A backslash before a line end joins the lines: nothing is added to the text, but the
		// line is counted, once for a carriage return and line feed together.
		case '\r':
			if (peek() == '\n') {
				at++;
			}
			line++;
			return;
		case '\n': line++; return;
		default: throw SyntaxError{line, "Invalid escape in string."};
	}
}

String Tokens::read_string(bool p_raw) {
	// Errors name the line where the string opened; a missing end quote is noticed much later.
	const int first_line = line;
	const char32_t quote = *at;
	// An empty string `""` is not mistaken for a triple quote, since a third quote must follow.
	const bool triple = peek(1) == quote && peek(2) == quote;
	at += triple ? 3 : 1;
	std::u32string value;
	while (true) {
		if (at >= end) {
			throw SyntaxError{first_line, "Unterminated string."};
		}
		const char32_t c = *at;
		if (c == quote && (!triple || (peek(1) == quote && peek(2) == quote))) {
			at += triple ? 3 : 1;
			return text_of(value);
		}
		at++;
		// In a raw string the backslash and the character after it are both kept, and that
		// character can't end the string: `r"\""` yields a backslash and a quote.
		if (c == '\\' && p_raw) {
			value += c;
			if (at < end) {
				line += *at == '\n';
				value += *at++;
			}
		} else if (c == '\\') {
			if (at >= end) {
				throw SyntaxError{first_line, "Unterminated string."};
			}
			read_escape(value);
		} else {
			if (c == '\n') {
				if (!triple) {
					throw SyntaxError{first_line, "Unterminated string."};
				}
				line++;
			}
			value += c;
		}
	}
}

/// The path after `$`, or from `%` on: names, quoted parts, `..` and `%Name`, joined by slashes.
String Tokens::read_node_path() {
	std::u32string path;
	// A leading slash is kept, so `$/root/Main` gives `/root/Main`.
	if (peek() == '/') {
		path += *at++;
	}
	while (true) {
		if (peek() == '%') {
			path += *at++;
		}
		if (peek() == '"' || peek() == '\'') {
			// A quoted part may hold characters that a word can't, such as spaces: `$"A B"/C`
			// gives `A B/C`.
			const String part = read_string(false);
			path.append(part.ptr(), part.length());
		} else if (is_word_start(peek())) {
			while (at < end && is_word(*at)) {
				path += *at++;
			}
		} else if (peek() == '.' && peek(1) == '.') {
			path += U"..";
			at += 2;
		} else {
			throw SyntaxError{line, "Expected node path as string or identifier after \"$\"."};
		}
		// Without a slash the path is done. After one the loop demands another part, so `$A/` is
		// an error.
		if (peek() != '/') {
			return text_of(path);
		}
		path += *at++;
	}
}

} // namespace engine::script
