// A row or a column.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class BoxContainer : public Container {
	GDCLASS(BoxContainer, Container)

public:
	/// As much as its children need, one after the other.
	Vector2 _get_minimum_size() const override;

protected:
	static void _bind_methods();
};

} // namespace godot
