// What a designer writes to name a property: "speed", "position:y", "theme_override_colors/font_color".
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/node_path.hpp>

using namespace godot;

struct SCPropertyText {
	/// What stands before the first colon.
	StringName name;
	NodePath path;
	/// It is the property itself, not a part of it.
	bool is_whole = true;
	/// It holds "/" and no ":", so only the node knows where the property's name ends.
	bool has_slashes = false;
	/// Setting it is a teleport, which must not be smoothed.
	bool is_place = false;
	/// It says where a node is, how it is turned or how large it is: kicks can be on that.
	bool is_pose = false;
	/// What lies on the node goes by it: the speed of a belt, the layers of a trapdoor.
	bool moves_load = false;

	explicit SCPropertyText(const String &p_text);
};

/// Whether the object has a property of that name, whatever it holds.
bool has_property(const Object *p_object, const StringName &p_name);

/// The same for a part of one. Of a table, or of what isn't there now, nobody can tell.
bool has_property(const Object *p_object, const SCPropertyText &p_text);

/// Worked out once for each text, of which a game has as many as its designers wrote.
const SCPropertyText &property_written(const StringName &p_text);

/// What the node holds there now, also where a platform was only just put.
Variant read_property(Node *p_node, const SCPropertyText &p_text);
