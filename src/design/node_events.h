// The events that come by themselves: what a machine's node or the game's window tells it. A machine listens for those that
// its transitions wait for, and the inspector offers those that its node sends.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <array>

using namespace godot;

/// A single one, as machine/system_events.cpp hears it.
struct SCNodeEvent {
	enum Kind { PLAIN, WITH_DATA, TOUCH, MOUSE_OVER, MOUSE_BUTTON, VISIBILITY, OF_WINDOW };
	struct Senders {
		const char *in_words;
		std::array<const char *, 4> classes;
	};

	const char *name;
	Kind kind;
	const Senders &senders;
	/// Where the signal has another name.
	const char *signal = name;

	bool is_sent_by(const Node *p_node) const;
};

/// Null for any other event.
const SCNodeEvent *find_node_event(const StringName &p_name);
/// What a machine on that node can hear. What is true of nearly any node comes last.
PackedStringArray events_of_node(const Node *p_node);
