// What Set Texture does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/property_text.h"
#include "kinds/ui/set_texture.h"

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/texture_button.hpp>

namespace {

/// Nil when the variable behind the setting holds no path. Empty for no picture.
Variant picture_in_file(SCMachineBase *machine, const Object *action) {
	const StringName variable = Dictionary(SC_SETTING(action, from_variables)).get(SC_NAME("picture"), StringName());
	const Variant held = variable.is_empty() ? Variant() : machine->get_value(variable);
	if (!is_text(held)) {
		return Variant();
	}
	const String path = held;
	ResourceLoader *loader = ResourceLoader::get_singleton();
	if (path.is_empty() || loader->exists(path)) {
		return path.is_empty() ? Ref<Resource>() : loader->load(path, "", ResourceLoader::CACHE_MODE_REUSE);
	}
	// The game has written it, such as a screenshot. The engine itself says when it can't be read.
	const Ref<Image> written = Image::load_from_file(path);
	return written.is_valid() ? ImageTexture::create_from_image(written) : Ref<ImageTexture>();
}

struct SetPicture final : SCNativeAction {
	using K = SCSetTextureAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Variant in_file = picture_in_file(machine, action);
		const Variant picture = in_file.get_type() == Variant::NIL ? (Variant)SC_SETTING(action, picture) : in_file;
		if (TextureButton *button = Object::cast_to<TextureButton>(node)) {
			button->set_texture_normal(Object::cast_to<Texture2D>(live_object(picture)));
		} else if (node && has_property(node, SC_NAME("texture"))) {
			node->set(SC_NAME("texture"), picture);
		} else {
			const int problem = node ? K::SHOWS_NO_PICTURE : K::NO_NODE;
			action->call(SC_NAME("_warn_picture"), machine, index, problem, node);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(set_texture) { register_native_action<SetPicture>("set_picture"); }
