// The things of a game that something passing is on, with an entry for each of their changed properties: how one is found, how
// changes come and go in it, and how the thing gets what they make. Only for world/passing.cpp.
#pragma once

#include "world/changed_property.h"

using SCEntry = std::shared_ptr<SCChangedProperty>;
using SCChangeAt = std::vector<SCPassingChange>::iterator;

// ---- Finding entries ----

/// Null for a thing that has none.
const std::vector<SCEntry> *entries_of(const Object *object);
SCEntry find_entry(const Object *object, const SCNamedProperty &property);
/// The entry of the property as it is now, a new one if need be.
SCEntry entry_for(Object *object, const SCNamedProperty &property);
/// Null for a change that has ended.
SCEntry entry_with(uint64_t change);
SCChangeAt find_change(SCChangedProperty &entry, uint64_t change);

// ---- Changing them ----
//
// The thing gets none of this until somebody calls `bring`.

/// Sees what has become of the property since: a way on which nobody leads it any more ends where it has come to, and what the
/// game's own code has changed stays so.
void look_at(SCChangedProperty &entry, const Object *object);
uint64_t new_change();
void add_change(const SCEntry &entry, SCPassingChange &&change);
/// For one that is over.
void remove_change(SCChangedProperty &entry, SCChangeAt change);
/// For one that may still be on its way: nobody leads it there any more. Gives the next.
SCChangeAt break_off_change(SCChangedProperty &entry, SCChangeAt change);
/// Puts these parts of the value below all that shades. What covers them ends, unless it lasts as long as its state.
void change_below(SCChangedProperty &entry, const Variant &value, uint64_t parts);

// ---- Setting the thing ----

/// Makes the property what its changes make of it.
void bring(const SCEntry &entry);
/// Does at once what would be done as the frame ends.
void land(const SCEntry &entry, Object *object);
/// The same for all things.
void land_all();

// ---- Copies ----

/// What is noted on a copy, which nothing is on.
Dictionary note_on_copy(const Object *object);
/// Without its children.
void put_itself_at_rest(Object *copy);
