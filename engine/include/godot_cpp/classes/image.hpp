// The pixels of a picture.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Image : public Resource {
	GDCLASS(Image, Resource)

public:
	/// The engine knows more; these are what a screen gives and what a picture with see-through parts needs.
	enum Format {
		FORMAT_RGB8 = 4,
		FORMAT_RGBA8 = 5,
	};

	static Ref<Image> create_empty(int32_t p_width, int32_t p_height, bool p_use_mipmaps, Image::Format p_format);

	int32_t get_width() const { return width; }
	int32_t get_height() const { return height; }
	Vector2i get_size() const { return Vector2i(width, height); }
	Image::Format get_format() const { return format; }
	bool is_empty() const { return pixels.is_empty(); }
	void fill(const Color &p_color);
	void set_pixel(int32_t p_x, int32_t p_y, const Color &p_color);
	Color get_pixel(int32_t p_x, int32_t p_y) const;
	Error save_png(const String &p_path) const;

protected:
	static void _bind_methods();

private:
	int32_t width = 0;
	int32_t height = 0;
	Format format = FORMAT_RGB8;
	PackedByteArray pixels;

	int channels() const { return format == FORMAT_RGBA8 ? 4 : 3; }
};

} // namespace godot

VARIANT_ENUM_CAST(Image::Format);
