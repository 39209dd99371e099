// The Set Texture kind; see the header.
#include "kinds/ui/set_texture.h"

#include "kinds/summary_parts.h"

void SCSetTextureAction::_bind_methods() {
	using K = SCSetTextureAction;
	about<K>("Change the picture a node shows, such as the portrait beside the words in a dialogue, a character's face "
			 "when it is hurt, the icon in an inventory slot, or a door drawn open. Works on a Sprite2D, a Sprite3D, a "
			 "TextureRect and a TextureButton.");
	setting<&K::node_path>("The node showing the picture. Leave empty for Self, the node this Machine works on.");
	setting<&K::picture>(resource("Texture2D"),
			"The picture to show. Empty shows none. A variable it is read from may also hold a picture's path, such as "
			"the one Take Screenshot stores.");
	ClassDB::bind_method(D_METHOD("_warn_picture", "m", "index", "which", "node"), &K::_warn_picture);
}

String SCSetTextureAction::_summary() const {
	String shown = "no picture";
	if (picture.is_valid()) {
		const String path = picture->get_path();
		shown = path.is_empty() ? String("a picture") : path.get_file().get_basename();
	}
	return "Show " + shown + on_node(node_path);
}

void SCSetTextureAction::_warn_picture(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index,
				"there is no node at Node to show the picture. Pick a Sprite2D, a Sprite3D, a TextureRect or a "
				"TextureButton, or leave it empty for Self.");
	} else if (which == SHOWS_NO_PICTURE && node) {
		complain(m, index,
				"%s cannot show a picture. Pick a Sprite2D, a Sprite3D, a TextureRect or a TextureButton under Node.",
				name_of(node));
	}
}
