// What a viewport shows, as a picture.
#pragma once

#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class Viewport;

class ViewportTexture : public Texture2D {
	GDCLASS(ViewportTexture, Texture2D)

	friend class Viewport;
	uint64_t viewport = 0;

	/// In whole pixels; 0 once the viewport is gone.
	Vector2i view_size() const;

public:
	Ref<Image> get_image() const override;

	int32_t _get_width() const override { return view_size().x; }
	int32_t _get_height() const override { return view_size().y; }

protected:
	static void _bind_methods();
};

} // namespace godot
