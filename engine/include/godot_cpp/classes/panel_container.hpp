// A background behind its children, which takes clicks as anything that is seen does.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class PanelContainer : public Container {
	GDCLASS(PanelContainer, Container)

public:
	PanelContainer();

	/// As much as the largest child needs.
	Vector2 _get_minimum_size() const override;

protected:
	static void _bind_methods();
};

} // namespace godot
