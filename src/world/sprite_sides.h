// Animations that are drawn from several sides: "walk down-left" is the walk of somebody who goes down to the left.
//
// Which side suits a character is decided in the add-on's facings.gd, which has the words for the sides from here.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>

using namespace godot;

/// The animation without its side: "walk".
StringName without_side(const StringName &animation);
/// Whether the animation that shows is this one or one of its sides.
bool is_shown_as(const StringName &shown, const StringName &animation);
/// The animation itself when the frames have it, else the first of its sides that they have; empty for neither.
StringName drawn_animation(const Ref<SpriteFrames> &frames, const StringName &name);

/// Whether the designer says that a picture is drawn looking left.
bool is_drawn_looking_left(const Node *sprite);
/// Whether an animation has to be mirrored for its character to look left or right. "run left" tells how it is
/// drawn; "stand up" is drawn as the designer says of the sprite.
bool is_mirrored_to_look(const Node *sprite, const StringName &animation, bool left);
