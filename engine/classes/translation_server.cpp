// The language in force, and the translations that are loaded.
#include <godot_cpp/classes/translation_server.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

// Keeps the current locale and a list of translations, and looks messages up in the one whose
// language fits best. Locales pass through parts_of() before they are stored, named or compared,
// so spelling differences do not matter. translate() scores each translation with
// compare_locales() and falls back to less close ones where a message is missing.
ENGINE_SINGLETON(TranslationServer)

namespace godot {

/// "en-us" and "EN_US" are written "en_US".
static PackedStringArray parts_of(const String &p_locale) {
	PackedStringArray parts = p_locale.replace("-", "_").split("_");
	for (int i = 0; i < parts.size(); i++) {
		// Four letters mark a script and get one capital, the rest is taken as a country:
		// "zh-hans-cn" becomes "zh", "Hans", "CN".
		parts[i] = i == 0 ? parts[i].to_lower() : parts[i].length() == 4 ? parts[i].capitalize() : parts[i].to_upper();
	}
	return parts;
}

static String name_in(std::initializer_list<std::pair<const char *, const char *>> p_names, const String &p_code) {
	for (const auto &[code, name] : p_names) {
		if (p_code == code) {
			return name;
		}
	}
	// An unknown code stands for itself, so callers need no error case.
	return p_code;
}

String TranslationServer::get_locale_name(const String &p_locale) const {
	const PackedStringArray parts = parts_of(p_locale);
	String language =
			name_in({{"ar", "Arabic"}, {"cs", "Czech"}, {"de", "German"}, {"en", "English"}, {"es", "Spanish"},
							{"fr", "French"}, {"it", "Italian"}, {"ja", "Japanese"}, {"ko", "Korean"}, {"nl", "Dutch"},
							{"pl", "Polish"}, {"pt", "Portuguese"}, {"ru", "Russian"}, {"sv", "Swedish"},
							{"tr", "Turkish"}, {"uk", "Ukrainian"}, {"zh", "Chinese"}},
					parts[0]);
	if (parts.size() == 1) {
		return language;
	}
	// The last part counts as the country, and a script in between is left out: "zh_Hans_CN" gives
	// "Chinese (China)", while "pt_BR" gives "Portuguese (Brazil)".
	const String last = parts[parts.size() - 1];
	return language + " (" +
			name_in({{"AT", "Austria"}, {"BR", "Brazil"}, {"CA", "Canada"}, {"CN", "China"}, {"DE", "Germany"},
							{"ES", "Spain"}, {"FR", "France"}, {"GB", "United Kingdom"}, {"MX", "Mexico"},
							{"PT", "Portugal"}, {"TW", "Taiwan"}, {"US", "United States of America"}},
					last) +
			")";
}

// Higher is closer. Against "en_US", "en-us" scores 10, "en" 5, "en_GB" 3 and "de" 0.
int32_t TranslationServer::compare_locales(const String &p_locale_a, const String &p_locale_b) const {
	const PackedStringArray a = parts_of(p_locale_a), b = parts_of(p_locale_b);
	if (a == b) {
		return 10;
	}
	if (a[0] != b[0]) {
		return 0;
	}
	// The same language: closer without a contradiction than with two different countries.
	return a.size() == 1 || b.size() == 1 ? 5 : 3;
}

void TranslationServer::set_locale(const String &p_locale) {
	locale = String("_").join(parts_of(p_locale));
	// The locale is stored first, so nodes that translate anew on the notification already get the
	// new language. Without a scene tree the locale is just stored.
	if (SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())) {
		tree->get_root()->propagate_notification(Node::NOTIFICATION_TRANSLATION_CHANGED);
	}
}

void TranslationServer::add_translation(const Ref<Translation> &p_translation) {
	translations.push_back(p_translation);
}
void TranslationServer::clear() { translations.clear(); }
void TranslationServer::remove_translation(const Ref<Translation> &p_translation) {
	// A translation that was added twice is removed twice, since add_translation() does not look
	// for duplicates.
	translations.erase(std::remove(translations.begin(), translations.end(), p_translation), translations.end());
}
PackedStringArray TranslationServer::get_loaded_locales() const {
	PackedStringArray locales;
	for (const Ref<Translation> &each : translations) {
		if (!locales.has(each->get_locale())) {
			locales.push_back(each->get_locale());
		}
	}
	return locales;
}
StringName TranslationServer::translate(const StringName &p_message) const {
	int32_t closest = 0;
	StringName translated = p_message;
	for (const Ref<Translation> &each : translations) {
		const int32_t close = compare_locales(each->get_locale(), locale);
		const StringName found = each->get_message(p_message);
		// The strict comparison keeps the earlier loaded of two equally close translations, and
		// shuts out other languages, which score 0. For "en_US", a message missing there is taken
		// from "en"; if none has it, the message itself comes back.
		if (close > closest && found != StringName()) {
			closest = close;
			translated = found;
		}
	}
	return translated;
}

void TranslationServer::_bind_methods() {
	BIND_METHOD(set_locale, "locale");
	BIND_METHOD(get_locale);
	BIND_METHOD(get_locale_name, "locale");
	BIND_METHOD(compare_locales, "locale_a", "locale_b");
	BIND_METHOD(add_translation, "translation");
	BIND_METHOD(remove_translation, "translation");
	BIND_METHOD(clear);
	BIND_METHOD(get_loaded_locales);
	BIND_METHOD(translate, "message");
}

} // namespace godot
