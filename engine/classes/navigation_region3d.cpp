// Ground of the 3D world on which agents find their ways.
#include <godot_cpp/classes/navigation_region3d.hpp>

#include "core/navigation/twins.inl"

#include <godot_cpp/classes/navigation_mesh.hpp>

ENGINE_CLASS(NavigationRegion3D)

namespace godot {

template class NavigationRegion<Node3D, NavigationMesh>;

void NavigationRegion3D::set_navigation_mesh(const Ref<NavigationMesh> &p_navigation_mesh) {
	set_surface(p_navigation_mesh);
}
Ref<NavigationMesh> NavigationRegion3D::get_navigation_mesh() const { return get_surface(); }

void NavigationRegion3D::_bind_methods() {
	BIND_VALUE(navigation_mesh);
	bind_region<NavigationRegion3D>(PROPERTY_HINT_LAYERS_3D_NAVIGATION);
}

} // namespace godot
