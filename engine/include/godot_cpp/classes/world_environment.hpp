// Gives the 3D world around it its air and light.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class Environment;

class WorldEnvironment : public Node {
	GDCLASS(WorldEnvironment, Node)

	Ref<RefCounted> environment;

	void update_world();

public:
	void set_environment(const Ref<Environment> &p_environment);
	Ref<Environment> get_environment() const;

protected:
	static void _bind_methods();
	void _notification(int p_what);
};

} // namespace godot
