// The fingers on the touch screen, as the add-on's touch script keeps them. Outside of the tree there are none.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// From now on they are kept. Whoever asks for them first begins that, too.
/// Gives who keeps them, for its signals; null outside of the tree.
Object *listen_to_fingers(const Node *p_asking);
/// Those that are down: finger -> where, start, since and travel. What is written into such a record stays until the finger
/// lifts, and `since` tells one press from the next.
Dictionary fingers_down(const Node *p_asking);
/// Those that have lifted since the last frame of this kind: finger, at, start, end, since, seconds and travel.
Array fingers_lifted(const Node *p_asking);
/// The place in the node's game world that shows there on the screen; nil for none.
Variant world_place_under(Node *p_node, const Vector2 &p_on_screen);

/// The id of the button of the interface that took a finger's press, from a record of either kind; 0 for none.
uint64_t button_taking(const Dictionary &p_finger);
/// The first idle frame that could see the press, from such a record; 0 when it came before anybody listened.
uint64_t pressed_in(const Dictionary &p_finger);
/// In the record of a finger that came down in a part of the screen that a stick has for itself. It makes no gestures, and its
/// lift isn't told.
inline const StringName &only_steers() { return SC_NAME("only_steers"); }
/// In the record of a finger that steers a stick on the screen.
inline const StringName &steering() { return SC_NAME("steering"); }

/// In the record of a finger that has pinched together with another one. It makes no gestures either.
inline const StringName &has_pinched() { return SC_NAME("has_pinched"); }
/// Two fingers pinch now. The engine takes the first one for the mouse, whose press was no click then.
void note_pinch();
bool is_pinched_now();

/// A resting finger trembles: only one that has gone further, in pixels on the screen, has moved.
inline constexpr double STILL_WITHIN = 16;

/// The left mouse button, which can stand in for a finger.
inline constexpr int64_t MOUSE_FINGER = -1;
