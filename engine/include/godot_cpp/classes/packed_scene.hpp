// A tree of nodes as a resource: made into nodes as often as one likes.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace engine {
struct SceneData;
}

namespace godot {

class Node;

class PackedScene : public Resource {
	GDCLASS(PackedScene, Resource)

	std::unique_ptr<engine::SceneData> data;
	friend struct engine::SceneData;

public:
	enum GenEditState {
		GEN_EDIT_STATE_DISABLED,
		GEN_EDIT_STATE_INSTANCE,
		GEN_EDIT_STATE_MAIN,
		GEN_EDIT_STATE_MAIN_INHERITED
	};

	PackedScene();
	~PackedScene() override;

	Error pack(Node *p_path);
	Node *instantiate(PackedScene::GenEditState p_edit_state = GEN_EDIT_STATE_DISABLED) const;
	bool can_instantiate() const;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(PackedScene::GenEditState);
