// The language in force, and the translations that are loaded.
#pragma once

#include <godot_cpp/classes/ref.hpp>

#include <vector>

namespace godot {

class Translation;

class TranslationServer : public Object {
	GDCLASS(TranslationServer, Object)

	String locale = "en";
	std::vector<Ref<Translation>> translations;

public:
	static TranslationServer *get_singleton();

	/// Tells the scene tree.
	void set_locale(const String &p_locale);
	String get_locale() const { return locale; }
	/// "fr_CA" gives "French (Canada)"; what isn't known stays as it is.
	String get_locale_name(const String &p_locale) const;
	/// From 0, no match, to 10, the same.
	int32_t compare_locales(const String &p_locale_a, const String &p_locale_b) const;

	void add_translation(const Ref<Translation> &p_translation);
	void remove_translation(const Ref<Translation> &p_translation);
	void clear();
	PackedStringArray get_loaded_locales() const;
	/// The text itself when there is no translation.
	StringName translate(const StringName &p_message) const;

protected:
	static void _bind_methods();
};

} // namespace godot
