// How Text To Speech works while a machine runs. The speech service is one for the whole computer: whoever waits for his
// own words waits for those before them, too.
#include "common/unloading.h"
#include "kinds/action_shapes.h"
#include "kinds/audio/speech.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>
#include <optional>

namespace {

/// Language to the id of its first voice.
Dictionary *voices = nullptr;

SC_AT_UNLOADING(voices) {
	delete voices;
	voices = nullptr;
}

bool has_service() { return DisplayServer::get_singleton()->has_feature(DisplayServer::FEATURE_TEXT_TO_SPEECH); }

/// The first voice of the language; empty for a language without one, and nothing at all for a computer without any. One that
/// is still looking for its voices has none, so only one that was found is kept.
std::optional<String> voice_for(const String &language) {
	if (!voices) {
		voices = new Dictionary;
	}
	if (voices->has(language)) {
		return (*voices)[language];
	}
	DisplayServer *service = DisplayServer::get_singleton();
	if (!has_service() || service->tts_get_voices().is_empty()) {
		return std::nullopt;
	}
	const PackedStringArray found = service->tts_get_voices_for_language(language);
	if (found.is_empty()) {
		return String();
	}
	(*voices)[language] = found[0];
	return found[0];
}

/// The engine begins to look for voices as the game does or, unless its project says so, as somebody first asks for speech. It
/// can't speak until it has found them.
constexpr double LOOKS_FOR_SECONDS = 0.5;

uint64_t begin_to_look() {
	if (ProjectSettings::get_singleton()->get_setting("audio/general/text_to_speech")) {
		return 0;
	}
	// The one question that costs no error before there are voices.
	DisplayServer::get_singleton()->tts_is_speaking();
	return Time::get_singleton()->get_ticks_msec();
}

bool is_still_looking() {
	if (!has_service()) {
		return false;
	}
	static const uint64_t began = begin_to_look();
	return (double)(Time::get_singleton()->get_ticks_msec() - began) < LOOKS_FOR_SECONDS * 1000;
}

/// Answers whether anything is being said, or will be once there are voices.
bool say(SCMachineBase *machine, Object *action, int index, const String &words, bool may_wait) {
	if (may_wait && is_still_looking()) {
		const Callable later = when_heard(machine, action, "Text To Speech: when there are voices",
				[=](SCMachineBase *hearing, Object *heard) { say(hearing, heard, index, words, false); });
		call_after(machine, LOOKS_FOR_SECONDS, later, true);
		return true;
	}
	const std::optional<String> voice = voice_for(SC_SETTING(action, language));
	if (!voice) {
		if (!SCTextToSpeechAction::said_there_is_no_voice()) {
			SCTextToSpeechAction::set_said_there_is_no_voice(true);
			action->call(SC_NAME("_warn_say"), machine, index, (int)SCTextToSpeechAction::NO_VOICE, words);
		}
		return false;
	}
	const int64_t volume = std::clamp<int64_t>(nearest_whole(SC_SETTING(action, volume)), 0, 100);
	const double pitch = SC_SETTING(action, pitch), rate = SC_SETTING(action, rate);
	DisplayServer::get_singleton()->tts_speak(words, *voice, (int32_t)volume, std::clamp(pitch, 0.0, 2.0),
			std::clamp(rate, 0.1, 10.0), 0, SC_SETTING(action, interrupt));
	return true;
}

struct TextToSpeech final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const bool waits = SC_SETTING(action, wait_until_said);
		if (speak(machine, action, index) && waits) {
			Dictionary memory = machine->slot(index);
			memory[SC_NAME("started")] = false;
			memory[SC_NAME("since")] = 0.0;
		} else {
			machine->finish(index);
		}
	}

	/// A service that hasn't begun to speak within a second won't.
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		constexpr double LONGEST_START = 1;
		Dictionary memory = machine->slot(index);
		if (!memory.has(SC_NAME("since"))) {
			return;
		}
		const double since = (double)memory[SC_NAME("since")] + delta;
		memory[SC_NAME("since")] = since;
		if (DisplayServer::get_singleton()->tts_is_speaking()) {
			memory[SC_NAME("started")] = true;
		} else if ((bool)memory[SC_NAME("started")] || since > LONGEST_START) {
			memory.erase(SC_NAME("since"));
			machine->finish(index);
		}
	}

private:
	/// Answers whether there is anything to wait for.
	static bool speak(SCMachineBase *machine, Object *action, int index) {
		const StringName variable = SC_SETTING(action, text_variable);
		const String written = variable.is_empty()
				? fill_in_translated(SC_SETTING(action, text), machine, machine_target(machine), machine)
				: text_of(machine->get_value(variable));
		const String words = machine->atr(written);
		if (!words.strip_edges().is_empty()) {
			return say(machine, action, index, words, true);
		}
		if (variable.is_empty()) {
			action->call(SC_NAME("_warn_say"), machine, index, (int)SCTextToSpeechAction::NO_WORDS, words);
		}
		return false;
	}
};

} // namespace

SC_NATIVES(speech) { register_native_action<TextToSpeech>("say"); }
