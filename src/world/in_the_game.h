// Who takes part in the game. A node can't tell by itself: what it is in may be on its way out, or switched off.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <optional>
#include <vector>

using namespace godot;

bool can_be_hidden(const Node *p_node);
/// Whether nothing hides the node, neither itself nor what it is in. What can't be hidden at all is visible.
bool is_visible(const Node *p_node);
/// The node that keeps this one disabled: itself, or the nearest above it with a process mode of its own. Null when it
/// isn't disabled.
Node *disabled_by(Node *p_node);

/// Switched off by Enable Node, or disabled and hidden by a designer; by itself or with the room that it is in. Who is
/// only disabled is still there: a player who talks.
bool is_switched_off(Node *p_node);
/// In the tree, and neither of the two. Asked by whoever looks for somebody to shoot, to hurt or to see.
bool is_in_the_game(Node *p_node);

// ---- What Enable Node has switched off ----

/// What a node that is switched off remembers of how it was.
struct SCSwitchedOff {
	int64_t process_mode = Node::PROCESS_MODE_INHERIT;
	/// By instance id: which of shown_parts_of were visible, and what the bodies and areas in it did when disabled.
	Dictionary visible, disable_modes;

	void note_on(Node *p_node) const;
	/// Makes all that again, but for the process mode. This runs the game's own code.
	void give_back() const;
};
/// Nothing for a node that Enable Node hasn't switched off.
/// p_just_left: who was in it until now. The note may be about nobody else.
std::optional<SCSwitchedOff> switched_off_note_on(const Node *p_node, const Node *p_just_left = nullptr);
void remove_switched_off_note(Node *p_node);

/// By id: the node itself; for one that can't be hidden, the topmost ones below it that can.
std::vector<uint64_t> shown_parts_of(const Node *p_node);

/// The engine takes only bodies and areas out of the physics world when they are disabled. So whoever has switched a
/// node off or on, or moved it, opens the walls at and under it for as long as they are switched off. This runs the
/// game's own code.
void open_walls_while_off(Node *p_node);

/// For a node that has just been moved: gives back what the switched-off rooms that it has left remember of it and of all
/// in it.
void leave_switched_off_rooms(Node *p_moved, Node *p_old_parent);
