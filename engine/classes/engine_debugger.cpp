// The line to the editor: messages out are kept for whoever reads them, messages in come from tests and the player.
#include <godot_cpp/classes/engine_debugger.hpp>

#include "core/engine_class.hpp"
#include "core/testing.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Passes messages both ways between the game and a debugger, with one shared Debugger behind the
// static methods and the free functions. Outgoing messages are copied into a list that
// debugger_messages() hands out; incoming ones go to the callable registered under their prefix.
// Sending out needs the active flag, while receiving needs only a capture.
ENGINE_SINGLETON(EngineDebugger)

namespace engine {

namespace {

struct Debugger {
	bool active = false;
	std::vector<DebuggerMessage> sent;
	std::unordered_map<StringName, Callable, NodeNameHash> captures;
};

Debugger &debugger() {
	static Debugger the_debugger;
	return the_debugger;
}

} // namespace

// Changes the flag alone: messages already kept and captures already registered stay.
void set_debugger_active(bool p_active) { debugger().active = p_active; }

// Gives out the live list, so the caller can empty it as well as read it. send_message only
// appends, and a later append may move the elements.
std::vector<DebuggerMessage> &debugger_messages() { return debugger().sent; }

// The part before the first colon picks the capture and the rest is passed on: "stats:frame:1"
// calls "stats" with "frame:1". Without a colon the whole text serves as both. False means that no
// capture was found or that it returned something false.
bool send_to_game(const String &p_message, const Array &p_data) {
	const auto capture = debugger().captures.find(p_message.get_slice(":", 0));
	if (capture == debugger().captures.end()) {
		return false;
	}
	// A copy, because the callable may unregister its own capture while it runs, which would
	// destroy the entry in the map.
	const Callable receive = capture->second;
	return receive.call(p_message.substr(p_message.find(":") + 1), p_data).booleanize();
}

} // namespace engine

namespace godot {

using engine::debugger;

bool EngineDebugger::is_active() { return debugger().active; }

void EngineDebugger::register_message_capture(const StringName &p_name, const Callable &p_callable) {
	// A second registration is refused and the first callable stays; to replace it, unregister the
	// name first.
	ERR_FAIL_COND_MSG(has_capture(p_name), "Capture already registered: " + String(p_name));
	debugger().captures[p_name] = p_callable;
}

void EngineDebugger::unregister_message_capture(const StringName &p_name) {
	ERR_FAIL_COND_MSG(!has_capture(p_name), "Capture not registered: " + String(p_name));
	debugger().captures.erase(p_name);
}

bool EngineDebugger::has_capture(const StringName &p_name) { return debugger().captures.count(p_name) > 0; }

void EngineDebugger::send_message(const String &p_message, const Array &p_data) {
	ERR_FAIL_COND_MSG(!is_active(), "Can't send message. No active debugger");
	// Arrays are shared by reference, so a deep copy keeps the message as it was sent even if the
	// sender changes its data later.
	debugger().sent.push_back({p_message, p_data.duplicate(true)});
}

void EngineDebugger::_bind_methods() {
	ClassDB::bind_method(D_METHOD("is_active"), &EngineDebugger::is_active);
	ClassDB::bind_method(
			D_METHOD("register_message_capture", "name", "callable"), &EngineDebugger::register_message_capture);
	ClassDB::bind_method(D_METHOD("unregister_message_capture", "name"), &EngineDebugger::unregister_message_capture);
	ClassDB::bind_method(D_METHOD("has_capture", "name"), &EngineDebugger::has_capture);
	ClassDB::bind_method(D_METHOD("send_message", "message", "data"), &EngineDebugger::send_message);
}

} // namespace godot
