// Where everything goes that the game prints: the terminal, and whoever listens.
#pragma once

#include <godot_cpp/variant/string.hpp>

#include <functional>

namespace engine {

enum class OutputKind { LINE, ERROR_LINE, ERROR, WARNING, SCRIPT_ERROR };

struct OutputMessage {
	OutputKind kind;
	godot::String text;
	/// Where an error or a warning comes from; empty for printed lines.
	godot::String function;
	godot::String file;
	int line = 0;
};

void put_out(const OutputMessage &p_message);
/// Gets every message after it was printed. An empty function takes the listener away.
void set_output_listener(std::function<void(const OutputMessage &)> p_listener);
/// How many errors have come so far, those of scripts included.
uint64_t error_count();
/// Those of scripts alone.
uint64_t script_error_count();

} // namespace engine
