// Ground of the 3D world on which agents find their ways.
#pragma once

#include <godot_cpp/core/navigation_twins.hpp>

namespace godot {

class NavigationMesh;

class NavigationRegion3D : public NavigationRegion<Node3D, NavigationMesh> {
	GDCLASS(NavigationRegion3D, Node3D)

public:
	void set_navigation_mesh(const Ref<NavigationMesh> &p_navigation_mesh);
	Ref<NavigationMesh> get_navigation_mesh() const;

protected:
	static void _bind_methods();
};

} // namespace godot
