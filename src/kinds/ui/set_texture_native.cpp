// What Set Texture does while a machine runs.
#include "kinds/property_text.h"
#include "kinds/shapes.h"
#include "kinds/ui/set_texture.h"

#include <godot_cpp/classes/texture_button.hpp>

namespace {

struct SetPicture final : SCNativeAction {
	using K = SCSetTextureAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const Variant picture = SC_SETTING(action, picture);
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
