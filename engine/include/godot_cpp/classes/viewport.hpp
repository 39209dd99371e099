// What a part of the tree is seen and played through: it takes the input and shows the canvas.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref_counted.hpp>

namespace engine {
class Cameras;
struct GuiState;
struct ViewAccess;
} // namespace engine

namespace godot {

class Camera2D;
class Camera3D;
class Control;
class ViewportTexture;
class World2D;
class World3D;

class Viewport : public Node {
	GDCLASS(Viewport, Node)

public:
	Viewport();
	~Viewport() override;

	void set_canvas_transform(const Transform2D &p_xform);
	Transform2D get_canvas_transform() const;
	void set_global_canvas_transform(const Transform2D &p_xform);
	Transform2D get_global_canvas_transform() const;
	Transform2D get_final_transform() const;
	Transform2D get_screen_transform() const;
	Rect2 get_visible_rect() const;
	void push_text_input(const String &p_text);
	void push_input(const Ref<InputEvent> &p_event, bool p_in_local_coords = false);
	Vector2 get_mouse_position() const;
	void warp_mouse(const Vector2 &p_position);
	void gui_release_focus();
	Control *gui_get_focus_owner() const;
	Control *gui_get_hovered_control() const;
	void set_disable_input(bool p_disable);
	bool is_input_disabled() const;
	void set_input_as_handled();
	bool is_input_handled() const;
	void set_handle_input_locally(bool p_enable);
	bool is_handling_input_locally() const;
	void set_physics_object_picking(bool p_enable);
	bool get_physics_object_picking();
	void set_scaling_3d_scale(float p_scale);
	float get_scaling_3d_scale() const;
	void set_world_2d(const Ref<World2D> &p_world_2d);
	Ref<World2D> get_world_2d() const;
	/// Its own world, or that of the viewport around it.
	Ref<World2D> find_world_2d() const;
	void set_world_3d(const Ref<World3D> &p_world_3d);
	Ref<World3D> get_world_3d() const;
	Ref<World3D> find_world_3d() const;
	/// The cameras that it is seen through, or null.
	Camera2D *get_camera_2d() const;
	Camera3D *get_camera_3d() const;
	Ref<ViewportTexture> get_texture() const;
	bool is_audio_listener_2d() const { return true; }
	bool is_audio_listener_3d() const { return true; }

protected:
	static void _bind_methods();
	void _notification(int p_what);
	/// The size that its controls lay themselves out in.
	virtual Vector2 view_size() const { return Vector2(); }
	/// To be called after that size has changed.
	void view_resized();

private:
	friend struct engine::ViewAccess;
	engine::GuiState *gui;
	engine::Cameras *cameras_2d;
	engine::Cameras *cameras_3d;
	Ref<RefCounted> texture;
	Ref<RefCounted> world_2d;
	Ref<RefCounted> world_3d;
	Transform2D canvas_transform;
	Transform2D global_canvas_transform;
	double scaling_3d_scale = 1.0;
	bool disable_input = false;
	bool handle_input_locally = true;
	bool physics_object_picking = false;
};

} // namespace godot
