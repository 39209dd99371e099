// A game that has French translations, as long as this lives.
#pragma once

#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <utility>
#include <vector>

class InFrench {
	godot::TranslationServer *const server = godot::TranslationServer::get_singleton();
	const godot::String before = server->get_locale();
	godot::Ref<godot::Translation> french;

public:
	/// With false the player speaks English at first.
	explicit InFrench(const std::vector<std::pair<const char *, const char *>> &p_messages, bool p_speaks) {
		french.instantiate();
		french->set_locale("fr");
		for (const auto &[words, translated] : p_messages) {
			french->add_message(words, godot::String::utf8(translated));
		}
		server->add_translation(french);
		speak(p_speaks ? "fr" : "en");
	}
	~InFrench() {
		server->remove_translation(french);
		speak(before);
	}
	void speak(const godot::String &p_language) { server->set_locale(p_language); }
};
