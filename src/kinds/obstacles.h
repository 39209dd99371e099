// What is in a creature's way, and how it gets past: walls, others who stand there, and cliffs.
#pragma once

#include "kinds/stride.h"

/// Whether a wall keeps the body from a corner that is this near: the wall's own, which nobody reaches with his middle.
bool is_held_off(Node *body, double distance, const SCStride &stride);
/// Whether somebody who holds the body up stands on that corner, so that nobody else gets there.
bool is_taken(Node *body, const Variant &corner, const SCStride &stride);
/// The corner, or where to go instead while a wall or somebody holds the body up on its way there. Nobody gets past who stands
/// at the last one.
Variant corner_past_wall(Node *body, const Variant &corner, bool is_last, const SCStride &stride);
/// Where a body that falls goes instead of over a cliff: along its rim, or nowhere.
Variant place_off_cliffs(Node *body, const Variant &place, const SCStride &stride);
/// Where a character gets out of a corner: as far off as the place, on the way nearest to that one on which neither a wall nor
/// somebody nor a cliff is right before it. Who is hemmed in squeezes past on one side or the other.
Variant place_out_of_corner(Node *body, const Variant &place, const SCStride &stride);
