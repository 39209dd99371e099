// A picture that lies flat: what sprites and buttons show.
#pragma once

#include <godot_cpp/classes/texture.hpp>

namespace godot {

class Image;

class Texture2D : public Texture {
	GDCLASS(Texture2D, Texture)

public:
	int32_t get_width() const;
	int32_t get_height() const;
	Vector2 get_size() const;
	/// Null when nobody knows its pixels.
	virtual Ref<Image> get_image() const;

	virtual int32_t _get_width() const;
	virtual int32_t _get_height() const;

protected:
	static void _bind_methods();
};

} // namespace godot
