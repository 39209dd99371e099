// A background behind its children, which takes clicks as anything that is seen does.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class PanelContainer : public Container {
	GDCLASS(PanelContainer, Container)

public:
	PanelContainer();

protected:
	static void _bind_methods();
};

} // namespace godot
