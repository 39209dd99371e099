// What Screen Settings, Get Screen Size, Set Language and Set Mouse Mode do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/scene/options.h"
#include "world/mouse_owner.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace {

// ---- Screen Settings ----

DisplayServer *display() { return DisplayServer::get_singleton(); }

bool is_fullscreen() {
	const DisplayServer::WindowMode mode = display()->window_get_mode();
	return mode == DisplayServer::WINDOW_MODE_FULLSCREEN || mode == DisplayServer::WINDOW_MODE_EXCLUSIVE_FULLSCREEN;
}
void show_fullscreen(bool on) {
	display()->window_set_mode(on ? DisplayServer::WINDOW_MODE_FULLSCREEN : DisplayServer::WINDOW_MODE_WINDOWED);
}

struct ScreenSettings final : SCNativeAction {
	using K = SCScreenSettingsAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName fullscreen = SC_SETTING(action, store_fullscreen_in);
		const StringName v_sync = SC_SETTING(action, store_v_sync_in);
		if (!Engine::get_singleton()->is_editor_hint()) {
			apply_change(action);
		}
		store(machine, fullscreen, is_fullscreen());
		store(machine, v_sync, display()->window_get_vsync_mode() != DisplayServer::VSYNC_DISABLED);
		machine->finish(index);
	}

private:
	static void apply_change(Object *action) {
		switch ((int64_t)SC_SETTING(action, change)) {
			case K::FULLSCREEN: show_fullscreen(true); break;
			case K::WINDOWED: show_fullscreen(false); break;
			case K::TOGGLE_FULLSCREEN: show_fullscreen(!is_fullscreen()); break;
			case K::WINDOW_SIZE: {
				const Vector2 size = SC_SETTING(action, window_size);
				const auto side = [](double length) {
					return (int32_t)std::clamp<int64_t>(whole_number(length), 1, INT32_MAX);
				};
				show_fullscreen(false);
				display()->window_set_size(Vector2i(side(size.x), side(size.y)));
				break;
			}
			case K::V_SYNC:
				display()->window_set_vsync_mode(
						SC_SETTING(action, v_sync_on) ? DisplayServer::VSYNC_ENABLED : DisplayServer::VSYNC_DISABLED);
				break;
			default: break;
		}
	}
};

// ---- Get Screen Size ----

struct GetScreenSize final : SCRepeatingAction {
	using K = SCGetScreenSizeAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		if (!machine->is_inside_tree()) {
			return;
		}
		const StringName store_in = SC_SETTING(action, store_in), window = SC_SETTING(action, store_window_size_in);
		if (store_in.is_empty() && window.is_empty()) {
			warn(machine, action, index, K::NO_STORE, 0, StringName(), Variant());
			return;
		}
		const Vector2 seen = machine->get_viewport()->get_visible_rect().size;
		const Vector2 whole = machine->get_tree()->get_root()->get_size();
		put(machine, action, index, 0, store_in, seen);
		put(machine, action, index, 1, window, whole);
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, K::Problem which, int place,
			const StringName &variable, const Variant &now) {
		if (is_new_problem(machine, index, which + place)) {
			action->call(SC_NAME("_warn_screen_size"), machine, index, which, variable, now);
		}
	}
	/// place: which of the action's variables this is.
	static void put(SCMachineBase *machine, Object *action, int index, int place, const StringName &variable,
			const Vector2 &size) {
		if (!variable.is_empty()) {
			store_fitted(machine, variable, size,
					[&](const Variant &now) { warn(machine, action, index, K::NOT_A_SIZE, place, variable, now); });
		}
	}
};

// ---- Set Language ----

PackedStringArray project_languages() {
	PackedStringArray languages;
	const auto add = [&](const String &locale) {
		if (!languages.has(locale)) {
			languages.push_back(locale);
		}
	};
	const PackedStringArray files = ProjectSettings::get_singleton()->get_setting(
			"internationalization/locale/translations", PackedStringArray());
	ResourceLoader *loader = ResourceLoader::get_singleton();
	for (const String &file : files) {
		const Ref<Translation> words = loader->exists(file) ? loader->load(file) : Ref<Resource>();
		if (words.is_valid()) {
			add(words->get_locale());
		}
	}
	for (const String &locale : TranslationServer::get_singleton()->get_loaded_locales()) {
		add(locale);
	}
	return languages;
}

/// The one after the language that is closest to that in force, and after the last the first.
String next_of(const PackedStringArray &languages) {
	const TranslationServer *server = TranslationServer::get_singleton();
	const String current = server->get_locale();
	int64_t closest = -1;
	int32_t best = 0;
	for (int64_t i = 0; i < languages.size(); i++) {
		const int32_t score = server->compare_locales(current, languages[i]);
		if (score > best) {
			best = score;
			closest = i;
		}
	}
	return languages[(closest + 1) % languages.size()];
}

struct SetLanguage final : SCNativeAction {
	using K = SCSetLanguageAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_language = SC_SETTING(action, store_language_in);
		const StringName store_name = SC_SETTING(action, store_name_in);
		apply_change(machine, action, index);
		const TranslationServer *server = TranslationServer::get_singleton();
		const String locale = server->get_locale();
		store(machine, store_language, locale);
		store(machine, store_name, server->get_locale_name(locale));
		machine->finish(index);
	}

private:
	static void apply_change(SCMachineBase *machine, Object *action, int index) {
		const auto warn = [&](K::Problem which) { action->call(SC_NAME("_warn_language"), machine, index, which); };
		const int64_t change = SC_SETTING(action, change);
		if (change == K::TO_THE_LANGUAGE) {
			const StringName language = SC_SETTING(action, language);
			language.is_empty() ? warn(K::NO_LANGUAGE) : TranslationServer::get_singleton()->set_locale(language);
		} else if (change == K::TO_THE_NEXT_ONE) {
			const PackedStringArray languages = project_languages();
			languages.is_empty() ? warn(K::NO_TRANSLATIONS)
								 : TranslationServer::get_singleton()->set_locale(next_of(languages));
		}
	}
};

// ---- Set Mouse Mode ----

struct SetMouseMode final : SCNativeAction {
	using K = SCSetMouseModeAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		set_mouse_by_game(engine_mode(SC_SETTING(action, mode)));
		const int64_t cursor = SC_SETTING(action, cursor);
		if (cursor == K::DEFAULT) {
			Input::get_singleton()->set_custom_mouse_cursor(Ref<Resource>());
		} else if (cursor == K::CUSTOM) {
			const Ref<Texture2D> picture = Object::cast_to<Texture2D>(live_object(SC_SETTING(action, picture)));
			if (picture.is_valid()) {
				Input::get_singleton()->set_custom_mouse_cursor(
						picture, Input::CURSOR_ARROW, SC_SETTING(action, hotspot));
			} else {
				action->call(SC_NAME("_warn_mouse"), machine, index);
			}
		}
		machine->finish(index);
	}

private:
	static Input::MouseMode engine_mode(int64_t mode) {
		switch (mode) {
			case K::HIDDEN: return Input::MOUSE_MODE_HIDDEN;
			case K::CAPTURED: return Input::MOUSE_MODE_CAPTURED;
			case K::CONFINED: return Input::MOUSE_MODE_CONFINED;
			default: return Input::MOUSE_MODE_VISIBLE;
		}
	}
};

// ---- For scripts ----

Variant is_fullscreen_helper(const Array &arguments) { return is_fullscreen(); }
Variant languages_helper(const Array &arguments) { return project_languages(); }

} // namespace

SC_NATIVES(options) {
	register_native_action<ScreenSettings>("screen_settings");
	register_native_action<GetScreenSize>("get_screen_size");
	register_native_action<SetLanguage>("set_language");
	register_native_action<SetMouseMode>("set_mouse_mode");
	register_native_helper("screen_settings_is_fullscreen", &is_fullscreen_helper);
	register_native_helper("set_language_languages", &languages_helper);
}
