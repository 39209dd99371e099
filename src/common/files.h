// Files of the player: replaced whole or not at all, and known by the place they lead to, however it is written. Paths may
// be the engine's own ("user://…") or the system's. Threads may call all of it.
#pragma once

#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/string.hpp>

using namespace godot;

/// Puts these bytes in the place of the file's old ones. Whatever goes wrong on the way, a full disk or the end of the
/// game, the old file stays as it was. The folder must stand.
Error write_whole(const String &p_path, const PackedByteArray &p_bytes);
/// The same with what another file holds.
Error copy_whole(const String &p_from, const String &p_to);

/// Whether a place is the folder itself or lies anywhere in it, through links too. The place needn't exist yet.
bool lies_in(const String &p_place, const String &p_folder);
/// Whether a "user://" path leads out of user://, as a name such as "../../x" in it does.
bool leaves_user_folder(const String &p_path);
/// The path of a file of the game that may be named in the way that stays ("uid://…"), as the inspector stores it.
String resource_path(const String &p_named);
