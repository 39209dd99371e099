// A picture that lies flat: what sprites and buttons show.
#include <godot_cpp/classes/texture2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

// Lets a script that extends the class answer for the picture's size. The width and height getters
// go through side_of, which asks the script first and falls back on the C++ method of the same
// name, 0 here. get_size is built from both getters, so it follows the script too.
ENGINE_ABSTRACT_CLASS(Texture2D)

namespace godot {

static int32_t side_of(const Texture2D *p_texture, const char *p_method, int32_t p_own) {
	Variant answer;
	return godot::internal::call_script_method(p_texture, p_method, nullptr, 0, answer) ? (int32_t)answer : p_own;
}

int32_t Texture2D::_get_width() const { return 0; }
int32_t Texture2D::_get_height() const { return 0; }
int32_t Texture2D::get_width() const { return side_of(this, "_get_width", _get_width()); }
int32_t Texture2D::get_height() const { return side_of(this, "_get_height", _get_height()); }
Vector2 Texture2D::get_size() const { return Vector2(get_width(), get_height()); }
// Null at this level, so callers have to check before they use the image.
Ref<Image> Texture2D::get_image() const { return nullptr; }

void Texture2D::_bind_methods() {
	BIND_METHOD(get_width);
	BIND_METHOD(get_height);
	BIND_METHOD(get_size);
	BIND_METHOD(get_image);
}

} // namespace godot
