// Without a screen the picture is as large as the view, and all of it has the clear colour.
#include <godot_cpp/classes/viewport_texture.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(ViewportTexture)

namespace godot {

Vector2i ViewportTexture::view_size() const {
	const Viewport *shown = cast_to<Viewport>(ObjectDB::get_instance(viewport));
	return shown ? Vector2i(shown->get_visible_rect().size.round()) : Vector2i();
}

Ref<Image> ViewportTexture::get_image() const {
	const Vector2i size = view_size();
	ERR_FAIL_COND_V_MSG(size == Vector2i(), nullptr, "There is no viewport to take a picture of.");
	const Ref<Image> picture = Image::create_empty(size.x, size.y, false, Image::FORMAT_RGB8);
	if (picture.is_valid()) {
		picture->fill(RenderingServer::get_singleton()->get_default_clear_color());
	}
	return picture;
}

void ViewportTexture::_bind_methods() {}

} // namespace godot
