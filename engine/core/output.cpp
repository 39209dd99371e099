// Printed lines, errors and warnings, worded as the engine words them.
#include "core/output.hpp"

#include "core/engine_state.hpp"
#include "script/run.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cstdio>
#include <cstdlib>
#include <mutex>

namespace engine {

namespace {

// Sends each message through put_out(), which counts it, prints it and then hands it to the
// listener, all under one lock. Godot's error functions and the UtilityFunctions printers only
// build an OutputMessage and pass it on. The print settings in state() silence the terminal alone,
// so a message that isn't printed still counts and still reaches the listener. The listener lives
// on the heap and is never deleted, so it outlasts static destruction.
std::function<void(const OutputMessage &)> &listener() {
	static auto *const the_listener = new std::function<void(const OutputMessage &)>;
	return *the_listener;
}
uint64_t errors = 0;
uint64_t script_errors = 0;

const char *heading(OutputKind p_kind) {
	switch (p_kind) {
		case OutputKind::WARNING: return "WARNING";
		case OutputKind::SCRIPT_ERROR: return "SCRIPT ERROR";
		default: return "ERROR";
	}
}

void print(const OutputMessage &p_message) {
	const bool is_line = p_message.kind == OutputKind::LINE;
	if (is_line ? !state().print_to_stdout : !state().print_error_messages) {
		return;
	}
	// Printed lines go out bare; what remains below gets a heading and a place.
	if (is_line || p_message.kind == OutputKind::ERROR_LINE) {
		std::fprintf(is_line ? stdout : stderr, "%s\n", p_message.text.utf8().get_data());
		return;
	}
	std::fprintf(stderr, "%s: %s\n   at: %s (%s:%d)\n", heading(p_message.kind), p_message.text.utf8().get_data(),
			p_message.function.utf8().get_data(), p_message.file.utf8().get_data(), p_message.line);
	const String functions = script::running_functions();
	if (!functions.is_empty()) {
		std::fprintf(stderr, "   GDScript backtrace (most recent call first):\n%s", functions.utf8().get_data());
	}
}

} // namespace

void put_out(const OutputMessage &p_message) {
	// Recursive, because a listener that prints comes back here on the same thread and would lock
	// itself out of a plain mutex.
	static std::recursive_mutex *const lock = new std::recursive_mutex;
	const std::lock_guard<std::recursive_mutex> guard(*lock);
	// The comparison adds 0 or 1. A script error raises both counts, a warning or an ERROR_LINE
	// neither.
	errors += p_message.kind == OutputKind::ERROR || p_message.kind == OutputKind::SCRIPT_ERROR;
	script_errors += p_message.kind == OutputKind::SCRIPT_ERROR;
	print(p_message);
	if (listener()) {
		listener()(p_message);
	}
}

void set_output_listener(std::function<void(const OutputMessage &)> p_listener) { listener() = std::move(p_listener); }

uint64_t error_count() { return errors; }
uint64_t script_error_count() { return script_errors; }

} // namespace engine

namespace godot {

using engine::OutputKind;

/// The message stands for the error when there is one, as the engine shows it.
static void report(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_is_warning) {
	engine::put_out({p_is_warning ? OutputKind::WARNING : OutputKind::ERROR, p_message.is_empty() ? p_error : p_message,
			p_function, p_file, p_line});
}

void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	// Decoded as UTF-8 explicitly, since String's constructor from const char * reads Latin-1 and
	// would garble other letters.
	report(p_function, p_file, p_line, String::utf8(p_error), String::utf8(p_message), p_is_warning);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const char *p_message, bool p_editor_notify, bool p_is_warning) {
	report(p_function, p_file, p_line, p_error, String::utf8(p_message), p_is_warning);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const char *p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	report(p_function, p_file, p_line, String::utf8(p_error), p_message, p_is_warning);
}
void _err_print_error(const char *p_function, const char *p_file, int p_line, const String &p_error,
		const String &p_message, bool p_editor_notify, bool p_is_warning) {
	report(p_function, p_file, p_line, p_error, p_message, p_is_warning);
}

void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const String &p_message, bool p_editor_notify, bool fatal) {
	// Index 5 in a size of 3 gives "Index i = 5 is out of bounds (size = 3)." for the expressions
	// "i" and "size". The first piece must be a String for + to join text. Being fatal changes
	// only the wording here, and a non-empty p_message replaces the whole text in report().
	const String text = String(fatal ? "FATAL: " : "") + "Index " + p_index_str + " = " + String::num_int64(p_index) +
			" is out of bounds (" + p_size_str + " = " + String::num_int64(p_size) + ").";
	report(p_function, p_file, p_line, text, p_message, false);
}
void _err_print_index_error(const char *p_function, const char *p_file, int p_line, int64_t p_index, int64_t p_size,
		const char *p_index_str, const char *p_size_str, const char *p_message, bool p_editor_notify, bool fatal) {
	// The conversion to String picks the overload above; passing the plain pointer on would make
	// this function call itself without end.
	_err_print_index_error(p_function, p_file, p_line, p_index, p_size, p_index_str, p_size_str,
			String::utf8(p_message), p_editor_notify, fatal);
}

void _err_crash() { std::abort(); }

void UtilityFunctions::print_line(const String &p_text) { engine::put_out({OutputKind::LINE, p_text, "", "", 0}); }
void UtilityFunctions::print_error_line(const String &p_text) {
	engine::put_out({OutputKind::ERROR_LINE, p_text, "", "", 0});
}
void UtilityFunctions::report(const String &p_text, bool p_is_warning) {
	// No C++ place is known here, so the function field names the script call instead.
	engine::put_out({p_is_warning ? OutputKind::WARNING : OutputKind::ERROR, p_text,
			p_is_warning ? "push_warning" : "push_error", "", 0});
}

} // namespace godot
