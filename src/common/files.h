// Files of the player: replaced whole or not at all, and known by the place they lead to, however it is written. Paths may
// be the engine's own ("user://…") or the system's. Threads may call all of it.
#pragma once

#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/string.hpp>

/// Puts these bytes in the place of the file's old ones. Whatever goes wrong on the way, a full disk or the end of the
/// game, the old file stays as it was. The folder must stand.
godot::Error write_whole(const godot::String &p_path, const godot::PackedByteArray &p_bytes);
/// The same with what another file holds.
godot::Error copy_whole(const godot::String &p_from, const godot::String &p_to);

/// Whether a place is the folder itself or lies anywhere in it, through links too. The place needn't exist yet.
bool lies_in(const godot::String &p_place, const godot::String &p_folder);
/// Whether a "user://" path leads out of user://, as a name such as "../../x" in it does.
bool leaves_user_folder(const godot::String &p_path);
/// The path of a file of the game that may be named in the way that stays ("uid://…"), as the inspector stores it.
godot::String resource_path(const godot::String &p_named);
