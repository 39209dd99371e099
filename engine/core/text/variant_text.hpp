// Values as text and back, as `.tres` and `.tscn` files hold them: `Vector2(1, 2)`, `&"name"`, `[1, "two"]`.
#pragma once

#include "core/text/text_access.hpp"

#include <godot_cpp/variant/variant.hpp>

#include <functional>

namespace engine {

/// What a reference such as `ExtResource("1_door")` stands for. The kind is "ExtResource", "SubResource" or "Resource".
/// False says that there is no such thing.
using ReadReference =
		std::function<bool(const String &p_kind, const godot::Array &p_arguments, godot::Variant &r_value)>;
/// The text that stands for an object, such as `SubResource("2")`; an empty one leaves the object to the writer.
using WriteReference = std::function<String(godot::Object *p_object)>;

/// Loads the resource at a path. The resource loader sets it; until then `Resource("...")` reads as nothing.
extern godot::Variant (*load_resource_for_text)(const String &p_path);

/// What is nested deeper is neither read nor written.
constexpr int DEEPEST_VALUE = 200;

String variant_to_text(const godot::Variant &p_value, const WriteReference &p_reference = {});
/// Nothing when the text has a fault, which `r_error` then tells.
godot::Variant text_to_variant(const String &p_text, String *r_error = nullptr);

/// Reads a file of tags, `[node name="Door" parent="."]`, and assignments, `position = Vector2(1, 2)`.
class TextReader {
public:
	enum Item { TAG, ASSIGNMENT, END, FAULT };

	explicit TextReader(const String &p_text, ReadReference p_reference = {}) :
			source(p_text), text(view(source)), reference(std::move(p_reference)) {}

	/// Moves to the next tag or assignment. After a fault, `error` and `line` say what is wrong and where.
	Item next();
	/// Reads the one value that stands here.
	bool read_value(godot::Variant &r_value);

	/// The tag's word, or the name that is assigned to.
	String name;
	/// What the tag says, in its order.
	godot::Dictionary fields;
	godot::Variant value;
	String error;
	int64_t line = 1;

private:
	struct Token {
		/// A punctuation mark is its own character.
		enum : char32_t { END = 0, WORD = 'a', VALUE = '1' };
		char32_t kind = END;
		godot::Variant value;
	};
	struct ElementType {
		int64_t type = 0;
		StringName class_name;
		godot::Variant script;
	};

	const String source;
	TextView text;
	size_t at = 0;
	int depth = 0;
	const ReadReference reference;

	bool fail(const String &p_error);
	char32_t peek(size_t p_ahead = 0) const { return at + p_ahead < text.size() ? text[at + p_ahead] : 0; }
	void skip_blanks();
	bool read_token(Token &r_token);
	bool read_text(godot::Variant &r_value);
	void read_number(Token &r_token);
	bool expect(char32_t p_kind);
	bool next_is(char32_t p_kind);
	bool read_tag();
	bool read_from(const Token &p_first, godot::Variant &r_value);
	bool read_list(char32_t p_end, godot::Array &r_list);
	bool read_table(godot::Dictionary &r_table);
	bool read_word(const String &p_word, godot::Variant &r_value);
	bool read_reference(const String &p_kind, godot::Variant &r_value);
	bool read_object(godot::Variant &r_value);
	bool read_element_type(ElementType &r_type);
	bool read_typed_list(godot::Variant &r_value);
	bool read_typed_table(godot::Variant &r_value);
	bool read_built(godot::Variant::Type p_type, godot::Variant &r_value);
};

} // namespace engine
