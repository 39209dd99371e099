// Pictures that can be painted pixel by pixel and saved.
#include <godot_cpp/classes/image.hpp>

#include "core/engine_class.hpp"
#include "core/png.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Makes 8-bit pictures in memory, paints them, reads them back and writes them as PNG. The pixels
// lie in one byte array, row after row without gaps, so the pixel at (x, y) starts at byte (y *
// width + x) * channels. create_empty sets size, format and buffer together, and the other methods
// rely on their agreeing.
ENGINE_CLASS(Image)

namespace godot {

Ref<Image> Image::create_empty(int32_t p_width, int32_t p_height, bool p_use_mipmaps, Image::Format p_format) {
	// This is 268435456 pixels, so a picture of 16384 x 16384 is just allowed.
	constexpr int64_t MOST_PIXELS = 1 << 28;
	ERR_FAIL_COND_V_MSG(p_width <= 0 || p_height <= 0, nullptr, "A picture needs a width and a height above 0.");
	// Widened before the product is taken: 65536 x 65536 would not fit into 32 bits.
	ERR_FAIL_COND_V_MSG((int64_t)p_width * p_height > MOST_PIXELS, nullptr, "The picture is too large.");
	ERR_FAIL_COND_V_MSG(p_use_mipmaps || (p_format != FORMAT_RGB8 && p_format != FORMAT_RGBA8), nullptr,
			"Only pictures of FORMAT_RGB8 and FORMAT_RGBA8 without mipmaps can be made here.");
	Ref<Image> image;
	image.instantiate();
	image->width = p_width;
	image->height = p_height;
	image->format = p_format;
	image->pixels.resize((int64_t)p_width * p_height * image->channels());
	// All bytes 0 mean black, and with an alpha channel also fully transparent.
	image->pixels.fill(0);
	return image;
}

// Copies only the first p_channels parts, so a picture without alpha drops it.
static void paint(uint8_t *r_pixel, const Color &p_color, int p_channels) {
	const int32_t parts[] = {p_color.get_r8(), p_color.get_g8(), p_color.get_b8(), p_color.get_a8()};
	std::copy_n(parts, p_channels, r_pixel);
}

void Image::fill(const Color &p_color) {
	if (is_empty()) {
		return;
	}
	uint8_t *const first = pixels.ptrw();
	paint(first, p_color, channels());
	// The color is converted once, for the first pixel; the others are copies of its bytes.
	for (int64_t at = channels(); at < pixels.size(); at += channels()) {
		std::copy_n(first, channels(), first + at);
	}
}

void Image::set_pixel(int32_t p_x, int32_t p_y, const Color &p_color) {
	ERR_FAIL_INDEX(p_x, width);
	ERR_FAIL_INDEX(p_y, height);
	paint(pixels.ptrw() + ((int64_t)p_y * width + p_x) * channels(), p_color, channels());
}

Color Image::get_pixel(int32_t p_x, int32_t p_y) const {
	ERR_FAIL_INDEX_V(p_x, width, Color());
	ERR_FAIL_INDEX_V(p_y, height, Color());
	const uint8_t *pixel = pixels.ptr() + ((int64_t)p_y * width + p_x) * channels();
	// FORMAT_RGB8 has no fourth byte. Reading one would give the next pixel's red or run past the
	// end of the buffer.
	return Color::from_rgba8(pixel[0], pixel[1], pixel[2], format == FORMAT_RGBA8 ? pixel[3] : 255);
}

Error Image::save_png(const String &p_path) const {
	// Comes before the opening, since opening for WRITE truncates a file that is already there.
	ERR_FAIL_COND_V_MSG(is_empty(), ERR_INVALID_DATA, "The picture is empty and can't be saved.");
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	ERR_FAIL_COND_V_MSG(file.is_null(), ERR_CANT_CREATE, "Can't save the picture at path: '" + p_path + "'.");
	const bool stored = file->store_buffer(engine::png_of(pixels, width, height, channels()));
	return stored ? OK : ERR_FILE_CANT_WRITE;
}

void Image::_bind_methods() {
	ClassDB::bind_static_method(get_class_static(),
			D_METHOD("create_empty", "width", "height", "use_mipmaps", "format"), &Image::create_empty);
	BIND_METHOD(get_width);
	BIND_METHOD(get_height);
	BIND_METHOD(get_size);
	BIND_METHOD(get_format);
	BIND_METHOD(is_empty);
	BIND_METHOD(fill, "color");
	BIND_METHOD(set_pixel, "x", "y", "color");
	BIND_METHOD(get_pixel, "x", "y");
	BIND_METHOD(save_png, "path");
	BIND_ENUM_CONSTANT(FORMAT_RGB8);
	BIND_ENUM_CONSTANT(FORMAT_RGBA8);
}

} // namespace godot
