// Reads from a shader's text what it is for, and its uniforms: `uniform vec4 tint : source_color = vec4(1.0);`.
#include <godot_cpp/classes/shader.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"

#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>

#include <algorithm>

// Turns shader text into what a material needs: a mode, a list of property descriptions and the
// start values by uniform name. set_code drives it all: it strips comments, finds each uniform
// with a regular expression, lets property_of choose the Variant type and hint, then hands that
// type to value_in to read the start value. Mode, uniforms and defaults are derived from the code
// alone, so they are rebuilt whenever it is set. A loader for gdshader files feeds the same path.
ENGINE_CLASS(Shader)

namespace godot {

namespace {

/// The pattern is read once and lives as long as the engine.
Ref<RegEx> pattern(const char *p_text) { return RegEx::create_from_string(p_text); }

/// What a material holds for a uniform of this type.
struct Kind {
	const char *type;
	Variant::Type single;
	/// For a list of them; NIL where there is none.
	Variant::Type list = Variant::NIL;
	// Class name for the resource hint; only the sampler types, whose single value is an object,
	// carry one.
	const char *resource = "";
};
constexpr Kind KINDS[] = {
		{"bool", Variant::BOOL, Variant::PACKED_INT32_ARRAY},
		{"int", Variant::INT, Variant::PACKED_INT32_ARRAY},
		{"uint", Variant::INT, Variant::PACKED_INT32_ARRAY},
		{"float", Variant::FLOAT, Variant::PACKED_FLOAT32_ARRAY},
		{"vec2", Variant::VECTOR2, Variant::PACKED_VECTOR2_ARRAY},
		{"vec3", Variant::VECTOR3, Variant::PACKED_VECTOR3_ARRAY},
		{"vec4", Variant::VECTOR4, Variant::PACKED_VECTOR4_ARRAY},
		{"ivec2", Variant::VECTOR2I},
		{"ivec3", Variant::VECTOR3I},
		{"ivec4", Variant::VECTOR4I},
		{"uvec2", Variant::VECTOR2I},
		{"uvec3", Variant::VECTOR3I},
		{"uvec4", Variant::VECTOR4I},
		{"mat2", Variant::TRANSFORM2D},
		{"mat3", Variant::BASIS},
		{"mat4", Variant::PROJECTION},
		{"sampler2D", Variant::OBJECT, Variant::ARRAY, "Texture2D"},
		{"sampler2DArray", Variant::OBJECT, Variant::ARRAY, "Texture2DArray"},
		{"sampler3D", Variant::OBJECT, Variant::ARRAY, "Texture3D"},
		{"samplerCube", Variant::OBJECT, Variant::ARRAY, "Cubemap"},
};

// Picks the first case that fits: unknown type, list, colour, resource, then plain number with or
// without a range. A type that isn't in KINDS still gives a property, of type NIL.
PropertyInfo property_of(const String &p_type, bool p_is_list, const String &p_name, const String &p_hints) {
	const auto *kind =
			std::find_if(std::begin(KINDS), std::end(KINDS), [&](const Kind &p_kind) { return p_type == p_kind.type; });
	if (kind == std::end(KINDS)) {
		return PropertyInfo(Variant::NIL, p_name);
	}
	// Only vec3 and vec4 become colours; the hint on a sampler2D leaves it a texture.
	const bool is_color = p_hints.contains("source_color") && (p_type == "vec3" || p_type == "vec4");
	if (p_is_list) {
		return PropertyInfo(is_color ? Variant::PACKED_COLOR_ARRAY : kind->list, p_name);
	}
	if (is_color) {
		return PropertyInfo(
				Variant::COLOR, p_name, p_type == "vec3" ? PROPERTY_HINT_COLOR_NO_ALPHA : PROPERTY_HINT_NONE);
	}
	if (kind->single == Variant::OBJECT) {
		return PropertyInfo(Variant::OBJECT, p_name, PROPERTY_HINT_RESOURCE_TYPE, kind->resource);
	}
	// A hint such as "hint_range(0.0, 1.0, 0.1)" becomes the hint string "0.0,1.0,0.1".
	static const Ref<RegEx> &range = *new Ref<RegEx>(pattern("hint_range\\s*\\(([^)]*)\\)"));
	const Ref<RegExMatch> limits = range->search(p_hints);
	return limits.is_valid()
			? PropertyInfo(kind->single, p_name, PROPERTY_HINT_RANGE, limits->get_string(1).replace(" ", ""))
			: PropertyInfo(kind->single, p_name);
}

/// The value that a text such as "vec3(1.0, 0.5, 0.0)" states; nil for types that are only set by materials.
Variant value_in(const String &p_text, Variant::Type p_type) {
	if (p_type == Variant::BOOL) {
		return p_text.strip_edges() == "true";
	}
	// The look-behind refuses a digit that follows a letter, so "vec3(1.0, 0.5, 0.0)" yields 1.0,
	// 0.5 and 0.0, without the 3 of the type name.
	static const Ref<RegEx> &number = *new Ref<RegEx>(pattern("(?<!\\w)-?(\\d+\\.?\\d*|\\.\\d+)(e[-+]?\\d+)?"));
	const TypedArray<RegExMatch> found = number->search_all(p_text);
	if (found.is_empty()) {
		return Variant();
	}
	// A single number stands for all parts.
	const auto part = [&](int64_t p_index) {
		const Ref<RegExMatch> one = found[std::min(p_index, found.size() - 1)];
		return (float)one->get_string().to_float();
	};
	switch (p_type) {
		case Variant::INT: return (int64_t)part(0);
		case Variant::FLOAT: return part(0);
		case Variant::VECTOR2: return Vector2(part(0), part(1));
		case Variant::VECTOR3: return Vector3(part(0), part(1), part(2));
		case Variant::VECTOR4: return Vector4(part(0), part(1), part(2), part(3));
		// A vec3 states no alpha, so it is 1. Without this case part(3) would repeat the last
		// number, and vec3(1.0, 0.5, 0.0) would get alpha 0.
		case Variant::COLOR: return Color(part(0), part(1), part(2), p_text.contains("vec3") ? 1 : part(3));
		default: return Variant();
	}
}

// Names that aren't in the table, "spatial" among them, give MODE_SPATIAL.
Shader::Mode mode_named(const String &p_name) {
	constexpr std::pair<const char *, Shader::Mode> modes[] = {{"canvas_item", Shader::MODE_CANVAS_ITEM},
			{"particles", Shader::MODE_PARTICLES}, {"sky", Shader::MODE_SKY}, {"fog", Shader::MODE_FOG}};
	for (const auto &[name, mode] : modes) {
		if (p_name == name) {
			return mode;
		}
	}
	return Shader::MODE_SPATIAL;
}

} // namespace

void Shader::set_code(const String &p_code) {
	static const Ref<RegEx> &comment = *new Ref<RegEx>(pattern("//[^\\n]*|/\\*[\\s\\S]*?\\*/"));
	static const Ref<RegEx> &purpose = *new Ref<RegEx>(pattern("\\bshader_type\\s+(\\w+)"));
	// Global values and those of single instances aren't the material's.
	static const Ref<RegEx> &uniform = *new Ref<RegEx>(
			pattern("\\b(?<whose>global\\s+|instance\\s+)?uniform\\s+(?:(?:lowp|mediump|highp)\\s+)?(?<type>\\w+)\\s*"
					"(?<list>\\[[^\\]]*\\])?\\s*(?<name>\\w+)\\s*(?<list_too>\\[[^\\]]*\\])?\\s*"
					"(?::(?<hints>[^=;]*))?(?:=(?<start>[^;]*))?;"));
	code = p_code;
	uniforms.clear();
	defaults.clear();
	// Comments go first, so that a uniform inside one isn't found; a space replaces each, which
	// keeps the words around it apart. The stored code keeps its comments.
	const String text = comment->sub(code, " ", true);
	const Ref<RegExMatch> type = purpose->search(text);
	mode = type.is_valid() ? mode_named(type->get_string(1)) : MODE_SPATIAL;
	for (const Variant &found : Array(uniform->search_all(text))) {
		const Ref<RegExMatch> one = found;
		if (!one->get_string("whose").is_empty()) {
			continue;
		}
		// The brackets may follow the type or the name: `float[3] a` and `float a[3]` are both
		// lists.
		const bool is_list = !(one->get_string("list") + one->get_string("list_too")).is_empty();
		const PropertyInfo property =
				property_of(one->get_string("type"), is_list, one->get_string("name"), one->get_string("hints"));
		uniforms.push_back((Dictionary)property);
		// Reads by the property's type rather than the shader's, so a vec4 with source_color
		// starts as a Color.
		const Variant start = value_in(one->get_string("start"), property.type);
		// The text must be checked too, as value_in turns an empty one into false for a bool,
		// which would look like a stated start value.
		if (!one->get_string("start").is_empty() && start.get_type() != Variant::NIL) {
			defaults[property.name] = start;
		}
	}
	// Comes last, so listeners find mode, uniforms and defaults already matching the new code.
	emit_changed();
}

// A deep copy, so that callers who edit the dictionaries don't change the shader's own list.
Array Shader::get_shader_uniform_list(bool p_get_groups) { return uniforms.duplicate(true); }

void Shader::_bind_methods() {
	BIND_METHOD(get_mode);
	BIND_VALUE(code);
	ClassDB::bind_method(
			D_METHOD("get_shader_uniform_list", "get_groups"), &Shader::get_shader_uniform_list, DEFVAL(false));
	BIND_ENUM_CONSTANT(MODE_SPATIAL);
	BIND_ENUM_CONSTANT(MODE_CANVAS_ITEM);
	BIND_ENUM_CONSTANT(MODE_PARTICLES);
	BIND_ENUM_CONSTANT(MODE_SKY);
	BIND_ENUM_CONSTANT(MODE_FOG);
}

static Ref<Resource> load_shader(const String &p_path, ResourceLoader::CacheMode p_mode) {
	const Ref<Shader> shader(memnew(Shader));
	shader->set_code(FileAccess::get_file_as_string(p_path));
	return shader;
}
// The comma expression makes the registration part of a static's initialisation, so it needs no
// caller; the bool itself only gives the call a place.
static const bool has_files = (engine::add_file_format({"gdshader", "Shader", &load_shader}), true);

} // namespace godot
