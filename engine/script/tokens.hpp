// Cuts script text into tokens, one at a time, so that the parser can say how lines and indentation count.
//
// Lines end a statement and indentation opens and closes blocks, except between brackets. A lambda with a block of its
// own between brackets turns both on again: the parser brackets that block with `open_block` and `close_block`.
#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

namespace engine::script {

using namespace godot;

/// Names meet many words here. The binding library has no such comparison.
inline bool operator==(const StringName &p_name, const char *p_word) { return String(p_name) == p_word; }

/// What is wrong with a script text, and where.
struct SyntaxError {
	int line;
	String text;
	/// Another file than the one being compiled, when the fault lies there.
	String path = String();
};

enum class Token {
	END,
	NEWLINE,
	INDENT,
	DEDENT,
	NAME,
	LITERAL,
	NODE, // $Path or %Name; the value is the path
	ANNOTATION,
	// Keywords.
	AND,
	AS,
	ASSERT,
	AWAIT,
	BREAK,
	BREAKPOINT,
	CLASS,
	CLASS_NAME,
	CONST,
	CONTINUE,
	ELIF,
	ELSE,
	ENUM,
	EXTENDS,
	FOR,
	FUNC,
	IF,
	IN,
	IS,
	MATCH,
	NOT,
	OR,
	PASS,
	PRELOAD,
	RETURN,
	SELF,
	SIGNAL,
	STATIC,
	SUPER,
	VAR,
	VOID,
	WHILE,
	// Signs.
	PAREN_OPEN,
	PAREN_CLOSE,
	BRACKET_OPEN,
	BRACKET_CLOSE,
	BRACE_OPEN,
	BRACE_CLOSE,
	COMMA,
	SEMICOLON,
	COLON,
	DOT,
	DOT_DOT,
	DOT_DOT_DOT,
	ARROW,
	ASSIGN,
	PLUS,
	MINUS,
	STAR,
	SLASH,
	PERCENT,
	POWER,
	TILDE,
	AMPERSAND,
	PIPE,
	CARET,
	SHIFT_LEFT,
	SHIFT_RIGHT,
	BANG,
	EQUAL,
	NOT_EQUAL,
	LESS,
	LESS_EQUAL,
	GREATER,
	GREATER_EQUAL,
	PLUS_ASSIGN,
	MINUS_ASSIGN,
	STAR_ASSIGN,
	SLASH_ASSIGN,
	PERCENT_ASSIGN,
	POWER_ASSIGN,
	AMPERSAND_ASSIGN,
	PIPE_ASSIGN,
	CARET_ASSIGN,
	SHIFT_LEFT_ASSIGN,
	SHIFT_RIGHT_ASSIGN,
};

struct TokenData {
	Token type = Token::END;
	int line = 1;
	/// The word of a name, a keyword or an annotation.
	StringName name;
	Variant value;

	/// The token as an error text shows it.
	String shown() const;
};

/// What a word of the language that stands for a value means (`true`, `PI`...), or null.
const Variant *named_value(const StringName &p_word);

class Tokens {
public:
	/// `p_lines` false: line ends are blanks, as between brackets.
	explicit Tokens(const String &p_text, bool p_lines = true) :
			text(p_text), at(text.ptr()), end(at + text.length()), brackets(!p_lines), line_start(p_lines) {}

	TokenData next();
	/// True when nothing but a comment follows on this line.
	bool line_ends_here() const;
	/// Makes lines and indentation count from here on, whatever brackets are open.
	void open_block();
	/// `p_bracket_read`: the token that ended the block is a closing bracket, which belongs outside.
	void close_block(bool p_bracket_read);

private:
	struct Block {
		int brackets;
		size_t indents;
	};

	String text;
	const char32_t *at;
	const char32_t *end;
	int line = 1;
	int brackets;
	std::vector<int> indents = {0};
	std::vector<Block> blocks;
	int dedents_to_give = 0;
	bool line_start;
	bool after_operand = false;
	char32_t indent_character = 0;

	char32_t peek(int p_ahead = 0) const { return at + p_ahead < end ? at[p_ahead] : 0; }
	bool skip_blanks();
	bool read_indentation(TokenData &r_token);
	TokenData read();
	Token read_sign();
	String read_word();
	Variant read_number();
	String read_string(bool p_raw);
	void read_escape(std::u32string &r_text);
	String read_node_path();
	char32_t read_hex(int p_digits);
};

} // namespace engine::script
