// Terrain work that is too slow for scripts; the add-on's scripts call it by name.
#pragma once

#include <godot_cpp/classes/object.hpp>

class SCTerrainWork : public godot::Object {
	GDCLASS(SCTerrainWork, godot::Object)

protected:
	static void _bind_methods();
};
