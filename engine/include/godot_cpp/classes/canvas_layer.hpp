// A layer of 2D drawing with a place of its own, above or below the rest.
#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Keeps where a layer of 2D drawing sits: its number, its visibility and a placement split into
// offset, rotation and scale. No matrix is stored, so set_transform() and get_transform() have to
// work through those three parts.
class CanvasLayer : public Node {
	GDCLASS(CanvasLayer, Node)

	int32_t layer = 1;
	bool visible = true;
	bool follow_viewport = false;
	double follow_viewport_scale = 1.0;
	Vector2 offset;
	// In radians. The setter and getter pass a float though this is a double, so a value read back
	// has float precision.
	double rotation = 0.0;
	Vector2 scale = Vector2(1, 1);

public:
	void set_layer(int32_t p_layer);
	int32_t get_layer() const;
	void set_visible(bool p_visible);
	bool is_visible() const;
	void show();
	void hide();
	void set_transform(const Transform2D &p_transform);
	Transform2D get_transform() const;
	Transform2D get_final_transform() const;
	void set_offset(const Vector2 &p_offset);
	Vector2 get_offset() const;
	void set_rotation(float p_radians);
	float get_rotation() const;
	void set_scale(const Vector2 &p_scale);
	Vector2 get_scale() const;
	void set_follow_viewport(bool p_enable);
	bool is_following_viewport() const;
	void set_follow_viewport_scale(float p_scale);
	float get_follow_viewport_scale() const;
	void set_custom_viewport(Node *p_viewport) {}

protected:
	static void _bind_methods();
};

} // namespace godot
