// The file of a saved game, one for each slot: where it lies, what it says, and how it is read and written.
//
// It is one JSON object: names of variables, and "global:" with names of global ones, each with its value in the engine's
// typed JSON, which knows an int from a float. Two entries are about the others: which plain names are those of global
// variables, too, and whether this is the whole game or a few variables that somebody listed. People may also write such a
// file by hand with plain values, and without the two.
//
// Beside each path of a resource stands the name that stays with it ("res://sword.tres?uid://…"), in the file of a saved
// scene as well. So it is found again when a later version of the game has it in another folder.
#pragma once

#include "common/addon_script.h"

#include <godot_cpp/variant/dictionary.hpp>

#include <optional>

using namespace godot;

class SCMachineBase;

struct SCSavedGame {
	/// What the machine that saved had, by its own names.
	Dictionary by_name;
	/// The global variables of the game.
	Dictionary global;
	/// Files of earlier versions don't tell, nor do those written by hand.
	std::optional<bool> is_whole;

	/// Nothing when the file is none.
	static std::optional<SCSavedGame> read(const String &p_path);
	bool write(const String &p_path) const;
};

/// Saves whole scenes, and leads back to them.
SCAddonScript &scene_save_script();

/// The file of the slot that the action names.
String slot_file(SCMachineBase *p_machine, Object *p_action);
/// Where the scene lies that was saved in that slot.
String scene_file_beside(const String &p_slot_file);

/// A value in the engine's typed JSON.
Variant for_file(const Variant &p_value);
/// The text of a saved file, with the paths that resources have now.
String read_saved_text(const String &p_path);
bool write_saved_text(const String &p_path, const String &p_text);
