// What the game prints, with its errors and warnings, for whoever listens.
#pragma once

#include <godot_cpp/variant/string.hpp>

#include <functional>

using namespace godot;

namespace engine {

enum class OutputKind { LINE, ERROR_LINE, ERROR, WARNING, SCRIPT_ERROR };

struct OutputMessage {
	OutputKind kind;
	String text;
	/// Where an error or a warning comes from; empty for printed lines.
	String function = {};
	String file = {};
	int line = 0;
};

/// An empty function takes the listener away. The engine's log has everything all the same.
void set_output_listener(std::function<void(const OutputMessage &)> p_listener);

} // namespace engine
