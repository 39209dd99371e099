// Makes scenes out of nodes that a test puts together.
#pragma once

#include <godot_cpp/classes/packed_scene.hpp>

namespace stage {

/// Takes the node over. What is in an instance of another scene stays that scene's.
inline godot::Ref<godot::PackedScene> packed(godot::Node *p_top) {
	const godot::Array below = p_top->find_children("*", "", true, false);
	for (int64_t i = 0; i < below.size(); i++) {
		godot::Node *node = godot::Object::cast_to<godot::Node>(below[i]);
		if (!node->get_owner()) {
			node->set_owner(p_top);
		}
	}
	godot::Ref<godot::PackedScene> scene;
	scene.instantiate();
	scene->pack(p_top);
	memdelete(p_top);
	return scene;
}

} // namespace stage
